/*
 * Turns the traced outlines and holes of a bilevel image into a tree and answers measures over it.
 * The constructor traces the image, lets BuildTree lay the contours out depth first in one array,
 * and then has Measure derive the pixels, area and corner rectangle of each. Contours refer to the
 * step and pixel arrays of this object instead of holding their own, so both arrays must have
 * their final size before Measure runs. The raster map stands apart, as FindContourPixel builds it
 * on demand.
 */
#include "Images/Contours/ContourImage.h"

#include "Images/Contours/Contourizer.h"
#include "Images/Contours/RasterToContourMap.h"

#include <cmath>

namespace Kestrel {

CContourImage::CContourImage(const CRLEImage& image, int originX, int originY)
{
    BuildTree(Contourize(image), { originX, originY });
    // The contours point into this array, so it must never grow; there is at most one pixel for a step.
    pixels_.resize(steps_.size());
    cornerRect_ = contours_.empty() ? CImageRect::FromPoint({ originX, originY }) : CImageRect::Undefined();
    for (CContour& contour : contours_) {
        Measure(contour);
        cornerRect_ = cornerRect_.Union(contour.cornerRect_);
        blackArea_ += contour.area_;
    }
}

// Defined here because the unique_ptr needs the complete CRasterToContourMap to delete it, and the
// header only declares that class.
CContourImage::~CContourImage() = default;

void CContourImage::BuildTree(CTracedContours traced, CImageVector origin)
{
    const int count = static_cast<int>(traced.contours.size());
    steps_ = std::move(traced.steps);
    contours_.resize(count);

    // Each subtree takes one stretch of the array. Siblings were traced last to first, so it is filled from its end.
    struct CSubtree {
        // Counts the contour itself, so a contour with nothing inside has 1.
        int size = 1;
        int position = 0;
        // The end of the places still open to its children; it moves down as they are placed.
        int freeEnd = 0;
    };
    std::vector<CSubtree> subtrees(count);
    // Parents come before their children, so going backwards completes each size before it is
    // added to the parent's.
    for (int index = count - 1; index >= 0; --index)
        if (const int parent = traced.contours[index].parent; parent != CTracedContour::NoParent)
            subtrees[parent].size += subtrees[index].size;
    int topLevelFreeEnd = count;
    // For an outline 0 with the holes 1 and 2 the sizes are 3, 1 and 1: the outline takes position
    // 0, hole 1 position 2 and hole 2 position 1. A parent is placed before its children, so its
    // position and free end are ready when they need them.
    for (int index = 0; index < count; ++index) {
        const CTracedContour& source = traced.contours[index];
        const bool isTopLevel = source.parent == CTracedContour::NoParent;
        int& freeEnd = isTopLevel ? topLevelFreeEnd : subtrees[source.parent].freeEnd;
        CSubtree& subtree = subtrees[index];
        subtree.freeEnd = freeEnd;
        freeEnd -= subtree.size;
        subtree.position = freeEnd;

        CContour& contour = contours_[subtree.position];
        contour.owner_ = this;
        contour.parent_ = isTopLevel ? nullptr : &contours_[subtrees[source.parent].position];
        contour.descendantCount_ = subtree.size - 1;
        contour.start_ = source.start + origin;
        contour.steps_ = std::span(steps_).subspan(source.firstStep, source.stepCount);
    }
}

void CContourImage::Measure(CContour& contour)
{
    // The pixels start at the same offset as the steps, which keeps the stretches of different
    // contours apart.
    CImagePoint* const pixels = &pixels_[contour.steps_.data() - steps_.data()];
    size_t pixelCount = 0;
    int64_t area = 0;
    CImageRect rect = CImageRect::Undefined();
    contour.ForEachStep([&](CImagePoint corner, Step step, int pixelIndex) {
        pixels[pixelIndex] = GetPixelOfStep(corner, step);
        pixelCount = pixelIndex + 1;
        area += GetAreaOfStep(corner, step);
        rect = rect.Union(CImageRect::FromPoint(corner));
    });
    // The walk may end on the pixel where it began, which must not be stored twice. A contour of
    // one pixel keeps it.
    if (pixelCount > 1 && pixels[pixelCount - 1] == pixels[0])
        --pixelCount;
    contour.pixels_ = { pixels, pixelCount };
    contour.area_ = static_cast<int>(area);
    contour.cornerRect_ = rect;
}

int CContourImage::GetTotalLength() const
{
    int length = 0;
    for (const CContour& contour : contours_)
        length += contour.GetLength();
    return length;
}

CFixedNumber CContourImage::GetStrokeWidth() const
{
    // A stroke of w by l pixels has the area wl, and its contour through the boundary pixels is 2(w + l) - 4 long.
    return SolveStrokeWidth(GetTotalLength(), int64_t{ 16 } * blackArea_);
}

int CContourImage::CountTurnsInRect(const CImageRect& rect) const
{
    int count = 0;
    for (const CContour& contour : GetTopLevelContours())
        count += contour.CountTurnsInRect(rect);
    return count;
}

std::optional<CContourPosition> CContourImage::FindContourPixel(CImagePoint pixel, Step side) const
{
    // Made at the first question and kept for the later ones.
    if (!rasterMap_)
        rasterMap_ = std::make_unique<CRasterToContourMap>(*this);
    return rasterMap_->FindContourPixel(pixel, side);
}

CFixedNumber SolveStrokeWidth(int length, int64_t areaTerm)
{
    // A stroke of 2 by 10 pixels has the area 20 and the length 20. So the perimeter is 24, the
    // discriminant 576 - 320 = 256, its root 16, and the width (24 - 16) / 4 = 2.
    const int64_t perimeter = length + 4;
    const int64_t discriminant = perimeter * perimeter - areaTerm;
    if (discriminant <= 0)
        return CFixedNumber(static_cast<int>(perimeter / 4));
    const auto root = static_cast<int64_t>(std::sqrt(static_cast<double>(discriminant)) * CFixedNumber::One);
    return CFixedNumber::FromRaw((perimeter * CFixedNumber::One - root) / 4);
}

} // namespace Kestrel

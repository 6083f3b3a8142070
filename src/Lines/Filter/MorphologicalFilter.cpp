/*
 * Builds four morphological operations from one primitive that lengthens or shortens the runs of
 * each row at their right. Columns are treated by transposing the image, a square by doing rows
 * and then columns, and a cross by combining two separately grown arms. Opening and closing chain
 * two passes of opposite sign, so the second undoes the change of width and height that the first
 * one made.
 */
#include "Lines/Filter/MorphologicalFilter.h"

#include "Lines/Texture/RasterFilter.h"

namespace Kestrel {

namespace {

// Strokes grow by `growth` pixels, or shrink when it is negative, and the image with them.
CRLEImage GrowRows(const CRLEImage& image, int growth)
{
    CRLEImage result(image.Width() + growth, image.Height(), image.GetDataLength());
    const auto change = growth > 0 ? DilateRLERowsRight : ErodeRLERowsRight;
    change(image.Runs(), result.MutableRuns(), std::abs(growth), image.Height());
    return result;
}

// The horizontal arm of a cross: the rows keep their place in the middle of an image that grows in height too.
CRLEImage GrowArm(const CRLEImage& image, int growth)
{
    const CRLEImage grown = GrowRows(image, growth);
    // For a growth of 3, one row is added above and two below; for -3 the same rows are cut off.
    // Both arms of a cross thus end up equal in size and can be combined pixel by pixel.
    const int above = std::abs(growth) / 2;
    const int below = std::abs(growth) - above;
    return growth > 0 ? grown.Pad(0, above, 0, below) : grown.Crop({ 0, above, grown.Width(), grown.Height() - below });
}

CRLEImage Grow(const CRLEImage& image, FilterElement element, int growth)
{
    switch (element) {
    case FilterElement::Horizontal:
        return GrowRows(image, growth);
    case FilterElement::Vertical:
        return GrowRows(image.Transpose(), growth).Transpose();
    case FilterElement::Square:
        return Grow(GrowRows(image, growth), FilterElement::Vertical, growth);
    case FilterElement::Cross:
        // Dilation blackens what either arm reaches, while erosion keeps only what survives under
        // both.
        const auto combine = growth > 0 ? UniteRLEImages : IntersectRLEImages;
        return combine(GrowArm(image, growth), GrowArm(image.Transpose(), growth).Transpose());
    }
    VSK_FAIL();
}

CRLEImage RoundCorners(const CRLEImage& image)
{
    return FilterRaster(CRasterImage(image), 4).CreateRLEImage();
}

} // namespace

CRLEImage CMorphologicalFilter::Apply(const CRLEImage& image) const
{
    VSK_ASSERT(size >= 1);
    // Erosion takes size pixels from each side length that the element spans, so a width of 2 with
    // size 2 would leave no columns. A vertical element spares the width and a horizontal one the
    // height.
    const bool isTooSmallToErode = (element != FilterElement::Vertical && image.Width() <= size)
                                   || (element != FilterElement::Horizontal && image.Height() <= size);
    switch (operation) {
    case FilterOperation::Opening:
        return isTooSmallToErode ? CRLEImage() : Grow(Grow(image, element, -size), element, size);
    case FilterOperation::Erosion:
        return isTooSmallToErode ? CRLEImage() : Grow(image, element, -size);
    case FilterOperation::Closing: {
        // Growing first makes room for the shrinking, so the check for small images is not needed
        // here.
        const CRLEImage closed = Grow(Grow(image, element, size), element, -size);
        // Thinner strokes would not survive the rounding.
        return closed.GetTotalBlackPixelCount() > 4 * closed.GetRunCount() ? RoundCorners(closed) : closed;
    }
    case FilterOperation::Dilation:
        const CRLEImage dilated = Grow(image, element, size);
        return element == FilterElement::Square ? RoundCorners(dilated) : dilated;
    }
    VSK_FAIL();
}

} // namespace Kestrel

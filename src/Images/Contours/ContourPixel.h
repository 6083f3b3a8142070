// A place on a contour: one of its boundary pixels.
#pragma once

#include "Images/Contours/ContourImage.h"

namespace Kestrel {

// Refers to a contour, or to none, and keeps its whole tree alive.
class CContourReference {
public:
    CContourReference() = default;
    CContourReference(const CContour& contour) : contour_(&contour), image_(&contour.GetOwner()) {}

    bool IsSet() const { return contour_ != nullptr; }
    const CContour* operator->() const
    {
        CheckInterpreterArgument(IsSet(), "Contour is undefined.");
        return contour_;
    }
    const CContour& operator*() const { return *operator->(); }
    bool operator==(const CContourReference&) const = default;

private:
    const CContour* contour_ = nullptr;
    Vsk::CPtr<const CContourImage> image_;
};

class CContourPixel {
public:
    // The undefined pixel, which a search that finds nothing answers.
    CContourPixel() = default;
    // The index counts around the contour as often as it takes, in either direction.
    CContourPixel(const CContour& contour, int index);

    bool IsDefined() const { return contour_.IsSet(); }
    const CContourReference& GetContour() const { return contour_; }
    int GetIndex() const { return index_; }
    CImagePoint GetPoint() const { return contour_->GetPixels()[index_]; }

    CContourPixel GetPixelAhead(int count) const { return { *contour_, index_ + count }; }
    CContourPixel GetPixelBehind(int count) const { return { *contour_, index_ - count }; }
    // Halfway between the directions in which the contour arrives and leaves; undefined on a contour of one pixel.
    int GetDirection() const;

    bool operator==(const CContourPixel&) const = default;

private:
    CContourReference contour_;
    int index_ = 0;
};

} // namespace Kestrel

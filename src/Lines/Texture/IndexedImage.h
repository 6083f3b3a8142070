// An image of which many rectangles are looked at, each at the cost of its own size and not of the whole image's.
#pragma once

#include "Images/Rle/RLEImage.h"

namespace Kestrel {

// The rectangles must lie inside the image.
class CIndexedImage {
public:
    explicit CIndexedImage(CRLEImage image) : image_(std::move(image)), rowStarts_(image_.RowStarts()) {}

    CRect Rect() const { return image_.Rect(); }
    CRLERows Rows(int top, int bottom) const { return { rowStarts_[top], bottom - top }; }

    CRunCount CountIn(const CRect& rect) const;
    CRLEImage Crop(const CRect& rect) const;

private:
    // Calls `visit(start, end)` with the part of every run of row `y` that lies in the columns of the rectangle.
    template <class Visit>
    void ForEachRunIn(const CRect& rect, int y, Visit visit) const;

    CRLEImage image_;
    std::vector<const CRLERun*> rowStarts_;
};

} // namespace Kestrel

// The contour parts that lie on one contour: a stretch of consecutive boundary pixels, and the whole closed contour.
#pragma once

#include "Images/Contours/ImageContourPart.h"

namespace Kestrel {

// Measures the pixels from `start` forward to `end`, which may lead past the contour's last pixel.
class CPartOfOneContour : public CImageContourPart {
public:
    const CContourReference& GetContour() const { return contour_; }
    int GetStartIndex() const { return start_; }
    int GetPixelCount() const;
    // Counted from the start of the part.
    CImagePoint GetPoint(int offset) const;

    bool IsValid() const override { return contour_.IsSet(); }
    bool ContainsPoint(const CContourPixel& pixel) const override;
    const CContourImage& GetContourImage() const override { return contour_->GetOwner(); }
    CFixedNumber GetExtent(int angle) const override;
    CFixedNumber GetDistance(CImagePoint point) const override;
    CFixedNumber GetStrokeWidth() const override;
    CContourPixel GetExtremePixelInRect(int angle, const CImageRect& rect) const override;
    CContourPixel GetClosestPixel(CImagePoint point) const override;
    CContourPixel GetClosestPixelInSector(CImagePoint point, int fromAngle, int toAngle) const override;
    CContourPixel GetClosestPixelInDirection(CImagePoint point, int angle) const override;
    CContourPixel GetRayHit(CImagePoint point, int angle) const override;

    // The rectangle, with the white pixels around it when the part lies on an outline.
    CImageRect GetPixelRect() const;
    // Whether the part lies in a hole of the other's contour, or deeper.
    bool IsInside(const CPartOfOneContour& other) const { return other.contour_->IsAncestorOf(*contour_); }
    // The mean deviation of the whole contour from the ellipse inscribed in the part's rectangle; 0 for none.
    double CalculateEllipseDeviation() const;

protected:
    CPartOfOneContour() = default;
    CPartOfOneContour(const CContour& contour, int start, int end);

    CContourReference contour_;
    int start_ = 0;
    int end_ = 0;

private:
    template <class Predicate>
    CContourPixel FindClosest(CImagePoint point, Predicate isEligible) const;
    CContourPixel FindPassFacing(CImagePoint pixel, int angle) const;
};

// A part whose start is its end has one pixel, yet ContainsPoint takes it for the whole loop; sets of parts rely on it.
class CSingleContourPart final : public CPartOfOneContour {
public:
    CSingleContourPart() = default;
    CSingleContourPart(const CContour& contour, int start, int end) : CPartOfOneContour(contour, start, end) {}
    explicit CSingleContourPart(const CContour& contour) : CPartOfOneContour(contour, 0, contour.GetPixelCount() - 1) {}
    CSingleContourPart(const CContourPixel& from, const CContourPixel& to);

    CContourPixel GetStartPixel() const { return { *contour_, start_ }; }
    CContourPixel GetEndPixel() const { return { *contour_, end_ }; }
    bool Intersects(const CSingleContourPart& other) const;

    CImageRect GetRect() const override;
    int GetLength() const override;

private:
    mutable std::optional<CImageRect> rect_;
    mutable std::optional<int> length_;
};

class CConnectedContour final : public CPartOfOneContour {
public:
    CConnectedContour() = default;
    explicit CConnectedContour(const CContour& contour) : CPartOfOneContour(contour, 0, contour.GetPixelCount() - 1) {}

    bool ContainsPoint(const CContourPixel& pixel) const override { return pixel.GetContour() == *contour_; }
    CImageRect GetRect() const override { return contour_->GetPixelRect(); }
    int GetLength() const override { return contour_->GetLength(); }
};

} // namespace Kestrel

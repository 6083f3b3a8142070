// A set of whole contours and stretches of contours from one image, measured together like a single part.
// Members never overlap and keep the order in which they came; whole contours are asked first.
#pragma once

#include "Images/Contours/SingleContourPart.h"

#include <vector>

namespace Kestrel {

class CMultipleContourParts final : public CImageContourPart {
public:
    CMultipleContourParts() = default;
    explicit CMultipleContourParts(const CConnectedContour& contour) : contours_{ contour } {}
    explicit CMultipleContourParts(const CSingleContourPart& part) : parts_{ part } {}

    std::span<const CConnectedContour> GetWholeContours() const { return contours_; }
    std::span<const CSingleContourPart> GetSingleParts() const { return parts_; }
    int GetCount() const { return static_cast<int>(contours_.size() + parts_.size()); }
    void Clear();

    // Merges with the members that it shares a pixel with.
    void AddSinglePart(CSingleContourPart part);
    // The two end pixels of the part stay in what borders it.
    void RemoveSinglePart(CSingleContourPart part);
    void AddContour(const CContour& contour);
    void RemoveContour(const CContour& contour);
    void AddParts(CMultipleContourParts other);
    void RemoveParts(CMultipleContourParts other);
    void KeepTopLevelContours();
    void KeepNestedContours();

    bool IsValid() const override { return GetCount() > 0; }
    bool ContainsPoint(const CContourPixel& pixel) const override;

    // These refuse an empty set.
    const CContourImage& GetContourImage() const override;
    CImageRect GetRect() const override;
    int GetLength() const override;
    // The straight distance between the two extreme pixels, so more than the size along the direction.
    CFixedNumber GetExtent(int angle) const override;
    CFixedNumber GetDistance(CImagePoint point) const override;
    CFixedNumber GetStrokeWidth() const override;
    CContourPixel GetExtremePixelInRect(int angle, const CImageRect& rect) const override;
    CContourPixel GetClosestPixel(CImagePoint point) const override;
    CContourPixel GetClosestPixelInSector(CImagePoint point, int fromAngle, int toAngle) const override;
    CContourPixel GetClosestPixelInDirection(CImagePoint point, int angle) const override;
    CContourPixel GetRayHit(CImagePoint point, int angle) const override;

private:
    std::vector<CConnectedContour> contours_;
    std::vector<CSingleContourPart> parts_;

    void CheckSameImage(const CSingleContourPart& part) const;
    bool HasWhole(const CContourReference& contour) const;
    template <class Predicate>
    void RemoveMembersIf(Predicate isOnUnwantedContour);
    template <class Visitor>
    void ForEachMember(Visitor visit) const;
    template <class Question, class Cost>
    CContourPixel FindBestAnswer(Question ask, Cost getCost) const;
    template <class Question>
    CContourPixel FindClosestAnswer(CImagePoint point, Question ask) const;
};

CMultipleContourParts GetTopLevelContours(const CContourImage& image);
CMultipleContourParts GetAllContours(const CContourImage& image);
// The holes of an outline, or the regions inside a hole.
CMultipleContourParts GetInnerContours(const CContour& contour);
// Those, and everything inside them.
CMultipleContourParts GetNestedContours(const CContour& contour);

} // namespace Kestrel

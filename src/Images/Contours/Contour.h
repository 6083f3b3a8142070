// One closed contour of a bilevel image: the outline of a black region, or of a hole in one. It runs along the cracks
// between pixels with black on its right hand, so outlines go clockwise on the screen and holes the other way.
// Corner (x, y) is the top-left corner of pixel (x, y).
#pragma once

#include "Images/Geometry/ImageRect.h"

#include <cstdint>
#include <optional>
#include <span>

namespace Kestrel {

class CContour;
class CContourImage;

// A unit step along a pixel edge. Each is a right turn from the one before.
enum class Step : uint8_t { Right, Down, Left, Up };

constexpr Step TurnRight(Step step, int quarterTurns = 1)
{
    return static_cast<Step>((static_cast<int>(step) + quarterTurns) & 3);
}

constexpr CImageVector GetStepVector(Step step)
{
    constexpr CImageVector Vectors[] = { { 1, 0 }, { 0, 1 }, { -1, 0 }, { 0, -1 } };
    return Vectors[static_cast<int>(step)];
}

// The black pixel beside a step that begins at the corner.
constexpr CImagePoint GetPixelOfStep(CImagePoint corner, Step step)
{
    constexpr CImageVector Offsets[] = { { 0, 0 }, { -1, 0 }, { -1, -1 }, { 0, -1 } };
    return corner + Offsets[static_cast<int>(step)];
}

// The contours directly inside one contour, or the top-level ones, ordered by their lowest row and then left to right.
class CSiblingContours {
public:
    struct CIterator {
        const CContour* contour;

        const CContour& operator*() const { return *contour; }
        CIterator& operator++();
        bool operator==(const CIterator&) const = default;
    };

    // From the siblings together with all their descendants.
    explicit CSiblingContours(std::span<const CContour> subtrees);

    CIterator begin() const { return begin_; }
    CIterator end() const { return end_; }

private:
    CIterator begin_;
    CIterator end_;
};

class CContour {
public:
    const CContourImage& GetOwner() const { return *owner_; }
    // Null for a top-level contour.
    const CContour* GetParent() const { return parent_; }
    CSiblingContours GetChildren() const { return CSiblingContours(GetDescendants()); }
    // Depth first, each contour before those inside it.
    std::span<const CContour> GetDescendants() const { return { this + 1, static_cast<size_t>(descendantCount_) }; }
    bool IsAncestorOf(const CContour& other) const;
    // Children that are wider or taller than the size.
    int CountChildrenLargerThan(CFixedNumber size) const;
    bool HasChildLargerThan(CFixedNumber size) const { return CountChildrenLargerThan(size) > 0; }

    CImagePoint GetStart() const { return start_; }
    std::span<const Step> GetSteps() const { return steps_; }
    // The black pixels along the contour, in its order; a stroke one pixel wide is listed once for each side.
    std::span<const CImagePoint> GetPixels() const { return pixels_; }
    int GetPixelCount() const { return static_cast<int>(pixels_.size()); }

    // Calls visit(corner, step, pixelIndex) for each step. The index reaches the pixel count when the last steps
    // come back to the first pixel.
    template <typename Visitor>
    void ForEachStep(Visitor visit) const;

    // Of the corners.
    const CImageRect& GetCornerRect() const { return cornerRect_; }
    int GetWidth() const { return cornerRect_.right - cornerRect_.left; }
    int GetHeight() const { return cornerRect_.bottom - cornerRect_.top; }
    // Of the boundary pixels.
    CImageRect GetPixelRect() const;

    bool IsHole() const { return area_ < 0; }
    // The pixels enclosed; negative for a hole.
    int GetArea() const { return area_; }
    int GetSubtreeArea() const;
    // Between the contour from one boundary pixel forward to another and the chord that closes it.
    CFixedNumber GetArcArea(int from, int to) const;

    // Lengths run through the boundary pixels and are in whole pixels.
    int GetLength() const;
    int GetLengthWithChildren() const;
    int GetSubtreeLength() const;
    int GetArcLength(int from, int to) const;

    CImageSegment GetFarthestPixels() const;
    // Whether the contour encloses the pixel, whatever lies in between.
    bool ContainsPixel(CImagePoint pixel) const;
    // Turns inside the rectangle and crossings of its border, those of all contours inside this one included.
    int CountTurnsInRect(const CImageRect& rect) const;

private:
    friend class CContourImage;

    const CContourImage* owner_ = nullptr;
    const CContour* parent_ = nullptr;
    // The descendants follow the contour directly in the owner's array.
    int descendantCount_ = 0;
    CImagePoint start_;
    std::span<const Step> steps_;
    std::span<const CImagePoint> pixels_;
    CImageRect cornerRect_;
    int area_ = 0;
    mutable std::optional<int> length_;
    mutable std::optional<CImageSegment> farthestPixels_;

    int SumSubpixelsForward(int from, int count) const;
    CImageSegment FindFarthestPixels() const;
};

// What a step adds to the signed area of its contour.
constexpr int GetAreaOfStep(CImagePoint corner, Step step)
{
    return -GetStepVector(step).x * corner.y;
}

template <typename Visitor>
void CContour::ForEachStep(Visitor visit) const
{
    CImagePoint corner = start_;
    Step previous = steps_.front();
    int pixelIndex = -1;
    for (const Step step : steps_) {
        // A right turn goes around a corner of the same pixel.
        pixelIndex += step != TurnRight(previous) ? 1 : 0;
        visit(corner, step, pixelIndex);
        corner = corner + GetStepVector(step);
        previous = step;
    }
}

inline CSiblingContours::CSiblingContours(std::span<const CContour> subtrees)
    : begin_{ subtrees.data() }, end_{ subtrees.data() + subtrees.size() }
{
}

inline CSiblingContours::CIterator& CSiblingContours::CIterator::operator++()
{
    contour += 1 + contour->GetDescendants().size();
    return *this;
}

} // namespace Kestrel

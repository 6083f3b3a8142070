#include "Images/Contours/Contourizer.h"

#include "Images/Rle/RLEImage.h"

#include <cstdlib>

namespace Kestrel {

namespace {

// Every run has two sides, and each side is one vertical step of some contour: up on the left, down on the right.
// The contourizer links each side to the one that its contour reaches next, and then walks the rings.
class CContourizer {
public:
    explicit CContourizer(const CRLEImage& image);

    CTracedContours Trace();

private:
    static constexpr int NotTraced = -1;

    struct CRunSide {
        int16_t x;
        int16_t row;
        int next = 0;
        int contour = NotTraced;
    };

    // In reading order, so the left sides have the even indices.
    std::vector<CRunSide> sides_;
    CTracedContours traced_;

    static bool IsLeftSide(int side) { return side % 2 == 0; }
    int GetSideCount() const { return static_cast<int>(sides_.size()); }
    void LinkRows(int upperBegin, int lowerBegin, int lowerEnd);
    void TraceContour(int lastSide);
    int FindParent(int lastSide, bool isHole) const;
};

CContourizer::CContourizer(const CRLEImage& image)
{
    sides_.reserve(2 * static_cast<size_t>(image.GetRunCount()));
    int upperBegin = 0;
    for (const CRLERow& row : image.Rows()) {
        const int lowerBegin = GetSideCount();
        for (const CRLERun run : row) {
            sides_.push_back({ run.start, static_cast<int16_t>(row.y) });
            sides_.push_back({ run.end, static_cast<int16_t>(row.y) });
        }
        LinkRows(upperBegin, lowerBegin, GetSideCount());
        upperBegin = lowerBegin;
    }
    LinkRows(upperBegin, GetSideCount(), GetSideCount());
}

// Taken from left to right, the sides of two neighbouring rows pair up: between the two of a pair exactly one of the
// rows is black, and the contour follows that horizontal crack from one side to the other.
void CContourizer::LinkRows(int upperBegin, int lowerBegin, int lowerEnd)
{
    int upper = upperBegin;
    int lower = lowerBegin;
    const auto takeNext = [&] {
        if (upper == lowerBegin || lower == lowerEnd)
            return upper == lowerBegin ? lower++ : upper++;
        // Where one run ends and the other starts, the start goes first: that keeps diagonal neighbours together.
        const bool isUpperFirst =
            sides_[upper].x != sides_[lower].x ? sides_[upper].x < sides_[lower].x : IsLeftSide(upper);
        return isUpperFirst ? upper++ : lower++;
    };
    while (upper < lowerBegin || lower < lowerEnd) {
        const int one = takeNext();
        const int other = takeNext();
        const bool oneArrivesAtCrack = IsLeftSide(one) == (one >= lowerBegin);
        if (oneArrivesAtCrack)
            sides_[one].next = other;
        else
            sides_[other].next = one;
    }
}

CTracedContours CContourizer::Trace()
{
    traced_.steps.reserve(2 * sides_.size());
    for (int side = GetSideCount() - 1; side >= 0; --side)
        if (sides_[side].contour == NotTraced)
            TraceContour(side);
    return std::move(traced_);
}

void CContourizer::TraceContour(int lastSide)
{
    // Black lies to the right of a hole's last side, and white to the right of an outline's.
    const bool isHole = IsLeftSide(lastSide);
    const int startSide = isHole ? lastSide - 1 : lastSide;
    const int firstStep = static_cast<int>(traced_.steps.size());
    const int contour = static_cast<int>(traced_.contours.size());

    int side = startSide;
    do {
        const int next = sides_[side].next;
        const int shift = sides_[next].x - sides_[side].x;
        for (int count = std::abs(shift); count > 0; --count)
            traced_.steps.push_back(shift > 0 ? Step::Right : Step::Left);
        traced_.steps.push_back(IsLeftSide(next) ? Step::Up : Step::Down);
        sides_[next].contour = contour;
        side = next;
    } while (side != startSide);

    traced_.contours.push_back({ .start = { sides_[startSide].x, sides_[startSide].row + 1 },
                                 .firstStep = firstStep,
                                 .stepCount = static_cast<int>(traced_.steps.size()) - firstStep,
                                 .parent = FindParent(lastSide, isHole),
                                 .isHole = isHole });
}

// The next side in the row borders the region around the contour, so it belongs to the parent or to a sibling.
int CContourizer::FindParent(int lastSide, bool isHole) const
{
    const int neighbourSide = lastSide + 1;
    if (neighbourSide == GetSideCount() || sides_[neighbourSide].row != sides_[lastSide].row)
        return CTracedContour::NoParent;
    const int neighbour = sides_[neighbourSide].contour;
    return traced_.contours[neighbour].isHole != isHole ? neighbour : traced_.contours[neighbour].parent;
}

} // namespace

CTracedContours Contourize(const CRLEImage& image)
{
    return CContourizer(image).Trace();
}

} // namespace Kestrel

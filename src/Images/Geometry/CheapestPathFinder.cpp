/*
 * Finds the cut by dynamic programming over the pixel corners, column by column from left to
 * right. The constructor copies the ink of the rectangle, FindPath then computes the cheapest cost
 * of reaching every corner, and TraceBack follows the recorded arrivals from the cheapest
 * permitted end back to the left border. Costs are needed only for the current and the previous
 * column, but arrivals are kept for all columns. Inside the class, rows and columns count from the
 * rectangle's top-left corner.
 */
#include "Images/Geometry/CheapestPathFinder.h"

#include "Platform/Vsk/Arithmetic.h"

#include <algorithm>
#include <cstdlib>

namespace Kestrel {

namespace {

// The last step of the cheapest path to a corner.
enum class Arrival : uint8_t { Start, FromLeft, FromAbove, FromBelow, FromUpperLeft, FromLowerLeft };

// Works in coordinates relative to the rectangle, one column of corners after the other.
class CCheapestPathFinder {
public:
    CCheapestPathFinder(const CRLEImage& image, const CCheapestPathRequest& request, const CCheapestPathCosts& costs);

    std::vector<int> FindPath();

private:
    const CCheapestPathCosts prices_;
    const int top_;
    const int width_;
    const int height_;
    const int middleRow_;
    const int lowestEndRow_;
    const int highestEndRow_;
    // The rectangle with a frame of one pixel: a step along its border parts ink that reaches over the border.
    std::vector<uint8_t> ink_;
    std::vector<Arrival> arrivals_;
    // Of the cheapest paths to the corners of the current column.
    std::vector<int64_t> costs_;

    // Accepts -1 up to and including the width or height, which the frame provides for.
    bool IsBlack(int x, int y) const { return ink_[static_cast<size_t>(y + 1) * (width_ + 2) + x + 1] != 0; }
    Arrival& ArrivalAt(int x, int y) { return arrivals_[static_cast<size_t>(x) * (height_ + 1) + y]; }
    // The pixel rows on both sides of the middle row have distance 0: with middle row 5, rows 4
    // and 5 give 0, rows 3 and 6 give 1.
    int64_t DistanceOfPixelRow(int y) const { return y < middleRow_ ? middleRow_ - y - 1 : y - middleRow_; }
    int64_t InkCost(bool isInk, int64_t distance) const
    {
        return isInk ? prices_.ink + prices_.distanceInk * distance : 0;
    }
    int64_t HorizontalCost(int x, int y) const;
    int64_t VerticalCost(int x, int y) const;
    int64_t DiagonalCost(int x, int y) const;

    void Offer(int x, int y, int64_t cost, Arrival arrival);
    void EnterFirstColumn();
    void EnterColumn(int x, const std::vector<int64_t>& previous);
    std::vector<int> TraceBack(int endRow);
};

CCheapestPathFinder::CCheapestPathFinder(const CRLEImage& image, const CCheapestPathRequest& request,
                                         const CCheapestPathCosts& costs)
    : prices_(costs),
      top_(request.rect.top),
      width_(request.rect.Width()),
      height_(request.rect.Height()),
      middleRow_(request.middleRow - top_),
      lowestEndRow_(request.lowestEndRow - top_),
      highestEndRow_(request.highestEndRow - top_)
{
    VSK_ASSERT(!request.rect.IsEmpty() && image.Rect().Contains(request.rect));
    VSK_ASSERT(0 <= middleRow_ && middleRow_ <= height_);
    VSK_ASSERT(0 <= lowestEndRow_ && lowestEndRow_ <= highestEndRow_ && highestEndRow_ <= height_);

    const CRect frame = request.rect.Inflated(1, 1);
    ink_.resize(frame.Area());
    // The frame may reach outside the image; those pixels keep the 0 from the resize and count as
    // white.
    for (const CRLERow& row : image.Rows(std::max(frame.top, 0), std::min(frame.bottom, image.Height()))) {
        for (const CRLERun run : row)
            for (int x = std::max<int>(run.start, frame.left); x < std::min<int>(run.end, frame.right); ++x)
                ink_[static_cast<size_t>(row.y - frame.top) * frame.Width() + x - frame.left] = 1;
    }
    // The resize fills in Start, which stays in column 0 because no step there is recorded.
    arrivals_.resize(static_cast<size_t>(width_ + 1) * (height_ + 1));
    costs_.resize(height_ + 1);
}

int64_t CCheapestPathFinder::HorizontalCost(int x, int y) const
{
    const int64_t distance = std::abs(middleRow_ - y);
    // The step runs between the pixels above and below it and parts ink only if both are black.
    return prices_.distance * distance + InkCost(IsBlack(x, y - 1) && IsBlack(x, y), distance);
}

int64_t CCheapestPathFinder::VerticalCost(int x, int y) const
{
    const int64_t distance = DistanceOfPixelRow(y);
    // The step goes from corner y to y + 1, between the pixels left and right of it.
    return prices_.distance * distance + InkCost(IsBlack(x - 1, y) && IsBlack(x, y), distance);
}

int64_t CCheapestPathFinder::DiagonalCost(int x, int y) const
{
    // 23/16 stands for the square root of two.
    const int64_t distance = DistanceOfPixelRow(y);
    // A diagonal goes through a single pixel, so that one alone decides. An ink cost of 16 becomes
    // 23; the price for distance isn't stretched.
    return prices_.distance * distance + Vsk::RoundDivideAwayFromZero(InkCost(IsBlack(x, y), distance) * 23, 16);
}

void CCheapestPathFinder::Offer(int x, int y, int64_t cost, Arrival arrival)
{
    // Must stay strict. If equal costs replaced the arrival, two corners joined by a free vertical
    // step could point at each other, and TraceBack would never end.
    if (cost < costs_[y]) {
        costs_[y] = cost;
        ArrivalAt(x, y) = arrival;
    }
}

void CCheapestPathFinder::EnterFirstColumn()
{
    // The permitted start rows cost 0 from the resize. Other rows pay for the walk along the left
    // border from the nearest permitted one.
    for (int y = lowestEndRow_ - 1; y >= 0; --y)
        costs_[y] = costs_[y + 1] + VerticalCost(0, y);
    for (int y = highestEndRow_ + 1; y <= height_; ++y)
        costs_[y] = costs_[y - 1] + VerticalCost(0, y - 1);
}

void CCheapestPathFinder::EnterColumn(int x, const std::vector<int64_t>& previous)
{
    // Arrivals from the previous column must be settled for all rows before the vertical sweeps
    // extend them. The plain assignment also overwrites the stale costs left by the swap.
    for (int y = 0; y <= height_; ++y) {
        costs_[y] = previous[y] + HorizontalCost(x - 1, y);
        ArrivalAt(x, y) = Arrival::FromLeft;
        if (y > 0)
            Offer(x, y, previous[y - 1] + DiagonalCost(x - 1, y - 1), Arrival::FromUpperLeft);
        if (y < height_)
            Offer(x, y, previous[y + 1] + DiagonalCost(x - 1, y), Arrival::FromLowerLeft);
    }
    // One sweep down and one up suffice: with no negative price, a cheapest path never needs to go
    // both ways within a column.
    for (int y = 0; y < height_; ++y)
        Offer(x, y + 1, costs_[y] + VerticalCost(x, y), Arrival::FromAbove);
    for (int y = height_ - 1; y >= 0; --y)
        Offer(x, y, costs_[y + 1] + VerticalCost(x, y), Arrival::FromBelow);
}

std::vector<int> CCheapestPathFinder::FindPath()
{
    EnterFirstColumn();
    std::vector<int64_t> previous(costs_.size());
    for (int x = 1; x <= width_; ++x) {
        // Hands the finished column over as the previous one without copying.
        costs_.swap(previous);
        EnterColumn(x, previous);
    }
    // The end row is included, hence the + 1. Of equally cheap ends the topmost wins.
    const auto cheapestEnd = std::min_element(costs_.begin() + lowestEndRow_, costs_.begin() + highestEndRow_ + 1);
    return TraceBack(static_cast<int>(cheapestEnd - costs_.begin()));
}

std::vector<int> CCheapestPathFinder::TraceBack(int endRow)
{
    std::vector<int> cut(width_);
    // Each move to the left fills one entry of the cut, while vertical moves change only the row.
    // So exactly one row is stored per pixel column.
    for (int x = width_, y = endRow; x > 0;) {
        // A pixel crossed diagonally goes to the side of the cut that is away from the middle row.
        const int towardMiddle = y < middleRow_ ? 1 : 0;
        switch (ArrivalAt(x, y)) {
        case Arrival::FromLeft:
            cut[--x] = top_ + y;
            break;
        case Arrival::FromAbove:
            --y;
            break;
        case Arrival::FromBelow:
            ++y;
            break;
        // With middle row 5, arriving at corner row 3 crosses pixel row 2 and stores 3, leaving
        // that pixel above the cut. At corner row 8 it crosses row 7 and stores 7, leaving the
        // pixel below.
        case Arrival::FromUpperLeft:
            cut[--x] = top_ + --y + towardMiddle;
            break;
        case Arrival::FromLowerLeft:
            cut[--x] = top_ + y++ + towardMiddle;
            break;
        case Arrival::Start:
            VSK_FAIL();
        }
    }
    return cut;
}

} // namespace

std::vector<int> FindCheapestPath(const CRLEImage& image, const CCheapestPathRequest& request,
                                  const CCheapestPathCosts& costs)
{
    // A negative price would let the path go up and down for ever.
    VSK_ASSERT(costs.distance >= 0 && costs.ink >= 0 && costs.distanceInk >= 0);
    return CCheapestPathFinder(image, request, costs).FindPath();
}

} // namespace Kestrel

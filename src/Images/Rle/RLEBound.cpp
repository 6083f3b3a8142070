/*
 * Holds a cut as one crossing per row, a pointer into the image's runs with a column, and moves it
 * rightwards. AdvanceTo makes a straight cut, while SetRange lets FindPath push the rows' gaps
 * along until they form a connected white path. IsBefore makes the same search on scratch pointers
 * and leaves the cut alone. Copies share one body until one of them moves, and the body holds the
 * image because the crossings point into its rows. Comparing and extracting work on the crossings
 * of two cuts, row by row.
 */
#include "Images/Rle/RLEBound.h"

#include "Images/Rle/ScratchArray.h"

#include <algorithm>
#include <cstdlib>

namespace Kestrel {

namespace {

using CCrossing = CRLEBound::CCrossing;

// A white gap of a row is named by the run that follows it.
int GapStart(const CRLERun* gap)
{
    // For the first run of a row this reads the terminator in front of it, so each row, the top
    // one too, needs one there.
    return gap[-1].end;
}

int GapEnd(const CRLERun* gap)
{
    return gap->start;
}

// Moves every row's gap rightwards to the leftmost chain of gaps that overlap from the top row to the bottom row and
// start at `left` or before. A gap that leads nowhere does so whichever way it was reached, so no row ever goes back.
bool FindPath(std::span<const CRLERun*> gaps, int left)
{
    for (std::size_t y = 0; y < gaps.size();) {
        // Gaps move only to the right, so a start past `left` can never come back within it.
        if (GapStart(gaps[y]) > left)
            return false;
        // Under a gap 10 to 20, a gap 2 to 8 moves on itself, whereas for one at 22 to 30 the
        // upper row moves and is then checked again against the row above it. Gaps 10 to 20 and 20
        // to 30 meet only at a corner and do not connect. The gap before a terminator ends at
        // 32767, so no row runs past its end.
        if (y > 0 && GapEnd(gaps[y]) <= GapStart(gaps[y - 1]))
            ++gaps[y];
        else if (y > 0 && GapStart(gaps[y]) >= GapEnd(gaps[y - 1]))
            ++gaps[--y];
        else
            ++y;
    }
    return true;
}

const CRLERun* FindFirstGapEndingFrom(const CRLERun* gap, int column)
{
    while (GapEnd(gap) < column)
        ++gap;
    return gap;
}

bool TouchesDiagonally(std::span<const CCrossing> rows)
{
    return std::adjacent_find(
               rows.begin(), rows.end(),
               [](const CCrossing& upper, const CCrossing& lower) {
                   // If the upper gap ends at 12 and the lower one starts at 12, the black right
                   // of the one and left of the other meet at a corner.
                   return GapEnd(upper.run) == GapStart(lower.run) || GapEnd(lower.run) == GapStart(upper.run);
               })
           != rows.end();
}

// Per column, the number of rows from the first black one on, in the order in which the rows are given.
template <class Iterator>
std::vector<int> CalculateProfile(Iterator row, Iterator end, int width)
{
    std::vector<int> profile(width + 1);
    for (; row != end; ++row) {
        // The count falls from row to row, so the maximum keeps the first black row: row 3 of 10
        // gives 7.
        const int rowsLeft = static_cast<int>(end - row);
        for (const CRLERun* run = row->run; !run->IsTerminator(); ++run)
            for (int x = run->start; x < run->end; ++x)
                profile[x] = std::max(profile[x], rowsLeft);
    }
    return profile;
}

} // namespace

CRLEBound::CRLEBound(const CRLEImage& image) : body_(std::make_shared<CBody>())
{
    body_->image = image;
    // Starting from the width keeps empty rows, whose crossing is 32767, from pushing the right
    // side out of the image.
    body_->right = image.Width();
    body_->rows.reserve(image.Height());
    for (const CRLERow& row : image.Rows()) {
        body_->rows.push_back({ row.data(), row.data()->start });
        body_->right = std::min(body_->right, body_->rows.back().x);
    }
}

CRLEBound::CBody& CRLEBound::MutableBody()
{
    // The copied crossings remain valid, because the copied image shares its rows.
    if (body_.use_count() != 1)
        body_ = std::make_shared<CBody>(Body());
    return *body_;
}

void CRLEBound::AdvanceTo(int column)
{
    VSK_ASSERT(column >= Right() && column <= MaxRLEImageSide);
    CBody& body = MutableBody();
    body.touchesBlack = false;
    body.right = body.image.Width();
    for (CCrossing& row : body.rows) {
        // The terminator's end is huge when read as unsigned, so the loop stops there at the
        // latest.
        while (row.run->UnsignedEnd() <= column)
            ++row.run;
        // At column 12 a run 10 to 15 is cut: it remains the row's run, and the crossing is 12.
        body.touchesBlack |= row.run->start < column;
        row.x = std::max<int>(row.run->start, column);
        body.left = std::max(body.left, GapStart(row.run));
        body.right = std::min(body.right, row.x);
    }
    // A cut through black has no corridor, so both sides become the column; `right` already is.
    if (body.touchesBlack)
        body.left = column;
    else
        body.touchesBlack = body.left == body.right && TouchesDiagonally(body.rows);
}

void CRLEBound::SetRange(int left, int right)
{
    VSK_ASSERT(left >= Left() && right >= Right() && left <= Image().Width() && right <= Image().Width());
    // A straight corridor is white in every row between its sides, so a straight cut along its
    // right side will do. At equal sides the path may still bend.
    if (left < right) {
        AdvanceTo(right);
        VSK_ASSERT(Left() == left && Right() == right && !TouchesBlack());
        return;
    }

    CBody& body = MutableBody();
    CScratchArray<const CRLERun*> gaps(body.image.Height());
    // `right` is the leftmost black right of the path, so no gap that ends before it can belong to
    // the path.
    for (std::size_t y = 0; y < gaps.size(); ++y)
        gaps[y] = FindFirstGapEndingFrom(body.rows[y].run, right);
    // Called outside the assertion because it also moves the gaps.
    const bool hasPath = FindPath(gaps, left);
    VSK_ASSERT(hasPath);
    for (std::size_t y = 0; y < gaps.size(); ++y)
        body.rows[y] = { gaps[y], GapEnd(gaps[y]) };
    body.left = left;
    body.right = right;
    body.touchesBlack = false;
}

bool CRLEBound::IsBefore(int left, int right) const
{
    // When the two corridors do not overlap at all, the rows need no look.
    if (std::min(left, right) > std::max(Left(), Right()))
        return true;
    if (std::max(left, right) < std::min(Left(), Right()))
        return false;

    const std::span<const CCrossing> rows = Crossings();
    CScratchArray<const CRLERun*> gaps(Image().Height());
    for (std::size_t y = 0; y < gaps.size(); ++y) {
        // This cut may already be past the corridor, so each row also steps back to its earliest
        // gap that ends at `right` or later, but not beyond the start of the row.
        gaps[y] = FindFirstGapEndingFrom(rows[y].run, right);
        while (!gaps[y][-1].IsTerminator() && GapEnd(gaps[y] - 1) >= right)
            --gaps[y];
    }
    const bool hasPath = FindPath(gaps, left);
    VSK_ASSERT(hasPath);

    bool someRowIsBefore = false;
    for (std::size_t y = 0; y < gaps.size(); ++y) {
        // One row past the path settles it. A cut that equals the path in all rows is not before
        // it either.
        if (rows[y].x > GapEnd(gaps[y]))
            return false;
        someRowIsBefore |= rows[y].x < GapEnd(gaps[y]);
    }
    return someRowIsBefore;
}

bool CRLEBound::IsNear(const CRLEBound& other, int tolerance) const
{
    VSK_ASSERT(tolerance >= 0 && Image().SharesRowsWith(other.Image()));
    const int width = Image().Width();
    const auto areNear = [tolerance](int a, int b) { return std::abs(a - b) <= tolerance; };
    return areNear(Left(), other.Left()) && areNear(Right(), other.Right())
           && std::equal(body_->rows.begin(), body_->rows.end(), other.body_->rows.begin(),
                         [&](const CCrossing& a, const CCrossing& b) {
                             // A row with no black left counts as if its next black began at the
                             // right edge. In an image 100 wide, 32767 and 98 are then 2 apart.
                             return areNear(std::min(a.x, width), std::min(b.x, width));
                         });
}

BoundOrder CRLEBound::Compare(const CRLEBound& other) const
{
    // Corridors that lie strictly apart give the order without a look at the rows.
    if (std::max(Left(), Right()) < std::min(other.Left(), other.Right()))
        return BoundOrder::Before;
    if (std::min(Left(), Right()) > std::max(other.Left(), other.Right()))
        return BoundOrder::After;
    if (body_ == other.body_)
        return BoundOrder::Same;

    VSK_ASSERT(body_->rows.size() == other.body_->rows.size());
    bool someRowIsBefore = false;
    bool someRowIsAfter = false;
    for (std::size_t y = 0; y < body_->rows.size(); ++y) {
        someRowIsBefore |= body_->rows[y].x < other.body_->rows[y].x;
        someRowIsAfter |= body_->rows[y].x > other.body_->rows[y].x;
    }
    if (someRowIsBefore)
        return someRowIsAfter ? BoundOrder::Crossing : BoundOrder::Before;
    return someRowIsAfter ? BoundOrder::After : BoundOrder::Same;
}

CRowRange CRLEBound::GetDifferingRows(const CRLEBound& other) const
{
    VSK_ASSERT(Crossings().size() == other.Crossings().size());
    const int width = Image().Width();
    const auto isSame = [&](int y) {
        return std::min(body_->rows[y].x, width) == std::min(other.body_->rows[y].x, width);
    };
    // Only the equal rows at the top and bottom are trimmed. If rows 3 and 6 of 10 differ, the
    // range is 3 to 7, with 4 and 5 in it.
    CRowRange range{ 0, Image().Height() };
    while (range.first < range.end && isSame(range.first))
        ++range.first;
    while (range.first < range.end && isSame(range.end - 1))
        --range.end;
    return range;
}

CImageCutOut CRLEBound::ExtractImageBetween(const CRLEBound& rightBound, bool clipRows) const
{
    VSK_ASSERT(Image().SharesRowsWith(rightBound.Image()));
    const CRowRange range = clipRows ? GetDifferingRows(rightBound) : CRowRange{ 0, Image().Height() };
    // From the first black after this cut to the last black before the other, so white at the
    // sides is left out.
    const int left = Right();
    const int right = rightBound.Left();
    if (range.first == range.end || left >= right)
        return { {}, left, range.first };

    const std::span<const CCrossing> from = Crossings();
    const std::span<const CCrossing> to = rightBound.Crossings();
    // Besides the whole runs, a row holds the one that the right cut goes through, and its terminator.
    int capacity = 0;
    // Where the cuts cross, the run difference is negative and counts as 0.
    for (int y = range.first; y < range.end; ++y)
        capacity += std::max(static_cast<int>(to[y].run - from[y].run), 0) + 2;

    CRLEImage image(right - left, range.end - range.first, capacity);
    CRLERun* destination = image.MutableRuns();
    for (int y = range.first; y < range.end; ++y) {
        // Right() bounds the crossings from the left, so the shifted columns do not fall below 0.
        // With `left` 10, a run 12 to 18 becomes 2 to 8, or 2 to 5 if the right cut goes through
        // it at 15.
        const int start = from[y].x;
        const int end = std::min(to[y].x, right);
        for (const CRLERun* run = from[y].run; start < end && run->start < end; ++run)
            *destination++ = CRLERun(std::max<int>(run->start, start) - left, std::min<int>(run->end, end) - left);
        *destination++ = RLETerminator;
    }
    return { std::move(image), left, range.first };
}

std::vector<int> CRLEBound::CalculateUpperProfile() const
{
    return CalculateProfile(Body().rows.begin(), Body().rows.end(), Image().Width());
}

std::vector<int> CRLEBound::CalculateLowerProfile() const
{
    // Counted from the bottom up, the first black row is the lowest one: row 6 of 10 gives 7.
    return CalculateProfile(Body().rows.rbegin(), Body().rows.rend(), Image().Width());
}

} // namespace Kestrel

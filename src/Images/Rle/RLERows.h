// The cell form of bilevel rows, and the primitives that work on it.
//
// A row is its black runs from left to right followed by one terminator; a block of rows is such rows one after
// another. The primitives neither check nor allocate. Each returns the cell after the last one it wrote, so calls
// chain. Those that never write more cells than they read say "in place" and accept their source as the destination.
#pragma once

#include <cstdint>
#include <span>
#include <vector>

namespace Kestrel {

// Columns are 16-bit, and the largest value is taken by the terminator.
constexpr int MaxRLEImageSide = 32766;

// The black columns [start, end) of a row. Runs of one row never touch.
struct CRLERun {
    static constexpr int TerminatorStart = 32767;

    std::int16_t start;
    std::int16_t end;

    CRLERun() = default;
    constexpr CRLERun(int from, int to) : start(static_cast<std::int16_t>(from)), end(static_cast<std::int16_t>(to)) {}

    constexpr int Length() const { return end - start; }
    constexpr bool IsTerminator() const { return start == TerminatorStart; }
    // 65535 for the terminator, so a scan that skips the runs ending before some column stops there by itself.
    constexpr int UnsignedEnd() const { return static_cast<std::uint16_t>(end); }

    friend constexpr bool operator==(const CRLERun&, const CRLERun&) = default;
};

// Starts right of every column and ends left of every column.
constexpr CRLERun RLETerminator(CRLERun::TerminatorStart, -1);
inline constexpr CRLERun EmptyRLERow[] = { RLETerminator };

// The most cells that one row of this width can take, its terminator included.
constexpr int MaxRLERowCells(int width)
{
    return (width + 3) / 2;
}

inline const CRLERun* NextRLERow(const CRLERun* row)
{
    while (!row->IsTerminator())
        ++row;
    return row + 1;
}

const CRLERun* SkipRLERows(const CRLERun* rows, int rowCount);

// The runs of row `y`, without the terminator. data() is the terminated row that the primitives take.
struct CRLERow : std::span<const CRLERun> {
    int y = 0;

    int BlackLength() const
    {
        int length = 0;
        for (const CRLERun run : *this)
            length += run.Length();
        return length;
    }
};

// A block of rows for range-for: `for (const CRLERow& row : image.Rows()) for (CRLERun run : row) ...`
class CRLERows {
public:
    struct CEnd {};

    class CIterator {
    public:
        CIterator(const CRLERun* first, int top, int bottom) : bottom_(bottom) { Enter(first, top); }
        const CRLERow& operator*() const { return row_; }
        void operator++() { Enter(row_.data() + row_.size() + 1, row_.y + 1); }
        bool operator==(CEnd) const { return row_.y >= bottom_; }

    private:
        void Enter(const CRLERun* first, int y)
        {
            row_ = { { first, y < bottom_ ? NextRLERow(first) - 1 : first }, y };
        }

        CRLERow row_;
        int bottom_;
    };

    // `top` is the number that the first row gets.
    CRLERows(const CRLERun* first, int rowCount, int top = 0) : first_(first), top_(top), bottom_(top + rowCount) {}
    CIterator begin() const { return { first_, top_, bottom_ }; }
    CEnd end() const { return {}; }

private:
    const CRLERun* first_;
    int top_;
    int bottom_;
};

// Moving and cutting

CRLERun* WriteEmptyRLERows(CRLERun* destination, int rowCount);
// In place.
CRLERun* CopyRLERows(const CRLERun* source, CRLERun* destination, int rowCount);
// In place.
CRLERun* ShiftRLERows(const CRLERun* source, CRLERun* destination, int dx, int rowCount);
// Keeps the columns [left, right) and adds `offset` to them. In place.
CRLERun* CropRLERows(const CRLERun* source, int left, int right, CRLERun* destination, int offset, int rowCount);
// In place.
CRLERun* MirrorRLERows(const CRLERun* source, CRLERun* destination, int width, int rowCount);
// In place.
CRLERun* DoubleRLERows(const CRLERun* source, CRLERun* destination, int rowCount);
// Moves every column boundary x to table[x], drops the runs that vanish and joins those that meet. In place.
CRLERun* MapAndMergeRLERows(const CRLERun* source, CRLERun* destination, std::span<const int> table, int rowCount);

// Logic

using RLERowOperation = CRLERun* (*)(const CRLERun* first, const CRLERun* second, CRLERun* destination);

CRLERun* IntersectRLERows(const CRLERun* first, const CRLERun* second, CRLERun* destination);
CRLERun* UniteRLERows(const CRLERun* first, const CRLERun* second, CRLERun* destination);
// The black of `first` that is white in `second`.
CRLERun* SubtractRLERows(const CRLERun* first, const CRLERun* second, CRLERun* destination);
CRLERun* InvertRLERows(const CRLERun* source, CRLERun* destination, int width, int rowCount);
// Writes rowCount + 1 rows: each source row united with the one above it, then the last row alone.
CRLERun* UniteAdjacentRLERows(const CRLERun* source, CRLERun* destination, int rowCount);
// Writes rowCount - 1 rows: each source row intersected with the one below it.
CRLERun* IntersectAdjacentRLERows(const CRLERun* source, CRLERun* destination, int rowCount);

// Morphology along the row; all in place

CRLERun* DilateRLERowsRight(const CRLERun* source, CRLERun* destination, int dx, int rowCount);
// Runs no longer than `dx` vanish.
CRLERun* ErodeRLERowsRight(const CRLERun* source, CRLERun* destination, int dx, int rowCount);
// As erosion, but every run keeps at least one pixel.
CRLERun* ThinRLERowsRight(const CRLERun* source, CRLERun* destination, int dx, int rowCount);
CRLERun* CloseRLERowGaps(const CRLERun* source, CRLERun* destination, int maxGap, int rowCount);
CRLERun* RemoveShortRLERuns(const CRLERun* source, CRLERun* destination, int maxLength, int rowCount);

// Measures

struct CRunCount {
    int runs = 0;
    int pixels = 0;
};

// The runs that overlap the columns [left, right), and their pixels inside them.
CRunCount CountRLERunsInColumns(const CRLERun* rows, int rowCount, int left, int right);
int CountRLEBlackPixels(const CRLERun* rows, int rowCount, int left, int right);

// Where the black of a block lies. Without black: all rows count as top rows, left is INT_MAX and right is 0.
struct CRLERowsBounds {
    int emptyTopRows = 0;
    int emptyBottomRows = 0;
    int left = 0;
    int right = 0;

    bool IsEmpty() const { return left >= right; }
};

CRLERowsBounds FindRLERowsBounds(const CRLERun* rows, int rowCount);

// Both margins of an empty row equal the width.
struct CRowProfile {
    int rightMargin = 0;
    int leftMargin = 0;
    // The median of this row's count and its two neighbours'. Fewer than three rows keep their own.
    int medianRunCount = 0;
    int blackLength = 0;
};

std::vector<CRowProfile> CalculateRLERowProfiles(const CRLERun* rows, int width, int rowCount);
// Black pixels per column, with every run longer by `extension` (-1 counts the rows where x and x + 1 are both black).
std::vector<int> CalculateRLEColumnHistogram(const CRLERun* rows, int width, int rowCount, int extension = 0);
// Vertical black runs per column.
std::vector<int> CountRLEColumnRuns(const CRLERun* rows, int width, int rowCount);

} // namespace Kestrel

/*
 * Rows are processed as a stream of cells in which terminators, not stored lengths, mark where
 * each row ends. Per-run changes go through TransformRuns and a CRowWriter, the two-row operations
 * walk both rows in column order, and the measures sweep the cells once without writing. The
 * terminator's extreme start and end let many scans stop without a separate test. Callers must
 * supply complete rows and enough room at the destination, since nothing here checks either.
 */
#include "Images/Rle/RLERows.h"

#include "Images/Rle/RowWriter.h"
#include "Images/Statistics/Median.h"

#include <algorithm>
#include <climits>
#include <cstring>
#include <numeric>

namespace Kestrel {

namespace {

// Turns +1 at every start and -1 at every end into counts per column.
std::vector<int> SumUp(std::vector<int> changes, int width)
{
    // The extra last entry only takes the -1 of runs that end at the right edge, so it is dropped
    // before summing.
    changes.resize(width);
    std::partial_sum(changes.begin(), changes.end(), changes.begin());
    return changes;
}

} // namespace

const CRLERun* SkipRLERows(const CRLERun* rows, int rowCount)
{
    // A cell ends at most one row, so whole blocks can be counted without a branch for every cell.
    constexpr int Block = 32;
    // While 32 rows remain, at least 32 cells remain too, because each row has a terminator. A
    // block therefore cannot read beyond the last row.
    for (; rowCount >= Block; rows += Block)
        for (int i = 0; i < Block; ++i)
            rowCount -= rows[i].IsTerminator();
    for (; rowCount > 0; ++rows)
        rowCount -= rows->IsTerminator();
    return rows;
}

CRLERun* WriteEmptyRLERows(CRLERun* destination, int rowCount)
{
    return std::fill_n(destination, rowCount, RLETerminator);
}

CRLERun* CopyRLERows(const CRLERun* source, CRLERun* destination, int rowCount)
{
    const auto cellCount = SkipRLERows(source, rowCount) - source;
    // Source and destination may overlap when rows move within one block, which memcpy would not
    // allow.
    std::memmove(destination, source, cellCount * sizeof(CRLERun));
    return destination + cellCount;
}

CRLERun* ShiftRLERows(const CRLERun* source, CRLERun* destination, int dx, int rowCount)
{
    while (rowCount > 0) {
        const CRLERun run = *source++;
        // Terminators are counted and copied unshifted; adding `dx` to one would make it look like
        // a run.
        rowCount -= run.IsTerminator();
        *destination++ = run.IsTerminator() ? run : CRLERun(run.start + dx, run.end + dx);
    }
    return destination;
}

CRLERun* CropRLERows(const CRLERun* source, int left, int right, CRLERun* destination, int offset, int rowCount)
{
    for (; rowCount > 0; --rowCount) {
        // The terminator's unsigned end is 65535, so this skip cannot leave the row even when all
        // its runs lie left of the range.
        while (source->UnsignedEnd() <= left)
            ++source;
        // Without the second condition, an empty range inside a run would write an empty run.
        // Cropping [2, 9) to the columns 4 to 7 with offset -4 gives [0, 3).
        for (; source->start < right && left < right; ++source)
            *destination++ =
                CRLERun(std::max<int>(source->start, left) + offset, std::min<int>(source->end, right) + offset);
        source = NextRLERow(source);
        *destination++ = RLETerminator;
    }
    return destination;
}

CRLERun* MirrorRLERows(const CRLERun* source, CRLERun* destination, int width, int rowCount)
{
    for (; rowCount > 0; --rowCount, ++source) {
        CRLERun* const row = destination;
        for (; !source->IsTerminator(); ++source)
            *destination++ = CRLERun(width - source->end, width - source->start);
        // Mirroring reverses the order of the runs. Writing them in source order first keeps the
        // destination from overtaking the source when both are the same block. With width 10, [1,
        // 3) and [5, 6) become [7, 9) and [4, 5), then swap places.
        std::reverse(row, destination);
        *destination++ = RLETerminator;
    }
    return destination;
}

CRLERun* DoubleRLERows(const CRLERun* source, CRLERun* destination, int rowCount)
{
    return TransformRuns(
        source, destination, rowCount, [](CRLERun run, CRowWriter& writer) { writer.Add(2 * run.start, 2 * run.end); });
}

CRLERun* MapAndMergeRLERows(const CRLERun* source, CRLERun* destination, std::span<const int> table, int rowCount)
{
    // A run may end at the image width, so the table needs an entry for that boundary as well as
    // for each column.
    return TransformRuns(
        source, destination, rowCount,
        [table](CRLERun run, CRowWriter& writer) { writer.Add(table[run.start], table[run.end]); });
}

CRLERun* IntersectRLERows(const CRLERun* first, const CRLERun* second, CRLERun* destination)
{
    while (!first->IsTerminator() && !second->IsTerminator()) {
        const int start = std::max(first->start, second->start);
        const int end = std::min(first->end, second->end);
        // The run that ends first cannot overlap anything further, while the other may still meet
        // the next run. For [2, 6) and [4, 9) this writes [4, 6) and keeps [4, 9) for the next
        // comparison.
        if (first->end == end)
            ++first;
        else
            ++second;
        if (start < end)
            *destination++ = CRLERun(start, end);
    }
    *destination = RLETerminator;
    return destination + 1;
}

CRLERun* UniteRLERows(const CRLERun* first, const CRLERun* second, CRLERun* destination)
{
    CRowWriter writer(destination);
    while (true) {
        // Taking the smaller start feeds the writer in column order. A terminator starts right of
        // every run, so one is picked only when both rows are used up.
        const CRLERun run = first->start <= second->start ? *first++ : *second++;
        if (run.IsTerminator())
            return writer.EndRow();
        writer.Add(run.start, run.end);
    }
}

CRLERun* SubtractRLERows(const CRLERun* first, const CRLERun* second, CRLERun* destination)
{
    // One run can split in two: [0, 9) without [3, 5) leaves [0, 3) and [5, 9). The result may
    // thus need more cells than `first`.
    ForEachUncoveredStretch(first, second, [&](int start, int end) { *destination++ = CRLERun(start, end); });
    *destination = RLETerminator;
    return destination + 1;
}

CRLERun* InvertRLERows(const CRLERun* source, CRLERun* destination, int width, int rowCount)
{
    CRowWriter writer(destination);
    for (const CRLERow& row : CRLERows(source, rowCount)) {
        int whiteStart = 0;
        for (const CRLERun run : row) {
            // A run at column 0 makes this stretch empty, and the writer has to drop it. With
            // width 10, the row [0, 3), [5, 10) yields only [3, 5).
            writer.Add(whiteStart, run.start);
            whiteStart = run.end;
        }
        writer.Add(whiteStart, width);
        destination = writer.EndRow();
    }
    return destination;
}

CRLERun* UniteAdjacentRLERows(const CRLERun* source, CRLERun* destination, int rowCount)
{
    // An imaginary white row above makes the first output equal the first source row. Rows A and B
    // give A, A united with B, and B.
    const CRLERun* above = EmptyRLERow;
    for (const CRLERow& row : CRLERows(source, rowCount)) {
        destination = UniteRLERows(above, row.data(), destination);
        above = row.data();
    }
    return CopyRLERows(above, destination, 1);
}

CRLERun* IntersectAdjacentRLERows(const CRLERun* source, CRLERun* destination, int rowCount)
{
    for (; rowCount > 1; --rowCount) {
        const CRLERun* const below = NextRLERow(source);
        destination = IntersectRLERows(source, below, destination);
        source = below;
    }
    return destination;
}

CRLERun* DilateRLERowsRight(const CRLERun* source, CRLERun* destination, int dx, int rowCount)
{
    // Ends are not clipped to a width, so the caller must allow for `dx` more columns.
    return TransformRuns(
        source, destination, rowCount, [dx](CRLERun run, CRowWriter& writer) { writer.Add(run.start, run.end + dx); });
}

CRLERun* ErodeRLERowsRight(const CRLERun* source, CRLERun* destination, int dx, int rowCount)
{
    return TransformRuns(
        source, destination, rowCount, [dx](CRLERun run, CRowWriter& writer) { writer.Add(run.start, run.end - dx); });
}

CRLERun* ThinRLERowsRight(const CRLERun* source, CRLERun* destination, int dx, int rowCount)
{
    return TransformRuns(
        source, destination, rowCount,
        [dx](CRLERun run, CRowWriter& writer) { writer.Add(run.start, std::max(run.end - dx, run.start + 1)); });
}

CRLERun* CloseRLERowGaps(const CRLERun* source, CRLERun* destination, int maxGap, int rowCount)
{
    return TransformRuns(
        source, destination, rowCount,
        [maxGap](CRLERun run, CRowWriter& writer) {
            // The check on LastEnd() keeps the left margin from counting as a gap. Starting the
            // new run at the previous end makes the writer join them: with maxGap 2, [2, 4) and
            // [6, 9) become [2, 9).
            const bool closesGap = writer.LastEnd() >= 0 && run.start - writer.LastEnd() <= maxGap;
            writer.Add(closesGap ? writer.LastEnd() : run.start, run.end);
        });
}

CRLERun* RemoveShortRLERuns(const CRLERun* source, CRLERun* destination, int maxLength, int rowCount)
{
    return TransformRuns(
        source, destination, rowCount,
        [maxLength](CRLERun run, CRowWriter& writer) {
            if (run.Length() > maxLength)
                writer.Add(run.start, run.end);
        });
}

CRunCount CountRLERunsInColumns(const CRLERun* rows, int rowCount, int left, int right)
{
    CRunCount count;
    for (; rowCount > 0; ++rows) {
        // For a terminator this length is negative, so it adds nothing to either count and needs
        // no branch.
        const int length = std::min<int>(rows->end, right) - std::max<int>(rows->start, left);
        count.runs += length > 0;
        count.pixels += std::max(length, 0);
        rowCount -= rows->IsTerminator();
    }
    return count;
}

int CountRLEBlackPixels(const CRLERun* rows, int rowCount, int left, int right)
{
    return CountRLERunsInColumns(rows, rowCount, left, right).pixels;
}

CRLERowsBounds FindRLERowsBounds(const CRLERun* rows, int rowCount)
{
    CRLERowsBounds bounds{ .emptyTopRows = rowCount, .emptyBottomRows = 0, .left = INT_MAX, .right = 0 };
    for (const CRLERow& row : CRLERows(rows, rowCount)) {
        if (row.empty())
            continue;
        bounds.emptyTopRows = std::min(bounds.emptyTopRows, row.y);
        // Each row with black overwrites this, so the last one decides. Five rows with black in
        // rows 1 and 3 give one empty row at either end.
        bounds.emptyBottomRows = rowCount - 1 - row.y;
        bounds.left = std::min<int>(bounds.left, row.front().start);
        bounds.right = std::max<int>(bounds.right, row.back().end);
    }
    return bounds;
}

std::vector<CRowProfile> CalculateRLERowProfiles(const CRLERun* rows, int width, int rowCount)
{
    std::vector<CRowProfile> profiles(rowCount, { .rightMargin = width, .leftMargin = width });
    for (const CRLERow& row : CRLERows(rows, rowCount)) {
        if (!row.empty())
            profiles[row.y] = { width - row.back().end, row.front().start, static_cast<int>(row.size()),
                                row.BlackLength() };
    }
    if (rowCount < 3)
        return profiles;

    // Until this pass, medianRunCount holds each row's own count. `above` saves that count before
    // it is overwritten, so medians never feed on medians. Neighbours beyond the edges count as 0:
    // the counts 3, 1, 2 become 1, 2, 1.
    int above = 0;
    for (int y = 0; y < rowCount; ++y) {
        const int own = profiles[y].medianRunCount;
        profiles[y].medianRunCount = Median(above, own, y + 1 < rowCount ? profiles[y + 1].medianRunCount : 0);
        above = own;
    }
    return profiles;
}

std::vector<int> CalculateRLEColumnHistogram(const CRLERun* rows, int width, int rowCount, int extension)
{
    std::vector<int> changes(width + 1);
    for (const CRLERow& row : CRLERows(rows, rowCount)) {
        for (const CRLERun run : row) {
            const int end = std::min(run.end + extension, width);
            // A negative extension can use up a whole run, which must then leave no marks. With
            // width 6, [1, 4) marks +1 at 1 and -1 at 4, which sums to 0 1 1 1 0 0.
            if (run.start < end) {
                ++changes[run.start];
                --changes[end];
            }
        }
    }
    return SumUp(std::move(changes), width);
}

std::vector<int> CountRLEColumnRuns(const CRLERun* rows, int width, int rowCount)
{
    std::vector<int> changes(width + 1);
    const CRLERun* above = EmptyRLERow;
    for (const CRLERow& row : CRLERows(rows, rowCount)) {
        // A vertical run begins wherever a pixel is black and the one above is white, so only
        // those stretches are marked. A column that is black in rows 0, 1 and 3 counts 2.
        ForEachUncoveredStretch(row.data(), above, [&](int start, int end) {
            ++changes[start];
            --changes[end];
        });
        above = row.data();
    }
    return SumUp(std::move(changes), width);
}

} // namespace Kestrel

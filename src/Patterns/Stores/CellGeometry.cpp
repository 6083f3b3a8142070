/*
 * Turns the size and place of a cell into percentages and charges for each one that falls outside
 * given limits. A cell's measures and a grapheme's ranges share the same indices, so both
 * penalties compare them pair by pair through GetSquaredExcess. The table keeps ranges by grapheme
 * id and stores them as records without ids. Neither the record count nor the measure count is
 * written here, so Read must be given the values used for writing.
 */
#include "Patterns/Stores/CellGeometry.h"

#include "Graphemes/Shapes/NamedGridSets.h"
#include "Images/Cell/GraphemeImage.h"
#include "Platform/Vsk/Archive.h"

#include <algorithm>
#include <utility>

namespace Kestrel {

int CMeasureRange::GetSquaredExcess(int value) const
{
    // The differences are taken in 64 bits because an open limit is INT_MIN or INT_MAX. With the
    // range 33 to 100, a value of 120 has the excess 20 and yields 400; inside the range both
    // differences are at most 0 and yield 0.
    constexpr int64_t MaxExcess = 2000;
    const auto excess = std::clamp<int64_t>(std::max(int64_t{ low } - value, int64_t{ value } - high), 0, MaxExcess);
    return static_cast<int>(excess * excess);
}

CCellGeometry::CCellGeometry(const CMetricImage& cell)
    : CCellGeometry(cell.image.Width(), cell.image.Height(), cell.baseLineOffset, cell.xHeight)
{
}

CCellGeometry::CCellGeometry(const CGraphemeImage& cell)
    : CCellGeometry(cell.image.Width(), cell.image.Height(), cell.baseLineOffset, cell.xHeight)
{
}

CCellGeometry::CCellGeometry(int width, int height, int baseLineOffset, int xHeight)
{
    // An x-height of 0 counts as 1. For height 40, baseline offset 30 and x-height 20, the middle
    // is at 50, the top at 150 and the bottom at 50, which is positive because it lies below the
    // baseline.
    const auto percent = [unit = std::max(xHeight, 1)](int pixels) { return pixels * 100 / unit; };
    at(CellHeight) = percent(height);
    at(MiddleAboveBase) = percent((2 * baseLineOffset - height) / 2);
    at(TopAboveBase) = percent(baseLineOffset);
    at(BottomBelowBase) = percent(height - baseLineOffset);
    at(CellWidth) = percent(width);
    at(CellAspect) = width * 100 / height;
}

CGeometryRanges GetScriptRanges(ScriptPosition position)
{
    VSK_ASSERT(position != ScriptPosition::Normal);
    // The entries follow the order of GeometryMeasure. A bottom of at most -50 means that the cell
    // ends at least half an x-height above the baseline.
    if (position == ScriptPosition::Superscript)
        return { { { 33, 100 }, { .low = 75 }, { .low = 100 }, { .high = -50 }, {}, {} } };
    return { { { 33, 100 }, { -33, 33 }, { .high = 50 }, { .low = 20 }, {}, {} } };
}

int GetOmnifontGeometryPenalty(GridId grid, const CCellGeometry& cell, const CGeometryRanges& ranges)
{
    // What a mark is depends on where it stands, so for marks a wrong place costs this many times more.
    constexpr int MarkPlaceFactor = 7;
    const auto penalty = [&](GeometryMeasure measure) {
        return 3 * ranges[measure].GetSquaredExcess(cell[measure]) / 50;
    };
    const int place = penalty(MiddleAboveBase) + penalty(TopAboveBase) + penalty(BottomBelowBase);
    // The factor leaves the height penalty alone, and the set is consulted only when the place is
    // wrong.
    return penalty(CellHeight) + (place != 0 && MarkAndAccentGrids().Has(grid) ? place * MarkPlaceFactor : place);
}

int GetRasterGeometryPenalty(const CCellGeometry& cell, const CGeometryRanges& ranges)
{
    int sum = 0;
    for (int measure = 0; measure < GeometryMeasureCount; ++measure) {
        const int penalty = ranges[measure].GetSquaredExcess(cell[measure]) / 2;
        // A wrong aspect counts double: an excess of 20 costs 400 here and 200 for another
        // measure.
        sum += measure == CellAspect ? 2 * penalty : penalty;
    }
    return sum;
}

void CGeometryTable::Set(GridId grid, const CGeometryRanges& ranges)
{
    VSK_ASSERT(grid >= 0 && grid < GridIdLimit);
    ranges_.GetOrCreate(grid) = ranges;
    isEmpty_ = false;
}

int CGeometryTable::GetRecordCount() const
{
    int count = 0;
    // The last key decides, which relies on the keys coming in rising order.
    for (const GridId grid : ranges_.Keys())
        count = grid + 1;
    return count;
}

CGeometryTable CGeometryTable::Read(Vsk::CArchive& archive, int recordCount, int measureCount)
{
    archive.Require(recordCount <= GridIdLimit);
    CGeometryTable table;
    CGeometryRanges ranges;
    bool isBounded = false;
    std::span<const uint8_t> previous;
    for (GridId grid = 0; grid < recordCount; ++grid) {
        // Between the scripts lie thousands of ids with the same empty record.
        const std::span<const uint8_t> bytes = archive.ReadBytes(2 * sizeof(int32_t) * measureCount);
        // A record equal to the one before it is not parsed again: ranges and isBounded still hold
        // its result. Measures past measureCount are never assigned and stay unbounded.
        if (!std::ranges::equal(bytes, std::exchange(previous, bytes))) {
            Vsk::CArchive record(bytes, {});
            for (CMeasureRange& range : std::span(ranges).first(measureCount))
                range = { record.Read<int32_t>(), record.Read<int32_t>() };
            isBounded = ranges != CGeometryRanges{};
        }
        if (isBounded && IsValidGrid(grid))
            table.Set(grid, ranges);
    }
    return table;
}

void CGeometryTable::Write(Vsk::CArchive& archive, int measureCount) const
{
    const int recordCount = GetRecordCount();
    // Ids without limits get a record too, since a record's position is its id.
    for (GridId grid = 0; grid < recordCount; ++grid) {
        for (const CMeasureRange& range : std::span(ranges_[grid]).first(measureCount)) {
            archive.Write<int32_t>(range.low);
            archive.Write<int32_t>(range.high);
        }
    }
}

} // namespace Kestrel

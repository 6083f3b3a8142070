/*
 * Converts distances to percentiles and back along a piecewise linear curve whose distances belong
 * to the whole table and whose percents come from a row. GetQuality builds on GetPercentile, which
 * lets FindRow pick the row and DistanceToPercent read the curve. Above LastMeasuredPercent both
 * directions leave the curve for a square law anchored at that percent's distance. Read fills a
 * separate table, thresholds first because the rows of version 1 are tested against them, and
 * assigns it at the end.
 */
#include "Patterns/Percentiles/PercentileTable.h"

#include "Graphemes/Results/CellQuality.h"
#include "Images/Statistics/EvenDistribution.h"
#include "Patterns/Percentiles/ApportionTable.h"
#include "Platform/Vsk/Archive.h"
#include "Platform/Vsk/Arithmetic.h"

#include <algorithm>
#include <climits>
#include <cmath>
#include <numeric>
#include <utility>

namespace Kestrel {

namespace {

using Row = CPercentileTable::Row;
using Thresholds = CPercentileTable::Thresholds;

constexpr int CurrentVersion = 2;
constexpr int ApportionedRowsVersion = 1;
// Points run from 0 to 13, one per threshold; a row holds the percents of points 1 to 12.
constexpr int LastPoint = std::tuple_size_v<Thresholds> - 1;
// The last percentile that samples can tell. Beyond it the scale grows with the root of the distance.
constexpr int LastMeasuredPercent = 97;
constexpr int MaxPercentile = 255;

// Manner 2 with grapheme 65 gives 0x02000041. Graphemes must differ in their low 24 bits to have
// rows of their own.
std::uint32_t KeyOf(int manner, GridId grapheme)
{
    constexpr int GraphemeBits = 24;
    return static_cast<std::uint32_t>(manner) << GraphemeBits
           | static_cast<std::uint32_t>(grapheme) % (1 << GraphemeBits);
}

int PercentAt(const Row& row, int point)
{
    return point == 0 ? 0 : point == LastPoint ? 100 : row[point - 1];
}

// Inverts the square law of PercentToDistance. With a last measured distance of 970, a distance of
// 3880 has the ratio 4, and 97 times its root 2 gives 194.
int Extrapolate(std::int64_t distance, int lastMeasuredDistance)
{
    constexpr int Steps = 128;
    // Without a positive distance there is nothing to divide by, so the result is the farthest
    // percentile.
    if (lastMeasuredDistance <= 0)
        return MaxPercentile;
    const double ratio = static_cast<double>(Vsk::RoundDivide(Steps * distance, lastMeasuredDistance)) / Steps;
    return std::clamp(static_cast<int>(LastMeasuredPercent * std::sqrt(ratio) + 0.5), LastMeasuredPercent,
                      MaxPercentile);
}

bool IsValid(const Row& row)
{
    return std::is_sorted(row.begin(), row.end()) && row.back() <= 100;
}

bool IsValid(const Thresholds& thresholds)
{
    return thresholds.front() >= 0
           && std::adjacent_find(
                  thresholds.begin(), thresholds.end(), [](int a, int b) { return a >= b; })
                  == thresholds.end();
}

bool IsValid(const std::vector<CCurvePoint>& line)
{
    return line.size() >= 2 && line.front().y <= CellQuality::Perfect && line.back().y >= INT8_MIN
           && std::all_of(
               line.begin(), line.end(), [](CCurvePoint point) { return point.x >= 0; })
           && std::is_sorted(
               line.begin(), line.end(), [](CCurvePoint a, CCurvePoint b) { return a.y > b.y; });
}

// Whether the thresholds lie far enough apart for the two directions of the row's curve to undo each other.
bool IsConsistent(const CPercentileTable& table, const Row& row)
{
    // From one percent to the next the distance must not fall, and a step nearer or farther must
    // not read as a percent on the wrong side. Percents that the row names must come back exactly.
    // INT_MAX is refused before percentAt(1), where the addition would overflow.
    for (int percent = 0, previous = 0; percent < MaxPercentile; ++percent) {
        const int distance = table.PercentToDistance(percent, row);
        const auto percentAt = [&](int offset) { return table.DistanceToPercent(distance + offset, row); };
        if (distance < std::exchange(previous, distance) || distance == INT_MAX || percentAt(-1) > percent
            || percentAt(1) < percent || (percentAt(0) != percent && std::ranges::binary_search(row, percent)))
            return false;
    }
    return true;
}

Row ReadRow(Vsk::CArchive& archive)
{
    Row row;
    std::copy_n(archive.ReadBytes(row.size()).begin(), row.size(), row.begin());
    return row;
}

Row ReadValidRow(Vsk::CArchive& archive)
{
    const Row row = ReadRow(archive);
    archive.Require(IsValid(row));
    return row;
}

} // namespace

CPercentileTable::CPercentileTable() : qualityLine_{ { 0, CellQuality::Perfect }, { 100, 0 } }
{
    DistributeEvenly(1000, thresholds_, LastPoint / 2);
    std::copy_n(DistributeEvenly(100, LastPoint).begin() + 1, defaultRow_.size(), defaultRow_.begin());
}

int CPercentileTable::GetPercentile(int distance, const CPatId& pattern) const
{
    return DistanceToPercent(distance, FindRow(pattern));
}

int CPercentileTable::GetQuality(int distance, const CPatId& pattern) const
{
    return InterpolatePiecewiseLinear(GetPercentile(distance, pattern), qualityLine_);
}

const Row& CPercentileTable::FindRow(const CPatId& pattern) const
{
    // Unknown ends the climb and is itself looked up before the default row is taken. The
    // reference points into this table, so use it before a row is stored.
    for (int manner = pattern.kind;; manner = DrawingManners::GetParentManner(manner)) {
        const std::uint32_t key = KeyOf(manner, pattern.grid);
        const auto found = std::ranges::lower_bound(rows_, key, {}, &CKeyedRow::key);
        if (found != rows_.end() && found->key == key)
            return found->row;
        if (manner == DrawingManners::Unknown)
            return defaultRow_;
    }
}

int CPercentileTable::DistanceToPercent(int distance, const Row& row) const
{
    if (distance <= thresholds_.front())
        return 0;
    if (distance < thresholds_.back()) {
        // The distance is above the first threshold here, so point is at least 1. Between
        // thresholds 100 and 200 with percents 10 and 20, a distance of 150 gives (50 * 20 + 50 *
        // 10) / 100 = 15.
        const auto point = static_cast<int>(std::ranges::lower_bound(thresholds_, distance) - thresholds_.begin());
        const std::int64_t low = thresholds_[point - 1];
        const std::int64_t high = thresholds_[point];
        const std::int64_t weighted =
            (distance - low) * PercentAt(row, point) + (high - distance) * PercentAt(row, point - 1);
        // Compared before rounding, so a value of 97.2 goes to the extrapolation and is not cut to
        // 97.
        if (weighted <= LastMeasuredPercent * (high - low))
            return static_cast<int>(Vsk::RoundDivide(weighted, high - low));
    }
    return Extrapolate(distance, PercentToDistance(LastMeasuredPercent, row));
}

int CPercentileTable::PercentToDistance(int percent, const Row& row) const
{
    VSK_ASSERT(percent >= 0);
    if (percent > LastMeasuredPercent) {
        // 194 is twice 97 and so lies four times as far. The recursion ends after one step, since
        // the inner call asks for 97 itself.
        const std::int64_t lastMeasured = PercentToDistance(LastMeasuredPercent, row);
        return static_cast<int>(std::min<std::int64_t>(
            Vsk::RoundDivide(lastMeasured * percent * percent, LastMeasuredPercent * LastMeasuredPercent), INT_MAX));
    }
    // The count of smaller inner percents is also the number of the last point below the wanted
    // percent, or 0 for the first point. Where inner points share the percent, reached moves to
    // the farthest, so 20 at both 200 and 260 yields 260.
    const auto below = static_cast<int>(std::ranges::lower_bound(row, percent) - row.begin());
    int reached = below + 1;
    while (reached + 1 < LastPoint && PercentAt(row, reached + 1) == percent)
        ++reached;

    const std::int64_t low = PercentAt(row, below);
    const std::int64_t high = PercentAt(row, reached);
    // This happens for percent 0 when the row itself starts with 0. The middle of that flat
    // stretch is taken, as the division below would be by zero.
    if (low == high)
        return std::midpoint(thresholds_[below], thresholds_[reached]);
    return static_cast<int>(
        Vsk::RoundDivide((percent - low) * thresholds_[reached] + (high - percent) * thresholds_[below], high - low));
}

void CPercentileTable::SetThresholds(const Thresholds& thresholds)
{
    VSK_ASSERT(IsValid(thresholds));
    thresholds_ = thresholds;
}

void CPercentileTable::SetQualityLine(std::vector<CCurvePoint> line)
{
    VSK_ASSERT(IsValid(line));
    qualityLine_ = std::move(line);
}

void CPercentileTable::SetDefaultRow(const Row& row)
{
    VSK_ASSERT(IsValid(row));
    defaultRow_ = row;
}

void CPercentileTable::SetRow(const CPatId& pattern, const Row& row)
{
    VSK_ASSERT(IsValid(row));
    StoreRow(KeyOf(pattern.kind, pattern.grid), row);
}

void CPercentileTable::StoreRow(std::uint32_t key, const Row& row)
{
    // Inserting at the lower bound keeps rows_ sorted for the binary search in FindRow. A key
    // already present has its row replaced, so the later of two equal keys in a file wins.
    const auto place = std::ranges::lower_bound(rows_, key, {}, &CKeyedRow::key);
    if (place != rows_.end() && place->key == key)
        place->row = row;
    else
        rows_.insert(place, { key, row });
}

void CPercentileTable::Serialize(Vsk::CArchive& archive)
{
    if (archive.IsLoading())
        Read(archive);
    else
        Write(archive);
}

void CPercentileTable::Read(Vsk::CArchive& archive)
{
    const int version = archive.Read<std::int32_t>();
    CPercentileTable table;
    for (int& threshold : table.thresholds_)
        threshold = archive.Read<std::int32_t>();
    archive.Require(IsValid(table.thresholds_));

    table.qualityLine_.resize(archive.ReadCount(2 * sizeof(std::int32_t)));
    for (CCurvePoint& point : table.qualityLine_)
        point = { archive.Read<std::int32_t>(), archive.Read<std::int32_t>() };
    archive.Require(IsValid(table.qualityLine_));
    table.defaultRow_ = ReadValidRow(archive);

    if (version == ApportionedRowsVersion) {
        // Rows already held survive a load of version 1 unless a stored entry replaces them; the
        // other branch starts with none.
        table.rows_ = rows_;
        table.ReadApportionedRows(archive);
    } else {
        for (int count = archive.ReadCount(sizeof(std::uint32_t) + sizeof(Row)); count > 0; --count) {
            const auto key = archive.Read<std::uint32_t>();
            table.StoreRow(key, ReadValidRow(archive));
        }
    }
    *this = std::move(table);
}

// Only the groups with an entry per grapheme can be expressed as rows.
void CPercentileTable::ReadApportionedRows(Vsk::CArchive& archive)
{
    std::vector<Row> entries(archive.ReadCount(sizeof(Row)));
    for (Row& entry : entries)
        entry = ReadRow(archive);
    CApportionArray table;
    table.Serialize(archive);
    archive.Require(std::ssize(entries) == table.EntryCount());

    int end = 0;
    for (const CApportion& group : table.Groups()) {
        // The range advances before a group can be skipped, to keep in step with the global
        // numbering: groups of 6 and 4 entries own 0 to 5 and 6 to 9.
        const int first = std::exchange(end, end + group.EntryCount());
        if (!group.Has(ApportionMode::EntryPerGrapheme))
            continue;
        for (const GridId grapheme : group.Graphemes()) {
            for (int manner = 0; manner < DrawingManners::Count; ++manner) {
                const std::optional<int> index = table.FindGlobalIndex(manner, grapheme);
                // An index outside the range means that another group answers for the combination.
                // An empty optional compares less than any number and fails the first test.
                if (index >= first && index < end) {
                    archive.Require(IsValid(entries[*index]) && IsConsistent(*this, entries[*index]));
                    StoreRow(KeyOf(manner, grapheme), entries[*index]);
                }
            }
        }
    }
}

void CPercentileTable::Write(Vsk::CArchive& archive) const
{
    archive.Write<std::int32_t>(CurrentVersion);
    archive.WriteArray<std::int32_t>(thresholds_);
    archive.Write<std::int32_t>(static_cast<int>(qualityLine_.size()));
    for (const CCurvePoint point : qualityLine_) {
        archive.Write<std::int32_t>(point.x);
        archive.Write<std::int32_t>(point.y);
    }
    archive.WriteBytes(defaultRow_);
    archive.Write<std::int32_t>(static_cast<int>(rows_.size()));
    for (const auto& [key, row] : rows_) {
        archive.Write<std::uint32_t>(key);
        archive.WriteBytes(row);
    }
}

} // namespace Kestrel

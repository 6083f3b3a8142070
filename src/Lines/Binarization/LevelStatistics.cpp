/*
 * Gathers, in one pass over a stretch of columns, tables that tell how a cut at any level would
 * behave. Pixels are taken in squares of 2 x 2, and for edges and fragmentation only the levels
 * where a count changes are recorded; running sums then give the value per threshold. A margin
 * without data is taken out while the tables are still raw and signed, and smoothing comes last.
 */
#include "Lines/Binarization/LevelStatistics.h"

#include <array>
#include <cstdlib>
#include <numeric>

namespace Kestrel {

namespace {

constexpr int FlatTolerance = 3;
constexpr int BoxRadius = 2;

int LevelOf(std::uint8_t darkness)
{
    return darkness / DarknessPerLevel;
}

CHistogram SmoothByTriangle(const CHistogram& table)
{
    // Written to a copy, since an entry already smoothed would leak into the next one.
    CHistogram smooth = table;
    for (int i = 0; i <= table.Maximum(); ++i)
        smooth[i] = (table.At(i - 1) + 2 * table[i] + table.At(i + 1)) / 4;
    return smooth;
}

// What lies beyond the ends counts as 0, so the table sinks towards them.
void SmoothFlatPairs(CHistogram& table)
{
    const CHistogram source = SmoothByTriangle(table);
    for (int i = 0; i <= table.Maximum(); ++i)
        table[i] = source.SumInRange(i - BoxRadius, i + BoxRadius) / (2 * BoxRadius + 1);
}

// Darkness from 20 to 200 spans levels 5 to 50; 45 is at least half of 64, so the tolerance is 4.
// Without a second row, the start values give 3.
int FlatToleranceOf(const CGrayImage& image, int start, int end)
{
    std::uint8_t lightest = 255;
    std::uint8_t darkest = 0;
    for (int y = 1; y < image.Height(); ++y) {
        for (const std::uint8_t darkness : image.Row(y).subspan(start, end - start)) {
            lightest = std::min(lightest, darkness);
            darkest = std::max(darkest, darkness);
        }
    }
    return LevelOf(darkest) - LevelOf(lightest) >= LevelCount / 2 ? FlatTolerance + 1 : FlatTolerance;
}

// Counts squares of 2 x 2 pixels. The tables per threshold are kept as their changes: entry i says how they change when
// level i turns white.
struct CSquareCounter {
    using Table = std::array<int, LevelCount>;

    void Add(int own, int left, int up, int upLeft)
    {
        ++pixels[own];
        // Four equal pixels make two flat pairs with both ends at one level, hence 4. Their edge
        // and fragmentation changes would cancel out, so nothing is lost by leaving here.
        if (own == left && own == up && own == upLeft) {
            flatPairs[own] += 4;
            return;
        }
        AddPair(own, left);
        AddPair(own, up);

        // A square counts +1 with three black pixels, -1 with one, and -2 with two on a diagonal.
        const int secondToTurn = std::max(std::min(own, upLeft), std::min(left, up));
        // With own 1, upper left 2, left 3 and up 4, the lightest two lie on a diagonal, and the
        // sums run 1, -2, -1, 0 as these levels turn white. With left 2, up 3 and upper left 4
        // they run 1, 0, -1, 0.
        const int firstWholeDiagonal = std::min(std::max(own, upLeft), std::max(left, up));
        const int passesDiagonal = firstWholeDiagonal < secondToTurn ? 2 : 0;
        ++fragmentation[std::min({ own, left, up, upLeft })];
        fragmentation[firstWholeDiagonal] -= 1 + passesDiagonal;
        fragmentation[secondToTurn] -= 1 - passesDiagonal;
        ++fragmentation[std::max({ own, left, up, upLeft })];
    }

    void AddPair(int a, int b)
    {
        const int light = std::min(a, b);
        const int dark = std::max(a, b);
        const int isFlat = dark - light <= flatTolerance;
        flatPairs[light] += isFlat;
        flatPairs[dark] += isFlat;
        // Levels 5 and 20 are separated by the thresholds 6 to 20, and the pair adds 15 to the sum
        // at each of them.
        ++edgeCounts[light];
        --edgeCounts[dark];
        edgeSums[light] += dark - light;
        edgeSums[dark] -= dark - light;
    }

    int flatTolerance;
    Table pixels{};
    Table flatPairs{};
    Table edgeCounts{};
    Table edgeSums{};
    Table fragmentation{};
};

// At threshold t the levels below t are white, so its entry sums the changes 0 to t - 1.
void SumUpChanges(const CSquareCounter::Table& changes, CHistogram& table)
{
    std::partial_sum(changes.begin(), changes.end() - 1, table.Counters().begin() + 1);
    // Left as a change, it damps the darkest thresholds when the table is smoothed.
    table[LevelCount] = changes.back();
}

// Pixels without data are white. Where they are a clean margin, their border is no edge of the print.
void DropMarginWithoutData(CLevelStatistics& tables, int noDataPixels, int perimeter)
{
    // Fragmentation must still carry its sign here: a lone dark spot counts -4 and fails the test,
    // while 4 would pass.
    const bool isMargin = 10 * noDataPixels > 9 * tables.pixels[0] && tables.pixels[1] == 0
                          && tables.fragmentation[1] > -4 && tables.edgeCounts[1] < perimeter;
    if (!isMargin)
        return;
    tables.pixels[0] = 0;
    // Level 0 has to be emptied first, or the loop would stop at once. If the lightest pixels left
    // are at level 10, entries 0 to 9 are cleared.
    for (int level = 0; level < LevelCount && tables.pixels[level] == 0; ++level)
        tables.flatPairs[level] = tables.edgeSums[level] = tables.edgeCounts[level] = tables.fragmentation[level] = 0;
}

} // namespace

CLevelStatistics::CLevelStatistics(const CGrayImage& image, int start, int end)
{
    CSquareCounter counter{ FlatToleranceOf(image, start, end) };
    int noDataPixels = 0;
    // The first row and the first column serve only as neighbours and are not counted themselves.
    for (int y = 1; y < image.Height(); ++y) {
        const std::span<const std::uint8_t> above = image.Row(y - 1);
        const std::span<const std::uint8_t> row = image.Row(y);
        for (int x = start + 1; x < end; ++x) {
            noDataPixels += row[x] == ReservedBackgroundGray;
            counter.Add(LevelOf(row[x]), LevelOf(row[x - 1]), LevelOf(above[x]), LevelOf(above[x - 1]));
        }
    }
    std::ranges::copy(counter.pixels, pixels.Counters().begin());
    std::ranges::copy(counter.flatPairs, flatPairs.Counters().begin());
    SumUpChanges(counter.edgeCounts, edgeCounts);
    SumUpChanges(counter.edgeSums, edgeSums);
    SumUpChanges(counter.fragmentation, fragmentation);
    DropMarginWithoutData(*this, noDataPixels, 2 * (image.Height() + end - start));

    // Signs go before the smoothing, or opposite values at nearby thresholds would cancel out.
    for (int& value : fragmentation.Counters())
        value = std::abs(value);
    SmoothFlatPairs(flatPairs);
    SmoothLevelTable(edgeCounts);
    SmoothLevelTable(edgeSums);
    SmoothLevelTable(fragmentation);
}

CHistogram CollectSmoothAreaHistogram(const CGrayImage& image, int start, int end)
{
    std::array<int, LevelCount> counts{};
    for (int y = 1; y < image.Height(); ++y) {
        const std::span<const std::uint8_t> above = image.Row(y - 1);
        const std::span<const std::uint8_t> row = image.Row(y);
        for (int x = start + 1; x < end; ++x) {
            if (row[x] == ReservedBackgroundGray)
                continue;
            const int level = LevelOf(row[x]);
            int flatPairs = 0;
            for (const std::uint8_t neighbour : { row[x - 1], above[x] }) {
                const int isFlat =
                    neighbour != ReservedBackgroundGray && std::abs(LevelOf(neighbour) - level) <= FlatTolerance;
                counts[LevelOf(neighbour)] += isFlat;
                flatPairs += isFlat;
            }
            counts[level] += flatPairs;
        }
    }
    CHistogram histogram(0, DarkestLevel);
    std::ranges::copy(counts, histogram.Counters().begin());
    SmoothFlatPairs(histogram);
    return histogram;
}

// The box is divided by the number of entries it really covers: at i = 1 these are 0 to 3, so by
// 4.
void SmoothLevelTable(CHistogram& table)
{
    const CHistogram source = SmoothByTriangle(table);
    const int last = table.Maximum();
    for (int i = 1; i < last; ++i)
        table[i] = source.SumInRange(i - BoxRadius, i + BoxRadius)
                   / (std::min(i, BoxRadius) + 1 + std::min(last - i, BoxRadius));
    table[0] = table[last] = 0;
}

} // namespace Kestrel

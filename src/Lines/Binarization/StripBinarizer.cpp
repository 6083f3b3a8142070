/*
 * Splits a strip into cells of equal width, has thresholds chosen for each cell, and spreads them
 * over the columns as three rows of darkness values. Inside its core a cell's own threshold holds;
 * between two cores the values run linearly from one to the other. In full mode the finished
 * normal row is then checked against the noise of the cells, to count the columns whose threshold
 * is doubtful.
 */
#include "Lines/Binarization/StripBinarizer.h"

#include "Images/Statistics/PiecewiseLinear.h"
#include "Lines/Binarization/CellThresholds.h"
#include "Platform/Vsk/Setup.h"

namespace Kestrel {

namespace {

const Vsk::CCacheSetup<bool> UsePredefinedThreshold("Kestrel\\Binarizer", "UsePredefinedThreshold", false);
const Vsk::CCacheSetup<int> PredefinedThreshold("Kestrel\\Binarizer", "PredefinedThreshold", 128);
const Vsk::CCacheSetup<int> PredefinedThresholdLight("Kestrel\\Binarizer", "PredefinedThresholdLight", 64);
const Vsk::CCacheSetup<int> PredefinedThresholdDark("Kestrel\\Binarizer", "PredefinedThresholdDark", 192);

// Equal cells in the middle of a strip. The columns that are left over go to the end cells, but are not measured.
class CCellGrid {
public:
    // Strip and unit must be at least one column wide, since the remainder is taken by the unit. A
    // strip of 107 columns from 0 with unit 20 gives five cells from column 3 to 103; the end
    // cells take the other 3 and 4 columns.
    CCellGrid(CStrip strip, int unit)
        : strip_(strip), unit_(std::min(unit, strip.Width())), offset_(strip.start + strip.Width() % unit_ / 2)
    {
    }

    int Count() const { return strip_.Width() / unit_; }
    CStrip Measured(int cell) const { return { offset_ + cell * unit_, offset_ + (cell + 1) * unit_ }; }
    CStrip Whole(int cell) const { return Inset(cell, 0); }
    // Where the cell's own thresholds hold; from there they go over into the next cell's.
    CStrip Core(int cell) const { return Inset(cell, unit_ / 3); }

private:
    // Only inner borders get the margin; the outer ones reach the ends of the strip, so no column
    // is left without a threshold.
    CStrip Inset(int cell, int margin) const
    {
        const CStrip measured = Measured(cell);
        return { cell == 0 ? strip_.start : measured.start + margin,
                 cell + 1 == Count() ? strip_.end : measured.end - margin };
    }

    CStrip strip_;
    int unit_;
    int offset_;
};

void WriteRow(const CCellGrid& grid, std::span<const CStripCell> cells, int CCellThresholds::*level, Thresholds& row)
{
    const auto darknessOf = [&](int cell) {
        return cells[cell].*level == CCellThresholds::None ? 255 : DarknessPerLevel * cells[cell].*level;
    };
    for (int cell = 0; cell < grid.Count(); ++cell) {
        const CStrip core = grid.Core(cell);
        const bool isLast = cell + 1 == grid.Count();
        const int end = isLast ? core.end : grid.Core(cell + 1).start;
        // The last cell has no neighbour to go over to, so both points carry its own value and the
        // ramp is level.
        const CCurvePoint ramp[] = { { core.end - 1, darknessOf(cell) },
                                     { end, darknessOf(isLast ? cell : cell + 1) } };
        // Level 64 would give 256, which does not fit into a byte.
        for (int x = core.start; x < end; ++x)
            row[x] = static_cast<std::uint8_t>(std::min(InterpolatePiecewiseLinear(x, ramp), 255));
    }
}

void FillRow(CStrip strip, const Vsk::CCacheSetup<int>& darkness, Thresholds& row)
{
    std::fill_n(row.begin() + strip.start, strip.Width(), std::clamp(darkness.Get(), 0, 255));
}

void CountDoubtfulColumns(const CStripCell& cell, CStrip columns, const Thresholds& normal, CDoubtfulColumns& doubtful)
{
    const bool isMostlyBlack = 2 * cell.statistics.pixels.SumInRange(cell.normal, DarkestLevel) > cell.area;
    for (int x = columns.start; x < columns.end; ++x) {
        // The 1 taken off makes a threshold just beyond a range still belong to it: for the range
        // [20, 25), darkness 100 is level 25 and is looked up as 24.
        const CLevelRange* const noise = cell.FindNoisyRange(normal[x] / DarknessPerLevel - 1);
        if (isMostlyBlack) {
            ++doubtful.overfilled;
        } else if (noise && noise == &cell.noisyRanges.back()) {
            const bool spansAll = cell.segments.size() > 1 && cell.segments.back().begin < noise->end
                                  && noise->begin < cell.segments.front().end;
            ++(spansAll ? doubtful.overfilled : doubtful.noisy);
        }
    }
}

} // namespace

void BinarizeStrip(const CGrayImage& image, CStrip strip, BinarizationMode mode, CThresholdRows& rows,
                   CDoubtfulColumns& doubtful)
{
    const CCellGrid grid(strip, ScaleToGrayRowLength(image.Resolution()));
    std::vector<CStripCell> cells;
    cells.reserve(grid.Count());
    // The tables cover the measured columns only, while the width, and with it the area, includes
    // the leftover columns of an end cell.
    for (int cell = 0; cell < grid.Count(); ++cell)
        cells.emplace_back(image, grid.Measured(cell).start, grid.Measured(cell).end, grid.Whole(cell).Width());

    if (mode == BinarizationMode::Full)
        ChooseCellThresholds(cells);
    else
        for (CStripCell& cell : cells)
            static_cast<CCellThresholds&>(cell) = ChooseSimpleThresholds(cell.statistics);

    // Replaces only the rows. The cells keep the thresholds chosen above, and the count below
    // still uses them.
    if (UsePredefinedThreshold.Get()) {
        FillRow(strip, PredefinedThreshold, rows.normal);
        FillRow(strip, PredefinedThresholdLight, rows.light);
        FillRow(strip, PredefinedThresholdDark, rows.dark);
    } else {
        WriteRow(grid, cells, &CCellThresholds::normal, rows.normal);
        WriteRow(grid, cells, &CCellThresholds::light, rows.light);
        WriteRow(grid, cells, &CCellThresholds::dark, rows.dark);
    }

    // Needs the complete normal row, as a cell's first columns may be written by the ramp of the
    // cell before. In simple mode no noisy ranges are gathered.
    for (int cell = 0; mode == BinarizationMode::Full && cell < grid.Count(); ++cell)
        CountDoubtfulColumns(cells[cell], grid.Whole(cell), rows.normal, doubtful);
}

} // namespace Kestrel

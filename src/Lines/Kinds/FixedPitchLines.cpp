/*
 * Finds the character grid of lines in fixed-pitch print. The line kinds differ in the pitches
 * they allow and in how cells and gaps are counted, while CGapsPeriodFinder does the searching for
 * all of them. Most try the pitch hint first and search the standard ranges only if a default
 * search is allowed; COcrALine derives its pitch from the height of the ink instead. An empty
 * result means that no grid was found.
 */
#include "Lines/Kinds/FixedPitchLines.h"

#include "Lines/Pitch/GapsPeriodFinder.h"

namespace Kestrel {

namespace {

using Vsk::rational;
using CGridResult = std::optional<CCharacterGrid>;

constexpr CPitchRange TypewriterPitches[] = { { { 95, 1000 }, { 107, 1000 } } };
// The order matters, because Everywhere stops at the first range that yields a grid.
constexpr CPitchRange PrinterPitches[] = { { { 95, 1000 }, { 105, 1000 } },
                                           { { 95, 1200 }, { 105, 1200 } },
                                           { { 2, 35 }, { 1, 16 } } };
constexpr rational OcrAPitchesPerHeight[] = { { 7, 6 }, { 29, 30 } };

// Per mille of the gaps, when only they are held against the grid.
constexpr int StrictScore = 950;

CPitchRange WithinPercent(rational pitch, int percent)
{
    return { pitch * (100 - percent) / 100, pitch * (100 + percent) / 100 };
}

// Searches the standard pitches of a device.
struct CStandardSearch {
    CGapsPeriodFinder finder;
    std::span<const CPitchRange> pitches;
    rational resolution;
    CellCountMode mode;

    // A grid near the hint counts only if its pitch is also standard for the device: at a
    // resolution of 300 a pitch of 30 gives 0.1 and passes, while 40 gives 0.133 and is dropped.
    CGridResult AroundHint(std::optional<rational> hint)
    {
        CGridResult grid = hint ? finder.Find(CPitchRange::Around(*hint), mode) : std::nullopt;
        const auto holdsGrid = [&](const CPitchRange& range) { return range.Contains(grid->pitch / resolution); };
        return grid && std::ranges::any_of(pitches, holdsGrid) ? grid : std::nullopt;
    }

    CGridResult Everywhere()
    {
        for (const CPitchRange& range : pitches)
            if (CGridResult grid = finder.Find(range, mode))
                return grid;
        return std::nullopt;
    }
};

// The rows around the one with the most strokes that still cross many.
int MeasureBandHeight(const CRLEImage& image)
{
    // Counts the strokes that each row crosses; the image needs at least one row, since the peak
    // is read without a check.
    std::vector<int> runs;
    for (const CRLERow& row : image.Rows())
        runs.push_back(static_cast<int>(row.size()));
    FlattenPeaks(runs, 1);
    const auto peak = std::ranges::max_element(runs);
    const int busy = 40 * *peak / 100;
    auto top = peak;
    // Upwards the band ends at the first row that is not busy. With a peak of 50 a row must have
    // more than 20.
    while (top != runs.begin() && top[-1] > std::max(0, std::min(busy, (*peak - 3) / 2)))
        --top;
    // Downwards the band may pass weaker rows: with a peak of 50 it runs on until a row has fewer
    // than 12, then steps back to the last row with at least 20.
    const int faint = std::max(1, std::min(*peak / 4, (*peak - 3) / 2));
    auto bottom = std::find_if(peak + 1, runs.end(), [&](int count) { return count < faint; });
    while (bottom[-1] < busy)
        --bottom;
    return static_cast<int>(bottom - top);
}

} // namespace

int CTypewriterLine::GetMaxPitch() const
{
    // At a resolution of 300 this is 32.1, rounded up to 33.
    return (params_.resolution * TypewriterPitches[0].max).Ceil();
}

CGridResult CTypewriterLine::FindGrid(std::optional<rational> hint) const
{
    CStandardSearch search{
        { gapFinder_, params_.resolution }, TypewriterPitches, params_.resolution, CellCountMode::FewerOfGapsAndCells
    };
    const CGridResult grid = search.AroundHint(hint);
    return grid || !IsDefaultSearchAllowed() ? grid : search.Everywhere();
}

CGridResult CDraftPrinterLine::FindGrid(std::optional<rational> hint) const
{
    // Narrow gaps are tried through all stages of Search before wider ones are demanded. At an
    // x-height of 40 the least widths are 2 and then 4.
    const CGridResult grid = Search(hint, std::max(1, XHeight() / 20));
    return grid ? grid : Search(hint, std::max(2, XHeight() / 10));
}

CGridResult CDraftPrinterLine::Search(std::optional<rational> hint, int minGapWidth) const
{
    CStandardSearch search{ { gapFinder_, params_.resolution, minGapWidth },
                            PrinterPitches,
                            params_.resolution,
                            CellCountMode::MoreOfGapsAndCells };
    CGridResult grid = search.AroundHint(hint);
    if (grid || !IsDefaultSearchAllowed() || (grid = search.Everywhere()))
        return grid;
    // Where most letters touch, it is enough that nearly all the gaps there are lie on the grid.
    search.finder.SetMinScore(StrictScore);
    search.mode = CellCountMode::Gaps;
    grid = search.AroundHint(hint);
    // Gaps alone are weak evidence, so the full search is repeated only if they lie on average
    // more than two of the widest pitches apart.
    return grid || search.finder.MeanGapDistance() <= 2 * PrinterPitches[0].max ? grid : search.Everywhere();
}

COcrALine::COcrALine(CRLEImage image, const CLineParams& params, Vsk::CPtr<CTopLevelLineImage> topLevelImage)
    : CMonospaceLine(std::move(image), params, std::move(topLevelImage), TextType::OcrA),
      bandHeight_(MeasureBandHeight(Image()))
{
}

int COcrALine::GetMaxPitch() const
{
    return (bandHeight_ * OcrAPitchesPerHeight[0]).Round();
}

CGridResult COcrALine::FindGrid(std::optional<rational> /*hint*/) const
{
    // The hint is not used here, so every search counts as a default one.
    if (!IsDefaultSearchAllowed())
        return std::nullopt;
    CGapsPeriodFinder finder(gapFinder_, params_.resolution);
    for (const rational ratio : OcrAPitchesPerHeight) {
        // A band of 24 gives pitches of 28 and 23.2, each searched within 7 percent.
        const rational pitch = bandHeight_ * ratio;
        if (CGridResult grid = finder.FindInPixels(WithinPercent(pitch, 7), CellCountMode::MoreOfGapsAndCells))
            return grid;
    }
    return std::nullopt;
}

CGridResult CMonospaceMarkupLine::FindGrid(std::optional<rational> hint) const
{
    constexpr int MinPitch = 4;
    CGapsPeriodFinder finder(gapFinder_, params_.resolution);
    CGridResult grid = hint ? finder.Find(CPitchRange::Around(*hint), CellCountMode::Cells) : std::nullopt;
    // A grid found near the hint is final only if the line's parameters carry a hint too;
    // otherwise it must pass the checks below.
    if (grid && params_.pitchHint)
        return grid;
    // Letters that stand far apart fit half the pitch too, but with an empty cell behind each.
    const int inkLength = Gaps().back().start - Gaps().front().end;
    // The limit is 70 percent of the ink length divided by LastGap(): 1000 and 50 give 14, so a
    // true pitch of 20 passes and its half does not. The floor of 1 prevents a division by zero.
    const rational minPitch(7 * inkLength, 10 * std::max(LastGap(), 1));
    if (!grid || grid->pitch < minPitch)
        grid = finder.FindInPixels({ MinPitch, GetMaxPitch() }, CellCountMode::FewerOfGapsAndCells);
    // Every multiple of the pitch fits as well as the pitch itself, and a line of larger print may have had just that.
    for (int divisor = grid ? (grid->pitch / XHeight()).Ceil() : 0; divisor >= 2; --divisor) {
        // The finest division is tried first. A pitch of 60 at an x-height of 20 is tested as 20
        // and then 30, and stays 60 if neither fits.
        const rational pitch = grid->pitch / divisor;
        if (pitch < minPitch)
            continue;
        if (CGridResult finer = finder.FindInPixels(WithinPercent(pitch, 2), CellCountMode::Cells))
            return finer;
    }
    return grid;
}

} // namespace Kestrel

/*
 * Turns the gaps of a line into input for the grid search and converts inches to pixels. The gaps
 * are merged once; each search marks its group ends anew, so one object can serve several ranges.
 */
#include "Lines/Pitch/GapsPeriodFinder.h"

namespace Kestrel {

CGapsPeriodFinder::CGapsPeriodFinder(const CGapFinder& gaps, Vsk::rational resolution, int minWidth)
    : resolution_(resolution), search_{ .pitchStep = resolution / 2000, .gapMargin = (resolution / 300).Round() }
{
    VSK_ASSERT(minWidth >= 0);
    const std::vector<CGap>& all = gaps.Gaps();
    for (const CGap& gap : all) {
        if (gap.Width() < minWidth && &gap != &all.front() && &gap != &all.back())
            continue;
        // The stroke between is too thin to count: with a minimum of 3, gaps 10 to 14 and 16 to 20
        // become 10 to 20.
        if (!gaps_.empty() && gap.start - gaps_.back().right < minWidth)
            gaps_.back().right = gap.end;
        else
            gaps_.push_back({ gap.start, gap.end });
    }
}

std::optional<CCharacterGrid> CGapsPeriodFinder::FindInPixels(CPitchRange range, CellCountMode mode)
{
    // A gap wider than the smallest pitch could hide a cell, so the phase may change there.
    for (CGridGap& gap : gaps_)
        gap.isGroupEnd = gap.right - gap.left > range.min.Floor();
    search_.minPitch = range.min;
    search_.maxPitch = range.max;
    search_.cellCountMode = mode;
    return FindCharacterGrid(gaps_, search_);
}

std::optional<CCharacterGrid> CGapsPeriodFinder::Find(CPitchRange range, CellCountMode mode)
{
    return FindInPixels({ range.min * resolution_, range.max * resolution_ }, mode);
}

Vsk::rational CGapsPeriodFinder::MeanGapDistance() const
{
    return (gaps_.back().left - gaps_.front().right) / std::ssize(gaps_) / resolution_;
}

} // namespace Kestrel

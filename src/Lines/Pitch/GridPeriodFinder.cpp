/*
 * Finds the pitch at which evenly spaced boundaries fall into as many gaps of a line as possible.
 * FindCharacterGrid may first narrow the range by autocorrelation, then tries pitch after pitch.
 * For each, LayGrid lays a grid at phase 0, and FitGroup counts the gaps hit at every shift of it.
 * The line is first fitted as one group in step; if no pitch scores enough, the groups between
 * wide gaps get phases of their own. The fitting methods read the grid that was laid last, so
 * LayGrid must come before them.
 */
#include "Lines/Pitch/GridPeriodFinder.h"

#include "Images/Statistics/EvenDistribution.h"

#include <Kestrel/Errors.h>

#include <algorithm>
#include <numeric>

namespace Kestrel {

namespace {

using Vsk::rational;

// The defaults describe a group too short to judge: no phase, no hits and one cell, which lowers
// the score a little and keeps its divisor above zero.
struct CGroupFit {
    std::optional<int> phase;
    int hits = 0;
    int cells = 1;
};

class CGridPeriodFinder {
public:
    CGridPeriodFinder(std::span<const CGridGap> gaps, const CGridSearch& search)
        : gaps_(gaps), search_(search), lastGap_(static_cast<int>(gaps.size()) - 1)
    {
        // Neighbouring groups share the gap between them, so there is one group fewer than there
        // are ends.
        for (int index = 0; index <= lastGap_; ++index)
            if (index == 0 || index == lastGap_ || gaps[index].isGroupEnd)
                groupEnds_.push_back(index);
    }

    std::optional<CCharacterGrid> Find()
    {
        CCharacterGrid grid;
        std::optional<rational> pitch = ScanPitches([&] { return Score({ FitGroup(0, lastGap_) }); });
        const bool isInStep = pitch.has_value();
        if (!isInStep)
            pitch = ScanPitches([&] { return Score(FitGroups()); });
        if (!pitch)
            return std::nullopt;
        grid.pitch = *pitch;
        // The scan leaves the grid of the last pitch it tried, so the chosen one must be laid
        // again before its phases are read.
        LayGrid(*pitch);
        grid.linePhase = isInStep ? FitGroup(0, lastGap_).phase : std::nullopt;
        if (!FillPhases(FitGroups(), grid))
            return std::nullopt;
        ListBoundaries(grid);
        return grid;
    }

private:
    // The largest of the best pitches.
    template <class Rate>
    std::optional<rational> ScanPitches(Rate rate)
    {
        std::optional<rational> best;
        // Starting from at least 1 keeps a pitch without hits from winning when no minimum score
        // is set.
        int bestScore = std::max(search_.minScore, 1);
        for (rational pitch = search_.minPitch; pitch <= search_.maxPitch; pitch += search_.pitchStep) {
            LayGrid(pitch);
            if (const int score = rate(); score >= bestScore) {
                best = pitch;
                bestScore = score;
            }
        }
        return best;
    }

    // In per mille over all groups together, so long groups weigh more: 18 hits in 20 cells give
    // 900.
    static int Score(const std::vector<CGroupFit>& fits)
    {
        int hits = 0;
        int cells = 0;
        for (const CGroupFit& fit : fits) {
            hits += fit.hits;
            cells += fit.cells;
        }
        return 1000 * hits / cells;
    }

    // The grid reaches past the last gap with cells to spare. Rounding its whole length rather
    // than each cell keeps errors from adding up: 16 cells at a pitch of 10.4 take 166 pixels, not
    // 160.
    void LayGrid(rational pitch)
    {
        const int cells = std::max(16, ((gaps_.back().right + 1 + search_.gapMargin) / pitch).Round() + 2);
        grid_ = DistributeEvenly((pitch * cells).Round(), cells);
        cellWidth_ = pitch.Round();
    }

    // The margin takes a gap no further than halfway through the letter beside it.
    int WideLeft(int gap) const
    {
        return std::max(gaps_[gap].left - search_.gapMargin, (gaps_[gap - 1].right + gaps_[gap].left) / 2 + 1);
    }
    // WideLeft reads the gap before its own and this one the gap after, so the outer edges of the
    // line must not be asked for.
    int WideRight(int gap) const
    {
        return std::min(gaps_[gap].right + search_.gapMargin, (gaps_[gap].right + gaps_[gap + 1].left) / 2);
    }
    int CellAt(int x) const { return static_cast<int>(std::ranges::upper_bound(grid_, x) - grid_.begin()) - 1; }
    int OffsetAt(int x) const { return std::clamp(x - grid_[std::max(CellAt(x), 0)], 0, cellWidth_); }

    std::vector<CGroupFit> FitGroups() const
    {
        std::vector<CGroupFit> fits;
        for (std::size_t group = 1; group < groupEnds_.size(); ++group)
            fits.push_back(FitGroup(groupEnds_[group - 1], groupEnds_[group]));
        return fits;
    }

    struct CCoverage {
        std::vector<int> hits; // by phase
        int emptyCells = 0;
    };

    // A gap that is long enough to hold empty cells counts as two hits.
    CCoverage MeasureCoverage(int first, int last) const
    {
        // Holds differences by phase, which the running sum turns into hits; the extra slot takes
        // the step down after the last phase. With cells of 10, a gap widened to 38 to 42 crosses
        // the boundary at 40, so it adds one at phases 0 to 2 and again at 8 to 10. The first gap
        // is open to the left and the last to the right.
        std::vector<int> steps(cellWidth_ + 2);
        ++steps[0];
        --steps[OffsetAt(WideRight(first)) + 1];
        ++steps[OffsetAt(WideLeft(last))];
        int emptyLength = 0;
        for (int gap = first + 1; gap < last; ++gap) {
            const int crossed = CellAt(WideRight(gap)) - CellAt(WideLeft(gap));
            const int from = OffsetAt(WideLeft(gap));
            const int end = OffsetAt(WideRight(gap)) + 1;
            if (crossed + (from < end) < 3) {
                ++steps[from];
                --steps[end];
                steps[0] += crossed;
            } else {
                // What exceeds two cells is empty. With cells of 10, a gap widened to 35 to 74 has
                // 4 crossings and offsets of 5 and 5, which leaves 20 pixels or two empty cells.
                emptyLength += (crossed - 2) * cellWidth_ - from + end;
                steps[0] += 2;
            }
        }
        steps.pop_back();
        std::partial_sum(steps.begin(), steps.end(), steps.begin());
        return { std::move(steps), Vsk::RoundDivideAwayFromZero(emptyLength, cellWidth_) };
    }

    CGroupFit FitGroup(int first, int last) const
    {
        const int gapCount = last - first + 1;
        // A group needs six gaps to get a phase, but five will do when it is the whole line.
        if (gapCount < (gapCount == std::ssize(gaps_) ? 5 : 6))
            return {};
        const CCoverage coverage = MeasureCoverage(first, last);
        CGroupFit fit{ .hits = std::ranges::max(coverage.hits) };
        for (int phase = 0; phase <= cellWidth_; ++phase) {
            if (coverage.hits[phase] == fit.hits) {
                // Among the phases with most hits, the one that needs the fewest cells wins. With
                // cells of 10, phase 3, a first gap that reaches to 4 and a last one from 52, this
                // is 2 + 4 - 0 = 6, one for each boundary from 3 to 53.
                const int cells = 2 + CellAt(WideLeft(last) - phase) - CellAt(WideRight(first) - phase);
                if (!fit.phase || cells < fit.cells) {
                    fit.phase = phase;
                    fit.cells = cells;
                }
            }
        }
        fit.cells = CountCells(std::max(1, fit.cells - coverage.emptyCells), gapCount);
        return fit;
    }

    int CountCells(int cells, int gaps) const
    {
        switch (search_.cellCountMode) {
        case CellCountMode::FewerOfGapsAndCells:
            return std::min(cells, gaps);
        case CellCountMode::MoreOfGapsAndCells:
            return std::max(cells, gaps);
        case CellCountMode::Cells:
            return cells;
        case CellCountMode::Gaps:
            return gaps;
        }
        VSK_FAIL();
    }

    // Groups too short to have a phase take the line's, or a neighbour's when they are few among many.
    static bool FillPhases(const std::vector<CGroupFit>& fits, CCharacterGrid& grid)
    {
        // Each round takes a run of groups without a phase and the known one that ends it. With no
        // line phase, the phases 4, none, none, 6 become 4, 4, 4, 6; a run at the start takes the
        // phase that follows. It fails only if there is none to take.
        const auto hasPhase = [](const CGroupFit& fit) { return fit.phase.has_value(); };
        for (auto fit = fits.begin(); fit != fits.end();) {
            const auto known = std::find_if(fit, fits.end(), hasPhase);
            const std::optional<int> following = known != fits.end() ? known->phase : std::nullopt;
            const std::optional<int> neighbour = fit != fits.begin() ? fit[-1].phase : following;
            const bool prefersNeighbour = !grid.linePhase || (known - fit <= 2 && fits.size() > 5);
            const std::optional<int> phase = prefersNeighbour ? neighbour : grid.linePhase;
            if (!phase)
                return false;
            grid.groupPhases.insert(grid.groupPhases.end(), known - fit, *phase);
            if (following)
                grid.groupPhases.push_back(*following);
            fit = following ? known + 1 : known;
        }
        return true;
    }

    void ListBoundaries(CCharacterGrid& grid) const
    {
        std::vector<int>& boundaries = grid.boundaries;
        for (std::size_t group = 0; group < grid.groupPhases.size(); ++group) {
            int& phase = grid.groupPhases[group];
            const auto next = [&] { return (grid.pitch * std::ssize(boundaries) + phase).Round(); };
            // The cell between two groups should be about as wide as any other.
            const int jump = boundaries.empty() ? cellWidth_ : next() - boundaries.back();
            // With a pitch of 10, phase 9 followed by phase 1 would leave a cell of 2, so the
            // phase becomes 11 and the cell 12. The change is stored in the grid because Boundary
            // goes on from the last phase.
            phase += jump > 3 * cellWidth_ / 2 ? -cellWidth_ : jump < cellWidth_ / 2 ? cellWidth_ : 0;
            do {
                boundaries.push_back(next());
            } while (boundaries.back() < gaps_[groupEnds_[group + 1]].left);
        }
    }

    std::span<const CGridGap> gaps_;
    CGridSearch search_;
    int lastGap_;
    std::vector<int> groupEnds_;
    // Of the candidate, at phase 0.
    std::vector<int> grid_;
    int cellWidth_ = 1;
};

void NarrowByAutocorrelation(std::span<const CGridGap> gaps, CGridSearch& search)
{
    if (!search.tolerance || search.maxPitch - search.minPitch <= *search.tolerance)
        return;
    const auto [shortest, longest] = FindStrongestPeriod(gaps, { search.minPitch.Floor(), search.maxPitch.Ceil() });
    const rational middle(shortest + longest, 2);
    // The reach is half the tolerance or half the spread of the best periods, whichever is more. A
    // single best period of 24 with a tolerance of 2 gives 23 to 25, clipped to the range asked
    // for.
    const rational reach = std::max(*search.tolerance, rational(longest - shortest)) / 2;
    const rational minPitch = std::max(search.minPitch, middle - reach);
    const rational maxPitch = std::min(search.maxPitch, middle + reach);
    if (minPitch < maxPitch) {
        search.minPitch = minPitch;
        search.maxPitch = maxPitch;
    }
}

} // namespace

int CCharacterGrid::Boundary(int index) const
{
    // Past the listed boundaries the grid goes on at its pitch with the phase of the last group.
    return index < std::ssize(boundaries) ? boundaries[index] : (pitch * index + groupPhases.back()).Round();
}

int CCharacterGrid::FindBoundaryFrom(int x) const
{
    int index = static_cast<int>(std::ranges::lower_bound(boundaries, x) - boundaries.begin());
    while (Boundary(index) < x)
        ++index;
    return index;
}

bool CCharacterGrid::Hits(int left, int right) const
{
    // At a pitch of 24 the tolerance is 3, so a gap from 100 to 104 is hit by a boundary from 97
    // to 107.
    const int tolerance = std::max(1, (pitch / 8).Round());
    return Boundary(FindBoundaryFrom(left - tolerance)) <= right + tolerance;
}

std::optional<CCharacterGrid> FindCharacterGrid(std::span<const CGridGap> gaps, CGridSearch search)
{
    VSK_ASSERT(search.pitchStep > 0 && search.gapMargin >= 0);
    if (gaps.size() < 2)
        return std::nullopt;
    NarrowByAutocorrelation(gaps, search);
    // A smaller pitch could round the cell width to 0, by which the coverage is divided.
    search.minPitch = std::max(search.minPitch, rational(1));
    return CGridPeriodFinder(gaps, search).Find();
}

// Two gaps overlap, when one is shifted, by a trapezoid; the trapezoids are summed through their second differences.
CPeriodRange FindStrongestPeriod(std::span<const CGridGap> gaps, CPeriodRange range)
{
    VSK_ASSERT(range.shortest <= range.longest);
    range.longest = std::max(range.longest, 1);
    std::vector<int> overlap(range.longest + 1);
    const auto add = [&](int distance, int value) {
        // Steps beyond the longest period can be dropped, since the sums carry values only
        // upwards.
        if (distance <= range.longest)
            overlap[std::max(distance, 0)] += value;
    };
    const auto isInReach = [&](const CGridGap& first, const CGridGap& second) {
        return second.left - first.right <= range.longest && second.right - first.left >= range.shortest;
    };
    for (auto window = gaps.begin(), second = gaps.begin(); second != gaps.end(); ++second) {
        while (window != second && !isInReach(*window, *second))
            ++window;
        for (auto first = window; first != second && isInReach(*first, *second); ++first) {
            const auto [rise, fall] = std::minmax({ second->left - first->left, second->right - first->right });
            // For gaps 0 to 3 and 10 to 15 the steps fall at 7, 11, 12 and 16. Summed twice, they
            // rise from 7 to 10, fall from 12 and are zero again from 15.
            add(second->left - first->right, 1);
            add(rise + 1, -1);
            add(fall, -1);
            add(second->right - first->left + 1, 1);
        }
    }
    for (int pass = 0; pass < 2; ++pass)
        std::partial_sum(overlap.begin(), overlap.end(), overlap.begin());
    CPeriodRange best = range;
    int peak = -1;
    for (int period = std::max(range.shortest, 0); period < range.longest; ++period) {
        // Equal peaks widen the result instead of replacing it: overlaps of 5, 7, 7, 6 at periods
        // 20 to 23 give 21 to 22.
        if (overlap[period] >= peak) {
            best = { overlap[period] > peak ? period : best.shortest, period };
            peak = overlap[period];
        }
    }
    return best;
}

} // namespace Kestrel

/*
 * Finds the width of the character cells in a line and the chain of gaps that such cells fit best.
 * MeasurePitch feeds the gaps from left to right to an estimator that counts, for each distance,
 * how many later gaps lie that far from the end of an earlier one; without a clear result it falls
 * back to a range around the height. FindFittingCells takes such a range, searches for the
 * best-scored path through the gaps and returns only the steps of it that fit.
 */
#include "Cjk/Lines/CjkPitch.h"

#include "Images/Statistics/Histogram.h"
#include "Platform/Vsk/Arithmetic.h"

#include <deque>
#include <numeric>

namespace Kestrel {

namespace {

constexpr int MinGapsForPitch = 6;

class CCjkPitchEstimator {
public:
    explicit CCjkPitchEstimator(const CCjkLineTraits& line)
        : height_(line.height), reach_((line.isColumn ? 160 : 140) * line.height / 100), changes_(0, reach_ + 1)
    {
    }

    void Push(int start, int end)
    {
        ++count_;
        window_.push_back({ start, end });
        // A gap votes when it is dropped, with the newest one already in the window, so no
        // distance within reach is missed.
        while (window_.size() >= 2 && window_.back().end - window_.front().end >= reach_)
            DropOldest();
    }

    CCjkSizeRange Finish()
    {
        while (window_.size() > 1)
            DropOldest();
        CHistogram hits = changes_;
        std::partial_sum(hits.Counters().begin(), hits.Counters().end(), hits.Counters().begin());

        const int shortest = 4 * height_ / 5;
        CCjkSizeRange pitch;
        pitch.low = hits.FindMaxInRange(shortest, reach_);
        pitch.high = hits.FindLastMaxInRange(pitch.low, reach_);
        pitch.typical = (pitch.low + pitch.high + 1) / 2;
        const int half = hits[pitch.typical] / 2;
        while (pitch.low - 1 > shortest && hits[pitch.low - 1] > half)
            --pitch.low;
        while (pitch.high + 1 < reach_ && hits[pitch.high + 1] > half)
            ++pitch.high;
        // The hits are taken at the widened low end. Of 20 gaps, 8 must lie there; at a height of
        // 30, a range of 28 to 32 then weighs 300 / 5 = 60, and one of 11 columns 27, just short
        // of reliable.
        if (count_ >= MinGapsForPitch && hits[pitch.low] >= 2 * count_ / 5)
            pitch.weight = 10 * height_ / (pitch.high - pitch.low + 1);
        return pitch;
    }

private:
    struct CBox {
        int start;
        int end;
    };

    void DropOldest()
    {
        const int origin = window_.front().end;
        window_.pop_front();
        // Only the ends of a gap are marked, and Finish sums them up: with the origin at 10, a gap
        // from 38 to 42 adds one hit to each distance from 28 to 31.
        for (const CBox& box : window_) {
            if (changes_.Contains(box.start - origin))
                ++changes_[box.start - origin];
            if (changes_.Contains(box.end - origin))
                --changes_[box.end - origin];
        }
    }

    int height_;
    int reach_;
    int count_ = 0;
    // By distance: how many more gaps lie there than one column nearer.
    CHistogram changes_;
    std::deque<CBox> window_;
};

class CCjkPathFinder {
public:
    CCjkPathFinder(std::span<const CGap> gaps, const CCjkSizeRange& pitch, int margin)
        : gaps_(gaps), pitch_(pitch), margin_(margin), switchCost_(pitch.low / 5)
    {
        const int narrowest = Vsk::RoundDivideAwayFromZero(pitch.typical, 25);
        // Until a better path reaches it, a node scores as if nothing from the first node up to it
        // were covered.
        for (int gap = 0; gap < std::ssize(gaps); ++gap)
            if (gaps[gap].Width() + margin > narrowest)
                nodes_.push_back({ gap, nodes_.empty() ? 0 : GapOf(0).end - gaps[gap].end });
    }

    std::vector<CCjkCellSpan> FindPath()
    {
        const int count = static_cast<int>(nodes_.size());
        // Steps lead only to the right, so the score of a node is final when paths go on from it.
        // The first node beyond the longest pitch is still tried before the search stops.
        for (int from = 0; from < count; ++from) {
            for (int to = from + 1; to < count; ++to) {
                if (const CNode candidate = Reach(from, to); candidate.score > nodes_[to].score)
                    nodes_[to] = candidate;
                if (GapOf(to).start - GapOf(from).end > pitch_.high)
                    break;
            }
        }
        std::vector<CCjkCellSpan> cells;
        for (int node = count - 1; node > 0; node = nodes_[node].predecessor)
            if (nodes_[node].fits)
                cells.push_back({ nodes_[nodes_[node].predecessor].gap, nodes_[node].gap });
        std::ranges::reverse(cells);
        return cells;
    }

private:
    struct CNode {
        int gap = 0;
        // Minus the length that no fitting cell covers, and the like.
        int score = 0;
        int predecessor = 0;
        // The cell that ends here fits the pitch.
        bool fits = false;
    };

    const CGap& GapOf(int node) const { return gaps_[nodes_[node].gap]; }

    // The percent of the pitch range that a cell between the two gaps may have for its width.
    int GetFit(const CGap& from, const CGap& to) const
    {
        // With a pitch of 28 to 32, no margin, and gaps from 10 to 14 and from 40 to 44, the width
        // may be 26 to 34. That takes in the whole pitch and gives 400 / 5 = 80.
        const int low = std::max(pitch_.low, to.start - from.end - margin_);
        const int high = std::min(pitch_.high, to.end - from.start + margin_);
        return Vsk::RoundDivide(100 * std::max(0, high - low), pitch_.high - pitch_.low + 1);
    }

    CNode Reach(int from, int to) const
    {
        if (const int fit = GetFit(GapOf(from), GapOf(to)); fit > 0) {
            const int cost =
                Vsk::RoundDivide(switchCost_ * (100 - fit), 100) + (from > 0 && !nodes_[from].fits ? switchCost_ : 0);
            return { nodes_[to].gap, nodes_[from].score - cost, from, true };
        }
        // Goes back to where the uncovered stretch began, so that its length and the switch are
        // each paid once.
        while (from > 0 && !nodes_[from].fits)
            from = nodes_[from].predecessor;
        const int cost = GapOf(to).end - GapOf(from).end + (from > 0 ? switchCost_ : 0);
        return { nodes_[to].gap, nodes_[from].score - cost, from, false };
    }

    std::span<const CGap> gaps_;
    CCjkSizeRange pitch_;
    int margin_;
    // Of going from cells that fit to ones that do not, or back.
    int switchCost_;
    std::vector<CNode> nodes_;
};

} // namespace

CCjkSizeRange GetDefaultPitch(int xHeight)
{
    return { std::max(1, Vsk::RoundDivide(2 * xHeight, 3)), xHeight, Vsk::RoundDivide(3 * xHeight, 2) };
}

CCjkSizeRange MeasurePitch(std::span<const CGap> gaps, const CCjkLineTraits& line)
{
    VSK_ASSERT(line.height >= 1);
    CCjkPitchEstimator estimator(line);
    const int widening = line.GapWidening();
    for (const CGap& gap : gaps) {
        // A widening of 5 adds 3 columns on the left and 2 on the right. A gap that is still empty
        // after it is left out.
        const int start = std::max(0, gap.start - (widening - widening / 2));
        if (const int end = gap.end + widening / 2; start < end)
            estimator.Push(start, end);
    }
    const CCjkSizeRange pitch = estimator.Finish();
    return pitch.IsMeasured() ? pitch : GetDefaultPitch(line.height);
}

std::vector<CCjkCellSpan> FindFittingCells(std::span<const CGap> gaps, const CCjkSizeRange& pitch,
                                           const CCjkLineTraits& line)
{
    return CCjkPathFinder(gaps, pitch, line.GapWidening()).FindPath();
}

} // namespace Kestrel

/*
 * Keeps the nearest patterns of a search sorted by distance, at most one for each grapheme. Offer
 * upholds both rules by itself. As the best distance of a list cannot rise from one offer to the
 * next, the totals over all stages can tell from the last stage when the final value was first
 * reached.
 */
#include "Patterns/General/CandidateList.h"

#include <Kestrel/Errors.h>

#include <algorithm>

namespace Kestrel {
namespace {

GridId GetGrapheme(const CCandidate& candidate)
{
    return candidate.pattern.grid;
}

} // namespace

CCandidateList::CCandidateList(int capacity, int limit) : capacity_(capacity), limit_(limit)
{
    // A full list reads its last candidate for the bound, which a capacity of 0 would make it do
    // while empty.
    VSK_ASSERT(capacity > 0 && limit > 0);
    candidates_.reserve(capacity);
}

bool CCandidateList::HasGrapheme(GridId grid) const
{
    return std::ranges::find(candidates_, grid, GetGrapheme) != candidates_.end();
}

bool CCandidateList::Offer(const CCandidate& candidate)
{
    if (candidate.distance >= GetBound())
        return false;
    if (const auto same = std::ranges::find(candidates_, GetGrapheme(candidate), GetGrapheme);
        same != candidates_.end()) {
        if (same->distance < candidate.distance)
            return false;
        // At an equal distance the order still holds, so the entry is overwritten where it stands.
        if (same->distance == candidate.distance) {
            *same = candidate;
            return true;
        }
        candidates_.erase(same);
    } else if (std::ssize(candidates_) == capacity_) {
        // The offer passed the bound, so it is nearer than the candidate that drops out here.
        candidates_.pop_back();
    }
    candidates_.insert(std::ranges::upper_bound(candidates_, candidate.distance, {}, &CCandidate::distance), candidate);
    return true;
}

CStageSummary CCandidateList::Summarize(int compared, int accepted) const
{
    constexpr int MeanCount = 4;
    int sum = 0;
    // Empty places count as the limit: distances 10 and 20 with a limit of 100 give 230 / 4 = 57.
    for (int i = 0; i < MeanCount; ++i)
        sum += i < std::ssize(candidates_) ? candidates_[i].distance : limit_;
    return { compared, accepted, GetBestDistance(), sum / MeanCount };
}

CSearchTotals Summarize(std::span<const CStageSummary> stages)
{
    CSearchTotals totals;
    bool isBestFinal = false;
    bool isMeanFinal = false;
    for (const CStageSummary& stage : stages) {
        totals.compared += stage.compared;
        totals.accepted += stage.accepted;
        totals.afterBest += isBestFinal ? stage.compared : 0;
        totals.afterMean += isMeanFinal ? stage.compared : 0;
        if (stage.best == stages.front().best && stage.best > stages.back().best)
            totals.beforeProgress += stage.compared;
        // Raised after the sums, so the stage that reaches the final value is not counted as
        // coming after it. Four stages of 10 comparisons with best distances 50, 50, 30, 30 give
        // 20 before progress and 10 after the best.
        isBestFinal |= stage.best == stages.back().best;
        isMeanFinal |= stage.mean == stages.back().mean;
    }
    return totals;
}

} // namespace Kestrel

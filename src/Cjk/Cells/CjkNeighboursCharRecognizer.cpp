/*
 * Compares a cell with the graphemes near its first candidates, in rings that reach further out,
 * and stops once the answer looks settled. Run takes a limit from NextLimit, Step compares what
 * that limit newly admits with both classifiers of the target search, and IsDone judges the
 * outcome. The target belongs to the caller and may already hold comparisons, so counts are taken
 * relative to those at construction. The font recognizer replaces just the limits and the stopping
 * rule.
 */
#include "Cjk/Cells/CjkNeighboursCharRecognizer.h"

#include "Images/Cell/RecognizerImage.h"

#include <cmath>

namespace Kestrel {
namespace {

constexpr int SureConfidence = 50;
constexpr int GoodConfidence = 45;

} // namespace

CCjkNeighboursCharRecognizer::CCjkNeighboursCharRecognizer(const CCandidateList& seeds, const CPatternsNeighbours& base,
                                                           CGeneralSearch& target)
    : source_(seeds),
      target_(target),
      universalCountBefore_(target.Universal().GetComparedCount()),
      rasterCountBefore_(target.Raster().GetComparedCount())
{
    // Seeds without neighbours are dropped, so the front of seeds_ need not be the source's best
    // candidate.
    for (const CCandidate& candidate : seeds.Candidates())
        if (const CPatternsNeighbours::CList neighbours = base.FindEntry(candidate.pattern); !neighbours.empty())
            seeds_.push_back({ candidate, neighbours });
}

bool CCjkNeighboursCharRecognizer::RunOnce(int margin)
{
    if (!seeds_.empty())
        Step(seeds_.front().candidate.distance + margin);
    return IsDone();
}

bool CCjkNeighboursCharRecognizer::Run(int margin)
{
    if (seeds_.empty())
        return IsDone();
    const int lastLimit = seeds_.front().candidate.distance + margin;
    for (int limit = -1; limit < lastLimit;) {
        const int next = std::min(NextLimit(), lastLimit);
        // A ring that is no wider than the last has nothing new.
        if (next <= limit)
            break;
        Step(limit = next);
        if (IsDone())
            return true;
    }
    return false;
}

void CCjkNeighboursCharRecognizer::Step(int limit)
{
    // The first seed takes part even if the limit is below its distance, so activeCount_ is above
    // 0 after a step.
    while (activeCount_ < seeds_.size() && (activeCount_ == 0 || seeds_[activeCount_].candidate.distance <= limit))
        Compare(seeds_[activeCount_++].candidate.pattern.grid);
    // The place reached in each list is kept between rings, so a wider ring goes on where the last
    // one ended. Stopping at the first neighbour too far away relies on lists sorted by distance.
    for (auto& [candidate, neighbours, visited] : std::span(seeds_).first(activeCount_))
        while (visited < neighbours.size() && neighbours[visited].Distance() < limit)
            Compare(neighbours[visited++].Grapheme());
    target_.Universal().EndStage();
    target_.Raster().EndStage();
    ++stepCount_;
}

void CCjkNeighboursCharRecognizer::Compare(GridId grid)
{
    target_.Universal().Compare(grid);
    target_.Raster().Compare(grid);
}

// Follows the seeds' distances, within a growth of 100 to 300 per step. Seeds at 200, 250 and 900
// give the limits 200, 300 (250 is raised), 800 (900 is lowered) and then MaxDistance, which Run
// cuts to its margin.
int CCjkNeighboursCharRecognizer::NextLimit() const
{
    constexpr int LeastGrowth = 100;
    constexpr int MostGrowth = 300;
    if (stepCount_ >= std::ssize(seeds_))
        return MaxDistance;
    const int first = seeds_.front().candidate.distance;
    return std::clamp(seeds_[stepCount_].candidate.distance, first + LeastGrowth * stepCount_,
                      first + MostGrowth * stepCount_);
}

bool CCjkNeighboursCharRecognizer::IsDone() const
{
    if (activeCount_ == 0)
        return false;
    size_t neighbours = 0;
    for (const CSeed& seed : std::span(seeds_).first(activeCount_))
        neighbours += seed.neighbours.size();
    // With a usual list of 300, one classifier must have made 100 comparisons; then a confidence
    // above 50 ends the search, or more than 600 comparisons by the other.
    const auto usual = static_cast<int>(std::max(neighbours / activeCount_, seeds_.front().neighbours.size()));
    const auto [fewer, more] = CountComparisons();
    return more >= usual / 3 && (fewer > 2 * usual || GetBestConfidence() > SureConfidence);
}

int CCjkNeighboursCharRecognizer::GetBestConfidence() const
{
    const auto getConfidence = [](const CCandidateSearch& search) {
        return search.List().IsEmpty() ? 0 : search.RateBest().confidence;
    };
    return std::max(getConfidence(target_.Universal()), getConfidence(target_.Raster()));
}

std::pair<int, int> CCjkNeighboursCharRecognizer::CountComparisons() const
{
    // The braces select the overload that returns values; with two plain arguments the pair would
    // refer to dead temporaries.
    return std::minmax({ target_.Universal().GetComparedCount() - universalCountBefore_,
                         target_.Raster().GetComparedCount() - rasterCountBefore_ });
}

int CCjkFontNeighboursRecognizer::GetBudget(const CRecognizerImage& cell)
{
    static constexpr CRealCurvePoint Budgets[] = { { 1.15, FullBudget }, { 1.25, 1500 }, { 1.5, 500 }, { 2, 200 } };
    const double width = cell.Rect().Width();
    double oddness = 1;
    // The worst ratio of width to either height counts, in whichever direction. A cell 44 wide,
    // with both heights 32, has 1.375 and gets 1000 comparisons.
    for (const int side : { cell.Rect().Height(), cell.XHeight() })
        oddness = std::max({ oddness, width / std::max(side, 1), side / width });
    return static_cast<int>(std::lround(InterpolatePiecewiseLinear(oddness, Budgets)));
}

bool CCjkFontNeighboursRecognizer::IsDone() const
{
    constexpr int EnoughIfGood = 100;
    constexpr int EnoughIfUnanimous = 500;
    const int confidence = GetBestConfidence();
    const int comparisons = CountComparisons().second;
    if (confidence > SureConfidence || comparisons > budget_)
        return true;

    const CCandidateList& universal = target_.Universal().List();
    const CCandidateList& rasters = target_.Raster().List();
    if (universal.IsEmpty() || rasters.IsEmpty() || universal.Best().pattern.grid != rasters.Best().pattern.grid)
        return false;
    return (confidence > GoodConfidence && comparisons > EnoughIfGood)
           || (comparisons > EnoughIfUnanimous && universal.Best().pattern.grid == source_.Best().pattern.grid);
}

int CCjkFontNeighboursRecognizer::NextLimit() const
{
    constexpr int WidestFirstRing = 400;
    if (stepCount_ == 0)
        return std::min(source_.GetBestDistance(), WidestFirstRing);
    // The limit follows the best distance found so far: 180 gives 330, and 700 gives 750. It can
    // therefore stand still or shrink, at which Run stops.
    const CStageSummary state = target_.Universal().List().Summarize(0, 0);
    return state.best + (state.best < 200 ? 150 : state.best <= 600 && state.mean <= 1000 ? 100 : 50);
}

} // namespace Kestrel

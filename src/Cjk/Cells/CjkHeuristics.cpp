/*
 * Holds the distance limits for each language and the tests that end a search early.
 * AcceptsUniversalResult weighs both classifiers after a quick search, while MayStopScan is asked
 * between the blocks of a scan and looks at the universal patterns alone.
 */
#include "Cjk/Cells/CjkHeuristics.h"

namespace Kestrel {

// The rows stand in the order of CjkLanguageIndex, which is the index into them; a new language
// needs its row at the same place.
const CCjkHeuristics& GetCjkHeuristics(CjkLanguageIndex language)
{
    // clang-format off
    static constexpr CCjkHeuristics Table[] = {
        // CJK level                               font level                                  good fair doubt margin font raster
        { { 200, 300, 400, 100, 301, 499, 200 }, { 300, 400, 550, 500, 1000, 2000, 250 },  500, 550, 400,  200,  450, 350 },
        { { 200, 300, 400, 100, 301, 599, 200 }, { 300, 400, 550, 500, 1000, 4000, 250 },  500, 610, 400,  250,  450, 350 },
        { { 200, 300, 400, 100, 201, 199, 200 }, { 300, 400, 550, 400,  500, 1100, 250 },  450, 500, 350,  150,  250, 300 },
        { { 200, 300, 400, 100, 201, 199, 200 }, { 300, 400, 550, 500,  401, 1000, 250 },  500, 500, 400,  100,  450, 350 },
    };
    // clang-format on
    return Table[static_cast<int>(language)];
}

bool AcceptsUniversalResult(const CGeneralSearch& search, const CCjkLevelLimits& limits)
{
    constexpr int OutlyingPercent = 100;
    constexpr int TypicalPercent = 70;
    const CCandidateList& rasters = search.Raster().List();
    if (search.Universal().List().IsEmpty() || rasters.IsEmpty())
        return false;
    // If the best of both classifiers are outliers, no distance helps.
    const int rasterPercent = search.Raster().RateBest().percent;
    if (rasterPercent > OutlyingPercent && search.Universal().RateBest().percent > OutlyingPercent)
        return false;

    // The limits loosen as the raster templates agree more. With 200, 300 and 400, a distance of
    // 250 passes if they have the grapheme among their candidates, and 350 only if it is their
    // best.
    const auto [distance, pattern] = search.Universal().List().Best();
    return rasterPercent < TypicalPercent || distance < limits.sure
           || (distance < limits.ifAgreed && rasters.Best().pattern.grid == pattern.grid)
           || (distance < limits.ifShared && rasters.HasGrapheme(pattern.grid));
}

bool MayStopScan(const CCandidateSearch& universal, const CCjkLevelLimits& limits, bool trustsPercentiles)
{
    // This sums all stages of the search, so comparisons made in the quick stage count as well.
    const int scanned = Summarize(universal.Stages()).compared;
    if (scanned > limits.maxScanned)
        return true;
    if (universal.List().IsEmpty())
        return false;
    return (trustsPercentiles && IsConfidentByPercentile(universal))
           || (scanned >= limits.minScanned && universal.GetBestDistance() < limits.ifAgreed);
}

bool IsConfidentByPercentile(const CCandidateSearch& search)
{
    // By rank: a confidence above the first settles the matter for, and one below the second against.
    constexpr std::pair<int, int> Limits[] = { { 41, 35 }, { 39, 30 }, { 37, 25 }, { 35, 24 },
                                               { 34, 23 }, { 33, 22 }, { 32, 21 }, { 31, 20 } };
    const std::span<const CCandidate> candidates = search.GetCandidates();
    // A confidence between the two limits leaves the decision to the next rank. For 38, 36, 38 the
    // first two are undecided and the third exceeds 37, so the answer is yes. If the candidates
    // run out undecided, it is no.
    for (size_t rank = 0; rank < std::min(candidates.size(), std::size(Limits)); ++rank) {
        const int confidence = search.GetVoteValue(candidates[rank]).confidence;
        if (confidence > Limits[rank].first || confidence < Limits[rank].second)
            return confidence > Limits[rank].first;
    }
    return false;
}

} // namespace Kestrel

/*
 * Runs the candidate search of one classifier, and pairs two such searches over a general store.
 * The single-grapheme Compare does the work for the other ways to search: it asks the matcher,
 * which offers the grapheme to the shared list, and keeps the counts that EndStage turns into a
 * summary. Once the searches have filled their lists, BuildResult turns these into variants, and
 * ApplySecondLevel works on the sorted outcome.
 */
#include "Recognizers/General/CandidateSearch.h"

namespace Kestrel {

CCandidateSearch::CCandidateSearch(const CCellMatcher& matcher, CCandidateList list)
    : matcher_(matcher),
      encoding_(*matcher.Patterns().Encoding()),
      list_(std::move(list)),
      isCompared_(encoding_.GetCount() + 1)
{
    // The extra entry past the real codes stands for graphemes that the encoding lacks. It is set
    // from the start, so Compare turns them away without asking the matcher.
    isCompared_.back() = true;
}

bool CCandidateSearch::Compare(GridId grid)
{
    // An element of a vector of bool comes back as a proxy, so the assignment below writes into
    // the vector although this is not declared as a reference.
    auto isCompared = isCompared_[encoding_.GetCode(grid)];
    if (isCompared)
        return false;
    isCompared = true;
    const bool isAccepted = matcher_.RecognizeGrapheme(grid, list_);
    ++comparedCount_;
    ++stage_.compared;
    stage_.accepted += isAccepted;
    return isAccepted;
}

void CCandidateSearch::Compare(const CGridSet& graphemes)
{
    for (const GridId grid : graphemes)
        Compare(grid);
}

void CCandidateSearch::Compare(std::span<const CCandidate> candidates)
{
    for (const CCandidate& candidate : candidates)
        Compare(candidate.pattern.grid);
}

void CCandidateSearch::CompareAll()
{
    for (const GridId grid : encoding_.Graphemes())
        Compare(grid);
}

// The sources are taken by value because Compare changes the list during the loop, and a caller
// may pass this search's own list. Both breaks rely on the nearest entries coming first. With a
// margin of 100, a source at distance 150 has its neighbours tried up to 250 from its pattern.
void CCandidateSearch::ExpandNeighbours(CCandidateList sources, const CPatternsNeighbours& base, int limit, int margin,
                                        const CGridSet& skipped)
{
    for (const auto& [distance, pattern] : sources.Candidates()) {
        if (distance > limit)
            break;
        for (const CNeighbour neighbour : base.FindEntry(pattern)) {
            if (neighbour.Distance() > distance + margin)
                break;
            if (!skipped.Has(neighbour.Grapheme()))
                Compare(neighbour.Grapheme());
        }
    }
}

void CCandidateSearch::EndStage()
{
    // The summary describes the list as it stands now, so a stage has to be ended before the next
    // one compares anything.
    if (stage_.compared > 0)
        stages_.push_back(list_.Summarize(stage_.compared, stage_.accepted));
    stage_ = {};
}

bool CCandidateSearch::IsRaster() const
{
    using enum VariantFlag;
    return GetPlacement().GetFlags().HasAny({ GeneralRaster, SimpleScriptRaster, CjkFontRaster });
}

// Each search keeps a reference to its matcher and reads the encoding from it at once, so the
// matchers must be declared, and thus built, before the searches. A copy would refer to the
// matchers of the original.
CGeneralSearch::CGeneralSearch(const CRecognizerImage& cell, const CGeneralPatterns& store, int rasterCandidateCount)
    : cell_(cell),
      store_(store),
      universalMatcher_(cell, store.Universal(), store.Placement()),
      rasterMatcher_(cell, store.Raster()),
      universal_(universalMatcher_, store.Universal().holder.CreateCandidateList()),
      raster_(rasterMatcher_, { rasterCandidateCount, store.Raster().Shape().distanceLimit })
{
}

void CGeneralSearch::BuildResult(CRecResult& result, bool withUniversal, bool withRaster, CombineFunction combine) const
{
    constexpr int MinQuality = -20;
    // Variants already in the result keep their quality when the confidences are combined, but
    // pruning and sorting below cover them too.
    const size_t first = result.size();
    if (withUniversal)
        universalMatcher_.WriteVariants(result, universal_.List());
    if (withRaster)
        rasterMatcher_.WriteVariants(result, raster_.List());
    if (withUniversal && withRaster) {
        // Each classifier rates the whole result before any confidence is read, so a variant that
        // only one of them proposed can still get both. With a single classifier this is skipped
        // and `combine` is not called.
        rasterMatcher_.EstimateVariants(result);
        universalMatcher_.EstimateVariants(result);
        store_.SecondLevel().CalculateEstimates(result);
        for (CRecVariant& variant : std::span(result).subspan(first)) {
            const auto getConfidence = [&](const CClassifierPlacement& placement) {
                return placement.IsPresentIn(variant) ? std::optional(placement.GetConfidence(variant)) : std::nullopt;
            };
            variant.quality = static_cast<int16_t>(
                combine(getConfidence(universalMatcher_.Placement()), getConfidence(rasterMatcher_.Placement())));
        }
    }
    result.MergeAndPrune(MinQuality);
    result.Sort();
}

void CGeneralSearch::ApplySecondLevel(CRecResult& result) const
{
    constexpr size_t MaxVariants = 12;
    // Cutting the tail keeps the best only if the result is sorted, as BuildResult leaves it: of
    // 20 variants the first 12 go on.
    result.resize(std::min(result.size(), MaxVariants));
    store_.RecognizeWithSecondLevel(result, cell_);
}

} // namespace Kestrel

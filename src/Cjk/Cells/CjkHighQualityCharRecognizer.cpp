/*
 * Reads a cell with the simple and the CJK level and lets the one that runs first narrow the work
 * of the other. The quick stage closes the CJK level if the simple one is confident, which turns a
 * later thorough stage into nothing. BuildCombinedResult interleaves the variants of both levels
 * by quality and has them completed.
 */
#include "Cjk/Cells/CjkHighQualityCharRecognizer.h"

#include "Cjk/Cells/CjkNeighboursCharRecognizer.h"
#include "Graphemes/Cjk/CjkSets.h"

namespace Kestrel {
namespace {

constexpr size_t VariantsPerLevel = 8;
constexpr size_t MaxCombinedVariants = 12;
constexpr int MinQuality = -40;

template <class Recognizer>
CRecResult GetLeadingVariants(const Recognizer& recognizer)
{
    CRecResult variants;
    recognizer.BuildResult(variants);
    variants.resize(std::min(variants.size(), VariantsPerLevel));
    return variants;
}

} // namespace

CCjkHighQualityCharRecognizer::CCjkHighQualityCharRecognizer(const CRecognizerImage& cell,
                                                             const CCjkCollectionPatterns& collection,
                                                             CjkLevelModes modes, const CCjkHeuristics& heuristics)
    : cell_(cell),
      collection_(collection),
      heuristics_(heuristics),
      cjk_(cell, collection.Cjk(), modes, heuristics),
      simple_(cell, collection.Simple(), AllSimpleModes, &collection.Neighbours())
{
}

void CCjkHighQualityCharRecognizer::RunQuickStage(bool withSimpleLevel)
{
    if (!withSimpleLevel) {
        cjk_.RunQuickStage();
        return;
    }
    if (cjk_.Modes().Has(CjkLevelMode::SimpleFirst))
        RunSimpleFirst();
    else
        RunCjkFirst();
    // Close also marks the quick stage as done, which the thorough one asserts; this matters when
    // RunSimpleFirst has tried only neighbours.
    if (IsSimpleLevelConfident())
        cjk_.Close();
}

void CCjkHighQualityCharRecognizer::RunSimpleFirst()
{
    simple_.Recognize();
    const CCandidateList& candidates = SimpleSearch().Universal().List();
    // A confident kana needs only its lookalikes from the CJK level as rivals. Any other outcome
    // calls for the regular quick stage.
    if (IsSimpleLevelConfident() && !candidates.IsEmpty() && KanaGraphemes().Has(candidates.Best().pattern.grid))
        CCjkNeighboursCharRecognizer(candidates, collection_.Neighbours(), cjk_.Search())
            .RunOnce(CSimpleLimits::Margin);
    else
        cjk_.RunQuickStage();
}

void CCjkHighQualityCharRecognizer::RunCjkFirst()
{
    constexpr int OutlyingPercent = 100;
    cjk_.RunQuickStage();
    const CCandidateSearch& found = CjkSearch().Universal();
    // A missing, outlying or distant best match says little about the cell, so the simple level
    // searches in full.
    if (found.List().IsEmpty() || found.RateBest().percent > OutlyingPercent
        || found.GetBestDistance() > heuristics_.good) {
        simple_.Recognize();
        return;
    }
    // The cell looks like an ideograph, so only the simple graphemes that look like that one can compete.
    CGeneralSearch& simple = simple_.Search();
    simple.Universal().ExpandNeighbours(found.List(), collection_.Neighbours(), heuristics_.good, heuristics_.good);
    // The raster templates look only at what the universal patterns have kept.
    simple.Raster().Compare(simple.Universal().GetCandidates());
}

bool CCjkHighQualityCharRecognizer::IsSimpleLevelConfident() const
{
    return SimpleSearch().Universal().GetBestDistance() < CSimpleLimits::Sure
           || SimpleSearch().Raster().GetBestDistance() < CCjkHeuristics::SureRaster;
}

void CCjkHighQualityCharRecognizer::RecognizeGeneral(const CGridSet& graphemes)
{
    cjk_.RecognizeGeneral(graphemes);
    simple_.Recognize(graphemes);
}

void CCjkHighQualityCharRecognizer::BuildCombinedResult(CRecResult& result) const
{
    const CRecResult cjk = GetLeadingVariants(cjk_);
    const CRecResult simple = GetLeadingVariants(simple_);
    auto nextCjk = cjk.begin();
    auto nextSimple = simple.begin();
    // Merges two lists that are each taken from the front: CJK qualities 40 and 30 with a simple
    // 35 give 40, 35, 30. Eight from each level could make 16, but no more than 12 are kept.
    for (size_t i = 0; i < std::min(cjk.size() + simple.size(), MaxCombinedVariants); ++i) {
        const bool takesSimple =
            nextCjk == cjk.end() || (nextSimple != simple.end() && nextSimple->IsBetterThan(*nextCjk));
        CRecVariant variant = takesSimple ? *nextSimple++ : *nextCjk++;
        // Each variant ends up at least 1 below the one before, so 40 and 40 become 40 and 39 and
        // a later sort keeps this order. The first is exempt, as what precedes it may be the
        // caller's.
        if (i > 0)
            variant.quality = std::min(variant.quality, static_cast<int16_t>(result.back().quality - 1));
        result.push_back(variant);
    }
    result.MergeAndPrune(MinQuality);
    collection_.RecognizeBothLevels(result, cell_);
    cjk_.Complete(result);
}

} // namespace Kestrel

/*
 * Runs the high quality levels and the font level over one cell and merges what they find into the
 * caller's result. A quick pass yields first distances, from which ChooseStrategy decides how the
 * font level takes part; the second pass deepens the search and asks again, because the distances
 * may have improved. A cell whose geometry rules out an ideograph skips both passes and is
 * compared with fixed sets of graphemes. Either way one of the two Finish methods builds the
 * variants and corrects their qualities, and the collection's second level comes last, if its mode
 * is set.
 */
#include "Cjk/Cells/CjkCollectionCharRecognizer.h"

#include "Cjk/Cells/CjkNeighboursCharRecognizer.h"
#include "Graphemes/Results/CellQuality.h"
#include "Images/Cell/RecognizerImage.h"
#include "Patterns/Stores/StandardPatternsFile.h"

namespace Kestrel {
namespace {

using Mode = CjkCollectionMode;

constexpr int MinQuality = -40;
constexpr int NeighbourMargin = 100;

// How far a measure of the cell lies from what an ideograph would have.
enum class Oddness { None, Slight, Gross };

// Within the tolerance a value is not odd, within twice the tolerance slightly so, and beyond that
// grossly.
Oddness JudgeRange(const CCjkSizeRange& range, int value, int tolerance)
{
    return range.Contains(value, tolerance)       ? Oddness::None
           : range.Contains(value, 2 * tolerance) ? Oddness::Slight
                                                  : Oddness::Gross;
}

Oddness JudgeSides(const CMetricImage& cell)
{
    const CCjkSizeRange width = SelectRecord(cell.lineGeometry, CjkRecord::Width);
    const CCjkSizeRange height = SelectRecord(cell.lineGeometry, CjkRecord::Height);
    if (!width.IsMeasured() || !height.IsMeasured())
        return Oddness::None;
    const auto judge = [](const CCjkSizeRange& range, int size) {
        // The more weight a range has, the less deviation it allows: a typical size of 60 gives a
        // tolerance of 20 up to weight 30, and of 6 at weight 100.
        return JudgeRange(range, size, 10 * range.typical / std::max(range.weight, 30));
    };
    // This takes the worse of the two, which relies on the enumerators of Oddness standing in
    // rising order.
    return std::max(judge(width, cell.Width()), judge(height, cell.Height()));
}

Oddness JudgePlace(const CMetricImage& cell)
{
    const CCjkSizeRange bottom = SelectRecord(cell.lineGeometry, CjkRecord::Bottom);
    const CCjkSizeRange height = SelectRecord(cell.lineGeometry, CjkRecord::Height);
    const std::optional<int> depth = GetGeometryRawValues(cell).depth;
    if (!bottom.IsMeasured() || !height.IsMeasured() || !depth)
        return Oddness::None;
    // The tolerance is a fifth of the typical height but at least 2, so that small print is not
    // judged by a pixel: height 40 allows 8, height 5 allows 2.
    return JudgeRange(bottom, bottom.typical - *depth, std::max(height.typical / 5, 2));
}

// Needs no measured ranges, unlike the other two tests. A cell of 20 by 40 has the aspect 1/2,
// which is slight by itself; if the x-height is 40 as well, its relative width of 1/2 makes it
// gross.
Oddness JudgeProportions(const CMetricImage& cell)
{
    using Vsk::rational;
    const rational aspect(cell.Width(), cell.Height());
    const rational width(cell.Width(), std::max(cell.xHeight, 1));
    if (aspect <= rational(1, 3) || aspect >= rational(7, 3) || width <= rational(1, 2) || width >= 2)
        return Oddness::Gross;
    if (aspect <= rational(1, 2) || aspect >= rational(5, 3) || width <= rational(2, 3) || width >= rational(3, 2))
        return Oddness::Slight;
    return Oddness::None;
}

} // namespace

// firstNewIndex_ marks where the variants of this recognizer begin, so that CorrectResult does not
// raise again what the caller had put there. heuristics_ must be declared before the two
// recognizers that are built from it.
CCjkCollectionCharRecognizer::CCjkCollectionCharRecognizer(const CRecognizerImage& cell,
                                                           const CCjkCollectionPatterns& collection, CRecResult& result,
                                                           const CCjkRecognitionModes& modes)
    : cell_(cell),
      collection_(collection),
      result_(result),
      firstNewIndex_(result.size()),
      modes_(modes.collection),
      usesSimpleLevel_(modes.language != CjkLanguageIndex::Korean),
      heuristics_(GetCjkHeuristics(modes.language)),
      highQuality_(cell, collection, modes.cjk, heuristics_),
      font_(cell, collection.Font(), modes.font, heuristics_)
{
    // One of the two must be able to answer alone. RecognizeOddCell and RunSecondPass count on it:
    // without the full font level they fall back on the high quality one.
    VSK_ASSERT(!cell.IsEmpty() && (modes_.Has(Mode::HighQuality) || HasFullFont()));
}

void CCjkCollectionCharRecognizer::Recognize()
{
    if (modes_.Has(Mode::GeometryShortCut) && IsTooOddForIdeograph()) {
        RecognizeOddCell();
    } else {
        RunFirstPass();
        RunSecondPass();
    }
    if (modes_.Has(Mode::SecondLevel))
        collection_.RecognizeWithSecondLevel(result_, cell_);
}

// Without a pattern for ideographs or without line geometry there is nothing to judge by, and the
// cell takes the normal way.
bool CCjkCollectionCharRecognizer::IsTooOddForIdeograph() const
{
    const CGeometryPattern* const ideograph = collection_.Geometry().FindGroupPattern(GeometryGroup::Hieroglyph);
    return ideograph != nullptr && cell_.GetMetricImage().lineGeometry.data != nullptr
           && GetGeometryPatternScore(cell_, *ideograph) > CellQuality::Perfect;
}

void CCjkCollectionCharRecognizer::RecognizeOddCell()
{
    if (modes_.Has(Mode::HighQuality))
        highQuality_.RecognizeGeneral(collection_.OddSizedGraphemes());
    if (!HasFullFont()) {
        FinishHighQuality();
        return;
    }
    font_.RecognizeGeneral(collection_.OddSizedFontGraphemes());
    FinishAllLevels();
}

void CCjkCollectionCharRecognizer::RunFirstPass()
{
    if (modes_.Has(Mode::HighQuality))
        highQuality_.RunQuickStage(usesSimpleLevel_);
    const Strategy strategy = ChooseStrategy();
    if (strategy == Strategy::FontSearch)
        font_.RunQuickStage();
    else if (strategy == Strategy::Neighbours)
        RunNeighbourStage();
}

void CCjkCollectionCharRecognizer::RunSecondPass()
{
    // Both font classifiers must be near to spare the thorough search. After a first pass that
    // left the font level out, their lists are still as they began.
    const bool isFontLevelGood = FontSearch().Universal().GetBestDistance() <= heuristics_.goodFont
                                 && FontSearch().Raster().GetBestDistance() <= heuristics_.goodFontRaster;
    if (modes_.Has(Mode::HighQuality) && !isFontLevelGood)
        highQuality_.RunThoroughStage();

    // Asked anew after the thorough stage. JudgeSize looks only at the cell and so repeats its
    // verdict; only the part that rests on distances can change.
    const Strategy strategy = ChooseStrategy();
    if (strategy == Strategy::HighQualityOnly) {
        FinishHighQuality();
        return;
    }
    // The thorough font stage requires the quick one, and this condition ensures it: a first
    // choice of Neighbours has set hasTriedNeighbours_, and one of HighQualityOnly comes from the
    // modes or the size and is made again. So FontSearch here means that it was chosen before.
    if (HasFullFont() && !hasTriedNeighbours_) {
        if (strategy == Strategy::Neighbours)
            RunNeighbourStage();
        else
            font_.RunThoroughStage();
    }
    FinishAllLevels();
}

CCjkCollectionCharRecognizer::Strategy CCjkCollectionCharRecognizer::ChooseStrategy() const
{
    if (!modes_.Has(Mode::HighQuality))
        return Strategy::FontSearch;
    if (!modes_.Has(Mode::Font))
        return Strategy::HighQualityOnly;
    return JudgeSize().value_or(AreDistancesGood() ? Strategy::Neighbours : Strategy::FontSearch);
}

// The first test that finds something odd decides, and the later ones are not asked. No value
// means that the size has no objection and the distances should decide.
std::optional<CCjkCollectionCharRecognizer::Strategy> CCjkCollectionCharRecognizer::JudgeSize() const
{
    if (modes_.Has(Mode::SizeGate))
        for (const auto judge : { JudgeSides, JudgePlace, JudgeProportions })
            if (const Oddness oddness = judge(cell_.GetMetricImage()); oddness != Oddness::None)
                return oddness == Oddness::Gross ? Strategy::HighQualityOnly : Strategy::Neighbours;
    return std::nullopt;
}

// With the default limits, a universal distance of 480 needs a raster distance of at most 500,
// while 520 needs one below 150. Only when the universal distance is above the good limit can a
// sure simple level make up for it.
bool CCjkCollectionCharRecognizer::AreDistancesGood() const
{
    const int universal = highQuality_.CjkSearch().Universal().GetBestDistance();
    const int raster = highQuality_.CjkSearch().Raster().GetBestDistance();
    if (universal <= heuristics_.good)
        return raster <= CCjkHeuristics::PlausibleRaster;
    const CGeneralSearch& simple = highQuality_.SimpleSearch();
    return (universal < heuristics_.fair && raster < CCjkHeuristics::SureRaster)
           || (simple.Universal().GetBestDistance() <= CSimpleLimits::Sure
               && simple.Raster().GetBestDistance() <= CCjkHeuristics::PlausibleRaster);
}

void CCjkCollectionCharRecognizer::RunNeighbourStage()
{
    VSK_ASSERT(modes_.Has(Mode::Neighbours));
    const CPatternsNeighbours& base = collection_.Neighbours();
    const CCandidateList& found = highQuality_.CjkSearch().Universal().List();
    CCandidateSearch& rasters = font_.Search().Raster();
    rasters.ExpandNeighbours(found, base, heuristics_.good, NeighbourMargin, collection_.Cjk().Graphemes());

    // Exploring in depth pays in two cases: the starting points are doubtful, so the right
    // grapheme may be further off, or a font template already fits well and its surroundings are
    // promising.
    if (found.GetBestDistance() > heuristics_.doubtful || rasters.GetBestDistance() < heuristics_.goodFontRaster) {
        using Explorer = CCjkFontNeighboursRecognizer;
        const int budget = modes_.Has(Mode::SizeGate) ? Explorer::GetBudget(cell_) : Explorer::FullBudget;
        Explorer(found, base, font_.Search(), budget).Run(heuristics_.explorationMargin);
    }

    const CCandidateList& simple = highQuality_.SimpleSearch().Universal().List();
    if (simple.GetBestDistance() <= CSimpleLimits::Sure)
        rasters.ExpandNeighbours(simple, base, CSimpleLimits::Sure + CSimpleLimits::Margin, CSimpleLimits::Margin);
    // Keeps the second pass from repeating this stage or starting the font level's thorough
    // search.
    hasTriedNeighbours_ = true;
}

void CCjkCollectionCharRecognizer::FinishHighQuality()
{
    isHighQualityAnswer_ = true;
    highQuality_.BuildCombinedResult(result_);
    CorrectResult();
    result_.MergeAndPrune(MinQuality);
}

void CCjkCollectionCharRecognizer::FinishAllLevels()
{
    std::vector<const IMixerSource*> sources;
    // The simple level is left out where it has not been used, as in Korean.
    for (const CGeneralSearch* search : { &highQuality_.CjkSearch(), &highQuality_.SimpleSearch(), &FontSearch() })
        if (usesSimpleLevel_ || search != &highQuality_.SimpleSearch())
            sources.insert(sources.end(), { &search->Universal(), &search->Raster() });
    MixVariants(result_, sources, HasFullFont() ? 10 : 6);
    CorrectResult();
}

void CCjkCollectionCharRecognizer::CorrectResult()
{
    // CorrectVariant must come before the geometry patterns are applied, since it subtracts a
    // geometry penalty too and would charge theirs a second time. Sorting waits until both have
    // changed the qualities.
    for (size_t i = firstNewIndex_; i < result_.size(); ++i)
        CorrectVariant(result_[i]);
    ApplyGeometryPatternPenalty();
    result_.Sort();
}

void CCjkCollectionCharRecognizer::ApplyGeometryPatternPenalty()
{
    constexpr int MaxPenalty = 36;
    if (!modes_.Has(Mode::GeometryPenalty) || cell_.GetMetricImage().lineGeometry.data == nullptr)
        return;
    collection_.Geometry().EstimateResult(result_, cell_);
    // The penalty is capped, so a quality of 50 with a penalty of 60 falls to 14 and not to -10.
    for (CRecVariant& variant : result_)
        if (variant.Has(VariantFlag::Geometry))
            variant.quality =
                static_cast<int16_t>(variant.quality - std::min<int>(variant.geometryPenalty, MaxPenalty));
}

void CCjkCollectionCharRecognizer::CorrectVariant(CRecVariant& variant)
{
    using enum VariantFlag;
    // A raster answer that is further ahead of the universal ones counts only by half.
    constexpr int TrustedLead = 7;
    const auto getConfidence = [&](VariantFlag classifier) {
        return variant.Has(classifier) ? CClassifierPlacement(classifier).GetConfidence(variant) : MinQuality;
    };
    const int universal = std::max(getConfidence(Cjk), getConfidence(CjkFont));
    int best =
        std::max<int>({ variant.quality, universal, getConfidence(GeneralRaster), getConfidence(CjkFontRaster), 0 });
    // With quality 10, universal 20 and raster 41, the best is 41, which exceeds 27 and becomes
    // (41 + 27) / 2 = 34. Without a universal answer -40 stands in, and the same raster gives only
    // 4.
    if (best > universal + TrustedLead)
        best = (best + universal + TrustedLead) / 2;

    // The halving can bring the best below the quality that the variant came with, which is then
    // kept.
    int quality = std::max<int>(variant.quality, best);
    // The penalty grows with the quality, but is reckoned from 30 at least, so that weak variants
    // do not escape it.
    if (variant.Has(Geometry) && variant.geometryPenalty > 0)
        quality -= Vsk::RoundDivide(variant.geometryPenalty * std::max(quality, 30), CellQuality::Perfect);
    variant.quality = static_cast<int16_t>(quality);
}

} // namespace Kestrel

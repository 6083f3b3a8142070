/*
 * Joins the European and CJK readings of one cell into a single ranked list and decides which
 * script it belongs to. European variants are first rescored on the CJK scale, the CJK variants
 * then get a European quality as their secondary one, and the two lists are merged by the CJK
 * scale. The shared finish completes missing answers, applies geometry, the second level and the
 * split check, and only then swaps the scales. The steps share the caller's result list and change
 * it in place, so their order matters: those before the swap expect the CJK scale in the quality.
 */
#include "Cjk/Unified/EuropeanCjkCharRecognizer.h"

#include "Cjk/Unified/EuropeanOrCjkDetector.h"
#include "Cjk/Unified/EuropeanView.h"
#include "Graphemes/Cjk/CjkSets.h"
#include "Graphemes/Results/CellQuality.h"
#include "Graphemes/Results/ClassifierPlacement.h"
#include "Graphemes/Shapes/NamedGridSets.h"
#include "Images/Rle/GapFinder.h"
#include "Images/Rle/RLEBound.h"
#include "Patterns/Contour/ContourPatterns.h"
#include "Patterns/Omnifont/OmnifontPatterns.h"
#include "Recognizers/General/SimpleGeneralCharRecognizer.h"

#include <algorithm>
#include <climits>

namespace Kestrel {

namespace {

// Caps what a variant pays for geometry on the European side; ApplyCjkGeometry subtracts its score
// without this cap.
constexpr int MaxGeometryPenalty = 36;

// Both scales drop together, so a penalty given before the final swap still counts after it.
void Lower(CRecVariant& variant, int penalty)
{
    variant.quality = static_cast<std::int16_t>(variant.quality - penalty);
    if (variant.Has(VariantFlag::SecondaryQuality))
        variant.secondaryQuality = static_cast<std::int16_t>(variant.secondaryQuality - penalty);
}

// Holds the present order when the scores have changed: 60, 70, 50 becomes 60, 60, 50, and a later
// sort has no reason to lift the second.
void KeepFromRising(CRecResult& variants)
{
    for (int i = 1; i < variants.GetCount(); ++i)
        variants[i].quality = std::min(variants[i].quality, variants[i - 1].quality);
}

// Of two readings as one grapheme the better stays, and takes over the answers of the other.
void InsertMerging(CRecResult& variants, CRecVariant variant)
{
    const auto twin =
        std::ranges::find_if(variants, [&](const CRecVariant& other) { return other.IsSameVariant(variant); });
    if (twin != variants.end()) {
        if (twin->quality >= variant.quality)
            return;
        variant.Merge(*twin);
        variants.erase(twin);
    }
    // Goes before the first strictly lower quality, so a newcomer stands behind its equals. The
    // list must already be in falling order.
    variants.insert(
        std::ranges::find_if(variants, [&](const CRecVariant& other) { return other.quality < variant.quality; }),
        variant);
}

const CGridSet& TwoStrokeGraphemes()
{
    return "j_HACHI kat_pa kat_ha"_grids;
}

const CGridSet& HookGraphemes()
{
    return "j_U+5382 j_(corner / r j_)corner"_grids;
}

// By how well the pieces of the cell read as marks of their own.
int GetSplitPenalty(GridId grid, int pieceQuality)
{
    // Each point is a piece quality and its penalty. Pieces of mean quality 30 cost a usual
    // grapheme 25, a two-stroke one 40 and a hook 55, since the last two are the likeliest to be
    // mere pairs of marks.
    static constexpr CCurvePoint Usual[] = { { 15, 0 }, { 30, 25 }, { 55, 40 } };
    static constexpr CCurvePoint TwoStrokes[] = { { 5, 0 }, { 15, 30 }, { 30, 40 }, { 55, 50 } };
    static constexpr CCurvePoint Hook[] = { { 0, 0 }, { 15, 20 }, { 30, 55 }, { 55, 60 } };
    if (TwoStrokeGraphemes().Has(grid))
        return InterpolatePiecewiseLinear(pieceQuality, TwoStrokes);
    if (HookGraphemes().Has(grid))
        return InterpolatePiecewiseLinear(pieceQuality, Hook);
    // The double quote consists of two marks itself, so pieces that read well do not speak against
    // it.
    return grid == "\""_grid ? 0 : InterpolatePiecewiseLinear(pieceQuality, Usual);
}

} // namespace

CEuropeanCjkCharRecognizer::CEuropeanCjkCharRecognizer(const CRecognizerImage& cell,
                                                       const CEuropeanAndCjkUnifiedPatterns& store,
                                                       const CRecognizerStores& european, const CGridSet& alphabet,
                                                       CRecResult& result, const CEuropeanCjkOptions& options)
    : cell_(cell), store_(store), european_(european), alphabet_(alphabet), result_(result), options_(options)
{
    // RerecognizeEuropean uses both stores without a further check.
    VSK_ASSERT(european.omnifont != nullptr && european.contour != nullptr);
    // In a thorough run the unified store's second level ranks the merged list in Finish, so the
    // collection's own second level is switched off beforehand.
    if (options.isThorough) {
        options_.modes.collection.Clear(CjkCollectionMode::SecondLevel);
        options_.modes.cjk.Clear(CjkLevelMode::SecondLevel);
        options_.modes.font.Clear(CjkLevelMode::SecondLevel);
    }
}

EuropeanOrCjk CEuropeanCjkCharRecognizer::Recognize()
{
    RecognizeEuropean();
    CRecResult cjk;
    CCjkCollectionCharRecognizer(cell_, store_.Collection(), cjk, options_.modes).Recognize();
    // The extra pass receives the list that the first one filled, and both go into the merge
    // together.
    if (store_.NormalCollection() != nullptr && options_.isThorough && NeedsKoreanPass(cjk)) {
        using enum CjkCollectionMode;
        const CCjkRecognitionModes modes{
            { HighQuality, SizeGate, GeometryShortCut, GeometryPenalty }, FullCjkLevelModes, {}, CjkLanguageIndex::Hanja
        };
        CCjkCollectionCharRecognizer(cell_, *store_.NormalCollection(), cjk, modes).Recognize();
    }
    MergeCjkVariants(std::move(cjk));
    return Finish();
}

// Replaces the CJK recognizer by its earlier outcome, while the European side is read afresh.
// KeepOrder retains the earlier ranking and only restores the scale; ByGeometry charges the
// geometry penalty and sorts anew.
EuropeanOrCjk CEuropeanCjkCharRecognizer::Rerecognize(const CCompactRecResult& earlier, Reranking reranking)
{
    RecognizeEuropean();
    CRecResult cjk;
    cjk.CopyFrom(earlier);
    if (reranking == Reranking::KeepOrder) {
        RescoreCjkVariants(cjk);
    } else {
        CCjkCollectionCharRecognizer(cell_, store_.Collection(), cjk, options_.modes).ApplyGeometryPatternPenalty();
        cjk.Sort();
    }
    MergeCjkVariants(std::move(cjk));
    return Finish();
}

void CEuropeanCjkCharRecognizer::RescoreCjkVariants(CRecResult& cjk) const
{
    // A finished run leaves the CJK scale in the secondary quality, so swapping brings it back. A
    // variant without a secondary quality has no CJK score yet and gets one from its classifier
    // answers.
    for (CRecVariant& variant : cjk)
        if (variant.Has(VariantFlag::SecondaryQuality))
            std::swap(variant.quality, variant.secondaryQuality);
        else
            ScoreEuropeanVariant(variant);
    KeepFromRising(cjk);
}

void CEuropeanCjkCharRecognizer::RecognizeEuropean()
{
    store_.Collection().Geometry().EstimateResult(result_, cell_, options_.numerals);
    for (CRecVariant& variant : result_)
        if (variant.Has(VariantFlag::Geometry))
            Lower(variant, std::min<int>(variant.geometryPenalty, MaxGeometryPenalty));
    // Sorted while the quality is still European. The scoring below changes the scale, and
    // KeepFromRising then carries this order over to it.
    result_.Sort();
    FilterByOrientation();
    for (CRecVariant& variant : result_)
        ScoreEuropeanVariant(variant);
    KeepFromRising(result_);
    result_.KeepGraphemes(alphabet_);
    store_.RecognizeBothLevels(result_, cell_);
}

// What the quality has gained or lost against the best classifier's confidence stays with it.
void CEuropeanCjkCharRecognizer::ScoreEuropeanVariant(CRecVariant& variant) const
{
    // With quality 60, best confidence 70 and a best rescaled value of 50 the result is 60 - 70 +
    // 50 = 40: the ten points lost earlier stay lost. Without any classifier answer both terms are
    // zero and the quality is merely clamped.
    int confidence = 0;
    int rescaled = 0;
    const auto consider = [&](VariantFlag classifier, const CClassifierAnswer& answer, const CEuropeanScale& scale) {
        if (variant.Has(classifier)) {
            confidence = std::max<int>(confidence, answer.confidence);
            rescaled = std::max(rescaled, scale.quality(answer.distance));
        }
    };
    consider(VariantFlag::Omnifont, variant.omnifont, store_.Data().omnifont);
    consider(VariantFlag::Raster, variant.raster, store_.Data().raster);
    consider(VariantFlag::Contour, variant.contour, store_.Data().contour);
    variant.flags.Set(VariantFlag::SecondaryQuality);
    variant.secondaryQuality = variant.quality;
    variant.quality =
        static_cast<std::int16_t>(std::clamp(variant.quality - confidence + rescaled, 0, CellQuality::Perfect));
    // A grapheme that the CJK collection knows as well is also read by its patterns, and its score
    // corrected by them.
    if (store_.Collection().HasGrapheme(variant.grid)) {
        store_.Collection().RecognizeBothLevels({ &variant, 1 }, cell_);
        CCjkCollectionCharRecognizer::CorrectVariant(variant);
    }
}

// A cell that is no typical syllable may be an ideograph or a mark. Many ideographs look like typical syllables, but
// only a cell of their width is worth the doubt: the left half of 니 is a perfect し.
bool CEuropeanCjkCharRecognizer::NeedsKoreanPass(const CRecResult& cjk) const
{
    const CMetricImage& image = cell_.GetMetricImage();
    const bool isMark = !cjk.empty() && !KoreanGraphemes().Has(cjk.front().grid);
    // The width must be at least two thirds of the x-height: 20 for an x-height of 30. A narrower
    // cell passes here only if its best reading is not Korean.
    if (options_.expectsIdeographs && (3 * image.Width() >= 2 * image.xHeight || isMark))
        return true;
    // From here on the pass is run for want of a good Korean reading: nothing found, no font
    // answer, or a poor percent.
    if (cjk.empty() || !cjk.front().Has(VariantFlag::CjkFont) || cjk.front().percent >= 100)
        return true;
    const CRecVariant& best = cjk.front();
    return best.cjkFont.pair.percent >= 110 && (!best.Has(VariantFlag::Cjk) || best.general.pair.percent >= 100);
}

void CEuropeanCjkCharRecognizer::MergeCjkVariants(CRecResult cjk)
{
    // Maps the distance from a perfect score to a European quality: 10 short gives 50, 30 short
    // gives 33. CJK graphemes use the store's own curve instead.
    static const CConfidenceCurve OtherQuality{ { 0, 55 },  { 10, 50 }, { 20, 42 }, { 30, 33 },
                                                { 40, 24 }, { 50, 15 }, { 55, 10 }, { 75, 0 } };
    cjk.KeepGraphemes(alphabet_);
    for (CRecVariant& variant : cjk) {
        const CConfidenceCurve& curve = CjkGraphemes().Has(variant.grid) ? store_.Data().cjkQuality : OtherQuality;
        // Penalties and reranking may have moved the quality away from what the classifiers said,
        // so it is brought back into their range before it is converted. The quality itself keeps
        // ranking the list.
        const int confidence = std::clamp<int>(variant.quality, GetSmallestClassifierValue(variant, variant.quality),
                                               GetLargestClassifierValue(variant, variant.quality));
        variant.secondaryQuality = static_cast<std::int16_t>(curve(CellQuality::Perfect - confidence));
        variant.flags.Set(VariantFlag::SecondaryQuality);
    }
    // Both sides now carry the two scales, so they can be compared by quality; where both read the
    // same grapheme, one variant remains.
    for (const CRecVariant& variant : result_)
        InsertMerging(cjk, variant);
    result_ = std::move(cjk);
}

// The common end of both entry points. The European answers come first because the second level
// needs them, the split check sees the order which that level made, and the qualities are restored
// before the script is judged, since the detector's limits are applied to the swapped values.
EuropeanOrCjk CEuropeanCjkCharRecognizer::Finish()
{
    RerecognizeEuropean();
    FilterByOrientation();
    ApplyCjkGeometry();
    if (options_.isThorough)
        store_.RecognizeWithSecondLevel(result_, cell_, SpecialPairs::Consult);
    CheckSplitReading();
    RestoreQualities();
    return DetectEuropeanOrCjk(result_, store_.SecondLevel(), cell_);
}

// The second level can weigh a European variant only when all its classifiers have answered.
void CEuropeanCjkCharRecognizer::RerecognizeEuropean()
{
    if (result_.empty())
        return;
    // The European classifiers are left out only when the best percent is no worse than 120 and
    // the first three variants are all regular CJK characters. A single other grapheme among them
    // brings the classifiers in for the whole list.
    const bool isUntypical = result_.front().flags.HasAny(PercentCarryingFlags) && result_.front().percent > 120;
    const std::span leaders(result_.data(), std::min<std::size_t>(result_.size(), 3));
    if (!isUntypical && std::ranges::all_of(leaders, IsCjkRegularGrapheme, &CRecVariant::grid))
        return;
    const CRecognizerImage& view = GetEuropeanView(cell_);
    european_.omnifont->CompleteAnswers(result_, view);
    european_.contour->RecognizeVariants(result_, view, true);
}

void CEuropeanCjkCharRecognizer::FilterByOrientation()
{
    // There the mark of a long vowel runs down, so a level bar is the ideograph for one.
    static const CGridSet notInColumns =
        "_ kat_hir_prolong ' dg << >>"_grids | HorizontalFormPunctuationGraphemes() | LigatureGrids();
    result_.RemoveGraphemes(IsColumn() ? notInColumns : VerticalFormPunctuationGraphemes());
    // In a column raised and lowered variants are dropped altogether.
    const auto isShifted = [](const CRecVariant& variant) { return variant.flags.HasAny(ScriptPositionFlags); };
    if (IsColumn())
        result_.erase(std::remove_if(result_.begin(), result_.end(), isShifted), result_.end());
}

void CEuropeanCjkCharRecognizer::ApplyCjkGeometry()
{
    // Without the geometry of the line there is nothing to measure the cell against.
    if (cell_.GetMetricImage().lineGeometry.data == nullptr)
        return;
    CRecResult lowered;
    // Runs backwards so that RemoveAt does not shift variants still to be visited. The lowered
    // ones wait in a list of their own and return after the loop, so none is met twice.
    for (int i = result_.GetCount() - 1; i >= 0; --i) {
        CRecVariant& variant = result_[i];
        const CGeometryPattern* pattern = store_.Collection().Geometry().FindGraphemePattern(variant.grid);
        // The Geometry flag marks a variant that has already paid, on the European side or in the
        // CJK recognizer, and keeps it from paying again.
        if (pattern == nullptr || variant.flags.HasAny({ VariantFlag::Geometry, VariantFlag::Rotated }))
            continue;
        variant.flags.Set(VariantFlag::Geometry);
        variant.geometryPenalty = static_cast<std::int16_t>(GetGeometryPatternScore(cell_, *pattern));
        if (variant.geometryPenalty > 0) {
            Lower(variant, variant.geometryPenalty);
            lowered.push_back(variant);
            result_.RemoveAt(i);
        }
    }
    for (const CRecVariant& variant : lowered)
        result_.AddVariant(variant);
}

// Two marks side by side look like 八 or 厂.
void CEuropeanCjkCharRecognizer::CheckSplitReading()
{
    // The pieces are read only if a suspect grapheme leads or has a quality above 50; a weak one
    // further down is not worth it.
    const auto mayBeMarks = [&](const CRecVariant& variant) {
        return (&variant == result_.data() || variant.quality > 50)
               && (TwoStrokeGraphemes().Has(variant.grid) || HookGraphemes().Has(variant.grid));
    };
    if (const std::optional<int> quality = std::ranges::any_of(result_, mayBeMarks) ? ReadPieces() : std::nullopt) {
        // Every variant pays by its own curve, not just the suspects, so the sort below may bring
        // another to the top.
        for (CRecVariant& variant : result_)
            Lower(variant, GetSplitPenalty(variant.grid, *quality));
        result_.Sort();
    }
}

// The mean quality of the pieces as marks; none unless the cell has two or three.
std::optional<int> CEuropeanCjkCharRecognizer::ReadPieces() const
{
    constexpr int UnreadQuality = -30;
    // Any stroke is a bracket of some quality, so the halves of パ would pass for two. A mark must be a typical one.
    constexpr int MaxMarkPercent = 95;
    const CMetricImage& whole = cell_.GetMetricImage();
    // A cell smaller than a third of the x-height in both directions is too small to be split.
    if (std::max(whole.Width(), whole.Height()) < whole.xHeight / 3)
        return std::nullopt;
    CGapFinder finder(whole.image, whole.xHeight, whole.baseLineOffset);
    finder.FindGaps();
    // The finder also lists the margins before the first piece and after the last, so three gaps
    // mean two pieces.
    const int count = static_cast<int>(finder.Gaps().size()) - 1;
    if (count != 2 && count != 3)
        return std::nullopt;

    int sum = 0;
    CRLEBound start(whole.image);
    for (const CGap& gap : std::span(finder.Gaps()).subspan(1)) {
        CRLEBound end = start;
        end.SetRange(gap.start, gap.end);
        // The exchange moves the start on to the current gap while the piece is cut from the
        // previous one, so each gap closes one piece and opens the next.
        const CImageCutOut piece = std::exchange(start, end).ExtractImageBetween(end, true);
        CRecResult marks;
        if (!piece.image.IsNull()) {
            // The baseline is shifted by the top of the piece, which leaves the mark at its height
            // in the line; a full stop and a quote differ in little else.
            const CRecognizerImage image(
                CreateMetricImageAtOrigin(piece.image, whole.baseLineOffset - piece.top, whole.xHeight, 1, IsColumn()));
            CSimpleGeneralCharRecognizer recognizer(image, store_.Collection().Simple(),
                                                    { SimpleMode::Universal, SimpleMode::Raster });
            recognizer.Recognize(R"(j_full_stop " ' ! : [ ] ( ))"_grids);
            recognizer.BuildResult(marks);
        }
        // One unread piece spoils the mean: 50 and -30 give 10, which costs a two-stroke grapheme
        // only 15.
        sum += marks.empty() || marks.front().percent > MaxMarkPercent ? UnreadQuality : marks.front().quality;
    }
    return sum / count;
}

// The order stays that of the CJK scale.
void CEuropeanCjkCharRecognizer::RestoreQualities()
{
    constexpr int MinStep = 3;
    for (int i = 0; i < result_.GetCount(); ++i) {
        CRecVariant& variant = result_[i];
        VSK_ASSERT(variant.Has(VariantFlag::SecondaryQuality));
        std::swap(variant.quality, variant.secondaryQuality);
        if (i > 0) {
            const CRecVariant& before = result_[i - 1];
            // The variant before is already swapped, so its secondary quality is on the CJK scale.
            // If the CJK scores are 60 and 58 and the European ones 50 and 55, the step is 3 and
            // the second variant ends at 47, still behind the first.
            const int step = std::max(MinStep, before.secondaryQuality - variant.secondaryQuality);
            variant.quality = static_cast<std::int16_t>(std::min<int>(variant.quality, before.quality - step));
        }
    }
}

} // namespace Kestrel

/*
 * Reads a cell in two passes over one shared list of variants and one reference variant.
 * CompleteResult gathers a first answer and may stop early. Recognize takes what it finds there,
 * widens it with look-alikes, compares it with the omnifont and contour patterns, lets the
 * structural checks reorder or judge it, and then tries raised and lowered positions. The stages
 * talk through the qualities: the front variant stands for the best answer and decides what still
 * runs. A stage that appends variants therefore needs a merge before the next one reads the front.
 */
#include "Recognizers/Omnifont/OmnifontCharRecognizer.h"

#include "Graphemes/Results/CellQuality.h"
#include "Graphemes/Results/ClassifierPlacement.h"
#include "Graphemes/Shapes/NamedGridSets.h"
#include "Patterns/Cache/Cache.h"
#include "Patterns/Contour/ContourPatterns.h"
#include "Patterns/Omnifont/OmnifontPatterns.h"
#include "Patterns/Raster/RasterPatterns.h"
#include "Recognizers/Omnifont/Qualities.h"
#include "Recognizers/Omnifont/StructuralChecks.h"

namespace Kestrel {

namespace {

// A cache answer as good as this leaves the raster patterns nothing to add.
constexpr int ConvincingCacheQuality = 53;
// DropWeakTail cuts to this many before the difference patterns get to order the variants.
constexpr int MaxVariantsToOrder = 12;

// Shrinks but does not pad: a plain resize of a shorter result would fill it up with empty
// variants.
void Truncate(CRecResult& result, int count)
{
    if (result.GetCount() > count)
        result.resize(count);
}

// Inserts each new variant behind those that are at least as good. Equal qualities on the way make all of them fall.
void MergeByQuality(CRecResult& result, const CRecResult& added)
{
    bool hasTie = false;
    auto next = added.begin();
    // Both lists must fall in quality. With 60 and 40 in the result, a new 50 passes the 60 and
    // goes in before the 40. An added variant that beats nothing is appended after the loop with
    // those behind it.
    for (int place = 0; next != added.end() && place < result.GetCount(); ++place)
        if (next->quality > result[place].quality)
            result.insert(result.begin() + place, *next++);
        else
            hasTie = hasTie || next->quality == result[place].quality;
    result.insert(result.end(), next, added.end());
    // A new 50 behind an old 60 and 50 gives 60, 50, 50, which becomes 60, 50, 49, so the older
    // answer keeps its lead.
    if (hasTie)
        MakeQualitiesFall(result);
}

} // namespace

// The image, the result and the reference variant are held by reference and must outlive this
// object. The request is copied, so a mode flag cleared during the reading stays cleared for this
// cell alone.
COmnifontCharRecognizer::COmnifontCharRecognizer(const CRecognizerImage& image, const CCellRequest& request,
                                                 CRecResult& result, CRecVariant& referenceVariant)
    : image_(image), request_(request), result_(result), reference_(referenceVariant)
{
    VSK_ASSERT(!image.IsEmpty() && request.alphabet);
}

const COmnifontPatterns& COmnifontCharRecognizer::Omnifont() const
{
    VSK_ASSERT(request_.stores.omnifont);
    return *request_.stores.omnifont;
}

const CRasterPatterns& COmnifontCharRecognizer::Raster() const
{
    // Without a raster store of its own the request borrows the raster patterns of the omnifont
    // store, which then has to be present.
    return request_.stores.raster ? *request_.stores.raster : Omnifont().GetRasterPatterns();
}

// Tall enough, and reaching from about the base line well up into the line.
bool COmnifontCharRecognizer::StandsLikeALetter() const
{
    // With an xHeight of 20, the cell must be more than 10 high, start more than 10 above the base
    // line and end at most 4 above it. A descender makes the last difference negative, which
    // passes.
    const CMetricImage& cell = Cell();
    return 2 * cell.Height() > cell.xHeight && 2 * cell.baseLineOffset > cell.xHeight
           && 5 * (cell.baseLineOffset - cell.Height()) <= cell.xHeight;
}

bool COmnifontCharRecognizer::HasNormalProportions() const
{
    // Neither side may be three times the other or more: 10 by 29 passes, 10 by 30 does not.
    return StandsLikeALetter() && 3 * Cell().Width() > Cell().Height() && 3 * Cell().Height() > Cell().Width();
}

bool COmnifontCharRecognizer::HasCloseLeaders(const CRecResult& result) const
{
    if (result.size() < 2)
        return false;
    const CRecVariant& first = result[0];
    const CRecVariant& second = result[1];
    // Needs the variants in falling order. Italic patterns accept a lead of up to 7 over a second
    // above 30, the others a lead of up to 14 over a second of at least 20.
    const int lead = first.quality - second.quality;
    if (Omnifont().Name() == "Italic")
        return lead <= 7 && second.quality > 30;
    if (lead > 14 || second.quality < 20)
        return false;
    // A leader that the omnifont patterns were not asked about cannot have been told apart by
    // them, so the pair counts as close.
    if (!first.Has(VariantFlag::Omnifont) || !second.Has(VariantFlag::Omnifont))
        return true;
    // Confidences of 2 and 6 keep the pair close. With 1 and 40 the omnifont patterns have in
    // effect decided already.
    const auto [lesser, greater] = std::minmax(first.omnifont.confidence, second.omnifont.confidence);
    return lesser > 1 && greater > 5;
}

void COmnifontCharRecognizer::FilterByAlphabet(CRecResult& result) const
{
    // The raster, feature and contour calls are not given the alphabet, so this has to follow them
    // before their answers are used.
    result.KeepGraphemes(*request_.alphabet);
    if (!request_.textType.Has(TextType::Gothic))
        result.RemoveGraphemes(GFamilyGrids());
}

void COmnifontCharRecognizer::CompleteResult()
{
    // Taken before the text layer and the cache add anything, so that the raster test below sees
    // what the caller brought along.
    const int qualityBefore = BestQuality();
    if (!Has(RecognizerMode::TextLayer) || !IsTextLayerConfident()) {
        if (Has(RecognizerMode::Cache) && reference_.quality < CellQuality::Perfect) {
            // The cache puts its variants into the result whether or not the best one replaces the
            // reference. On equal quality the newer match wins.
            const CRecVariant* const match = MatchCache(*request_.alphabet, CacheLearning::On);
            if (match && match->quality >= reference_.quality)
                reference_ = *match;
        }
        if (Has(RecognizerMode::Raster) && reference_.quality < ConvincingCacheQuality
            && qualityBefore < CellQuality::Perfect)
            RecognizeRaster(result_, ScriptPosition::Normal);
    }
    FilterByAlphabet(result_);
    result_.MergeAndPrune(MinVariantConfidence);
    // The doubt compares the cache and raster parts of one variant, so it comes after a merge. It
    // lowers qualities, hence the second merge before the tail is cut.
    if (Has(RecognizerMode::Raster) && Has(RecognizerMode::Cache)) {
        DoubtDistantMatches();
        result_.MergeAndPrune(MinVariantConfidence);
    }
    Truncate(result_, CCompactRecResult::Capacity);
}

CCellFindings COmnifontCharRecognizer::Recognize()
{
    // Holds references to the result and the reference variant, so it sees what the later stages
    // do to them.
    CStructuralChecks structure(image_, request_, result_, reference_);
    // A text layer answer in front with at least 50 is left as it is, apart from the merge check.
    // The other findings keep their defaults.
    if (request_.textLayer && BestQuality() >= GoodConfidence && result_.front().Has(VariantFlag::TextLayer))
        return { .looksLikeTwo = structure.CheckMerge() };

    RunClassifiers();
    // Sorting comes first because both the raise and the structural patterns start from the front
    // variant.
    structure.SortLeaders();
    RaiseBestConfidence();
    structure.ApplyPatterns();

    CCellFindings findings;
    // The merge and comma checks see the leader before shifted readings are merged in, the check
    // for a one sees it afterwards.
    findings.looksLikeTwo = structure.CheckMerge();
    findings.isCertainComma = structure.CheckComma();
    CheckShiftedPosition();
    findings.isHelveticOne = structure.CheckHelveticOne();

    // Repeated here because RunClassifiers can return before its own call, and because the leader
    // may have changed since.
    if (Has(RecognizerMode::Cache))
        AddCacheVariant();
    AddPenaltySubstitutions();
    // Comes last, so that an O brought in by a substitution is settled too.
    structure.CheckOcrBZeroO();
    return findings;
}

bool COmnifontCharRecognizer::IsTextLayerConfident()
{
    VSK_ASSERT(request_.textLayer);
    // The answer is appended to the result and named by its index.
    const std::optional<int> index =
        request_.textLayer->Classify(image_.GetGraphemeImage(), *request_.alphabet, request_.textType, result_);
    if (!index)
        return false;
    const CRecVariant& found = result_[*index];
    // The reference is replaced only while it is still empty-handed, at quality 0, and when the
    // text layer takes the cell for a whole character.
    if (found.quality >= GoodConfidence && reference_.quality == 0 && request_.textLayer->IsWholeCharacter()) {
        reference_ = found;
        // Without the flag, the copied cache fields hold no answer of the cache and are emptied.
        if (!found.Has(VariantFlag::Cache))
            reference_.cache = {};
    }
    // Judged by the text layer's own quality, not by the variant's. A false here leaves the
    // variant in the result and lets the cache and raster patterns run.
    return found.textLayerQuality >= GoodConfidence;
}

// Letters that run together resemble one of them, as "1." does a 1. Where the cache itself takes the cell for a new
// shape, a learned letter needs the raster patterns for a witness, or the cell would never be cut.
void COmnifontCharRecognizer::DoubtDistantMatches()
{
    constexpr int PoorRasterConfidence = 20;
    constexpr int DoubtfulPercent = 60;
    const auto isTaughtByUser = [this](const CRecVariant& variant) {
        return std::ranges::any_of(request_.cache->GetLabels(variant.cache.patternId), &CCachePatternLabel::isUser);
    };
    for (CRecVariant& variant : result_) {
        // Spared are close matches, letters with a raster confidence of 20 or more, graphemes that
        // have no raster patterns to testify, and shapes that a user has labelled.
        if (!variant.Has(VariantFlag::Cache) || variant.cache.distance <= request_.cache->GetCreateThreshold()
            || variant.raster.confidence >= PoorRasterConfidence || !Raster().HasPatterns(variant.grid)
            || isTaughtByUser(variant))
            continue;
        // A confidence of 80 gives 48, below GoodConfidence; it takes 84 to reach 50. The quality
        // is lowered to this but not raised.
        const int quality = variant.cache.confidence * DoubtfulPercent / 100;
        SetQuality(variant, std::min<int>(variant.quality, quality));
        // Without this, AddCacheVariant would bring the letter back with its old quality.
        if (reference_.grid == variant.grid)
            SetQuality(reference_, std::min<int>(reference_.quality, quality));
    }
}

// Returns the best of the variants that the cache added, if any.
const CRecVariant* COmnifontCharRecognizer::MatchCache(const CGridSet& graphemes, CacheLearning learning)
{
    VSK_ASSERT(request_.cache);
    const bool isItalic = request_.textType.Has(TextType::Italic);
    // The matches stay with the image, so a later question about other graphemes need not search
    // again. With learning on, the search is made regardless.
    auto& matches = image_.Slot<CCacheMatches>();
    if (learning == CacheLearning::On || !request_.cache->IsCurrent(matches, isItalic)) {
        // The cache is searched with the cell sheared by the request's slant, while the other
        // classifiers get the image itself.
        const CMetricImage printedCell =
            ShearMetricImage(Cell(), request_.slant.Numerator(), request_.slant.Denominator());
        matches = request_.cache->FindMatches(printedCell, isItalic, learning);
    }
    const std::optional<int> best = request_.cache->AddVariants(matches, graphemes, result_);
    // Points into the result, so a caller must copy it before adding or removing variants.
    return best ? &result_[*best] : nullptr;
}

// Takes the list as a parameter because RecognizeShifted collects its answers apart from the main
// result.
void COmnifontCharRecognizer::RecognizeRaster(CRecResult& result, ScriptPosition position) const
{
    Raster().Recognize(result, image_, position, Has(RecognizerMode::RasterGeometry));
}

void COmnifontCharRecognizer::RecognizeFeatures(CRecResult& result, ScriptPosition position) const
{
    Omnifont().RecognizeFeatures(result, image_, position, Has(RecognizerMode::OmnifontGeometry));
}

void COmnifontCharRecognizer::RunClassifiers()
{
    CCandidates candidates;
    if (Has(RecognizerMode::RasterSubstitutions)) {
        // The candidates depend on the leader, so they are collected before the cache and the
        // substitutions add variants. Without this mode they stay empty.
        candidates = CollectSubstitutionCandidates();
        CheckCandidatesInCache(candidates.graphemes);
        AddRasterSubstitutions();
    }
    using enum RecognizerMode;
    // Nothing further is wanted of the omnifont side, so the answers so far are merged and
    // returned without the cache's variant.
    if (!request_.mode.HasAny({ RecognizerMode::Omnifont, Superscripts, Subscripts, SmallPunctuation, Contour })
        && (!Has(DifferencePatterns) || Has(DifferencesDone))) {
        result_.MergeAndPrune(MinVariantConfidence);
        return;
    }

    RecognizeOmnifont(candidates);
    result_.MergeAndPrune(MinVariantConfidence);
    RecognizeContour();
    FilterByAlphabet(result_);
    result_.MergeAndPrune(MinVariantConfidence);
    DropWeakTail();
    ApplyDifferencePatterns();
    RecognizeSmallPunctuation();

    const auto isTooWeak = [](const CRecVariant& variant) { return variant.quality < MinVariantConfidence; };
    // Cuts from the first weak variant to the end, which relies on qualities falling from front to
    // back.
    result_.erase(std::ranges::find_if(result_, isTooWeak), result_.end());
    // Added after the cut, so that a weak cache answer is not lost to it.
    AddCacheVariant();
}

void COmnifontCharRecognizer::RecognizeOmnifont(const CCandidates& candidates)
{
    if (!Has(RecognizerMode::Omnifont))
        return;
    // A restricted comparison asks the omnifont patterns about the look-alikes alone. In the
    // fastest mode even that is left out, so a cell that stands like a letter gets no omnifont
    // comparison here.
    if (candidates.needsFullComparison || !IsComparisonRestricted()) {
        RecognizeFeatures(result_, ScriptPosition::Normal);
        FilterByAlphabet(result_);
        CheckLearnedLeader();
    } else if (!Has(RecognizerMode::Fastest)) {
        // The cache's answer was good enough to skip the raster patterns, but not to go unchecked.
        if (reference_.quality >= GoodConfidence && reference_.quality < CellQuality::Perfect)
            EstimateVariantsByRaster();
        EstimateCandidates(candidates.graphemes);
    }
}

// Whether the answer so far is trusted enough to be compared with its look-alikes alone.
bool COmnifontCharRecognizer::IsComparisonRestricted() const
{
    if (Has(RecognizerMode::Fastest))
        return StandsLikeALetter();
    if (Has(RecognizerMode::Fast)) {
        // A leader of ItalicSplitClass1 gets by with 46 where others need 50. The quality test
        // also guards the access to the front, as an empty result has quality 0.
        return StandsLikeALetter()
               && (BestQuality() >= GoodConfidence
                   || (BestQuality() > 45 && ItalicSplitClass1().Has(result_.front().grid)));
    }
    return HasNormalProportions() && BestQuality() >= GoodConfidence;
}

void COmnifontCharRecognizer::EstimateVariantsByRaster()
{
    if (!Has(RecognizerMode::Raster))
        return;
    // Made once for the cell and used for each variant. No new graphemes come in, those present
    // just get their raster part.
    const CRasterCompareCode code = Raster().MakeCompareCode(image_);
    const CClassifierPlacement placement(VariantFlag::Raster);
    for (CRecVariant& variant : result_) {
        Raster().CompleteRasterAnswer(variant, image_, code);
        placement.RaiseMainQuality(variant);
    }
}

void COmnifontCharRecognizer::EstimateCandidates(const CGridSet& candidates)
{
    for (const GridId grid : candidates) {
        CRecVariant variant(grid);
        Omnifont().CompleteOmnifontAnswer(variant, image_);
        // A candidate without an omnifont answer is dropped. One with a poor answer is added all
        // the same and left to the merge that follows in RunClassifiers.
        if (variant.Has(VariantFlag::Omnifont)) {
            variant.quality = variant.omnifont.confidence;
            result_.push_back(variant);
        }
    }
}

// A learned letter may differ from another by a few pixels, as an i does from an l. When the omnifont patterns know
// nothing like the cache's answer, the raster patterns that it has spared are asked after all.
void COmnifontCharRecognizer::CheckLearnedLeader()
{
    // The front has to be the best answer before it is tested.
    result_.MergeAndPrune(MinVariantConfidence);
    if (!result_.empty() && result_.front().Has(VariantFlag::Cache) && !result_.front().Has(VariantFlag::Raster)
        && Has(RecognizerMode::Raster) && !HasOmnifontMatch(result_.front())) {
        RecognizeRaster(result_, ScriptPosition::Normal);
        FilterByAlphabet(result_);
    }
}

void COmnifontCharRecognizer::RecognizeContour()
{
    if (!Has(RecognizerMode::Contour) || !CContourPatterns::IsContourCheckUseful(result_, Cell().image))
        return;
    VSK_ASSERT(request_.stores.contour);
    // The contour patterns may have changed the leaders, so differences settled earlier have to be
    // looked at again in ApplyDifferencePatterns.
    request_.mode.Clear(RecognizerMode::DifferencesDone);
    request_.stores.contour->Recognize(result_, image_, Has(RecognizerMode::OmnifontGeometry));
}

void COmnifontCharRecognizer::DropWeakTail()
{
    constexpr int MaxLag = 30;
    Truncate(result_, MaxVariantsToOrder);
    // With a best quality of 70, a last variant of 39 goes and one of 40 stays. The leader itself
    // is kept in any case.
    while (Has(RecognizerMode::Fast) && result_.size() > 1 && result_.back().quality < BestQuality() - MaxLag)
        result_.pop_back();
}

void COmnifontCharRecognizer::ApplyDifferencePatterns()
{
    if (!Has(RecognizerMode::DifferencePatterns) || Has(RecognizerMode::DifferencesDone) || !HasCloseLeaders(result_))
        return;
    // In the fastest mode a leader that agrees with the reference is not questioned.
    if (!Has(RecognizerMode::Fastest) || result_.front().grid != reference_.grid)
        Omnifont().RefineOrder(result_, image_);
}

// A cell too small to have much of a shape is judged by its size and place, unless its shape was read after all.
void COmnifontCharRecognizer::RecognizeSmallPunctuation()
{
    // Needs an xHeight other than zero even when the mode is off. At 20, a cell is small when its
    // shorter side is at most 8 and its height at most 12.
    const auto percentOfLine = [this](int size) { return size * 100 / Cell().xHeight; };
    const bool isSmall =
        percentOfLine(std::min(Cell().Width(), Cell().Height())) <= 40 && percentOfLine(Cell().Height()) <= 60;
    if (!Has(RecognizerMode::SmallPunctuation) || !isSmall)
        return;
    if (!result_.empty()) {
        const CRecVariant& first = result_.front();
        // A shape that an omnifont pattern came near to counts as read from 20 up, others from 30.
        // A raised or lowered leader does not stop the check.
        if (first.quality >= (HasOmnifontMatch(first) ? 20 : 30) && !first.flags.HasAny(ScriptPositionFlags))
            return;
    }
    Omnifont().RecognizeSmallPunctuation(result_, image_);
    FilterByAlphabet(result_);
    result_.MergeAndPrune(MinVariantConfidence);
}

void COmnifontCharRecognizer::RaiseBestConfidence()
{
    if (!Has(RecognizerMode::RaiseBestConfidence) || result_.empty())
        return;
    if (Has(RecognizerMode::Raster))
        CClassifierPlacement(VariantFlag::Raster).RaiseMainQuality(result_.front());
    if (Has(RecognizerMode::Omnifont))
        CClassifierPlacement(VariantFlag::Omnifont).RaiseMainQuality(result_.front());
}

// Whatever the classifiers made of the cache's answer, it stays among the variants, though not ahead of them.
void COmnifontCharRecognizer::AddCacheVariant()
{
    if (reference_.grid == NoGrid)
        return;
    // A copy, since lowering the reference itself would mislead the later checks that compare it
    // with the leader.
    CRecVariant variant = reference_;
    if (!result_.empty())
        KeepBehind(variant, result_.front());
    result_.AddVariant(variant);
}

void COmnifontCharRecognizer::CheckShiftedPosition()
{
    const CMetricImage& cell = Cell();
    // With an xHeight of 20, a cell 26 high may still be shifted, one of 27 is too tall.
    if (request_.textType.HasAny(SpecialTextTypes) || 10 * cell.Height() > 13 * cell.xHeight)
        return;
    // At an xHeight of 20, a bottom more than 6 above the base line suggests a superscript, a top
    // at most 13 above it a subscript. A cell that fits both is tried as a superscript if that
    // mode is on.
    if (Has(RecognizerMode::Superscripts) && cell.baseLineOffset - cell.Height() > cell.xHeight / 3)
        RecognizeShifted(ScriptPosition::Superscript);
    else if (Has(RecognizerMode::Subscripts) && cell.baseLineOffset <= 2 * cell.xHeight / 3)
        RecognizeShifted(ScriptPosition::Subscript);
}

void COmnifontCharRecognizer::RecognizeShifted(ScriptPosition position)
{
    // Kept apart from the result, so that the tests below judge the shifted readings alone.
    CRecResult shifted;
    if (Has(RecognizerMode::Raster))
        RecognizeRaster(shifted, position);
    // The features are asked too unless the raster patterns gave a good answer for a cell of
    // normal proportions.
    if (!HasNormalProportions() || shifted.empty() || shifted.front().quality < GoodConfidence)
        RecognizeFeatures(shifted, position);
    FilterByAlphabet(shifted);
    shifted.RemoveGraphemes(position == ScriptPosition::Superscript ? MarkGridsOmnifont1() : MarkGridsOmnifont2());
    shifted.MergeAndPrune(MinVariantConfidence);
    if (HasCloseLeaders(shifted))
        Omnifont().RefineOrder(shifted, image_);
    // The merge above has put the shifted readings in the falling order that this needs.
    MergeByQuality(result_, shifted);
}

} // namespace Kestrel

/*
 * Reads the image of one cell by running the character recognizers over it and gathering their
 * variants in the cell's result. The first pass either checks just the look-alikes of a trusted
 * cache answer or runs the full recognition, which may also add alternative cells to the graph. A
 * later call adds the costly checks if the fragment wants every cell checked. The modes of a pass
 * come from the fragment's flags, the cell environment and the settings, and isStarted_,
 * isChecked_ and isContourAsked_ remember what has been done so that passes are not repeated
 * needlessly.
 */
#include "Lines/Splitters/RasterImageRecognizer.h"

#include "Graphemes/Languages/ActiveParams.h"
#include "Graphemes/Results/CellQuality.h"
#include "Lines/Graph/CellEnvironment.h"
#include "Lines/Graph/LineFragment.h"
#include "Lines/LineFactory.h"
#include "Patterns/Cache/Cache.h"
#include "Patterns/General/SscPatterns.h"
#include "Patterns/RecognizerPatternsManager.h"
#include "Recognizers/Accents/AccentsRecognizer.h"
#include "Recognizers/General/SimpleGeneralCharRecognizer.h"
#include "Recognizers/Omnifont/OmnifontCharRecognizer.h"

namespace Kestrel {

namespace {

using Mode = RecognizerMode;

const Vsk::CCacheSetup<bool> OmnifontUseGeometry("Kestrel\\Omnifont", "OmnifontUseGeometry", true);
const Vsk::CCacheSetup<bool> UseRaster("Kestrel\\Omnifont", "UseRaster", true);
const Vsk::CCacheSetup<bool> UseRasterGeometry("Kestrel\\Omnifont", "UseRasterGeometry", true);
const Vsk::CCacheSetup<bool> UseRasterSubstitutions("Kestrel\\Omnifont", "UseRasterSubstitutions", true);
const Vsk::CCacheSetup<bool> UseContour("Kestrel\\Omnifont", "UseContour", true);
const Vsk::CCacheSetup<bool> UseStructRegularDiffPatterns("Kestrel\\Structural", "UseStructRegularDiffPatterns", true);
const Vsk::CCacheSetup<bool> UseStructCheckMerge("Kestrel\\Structural", "UseStructCheckMerge", true);
const Vsk::CCacheSetup<bool> UseStructCertainComma("Kestrel\\Structural", "UseStructCertainComma", true);
const Vsk::CCacheSetup<bool> UseStructHelveticOne("Kestrel\\Structural", "UseStructHelveticOne", true);
const Vsk::CCacheSetup<bool> UseStructOcrBZeroO("Kestrel\\Structural", "UseStructOcrBZeroO", true);

// The user patterns, when there are any.
RecognizerModes CacheMode()
{
    // Empty without a current cache, which RecognizeWithUserPatterns uses as its test for having
    // anything to do.
    return RecognizerModes().Set(Mode::Cache, Vsk::FindCurrent<CCache>() != nullptr);
}

RecognizerModes GetStructuralModes(FragmentFlags flags)
{
    RecognizerModes mode;
    if (flags.Has(FragmentFlag::UseStructure)) {
        mode.Set(Mode::StructuralPatterns)
            .Set(Mode::CheckMerge, UseStructCheckMerge.Get())
            .Set(Mode::CheckComma, UseStructCertainComma.Get())
            .Set(Mode::CheckHelveticOne, UseStructHelveticOne.Get())
            .Set(Mode::CheckOcrBZero, UseStructOcrBZeroO.Get());
    }
    // The differences run under either flag, but the patterns and special checks above need
    // UseStructure. With neither flag the mode stays empty, so StructuralOnlyIfSuspicious is
    // absent and RecognizeFully counts the cell as checked.
    if (flags.HasAny({ FragmentFlag::UseStructure, FragmentFlag::UseStructuralDifferences })) {
        mode.Set(Mode::StructuralOnlyIfSuspicious, !flags.Has(FragmentFlag::CheckEveryCell))
            .Set(Mode::StructuralDifferences, UseStructRegularDiffPatterns.Get());
    }
    return mode;
}

// Lets the recognizers ask the line's text layer about this cell. The image they pass is ignored,
// because the layer classifies the cell itself.
class CLayerCell final : public ITextLayerCell {
public:
    explicit CLayerCell(CImageRecognizer& cell) : cell_(cell) {}

    std::optional<int> Classify(const CGraphemeImage&, const CGridSet& allowed, TextTypes,
                                CRecResult& result) const override
    {
        return cell_.Line().Layer()->ClassifyCell(cell_, allowed, result);
    }
    bool IsWholeCharacter() const override { return cell_.GetInnerGapCount() <= 0 && cell_.EndCut().IsLayerCut(); }

    // The request holds for as long as this object lives.
    CCellRequest Join(CCellRequest request) const
    {
        // Classify uses the layer without a test, so the request may point to this object only
        // when the line has a layer.
        if (cell_.Line().Layer()) {
            request.textLayer = this;
            request.mode |= Mode::TextLayer;
        }
        return request;
    }

private:
    CImageRecognizer& cell_;
};

} // namespace

CRasterImageRecognizer::CRasterImageRecognizer(CMetricImage image, CLineFragment& fragment, CLineBoundsIterator start)
    : CImageRecognizer(std::move(image), fragment), start_(std::move(start))
{
}

// The pass flags go along with the variants, so a copy is not read from the start again.
CRasterImageRecognizer::CRasterImageRecognizer(const CRasterImageRecognizer& other, CLineFragment& fragment)
    : CImageRecognizer(other, fragment),
      start_(other.start_),
      mayTeach_(other.mayTeach_),
      isStarted_(other.isStarted_),
      isChecked_(other.isChecked_),
      isContourAsked_(other.isContourAsked_)
{
}

std::unique_ptr<CGLDArc> CRasterImageRecognizer::Clone() const
{
    return std::make_unique<CRasterImageRecognizer>(*this, StartCut().Fragment());
}

std::unique_ptr<CImageRecognizer> CRasterImageRecognizer::CloneFor(CLineFragment& fragment) const
{
    auto copy = std::make_unique<CRasterImageRecognizer>(*this, fragment);
    copy->MarkInherited();
    return copy;
}

void CRasterImageRecognizer::MarkInherited()
{
    // The copy belongs to another graph and is detached until ProposeCut meets the same cut there
    // and attaches it again.
    state.isAttached = false;
    state.isTransferred = false;
    state.isInherited = true;
}

int CRasterImageRecognizer::GetInnerGapCount() const
{
    const CLineBoundsIterator& end = EndCut().Cut();
    // An end in white stands on a gap of its own, which is not an inner one and is taken off. From
    // gap 2 to gap 3 there are none; from gap 2 to an end in ink with gap index 3 there is one.
    return end.GapIndex() - start_.GapIndex() - (end.CrossesInk() ? 0 : 1);
}

CutLocation CRasterImageRecognizer::ClassifyCut(const CImageSplitter& cut) const
{
    // The order matters: a sure cut through ink must be caught before the grading by position, and
    // an empty image has no rectangle to grade against.
    if (cut.CrossesInk() && cut.GetCutKind() == CutKind::Sure)
        return CutLocation::Sure;
    if (!cut.CrossesInk() || Image().IsEmpty())
        return CutLocation::Clean;
    return ClassifyCutLocation(cut.Cut().Bound(), Image().rect.top, Image().rect.bottom, Image().BaseLine());
}

CVerticalMismatch CRasterImageRecognizer::CompareVerticalExtent(const CImageRecognizer& other) const
{
    // With an x-height of 20 the tolerance is 4. Offsets of 30 and 20 with heights of 30 and 20
    // give a top difference of 10 and a bottom difference of 10 - 30 + 20 = 0, so only the tops
    // mismatch.
    const int tolerance = std::max(Image().xHeight / 5, 2);
    const int topDifference = Image().baseLineOffset - other.Image().baseLineOffset;
    const int bottomDifference = topDifference - Image().Height() + other.Image().Height();
    return { std::abs(topDifference) > tolerance, std::abs(bottomDifference) > tolerance };
}

RecognizerModes CRasterImageRecognizer::BuildRecognitionMode() const
{
    const CCellEnvironment& environment = CellEnvironment();
    // With user patterns alone, no other mode may slip in, so the flags and settings are not even
    // looked at.
    if (environment.usesOnlyUserPatterns)
        return CacheMode();
    const FragmentFlags flags = Fragment().Flags();
    RecognizerModes mode{ Mode::Omnifont, Mode::DifferencePatterns, Mode::PenaltySubstitutions,
                          Mode::SmallPunctuation };
    // A reshaped cell does not get its best confidence raised, and contours are left out once a
    // pass has asked for them.
    mode.Set(Mode::RaiseBestConfidence, !state.isReshaped)
        .Set(Mode::Raster, UseRaster.Get())
        .Set(Mode::RasterSubstitutions, UseRasterSubstitutions.Get())
        .Set(Mode::RasterGeometry, UseRasterGeometry.Get())
        .Set(Mode::OmnifontGeometry, OmnifontUseGeometry.Get())
        .Set(Mode::Superscripts, environment.readsSuperscripts)
        .Set(Mode::Subscripts, environment.readsSubscripts)
        .Set(Mode::Contour, !isContourAsked_ && UseContour.Get() && flags.Has(FragmentFlag::UseContours))
        .Set(Mode::Fast, flags.Has(FragmentFlag::TrustCache))
        .Set(Mode::Fastest, flags.Has(FragmentFlag::RestrictOmnifont));
    return mode | GetStructuralModes(flags) | CacheMode();
}

CCellRequest CRasterImageRecognizer::BuildRequest(RecognizerModes mode) const
{
    // A quarter of the x-height, rounded down: for 22 the limit is 5, and a gap counts as wide
    // from 6 columns.
    const int wideGap = Line().XHeight() / 4;
    CellContexts context;
    context.Set(CellContext::StartCutCrossesInk, StartCut().CrossesInk())
        .Set(CellContext::EndCutCrossesInk, EndCut().CrossesInk())
        .Set(CellContext::HasInnerGap, GetInnerGapCount() > 0)
        .Set(CellContext::WideGapBefore, start_.Width() > wideGap)
        .Set(CellContext::WideGapAfter, EndCut().Cut().Width() > wideGap);
    return { .mode = mode,
             .context = context,
             .textType = GetTextType(),
             .slant = Line().GetSlant(),
             .alphabet = &CurrentParams().alphabet,
             .stores = CRecognizerStores::ForTextType(GetTextType()),
             .cache = mode.Has(Mode::Cache) ? Vsk::FindCurrent<CCache>() : nullptr };
}

template <class TPass>
void CRasterImageRecognizer::RunOmnifont(const CCellRequest& request, TPass pass)
{
    // Kept between cells for the sake of its memory.
    thread_local CRecResult variants;
    // The pass works on a copy that starts with the variants found so far. Until the copy back,
    // `result` is out of date, so a pass must not read or change it. The buffer is shared by the
    // calls on a thread that use the same pass type, so such a pass must not start itself again.
    variants.CopyFrom(result);
    COmnifontCharRecognizer recognizer(RecognizerImage(), request, variants, cacheVariant);
    pass(recognizer);
    variants.CopyTo(result);
}

void CRasterImageRecognizer::CompleteResult()
{
    const RecognizerModes mode = CacheMode()
                                     .Set(Mode::Raster, !CellEnvironment().usesOnlyUserPatterns)
                                     .Set(Mode::RasterGeometry, UseRasterGeometry.Get());
    // The temporary CLayerCell lives until the end of this whole statement, and the request points
    // to it. Storing the joined request in a variable first would leave that pointer dangling.
    RunOmnifont(CLayerCell(*this).Join(BuildRequest(mode)),
                [](COmnifontCharRecognizer& recognizer) { recognizer.CompleteResult(); });
    if (CurrentParams().languages.arabic && !GetTextType().HasAny(LatinPrintTypes))
        AddArabicVariants();
}

void CRasterImageRecognizer::AddArabicVariants()
{
    CRecResult variants;
    // Starts from the present variants, so that the Arabic reading is built on top of them and not
    // in their place.
    variants.CopyFrom(result);
    CSimpleGeneralCharRecognizer recognizer(RecognizerImage(), GetPatterns<CArabicPatterns>({}));
    recognizer.Recognize();
    recognizer.BuildResult(variants);
    recognizer.Finish(variants);
    variants.CopyTo(result);
}

void CRasterImageRecognizer::RecognizeWithUserPatterns()
{
    // The old result is cleared only when a cache exists; otherwise the cell keeps the variants it
    // has.
    if (RecognizerModes mode = CacheMode(); !mode.IsEmpty()) {
        result.clear();
        RunOmnifont(BuildRequest(mode.Set(Mode::RasterSubstitutions, UseRasterSubstitutions.Get())),
                    [](COmnifontCharRecognizer& recognizer) { recognizer.CompleteResult(); });
    }
}

void CRasterImageRecognizer::Recognize()
{
    // What a person has taught is final, and no pass may compete with it.
    if (!result.empty() && result[0].Has(VariantFlag::Trained))
        return;
    if (!isStarted_)
        Start(Alternatives::Add);
    else if (!isChecked_ && Fragment().Flags().Has(FragmentFlag::CheckEveryCell))
        RecognizeAgain();
}

void CRasterImageRecognizer::ContinueRecognition()
{
    // Unlike Recognize, this adds no alternative cells, does not stop at a trained variant, and
    // repeats the second pass even when the cell is already checked.
    if (!isStarted_)
        Start(Alternatives::Skip);
    else if (Fragment().Flags().Has(FragmentFlag::CheckEveryCell))
        RecognizeAgain();
}

void CRasterImageRecognizer::Start(Alternatives alternatives)
{
    isStarted_ = true;
    // The short way needs all three: a fragment that trusts the cache, a perfect top quality and a
    // reliable cache variant. If one is lacking, the cell is read in full.
    if (!Fragment().Flags().Has(FragmentFlag::TrustCache) || TopQuality() < CellQuality::Perfect
        || !HasReliableCacheVariant()) {
        RecognizeFully(alternatives);
    } else if (!CellEnvironment().usesOnlyUserPatterns) {
        // Only the look-alikes of the cache's answer are left to be checked.
        RunOmnifont(BuildRequest(BuildRecognitionMode() & RecognizerModes{ Mode::Cache, Mode::RasterSubstitutions }),
                    [](COmnifontCharRecognizer& recognizer) { recognizer.Recognize(); });
    }
}

void CRasterImageRecognizer::RecognizeFully(Alternatives alternatives)
{
    const CCellEnvironment& environment = CellEnvironment();
    // Must outlive the request, which keeps a pointer to it when the line has a text layer.
    const CLayerCell layerCell(*this);
    const CCellRequest request = layerCell.Join(BuildRequest(BuildRecognitionMode()));
    // If the structural checks were confined to suspicious cells, they count as not done, and
    // Recognize can still call for the second pass.
    isChecked_ = !request.mode.Has(Mode::StructuralOnlyIfSuspicious);

    CAccentsRecognizer recognizer(RecognizerImage(), request, environment.accents, result, cacheVariant);
    // A person teaches accented letters whole.
    TakeFindings(recognizer.Recognize({ .lineBottom = Line().Image().Height(),
                                        .isWholeCellOnly = Line().Params().flags.Has(LineFlag::VerticalCjk),
                                        .readsMarks = !environment.usesOnlyUserPatterns }));

    // In ruled text a vertical bar of quality above 52 is taken for a rule, and no alternatives
    // are offered for it.
    const bool isRule = GetTextType().Has(TextType::RuledText) && TopGrapheme() == "|"_grid && TopQuality() > 52;
    if (alternatives == Alternatives::Add && !isRule && !RotatedVerticalText.Get())
        for (CCellSplit& split : recognizer.GetSplits())
            AddAlternativeArc(split, request.mode);
}

void CRasterImageRecognizer::TakeFindings(const CCellFindings& findings)
{
    state.looksLikeTwo = findings.looksLikeTwo;
    MutableSummary()
        .flags.Set(CellFlag::CertainComma, findings.isCertainComma)
        .Set(CellFlag::HelveticaOne, findings.isHelveticOne);
}

void CRasterImageRecognizer::AddAlternativeArc(CCellSplit& split, RecognizerModes mode)
{
    CImageSplitter& start = StartCut();
    auto cell = std::make_unique<CRasterImageRecognizer>(std::move(split.image), start.Fragment(), start_);
    // Only the target and the rectangle are compared, so a split with the extent of an existing
    // cell is dropped even if it reads differently.
    if (start.HasEquivalentArc(*cell, EndCut()))
        return;
    cell->result = split.result;
    cell->cacheVariant = split.referenceVariant;
    cell->layerGlyph = layerGlyph;
    // The split comes with its own variants, so the new cell counts as started and takes over
    // which checks its parent's pass included. Otherwise Recognize would run a first pass over it
    // and look for splits again.
    cell->isStarted_ = true;
    cell->isContourAsked_ = mode.Has(Mode::Contour);
    cell->isChecked_ = mode.Has(Mode::StructuralDifferences);
    cell->state = {
        .isReshaped = true, .isAttached = true, .isTransferred = state.isTransferred, .looksLikeTwo = split.looksLikeTwo
    };
    // The graph owns the cell from here on, and the moved pointer is empty. Both ends of the new
    // arc must hear of it, hence the two calls that follow.
    CImageRecognizer& added = start.AddArc(std::move(cell), EndCut());
    start.OnArcAdded(added);
    EndCut().OnIncomingArc(added);
}

// Adds the costly checks that the first reading has left out.
void CRasterImageRecognizer::RecognizeAgain()
{
    if (CellEnvironment().usesOnlyUserPatterns)
        return;
    // Keeps only the modes meant for a second pass. The mode has to be built before
    // isContourAsked_ is raised below, or contours would be left out of this very pass.
    CCellRequest request = BuildRequest((BuildRecognitionMode() & SecondPassModes) | Mode::DifferencesDone);
    request.previousGrapheme = TopGrapheme();
    isChecked_ = true;
    isContourAsked_ |= request.mode.Has(Mode::Contour);

    CCellFindings findings;
    RunOmnifont(request, [&](COmnifontCharRecognizer& recognizer) { findings = recognizer.Recognize(); });
    // The findings replace the old flags only if the top grapheme has changed, since they then
    // describe another letter. The cell's reading is then its own and no longer an inherited one.
    if (!result.empty() && TopGrapheme() != request.previousGrapheme) {
        state.isInherited = false;
        TakeFindings(findings);
    }
    // With an unchanged top, a suspicion of two letters can be added but not withdrawn.
    state.looksLikeTwo |= findings.looksLikeTwo;
}

} // namespace Kestrel

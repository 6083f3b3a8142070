/*
 * Carries a character cell from its cut-out image to its finished result. The image is turned
 * upright for the recognizers on first demand, and cells are ranked by their best reading together
 * with the kind of cut they end in. Merge rules may add readings along the way. FinishRecognition
 * comes last: it records the summary, then adds the "unknown" variant, settles bare stems against
 * letters and sets the certainties, each step relying on the variant list that the one before it
 * left. The measuring methods undo the stretch, slant and stroke change that the line image went
 * through.
 */
#include "Lines/Graph/ImageRecognizer.h"

#include "Graphemes/Cjk/CjkSets.h"
#include "Graphemes/Results/CellQuality.h"
#include "Graphemes/Shapes/NamedGridSets.h"
#include "Images/Cell/ImageRotations.h"
#include "Images/Statistics/PiecewiseLinear.h"
#include "Lines/Graph/CellEnvironment.h"
#include "Lines/Graph/LineFragment.h"

namespace Kestrel {

const Vsk::CCacheSetup<bool> RotatedVerticalText("Kestrel\\Omnifont", "RotatedVerticalText", false);

namespace {

const Vsk::CCacheSetup<bool> UseJapaneseQualityTranslation("Kestrel\\Omnifont", "UseJapaneseQualityTranslation", false);
const Vsk::CCacheSetup<bool> UseSpecialConfidenceForUnknownsInCJK("CJKParams", "UseSpecialConfidenceForUnknownsInCJK",
                                                                  false);

// An upper limit: AppendUnknownVariant lowers it so that "unknown" does not overtake the readings
// already there.
constexpr int UnknownQuality = 10;
// How far behind the best variant a hyphen may be and still break a word.
constexpr int MaxHyphenLag = 10;

// Wide cells weigh more, since one of them replaces several narrow ones on a path. With an
// x-height of 20, a cell 60 wide stands at 300 percent and gets 616, or 1256 on the Japanese
// curve; up to 100 percent the factor stays 256. The x-height must not be zero.
int ComputeWidthFactor(const CMetricImage& image, int xHeight)
{
    // By the width in percent of the x-height.
    static constexpr CCurvePoint Usual[] = { { 0, 256 }, { 100, 256 }, { 500, 976 } };
    static constexpr CCurvePoint Japanese[] = { { 9, 256 }, { 100, 256 }, { 500, 2256 } };
    return InterpolatePiecewiseLinear(image.Width() * 100 / xHeight,
                                      UseJapaneseQualityTranslation.Get() ? Japanese : Usual);
}

// A cut that needs no guess is worth more than a slightly better reading.
int RankOf(const CImageRecognizer& cell)
{
    // Indexed by the numeric value of CutKind, so a new or reordered kind needs this table changed
    // too. A cell of quality 60 with bonus 50 ranks 110 and beats one of quality 85 with bonus 20,
    // at 105.
    static constexpr int BonusByCutKind[] = { 0, 20, 50 };
    return cell.TopQuality() + BonusByCutKind[static_cast<int>(cell.EndCut().GetCutKind())];
}

// The columns that the cell covered before its line was sheared upright.
void RestoreSlant(CRect& box, const CMetricImage& cell, Vsk::rational slant)
{
    // Each row moves by its own distance from the top of the line: with a slant of 1/4, row 20
    // shifts by -5. The extremes are taken over the ink of all rows, so the box is that of the
    // slanted shape and not of the upright rectangle.
    int low = INT_MAX;
    int high = INT_MIN;
    int y = cell.rect.top;
    for (const CRLERow& row : cell.image.Rows()) {
        const int shift = (slant * -y++).Round();
        for (const CRLERun run : row) {
            low = std::min(low, run.start + shift);
            high = std::max(high, run.end + shift);
        }
    }
    // Without ink the extremes keep their start values, and the box stays as it was.
    if (low < high) {
        // The right edge goes first because both edges are counted from the old left one.
        box.right = box.left + high;
        box.left += low;
    }
}

void SetCertainty(CRecVariant& variant)
{
    using enum Certainty;
    // The two certainties differ between Guess and Passable: there the strict one is Guessed,
    // while the plain one stays Certain for a known grapheme unless a subscript or superscript
    // caps it at Doubtful.
    variant.certainty = variant.grid == UnknownGrid || variant.quality < CellQuality::Guess ? Guessed : Certain;
    variant.strictCertainty = Certain;
    if (variant.quality >= CellQuality::Guess && variant.quality < CellQuality::Passable) {
        variant.strictCertainty = Guessed;
        if (variant.flags.HasAny(ScriptPositionFlags))
            variant.certainty = std::min(variant.certainty, Doubtful);
    }
}

} // namespace

GridId GetBarReading(GridId letter)
{
    // Two stems are asked for first, so a letter found in both sets would count as "||".
    if (DoubleStemLetterGrids().Has(letter))
        return "||"_grid;
    return TripleStemLetterGrids().Has(letter) ? "|||"_grid : NoGrid;
}

// The parameter has been moved from once image_ is set, so the later initializers must read
// image_. That works because image_ is declared before the members computed from it.
CImageRecognizer::CImageRecognizer(CMetricImage image, CLineFragment& fragment)
    : image_(std::move(image)),
      fragment_(&fragment),
      serialNumber_(fragment.ChargeCell(image_)),
      widthFactor_(ComputeWidthFactor(image_, fragment.Line().XHeight()))
{
}

// The copy is charged to the new fragment and gets a serial number there, as ages are compared
// within one fragment. The pointer to the recognizer image is copied too, which spares deriving
// its forms again.
CImageRecognizer::CImageRecognizer(const CImageRecognizer& other, CLineFragment& fragment)
    : CGLDArc(other),
      result(other.result),
      cacheVariant(other.cacheVariant),
      state(other.state),
      dropCapital(other.dropCapital),
      layerGlyph(other.layerGlyph),
      script(other.script),
      orientation(other.orientation),
      image_(other.image_),
      recognizerImage_(other.recognizerImage_),
      fragment_(&fragment),
      summary_(other.summary_),
      serialNumber_(fragment.ChargeCell(image_)),
      widthFactor_(other.widthFactor_)
{
}

const CRecognizerImage& CImageRecognizer::RecognizerImage() const
{
    // Built once and kept, unless ShareRecognizerImage has supplied one before. A vertical CJK
    // line takes precedence over the setting and turns the other way; an empty image is never
    // turned.
    if (!recognizerImage_) {
        const bool isVertical = Line().Params().flags.Has(LineFlag::VerticalCjk);
        recognizerImage_ =
            !image_.IsEmpty() && (isVertical || RotatedVerticalText.Get())
                ? RotateRecognizerImage(image_, isVertical ? Rotation::Clockwise : Rotation::CounterClockwise)
                : Vsk::MakeObject<CRecognizerImage>(image_);
    }
    return *recognizerImage_;
}

const CLine& CImageRecognizer::Line() const
{
    return fragment_->Line();
}

TextTypes CImageRecognizer::GetTextType() const
{
    return fragment_->GetTextType();
}

CImageSplitter& CImageRecognizer::ImageStartCut() const
{
    // Walks from the source cut towards the right. Once the cell begins before a cut, no later one
    // can match, and the start cut serves as the answer.
    for (CImageSplitter& cut : CVertexRange<CImageSplitter>(Source())) {
        const BoundOrder order = CompareWithCut(cut);
        if (order == BoundOrder::Same)
            return cut;
        if (order == BoundOrder::Before)
            break;
    }
    return StartCut();
}

bool CImageRecognizer::IsWorseThan(const CGLDArc& arc) const
{
    // The arc must be a cell, since the cast is unchecked. At equal rank the cell that reaches
    // further right is the worse one; cells equal in both are not worse than each other.
    const auto& other = static_cast<const CImageRecognizer&>(arc);
    const int lead = RankOf(*this) - RankOf(other);
    return lead != 0 ? lead < 0 : EndCut().Cut().Left() > other.EndCut().Cut().Left();
}

bool CImageRecognizer::IsFirstVariantOrdinary() const
{
    return !result.empty() && !result[0].flags.HasAny(ScriptPositionFlags);
}

bool CImageRecognizer::HasReliableCacheVariant() const
{
    if (cacheVariant.grid == UnknownGrid)
        return false;
    // A sure answer of the user patterns stands alone. One that is merely good needs the best
    // variant to be the same grapheme and sure itself.
    return cacheVariant.quality >= CellQuality::Sure
           || (cacheVariant.quality >= CellQuality::Good && TopQuality() >= CellQuality::Sure
               && TopGrapheme() == cacheVariant.grid);
}

bool CImageRecognizer::HasReliableHyphen() const
{
    const bool isGothic = Line().Params().textType.Has(TextType::Gothic);
    const int index = result.FindGraphemeIndex(isGothic ? "g_="_grid : "-"_grid);
    // A hyphen in first place counts whatever its quality, and a missing one, with its negative
    // index, does not.
    if (index <= 0)
        return index == 0;
    const int quality = result[index].quality;
    // With the hyphen at 72, a best variant at 82 is still close enough and one at 83 is not,
    // unless that one is a geometric symbol. A period or comma in first place rules the hyphen out
    // in any case.
    const bool isFarBehind = TopQuality() > quality + MaxHyphenLag && !GeometricSymbolGrids().Has(TopGrapheme());
    return quality >= CellQuality::Fair && !isFarBehind && !". ,"_grids.Has(TopGrapheme());
}

bool CImageRecognizer::HasInkCut() const
{
    return StartCut().CrossesInk() || EndCut().CrossesInk();
}

CRect CImageRecognizer::GetBox() const
{
    const CLineParams& line = Line().Params();
    CRect box = image_.rect;
    // For a drop capital the rectangle is only moved to the origin of the line; stretch, slant and
    // stroke offset are not applied to it.
    if (dropCapital)
        return box.Shifted(line.left, line.top);
    box.left = (box.left / line.horizontalScale).Round();
    box.right = (box.right / line.horizontalScale).Round();
    if (const Vsk::rational slant = Line().GetSlant(); slant != 0)
        RestoreSlant(box, image_, slant);
    box = box.Shifted(line.left, line.top);
    box.left = std::max(box.left, 0);
    // A negative stroke offset could eat up a thin cell, so at least one column and one row
    // remain. With columns 10 to 11 and an offset of -2, the right edge stays at 11.
    box.right = std::max(box.right + line.strokeOffset, box.left + 1);
    box.bottom = std::max(box.bottom + line.strokeOffset, box.top + 1);
    return box;
}

CRect CImageRecognizer::GetPageRect() const
{
    const CRect box = GetBox();
    // Each edge is rounded by itself: at scale 3, columns 10 to 22 become 3 to 7.
    const auto toPage = [scale = Line().Params().scale](int value) { return (value / scale).Round(); };
    return { toPage(box.left), toPage(box.top), toPage(box.right), toPage(box.bottom) };
}

CStrokeThickness CImageRecognizer::GetStrokeWidth() const
{
    const CLineParams& line = Line().Params();
    // Works on a copy, since the image of the cell itself must keep its stretch.
    CRLEImage image = image_.image;
    if (line.horizontalScale != 1)
        image = image.Scale(std::max(1, (image.Width() / line.horizontalScale).Round()), image.Height());
    CStrokeThickness stroke = EstimateStrokeThickness(image);
    stroke.thickness += line.strokeOffset;
    int changedRuns = image.GetDataLength();
    if (line.strokeOffset < 0) {
        // Runs too short to survive the thinning lose all their pixels and must not be charged the
        // offset as well. With an offset of -2, runs of 1 and 10 pixels go from 11 to 11 - 1 - 2 =
        // 8.
        const CRunCount vanishing = image.CountShortRuns(-line.strokeOffset);
        stroke.blackPixels -= vanishing.pixels;
        changedRuns -= vanishing.runs;
    }
    stroke.blackPixels += changedRuns * line.strokeOffset;
    return stroke;
}

StructuralVerdict CImageRecognizer::GetVariantStructuralVerdict(int index)
{
    VSK_ASSERT(index >= 0 && index < result.GetCount());
    return GetStructuralVerdict(result[index]);
}

bool CImageRecognizer::AddScaledVariant(GridId grapheme, int quality, const CImageSplitter& junction)
{
    // The path multiplies the fault of a wide cell, but this one is already the sum of its pieces' faults.
    quality = CellQuality::Perfect - Vsk::CeilDivide((CellQuality::Perfect - quality) * UnitWidth, widthFactor_);
    // Rounding up keeps even a small fault from vanishing. Pieces 30 short of Perfect in a cell of
    // width factor 616 give a merged reading 13 short.
    const int best = TopQuality();
    // A tie would leave the order of the two readings open, so the merged one steps back by one.
    if (quality == best)
        --quality;
    // What the whole was read as beats a reading that was put together, unless white parts the pieces.
    const GridId top = TopGrapheme();
    const bool yields = best >= CellQuality::Fair && quality > best && grapheme != top && grapheme != GetBarReading(top)
                        && (junction.GetCutKind() == CutKind::ThroughInk || "% TM \" \"1"_grids.Has(top));
    // Instead of sinking far below, the merged reading lifts the others towards its own quality,
    // though not beyond Good. If the best is 10 below Good and the merged one 4 below, all rise by
    // 6 and the merged one lands 5 below Good. A best variant already at Good is not raised.
    const int raise = yields ? std::max(0, std::min(CellQuality::Good, quality) - best) : 0;
    result.AddToQuality(raise);
    // TopQuality() is asked again here because the raise has changed it.
    result.AddVariant(CRecVariant(grapheme, yields ? TopQuality() - 1 : quality, VariantFlag::Merged));
    return raise > 0;
}

void CImageRecognizer::TeachTextLayerClassifier(const CLayerReading& reading, int confirmationLevel) const
{
    constexpr int SelfEvidentQuality = 54;
    const CRecVariant* const variant = result.FindGrapheme(reading.grapheme);
    // A grapheme that the cell was not read as needs the highest confirmation, a weak reading of
    // it needs level 1, and one of at least 54 needs none. The line must have a text layer
    // whenever the level suffices.
    const int neededLevel = variant == nullptr ? 2 : variant->quality >= SelfEvidentQuality ? 0 : 1;
    if (confirmationLevel >= neededLevel)
        Line().Layer()->LearnFromCell(*this, reading);
}

void CImageRecognizer::FinishRecognition()
{
    const CImageSplitter& start = StartCut();
    const CImageSplitter& end = EndCut();
    summary_.startPosition = start.number;
    summary_.endPosition = end.number;
    // Taken before the variants are altered below, so a cell without readings is summarized with
    // grapheme 0 even though "unknown" is then added to it.
    summary_.topGrapheme = TopGrapheme();
    summary_.topQuality = TopQuality();
    summary_.cacheGrapheme = cacheVariant.grid;
    summary_.cacheQuality = cacheVariant.quality;
    summary_.cachePatternId = cacheVariant.cache.patternId;
    summary_.startCut = GetStartCutClass();
    summary_.endCut = GetEndCutClass();
    summary_.isBaseLineFresh = start.BaseLine().isFresh;

    using enum CellFlag;
    auto& flags = summary_.flags;
    // These two flags were set during recognition and survive; the others are cleared and worked
    // out anew.
    flags &= { HelveticaOne, CertainComma };
    flags.Set(Sure).Set(CacheReliable, HasReliableCacheVariant());
    flags.Set(Reshaped, state.isReshaped).Set(DropCapital, dropCapital.has_value());

    // The arcs of line breaks have no image, so they get neither measures nor an "unknown"
    // variant.
    if (!image_.IsEmpty()) {
        summary_.ascent = image_.baseLineOffset;
        summary_.descent = image_.Height() - image_.baseLineOffset;
        summary_.upperStep = image_.upperStep;
        summary_.lowerStep = image_.lowerStep;
        summary_.box = GetBox();
        const int innerGaps = GetInnerGapCount();
        flags.Set(HasImage).Set(TouchesLineTop, image_.rect.top == 0);
        flags.Set(HasInnerGap, innerGaps >= 1).Set(HasTwoInnerGaps, innerGaps >= 2);
        flags.Set(InkAtStart, start.CrossesInk()).Set(InkAtEnd, end.CrossesInk());
        AppendUnknownVariant();
        ResolveBars();
        flags.Set(OmnifontApproved, IsApprovedByOmnifont());
    }
    // Comes after the list is settled, so that the added "unknown" variant is rated as well.
    for (CRecVariant& variant : result)
        SetCertainty(variant);
}

void CImageRecognizer::AppendUnknownVariant()
{
    const CCellEnvironment& environment = CellEnvironment();
    // A good reading does without "unknown" only if dictionaries are there and machine guidance is
    // not.
    const bool isWellRead = TopQuality() >= CellQuality::Good && !GeometricSymbolGrids().Has(TopGrapheme());
    if ((isWellRead && environment.hasDictionaries && !environment.hasMachineGuidance)
        || result.FindGrapheme(UnknownGrid) != nullptr)
        return;
    const auto isCjk = [](const CRecVariant& variant) { return IsCjkNonPunctuationGrapheme(variant.grid); };
    int quality = UseSpecialConfidenceForUnknownsInCJK.Get() && std::ranges::any_of(result, isCjk) ? 1 : UnknownQuality;
    const int count = result.GetCount();
    // A full list gives up its last variant to make room, and "unknown" may then equal the one
    // before it but not exceed it.
    if (count == CCompactRecResult::Capacity) {
        result.Truncate(count - 1);
        quality = std::min<int>(quality, result[count - 2].quality);
    } else if (count > 0) {
        // One below the last variant, between 0 and the limit: with a limit of 10, a last variant
        // at 40 gives 10, at 6 gives 5, at 0 gives 0.
        quality = std::clamp(result[count - 1].quality - 1, 0, quality);
    }
    result.AddVariant(CRecVariant(UnknownGrid, quality, VariantFlag::Substituted));
}

// A reading as bare stems stands for every letter of so many stems, so the two must not both count in full.
void CImageRecognizer::ResolveBars()
{
    // Runs backwards so that a removal does not shift the entries still to be checked.
    const auto removeAfter = [this](int first, auto isUnwanted) {
        for (int i = result.GetCount() - 1; i > first; --i)
            if (isUnwanted(result[i].grid))
                result.RemoveAt(i);
    };
    const auto isBars = [](GridId grapheme) { return StemRunGrids().Has(grapheme); };
    for (CRecVariant& variant : result)
        variant.dominatedMark = 0;
    const int index = std::ranges::find_if(result, isBars, &CRecVariant::grid) - result.begin();
    if (index == result.GetCount())
        return;
    removeAfter(index, isBars);

    // The grapheme is captured by value because the entry may be removed or moved.
    const auto isLetter = [bars = result[index].grid](GridId grapheme) { return GetBarReading(grapheme) == bars; };
    for (CRecVariant& variant : result) {
        if (!isLetter(variant.grid))
            continue;
        // A sure letter without a white gap through it settles the matter, and the bars go.
        // Returning at once is essential, as the removal upsets the loop over the same list.
        if (variant.quality >= CellQuality::Sure && GetInnerGapCount() <= 0) {
            result.RemoveAt(index);
            return;
        }
        // A letter ahead of the bars keeps them but drops the letters of as many stems behind
        // them. A letter that is no better than the bars stays and is marked as dominated.
        if (variant.quality > result[index].quality) {
            removeAfter(index, isLetter);
            return;
        }
        variant.dominatedMark = 1;
    }
}

bool CImageRecognizer::IsApprovedByOmnifont() const
{
    // The user patterns must have no answer or the same one as the best variant, which must come
    // from both the omnifont and the raster classifier.
    if (result.empty() || (cacheVariant.grid != NoGrid && cacheVariant.grid != TopGrapheme())
        || !result[0].flags.HasAll({ VariantFlag::Omnifont, VariantFlag::Raster }))
        return false;
    // A runner-up at the same raster distance already spoils the approval.
    const bool isRivalAsClose = result.GetCount() > 1 && result[1].Has(VariantFlag::Raster)
                                && result[1].raster.distance <= result[0].raster.distance;
    return !isRivalAsClose && IsTopVariantTypical();
}

} // namespace Kestrel

/*
 * Reads one cell of a CJK line with the European recognizers, the CJK patterns or both, and
 * settles its variants, script and certainties. CompleteResult drives this: a double dash is told
 * by its shape alone, a cell that was read ahead may be taken as it stands, and otherwise the
 * direction of the line and the cuts at both ends decide which readings are worth making. A CJK
 * reading that Take accepts is noted on both cuts and in the admixture that the line's cells
 * share, so it steers what is proposed later. FilterVariants then drops what cannot stand in this
 * place, and FinishRecognition sets the certainties afterwards.
 */
#include "Cjk/Graph/CjkImageRecognizer.h"

#include "Cjk/Graph/CjkSplitter.h"
#include "Cjk/Unified/EuropeanView.h"
#include "Graphemes/Languages/ActiveParams.h"
#include "Graphemes/Results/CellQuality.h"
#include "Images/Statistics/PiecewiseLinear.h"
#include "Recognizers/Omnifont/OmnifontCharRecognizer.h"

namespace Kestrel {

namespace {

constexpr int CrowdedPenalty = 2;
constexpr int EuropeanOnlyPenalty = 3;
constexpr int SidewaysPenalty = 5;
constexpr int OverhungStopPenalty = 10;

// The qualities fall strictly afterwards.
void Penalize(CCompactRecResult& result, int penalty)
{
    // Only the best variant loses the whole penalty. The others move just far enough to stay below
    // the one before, which must be settled first: 50, 50, 40 with a penalty of 5 become 45, 44,
    // 40.
    for (int i = 0; i < result.GetCount(); ++i)
        result[i].quality = static_cast<std::int16_t>(
            i == 0 ? result[0].quality - penalty : std::min<int>(result[i].quality, result[i - 1].quality - 1));
}

bool HasPercent(const CRecVariant& variant)
{
    return variant.flags.HasAny(PercentCarryingFlags);
}

// A square character that no European reading could beat, or one that a second reading would not help.
bool NeedsNoRival(const CCompactRecResult& result)
{
    constexpr int MinPercent = 81;
    if (result.empty())
        return false;
    // A lower percent is a closer match, so a percent of 81 or more marks a poor one that stays
    // poor when read again. Any geometry penalty sends the cell back to a full reading.
    const CRecVariant& best = result[0];
    return IsCjkRegularGrapheme(best.grid) && !CjkEuropeanAmbiguousGraphemes().Has(best.grid)
           && (best.quality > CellQuality::Sure || (HasPercent(best) && best.percent >= MinPercent))
           && !(best.Has(VariantFlag::Geometry) && best.geometryPenalty != 0);
}

// A wide gap is likelier to end a character than a narrow one.
int RankOf(const CImageRecognizer& cell)
{
    static constexpr CCurvePoint BonusByGap[] = { { -50, 0 }, { 0, 20 }, { 10, 20 }, { 50, 30 } };
    const CImageSplitter& end = cell.EndCut();
    // The gap counts in percent of the line's height, and a negative one means that neighbours
    // overlap. A gap of 12 in a line of 40 makes 30, which lies halfway between 10 and 50 and
    // earns 25. A cut through ink earns nothing.
    const int gap = Vsk::RoundDivideAwayFromZero(100 * end.Gap().Width(), cell.Line().XHeight());
    return cell.TopQuality() + (end.CrossesInk() ? 0 : InterpolatePiecewiseLinear(gap, BonusByGap));
}

// How far the best variant leads, and how typical it is: positive when it is beyond doubt.
int GetAssurance(const CCompactRecResult& result)
{
    static constexpr CCurvePoint ByMargin[] = { { 0, -100 }, { 10, -10 }, { 20, -3 }, { 30, 0 }, { 90, 15 } };
    struct CScale {
        int zeroPercent;
        int most;
        int zeroQuality;
    };
    // The result must not be empty, since the best variant is read without a test.
    const CRecVariant& best = result[0];
    const CScale scale = IsCjkRegularGrapheme(best.grid)       ? CScale{ 110, 16, 40 }
                         : best.Has(VariantFlag::SimpleScript) ? CScale{ 95, 10, 48 }
                                                               : CScale{ 105, 12, 45 };
    // The percent counts by its square, so typicality falls slowly at first and then fast. For a
    // regular CJK grapheme 55 gives (12100 - 3025) * 16 / 12100 = 12, 110 gives 0, and anything
    // above is negative. Without a percent, a quality of 50 gives (50 - 40) / 2 = 5.
    const int square = scale.zeroPercent * scale.zeroPercent;
    const int typicality =
        HasPercent(best) ? Vsk::RoundDivideAwayFromZero((square - best.percent * best.percent) * scale.most, square)
                         : (best.quality - scale.zeroQuality) / 2;
    if (result.GetCount() == 1)
        return typicality;
    const CRecVariant& rival = result[1];
    // Percents are subtracted the other way round from qualities, because the lower percent is the
    // better. With 55 against 75 the margin is 20, which costs 3, so a typicality of 12 ends as 9.
    const int margin =
        HasPercent(best) && HasPercent(rival) ? rival.percent - best.percent : 2 * (best.quality - rival.quality);
    return typicality + InterpolatePiecewiseLinear(margin, ByMargin);
}

} // namespace

std::unique_ptr<CGLDArc> CCJKImageRecognizer::Clone() const
{
    return std::make_unique<CCJKImageRecognizer>(*this, StartCut().Fragment());
}

// Unlike Clone, which stays in the fragment of its start cut, this copy goes to another fragment
// and is marked as inherited there.
std::unique_ptr<CImageRecognizer> CCJKImageRecognizer::CloneFor(CLineFragment& fragment) const
{
    auto copy = std::make_unique<CCJKImageRecognizer>(*this, fragment);
    copy->MarkInherited();
    return copy;
}

// The cast is unchecked, here and in End: a cell of this class must lie between two cuts of a CJK
// splitter.
CCJKSplitter& CCJKImageRecognizer::Start() const
{
    return static_cast<CCJKSplitter&>(StartCut());
}

CCJKSplitter& CCJKImageRecognizer::End() const
{
    return static_cast<CCJKSplitter&>(EndCut());
}

CCjkLineAdmixture* CCJKImageRecognizer::Admixture() const
{
    return Start().Admixture();
}

bool CCJKImageRecognizer::IsColumn() const
{
    return Line().Params().flags.Has(LineFlag::VerticalCjk);
}

// Cuts that merely touch, with a width of 0, do not count as white, nor do overlapping ones.
bool CCJKImageRecognizer::HasWhiteOnBothSides() const
{
    return !HasInkCut() && Start().Cut().Width() > 0 && End().Cut().Width() > 0;
}

bool CCJKImageRecognizer::IsWorseThan(const CGLDArc& arc) const
{
    const auto& other = static_cast<const CImageRecognizer&>(arc);
    if (const int lead = RankOf(*this) - RankOf(other); lead != 0)
        return lead < 0;
    // Of two that rank alike, the weaker reading has the better cut.
    if (!result.empty() && !other.result.empty()) {
        if (result[0].IsBetterThan(other.result[0]))
            return true;
        if (other.result[0].IsBetterThan(result[0]))
            return false;
    }
    // When neither reading wins, the cell that ends farther along is the worse one.
    return EndCut().Cut().Left() > other.EndCut().Cut().Left();
}

const CCjkPrerecognizedCell* CCJKImageRecognizer::FindPrerecognized() const
{
    if (Admixture() == nullptr || HasInkCut())
        return nullptr;
    // Both ends must match: a cell read ahead that shares only one gap with this one is not found.
    return Admixture()->Prerecognized().FindCell({ Start().Cut().GapIndex(), End().Cut().GapIndex() });
}

void CCJKImageRecognizer::CompleteResult()
{
    // This comes before any reading and returns early, so a double dash gets neither penalties nor
    // filtering.
    if (!HasInkCut() && IsDoubleDash()) {
        result.AddVariant(CRecVariant(IsColumn() ? "j_double_--1"_grid : "j_double_--"_grid, CellQuality::Perfect,
                                      VariantFlag::Geometry));
        script = EuropeanOrCjk::Both;
        orientation = CharacterOrientation::Undecided;
        return;
    }
    const CCjkPrerecognizedCell* stored = FindPrerecognized();
    // The image has to be shared before the branches below, which read from RecognizerImage().
    if (stored != nullptr)
        ShareRecognizerImage(stored->image);

    // With orientation detection on, even a sure stored reading is made anew.
    if (stored != nullptr && NeedsNoRival(stored->reading.result)
        && !CurrentParams().Has(ParamsFlag::DetectOrientation)) {
        // In a column, a cell cut out of ink is tried only as sideways European text. Korean is
        // excepted where a CJK reading is worthwhile, since syllables may touch.
        Take(stored->reading);
    } else if (IsColumn() && HasInkCut() && !(CurrentParams().languages.korean && IsWorthCjkReading())) {
        result = ReadOnItsSide();
    } else if (IsWorthCjkReading()) {
        ReadAsBoth(stored);
    } else {
        // The penalty keeps such a reading slightly behind, as no CJK pattern was asked about it.
        result = ReadAsEuropean(RecognizerImage());
        Penalize(result, EuropeanOnlyPenalty);
    }
    FilterVariants();
}

// A thin bar in the middle of the line that is two characters long.
bool CCJKImageRecognizer::IsDoubleDash() const
{
    const CMetricImage& bar = Image();
    if (bar.Width() < 3 * bar.xHeight / 2 || bar.Height() > bar.xHeight / 4 || Admixture() == nullptr)
        return false;
    const CCjkLineComposition& line = Admixture()->Composition();
    const CCjkSizeRange width = SelectRecord(bar.lineGeometry, CjkRecord::Width);
    const CCjkSizeRange height = SelectRecord(bar.lineGeometry, CjkRecord::Height);
    // Both records must be reliable. Otherwise the largest CJK cells of the line stand in for
    // them, and one such cell is too few to trust.
    const bool isMeasured = std::min(width.weight, height.weight) > ReliableCjkWeight;
    if (!isMeasured && line.cjkCellCount <= 1)
        return false;
    const int along = isMeasured ? width.typical : line.maxCjkCellWidth;
    const int across = isMeasured ? height.typical : line.maxCjkCellHeight;
    // With characters of 40 by 40, the bar must be 61 to 119 wide, at most 8 high, with a base
    // line offset of 11 to 29 and no more than 13 empty columns.
    return bar.Width() > 3 * along / 2 && bar.Width() < 3 * along && bar.Height() <= across / 5
           && bar.baseLineOffset > across / 4 && bar.baseLineOffset < 3 * across / 4 && bar.emptyColumns <= along / 3;
}

// European words run down a column on their side. A crumb that was cut out of ink is none of their letters.
bool CCJKImageRecognizer::MayLieOnItsSide() const
{
    constexpr int SureWeight = 61;
    if (!IsColumn() || CurrentParams().Has(ParamsFlag::DetectOrientation))
        return false;
    const CCjkSizeRange along = SelectRecord(Image().lineGeometry, CjkRecord::Width);
    const CCjkSizeRange across = SelectRecord(Image().lineGeometry, CjkRecord::Height);
    const int width = Image().Width();
    const int height = Image().Height();
    // Without an ink cut, or without a firm record of the width, nothing speaks against it.
    // Otherwise, with characters of 40 by 40, a piece must measure 5 or more both ways and 10 or
    // more in one.
    return !HasInkCut() || along.weight < SureWeight
           || (height >= across.typical / 8 && width >= along.typical / 8
               && (height >= across.typical / 4 || width >= along.typical / 4));
}

// The CJK patterns are too slow to be asked about every cut through ink.
bool CCJKImageRecognizer::IsWorthCjkReading() const
{
    if (!HasInkCut())
        return true;
    const CCjkLineAdmixture* line = Admixture();
    if (line == nullptr || line->IsWithinCjkCells(Image().rect.left, Image().rect.right))
        return false;
    // Korean cells may also pass by their width alone. With a usual width of 30 to 40, a cell of
    // 26 is let through, as 30 less a sixth of 26 is 26, but one of 25 must still pass the test of
    // its cuts.
    if (CurrentParams().languages.korean) {
        const CCjkLineShares& shares = line->Composition().shares;
        const CCjkSizeRange usual = line->Record(CjkRecord::Width);
        const int width = Image().Width();
        if (shares.none == 0 && shares.free == 0)
            return false;
        if (!usual.IsMeasured() || shares.none > 40
            || (width >= usual.low - std::max(1, width / 6) && width <= usual.high))
            return true;
    }
    // A cut in white is fine as it is. One through ink counts only where the line expects it, and
    // both ends must pass.
    const auto isExpected = [&](const CImageSplitter& cut) {
        return !cut.CrossesInk() || line->IsCutExpected(cut.Cut().Right());
    };
    return isExpected(Start()) && isExpected(End());
}

bool CCJKImageRecognizer::IsRegularCell() const
{
    if (CurrentParams().languages.korean)
        return false;
    const CCjkLineComposition* line = Line().CjkComposition();
    // A cell that lacks white on either side counts as regular without further proof. One that
    // stands free needs a line whose verdict is CJK, with a share of free cells below 30 unless
    // the verdict is CleanCjk.
    return !HasWhiteOnBothSides()
           || (line != nullptr
               && (line->verdict == CjkLineVerdict::CleanCjk
                   || (line->verdict == CjkLineVerdict::Cjk && line->shares.free < 30)));
}

CCompactRecResult CCJKImageRecognizer::ReadAsEuropean(const CRecognizerImage& cell) const
{
    using enum RecognizerMode;
    const CCellRequest request{ .mode = { Raster, RasterGeometry, RasterSubstitutions, Omnifont, OmnifontGeometry,
                                          SmallPunctuation, DifferencePatterns },
                                .textType = GetTextType(),
                                .alphabet = &CurrentParams().alphabet,
                                .stores = CRecognizerStores::ForTextType(GetTextType()) };
    CRecResult variants;
    CRecVariant reference;
    COmnifontCharRecognizer recognizer(GetEuropeanView(cell), request, variants, reference);
    recognizer.CompleteResult();
    // A cell cut out of ink gets only the variants that CompleteResult finds. The further
    // recognition is kept for cells between gaps.
    if (!HasInkCut())
        recognizer.Recognize();
    CCompactRecResult best;
    variants.CopyTo(best);
    return best;
}

CCompactRecResult CCJKImageRecognizer::ReadOnItsSide() const
{
    if (!MayLieOnItsSide())
        return {};
    CCompactRecResult variants = ReadAsEuropean(CRecognizerImage(Image()));
    // The flag has a use later: FilterVariants would otherwise drop the horizontal punctuation of
    // these variants from a column.
    for (CRecVariant& variant : variants)
        variant.flags.Set(VariantFlag::Rotated);
    Penalize(variants, SidewaysPenalty);
    return variants;
}

void CCJKImageRecognizer::ReadAsBoth(const CCjkPrerecognizedCell* stored)
{
    const CCjkLineComposition* line = Line().CjkComposition();
    // The pitch is relied on when more than half of the cells are CJK, and at least three: a line
    // of 10 cells needs 6, one of 4 needs 3. A stored cell counts as regular whatever the line
    // says.
    const CEuroCjkRequest request{
        .textType = GetTextType(),
        .hasReliablePitch =
            line != nullptr && line->cjkCoverage > 30 && line->cjkCellCount > std::max(2, line->cellCount / 2),
        .isRegularCell = stored != nullptr || IsRegularCell(),
        .isKoreanInkCut = CurrentParams().languages.korean && HasInkCut(),
        .earlier = stored != nullptr ? &stored->reading.result : nullptr,
    };
    Take(RecognizeWithEuroCjk(RecognizerImage(), ReadAsEuropean(RecognizerImage()), request));
    // Take must have run by now, for it sets the script that both tests read. A stored cell adds
    // no expected cut.
    if (script == EuropeanOrCjk::Cjk && stored == nullptr && Admixture() != nullptr && !End().CrossesInk())
        Admixture()->ExpectCutAfter(End().Cut().GapIndex());
    // In a horizontal line the sideways reading is empty, so this adds variants in columns only.
    if (script != EuropeanOrCjk::Cjk)
        for (const CRecVariant& variant : ReadOnItsSide())
            result.AddVariant(variant);
}

void CCJKImageRecognizer::Take(const CCjkCellReading& reading)
{
    result = reading.result;
    script = reading.script;
    orientation = reading.orientation;
    const bool isCjk = script == EuropeanOrCjk::Cjk;
    if (!HasWhiteOnBothSides() && (isCjk || IsCjkNonPunctuationGrapheme(TopGrapheme())))
        Penalize(result, CrowdedPenalty);
    if (!isCjk)
        return;
    // The end cut is marked for any CJK reading, the start cut only for one with white on both
    // sides. A mark that is set stays: startsCjk ends the search for further gaps, and endsCjk
    // keeps NarrowByArc of that cut from its European rules.
    Start().startsCjk |= HasWhiteOnBothSides();
    End().endsCjk = true;
    if (Admixture() != nullptr)
        Admixture()->MarkCjkCell(Image().rect.left, Image().rect.right);
}

void CCJKImageRecognizer::FilterVariants()
{
    CRecResult variants;
    // The work is done on a copy in the larger container, and nothing reaches the result before
    // the last line.
    variants.CopyFrom(result);
    // A dot that lies under its neighbour is rather a part of it.
    if (std::min(Start().Cut().Width(), End().Cut().Width()) < -Image().Width() / 2) {
        for (CRecVariant& variant : variants)
            if (". , cjk_comma j_comma j_full_stop"_grids.Has(variant.grid))
                variant.quality -= OverhungStopPenalty;
        // The lowered dots may now rank below others. A stable sort keeps the order of equal
        // variants.
        std::ranges::stable_sort(variants, std::greater(), &CRecVariant::quality);
    }
    // What is out of place depends on direction. Columns lose raised or lowered variants and
    // unrotated horizontal punctuation; lines lose vertical forms, and also small marks that a cut
    // through ink could have made. The result may end up empty.
    const auto isOutOfPlace = [&](const CRecVariant& variant) {
        if (IsColumn())
            return variant.flags.HasAny(ScriptPositionFlags)
                   || (HorizontalFormPunctuationGraphemes().Has(variant.grid) && !variant.Has(VariantFlag::Rotated));
        return VerticalFormPunctuationGraphemes().Has(variant.grid)
               || (HasInkCut() && ". , ' yod -"_grids.Has(variant.grid));
    };
    variants.erase(std::remove_if(variants.begin(), variants.end(), isOutOfPlace), variants.end());
    variants.CopyTo(result);
}

void CCJKImageRecognizer::FinishRecognition()
{
    // The base class goes first, so that the certainties set here replace its own.
    CRasterImageRecognizer::FinishRecognition();
    if (IsCjkUnambiguousGrapheme(TopGrapheme()))
        SetCertainties();
}

void CCJKImageRecognizer::SetCertainties()
{
    using enum Certainty;
    const int assurance = GetAssurance(result);
    // An assurance of -3 to 0 gives Doubtful, -7 to -4 Likely, and -8 or less Guessed. Each later
    // variant stands one step below the one before, but not below Guessed.
    const Certainty first = assurance > 0 ? Certain : assurance > -4 ? Doubtful : assurance > -8 ? Likely : Guessed;
    for (int i = 0; i < result.GetCount(); ++i) {
        result[i].certainty = static_cast<Certainty>(std::max(static_cast<int>(Guessed), static_cast<int>(first) - i));
        if (i > 0)
            result[i].strictCertainty = Certain;
    }
}

} // namespace Kestrel

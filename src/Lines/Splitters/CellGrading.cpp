// The part of CRasterImageRecognizer that says how far the variants of a cell can be trusted.
#include "Graphemes/Languages/WritingSystem.h"
#include "Graphemes/Results/CellQuality.h"
#include "Graphemes/Translations/GlobalTranslationTable.h"
#include "Lines/Graph/CellEnvironment.h"
#include "Lines/Graph/LineFragment.h"
#include "Lines/Splitters/RasterImageRecognizer.h"
#include "Lines/Splitters/ShapeClasses.h"
#include "Patterns/Omnifont/OmnifontPatterns.h"

namespace Kestrel {

namespace {

// A cell that looks like two letters run together loses this much, and whatever it has above the limit.
constexpr int PenaltyOfTwo = 2;
// The limit belongs to the top variant: a top quality of 70 loses 17 and ends at 53, while one of
// 54 loses the flat 2 and ends at 52.
constexpr int MaxQualityOfTwo = 53;
// The only variant of a cell is fairly certain from here up.
constexpr int UnrivalledQuality = 53;

bool IsSymbol(GridId grapheme)
{
    const CGridSet& signs = "(c) (R) TM Euro $ $1 Pnd ( ) { } [ ] _ -- - + = +- != ~= == <= >= > < >> << "
                            ". , : ; ;rev ,rev ar_: / \\ ' ` ~ * \" \"1 ^ # @ "
                            "! ar_! !1 ? ?1 ?rev ar_? % %rev -% & &1"_grids;
    return signs.Has(grapheme) || GeometricSymbolGrids().Has(grapheme);
}

// Can lower a certainty but not raise it. std::min compares the enumerators, so they must run from
// doubtful up to certain.
void Limit(Certainty& certainty, Certainty limit)
{
    certainty = std::min(certainty, limit);
}

// The patterns know one dash; only its length tells the long one.
void AddLongDash(CCompactRecResult& result)
{
    if (const CRecVariant* hyphen = result.FindGrapheme("-"_grid)) {
        // The hyphen is copied before AddVariant changes the result that the pointer leads into.
        // The hyphen stays as a rival, two points behind.
        CRecVariant dash = *hyphen;
        dash.grid = "--"_grid;
        dash.quality += 2;
        result.AddVariant(dash);
    }
}

// The word models tell the sticks apart, and each translates into all of the others.
void KeepFirstStick(CCompactRecResult& result)
{
    const auto isStick = [](const CRecVariant& variant) { return StickGrids().Has(variant.grid); };
    // Without a stick this equals the count, and the loop does nothing. The loop runs from the
    // back so that a removal does not shift the variants still to be looked at.
    const int first = std::ranges::find_if(result, isStick) - result.begin();
    for (int i = result.GetCount() - 1; i > first; --i)
        if (isStick(result[i]))
            result.RemoveAt(i);
}

} // namespace

// The order of the steps matters. The dash must be there before the base class finishes the
// result, and the flags are set before the penalty for two letters, so that sureness goes by the
// quality as read. LimitCertainty then works with those flags and the lowered quality.
void CRasterImageRecognizer::FinishRecognition()
{
    // At least 1.2 x-heights wide: with an x-height of 20, a cell of 24 columns qualifies.
    if (5 * Image().Width() >= 6 * Line().XHeight())
        AddLongDash(result);
    CImageRecognizer::FinishRecognition();
    if (Image().IsEmpty())
        return;
    KeepFirstStick(result);
    MutableSummary().flags.Set(CellFlag::Sure, IsTopVariantSure()).Set(CellFlag::LooksLikeTwo, state.looksLikeTwo);
    if (state.looksLikeTwo)
        result.AddToQuality(-std::max(PenaltyOfTwo, TopQuality() - MaxQualityOfTwo));
    for (CRecVariant& variant : result)
        if (!variant.Has(VariantFlag::Trained))
            LimitCertainty(variant);
    FavourCleanCacheReading();
}

// A reading can be sure by its quality or by its shape. Both ways need at least Good quality, an
// image that was not reshaped and a translation of no more than one character.
bool CRasterImageRecognizer::IsTopVariantSure() const
{
    const GridId top = TopGrapheme();
    const int quality = TopQuality();
    if (quality < CellQuality::Good || state.isReshaped || GetGlobalTranslationTable().GetTextLength(top) > 1)
        return false;
    const bool isCached = cacheVariant.grid == top && HasReliableCacheVariant();
    // High quality on an undivided cell is enough, unless two other letters can imitate this one;
    // then it must be Flawless. The answer is final, without a second chance by shape.
    if (quality >= CellQuality::Sure && GetInnerGapCount() <= 0 && !HasInkCut()) {
        const bool mayBeTwo = isCached ? HMDGrids().Has(top) || Shapes::CachedWide().Has(top)
                                       : StemPairGrids().Has(top) || Shapes::ReadWide().Has(top);
        return !mayBeTwo || quality >= CellQuality::Flawless;
    }
    // Lower quality, inner gaps or a cut in ink leave the shape to decide. A start cut through ink
    // is accepted just for solid shapes.
    return (isCached ? Shapes::CachedWhole() : Shapes::ReadWhole()).Has(top)
           && (StartCut().GetCutKind() != CutKind::ThroughInk || SolidShapeGrids().Has(top));
}

void CRasterImageRecognizer::LimitCertainty(CRecVariant& variant) const
{
    using enum Certainty;
    const bool isCertainComma = Has(CellFlag::CertainComma) && variant.grid == ","_grid;
    // The strokes of a broken letter pass for these.
    const bool mayBePart = "n r i v"_grids.Has(variant.grid);
    // Without dictionaries, this step lowers certainty for symbols alone. With them,
    // strictCertainty falls for letters too, and certainty follows in the weaker cases.
    if (!CellEnvironment().hasDictionaries) {
        const bool isSure = isCertainComma || (Has(CellFlag::Sure) && variant.Has(VariantFlag::Omnifont));
        if (IsSymbol(variant.grid) && variant.quality < CellQuality::Flawless && !isSure)
            Limit(variant.certainty, Doubtful);
    } else if (!Has(CellFlag::Sure) && (variant.quality < CellQuality::Flawless || mayBePart)) {
        const bool isAlone = result.GetCount() == 1 && TopQuality() >= UnrivalledQuality;
        const bool isCached = variant.grid == cacheVariant.grid && variant.quality >= CellQuality::Sure;
        if (mayBePart || isAlone || isCached) {
            Limit(variant.strictCertainty, Likely);
        } else {
            // A letter level with the top variant keeps its certainty here, and one behind it
            // falls to Likely. Symbols fall to Likely even at the top, a certain comma excepted.
            Limit(variant.strictCertainty, Doubtful);
            if (IsSymbol(variant.grid) && variant.quality < CellQuality::Passable)
                Limit(variant.certainty, Doubtful);
            else if (variant.quality < TopQuality() || (IsSymbol(variant.grid) && !isCertainComma))
                Limit(variant.certainty, Likely);
        }
    }
    if (EndCut().IsFinal() && EndCut().HasAbsorbed())
        Limit(variant.certainty, Doubtful);
    if (variant.Has(VariantFlag::Merged) && state.looksLikeTwo)
        variant.certainty = Doubtful;
}

// A cell of one piece between white gaps that the user patterns alone have read well has half its fault forgiven.
void CRasterImageRecognizer::FavourCleanCacheReading()
{
    using enum VariantFlag;
    constexpr VariantFlags OtherSources{ Omnifont, Raster,   Contour,   SmallPunctuation, Substituted,
                                         Merged,   Accented, Subscript, Superscript,      TextLayer };
    if (TopQuality() >= CellQuality::Sure && !state.isInherited && !state.isTransferred
        && !result[0].flags.HasAny(OtherSources) && !HasInkCut() && GetInnerGapCount() <= 0) {
        // With WidthFactor equal to UnitWidth, a reading 7 points short of Perfect ends 4 short,
        // as the remaining half is rounded up. A larger factor forgives more.
        result[0].quality = CellQuality::Perfect
                            - Vsk::CeilDivide((CellQuality::Perfect - TopQuality()) * UnitWidth, 2 * WidthFactor());
    }
}

// The result must hold at least one variant, because its first is read without a check.
bool CRasterImageRecognizer::IsTopVariantTypical() const
{
    const COmnifontPatterns& patterns = *CRecognizerStores::ForTextType(GetTextType()).omnifont;
    return patterns.IsWithinLimits(TopGrapheme(), result[0].omnifont.distance, result[0].raster.distance);
}

StructuralVerdict CRasterImageRecognizer::GetStructuralVerdict(CRecVariant& variant)
{
    // A variant that already carries the Structural flag is not matched again; its stored verdict
    // is returned.
    if (!variant.Has(VariantFlag::Structural) && Fragment().Flags().Has(FragmentFlag::UseStructure)) {
        const CRecognizerStores stores = CRecognizerStores::ForTextType(GetTextType());
        if (stores.structural->FindPattern(variant.grid) != StructuralPatternKind::None)
            stores.structural->ApplyPattern(variant, stores.Subject(RecognizerImage()));
    }
    return variant.Has(VariantFlag::Structural) ? variant.verdict : StructuralVerdict::Undecided;
}

// Old-style figures hang below the base line, by the cell's own base line or by that of the line.
bool CRasterImageRecognizer::MayBeDescendingDigit() const
{
    const LanguageId language = Fragment().Language();
    if (language == 0)
        return false;
    // With an x-height of 20 and the base line at row 100, the top may lie no higher than row 75
    // and the bottom must reach row 105.
    const auto hangsFrom = [&, h = Line().XHeight()](int baseRow) {
        return baseRow - Image().rect.top - h <= h / 4 && Image().rect.bottom - baseRow >= h / 4;
    };
    const WritingSystem system = GetLanguageWritingSystem(language);
    if (system == WritingSystem::Latin)
        return hangsFrom(Image().BaseLine()) || hangsFrom(Line().Params().baseLine);
    return system == WritingSystem::Cyrillic && hangsFrom(Image().BaseLine());
}

bool CRasterImageRecognizer::IsReliableLetter() const
{
    if (!IsFirstVariantOrdinary())
        return false;
    // Sets how close a rival must come to count: within 5 points of a top variant that is Sure,
    // otherwise within 20 but not below Guess.
    const int threshold =
        TopQuality() >= CellQuality::Sure ? TopQuality() - 5 : std::max(TopQuality() - 20, CellQuality::Guess);
    const CLineParams& line = Line().Params();
    const bool isNearLastLetter = line.left + StartCut().Cut().Left() - StartCut().BaseLine().x < 4 * line.xHeight;
    const auto isConsistent = [&](const CRecVariant& variant) {
        const GridId grapheme = variant.grid;
        // Returning true here passes over the variant as no serious rival; it does not approve its
        // shape.
        if (variant.quality < threshold || (isNearLastLetter && variant.flags.HasAny(ScriptPositionFlags)))
            return true;
        return CellEnvironment().baseLineGraphemes.Has(grapheme) && !StickLikeGrids().Has(grapheme)
               && !SmallPunctuationGrids().Has(grapheme)
               && !(DigitSubsetGrids().Has(grapheme) && MayBeDescendingDigit());
    };
    // The first test fails just when the top quality is below Guess, since the threshold otherwise
    // lies under the top quality.
    return TopQuality() >= threshold && std::ranges::all_of(result, isConsistent);
}

} // namespace Kestrel

/*
 * Shifts the qualities of cells so that a letter is not beaten by a path through one of its own
 * parts. PromoteComposites compares each likely composite at a cut with the cells that start
 * between its ends, raises its readings that contain a part found there, and lowers those parts
 * afterwards. AdjustTransferredArcs charges cells for stepping over a small piece. Both change the
 * cells in place, so the search for the cheapest path must come after them.
 */
#include "Graphemes/Accents/GridAccentTable.h"
#include "Graphemes/Results/CellQuality.h"
#include "Graphemes/Shapes/GraphemeClasses.h"
#include "Graphemes/Shapes/NamedGridSets.h"
#include "Lines/Graph/CompositeTable.h"
#include "Lines/Graph/GraphPasses.h"
#include "Lines/Graph/LineFragment.h"
#include "Platform/Vsk/Sort.h"

#include <bitset>

namespace Kestrel {

namespace {

using enum Placement;

constexpr int ComponentPenalty = 3;
// How far a part of a user's grapheme must stay behind it.
constexpr int UserComponentLag = 5;
// What it costs to step over a small piece: any, one that changes the meaning, and one before the last mark of a piece.
constexpr int SkipPenalty = 1;
constexpr int PrefixSkipPenalty = 10;
constexpr int SkipBeforeFinalMarkPenalty = 30;
// A small piece that reads no better than this is skipped for free.
constexpr int UnreadableQuality = 10;

// A cell that is read first as bare stems and then as a letter of so many stems counts as that letter.
GridId GetComponentKey(const CImageRecognizer& cell)
{
    const bool isLetter = cell.result.GetCount() > 1 && GetBarReading(cell.result[1].grid) == cell.TopGrapheme();
    return isLetter ? cell.result[1].grid : cell.TopGrapheme();
}

// A gate before the search for parts: a reading below Fair that rests on the contour classifier
// alone is left out, while a user's grapheme passes without a row in the table.
bool MayBeComposite(const CImageRecognizer& cell)
{
    if (cell.TopQuality() < CellQuality::Poor || !cell.IsFirstVariantOrdinary())
        return false;
    using enum VariantFlag;
    const VariantFlags sources{ Cache, Omnifont, Raster, Contour, SmallPunctuation, Substituted, Merged, Accented };
    if (cell.TopQuality() < CellQuality::Fair && (cell.result[0].flags & sources) == Contour)
        return false;
    return IsUserGrid(cell.TopGrapheme()) || !CCompositeTable::Get().RowsOf(cell.TopGrapheme()).empty();
}

bool IsStrong(const CRecVariant& variant)
{
    const auto supports = [&](VariantFlag classifier, int confidence) {
        return variant.Has(classifier) && confidence >= CellQuality::Fair;
    };
    return variant.quality >= CellQuality::Good
           && (supports(VariantFlag::Cache, variant.cache.confidence)
               || supports(VariantFlag::Omnifont, variant.omnifont.confidence)
               || supports(VariantFlag::Contour, variant.contour.confidence));
}

// For a user's grapheme no row is consulted: a part with another top reading may lie on any side.
// Otherwise the table decides, and its italic and strong conditions are settled here, so that the
// later checks deal with geometry only. A merged reading loses Left and Right, which restricts it
// to parts between the same two cuts.
std::optional<Placements> FindPlacement(const CImageRecognizer& whole, const CImageRecognizer& part)
{
    Placements placement{ Above, Below, Left, Right };
    if (IsUserGrid(whole.TopGrapheme())) {
        if (part.TopGrapheme() == whole.TopGrapheme())
            return {};
    } else if (const auto* row = CCompositeTable::Get().Find(whole.TopGrapheme(), GetComponentKey(part))) {
        placement = row->placement;
    } else {
        return {};
    }
    if ((placement.Has(OnlyItalic) && !whole.GetTextType().Has(TextType::Italic))
        || (placement.Has(OnlyStrong) && !IsStrong(whole.result[0])))
        return {};
    return whole.result[0].Has(VariantFlag::Merged) ? placement.Without({ Left, Right }) : placement;
}

// What sticks out at the top edge of a line is more likely a descender of the line above.
bool MayBeIntrusion(const CImageRecognizer& whole, const CImageRecognizer& part)
{
    const CRect& outer = whole.Image().rect;
    const CRect& inner = part.Image().rect;
    return (outer.top == 0 || whole.state.isReshaped) && inner.top > outer.top && inner.bottom >= outer.bottom
           && !whole.Line().Params().flags.Has(LineFlag::FirstInBlock);
}

// Counts from the first row in the direction of the step, up to an inked row or the edge of the
// image. A start outside the image gives 0.
int CountBlankRows(const CMetricImage& image, int first, int step)
{
    const std::vector<int> rowPixels = image.CountRowPixels();
    int count = 0;
    for (int y = first; y >= 0 && y < image.Height() && rowPixels[y] == 0; y += step)
        ++count;
    return count;
}

// Both cells lie between the same cuts, so the extra part is above or below.
bool FitsVertically(const CMetricImage& whole, const CMetricImage& part, Placements placement)
{
    if (whole.rect.top >= part.rect.bottom || whole.rect.bottom <= part.rect.top)
        return false;
    // With an x-height of 20, the fraction 2 admits up to 9 blank rows above, and the fraction 4
    // up to 4 below.
    const auto isNear = [&](int blankRows, int fraction) {
        return placement.Has(AnyDistance)
               || (placement.Has(Touching) ? blankRows == 0 : fraction * blankRows < part.xHeight);
    };
    if (placement.Has(Above) && whole.rect.top < part.rect.top) {
        // The count runs upwards from the top of the part, or from four fifths of the x-height
        // above the base line where that is higher. With the part 12 rows down, the base line at
        // 30 and an x-height of 20, min(12, 14) makes it start at row 11.
        const int row = std::min(part.rect.top - whole.rect.top, whole.baseLineOffset - 4 * whole.xHeight / 5);
        return isNear(CountBlankRows(whole, row - 1, -1), 2);
    }
    if (placement.Has(Below) && whole.rect.bottom > part.rect.bottom) {
        const int row = std::max(part.rect.bottom - whole.rect.top, whole.baseLineOffset);
        return isNear(CountBlankRows(whole, row, 1), 4);
    }
    return false;
}

// The extra part must be small but no speck, and lie close above the component or close below it.
bool CheckMarkPlacement(const CRect& mark, const CRect& component, int baseRow, const CLine& line, Placements placement)
{
    // With h = 20 and the base row at 100, a mark may be 20 wide and 13 high. One above must end
    // at row 90 or higher; if the component starts at row 82, min(84, 82) also keeps it from
    // ending higher than row 73. One below must start under row 90 and less than 5 rows beneath
    // the base line or the component, whichever is lower.
    const int h = line.XHeight();
    if (mark.Width() > h || mark.Height() > 2 * h / 3 || 2 * std::max(mark.Width(), mark.Height()) < line.StrokeWidth())
        return false;
    if (placement.Has(Above) && baseRow - mark.bottom >= h / 2)
        return placement.Has(AnyDistance) || 2 * (std::min(baseRow - 4 * h / 5, component.top) - mark.bottom) < h;
    if (!placement.Has(Below) || baseRow - mark.top >= h / 2)
        return false;
    return placement.Has(AnyDistance) || 4 * (mark.top - std::max(baseRow, component.bottom)) < h;
}

// Looks for the mark among the cells that run from the one cut to the other. Only when there are
// none does the space between the cuts stand in for it, as a rectangle over the rows in which
// their bounds differ. If there are cells but none fits, the answer is no.
bool IsMarkBetween(const CImageSplitter& from, const CImageSplitter& to, const CMetricImage& whole,
                   const CMetricImage& part, Placements placement)
{
    if (from.Cut().Compare(to.Cut()) != BoundOrder::Before)
        return false;
    const auto fits = [&](const CRect& mark) {
        return CheckMarkPlacement(mark, part.rect, whole.BaseLine(), from.Line(), placement);
    };
    bool hasCell = false;
    for (const CImageRecognizer& cell : from.Cells()) {
        if (cell.Target() == &to) {
            if (fits(cell.Image().rect))
                return true;
            hasCell = true;
        }
    }
    const CRowRange rows = from.Cut().Bound().GetDifferingRows(to.Cut().Bound());
    return !hasCell && fits(CRect(from.Cut().Right(), rows.first, to.Cut().Left(), rows.end));
}

// When both cuts are shared, the difference is vertical. Otherwise each end must share its cut or
// have a mark between the two cuts, so a part strictly inside needs a mark on both sides. A
// reshaped part of a whole that is not reshaped is accepted in the vertical case only.
bool IsComponent(const CImageRecognizer& whole, const CImageRecognizer& part)
{
    if (&whole == &part || (whole.state.isInherited && part.state.isInherited))
        return false;
    const std::optional<Placements> placement = FindPlacement(whole, part);
    if (!placement || MayBeIntrusion(whole, part))
        return false;
    const CImageSplitter& wholeStart = whole.ImageStartCut();
    const CImageSplitter& partStart = part.ImageStartCut();
    const bool isSameStart = &wholeStart == &partStart;
    const bool isSameEnd = whole.Target() == part.Target();
    if (isSameStart && isSameEnd)
        return FitsVertically(whole.Image(), part.Image(), *placement);
    const auto fitsSide = [&](Placement side, const CImageSplitter& inner, const CImageSplitter& from,
                              const CImageSplitter& to) {
        return placement->Has(side) && (!placement->Has(Touching) || inner.CrossesInk())
               && IsMarkBetween(from, to, whole.Image(), part.Image(), *placement);
    };
    return (whole.state.isReshaped || !part.state.isReshaped)
           && (isSameStart || fitsSide(Left, partStart, wholeStart, partStart))
           && (isSameEnd || fitsSide(Right, part.EndCut(), part.EndCut(), whole.EndCut()));
}

// After a cut through ink, an "accent" may be a bit of the letter before, unless it was read as a mark by itself.
bool IsAccentInDoubt(const CImageRecognizer& whole, const CImageRecognizer& part)
{
    static const CGraphemeClasses classes{ "U u1", "U: u1:", "U| u1|", "g_s2 g_s3" };
    const GridId letter = classes.GetClass(whole.TopGrapheme());
    if (whole.Target() != part.Target() || whole.ImageStartCut().GetCutKind() != CutKind::ThroughInk
        || GetGridAccentTable().GetBase(letter) != classes.GetClass(part.TopGrapheme()))
        return false;
    const CRecVariant* variant = whole.result.FindGrapheme(letter);
    // With a top quality of 80, an accented reading of the letter clears the doubt at 76, but not
    // at 75.
    return variant == nullptr || variant->quality <= whole.TopQuality() - 5 || !variant->Has(VariantFlag::Accented);
}

using CVariantMask = std::bitset<CCompactRecResult::Capacity>;

// Placement is not looked at here: one accepted part marks every reading of the whole that has a
// row for it, apart from those in a script position.
CVariantMask FindVariantsWith(const CImageRecognizer& part, const CCompactRecResult& result)
{
    const GridId component = GetComponentKey(part);
    CVariantMask found;
    for (int i = 0; i < result.GetCount(); ++i)
        found[i] = !result[i].flags.HasAny(ScriptPositionFlags)
                   && CCompositeTable::Get().Find(result[i].grid, component) != nullptr;
    return found;
}

void Raise(CCompactRecResult& result, CVariantMask raised, int lead)
{
    for (int i = 0; i < result.GetCount(); ++i)
        result[i].quality += raised[i] ? lead : 0;
    // All of them together keep their order, and so does the best one alone.
    const int raisedCount = static_cast<int>(raised.count());
    if (raisedCount > 1 && raisedCount < result.GetCount())
        Vsk::SortByRule(result, [](const CRecVariant& a, const CRecVariant& b) { return a.IsBetterThan(b); });
}

// A part is no rival of the letter that it belongs to: the readings with such a part gain what the best part leads by.
void Promote(CImageRecognizer& whole, std::vector<CImageRecognizer*>& components)
{
    const int quality = whole.TopQuality();
    int best = quality;
    CVariantMask raised;
    for (const CImageSplitter& cut : CVertexRange<CImageSplitter>(whole.Source(), whole.Target())) {
        for (CImageRecognizer& part : cut.Cells()) {
            if (!IsComponent(whole, part))
                continue;
            if (IsUserGrid(whole.TopGrapheme())) {
                // This takes effect at once and leaves the user's grapheme itself unchanged. If
                // that stands at 80, a part at 82 loses 7 and lands at 75, while one at 75 or less
                // keeps its quality.
                part.result.AddToQuality(-std::max(0, part.TopQuality() + UserComponentLag - quality));
                continue;
            }
            if (std::ranges::find(components, &part) == components.end())
                components.push_back(&part);
            // A doubtful accent still costs the part its penalty, but brings the whole no gain.
            if (IsAccentInDoubt(whole, part))
                continue;
            best = std::max(best, part.TopQuality());
            raised |= FindVariantsWith(part, whole.result);
        }
    }
    // If the whole stands at 70 and its best part at 85, the marked readings gain 15. A marked top
    // reading then ends at 85, and the part at 82 once PromoteComposites has taken off
    // ComponentPenalty.
    if (best > quality)
        Raise(whole.result, raised, best - quality);
}

// A sign before a digit and a bullet before a dot mean something, so skipping them costs more.
bool IsMeaningfulPrefix(GridId small, GridId next)
{
    const bool isSymbol = GeometricSymbolGrids().Has(small);
    return ((isSymbol || "' -"_grids.Has(small)) && "01 1 2 3 4 5 6 7 8 9"_grids.Has(next))
           || (isSymbol && ". ,"_grids.Has(next));
}

} // namespace

void PromoteComposites(CImageSplitter& cut)
{
    // A cell can be part of several composites at this cut, so the list holds it once, and the
    // penalty waits until the last comparison is made.
    std::vector<CImageRecognizer*> components;
    for (CImageRecognizer& cell : cut.Cells())
        if (MayBeComposite(cell))
            Promote(cell, components);
    for (CImageRecognizer* component : components)
        component->result.AddToQuality(-ComponentPenalty);
}

void AdjustTransferredArcs(CImageSplitter& cut)
{
    for (CImageRecognizer& cell : cut.Cells()) {
        if (!cell.state.isTransferred)
            continue;
        if (cell.EndCut().IsFinal() && cell.result.HasGraphemeFrom(". , : ;"_grids)) {
            cell.result.AddToQuality(-SkipBeforeFinalMarkPenalty);
            continue;
        }
        int smallQuality = 0;
        int penalty = SkipPenalty;
        for (const CImageRecognizer& small : cut.Cells()) {
            if (small.Image().isSmallPiece) {
                smallQuality = std::max(smallQuality, small.TopQuality());
                penalty = IsMeaningfulPrefix(small.TopGrapheme(), cell.TopGrapheme()) ? PrefixSkipPenalty : penalty;
            }
        }
        // Skipping is charged as if the small piece had been read, plus the penalty: a piece 20
        // short of Perfect takes 21 from the cell, or 30 where it is a meaningful prefix. Without
        // a small piece at this cut nothing changes.
        if (smallQuality > UnreadableQuality)
            cell.result.AddToQuality(smallQuality - penalty - CellQuality::Perfect);
    }
}

} // namespace Kestrel

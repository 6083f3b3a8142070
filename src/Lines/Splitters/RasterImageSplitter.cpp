/*
 * Builds the cells that leave one cut of the line and finds or inserts the cuts at which they end.
 * Cells come from the ink between two cuts, from the same cut of a reference fragment, or from a
 * cell of another line. Proposed ends pass the filters of ProposeCut before they are connected,
 * while ArcToCut skips them so that a fallback can always be attempted. The target lookup relies
 * on the fragment keeping its cuts in order along the line.
 */
#include "Lines/Splitters/RasterImageSplitter.h"

#include "Graphemes/Shapes/NamedGridSets.h"
#include "Lines/Splitters/RasterImageRecognizer.h"

namespace Kestrel {

CRasterImageSplitter::CRasterImageSplitter(CLineBoundsIterator cut, int baseRow, CLineFragment& fragment)
    : CImageSplitter(std::move(cut), baseRow, fragment)
{
    VSK_ASSERT(Cut().Left() <= fragment.EndBound().Left());
}

std::unique_ptr<CImageRecognizer> CRasterImageSplitter::CreateArc(const CImageSplitter& target, CellCheck check)
{
    CMetricImage image = ComputeGraphBounds(Cut(), target.Cut(), BaseLine().row, check);
    // Null when no ink is left between the cuts, so callers have to expect that no cell comes
    // back.
    return image.IsEmpty() ? nullptr : CreateArcWithImage(std::move(image));
}

std::unique_ptr<CImageRecognizer> CRasterImageSplitter::CreateArcWithImage(CMetricImage image)
{
    return std::make_unique<CRasterImageRecognizer>(std::move(image), Fragment(), Cut());
}

std::unique_ptr<CImageRecognizer> CRasterImageSplitter::CreateSpanningArc(const CImageRecognizer& first,
                                                                          const CImageRecognizer& second)
{
    VSK_ASSERT(first.Source() == this && first.Target() == second.Source());
    CMetricImage image = ComputeGraphBounds(Cut(), second.EndCut().Cut(), BaseLine().row, CellCheck::None);
    // Ink that was dropped from the pieces as noise must not come back with the whole.
    const CRect pieces = first.Image().rect | second.Image().rect;
    // The image is cut again only if it sticks out above or below the two pieces. If that changed
    // it, the cell is marked as reshaped, which keeps its confidence from being raised and
    // EndsKnownLetter from relying on it.
    const bool isTrimmed = (image.rect.top < pieces.top || image.rect.bottom > pieces.bottom)
                           && image.Recut(Line().Image().Height(), true);

    std::unique_ptr<CImageRecognizer> cell = CreateArcWithImage(std::move(image));
    cell->state.isReshaped = isTrimmed;
    cell->state.isTransferred = first.state.isTransferred;
    return cell;
}

std::unique_ptr<CImageRecognizer> CRasterImageSplitter::RehomeArc(const CImageRecognizer& cell)
{
    const CLineParams& from = cell.Line().Params();
    const CLineParams& to = Line().Params();
    // Only the origin of the line may differ, because the rectangle is shifted but not scaled. A
    // column 5 in a line that starts at 100 becomes 65 in one that starts at 40.
    VSK_ASSERT(from.scaleShift == to.scaleShift);
    const CMetricImage& image = cell.WorkingImage();
    std::unique_ptr<CImageRecognizer> copy =
        CreateArcWithImage({ image.image,
                             image.rect.Shifted(from.left - to.left, from.top - to.top),
                             image.baseLineOffset,
                             image.xHeight,
                             { .lineGeometry = image.lineGeometry } });
    copy->result = cell.result;
    copy->cacheVariant = cell.cacheVariant;
    copy->layerGlyph = cell.layerGlyph;
    // InheritArcs passes over transferred cells, so this copy is not handed on to another
    // fragment.
    copy->state.isTransferred = true;
    return copy;
}

bool CRasterImageSplitter::HasEquivalentArc(const CGLDArc& arc, const CGLDVertex& target) const
{
    const CRect& rect = static_cast<const CImageRecognizer&>(arc).Image().rect;
    return Cells().Find(
        [&](const CImageRecognizer& cell) { return cell.Target() == &target && cell.Image().rect == rect; });
}

void CRasterImageSplitter::Prepare()
{
    CImageSplitter::Prepare();
    // The next cut has to leave at least one column for the letter.
    windows.RaiseHardLow(Cut().Right() + 1);
}

void CRasterImageSplitter::ProposeCuts()
{
    const CLineFragment* reference = Fragment().Reference();
    if (reference == nullptr || Fragment().IsMemoryExhausted())
        return;
    // Only the cut at the same place matters. Without such a twin nothing is inherited.
    for (const CImageSplitter& twin : reference->Cuts()) {
        if (twin.Cut().Compare(Cut()) != BoundOrder::Same)
            continue;
        InheritArcs(twin);
        // An earlier cut that has absorbed this one holds its cells too.
        for (const CImageSplitter* cut = twin.PreviousCut(); cut != nullptr; cut = cut->PreviousCut())
            if (cut->HasAbsorbed() && cut->LastBound().Right() >= Cut().Left())
                InheritArcs(*cut);
        return;
    }
}

void CRasterImageSplitter::InheritArcs(const CImageSplitter& earlier)
{
    for (const CImageRecognizer& cell : earlier.Cells()) {
        // The start is compared as well, because a cut that has absorbed others holds cells that
        // begin at different places.
        if (!cell.state.isAttached || cell.state.isTransferred || cell.CompareWithCut(*this) != BoundOrder::Same)
            continue;
        CImageSplitter& target = GetVertexAtCut(cell.EndCut().Cut());
        if (HasEquivalentArc(cell, target))
            continue;
        CImageRecognizer& copy = AddArc(cell.CloneFor(Fragment()), target);
        if (const int unknown = copy.result.FindGraphemeIndex(UnknownGrid); unknown >= 0)
            copy.result.RemoveAt(unknown);
        OnArcAdded(copy);
    }
}

bool CRasterImageSplitter::AcceptCell(CImageRecognizer& cell)
{
    const GridId top = cell.TopGrapheme();
    // The windows may have closed since the cell was proposed, so its end is tested again. A
    // reliable cache variant, a user grapheme or a letter ligature is exempt. An end in ink must
    // pass both window tests.
    if (!cell.HasReliableCacheVariant() && !IsUserGrid(top) && !LetterLigatureGrids().Has(top)) {
        const CLineBoundsIterator& end = cell.EndCut().Cut();
        if (!windows.AllowsCleanCut(end.Left()) || (end.CrossesInk() && !windows.AllowsInkCut(end.Left())))
            return false;
    }
    return CImageSplitter::AcceptCell(cell);
}

void CRasterImageSplitter::Absorb(CImageSplitter& other, AbsorbMode mode)
{
    const bool areClean = !CrossesInk() && !other.CrossesInk();
    const bool areSure = GetCutKind() == CutKind::Sure && other.GetCutKind() == CutKind::Sure;
    // Cuts of unlike kinds stay apart, and the call then does nothing, unless the merge is forced.
    if (areClean || areSure || mode == AbsorbMode::ForceMerge)
        CImageSplitter::Absorb(other, mode);
}

void CRasterImageSplitter::ProposeCut(const CLineBoundsIterator& cut)
{
    // A cut may lie on the end of the piece but not beyond it, and it must come after this one.
    const BoundOrder toEnd = cut.Bound().Compare(Fragment().EndBound());
    if ((toEnd != BoundOrder::Before && toEnd != BoundOrder::Same) || Cut().Compare(cut) != BoundOrder::Before)
        return;
    if (!Fragment().Flags().Has(FragmentFlag::RepeatCuts)) {
        CImageRecognizer* known = Cells().Find([&](const CImageRecognizer& cell) {
            return cell.Image().Width() == cut.Left() - Cut().Right()
                   && cell.EndCut().Cut().Compare(cut) == BoundOrder::Same;
        });
        // The cell is already there, perhaps detached after being inherited, so attaching it saves
        // a second reading.
        if (known != nullptr) {
            known->state.isAttached = true;
            return;
        }
    }
    // The two filters concern cuts through ink only; a white gap is connected without them.
    if (!cut.CrossesInk() || !(IsSameJoint(cut) || EndsKnownLetter(cut)))
        Connect(GetVertexAtCut(cut));
}

// Both cuts are alternatives for parting the same two letters.
bool CRasterImageSplitter::IsSameJoint(const CLineBoundsIterator& cut) const
{
    const CCutFinder& finder = Line().CutFinder();
    const auto groupAt = [&](int x) { return finder.Cuts()[finder.FindNearestCut(x)].group; };
    // The cuts must be at most a third of the x-height apart, 8 columns for an x-height of 24. The
    // test for an empty finder has to come before groupAt, which indexes its cuts.
    return CrossesInk() && 3 * (cut.Left() - Cut().Right()) <= XHeight() && !finder.Cuts().empty()
           && groupAt(Cut().Left()) == groupAt(cut.Left());
}

bool CRasterImageSplitter::EndsKnownLetter(const CLineBoundsIterator& cut) const
{
    // A twentieth of the x-height but at least one column: 2 for an x-height of 40, 1 for one of
    // 8.
    const int tolerance = std::max(1, Vsk::RoundDivide(XHeight(), 20));
    return Cells().Find([&](const CImageRecognizer& cell) {
        return !cell.state.isReshaped && cell.HasReliableCacheVariant()
               && cell.EndCut().Cut().Bound().IsNear(cut.Bound(), tolerance);
    });
}

CImageSplitter& CRasterImageSplitter::GetVertexAtCut(const CLineBoundsIterator& cut)
{
    CImageSplitter* next = NextCut();
    for (; next != nullptr; next = next->NextCut()) {
        const BoundOrder order = cut.Compare(next->Cut());
        if (order == BoundOrder::Same)
            return *next;
        // The cuts are in order, so the first one that lies beyond marks the place for the new
        // cut. A null `next` means that the end of the list was reached.
        if (order == BoundOrder::Before)
            break;
    }
    return Fragment().Insert(CreateSplitterOfSameKind(cut), next);
}

CImageRecognizer& CRasterImageSplitter::ArcToCut(const CLineBoundsIterator& cut)
{
    VSK_ASSERT(Cut().Compare(cut) == BoundOrder::Before);
    CImageSplitter& target = GetVertexAtCut(cut);
    return AddArc(CreateArc(target, CellCheck::None), target);
}

CGLDArc* CRasterImageSplitter::CreateFallbackArcTo(int column)
{
    if (Fragment().IsMemoryExhausted() && Fragment().IsFinished())
        return nullptr;
    const CRLEBound& end = Fragment().EndBound();
    column = std::max(column, Cut().Left());
    // A column at or past the nearer edge of the end bound would leave no room for a further cut,
    // so the arc then runs to the end of the piece.
    return &ArcToCut(column < std::min(end.Left(), end.Right()) ? CutAtColumn(column) : CutAtPieceEnd());
}

std::span<const CGap> CRasterImageSplitter::GapsAhead() const
{
    // Leaves out the cut's own gap and includes the last one: from gap 2 with last gap 5 it gives
    // gaps 3, 4 and 5. The cut's gap index must not exceed the last gap, or the count would be
    // negative.
    return std::span(Line().Gaps()).subspan(Cut().GapIndex() + 1, Fragment().Piece().lastGap - Cut().GapIndex());
}

CLineBoundsIterator CRasterImageSplitter::CutAtGap(int gapIndex) const
{
    // Moves a copy, so this cut itself stays where it is; the two methods below do the same.
    CLineBoundsIterator cut = Cut();
    cut.MoveTo(gapIndex);
    return cut;
}

CLineBoundsIterator CRasterImageSplitter::CutAtColumn(int column) const
{
    CLineBoundsIterator cut = Cut();
    cut.SeekNext(column);
    return cut;
}

CLineBoundsIterator CRasterImageSplitter::CutAtPieceEnd() const
{
    CLineBoundsIterator cut = Cut();
    cut.SeekTo(Fragment().EndBound());
    return cut;
}

} // namespace Kestrel

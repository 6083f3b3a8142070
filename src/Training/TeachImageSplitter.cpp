/*
 * Lets a person decide how the line is cut and read while training is on. At each cut, DevelopArcs
 * gathers the cells that start there and, if they leave doubt, asks; the answer leaves one cell
 * open and rejects the others before the base class goes on. Each answered cut keeps the cache
 * step from before its answer in stamp_. That stamp marks the cut as answered, makes AcceptCell
 * agree to the chosen cell, and tells OnRollback how far to take the cache back.
 */
#include "Training/TeachImageSplitter.h"

#include "Lines/Splitters/RasterImageRecognizer.h"
#include "Patterns/Cache/Cache.h"
#include "Platform/Vsk/Current.h"
#include "Training/CandidateRules.h"
#include "Training/TeacherInformation.h"
#include "Training/TrainingManager.h"

#include <algorithm>

namespace Kestrel {

CTeachImageSplitter::CTeachImageSplitter(CLineBoundsIterator cut, int baseRow, CLineFragment& fragment,
                                         CTrainingManager& manager)
    : CTextSplitter(std::move(cut), baseRow, fragment, UprightCuts), manager_(manager)
{
}

std::unique_ptr<CRasterImageSplitter> CTeachImageSplitter::CreateSplitterOfSameKind(CLineBoundsIterator cut) const
{
    // Cuts made from this one share its manager. CanGoBack depends on the kind too, as it walks
    // the fragment's vertices as objects of this class.
    return std::make_unique<CTeachImageSplitter>(std::move(cut), BaseLine().row, Fragment(), manager_);
}

int CTeachImageSplitter::DevelopArcs()
{
    // This comes before the candidates are collected, or the person could be shown a reading whose
    // pattern no longer exists.
    ForgetUndonePatterns();
    if (manager_.IsTraining()) {
        if (const std::vector<const CImageRecognizer*> candidates = CollectCandidates(); IsTrainingNeeded(candidates))
            Ask(candidates);
    }
    return CTextSplitter::DevelopArcs();
}

bool CTeachImageSplitter::AcceptCell(CImageRecognizer& cell)
{
    // An answer has rejected all cells but one.
    return stamp_ || CTextSplitter::AcceptCell(cell);
}

bool CTeachImageSplitter::OnRollback(CGLDVertex& origin)
{
    CTextSplitter::OnRollback(origin);
    // The earlier answer rejected all cells but one, so they must be opened before the question
    // can be put again.
    for (CImageRecognizer& cell : Cells())
        cell.Reopen();
    // The stamp is cleared as it is taken, so this cut no longer counts as answered. The result is
    // true at a cut whose answer was undone and at the first cut of all.
    const std::optional<int> stamp = std::exchange(stamp_, std::nullopt);
    if (stamp)
        Vsk::Current<CCache>().RollBack(*stamp);
    return stamp || !Previous();
}

// After a step back, cells may still hold the readings of a pattern that was taken back with it.
void CTeachImageSplitter::ForgetUndonePatterns()
{
    const auto isUndone = [](const CRecVariant& variant) {
        const CCachePatternLabels& labels = Vsk::Current<CCache>().GetLabels(variant.cache.patternId);
        return variant.Has(VariantFlag::Cache)
               && std::ranges::find(labels, variant.grid, &CCachePatternLabel::grid) == labels.end();
    };
    // The replacement is added at the end and the stale cell released afterwards, as it is the
    // source of the copy. Counting down keeps the indexes still to come valid and never reaches
    // the new cells.
    for (int index = ArcCount() - 1; index >= 0; --index) {
        if (const CImageRecognizer& stale = Cells()[index]; isUndone(stale.cacheVariant)) {
            // The state is carried over because a fresh reading would lose marks such as
            // isReshaped, which weigh in the choice of the best candidate.
            AddReadCell(CSelectedCell::Of(stale)).state = stale.state;
            ReleaseArc(index);
        }
    }
}

std::vector<const CImageRecognizer*> CTeachImageSplitter::CollectCandidates()
{
    std::vector<const CImageRecognizer*> candidates;
    for (CImageRecognizer& cell : Cells())
        if (cell.IsOpen() && AcceptCell(cell))
            candidates.push_back(&cell);
        else
            cell.Reject();
    return candidates;
}

void CTeachImageSplitter::Ask(CCandidates candidates)
{
    CTeacherInformation teacher(*this, candidates, ChooseBestCandidate(candidates), manager_.LastStyles(),
                                manager_.Host());
    const bool canGoBack = CanGoBack();
    switch (manager_.Train(teacher, canGoBack)) {
    case TrainingAnswer::Train:
        return Apply(teacher.Selection(), teacher.GetLabel());
    // Skipping settles the cut just as teaching does, with the same selection but an empty label.
    // After a stop no stamp is set, so the cells are judged in the usual way.
    case TrainingAnswer::Skip:
        return Apply(teacher.Selection(), {});
    case TrainingAnswer::Back:
        VSK_ASSERT(canGoBack);
        Rollback();
    case TrainingAnswer::StopAndSave:
    case TrainingAnswer::StopAndDiscard:
        return;
    }
    VSK_FAIL();
}

// The cache records its changes for as long as the graph grows, so any earlier answer in it can be undone.
bool CTeachImageSplitter::CanGoBack() const
{
    for (const CTeachImageSplitter& cut : CVertexRange<CTeachImageSplitter>(Fragment().FirstVertex()))
        if (cut.stamp_)
            return true;
    return false;
}

void CTeachImageSplitter::Apply(const CSelectedCell& selection, const CCachePatternLabel& label)
{
    // The step must be read before the label is applied at the end, or a step back would leave the
    // taught pattern in the cache.
    stamp_ = Vsk::Current<CCache>().GetStep();
    CImageRecognizer* chosen = Cells().Find([&](const CImageRecognizer& cell) {
        // A cell that was named before a step back must not keep that name.
        const bool isNamed = !cell.result.empty() && cell.result[0].Has(VariantFlag::Trained);
        // The rectangle alone is not enough: the same area can hold different ink when it was cut
        // out differently.
        return cell.Target() == selection.end && cell.Image().rect == selection.image.rect
               && cell.Image().image == selection.image.image && !isNamed;
    });
    if (!chosen)
        chosen = &AddReadCell(selection);
    // Rejecting all and reopening one leaves exactly the chosen cell open, whether it was found or
    // just added.
    for (CImageRecognizer& cell : Cells())
        cell.Reject();
    chosen->Reopen();
    static_cast<CRasterImageRecognizer*>(chosen)->ApplyTrainedLabel(label);
}

std::optional<CSelectedCell> CTeachImageSplitter::Select(const CRect& rect)
{
    const CRLEBound& pieceEnd = Fragment().EndBound();
    if (rect.IsEmpty() || rect.right <= Cut().Right() || rect.left >= pieceEnd.Left())
        return {};
    // With this cut's right side at 40 and the piece ending at 200, a rectangle from 30 to 90
    // starts at this cut, while one from 60 to 250 starts at the cut for column 60 and ends with
    // the piece.
    const CLineBoundsIterator start = rect.left > Cut().Right() ? CutAtColumn(rect.left) : Cut();
    CLineBoundsIterator end = CutAtColumn(std::min(rect.right, pieceEnd.Left()));
    if (rect.right >= pieceEnd.Left() || end.Bound().Compare(pieceEnd) != BoundOrder::Before)
        end = CutAtPieceEnd();
    if (start.Compare(end) != BoundOrder::Before || Cut().Compare(end) != BoundOrder::Before)
        return {};

    CMetricImage image = ComputeGraphBounds(start, end, BaseLine().row, CellCheck::None);
    // Page rows become rows of the image, held within it: for an image 30 high whose top is 100,
    // row 90 becomes 0, 120 becomes 20 and 150 becomes 30.
    const auto toRow = [&](int y) { return std::clamp(y - image.rect.top, 0, image.Height()); };
    image.CropToRows(toRow(rect.top), toRow(rect.bottom));
    if (image.IsEmpty())
        return {};
    return CSelectedCell{ std::move(image), &GetVertexAtCut(end) };
}

std::unique_ptr<CImageRecognizer> CTeachImageSplitter::Read(const CSelectedCell& selection)
{
    AddReadCell(selection);
    // The cell joins the graph only to be read. It was added last, so releasing the last arc takes
    // it out again and hands it to the caller.
    return std::unique_ptr<CImageRecognizer>(static_cast<CImageRecognizer*>(ReleaseArc(ArcCount() - 1).release()));
}

CImageRecognizer& CTeachImageSplitter::AddReadCell(const CSelectedCell& selection)
{
    // The arc runs from this cut to the selection's end, which must not be null, even if the
    // selected image begins further right.
    CImageRecognizer& cell = AddArc(CreateArcWithImage(selection.image), *selection.end);
    cell.CompleteResult();
    // Unlike Recognize, this adds no reshaped cells beside it.
    cell.ContinueRecognition();
    return cell;
}

} // namespace Kestrel

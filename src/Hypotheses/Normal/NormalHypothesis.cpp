/*
 * Turns a run of pieces into a path of words. ReadPieces cuts and recognizes the pieces and
 * strings their cuts into one row, cuts_, whose indices serve as the common coordinates of the
 * word graph, the segmented words and the chosen path. Recognize then derives a space threshold
 * from that row, builds the graph from its first cut and has ChoosePath fill words_.
 * AdvanceLeftContext settles how many pieces the path really covers, and FillEstimate sums up the
 * result. The cuts belong to the pieces in fragments_, so these must outlive everything that
 * points to them.
 */
#include "Hypotheses/Normal/NormalHypothesis.h"

#include "Context/Analyzer/ContextAnalyzer.h"
#include "Context/Models/Model.h"
#include "Graphemes/Languages/ActiveParams.h"
#include "Hypotheses/Normal/SpaceThresholdSearch.h"
#include "Hypotheses/Normal/WordSplitter.h"
#include "Lines/Spaces/SpaceThresholdFinder.h"
#include "Lines/Splitters/RasterLineFragment.h"
#include "Platform/Vsk/Current.h"

namespace Kestrel {

namespace {

// No further piece is joined to so many cuts.
constexpr std::size_t MaxCuts = 100;

// Weighs the doubtful gaps of the row against the widest gap that is surely between letters. Sure
// spaces need no threshold and are left out.
int FindThresholdAmong(std::span<CImageSplitter* const> cuts)
{
    std::vector<int> candidateWidths;
    int widestLetterGap = 0;
    for (const CImageSplitter* cut : cuts) {
        // The outermost gaps of the line and the two ends of the row do not lie between letters:
        // of 10 gaps, only those numbered 1 to 8 can count.
        const int gapIndex = cut->Cut().GapIndex();
        const bool isInner = cut->Previous() != nullptr && !cut->IsFinal() && gapIndex > 0
                             && gapIndex + 1 < std::ssize(cut->Line().Gaps());
        if (cut->space.isSure)
            continue;
        if (cut->space.isPossible)
            candidateWidths.push_back(cut->PreparedGapWidth());
        else if (isInner && cut->GetCutKind() == CutKind::Clean)
            widestLetterGap = std::max(widestLetterGap, cut->PreparedGapWidth());
    }
    return FindSpaceThreshold(candidateWidths, widestLetterGap);
}

} // namespace

// An IPageContext must be current here, since its analyzer is kept by reference for the life of
// the hypothesis.
CNormalHypothesis::CNormalHypothesis(const CHypothesisInput& input, FragmentFlags flags,
                                     const CNormalHypothesis* source)
    : CFragmentHypothesis(input), analyzer_(Vsk::Current<IPageContext>().Analyzer()), flags_(flags), source_(source)
{
    estimate.flags.Set(PieceSlant() != 0 ? EstimateFlag::ReadSlanted : EstimateFlag::ReadUpright);
}

CNormalHypothesis::~CNormalHypothesis()
{
    ReleaseGraphs();
}

// Goes from users to owners: the path and the graph go before the cuts, and the pieces that own
// the cuts go last. FirstFragment and LastFragment must not be called afterwards, as they index
// the emptied list.
void CNormalHypothesis::ReleaseGraphs()
{
    words_.clear();
    Clear();
    unspacedWords_.clear();
    cuts_.clear();
    fragments_.clear();
}

void CNormalHypothesis::Recognize()
{
    CFragmentHypothesis::Recognize();
    ReadPieces();
    source_ = nullptr;
    // Fewer than two cuts enclose no cell; words_ then stays empty, and AdvanceLeftContext treats
    // the run as a piece without text.
    if (cuts_.size() >= 2) {
        spaceThreshold_ = FindThresholdAmong(cuts_);
        SegmentUnspacedText();
        Start(std::make_unique<CWordSplitter>(*this, 0));
        ChoosePath();
    }
    // The order matters: FillEstimate looks at the text type in the left context, which this call
    // may move back to an earlier piece.
    AdvanceLeftContext();
    FillEstimate();
}

// The next piece is read only while the last one may end in half a word.
void CNormalHypothesis::ReadPieces()
{
    for (const CFragmentImageInfo& piece : Pieces()) {
        // The count before the increment is the index of this piece, and finds the same piece in
        // the source, which may have read fewer of them.
        const std::size_t index = coveredCount++;
        const bool hasSource = source_ != nullptr && index < source_->fragments_.size();
        CLineFragment& fragment = *fragments_.emplace_back(
            CreateFragment(leftContext, piece, flags_, hasSource ? source_->fragments_[index].get() : nullptr));
        fragment.Split();

        const bool mayGoOn = piece.joins.joinsNext || IsRightToLeft();
        const CLineEndTest end = mayGoOn ? fragment.FindLineEndHyphen() : CLineEndTest();
        const bool mayBeHyphenated = end.mayBeHyphen && analyzer_.IsDictionaryEnabled();
        // The last piece on offer goes on in one that was not offered, so the hyphen alone must
        // tell whether its final word is whole. AdvanceLeftContext uses the answer.
        if (mayBeHyphenated && coveredCount == OfferedCount() && piece.joins.joinsNext && !piece.joins.isEndOfBlock)
            leftContext.isPieceComplete = !end.EndsInHalfWord();
        AppendFragment(fragment);
        // Without a dictionary no hyphen can be confirmed, so the run then ends after its first
        // piece.
        if (!mayBeHyphenated || cuts_.size() >= MaxCuts)
            break;
    }
}

void CNormalHypothesis::AppendFragment(CLineFragment& fragment)
{
    // Set even for an empty piece, because the next piece is created from this context.
    leftContext.position = fragment.Position();
    if (fragment.IsEmpty())
        return;
    auto place = cuts_.end();
    if (!cuts_.empty()) {
        // The new piece is already in the list, so the one before it is last but one.
        CLineFragment& previous = *fragments_[fragments_.size() - 2];
        if (IsRightToLeft()) {
            fragment.LinkToNextFragment(*previous.FirstCut());
            place = cuts_.begin();
        } else {
            previous.LinkToNextFragment(*fragment.FirstCut());
        }
    }
    // Stepping past each inserted cut keeps the piece's own order. With A B in the row and a new
    // piece C D, the result is A B C D, or C D A B in right-to-left text.
    for (CImageSplitter& cut : fragment.Cuts())
        place = cuts_.insert(place, &cut) + 1;
    // All cuts are renumbered, since an insertion at the front shifts the old ones;
    // FindNextWordStart relies on the number being the index in cuts_.
    for (std::size_t i = 0; i < cuts_.size(); ++i)
        cuts_[i]->number = static_cast<int>(i);
    RefineSpaceThresholds(fragment);
}

// Now that the letters are known, their gaps may show spaces that the line's own thresholds have missed.
void CNormalHypothesis::RefineSpaceThresholds(CLineFragment& fragment) const
{
    const TextTypes type = fragment.GetTextType();
    const bool isGothic = type.Has(TextType::Gothic);
    if (fragment.Path().empty() || type.Has(TextType::FixedPitch) || (type.HasAny(SpecialTextTypes) && !isGothic))
        return;
    std::vector<int> gapWidths;
    int cellsWidth = 0;
    for (const CImageRecognizer* cell : fragment.Path()) {
        gapWidths.push_back(cell->EndCut().GetGapWidth());
        cellsWidth += cell->Image().Width();
    }
    // The gap after the last cell leads out of the piece and says nothing about its spaces. The
    // path is not empty here, so there is one to remove.
    gapWidths.pop_back();
    CSpaceThresholdFinder finder(fragment.Line(), type, leftContext.MeasuredHeights().GetEstablishedHeight(), gapWidths,
                                 cellsWidth);
    const std::optional<CSpaceThresholds> found = finder.Find();
    if (!found)
        return;
    // Where no gap is surely a space, the lower threshold counts only if the strokes were made thinner or thicker.
    const bool hasSureSpaces = found->upper != CSpaceThresholds::NoSpace;
    const bool usesLower = hasSureSpaces || fragment.Line().Params().strokeOffset != 0;
    if (!usesLower && !isGothic)
        return;
    const int lower = fragment.LowerSpaceThreshold();
    // Thresholds are only ever lowered: with 12 in force, a found 9 replaces it and a found 15
    // does not. Gothic text also passes a value of its own, the upper threshold if there are sure
    // spaces, else the lower.
    fragment.RecomputeSpaces(std::min(fragment.UpperSpaceThreshold(), found->upper),
                             usesLower ? std::min(lower, found->lower) : lower,
                             isGothic ? std::optional(hasSureSpaces ? found->upper : found->lower) : std::nullopt);
}

void CNormalHypothesis::SegmentUnspacedText()
{
    const CLanguageSwitches& languages = CurrentParams().languages;
    if ((languages.thai || languages.cjk) && !IsRightToLeft()) {
        unspacedWords_ = SegmentIntoWords(cuts_, analyzer_);
        // Words of spaced scripts are dropped and take the ordinary way through the gaps. The rest
        // keep their order, which the binary search in FindNextWordStart needs.
        std::erase_if(unspacedWords_, [](const CSegmentedWord& word) { return !word.isUnspaced; });
    }
}

const CSegmentedWord* CNormalHypothesis::FindWordStart(int cut) const
{
    const auto found = std::ranges::find(unspacedWords_, cut, &CSegmentedWord::startCut);
    return found != unspacedWords_.end() ? &*found : nullptr;
}

const CImageSplitter* CNormalHypothesis::FindNextWordStart(const CImageSplitter& cut) const
{
    // A word that starts at the cut itself counts: with starts at 4 and 9, cut 4 gives 4, cut 5
    // gives 9 and cut 10 gives null.
    const auto found = std::ranges::lower_bound(unspacedWords_, cut.number, {}, &CSegmentedWord::startCut);
    return found != unspacedWords_.end() ? cuts_[found->startCut] : nullptr;
}

void CNormalHypothesis::AdvanceLeftContext()
{
    if (words_.empty()) {
        // A run without words still covers its first piece, so the reading always advances; the
        // pieces after it stay uncovered.
        coveredCount = 1;
        leftContext.position = FirstFragment().Position();
        leftContext.FinishPieces(0, true);
        return;
    }
    const CContextFragment& last = *words_.back();
    // A forced start at the edge of the path means that no word was read across the line break. In
    // right-to-left text that edge is the start of the path, since the later piece stands first in
    // the row.
    const bool isJoinRefused = (IsRightToLeft() ? words_.front()->Start() : last.End()).isForcedStart;
    // The cut before the word's end is taken because the end itself may already belong to the next
    // piece.
    const CLineFragment& endFragment = cuts_[last.endCut - 1]->Fragment();
    if (isJoinRefused) {
        const auto found = std::ranges::find(fragments_, &endFragment, &std::unique_ptr<CLineFragment>::get);
        // Pieces beyond the break are given back: a path that ends in the first piece, index 0,
        // covers one.
        coveredCount = static_cast<int>(found - fragments_.begin()) + 1;
    }
    leftContext.position = endFragment.Position();
    for (const CContextFragment* word : words_)
        leftContext.AddWord(*word);
    // LastFragment depends on coveredCount, so this test must come after the count has been
    // corrected. Closing punctuation completes the word even where a hyphen was suspected.
    const bool isWordComplete = (leftContext.isPieceComplete && !isJoinRefused)
                                || last.Best().model->Is(ModelClass::PunctString)
                                || !LastFragment().FindLineEndHyphen().EndsInHalfWord();
    leftContext.FinishPieces(coveredCount, isWordComplete);
}

void CNormalHypothesis::CountFragment(const CStepOutcome& outcome)
{
    CFragmentHypothesis::CountFragment(outcome);
    // A reading without known letters reports its slant with no letter count, rather than a count
    // that means nothing.
    leftContext.AddWinner(PieceSlant(),
                          estimate.HasKnownLetters() ? std::optional(estimate.letterCount) : std::nullopt);
}

} // namespace Kestrel

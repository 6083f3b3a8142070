/*
 * Gathers single-piece readings of the first stage, reads their pieces again and replaces the text
 * where the second reading wins. AddCandidate collects them; Run takes them in order, with
 * PrepareCandidate setting block and flags, and AddHypothesis matches each winner to the
 * candidates from current_ on. New readings are only stored at first: the text is rewritten after
 * the reading is over, from the last candidate to the first.
 */
#include "Hypotheses/SecondStageRecognizer.h"

#include "Context/Analyzer/ContextAnalyzer.h"
#include "Hypotheses/Comparison/HypothesisComparator.h"
#include "Hypotheses/Learning.h"
#include "Hypotheses/Normal/NormalHypothesis.h"
#include "Lines/Kinds/MultiFragmentLine.h"
#include "Patterns/Cache/Cache.h"

namespace Kestrel {

struct CSecondStageRecognizer::CCandidate {
    // The piece as a line of its own.
    Vsk::CPtr<CLine> line;
    CLineJoins joins;
    // Without its graphs.
    std::unique_ptr<CNormalHypothesis> firstReading;
    // Under which the line agreement settled the first reading.
    std::optional<CWordContext> context;
    bool isGluedToNext = false;
    RecognizerFlags flags;
    // Its own, and those of the next candidates when they were read as one word with it.
    std::vector<WrittenWordsId> oldWords;
    // Stays empty where the first reading stands; when several candidates were joined, the first
    // of them holds the result.
    CReadingList newReadings{};
};

namespace {

constexpr std::size_t MaxCandidates = 201;
// On a good page, one candidate is read for so many pieces, and a few more.
constexpr int PiecesPerCandidate = 10;
constexpr int ExtraCandidates = 5;

// The piece as it was before a hypothesis sheared it or changed its strokes.
CFragmentImageInfo FindOriginalPiece(CFragmentImageInfo piece)
{
    while (piece.line->GetSlant() != 0 || piece.line->Params().strokeOffset != 0) {
        const auto* derived = dynamic_cast<const CDerivedLine*>(piece.line.get());
        if (derived == nullptr)
            break;
        piece = CFragmentImageInfo(derived->Source());
    }
    return piece;
}

} // namespace

CSecondStageRecognizer::CSecondStageRecognizer(ITextWriter& writer, const CLeftContext& mainContext)
    : CTextRecognizer(RecognizerFlag::SecondStage), writer_(writer), mainContext_(mainContext)
{
}

// Defined here because destroying the candidates needs their complete type.
CSecondStageRecognizer::~CSecondStageRecognizer() = default;

void CSecondStageRecognizer::AddCandidate(std::unique_ptr<CNormalHypothesis> reading, WrittenWordsId words,
                                          RecognizerFlags flags)
{
    const CLineFragment& fragment = reading->FirstFragment();
    if (candidates_.size() >= MaxCandidates || reading->CoveredCount() != 1 || fragment.Piece().isTrivial
        || reading->Words().empty())
        return;
    const CFragmentImageInfo piece = FindOriginalPiece(fragment.Info());
    const TextTypes extraTypes = reading->Flags().Has(FragmentFlag::Gothic) ? TextType::Gothic : TextTypes();
    const Vsk::CPtr<CLine> line = Vsk::MakeObject<CMultiFragmentLine>(piece, extraTypes);
    if (!line->Initialize() || line->Pieces().size() != 1)
        return;
    const CContextFragment& lastWord = *reading->Words().back();
    CCandidate candidate{ .line = line,
                          .joins = fragment.Info().joins,
                          .firstReading = nullptr,
                          .context = lastWord.Context(),
                          .isGluedToNext = lastWord.IsGluedToNext(),
                          .flags = flags.Without(RecognizerFlag::FullReading) | RecognizerFlag::SecondStage,
                          .oldWords = { words } };
    // Comes after the context and the glue mark have been taken from lastWord, which belongs to
    // the reading. Its estimate and initial left context are still needed in the second stage.
    reading->ReleaseGraphs();
    candidate.firstReading = std::move(reading);
    candidates_.push_back(std::move(candidate));
}

int CSecondStageRecognizer::GetRemainingWork() const
{
    const int count = static_cast<int>(candidates_.size());
    const int allowance = isGoodPage_ ? mainContext_.piecesRead / PiecesPerCandidate + ExtraCandidates : count;
    // On a good page with 200 pieces read, the allowance is 25. If earlier runs used 22 and 8
    // candidates wait, 3 remain, less those already done in this run.
    return std::max(0, std::min(count, allowance - finishedWork_) - runWork_);
}

void CSecondStageRecognizer::Run(bool isGoodPage)
{
    if (candidates_.empty())
        return;
    IPageContext& page = Vsk::Current<IPageContext>();
    isGoodPage_ = isGoodPage;
    page.PrepareSecondStage();
    current_ = 0;
    currentBlock_ = {};
    SetLeftContext(candidates_.front().firstReading->InitialLeftContext());

    // Fixed before the loop, since each pass raises runWork_: asked again each time, 6 pieces
    // would end after 3.
    const int count = GetRemainingWork();
    for (int index = 0; index < count; ++index) {
        PrepareCandidate(index);
        const CCandidate& candidate = candidates_[index];
        Recognize(candidate.line, candidate.joins);
        ++runWork_;
        if (!page.ReportSecondStageProgress(*candidate.line))
            break;
    }
    // The last candidate may still be waiting for a second half, also when the loop was left
    // early.
    RecognizeFragments();

    for (auto candidate = candidates_.rbegin(); candidate != candidates_.rend(); ++candidate) {
        if (!candidate->newReadings.empty()) {
            // What is written of a letter depends on the parameters and the user patterns of its own block.
            TurnTo(*candidate->line);
            writer_.RewriteLines(candidate->newReadings, candidate->oldWords);
        }
    }
    candidates_.clear();
    finishedWork_ += std::exchange(runWork_, 0);
}

// The candidate before it waits only if the two may be the halves of a word, which may lie in two blocks.
void CSecondStageRecognizer::PrepareCandidate(int index)
{
    IPageContext& page = Vsk::Current<IPageContext>();
    const CCandidate& candidate = candidates_[index];
    const CLineParams& line = candidate.line->Params();
    const CCandidate* previous = index > 0 ? &candidates_[index - 1] : nullptr;
    const bool continues = previous != nullptr && previous->joins.joinsNext && !previous->joins.isEndOfBlock
                           && candidate.joins.joinsPrevious
                           && line.lineNumber == previous->line->Params().lineNumber + 1;
    // Pieces that wait are read here, while the block and the flags that were set for them still
    // hold.
    if (!continues)
        RecognizeFragments();
    // Has to be read before TurnTo, which may bring other languages. Pieces whose directions
    // differ are not joined.
    const bool wasRightToLeft = page.Analyzer().IsRightToLeft();
    TurnTo(*candidate.line);
    if (page.Analyzer().IsRightToLeft() != wasRightToLeft)
        RecognizeFragments();
    SetFlags(candidate.flags);
}

void CSecondStageRecognizer::TurnTo(const CLine& line)
{
    const int block = line.Params().block;
    if (std::exchange(currentBlock_, block) != block)
        Vsk::Current<IPageContext>().SetupBlock(block);
}

std::optional<CWordContext> CSecondStageRecognizer::GetReference() const
{
    return candidates_[current_].context;
}

bool CSecondStageRecognizer::AddHypothesis(std::unique_ptr<CFragmentHypothesis> winner)
{
    const int covered = winner->CoveredCount();
    const CCandidate& candidate = candidates_[current_];
    // A reading that joins several pieces wins without comparison, as no single first reading
    // matches it; a lone one must be strictly better.
    if (covered > 1 || CompareEstimates(*winner, *candidate.firstReading) > 0)
        ApplyReadings(TakeReadings(std::move(winner)), covered);
    else if (CCache* cache = Vsk::FindCurrent<CCache>())
        cache->Trim();
    // Moves on even if the first reading was kept, so that current_ stays in step with the pieces
    // that were read.
    current_ += covered;
    if (current_ < std::ssize(candidates_))
        SetLeftContext(candidates_[current_].firstReading->InitialLeftContext());
    return true;
}

void CSecondStageRecognizer::ApplyReadings(CReadingList readings, int candidateCount)
{
    const std::span<CCandidate> covered = std::span(candidates_).subspan(current_, candidateCount);
    for (const auto& reading : readings)
        TeachUserPatterns(*reading);
    SettleLine(readings, covered.back().context);
    for (const auto& reading : readings)
        if (!Flags().Has(RecognizerFlag::NoSpellerCache))
            FeedSpellerCache(*reading);
    // The last word of the first reading was glued to what follows; the new last word takes that
    // over, unless later pieces were joined to this one.
    if (candidateCount == 1 && covered.front().isGluedToNext && !readings.back()->Words().empty())
        readings.back()->Words().back()->SetSpaceAfter(false);
    // If two candidates with the words 11 and 12 were joined, the first ends up with both, and Run
    // replaces them in one go.
    for (const CCandidate& joined : covered.subspan(1))
        covered.front().oldWords.push_back(joined.oldWords.front());
    covered.front().newReadings = std::move(readings);
}

void CSecondStageRecognizer::SaveState()
{
    CTextRecognizer::SaveState();
    // Leaves an empty list for the work in between. There is room for one saved list, so a second
    // save before RestoreState would overwrite it.
    savedCandidates_ = std::exchange(candidates_, {});
}

void CSecondStageRecognizer::RestoreState()
{
    CTextRecognizer::RestoreState();
    // Whatever was gathered since SaveState is dropped.
    candidates_ = std::exchange(savedCandidates_, {});
}

void CSecondStageRecognizer::Reset()
{
    CTextRecognizer::Reset();
    candidates_.clear();
}

} // namespace Kestrel

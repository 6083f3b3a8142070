/*
 * Each line is cut into pieces, which queue until it is clear what they may be read with. A step
 * reads from the front of the queue, keeps the winner's left context for the next step, removes
 * the pieces that the winner covers and hands it to AddHypothesis, whose false ends the reading.
 * Left-to-right pieces wait in `pending`, right-to-left ones in `deferred` until another line
 * comes, so the caller has to finish with RecognizeFragments.
 */
#include "Hypotheses/TextRecognizer.h"

#include "Context/Analyzer/ContextAnalyzer.h"
#include "Hypotheses/Driver/FragmentRecognition.h"

namespace Kestrel {

namespace {

const Vsk::CCacheSetup<bool> DontPerformFragmentsRecognition("Kestrel\\Control", "DontPerformFragmentsRecognition",
                                                             false);

// A word is not carried over between lines that differ in these.
constexpr TextTypes LineKindTypes =
    SpecialTextTypes.Without(TextType::Gothic)
    | TextTypes{ TextType::Italic, TextType::TableCell, TextType::RuledText, TextType::NoSpacingRules };

CContextAnalyzer& Analyzer()
{
    return Vsk::Current<IPageContext>().Analyzer();
}

int PieceCount(const CLine& line)
{
    return static_cast<int>(line.Pieces().size());
}

} // namespace

CBlockLanguagesScope::CBlockLanguagesScope(const CLine& line)
    : outerLanguages_(Analyzer().ActiveLanguages()), exceptionsAtStart_(std::uncaught_exceptions())
{
    Vsk::Current<IPageContext>().ActivateBlockLanguages(line.Params().block);
}

// Restoring may throw, hence noexcept(false), and a throw while another exception unwinds would
// end the program. The count is compared with that at the start, not with 0, so a scope opened
// during unwinding still restores.
CBlockLanguagesScope::~CBlockLanguagesScope() noexcept(false)
{
    if (std::uncaught_exceptions() == exceptionsAtStart_ && Analyzer().ActiveLanguages() != outerLanguages_)
        Vsk::Current<IPageContext>().ActivateLanguages(outerLanguages_);
}

CTextRecognizer::CTextRecognizer(RecognizerFlags flags, const CLeftContext& leftContext)
    : flags_(flags), state_{ leftContext, {}, {} }
{
}

bool CTextRecognizer::Recognize(const Vsk::CPtr<CLine>& line, CLineJoins joins)
{
    if (DontPerformFragmentsRecognition.Get())
        return true;
    const bool isRightToLeft = Analyzer().IsRightToLeft();
    // What waits of a block that was read the other way cannot go on in this line.
    if (!(isRightToLeft ? state_.pending : state_.deferred).empty())
        RecognizeFragments();
    return isRightToLeft ? RecognizeRightToLeft(line, joins) : RecognizeLeftToRight(line, joins);
}

bool CTextRecognizer::RecognizeLeftToRight(const Vsk::CPtr<CLine>& line, CLineJoins joins)
{
    for (int index = 0; index < PieceCount(*line); ++index) {
        CFragmentImageInfo piece(line, index, joins);
        // A step may cover only part of the queue, so the piece is tested again after each one; at
        // the latest it enters an empty queue.
        while (!state_.pending.empty() && !MayJoinPending(piece))
            if (!RecognizeStep())
                return false;
        state_.pending.push_back(std::move(piece));
    }
    return !joins.isEndOfBlock || RecognizePending();
}

// Needs a piece in the queue. The XOR leaves the types that only one line has: italic before
// upright text keeps the words apart, a difference in Gothic alone does not.
bool CTextRecognizer::MayJoinPending(const CFragmentImageInfo& piece) const
{
    const CFragmentImageInfo& last = state_.pending.back();
    const CLineParams& before = last.line->Params();
    const CLineParams& after = piece.line->Params();
    return piece.joins.joinsPrevious && last.joins.joinsNext && !last.joins.isEndOfBlock
           && std::ssize(state_.pending) < CFragmentRecognition::MaxPieces
           && before.lineNumber == after.previousLineNumber && !(before.textType ^ after.textType).HasAny(LineKindTypes)
           && Analyzer().IsDictionaryEnabled();
}

// A line's pieces are still read from its left end. That is where its text ends, so they wait for the next line,
// whose rightmost piece may finish the word.
bool CTextRecognizer::RecognizeRightToLeft(const Vsk::CPtr<CLine>& line, CLineJoins joins)
{
    int count = PieceCount(*line);
    if (count == 0)
        return true;
    if (const std::vector<CFragmentImageInfo> earlier = std::exchange(state_.deferred, {}); !earlier.empty()) {
        VSK_ASSERT(state_.pending.empty());
        // Piece 0 is the left end, where the earlier line's text stops; `count - 1` is the right
        // end, where this one starts. If the winner covers both, a line of 3 pieces defers only 2.
        // If it covers one, the other leaves `pending` below and is deferred with the rest.
        state_.pending = { earlier.front(), CFragmentImageInfo(line, count - 1, joins) };
        if (!RecognizeStep())
            return false;
        count -= state_.pending.empty() ? 1 : 0;
        for (const CFragmentImageInfo& piece : std::span(earlier).subspan(1)) {
            state_.pending = { piece };
            if (!RecognizePending())
                return false;
        }
        state_.pending.clear();
    }
    for (int index = 0; index < count; ++index)
        state_.deferred.emplace_back(line, index, joins);
    return true;
}

void CTextRecognizer::RecognizeFragments()
{
    // Each piece is read before the next enters, so these are not joined with one another. The
    // list is taken out first: after a stop, the rest of it is gone.
    for (CFragmentImageInfo& piece : std::exchange(state_.deferred, {})) {
        state_.pending.push_back(std::move(piece));
        if (!RecognizePending())
            return;
    }
    RecognizePending();
}

bool CTextRecognizer::RecognizePending()
{
    while (!state_.pending.empty())
        if (!RecognizeStep())
            return false;
    return true;
}

bool CTextRecognizer::RecognizeStep()
{
    std::vector<CFragmentImageInfo>& pending = state_.pending;
    const CBlockLanguagesScope languages(*pending.front().line);
    CFragmentRecognition step(pending, state_.leftContext, GetReference(), flags_);
    std::unique_ptr<CFragmentHypothesis> winner = step.Recognize();

    // The state moves past the winner before AddHypothesis is called, so an override finds the new
    // left context and may replace it.
    state_.leftContext = winner->LeftContext();
    pending.erase(pending.begin(), pending.begin() + winner->CoveredCount());
    const bool goesOn = AddHypothesis(std::move(winner));
    if (!goesOn)
        pending.clear();
    return goesOn;
}

void CTextRecognizer::SetFlags(RecognizerFlags flags)
{
    if (flags != flags_) {
        RecognizeFragments();
        flags_ = flags;
    }
}

void CTextRecognizer::SaveState()
{
    // The trial starts with no left context and nothing waiting. There is one slot, so brackets
    // cannot nest, and the flags are not part of it.
    savedState_ = std::exchange(state_, {});
}

void CTextRecognizer::RestoreState()
{
    VSK_ASSERT(savedState_);
    state_ = *std::exchange(savedState_, {});
}

void CTextRecognizer::Reset()
{
    state_ = {};
}

} // namespace Kestrel

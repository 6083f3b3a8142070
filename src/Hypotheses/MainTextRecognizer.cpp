/*
 * Gathers winning readings into lines and takes each finished line through settling, learning,
 * writing and the choice of second-stage candidates. AddHypothesis teaches from a reading as soon
 * as it comes in, then holds it in line_ until a reading of a later line, or RecognizeFragments,
 * closes the line through FinishLine. The running line number and quality sum in line_ also serve
 * GetProgress and the verdict on the page that RunSecondStage passes on. SaveState and
 * RestoreState bracket a trial, in which StartBlock sets the line, the second stage and the writer
 * to the same place.
 */
#include "Hypotheses/MainTextRecognizer.h"

#include "Context/Analyzer/ContextAnalyzer.h"
#include "Graphemes/Languages/ActiveParams.h"
#include "Hypotheses/Learning.h"
#include "Hypotheses/Normal/NormalHypothesis.h"
#include "Patterns/Cache/Cache.h"

namespace Kestrel {

namespace {

const Vsk::CCacheSetup<bool> DisableSecondStage("Kestrel\\Control", "DisableSecondStage", false);
const Vsk::CTaskOption<bool> DisableSecondStageOption("DisableSecondStage", false);

// A page is good when the worst letters of its pieces are better than this on average.
constexpr int GoodPageQuality = 50;

} // namespace

CMainTextRecognizer::CMainTextRecognizer(ITextWriter& writer, RecognizerFlags flags)
    : CTextRecognizer(flags | RecognizerFlags{ RecognizerFlag::FullReading, RecognizerFlag::TopLevel }),
      writer_(writer),
      secondStage_(writer, LeftContext())
{
}

CMainTextRecognizer::~CMainTextRecognizer() = default;

bool CMainTextRecognizer::Recognize(const Vsk::CPtr<CLine>& line, CLineJoins joins)
{
    Vsk::Current<IPageContext>().OnLineRecognition(*line);
    return CTextRecognizer::Recognize(line, joins);
}

void CMainTextRecognizer::RecognizeFragments()
{
    // The base class goes first, so that any winner it still delivers through AddHypothesis is in
    // the line before it is closed.
    CTextRecognizer::RecognizeFragments();
    FinishLine();
}

bool CMainTextRecognizer::AddHypothesis(std::unique_ptr<CFragmentHypothesis> winner)
{
    IPageContext& page = Vsk::Current<IPageContext>();
    // A winner that runs against the direction of the page has its readings turned round, so that
    // the line holds them in page order.
    const bool isReversed = winner->IsRightToLeft() != page.Analyzer().IsRightToLeft();
    CReadingList readings = TakeReadings(std::move(winner));
    if (isReversed)
        std::ranges::reverse(readings);
    for (std::unique_ptr<CNormalHypothesis>& reading : readings) {
        TeachUserPatterns(*reading);
        page.OnHypothesis(*reading);
        if (const int lineNumber = reading->LeftContext().currentLine; lineNumber > line_.lineNumber) {
            FinishLine();
            line_.lineNumber = lineNumber;
        }
        line_.readings.push_back(std::move(reading));
    }
    return true;
}

void CMainTextRecognizer::FinishLine()
{
    if (line_.readings.empty())
        return;
    // Emptying line_ first makes a repeated call harmless: it finds no readings and leaves the
    // line number alone.
    CReadingList readings = std::exchange(line_.readings, {});
    const CBlockLanguagesScope languages(readings.front()->FirstFragment().Line());
    // Settling comes before the loop because the learning calls and the writer need the final text
    // and spaces of the words.
    SettleLine(readings, {});
    for (std::unique_ptr<CNormalHypothesis>& reading : readings) {
        if (!Flags().Has(RecognizerFlag::NoSpellerCache))
            FeedSpellerCache(*reading);
        ConfirmUserPatterns(*reading);
        FeedPageClassifier(*reading);
        const std::optional<WrittenWordsId> words = writer_.WriteLine(*reading);
        // The sum is taken before the reading may be moved away to the second stage; readings that
        // are not moved end with this function.
        line_.qualitySum += reading->Estimate().confidenceMinimum;
        if (words && IsWorthSecondStage(*reading))
            secondStage_.AddCandidate(std::move(reading), *words, Flags());
    }
    ++line_.lineNumber;
}

bool CMainTextRecognizer::IsWorthSecondStage(const CNormalHypothesis& reading) const
{
    return reading.IsSecondStageCandidate() && reading.GetHorizontalScale() == 1
           && !Flags().Has(RecognizerFlag::NoSecondStage) && !DisableSecondStage.Get()
           && !DisableSecondStageOption.Get() && Vsk::FindCurrent<CCache>() != nullptr && !CurrentParams().isTraining;
}

void CMainTextRecognizer::RunSecondStage()
{
    RecognizeFragments();
    const int pieceCount = LeftContext().piecesRead;
    // The division drops the fraction and the comparison is strict: a sum of 101 over 2 pieces
    // gives 50 and is not good, 102 gives 51 and is. A page without pieces is not good either.
    secondStage_.Run(pieceCount > 0 && line_.qualitySum / pieceCount > GoodPageQuality);
}

void CMainTextRecognizer::SaveState()
{
    CTextRecognizer::SaveState();
    savedLine_ = std::exchange(line_, {});
    secondStage_.SaveState();
    writer_.SaveInsertPosition();
}

void CMainTextRecognizer::RestoreState()
{
    CTextRecognizer::RestoreState();
    line_ = std::exchange(savedLine_, {});
    secondStage_.RestoreState();
    writer_.RestoreInsertPosition();
}

void CMainTextRecognizer::StartBlock(int linesBefore)
{
    Reset();
    line_ = { {}, linesBefore + 1, 0 };
    secondStage_.Reset();
    writer_.RestartAtLine(linesBefore + 1);
}

// The work on the lines to come is estimated from that on the lines so far.
int CMainTextRecognizer::GetProgress(int pageLineCount) const
{
    // FinishLine leaves the number one past the line it closed, so after the last line it can
    // exceed the page's count.
    const std::int64_t lines = std::min(line_.lineNumber, pageLineCount);
    const std::int64_t pieces = LeftContext().piecesRead;
    const std::int64_t reread = secondStage_.GetFinishedWork();
    const std::int64_t total = lines * (reread + secondStage_.GetRemainingWork()) + pageLineCount * pieces;
    return static_cast<int>(Vsk::RoundDivide(100 * lines * (reread + pieces), std::max<std::int64_t>(total, 1)));
}

} // namespace Kestrel

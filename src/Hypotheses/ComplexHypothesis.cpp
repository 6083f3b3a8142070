/*
 * Reads changed pieces through an inner text recognizer and presents the outcome as one
 * hypothesis. Recognize turns pieces into lines through CreatePieceLine and feeds them to the
 * recognizer, whose winners arrive in AddHypothesis and are stored as members. Only after the
 * recognizer has finished are the left context, the covered count and the combined estimate taken,
 * since the last two are worked out from the members. The static helpers at the end build the
 * lines for derived kinds.
 */
#include "Hypotheses/ComplexHypothesis.h"

#include "Hypotheses/Normal/NormalHypothesis.h"
#include "Lines/LineFactory.h"

namespace Kestrel {

class CComplexHypothesis::CInnerRecognizer final : public CTextRecognizer {
public:
    explicit CInnerRecognizer(CComplexHypothesis& owner)
        : CTextRecognizer(owner.flags_, owner.leftContext), owner_(owner)
    {
    }

private:
    // A winner that leaves a piece unread ends the reading: that piece belongs to the next step of the outer
    // recognizer.
    bool AddHypothesis(std::unique_ptr<CFragmentHypothesis> winner) override
    {
        // Must be worked out before the winner is moved into TakeReadings.
        const bool coversAll = winner->CoveredCount() == winner->OfferedCount();
        std::ranges::move(TakeReadings(std::move(winner)), std::back_inserter(owner_.members_));
        return coversAll;
    }
    std::optional<CWordContext> GetReference() const override { return owner_.Reference(); }

    CComplexHypothesis& owner_;
};

CComplexHypothesis::CComplexHypothesis(const CHypothesisInput& input, RecognizerFlags flags)
    : CFragmentHypothesis(input), flags_(flags)
{
}

CComplexHypothesis::~CComplexHypothesis() = default;

void CComplexHypothesis::Recognize()
{
    CFragmentHypothesis::Recognize();
    CInnerRecognizer recognizer(*this);
    // Right to left, a single piece is read, and later pieces are left to the outer recognizer.
    for (const CFragmentImageInfo& piece : IsRightToLeft() ? Pieces().first(1) : Pieces()) {
        const Vsk::CPtr<CLine> line = CreatePieceLine(piece);
        // Without a piece of its own, a line would count as covered whenever a later one is.
        if (!line || line->Pieces().empty() || !recognizer.Recognize(line, piece.joins))
            break;
    }
    recognizer.RecognizeFragments();
    leftContext = recognizer.LeftContext();
    coveredCount = CountCoveredPieces();
    CombineEstimates();
}

int CComplexHypothesis::CountCoveredPieces() const
{
    if (members_.empty())
        return 0;
    const int lastLine = members_.back()->LeftContext().position.lineNumber;
    const auto piece = std::ranges::find(Pieces(), lastLine,
                                         [](const CFragmentImageInfo& info) { return info.line->Params().lineNumber; });
    VSK_ASSERT(piece != Pieces().end());
    return static_cast<int>(piece - Pieces().begin()) + 1;
}

void CComplexHypothesis::CombineEstimates()
{
    constexpr EstimateFlags TrueOfAll{ EstimateFlag::AllInDictionary, EstimateFlag::AllStrict };
    CEstimateMeans means;
    // These flags start set and are cleared by the first member that lacks them, while other flags
    // are gathered from any member. HasGrayImage is left out, so a member's gray image does not
    // pass to the whole.
    estimate.flags |= TrueOfAll;
    for (const auto& member : members_) {
        const CReadingEstimate& part = member->Estimate();
        estimate.flags |= part.flags.Without(TrueOfAll | EstimateFlag::HasGrayImage);
        estimate.flags.Clear(TrueOfAll.Without(part.flags));
        if (member->IsSecondStageCandidate() && member->GetHorizontalScale() == 1)
            estimate.flags.Set(EstimateFlag::Suspicious);
        // Each average goes in with the count it was taken over, so that a long member weighs more
        // than a short one.
        means.confirmation.Add(part.confirmationAverage, part.letterCount);
        means.confidence.Add(part.confidenceAverage, part.cellCount);
        means.secondary.Add(part.secondaryAverage, part.secondaryCount);
        estimate.confidenceMinimum = std::min(estimate.confidenceMinimum, part.confidenceMinimum);
        estimate.geometryScore += part.geometryScore;
        estimate.confidentCells += part.confidentCells;
        estimate.superscriptLetters += part.superscriptLetters;
        estimate.counters += part.counters;
    }
    means.WriteTo(estimate);
}

void CComplexHypothesis::MarkForSecondStage()
{
    for (const auto& member : members_)
        member->MarkForSecondStage();
}

std::vector<const CNormalHypothesis*> CComplexHypothesis::Readings() const
{
    // The pointers do not own the readings; they hold as long as the members do.
    std::vector<const CNormalHypothesis*> readings;
    for (const auto& member : members_)
        readings.push_back(member.get());
    return readings;
}

CReadingList CComplexHypothesis::TakeMembers()
{
    // Leaves the list empty, so Members and Readings give nothing afterwards, while the estimate
    // and covered count stay.
    return std::exchange(members_, {});
}

CLineParams CComplexHypothesis::GetPieceParams(const CFragmentImageInfo& piece)
{
    CLineParams params = piece.line->Params();
    params.MoveImage(piece.offset);
    // The piece may be a part of its line, so the copy must not pass for a whole one, and whether
    // it joins the next comes from the piece.
    params.flags.Clear(LineFlag::WholeLine).Set(LineFlag::JoinsNext, piece.Piece().joinsNext);
    return params;
}

Vsk::CPtr<CLine> CComplexHypothesis::CreateLineFor(const CFragmentImageInfo& piece, const CLineParams& params,
                                                   const CRLEImage& image)
{
    Vsk::CPtr<CLine> line = CreateLine(params, image, piece.line->TopLevelImage());
    line->ErasedRules() = piece.line->ErasedRules();
    return line;
}

Vsk::CPtr<CLine> CComplexHypothesis::Initialized(Vsk::CPtr<CLine> line)
{
    return line->Initialize() ? line : nullptr;
}

} // namespace Kestrel

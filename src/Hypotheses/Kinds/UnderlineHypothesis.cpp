/*
 * Erases rules from the image of a piece and reads what is left. The position of the rules decides
 * whether the text counts as underlined, struck through or both, and the erased rules are recorded
 * on the new line. CreatePieceLine() also updates the two flags on which HasSureLines() and
 * IsConvincing() rest, so their answers depend on the pieces read so far.
 */
#include "Hypotheses/Kinds/UnderlineHypothesis.h"

#include "Graphemes/Languages/ActiveParams.h"
#include "Lines/Underlines/RuleRecorder.h"

namespace Kestrel {

namespace {

TextTypes GetUnderlineTypes(const CRuleCandidates& candidates, const CLineParams& params)
{
    const int h = params.xHeight;
    TextTypes types;
    for (const CRuleCandidate& candidate : candidates) {
        // The height of the rule's lower edge above the base line, negative below it. At an
        // x-height of 40, a rise of up to 8 is an underline and one of 8 to 32 a second underline;
        // exactly 8 gives both.
        const int rise = params.baseLine - candidate.rect.bottom;
        if (rise <= h / 5)
            types |= TextType::Underline;
        if (candidate.rect.top > params.baseLine - h && rise >= h / 5 && rise <= 4 * h / 5)
            types |= TextType::SecondUnderline;
    }
    return types;
}

bool HasLineAtBaseLine(const CRuleCandidates& candidates, const CLineParams& params)
{
    return std::ranges::any_of(
        candidates,
        [&](const CRuleCandidate& candidate) {
            return candidate.rect.top > params.baseLine - params.xHeight / 2
                   && candidate.rect.bottom <= params.baseLine + params.xHeight / 5;
        });
}

int CountCoveredColumns(const CRuleCandidates& candidates)
{
    int count = 0;
    int end = 0;
    for (const CRuleCandidate& candidate : candidates) {
        // Overlaps count once: 0 to 50 and 30 to 80 make 80. This relies on candidates that come
        // from left to right, since nothing left of the furthest end so far is added.
        count += std::max(0, candidate.rect.right - std::max(end, candidate.rect.left));
        end = std::max(end, candidate.rect.right);
    }
    return count;
}

} // namespace

CUnderlineHypothesis::CUnderlineHypothesis(const CHypothesisInput& input, RecognizerFlags flags, bool isWholeLineMode,
                                           bool sparesBaseLine)
    : CComplexHypothesis(input, flags | RecognizerFlag::FullReading),
      isWholeLineMode_(isWholeLineMode),
      sparesBaseLine_(sparesBaseLine),
      takesOnlySureLines_(CurrentParams().isTraining && !flags.Has(RecognizerFlag::NoTraining))
{
}

bool CUnderlineHypothesis::IsConvincing() const
{
    // When only sure lines are taken, CreatePieceLine() has already refused the others.
    return takesOnlySureLines_ || HasSureLines();
}

bool CUnderlineHypothesis::HasSureLines() const
{
    const CReadingEstimate& reading = Estimate();
    const bool readsWell = reading.letterCount > 2 && reading.confidenceAverage >= 52 && reading.confidenceMinimum >= 30
                           && reading.flags.HasAny({ EstimateFlag::AllInDictionary, EstimateFlag::AllStrict });
    return hasLineThroughText_ && (areLinesLong_ || readsWell);
}

Vsk::CPtr<CLine> CUnderlineHypothesis::CreatePieceLine(const CFragmentImageInfo& piece)
{
    CLineParams params = GetPieceParams(piece);
    CUnderlineRemover remover(piece.image, { params.baseLine, params.xHeight, params.scale }, isWholeLineMode_);
    if (!remover.RemoveFromWholeImage() || (sparesBaseLine_ && HasLineAtBaseLine(remover.Candidates(), params)))
        return nullptr;

    const TextTypes types = isWholeLineMode_ ? TextTypes() : GetUnderlineTypes(remover.Candidates(), params);
    // Whole-line mode sets no types, so this becomes false there.
    hasLineThroughText_ = !types.IsEmpty();
    params.textType |= types;
    params.flags |= { LineFlag::Retouched, LineFlag::Derived };
    const Vsk::CPtr<CLine> line = CreateLineFor(piece, params, remover.Image());
    line->ErasedRules() = RecordErasedRules(remover, *line, piece.line->StrokeWidth());

    const int h = params.xHeight;
    const int length = CountCoveredColumns(remover.Candidates());
    // At an x-height of 40, the rules must cover more than 120 columns if underlines were
    // recorded, otherwise more than 200, and also either 480 columns or 95% of the piece. One
    // piece that falls short settles it for the whole hypothesis.
    areLinesLong_ = areLinesLong_ && length > (line->ErasedRules().underlines.empty() ? 5 : 3) * h
                    && (length >= 12 * h || 100 * length >= 95 * piece.image.Width());
    return takesOnlySureLines_ && !HasSureLines() ? nullptr : line;
}

} // namespace Kestrel

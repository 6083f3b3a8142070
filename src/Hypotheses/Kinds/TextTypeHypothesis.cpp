/*
 * Gives each piece the text type of the hypothesis and leaves its image alone; CreateLineFor()
 * then builds the line from those parameters.
 */
#include "Hypotheses/Kinds/TextTypeHypothesis.h"

namespace Kestrel {

CTextTypeHypothesis::CTextTypeHypothesis(const CHypothesisInput& input, RecognizerFlags flags, HypothesisKind kind)
    : CComplexHypothesis(input, flags), kind_(kind)
{
    VSK_ASSERT(kind == HypothesisKind::Gothic || kind == HypothesisKind::OcrA);
}

Vsk::CPtr<CLine> CTextTypeHypothesis::CreatePieceLine(const CFragmentImageInfo& piece)
{
    CLineParams params = GetPieceParams(piece);
    // The type is added to those already set, so another special type or italic would remain
    // beside it and contradict it.
    VSK_ASSERT(!params.textType.HasAny(SpecialTextTypes | TextType::Italic));
    params.textType.Set(kind_ == HypothesisKind::Gothic ? TextType::Gothic : TextType::OcrA);
    return CreateLineFor(piece, params, piece.image);
}

} // namespace Kestrel

/*
 * Shears each piece against the given slant and wraps the result in an italic line, which also
 * receives the shift and the slant.
 */
#include "Hypotheses/Kinds/ItalicHypothesis.h"

#include "Lines/Kinds/ItalicLine.h"

namespace Kestrel {

// Without FullReading, rules that require it, such as the underline one, create nothing inside
// this reading.
CItalicHypothesis::CItalicHypothesis(const CHypothesisInput& input, RecognizerFlags flags, Vsk::rational slant)
    : CComplexHypothesis(input, flags.Without(RecognizerFlag::FullReading) | RecognizerFlag::NormalOnly), slant_(slant)
{
}

Vsk::CPtr<CLine> CItalicHypothesis::CreatePieceLine(const CFragmentImageInfo& piece)
{
    CRLEImage image = piece.image;
    const int leftShift = image.Shear(-slant_.Numerator(), slant_.Denominator());
    return Initialized(Vsk::MakeObject<CItalicLine>(leftShift, slant_, piece, std::move(image)));
}

} // namespace Kestrel

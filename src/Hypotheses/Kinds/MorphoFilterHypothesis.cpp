/*
 * Filters the image of each piece and corrects the line's measures by what the filter adds to or
 * takes from the strokes. The constructor bars nested filtering, multi-fragment reading and
 * rebinarization through the flags.
 */
#include "Hypotheses/Kinds/MorphoFilterHypothesis.h"

namespace Kestrel {

CMorphoFilterHypothesis::CMorphoFilterHypothesis(const CHypothesisInput& input, RecognizerFlags flags,
                                                 const CMorphologicalFilter& filter)
    : CComplexHypothesis(input, flags
                                    | RecognizerFlags{ RecognizerFlag::InMorphoFilter, RecognizerFlag::NoMultiFragment,
                                                       RecognizerFlag::NoBinarization }),
      filter_(filter)
{
}

bool CMorphoFilterHypothesis::IsConvincing() const
{
    return Estimate().IsGood();
}

Vsk::CPtr<CLine> CMorphoFilterHypothesis::CreatePieceLine(const CFragmentImageInfo& piece)
{
    const CRLEImage image = filter_.Apply(piece.image);
    if (image.IsNull())
        return nullptr;

    // Opening and closing give the letters their size back; the other two operations do not.
    CLineParams params = GetPieceParams(piece);
    const bool isDilation = filter_.operation == FilterOperation::Dilation;
    // Erosion of size 2 with an element that works both ways gives -2: the stroke offset rises by
    // 2, while base line and x-height fall by 2, say from 30 and 20 to 28 and 18.
    const int growth = isDilation ? filter_.size : filter_.operation == FilterOperation::Erosion ? -filter_.size : 0;
    if (filter_.element != FilterElement::Vertical)
        params.strokeOffset -= isDilation ? growth - 1 : growth;
    if (filter_.element != FilterElement::Horizontal) {
        params.baseLine += growth;
        params.xHeight += growth;
    }
    // Erosion can use up a small x-height or base line entirely; such a piece gets no line.
    return params.xHeight > 0 && params.baseLine > 0 ? CreateLineFor(piece, params, image) : nullptr;
}

} // namespace Kestrel

/*
 * Turns a line that may be dot-matrix print into a printer-type line, either from the image as it
 * is or after flooding has joined the dots.
 */
#include "Hypotheses/Kinds/MatrixHypothesis.h"

#include "Lines/Texture/Flooding.h"

namespace Kestrel {

Vsk::CPtr<CLine> CMatrixHypothesis::CreatePieceLine(const CFragmentImageInfo& piece)
{
    CLineParams params = GetPieceParams(piece);
    // Letters in printed cells are cut by those cells, whatever their print.
    if (!params.flags.Has(LineFlag::MayBeMatrix) || params.textType.Has(TextType::Markup))
        return nullptr;
    VSK_ASSERT(!params.textType.HasAny(SpecialTextTypes.Without(TextType::Printer) | TextType::Italic));
    // The new line must not qualify for this hypothesis again.
    params.flags.Clear(LineFlag::MayBeMatrix);

    CFloodedImage dots{ piece.image };
    if (dots_ == MatrixDots::Joined) {
        // Solid strokes have no dots to join, so the joined variant gives no line.
        if (ClassifyPorosity(piece.image, params.xHeight, params.scale, params.textType.Has(TextType::Printer))
            == Porosity::Solid)
            return nullptr;
        dots = Flood(piece.image, params.scale);
    }
    params.baseLine += dots.amount;
    params.textType.Set(TextType::Printer);

    return CreateLineFor(piece, params, dots.image);
}

} // namespace Kestrel

/*
 * Finds words whose capitals are too low for the x-height of their line and reads the pieces again
 * with an x-height derived from those capitals. FindDifferentHeight measures a finished reading,
 * and its result is the capitalHeight from which each new line is made.
 */
#include "Hypotheses/Kinds/DiffHeightHypothesis.h"

#include "Context/Models/Model.h"
#include "Context/Variants/LetterCaseSets.h"

namespace Kestrel {

CDiffHeightHypothesis::CDiffHeightHypothesis(const CHypothesisInput& input, RecognizerFlags flags, int capitalHeight)
    : CComplexHypothesis(input, flags), capitalHeight_(capitalHeight)
{
}

Vsk::CPtr<CLine> CDiffHeightHypothesis::CreatePieceLine(const CFragmentImageInfo& piece)
{
    CLineParams params = GetPieceParams(piece);
    // A capital height of 30 gives 90 / 4 = 22; a height of 1 gives 0, and then there is no line.
    params.xHeight = 3 * capitalHeight_ / 4;
    return params.xHeight > 0 ? CreateLineFor(piece, params, piece.image) : nullptr;
}

std::optional<int> FindDifferentHeight(const CFragmentHypothesis& reading)
{
    bool isFound = false;
    int heightSum = 0;
    int capitals = 0;
    for (const CContextFragment* word : reading.CollectWords()) {
        const CContextVariant& best = word->Best();
        if (best.IsSmallCaps() || best.model->IsFormatModel())
            continue;
        int low = 0;
        int usual = 0;
        for (const CLetter& letter : best.Word()) {
            if (letter.IsConfinedTo(LetterCaseSet(CaseMask::UpperOrTitle))) {
                const int height = letter.cell->Box().Height();
                heightSum += height;
                ++capitals;
                // At x-height 20 a capital of 24 is low (96 < 100) and one of 25 is usual.
                ++(4 * height < 5 * letter.cell->Line().XHeight() ? low : usual);
            } else if (letter.IsConfinedTo(LetterCaseSet(CaseMask::LowerOrCaseless))
                       && letter.IsConfinedTo(LettersSets::Letters())) {
                ++usual;
            }
        }
        // Low capitals must outnumber the other counted letters, and the counted ones must fill
        // more than half of the word, so that digits and signs cannot decide it.
        isFound |= low > usual && 2 * (low + usual) > best.WordLength();
    }
    // The mean covers the capitals of all examined words, not just the low ones. A found word has
    // at least one low capital, so the divisor is not 0.
    return isFound ? std::optional(heightSum / capitals) : std::nullopt;
}

} // namespace Kestrel

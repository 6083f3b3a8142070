/*
 * Takes the word boundaries of an earlier reading and reads the same pieces again with the breaks
 * fixed there. The constructor stores each boundary with its line number and a column that does
 * not depend on the piece; CreatePieceLine turns it back into a column of its own piece.
 */
#include "Hypotheses/Kinds/MultiFragmentHypothesis.h"

#include "Hypotheses/Normal/NormalHypothesis.h"
#include "Lines/Kinds/MultiFragmentLine.h"

namespace Kestrel {

CMultiFragmentHypothesis::CMultiFragmentHypothesis(const CHypothesisInput& input, RecognizerFlags flags,
                                                   const CFragmentHypothesis& source)
    : CComplexHypothesis(input, flags), looksTooBold_(source.Estimate().Has(EstimateFlag::LooksTooBold))
{
    const std::vector<const CNormalHypothesis*> readings = source.Readings();
    // Any other number of readings leaves the boundaries empty, and the lines are then made
    // without breaks.
    if (readings.size() != 1)
        return;
    for (const CContextFragment* word : readings.front()->Words()) {
        if (word->Start().Previous() != nullptr) {
            const CImageSplitter& cut = word->Start().Cut();
            const CLineParams& line = cut.Line().Params();
            // A cut found in a sheared image lies shifted at the base line: slant 1/5 at row 20
            // gives 4. With line.left 100 and a cut from 10 to 16, the boundary is 100 + 13 - 4 =
            // 109.
            const int unshear = (source.GetSlant() * cut.BaseLine().row).Truncate();
            boundaries_.push_back(
                { line.lineNumber, line.left + (cut.Cut().Left() + cut.Cut().Right()) / 2 - unshear });
        }
    }
}

Vsk::CPtr<CLine> CMultiFragmentHypothesis::CreatePieceLine(const CFragmentImageInfo& piece)
{
    const CLineParams& line = piece.line->Params();
    std::vector<int> breaks;
    for (const CBoundary& boundary : boundaries_) {
        const int column = boundary.column - line.left - piece.offset.x;
        // A break at or beyond an edge of the piece would separate nothing.
        if (boundary.lineNumber == line.lineNumber && column > 0 && column < piece.image.Width())
            breaks.push_back(column);
    }
    std::ranges::sort(breaks);
    return Initialized(Vsk::MakeObject<CMultiFragmentLine>(piece, breaks, looksTooBold_));
}

} // namespace Kestrel

/*
 * Runs the checks on one block after another, each with the ink of the same index. Those for
 * triangles and Hangul are kept to ideographic pages and to blocks not set vertically.
 */
#include "Text/InkChecks/InkChecks.h"

namespace Kestrel {

void CheckInk(CPageLayout& layout)
{
    for (size_t index = 0; index < layout.Blocks().size(); ++index) {
        CPageBlock& block = layout.Blocks()[index];
        const CStraightBlock& ink = layout.Ink(index);
        CheckVoicingMarks(block, ink);
        if (layout.Script().lettering == Lettering::Ideographic && !block.flags.Has(BlockFlag::Vertical)) {
            CheckMinusTriangles(block, ink);
            CheckHangulVowels(block, ink);
        }
        CheckBarredSigns(block, ink);
        CheckArabicDots(block, ink);
    }
}

} // namespace Kestrel

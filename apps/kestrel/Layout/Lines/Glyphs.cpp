/*
 * Groups the blobs of a line into glyphs in one pass from the left, comparing each blob with the
 * last glyph only.
 */
#include "Layout/Lines/Glyphs.h"

#include <algorithm>
#include <numeric>

namespace Kestrel {

std::vector<CInkGlyph> FindGlyphs(const CScanLine& line)
{
    std::vector<size_t> order(line.ink.size());
    std::iota(order.begin(), order.end(), 0);
    std::ranges::stable_sort(order, {}, [&](size_t index) { return line.ink[index].scanBox.left; });

    std::vector<CInkGlyph> glyphs;
    for (const size_t index : order) {
        const CRect& box = line.ink[index].scanBox;
        const auto continues = [&](const CRect& last) {
            // A third of the narrower width is enough: with 10 columns, an overlap of 4 joins and
            // one of 3 does not.
            return 3 * Overlap(last.left, last.right, box.left, box.right) >= std::min(last.Width(), box.Width());
        };
        if (glyphs.empty() || !continues(glyphs.back().box))
            glyphs.emplace_back();
        glyphs.back().box |= box;
        glyphs.back().blobs.push_back(index);
    }
    return glyphs;
}

} // namespace Kestrel

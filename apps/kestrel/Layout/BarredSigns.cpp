/*
 * Corrects plus, less and greater signs that have a separate bar under them in the scan, in the
 * first variant of each word.
 */
#include "Layout/BarredSigns.h"

#include <algorithm>
#include <utility>

namespace Kestrel {
namespace {

constexpr std::pair<char16_t, char16_t> BarredSigns[] = { { u'+', u'±' }, { u'<', u'≤' }, { u'>', u'≥' } };

// A longer one is an underline.
bool HasBarBelow(const CRect& sign, const CStraightBlock& ink)
{
    const int margin = sign.Width() / 2;
    const CRect below(sign.left - margin, sign.bottom, sign.right + margin, sign.bottom + sign.Height() / 2 + 2);
    // For a sign 20 wide and 20 high the strip is 40 by 12, and the bar must be 14 to 25 wide, at
    // most a third as high as wide, and within 3.3 of the middle.
    return std::ranges::any_of(FindBlobs(ink.CutOut(below)), [&](const CBlob& blob) {
        return 10 * blob.Width() >= 7 * sign.Width() && 4 * blob.Width() <= 5 * sign.Width()
               && 3 * blob.Height() <= blob.Width()
               && std::abs(blob.ScanMiddle() - below.Width() / 2.0) <= margin / 3.0;
    });
}

} // namespace

void CheckBarredSigns(CPageBlock& block, const CStraightBlock& ink)
{
    // Each word must have at least one variant.
    for (CRecognizerTextLine& line : block.text.lines)
        for (CRecognizerTextWord& word : line.words)
            for (CTextCharacter& character : word.variants.front().characters) {
                const auto sign =
                    std::ranges::find(BarredSigns, character.character, &std::pair<char16_t, char16_t>::first);
                if (sign != std::end(BarredSigns) && HasBarBelow(character.rect, ink))
                    character.character = sign->second;
            }
}

} // namespace Kestrel

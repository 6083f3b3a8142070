/*
 * Restores the bar of ±, ≤ and ≥ from the ink, in two ways. HasBarBelow looks under the box of a
 * +, < or > for a bar that was left out of it. Failing that, CountPartsOfPlusMinus joins the boxes
 * of look-alikes before a number or at the end of a word, and IsPlusMinus tests the shape of the
 * whole.
 */
#include "Text/InkChecks/InkChecks.h"

#include "Text/TextParts.h"

#include <algorithm>
#include <utility>

namespace Kestrel {
namespace {

constexpr std::pair<char16_t, char16_t> BarredSigns[] = { { u'+', u'±' }, { u'<', u'≤' }, { u'>', u'≥' } };

// A longer one is an underline.
bool HasBarBelow(const CRect& sign, const CStraightBlock& ink)
{
    // The strip is twice as broad as the sign, so that a longer line shows its length instead of
    // being cut to fit. Under a sign 20 pixels wide, a bar may measure 14 to 25 and be off centre
    // by 3.
    const int margin = sign.Width() / 2;
    const CRect below(sign.left - margin, sign.bottom, sign.right + margin, sign.bottom + sign.Height() / 2 + 2);
    return std::ranges::any_of(FindBlobs(ink.CutOut(below)), [&](const CBlob& blob) {
        return 10 * blob.Width() >= 7 * sign.Width() && 4 * blob.Width() <= 5 * sign.Width()
               && 3 * blob.Height() <= blob.Width()
               && std::abs(blob.ScanMiddle() - below.Width() / 2.0) <= margin / 3.0;
    });
}

// Where the cross touches the bar, the library takes the sign for one of these.
constexpr std::u16string_view PlusMinusLookAlikes = u"1tfiIl†‡*=+–£";

bool IsPlusMinus(const CRect& sign, const CStraightBlock& ink)
{
    const int height = sign.Height();
    const int corner = sign.Width() / 4;
    // Most of the look-alikes are narrower.
    if (height < MinLetterHeight || 3 * sign.Width() < 2 * height)
        return false;
    // A cross leaves both upper corners empty.
    for (const int left : { sign.left, sign.right - corner })
        if (CountInk(ink.CutOut({ left, sign.top, left + corner, sign.top + height / 5 + 1 })) > 0)
            return false;
    std::vector<CRect> bars;
    // Opening by four fifths of the width keeps only long level strokes, which must be the arm of
    // the cross and the bar. In a sign 40 pixels high, the arm lies between rows 10 and 27, and
    // the bar starts below row 30 and ends below row 36.
    for (const CBlob& bar : FindBlobs(Open(ink.CutOut(sign), 4 * sign.Width() / 5, 1)))
        bars.push_back(bar.scanBox);
    std::ranges::sort(bars, {}, &CRect::top);
    return bars.size() == 2 && 4 * bars[0].top > height && 3 * bars[0].bottom < 2 * height
           && 4 * bars[1].top > 3 * height && 10 * bars[1].bottom > 9 * height;
}

// How many characters make up the plus-minus sign before a number; 0 if there is none. The library cuts a broad one
// into "=l=" or "=E".
size_t CountPartsOfPlusMinus(std::span<const CTextCharacter> characters, const CStraightBlock& ink)
{
    if (!IsAmong(characters.front().character, PlusMinusLookAlikes))
        return 0;
    const size_t mostParts = characters.front().character == u'=' ? 3 : 1;
    CRect sign;
    for (size_t count = 1; count <= std::min(mostParts, characters.size()); ++count) {
        sign |= characters[count - 1].rect;
        // In "=l=5" the first two counts are passed over, as no digit follows them, and only the
        // box of all three is tested.
        if ((count == characters.size() || IsDigit(characters[count])) && IsPlusMinus(sign, ink))
            return count;
    }
    return 0;
}

} // namespace

void CheckBarredSigns(CPageBlock& block, const CStraightBlock& ink)
{
    for (CRecognizerTextLine& line : block.text.lines)
        for (CRecognizerTextWord& word : line.words) {
            CCharacters& characters = CharactersOf(word);
            for (size_t index = 0; index < characters.size(); ++index) {
                CTextCharacter& character = characters[index];
                const auto sign =
                    std::ranges::find(BarredSigns, character.character, &std::pair<char16_t, char16_t>::first);
                if (sign != std::end(BarredSigns) && HasBarBelow(character.rect, ink)) {
                    character.character = sign->second;
                } else if (const size_t parts = CountPartsOfPlusMinus(std::span(characters).subspan(index), ink)) {
                    character.character = u'±';
                    character.rect.right = characters[index + parts - 1].rect.right;
                    characters.erase(characters.begin() + index + 1, characters.begin() + index + parts);
                }
            }
        }
}

} // namespace Kestrel

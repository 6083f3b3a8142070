#include "Text/InkChecks/InkChecks.h"

#include "Text/TextParts.h"

namespace Kestrel {

namespace {

// The kana with the ring has the next code.
constexpr std::u16string_view KanaWithTicks = u"ばびぶべぼバビブベボ";

// The top right corner of the character as it stands upright.
CRect GetCorner(const CRect& box, bool isSetInColumns)
{
    const int side = std::max(box.Width(), box.Height()) / 2;
    const int left = isSetInColumns ? box.left : box.right - side;
    return CRect(left, box.top, left + side, box.top + side).Inflated(1, 1);
}

bool HasRing(const CPix& corner)
{
    constexpr int MinHole = 2;
    return CountInk(Own(pixHolesByFilling(corner.get(), 4))) >= MinHole;
}

} // namespace

void CheckVoicingMarks(CPageBlock& block, const CStraightBlock& ink)
{
    for (CRecognizerTextLine& line : block.text.lines)
        for (CTextCharacter* kana : ListCharacters(line))
            if (IsAmong(kana->character, KanaWithTicks)
                && HasRing(ink.CutOut(GetCorner(kana->rect, block.flags.Has(BlockFlag::Vertical)))))
                ++kana->character;
}

} // namespace Kestrel

#include "Text/InkChecks/InkChecks.h"

#include "Text/TextParts.h"

namespace Kestrel {

namespace {

// The kana with the ring has the next code.
constexpr std::u16string_view KanaWithTicks = u"ばびぶべぼバビブベボ";

// The top right corner of the character as it stands upright.
CRect GetCorner(const CRect& box, bool isOnItsSide)
{
    const int side = std::max(box.Width(), box.Height()) / 2;
    const int left = isOnItsSide ? box.left : box.right - side;
    return CRect(left, box.top, left + side, box.top + side).Inflated(1, 1);
}

bool HasRing(const CPix& corner)
{
    constexpr int MinHole = 2;
    return CountInk(Own(pixHolesByFilling(corner.get(), 4))) >= MinHole;
}

bool HasTwoTicks(const CPix& corner)
{
    const auto isTick = [&](const CBlob& blob) { return 5 * std::max(blob.Width(), blob.Height()) >= WidthOf(corner); };
    return std::ranges::count_if(FindBlobs(Own(pixRemoveBorderConnComps(corner.get(), 8))), isTick) == 2;
}

void Check(CTextCharacter& kana, const CStraightBlock& ink, bool isOnItsSide)
{
    const auto ticked = std::ranges::find_if(
        KanaWithTicks, [&](char16_t other) { return kana.character == other || kana.character == other + 1; });
    if (ticked == KanaWithTicks.end())
        return;
    const CPix corner = ink.CutOut(GetCorner(kana.rect, isOnItsSide));
    if (HasRing(corner))
        kana.character = *ticked + 1;
    else if (HasTwoTicks(corner))
        kana.character = *ticked;
}

} // namespace

void CheckVoicingMarks(CPageBlock& block, const CStraightBlock& ink)
{
    for (CRecognizerTextLine& line : block.text.lines)
        for (CTextCharacter* character : ListCharacters(line))
            Check(*character, ink, block.flags.Has(BlockFlag::Vertical));
}

} // namespace Kestrel

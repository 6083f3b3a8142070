#include "Layout/InkChecks.h"

#include "Text/TextParts.h"

namespace Kestrel {

namespace {

// The pieces of ink in some rows of a sign, from left to right.
std::vector<CRect> FindStrokes(const CPix& sign, int top, int bottom)
{
    std::vector<CRect> strokes;
    for (const CBlob& blob : FindBlobs(Clip(sign, { 0, top, WidthOf(sign), std::max(top + 1, bottom) })))
        strokes.push_back(blob.scanBox);
    std::ranges::sort(strokes, {}, &CRect::left);
    return strokes;
}

// Strokes that run across most of the sign, but not at its head or foot.
bool HasBars(const CPix& sign, double length)
{
    const int width = WidthOf(sign), height = HeightOf(sign);
    const std::vector<CBlob> bars = FindBlobs(Open(sign, int(length * width), 1));
    return !bars.empty() && std::ranges::all_of(bars, [&](const CBlob& bar) {
        return 4 * bar.scanBox.top > height && 8 * bar.scanBox.bottom < 7 * height;
    });
}

std::optional<char16_t> FindCurrency(const CPix& sign)
{
    const int width = WidthOf(sign), height = HeightOf(sign);
    const std::vector<CRect> head = FindStrokes(sign, 0, height / 8);
    const std::vector<CRect> foot = FindStrokes(sign, height - height / 8, height);
    if (head.size() < 2 || foot.empty())
        return std::nullopt;
    const bool hasStem = foot.size() == 1 && foot[0].Width() < 0.5 * width
                         && std::abs(foot[0].left + foot[0].right - width) < 0.3 * width;
    if (hasStem && HasBars(sign, 0.55))
        return u'¥';
    const bool hasTwoPoints = foot.size() == 2 && foot[0].left > width / 10 && foot[1].right < width - width / 10;
    return hasTwoPoints && HasBars(sign, 0.8) ? std::optional(u'₩') : std::nullopt;
}

bool StandsBefore(const CTextCharacter& sign, const CTextCharacter& digit)
{
    const int height = digit.rect.Height();
    return IsDigit(digit) && digit.rect.left - sign.rect.right < height / 2
           && std::abs(sign.rect.top - digit.rect.top) <= 0.13 * height
           && std::abs(sign.rect.bottom - digit.rect.bottom) <= 0.13 * height;
}

} // namespace

void CheckCurrencySigns(CPageBlock& block, const CStraightBlock& ink)
{
    for (CRecognizerTextLine& line : block.text.lines) {
        const std::vector<CTextCharacter*> characters = ListCharacters(line);
        bool isInAmount = false;
        for (size_t index = 0; index + 1 < characters.size(); ++index) {
            CTextCharacter& sign = *characters[index];
            if (!isInAmount && StandsBefore(sign, *characters[index + 1]))
                if (const std::optional<char16_t> currency = FindCurrency(ink.CutOut(sign.rect)))
                    sign.character = *currency;
            isInAmount = (IsDigit(sign) || sign.character == u'¥' || sign.character == u'₩')
                         && StandsBefore(sign, *characters[index + 1]);
        }
    }
}

} // namespace Kestrel

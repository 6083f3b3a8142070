/*
 * Replaces misread characters before amounts with △, ▲, ¥ or ₩ where the ink bears it out. Each
 * line is walked from left to right, and a character is cut out of the ink only if it stands close
 * before a figure and roughly level with it. The triangle is tried first, then the currencies
 * under a stricter fit. A flag carried from character to character spares those inside an amount.
 */
#include "Layout/InkChecks.h"

#include "Text/TextParts.h"

namespace Kestrel {

namespace {

// The pieces of ink in some rows of a sign, from left to right.
std::vector<CRect> FindStrokes(const CPix& sign, int top, int bottom)
{
    std::vector<CRect> strokes;
    // At least one row is taken, since an eighth of a sign lower than 8 pixels rounds to none.
    for (const CBlob& blob : FindBlobs(Clip(sign, { 0, top, WidthOf(sign), std::max(top + 1, bottom) })))
        strokes.push_back(blob.scanBox);
    std::ranges::sort(strokes, {}, &CRect::left);
    return strokes;
}

// Strokes that run across most of the sign, but not at its head or foot.
bool HasBars(const CPix& sign, double length)
{
    const int width = WidthOf(sign), height = HeightOf(sign);
    // Opening with a brick one pixel high leaves only level runs of at least this length, so stems
    // and slanting strokes vanish.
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
    // The sum of both edges is twice the middle, so the stem may stand off centre by up to 0.15 of
    // the width.
    const bool hasStem = foot.size() == 1 && foot[0].Width() < 0.5 * width
                         && std::abs(foot[0].left + foot[0].right - width) < 0.3 * width;
    if (hasStem && HasBars(sign, 0.55))
        return u'¥';
    const bool hasTwoPoints = foot.size() == 2 && foot[0].left > width / 10 && foot[1].right < width - width / 10;
    return hasTwoPoints && HasBars(sign, 0.8) ? std::optional(u'₩') : std::nullopt;
}

// The minus of Japanese accounts. Its foot is whole, unlike that of an A, and its middle is empty or full, unlike that
// of an ideograph.
std::optional<char16_t> FindTriangle(const CPix& sign)
{
    const int width = WidthOf(sign), height = HeightOf(sign);
    if (height < MinLetterHeight || width < height || 2 * width > 3 * height)
        return std::nullopt;
    const std::vector<CRect> head = FindStrokes(sign, 0, height / 8);
    const std::vector<CRect> foot = FindStrokes(sign, height - height / 8, height);
    if (head.size() != 1 || 5 * head[0].Width() > 2 * width || foot.size() != 1 || 10 * foot[0].Width() < 9 * width)
        return std::nullopt;
    // In a sign of 40 by 32 pixels this is 15 to 25 across and 16 to 24 down, 80 pixels in all.
    // None inked gives △, more than 72 give ▲, and anything between is no triangle.
    const CRect middle(3 * width / 8, height / 2, 5 * width / 8, 3 * height / 4);
    const int ink = CountInk(Clip(sign, middle));
    return ink == 0 ? std::optional(u'△') : 10 * ink > 9 * middle.Area() ? std::optional(u'▲') : std::nullopt;
}

// With a digit 30 pixels high, the default tolerance lets top and bottom differ by 3 pixels, and
// that for triangles by 10.
bool StandsBefore(const CTextCharacter& sign, const CTextCharacter& digit, double tolerance = 0.13)
{
    const int height = digit.rect.Height();
    return IsFigure(ToFigure(digit.character)) && digit.rect.left - sign.rect.right < height / 2
           && std::abs(sign.rect.top - digit.rect.top) <= tolerance * height
           && std::abs(sign.rect.bottom - digit.rect.bottom) <= tolerance * height;
}

} // namespace

void CheckCurrencySigns(CPageBlock& block, const CStraightBlock& ink)
{
    constexpr double TriangleTolerance = 0.35;
    for (CRecognizerTextLine& line : block.text.lines) {
        const std::vector<CTextCharacter*> characters = ListCharacters(line);
        bool isInAmount = false;
        for (size_t index = 0; index + 1 < characters.size(); ++index) {
            CTextCharacter& sign = *characters[index];
            CTextCharacter& next = *characters[index + 1];
            if (!isInAmount && StandsBefore(sign, next, TriangleTolerance)) {
                const CPix pixels = ink.CutOut(sign.rect);
                if (const std::optional<char16_t> triangle = FindTriangle(pixels)) {
                    sign.character = *triangle;
                    // The triangle settles that a number follows, so a character that merely
                    // passes for a figure becomes one.
                    next.character = ToFigure(next.character);
                } else if (StandsBefore(sign, next)) {
                    sign.character = FindCurrency(pixels).value_or(sign.character);
                }
            }
            // This must follow the replacement, so that a ¥ just found already counts as part of
            // its amount.
            isInAmount = (IsDigit(sign) || sign.character == u'¥' || sign.character == u'₩')
                         && StandsBefore(sign, *characters[index + 1]);
        }
    }
}

} // namespace Kestrel

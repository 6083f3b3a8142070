#include "Text/InkChecks/InkChecks.h"

#include "Bounds.h"
#include "Text/Cjk/CjkCharacters.h"

namespace Kestrel {

namespace {

// How many pieces of ink some rows of a sign have, and how wide they are together.
std::pair<size_t, int> MeasureRows(const CPix& sign, int top, int bottom)
{
    const std::vector<CBlob> pieces = FindBlobs(Clip(sign, { 0, top, WidthOf(sign), std::max(top + 1, bottom) }));
    return { pieces.size(), BoundsOf(pieces, &CBlob::scanBox).Width() };
}

// Its foot is whole, unlike that of an A, and its middle is empty or full, unlike that of an ideograph.
std::optional<char16_t> FindTriangle(const CPix& sign)
{
    const int width = WidthOf(sign), height = HeightOf(sign);
    if (height < MinLetterHeight || width < height || 2 * width > 3 * height)
        return std::nullopt;
    const auto [headPieces, headWidth] = MeasureRows(sign, 0, height / 8);
    const auto [footPieces, footWidth] = MeasureRows(sign, height - height / 8, height);
    if (headPieces != 1 || 5 * headWidth > 2 * width || footPieces != 1 || 10 * footWidth < 9 * width)
        return std::nullopt;
    const CRect middle(3 * width / 8, height / 2, 5 * width / 8, 3 * height / 4);
    const int ink = CountInk(Clip(sign, middle));
    return ink == 0 ? std::optional(u'△') : 10 * ink > 9 * middle.Area() ? std::optional(u'▲') : std::nullopt;
}

bool StandsBefore(const CTextCharacter& sign, const CTextCharacter& digit)
{
    constexpr double Tolerance = 0.35;
    const int height = digit.rect.Height();
    return IsFigure(ToFigure(digit.character)) && digit.rect.left - sign.rect.right < height / 2
           && std::abs(sign.rect.top - digit.rect.top) <= Tolerance * height
           && std::abs(sign.rect.bottom - digit.rect.bottom) <= Tolerance * height;
}

} // namespace

void CheckMinusTriangles(CPageBlock& block, const CStraightBlock& ink)
{
    for (CRecognizerTextLine& line : block.text.lines) {
        const std::vector<CTextCharacter*> characters = ListCharacters(line);
        for (size_t index = 0; index + 1 < characters.size(); ++index) {
            CTextCharacter& sign = *characters[index];
            CTextCharacter& next = *characters[index + 1];
            // A Korean word may end in 스.
            if (IsHangul(sign.character) || !StandsBefore(sign, next))
                continue;
            if (const std::optional<char16_t> triangle = FindTriangle(ink.CutOut(sign.rect))) {
                sign.character = *triangle;
                next.character = ToFigure(next.character);
            }
        }
    }
}

} // namespace Kestrel

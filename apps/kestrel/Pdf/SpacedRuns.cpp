#include "Pdf/LayerSteps.h"
#include "Text/TextParts.h"

#include <cmath>
#include <utility>

namespace Kestrel {
namespace {

// In ems.
constexpr double MinSpace = 0.13;
constexpr double MinWrittenSpace = 0.03;
constexpr double MaxLetterSpacing = 0.7;
constexpr double MinShift = 0.1;

// The white beside every letter of spaced-out print; 0 in other lines. Where spaces are written, "c d e f" is four
// words, but capitals may have been set apart by spaces too.
double FindLetterSpacing(const CLayerLine& line, bool areSpacesWritten)
{
    constexpr size_t MinGaps = 3;
    const auto isSpacedOut = [&](const CLayerLine::CInkGlyph& glyph, const CLayerLine::CInkGlyph& next) {
        const auto [code, nextCode] = std::pair(glyph.character->code, next.character->code);
        return (u_isupper(code) && u_isupper(nextCode))
               || (areSpacesWritten && !next.followsSpace && u_isalnum(code) && u_isalnum(nextCode));
    };
    std::vector<int> gaps;
    for (size_t index = 1; index < line.glyphs.size(); ++index)
        if (isSpacedOut(line.glyphs[index - 1], line.glyphs[index]))
            gaps.push_back(line.glyphs[index].character->box.left - line.glyphs[index - 1].character->box.right);
    const bool isNumber = std::ranges::none_of(
        line.glyphs, [](const CLayerLine::CInkGlyph& glyph) { return u_isalpha(glyph.character->code); });
    if (isNumber || gaps.size() < MinGaps || 2 * gaps.size() < line.glyphs.size())
        return 0;
    const int usualGap = Median(gaps);
    return usualGap > MinSpace * line.fontSize && usualGap < MaxLetterSpacing * line.fontSize ? usualGap : 0;
}

bool HasWrittenSpaces(const CLayerLine& line)
{
    return std::ranges::any_of(line.glyphs, &CLayerLine::CInkGlyph::followsSpace);
}

// Browsers leave white around a bit of code or a key. Where spaces are written, there is none between it and a stop or
// a bracket. The dots of a leader are no stops.
bool IsPunctuated(const CLayerLine& line, size_t index)
{
    const auto code = [&](size_t place) {
        return place < line.glyphs.size() ? line.glyphs[place].character->code : u'\0';
    };
    return index > 0 && HasWrittenSpaces(line) && !line.glyphs[index].followsSpace
           && (IsAmong(code(index - 1), u"([“„«")
               || (IsAmong(code(index), u".,;:!?)]”»") && code(index - 1) != u'.' && code(index + 1) != u'.'));
}

// Whether the white before the glyph is that of a space. The glyphs before it reach to the given column.
bool IsWordGap(const CLayerLine& line, size_t index, int reach)
{
    constexpr double MaxPadding = 0.5;
    // Letters such as I have more white of their own than others.
    constexpr double MostLetterSpacing = 1.5;
    const CLayerLine::CInkGlyph& glyph = line.glyphs[index];
    const double white = (glyph.character->box.left - reach - MostLetterSpacing * line.letterSpacing)
                         / std::max(glyph.run->fontSize, line.fontSize);
    return white > (glyph.followsSpace ? MinWrittenSpace : MinSpace)
           && (white > MaxPadding || !IsPunctuated(line, index));
}

// The number of a footnote stands close to its first word.
bool IsFirstLetterOfFootnote(const CLayerLine& line, size_t index)
{
    const auto isRaised = [&](const CLayerCharacter& character) {
        return line.baseLine - character.origin.y > MinShift * line.fontSize;
    };
    const auto isOfMark = [&](const CLayerLine::CInkGlyph& glyph) {
        return isRaised(*glyph.character) && u_isdigit(glyph.character->code);
    };
    const CLayerCharacter& character = *line.glyphs[index].character;
    return index > 0 && !isRaised(character) && u_isalpha(character.code)
           && std::ranges::all_of(std::span(line.glyphs).first(index), isOfMark);
}

// Of a fraction, or of the fraction after a whole number.
bool BeginsPartOfNumber(const CLayerLine& line, size_t index)
{
    const FractionPlace place = line.glyphs[index].place;
    return place == FractionPlace::Denominator
           || (place == FractionPlace::Numerator && index > 0 && u_isdigit(line.glyphs[index - 1].character->code));
}

// Stands before the glyph, in the looks of its run: a space, or the stroke of a fraction, which belongs to the number.
CLayerRun MakeSeparator(const CLayerLine::CInkGlyph& next, int left, int font)
{
    const CLayerRun* const run = next.run;
    const CLayerCharacter* const character = next.character;
    const CRect gap(left, character->box.top, std::max(left, character->box.left), character->box.bottom);
    const char16_t code = next.place == FractionPlace::Denominator ? u'/' : u' ';
    return { .font = font,
             .characters = { { u' ', code, { left, character->origin.y }, gap } },
             .paintOrder = run->paintOrder,
             .fontSize = run->fontSize,
             .glyphHeight = run->glyphHeight,
             .fillColor = run->fillColor };
}

CLayerRun WithoutCharacters(CLayerRun run)
{
    run.characters = {};
    return run;
}

} // namespace

void MeasureLetterSpacing(std::span<CLayerLine> lines)
{
    const bool areSpacesWritten = std::ranges::any_of(lines, HasWrittenSpaces);
    for (CLayerLine& line : lines)
        line.letterSpacing = FindLetterSpacing(line, areSpacesWritten);
}

void AppendSpacedRuns(const CLayerLine& line, int spaceFont, std::vector<CLayerRun>& runs)
{
    const CLayerRun* openRun = nullptr;
    int reach = line.box.left;
    for (size_t index = 0; index < line.glyphs.size(); ++index) {
        const CLayerLine::CInkGlyph& glyph = line.glyphs[index];
        const CLayerCharacter& character = *glyph.character;
        if (IsWordGap(line, index, reach) || IsFirstLetterOfFootnote(line, index) || BeginsPartOfNumber(line, index)) {
            runs.push_back(MakeSeparator(glyph, reach, spaceFont));
            openRun = nullptr;
        }
        if (std::exchange(openRun, glyph.run) != glyph.run)
            runs.push_back(WithoutCharacters(*glyph.run));
        runs.back().characters.push_back(character);
        if (std::abs(character.origin.y - line.baseLine) > MinShift * line.fontSize)
            runs.back().characters.back().glyph ^= ShiftedGlyph;
        reach = std::max(reach, character.box.right);
    }
}

} // namespace Kestrel

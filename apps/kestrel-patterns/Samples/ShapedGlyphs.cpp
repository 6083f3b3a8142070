#include "Samples/ShapedGlyphs.h"

#include <unicode/normalizer2.h>
#include <unicode/uchar.h>

#include <algorithm>

namespace Kestrel {
namespace {

constexpr char32_t ThaiCarrier = U'\u0E2D'; // o ang
constexpr char32_t Nikhahit = U'\u0E4D';
constexpr char32_t SaraAm = U'\u0E33';
constexpr char32_t Lam = U'\u0644';
constexpr char32_t Joiner = U'\u200D';
// In x-heights. A letter that advances by less stands over or under its neighbour.
constexpr float LeastAdvance = 0.22F;
// Two letters that take less room than this are hard to part, even if the face has no ligature of them.
constexpr float TightestPair = 0.9F;
// No letter is drawn as a neighbour more often than one of this frequency.
constexpr float HighestFrequency = 6;

// What a presentation form stands for.
struct CForm {
    std::u32string letters;
    bool joinsRight = false;
    bool joinsLeft = false;

    explicit CForm(std::u32string_view text)
    {
        const char32_t character = text[0];
        const int type = u_getIntPropertyValue(character, UCHAR_DECOMPOSITION_TYPE);
        joinsRight = type == U_DT_MEDIAL || type == U_DT_FINAL;
        joinsLeft = type == U_DT_MEDIAL || type == U_DT_INITIAL;
        UErrorCode status = U_ZERO_ERROR;
        const icu::UnicodeString plain = icu::Normalizer2::getNFKCInstance(status)->normalize(
            icu::UnicodeString(std::u16string(text.begin(), text.end()).c_str()), status);
        letters.assign(plain.getBuffer(), plain.getBuffer() + plain.length());
    }

    // Every face joins these two in one shape, even if it draws that with two glyphs.
    bool IsLamAlef() const
    {
        return letters.size() == 2 && letters[0] == Lam
               && u_getIntPropertyValue(letters[1], UCHAR_JOINING_GROUP) == U_JG_ALEF;
    }
};

CForm DrawNeighbour(std::span<const CCharacter> characters, bool CForm::*joins, CRandom& random)
{
    for (;;) {
        const CCharacter& character = random.Pick(characters);
        if (CForm form(character.text);
            form.*joins && form.letters.size() == 1 && random.Chance(character.frequency / HighestFrequency))
            return form;
    }
}

} // namespace

std::optional<COutline> ShapeCharacter(const CTypeface& typeface, std::u32string_view text)
{
    const bool isMark = u_charType(text[0]) == U_NON_SPACING_MARK;
    std::u32string typed = (isMark ? std::u32string{ ThaiCarrier } : U"").append(text);
    // The ring is typed as a part of the vowel that follows, and only then does it go under a tone.
    const bool endsInRing = typed.back() == Nikhahit;
    if (endsInRing)
        typed.back() = SaraAm;
    const std::vector<CShapedGlyph> glyphs = typeface.Shape(typed);
    COutline joined;
    for (size_t index = isMark; index + endsInRing < glyphs.size(); ++index)
        joined.Append(glyphs[index].outline, 0);
    return joined.points.empty() ? std::nullopt : std::optional(joined);
}

bool IsJoiningCharacter(char32_t character)
{
    return (character >= U'\u0621' && character <= U'\u064A') || (character >= U'\uFC00' && character <= U'\uFEFC');
}

std::optional<CJoinedLetter> ShapeJoinedLetter(const CTypeface& typeface, std::u32string_view character,
                                               std::span<const CCharacter> characters, CRandom& random)
{
    const CForm form(character);
    std::u32string text;
    if (form.joinsRight) {
        const CForm before = DrawNeighbour(characters, &CForm::joinsLeft, random);
        text = std::u32string(before.joinsRight, Joiner) + before.letters;
    }
    const size_t start = text.size();
    const size_t end = (text += form.letters).size();
    if (form.joinsLeft) {
        const CForm after = DrawNeighbour(characters, &CForm::joinsRight, random);
        text += after.letters + std::u32string(after.joinsLeft, Joiner);
    }

    CJoinedLetter letter;
    std::vector<float> advances(text.size());
    float left = 0;
    float width = 0;
    for (const auto& [outline, cluster] : typeface.Shape(text)) {
        letter.outline.Append(outline, 0);
        advances[cluster] += outline.advance;
        left += cluster >= end ? outline.advance : 0;
        width += cluster >= start && cluster < end ? outline.advance : 0;
    }
    const auto standsApart = [&](size_t index) { return advances[index] >= LeastAdvance; };
    const bool isOneShape = form.letters.size() != 2 || form.IsLamAlef() || !standsApart(start) || !standsApart(end - 1)
                            || width < TightestPair;
    if (!isOneShape || width < LeastAdvance || (form.joinsLeft && !standsApart(end)))
        return std::nullopt;
    letter.outline.Move(-left - width / 2, 0);
    if (form.joinsLeft)
        letter.leftJoin = -width / 2;
    if (form.joinsRight)
        letter.rightJoin = width / 2;
    return letter;
}

} // namespace Kestrel

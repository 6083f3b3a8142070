#include "Samples/ShapedGlyphs.h"

#include <unicode/normalizer2.h>
#include <unicode/uchar.h>

#include <algorithm>
#include <span>

namespace Kestrel {
namespace {

constexpr char32_t ThaiCarrier = U'\u0E2D'; // o ang
constexpr char32_t Nikhahit = U'\u0E4D';
constexpr char32_t SaraAm = U'\u0E33';
constexpr char32_t Lam = U'\u0644';
constexpr char32_t YehBarree = U'\u06D2';
constexpr char32_t Joiner = U'\u200D';
// In x-heights. A letter that advances by less stands over or under its neighbour.
constexpr float LeastAdvance = 0.22F;
// Two letters that take less room than this are hard to part, even if the face has no ligature of them.
constexpr float TightestPair = 0.9F;
// No cut parts two letters that share more of the width of the narrower one.
constexpr float GreatestOverlap = 0.5F;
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

    bool IsPairEndingInYeh() const
    {
        return letters.size() == 2 && u_getIntPropertyValue(letters[1], UCHAR_JOINING_GROUP) == U_JG_YEH;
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

// All glyphs that show a character.
COutline JoinGlyphs(std::span<const CShapedGlyph> glyphs, size_t character)
{
    COutline joined;
    float advance = 0;
    for (const auto& [outline, cluster] : glyphs) {
        if (cluster == character) {
            joined.Append(outline, 0);
            advance += outline.advance;
        }
    }
    joined.advance = advance;
    return joined;
}

bool AreInseparable(const COutline& first, const COutline& last)
{
    const COutlineBox a = first.GetBox();
    const COutlineBox b = last.GetBox();
    const float shared = std::min(a.right, b.right) - std::max(a.left, b.left);
    return first.advance < LeastAdvance || last.advance < LeastAdvance || first.advance + last.advance < TightestPair
           || shared > GreatestOverlap * std::min(a.Width(), b.Width());
}

// The lower a point lies, the more it moves, so that the stroke to the letter before stays where it is.
void StretchTail(COutline& yehBarree, float right)
{
    const COutlineBox box = yehBarree.GetBox();
    const float bend = (box.left + yehBarree.advance) / 2;
    const float growth = (right - bend) / (box.right - bend) - 1;
    for (COutlinePoint& point : yehBarree.points)
        if (point.x > bend && point.y < 0)
            point.x += (point.x - bend) * growth * std::min(1.F, 2 * point.y / box.bottom);
}

void PutDotsUnder(COutline& letter, const COutline& yeh)
{
    constexpr float LargestDot = 0.7F;
    constexpr float Gap = 0.12F;
    COutline dots;
    for (const COutline& contour : yeh.SplitContours())
        if (const COutlineBox box = contour.GetBox(); std::max(box.Width(), box.Height()) < LargestDot && box.top < 0)
            dots.Append(contour, 0);
    const COutlineBox from = dots.GetBox();
    const COutlineBox to = letter.GetBox();
    dots.Move((to.left + to.right - from.left - from.right) / 2, to.bottom - Gap - from.top);
    dots.advance = letter.advance;
    letter.Append(dots, 0);
}

// A word that ends in a letter and a yeh. In many of today's faces the tail of the yeh runs back under that letter. Few
// of the installed ones draw it so, but in most the yeh barree has such a tail. Where the two letters stand apart, it
// takes the place of the yeh. Nothing if the face has no such yeh barree.
std::vector<CShapedGlyph> ShapeReturningYeh(const CTypeface& typeface, std::u32string text)
{
    constexpr float LeastDepth = 0.25F;
    constexpr float Narrowing = 0.6F;
    const size_t last = text.size() - 1;
    std::vector<CShapedGlyph> glyphs = typeface.Shape(text);
    const COutline yeh = JoinGlyphs(glyphs, last);
    if (AreInseparable(JoinGlyphs(glyphs, last - 1), yeh))
        return glyphs;

    text[last] = YehBarree;
    glyphs = typeface.Shape(text);
    if (glyphs.size() < 2 || glyphs[0].cluster != last || glyphs[0].outline.advance < LeastAdvance
        || glyphs[0].outline.GetBox().bottom > -LeastDepth)
        return {};
    COutline& yehBarree = glyphs[0].outline;
    for (CShapedGlyph& glyph : std::span(glyphs).subspan(1))
        glyph.outline.Move((Narrowing - 1) * yehBarree.advance, 0);
    yehBarree.Scale(Narrowing, 1);
    StretchTail(yehBarree, JoinGlyphs(glyphs, last - 1).GetBox().right);
    PutDotsUnder(yehBarree, yeh);
    return glyphs;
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
    for (const auto& [outline, cluster] :
         form.IsPairEndingInYeh() ? ShapeReturningYeh(typeface, text) : typeface.Shape(text)) {
        letter.outline.Append(outline, 0);
        advances[cluster] += outline.advance;
        left += cluster >= end ? outline.advance : 0;
        width += cluster >= start && cluster < end ? outline.advance : 0;
    }
    const auto standsApart = [&](size_t index) { return advances[index] >= LeastAdvance; };
    const bool isOneShape = form.letters.size() != 2 || form.IsLamAlef() || form.IsPairEndingInYeh()
                            || !standsApart(start) || !standsApart(end - 1) || width < TightestPair;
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

/*
 * Fills the stock of glyphs that samples are drawn from. The constructor turns the shares of the
 * faces into parts of one, then AddFace looks for an outline of each character in each face, and
 * AddGlyph decides which grapheme it shows and enters it in the lotteries. The frequencies of the
 * shapes are corrected only after the last face, since until then it is not known which faces draw
 * a shape. Once built, the case does not change: drawing is const and takes its randomness from
 * the caller.
 */
#include "Samples/TypeCase.h"

#include "Graphemes/Accents/GridAccentTable.h"
#include "Graphemes/Accents/LetterAccentTable.h"
#include "Platform/Languages/Unicode.h"
#include "Samples/GlyphTraits.h"
#include "Samples/ShapedGlyphs.h"
#include <Kestrel/Utf8.h>

#include <cmath>

namespace Kestrel {
namespace {

// In x-heights.
constexpr float SmallCapitalHeight = 1.05F;
// A figure whose top is at the x-height, 1.0, stays below this and does not count as capital-high.
constexpr float LeastCapitalHeight = 1.2F;
constexpr float LigatureOverlap = 0.06F;
constexpr float SmallCapitalWidening = 1.15F;
constexpr float Narrowing = 0.76F;
// A joining letter is set between so many pairs of neighbours in each face.
constexpr int WordsForEachLetter = 8;

struct CScriptBlock {
    char32_t first;
    char32_t last;
    Script script;
};

constexpr CScriptBlock ScriptBlocks[] = {
    { U'A', U'Z', Script::Latin },
    { U'a', U'z', Script::Latin },
    { U'À', U'ɏ', Script::Latin },
    { U'Ḁ', U'ỹ', Script::Latin },
    { U'ﬀ', U'ﬆ', Script::Latin },
    { U'Ά', U'ϵ', Script::Greek },
    { U'Ѐ', U'ӿ', Script::Cyrillic },
    { U'Ա', U'֊', Script::Armenian },
    { U'\u0590', U'\u05FF', Script::Hebrew },
    { U'\u0600', U'\u06FF', Script::Arabic },
    { U'\u0E00', U'\u0E7F', Script::Thai },
};

bool IsCapitalOrFigure(char32_t character)
{
    return LettersSets::UppercaseLetters().Has(static_cast<char16_t>(character))
           || (character >= U'0' && character <= U'9') || (character >= U'⑀' && character <= U'⑉');
}

// Joining characters are tested first, because the presentation forms from U+FC00 on lie in none
// of the blocks. What no block holds, such as a figure or a comma, gets all scripts and so may
// stand beside a glyph of any script.
Scripts GetScripts(char32_t character)
{
    if (IsJoiningCharacter(character))
        return Script::Arabic;
    for (const auto& [first, last, script] : ScriptBlocks)
        if (character >= first && character <= last)
            return script;
    return AllScripts;
}

// The face's own small capital, or else its capital made smaller.
std::optional<COutline> FindSmallCapital(const CTypeface& typeface, char32_t capital)
{
    // The shift maps A to Z onto a to z, so the capital has to be one of these.
    if (auto glyph = typeface.FindGlyph(capital - U'A' + U'a', GlyphForm::SmallCapital))
        return glyph;
    std::optional<COutline> glyph = typeface.FindGlyph(capital);
    if (glyph) {
        // A capital 1.4 high is scaled by 1.05 / 1.4 = 0.75 in height, but by 0.75 * 1.15 = 0.8625
        // in width.
        const float scale = SmallCapitalHeight / glyph->GetBox().top;
        glyph->Scale(scale * SmallCapitalWidening, scale);
    }
    return glyph;
}

// The contours that lie wholly above or below the tallest one. None where a mark has grown to its letter.
std::optional<COutline> FindMark(const CTypeface& typeface, char32_t letter)
{
    const std::optional<COutline> glyph = typeface.FindGlyph(letter);
    if (!glyph || glyph->points.empty())
        return std::nullopt;
    const std::vector<COutline> contours = glyph->SplitContours();
    // The tallest contour is taken for the letter itself. There has to be at least one, which is
    // why a glyph without points is turned away before.
    const COutlineBox body =
        std::ranges::max(contours, {}, [](const COutline& contour) { return contour.GetBox().Height(); }).GetBox();
    COutline mark;
    for (const COutline& contour : contours)
        if (contour.GetBox().bottom > body.top || contour.GetBox().top < body.bottom)
            mark.Append(contour, 0);
    return mark.points.empty() ? std::nullopt : std::optional(mark);
}

// The order of the attempts counts: a face that needs shaping never gets to the ligatures, and a
// ligature of the face goes before letters set side by side. One missing or empty glyph among
// those letters gives up the whole character.
std::optional<COutline> FindOutline(const CTypeface& typeface, const CCharacter& character)
{
    if (character.isMarkOnly)
        return FindMark(typeface, character.text[0]);
    if (character.form == GlyphForm::SmallCapital)
        return FindSmallCapital(typeface, character.text[0]);
    if (typeface.NeedsShaping())
        return ShapeCharacter(typeface, character.text);
    if (auto ligature = typeface.FindLigature(character.text))
        return ligature;
    COutline joined;
    for (const char32_t letter : character.text) {
        std::optional<COutline> glyph = typeface.FindGlyph(letter, character.form);
        if (!glyph || glyph->points.empty())
            return std::nullopt;
        // Each letter after the first starts 0.06 before the advance reached so far.
        joined.Append(*glyph, joined.points.empty() ? 0 : joined.advance - LigatureOverlap);
    }
    return joined;
}

GridId GetGrapheme(const CSampleSet& set, const std::string& name)
{
    const std::optional<GridId> grid = FindGridByName(name);
    if (!grid)
        throw std::runtime_error(set.name + ": no grapheme is named \"" + name + '"');
    return *grid;
}

// Each code point becomes a single UTF-16 unit, so the text has to lie in the Basic Multilingual
// Plane.
std::string GetName(const std::u32string& text)
{
    return Vsk::ToUtf8(std::u16string(text.begin(), text.end()));
}

// The first rule that lists the text and whose trait the outline shows wins, so the order of the
// rules matters. A star at the end of a rule's grapheme is replaced by the text: "x*" gives "xl"
// for an l. NoGrid means that no rule fits.
GridId ApplyShapeRules(const CSampleSet& set, const std::u32string& text, const COutline& outline, float slant)
{
    for (const auto& [texts, trait, grapheme] : set.shapeRules)
        if (std::ranges::count(texts, text) > 0 && HasTrait(outline, slant, trait))
            return GetGrapheme(set, grapheme.ends_with('*') ? grapheme.substr(0, grapheme.size() - 1) + GetName(text)
                                                            : grapheme);
    return NoGrid;
}

GridId FindGrapheme(const CSampleSet& set, const CTypeface& typeface, const CGlyph& glyph)
{
    if (const GridId grid = ApplyShapeRules(set, glyph.text, glyph.outline, glyph.slant); grid != NoGrid)
        return grid;
    // An accented letter follows the rules of its base, where the base's grapheme has a form with that accent.
    const CLetterAccentEntry& accent = GetLetterAccentTable()[static_cast<char16_t>(glyph.text[0])];
    if (const std::optional<COutline> base =
            accent.base != 0 && IsSeparableAccent(accent.kind) ? typeface.FindGlyph(accent.base) : std::nullopt) {
        const GridId baseGrid = ApplyShapeRules(set, { accent.base }, *base, glyph.slant);
        if (const GridId grid = GetGridAccentTable().FindVariant(baseGrid, accent.kind); grid != NoGrid)
            return grid;
    }
    // Without a rule the text itself has to name a grapheme, or the whole construction fails with
    // an exception.
    return GetGrapheme(set, GetName(glyph.text));
}

} // namespace

CTypeCase::CTypeCase(const CSampleSet& set)
{
    float total = 0;
    for (const CFace& face : set.faces)
        total += face.share;
    for (const CFace& face : set.faces)
        AddFace(set, face, face.share / total);
    if (allGlyphs_.IsEmpty())
        throw std::runtime_error(set.name + ": the faces have none of the characters");
    for (auto& [grid, shape] : shapes_) {
        float share = 0;
        for (const auto& [face, faceShare] : shape.faceShares)
            share += faceShare;
        // The sum so far is the frequency times the share, so this leaves the frequency times the
        // root of the share. A character of frequency 5 in a face with a share of 0.04 has 0.2
        // here, and 0.2 / 0.2 = 1.
        shape.frequency /= std::sqrt(share);
    }
}

void CTypeCase::AddFace(const CSampleSet& set, const CFace& source, float share)
{
    const CTypeface typeface(source.fileName);
    const float slant = typeface.GetSlant();
    const int face = static_cast<int>(glyphsByFace_.size());
    glyphsByFace_.emplace_back();
    // Seeded by the number of the face, so that its draws do not depend on how many the faces
    // before it took.
    CRandom random(set.seed, face);
    for (const CCharacter& character : set.characters) {
        const char32_t first = character.text[0];
        CGlyph glyph{ .text = character.text, .scripts = GetScripts(first), .face = face, .slant = slant };
        if (IsJoiningCharacter(first)) {
            for (int word = 0; word < WordsForEachLetter; ++word) {
                if (const auto letter = ShapeJoinedLetter(typeface, character.text, set.characters, random)) {
                    glyph.outline = letter->outline;
                    glyph.leftJoin = letter->leftJoin;
                    glyph.rightJoin = letter->rightJoin;
                    // A word that could not be set takes its part of the weight with it: if 6 of
                    // the 8 succeed, the letter has 0.75 of its weight in this face.
                    AddGlyph(set, typeface, glyph, share, character.frequency, 1.F / WordsForEachLetter);
                }
            }
        } else if (const std::optional<COutline> outline = FindOutline(typeface, character)) {
            glyph.outline = *outline;
            glyph.outline.Scale(source.isNarrowed ? Narrowing : 1, 1);
            glyph.isCapitalHigh =
                IsCapitalOrFigure(first) && !character.isMarkOnly && outline->GetBox().top >= LeastCapitalHeight;
            AddGlyph(set, typeface, glyph, share, character.frequency);
        }
    }
}

// The glyph takes this part of the weight of its character in its face.
void CTypeCase::AddGlyph(const CSampleSet& set, const CTypeface& typeface, CGlyph glyph, float faceShare,
                         float frequency, float part)
{
    glyph.grid = FindGrapheme(set, typeface, glyph);
    // The lotteries keep plain pointers, so each glyph has its own allocation, which stays in
    // place when the vector grows.
    const CGlyph* const added = glyphs_.emplace_back(std::make_unique<CGlyph>(std::move(glyph))).get();
    const float weight = faceShare * frequency * part;
    CShape& shape = shapes_[added->grid];
    shape.scripts |= added->scripts;
    shape.frequency += weight;
    // Set, not added up: a face that shows a grapheme with several glyphs still counts once in the
    // sum under the root.
    shape.faceShares[added->face] = faceShare;
    shape.glyphs.Add(added, weight);
    // The frequencies of a recipe are evened out, so that rare letters get samples enough. Text is less even.
    allGlyphs_.Add(added, weight * frequency);
    // A joined outline already contains its neighbours, so it must not be drawn as a neighbour
    // itself. The last lottery is the one that AddFace has just opened for this face.
    if (!added->IsJoined())
        glyphsByFace_.back().Add(added, weight * frequency);
    texts_.insert(added->text);
}

CGridSet CTypeCase::ListGraphemes() const
{
    CGridSet graphemes;
    for (const auto& [grid, shape] : shapes_)
        graphemes.Add(grid);
    return graphemes;
}

// Draws until the scripts overlap. An unjoined glyph is in the lottery of its own face, so it may
// be drawn itself; a joined one depends on the face having an unjoined glyph that shares its
// script, such as a figure.
const CGlyph& CTypeCase::DrawNeighbour(const CGlyph& glyph, CRandom& random) const
{
    for (;;) {
        const CGlyph& neighbour = *glyphsByFace_[glyph.face].Draw(random);
        if (neighbour.scripts.HasAny(glyph.scripts))
            return neighbour;
    }
}

} // namespace Kestrel

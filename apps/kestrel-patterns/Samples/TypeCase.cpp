#include "Samples/TypeCase.h"

#include "Samples/GlyphTraits.h"
#include "Samples/ShapedGlyphs.h"
#include <Kestrel/Utf8.h>

#include <cmath>

namespace Kestrel {
namespace {

// In x-heights.
constexpr float SmallCapitalHeight = 1.05F;
constexpr float LeastCapitalHeight = 1.2F;
constexpr float LigatureOverlap = 0.06F;
constexpr float SmallCapitalWidening = 1.15F;
// A joining letter is set between so many pairs of neighbours in each face.
constexpr int WordsForEachLetter = 8;

bool IsCyrillic(char32_t character)
{
    return character >= U'Ѐ' && character <= U'ӿ';
}

bool IsLatinLetter(char32_t character)
{
    return (character >= U'A' && character <= U'Z') || (character >= U'a' && character <= U'z')
           || (character >= U'À' && character <= U'ɏ') || (character >= U'ﬀ' && character <= U'ﬆ');
}

bool IsCapitalOrFigure(char32_t character)
{
    return (character >= U'A' && character <= U'Z') || (character >= U'А' && character <= U'Я')
           || (character >= U'0' && character <= U'9') || (character >= U'À' && character <= U'Þ')
           || (character >= U'⑀' && character <= U'⑉');
}

Scripts GetScripts(char32_t character)
{
    if (IsCyrillic(character))
        return Script::Cyrillic;
    if (character >= U'\u0590' && character <= U'\u05FF')
        return Script::Hebrew;
    if (character >= U'\u0E00' && character <= U'\u0E7F')
        return Script::Thai;
    if ((character >= U'\u0600' && character <= U'\u06FF') || IsJoiningCharacter(character))
        return Script::Arabic;
    return IsLatinLetter(character) ? Script::Latin : AllScripts;
}

// The face's own small capital, or else its capital made smaller.
std::optional<COutline> FindSmallCapital(const CTypeface& typeface, char32_t capital)
{
    if (auto glyph = typeface.FindGlyph(capital - U'A' + U'a', GlyphForm::SmallCapital))
        return glyph;
    std::optional<COutline> glyph = typeface.FindGlyph(capital);
    if (glyph) {
        const float scale = SmallCapitalHeight / glyph->GetBox().top;
        glyph->Scale(scale * SmallCapitalWidening, scale);
    }
    return glyph;
}

std::optional<COutline> FindOutline(const CTypeface& typeface, const CCharacter& character)
{
    if (character.form == GlyphForm::SmallCapital)
        return FindSmallCapital(typeface, character.text[0]);
    if (typeface.NeedsShaping())
        return ShapeCharacter(typeface, character.text);
    COutline joined;
    for (const char32_t letter : character.text) {
        std::optional<COutline> glyph = typeface.FindGlyph(letter, character.form);
        if (!glyph || glyph->points.empty())
            return std::nullopt;
        joined.Append(*glyph, joined.points.empty() ? 0 : joined.advance - LigatureOverlap);
    }
    return joined;
}

GridId FindGrapheme(const CSampleSet& set, const CGlyph& glyph)
{
    std::string name = Vsk::ToUtf8(std::u16string(glyph.text.begin(), glyph.text.end()));
    for (const CShapeRule& rule : set.shapeRules) {
        if (std::ranges::count(rule.texts, glyph.text) > 0 && HasTrait(glyph.outline, glyph.slant, rule.trait)) {
            name =
                rule.grapheme.ends_with('*') ? rule.grapheme.substr(0, rule.grapheme.size() - 1) + name : rule.grapheme;
            break;
        }
    }
    const std::optional<GridId> grid = FindGridByName(name);
    if (!grid)
        throw std::runtime_error(set.name + ": no grapheme is named \"" + name + '"');
    return *grid;
}

} // namespace

CTypeCase::CTypeCase(const CSampleSet& set)
{
    float total = 0;
    for (const CFace& face : set.faces)
        total += face.share;
    for (const CFace& face : set.faces)
        AddFace(set, face.fileName, face.share / total);
    if (allGlyphs_.IsEmpty())
        throw std::runtime_error(set.name + ": the faces have none of the characters");
    for (auto& [grid, shape] : shapes_) {
        float share = 0;
        for (const auto& [face, faceShare] : shape.faceShares)
            share += faceShare;
        shape.frequency /= std::sqrt(share);
    }
}

void CTypeCase::AddFace(const CSampleSet& set, const std::string& fileName, float share)
{
    const CTypeface typeface(fileName);
    const float slant = typeface.GetSlant();
    const int face = static_cast<int>(glyphsByFace_.size());
    glyphsByFace_.emplace_back();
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
                    AddGlyph(set, glyph, share, character.frequency, 1.F / WordsForEachLetter);
                }
            }
        } else if (const std::optional<COutline> outline = FindOutline(typeface, character)) {
            glyph.outline = *outline;
            glyph.isCapitalHigh = IsCapitalOrFigure(first) && outline->GetBox().top >= LeastCapitalHeight;
            AddGlyph(set, glyph, share, character.frequency);
        }
    }
}

// The glyph takes this part of the weight of its character in its face.
void CTypeCase::AddGlyph(const CSampleSet& set, CGlyph glyph, float faceShare, float frequency, float part)
{
    glyph.grid = FindGrapheme(set, glyph);
    const CGlyph* const added = glyphs_.emplace_back(std::make_unique<CGlyph>(std::move(glyph))).get();
    const float weight = faceShare * frequency * part;
    CShape& shape = shapes_[added->grid];
    shape.scripts |= added->scripts;
    shape.frequency += weight;
    shape.faceShares[added->face] = faceShare;
    shape.glyphs.Add(added, weight);
    // The frequencies of a recipe are evened out, so that rare letters get samples enough. Text is less even.
    allGlyphs_.Add(added, weight * frequency);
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

const CGlyph& CTypeCase::DrawNeighbour(const CGlyph& glyph, CRandom& random) const
{
    for (;;) {
        const CGlyph& neighbour = *glyphsByFace_[glyph.face].Draw(random);
        if (neighbour.scripts.HasAny(glyph.scripts))
            return neighbour;
    }
}

} // namespace Kestrel

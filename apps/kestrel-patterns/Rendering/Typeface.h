// An installed font as a source of glyph outlines. Outlines are measured in x-heights, the unit in which the
// recognizers measure a line.
#pragma once

#include "Rendering/Outline.h"

#include <map>
#include <memory>
#include <optional>
#include <string>

struct FT_FaceRec_;

namespace Kestrel {

enum class GlyphForm { Regular, OldStyleFigure, LiningFigure, SmallCapital };

struct CShapedGlyph {
    COutline outline;   // where it stands in its line
    size_t cluster = 0; // the first of the characters that it shows
};

class CTypeface {
public:
    // Finds the font among the installed ones by its file name, such as "LiberationSerif-Regular.ttf".
    // "#2" after the name of a collection picks its third face.
    // A name that ends in ".glyphs" is one of the drawn faces in data/faces. With ":fraktur" after the name, the
    // letters are those of the font's Fraktur alphabet for mathematics, and with ":bold-fraktur" of its bold one. With
    // ":hebrew", ":thai" or ":arabic", the x-height is that of the script, and a text in the face is shaped. Throws
    // when there is no such font.
    explicit CTypeface(const std::string& fileName);

    std::optional<COutline> FindGlyph(char32_t character, GlyphForm form = GlyphForm::Regular) const;
    bool HasGlyph(char32_t character) const
    {
        return face_ ? FindGlyphIndex(character, GlyphForm::Regular) != 0 : drawnGlyphs_.contains(character);
    }
    // The glyph that the font has for several small letters together, by its conventional name. Mathematics has none,
    // but a tz is made for it.
    std::optional<COutline> FindLigature(std::u32string_view letters) const;
    bool NeedsShaping() const { return needsShaping_; }
    // The glyphs of a line from left to right; none if the font lacks a character.
    std::vector<CShapedGlyph> Shape(std::u32string_view text) const;
    float GetXHeightPerEm() const { return xHeight_ / unitsPerEm_; }
    // How far the stems lean to the right for each unit of height.
    float GetSlant() const;

private:
    std::shared_ptr<FT_FaceRec_> face_;
    std::map<char32_t, COutline> drawnGlyphs_; // instead of a face
    bool isFraktur_ = false;
    bool isBoldFraktur_ = false;
    bool needsShaping_ = false;
    float unitsPerEm_ = 2;
    float xHeight_ = 1; // in font units
    float baseLine_ = 0;

    unsigned FindGlyphIndex(char32_t character, GlyphForm form) const;
    std::optional<COutline> LoadGlyph(unsigned index) const;
    std::optional<COutline> MakeFrakturLetter(char32_t character) const;
};

} // namespace Kestrel

// From the fonts and codes of PDF to those of a text layer.
#pragma once

#include <Kestrel/TextLayer.h>

#include <map>
#include <span>

class GfxFont;

namespace Kestrel {

uint32_t GetFontId(const GfxFont& font);
CLayerFont DescribeFont(const GfxFont& font);

// Against the size that the font is set in. Only a font of drawn glyphs has a scale of its own.
double GetEmScale(const GfxFont& font);

// A large sign of a TeX formula, which hangs from its origin.
struct CHangingSign {
    // 0 for a piece of one that is drawn elsewhere.
    char16_t code = 0;
    // Of the base line of its formula, in ems below the origin.
    double depth = 0;
};

// By the codes that the font gives them.
std::map<unsigned, CHangingSign> FindHangingSigns(const GfxFont& font);

// Whether it is written over or under a letter.
bool IsMark(char16_t code);

// Some programs swap the two bytes of each code of a ligature, which makes rare ideographs of its letters. Takes the
// codes of one glyph.
std::vector<unsigned> RestoreSwappedBytes(std::span<const unsigned> codes);

// What a glyph stands for, written as the recognizer writes it. Empty when that is unknown.
std::u16string ToPlainText(std::span<const unsigned> unicode);

// With a single code for a letter and its mark where there is one.
std::u16string Compose(std::u16string_view text);

// The letter with the accent, whichever of the two was drawn first; 0 if there is none.
char16_t ComposeAccent(char16_t first, char16_t second);

} // namespace Kestrel

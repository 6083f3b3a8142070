// What is known about a font of a document: its style, from its name, and what the pages have shown of it so far.
#pragma once

#include <Kestrel/TextLayer.h>
#include <Kestrel/UnicodeSet.h>

#include <map>

namespace Kestrel {

enum class GlyphStyle : uint32_t {
    Italic = 0x1,
    Serif = 0x2,
    SansSerif = 0x4,
    FixedPitch = 0x8,
    Proportional = 0x10,
    Bold = 0x20,
    NormalWeight = 0x40,
    Capitals = 0x800,
    Unmapped = 0x2000,
    LigaturePart = 0x8000,
    NoFill = 0x10000,
    NamelessFont = 0x80000, // the name of the font tells nothing
    Emboldened = 0x200000,  // stroked or printed twice
    Skewed = 0x400000,
};
using GlyphStyles = Vsk::CFlags<GlyphStyle>;

class PDFFontExtendedData {
public:
    explicit PDFFontExtendedData(const CLayerFont& font);

    const GlyphStyles attributes;
    bool hasControlCharacters = false;
    // One of its codes has been found to be wrong.
    bool isUntrusted = false;
    // The codes of the glyphs that have been read.
    Vsk::CUnicodeSet seenCodes;
    // The cells that were read as their codes say, less the others.
    int codeBalance = 0;
    // The cells that were read as slanted, less those read as upright.
    int slantBalance = 0;

    // Many of its codes have been tried, and all were right.
    bool IsTrusted() const;
    bool HasLikelyCodes() const { return codeBalance >= 0; }

    // The code that the font has for a space is the one that most often lies in white.
    void VoteFontChar(char16_t code);
    char16_t GetFontSpaceChar() const { return spaceVotes_ > 0 ? spaceCode_ : u' '; }
    bool IsFontSpaceReliable() const;

    // How far the ink of a glyph lies right of its box's middle: twice that, in percent of the font's size.
    void AddFontOffset(int offset);
    std::optional<int> MeanOffset() const;

private:
    char16_t spaceCode_ = 0;
    int spaceVotes_ = 0;
    int64_t offsetSum_ = 0;
    int64_t offsetCount_ = 0;
};

using CFontTable = std::map<uint32_t, PDFFontExtendedData>;

} // namespace Kestrel

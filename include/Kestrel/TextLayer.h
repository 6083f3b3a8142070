// The letters that a document made by a program carries with a page. Their places are exact, their codes may be wrong.
// Coordinates and lengths are pixels of the page, at the resolution of the blocks' images.
#pragma once

#include <Kestrel/Flags.h>
#include <Kestrel/PageBlock.h>

#include <optional>
#include <string>
#include <vector>

namespace Kestrel {

// These are not the bits of a PDF font descriptor.
enum class LayerFontFlag : uint32_t { FixedPitch = 0x1, Serif = 0x2, Italic = 0x8, Capitals = 0x80 };

struct CLayerFont {
    // Stands for the same font on every page of the document.
    uint32_t id = 0;
    // Words such as "Bold" or "Sans" in it count.
    std::string name;
    Vsk::CFlags<LayerFontFlag> flags;
    // The advances of its glyphs, in any unit.
    std::vector<int> widths;
    // The boxes of its glyphs cannot be relied on, so they are read from the image alone.
    bool isImageOnly = false;
};

struct CLayerCharacter {
    // Stands for the shape within its font. A sound font that has the code here is believed sooner.
    uint32_t glyph = 0;
    char16_t code = 0;
    // On the base line.
    CPoint origin;
    // From the origin to the next character's, and from the font's ascent to its descent.
    CRect box;
    // One of the codes of a ligature, which all have the same box.
    bool isLigaturePart = false;
    // The document does not say what the glyph means, and the code is made up.
    bool isUnmapped = false;
};

enum class TextRenderMode { Filled, Stroked, FilledAndStroked, Invisible };

// Characters that follow each other without a jump. A word space is a character, or lies between two runs.
struct CLayerRun {
    // An index into the layer's fonts.
    int font = 0;
    std::vector<CLayerCharacter> characters;
    // What is painted later has a greater one.
    int paintOrder = 0;
    // A run that goes in none of the four directions is ignored.
    std::optional<TextDirection> direction = TextDirection::Right;
    TextRenderMode renderMode = TextRenderMode::Filled;
    // An upright font is drawn slanted.
    bool isSkewed = false;
    double fontSize = 0;
    // Of the small letters; 0 when unknown.
    double glyphHeight = 0;
    // What the boxes have been widened by, before the scaling.
    double characterSpacing = 0;
    double wordSpacing = 0;
    // In percent.
    double horizontalScaling = 100;
    // 0x00BBGGRR, as in the image. None for glyphs that are not filled with one plain colour.
    std::optional<uint32_t> fillColor = 0;
    uint32_t strokeColor = 0;
    double strokeWidth = 0;
};

struct CLayerDrawing {
    CRect bounds;
    int paintOrder = 0;
};

struct CTextLayer {
    // What is learned about the fonts serves the later pages with the same key. Without a key nothing is learned.
    std::string documentKey;
    std::vector<CLayerFont> fonts;
    std::vector<CLayerRun> runs;
    std::vector<CLayerDrawing> pictures;
    std::vector<CLayerDrawing> paths;
};

} // namespace Kestrel

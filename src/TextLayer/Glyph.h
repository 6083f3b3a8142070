// The characters of a text layer as this layer works with them: checked, and within the range of a page.
#pragma once

#include "TextLayer/FontData.h"

#include <cmath>

namespace Kestrel {

// Halves go up. The lengths of a run are bounded so that what is computed from them fits.
inline int RoundLength(double length)
{
    return static_cast<int>(std::floor(length + 0.5));
}

// What the characters of a run share.
struct CXCharRun {
    // Among the runs of the host's layer.
    int index = 0;
    uint32_t fontId = 0;
    PDFFontExtendedData* font = nullptr;
    bool isImageOnly = false;
    int paintOrder = 0;
    TextRenderMode renderMode = TextRenderMode::Filled;
    bool isSkewed = false;
    // 0 when unknown.
    double fontSize = 0;
    double glyphHeight = 0;
    double horizontalScaling = 0;
    double characterSpacing = 0;
    double wordSpacing = 0;
    uint32_t strokeColor = 0;

    // What the box of a character has been widened by.
    int SpacingOf(char16_t code) const
    {
        return static_cast<int>(
            std::ceil((characterSpacing + (code == u' ' ? wordSpacing : 0)) * horizontalScaling / 100));
    }
};

struct CXChar {
    const CXCharRun* run = nullptr;
    int indexInRun = 0;
    char16_t code = 0;
    uint32_t glyph = 0;
    // As the layer has it, and without the spacing.
    CRect layerBox;
    CRect box;
    CPoint origin;
    std::optional<uint32_t> fillColor;
    GlyphStyles style;

    PDFFontExtendedData& Font() const { return *run->font; }
    bool Has(GlyphStyle flag) const { return style.Has(flag); }
    bool IsSpace() const { return code == Font().GetFontSpaceChar(); }
    bool IsReliableSpace() const { return IsSpace() && Font().IsFontSpaceReliable(); }
    // Of its fill, as a gray image has it.
    int Darkness() const;

    // Names the shape within the document, unless either half is all ones.
    uint64_t Key() const { return uint64_t{ run->fontId } << 32 | glyph; }
    bool HasValidKey() const { return run->fontId != UINT32_MAX && glyph != UINT32_MAX; }
};

// A character on a line, in the coordinates of its block's image. The codes of a ligature make one glyph.
struct CXGlyph : CXChar {
    std::u16string text;

    // These are known of a glyph that has been seen before in the same size; the box is empty otherwise.
    CRect inkBox;
    int strokeWidthInTenths = 0;
    int inkArea = 0;
    std::optional<int> attribute;

    // Its font has been read as slanted more often than as upright.
    bool IsFontItalic() const { return Font().slantBalance > 1; }
};

} // namespace Kestrel

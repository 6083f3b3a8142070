// The glyphs of the text layer that lie on one line.
#pragma once

#include "TextLayer/Preprocessor.h"

namespace Kestrel {

struct CXLineGlyphs {
    // From left to right. None when a picture has been painted over the line.
    std::vector<CXGlyph> glyphs;
    // Some of the ink may be text that has no glyph: a small drawing, or a font that is only in the image.
    bool hasOtherInk = false;
    // Counts those that are painted over, whose outlines may still show.
    bool hasUnfilledGlyph = false;
};

// `line` is a rectangle of the block's image. A font that uses a code outside the alphabet loses its trust.
CXLineGlyphs BuildLineGlyphs(const CXTextPreprocessor& page, const CPageBlock& block, const CRect& line,
                             const Vsk::CUnicodeSet& alphabet);

// Tells the glyph that a cell shows. It goes on from its last answer, so cells are best asked about from left to right.
class CGlyphFinder {
public:
    explicit CGlyphFinder(const std::vector<CXGlyph>& glyphs) : glyphs_(glyphs) {}

    // A cell that overlaps the next one may reach into that one's glyph.
    std::optional<int> FindLayerCharForCell(const CRect& cell, bool overlapsNext, bool isSlanted);

private:
    bool ReachesIntoNext(const CRect& cell, size_t index) const;

    const std::vector<CXGlyph>& glyphs_;
    size_t cursor_ = 0;
};

} // namespace Kestrel

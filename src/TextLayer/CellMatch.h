// A cell together with the glyph that it shows: what the glyph tells about the cell, and the cell about the glyph.
#pragma once

#include "Lines/Graph/ImageRecognizer.h"
#include "TextLayer/Pattern.h"

namespace Kestrel {

struct CCellMatch {
    const CImageRecognizer& cell;
    // Of the cell, in the image of the block.
    CRect rect;
    const CXGlyph& glyph;

    // What the layer's code says, for a glyph that has not been read yet. A code that has no grapheme costs the font
    // its trust.
    std::optional<CLayerReading> ReadCode() const;
    // Holds the code against what the cell was read as, and adds to the statistics of the font.
    void TeachFont(const CLayerReading& reading) const;
    CXObservation Observe(CLayerReading reading) const;

    // A known reading of the glyph as a variant of this cell.
    CRecVariant ToVariant(const CXPatternVariant& known) const;
};

} // namespace Kestrel

// Brings a cell to the fixed size, slant and stroke weight at which a raster pattern store compares it.
#pragma once

#include "Images/Cell/MetricImage.h"
#include <Kestrel/Flags.h>

namespace Kestrel {

// KeepThin overrides FitStrokes, which overrides Centred. Pattern files store these values.
enum class StretchFlag : std::uint32_t {
    // The centre of the ink goes to the middle.
    Centred = 0x01,
    Deslant = 0x02,
    // Very flat and very narrow cells keep something of their proportions.
    LimitAspect = 0x04,
    // Strokes come out a fifth of the size wide, and none is lost.
    FitStrokes = 0x08,
    // Strokes come out about three pixels wide.
    KeepThin = 0x10,
};

struct CStretchKey {
    // What the cell's width is brought to: the height of the result.
    int firstSize = 14;
    // What the cell's height is brought to: the width of the result.
    int secondSize = 14;
    Vsk::CFlags<StretchFlag> flags = StretchFlag::LimitAspect;

    bool operator==(const CStretchKey&) const = default;
};

// The result is transposed: its row i is column i of the stretched cell. Null for an empty cell.
CRLEImage BuildStretchedImage(const CMetricImage& cell, const CStretchKey& key);

} // namespace Kestrel

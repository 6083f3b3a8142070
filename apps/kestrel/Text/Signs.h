// The signs of business print that the library lacks, or takes for others of their shape.
#pragma once

#include "Text/TextParts.h"

#include <Kestrel/PageBlock.h>

#include <optional>
#include <span>

namespace Kestrel {

// What a page tells about its signs. Lengths are in heights of the small letters.
struct CSignMeasures {
    std::optional<double> fullStop; // its width
    double leastCommaDepth = 0;     // how far below the base line a mark must reach to be a comma
    bool isCyrillic = false;
};

CSignMeasures MeasureSigns(std::span<CPageBlock> blocks);

// Restores · × − № º ² ³, the l of litres and the commas of small print.
void TellSigns(CWords& words, int xHeight, const CSignMeasures& page);

} // namespace Kestrel

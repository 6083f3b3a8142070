// CJK characters stand in cells of one width. These find that width from the white gaps of a line, and then the gaps
// at which the characters most likely begin.
#pragma once

#include "Images/Cell/CjkLineGeometry.h"
#include "Images/Rle/GapFinder.h"

#include <span>

namespace Kestrel {

// From this weight on, a measure is relied on.
inline constexpr int ReliableCjkWeight = 30;

// What is assumed of a line that shows no pitch.
CCjkSizeRange GetDefaultPitch(int xHeight);

struct CCjkLineTraits {
    int height = 0;
    bool isColumn = false;
    bool isKorean = false;

    // Hangul syllables fill their cells unevenly, so their gaps count as this much wider.
    int GapWidening() const { return isKorean ? height / 8 : 0; }
};

// The distances from the end of a gap at which another gap is likeliest.
CCjkSizeRange MeasurePitch(std::span<const CGap> gaps, const CCjkLineTraits& line);

// Between two gaps, by their indices.
struct CCjkCellSpan {
    int start = 0;
    int end = 0;

    bool operator==(const CCjkCellSpan&) const = default;
};

// The cells that fit the pitch, on the way through the gaps that covers the most with them.
std::vector<CCjkCellSpan> FindFittingCells(std::span<const CGap> gaps, const CCjkSizeRange& pitch,
                                           const CCjkLineTraits& line);

} // namespace Kestrel

// Tells bold and very thin print from how thick the strokes are and how densely they fill the lower half of the line.
#pragma once

#include "Platform/Vsk/Setup.h"

#include <optional>

namespace Kestrel {

class CLine;
struct CFragmentImageInfo;

extern const Vsk::CCacheSetup<bool> UseSuperThin;

struct CStrokeVerdict {
    // None when there were too few strokes to measure.
    std::optional<Vsk::rational> strokeWidth;
    bool isBold = false;
    // Thickening the strokes is worth a try.
    bool isSuperThin = false;
};

// How thickening has fared on the pieces before. The more often it won, the sooner print counts as thin.
struct CThinPrintHistory {
    int wins = 0;
    int losses = 0;
};

// Needs only the line's gaps. A whole line is never called thin.
CStrokeVerdict DetectBoldLine(const CLine& line);
// `baseLine` is a row of the line's image.
CStrokeVerdict DetectBoldPiece(const CFragmentImageInfo& piece, int baseLine, CThinPrintHistory history);

} // namespace Kestrel

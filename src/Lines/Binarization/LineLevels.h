// The bilevel versions of a gray line. The hypotheses read the thinner or the bolder one where the main one reads
// badly.
#pragma once

#include "Lines/Binarization/Binarizer.h"

#include <array>

namespace Kestrel {

// The main level holds the thin one and lies inside the bold one. That of the second pass is the bold one too, but for
// Vietnamese.
enum BinarizationLevel { MainLevel, ThinLevel, BoldLevel, SecondPassLevel, BinarizationLevelCount };

struct CLineLevels {
    std::array<CRLEImage, BinarizationLevelCount> images;
    // These three are empty for a line that came as a bilevel image.
    std::array<Thresholds, BinarizationLevelCount> thresholds;
    CGrayImage binarizedImage;
    CDarknessRange range;
};

// Follows the languages of the current parameters.
CLineLevels BinarizeLine(CGrayImage image, const CLineImageInfo& line, BinarizationMode mode, bool maySharpen);

} // namespace Kestrel

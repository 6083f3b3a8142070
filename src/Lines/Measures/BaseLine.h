// Measures the base line of an image from its ink, to check the one that the host gave.
#pragma once

#include "Images/Rle/GapFinder.h"

#include <Kestrel/TextType.h>

namespace Kestrel {

// The best estimate, and an alternative for the hypotheses to try. They are equal when there is no doubt.
struct CBaseLines {
    int first = 0;
    int second = 0;

    bool operator==(const CBaseLines&) const = default;
};

// What is believed of an image before it is measured.
struct CBaseLineGuess {
    int baseLine = 0;
    int xHeight = 0;
    TextTypes textType;
};

// The base line at the start of a line, from its first few words left of `rightLimit`. A line that has too few is
// measured as a whole if `mayUseWholeImage`.
CBaseLines MeasureBaseLines(const CRLEImage& image, const CGapFinder& gaps, const CBaseLineGuess& guess,
                            std::optional<int> rightLimit, bool mayUseWholeImage);

// The base line of a word.
int EstimateBaseLine(const CRLEImage& image, const CBaseLineGuess& guess);

} // namespace Kestrel

// The 73 measures by which the omnifont patterns know a character: seven for each of ten bands of scan lines (rows,
// columns and diagonals), then three of the whole cell. Each runs from 0 to 30.
#pragma once

#include "Images/Cell/RecognizerImage.h"

#include <array>
#include <cstdint>

namespace Kestrel {

constexpr int MaxFeatureValue = 30;

struct CCharacterFeatures : std::array<uint8_t, 73> {
    static constexpr int Count = 73;
    // The measures of the whole cell.
    static constexpr int Aspect = 70;
    static constexpr int Position = 71;
    static constexpr int Height = 72;
};

CCharacterFeatures CalculateFeatures(const CGraphemeImage& image);
// Computed once for a cell.
const CCharacterFeatures& GetFeatures(const CRecognizerImage& cell);

// Rewrites the measures of the whole cell as if the character stood on the base line and filled the line.
void CalculateCjkGlobalFeatures(CCharacterFeatures& features, const CGraphemeImage& image);
int GetHeightBelowBaseRow(const CGraphemeImage& image);

// The strips along the two diagonals of an image that is no wider than high, set upright side by side with an empty
// column between them.
CRLEImage BuildDiagonalBandImage(const CRLEImage& image);

} // namespace Kestrel

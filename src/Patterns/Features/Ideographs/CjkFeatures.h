// The three families of features that are taken from a cell's CJK adjusted image. Every value lies in 0..30. Each
// family is computed once for a cell, which must not be empty.
#pragma once

#include <cstdint>
#include <span>

namespace Kestrel {

class CRecognizerImage;

// The measures of 22 bands, three of the whole cell, and the responses to 80 waves.
inline constexpr int CjkFeatureCount = 259;
std::span<const uint8_t> GetCjkFeatures(const CRecognizerImage& cell);

// The border profiles, the triangle features and the Fourier features.
inline constexpr int MildCjkFeatureCount = 130;
std::span<const uint8_t> GetMildCjkFeatures(const CRecognizerImage& cell);

// The ink, the edges and the white of eleven soft zones, and the shifted Fourier features.
inline constexpr int AdditionalCjkFeatureCount = 98;
std::span<const uint8_t> GetAdditionalCjkFeatures(const CRecognizerImage& cell);

} // namespace Kestrel

// CCITT Group 4 (ITU-T T.6) coding. A stream holds the coded rows and nothing else: no size, line ends or end code.
#pragma once

#include "Images/Rle/RLEImage.h"

namespace Kestrel {

inline constexpr Vsk::CError ERR_KS_IMP_DECOMPRESSION_ERROR{ "ERR_KS_IMP_DECOMPRESSION_ERROR",
                                                             "the compressed image is damaged" };

// The last byte is filled up with zero bits.
std::vector<std::uint8_t> EncodeGroup4(const CRLEImage& image);
// Ignores whatever follows the last row. Time and memory are in proportion to the length of the stream.
CRLEImage DecodeGroup4(std::span<const std::uint8_t> stream, int width, int height);

} // namespace Kestrel

// The encoding of the numbers in byte code.
#pragma once

#include <cstdint>

namespace Kestrel::Qel {

// Codes, indexes and integer literals below this take one byte; any other is this byte and 32 bits.
inline constexpr std::uint8_t LongIndexMark = 0xFF;
// Of one offset in a block.
inline constexpr int BlockSlotSize = 4;

template <class Unsigned>
Unsigned ReadLittleEndian(const std::uint8_t* bytes)
{
    Unsigned value = 0;
    for (unsigned i = 0; i < sizeof(Unsigned); ++i)
        value |= static_cast<Unsigned>(Unsigned{ bytes[i] } << (8 * i));
    return value;
}

} // namespace Kestrel::Qel

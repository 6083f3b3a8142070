// Leptonica's image, owned the C++ way.
#pragma once

#include <Kestrel/PageImage.h>

#include <leptonica/allheaders.h>

#include <cmath>
#include <memory>
#include <stdexcept>

namespace Kestrel {

using CPix = std::shared_ptr<PIX>;

// Takes over the result of a Leptonica call; those answer null when they run out of memory.
inline CPix Own(PIX* pix)
{
    if (pix == nullptr)
        throw std::runtime_error("the image is too large to be processed");
    return { pix, [](PIX* owned) { pixDestroy(&owned); } };
}

// To whole pixels.
inline int Round(double value)
{
    return int(std::lround(value));
}

inline int WidthOf(const CPix& pix)
{
    return pixGetWidth(pix.get());
}
inline int HeightOf(const CPix& pix)
{
    return pixGetHeight(pix.get());
}

// Black where the shade is below the threshold.
inline CPix Binarize(const CPix& gray, int threshold)
{
    return Own(pixThresholdToBinary(gray.get(), threshold));
}

// Leptonica keeps its bytes in 32-bit words; this leaves the image fit only for reading bytes.
inline CPixelRows ToBytes(const CPix& pix)
{
    pixEndianByteSwap(pix.get());
    return { reinterpret_cast<const uint8_t*>(pixGetData(pix.get())), pixGetWpl(pix.get()) * sizeof(l_uint32) };
}

// Adds the black of a bilevel image to another.
inline void Paint(const CPix& target, const CPix& source, int left, int top)
{
    pixRasterop(target.get(), left, top, WidthOf(source), HeightOf(source), PIX_PAINT, source.get(), 0, 0);
}

// Takes it away.
inline void Erase(const CPix& target, const CPix& source, int left, int top)
{
    pixRasterop(target.get(), left, top, WidthOf(source), HeightOf(source), PIX_DST & PIX_NOT(PIX_SRC), source.get(), 0,
                0);
}

} // namespace Kestrel

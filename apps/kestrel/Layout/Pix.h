// Leptonica's image, owned the C++ way.
#pragma once

#include <Kestrel/PageImage.h>
#include <Kestrel/Rect.h>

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

inline bool IsBlack(const CPix& bilevel, int x, int y)
{
    l_uint32 value = 0;
    pixGetPixel(bilevel.get(), x, y, &value);
    return value != 0;
}

constexpr int White = 255; // the shade of blank paper; that of ink is 0

// Of a gray picture.
inline int ShadeAt(const CPix& gray, int x, int y)
{
    return GET_DATA_BYTE(pixGetData(gray.get()) + size_t(y) * pixGetWpl(gray.get()), x);
}

// Black where the shade is below the threshold.
CPix Binarize(const CPix& gray, int threshold);

// The black that rectangles of about this size can cover without covering any white.
inline CPix Open(const CPix& bilevel, int width, int height)
{
    return Own(pixOpenCompBrickDwa(nullptr, bilevel.get(), width, height));
}

// The rectangle must share some pixels with the image.
inline CPix Clip(const CPix& pix, const CRect& rect)
{
    BOX box{ .x = rect.left, .y = rect.top, .w = rect.Width(), .h = rect.Height() };
    return Own(pixClipRectangle(pix.get(), &box, nullptr));
}

// The shade that the given share of the pixels do not exceed: of those under the mask, if there is one. Looks at every
// so many pixels of every so many rows.
inline int FindShade(const CPix& gray, const CPix& mask, double share, int step = 1)
{
    l_float32 shade = 0;
    pixGetRankValueMasked(gray.get(), mask.get(), 0, 0, step, float(share), &shade, nullptr);
    return int(shade);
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

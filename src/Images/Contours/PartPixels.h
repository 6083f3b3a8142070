// The pixels of a contour part in one array, for measures that go over them more than once.
#pragma once

#include "Images/Contours/SingleContourPart.h"
#include "Images/Rle/ScratchArray.h"

namespace Kestrel {

class CPartPixels : public CScratchArray<CImagePoint> {
public:
    // Refuses a part without a contour.
    explicit CPartPixels(const CPartOfOneContour& part);

    int Count() const { return static_cast<int>(size()); }
};

struct CNearestPixel {
    int index = 0;
    int64_t squaredDistance = INT64_MAX;
};

// The first of the nearest pixels if it is nearer than `best`, which is the answer otherwise. Each pixel of the chain
// must touch the one before it, which lets the search leap over those that are far away.
CNearestPixel FindNearestPixel(std::span<const CImagePoint> chain, CImagePoint point, CNearestPixel best = {});

// Positive when the way through the three points turns clockwise.
inline int GetTurn(CImagePoint before, CImagePoint at, CImagePoint after)
{
    const CImageVector arriving = at - before;
    const CImageVector leaving = after - at;
    const int64_t cross = int64_t{ arriving.x } * leaving.y - int64_t{ arriving.y } * leaving.x;
    return (cross > 0) - (cross < 0);
}

constexpr CImageVector ToSubpixels(CImageVector vector)
{
    return { vector.x * SubpixelsPerPixel, vector.y * SubpixelsPerPixel };
}

constexpr CFixedNumber FromSubpixels(int subpixels)
{
    return CFixedNumber::FromRaw(int64_t{ subpixels } * (CFixedNumber::One / SubpixelsPerPixel));
}

// How far the vector leads along the direction, in subpixels.
inline int ProjectInSubpixels(CImageVector vector, int direction)
{
    return GetPerpendicularDeviation(ToSubpixels(vector), direction - 90);
}

} // namespace Kestrel

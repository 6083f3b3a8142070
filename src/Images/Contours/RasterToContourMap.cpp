#include "Images/Contours/RasterToContourMap.h"

#include <algorithm>

namespace Kestrel {

namespace {

uint64_t MakeKey(CImagePoint pixel, Step side)
{
    return uint64_t{ static_cast<uint16_t>(pixel.x) } << 32 | uint64_t{ static_cast<uint16_t>(pixel.y) } << 16
           | static_cast<uint64_t>(side);
}

} // namespace

CRasterToContourMap::CRasterToContourMap(const CContourImage& image)
{
    for (const CContour& contour : image.GetContours()) {
        contour.ForEachStep([&](CImagePoint corner, Step step, int pixelIndex) {
            // White lies on the left hand of a step.
            const uint64_t key = MakeKey(GetPixelOfStep(corner, step), TurnRight(step, -1));
            edges_.push_back({ key, { &contour, pixelIndex % contour.GetPixelCount() } });
        });
    }
    std::ranges::sort(edges_, {}, &CEdge::key);
}

std::optional<CContourPosition> CRasterToContourMap::FindContourPixel(CImagePoint pixel, Step side) const
{
    const uint64_t key = MakeKey(pixel, side);
    const auto found = std::ranges::lower_bound(edges_, key, {}, &CEdge::key);
    if (found == edges_.end() || found->key != key)
        return std::nullopt;
    return found->position;
}

} // namespace Kestrel

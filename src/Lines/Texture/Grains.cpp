/*
 * Lists the connected areas inside a rectangle and derives from their weights and sizes where the
 * ordinary grains of a texture end.
 */
#include "Lines/Texture/Grains.h"

namespace Kestrel {

std::vector<CConnectedArea> FindAreasInRect(const CIndexedImage& image, const CRect& rect, Connectivity connectivity)
{
    // CIndexedImage::Crop asserts that its rectangle lies inside the image, so what sticks out is
    // cut off first.
    const CRect inside = rect & image.Rect();
    if (inside.IsEmpty())
        return {};
    std::vector<CConnectedArea> areas = ExtractConnectedAreas(image.Crop(inside), connectivity).areas;
    for (CConnectedArea& area : areas)
        area.rect = area.rect.Shifted(inside.left, inside.top);
    return areas;
}

CGrainLimits MeasureGrains(const std::vector<CConnectedArea>& areas, const CGrainLimits& expected)
{
    CHistogram weights(0, 4 * expected.weight);
    CHistogram sizes(0, 4 * expected.size);
    for (const CConnectedArea& area : areas) {
        weights.AddClamped(area.pixels);
        sizes.AddClamped(area.Size());
    }
    return { weights.FindValleyAfterPeak(), sizes.FindValleyAfterPeak() };
}

} // namespace Kestrel

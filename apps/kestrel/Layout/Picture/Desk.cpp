#include "Layout/Picture/PictureSteps.h"

#include <algorithm>

namespace Kestrel {

CPix WhitenDesk(PIX* picture)
{
    constexpr int CellSide = 16;          // more than a stroke, so that print on the sheet does not count
    constexpr double LightestDesk = 0.65; // of the paper's shade
    constexpr double MinShare = 0.1;      // of the picture, for the sheet and the desk
    const CPix gray = Own(pixConvertTo8(picture, 0));
    const CPix cells = Own(pixScaleGrayMinMax(gray.get(), CellSide, CellSide, L_CHOOSE_MAX));
    const int paper = FindShade(cells, nullptr, 1 - MinShare);
    const CPix light = Own(pixInvert(nullptr, Binarize(cells, int(LightestDesk * paper)).get()));
    const std::vector<CBlob> areas = FindBlobs(Open(light, 3, 3));
    if (areas.empty())
        return nullptr;
    const CBlob& sheet = *std::ranges::max_element(areas, {}, &CBlob::ink);
    const CPix desk = Own(pixCreateTemplate(light.get()));
    pixSetAll(desk.get());
    for (const CPix& part : { sheet.pixels, Own(pixHolesByFilling(sheet.pixels.get(), 4)) })
        Erase(desk, part, sheet.scanBox.left, sheet.scanBox.top);
    const double share = double(CountInk(desk)) / (WidthOf(desk) * HeightOf(desk));
    if (share < MinShare || share > 1 - MinShare)
        return nullptr;
    const CPix rim = Own(pixDilateBrick(nullptr, desk.get(), 3, 3));
    const CPix whole = Own(pixScaleBySamplingToSize(rim.get(), WidthOf(gray), HeightOf(gray)));
    pixSetMasked(gray.get(), whole.get(), paper);
    return gray;
}

} // namespace Kestrel

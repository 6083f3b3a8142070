// The connected areas that a texture is made of, and how large they are.
#pragma once

#include "Images/LineImageInfo.h"
#include "Images/Statistics/Histogram.h"
#include "Lines/Texture/IndexedImage.h"
#include "Lines/Texture/TextureScale.h"

namespace Kestrel {

inline bool IsScreen(TextureKind kind)
{
    return kind == TextureKind::Screen || kind == TextureKind::DenseScreen;
}

inline Connectivity ConnectivityOf(TextureKind kind)
{
    return kind == TextureKind::Specks ? Connectivity::Eight : Connectivity::Four;
}

inline CGrainLimits GrainLimitsOf(const CLineObject& region)
{
    return { region.grainWeight, region.grainSize };
}

// The areas of the part of the image inside the rectangle, in the coordinates of the whole image.
std::vector<CConnectedArea> FindAreasInRect(const CIndexedImage& image, const CRect& rect, Connectivity connectivity);

// Where the most common weights, and the most common sizes, end. Measures up to four times the expected grain.
CGrainLimits MeasureGrains(const std::vector<CConnectedArea>& areas, const CGrainLimits& expected);

} // namespace Kestrel

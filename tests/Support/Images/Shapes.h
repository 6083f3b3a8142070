// Cells with drawn strokes whose sizes are known.
#pragma once

#include "Images/Cell/RecognizerImage.h"
#include "Support/Images/Picture.h"

#include <cmath>
#include <numbers>

namespace Kestrel {

// The picture's corner lies at the given place of the line, and no speck is cut off.
inline CRecognizerImage CellOfPicture(const CRLEImage& picture, CPoint corner = {})
{
    return CRecognizerImage(CMetricImage(picture, picture.Rect().Shifted(corner.x, corner.y), picture.Height(),
                                         picture.Height(), { .cutDetachedParts = false }));
}

struct CDrawnBar {
    double x;
    double y;
    int angle;
    double length;
    double width;

    bool operator()(int column, int row) const
    {
        const double sine = std::sin(angle * std::numbers::pi / 180);
        const double cosine = std::cos(angle * std::numbers::pi / 180);
        return std::abs((column - x) * cosine + (row - y) * sine) < length / 2
               && std::abs((row - y) * cosine - (column - x) * sine) < width / 2;
    }
};

struct CDrawnRing {
    double x;
    double y;
    double innerRadius;
    double outerRadius;

    bool operator()(int column, int row) const
    {
        const double radius = std::hypot(column - x, row - y);
        return innerRadius <= radius && radius < outerRadius;
    }
};

// On a line of 64 by 64 pixels.
template <class... Shapes>
CRecognizerImage CellOfShapes(Shapes... shapes)
{
    return CellOfPicture(PictureWhere(64, 64, [&](int x, int y) { return (shapes(x, y) || ...); }));
}

} // namespace Kestrel

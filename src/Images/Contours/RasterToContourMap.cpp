/*
 * Files each contour step once under the row of the black pixel beside it, then finds a pixel's
 * side by walking that row's chain. The chains are indices into one edge array, counted from the
 * image's top row.
 */
#include "Images/Contours/RasterToContourMap.h"

namespace Kestrel {

CRasterToContourMap::CRasterToContourMap(const CContourImage& image)
    : top_(image.GetCornerRect().top), firstInRow_(image.GetCornerRect().bottom - top_, NoEdge)
{
    size_t edgeCount = 0;
    for (const CContour& contour : image.GetContours())
        edgeCount += contour.GetSteps().size();
    edges_.reserve(edgeCount);

    for (const CContour& contour : image.GetContours()) {
        contour.ForEachStep([&](CImagePoint corner, Step step, int pixelIndex) {
            const CImagePoint pixel = GetPixelOfStep(corner, step);
            // The index may equal the pixel count when the loop closes; it then means pixel 0.
            const CContourPosition position{ &contour, pixelIndex < contour.GetPixelCount() ? pixelIndex : 0 };
            // The new edge becomes its row's head, so it must be appended right after its index is
            // taken.
            const int next = std::exchange(firstInRow_[pixel.y - top_], static_cast<int>(edges_.size()));
            // White lies on the left hand of a step.
            edges_.push_back({ position, pixel.x, TurnRight(step, -1), next });
        });
    }
}

std::optional<CContourPosition> CRasterToContourMap::FindContourPixel(CImagePoint pixel, Step side) const
{
    const int row = pixel.y - top_;
    if (row < 0 || row >= std::ssize(firstInRow_))
        return std::nullopt;
    for (int index = firstInRow_[row]; index != NoEdge; index = edges_[index].nextInRow)
        if (edges_[index].column == pixel.x && edges_[index].side == side)
            return edges_[index].position;
    return std::nullopt;
}

} // namespace Kestrel

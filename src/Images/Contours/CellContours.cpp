/*
 * Hands out a cell's contours and the features measured on them through the cell's cache. The
 * features are calculated from the cached contours, so asking for both traces the image once.
 */
#include "Images/Contours/CellContours.h"

#include "Images/Cell/RecognizerImage.h"

namespace Kestrel {

const Vsk::CPtr<const CContourImage>& GetContourImage(const CRecognizerImage& cell)
{
    return cell.Cached<Vsk::CPtr<const CContourImage>>(
        [&] { return Vsk::MakeObject<const CContourImage>(cell.GetImage(), cell.Rect().left, cell.Rect().top); });
}

const CContourFeatures& GetContourFeatures(const CRecognizerImage& cell)
{
    return cell.Cached<CContourFeatures>(
        [&] { return CalculateContourFeatures(cell.GetMetricImage(), *GetContourImage(cell)); });
}

} // namespace Kestrel

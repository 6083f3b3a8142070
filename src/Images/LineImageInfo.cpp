#include "Images/LineImageInfo.h"

namespace Kestrel {

namespace {

void DoubleAll(auto&... values)
{
    ((values *= 2), ...);
}

void DoubleRect(CRect& rect)
{
    DoubleAll(rect.left, rect.top, rect.right, rect.bottom);
}

} // namespace

CLineImageInfo::CRows CLineImageInfo::BodyRows(int imageHeight) const
{
    const int bodyTop = std::clamp(imageHeight - bottom + meanLine, 0, imageHeight);
    return { bodyTop, std::clamp(imageHeight - bottom + baseLine, bodyTop, imageHeight) };
}

void CLineImageInfo::Double()
{
    DoubleAll(baseLine, meanLine, bottom, top, extentLeft, extentRight, blockLeft, blockTop);
    leftLimit *= leftLimit > NoLeftLimit ? 2 : 1;
    rightLimit *= rightLimit < NoRightLimit ? 2 : 1;
    for (CLineSeparator& separator : verticalSeparators)
        DoubleAll(separator.left, separator.right, separator.thickness);
    for (CLineObject& object : objects) {
        DoubleRect(object.rect);
        object.grainWeight *= 4;
        object.grainSize *= 2;
    }
    for (CRect* intrusion : { &upperIntrusion, &lowerIntrusion })
        if (!intrusion->IsEmpty())
            DoubleRect(*intrusion);
    for (std::optional<CNeighbourLine>* neighbour : { &previousLine, &nextLine })
        if (*neighbour)
            DoubleAll((*neighbour)->row, (*neighbour)->xHeight);
}

} // namespace Kestrel

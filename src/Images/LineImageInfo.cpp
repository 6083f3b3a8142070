/*
 * Keeps the record of a text line in step with its image when the image is cut from the page or
 * enlarged. MoveOrigin subtracts the image's first pixel from rows and columns, and Double scales
 * them by two. Both leave a limit alone while it holds the value for no limit, since that exact
 * value is what they test for.
 */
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
    // With a mean line of -3, a base line of 20 and 16 rows, the result is 0 to 16. The base line
    // is clamped from bodyTop on, so the range may be empty but not negative.
    const int bodyTop = std::clamp(meanLine, 0, imageHeight);
    return { bodyTop, std::clamp(baseLine, bodyTop, imageHeight) };
}

void CLineImageInfo::MoveOrigin(CPoint pixel)
{
    const auto moveRect = [&](CRect& rect) {
        if (!rect.IsEmpty())
            rect = rect.Shifted(-pixel.x, -pixel.y);
    };
    origin = origin + pixel;
    for (int* row : { &baseLine, &meanLine, &bottom, &top })
        *row -= pixel.y;
    for (int* column : { &extentLeft, &extentRight })
        *column -= pixel.x;
    // A limit left of the new image stops at NoLeftLimit: 10 moved by 30 becomes 0, not -20.
    if (leftLimit != NoLeftLimit)
        leftLimit = std::max(leftLimit - pixel.x, NoLeftLimit);
    if (rightLimit != NoRightLimit)
        rightLimit -= pixel.x;
    for (CLineSeparator& separator : verticalSeparators) {
        separator.left -= pixel.x;
        separator.right -= pixel.x;
    }
    for (CLineObject& object : objects)
        moveRect(object.rect);
    moveRect(upperIntrusion);
    moveRect(lowerIntrusion);
    for (std::optional<CNeighbourLine>* neighbour : { &previousLine, &nextLine })
        if (*neighbour)
            (*neighbour)->row -= pixel.y;
}

void CLineImageInfo::Double()
{
    DoubleAll(baseLine, meanLine, bottom, top, extentLeft, extentRight, origin.x, origin.y);
    leftLimit *= leftLimit > NoLeftLimit ? 2 : 1;
    rightLimit *= rightLimit < NoRightLimit ? 2 : 1;
    for (CLineSeparator& separator : verticalSeparators)
        DoubleAll(separator.left, separator.right, separator.thickness);
    for (CLineObject& object : objects) {
        DoubleRect(object.rect);
        // A pixel count grows with the area, a side only with the length.
        object.grainWeight *= 4;
        object.grainSize *= 2;
    }
    DoubleRect(upperIntrusion);
    DoubleRect(lowerIntrusion);
    for (std::optional<CNeighbourLine>* neighbour : { &previousLine, &nextLine })
        if (*neighbour)
            DoubleAll((*neighbour)->row, (*neighbour)->xHeight);
}

} // namespace Kestrel

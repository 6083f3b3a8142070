// The size and the place of the characters of a CJK line, as far as they could be measured.
#pragma once

#include "Images/Cell/MetricImage.h"

namespace Kestrel {

// A size or a position with its plausible range.
struct CCjkSizeRange {
    int low = 0;
    int typical = 0;
    int high = 0;
    // The confidence; 0 when nothing was measured.
    int weight = 0;

    bool IsMeasured() const { return weight > 0; }
    bool IsOrdered() const { return low <= typical && typical <= high; }
    bool Contains(int value, int tolerance = 0) const { return low - tolerance <= value && value <= high + tolerance; }
    bool operator==(const CCjkSizeRange&) const = default;
};

// Of the line as it lies in its image; a column lies on its side there.
struct CCjkLineGeometryInfoData {
    CCjkSizeRange width;
    CCjkSizeRange height;
    CCjkSizeRange bottom;
};

// The records as an upright cell sees them. The base line of a column runs down beside its cells.
enum class CjkRecord { Width, Height, Reserved, Bottom, Side };

inline CCjkSizeRange SelectRecord(const CCjkLineGeometryInfo& geometry, CjkRecord record)
{
    if (geometry.data == nullptr || record == CjkRecord::Reserved)
        return {};
    if (record == CjkRecord::Width || record == CjkRecord::Height)
        return (record == CjkRecord::Width) != geometry.isVerticalLine ? geometry.data->width : geometry.data->height;
    return (record == CjkRecord::Bottom) != geometry.isVerticalLine ? geometry.data->bottom : CCjkSizeRange();
}

} // namespace Kestrel

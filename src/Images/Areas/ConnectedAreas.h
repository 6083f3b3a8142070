// The connected areas of the black of a run-length image.
#pragma once

#include "Images/Rle/RLEImage.h"

namespace Kestrel {

// Which runs of neighbouring rows belong together.
enum class Connectivity {
    // They share a column or meet at a corner.
    Eight,
    // They share a column.
    Four,
    // They share a column and neither is a single pixel.
    FourWithoutSinglePixels,
};

struct CConnectedArea {
    CRect rect{};
    int runs = 0;
    int pixels = 0;
    // The columns that its runs share with the runs above them.
    int overlap = 0;
    int longestRun = 0;

    int Size() const { return std::max(rect.Width(), rect.Height()); }
};

struct CConnectedAreas {
    // By and large in the order of their top rows: of two parts that meet, the left one keeps its place.
    std::vector<CConnectedArea> areas;
    // For every run, in the order of the image's rows: the index of its area.
    std::vector<int> areaOfRun;
};

// The rectangles count rows from the first one given.
CConnectedAreas ExtractConnectedAreas(const CRLERun* rows, int rowCount,
                                      Connectivity connectivity = Connectivity::Eight);
CConnectedAreas ExtractConnectedAreas(const CRLEImage& image, Connectivity connectivity = Connectivity::Eight);

// The image with only the runs of the areas for which `keep(index of the area)` holds.
template <class Predicate>
CRLEImage KeepAreas(const CRLEImage& image, const CConnectedAreas& areas, Predicate keep)
{
    CRLEImage result(image.Width(), image.Height(), static_cast<int>(areas.areaOfRun.size()) + image.Height());
    CRLERun* destination = result.MutableRuns();
    auto area = areas.areaOfRun.begin();
    for (const CRLERow& row : image.Rows()) {
        for (const CRLERun run : row)
            if (keep(*area++))
                *destination++ = run;
        *destination++ = RLETerminator;
    }
    return result;
}

} // namespace Kestrel

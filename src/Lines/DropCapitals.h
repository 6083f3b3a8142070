// Large initials that span several lines. They are read before the lines, as single characters, and the line that one
// begins gets it as its first cell.
#pragma once

#include "Graphemes/Results/RecResult.h"
#include "Images/Cell/MetricImage.h"
#include "Images/Gray/GrayImage.h"
#include "Lines/LineParams.h"

#include <Kestrel/PageBlock.h>

#include <map>

namespace Kestrel {

struct CDropCapital {
    // The line that it begins, counted on the page from 0.
    int lineIndex = -1;
    CRLEImage image;
    CRect rect; // on the page
    CCompactRecResult result;
    // Null unless it was read from such an image; then `threshold` is the darkness at which it was binarized.
    CGrayImage grayImage;
    CColorImage colorImage;
    int threshold = 0;
};

// The drop capitals of a page. The page driver makes it current for the fragments of its lines.
class CDropCapFinder {
public:
    // Reads the initials that the host has marked, with the parameters that are current. To be called once for each
    // block that has lines, in order.
    void FindDropCaps(const CPageBlock& block);

    // What must be left out of the block's image.
    CRegion GetBlockRegion(const CPageBlock& block) const;
    bool HasDropCapOnLine(int lineIndex) const;
    const CDropCapital& operator[](int index) const { return capitals_.at(index); }
    // The indices of a line's capitals, from left to right.
    std::vector<int> GetLineDropCapitals(const CLineParams& line) const;
    // The capital's image in the coordinates of the line.
    CMetricImage GetImageForLine(int index, const CLineParams& line) const;

private:
    std::vector<CDropCapital> capitals_;
    std::map<const CPageBlock*, CRegion> regions_;
    int lineCount_ = 0;
};

} // namespace Kestrel

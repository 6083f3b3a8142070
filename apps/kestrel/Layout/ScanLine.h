// A text line as it lies on the scan, and how the lines of a column are found and measured.
#pragma once

#include "Layout/BaseCurve.h"

#include <optional>

namespace Kestrel {

struct CScanLine {
    CBaseCurve base;
    double xHeight = 0;
    // False while all letters are of one height, which may be that of capitals or of small letters.
    bool hasBothHeights = false;
    // Too short or too ragged to be sure that it is text; what it reads as has to tell.
    bool isDoubtful = false;
    int letterCount = 0;
    int left = 0; // columns of the scan
    int right = 0;
    int row = 0; // of the base line, were the page not skewed
    std::vector<CBlob> ink;
    std::optional<CBlob> dropCapital;
};

// The lines of one column from top to bottom, still without their ink.
std::vector<CScanLine> FindLines(const CBlobList& letters, double pageSlope, int letterSize);

} // namespace Kestrel

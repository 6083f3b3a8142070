// Measures the size and the place of the characters of a CJK line: first roughly, from the boxes of the cells that fit
// its pitch, and again from those that were then read as square characters.
#pragma once

#include "Cjk/Lines/CjkPrerecognizer.h"
#include "Cjk/Lines/IntervalSet.h"
#include "Images/Statistics/DynamicHistogram.h"

namespace Kestrel {

class CLine;

class CCjkGeometryDetector {
public:
    CCjkGeometryDetector(const CLine& line, const CCjkPrerecognizer& cells) : line_(line), cells_(cells) {}

    // Before the cells are read.
    CCjkLineGeometryInfoData DetectFromCells(const CCjkSizeRange& pitch) const;
    // These three after it.
    CCjkLineComposition Compose() const;
    // The columns of the runs of cells that are surely CJK.
    CIntervalSet FindCjkRuns() const;
    CCjkLineGeometryInfoData DetectFromRecognition(const CCjkLineComposition& composition) const;

private:
    // From the end of one gap to that of a later one, but without the margin of the line.
    int LengthBetween(int startGap, int endGap) const;
    int InnerLength() const;
    // The columns of the runs of cells, and those between them. The white on the border is neither.
    struct CCoverage {
        int covered = 0;
        int uncovered = 0;
    };
    CCoverage MeasureCoverage() const;
    CCjkLineShares MeasureShares() const;
    CCjkLineGeometryInfoData RefineFromRecognition(const CCjkLineComposition& composition) const;
    CDynamicHistogram VoteForBottom(int characterHeight) const;
    CCjkLineGeometryInfoData EstimateFromProfile() const;

    const CLine& line_;
    const CCjkPrerecognizer& cells_;
};

} // namespace Kestrel

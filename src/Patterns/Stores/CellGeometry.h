// Where a cell stands on its line and how large it is, and the limits within which each grapheme is expected. Shapes
// are compared after normalization, so only this tells a comma from an apostrophe.
#pragma once

#include "Graphemes/Containers/GridMap.h"
#include "Graphemes/Results/RecVariant.h"

#include <array>
#include <climits>

namespace Vsk {
class CArchive;
}

namespace Kestrel {

struct CGraphemeImage;
class CMetricImage;

struct CMeasureRange {
    int low = INT_MIN;
    int high = INT_MAX;

    // The square of how far a value lies outside, limited so that sums of such squares cannot overflow.
    int GetSquaredExcess(int value) const;
    bool operator==(const CMeasureRange&) const = default;
};

// Indices of the measures. Aspect is the width in percent of the height; the others are in percent of the x-height.
enum GeometryMeasure { CellHeight, MiddleAboveBase, TopAboveBase, BottomBelowBase, CellWidth, CellAspect };
inline constexpr int VerticalMeasureCount = 4;
inline constexpr int GeometryMeasureCount = 6;

struct CCellGeometry : std::array<int, GeometryMeasureCount> {
    CCellGeometry() = default;
    explicit CCellGeometry(const CMetricImage& cell);
    explicit CCellGeometry(const CGraphemeImage& cell);
    CCellGeometry(int width, int height, int baseLineOffset, int xHeight);
};

// Unbounded by default.
using CGeometryRanges = std::array<CMeasureRange, GeometryMeasureCount>;

// The vertical ranges that hold for any grapheme as a superscript or a subscript.
CGeometryRanges GetScriptRanges(ScriptPosition position);

// What is added to the distance of a cell that lies outside the ranges. The omnifont penalty, which the contour
// patterns share, looks at the vertical measures only.
int GetOmnifontGeometryPenalty(GridId grid, const CCellGeometry& cell, const CGeometryRanges& ranges);
int GetRasterGeometryPenalty(const CCellGeometry& cell, const CGeometryRanges& ranges);

class CGeometryTable {
public:
    bool IsEmpty() const { return isEmpty_; }
    const CGeometryRanges& operator[](GridId grid) const { return ranges_[grid]; }
    void Set(GridId grid, const CGeometryRanges& ranges);

    // A file has a record of the first `measureCount` ranges for every id up to the highest that is bounded.
    int GetRecordCount() const;
    static CGeometryTable Read(Vsk::CArchive& archive, int recordCount, int measureCount);
    void Write(Vsk::CArchive& archive, int measureCount) const;

private:
    CGridMap<CGeometryRanges> ranges_;
    bool isEmpty_ = true;
};

} // namespace Kestrel

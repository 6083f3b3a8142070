// How the size and the place of a cell compare with those of its line's characters. Each feature is a range on a scale
// of 0 to 255, as wide as the line's measures are uncertain.
#pragma once

#include "Images/Cell/CjkLineGeometry.h"

#include <array>

namespace Kestrel {

class CRecognizerImage;

// The positions are those of the cell's middle and edges over the base line, or beside that of a column. "InUnits"
// features are relative to the reserved record, which no line measures.
enum class GeometryFeature : std::uint8_t {
    Height,
    Width,
    HeightInUnits,
    WidthInUnits,
    RelativeAspect,
    Middle,
    Top,
    Bottom,
    MiddleInUnits,
    TopInUnits,
    BottomInUnits,
    ColumnMiddle,
    ColumnFarSide,
    ColumnNearSide,
    Aspect,
};
inline constexpr int GeometryFeatureCount = 15;

using CGeometryFeatures = std::array<CCjkSizeRange, GeometryFeatureCount>;

struct CGeometryRawValues {
    int width = 0;
    int height = 0;
    // How far the cell reaches beyond the base line of a horizontal line, or beyond that of a column.
    std::optional<int> depth;
    std::optional<int> columnDepth;
};

// The cell must not be empty.
CGeometryRawValues GetGeometryRawValues(const CMetricImage& cell);
CGeometryFeatures CalculateGeometryFeatures(const CGeometryRawValues& cell, const CCjkLineGeometryInfo& line);
// Computed once for a cell, which must carry the geometry of its line.
const CGeometryFeatures& BuildGeometryFeatures(const CRecognizerImage& cell);

int ConvertToGeometryScale(int percent, GeometryFeature feature);

} // namespace Kestrel

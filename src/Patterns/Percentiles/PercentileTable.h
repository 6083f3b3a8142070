// Turns the distance between an image and a pattern into a percentile (how many true samples of the grapheme lie
// nearer) and that into a recognition quality. Beyond the 97th percentile the scale goes on, up to 255.
#pragma once

#include "Graphemes/Results/PatId.h"
#include "Images/Statistics/PiecewiseLinear.h"

#include <array>
#include <vector>

namespace Vsk {
class CArchive;
}

namespace Kestrel {

class CPercentileTable {
public:
    // Strictly increasing distances. The first has the percent 0 and the last 100.
    using Thresholds = std::array<int, 14>;
    // The percents of the inner thresholds; they never decrease.
    using Row = std::array<std::uint8_t, 12>;

    // The percent is about a tenth of the distance, and the quality falls evenly to 0 at 100 per cent.
    CPercentileTable();

    // A pattern without a row takes that of its drawing manner's parents, or else the default row.
    int GetPercentile(int distance, const CPatId& pattern) const;
    int GetQuality(int distance, const CPatId& pattern) const;

    int DistanceToPercent(int distance, const Row& row) const;
    int PercentToDistance(int percent, const Row& row) const;

    void SetThresholds(const Thresholds& thresholds);
    // From percentile to quality; it never rises.
    const std::vector<CCurvePoint>& QualityLine() const { return qualityLine_; }
    void SetQualityLine(std::vector<CCurvePoint> line);
    const Row& DefaultRow() const { return defaultRow_; }
    void SetDefaultRow(const Row& row);
    // For the pattern's grapheme and drawing manner.
    void SetRow(const CPatId& pattern, const Row& row);

    void Serialize(Vsk::CArchive& archive);
    void Read(Vsk::CArchive& archive);
    void Write(Vsk::CArchive& archive) const;

    bool operator==(const CPercentileTable&) const = default;

private:
    struct CKeyedRow {
        std::uint32_t key;
        Row row;

        bool operator==(const CKeyedRow&) const = default;
    };

    const Row& FindRow(const CPatId& pattern) const;
    void StoreRow(std::uint32_t key, const Row& row);
    void ReadApportionedRows(Vsk::CArchive& archive);

    Thresholds thresholds_;
    std::vector<CCurvePoint> qualityLine_;
    Row defaultRow_;
    // Sorted by key.
    std::vector<CKeyedRow> rows_;
};

} // namespace Kestrel

// The base line of a text line on the scan. It is a curve because pages bend towards the binding.
#pragma once

#include "Layout/Ink/Blob.h"

#include <optional>

namespace Kestrel {

class CBaseCurve {
public:
    // Fits the curve under letters, which are sorted from left to right. Without a slope of the line, they tell it.
    CBaseCurve(const CBlobList& letters, double pageSlope, std::optional<double> lineSlope = std::nullopt);

    // The row just below the letters at a column of the scan.
    double At(double x) const;
    double Under(const CBlob& blob) const { return At(blob.ScanMiddle()); }

private:
    // A straight line, corrected by evenly spaced values.
    double slope_ = 0;
    double left_ = 0;
    double step_ = 1;
    std::vector<double> levels_;

    void Follow(const CBlobList& letters, double size);
};

} // namespace Kestrel

// What one classifier has said about two variants of a cell, as one signed number: a term of a difference pattern.
#pragma once

#include "Graphemes/Results/RecVariant.h"

#include <optional>

namespace Vsk {
class CArchive;
}

namespace Kestrel {

// Pattern files store the values of both.
enum class WeightSource : uint8_t {
    Variant, // its main quality and its percent
    Omnifont,
    Contour,
    Raster,
    Cjk,
    GeneralRaster,
    SimpleScript,
    SimpleScriptRaster,
    CjkFont,
    CjkFontRaster,
};

// The distance kinds, PercentRatio and PercentCurveDamped grow as the first variant gets worse, the others as it gets
// better.
enum class WeightDifKind : uint8_t {
    DistanceBySum,
    DistanceByBetter,
    // Fades when even the better distance is large.
    DistanceScaled,
    Confidence,
    ConfidenceGap,
    PercentRatio,
    PercentCurve,
    PercentCurveDamped,
};

struct CWeightDifFeature {
    // Values are in parts of this, and difference patterns count none beyond MaxValue.
    static constexpr int Unit = 256;
    static constexpr int MaxValue = 15 * Unit;
    static constexpr int RecordSize = 4;

    // The order of a record's first two bytes. The oldest files have one code for both.
    enum class Form { KindFirst, SourceFirst, Code };

    WeightSource source = WeightSource::Variant;
    WeightDifKind kind = WeightDifKind::Confidence;
    int16_t weight = 0;

    bool IsValid() const;
    bool operator==(const CWeightDifFeature&) const = default;

    // Nothing unless the source has answered for both.
    std::optional<int> Calculate(const CRecVariant& first, const CRecVariant& second) const;
    // Against an imagined rival that is somewhat worse.
    std::optional<int> Calculate(const CRecVariant& variant) const;

    static CWeightDifFeature Read(Vsk::CArchive& archive, Form form);
    void Write(Vsk::CArchive& archive, Form form) const;
};

} // namespace Kestrel

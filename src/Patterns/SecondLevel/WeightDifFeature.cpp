/*
 * Computes one number from how a chosen classifier, or the variant as a whole, rated two variants,
 * for use as a weighted input of a difference pattern. The source picks which distance, confidence
 * and percent are taken from each variant, and the kind picks the formula that compares them.
 * Results are in units of Full. The sign is not uniform: distances, PercentRatio and
 * PercentCurveDamped grow when the first is worse, the other kinds when it is better, so a weight
 * is meaningful only with its own kind.
 */
#include "Patterns/SecondLevel/WeightDifFeature.h"

#include "Graphemes/Results/CellQuality.h"
#include "Graphemes/Results/ClassifierPlacement.h"
#include "Patterns/Stores/StandardPatternsFile.h"
#include "Platform/Vsk/Arithmetic.h"

#include <algorithm>

namespace Kestrel {
namespace {

constexpr int64_t Full = CWeightDifFeature::MaxValue;
constexpr int NeutralPercent = 100;

// By source, from Omnifont on.
constexpr struct {
    VariantFlag classifier;
    // The least divisor for a difference of distances. It keeps two tiny distances from looking
    // far apart, and the division from being by zero.
    int distanceScale;
} Classifiers[] = {
    { VariantFlag::Omnifont, 80 },
    { VariantFlag::Contour, 90 },
    { VariantFlag::Raster, 60 },
    { VariantFlag::Cjk, 150 },
    { VariantFlag::GeneralRaster, 100 },
    { VariantFlag::SimpleScript, 110 },
    { VariantFlag::SimpleScriptRaster, 80 },
    { VariantFlag::CjkFont, 170 },
    { VariantFlag::CjkFontRaster, 120 },
};

// The order of the fields matters, since answers are also built by position.
struct CAnswer {
    int distance = 0;
    int confidence = 0;
    int percent = 0;
    int distanceScale = 0;
};

std::optional<CAnswer> GetAnswer(WeightSource source, const CRecVariant& variant)
{
    if (source == WeightSource::Variant) {
        // A variant as a whole has no distance, so those fields stay 0 and IsValid bars the
        // distance kinds for this source.
        return CAnswer{ .confidence = variant.quality,
                        .percent = variant.flags.HasAny(PercentCarryingFlags) ? variant.percent : NeutralPercent };
    }
    // The variant itself is source 0 and has no row, hence the shift by one. The rows must stay in
    // the order of WeightSource.
    const auto [classifier, scale] = Classifiers[static_cast<int>(source) - 1];
    if (!variant.Has(classifier))
        return std::nullopt;
    const CClassifierPlacement placement(classifier);
    return CAnswer{ placement.GetDistance(variant), placement.GetConfidence(variant), placement.GetPercent(variant),
                    scale };
}

int Divide(int64_t dividend, int64_t divisor)
{
    return static_cast<int>(Vsk::RoundDivideAwayFromZero(dividend, divisor));
}

int CompareScaledDistances(int64_t first, int64_t second, int64_t scale)
{
    // Dividend and divisor are both of the second degree in these three, so halving them together
    // changes the result only by rounding.
    while (scale * std::max(first, second) > INT32_MAX / Full) {
        first /= 2;
        second /= 2;
        scale /= 2;
    }
    // Halving may bring the scale down to 0, which could leave a divisor of 0.
    scale = std::max<int64_t>(scale, 1);
    const int64_t better = std::min(first, second);
    // Equals DistanceByBetter until the better distance reaches twice the scale, and falls off
    // faster from there. Distances of 500 and 400 with a scale of 100 give a twentieth of Full
    // instead of a quarter.
    return Divide((first - second) * scale * Full, std::max(better, scale) * std::max(2 * better - 3 * scale, scale));
}

int GetPercentCurve(int percent)
{
    // Steepest between 80 and 120, where a step from 90 to 110 is worth half of Full. From 0 to 20
    // it is worth only a quarter.
    static constexpr CCurvePoint Curve[] = { { 0, 0 }, { 80, Full }, { 120, 2 * Full }, { 255, 3 * Full } };
    return InterpolatePiecewiseLinear(percent, Curve);
}

int Compare(WeightDifKind kind, const CAnswer& a, const CAnswer& b)
{
    switch (kind) {
    case WeightDifKind::DistanceBySum:
        // With 140 against 60 and a scale of 80 this gives 80 / 200, or 0.4 of Full, while
        // DistanceByBetter gives 80 / 80, or all of it.
        return Divide(Full * (a.distance - b.distance), std::max(a.distance + b.distance, a.distanceScale));
    case WeightDifKind::DistanceByBetter:
        return Divide(Full * (a.distance - b.distance), std::max(std::min(a.distance, b.distance), a.distanceScale));
    case WeightDifKind::DistanceScaled:
        return CompareScaledDistances(a.distance, b.distance, a.distanceScale);
    case WeightDifKind::Confidence:
        return static_cast<int>(Full * (a.confidence - b.confidence));
    case WeightDifKind::ConfidenceGap: {
        // The same difference counts for more near perfection: gaps of 0 and 10 give Full, but 60
        // and 70 only a fifth of it.
        const int firstGap = std::max(CellQuality::Perfect - a.confidence, 0);
        const int secondGap = std::max(CellQuality::Perfect - b.confidence, 0);
        return Divide(3 * Full * (secondGap - firstGap), 30 + 2 * std::min(firstGap, secondGap));
    }
    case WeightDifKind::PercentRatio: {
        const int better = std::min(a.percent, b.percent);
        // Up to a better percent of 97 this is 3 * difference / (2 * (better + 50)), so 100
        // against 50 gives 0.75 of Full. Above 97 it shrinks further by 97 / better.
        return Divide(291 * Full * (a.percent - b.percent), 2 * (better + 50) * std::max(better, 97));
    }
    case WeightDifKind::PercentCurve:
        return GetPercentCurve(b.percent) - GetPercentCurve(a.percent);
    case WeightDifKind::PercentCurveDamped: {
        constexpr int64_t Damping = 225;
        const int64_t lead = a.confidence - b.confidence;
        // The confidence contradicts when it favours the variant with the worse percent. The
        // result is then damped by the square of the lead: a lead of 15 halves it.
        const bool isContradicted = a.percent > b.percent ? lead > 0 : lead < 0;
        return Divide(Damping * (GetPercentCurve(a.percent) - GetPercentCurve(b.percent)),
                      Damping + (isContradicted ? lead * lead : 0));
    }
    }
    VSK_FAIL();
}

std::optional<CWeightDifFeature> ConvertOldWeightDifFeature(int code)
{
    using enum WeightSource;
    constexpr WeightSource Sources[] = { Omnifont, GeneralRaster, Contour, Cjk, CjkFont, CjkFontRaster };
    constexpr WeightSource GapSources[] = { GeneralRaster, Variant, Cjk, CjkFont, CjkFontRaster, SimpleScript };
    // The ranges must be tested in rising order. Codes 12 to 31 all become the same feature, as do
    // 38 to 42, so a code cannot be restored from a feature.
    if (code < 6)
        return { { Sources[code], code < 3 ? WeightDifKind::DistanceByBetter : WeightDifKind::DistanceScaled } };
    if (code < 12)
        return { { Sources[code - 6], WeightDifKind::Confidence } };
    if (code < 38)
        return { { code < 32 ? Variant : GapSources[code - 32], WeightDifKind::ConfidenceGap } };
    if (code < 43)
        return { { Variant, WeightDifKind::PercentCurve } };
    return std::nullopt;
}

} // namespace

bool CWeightDifFeature::IsValid() const
{
    if (source > WeightSource::CjkFontRaster || kind > WeightDifKind::PercentCurveDamped)
        return false;
    // These tests rely on the order of the enumerators. The whole variant cannot use distances,
    // and sources before Cjk, which are Omnifont, Contour and Raster, cannot use percents.
    if (source == WeightSource::Variant)
        return kind >= WeightDifKind::Confidence;
    return source >= WeightSource::Cjk || kind < WeightDifKind::PercentRatio;
}

std::optional<int> CWeightDifFeature::Calculate(const CRecVariant& first, const CRecVariant& second) const
{
    const std::optional<CAnswer> a = GetAnswer(source, first);
    const std::optional<CAnswer> b = GetAnswer(source, second);
    // Both variants must have an answer from the source. A missing one gives no value rather than
    // a 0, which would pass for a tie.
    return a && b ? std::optional(Compare(kind, *a, *b)) : std::nullopt;
}

std::optional<int> CWeightDifFeature::Calculate(const CRecVariant& variant) const
{
    const std::optional<CAnswer> own = GetAnswer(source, variant);
    if (!own)
        return std::nullopt;
    // With no second variant, the answer is measured against an imagined, somewhat worse one. For
    // Omnifont a distance of 40 meets 40 + 2 * 80 = 200, and a percent of 60 meets 100. The rival
    // needs no scale, as Compare takes it from the first answer.
    return Compare(kind, *own,
                   { own->distance + 2 * own->distanceScale, std::max(own->confidence - 1, 0),
                     std::max(own->percent + 5, NeutralPercent) });
}

CWeightDifFeature CWeightDifFeature::Read(Vsk::CArchive& archive, Form form)
{
    const std::span<const uint8_t> bytes = archive.ReadBytes(2);
    std::optional<CWeightDifFeature> feature =
        form == Form::Code ? ConvertOldWeightDifFeature(bytes[0])
                           : CWeightDifFeature{ static_cast<WeightSource>(bytes[form == Form::KindFirst]),
                                                static_cast<WeightDifKind>(bytes[form == Form::SourceFirst]) };
    // The bytes were cast to enumerators unchecked, so this must come before any use of the
    // feature: GetAnswer indexes a table by the source.
    archive.Require(feature && feature->IsValid());
    feature->weight = archive.Read<int16_t>();
    return *feature;
}

void CWeightDifFeature::Write(Vsk::CArchive& archive, Form form) const
{
    // Codes can only be read. The two other forms are written with the same index trick as in
    // Read, and the two must change together.
    VSK_ASSERT(IsValid() && form != Form::Code);
    uint8_t bytes[2];
    bytes[form == Form::KindFirst] = static_cast<uint8_t>(source);
    bytes[form == Form::SourceFirst] = static_cast<uint8_t>(kind);
    archive.WriteBytes(bytes);
    archive.Write<int16_t>(weight);
}

} // namespace Kestrel

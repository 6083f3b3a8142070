// How the omnifont store settles the order of a cell's variants.

#include "Patterns/Omnifont/OmnifontPatterns.h"
#include "Patterns/Raster/RasterPatterns.h"
#include "Patterns/Stores/QualitySpacing.h"

namespace Kestrel {
namespace {

constexpr int MaxStep = 15;
// The value of a difference pattern from which on it is certain.
constexpr int DecisiveMargin = 1500;
constexpr CQualityGaps QualityGaps{ .widest = 8, .passed = 4 };

// Only the omnifont patterns may overturn a reading, and only when they themselves see something.
constexpr int TrustedQuality = 40;
constexpr int MinConfidenceAgainstCache = 40;
constexpr int MinConfidenceAgainstTrusted = 20;
constexpr int FairQuality = 30;

// Both variants need an omnifont answer and must agree on having a script position and on being
// rotated. If both distances reach 300, both qualities must also be below 30: distances 320 and
// 350 pass with qualities 25 and 20, but not with 45 and 20.
bool AreComparable(const CRecVariant& a, const CRecVariant& b)
{
    if (!a.Has(VariantFlag::Omnifont) || !b.Has(VariantFlag::Omnifont)
        || a.flags.HasAny(ScriptPositionFlags) != b.flags.HasAny(ScriptPositionFlags)
        || a.Has(VariantFlag::Rotated) != b.Has(VariantFlag::Rotated))
        return false;
    const bool isUnlikeBoth = std::min(a.omnifont.distance, b.omnifont.distance) >= OmnifontDistanceLimit;
    return !isUnlikeBoth || std::max(a.quality, b.quality) < FairQuality;
}

CCompactPatId GetOmnifontId(const CRecVariant& variant)
{
    return { static_cast<int16_t>(variant.grid), variant.omnifont.patternNumber };
}

} // namespace

// The gap counts relative to the smaller distance: 60 against 20 gives 40 * 15 / 20 / 10 = 3, and
// 300 against 20 gives 21, clamped to 15. The lower bound of 1 on the divisor covers a distance of
// zero.
int COmnifontPatterns::GetDistanceStep(const CRecVariant& first, const CRecVariant& second)
{
    if (!first.Has(VariantFlag::Omnifont) || !second.Has(VariantFlag::Omnifont))
        return 0;
    const int smaller = std::min(first.omnifont.distance, second.omnifont.distance);
    const int step = (first.omnifont.distance - second.omnifont.distance) * MaxStep / std::max(smaller, 1) / 10;
    return std::clamp(step, -MaxStep, MaxStep);
}

int COmnifontPatterns::GetRasterStep(const CRecVariant& first, const CRecVariant& second)
{
    // The arguments go in swapped so that a positive step speaks for the second variant, as in
    // GetDistanceStep.
    return CRasterPatterns::GetQualityDifference(second, first) * MaxStep / CRasterPatterns::MaxQualityDifference;
}

// A sum of zero keeps the first in front. Positive steps favour the second, hence the negative
// default weight: with the defaults, a step of 3 and confidences 50 and 45 give -3 + 5 = 2, and
// the first stays.
bool COmnifontPatterns::IsFirstPreferred(const CRecVariant& first, const CRecVariant& second) const
{
    const CPreferenceWeights& weights = data_.preference;
    int sum = weights.bias + GetDistanceStep(first, second) * weights.omnifontStep
              + GetRasterStep(first, second) * weights.rasterStep
              + (first.omnifont.confidence - second.omnifont.confidence) * weights.omnifontConfidence;
    if (first.Has(VariantFlag::Raster) && second.Has(VariantFlag::Raster))
        sum += (first.raster.confidence - second.raster.confidence) * weights.rasterConfidence;
    return sum >= 0;
}

std::optional<int> COmnifontPatterns::ComparePair(const CRecVariant& first, const CRecVariant& second,
                                                  const CRecognizerImage& cell) const
{
    if (!AreComparable(first, second))
        return std::nullopt;
    // Rules are looked up with the lower grapheme id first. The swapped call cannot swap again,
    // and its margin changes sign: 400 for graphemes 5 and 9 comes back as -400 for 9 and 5.
    if (first.grid > second.grid) {
        const std::optional<int> reversed = ComparePair(second, first, cell);
        return reversed ? std::optional(-*reversed) : std::nullopt;
    }
    const CDiffPattern* pattern = data_.differences.Find({ GetOmnifontId(first), GetOmnifontId(second) });
    if (pattern == nullptr || !pattern->CanDecide())
        return std::nullopt;
    return pattern->Evaluate(cell, GetPartPatterns(), GetDistanceStep(first, second), GetRasterStep(first, second));
}

std::optional<int> COmnifontPatterns::GetPairScore(CRecVariant& first, CRecVariant& second,
                                                   const CRecognizerImage& cell) const
{
    const CRasterPatterns& raster = GetRasterPatterns();
    const CRasterCompareCode code = raster.MakeCompareCode(cell);
    // ComparePair gives nothing for a variant without an omnifont answer, so both are completed
    // first.
    for (CRecVariant* variant : { &first, &second }) {
        CompleteOmnifontAnswer(*variant, cell);
        raster.CompleteRasterAnswer(*variant, cell, code);
    }
    const std::optional<int> margin = ComparePair(first, second, cell);
    if (!margin)
        return std::nullopt;
    // A margin of 0 gives 15, -600 gives 900 * 30 / 3000 = 9, and 1500 or more gives 30.
    return (std::clamp(*margin, -DecisiveMargin, DecisiveMargin) + DecisiveMargin) * MaxFeatureValue
           / (2 * DecisiveMargin);
}

// Completes the answers even when it returns false. The result must not be empty, which
// RefineOrder ensures.
bool COmnifontPatterns::CompleteAndCheck(CRecResult& result, const CRecognizerImage& cell) const
{
    const CRasterPatterns& raster = GetRasterPatterns();
    const CRasterCompareCode code = raster.MakeCompareCode(cell);
    int best = INT16_MIN;
    for (CRecVariant& variant : result) {
        CompleteOmnifontAnswer(variant, cell);
        raster.CompleteRasterAnswer(variant, cell, code);
        if (variant.Has(VariantFlag::Omnifont))
            best = std::max<int>(best, variant.omnifont.confidence);
    }
    const CRecVariant& top = result.front();
    // A cached top of quality 50 needs a confidence of 40 somewhere in the result and an uncached
    // one needs 20, while an uncached top below quality 40 needs none.
    return (!top.Has(VariantFlag::Cache) || best >= MinConfidenceAgainstCache)
           && (top.quality < TrustedQuality || best >= MinConfidenceAgainstTrusted);
}

// An insertion sort from the end: each variant sinks past those that beat it.
void COmnifontPatterns::SortByPairs(CRecResult& result, const CRecognizerImage& cell) const
{
    // The variants behind start are already in order. Pairwise verdicts need not be transitive,
    // which this sort tolerates and std::sort would not.
    for (int start = result.GetCount() - 2; start >= 0; --start) {
        for (int place = start; place + 1 < result.GetCount(); ++place) {
            CRecVariant& sinking = result[place];
            CRecVariant& next = result[place + 1];
            const std::optional<int> margin = ComparePair(sinking, next, cell);
            // Without a margin, variants that cannot be compared keep their order, and the others
            // go by the weights.
            if (margin ? *margin >= 0 : !AreComparable(sinking, next) || IsFirstPreferred(sinking, next)) {
                next.pairMargin = margin.value_or(NoPairMargin);
                break;
            }
            // The pairMargin of a variant tells by how much the one before it won, so the loser
            // takes the margin with its sign turned. It is set before the swap, which moves it
            // along with the variant.
            sinking.pairMargin = margin ? -*margin : NoPairMargin;
            std::swap(sinking, next);
        }
    }
}

void COmnifontPatterns::RefineOrder(CRecResult& result, const CRecognizerImage& cell) const
{
    if (result.size() < 2)
        return;
    if (!CompleteAndCheck(result, cell)) {
        // The order stays, and each quality is pushed below the already lowered one before it: 50,
        // 50, 50 become 50, 49, 48.
        for (size_t i = 1; i < result.size(); ++i)
            result[i].quality = static_cast<int16_t>(std::min<int>(result[i].quality, result[i - 1].quality - 1));
        return;
    }
    // Taken before the sort, so a variant of lower quality that rises to the top does not pull the
    // level down.
    int topQuality = result.front().quality;
    SortByPairs(result, cell);
    if (result.front().Has(VariantFlag::Omnifont))
        topQuality = std::max<int>(topQuality, result.front().omnifont.confidence);
    SpreadQualities(result, topQuality, QualityGaps);
}

} // namespace Kestrel

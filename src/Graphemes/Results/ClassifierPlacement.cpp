/*
 * Maps a classifier's flag to the field of a variant that holds its answer, and reads, writes and
 * combines such answers. Every write goes through WriteAnswer, which fills the field and sets the
 * flag; StoreResult then derives the variant's percent and kind afresh from all the answers that
 * carry a percent. The flags decide which fields count, so a field whose flag is missing is
 * skipped by the combining functions.
 */
#include "Graphemes/Results/ClassifierPlacement.h"

#include "Platform/Vsk/Arithmetic.h"

#include <Kestrel/Errors.h>

#include <algorithm>
#include <utility>

namespace Kestrel {

namespace {

using enum VariantFlag;

// The last three count only together with PercentPairs; without that flag their answers hold a
// plain confidence and take no part in the combined values.
constexpr VariantFlags PercentClassifiers[] = {
    Cjk,
    GeneralRaster,
    SimpleScript,
    SimpleScriptRaster,
    CjkFont,
    CjkFontRaster,
    { PercentPairs, Omnifont },
    { PercentPairs, Raster },
    { PercentPairs, Contour },
};

// Cjk and SimpleScript share one field, and so do their raster counterparts, so writing one of
// such a pair replaces the answer of the other. PercentPairs is stripped first because it changes
// how an answer is stored, not where.
CClassifierAnswer CRecVariant::*FindAnswer(VariantFlags classifier)
{
    const VariantFlags base = classifier.Without(PercentPairs);
    if (base == Omnifont)
        return &CRecVariant::omnifont;
    if (base == Raster)
        return &CRecVariant::raster;
    if (base == Contour)
        return &CRecVariant::contour;
    if (classifier == Cjk || classifier == SimpleScript)
        return &CRecVariant::general;
    if (classifier == GeneralRaster || classifier == SimpleScriptRaster)
        return &CRecVariant::generalRaster;
    if (classifier == CjkFont)
        return &CRecVariant::cjkFont;
    VSK_ASSERT(classifier == CjkFontRaster);
    return &CRecVariant::cjkFontRaster;
}

// Visits the present answers in the order of the table. The early return spares the loop for
// variants without any percent.
template <class Visitor>
void ForEachPercentAnswer(const CRecVariant& variant, Visitor visit)
{
    if (!variant.flags.HasAny(PercentCarryingFlags))
        return;
    for (const VariantFlags classifier : PercentClassifiers)
        if (variant.flags.HasAll(classifier))
            visit(classifier, variant.*FindAnswer(classifier));
}

} // namespace

CClassifierPlacement::CClassifierPlacement(VariantFlags classifier)
    : flags_(classifier), answer_(FindAnswer(classifier))
{
}

int CClassifierPlacement::GetConfidence(const CRecVariant& variant) const
{
    return HasPercentPair() ? GetAnswer(variant).pair.confidence : GetAnswer(variant).confidence;
}

int CClassifierPlacement::GetPercent(const CRecVariant& variant) const
{
    return HasPercentPair() ? GetAnswer(variant).pair.percent : NeutralPercent;
}

CPatId CClassifierPlacement::GetPatId(const CRecVariant& variant) const
{
    // Without the flag the field may hold anything, so only the grapheme is reported. For
    // classifiers without kinds the kind is given as 0 and the field is not read.
    if (!IsPresentIn(variant))
        return CPatId(variant.grid);
    const CClassifierAnswer& answer = GetAnswer(variant);
    return CPatId(variant.grid, answer.patternNumber, HasKind() ? answer.kind : 0);
}

int CClassifierPlacement::GetDistance(const CRecVariant& variant) const
{
    return IsPresentIn(variant) ? GetAnswer(variant).distance : MaxDistance;
}

void CClassifierPlacement::WriteAnswer(CRecVariant& variant, int confidence, const CPatId& pattern, int distance,
                                       int percent) const
{
    // The pattern number is stored without its grapheme, and GetPatId later takes the grapheme
    // from the variant, so the two must agree.
    VSK_ASSERT(variant.grid == pattern.grid);
    CClassifierAnswer& answer = variant.*answer_;
    if (HasPercentPair()) {
        answer.pair = { static_cast<std::int8_t>(confidence), static_cast<std::uint8_t>(percent) };
        // Provisional: this is the percent of the one answer, which StoreResult replaces by the
        // mean over all of them.
        variant.percent = answer.pair.percent;
    } else {
        answer.confidence = static_cast<std::int16_t>(confidence);
    }
    if (HasKind()) {
        answer.kind = pattern.kind;
        // The first answer with a kind sets the variant's kind; later ones leave it to
        // CalculateVariantKind. This looks at the flags as they were before this answer, so the
        // flags must be updated after it.
        if (!variant.flags.HasAny(KindCarryingFlags))
            variant.kind = pattern.kind;
    }
    answer.patternNumber = pattern.number;
    // Larger distances are cut to MaxDistance, the value that GetDistance also gives for a missing
    // answer.
    answer.distance = static_cast<std::int16_t>(std::min(distance, MaxDistance));
    variant.flags |= flags_;
}

CRecVariant CClassifierPlacement::InitVariant(int confidence, const CPatId& pattern, int distance, int percent) const
{
    // The confidence also becomes the main quality. With a single answer there is nothing to
    // average, so the percent and kind from WriteAnswer stand.
    CRecVariant variant(pattern.grid, confidence);
    WriteAnswer(variant, confidence, pattern, distance, percent);
    return variant;
}

void CClassifierPlacement::StoreResult(CRecVariant& variant, int confidence, const CPatId& pattern, int distance,
                                       int percent) const
{
    WriteAnswer(variant, confidence, pattern, distance, percent);
    CalculateVariantPercent(variant);
    CalculateVariantKind(variant);
}

// Skips the recalculation so that a batch pays for it once. Until the caller does it, the
// variant's percent is that of the last answer written.
void CClassifierPlacement::StorePackedResult(CRecVariant& variant, const CPatId& pattern, int distance,
                                             CPercentPair pair) const
{
    VSK_ASSERT(HasPercentPair() && HasKind());
    WriteAnswer(variant, pair.confidence, pattern, distance, pair.percent);
}

int CClassifierPlacement::RaiseMainQuality(CRecVariant& variant) const
{
    // The quality never goes down: 40 with a confidence of 45 becomes 45, while 50 stays 50.
    if (IsPresentIn(variant))
        variant.quality = static_cast<std::int16_t>(std::max<int>(variant.quality, GetConfidence(variant)));
    return variant.quality;
}

void CClassifierPlacement::CopyAnswer(VariantFlags classifier, CRecVariant& target, const CRecVariant& source)
{
    if (!source.flags.HasAll(classifier) || target.flags.HasAny(classifier))
        return;
    const CClassifierPlacement placement(classifier);
    // Storing through StoreResult brings the target's percent and kind up to date and leaves its
    // main quality alone. The pattern carries the source's grapheme, so both variants must be of
    // the same one.
    placement.StoreResult(target, placement.GetConfidence(source), placement.GetPatId(source),
                          placement.GetDistance(source), placement.GetPercent(source));
}

// Interpolates a doubt between the points of the curve and returns its inverse. A confidence of 45
// lies between 50 and 40, so the doubt is 50 - 16 = 34 and the weight 29411; 30 gives a doubt of
// 100 and a weight of 10000.
int GetClassifierWeight(int confidence)
{
    struct CDoubt {
        int confidence;
        int doubt;
    };
    static constexpr CDoubt Curve[] = { { 55, 0 },   { 50, 17 },  { 40, 50 }, { 30, 100 },
                                        { 20, 150 }, { 10, 200 }, { 0, 300 }, { -20, 500 } };
    constexpr int FullWeight = 1'000'000;

    // Clamping to the ends of the curve guarantees that the search below stops at the last point
    // at the latest.
    confidence = std::clamp(confidence, std::end(Curve)[-1].confidence, Curve[0].confidence);
    const CDoubt* lower = &Curve[1];
    // The points must stay in falling order of confidence. The search starts at the second one, so
    // there is always an upper neighbour.
    while (lower->confidence > confidence)
        ++lower;
    const CDoubt& upper = lower[-1];
    const int doubt =
        lower->doubt
        + (lower->doubt - upper.doubt) * (confidence - lower->confidence) / (lower->confidence - upper.confidence);
    // At a confidence of 55 the doubt is 0, and the lower bound of 1 avoids a division by zero.
    return FullWeight / std::max(doubt, 1);
}

void CalculateVariantPercent(CRecVariant& variant)
{
    // A weight reaches 1,000,000 and a percent 255, so the sum over nine answers could exceed 32
    // bits.
    std::int64_t weights = 0;
    std::int64_t weightedPercents = 0;
    ForEachPercentAnswer(variant, [&](VariantFlags, const CClassifierAnswer& answer) {
        const std::int64_t weight = GetClassifierWeight(answer.pair.confidence);
        weights += weight;
        weightedPercents += weight * answer.pair.percent;
    });
    // Without an answer the percent stays as it was. For 90 percent at confidence 50 and 60
    // percent at confidence 30 the weights are 58823 and 10000, and the mean is about 85.6.
    if (weights > 0)
        variant.percent = static_cast<std::int16_t>(Vsk::RoundDivide(weightedPercents, weights));
}

void CalculateVariantKind(CRecVariant& variant)
{
    // Of equal percents the smaller kind wins.
    std::optional<std::pair<int, std::uint16_t>> best;
    ForEachPercentAnswer(variant, [&](VariantFlags classifier, const CClassifierAnswer& answer) {
        // Pairs compare by percent first, so the lowest percent wins: 80 with kind 3 comes before
        // 90 with kind 1.
        const std::pair<int, std::uint16_t> candidate(answer.pair.percent, answer.kind);
        if (classifier.HasAny(KindCarryingFlags) && (!best || candidate < *best))
            best = candidate;
    });
    if (best)
        variant.kind = best->second;
}

int GetLargestClassifierValue(const CRecVariant& variant, int fallback)
{
    std::optional<int> largest;
    ForEachPercentAnswer(variant, [&](VariantFlags, const CClassifierAnswer& answer) {
        // Confidences in pairs are stored in eight bits, so INT8_MIN cannot exceed the first one,
        // and the fallback is used only when nothing was visited.
        largest = std::max<int>(largest.value_or(INT8_MIN), answer.pair.confidence);
    });
    return largest.value_or(fallback);
}

int GetSmallestClassifierValue(const CRecVariant& variant, int fallback)
{
    std::optional<int> smallest;
    ForEachPercentAnswer(variant, [&](VariantFlags, const CClassifierAnswer& answer) {
        smallest = std::min<int>(smallest.value_or(INT8_MAX), answer.pair.confidence);
    });
    return smallest.value_or(fallback);
}

} // namespace Kestrel

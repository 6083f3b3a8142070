/*
 * Rates the variants of a cell with the store's own classifiers, derives second-level qualities
 * from their percents, and then orders the best of them by comparing pairs. The classifiers have
 * to go first, because both the estimates and the comparisons read the flags and percents that
 * they leave. Once the order is settled, the qualities are rewritten to agree with it. A second
 * level must have been set by then, through Initialize or directly.
 */
#include "Patterns/SecondLevel/PatternsWithSecondLevel.h"

#include "Patterns/Stores/PatternsManager.h"
#include "Patterns/Stores/QualitySpacing.h"
#include "Platform/Vsk/Archive.h"

#include <algorithm>

namespace Kestrel {
namespace {

// Loading demands exactly this number, so raising it makes the files already written unreadable
// unless LoadComparator learns to convert them.
constexpr int ComparatorVersion = 1;
constexpr CQualityGaps QualityGaps{ .widest = 6, .passed = 3 };

// The variants at the end whose percents are far behind are not worth comparing.
size_t CountVariantsToReorder(const CRecResult& result)
{
    // A lower percent is better. With 60, 90, 130 and 200 the limit is max(60 + 50, 120) = 120,
    // and the last two are left out.
    constexpr int PercentLead = 50;
    constexpr int AlwaysComparedPercent = 120;
    const auto hasPercent = [](const CRecVariant& variant) { return variant.flags.HasAny(PercentCarryingFlags); };

    int best = UINT8_MAX;
    for (const CRecVariant& variant : result) {
        // One variant with a penalty for its geometry keeps the whole result in the comparison,
        // whatever the percents are.
        if (variant.Has(VariantFlag::Geometry) && variant.geometryPenalty > 0)
            return result.size();
        if (hasPercent(variant))
            best = std::min<int>(best, variant.percent);
    }
    const int limit = std::max(best + PercentLead, AlwaysComparedPercent);
    size_t count = result.size();
    // Only the tail is cut. The loop stops at the first variant from the end that is within the
    // limit or has no percent, so a poor percent further up stays.
    while (count > 0 && hasPercent(result[count - 1]) && result[count - 1].percent > limit)
        --count;
    return count;
}

} // namespace

void CPatternsWithSecondLevel::Initialize(CPatternsManager& manager, const CPatList* filter)
{
    secondLevel_ = manager.Share<CSecondLevelPatterns>(Name(), filter);
}

const CSecondLevelPatterns& CPatternsWithSecondLevel::SecondLevel() const
{
    VSK_ASSERT(secondLevel_ != nullptr);
    return *secondLevel_;
}

void CPatternsWithSecondLevel::RecognizeBothLevels(std::span<CRecVariant> variants, const CRecognizerImage& cell) const
{
    RecognizeFirstLevel(variants, cell);
    SecondLevel().CalculateEstimates(variants);
}

void CPatternsWithSecondLevel::RecognizeWithSecondLevel(CRecResult& result, const CRecognizerImage& cell,
                                                        SpecialPairs specialPairs) const
{
    // A lone variant returns unrated, so callers cannot count on its second-level fields being
    // filled here.
    if (result.size() < 2)
        return;
    RecognizeBothLevels(result, cell);
    const std::span<CRecVariant> head(result.data(), CountVariantsToReorder(result));
    if (head.size() < 2) {
        result.Sort();
        return;
    }
    // Taken over the whole result and before the reordering, since the variant with the best
    // quality need not be the one that ends up first.
    const int topQuality = std::ranges::max_element(result, {}, &CRecVariant::quality)->quality;
    ReorderBySecondLevel(head, cell, specialPairs);
    SpreadQualities(head, topQuality, QualityGaps);
    // Keeps the uncompared tail strictly below the head. If the head ends at 40, tail qualities of
    // 45 and 38 become 39 and 38.
    for (size_t i = head.size(); i < result.size(); ++i)
        result[i].quality = std::min(result[i].quality, static_cast<int16_t>(result[i - 1].quality - 1));
}

// From the back, each variant sinks past those that beat it.
void CPatternsWithSecondLevel::ReorderBySecondLevel(std::span<CRecVariant> variants, const CRecognizerImage& cell,
                                                    SpecialPairs specialPairs) const
{
    // An insertion sort: what lies behind the pivot is already in order, so the pivot stops at the
    // first rival that it does not lose to. The span must not be empty, or end() - 1 would be
    // invalid.
    for (auto pivot = variants.end() - 1; pivot != variants.begin();) {
        --pivot;
        int lostBy = NoPairMargin;
        auto rival = pivot + 1;
        for (; rival != variants.end(); ++rival) {
            const CPairDecision decision = CompareVariants(*pivot, *rival, cell, specialPairs);
            const bool isByPairPattern = decision.code == VariantsComparison::DifPattern;
            // A pair that nobody can decide keeps its present order, as does a margin of 0.
            if (!decision.IsDecided() || decision.margin >= 0) {
                // The margin is stored in the variant that stands behind, and tells how clearly
                // the one directly before it has won.
                rival->pairMargin = isByPairPattern ? decision.margin : NoPairMargin;
                break;
            }
            if (isByPairPattern)
                lostBy = -decision.margin;
        }
        // The rotation returns the new place of the pivot, right behind the last rival that beat
        // it.
        if (rival != pivot + 1)
            std::rotate(pivot, pivot + 1, rival)->pairMargin = lostBy;
    }
}

CPairDecision CPatternsWithSecondLevel::CompareVariants(const CRecVariant& first, const CRecVariant& second,
                                                        const CRecognizerImage& cell, SpecialPairs specialPairs) const
{
    return SelectSecondLevel(first.grid, second.grid).ComparePair(first, second, cell, specialPairs);
}

std::optional<int> CPatternsWithSecondLevel::CompareBySecondLevel(CRecVariant& first, CRecVariant& second,
                                                                  const CRecognizerImage& cell) const
{
    // Each is rated in a call of its own. The margin is dropped unless a pair pattern gave it,
    // because those of the other rules are not on the same scale.
    RecognizeBothLevels({ &first, 1 }, cell);
    RecognizeBothLevels({ &second, 1 }, cell);
    const auto [code, margin] = CompareVariants(first, second, cell);
    return code == VariantsComparison::DifPattern ? std::optional(margin) : std::nullopt;
}

std::optional<int> CPatternsWithSecondLevel::CompareBySecondLevelScaled(CRecVariant& first, CRecVariant& second,
                                                                        const CRecognizerImage& cell) const
{
    // Margins of -1500, 0 and 1500 become 0, 15 and 30, and 250 becomes 17. Shifting before the
    // division keeps the dividend from being negative, so rounding goes down throughout.
    constexpr int MaxMargin = 1500;
    const std::optional<int> margin = CompareBySecondLevel(first, second, cell);
    return margin ? std::optional((std::clamp(*margin, -MaxMargin, MaxMargin) + MaxMargin) / 100) : std::nullopt;
}

void CPatternsWithSecondLevel::LoadComparator(Vsk::CArchive& archive)
{
    archive.Require(archive.Read<int32_t>() == ComparatorVersion);
    comparator_.Read(archive);
}

void CPatternsWithSecondLevel::SaveComparator(Vsk::CArchive& archive) const
{
    archive.Write<int32_t>(ComparatorVersion);
    comparator_.Write(archive);
}

} // namespace Kestrel

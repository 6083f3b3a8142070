/*
 * Turns a classifier's distance for a variant into a weight from -100 to 100, telling how far the
 * answer supports its grapheme. The limits come from a sorted table, found through the current
 * context and searched by classifier, grapheme and pattern number. FromPatterns fills such a table
 * from the distance spreads of the omnifont and raster stores. Without a current table or a
 * matching record the weight is 0, except for the unknown grapheme.
 */
#include "Recognizers/LetterWeight.h"

#include "Patterns/Omnifont/OmnifontPatterns.h"
#include "Patterns/Raster/RasterPatterns.h"
#include "Patterns/RecognizerPatternsManager.h"
#include "Platform/Vsk/Current.h"

#include <algorithm>
#include <tuple>

namespace Kestrel {

namespace {

constexpr int FullWeight = 100;

auto KeyOf(const CGraphemeWeightTable::CRecord& record)
{
    return std::tuple(record.classifier, record.grapheme, record.patternNumber);
}

// The weight falls from 100 at `low` through 0 at `middle` to -100 at `high`, along two straight
// pieces. With limits 40, 60 and 81, distance 50 gives 100 * 10 / 20 = 50, and 70 gives 100 * -10
// / 21 = -47. The early returns also keep the divisor from being zero when two limits coincide.
int Grade(const CGraphemeWeightClass& limits, int distance)
{
    VSK_ASSERT(0 <= limits.low && limits.low <= limits.middle && limits.middle <= limits.high);
    if (distance >= limits.high)
        return -FullWeight;
    if (distance <= limits.low)
        return FullWeight;
    const int range = distance <= limits.middle ? limits.middle - limits.low : limits.high - limits.middle;
    return FullWeight * (limits.middle - distance) / range;
}

int Weigh(const CRecVariant& variant, VariantFlag flag, WeightedClassifier classifier, const CClassifierAnswer& answer)
{
    // This comes before the table is looked up, so an unknown grapheme counts fully against the
    // variant even when there is no table.
    if (variant.grid == UnknownGrid)
        return -FullWeight;
    const auto* table = Vsk::FindCurrent<const CGraphemeWeightTable>();
    const CGraphemeWeightClass* weightClass =
        table && variant.Has(flag) ? table->FindWeightClass(classifier, variant.grid, answer.patternNumber) : nullptr;
    if (!weightClass || weightClass->kind == CGraphemeWeightClass::Kind::NoInformation)
        return 0;
    // A kind that is neither graded nor without information gives full weight, whatever the
    // distance.
    return weightClass->kind == CGraphemeWeightClass::Kind::Graded ? Grade(*weightClass, answer.distance) : FullWeight;
}

// An answer supports its grapheme fully when it is nearer than half the true samples, and not at all when it is
// farther than nearly all of them.
template <class Store>
void AddRecords(std::vector<CGraphemeWeightTable::CRecord>& records, WeightedClassifier classifier, const Store& store)
{
    constexpr int TypicalPercentile = 50;
    constexpr int RarePercentile = 95;
    const CGridMap<CNormalizedWeightsTable>& spreads = store.Data().normalizedWeights.Tables();
    for (const GridId grapheme : spreads.Keys()) {
        const int low = spreads[grapheme].GetDistance(TypicalPercentile);
        const int middle = spreads[grapheme].GetDistance(RarePercentile);
        // The upper limit mirrors the lower one about the middle: 40 and 60 give 81. The added 1
        // keeps it above the middle when both percentiles fall on the same distance, as 50 and 50
        // give 51.
        records.push_back({ classifier,
                            grapheme,
                            CGraphemeWeightTable::EveryPattern,
                            { CGraphemeWeightClass::Kind::Graded, low, middle, 2 * middle - low + 1 } });
    }
}

} // namespace

CGraphemeWeightTable CGraphemeWeightTable::FromPatterns(TextTypes textType)
{
    const auto& omnifont = GetPatterns<COmnifontPatterns>(textType);
    std::vector<CRecord> records;
    // Both stores may list the same grapheme; the classifier in the key keeps their records apart.
    AddRecords(records, WeightedClassifier::Omnifont, omnifont);
    AddRecords(records, WeightedClassifier::Raster, omnifont.GetRasterPatterns());
    return CGraphemeWeightTable(std::move(records));
}

CGraphemeWeightTable::CGraphemeWeightTable(std::vector<CRecord> records) : records_(std::move(records))
{
    // Those of the stores are, and a table is made for every block.
    if (!std::ranges::is_sorted(records_, {}, KeyOf))
        std::ranges::sort(records_, {}, KeyOf);
    // EveryPattern is the smallest number allowed, so a record for the whole grapheme sorts ahead
    // of its numbered ones, and looking at adjacent pairs is enough. A grapheme has, per
    // classifier, either one general record or distinct numbered ones.
    const auto conflict = [](const CRecord& first, const CRecord& second) {
        return first.classifier == second.classifier && first.grapheme == second.grapheme
               && (first.patternNumber == EveryPattern || first.patternNumber == second.patternNumber);
    };
    const auto isValid = [](const CRecord& record) {
        return IsValidGrid(record.grapheme) && record.patternNumber >= EveryPattern;
    };
    VSK_ASSERT(std::ranges::all_of(records_, isValid));
    VSK_ASSERT(std::ranges::adjacent_find(records_, conflict) == records_.end());
}

const CGraphemeWeightClass* CGraphemeWeightTable::FindWeightClass(WeightedClassifier classifier, GridId grapheme,
                                                                  int patternNumber) const
{
    // The record of the very pattern is sought first, then the one for the whole grapheme. The
    // pointer returned leads into the table, which must outlive its use.
    for (const int number : { patternNumber, EveryPattern }) {
        const std::tuple key(classifier, grapheme, number);
        const auto found = std::ranges::lower_bound(records_, key, {}, KeyOf);
        // The lower bound is merely the first record not below the key, so it may belong to
        // another grapheme.
        if (found != records_.end() && KeyOf(*found) == key)
            return &found->weightClass;
    }
    return nullptr;
}

int CalculateLetterWeightO(const CRecVariant& variant)
{
    return Weigh(variant, VariantFlag::Omnifont, WeightedClassifier::Omnifont, variant.omnifont);
}

int CalculateLetterWeightR(const CRecVariant& variant)
{
    // The omnifont answer plays no part here: a known grapheme without the raster flag weighs 0.
    return Weigh(variant, VariantFlag::Raster, WeightedClassifier::Raster, variant.raster);
}

} // namespace Kestrel

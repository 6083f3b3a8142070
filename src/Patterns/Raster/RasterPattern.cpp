/*
 * Packs the weights of a template into a byte record and computes distances from it. MakeRecord
 * stores each row as running sums, with a normalizer, the negated sum of the weights and the
 * pruning thresholds in the same record; GetWeights recovers the weights. GetDistance gives about
 * 0 when black covers exactly the positive weights, and about 2 * NeutralDistance when it covers
 * exactly the negative ones.
 */
#include "Patterns/Raster/RasterPattern.h"

#include "Platform/Vsk/Arithmetic.h"

#include <algorithm>
#include <cstring>
#include <numeric>

namespace Kestrel {
namespace {

// The offsets of the fields in the head of a record.
enum Field { Grapheme = 0, Number = 4, PatternKind = 6, Normalizer = 8, NegatedSum = 12, Attribute = 14 };

constexpr int FullScale = CRasterPattern::NeutralDistance << CRasterPattern::CScale::ScaleBits;

template <class T>
T Get(const uint8_t* field)
{
    // Copying reads the field whatever its alignment.
    T value;
    std::memcpy(&value, field, sizeof(value));
    return value;
}

template <class T>
void Put(uint8_t& field, int value)
{
    VSK_ASSERT(std::in_range<T>(value));
    const auto narrowed = static_cast<T>(value);
    std::memcpy(&field, &narrowed, sizeof(narrowed));
}

} // namespace

int CRasterShape::GetRecordSize() const
{
    constexpr int Alignment = 4;
    return Vsk::CeilDivide(ForEachRow([](int, int, std::optional<int>) {}), Alignment) * Alignment;
}

CPatId CRasterPattern::GetId() const
{
    return CPatId(Get<int32_t>(record_ + Grapheme), Get<int16_t>(record_ + Number),
                  Get<int16_t>(record_ + PatternKind));
}

uint8_t CRasterPattern::GetAttribute() const
{
    return record_[Attribute];
}

CRasterPattern::CScale CRasterPattern::GetScale() const
{
    const auto normalizer = Get<uint32_t>(record_ + Normalizer);
    // Before shift and clamp, the distance is the first value minus the second times the sum. A
    // negative NegatedSum wraps as unsigned, and the subtraction undoes this modulo 2^32.
    return { FullScale - static_cast<uint32_t>(Get<int16_t>(record_ + NegatedSum)) * normalizer, 2 * normalizer };
}

int CRasterPattern::GetDistance(int sum) const
{
    // The weights 3, -2, 4 have the total 9 and the NegatedSum -5. Black on both positive ones
    // gives the sum 7 and -5 + 14 = 9, the full likeness. If all weights are zero, so is the
    // normalizer, and the result is NeutralDistance.
    const int64_t likeness =
        int64_t{ Get<uint32_t>(record_ + Normalizer) } * (Get<int16_t>(record_ + NegatedSum) + 2 * sum);
    return static_cast<int>(std::clamp<int64_t>((FullScale - likeness) >> CScale::ScaleBits, 0, 2 * NeutralDistance));
}

std::vector<int> CRasterPattern::GetWeights(const CRasterShape& shape) const
{
    std::vector<int> weights;
    shape.ForEachRow([&](int, int sums, std::optional<int>) {
        for (int x = 0; x < shape.columns; ++x)
            weights.push_back(record_[sums + x + 1] - record_[sums + x]);
    });
    return weights;
}

std::vector<uint8_t> CRasterPattern::MakeRecord(const CRasterShape& shape, const CPatId& id,
                                                std::span<const int> weights, uint8_t attribute)
{
    VSK_ASSERT(std::ssize(weights) == shape.rows * shape.columns);
    const int total =
        std::accumulate(weights.begin(), weights.end(), 0, [](int sum, int w) { return sum + std::abs(w); });

    std::vector<uint8_t> record(shape.GetRecordSize());
    Put<int32_t>(record[Grapheme], id.grid);
    Put<int16_t>(record[Number], id.number);
    Put<int16_t>(record[PatternKind], id.kind);
    Put<int32_t>(record[Normalizer], total == 0 ? 0 : FullScale / total);
    Put<int16_t>(record[NegatedSum], -std::accumulate(weights.begin(), weights.end(), 0));
    record[Attribute] = attribute;

    int bestSum = 0; // of the rows so far
    shape.ForEachRow([&](int row, int offset, std::optional<int> threshold) {
        std::vector<int> sums{ 0 };
        for (const int weight : weights.subspan(row * shape.columns, shape.columns)) {
            sums.push_back(sums.back() + weight);
            bestSum += std::max(weight, 0);
        }
        // Shifting by the lowest sum avoids negative values and leaves the differences alone:
        // weights -2, 5 have the sums 0, -2, 3, stored as 2, 0, 5. The spread within a row must
        // fit a byte.
        const int lowest = std::ranges::min(sums);
        for (const int sum : sums)
            Put<uint8_t>(record[offset++], sum - lowest);
        // Each unit by which a partial sum trails bestSum costs 2 * NeutralDistance / total. With
        // a total of 40, a bestSum of 12 and a limit of half NeutralDistance, the threshold is 12
        // - 10 = 2, where the distance already reaches the limit.
        if (threshold)
            Put<int16_t>(record[*threshold],
                         (2 * bestSum * NeutralDistance - total * shape.distanceLimit) / NeutralDistance / 2);
    });
    return record;
}

} // namespace Kestrel

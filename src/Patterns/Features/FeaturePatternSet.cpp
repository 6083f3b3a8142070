/*
 * Finds the patterns nearest to a feature vector by measuring 32 of them at a time. The
 * constructor rearranges the sorted patterns into blocks in which the values of one feature lie
 * side by side, and MeasureBlock adds up the costs and stops as soon as the whole block is too
 * far. Both searches tighten the bound with each match they keep, so later blocks are given up
 * sooner. Patterns are kept in their packed form as well, for reading, writing and filtering.
 */
#include "Patterns/Features/FeaturePatternSet.h"

#include "Graphemes/Results/RecVariant.h"
#include "Patterns/Stores/Vectorized.h"
#include "Platform/Vsk/Archive.h"
#include "Platform/Vsk/Arithmetic.h"

#include <algorithm>

namespace Kestrel {
namespace {

constexpr size_t RecordSize = 2 * sizeof(int16_t) + MaxPatternFeatures;
// Summed between two looks at the bound. Few enough that 16 bits hold them on top of MaxDistance.
constexpr size_t FeaturesPerStep = 15;

// The cost of a difference d is the upper half of (2d)² times this factor, exactly, for every d up to 32.
constexpr uint16_t GetFactor(int weightClass)
{
    // Rounding up keeps whole costs whole. For weight 16 the factor is 1639, and a difference of
    // 10 costs 400 * 1639 >> 16 = 10; with 1638 it would be 9. Because the difference is doubled,
    // full weight needs only 16384, where 65536 would not fit in 16 bits.
    return static_cast<uint16_t>(Vsk::CeilDivide(FeatureWeights[weightClass] * (1 << 14), FullFeatureWeight));
}

} // namespace

// The caller must have compared the distance with Bound(): in a full list the last match is
// overwritten without a check. Equal distances are not passed over, so the earlier match stays
// ahead. Until the list is full, the bound remains the limit given at construction.
void CNearestPatterns::Insert(const CPatternMatch& match)
{
    count_ = std::min(count_ + 1, Capacity);
    int place = count_ - 1;
    for (; place > 0 && matches_[place - 1].distance > match.distance; --place)
        matches_[place] = matches_[place - 1];
    matches_[place] = match;
    if (count_ == Capacity)
        bound_ = matches_.back().distance;
}

// The list is sorted by distance, so the match kept is the nearest of its neighbours. A, A, B, A
// becomes A, B, A. The bound does not change.
void CNearestPatterns::RemoveAdjacentRepeats()
{
    const auto isRepeat = [](const CPatternMatch& a, const CPatternMatch& b) { return a.id.grid == b.id.grid; };
    count_ = static_cast<int>(std::unique(matches_.begin(), matches_.begin() + count_, isRepeat) - matches_.begin());
}

// patterns_ is declared before blocks_ and so is filled first; the number of blocks must be taken
// from it, as the parameter has been moved from.
CFeaturePatternSet::CFeaturePatternSet(std::vector<CFeaturePattern> patterns)
    : patterns_(std::move(patterns)), blocks_(Vsk::CeilDivide(patterns_.size(), size_t{ BlockSize }))
{
    static constexpr uint16_t Factors[] = { GetFactor(0), GetFactor(1), GetFactor(2), GetFactor(3),
                                            GetFactor(4), GetFactor(5), GetFactor(6), GetFactor(7) };
    VSK_ASSERT(std::ranges::is_sorted(patterns_, {}, [](const CFeaturePattern& pattern) { return pattern.id.grid; }));
    for (const CFeaturePattern& pattern : patterns_)
        index_.Append(pattern.id.grid);
    // Repeats of the last pattern fill the last block.
    for (size_t place = 0; place < blocks_.size() * BlockSize; ++place) {
        const CFeaturePattern& pattern = patterns_[std::min(place, patterns_.size() - 1)];
        CBlock& block = blocks_[place / BlockSize];
        for (int i = 0; i < MaxPatternFeatures; ++i) {
            block[i].doubledMeans[place % BlockSize] = static_cast<uint8_t>(2 * pattern.features[i].Mean());
            block[i].factors[place % BlockSize] = Factors[pattern.features[i].WeightClass()];
        }
    }
}

KESTREL_VECTORIZED bool CFeaturePatternSet::MeasureBlock(const CBlock& block, CFeatures features, int bound,
                                                         CDistances& distances)
{
    CDistances sums{};
    for (size_t first = 0; first < features.size(); first += FeaturesPerStep) {
        for (size_t i = first; i < std::min(first + FeaturesPerStep, features.size()); ++i) {
            const auto doubled = static_cast<int16_t>(2 * features[i]);
            for (int lane = 0; lane < BlockSize; ++lane) {
                const auto difference = static_cast<int16_t>(block[i].doubledMeans[lane] - doubled);
                const auto square = static_cast<uint16_t>(difference * difference);
                sums[lane] += static_cast<uint16_t>(uint32_t{ square } * block[i].factors[lane] >> 16);
            }
        }
        uint16_t least = MaxDistance;
        for (int lane = 0; lane < BlockSize; ++lane) {
            // Capping after each step leaves room for the costs of the next one in 16 bits.
            sums[lane] = std::min<uint16_t>(sums[lane], MaxDistance);
            least = std::min(least, sums[lane]);
        }
        // Sums do not shrink, so once the least of them reaches the bound, no pattern can get
        // below it. distances is then left as it was.
        if (least >= bound)
            return false;
    }
    distances = sums;
    return true;
}

std::span<const CFeaturePattern> CFeaturePatternSet::PatternsOf(GridId grid) const
{
    const auto [first, end] = index_[grid];
    return Patterns().subspan(first, end - first);
}

CPatternMatch CFeaturePatternSet::FindNearestPattern(CFeatures features, GridId grid) const
{
    const auto [first, end] = index_[grid];
    VSK_ASSERT(first < end && features.size() <= MaxPatternFeatures);
    // The first pattern of the grapheme is the answer if none comes nearer than MaxDistance.
    CPatternMatch best{ patterns_[first].id, MaxDistance };
    CDistances distances;
    // Patterns of a grapheme may begin inside a block. For places 40 to 44 the search starts at 32
    // and looks at lanes 8 to 12; the other lanes belong to other graphemes.
    for (int start = first - first % BlockSize; start < end; start += BlockSize) {
        if (!MeasureBlock(blocks_[start / BlockSize], features, best.distance, distances))
            continue;
        for (int place = std::max(start, first); place < std::min(start + BlockSize, end); ++place)
            if (distances[place - start] < best.distance)
                best = { patterns_[place].id, distances[place - start] };
    }
    return best;
}

CNearestPatterns CFeaturePatternSet::FindNearestPatterns(CFeatures features, int limit) const
{
    VSK_ASSERT(features.size() <= MaxPatternFeatures);
    CNearestPatterns nearest(limit);
    CDistances distances;
    for (size_t start = 0; start < patterns_.size(); start += BlockSize) {
        if (!MeasureBlock(blocks_[start / BlockSize], features, nearest.Bound(), distances))
            continue;
        // The upper limit keeps out the repeats that fill the last block.
        for (size_t place = start; place < std::min(start + BlockSize, patterns_.size()); ++place)
            if (distances[place - start] < nearest.Bound())
                nearest.Insert({ patterns_[place].id, distances[place - start] });
    }
    return nearest;
}

CFeaturePatternSet CFeaturePatternSet::Filtered(const CPatList* filter) const
{
    std::vector<CFeaturePattern> patterns = patterns_;
    // Erasing keeps the order of the rest, so the new set is still sorted by grapheme.
    std::erase_if(patterns, [&](const CFeaturePattern& pattern) { return !Admits(filter, pattern.id.ToPatId()); });
    return CFeaturePatternSet(std::move(patterns));
}

CFeaturePatternSet CFeaturePatternSet::Read(Vsk::CArchive& archive, const CPatList* filter)
{
    const int count = archive.ReadCount(RecordSize);
    // A file has the patterns of every script, so room is made only for those that are kept.
    std::vector<std::pair<CCompactPatId, std::span<const uint8_t>>> records;
    GridId previous = UnknownGrid;
    for (int i = 0; i < count; ++i) {
        const CCompactPatId id = CCompactPatId::Read(archive);
        // Graphemes must not decrease, as the constructor expects. Records that the filter drops
        // are checked too.
        archive.Require(id.grid >= previous && id.number >= 0);
        previous = id.grid;
        const std::span<const uint8_t> bytes = archive.ReadBytes(MaxPatternFeatures);
        if (Admits(filter, id.ToPatId()))
            records.emplace_back(id, bytes);
    }
    std::vector<CFeaturePattern> patterns;
    patterns.reserve(records.size());
    // The records hold only views of the bytes, which are unpacked here. Any byte is a valid
    // feature: five bits of mean and three of weight class.
    for (const auto& [id, bytes] : records) {
        patterns.push_back({ id });
        std::ranges::transform(bytes, patterns.back().features.begin(), CPatternFeature::FromByte);
    }
    return CFeaturePatternSet(std::move(patterns));
}

void CFeaturePatternSet::Write(Vsk::CArchive& archive) const
{
    archive.Write<int32_t>(static_cast<int32_t>(patterns_.size()));
    for (const CFeaturePattern& pattern : patterns_) {
        pattern.id.Write(archive);
        for (const CPatternFeature feature : pattern.features)
            archive.Write<uint8_t>(feature.ToByte());
    }
}

} // namespace Kestrel

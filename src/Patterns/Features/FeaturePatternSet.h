// Patterns over a vector of small features, as the omnifont and the contour stores keep them, and the search for the
// nearest of them. The distance to a pattern is a weighted sum of squared differences.
#pragma once

#include "Patterns/Stores/GraphemeIndex.h"
#include "Patterns/Stores/PatList.h"
#include "Patterns/Stores/RecentAnswers.h"

#include <array>
#include <span>

namespace Kestrel {

// The most features that a pattern has room for. Those that a cell does not have are not compared.
inline constexpr int MaxPatternFeatures = 74;

// What a squared difference counts in each weight class, in parts of FullFeatureWeight.
inline constexpr std::array<int, 8> FeatureWeights = { 0, 10, 16, 25, 40, 64, 100, 160 };
inline constexpr int FullFeatureWeight = 160;

class CPatternFeature {
public:
    CPatternFeature() = default;
    CPatternFeature(int mean, int weightClass) : packed_(static_cast<uint8_t>(mean << 3 | weightClass)) {}
    static CPatternFeature FromByte(uint8_t packed) { return { packed >> 3, packed & 7 }; }

    uint8_t ToByte() const { return packed_; }
    int Mean() const { return packed_ >> 3; }
    int WeightClass() const { return packed_ & 7; }
    int GetCost(int value) const
    {
        return (value - Mean()) * (value - Mean()) * FeatureWeights[WeightClass()] / FullFeatureWeight;
    }

private:
    uint8_t packed_ = 0;
};

struct CFeaturePattern {
    CCompactPatId id;
    std::array<CPatternFeature, MaxPatternFeatures> features{};
};

struct CPatternMatch {
    CCompactPatId id;
    int distance = 0;

    bool operator==(const CPatternMatch&) const = default;
};

// The few nearest patterns, nearest first; of equally near ones, the earlier in the set.
class CNearestPatterns {
public:
    static constexpr int Capacity = 16;

    explicit CNearestPatterns(int limit = 0) : bound_(limit) {}

    const CPatternMatch* begin() const { return matches_.data(); }
    const CPatternMatch* end() const { return begin() + count_; }

    // Only a match that is nearer than this gets into the list.
    int Bound() const { return bound_; }
    void Insert(const CPatternMatch& match);
    // Of neighbours in the list that have one grapheme, keeps the first.
    void RemoveAdjacentRepeats();

private:
    std::array<CPatternMatch, Capacity> matches_;
    int count_ = 0;
    int bound_;
};

class CFeaturePatternSet {
public:
    using CFeatures = std::span<const uint8_t>;

    CFeaturePatternSet() = default;
    // The patterns must be sorted by grapheme.
    explicit CFeaturePatternSet(std::vector<CFeaturePattern> patterns);

    const CPatternsIdentity& Identity() const { return identity_; }
    const CGridSet& Graphemes() const { return index_.Graphemes(); }
    std::span<const CFeaturePattern> Patterns() const { return patterns_; }
    std::span<const CFeaturePattern> PatternsOf(GridId grid) const;

    // The grapheme must have patterns.
    CPatternMatch FindNearestPattern(CFeatures features, GridId grid) const;
    CNearestPatterns FindNearestPatterns(CFeatures features, int limit) const;

    CFeaturePatternSet Filtered(const CPatList* filter) const;
    static CFeaturePatternSet Read(Vsk::CArchive& archive, const CPatList* filter);
    void Write(Vsk::CArchive& archive) const;

private:
    // The search compares a cell with this many patterns at once, feature by feature.
    static constexpr int BlockSize = 32;
    using CDistances = std::array<uint16_t, BlockSize>;
    struct CBlockFeature {
        std::array<uint8_t, BlockSize> doubledMeans{};
        std::array<uint16_t, BlockSize> factors{};
    };
    using CBlock = std::array<CBlockFeature, MaxPatternFeatures>;

    CPatternsIdentity identity_;
    std::vector<CFeaturePattern> patterns_;
    CGraphemeIndex index_;
    std::vector<CBlock> blocks_;

    // Gives up, and returns false, once no pattern of the block can be nearer than the bound.
    static bool MeasureBlock(const CBlock& block, CFeatures features, int bound, CDistances& distances);
};

} // namespace Kestrel

// One numbering for all the byte features of a cell, with a description of each, so that a store can say which of them
// its patterns use.
#pragma once

#include <Kestrel/Flags.h>

#include <bitset>
#include <vector>

namespace Vsk {
class CArchive;
}

namespace Kestrel {

class CRecognizerImage;

inline constexpr int CatalogFeatureCount = 634;

// A feature has the flag of its family and that of its kind. Pattern files store these values.
enum class FeatureFlag : uint32_t {
    CharacterFamily = 0x2,
    CjkBandFamily = 0x4,
    CjkCentralBandFamily = 0x8,
    CjkWaveFamily = 0x10,
    BorderProfileFamily = 0x20,
    FlatTriangleFamily = 0x40,
    DiagonalTriangleFamily = 0x80,
    CjkZoneFamily = 0x100,
    FourierFamily = 0x200,
    ShiftedFourierFamily = 0x400,
    ContourBandFamily = 0x800,
    ContourQuadrantFamily = 0x1000,
    // Where waves run, and how fine they are.
    Down = 0x40000,
    Across = 0x80000,
    SecondDiagonal = 0x100000,
    FirstDiagonal = 0x200000,
    Coarse = 0x400000,
    Fine = 0x800000,
    Finest = 0x1000000,
    Direction = Finest,
    Margin = 0x2000000,
    Ink = 0x4000000,
    Runs = 0x8000000,
    Squares = 0x10000000,
    WholeCell = 0x20000000,
    Variation = 0x40000000,
};
using FeatureFlags = Vsk::CFlags<FeatureFlag>;
inline constexpr FeatureFlags AllFeatureKinds = FeatureFlags::FromWord(0x7FFC0000);
inline constexpr uint32_t AllFeatureZones = 0xFFFF;

// Describes a feature, or asks for features.
struct CFeatureDescriptor {
    // A grid of 4 by 4 zones, row by row from the lowest bit.
    uint32_t zones = 0;
    FeatureFlags flags;

    bool operator==(const CFeatureDescriptor&) const = default;
    bool IsValidQuery() const;

    static CFeatureDescriptor Read(Vsk::CArchive& archive);
    void Write(Vsk::CArchive& archive) const;
};

// Whether the query has all the flags of the feature and enough of its zones.
bool IsFeatureAvailable(const CFeatureDescriptor& feature, const CFeatureDescriptor& query);

using CFeatureSelection = std::bitset<CatalogFeatureCount>;

CFeatureSelection SelectFeatures(const CFeatureDescriptor& query);
// Whatever their zones.
CFeatureSelection SelectFeatures(FeatureFlags flags);
CFeatureSelection SelectCharacterFeatures();

// Takes the selected features from cells, in the order of their numbers. A family is computed only if one of its
// features is selected.
class CFeatureExtractor {
public:
    explicit CFeatureExtractor(const CFeatureSelection& selection);

    int GetCount() const { return count_; }
    std::vector<uint8_t> Extract(const CRecognizerImage& cell) const;

private:
    // Neighbouring features of one family.
    struct CStretch {
        int family;
        int first;
        int count;
    };

    std::vector<CStretch> stretches_;
    int count_ = 0;
};

// Thousands of difference patterns have the same few queries, so their extractors are kept.
const CFeatureExtractor& GetFeatureExtractor(const CFeatureDescriptor& query);

} // namespace Kestrel

// One numbering for all the byte features of a cell, with a description of each, so that a store can say which of them
// its patterns use. The numbers of the CJK families are reserved, but this library has none of their features.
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
inline constexpr int FirstCharacterFeature = 0;
inline constexpr int FirstContourFeature = 462;

// A feature has the flag of its family and that of its kind. Pattern files store these values.
enum class FeatureFlag : uint32_t {
    CharacterFamily = 0x2,
    ContourBandFamily = 0x800,
    ContourQuadrantFamily = 0x1000,
    Direction = 0x1000000,
    Margin = 0x2000000,
    Ink = 0x4000000,
    Runs = 0x8000000,
    Squares = 0x10000000,
    WholeCell = 0x20000000,
};
using FeatureFlags = Vsk::CFlags<FeatureFlag>;

// Describes a feature, or asks for features.
struct CFeatureDescriptor {
    // A grid of 4 by 4 zones, row by row from the lowest bit.
    uint32_t zones = 0;
    FeatureFlags flags;

    bool operator==(const CFeatureDescriptor&) const = default;

    static CFeatureDescriptor Read(Vsk::CArchive& archive);
    void Write(Vsk::CArchive& archive) const;
};

// Whether the query has all the flags of the feature and enough of its zones.
bool IsFeatureAvailable(const CFeatureDescriptor& feature, const CFeatureDescriptor& query);

using CFeatureSelection = std::bitset<CatalogFeatureCount>;

CFeatureSelection SelectFeatures(const CFeatureDescriptor& query);
// Whatever their zones.
CFeatureSelection SelectFeatures(FeatureFlags flags);
// In the order of their numbers. A family is computed only if one of its features is selected.
std::vector<uint8_t> ExtractSelectedFeatures(const CRecognizerImage& cell, const CFeatureSelection& selection);

} // namespace Kestrel

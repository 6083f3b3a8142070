// Fixed decisions between chosen pairs of graphemes, consulted, where the caller asks for it, before any pattern
// compares them.
#pragma once

#include "Graphemes/Results/RecVariant.h"

#include <compare>
#include <map>
#include <utility>

namespace Vsk {
class CArchive;
}

namespace Kestrel {

struct CSpecialPairKey {
    GridId grid = NoGrid;
    int manner = 0;

    auto operator<=>(const CSpecialPairKey&) const = default;
};

enum class SpecialPairRule : std::int32_t { ByGeometry, PreferFirst, PreferSecond };

struct SpecialPairVerdict {
    enum Strength { Undecided, ByGeometry, Fixed };

    Strength strength = Undecided;
    int sign = 0; // positive when the first variant wins
};

class CSpecialPairSet {
public:
    // The first key must be the smaller.
    void Add(CSpecialPairKey first, CSpecialPairKey second, SpecialPairRule rule);

    // The variants must come in the order of their graphemes. A rule for a drawing manner also holds for its heirs.
    SpecialPairVerdict Compare(const CRecVariant& first, const CRecVariant& second) const;

    void Read(Vsk::CArchive& archive);
    void Write(Vsk::CArchive& archive) const;

private:
    std::map<std::pair<CSpecialPairKey, CSpecialPairKey>, SpecialPairRule> rules_;

    std::optional<SpecialPairRule> FindRule(CSpecialPairKey first, CSpecialPairKey second) const;
};

} // namespace Kestrel

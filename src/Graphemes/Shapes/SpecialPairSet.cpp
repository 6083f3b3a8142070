/*
 * Holds rules for pairs of graphemes in a map keyed by grapheme and drawing manner, and turns the
 * rule that fits two variants into a verdict. Compare makes a key of each variant, and FindRule
 * widens the manners step by step until a rule matches. Read and Write store the same rules in map
 * order.
 */
#include "Graphemes/Shapes/SpecialPairSet.h"

#include "Graphemes/Cjk/DrawingManners.h"
#include "Platform/Vsk/Archive.h"

namespace Kestrel {
namespace {

constexpr int FormatVersion = 1;
// A stored key is the grapheme with the manner in its top byte.
constexpr int MannerShift = 24;
constexpr size_t StoredRuleSize = 12;

// The kind counts as a manner only under the flags that carry one; otherwise the key gets manner
// 0, the most general.
CSpecialPairKey KeyOf(const CRecVariant& variant)
{
    return { variant.grid, variant.flags.HasAny(KindCarryingFlags) ? variant.kind : 0 };
}

bool IsValidRule(CSpecialPairKey first, CSpecialPairKey second, SpecialPairRule rule)
{
    return IsValidGrid(first.grid) && IsValidGrid(second.grid) && first <= second && rule >= SpecialPairRule::ByGeometry
           && rule <= SpecialPairRule::PreferSecond;
}

// The word 0x02000041 gives grapheme 0x41 and manner 2.
CSpecialPairKey ReadKey(Vsk::CArchive& archive)
{
    const auto word = archive.Read<uint32_t>();
    return { static_cast<GridId>(word % (1 << MannerShift)), static_cast<int>(word >> MannerShift) };
}

} // namespace

void CSpecialPairSet::Add(CSpecialPairKey first, CSpecialPairKey second, SpecialPairRule rule)
{
    VSK_ASSERT(IsValidRule(first, second, rule));
    rules_[{ first, second }] = rule;
}

SpecialPairVerdict CSpecialPairSet::Compare(const CRecVariant& first, const CRecVariant& second) const
{
    VSK_ASSERT(first.grid <= second.grid);
    const std::optional<SpecialPairRule> rule = FindRule(KeyOf(first), KeyOf(second));
    if (!rule)
        return {};
    if (*rule == SpecialPairRule::ByGeometry && first.Has(VariantFlag::Geometry) && second.Has(VariantFlag::Geometry)) {
        // A lower penalty wins: 3 for the first and 10 for the second give 7, so the first variant
        // is preferred.
        const int difference = second.geometryPenalty - first.geometryPenalty;
        return { difference == 0 ? SpecialPairVerdict::Undecided : SpecialPairVerdict::ByGeometry, difference };
    }
    // A ByGeometry rule also ends here, with sign 1, when either variant has no geometry.
    return { SpecialPairVerdict::Fixed, *rule == SpecialPairRule::PreferSecond ? -1 : 1 };
}

std::optional<SpecialPairRule> CSpecialPairSet::FindRule(CSpecialPairKey first, CSpecialPairKey second) const
{
    if (first.grid == second.grid)
        return std::nullopt;
    // The manner of the second key is widened first. With manners a and b directly under 0, the
    // order is (a, b), (a, 0), (0, b), (0, 0). Both loops rely on the parents leading to 0.
    for (;; first.manner = DrawingManners::GetParentManner(first.manner)) {
        for (CSpecialPairKey other = second;; other.manner = DrawingManners::GetParentManner(other.manner)) {
            if (const auto found = rules_.find({ first, other }); found != rules_.end())
                return found->second;
            if (other.manner == 0)
                break;
        }
        if (first.manner == 0)
            return std::nullopt;
    }
}

void CSpecialPairSet::Read(Vsk::CArchive& archive)
{
    archive.SerializeVersion(FormatVersion);
    rules_.clear();
    for (int count = archive.ReadCount(StoredRuleSize); count > 0; --count) {
        // Separate statements fix the order of the two reads, which function arguments would not.
        const CSpecialPairKey first = ReadKey(archive);
        const CSpecialPairKey second = ReadKey(archive);
        const auto rule = archive.Read<SpecialPairRule>();
        archive.Require(IsValidRule(first, second, rule));
        Add(first, second, rule);
    }
}

void CSpecialPairSet::Write(Vsk::CArchive& archive) const
{
    archive.SerializeVersion(FormatVersion);
    archive.Write<int32_t>(static_cast<int32_t>(rules_.size()));
    for (const auto& [pair, rule] : rules_) {
        // The grapheme must fit in 24 bits and the manner in 8, or they would run into each other.
        for (const CSpecialPairKey& key : { pair.first, pair.second })
            archive.Write<uint32_t>(key.manner << MannerShift | key.grid);
        archive.Write<SpecialPairRule>(rule);
    }
}

} // namespace Kestrel

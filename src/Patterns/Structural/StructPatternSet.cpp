/*
 * Keeps difference patterns in a vector sorted by pair, finds them by binary search and moves them
 * to and from an archive. Add appends without sorting, so the order that Find depends on rests on
 * CanAdd. Load passes each record through the same check, and reads the fields in the order in
 * which Save writes them.
 */
#include "Patterns/Structural/StructPatternSet.h"

#include "Patterns/Stores/StandardPatternsFile.h"
#include "Script/Runtime/Assembly.h"

namespace Kestrel {

namespace {

constexpr std::uint32_t Magic = 0x745FD864;
constexpr std::uint16_t Version = 29;
// A pair, two counts, a bias and a divisor.
constexpr size_t MinRecordSize = 24;

CPatIdPair GetPatIdPair(const CStructDiffPattern& pattern)
{
    return { pattern.code.pair.first.ToPatId(), pattern.code.pair.second.ToPatId() };
}

} // namespace

const CStructDiffPattern* CStructPatternSet::Find(GridId first, GridId second) const
{
    VSK_ASSERT(first < second);
    const CPatIdPair pair{ CPatId(first), CPatId(second) };
    const auto found = std::ranges::lower_bound(patterns_, pair, {}, GetPatIdPair);
    // The search stops at the first pattern not below the pair, which may be another one: with
    // (3,5) and (3,9) in the set, (3,7) lands on (3,9) and must give null.
    return found != patterns_.end() && GetPatIdPair(*found) == pair ? &*found : nullptr;
}

bool CStructPatternSet::CanAdd(const CCompactPatIdPair& pair) const
{
    // The strict comparison keeps out duplicates as well as pairs out of order: after (3,9), both
    // (3,9) and (3,5) are refused.
    return code_->FindDiffPatternCode(pair) != nullptr && (patterns_.empty() || patterns_.back().code.pair < pair);
}

void CStructPatternSet::Add(const CCompactPatIdPair& pair, CStructDiffWeights weights)
{
    VSK_ASSERT(CanAdd(pair));
    patterns_.push_back({ *code_->FindDiffPatternCode(pair), std::move(weights) });
}

void CStructPatternSet::Load(Vsk::CArchive& archive)
{
    archive.Require(archive.Read<std::uint32_t>() == Magic);
    RequireVersion(archive, archive.Read<std::uint16_t>() == Version);
    RequireVersion(archive, archive.Read<std::uint32_t>() == code_->GetAssembly().GetId());
    // Records gather in a separate set bound to the same code, which replaces this one after the
    // last has been read.
    CStructPatternSet loaded(code_);
    for (int count = archive.ReadCount(MinRecordSize); count > 0; --count) {
        const CCompactPatIdPair pair = CCompactPatIdPair::Read(archive);
        archive.Require(loaded.CanAdd(pair));
        loaded.Add(pair, CStructDiffWeights::Read(archive));
    }
    *this = std::move(loaded);
}

void CStructPatternSet::Save(Vsk::CArchive& archive) const
{
    archive.Write<std::uint32_t>(Magic);
    archive.Write<std::uint16_t>(Version);
    archive.Write<std::uint32_t>(code_->GetAssembly().GetId());
    archive.Write<int32_t>(GetCount());
    for (const CStructDiffPattern& pattern : patterns_) {
        pattern.code.pair.Write(archive);
        pattern.weights.Write(archive);
    }
}

} // namespace Kestrel

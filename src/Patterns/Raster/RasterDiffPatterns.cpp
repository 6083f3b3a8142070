/*
 * Keeps rules for pairs of pattern ids in an ordered map and converts them to and from their file
 * layout. Write gathers the records in a separate buffer, notes where each group with the same
 * first id starts, and stores the data ahead of the entries. Read cuts the data at those offsets
 * and parses each slice to its end. Add asserts IsSound for a new rule, and Read requires it.
 */
#include "Patterns/Raster/RasterDiffPatterns.h"

#include "Platform/Vsk/Archive.h"

namespace Kestrel {
namespace {

// In a file the records of one first id lie together in a block of data, and an entry says where they start.
struct CEntry {
    CPatId first;
    uint32_t offset = 0;
};

CPatId ReadId(Vsk::CArchive& archive, RasterFileVersion version)
{
    if (version == RasterFileVersion::ShortIds)
        return CCompactPatId::Read(archive).ToPatId();
    // The kind is read even for NoKinds, to keep the position right, and then dropped. Braces
    // evaluate from left to right, which fixes the order of the fields.
    const CPatId id{ archive.Read<int32_t>(), archive.Read<int16_t>(), archive.Read<int16_t>() };
    return version == RasterFileVersion::NoKinds ? CPatId{ id.grid, id.number } : id;
}

bool IsSound(const CPatIdPair& pair, const CRasterDiffPattern& pattern)
{
    using Type = CRasterDiffPattern::Type;
    // A rule for whole graphemes has no number in either id, the type WholeGrapheme, and kinds
    // that are both zero or both non-zero. The upper bound on the type catches undefined values
    // from a file, and a rule that can decide needs a divisor of at least 1.
    const bool isWhole = pair.second.number == CPatId::NoNumber;
    const bool areAlikeInKind = (pair.first.kind == 0) == (pair.second.kind == 0);
    return pair.IsValid() && (pair.first.number == CPatId::NoNumber) == isWhole && (areAlikeInKind || !isWhole)
           && pattern.type <= Type::WholeGrapheme && (pattern.type == Type::WholeGrapheme) == isWhole
           && (pattern.divisor >= 1 || !pattern.CanDecide());
}

CRasterDiffPattern ReadPattern(Vsk::CArchive& archive)
{
    CRasterDiffPattern pattern{ archive.Read<int16_t>(), archive.Read<int16_t>(), archive.Read<int16_t>(),
                                archive.Read<CRasterDiffPattern::Type>() };
    pattern.pixels.resize(archive.Read<uint8_t>());
    for (CRasterDiffPattern::CPixelWeight& pixel : pattern.pixels)
        pixel = { archive.Read<uint8_t>(), archive.Read<int8_t>() };
    return pattern;
}

void WritePattern(Vsk::CArchive& archive, const CRasterDiffPattern& pattern)
{
    for (const int16_t field : { pattern.bias, pattern.divisor, pattern.qualityWeight })
        archive.Write<int16_t>(field);
    archive.Write<CRasterDiffPattern::Type>(pattern.type);
    archive.Write<uint8_t>(static_cast<uint8_t>(pattern.pixels.size()));
    for (const auto [pixel, weight] : pattern.pixels) {
        archive.Write<uint8_t>(pixel);
        archive.Write<int8_t>(weight);
    }
}

} // namespace

// The pointer stays good while rules are added, as map nodes do not move, but not once Keep erases
// the rule.
const CRasterDiffPattern* CRasterDiffPatterns::Find(const CPatIdPair& pair) const
{
    const auto found = patterns_.find(pair);
    return found != patterns_.end() ? &found->second : nullptr;
}

void CRasterDiffPatterns::Add(const CPatIdPair& pair, CRasterDiffPattern pattern)
{
    // The pixel count is stored in one byte, so 256 pixels would be written as 0.
    VSK_ASSERT(IsSound(pair, pattern) && pattern.pixels.size() <= UINT8_MAX && !patterns_.contains(pair));
    patterns_.emplace(pair, std::move(pattern));
}

void CRasterDiffPatterns::Keep(const CPatList* filter)
{
    // A rule stays only if both of its ids are admitted.
    std::erase_if(
        patterns_,
        [&](const auto& entry) { return !Admits(filter, entry.first.first) || !Admits(filter, entry.first.second); });
}

CRasterDiffPatterns CRasterDiffPatterns::Read(Vsk::CArchive& archive, RasterFileVersion version)
{
    const std::span<const uint8_t> data = archive.ReadBytes(archive.ReadCount(1));
    std::vector<CEntry> entries(archive.ReadCount(2 * sizeof(uint32_t)));
    for (CEntry& entry : entries)
        entry = { ReadId(archive, version), archive.Read<uint32_t>() };

    CRasterDiffPatterns loaded;
    for (size_t i = 0; i < entries.size(); ++i) {
        // An entry's records end where the next entry's begin: offsets 0 and 40 in 100 bytes of
        // data give 0 to 39 and 40 to 99. Falling offsets are refused.
        const size_t end = i + 1 < entries.size() ? entries[i + 1].offset : data.size();
        archive.Require(entries[i].offset <= end && end <= data.size());
        Vsk::CArchive records(data.first(end).subspan(entries[i].offset), archive.Name());
        while (records.Remaining() > 0) {
            const CPatIdPair pair{ entries[i].first, ReadId(records, version) };
            CRasterDiffPattern pattern = ReadPattern(records);
            // IsSound runs before the pattern is moved from. For a pair already loaded emplace
            // reports false, so duplicates are refused.
            archive.Require(IsSound(pair, pattern) && loaded.patterns_.emplace(pair, std::move(pattern)).second);
        }
    }
    return loaded;
}

void CRasterDiffPatterns::Write(Vsk::CArchive& archive) const
{
    Vsk::CArchive data;
    std::vector<CEntry> entries;
    for (const auto& [pair, pattern] : patterns_) {
        // The position is taken before the record is written, so it marks the first record of the
        // new id.
        if (entries.empty() || entries.back().first != pair.first)
            entries.push_back({ pair.first, static_cast<uint32_t>(data.Position()) });
        pair.second.Write(data);
        WritePattern(data, pattern);
    }
    archive.Write<uint32_t>(static_cast<uint32_t>(data.Position()));
    archive.WriteBytes(data.Bytes());
    archive.Write<uint32_t>(static_cast<uint32_t>(entries.size()));
    for (const CEntry& entry : entries) {
        entry.first.Write(archive);
        archive.Write<uint32_t>(entry.offset);
    }
}

} // namespace Kestrel

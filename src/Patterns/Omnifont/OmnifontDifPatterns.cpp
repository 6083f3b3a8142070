/*
 * Keeps the difference rules in a map keyed by pattern pair and sorted by both graphemes before
 * the pattern numbers. Find scans the rules of one grapheme pair as a run, while FindExact, Insert
 * and CopyPattern go by the full key. Read and Write share one layout: a term count, then each
 * pair with its head and terms. The number of rules is not part of it, so Read's caller must
 * supply it.
 */
#include "Patterns/Omnifont/OmnifontDifPatterns.h"

#include "Platform/Vsk/Archive.h"

namespace Kestrel {
namespace {

bool Admits(const CPatList* filter, const CCompactPatIdPair& pair)
{
    return Kestrel::Admits(filter, pair.first.ToPatId()) && Kestrel::Admits(filter, pair.second.ToPatId());
}

bool Serves(const CCompactPatId& key, const CCompactPatId& id)
{
    return key.number == CPatId::NoNumber || key.number == id.number;
}

} // namespace

// When several rules serve the pair, the first in key order wins: the lower first number, then the
// lower second number. The scan ends at the first key of another grapheme pair.
const CDiffPattern* COmnifontDifPatterns::Find(const CCompactPatIdPair& pair) const
{
    for (auto entry = patterns_.lower_bound({ { pair.first.grid }, { pair.second.grid } }); entry != patterns_.end();
         ++entry) {
        const auto& [first, second] = entry->first;
        if (first.grid != pair.first.grid || second.grid != pair.second.grid)
            break;
        if (Serves(first, pair.first) && Serves(second, pair.second))
            return &entry->second;
    }
    return nullptr;
}

const CDiffPattern* COmnifontDifPatterns::FindExact(const CCompactPatIdPair& pair) const
{
    const auto found = patterns_.find(pair);
    return found != patterns_.end() ? &found->second : nullptr;
}

CDiffPattern& COmnifontDifPatterns::Insert(const CCompactPatIdPair& pair)
{
    VSK_ASSERT(pair.IsValid());
    // A rule that is already filed stays as it is, because try_emplace does not touch an existing
    // entry.
    return patterns_.try_emplace(pair, CDiffPattern::Untrained()).first->second;
}

void COmnifontDifPatterns::CopyPattern(const COmnifontDifPatterns& source, const CCompactPatIdPair& pair)
{
    const CDiffPattern* const pattern = source.FindExact(pair);
    VSK_ASSERT(pattern != nullptr);
    Insert(pair) = *pattern;
}

void COmnifontDifPatterns::Keep(const CPatList* filter)
{
    std::erase_if(
        patterns_, [&](const auto& entry) { return !Admits(filter, entry.first); });
}

COmnifontDifPatterns COmnifontDifPatterns::Read(Vsk::CArchive& archive, int count, TermForm form,
                                                const CPatList* filter)
{
    archive.Read<uint32_t>(); // the number of terms
    COmnifontDifPatterns loaded;
    for (int i = 0; i < count; ++i) {
        // Braces evaluate the four reads from left to right; in parentheses their order would be
        // unspecified.
        const CCompactPatIdPair pair{ { archive.Read<int16_t>(), archive.Read<int16_t>() },
                                      { archive.Read<int16_t>(), archive.Read<int16_t>() } };
        if (IsValidGrid(pair.first.grid) && IsValidGrid(pair.second.grid) && Admits(filter, pair)) {
            archive.Require(pair.IsValid());
            // Write emits key order, so the hint at the end makes these insertions cheap.
            CDiffPattern& pattern = loaded.patterns_.try_emplace(loaded.patterns_.end(), pair)->second;
            pattern.ReadHead(archive);
            pattern.ReadTerms(archive, form);
        } else {
            // A rule that is turned away still has its bytes passed over, or the next pair would
            // be read from the middle of this one.
            archive.ReadBytes(CDiffPattern::HeadSize);
            CDiffPattern::SkipTerms(archive, form);
        }
    }
    return loaded;
}

void COmnifontDifPatterns::Write(Vsk::CArchive& archive) const
{
    size_t termCount = 0;
    for (const auto& [pair, pattern] : patterns_)
        termCount += pattern.terms.size();
    archive.Write<uint32_t>(static_cast<uint32_t>(termCount));
    for (const auto& [pair, pattern] : patterns_) {
        pair.Write(archive);
        pattern.WriteHead(archive);
        pattern.WriteTerms(archive);
    }
}

} // namespace Kestrel

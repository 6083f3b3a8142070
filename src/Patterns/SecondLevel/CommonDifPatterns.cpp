/*
 * Keeps pair patterns in a sorted map whose keys hold the graphemes and drawing manners but no
 * numbers. Find falls back from special manners to general ones, so inserting checks that a new
 * pair neither covers a stored one nor is covered by it. Reading takes the form from the header,
 * or from the caller for version 1, and keeps only pairs whose two graphemes the filter admits.
 * The lookups do not swap a pair, so callers must pass it in the order given by OrderPatIds.
 */
#include "Patterns/SecondLevel/CommonDifPatterns.h"

#include "Graphemes/Cjk/DrawingManners.h"
#include "Patterns/Stores/StandardPatternsFile.h"

namespace Kestrel {
namespace {

using Form = CCommonDifPattern::Form;

constexpr int HeaderWords = 4;
constexpr int PairSize = 16;
enum class HeaderFlag : uint32_t { Expanded = 0x1, HasObsoleteSection = 0x2 };
constexpr int ObsoleteSectionVersion = 2;
// A scalar pattern's key has the manner above the grapheme.
constexpr int GraphemeBits = 24;

CPatIdPair MakeKey(const CPatIdPair& pair, int firstManner, int secondManner)
{
    return { CPatId(pair.first.grid, CPatId::NoNumber, firstManner),
             CPatId(pair.second.grid, CPatId::NoNumber, secondManner) };
}

CPatIdPair MakeKey(const CPatIdPair& pair)
{
    return MakeKey(pair, pair.first.kind, pair.second.kind);
}

// The manners are left out of the question, so the filter decides by graphemes alone.
bool AdmitsBoth(const CPatList* filter, const CPatIdPair& pair)
{
    return Admits(filter, CPatId(pair.first.grid)) && Admits(filter, CPatId(pair.second.grid));
}

Vsk::CFlags<HeaderFlag> ReadHeader(Vsk::CArchive& archive, int version)
{
    const int tag = archive.Read<int32_t>();
    // The version stands twice in the file and must also be the one the caller expects. A tag of 1
    // is refused because that version has no header.
    RequireVersion(archive, tag > 1 && CCommonDifPatterns::IsKnownVersion(tag));
    const std::vector<int32_t> header = archive.ReadArray<int32_t>(HeaderWords);
    RequireVersion(archive, header[0] == tag);
    archive.Require(tag == version);
    return static_cast<HeaderFlag>(header[1]);
}

} // namespace

// The grapheme decides first and the manner only between equal graphemes. Numbers are ignored, and
// if both parts are equal the second id comes first.
CPatIdPair OrderPatIds(const CPatId& first, const CPatId& second)
{
    return std::pair(first.grid, first.kind) < std::pair(second.grid, second.kind) ? CPatIdPair{ first, second }
                                                                                   : CPatIdPair{ second, first };
}

// Read uses this to refuse bad input and Add to assert its precondition. A repeated key fails it,
// but during reading only keys that passed the filter are there to be repeated.
bool CScalarPatterns::IsKeyAcceptable(const CPatId& id) const
{
    return id.IsValid() && !id.IsNull() && id.number == CPatId::NoNumber && !patterns_.contains(id);
}

void CScalarPatterns::Add(const CPatId& id, std::vector<CDFeature> features)
{
    VSK_ASSERT(IsKeyAcceptable(id));
    patterns_.emplace(id, std::move(features));
}

CScalarPatterns CScalarPatterns::Read(Vsk::CArchive& archive, const CPatList* filter)
{
    CScalarPatterns patterns;
    for (int count = archive.ReadCount(3 * sizeof(int32_t)); count > 0; --count) {
        const auto key = archive.Read<uint32_t>();
        // Manner 2 and grapheme 5 are stored as 2 * 16777216 + 5 = 33554437; the remainder gives
        // back 5 and the shift 2.
        const CPatId id(key % (1 << GraphemeBits), CPatId::NoNumber, key >> GraphemeBits);
        archive.Read<uint32_t>(); // reserved
        // The list is read even if the filter then rejects it, since the next record starts behind
        // it.
        std::vector<CDFeature> features = CDFeature::ReadArray(archive);
        archive.Require(patterns.IsKeyAcceptable(id));
        if (Admits(filter, CPatId(id.grid)))
            patterns.Add(id, std::move(features));
    }
    return patterns;
}

void CScalarPatterns::Write(Vsk::CArchive& archive) const
{
    archive.Write<int32_t>(static_cast<int>(patterns_.size()));
    for (const auto& [id, features] : patterns_) {
        // The header is two words long but only the key is given; the other is the reserved word
        // that Read passes over.
        WriteHeader(archive, 2, { id.kind << GraphemeBits | id.grid });
        CDFeature::WriteArray(archive, features);
    }
}

const CCommonDifPattern* CCommonDifPatterns::Find(const CPatIdPair& pair) const
{
    using namespace DrawingManners;
    // For each manner of the first id, the second climbs from its own manner to Unknown before the
    // first moves up one step. If both parents are Unknown, the order is both manners, first only,
    // second only, neither. The loops end only because each chain of parents reaches Unknown.
    for (int first = pair.first.kind;; first = GetParentManner(first)) {
        for (int second = pair.second.kind;; second = GetParentManner(second)) {
            if (const auto found = patterns_.find(MakeKey(pair, first, second)); found != patterns_.end())
                return &found->second;
            if (second == Unknown)
                break;
        }
        if (first == Unknown)
            return nullptr;
    }
}

bool CCommonDifPatterns::Has(const CPatIdPair& pair) const
{
    return patterns_.contains(MakeKey(pair));
}

const CCommonDifPattern& CCommonDifPatterns::GetPattern(const CPatIdPair& pair) const
{
    VSK_ASSERT(Has(pair));
    return patterns_.at(MakeKey(pair));
}

std::vector<CPatIdPair> CCommonDifPatterns::GetPairs() const
{
    std::vector<CPatIdPair> pairs;
    for (const auto& [pair, pattern] : patterns_)
        pairs.push_back(pair);
    return pairs;
}

std::vector<CPatIdPair> CCommonDifPatterns::ExpandPair(const CPatIdPair& pair) const
{
    const auto covers = [](const CPatId& general, const CPatId& id) {
        return general.grid == id.grid && (general.kind == 0 || general.kind == id.kind);
    };
    std::vector<CPatIdPair> pairs;
    const CPatId lowest(pair.first.grid);
    // The map sorts by the first grapheme, so all candidates lie together from this point until
    // that grapheme changes. Those with another second grapheme are passed over by the test below.
    for (auto next = patterns_.lower_bound({ lowest, {} });
         next != patterns_.end() && next->first.first.grid == lowest.grid; ++next) {
        const auto [first, second] = next->first;
        if (covers(pair.first, first) && covers(pair.second, second)) {
            // Keys have no numbers, so the caller's numbers are put back into the result.
            pairs.push_back({ CPatId(first.grid, pair.first.number, first.kind),
                              CPatId(second.grid, pair.second.number, second.kind) });
        }
    }
    return pairs;
}

bool CCommonDifPatterns::CanAdd(const CPatIdPair& pair) const
{
    // The three lookups find stored pairs that are more general; ExpandPair finds the same pair or
    // more special ones. Pairs that merely overlap may coexist: with manners 1 and 0 stored, 0 and
    // 2 can still be added.
    return !Has(MakeKey(pair, 0, pair.second.kind)) && !Has(MakeKey(pair, pair.first.kind, 0))
           && !Has(MakeKey(pair, 0, 0)) && ExpandPair(pair).empty();
}

void CCommonDifPatterns::Insert(const CPatIdPair& pair, CCommonDifPattern pattern)
{
    VSK_ASSERT(pair.IsValid() && CanAdd(pair));
    patterns_.emplace(MakeKey(pair), std::move(pattern));
}

void CCommonDifPatterns::Keep(const CPatList* filter)
{
    std::erase_if(
        patterns_, [&](const auto& entry) { return !AdmitsBoth(filter, entry.first); });
}

CCommonDifPatterns CCommonDifPatterns::Read(Vsk::CArchive& archive, int version, const CPatList* filter,
                                            bool isVersionOneExpanded)
{
    archive.Require(IsKnownVersion(version));
    const Vsk::CFlags<HeaderFlag> flags =
        version > 1 ? ReadHeader(archive, version)
                    : Vsk::CFlags<HeaderFlag>().Set(HeaderFlag::Expanded, isVersionOneExpanded);
    const Form form = flags.Has(HeaderFlag::Expanded) ? Form::Expanded : Form::Packed;

    CCommonDifPatterns store;
    for (int count = archive.ReadCount(PairSize); count > 0; --count) {
        const CPatIdPair pair = CPatIdPair::Read(archive);
        CCommonDifPattern pattern = CCommonDifPattern::Read(archive, form, version);
        // Only expanded stores are checked for pairs that cover each other. In a packed store, a
        // repeated key leaves the first pattern in place.
        archive.Require(pair.IsValid() && (form == Form::Packed || store.CanAdd(pair)));
        // The pattern has already been read, as the archive must move past it even when the filter
        // drops the pair. The hint at the end makes insertion cheap for a file in key order, which
        // is how Write leaves it.
        if (AdmitsBoth(filter, pair))
            store.patterns_.emplace_hint(store.patterns_.end(), MakeKey(pair), std::move(pattern));
    }
    // Must be skipped before the scalar patterns, which follow it directly.
    if (version == ObsoleteSectionVersion && flags.Has(HeaderFlag::HasObsoleteSection))
        SkipCountedRecords(archive, PairSize + sizeof(int32_t));
    if (version > 1)
        store.scalarPatterns_ = CScalarPatterns::Read(archive, filter);
    return store;
}

void CCommonDifPatterns::Write(Vsk::CArchive& archive, Form form) const
{
    // The version is written here and again as the first header word, as ReadHeader demands.
    archive.Write<int32_t>(Version);
    WriteHeader(archive, HeaderWords, { Version, form == Form::Expanded ? static_cast<int>(HeaderFlag::Expanded) : 0 });
    archive.Write<int32_t>(static_cast<int>(patterns_.size()));
    for (const auto& [pair, pattern] : patterns_) {
        pair.Write(archive);
        pattern.Write(archive, form);
    }
    scalarPatterns_.Write(archive);
}

} // namespace Kestrel

/*
 * Lets coarse patterns vote for graphemes and sorts all grapheme codes by their votes.
 * BuildVoteTable turns the neighbour lists into codes of one encoding, Vote adds up the votes of
 * one level, and Recognize sums them over all levels and sorts. Loading or setting patterns leaves
 * the vote table empty, so it has to be built again before the next vote, with the same encoding
 * that Recognize is given.
 */
#include "Cjk/Stores/ZeroLevel.h"

#include "Platform/Vsk/Archive.h"
#include "Platform/Vsk/Arithmetic.h"

#include <algorithm>
#include <numeric>

namespace Kestrel {
namespace {

enum FileVersion { WithThresholdOnly = 1, WithParameters };

} // namespace

CZeroLevel::CZeroLevel(const std::string& name) : CPatterns(name), lists_(MakeEmbeddedPatternsName(Kind, name)) {}

void CZeroLevel::Load(Vsk::CArchive& archive, const CPatList*)
{
    const int version = archive.Read<int32_t>();
    archive.Require(version == WithThresholdOnly || version == WithParameters);
    CZeroLevel loaded(Name());
    // The patterns are filed under the unknown grapheme, so the caller's filter, which may lack
    // it, is not used.
    const CPatList own(GetGraphemes());
    loaded.holder_ = CUniversalPatternHolder::Read(archive, &own);
    loaded.lists_.Load(archive, nullptr);
    // Version 1 has the threshold alone; the other nine parameters then keep their defaults, such
    // as a candidate limit of 1000.
    std::ranges::copy(archive.ReadArray<int32_t>(version == WithParameters ? std::ssize(parameters_) : 1),
                      loaded.parameters_.begin());
    archive.Require(loaded.Threshold() >= 0 && loaded.CandidateLimit() >= 0);
    // BuildVoteTable looks up a list for every pattern, so each must have one.
    for (const CPatId& id : loaded.holder_.Patterns().CollectIds())
        archive.Require(loaded.lists_.FindExactEntry(id).has_value());
    *this = std::move(loaded);
}

void CZeroLevel::Save(Vsk::CArchive& archive) const
{
    archive.Write<int32_t>(WithParameters);
    holder_.Write(archive);
    lists_.Write(archive);
    archive.WriteArray<int32_t>(parameters_);
}

std::unique_ptr<CPatterns> CZeroLevel::CreateSubset(const CPatList*) const
{
    return std::make_unique<CZeroLevel>(*this);
}

void CZeroLevel::SetPatterns(CUniversalPatternHolder patterns, CPatternsNeighbours lists, int threshold)
{
    VSK_ASSERT(patterns.Patterns().Graphemes().IsSubsetOf(GetGraphemes()));
    holder_ = std::move(patterns);
    lists_ = std::move(lists);
    parameters_[0] = threshold;
    voteTable_.clear();
}

void CZeroLevel::BuildVoteTable(const CGraphemeEncodingData& encoding)
{
    voteTable_.clear();
    for (const CPatId& id : holder_.Patterns().CollectIds()) {
        // A pattern gets an entry even if none of its graphemes is in the encoding, because Vote
        // pairs entries and records by index.
        CVoteEntry& entry = voteTable_.emplace_back();
        for (const CNeighbour neighbour : lists_.GetNeighbours(id)) {
            if (encoding.Has(neighbour.Grapheme())) {
                entry.codes.push_back(static_cast<uint16_t>(encoding.GetCode(neighbour.Grapheme())));
                entry.levels.push_back(static_cast<uint16_t>(neighbour.Distance()));
            }
        }
    }
}

int CZeroLevel::Vote(const CRecognizerImage& cell, std::span<uint16_t> votes) const
{
    const std::span<const uint8_t> records = holder_.Patterns().RecordsOf(UnknownGrid);
    const size_t recordSize = holder_.Patterns().RecordSize();
    // Also catches a table that was not built after the patterns changed.
    VSK_ASSERT(voteTable_.size() * recordSize == records.size());
    if (records.empty())
        return 0;

    const std::vector<uint8_t> features = holder_.ExtractFeatures(cell);
    int voters = 0;
    for (size_t i = 0; i < voteTable_.size(); ++i) {
        const int distance =
            PatternDistance(&records[i * recordSize + CIndexedPatterns::IdSize], features, Threshold());
        if (distance >= Threshold())
            continue;
        ++voters;
        const auto& [codes, levels] = voteTable_[i];
        // The levels have to ascend for this search. With levels 5, 12 and 20 and a distance of
        // 12, the first two codes get a vote.
        for (const uint16_t code : std::span(codes).first(std::ranges::upper_bound(levels, distance) - levels.begin()))
            ++votes[code];
    }
    return voters;
}

CZeroLevelArray::CZeroLevelArray(int count, const std::string& name)
{
    for (int i = 0; i < count; ++i)
        emplace_back(name + std::to_string(i));
}

std::vector<uint16_t> CZeroLevelArray::Recognize(const CRecognizerImage& cell,
                                                 const CGraphemeEncodingData& encoding) const
{
    std::vector<uint16_t> votes(encoding.GetCount());
    int voters = 0;
    for (const CZeroLevel& level : *this)
        voters += level.Vote(cell, votes);
    if (voters == 0)
        return {};

    // A counting sort. Neighbours mostly have the same few votes, and would wait for each other's counter, so each
    // quarter of the graphemes has its own.
    constexpr size_t Quarters = 4;
    const size_t count = votes.size();
    const size_t quarterSize = Vsk::CeilDivide(count, Quarters);
    // A row for each number of votes from the total down to 0, with four counters in each. No code
    // may have more votes than there are voters, or the index would fall before the first row.
    std::vector<uint16_t> places((voters + 1) * Quarters);
    const auto forEachCode = [&](auto visit) {
        // Ten codes make quarters of 3, visited as 0, 3, 6, 9, 1, 4, 7, 2, 5, 8. Within a quarter
        // the codes ascend, which keeps ties in ascending order.
        for (size_t i = 0; i < quarterSize; ++i)
            for (size_t quarter = 0, code = i; quarter < Quarters && code < count; ++quarter, code += quarterSize)
                visit(code, places[(voters - votes[code]) * Quarters + quarter]);
    };
    forEachCode([](size_t, uint16_t& place) { ++place; });
    // Turns the counts into the first place of each run. Votes of 1, 2, 0, 2 from two voters give
    // the order 1, 3, 0, 2.
    std::exclusive_scan(places.begin(), places.end(), places.begin(), 0);
    std::vector<uint16_t> order(count);
    forEachCode([&](size_t code, uint16_t& place) { order[place++] = static_cast<uint16_t>(code); });
    return order;
}

void CZeroLevelArray::Read(Vsk::CArchive& archive)
{
    const size_t count = archive.ReadCount(1);
    CZeroLevel surplus("");
    // With five levels here, a file of seven has its last two read and dropped, to get past them;
    // a file of three leaves the last two levels as they were.
    for (size_t i = 0; i < count; ++i)
        (i < size() ? at(i) : surplus).Load(archive, nullptr);
}

void CZeroLevelArray::Write(Vsk::CArchive& archive) const
{
    archive.Write<int32_t>(static_cast<int>(size()));
    for (const CZeroLevel& level : *this)
        level.Save(archive);
}

} // namespace Kestrel

/*
 * Maps a drawing manner and a grapheme to an index in one flat table. Each group numbers its own
 * entries from zero, and the array lays the groups end to end, so a global index is the local one
 * plus the entry counts of the groups before it. Groups are added at the end, which leaves earlier
 * indexes valid. An entry starts disabled, and FindGlobalIndex passes over it until Enable is
 * called or a loaded table has its bit set.
 */
#include "Patterns/Percentiles/ApportionTable.h"

#include "Platform/Vsk/Archive.h"

#include <algorithm>

namespace Kestrel {

namespace {

constexpr int Version = 1;
constexpr int WordBits = 32;
// An empty grapheme set, the manners and the mode.
constexpr std::size_t MinGroupBytes = 40;

// The modes exclude each other because numbering by grapheme needs a position in the group's own
// list, which a grapheme outside that list does not have.
bool IsValidMode(Vsk::CFlags<ApportionMode> mode)
{
    return !mode.HasAll({ ApportionMode::EntryPerGrapheme, ApportionMode::CoversAllGraphemes });
}

} // namespace

// The sorted list is filled from the member, since the parameter has been moved from by then;
// graphemes_ must therefore be declared before sortedGraphemes_.
CApportion::CApportion(CGridSet graphemes, DrawingManners::MannerSet manners, Vsk::CFlags<ApportionMode> mode)
    : graphemes_(std::move(graphemes)),
      manners_(manners),
      mode_(mode),
      sortedGraphemes_(graphemes_.begin(), graphemes_.end())
{
    VSK_ASSERT(IsValidMode(mode));
}

CApportion CApportion::Read(Vsk::CArchive& archive)
{
    CGridSet graphemes;
    graphemes.Read(archive);
    const auto manners = archive.Read<std::uint32_t>();
    const auto mode = Vsk::CFlags<ApportionMode>::FromWord(archive.Read<std::uint32_t>());
    // Manner bits past the last manner are refused here, because the conversion to the manner set
    // would drop them silently.
    archive.Require(IsValidMode(mode) && manners >> DrawingManners::Count == 0);
    return { std::move(graphemes), manners, mode };
}

void CApportion::Write(Vsk::CArchive& archive) const
{
    graphemes_.Write(archive);
    archive.Write<std::uint32_t>(manners_.to_ulong());
    archive.Write<std::uint32_t>(mode_.ToWord());
}

const CGridSet& CApportion::Graphemes() const
{
    return Has(ApportionMode::CoversAllGraphemes) ? CGridSet::AllValid() : graphemes_;
}

int CApportion::EntriesPerManner() const
{
    if (Has(ApportionMode::EntryPerGrapheme))
        return static_cast<int>(sortedGraphemes_.size());
    return Has(ApportionMode::CoversAllGraphemes) || !sortedGraphemes_.empty() ? 1 : 0;
}

// Three manners and four graphemes make 12 entries with both entry modes, 4 with EntryPerGrapheme
// alone and 1 with neither. Without EntryPerManner, any() counts as 1 or 0.
int CApportion::EntryCount() const
{
    const int mannerCount = Has(ApportionMode::EntryPerManner) ? static_cast<int>(manners_.count()) : manners_.any();
    return mannerCount * EntriesPerManner();
}

std::optional<int> CApportion::FindLocalIndex(int manner, GridId grapheme) const
{
    VSK_ASSERT(manner >= 0 && manner < DrawingManners::Count);
    if (!manners_[manner] || !(Has(ApportionMode::CoversAllGraphemes) || graphemes_.Has(grapheme)))
        return {};
    int index = 0;
    // The shift pushes out this manner and those above it, leaving the lower ones to count. With
    // manners 1, 3 and 4 and graphemes 5, 8 and 9, manner 4 and grapheme 8 give 2 * 3 + 1 = 7.
    if (Has(ApportionMode::EntryPerManner))
        index += static_cast<int>((manners_ << (DrawingManners::Count - manner)).count()) * EntriesPerManner();
    if (Has(ApportionMode::EntryPerGrapheme))
        index += static_cast<int>(std::lower_bound(sortedGraphemes_.begin(), sortedGraphemes_.end(), grapheme)
                                  - sortedGraphemes_.begin());
    return index;
}

void CApportionArray::AddGroup(CApportion group)
{
    // The entry count is taken before the group is moved away.
    isEnabled_.resize(isEnabled_.size() + group.EntryCount());
    groups_.push_back(std::move(group));
}

int CApportionArray::GetGroupOffset(int group) const
{
    VSK_ASSERT(group >= 0 && group < std::ssize(groups_));
    int offset = 0;
    for (int i = 0; i < group; ++i)
        offset += groups_[i].EntryCount();
    return offset;
}

bool CApportionArray::IsEnabled(int index) const
{
    VSK_ASSERT(index >= 0 && index < EntryCount());
    return isEnabled_[index];
}

void CApportionArray::Enable(int index)
{
    VSK_ASSERT(index >= 0 && index < EntryCount());
    isEnabled_[index] = true;
}

// The first group with an enabled entry wins; a disabled entry lets the search go on to later
// groups. After a group of 12 entries, local index 2 becomes 14.
std::optional<int> CApportionArray::FindGlobalIndex(int manner, GridId grapheme) const
{
    int offset = 0;
    for (const CApportion& group : groups_) {
        if (const std::optional<int> index = group.FindLocalIndex(manner, grapheme);
            index && isEnabled_[offset + *index])
            return offset + *index;
        offset += group.EntryCount();
    }
    return {};
}

void CApportionArray::Serialize(Vsk::CArchive& archive)
{
    archive.SerializeVersion(Version);
    if (archive.IsLoading())
        Read(archive);
    else
        Write(archive);
}

void CApportionArray::Read(Vsk::CArchive& archive)
{
    // The table is built aside and replaces this one after the checks have passed.
    CApportionArray table;
    for (int count = archive.ReadCount(MinGroupBytes); count > 0; --count)
        table.AddGroup(CApportion::Read(archive));
    const auto words = archive.ReadArray<std::uint32_t>(archive.Read<std::int32_t>());
    archive.Require(archive.Read<std::int32_t>() == std::ssize(table.isEnabled_));
    // There may be fewer words than the entries need, and entries past the last word stay
    // disabled. Entry 37 is bit 5 of word 1.
    for (std::size_t i = 0; i < std::min(table.isEnabled_.size(), words.size() * WordBits); ++i)
        table.isEnabled_[i] = (words[i / WordBits] >> i % WordBits & 1) != 0;
    *this = std::move(table);
}

void CApportionArray::Write(Vsk::CArchive& archive) const
{
    archive.Write<std::int32_t>(static_cast<int>(groups_.size()));
    for (const CApportion& group : groups_)
        group.Write(archive);

    std::vector<std::uint32_t> words;
    for (int i = 0; i < EntryCount(); ++i) {
        if (isEnabled_[i]) {
            // The words grow up to the last enabled entry, with zeros filling the gaps: 100
            // entries of which 37 is the last enabled take two words. As i rises, the last word is
            // the one that holds bit i.
            words.resize(i / WordBits + 1);
            words.back() |= std::uint32_t(1) << i % WordBits;
        }
    }
    archive.Write<std::int32_t>(static_cast<int>(words.size()));
    archive.WriteArray<std::uint32_t>(words);
    archive.Write<std::int32_t>(EntryCount());
}

} // namespace Kestrel

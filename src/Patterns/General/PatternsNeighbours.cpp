/*
 * Keeps, for pattern ids, lists of look-alike graphemes that all lie in one shared vector, where
 * each entry marks its part by offset and count. Lookups narrow the entries to one grapheme by a
 * search that needs them sorted by grapheme, an order that both loading and adding keep up. Within
 * a grapheme the earlier entry wins, so its place there matters too. Loading fills a separate
 * store and moves it over this one at the end, so the old contents stay until the whole input has
 * been read.
 */
#include "Patterns/General/PatternsNeighbours.h"

#include "Patterns/Stores/StandardPatternsFile.h"
#include "Platform/Vsk/Sort.h"

namespace Kestrel {
namespace {

constexpr auto GetEntryGrapheme = [](const auto& entry) { return entry.id.grid; };

// Tests list after list without clearing anything between them.
class CListChecker {
public:
    bool IsSound(CPatternsNeighbours::CList list)
    {
        // Counting starts at 1, because 0 in the table stands for a grapheme that no list has
        // named.
        ++listNumber_;
        return std::ranges::is_sorted(list, {}, &CNeighbour::Distance)
               && std::ranges::all_of(list, [&](CNeighbour neighbour) {
                      // The validity test comes first, so only a valid grapheme indexes the table.
                      // In list 3, a first grapheme 7 finds an older number there and leaves 3; a
                      // second one finds 3 and fails the list.
                      return valid_.Has(neighbour.Grapheme())
                             && std::exchange(lastListOf_[neighbour.Grapheme()], listNumber_) != listNumber_;
                  });
    }

private:
    const CGridSet& valid_ = CGridSet::AllValid();
    std::vector<int> lastListOf_ = std::vector<int>(GridIdLimit);
    int listNumber_ = 0;
};

} // namespace

CGridSet CPatternsNeighbours::GetGraphemes() const
{
    CGridSet graphemes;
    for (const CEntry& entry : entries_)
        graphemes.Add(entry.id.grid);
    return graphemes;
}

void CPatternsNeighbours::Load(Vsk::CArchive& archive, const CPatList* filter)
{
    constexpr int EmptyEntrySize = 16;
    CPatternsNeighbours loaded(Name());
    CListChecker checker;
    std::vector<CNeighbour> list;
    for (int count = archive.ReadCount(EmptyEntrySize); count > 0; --count) {
        const auto key = archive.Read<GridId>();
        list.resize(archive.ReadCount(sizeof(CNeighbour)));
        if (const auto bytes = archive.ReadBytes(list.size() * sizeof(CNeighbour)); !bytes.empty())
            std::memcpy(list.data(), bytes.data(), bytes.size());
        const CPatId id = CPatId::Read(archive);
        // The grapheme stands both before the list and inside the id after it, and the two must
        // agree. Lists that the filter turns down are read and checked as well, since the next
        // entry starts behind them.
        archive.Require(id.IsValid() && id.grid == key && checker.IsSound(list));
        if (Admits(filter, id.number == CPatId::NoNumber ? CPatId(id.grid) : id))
            loaded.entries_.push_back(loaded.StoreList(id, list));
    }
    // The sort has to be stable: entries of one grapheme keep their order in the file, and
    // FindServingEntry takes the first that fits.
    if (!std::ranges::is_sorted(loaded.entries_, {}, GetEntryGrapheme))
        std::ranges::stable_sort(loaded.entries_, {}, GetEntryGrapheme);
    *this = std::move(loaded);
}

void CPatternsNeighbours::Save(Vsk::CArchive& archive) const
{
    Write(archive);
    WriteBanner(archive, "Neighbours file");
}

void CPatternsNeighbours::Write(Vsk::CArchive& archive) const
{
    archive.Write<int32_t>(static_cast<int>(entries_.size()));
    for (const CEntry& entry : entries_) {
        archive.Write<GridId>(entry.id.grid);
        archive.Write<uint32_t>(entry.count);
        for (const CNeighbour neighbour : ListOf(entry))
            archive.Write<uint32_t>(neighbour.code_);
        entry.id.Write(archive);
    }
}

std::unique_ptr<CPatterns> CPatternsNeighbours::CreateSubset(const CPatList* filter) const
{
    return CopyAndKeep(*this, filter);
}

void CPatternsNeighbours::Keep(const CPatList* filter)
{
    // Only entries go. Their neighbours stay in the shared vector, so the offsets of the remaining
    // entries still hold.
    std::erase_if(
        entries_,
        [&](const CEntry& entry) {
            return !Admits(filter, entry.id.number == CPatId::NoNumber ? CPatId(entry.id.grid) : entry.id);
        });
}

void CPatternsNeighbours::AddEntry(const CPatId& id, CList neighbours)
{
    VSK_ASSERT(id.IsValid() && FindServingEntry(id) == nullptr);
    // The upper bound puts the new entry behind those of the same grapheme, so an entry for one
    // number goes on winning over a general one added later.
    entries_.insert(std::ranges::upper_bound(entries_, id.grid, {}, GetEntryGrapheme), StoreList(id, neighbours));
}

const CPatternsNeighbours::CEntry* CPatternsNeighbours::FindServingEntry(const CPatId& id) const
{
    for (const CEntry& entry : EntriesOf(id.grid))
        if ((entry.id.number == id.number || entry.id.number == CPatId::NoNumber)
            && (entry.id.kind == id.kind || entry.id.kind == 0))
            return &entry;
    return nullptr;
}

CPatternsNeighbours::CList CPatternsNeighbours::FindEntry(const CPatId& id) const
{
    const CEntry* const entry = FindServingEntry(id);
    // An entry with an empty list gives the same result as no entry; FindExactEntry tells them
    // apart.
    return entry != nullptr ? ListOf(*entry) : CList();
}

std::optional<CPatternsNeighbours::CList> CPatternsNeighbours::FindExactEntry(const CPatId& id) const
{
    for (const CEntry& entry : EntriesOf(id.grid))
        if (entry.id == id)
            return ListOf(entry);
    return std::nullopt;
}

CPatternsNeighbours::CList CPatternsNeighbours::GetNeighbours(const CPatId& id) const
{
    const std::optional<CList> list = FindExactEntry(id);
    VSK_ASSERT(list);
    return *list;
}

std::vector<CPatId> CPatternsNeighbours::CollectIds() const
{
    std::vector<CPatId> ids;
    for (const CEntry& entry : entries_)
        ids.push_back(entry.id);
    return ids;
}

std::span<const CPatternsNeighbours::CEntry> CPatternsNeighbours::EntriesOf(GridId grid) const
{
    return Vsk::FindEqual(entries_, grid, GetEntryGrapheme);
}

CPatternsNeighbours::CEntry CPatternsNeighbours::StoreList(const CPatId& id, CList neighbours)
{
    // The offset is the size before the insertion. Growth may move the vector, so lists handed out
    // earlier must not be used after this, and the new list must not be a view of this same
    // vector.
    const CEntry entry{ id, static_cast<uint32_t>(neighbours_.size()), static_cast<uint32_t>(neighbours.size()) };
    neighbours_.insert(neighbours_.end(), neighbours.begin(), neighbours.end());
    return entry;
}

} // namespace Kestrel

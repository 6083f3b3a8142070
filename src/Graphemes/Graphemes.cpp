#include "Graphemes/Graphemes.h"

#include "Graphemes/Accents/ThaiStacks.h"
#include "Graphemes/Containers/GridMap.h"
#include "Platform/Vsk/Strings.h"

#include <Kestrel/Errors.h>
#include <Kestrel/Utf8.h>

#include <span>
#include <unordered_map>

namespace Kestrel {
namespace {

constexpr std::string_view Rows =
#include "Tables/Graphemes.inc"
    ;

struct GridRange {
    GridId first;
    GridId last;
};

// Valid without a row: the Thai stacks, the user range, Hangul Jamo, the ideographs and the Hangul syllables.
constexpr GridRange UnnamedRanges[] = {
    { FirstThaiStack, LastThaiStack },
    { FirstUserGrid, LastUserGrid },
    { FirstCharacterGrid + 0x1100, FirstCharacterGrid + 0x11FF },
    { FirstCharacterGrid + 0x4E00, FirstCharacterGrid + 0x9FFF },
    { FirstCharacterGrid + 0xAC00, FirstCharacterGrid + 0xD7A3 },
};

// Second ids that capitals and small letters of one shape once had.
constexpr std::pair<GridId, std::string_view> RetiredIds[] = {
    { 10757, "I?" },    { 10763, "O^/" },   { 10765, "O^`" },   { 10767, "O^?" },   { 10769, "O^~" },
    { 10812, "(/_up" }, { 10813, "(`_up" }, { 10814, "(?_up" }, { 10815, "(~_up" }, { 10816, "^/_up" },
    { 10817, "^`_up" }, { 10818, "^?_up" }, { 10819, "^~_up" },
};

struct Registry {
    struct Record {
        std::string_view name;
        std::string_view text;
    };

    CGridMap<Record> records;
    std::unordered_map<std::string_view, GridId> ids;
    // For the character ids that a registered grapheme covers, and for the retired ones.
    CGridMap<GridId> canonicalIds;
    CGridSet validIds;

    Registry()
    {
        for (const GridRange& range : UnnamedRanges)
            validIds.AddRange(range.first, range.last);
        ids.reserve(4096);
        for (Languages::CTableReader reader(Rows); reader.NextRow();)
            AddRow(reader.Cells());
        for (const auto& [retired, name] : RetiredIds) {
            VSK_ASSERT(!validIds.Has(retired));
            canonicalIds.GetOrCreate(retired) = ids.at(name);
        }
    }

    void AddRow(const std::vector<std::string_view>& cells)
    {
        const GridId grid = Languages::ParseNumber(cells[0]);
        VSK_ASSERT(grid > NoGrid && grid < FirstUserGrid && !validIds.Has(grid));
        validIds.Add(grid);
        records.GetOrCreate(grid) = { cells.at(1), cells.at(2) };
        for (const std::string_view name : std::span(cells).subspan(1)) {
            VSK_ASSERT(ids.emplace(name, grid).first->second == grid);
            CoverCharacter(name, grid);
        }
    }

    void CoverCharacter(std::string_view name, GridId grid)
    {
        constexpr size_t IdeographBytes = 3;
        if (name.size() != IdeographBytes)
            return;
        const std::u16string text = Vsk::FromUtf8(name);
        if (text.size() == 1 && validIds.Has(FirstCharacterGrid + text[0]))
            canonicalIds.GetOrCreate(FirstCharacterGrid + text[0]) = grid;
    }
};

const Registry& GetRegistry()
{
    static const Registry registry;
    return registry;
}

std::optional<GridId> IfValid(std::optional<GridId> grid)
{
    return grid && IsValidGrid(*grid) ? grid : std::nullopt;
}

} // namespace

const CGridSet& CGridSet::AllValid()
{
    return GetRegistry().validIds;
}

const CGridSet& GetNonCanonicalGrids()
{
    return GetRegistry().canonicalIds.Keys();
}

bool IsValidGrid(GridId grid)
{
    return GetRegistry().validIds.Has(grid);
}

std::optional<GridId> FindGridByName(std::string_view name)
{
    const auto& ids = GetRegistry().ids;
    if (const auto found = ids.find(name); found != ids.end())
        return found->second;
    if (name.starts_with("G+"))
        return IfValid(Languages::TryParseNumber(name.substr(2), 16));
    return FindThaiStack(name);
}

std::optional<GridId> FindGridByUnicodeName(std::u16string_view name)
{
    const std::optional<GridId> grid = FindGridByName(Vsk::ToUtf8(name));
    return grid || name.size() != 1 ? grid : IfValid(FirstCharacterGrid + name[0]);
}

GridId GetGridByName(std::string_view name)
{
    const std::optional<GridId> grid = FindGridByName(name);
    if (!grid)
        Languages::FailOnUnknownName("grapheme", name);
    return *grid;
}

GridId GetGridByUnicodeName(std::u16string_view name)
{
    const std::optional<GridId> grid = FindGridByUnicodeName(name);
    if (!grid)
        Languages::FailOnUnknownName("grapheme", Vsk::ToUtf8(name));
    return *grid;
}

std::string GetGridNameUtf8(GridId grid)
{
    VSK_ASSERT(IsValidGrid(grid));
    if (IsThaiStack(grid))
        return GetThaiStackName(grid);
    const std::string_view name = GetRegistry().records[grid].name;
    return name.empty() ? Vsk::Format("G+%05X", grid) : std::string(name);
}

std::u16string GetGridName(GridId grid)
{
    return Vsk::FromUtf8(GetGridNameUtf8(grid));
}

std::u16string GetGridUnicode(GridId grid)
{
    VSK_ASSERT(IsValidGrid(grid));
    if (const std::string_view text = GetRegistry().records[grid].text; !text.empty())
        return Vsk::FromUtf8(text);
    if (IsThaiStack(grid))
        return GetThaiStackText(grid);
    if (grid >= FirstCharacterGrid && !IsNonCanonicalGrid(grid))
        return std::u16string(1, static_cast<char16_t>(grid - FirstCharacterGrid));
    return GetGridName(grid);
}

GridId GetCanonicalGrid(GridId grid)
{
    return IsNonCanonicalGrid(grid) ? GetRegistry().canonicalIds[grid] : grid;
}

bool IsNonCanonicalGrid(GridId grid)
{
    return GetRegistry().canonicalIds.Has(grid);
}

} // namespace Kestrel

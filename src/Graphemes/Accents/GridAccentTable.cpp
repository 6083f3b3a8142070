/*
 * Keeps families of graphemes as trees, in which an entry points to its base, its first variant
 * and the next variant of the same base. ReadTable fills them once through Add, first from the
 * rows and then from the Thai stacks. FindVariant looks through the variants of one base, GetRoot
 * climbs the bases, and GetNextInTree walks a whole family using these links alone.
 */
#include "Graphemes/Accents/GridAccentTable.h"

#include "Graphemes/Accents/ThaiStacks.h"

#include <Kestrel/Errors.h>

namespace Kestrel {
namespace {

constexpr std::string_view Rows =
#include "Tables/Accents.inc"
    ;

CGridAccentTable ReadTable()
{
    CGridAccentTable table;
    for (Languages::CTableReader reader(Rows); reader.NextRow();) {
        const auto& cells = reader.Cells();
        // In a row of three cells the last one is the kind, so a row without "attached" gives
        // false.
        table.Add(GetGridByName(cells[0]), GetGridByName(cells.at(1)), ParseAccentKind(cells.at(2)),
                  cells.back() == "attached");
    }
    // Ascending ids put the one-mark stacks of a consonant ahead of the two-mark stacks built on
    // them, as Add requires.
    for (GridId stack = FirstThaiStack; stack <= LastThaiStack; ++stack)
        table.Add(stack, GetThaiStackBase(stack), GetThaiStackAccent(stack), false);
    return table;
}

} // namespace

void CGridAccentTable::Add(GridId letter, GridId base, AccentKind kind, bool isAttached)
{
    // Serving as a base also creates an entry, so a letter added after its own variants fails
    // here. This keeps cycles out, without which GetRoot might not end.
    VSK_ASSERT(letter != base && !entries_.Has(letter));
    CGridAccentEntry& baseEntry = entries_.GetOrCreate(base);
    // New variants go to the front: after A and then B, the base points to B, and B to A.
    entries_.GetOrCreate(letter) = { base, NoGrid, baseEntry.firstVariant, kind, isAttached };
    baseEntry.firstVariant = letter;
}

GridId CGridAccentTable::GetRoot(GridId grid) const
{
    while (entries_[grid].base != NoGrid)
        grid = entries_[grid].base;
    return grid;
}

GridId CGridAccentTable::FindVariant(GridId base, AccentKind kind) const
{
    if (kind == AccentKind::None)
        return base;
    for (GridId variant = entries_[base].firstVariant; variant != NoGrid; variant = entries_[variant].nextVariant) {
        const AccentKind found = entries_[variant].kind;
        if (found == kind || (found == AccentKind::CommaBelow && kind == AccentKind::Cedilla))
            return variant;
    }
    return NoGrid;
}

GridId CGridAccentTable::GetAccentedGrid(GridId grid, AccentKind kind, bool withoutSubstitution) const
{
    VSK_ASSERT(kind != AccentKind::Inseparable);
    // FindVariant accepts either mark for a cedilla but not the reverse, so asking for a cedilla
    // covers both.
    if (kind == AccentKind::CommaBelow)
        kind = AccentKind::Cedilla;
    const GridId carrier = withoutSubstitution ? NoGrid : GetAccentCarrier(grid);
    if (carrier == NoGrid)
        return FindVariant(grid, kind);
    // These two have accented forms of their own, which come first.
    const GridId own = "u1 r"_grids.Has(grid) ? FindVariant(grid, kind) : NoGrid;
    return own != NoGrid ? own : FindVariant(carrier, kind);
}

GridId CGridAccentTable::GetNextInTree(GridId start, GridId grid) const
{
    const CGridAccentEntry& entry = entries_[grid];
    if (entry.firstVariant != NoGrid)
        return entry.firstVariant;
    return entry.base != NoGrid ? GetNextAfterSubtree(grid) : start;
}

GridId CGridAccentTable::GetNextAfterSubtree(GridId grid) const
{
    // Climbs to the nearest ancestor with a next variant, or to the root. If a root has variants B
    // and A, and B has C, then C climbs to B and gives A, and A gives the root, which closes the
    // cycle.
    while (entries_[grid].nextVariant == NoGrid && entries_[grid].base != NoGrid)
        grid = entries_[grid].base;
    return entries_[grid].nextVariant != NoGrid ? entries_[grid].nextVariant : grid;
}

CGridArray CGridAccentTable::GetRelatives(GridId grid) const
{
    CGridArray relatives;
    for (GridId next = GetNextInTree(grid, grid); next != grid; next = GetNextInTree(grid, next))
        relatives.push_back(next);
    return relatives;
}

const CGridAccentTable& GetGridAccentTable()
{
    static const CGridAccentTable table = ReadTable();
    return table;
}

GridId GetAccentCarrier(GridId grid)
{
    if ("i l l1 1 [ ] !1 |"_grids.Has(grid))
        return "I"_grid;
    if (grid == "u1"_grid)
        return "u"_grid;
    return grid == "r"_grid ? "г"_grid : NoGrid;
}

} // namespace Kestrel

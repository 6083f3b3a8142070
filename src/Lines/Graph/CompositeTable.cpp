/*
 * Spells out, on the first call of Get, the pairs of a letter and a letter contained in it. The
 * fixed rows are expanded into single pairs, the accent table adds rows for letters with a
 * separable accent, and the whole is then sorted, since RowsOf hands out the rows of a composite
 * as one contiguous span. Nothing changes the rows afterwards, so spans and pointers into them
 * stay valid.
 */
#include "Lines/Graph/CompositeTable.h"

#include "Graphemes/Accents/GridAccentTable.h"
#include "Platform/Vsk/Sort.h"

#include <algorithm>

namespace Kestrel {

namespace {

using enum Placement;

// Every one of the composites contains every one of the components.
struct CNamedRows {
    // Both strings list graphemes separated by spaces, so the row of "U, u," and "U u1" yields
    // four pairs.
    std::string_view composites;
    std::string_view components;
    Placements placement;
};

// Above also binds a mark at the side: IsMarkBetween passes the same placement on, so what sticks
// out to the left or right must sit high as well.
constexpr Placements AboveAside{ Above, Left, Right };
constexpr Placements BelowTouching{ Below, Touching };

// A row without a side, as for "g1" and "q", makes IsComponent refuse the pair, yet
// FindVariantsWith still finds it, because it ignores placement.
constexpr CNamedRows FixedRows[] = {
    { "g1", "q", {} },
    { "j", "i", Above },
    { "б б1 6 д2 d b", "0", Above },
    { "г'", "г", Above },
    { "d", "a1", Above },
    { "b", "D", Above },
    { "h", "n", Above },
    { "f", "T r Г", Above },
    { "t", "T", Above },
    { "k k2 k-2", "K", Above },
    { "fo fe", "to", Above },
    { "fa1", "ta1", Above },
    { "fy", "ty", Above },
    { "й1", "U", Above },
    { "ff", "П", Above },
    { "io", "p", Above },
    { "Io", "P", Above },
    { "delta", "o", Above },
    { "u: u~ u^ u/ Uo u( u| u` u\"", "u1", Above },
    { "u1: u1|", "u", Above },
    { "Г/", "r", Above },
    { "'n", "n п", Above },
    { "O1/", "O1", Above },
    { "г1|", "|", Above },
    { "o_", "0 dg", Below },
    { "y", "u", Below },
    { "g1", "a1 0", Below },
    { "q", "a1", Below },
    { "p", "0", Below },
    { "U, u,", "U u1", Below },
    { "i,", "i", Below },
    { "eta", "n", Below },
    { "rho rho1", "o", Below },
    { "kaff", "dalet resh", Below },
    { "?", "9", Below },
    { "K,2", "K", Below },
    { "Ч,1", "Ч", Below },
    { "H,2", "H", Below },
    { "K1", "K", Left },
    { "D2", "D", Left },
    { "Ча", "e", Left },
    { "B2", "B", Left },
    { "T", "Г", { Above, Left } },
    { "7", "/", { Above, Left } },
    { "L.", "L", Right },
    { "l.", "l", Right },
    { "НГ", "H", Right },
    { "d2", "d", Right },
    { "ri ri/ ri^ ri: ri`", "n п", { Above, Right } },
    { "ti ti/ ti`", "h", { Above, Right } },
    { "T", "T-", { Above, Right } },
    { "Г", "|", { Above, Right } },
    { "d'", "d", { Above, Right } },
    { "L'", "L", { Above, Right } },
    { "l'", "l", { Above, Right } },
    { "t'", "t", { Above, Right } },
    { "I:", "i", AboveAside },
    { "!1 j T", "|", AboveAside },
    { "j", ")", AboveAside },
    { "?1", "J", AboveAside },
    { "i:i: ii:", "|| U u1", AboveAside },
    { "i:i:", "ii:", AboveAside },
    { "i,", "I,", AboveAside },
    { "'A", "A", AboveAside },
    { "'E", "E", AboveAside },
    { "'Y", "Y", AboveAside },
    { "'O O'", "O", AboveAside },
    { "'I", "I", AboveAside },
    { "'H", "H", AboveAside },
    { "'Omega", "Omega", AboveAside },
    { "G'1", "G", AboveAside },
    { "g'1", "g", AboveAside },
    { "g1'1", "g1", AboveAside },
    { "!", "|", { Below, Left, Right } },
    { ", ,rev", ".", { Below, Left, Right } },
    { "i,", "I", { Above, Below, Left, Right } },
    { "i", "t", { Above, OnlyItalic } },
    { ": ;", ". ,", AboveAside | OnlyItalic },
    { "y", "v", { Below, AnyDistance } },
    { "q", "0", { Below, AnyDistance } },
    { "p", "D", { Below, AnyDistance } },
    { "h", "п", { Above, Touching } },
    { "ц", "U u1", BelowTouching },
    { "Q", "0 a1", BelowTouching },
    { "Y", "v", BelowTouching },
    { "д", "л", BelowTouching },
    { "io", "b", BelowTouching },
    { "Д", "Delta Л1", BelowTouching },
    { "eta", "п", BelowTouching },
    { "f", "t", { Above, Right, OnlyStrong } },
};

const CGridSet& Bars()
{
    return "| I l 1 l1"_grids;
}

} // namespace

const CCompositeTable& CCompositeTable::Get()
{
    static const CCompositeTable table;
    return table;
}

CCompositeTable::CCompositeTable()
{
    for (const CNamedRows& named : FixedRows) {
        for (const GridId composite : MakeGridArray(named.composites))
            for (const GridId component : MakeGridArray(named.components))
                rows_.push_back({ composite, component, named.placement });
    }
    AddAccentedLetters();
    // The sort must be stable: of two rows for the same pair, the fixed one stays before the one
    // from the accent table, and Find returns the first match.
    std::ranges::stable_sort(rows_, {}, [](const CRow& row) { return std::pair(row.composite, row.component); });
}

void CCompositeTable::AddAccentedLetters()
{
    const CGridAccentTable& accents = GetGridAccentTable();
    for (const GridId letter : accents.Graphemes()) {
        const AccentKind kind = accents[letter].kind;
        if (letter >= FirstUserGrid || !IsSeparableAccent(kind))
            continue;
        const GridId base = accents.GetBase(letter);
        const bool isBar = Bars().Has(base);
        // Such accents may stick out on both sides, so the accented letter need not lie between
        // the same cuts as its base. An acute gets the right side only: on "e" it gives Above and
        // Right, where a diaeresis gives Above, Left and Right.
        const bool mayBeWider =
            isBar || base == "J"_grid || kind == AccentKind::Diaeresis || kind == AccentKind::DoubleAcute;
        Placements placement = IsAccentAbove(kind) ? Above : Below;
        placement.Set(Left, mayBeWider).Set(Right, mayBeWider || kind == AccentKind::Acute);
        rows_.push_back({ letter, isBar ? "|"_grid : base, placement });
    }
}

std::span<const CCompositeTable::CRow> CCompositeTable::RowsOf(GridId composite) const
{
    return Vsk::FindEqual(rows_, composite, &CRow::composite);
}

const CCompositeTable::CRow* CCompositeTable::Find(GridId composite, GridId component) const
{
    // Bars match one another: asked for "i," with the component "l", this returns the row of "I".
    for (const CRow& row : RowsOf(composite))
        if (row.component == component || (Bars().Has(row.component) && Bars().Has(component)))
            return &row;
    return nullptr;
}

} // namespace Kestrel

// How accented graphemes are built: each is its base grapheme with one mark. The rows are data/tables/Accents.txt.
#pragma once

#include "Graphemes/Accents/AccentKind.h"
#include "Graphemes/Containers/GridMap.h"

namespace Kestrel {

struct CGridAccentEntry {
    GridId base = NoGrid; // may have a base itself
    GridId firstVariant = NoGrid;
    GridId nextVariant = NoGrid; // of the same base
    AccentKind kind = AccentKind::None;
    bool isAttached = false; // the mark touches the letter
};

class CGridAccentTable {
public:
    // A letter must be added before its own variants.
    void Add(GridId letter, GridId base, AccentKind kind, bool isAttached);

    const CGridAccentEntry& operator[](GridId grid) const { return entries_[grid]; }
    // The graphemes that have a base or variants.
    const CGridSet& Graphemes() const { return entries_.Keys(); }

    // One mark less; the grapheme itself when it has none.
    GridId GetBase(GridId grid) const { return entries_[grid].base != NoGrid ? entries_[grid].base : grid; }
    // No marks at all.
    GridId GetRoot(GridId grid) const;

    // The base with this accent, or NoGrid. Asking for a cedilla also finds a comma below.
    GridId FindVariant(GridId base, AccentKind kind) const;
    // The same for a recognized shape: an acute over any stick is an accented "I".
    GridId GetAccentedGrid(GridId grid, AccentKind kind, bool withoutSubstitution = false) const;

    // The next grapheme in the pre-order cycle through a family; start when the grapheme has no family.
    GridId GetNextInTree(GridId start, GridId grid) const;
    // The other members of the grapheme's family, in the order of that cycle.
    CGridArray GetRelatives(GridId grid) const;

private:
    CGridMap<CGridAccentEntry> entries_;

    GridId GetNextAfterSubtree(GridId grid) const;
};

const CGridAccentTable& GetGridAccentTable();

// The letter that carries the accents of a look-alike shape ("l" gives "I"), or NoGrid.
GridId GetAccentCarrier(GridId grid);

} // namespace Kestrel

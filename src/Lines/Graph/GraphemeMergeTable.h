// Which letters fall apart into which pieces: "r" and "n" may be an "m", two apostrophes a double quote.
#pragma once

#include "Graphemes/Shapes/GraphemeClasses.h"
#include <Kestrel/Flags.h>

#include <span>
#include <vector>

namespace Kestrel {

enum class MergeCondition : std::uint16_t {
    // The rule holds only where...
    OnlyItalic = 0x1,
    OnlyThroughInk = 0x8,
    OnlyNarrowGap = 0x10,
    OnlyCleanStart = 0x400,
    OnlyCleanEnd = 0x800,
    OnlyCached = 0x1000, // the user patterns read the whole as the result
    // The rule holds even where...
    TopsMayDiffer = 0x2,
    BottomsMayDiffer = 0x4,
    RightMayBeMerged = 0x200,
    // The rule holds exactly where...
    LeftRaised = 0x20,
    RightRaised = 0x40,
    LeftLowered = 0x80,
    RightLowered = 0x100,
    // A structural estimate, where there is one, has a say.
    Structural = 0x2000,
};
using MergeConditions = Vsk::CFlags<MergeCondition>;

struct CGraphemeMergeEntry {
    GridId first = 0;
    GridId second = 0;
    GridId merged = 0;
    MergeConditions conditions;
    // Added to the quality of the merged reading, by the kind of cut between the pieces.
    int cleanBonus = 0;
    int inkBonus = 0;
};

class CGraphemeMergeTable {
public:
    static const CGraphemeMergeTable& Get();

    // The rules name one of each group of look-alikes, such as "|" for "I", "l" and "1".
    GridId Representative(GridId grapheme) const { return classes_.GetClass(grapheme); }
    bool IsFirstPiece(GridId representative) const { return firstPieces_.Has(representative); }
    bool IsSecondPiece(GridId representative) const { return secondPieces_.Has(representative); }
    std::span<const CGraphemeMergeEntry> FindPairEntries(GridId first, GridId second) const;
    // Adds every piece from which a member of the set can be merged.
    void AddPieces(CGridSet& graphemes) const;

private:
    CGraphemeMergeTable();

    std::vector<CGraphemeMergeEntry> entries_;
    CGraphemeClasses classes_;
    CGridSet firstPieces_;
    CGridSet secondPieces_;
};

// Adds what the recognizers must be allowed to answer so that broken letters of the alphabet can be put together.
void ExtendAlphabetForMerging(CGridSet& alphabet);

} // namespace Kestrel

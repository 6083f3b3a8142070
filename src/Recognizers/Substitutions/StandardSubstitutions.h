// The standing knowledge of which graphemes are read for which. Each table is built on first use.
#pragma once

#include "Graphemes/Shapes/SubstitutionTable.h"

namespace Kestrel {

// The conditions of the entries of these tables.
struct SubstitutionCondition {
    enum : std::uint32_t {
        Italic = 0x1,
        Bold = 0x2,
        Underline = 0x4,
        SecondUnderline = 0x8,
        StartCutCrossesInk = 0x10,
        EndCutCrossesInk = 0x20,
        CleanStartCut = 0x40,
        CleanEndCut = 0x80,
        WideGapBefore = 0x100,
        WideGapAfter = 0x200,
        // The penalty substitutions also say in which position the source is read and the target stands.
        FromSuperscript = 0x400,
        FromSubscript = 0x800,
        ToSuperscript = 0x1000,
        ToSubscript = 0x2000,
    };
};

// What a confident answer of the raster patterns or the cache must still be compared with.
std::span<const CSubstitution> GetStandardSubstitutions(GridId from);
// The graphemes for which that comparison is known to be enough. Any other answer is compared with everything.
const CGridSet& GraphemesWithKnownConfusions();
// What is offered beside a confident answer without any comparison.
const CSubstitutionTable& NewVariantSubstitutions();
// What a reading may be once an underline, a cut or its neighbours are allowed for.
const CSubstitutionTable& PenaltySubstitutions();
// What looks so alike that the choice between the two is no sign of doubt.
const CSubstitutionTable& LookAlikeSubstitutions();
// "| I 1 l"
const CGridArray& StickGraphemes();

} // namespace Kestrel

// What the reading of the earlier pieces hands to the next line fragment, and how that fragment is to be read.
#pragma once

#include "Graphemes/Languages/LanguageIdSet.h"
#include "Graphemes/Results/CellQuality.h"
#include <Kestrel/TextType.h>

namespace Kestrel {

// Where the reading stands on its line. A fragment starts from a copy and leaves it as it is at the fragment's end.
struct CLinePosition {
    int lineNumber = 0;
    // 1 for the first piece of the line.
    int pieceOrdinal = 0;
    // The row of the line image on which the letters stand.
    int baseRow = 0;
    // The page column at which the base row was last confirmed by a letter; negative before the first one.
    int baseX = 0;
    TextTypes textType;
};

// How often a kind of hypothesis won and lost.
struct CHypothesisRecord {
    int wins = 0;
    int losses = 0;
};

struct CFragmentOwner {
    CLinePosition position;
    LanguageId language = 0;
    CHypothesisRecord superThin;
    // Over the cells of the words read so far.
    int qualitySum = 0;
    int cellCount = 0;

    // The quality that letters of this text usually get; certainty while there is none yet.
    int MeanQuality() const { return cellCount == 0 ? CellQuality::Perfect : (qualitySum + cellCount / 2) / cellCount; }
};

enum class FragmentFlag : std::uint32_t {
    Teaching = 0x1,      // a person labels the cells
    SecondReading = 0x2, // every candidate cut is tried
    UseContours = 0x4,
    CheckEveryCell = 0x8, // the structural checks run on all cells, not only on suspicious ones
    SecondStage = 0x10,
    UseStructure = 0x40,
    TrustCache = 0x100, // a cell that the user patterns are sure of gets no further recognition
    StrictCuts = 0x200, // poor cells are dropped even between white gaps
    RestrictOmnifont = 0x400,
    RepeatCuts = 0x800, // a cut is proposed even when an arc of the same width ends there
    UseStructuralDifferences = 0x1000,
    Fax = 0x2000,
    Gothic = 0x4000,
};
using FragmentFlags = Vsk::CFlags<FragmentFlag>;

} // namespace Kestrel

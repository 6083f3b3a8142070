// What the languages of the text and the stages above tell the cutting and the reading of cells. Whoever splits
// fragments makes one current with Vsk::CScopedCurrent.
#pragma once

#include "Graphemes/Containers/GridSet.h"
#include "Platform/Vsk/Current.h"

namespace Kestrel {

struct CCellEnvironment {
    // The graphemes that stand on the base line however they are translated.
    const CGridSet& baseLineGraphemes;

    // The marks in use, and the letters that carry them.
    const CGridSet& upperAccents;
    const CGridSet& lowerAccents;
    const CGridSet& lettersWithUpperAccents;
    const CGridSet& lettersWithLowerAccents;
    // A sure reading of one of these needs no search for an accent.
    const CGridSet& singleClassGraphemes;

    bool isRightToLeft = false;
    bool readsSubscripts = false;
    bool readsSuperscripts = false;
    bool usesOnlyUserPatterns = false;
    bool hasDictionaries = false;
    // A dictionary steers the search for words, and may fill in a letter that nothing could read.
    bool hasMachineGuidance = false;
};

inline const CCellEnvironment& CellEnvironment()
{
    return Vsk::Current<const CCellEnvironment>();
}

} // namespace Kestrel

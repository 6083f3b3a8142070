// What the languages of the text and the stages above tell the cutting and the reading of cells. The context analyzer
// keeps the record; whoever selects an analyzer makes its record current with Vsk::CScopedCurrent.
#pragma once

#include "Graphemes/Containers/GridSet.h"
#include "Platform/Vsk/Current.h"
#include "Recognizers/Accents/AccentAlphabets.h"

namespace Kestrel {

struct CCellEnvironment {
    // The graphemes that stand on the base line however they are translated.
    const CGridSet& baseLineGraphemes;
    const CAccentAlphabets& accents;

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

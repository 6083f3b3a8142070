// The endings and units that each language writes directly after a number.
#pragma once

#include "Graphemes/Languages/LanguageIdSet.h"

#include <Kestrel/Flags.h>

#include <string_view>
#include <vector>

namespace Kestrel {

enum class SuffixFlag {
    MayFollowHyphen = 0x1,
    NeedsHyphen = 0x2, // unless it is raised
    NeedsFullStop = 0x4,
    MayFollowApostrophe = 0x8,
    MayBeRaised = 0x10,
};

struct CNumberSuffix {
    std::u16string_view text;
    Vsk::CFlags<SuffixFlag> flags;
    // What the number must end in.
    std::u16string_view lastDigits;
};

std::vector<CNumberSuffix> GetNumberSuffixes(LanguageId language);
// Frequencies and sizes of memory, for every language with Latin letters.
std::vector<CNumberSuffix> GetComputerUnits();

} // namespace Kestrel

// From a character back to the graphemes that are properly read as it.
#pragma once

#include "Graphemes/Containers/GridMap.h"

#include <span>

namespace Kestrel {

class CUnicodeToGridConvertor {
public:
    // From the global translation table as it is now.
    CUnicodeToGridConvertor();

    void AddMapping(char16_t symbol, GridId grid);

    // In ascending order; a grapheme with two translations to the character is listed twice. A small letter also
    // lists the graphemes of its capital.
    std::span<const GridId> GetGraphemes(char16_t symbol) const { return graphemes_[symbol]; }
    // The number of different canonical graphemes among them.
    int GetGraphemeCount(char16_t symbol) const;

private:
    CGridMap<CGridArray> graphemes_;
};

} // namespace Kestrel

// For each grapheme, its twins: the graphemes that can be read as nothing that it cannot be read as too. Word
// generation drops the variant of a twin that scores at least the threshold lower.
#pragma once

#include "Graphemes/Translations/TranslationTable.h"

namespace Kestrel {

struct CTwinGrapheme {
    GridId twin;
    std::int16_t threshold;
};

class CTwinGraphemesTable {
public:
    explicit CTwinGraphemesTable(const CTranslationTable& source);

    // In ascending order of id.
    std::span<const CTwinGrapheme> GetTwins(GridId grid) const { return twins_[grid]; }

private:
    CGridMap<std::vector<CTwinGrapheme>> twins_;
};

} // namespace Kestrel

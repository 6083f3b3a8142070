// For each grapheme, its twins: the graphemes that can be read as nothing that it cannot be read as too. Word
// generation drops the variant of a twin that scores at least the threshold lower.
#pragma once

#include "Graphemes/Translations/TranslationTable.h"

#include <unordered_map>

namespace Kestrel {

struct CTwinGrapheme {
    GridId twin;
    std::int16_t threshold;
};

class CTwinGraphemesTable {
public:
    // The source must outlive this table.
    explicit CTwinGraphemesTable(const CTranslationTable& source);

    // In ascending order of id. They are worked out when first asked for, as a page shows few of the graphemes.
    std::span<const CTwinGrapheme> GetTwins(GridId grid) const;

private:
    std::vector<CTwinGrapheme> FindTwins(GridId grid) const;

    const CTranslationTable& source_;
    std::unordered_map<std::u16string_view, CGridArray> readers_;
    mutable CGridMap<std::vector<CTwinGrapheme>> twins_;
};

} // namespace Kestrel

// Looks up tables whose rows each serve a list of languages.
#pragma once

#include "Graphemes/Languages/LanguageIdSet.h"

#include <iterator>

namespace Kestrel {

// The first row whose `languages` name the language, or null.
template <class Table>
auto FindLanguageRow(const Table& table, LanguageId language) -> decltype(std::data(table))
{
    for (const auto& row : table)
        if (CLanguageIdSet(row.languages).Has(language))
            return &row;
    return nullptr;
}

} // namespace Kestrel

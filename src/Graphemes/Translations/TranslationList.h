// Turns the rows of data/tables/Translations.txt into the built-in readings, deriving all that the rows leave out.
#pragma once

#include "Graphemes/Graphemes.h"
#include "Graphemes/Translations/Translation.h"

namespace Kestrel {

struct CGridTranslation {
    GridId grid;
    CTranslation translation;
};

// Sorted by grapheme, then by text; all parts are pooled. Rows that contradict each other are an internal error.
std::vector<CGridTranslation> BuildTranslationList(std::string_view rows);

} // namespace Kestrel

/*
 * Inverts the global translation table once, at construction, into a list of graphemes per
 * character; later changes to that table are not seen here.
 */
#include "Graphemes/Translations/UnicodeToGridConvertor.h"

#include "Graphemes/Cjk/CjkSets.h"
#include "Graphemes/Translations/GlobalTranslationTable.h"

#include <Kestrel/Errors.h>

namespace Kestrel {

CUnicodeToGridConvertor::CUnicodeToGridConvertor()
{
    AddCharacterGraphemes(CjkScriptChars());
    const CTranslationTable& table = GetGlobalTranslationTable();
    for (const GridId grid : table.Graphemes()) {
        // Longer texts have no single character to be filed under.
        for (const CTranslation& translation : table.GetTranslations(grid))
            if (translation.IsProper() && translation.text.size() == 1)
                AddMapping(translation.text[0], grid);
    }
}

void CUnicodeToGridConvertor::AddMapping(char16_t symbol, GridId grid)
{
    VSK_ASSERT(grid > NoGrid);
    graphemes_.GetOrCreate(symbol).push_back(grid);
}

int CUnicodeToGridConvertor::GetGraphemeCount(char16_t symbol) const
{
    // Graphemes that share a canonical form, or are listed twice, count once.
    CGridSet canonical;
    for (const GridId grid : GetGraphemes(symbol))
        canonical.Add(GetCanonicalGrid(grid));
    return canonical.GetCount();
}

} // namespace Kestrel

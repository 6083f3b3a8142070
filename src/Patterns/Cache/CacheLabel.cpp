/*
 * Gives a text of one UTF-16 unit that unit's case, any other None.
 */
#include "Patterns/Cache/CacheLabel.h"

namespace Kestrel {

Unicode::SymbolCase GetLetterCase(std::u16string_view text)
{
    return text.size() == 1 ? Unicode::GetSymbolCase(text.front()) : Unicode::SymbolCase::None;
}

} // namespace Kestrel

// Sets of characters that several word models and rules of the context stage speak of.
#pragma once

#include "Graphemes/Languages/CharacterTools.h"

namespace Kestrel::CharacterSets {

// What joins the parts of a compound.
inline const Vsk::CUnicodeSet& Separators()
{
    return "/ - -- +"_symbols;
}

// What leaders and rules are made of.
inline const Vsk::CUnicodeSet& Fillers()
{
    return ". - -- _ * ="_symbols;
}

// What may stand between the digits of a number.
inline const Vsk::CUnicodeSet& NumberPunctuation()
{
    return "- -- . , / : + * ( ) = x X"_symbols;
}

// The Latin letter and its Cyrillic twin.
inline const Vsk::CUnicodeSet& SmallE()
{
    return "e _е"_symbols;
}

inline const Vsk::CUnicodeSet& SmallC()
{
    return "c _с"_symbols;
}

} // namespace Kestrel::CharacterSets

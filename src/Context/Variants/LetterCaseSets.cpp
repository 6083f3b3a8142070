/*
 * Prepares the union of character sets for each combination of the four letter cases and returns
 * references to them. A single case is looked up as a mask with one bit set.
 */
#include "Context/Variants/LetterCaseSets.h"

#include "Platform/Languages/Unicode.h"

#include <array>

namespace Kestrel {

const Vsk::CUnicodeSet& LetterCaseSet(CaseMask mask)
{
    static const auto sets = [] {
        const std::array cases{ &LettersSets::UndefinedCaseCharacters(), &LettersSets::LowercaseLetters(),
                                &LettersSets::UppercaseLetters(), &LettersSets::TitlecaseLetters() };
        std::array<Vsk::CUnicodeSet, 1 << cases.size()> unions;
        // The index is itself a mask, so the order of `cases` must follow the bits of CaseMask:
        // entry 3 joins the caseless and lowercase sets, and entry 0 stays empty.
        for (size_t members = 0; members < unions.size(); ++members) {
            for (size_t bit = 0; bit < cases.size(); ++bit)
                if (members >> bit & 1)
                    unions[members] |= *cases[bit];
        }
        return unions;
    }();
    return sets[static_cast<int>(mask)];
}

const Vsk::CUnicodeSet& LetterCaseSet(Unicode::SymbolCase letterCase)
{
    return LetterCaseSet(static_cast<CaseMask>(1 << static_cast<int>(letterCase)));
}

} // namespace Kestrel

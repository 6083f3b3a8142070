/*
 * Holds ordered character pairs in one sorted vector and tells whether some or all combinations of
 * two character lists are among them. The constructor expands its rows of names into pairs, and
 * both queries go through the same binary search. The two shared tables are built on first use and
 * stay constant.
 */
#include "Context/Variants/CharacterPairSet.h"

#include "Platform/Languages/Unicode.h"

#include <algorithm>

namespace Kestrel {

CCharacterPairSet::CCharacterPairSet(std::initializer_list<std::pair<std::string_view, std::string_view>> names)
{
    for (const auto& [firstNames, secondNames] : names) {
        for (const char16_t first : Unicode::CreateStringFromNames(firstNames))
            for (const char16_t second : Unicode::CreateStringFromNames(secondNames))
                pairs_.emplace_back(first, second);
    }
    // Has() searches by bisection and needs this order. A pair that two rows both yield is stored
    // twice, which does not affect the lookup.
    std::ranges::sort(pairs_);
}

bool CCharacterPairSet::HasAnyPair(std::u16string_view firsts, std::u16string_view seconds) const
{
    return std::ranges::any_of(
        firsts,
        [&](char16_t first) {
            return std::ranges::any_of(
                seconds, [&](char16_t second) { return Has(first, second); });
        });
}

bool CCharacterPairSet::HasAllPairs(std::u16string_view firsts, std::u16string_view seconds) const
{
    // With an empty list on either side nothing can fail and the answer is true, whereas
    // HasAnyPair() then answers false.
    return std::ranges::all_of(
        firsts,
        [&](char16_t first) {
            return std::ranges::all_of(
                seconds, [&](char16_t second) { return Has(first, second); });
        });
}

bool CCharacterPairSet::Has(char16_t first, char16_t second) const
{
    return std::ranges::binary_search(pairs_, std::pair(first, second));
}

const CCharacterPairSet& SymbolPairs()
{
    // A pair wanted in both orders takes two rows, as pm and % do.
    static const CCharacterPairSet pairs{
        { "(c) (R) TM", "(c) (R) TM" },
        { "pm", "% $" },
        { "% $", "pm" },
        { "<", "' . ," },
        { "' . ,", ">" },
        { "'", "'" },
        { "нм", "(R) (c)" },
        { "(R) (c)", "нм" },
        { "blt black_square", ". ," },
        { ". ,", "blt black_square" },
        { ".", "j_full_stop" },
        { "j_full_stop", "." },
    };
    return pairs;
}

const CCharacterPairSet& NumberPunctuationPairs()
{
    static const CCharacterPairSet pairs{ { ". ,", "- (" }, { "/", "(" }, { "-", "/" }, { "*", "*" } };
    return pairs;
}

} // namespace Kestrel

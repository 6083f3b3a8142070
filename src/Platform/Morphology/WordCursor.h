// A place in a word automaton that knows the case forms of its words. The search and the machine both walk with it.
#pragma once

#include "Platform/Languages/Unicode.h"
#include "Platform/Morphology/WordAutomaton.h"

namespace Morphology {

// The marks that may stand between the words of a compound.
inline constexpr std::u16string_view CompoundSeparators = u"-/—";
inline constexpr char16_t Apostrophe = u'\'';

struct CWordCursor {
    enum class Case : std::uint8_t {
        Start,     // no letter yet
        Undecided, // only capitals so far, and all but the first are listed so
        AsListed,
        Capitals,
        Lowered, // no letter yet, and the first must be small even if it is listed as a capital
    };
    static constexpr int CaseCount = 5;

    IWordAutomaton::Node node = IWordAutomaton::Root;
    Case form = Case::Start;

    auto operator<=>(const CWordCursor&) const = default;

    // Calls visit with each cursor that the printed character leads to, and the listed character that it took.
    template <class Automaton, class Visit>
    void Advance(const Automaton& words, Languages::LanguageId language, char16_t printed, Visit visit) const
    {
        using namespace Unicode;
        const auto follow = [&](char16_t listed, Case nextForm) {
            if (const auto next = words.Follow(node, listed))
                visit(CWordCursor{ *next, nextForm }, listed);
        };
        if (form == Case::AsListed)
            return follow(printed, form);

        const SymbolCase printedCase = GetSymbolCase(printed);
        if (printedCase == SymbolCase::None) {
            follow(printed, form);
        } else if (printedCase == SymbolCase::Lower && form != Case::Capitals) {
            follow(printed, Case::AsListed);
            if (form == Case::Lowered)
                follow(ConvertToUpperCase(printed, language, SymbolPosition::First), Case::AsListed);
        } else if (printedCase != SymbolCase::Lower && form != Case::Lowered) {
            follow(printed, form == Case::Capitals ? form : Case::Undecided);
            follow(ConvertToLowerCase(printed, language, SymbolPosition::Inner),
                   form == Case::Start ? Case::Undecided : Case::Capitals);
        }
    }
};

// The weight of the entry that is the word at the node with a mark after it, or 0.
template <class Automaton>
int GetWeightBefore(const Automaton& words, IWordAutomaton::Node node, char16_t mark)
{
    const auto next = words.Follow(node, mark);
    return next ? words.GetWeight(*next) : 0;
}

} // namespace Morphology

/*
 * Matches words against a regular expression whose letters are limited to those of one language.
 * Describe compiles the pattern and derives the alphabets from it, so it must run before
 * MarkSuspiciousVariants, which walks each reading through the pattern's states with
 * CPatternFilter. That filter splits a reading where its alternatives lead to different states and
 * keeps the parts that end in a final state. The formula model also drops readings with unbalanced
 * brackets.
 */
#include "Context/Models/Formats/RegExpModel.h"

#include "Context/Analyzer/ContextAnalyzer.h"
#include "Context/Models/LetterMatching.h"
#include "Platform/RegExp/RegExpCompiler.h"

namespace Kestrel {

namespace {

// Splits readings until every choice among the alternatives of their letters is one that the pattern accepts.
class CPatternFilter {
public:
    // `states` is where the pattern stands after the letters before `index`. The variant is taken
    // by value, so narrowing deeper in the recursion does not reach the caller's copy.
    void Add(CContextVariant variant, const Machines::CStateSet& states, int index);
    CVariantList TakeAccepted() { return std::move(accepted_); }

private:
    static constexpr size_t MaxAccepted = 64;
    // Counts over all readings given to one filter, so early readings can use up the allowance of
    // later ones.
    static constexpr int MaxCopies = 8192;

    // The alternatives of a letter after which the pattern stands in the same place.
    struct CGroup {
        Machines::CStateSet states;
        std::u16string characters;
    };

    static std::vector<CGroup> GroupAlternatives(const CLetter& letter, const Machines::CStateSet& states);

    CVariantList accepted_;
    int copyCount_ = 0;
};

void CPatternFilter::Add(CContextVariant variant, const Machines::CStateSet& states, int index)
{
    if (index == variant.wordEnd) {
        if (states.IsFinal())
            accepted_.push_back(std::move(variant));
        return;
    }
    if (accepted_.size() >= MaxAccepted || copyCount_ >= MaxCopies)
        return;
    // When no alternative fits the pattern there are no groups, and the reading ends here without
    // being accepted.
    const std::vector<CGroup> groups = GroupAlternatives(variant.letters[index], states);
    for (const CGroup& group : groups) {
        variant.letters[index].alternatives = group.characters;
        // The last group takes over the variant instead of copying it, so a letter with one group
        // costs no copy. Moving is possible only here, as earlier groups still need the variant
        // for the next turn.
        if (&group == &groups.back())
            return Add(std::move(variant), group.states, index + 1);
        ++copyCount_;
        Add(variant, group.states, index + 1);
    }
}

std::vector<CPatternFilter::CGroup> CPatternFilter::GroupAlternatives(const CLetter& letter,
                                                                      const Machines::CStateSet& states)
{
    std::vector<CGroup> groups;
    for (const char16_t c : letter.alternatives) {
        Machines::CStateSet reached = states.Advance({ &c, 1 }, ToMachinePosition(letter.Position()));
        if (reached.IsEmpty())
            continue;
        // Characters that reach equal states have the same future in the pattern and can stay
        // together in one reading. For [0-9]+, a letter that offers 1, 7 and l yields one group
        // with 1 and 7, and l is dropped.
        const auto group = std::ranges::find(groups, reached, &CGroup::states);
        if (group != groups.end())
            group->characters += c;
        else
            groups.push_back({ std::move(reached), { c } });
    }
    return groups;
}

bool HasBalancedBrackets(const CContextVariant& variant)
{
    // A stack of the closing brackets still awaited. [(a)] pushes ] and ), then pops both; (]
    // fails because ) is on top. A closing bracket with nothing open fails too.
    std::u16string expected;
    for (const CLetter& letter : variant.Word()) {
        for (const std::u16string_view pair : { u"()", u"[]" }) {
            // A letter that offers an opening bracket counts as that bracket, even if it has other
            // alternatives.
            if (letter.Offers(pair[0])) {
                expected += pair[1];
                break;
            }
            if (letter.Offers(pair[1])) {
                if (!expected.ends_with(pair[1]))
                    return false;
                expected.pop_back();
            }
        }
    }
    return expected.empty();
}

} // namespace

std::optional<CTokenForm> CRegExpModel::Describe()
{
    const CBaseLanguage& language = *SingleLanguage();
    Machines::CPositionSets letters = { language.letters, language.subscriptLetters, language.superscriptLetters };
    letters.front().Add(Unicode::UnknownSymbol);
    for (Vsk::CUnicodeSet& set : letters)
        set -= Analyzer().TextLanguage().prohibitedLetters;

    pattern_ = RegExp::Compile(patternText_, &letters, /*unknownMatchesAny*/ true, IsRightToLeft());
    const Machines::CPositionSets allowed = pattern_->GetAllowedCharacters();
    CTokenForm form{ .takesLanguagePunctuation = true };
    // For each script position, only letters that both the language has and the pattern can use
    // are let in.
    for (const ScriptPosition position : AllScriptPositions)
        form.alphabets.Body(position) = letters[static_cast<int>(position)] & allowed[static_cast<int>(position)];
    return form;
}

void CRegExpModel::MarkSuspiciousVariants(CVariantList& variants) const
{
    const Machines::CStateSet start(pattern_->CreateInitialState(nullptr));
    CPatternFilter filter;
    // Readings with two or more unknown letters never reach the filter and so are lost when the
    // list is replaced.
    for (const CContextVariant& variant : variants)
        if (variant.unknownCount <= 1)
            filter.Add(variant, start, variant.wordStart);
    variants = filter.TakeAccepted();
    CModel::MarkSuspiciousVariants(variants);
}

void CFormulaModel::FinishVariants(CVariantList& variants) const
{
    CModel::FinishVariants(variants);
    KeepIf(variants, HasBalancedBrackets);
}

} // namespace Kestrel

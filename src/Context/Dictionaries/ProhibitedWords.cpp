/*
 * Sorts out the readings that the host has prohibited, by regular expressions and by word lists.
 * The constructor compiles the expressions and gathers the lists once; after that each reading is
 * run through the machines letter by letter, or put to the lists as a search. A reading that
 * matches is moved away if its letters are settled and only marked if they are not.
 */
#include "Context/Dictionaries/ProhibitedWords.h"

#include "Context/Analyzer/BaseLanguage.h"
#include "Context/Dictionaries/Speller.h"
#include "Context/Models/Model.h"
#include "Context/Variants/PhaseSets.h"
#include "Platform/RegExp/RegExpCompiler.h"

namespace Kestrel {

CProhibitedWords::CProhibitedWords(const CTextLanguages& text)
    : lists_(CDictionaryRequestProcessor::ForProhibitedWords(text))
{
    for (const CDictionaryDescription& description : text.prohibitedDictionaries) {
        // Each expression is compiled twice, forwards and backwards, because the letters of a
        // right-to-left word are met from its end. Index 0 of patternStarts_ is forwards and index
        // 1 backwards, which MatchesPattern picks by the model's direction.
        for (const bool isBackward : { false, true })
            if (description.type == DictionaryType::RegularExpression)
                patternStarts_[isBackward].AddState(
                    patterns_.emplace_back(RegExp::Compile(description.pattern, nullptr, false, isBackward))
                        ->CreateInitialState(nullptr));
    }
}

void CProhibitedWords::RemoveMatches(CVariantList& variants, CVariantList& removed) const
{
    for (const auto isProhibited : { &CProhibitedWords::MatchesPattern, &CProhibitedWords::IsListed }) {
        for (auto next = variants.begin(); next != variants.end();) {
            // The step to the next reading comes before the splice, which moves this node to the
            // other list; stepping from it afterwards would walk through the removed readings. A
            // reading that is only marked stays and is tested again in the second pass.
            const auto variant = next++;
            if (!(this->*isProhibited)(*variant))
                continue;
            if (variant->HasAmbiguousLetter())
                variant->flags.Set(ReadingFlag::MaybeProhibited);
            else
                removed.splice(removed.end(), variants, variant);
        }
    }
}

bool CProhibitedWords::MatchesPattern(const CContextVariant& variant) const
{
    if (patterns_.empty())
        return false;
    Machines::CStateSet states = patternStarts_[variant.model->IsRightToLeft()];
    for (const CLetter& letter : variant.Word()) {
        if (letter.IsOnly(Unicode::NewLineSymbol))
            continue;
        Machines::CStateSet reached = states.Advance(letter.alternatives, ToMachinePosition(letter.Position()));
        // A carry symbol may or may not be part of the word, so the states from before it are kept
        // beside those reached through it. A word with such a letter between a and b can thus
        // still match the pattern ab.
        if (letter.Offers(Unicode::CarrySymbol))
            reached.Merge(states);
        states = std::move(reached);
    }
    return states.IsFinal();
}

// A letter that may be the unknown symbol rules the lookup out. The search form is used because
// letters can still have several alternatives, and a word found must also pass the speller's test
// of the marks around it.
bool CProhibitedWords::IsListed(const CContextVariant& variant) const
{
    return lists_ && !AnyOffers(variant.Word(), Unicode::UnknownSymbol)
           && std::ranges::any_of(
               lists_->ProcessRequest(CDictionaryRequest(variant), true),
               [&](const CDictionaryResult& result) { return IsResultAcceptable(variant, result); });
}

} // namespace Kestrel

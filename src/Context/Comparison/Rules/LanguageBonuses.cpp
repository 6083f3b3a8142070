// Penalties for readings that go against the language of the line or its habits of spelling.
#include "Context/Comparison/Rules/Rules.h"

#include "Context/Analyzer/ContextAnalyzer.h"
#include "Context/Models/CharacterSets.h"
#include "Context/Models/Model.h"
#include "Context/Variants/LetterCaseSets.h"
#include "Graphemes/Languages/CharacterTools.h"

namespace Kestrel::Rules {

namespace {

using Unicode::SymbolCase;

// Neither the words before nor the word after are in the reading's language.
int ForeignLanguagePenalty(const CRuleScope& scope, const CComparisonRecord& record)
{
    // Either neighbour can clear the reading. Failing that, the penalty grows with the confidence
    // in the line's language: at 3 a longer word costs 5, but a single letter only 2.
    const CContextVariant& variant = *record.variant;
    const CLeftContext& line = scope.leftContext;
    if (line.language != 0 && variant.IsInLanguage(line.language))
        return 0;
    const LanguageId next = record.context ? record.context->language : 0;
    // A model not tied to a single language is cleared as soon as the next word's language is
    // known.
    if (next != 0 && (variant.model->SingleLanguage() == nullptr || variant.IsInLanguage(next)))
        return 0;
    if (line.languageConfidence == 3 && variant.WordLength() > 1)
        return 5;
    return next != 0 || line.languageConfidence >= 2 ? 2 : 0;
}

// "1'homme"
int LApostropheBonus(const CRuleScope&, const CComparisonRecord& record)
{
    const std::span<const CLetter> word = record.variant->Word();
    const CBaseLanguage* language = record.variant->model->SingleLanguage();
    // The length is tested first because the next two tests index the word; it also demands a
    // letter after the apostrophe.
    const bool looksElided = word.size() > 2 && word[0].IsOnly(u'1') && word[1].IsOnly(u'\'');
    return looksElided && language != nullptr && language->isNatural && ElisionLanguages().Has(language->id) ? -10 : 0;
}

// The Spanish article "los" is far more common than the island.
int IosBonus(const CRuleScope&, const CComparisonRecord& record)
{
    const CContextVariant& variant = *record.variant;
    // IsOnly serves as the predicate, so a letter that also offers another character does not
    // match, nor does a word of another length.
    const bool isIos = std::ranges::equal(variant.Word(), std::u16string_view(u"Ios"), &CLetter::IsOnly);
    return isIos && variant.IsDictionaryWord() && variant.IsInLanguage("Spanish"_language) ? -3 : 0;
}

SymbolCase CaseOf(const CLetter& letter)
{
    // Raised or lowered letters have no case here. Neither has a letter whose alternatives fit
    // none of the three sets, so doubtful letters cause no penalty for capitals.
    if (IsOnLine(letter)) {
        for (const SymbolCase letterCase : { SymbolCase::Lower, SymbolCase::Upper, SymbolCase::Title })
            if (letter.IsConfinedTo(LetterCaseSet(letterCase)))
                return letterCase;
    }
    return SymbolCase::None;
}

// "CDs", and the German "Nord-Ost".
bool MayFollowCapital(const CContextVariant& variant, int index)
{
    const std::span<const CLetter> word = variant.Word();
    // Looks two letters back, so `index` must be at least 2, which the caller tests first. In
    // "CDs" that is the "C" before the capital just passed.
    if (index + 1 == std::ssize(word) && word[index].Offers(u's') && CaseOf(word[index - 2]) == SymbolCase::Upper)
        return variant.IsInLanguage("English"_language);
    // In "Nord-Ost" the "s" has index 6, and index 4 holds the hyphen that excuses the capital
    // between them.
    return index >= 3 && CaseOf(word[0]) == SymbolCase::Upper
           && word[index - 2].IsConfinedTo(CharacterSets::Separators()) && variant.IsInLanguage("German"_language);
}

// "McDonald" is less odd than "mcDonald".
int InnerCapitalPenalty(std::span<const CLetter> word)
{
    // Leading characters without case, such as quotes, are skipped, but a digit counts as the
    // first letter and leads to 2.
    const auto first = std::ranges::find_if(word, [](const CLetter& letter) {
        return !letter.Offers(LetterCaseSet(CaseMask::Caseless)) || letter.IsConfinedTo(DigitCharacters());
    });
    return first == word.end() ? 0 : CaseOf(*first) == SymbolCase::Lower ? 5 : 2;
}

int CapitalizationBonus(const CRuleScope& scope, const CComparisonRecord& record)
{
    const CContextVariant& variant = *record.variant;
    if (variant.IsRegularWord() || variant.model->Is(ModelClass::RegExp))
        return 0;
    const bool isProse = !scope.IsListingLine();
    const std::span<const CLetter> word = variant.Word();
    int penalty = 0;
    SymbolCase previous = CaseOf(word.front());
    // When all cases are certain, "mcDonald" in prose costs 5 for the "D" and 1 for the "o" after
    // it, 6 in all; "McDonald" costs 2 + 1 = 3. In a listing both are free, but a digit after a
    // small letter still costs 1.
    for (int i = 1; i < std::ssize(word); ++i) {
        const SymbolCase current = CaseOf(word[i]);
        const bool isDigit = IsOnLine(word[i]) && word[i].IsConfinedTo(DigitCharacters());
        if (current == SymbolCase::Title)
            penalty += 1;
        else if (current == SymbolCase::Lower && previous == SymbolCase::Upper)
            penalty += i >= 2 && isProse && !MayFollowCapital(variant, i);
        else if ((current == SymbolCase::Upper || isDigit)
                 && (previous == SymbolCase::Lower || previous == SymbolCase::Title))
            penalty += (isProse ? InnerCapitalPenalty(word) : 0) + isDigit;
        previous = current;
    }
    return -penalty;
}

int SmallCapsBonus(const CRuleScope& scope, const CComparisonRecord& record)
{
    if (!record.variant->IsSmallCaps() || scope.leftContext.isSmallCaps)
        return 0;
    // With a height to measure against, small capitals could have been told from ordinary ones, so
    // the doubt weighs more.
    return record.context || scope.fragment.ReferenceHeight() > 0 ? -5 : -1;
}

int OldStyleDigitsPenalty(const CRuleScope& scope, const CComparisonRecord& record)
{
    const CLeftContext& line = scope.leftContext;
    const auto isWrittenIn = [&](WritingSystem system) {
        return GetLanguageWritingSystem(line.MostRecentLanguage()) == system
               || (record.context && record.context->language != 0
                   && GetLanguageWritingSystem(record.context->language) == system);
    };
    const bool isLatin = isWrittenIn(WritingSystem::Latin);
    // The line's recent language and that of the next word both count, and Latin wins if both
    // scripts are present.
    if (!isLatin && !isWrittenIn(WritingSystem::Cyrillic))
        return 30;
    int penalty = isLatin ? 5 : 15;
    // Old-style numbers already seen outweigh any count of ordinary ones. A Latin line thus ends
    // at 0 with the former, and at 10 with more than two of the latter and none of the former.
    if (line.IsNearDigitHeight(scope.fragment.ReferenceHeight()))
        penalty += line.oldStyleNumberCount > 0 ? -5 : line.ordinaryNumberCount > 2 ? 5 : 0;
    return penalty;
}

// Digits as low as small letters are rare, unless the text has shown some already.
int EnglishNumbersBonus(const CRuleScope& scope, const CComparisonRecord& record)
{
    const CContextVariant& variant = *record.variant;
    if (!variant.Has(ReadingFlag::OldStyleDigits))
        return 0;
    const bool isLoneDigitInWord =
        variant.WordLength() != 1 && std::ranges::count_if(variant.letters, [](const CLetter& letter) {
                                         return letter.Offers(DigitCharacters());
                                     }) == 1;
    // The parts add up: 5 for a Latin line, 10 for a reading not made of first variants, 20 for an
    // unmodelled word and 10 for a lone digit give -45.
    return -OldStyleDigitsPenalty(scope, record) - 10 * !variant.Has(ReadingFlag::AllFirstVariants)
           - 20 * variant.model->Is(ModelClass::UnmodelWord) - 10 * isLoneDigitInWord;
}

int ShortNumSuffBonus(const CRuleScope&, const CComparisonRecord& record)
{
    const std::span<const CLetter> word = record.variant->Word();
    // The truth value is negated, so a digit and one letter, as in "1a", cost a single point.
    return -(record.variant->model->Is(ModelClass::NumberPlusSuffix) && word.size() == 2
             && word[0].IsConfinedTo(DigitCharacters()) && word[1].IsConfinedTo(LettersSets::Letters()));
}

// Without a dictionary nothing else keeps "All" from being the code "A11".
int BadAbbreviationBonus(const CRuleScope&, const CComparisonRecord& record)
{
    const CModel& model = *record.variant->model;
    if (!model.Is(ModelClass::Abbreviations)
        || (model.SingleLanguage() != nullptr && !model.SingleLanguage()->dictionaries.empty()))
        return 0;
    // Each "l" shape read only as "1" costs 2, so "A11" made from "All" loses 4.
    return -2 * std::ranges::count_if(record.variant->Word(), [](const CLetter& letter) {
        return letter.grapheme == "l"_grid && letter.IsOnly(u'1');
    });
}

// A raised stick in Hebrew is the letter yod.
int HebrewSuperscriptOneBonus(const CRuleScope&, const CComparisonRecord& record)
{
    if (!record.variant->IsInLanguage("Hebrew"_language))
        return 0;
    return -5 * std::ranges::count_if(record.variant->letters, [](const CLetter& letter) {
        return IsRaised(letter) && "| l 1"_grids.Has(letter.grapheme);
    });
}

// In these scripts what was trimmed off as dust is more likely a mark.
int ThaiDustFilteredBonus(const CRuleScope&, const CComparisonRecord& record)
{
    if (!record.variant->IsInLanguage("Thai"_language) && !record.variant->IsInLanguage("Vietnamese"_language))
        return 0;
    return -3 * std::ranges::count_if(record.variant->letters, [](const CLetter& letter) {
        return LeavesOutInk(*letter.cell);
    });
}

// The ring is written only as a part of the vowel "am".
int ThaiSaraAmBonus(const CRuleScope&, const CComparisonRecord& record)
{
    constexpr char16_t Nikhahit = u'\u0E4D';
    constexpr char16_t SaraAa = u'\u0E32';
    const CContextVariant& variant = *record.variant;
    if (!variant.IsInLanguage("Thai"_language))
        return 0;
    int loneRings = 0;
    // The vowel sign may be the next letter or the one after it, which leaves room for one letter
    // in between. Each ring without it costs 20.
    for (int i = 0; i + 1 < variant.LetterCount(); ++i)
        loneRings += variant.letters[i].Offers(Nikhahit)
                     && !AnyOffers(variant.Letters(i + 1, std::min(i + 3, variant.LetterCount())), SaraAa);
    return -20 * loneRings;
}

} // namespace

int LanguageBonus(const CRuleScope& scope, const CComparisonRecord& record)
{
    const CModel& model = *record.variant->model;
    // Languages that are not natural cannot clash with the text in listings, ruled text or regular
    // expressions, so they are exempt there.
    if (model.SingleLanguage() != nullptr && !model.SingleLanguage()->isNatural
        && (model.Is(ModelClass::RegExp) || scope.IsListingLine() || scope.lineFlags.Has(TextType::RuledText)))
        return 0;
    // A mixed word pays one point more than others, even when its language fits.
    if (model.Is(ModelClass::MixedWord))
        return -ForeignLanguagePenalty(scope, record) - 1;
    return model.SpeaksForLanguage() ? -ForeignLanguagePenalty(scope, record) : 0;
}

std::span<const BonusRule> LanguageBonuses()
{
    // SumBonuses runs the rules in this order and may stop early, so the order decides which ones
    // a limit cuts off. Each must return 0 or less.
    static constexpr BonusRule Table[] = {
        LanguageBonus,         LApostropheBonus,     IosBonus,
        CapitalizationBonus,   SmallCapsBonus,       EnglishNumbersBonus,
        ShortNumSuffBonus,     BadAbbreviationBonus, HebrewSuperscriptOneBonus,
        ThaiDustFilteredBonus, ThaiSaraAmBonus,
    };
    return Table;
}

} // namespace Kestrel::Rules

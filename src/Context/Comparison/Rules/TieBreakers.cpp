// The weak preferences that decide between readings when every other rule is even.
#include "Context/Comparison/Rules/Rules.h"

#include "Context/Analyzer/ContextAnalyzer.h"
#include "Context/Models/CharacterSets.h"
#include "Context/Models/Model.h"
#include "Context/Variants/LetterCaseSets.h"
#include "Graphemes/Accents/LetterAccentTable.h"
#include "Graphemes/Languages/CharacterTools.h"
#include "Lines/Line.h"

namespace Kestrel::Rules {

namespace {

using Record = CComparisonRecord;

// A positive result speaks for the first record, a negative one for the second. The rules below
// that subtract penalties keep the same sense.
int Sign(std::strong_ordering order)
{
    return (order > 0) - (order < 0);
}

// The reading with the greater key wins.
template <auto Key>
int ByKey(const CRuleScope& scope, const Record& a, const Record& b)
{
    // The key is a template argument, so each ByKey<...> is a plain function that can stand in the
    // table of rules. Pairs and tuples compare field by field, so an earlier field of a key
    // outranks the later ones together.
    return Sign(Key(scope, *a.variant) <=> Key(scope, *b.variant));
}

// Subtracts a's penalty from b's, so the reading with the smaller penalty wins, by the size of the
// difference.
int TrigrammsCompare(const CRuleScope&, const Record& a, const Record& b)
{
    // Without a count on both sides there is nothing to compare. The lambda below dereferences the
    // count and relies on this test.
    if (!a.variant->unknownTrigrams || !b.variant->unknownTrigrams)
        return 0;
    const auto penalty = [](const CContextVariant& variant) {
        // By the number of unknown trigrams and of letters.
        constexpr int Penalties[3][6] = { {}, { 0, 0, 0, 1, 3, 5 }, { 0, 0, 0, 1, 4, 7 } };
        // The row is the count of unknown trigrams, capped at 2, and the column the count of
        // letters, capped at 5. Readings of up to two letters cost nothing. One unknown trigram
        // costs 3 in four letters and 5 in five or more; two cost 4 and 7.
        return Penalties[std::min(*variant.unknownTrigrams, 2)][std::min(variant.LetterCount(), 5)];
    };
    return penalty(*b.variant) - penalty(*a.variant);
}

// Takes the variant as mutable, which ByKey can provide because a const record does not make the
// variant that it points to const.
int GlobalGeometry(const CRuleScope& scope, CContextVariant& variant)
{
    return scope.fragment.GetGeometryEstimate(variant);
}

auto FirstPath(const CRuleScope&, const CContextVariant& variant)
{
    // The flag outranks the ordinal. Two readings that both come after the first tie on the second
    // field.
    return std::pair(variant.Has(ReadingFlag::AllFirstVariants), variant.ordinal == 0);
}

auto EqualSpell(const CRuleScope&, const CContextVariant& variant)
{
    // The carry symbol and the length weight are masked by this test, so two readings that are not
    // dictionary words can differ here in the RegExp field alone.
    const bool isWord = variant.IsDictionaryWord();
    return std::tuple(variant.model->Is(ModelClass::RegExp), isWord, isWord && variant.Offers(Unicode::CarrySymbol),
                      isWord ? variant.lengthWeightPercent : 0);
}

// A lone digit before small letters, as in "1ike".
int CountUnexpectedDigits(const CRuleScope& scope, const CContextVariant& variant)
{
    const std::span<const CLetter> word = variant.Word();
    // A "1" is pardoned in a numeric line, or in a word that follows a sure space in a line of
    // several pieces. The word must have a first letter by then.
    const bool isOneExpected =
        scope.IsNumericLine() || (scope.fragment.Start().isSureSpace && word.front().cell->Line().Pieces().size() > 1);
    int count = 0;
    // The last letter has no successor to test. Writing the bound as i + 1 also keeps an empty
    // word from wrapping the unsigned size.
    for (size_t i = 0; i + 1 < word.size(); ++i) {
        // Both letters must be certain: a digit in all its alternatives, then a small letter in
        // all of its own. A possible digit before them is an excuse, so neither digit of "21st"
        // counts: the "2" has no small letter after it, and the "1" follows a digit.
        if (!word[i].IsConfinedTo(DigitCharacters()) || !word[i + 1].IsConfinedTo(LettersSets::LowercaseLetters())
            || (i > 0 && word[i - 1].Offers(DigitCharacters())))
            continue;
        const bool isOne = word[i].Offers(u'1');
        // A number with a suffix may hold such a digit if it is longer than three letters. A
        // leading "1" gets no pardon here, so "1ike" still counts unless a one is expected.
        const bool isEnding = variant.model->Is(ModelClass::NumberPlusSuffix) && word.size() > 3 && !(isOne && i == 0);
        count += !isEnding && !(isOne && isOneExpected);
    }
    // A model without an identifier language reports no unexpected digits, whatever was counted.
    return count > 0 && variant.model->HasIdentifierLanguage() ? count : 0;
}

int UnexpectedDigitsCompare(const CRuleScope& scope, const Record& a, const Record& b)
{
    // The counts are subtracted in reverse, so the reading with fewer unexpected digits wins.
    return a.context && b.context ? CountUnexpectedDigits(scope, *b.variant) - CountUnexpectedDigits(scope, *a.variant)
                                  : 0;
}

// Under its marks, only the height of a Vietnamese "O" tells its case.
int VietnameseCapitalizationCompare(const CRuleScope&, const Record& first, const Record& second)
{
    constexpr int CapitalPercent = 175;
    constexpr int NarrowestPercent = 70;
    const CContextVariant& a = *first.variant;
    const CContextVariant& b = *second.variant;
    // Both words must cover the same letter positions, because the loop uses one index for both
    // readings.
    if (!first.context || !a.IsInLanguage("Vietnamese"_language) || !b.IsInLanguage("Vietnamese"_language)
        || a.wordStart != b.wordStart || a.wordEnd != b.wordEnd)
        return 0;
    const auto isOnlyCapital = [](const CLetter& x, const CLetter& y) {
        return x.IsConfinedTo(LettersSets::UppercaseLetters()) && y.IsConfinedTo(LettersSets::LowercaseLetters());
    };
    int sum = 0;
    for (int i = a.wordStart; i < a.wordEnd; ++i) {
        const CLetter& x = a.letters[i];
        const CLetter& y = b.letters[i];
        const CRect& box = x.cell->Box();
        // Only letters that both readings take for the same grapheme are measured, so that case is
        // the one thing in dispute. Boxes narrower than 70 percent of their height are left out,
        // and the maximum guards against a height of zero.
        if (x.grapheme != y.grapheme
            || Vsk::RoundDivide(100 * box.Width(), std::max(box.Height(), 1)) < NarrowestPercent
            || !"O^/ O^` O^? O^ O^~ O/ O` O~ O? Ohorn/ Ohorn` Ohorn~ Ohorn?"_grids.Has(x.grapheme))
            continue;
        const int percent = Vsk::RoundDivide(100 * box.Height(), std::max(first.context->xHeight, 1));
        // Only the height beyond 175 percent of the x-height counts, so a low letter does not
        // speak for the small one. A box 48 high over an x-height of 24 gives 200 percent, an
        // excess of 25, and 12 points after integer division for the reading with the capital.
        sum += std::max(percent - CapitalPercent, 0) * (isOnlyCapital(x, y) - isOnlyCapital(y, x)) / 2;
    }
    return sum;
}

// Declared from the least to the most welcome, because ByKey compares the enumerators by their
// order. Moving one changes which reading wins.
enum class Capitalization { Mixed, Upper, Capitalized, Lower };

Capitalization UsualCapitalization(const CRuleScope&, const CContextVariant& variant)
{
    const Vsk::CUnicodeSet& small = LetterCaseSet(CaseMask::LowerOrCaseless);
    const std::span<const CLetter> word = variant.Word();
    // Small letters are tested first, so a word of caseless characters counts as Lower, though it
    // would pass the test for capitals too.
    if (AllOffer(word, small))
        return Capitalization::Lower;
    if (AllOffer(word, LetterCaseSet(CaseMask::UpperOrCaseless)))
        return Capitalization::Upper;
    if (word.size() > 1 && word.front().Offers(LetterCaseSet(CaseMask::UpperOrTitle))
        && AllOffer(word.subspan(1), small))
        return Capitalization::Capitalized;
    // A capital is expected only after a separator. In "McDonald" the "D" follows a "c", which
    // makes the word Mixed.
    const auto isInnerCapital = [&](const CLetter& previous, const CLetter& letter) {
        return !previous.IsConfinedTo(CharacterSets::Separators()) && !letter.IsConfinedTo(small);
    };
    const bool arePartsCapitalized = word.front().IsConfinedTo(LettersSets::UppercaseLetters())
                                     && std::ranges::adjacent_find(word, isInnerCapital) == word.end();
    return arePartsCapitalized ? Capitalization::Capitalized : Capitalization::Mixed;
}

auto LikelyLanguage(const CRuleScope& scope, const CContextVariant& variant)
{
    // In a listing line no reading gets a language, so the whole key comes out equal and the rule
    // does not decide.
    const CBaseLanguage* language = scope.IsListingLine() ? nullptr : variant.model->SingleLanguage();
    const LanguageId id = language != nullptr ? language->id : 0;
    const LanguageId source = language != nullptr ? variant.sourceTag : 0;
    // A known language counts first, then that of the left context. The rank is negated because
    // the greater key wins, so a smaller rank number is better.
    return std::tuple(language != nullptr, id == scope.leftContext.language, -scope.leftContext.LanguageRank(id),
                      id == Languages::GetUserDefaultLanguage(), id == Languages::GetSystemDefaultLanguage(),
                      source != 0);
}

// Between dialects the default one wins, and else the standard one; between languages a default one, and else English.
int DictionaryLanguageCompare(const CRuleScope& scope, const Record& a, const Record& b)
{
    using Languages::GetPrimaryLanguage;
    if (scope.IsListingLine() || a.variant->model->SingleLanguage() == nullptr)
        return 0;
    // Tags with one primary language are compared exactly, as dialects; otherwise only their
    // primary languages are. With British English as the user's default, it beats American English
    // at the first field of the rank.
    const bool areDialects = GetPrimaryLanguage(a.variant->sourceTag) == GetPrimaryLanguage(b.variant->sourceTag);
    const auto rank = [areDialects](LanguageId source) {
        const auto is = [&](LanguageId id) {
            return areDialects ? source == id : GetPrimaryLanguage(source) == GetPrimaryLanguage(id);
        };
        return std::tuple(is(Languages::GetUserDefaultLanguage()), is(Languages::GetSystemDefaultLanguage()),
                          is(areDialects ? GetPrimaryLanguage(source) : "English"_language));
    };
    return Sign(rank(a.variant->sourceTag) <=> rank(b.variant->sourceTag));
}

// Minus the letters that lose an accent which their cells show.
int KeptDiacritics(const CRuleScope& scope, const CContextVariant& variant)
{
    // Ambiguous letters are passed over before their character is asked for. The rest count when
    // the character has no accent, but the grapheme translates to it only as another accent would.
    const int lost = std::ranges::count_if(variant.letters, [&](const CLetter& letter) {
        return !letter.IsAmbiguous() && !GetLetterAccentTable().IsAccented(letter.Character())
               && IsTranslationOfOtherAccent(scope.analyzer.TranslationTable(), letter.grapheme, letter.Character(),
                                             variant.IsSmallCaps());
    });
    // A model without an identifier language gets 0, the best key there is, however many accents
    // were lost.
    return variant.model->HasIdentifierLanguage() ? -lost : 0;
}

// Minus the cells that pass over a small piece of ink.
int KeptSpecks(const CRuleScope&, const CContextVariant& variant)
{
    // A reading without transferred cells has the best key, 0, and each letter on such a cell
    // lowers it by one.
    return -std::ranges::count_if(
        variant.letters, [](const CLetter& letter) { return letter.cell->state.isTransferred; });
}

} // namespace

std::span<const PairRule> TieBreakers()
{
    // The table is static, so the span that is returned stays valid for the whole run.
    static constexpr PairRule Table[] = {
        TrigrammsCompare,           ByKey<GlobalGeometry>,   ByKey<FirstPath>,          ByKey<EqualSpell>,
        RomanNumbersCompare,        UnexpectedDigitsCompare, ListingLetterDigitCompare, VietnameseCapitalizationCompare,
        ByKey<UsualCapitalization>, RightLangCompare,        ByKey<LikelyLanguage>,     DictionaryLanguageCompare,
        ByKey<KeptDiacritics>,      ByKey<KeptSpecks>,
    };
    return Table;
}

} // namespace Kestrel::Rules

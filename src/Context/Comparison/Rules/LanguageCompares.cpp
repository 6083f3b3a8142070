// Choices between two readings by what dictionaries, languages and word models say of them.
#include "Context/Comparison/Rules/Rules.h"

#include "Context/Analyzer/ContextAnalyzer.h"
#include "Context/Comparison/RasterFragmentComparator.h"
#include "Context/Corrections/PunctuationCorrection.h"
#include "Context/Models/Model.h"
#include "Graphemes/Accents/GridAccentTable.h"
#include "Graphemes/Accents/LetterAccentTable.h"
#include "Graphemes/Languages/CharacterTools.h"
#include "Graphemes/Shapes/NamedGridSets.h"

namespace Kestrel::Rules {

namespace {

using Record = CComparisonRecord;

// The dictionary half knows a word that takes a worse variant of every single cell.
bool IsFarFetched(const CContextVariant& word, const CContextVariant& other)
{
    // The lengths have to match as well, since the comparison of the two letter lists fails at
    // once when their counts differ. One letter on another cell, or one whose variant is no worse
    // than the rival's, is enough to clear the word of the charge.
    return word.IsDictionaryWord() && word.Has(ReadingFlag::IrregularWord) && !other.IsDictionaryWord()
           && word.ordinal != 0
           && std::ranges::equal(
               word.letters, other.letters,
               [](const CLetter& x, const CLetter& y) { return x.cell == y.cell && x.variantIndex > y.variantIndex; });
}

// Picks the one length at which both models are asked for their weight. In the plain case it is
// the mean rounded down, so readings of 5 and 8 letters are both weighed at 6.
int CommonLength(const CContextVariant& a, const CContextVariant& b)
{
    const auto acceptsAnyLength = [](const CContextVariant& variant) {
        return variant.model->IsAny({ ModelClass::UnmodelWord, ModelClass::ParWord }) || IsNumberWord(variant);
    };
    // When just one side accepts any length, the shorter count is taken, so that the flexible side
    // gains nothing from a longer reading.
    if (acceptsAnyLength(a) != acceptsAnyLength(b))
        return std::min(a.builtLetterCount, b.builtLetterCount);
    // Here one reading is in the dictionary, the other is not, and both can hold a line break. The
    // longer count is used in place of the mean.
    if (a.IsDictionaryWord() != b.IsDictionaryWord() && a.Offers(Unicode::NewLineSymbol)
        && b.Offers(Unicode::NewLineSymbol))
        return std::max(a.builtLetterCount, b.builtLetterCount);
    return (a.builtLetterCount + b.builtLetterCount) / 2;
}

// At a common length, so that no reading wins by cutting more letters.
int SpellingCompare(const CRuleScope&, const Record& first, const Record& second)
{
    const CContextVariant& a = *first.variant;
    const CContextVariant& b = *second.variant;
    int percentA = a.lengthWeightPercent;
    int percentB = b.lengthWeightPercent;
    // The percents are levelled only between like and like: two regular words that both have a
    // single language, or both have none. Percents of 40 and 80 become 60 each, and the difference
    // then comes from the models' length weights alone.
    if (a.IsRegularWord() && b.IsRegularWord()
        && (a.model->SingleLanguage() == nullptr) == (b.model->SingleLanguage() == nullptr))
        percentA = percentB = (percentA + percentB) / 2;
    // This comes after the averaging and overrides it. Both percents are dropped together, so
    // neither side keeps an advantage from them when one word is far-fetched.
    if (IsFarFetched(a, b) || IsFarFetched(b, a))
        percentA = percentB = 0;
    const int length = CommonLength(a, b);
    // A positive result speaks for the first reading, as in the other rules of the table.
    return BlendLengthWeight(a.model->GetLengthWeight(length), length, percentA)
           - BlendLengthWeight(b.model->GetLengthWeight(length), length, percentB);
}

// Worth one point to the abbreviation, and only between two dictionary words. Two abbreviations,
// or none, cancel out to zero.
int SpellWordAttributesCompare(const CRuleScope&, const Record& a, const Record& b)
{
    if (!a.variant->IsDictionaryWord() || !b.variant->IsDictionaryWord())
        return 0;
    // A "mention-ed." across two lines has nothing to do with the abbreviation "ed.".
    const auto isAbbreviation = [](const CContextVariant& word) {
        return word.Has(ReadingFlag::Abbreviation) && !word.Has(ReadingFlag::CompoundWord);
    };
    return isAbbreviation(*a.variant) - isAbbreviation(*b.variant);
}

// A word of one letter says little for its language when the next word is in another.
bool IsForeignOneLetterWord(const Record& record)
{
    const CContextVariant& variant = *record.variant;
    const CBaseLanguage* language = variant.model->SingleLanguage();
    // The null test has to stand before the language is read. The length test also guarantees that
    // the word has a front letter for the check below. A language equal to that of the record's
    // context is not foreign, so such a word passes without blame.
    if (!variant.IsDictionaryWord() || variant.WordLength() != 1 || language == nullptr || !language->isNatural
        || language->id == record.context->language)
        return false;
    const auto isWord = [&](const Vsk::CUnicodeSet& letters, const CLanguageIdSet& languages) {
        return languages.Has(language->id) && variant.Word().front().Offers(letters);
    };
    // Letter and language must fit together: an "o" counts for a language of the French set, but
    // not for an English one, where only "a", "A" and "I" are listed. One-letter words outside
    // these pairs are not held to be foreign.
    return isWord("a A I"_symbols, EnglishLanguages()) || isWord("_а _А"_symbols, "Russian Ukrainian"_languages)
           || isWord("o O"_symbols, "@French"_languages) || isWord("I"_symbols, "@Italian"_languages);
}

// "cal!" must not become a word at the cost of its last "l".
int SubstitutedExclamation(const CRuleScope&, const Record& record, const Record& otherRecord)
{
    const CContextVariant& word = *record.variant;
    const CContextVariant& other = *otherRecord.variant;
    // The penalty is spared when the rival is a regular word with at least the same percent: 80
    // against 80 ends here, 80 against a rival's 70 goes on to the marks.
    if (!word.IsDictionaryWord() || (other.IsRegularWord() && other.lengthWeightPercent >= word.lengthWeightPercent))
        return 0;
    // Everything must hold for the same mark: it is read as "!" by substitution, its cell looks
    // most like a stick, and the other reading has a stick letter of its word on that very cell.
    // An exclamation mark that was recognized directly costs nothing.
    const bool stealsStick = std::ranges::any_of(word.Trailing(), [&](const CLetter& mark) {
        return mark.grapheme == "!"_grid && mark.Chosen().Has(VariantFlag::Substituted)
               && StickGrids().Has(mark.cell->TopGrapheme())
               && std::ranges::any_of(other.Word(), [&](const CLetter& letter) {
                      return letter.cell == mark.cell && StickGrids().Has(letter.grapheme);
                  });
    });
    return stealsStick ? -50 : 0;
}

// "10-th" is a number with an ending, not a number and a word.
int SuffixOverLangDigitWord(const CRuleScope&, const Record& number, const Record& other)
{
    if (!number.variant->model->Is(ModelClass::NumberPlusSuffix)
        || !other.variant->model->Is(ModelClass::LangDigitWord))
        return 0;
    const std::span<const CLetter> word = number.variant->Word();
    // Looks for the first character that cannot be a digit. In "10-th" that is the hyphen, which
    // earns 2. In "10th" it is the "t", which earns nothing, and a word of digits alone has no
    // such character.
    const auto ending =
        std::ranges::find_if(word, [](const CLetter& letter) { return !letter.Offers(DigitCharacters()); });
    return ending != word.end() && ending->Offers(u'-') ? 2 : 0;
}

// One foreign word is likelier than a word of two alphabets.
int ForeignWordOverDualLang(const CRuleScope& scope, const Record& word, const Record& other)
{
    if (!word.variant->model->Is(ModelClass::Word) || !other.variant->model->Is(ModelClass::DualLangWord))
        return 0;
    const int bonus = LanguageBonus(scope, word);
    // Added to the bonus itself, the answer makes 2 whatever the bonus was: a bonus of -3 gives 5
    // here. With no bonus there is nothing to offset, and the rule stays silent.
    return bonus == 0 ? 0 : 2 - bonus;
}

// True only when the apostrophe is the single mark before the word and can be read as nothing
// else. The word start of 1 also ensures that there is a first letter to look at.
bool HasOddLeadingApostrophe(const CContextVariant& variant)
{
    return variant.Has(ReadingFlag::BadLeadingPunctuation) && variant.wordStart == 1
           && variant.letters.front().IsOnly(u'\'');
}

// The mirror of the leading case: exactly one trailing mark, with the apostrophe as its only
// reading.
bool HasOddTrailingApostrophe(const CContextVariant& variant)
{
    return variant.Has(ReadingFlag::BadTrailingPunctuation) && variant.Trailing().size() == 1
           && variant.letters.back().IsOnly(u'\'');
}

// Gives back the penalty for odd punctuation where the cell really is an apostrophe.
int ClearApostrophe(const CRuleScope&, const Record& record, const Record& otherRecord)
{
    const CContextVariant& quoted = *record.variant;
    const CContextVariant& other = *otherRecord.variant;
    const bool leads = HasOddLeadingApostrophe(quoted);
    const bool trails = HasOddTrailingApostrophe(quoted);
    if (quoted.model->Is(ModelClass::UnmodelWord))
        return 0;
    // Normally the best grapheme of the cell must be the apostrophe. With odd apostrophes on both
    // sides of the word, a plain stick is accepted too, because the pair supports itself as
    // quotation marks.
    const auto isApostrophe = [&](const CImageRecognizer& cell) {
        return cell.TopGrapheme() == "'"_grid || (leads && trails && "| l"_grids.Has(cell.TopGrapheme()));
    };
    int refund = 0;
    // A refund is due only where the rival lacks the same odd mark, since otherwise both sides
    // carry the penalty alike.
    if (leads && !HasOddLeadingApostrophe(other)) {
        const CImageRecognizer& rival = *other.letters.front().cell;
        const bool isSwallowed =
            rival.Has(CellFlag::HasInnerGap) && "T V"_grids.Has(rival.TopGrapheme()) && !LeavesOutInk(rival);
        // On the same cell the shape must be an apostrophe. On a different cell the rival must
        // have swallowed the mark into a gapped "T" or "V" that leaves out no ink. Each side of
        // the word is worth 5, so a word quoted at both ends can get back 10.
        refund += 5 * (&rival == quoted.letters.front().cell ? isApostrophe(rival) : isSwallowed);
    }
    // At the end of the word only the same cell counts; there is no counterpart to the swallowed
    // mark.
    if (trails && !HasOddTrailingApostrophe(other))
        refund +=
            5 * (other.letters.back().cell == quoted.letters.back().cell && isApostrophe(*other.letters.back().cell));
    return refund;
}

int ThaiContextPredictedCompare(const CRuleScope& scope, const Record& a, const Record& b)
{
    // The preference for Thai is used only when the fragment is glued to a neighbour on at least
    // one side.
    if (!scope.fragment.Start().isGlued && !scope.fragment.End().isGlued)
        return 0;
    return 6 * (a.variant->model->ReadsThaiWords() - b.variant->model->ReadsThaiWords());
}

// ". . , ." is a row of dots.
int PunctSequenceCompare(const CRuleScope&, const Record& a, const Record& b)
{
    const auto isLoneMark = [](const Record* record) {
        return record != nullptr && record->variant->LetterCount() == 1
               && record->variant->model->Is(ModelClass::PunctString);
    };
    // The links are checked for null here because the step below reads the linked variants
    // directly. All four readings must be single punctuation marks, or there is no row to judge.
    if (!isLoneMark(a.link) || !isLoneMark(b.link) || !isLoneMark(&a) || !isLoneMark(&b))
        return 0;
    const auto breaksRow = [](const Record& record) {
        const char16_t own = record.variant->GetSingleCharacter(0);
        const char16_t next = record.link->variant->GetSingleCharacter(0);
        return own != next && record.variant->model->HasIdentifierLanguage()
               && (IsFillerCompanion(own, next) || IsFillerCompanion(next, own));
    };
    // The order is turned round because breaking the row is a fault: if only the second reading
    // breaks it, the first gains a point.
    return breaksRow(b) - breaksRow(a);
}

// The cell shows the accent of `accented`, and `plain` gets by only without it.
bool IsAccentReal(const CRuleScope& scope, const CContextVariant& accented, const CContextVariant& plain, int index)
{
    const CLetter& marked = accented.letters[index];
    const CLetter& bare = plain.letters[index];
    const GridId top = marked.cell->TopGrapheme();
    // With one cell for both readings, its best grapheme must translate properly to the accented
    // character and not to the bare one. If it suits both, the accent proves nothing.
    if (marked.cell == bare.cell) {
        const CTranslationTable& table = scope.analyzer.TranslationTable();
        return IsProperTranslation(table, top, marked.Character(), accented.IsSmallCaps())
               && !IsProperTranslation(table, top, bare.Character(), plain.IsSmallCaps());
    }
    // With two cells, they must span the same stretch of the line, and the bare one must be a
    // reshaped cell of lower quality whose best grapheme is the accented one without its accent.
    return marked.cell->Source() == bare.cell->Source() && marked.cell->Target() == bare.cell->Target()
           && bare.cell->Has(CellFlag::Reshaped) && bare.cell->TopQuality() < marked.cell->TopQuality()
           && GetGridAccentTable().GetBase(top) == bare.cell->TopGrapheme();
}

// "café" stays French on an English line.
int ForeignDiacritics(const CRuleScope& scope, const Record& record, const Record& otherRecord)
{
    const CContextVariant& accented = *record.variant;
    const CContextVariant& plain = *otherRecord.variant;
    const CBaseLanguage* foreign = accented.model->SingleLanguage();
    const CBaseLanguage* native = plain.model->SingleLanguage();
    const auto isPlainWord = [](const CContextVariant& variant) {
        return variant.model->Is(ModelClass::Word) && variant.Has(ReadingFlag::AllFirstVariants)
               && !variant.HasAmbiguousLetter();
    };
    // Two missing languages are equal and so end here as well. Equal letter counts are needed
    // because the loop below compares the readings index by index.
    if (foreign == native || foreign == nullptr || native == nullptr || foreign->writingSystem != native->writingSystem
        || accented.LetterCount() != plain.LetterCount() || !isPlainWord(accented) || !isPlainWord(plain))
        return 0;
    bool differs = false;
    for (int i = 0; i < accented.LetterCount(); i = accented.NextGroup(i)) {
        const char16_t c = accented.GetSingleCharacter(i);
        if (c == plain.GetSingleCharacter(i))
            continue;
        // One difference that is not a real accent spoils the whole claim, whatever the other
        // letters show. In "café" against "cafe" only the last place differs; "e" is the base of
        // "é", so the cell decides.
        if (GetLetterAccentTable().GetBase(c) != plain.GetSingleCharacter(i)
            || !IsAccentReal(scope, accented, plain, i))
            return 0;
        differs = true;
    }
    // The award is the same for one accent or several, and identical spellings get nothing.
    return differs ? 6 : 0;
}

int SmallCapsCompare(const CRuleScope& scope, const Record& a, const Record& b)
{
    // One point goes to the reading that agrees with the text to the left about small capitals.
    // When both agree or both differ, the result is zero.
    const bool expected = scope.leftContext.isSmallCaps;
    return (a.variant->IsSmallCaps() == expected) - (b.variant->IsSmallCaps() == expected);
}

int RomanOverNumber(const CRuleScope& scope, const Record& roman, const Record& other)
{
    if (!roman.variant->model->Is(ModelClass::RomanNumber))
        return 0;
    // Against a plain number the line decides: a numeric line turns the point against the Roman
    // reading. Against a number with a prefix or suffix, the Roman one gets its point on any line.
    if (IsNumberWord(*other.variant))
        return scope.IsNumericLine() ? -1 : 1;
    return other.variant->model->IsAny({ ModelClass::NumberPlusSuffix, ModelClass::PrefixPlusNumber });
}

} // namespace

int RomanNumbersCompare(const CRuleScope& scope, const Record& a, const Record& b)
{
    return BothWays<RomanOverNumber>(scope, a, b);
}

int RightLangCompare(const CRuleScope& scope, const Record& a, const Record& b)
{
    // Both contexts must exist before the next step, which reads their language without a test of
    // its own. A language of zero on either side also leaves nothing to compare with.
    if (scope.IsListingLine() || !a.context || !b.context || a.context->language == 0 || b.context->language == 0)
        return 0;
    return 3 * (IsForeignOneLetterWord(b) - IsForeignOneLetterWord(a));
}

std::span<const PairRule> LanguageCompares()
{
    // Rules that judge one reading against its rival are wrapped in BothWays, while those that
    // already weigh both sides stand bare. A one-sided rule added without the wrapper would
    // examine the readings in one order only.
    static constexpr PairRule Table[] = {
        SpellingCompare,
        SpellWordAttributesCompare,
        RomanNumbersCompare,
        RightLangCompare,
        BothWays<SubstitutedExclamation>,
        BothWays<SuffixOverLangDigitWord>,
        BothWays<ForeignWordOverDualLang>,
        BothWays<ClearApostrophe>,
        BothWays<ForeignDiacritics>,
        ThaiContextPredictedCompare,
        PunctSequenceCompare,
        SmallCapsCompare,
    };
    return Table;
}

} // namespace Kestrel::Rules

/*
 * Repairs marks around words by rewriting the alternatives of single letters in the best reading.
 * FillPunctuationRuns evens out rows of fillers. CorrectPunctuation first fixes the separators of
 * dollar amounts, then weighs the closing full stop or comma against the next word, or sets flags
 * at the end of a line. The two swaps rest on opposite evidence: a small letter after a sentence's
 * full stop asks for a comma, a capitalized common word after a doubtful comma asks for a full
 * stop.
 */
#include "Context/Corrections/PunctuationCorrection.h"

#include "Context/Analyzer/BaseLanguage.h"
#include "Context/Models/CharacterSets.h"
#include "Context/Models/Model.h"
#include "Context/Variants/LetterCaseSets.h"
#include "Graphemes/Accents/LetterAccentTable.h"
#include "Graphemes/Languages/CharacterTools.h"
#include "Platform/Morphology/Engine.h"

namespace Kestrel {

namespace {

// A mark that comes in rows, with the marks it may be misread as. The relation is not symmetric:
// the entry for '.' lists '-', but the one for '-' does not list '.'.
struct CFiller {
    char16_t character;
    std::u16string_view companions;
};

// Stands for every bullet in the companion lists; IsCompanion maps the others to it before
// searching.
constexpr char16_t AnyBullet = u'•';
constexpr CFiller Fillers[] = {
    { u'.', u",«»•„-" }, { u'-', u"—-\"•" }, { u'—', u"-_\"•" }, { u'_', u"-—.," }, { u'*', u"«»•" }, { u'=', u"" },
};

bool IsCompanion(const CFiller& filler, char16_t c)
{
    return filler.companions.find(BulletCharacters().Has(c) ? AnyBullet : c) != std::u16string_view::npos;
}

// Makes a row of marks that is nearly all one filler entirely so.
bool FillRange(std::span<CLetter> marks)
{
    constexpr size_t ShortestRow = 5;
    // A line break at the end is no part of the row and must survive the filling.
    if (!marks.empty() && marks.back().Offers(Unicode::NewLineSymbol))
        marks = marks.first(marks.size() - 1);
    if (marks.size() < ShortestRow)
        return false;
    for (const CFiller& filler : Fillers) {
        const auto fits = [&](const CLetter& mark) {
            return mark.IsOnly(filler.character) || IsCompanion(filler, mark.Character());
        };
        // Integer division sets the limit: of 5 marks more than 4 must be the filler, so no odd
        // one is allowed; of 6 one may differ, and of 10 also just one. A single mark that is
        // neither filler nor companion rules the filler out.
        if (std::ranges::all_of(marks, fits)
            && std::ranges::count(marks, filler.character, &CLetter::Character) > std::ssize(marks) * 8 / 10) {
            for (CLetter& mark : marks)
                mark.alternatives = filler.character;
            return true;
        }
    }
    return false;
}

const Vsk::CUnicodeSet& Capitals()
{
    return LetterCaseSet(CaseMask::UpperOrTitle);
}

// One capital among the alternatives of any letter is enough to fail, and so is a possible digit
// at the start of the word proper.
bool IsLowercaseWord(const CContextVariant& word)
{
    return AnyOffers(word.letters, LettersSets::LowercaseLetters()) && !AnyOffers(word.letters, Capitals())
           && !word.Word().front().Offers(DigitCharacters());
}

// Looks at the first letter of the whole reading, so a word behind an opening quote does not pass.
bool IsCapitalizedWord(const CContextVariant& word)
{
    return word.LetterCount() >= 2 && word.letters[0].IsConfinedTo(Capitals())
           && !AnyOffers(word.Letters(1, word.wordEnd), Capitals());
}

// Under an accent, nothing tells a capital I from a small one.
bool HasTellingInitial(const CContextVariant& word)
{
    const char16_t initial = word.Word().front().Character();
    return initial == u'I' || initial == u'i'
           || (initial != "_i:"_symbol && !"I i. _I"_symbols.Has(GetLetterAccentTable().GetBase(initial)));
}

bool HasMorphology(LanguageId language)
{
    // Fetched once, on the first call, and kept for the life of the program.
    static const std::vector<LanguageId> languages = Morphology::GetMorphologyLanguages();
    return std::ranges::count(languages, language) > 0;
}

// A short word before a full stop may be an abbreviation, all the more before another like it.
bool IsTooLongForAbbreviation(const CContextFragment& fragment, const CContextVariant* next)
{
    const CContextVariant& word = fragment.Best();
    // The limit is 2 letters for part of a broken word, otherwise 3 with morphology and 4 without,
    // plus one before a short word that also ends in a full stop. With morphology, "etc." may thus
    // be an abbreviation, while a word of four letters needs such a neighbour.
    int longestAbbreviation = 2;
    if (!fragment.flags.Has(WordFlag::PartOfBrokenWord)) {
        longestAbbreviation = HasMorphology(word.model->GetLanguageId()) ? 3 : 4;
        longestAbbreviation += next != nullptr && next->letters.back().IsOnly(u'.') && next->WordLength() <= 4;
    }
    int length = 0;
    // Counts back from the end, and stops at a separator or a compound joint, so only the last
    // part of a compound is measured.
    for (int i = word.wordEnd - 1; i >= word.wordStart && !word.letters[i].Offers(CharacterSets::Separators()); --i) {
        ++length;
        if (word.letters[i].flags.Has(LetterFlag::CompoundJointBefore))
            break;
    }
    return length > longestAbbreviation;
}

// A full stop that can only end a sentence.
bool IsSentenceDot(const CContextFragment& fragment, const CContextVariant* next)
{
    const CContextVariant& word = fragment.Best();
    const int count = word.LetterCount();
    if (!word.letters.back().IsOnly(u'.') || word.model->Is(ModelClass::PunctString)
        || word.flags.HasAll({ ReadingFlag::DictionaryWord, ReadingFlag::Abbreviation }))
        return false;
    // The length matters only when the full stop directly follows a letter and is the sole
    // trailing mark.
    if (word.Trailing().size() == 1 && word.Word().back().Offers(LettersSets::Letters())
        && !IsTooLongForAbbreviation(fragment, next))
        return false;
    const bool isEllipsis = count > 2 && AllOffer(word.Letters(count - 3, count), u'.');
    return !isEllipsis && (word.IsRegularWord() || word.model->Is(ModelClass::PhoneNumber));
}

bool IsDoubtfulComma(const CContextVariant& word)
{
    const CLetter& last = word.letters.back();
    return last.IsOnly(u',') && !last.cell->Has(CellFlag::CertainComma) && IsLowercaseWord(word);
}

// A sentence does not start with a small letter.
bool IsDotAComma(const CContextFragment& fragment, const CContextVariant& next)
{
    // Passing the next word on lets a second short word with a full stop raise the limit for
    // abbreviations.
    if (!IsSentenceDot(fragment, &next) || next.model->Is(ModelClass::UnmodelWord) || !IsLowercaseWord(next)
        || !HasTellingInitial(next))
        return false;
    const CLetter& initial = next.Word().front();
    const CRect& dot = fragment.Best().letters.back().cell->Box();
    const CRect& following = next.letters.front().cell->Box();
    const bool startsWithDots = next.LetterCount() >= 2 && AllOffer(next.Letters(0, 2), u'.');
    // With an x-height of 20, a gap above 60 keeps the full stop. An empty box gives no distance
    // and does not count as far.
    const bool isFarAway =
        !dot.IsEmpty() && !following.IsEmpty() && following.left - dot.right > 3 * fragment.XHeight();
    return !startsWithDots && !isFarAway && !(initial.grapheme == "I"_grid && initial.IsOnly(u'l'));
}

// A common word has a capital only at the start of a sentence.
bool IsCommaADot(const CContextVariant& word, const CContextVariant& next)
{
    constexpr int MinCapitalQuality = 40;
    // "J." passes as a capitalized word, since its full stop counts as the second letter, but an
    // initial may well follow a comma.
    const bool isInitial = next.LetterCount() == 2 && next.wordEnd == 1 && next.letters[1].IsOnly(u'.');
    return IsDoubtfulComma(word) && next.model->Is(ModelClass::Word) && next.IsRegularWord()
           && !next.Has(ReadingFlag::MarkedDictionaryWord) && IsCapitalizedWord(next)
           && next.letters[0].Quality() >= MinCapitalQuality && !isInitial && HasTellingInitial(next);
}

bool IsInEnglishText(const CContextFragment& word)
{
    // Also true when no recent languages are known, as the range is then empty.
    return std::ranges::all_of(
        word.LeftContext().recentLanguages, [](LanguageId id) { return EnglishLanguages().Has(id); });
}

// In "$1.234.56" the marks before groups of three digits are commas.
void FixDollarSeparators(CContextFragment& word)
{
    CContextVariant& amount = word.Best();
    if (!amount.model->IsAny({ ModelClass::Number, ModelClass::PrefixPlusNumber })
        || word.flags.Has(WordFlag::PartOfBrokenWord) || !amount.model->HasIdentifierLanguage()
        || !IsInEnglishText(word))
        return;
    const std::u16string text = amount.Text();
    // Gives the index just past the digits that begin at `from`, or the length of the text when
    // they reach its end.
    const auto groupEnd = [&](size_t from) {
        return std::min(text.find_first_not_of(u"0123456789", from), text.size());
    };
    const auto isSeparator = [&](size_t index) {
        return index < text.size() && (text[index] == u',' || text[index] == u'.');
    };
    const size_t start = text.find_first_of(u"0123456789");
    // A missing '$' gives npos, which is greater than `start`, so this also rejects amounts
    // without one.
    if (start == text.npos || text.find(u'$') > start || groupEnd(start) - start > 3)
        return;

    const size_t first = groupEnd(start);
    size_t mark = first;
    // In "$1.234.56" `first` is 2; the digits after it end at 6, so `mark` moves to 6. The next
    // group ends at 9, not 10, and the loop stops. Only the mark at 2 becomes a comma, giving
    // "$1,234.56".
    while (isSeparator(mark) && groupEnd(mark + 1) == mark + 4)
        mark += 4;
    // What is left may be the cents, and a mark that ends the sentence.
    if (const size_t rest = groupEnd(mark + 1);
        isSeparator(mark) && isSeparator(rest) && (rest != mark + 3 || isSeparator(groupEnd(rest + 1))))
        return;
    // Indices into the text serve as indices into the letters, which holds only while every letter
    // has one character.
    for (size_t i = first; i < mark; i += 4)
        amount.letters[i].alternatives = u',';
}

} // namespace

void CorrectPunctuation(CContextFragment& word, const CContextFragment* next)
{
    CContextVariant& best = word.Best();
    if (best.letters.back().Chosen().Has(VariantFlag::TextLayer))
        return;
    // Comes before the test for trailing marks, because an amount may have none.
    FixDollarSeparators(word);
    if (best.Trailing().empty() || !best.model->HasIdentifierLanguage())
        return;
    if (next == nullptr) {
        best.flags.Set(ReadingFlag::LineEndSentence, IsSentenceDot(word, nullptr));
        best.flags.Set(ReadingFlag::LineEndComma, IsDoubtfulComma(best));
    } else if (IsDotAComma(word, next->Best())) {
        best.letters.back().alternatives = u',';
    } else if (IsCommaADot(best, next->Best())) {
        best.letters.back().alternatives = u'.';
    }
}

void FillPunctuationRuns(CContextVariant& variant)
{
    if (!variant.model->HasIdentifierLanguage())
        return;
    // Around a word, the leading and trailing marks are separate rows, each needing the full
    // length by itself. A reading of marks alone is taken whole, and a filled row then counts as a
    // dictionary word.
    if (!variant.model->Is(ModelClass::PunctString)) {
        FillRange(variant.Letters(0, variant.wordStart));
        FillRange(variant.Letters(variant.wordEnd, variant.LetterCount()));
    } else if (FillRange(variant.letters)) {
        variant.flags.Set(ReadingFlag::DictionaryWord);
    }
}

bool IsFillerCompanion(char16_t filler, char16_t c)
{
    const auto entry = std::ranges::find(Fillers, filler, &CFiller::character);
    return entry != std::end(Fillers) && IsCompanion(*entry, c);
}

} // namespace Kestrel

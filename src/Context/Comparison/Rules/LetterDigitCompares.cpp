// Choices between letters and the digits that look like them.
#include "Context/Comparison/Rules/Rules.h"

#include "Context/Models/Model.h"
#include "Context/Variants/LetterCaseSets.h"
#include "Graphemes/Accents/LetterAccentTable.h"
#include "Graphemes/Languages/CharacterTools.h"

#include <cmath>

namespace Kestrel::Rules {

namespace {

using LettersSets::Letters;
using Record = CComparisonRecord;

// Only 0, 1, 3 and 6 have look-alikes here. For any other digit the answer is false, and
// LoneLetterOverDigit then has no opinion.
bool LooksLike(const CLetter& letter, char16_t digit)
{
    switch (digit) {
    case u'0':
        return letter.Offers("O o _О _о Omicron omicron"_symbols);
    case u'3':
        return letter.Offers("_З _з"_symbols);
    case u'6':
        return letter.Offers(u'б');
    case u'1':
        // Accents are stripped before the comparison with "I", so an "Í" can pass for a 1 as well.
        return std::ranges::any_of(letter.alternatives, [](char16_t c) {
            return c == u'l' || "I _I"_symbols.Has(GetLetterAccentTable().GetBase(c));
        });
    default:
        return false;
    }
}

// The places where a lone dictionary letter is more likely a number: in tables, as "1)", before a capital.
int LoneWordDoubts(const CRuleScope& scope, const Record& record)
{
    // Relies on the caller having made sure that the word has exactly one letter. The doubts add
    // up, and a larger sum speaks more strongly for the number.
    const CContextVariant& variant = *record.variant;
    const CLetter& letter = variant.Word().front();
    // An "O" this wide is hardly a zero, so it is exempt from the doubts about list markers and
    // capitals, but not from the one about numeric lines.
    const bool isRoundO = letter.grapheme == "O"_grid && letter.Aspect() > 0.75;
    const bool opensSentence = scope.fragment.FollowsFullStop();
    const bool mayBeWord = opensSentence || scope.leftContext.isLatinLanguage;

    const bool isListMarker = !variant.Trailing().empty() && variant.Trailing().front().Offers(". ) ] br : ;"_symbols);
    // A numeric line and a list marker share one doubt of 3 and do not add up to 6. For a wide "O"
    // only the numeric line counts.
    int doubts = scope.IsNumericLine() || (isListMarker && !isRoundO) ? 3 : 0;
    if (record.link != nullptr && AnyOffers(record.link->variant->letters, LettersSets::UppercaseLetters())
        && !AnyOffers(variant.Leading(), R"(" << „)"_symbols) && letter.Offers("_I _З _О"_symbols) && !mayBeWord
        && !isRoundO)
        doubts += 3;
    // After a full stop this letter earns 2, and 2 more when a mark stands before it in the
    // reading, so an opening bracket at the start of a sentence makes 4.
    if (letter.Offers(u'б'))
        doubts += 2 * opensSentence + 2 * (variant.wordStart > 0);
    // In a listing, a small letter with no marks around it is doubted, unless a sentence opens
    // here or the text to the left is Latin.
    if (scope.IsListingLine() && variant.LetterCount() == 1 && letter.Offers(LetterCaseSet(CaseMask::LowerOrTitle))
        && !mayBeWord)
        doubts += 3;
    return doubts;
}

int LoneLetterOverDigit(const CRuleScope& scope, const Record& record, const Record& numberRecord)
{
    const CContextVariant& word = *record.variant;
    const CContextVariant& number = *numberRecord.variant;
    // Both words must be one character at the same position. The figure must also be unambiguous,
    // because its single character is looked up next.
    if (word.WordLength() != 1 || number.WordLength() != 1 || word.wordStart != number.wordStart
        || !number.model->Is(ModelClass::Number) || number.Word().front().IsAmbiguous())
        return 0;
    const CLetter& letter = word.Word().front();
    if (!LooksLike(letter, number.Word().front().Character()) || !word.model->HasIdentifierLanguage())
        return 0;
    const bool isTooWideForZero = !scope.IsNumericLine() && letter.grapheme == "O"_grid && letter.Aspect() > 0.875;
    // An "O" of aspect 0.9 before ")" outside a numeric line has no doubts from the marker and
    // scores 3. A dictionary "O" of aspect 0.7 in the same place takes the marker's 3 doubts and
    // scores -3.
    return 3 * isTooWideForZero - (word.IsDictionaryWord() ? LoneWordDoubts(scope, record) : 0);
}

// In a field of figures, "12B4" is a number.
int NumberOverAbbreviation(const CRuleScope& scope, const Record& number, const Record& other)
{
    if (!scope.lineFlags.Has(TextType::RuledText) || !number.variant->model->Is(ModelClass::Number)
        || !other.variant->model->Is(ModelClass::Abbreviations))
        return 0;
    const std::span<const CLetter> word = other.variant->Word();
    const int digits = std::ranges::count_if(
        word, [](const CLetter& letter) { return letter.IsConfinedTo(DigitCharacters()); });
    const int letters =
        std::ranges::count_if(word, [](const CLetter& letter) { return letter.IsConfinedTo(Letters()); });
    // Figures must outnumber letters, with at most one character that is neither. "12B4" has 3
    // against 1 and earns 4; "1B" is a tie and earns nothing.
    return digits > letters && std::ssize(word) - digits - letters <= 1 ? 4 * letters : 0;
}

// Within a tenth on either side, limits excluded. For a usual width of zero nothing is near.
bool IsNear(double aspect, double usual)
{
    return 0.9 * usual < aspect && aspect < 1.1 * usual;
}

// A zero is as wide as the other digits of its word, and an "O" is wider.
int AgreementWithDigitWidth(const CContextVariant& variant)
{
    // The mean is taken over 2 to 9. The "1" is left out, as are the zeros, which are the very
    // thing to be judged.
    CRunningMean digit;
    for (const CLetter& letter : variant.letters)
        if ("2 3 4 5 6 7 8 9"_grids.Has(letter.grapheme))
            digit.Add(letter.Aspect());
    const int agreeing = std::ranges::count_if(variant.letters, [&](const CLetter& letter) {
        if (letter.grapheme != "O"_grid || letter.IsConfinedTo(LettersSets::LowercaseLetters()))
            return false;
        // With a mean of 0.6, a zero of 0.62 agrees and so does a letter of 0.75, which is above
        // 0.72. The letter needs at least two figures to be measured against.
        return letter.Offers(u'0') ? IsNear(letter.Aspect(), digit.mean)
                                   : digit.count >= 2 && letter.Aspect() > 1.2 * digit.mean;
    });
    // More figures make the mean more telling: up to five count once, six count twice.
    return agreeing * std::max(digit.count / 3, 1);
}

// The zeros that end "1,000" or "5.00".
int CountClosingZeros(const CContextVariant& variant)
{
    int zeros = 0;
    bool hasNumber = false;
    bool isAfterSeparator = false;
    for (const CLetter& letter : variant.letters) {
        // The separator state is left alone after a zero, so a run goes on: "1,000" gives 3. "100"
        // gives none, because its zeros follow no separator.
        if (letter.IsOnly(u'0') && IsOnLine(letter) && isAfterSeparator && hasNumber) {
            ++zeros;
            continue;
        }
        // Anything but a zero in such a run starts the count afresh, so "5.07" ends with none.
        zeros = 0;
        isAfterSeparator = "- ' , ."_grids.Has(letter.grapheme);
        hasNumber |= !isAfterSeparator;
    }
    return zeros;
}

// For an "O" among nothing but digits, and for a zero among nothing but letters.
int OddOneOutPenalty(const CContextVariant& variant)
{
    int capitalOs = 0;
    int letters = 0;
    int zeros = 0;
    int digits = 0;
    for (const CLetter& letter : variant.letters)
        if (IsOnLine(letter) && letter.Offers(Letters()))
            ++(letter.grapheme == "O"_grid && letter.IsConfinedTo(LettersSets::UppercaseLetters()) ? capitalOs
                                                                                                   : letters);
        else if (IsOnLine(letter) && letter.Offers(DigitCharacters()))
            ++(letter.Offers(u'0') ? zeros : digits);
    // In "12O4" one capital among three figures costs 1, and the price grows to 2 with eight
    // figures. Fewer than two figures are too little company to judge by.
    if (zeros == 0)
        return capitalOs > 0 && letters == 0 && digits >= 2 ? std::max(digits / 4, 1) : 0;
    // The same scale holds for a zero among letters. A reading with both zeros and capital "O" is
    // not penalized at all.
    return capitalOs == 0 && digits == 0 && letters >= 2 ? std::max(letters / 4, 1) : 0;
}

// How much the proportion speaks for a zero in a text that has shown only the letter so far.
int EvidenceAgainstLetter(double aspect, double letter, bool hasOtherEvidence)
{
    constexpr double WidestLikelyZero = 0.7;
    // For a known letter width of 0.9, an aspect of 0.85 gives -2 and one of 1.1 gives -1. An
    // aspect of 0.75 gives 1, but 0 once there is other evidence, since it is still wide for a
    // zero.
    if (IsNear(aspect, letter))
        return -2;
    if (aspect > letter)
        return -1;
    return hasOtherEvidence && aspect > WidestLikelyZero ? 0 : 1;
}

// How much the proportion speaks for the reading, by the zeros and the letters "O" of the text so far.
int ProportionEvidence(const CLetterShapes& shapes, double aspect, bool isReadAsZero, bool hasOtherEvidence)
{
    constexpr int WellKnown = 5;
    const double zero = shapes.zeroAspect.mean;
    // The letter's width is kept relative to the word, so it is multiplied by the word's mean to
    // be comparable with the zero's.
    const double letter = shapes.relativeOAspect.mean * shapes.wordAspect.mean;
    const int sign = isReadAsZero ? 1 : -1;
    if (shapes.zeroAspect.count == 0) {
        if (shapes.relativeOAspect.count == 0)
            return 0;
        return sign * EvidenceAgainstLetter(aspect, letter, hasOtherEvidence);
    }
    // Only zeros have been seen: a near match is worth 2, a narrower shape still 1, and a wider
    // one speaks for the letter.
    if (shapes.relativeOAspect.count == 0)
        return sign * (IsNear(aspect, zero) ? 2 : aspect > zero ? -1 : 1);
    // When the text's zeros are nearly as wide as its letters, proportion cannot tell them apart.
    if (zero >= 0.9 * letter)
        return 0;

    const double own = isReadAsZero ? zero : letter;
    const double other = isReadAsZero ? letter : zero;
    const bool fits = std::abs(aspect - own) < std::abs(aspect - other);
    int strength = 1;
    // With zero at 0.6 and letter at 0.9, an aspect of 0.62 is worth 2, or 4 once five of each
    // have been seen. At 0.72 it is nearer the zero but not near it, and is worth 1.
    if (zero < 0.8 * letter && IsNear(aspect, fits ? own : other))
        strength = std::min(shapes.zeroAspect.count, shapes.relativeOAspect.count) >= WellKnown ? 4 : 2;
    return fits ? strength : -strength;
}

int CompareRoundCells(const CRuleScope& scope, const CContextVariant& a, const CContextVariant& b,
                      bool hasOtherEvidence)
{
    using Unicode::SymbolCase;
    int sum = 0;
    for (int i = 0; i < a.LetterCount(); ++i) {
        const CLetter& letter = a.letters[i];
        // A place counts only where both readings take the same box; otherwise they are not two
        // names for one shape. The caller has checked that the letter counts are equal, so one
        // index serves both.
        if (letter.grapheme != "O"_grid || !IsOnLine(letter) || letter.cell->Box() != b.letters[i].cell->Box())
            continue;
        const SymbolCase own = Unicode::GetSymbolCase(letter.Character());
        const SymbolCase other = Unicode::GetSymbolCase(b.GetSingleCharacter(i));
        // Places where either side is a small letter are passed over, because the proportions on
        // record are no measure for them.
        if (own != other && own != SymbolCase::Lower && other != SymbolCase::Lower)
            sum += ProportionEvidence(scope.leftContext.shapes, letter.Aspect(), letter.Offers(u'0'), hasOtherEvidence);
    }
    return sum;
}

int OLetterDigitCompare(const CRuleScope& scope, const Record& first, const Record& second)
{
    const CContextVariant& a = *first.variant;
    const CContextVariant& b = *second.variant;
    if (a.LetterCount() != b.LetterCount() || a.HasAmbiguousLetter() || b.HasAmbiguousLetter())
        return 0;
    // The first kind of evidence that tells the readings apart decides alone, and width comes
    // first. It is not consulted in fixed-pitch or printer text.
    if (!scope.lineFlags.HasAny({ TextType::FixedPitch, TextType::Printer })) {
        if (const int byWidth = AgreementWithDigitWidth(a) - AgreementWithDigitWidth(b))
            return byWidth;
    }
    if (const int byZeros = CountClosingZeros(a) - CountClosingZeros(b))
        return byZeros;
    // A penalty on the first reading hides any on the second. Without one, the second's penalty
    // counts in favour of the first.
    const int byCompany = OddOneOutPenalty(a) != 0 ? -OddOneOutPenalty(a) : OddOneOutPenalty(b);
    // Proportions are added last and told whether the company of the cell has already spoken. In
    // ruled text they are left out.
    return byCompany + (scope.lineFlags.Has(TextType::RuledText) ? 0 : CompareRoundCells(scope, a, b, byCompany != 0));
}

bool IsMostlyLetters(const CContextVariant& variant)
{
    // Exactly half is still allowed: "AB12" passes, "A12" does not.
    return !variant.HasAmbiguousLetter()
           && 2
                      * std::ranges::count_if(
                          variant.Word(), [](const CLetter& letter) { return letter.Offers(DigitCharacters()); })
                  <= variant.WordLength();
}

} // namespace

// The names in a program listing are letters with a few digits at the end.
int ListingLetterDigitCompare(const CRuleScope& scope, const Record& first, const Record& second)
{
    constexpr int LongestNumber = 4;
    const CContextVariant& a = *first.variant;
    const CContextVariant& b = *second.variant;
    if (!scope.IsListingLine() || a.LetterCount() != b.LetterCount() || !IsMostlyLetters(a) || !IsMostlyLetters(b))
        return 0;
    int sum = 0;
    std::optional<int> last;
    bool isInEnding = true;
    for (int i = a.LetterCount() - 1; i >= 0; --i) {
        // Marks such as an underscore take no part, even when only one of the readings has a mark
        // here.
        if (!a.letters[i].Offers(LettersAndDigits()) || !b.letters[i].Offers(LettersAndDigits()))
            continue;
        last = last.value_or(i);
        // This is 1 when only the first reading can be a digit here, -1 when only the second can,
        // and 0 when they agree. Inside the ending it is added as it is, and before the ending
        // with its sign turned.
        const int onlyAHasDigit = a.letters[i].Offers(DigitCharacters()) - b.letters[i].Offers(DigitCharacters());
        const bool continuesEnding = onlyAHasDigit != 0 && *last - i <= LongestNumber;
        // The character before the ending counts for neither side.
        if (std::exchange(isInEnding, isInEnding && continuesEnding) == isInEnding)
            sum += isInEnding ? onlyAHasDigit : -onlyAHasDigit;
    }
    return sum;
}

std::span<const PairRule> LetterDigitCompares()
{
    // The listing rule is not in this table, so whoever wants it has to call it by name.
    static constexpr PairRule Table[] = { BothWays<LoneLetterOverDigit>, BothWays<NumberOverAbbreviation>,
                                          OLetterDigitCompare };
    return Table;
}

} // namespace Kestrel::Rules

#include "Text/TypographyRules.h"

#include <unicode/uchar.h>

#include <algorithm>
#include <limits>

namespace Kestrel {
namespace {

// Before a letter, in heights of the small ones.
constexpr double NarrowestSpaceAfterMark = 0.33;

bool IsQuote(const CTextCharacter& mark)
{
    return mark.character == u'"' || mark.character == u'\'';
}

bool IsOperator(const CTextCharacter& sign)
{
    return IsAmong(sign.character, u"=+<>×·");
}

// Older books set a thin space inside quotation marks. A straight mark does not show which way it faces, so it goes
// with the word that is clearly nearer.
void AttachLoneQuotes(CWords& words, int xHeight)
{
    for (auto word = words.begin(); word != words.end(); ++word) {
        if (!std::ranges::all_of(CharactersOf(*word), IsQuote))
            continue;
        const int before = GetGapBefore(words, word, xHeight);
        const int after = GetGapBefore(words, std::next(word), xHeight);
        if (3 * after < 2 * before)
            SetSpaceAfter(*word, false);
        else if (3 * before < 2 * after)
            SetSpaceAfter(*std::prev(word), false);
    }
}

bool BeginsSentence(const CRecognizerTextWord& word)
{
    return word.Best().flags.Has(TextWordFlag::InDictionary) && word.Best().coreLength > 1
           && u_isupper(word.Best().characters.front().character);
}

// The library draws formulas together, as in "x = 1", and numbers across a comma, as in "May 1, 1845". In "first. The"
// the arm of the T lies over the space, and in "of -5" that of the f.
void RestoreSpaces(CWords& words, int xHeight)
{
    constexpr double NarrowestSpaceAfterStop = 0.25;
    for (auto word = std::next(words.begin()); word != words.end(); ++word) {
        const CCharacters& left = CharactersOf(*std::prev(word));
        const CCharacters& right = CharactersOf(*word);
        const double gap = double(GetGapBefore(words, word, xHeight)) / xHeight;
        if ((IsOperator(left.back()) || IsOperator(right.front())) && gap >= NarrowestSpace)
            SetSpaceAfter(*std::prev(word), true);
        if (left.size() < 2 || right.size() < 2)
            continue;
        const double narrowestSpace = IsEuropeanLetter(right.front()) ? NarrowestSpaceAfterMark : NarrowestSpace;
        const bool isNegative =
            IsEuropeanLetter(left.back()) && IsAmong(right[0].character, u"-–−") && IsDigit(right[1]);
        if ((IsAmong(left.back().character, u",;") && gap >= narrowestSpace)
            || (isNegative && gap >= NarrowestSpaceAfterMark)
            || (left.back().character == u'.' && BeginsSentence(*word) && gap >= NarrowestSpaceAfterStop))
            SetSpaceAfter(*std::prev(word), true);
    }
}

void AddLetterGaps(const CRecognizerTextWord& word, std::vector<int>& gaps)
{
    const CCharacters& characters = word.Best().characters;
    for (size_t index = 1; index < characters.size(); ++index)
        if (IsEuropeanLetter(characters[index - 1]) && IsEuropeanLetter(characters[index]))
            gaps.push_back(GapBetween(characters[index - 1], characters[index]));
}

// The narrowest white that is no gap between letters.
double FindNarrowestSpace(const std::vector<int>& letterGaps, double leastSpace)
{
    return std::max(leastSpace, letterGaps.empty() ? 0 : 2.5 * Median(letterGaps));
}

// The first letter of a word that was drawn to the one before it, as in "Mr TAshworth"; 0 if there is none.
size_t FindGluedCapital(const CCharacters& characters, double narrowestSpace)
{
    for (size_t index = 1; index + 1 < characters.size(); ++index) {
        const CTextCharacter &before = characters[index - 1], &capital = characters[index];
        const bool startsWord = u_isupper(capital.character) && u_isalpha(before.character)
                                && (u_islower(before.character) || u_islower(characters[index + 1].character));
        if (startsWord && GapBetween(before, capital) >= narrowestSpace)
            return index;
    }
    return 0;
}

// Between two figures, or beside a 1, there may be as much white within a word.
bool MayBePartedFrom(const CTextCharacter& left, const CTextCharacter& right)
{
    if (IsOperator(left) || IsOperator(right))
        return true;
    const auto isWide = [](const CTextCharacter& sign) {
        return IsEuropeanLetter(sign) || (IsDigit(sign) && sign.character != u'1');
    };
    return isWide(left) && isWide(right) && !(IsDigit(left) && IsDigit(right));
}

// The same for any letter or figure where no dictionary knows the word, as in "ettför", "420gsugar" and "x=1".
size_t FindGluedLetter(const CRecognizerTextWord& word, int xHeight)
{
    const CCharacters& characters = word.Best().characters;
    if (word.Best().flags.HasAny({ TextWordFlag::InDictionary, TextWordFlag::FixedPitch }))
        return 0;
    std::vector<int> gaps;
    AddLetterGaps(word, gaps);
    const double narrowestSpace = FindNarrowestSpace(gaps, NarrowestSpace * xHeight);
    for (size_t index = 1; index < characters.size(); ++index)
        if (MayBePartedFrom(characters[index - 1], characters[index])
            && GapBetween(characters[index - 1], characters[index]) >= narrowestSpace)
            return index;
    return 0;
}

int GapAfter(CWords::const_iterator word)
{
    return GapBetween(word->Best().characters.back(), std::next(word)->Best().characters.front());
}

// The widest white that can belong to a point: a true space is wider. Without one there is nothing to mistake it for.
double FindWidestGap(const CWords& words)
{
    std::vector<int> spaces;
    for (auto word = words.begin(); std::next(word) != words.end(); ++word) {
        const char16_t last = word->Best().characters.back().character;
        if (!word->Best().flags.Has(TextWordFlag::Continued) && last != u'.' && last != u',')
            spaces.push_back(GapAfter(word));
    }
    return spaces.empty() ? std::numeric_limits<double>::max() : 0.7 * Median(spaces);
}

bool IsNumberWithPoint(std::u16string_view text)
{
    return text.size() > 1 && text.back() == u'.' && std::ranges::all_of(text.substr(0, text.size() - 1), IsFigure);
}

// The whole may be "-3.", "1,244." or "$50.".
bool IsAmount(std::u16string_view whole, std::u16string_view cents)
{
    return whole.size() > 1 && whole.back() == u'.' && IsFigure(whole[whole.size() - 2]) && cents.size() == 2
           && std::ranges::all_of(cents, IsFigure);
}

// As in "NT$510", where the library begins a word with the sign.
bool IsCurrencyOfCountry(std::u16string_view country, std::u16string_view amount)
{
    return country.size() <= 2 && amount.front() == u'$'
           && std::ranges::all_of(
               country, [](char16_t letter) { return letter >= u'A' && letter <= u'Z'; });
}

// Monospaced print has white beside the point of an amount or an address, as in "29. 70" and "www.example. org".
void CloseUpPoints(CWords& words, int xHeight)
{
    constexpr double WidestJoint = 0.35; // in heights of the small letters
    const double widest = FindWidestGap(words);
    // Those of a list, as in "1. 25   2. 40".
    const bool hasItems = IsNumberWithPoint(words.front().Best().Text());
    bool isInAddress = false; // of the web
    for (auto word = words.begin(); std::next(word) != words.end(); ++word) {
        const std::u16string left = word->Best().Text(), right = std::next(word)->Best().Text();
        if (word->Best().flags.Has(TextWordFlag::Continued))
            continue;
        isInAddress = left.back() == u'.' && u_islower(right.front()) && (isInAddress || left.starts_with(u"www"));
        if (((isInAddress || (!hasItems && IsAmount(left, right))) && GapAfter(word) < widest)
            || (IsCurrencyOfCountry(left, right) && GapAfter(word) < WidestJoint * xHeight))
            SetSpaceAfter(*word, false);
    }
}

} // namespace

void PartGluedWords(CWords& words, int xHeight)
{
    std::vector<int> gaps;
    for (const CRecognizerTextWord& word : words)
        AddLetterGaps(word, gaps);
    const double narrowestSpace = FindNarrowestSpace(gaps, 0.33 * xHeight);
    for (auto word = words.begin(); word != words.end(); ++word) {
        size_t start = FindGluedCapital(CharactersOf(*word), narrowestSpace);
        start = start > 0 ? start : FindGluedLetter(*word, xHeight);
        if (start > 0)
            word = PartWord(words, word, start);
    }
}

void SettleWordSpaces(CWords& words, int xHeight)
{
    AttachLoneQuotes(words, xHeight);
    RestoreSpaces(words, xHeight);
    CloseUpPoints(words, xHeight);
}

} // namespace Kestrel

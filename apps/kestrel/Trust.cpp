/*
 * Judges a reading by the quality of its characters and by what kind of word they form.
 * IsTrustworthy decides for a whole word, CountCharacters adds up the lengths of such words for a
 * line or a page, and IsCertain turns the counts into a verdict. The functions for pages build on
 * these counts, and two of them also weigh the counts against the print that the layout or the
 * picture shows.
 */
#include "Trust.h"

#include "Layout/Picture/PlainRows.h"

#include <unicode/uchar.h>

namespace Kestrel {
namespace {

// Of the 55 that a perfect character gets.
constexpr int MinQualityOfKnownWord = 45;
constexpr int MinQualityOfUnknownWord = 52;
// There are so many of them that any blot looks a little like one.
constexpr int MinQualityOfIdeographs = 49;
constexpr int MinWordLength = 3;

// The sum is held against the limit times the length, which compares the average without dividing.
// A dictionary word of five characters needs 225, an unknown one 260.
bool IsTrustworthy(const CRecognizerTextWordVariant& word)
{
    int quality = 0;
    bool isCjk = false;
    for (const CTextCharacter& character : word.characters) {
        quality += character.quality;
        isCjk |= character.flags.Has(CharacterFlag::Cjk);
    }
    const bool isNumber = word.modelCode == WordModelCode::Number;
    // One CJK character puts the whole word under this limit, and its length no longer matters,
    // since a single ideograph may be a word.
    if (isCjk)
        return quality >= MinQualityOfIdeographs * std::ssize(word.characters);
    const bool isLong = word.coreLength >= MinWordLength;
    // A number of one or two characters may be believed too, but has to reach the stricter limit
    // of unknown words.
    const bool isKnown = isLong && (isNumber || word.flags.Has(TextWordFlag::InDictionary));
    return (isLong || isNumber)
           && quality >= (isKnown ? MinQualityOfKnownWord : MinQualityOfUnknownWord) * std::ssize(word.characters);
}

bool IsUncased(const CTextCharacter& character)
{
    return u_charType(character.character) == U_OTHER_LETTER;
}

// Both conditions must hold: 10 trusted of 14 pass, 10 of 15 fall short of the share, and 9 of 9
// are too few.
bool IsCertain(const CCharacterCounts& counts)
{
    constexpr int MinTrusted = 10; // a word or two may look right by chance
    return counts.trusted >= MinTrusted && counts.trusted >= GoodTrustedShare * counts.read;
}

} // namespace

CCharacterCounts& CCharacterCounts::operator+=(const CCharacterCounts& other)
{
    read += other.read;
    trusted += other.trusted;
    uncased += other.uncased;
    return *this;
}

CCharacterCounts CountCharacters(const CRecognizerTextLine& line)
{
    CCharacterCounts counts;
    for (const CRecognizerTextWord& word : line.words) {
        // The dots of a price list outnumber its letters, and tell nothing.
        if (word.Best().flags.Has(TextWordFlag::Leader))
            continue;
        const int length = int(word.Best().characters.size());
        counts.read += length;
        if (!IsTrustworthy(word.Best()))
            continue;
        counts.trusted += length;
        // One such letter counts the whole word, so uncased never exceeds trusted.
        counts.uncased += std::ranges::any_of(word.Best().characters, IsUncased) ? length : 0;
    }
    return counts;
}

CCharacterCounts CountCharacters(std::span<const CPageBlock> blocks)
{
    CCharacterCounts counts;
    for (const CPageBlock& block : blocks)
        for (const CRecognizerTextLine& line : block.text.lines)
            counts += CountCharacters(line);
    return counts;
}

int CountPrint(const CPageLayout& layout)
{
    const auto [upright, sideways] = layout.PrintedLetters();
    return std::max(upright, sideways);
}

double GetTrustedShareOfPrint(const CPageLayout& layout)
{
    return double(CountCharacters(layout.Blocks()).trusted) / std::max(CountPrint(layout), 1);
}

// Lines that are certain are set aside, and the rest must be more than half of what was read. Of
// 200 characters, a certain headline of 40 leaves 160; the page is hopeless if fewer than 24 of
// those are trusted.
bool IsHopeless(std::span<const CPageBlock> blocks)
{
    constexpr int MinCharacters = 100;
    constexpr double MinTrustedShare = 0.15;
    const int read = CountCharacters(blocks).read;
    CCharacterCounts rest;
    for (const CPageBlock& block : blocks)
        for (const CRecognizerTextLine& line : block.text.lines)
            if (const CCharacterCounts counts = CountCharacters(line); !IsCertain(counts))
                rest += counts;
    return read >= MinCharacters && 2 * rest.read > read && rest.trusted < MinTrustedShare * rest.read;
}

bool IsPrintLost(PIX* picture, const CPageLayout& layout)
{
    constexpr int MinRows = 8;
    constexpr int MaxTrusted = 100; // a page of which more was read need not be looked at
    const int trusted = CountCharacters(layout.Blocks()).trusted;
    // The rows are counted last, so a page with enough trusted text never costs a look at the
    // picture. With 30 trusted characters it takes 30 rows, with none it takes 8.
    return trusted < MaxTrusted && CountPlainRows(picture) >= std::max(MinRows, trusted);
}

bool KeepCertainLines(std::span<CPageBlock> blocks)
{
    bool hasKept = false;
    for (CPageBlock& block : blocks) {
        const bool isCertain = IsCertain(CountCharacters({ &block, 1 }));
        // A cleared line stays in its block without words, so code that runs later must put up
        // with empty lines.
        for (CRecognizerTextLine& line : block.text.lines)
            if (isCertain || IsCertain(CountCharacters(line)))
                hasKept = true;
            else
                line.words.clear();
    }
    return hasKept;
}

} // namespace Kestrel

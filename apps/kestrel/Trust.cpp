#include "Trust.h"

namespace Kestrel {
namespace {

// Of the 55 that a perfect character gets.
constexpr int MinQualityOfKnownWord = 45;
constexpr int MinQualityOfUnknownWord = 52;
constexpr int MinWordLength = 3;

bool IsTrustworthy(const CRecognizerTextWordVariant& word)
{
    int quality = 0;
    bool isCjk = false;
    for (const CTextCharacter& character : word.characters) {
        quality += character.quality;
        isCjk |= character.flags.Has(CharacterFlag::Cjk);
    }
    const bool isNumber = word.modelCode == WordModelCode::Number;
    const bool isLong = isCjk || word.coreLength >= MinWordLength;
    const bool isKnown = isCjk || (isLong && (isNumber || word.flags.Has(TextWordFlag::InDictionary)));
    return (isLong || isNumber)
           && quality >= (isKnown ? MinQualityOfKnownWord : MinQualityOfUnknownWord) * std::ssize(word.characters);
}

void AddCharacters(const CRecognizerTextLine& line, CCharacterCounts& counts)
{
    for (const CRecognizerTextWord& word : line.words) {
        // The dots of a price list outnumber its letters, and tell nothing.
        if (word.Best().flags.Has(TextWordFlag::Leader))
            continue;
        const int length = int(word.Best().characters.size());
        counts.read += length;
        counts.trusted += IsTrustworthy(word.Best()) ? length : 0;
    }
}

} // namespace

CCharacterCounts CountCharacters(std::span<const CPageBlock> blocks)
{
    CCharacterCounts counts;
    for (const CPageBlock& block : blocks)
        for (const CRecognizerTextLine& line : block.text.lines)
            AddCharacters(line, counts);
    return counts;
}

int CountPrint(const CPageLayout& layout)
{
    const auto [upright, sideways] = layout.PrintedLetters();
    return std::max(upright, sideways);
}

double GetTrustedShare(const CPageLayout& layout)
{
    return double(CountCharacters(layout.Blocks()).trusted) / std::max(CountPrint(layout), 1);
}

bool IsHopeless(CCharacterCounts counts)
{
    constexpr int MinCharacters = 100;
    constexpr double MinTrustedShare = 0.15;
    return counts.read >= MinCharacters && counts.trusted < MinTrustedShare * counts.read;
}

bool KeepTrustedLines(std::span<CPageBlock> blocks)
{
    constexpr int MinTrusted = 10; // a word or two may look right by chance
    bool hasKept = false;
    for (CPageBlock& block : blocks) {
        for (CRecognizerTextLine& line : block.text.lines) {
            CCharacterCounts counts;
            AddCharacters(line, counts);
            if (counts.trusted >= MinTrusted && counts.trusted >= GoodTrustedShare * counts.read)
                hasKept = true;
            else
                line.words.clear();
        }
    }
    return hasKept;
}

} // namespace Kestrel

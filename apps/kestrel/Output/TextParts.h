// Short names for the parts of a line that the host corrects after the reading.
#pragma once

#include "Layout/Median.h"

#include <Kestrel/RecognizedText.h>

#include <cctype>

namespace Kestrel {

using CWords = std::list<CRecognizerTextWord>;
using CCharacters = std::vector<CTextCharacter>;

// In heights of the small letters.
inline constexpr double NarrowestSpace = 0.5;

inline CCharacters& CharactersOf(CRecognizerTextWord& word)
{
    return word.variants.front().characters;
}

inline bool IsAlphanumeric(const CTextCharacter& character)
{
    return character.character < 0x80 && std::isalnum(character.character);
}

inline bool IsDigit(const CTextCharacter& character)
{
    return character.character >= u'0' && character.character <= u'9';
}

inline bool IsLetter(const CTextCharacter& character)
{
    return IsAlphanumeric(character) && !IsDigit(character);
}

inline bool IsSmallLetter(const CTextCharacter& character)
{
    return character.character >= u'a' && character.character <= u'z';
}

inline void SetSpaceAfter(CRecognizerTextWord& word, bool hasSpace)
{
    word.variants.front().flags.Set(TextWordFlag::Continued, !hasSpace);
}

// Makes the first characters a word of their own, and returns it.
inline CWords::iterator PartWord(CWords& words, CWords::iterator word, size_t length)
{
    CRecognizerTextWord start = *word;
    CharactersOf(start).resize(length);
    SetSpaceAfter(start, true);
    CharactersOf(*word).erase(CharactersOf(*word).begin(), CharactersOf(*word).begin() + length);
    return words.insert(word, std::move(start));
}

inline std::vector<CTextCharacter*> ListCharacters(CRecognizerTextLine& line)
{
    std::vector<CTextCharacter*> characters;
    for (CRecognizerTextWord& word : line.words)
        for (CTextCharacter& character : CharactersOf(word))
            characters.push_back(&character);
    return characters;
}

// A mark that stands alone has no height of its own.
inline int GetXHeight(const CRecognizerTextLine& line)
{
    return Median(
        line.words, [](const CRecognizerTextWord& word) { return word.Best().height; });
}

} // namespace Kestrel

// The parts of a line that the host corrects after the reading, and what its rules ask of them.
#pragma once

#include "Layout/Median.h"

#include <Kestrel/PageBlock.h>

#include <unicode/uchar.h>

#include <algorithm>
#include <cctype>
#include <ranges>
#include <span>
#include <string_view>

namespace Kestrel {

using CWords = std::list<CRecognizerTextWord>;
using CCharacters = std::vector<CTextCharacter>;

// In heights of the small letters.
inline constexpr double NarrowestSpace = 0.5;
inline constexpr double LowestCapital = 1.2;

inline bool IsAmong(char16_t character, std::u16string_view characters)
{
    return characters.find(character) != characters.npos;
}

// For the characters of a string; IsDigit takes one of a line.
inline bool IsFigure(char16_t character)
{
    return character >= u'0' && character <= u'9';
}

// The figure that a letter passes for; any other character stays as it is.
inline char16_t ToFigure(char16_t character)
{
    return IsAmong(character, u"Oo") ? u'0' : IsAmong(character, u"Iil") ? u'1' : character;
}

inline CCharacters& CharactersOf(CRecognizerTextWord& word)
{
    return word.variants.front().characters;
}

inline bool IsAsciiAlphanumeric(const CTextCharacter& character)
{
    return character.character < 0x80 && std::isalnum(character.character);
}

inline bool IsDigit(const CTextCharacter& character)
{
    return IsFigure(character.character);
}

inline bool IsAsciiLetter(const CTextCharacter& character)
{
    return IsAsciiAlphanumeric(character) && !IsDigit(character);
}

// Of Latin, Greek or Cyrillic, with or without marks.
inline bool IsEuropeanLetter(const CTextCharacter& character)
{
    return character.character < u'\u0530' && u_isalpha(character.character);
}

inline bool IsArabicLetter(const CTextCharacter& character)
{
    return u_charDirection(character.character) == U_RIGHT_TO_LEFT_ARABIC;
}

inline bool IsSmallLetter(const CTextCharacter& character)
{
    return character.character >= u'a' && character.character <= u'z';
}

inline bool HasCyrillic(const CWords& words)
{
    const auto isCyrillic = [](const CTextCharacter& sign) { return sign.character >= u'А' && sign.character <= u'я'; };
    return std::ranges::any_of(words, [&](const CRecognizerTextWord& word) {
        return std::ranges::any_of(word.Best().characters, isCyrillic);
    });
}

// The white between the ink of neighbours, in pixels.
inline int GapBetween(const CTextCharacter& left, const CTextCharacter& right)
{
    return right.rect.left - left.rect.right;
}

// From the middle of one character to that of the next, in pixels.
inline double StepBetween(const CTextCharacter& left, const CTextCharacter& right)
{
    return (right.rect.left + right.rect.right - left.rect.left - left.rect.right) / 2.0;
}

// The white before a word; much where there is no word on one side.
inline int GetGapBefore(const CWords& words, CWords::const_iterator word, int xHeight)
{
    const int farApart = 2 * xHeight;
    if (word == words.begin() || word == words.end())
        return farApart;
    return std::min(word->Best().Rect().left - std::prev(word)->Best().Rect().right, farApart);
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

// Leaves the left half of a character, and returns the other.
inline CTextCharacter TakeRightHalf(CTextCharacter& character)
{
    CTextCharacter half = character;
    half.rect.left = character.rect.right = (character.rect.left + character.rect.right) / 2;
    return half;
}

// Makes one character of two.
inline void JoinWithNext(CCharacters& characters, CCharacters::iterator left, char16_t whole)
{
    left->character = whole;
    left->rect |= std::next(left)->rect;
    characters.erase(std::next(left));
}

// All lines of a page.
inline auto LinesOf(std::span<CPageBlock> blocks)
{
    return blocks
           | std::views::transform(
               [](CPageBlock & block) -> auto& { return block.text.lines; })
           | std::views::join;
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
    return line.words.empty() ? 0
                              : Median(
                                  line.words, [](const CRecognizerTextWord& word) { return word.Best().height; });
}

// The words between two wide gaps of a line.
struct CTextCell {
    const CRecognizerTextLine* line;
    CWords::iterator first;
    CWords::iterator last;

    std::ranges::subrange<CWords::iterator> Words() const { return { first, std::next(last) }; }
    int Left() const { return first->Best().Rect().left; }
    int Right() const { return last->Best().Rect().right; }
};

inline std::vector<CTextCell> FindTextCells(CRecognizerTextLine& line)
{
    constexpr double NarrowestGap = 2; // in heights of the small letters
    const double narrowestGap = NarrowestGap * GetXHeight(line);
    std::vector<CTextCell> cells;
    for (auto word = line.words.begin(); word != line.words.end(); ++word)
        if (!cells.empty() && word->Best().Rect().left - cells.back().Right() < narrowestGap)
            cells.back().last = word;
        else
            cells.push_back({ &line, word, word });
    return cells;
}

} // namespace Kestrel

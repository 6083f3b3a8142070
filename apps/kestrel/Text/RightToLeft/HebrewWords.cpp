#include "Text/ScriptRules.h"

#include <algorithm>
#include <cstdlib>
#include <optional>

namespace Kestrel {
namespace {

bool IsHebrewLetter(char16_t character)
{
    return character >= u'א' && character <= u'ת';
}

int HeightOf(const CTextCharacter& character)
{
    return character.rect.Height();
}

// Of most Hebrew letters, if the line has any.
std::optional<int> MeasureHebrew(const CRecognizerTextLine& line)
{
    std::vector<int> heights;
    for (const CRecognizerTextWord& word : line.words)
        for (const CTextCharacter& character : word.Best().characters)
            if (IsHebrewLetter(character.character))
                heights.push_back(HeightOf(character));
    return heights.empty() ? std::nullopt : std::optional(Median(heights));
}

// With its hyphen, a Hebrew "in" before a Latin name or a number may pass for a dash, which would not be as high.
void RestoreHighDash(CRecognizerTextWord& word, int hebrewHeight)
{
    CCharacters& characters = CharactersOf(word);
    if (characters.size() < 2 || characters.back().character != u'—' || 2 * HeightOf(characters.back()) < hebrewHeight)
        return;
    CTextCharacter letter = TakeRightHalf(characters.back());
    characters.back().character = u'-';
    letter.character = u'ב';
    characters.push_back(letter);
}

// A Hebrew "in" or "and" stands before a Latin name without a space, and the library takes it for a figure of that
// name. The letter is lower than a figure, but higher than an n.
void RestorePrefix(CRecognizerTextWord& word, std::optional<int> hebrewHeight)
{
    constexpr double LowestFigure = 0.91; // in heights of a capital
    constexpr std::pair<char16_t, char16_t> Prefixes[] = { { u'2', u'ב' }, { u'n', u'ב' }, { u'1', u'ו' } };
    CCharacters& characters = CharactersOf(word);
    if (characters.size() < 3 || characters[characters.size() - 2].character != u'-')
        return;
    CTextCharacter& sign = characters.back();
    const auto prefix = std::ranges::find(Prefixes, sign.character, &std::pair<char16_t, char16_t>::first);
    if (prefix == std::end(Prefixes))
        return;
    const int height = HeightOf(sign);
    const int highest = HeightOf(*std::ranges::max_element(characters, {}, HeightOf));
    const bool isAsHighAsHebrew =
        hebrewHeight && *hebrewHeight < highest && std::abs(height - *hebrewHeight) <= highest - height;
    if (sign.character == u'n' || height <= LowestFigure * highest || isAsHighAsHebrew)
        sign.character = prefix->second;
}

// The quotation marks of a Hebrew word, which small print draws as two strokes side by side. No word has a tilde.
void RestoreQuotes(CRecognizerTextWord& word)
{
    CCharacters& characters = CharactersOf(word);
    if (std::ranges::any_of(characters, IsHebrewLetter, &CTextCharacter::character))
        for (CTextCharacter& mark : characters)
            mark.character = mark.character == u'~' ? u'"' : mark.character;
}

// A final mem stands at the end of a word. In faces with sharp corners, a samekh passes for one.
void RestoreSamekhs(CRecognizerTextWord& word)
{
    CCharacters& characters = CharactersOf(word);
    for (size_t index = 1; index < characters.size(); ++index)
        if (characters[index - 1].character == u'ם' && IsHebrewLetter(characters[index].character))
            characters[index - 1].character = u'ס';
}

// The marks of a Hebrew abbreviation or numeral, which look like quotation marks, and in some faces like high commas.
void RestoreAbbreviations(CRecognizerTextWord& word)
{
    CCharacters& characters = CharactersOf(word);
    const bool isQuoted = !characters.empty() && characters.front().character == u'\'';
    for (size_t index = 1; index < characters.size(); ++index) {
        char16_t& mark = characters[index].character;
        const CRect& letter = characters[index - 1].rect;
        if (!IsHebrewLetter(characters[index - 1].character))
            continue;
        const bool isHighComma = mark == u',' && characters[index].rect.bottom < letter.bottom - letter.Height() / 4;
        if ((mark == u'\'' && !isQuoted) || isHighComma)
            mark = u'׳';
        else if (mark == u'"' && index + 1 < characters.size() && IsHebrewLetter(characters[index + 1].character))
            mark = u'״';
    }
}

} // namespace

bool SettleHebrewWords(CRecognizerTextLine& line)
{
    const std::optional<int> height = MeasureHebrew(line);
    for (CRecognizerTextWord& word : line.words) {
        if (height)
            RestoreHighDash(word, *height);
        RestorePrefix(word, height);
    }
    return height.has_value();
}

void RestoreHebrewMarks(CRecognizerTextLine& line)
{
    for (CRecognizerTextWord& word : line.words) {
        RestoreQuotes(word);
        RestoreSamekhs(word);
        RestoreAbbreviations(word);
    }
}

} // namespace Kestrel

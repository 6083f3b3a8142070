#include "Text/RightToLeft/LogicalOrder.h"

#include "RightToLeft.h"
#include "Text/ScriptRules.h"

#include <unicode/ubidi.h>
#include <unicode/uchar.h>

#include <algorithm>
#include <stdexcept>

namespace Kestrel {
namespace {

// Unlike a plain one, it keeps the figures beside it together.
constexpr char16_t NumberSpace = u'\u00A0';

struct CPlace {
    size_t index = 0; // in the text as it is printed
    bool isMirrored = false;
};

// Some full stops pass for hyphens, which are flat, or for Arabic commas, which are higher.
void TellFullStops(CRecognizerTextLine& line)
{
    constexpr double LowestComma = 0.3; // in heights of the letters
    constexpr double FlattestStop = 0.7;
    constexpr double SlimmestStop = 1.45;
    std::vector<int> heights;
    for (const CTextCharacter* character : ListCharacters(line))
        if (IsRightToLeft(character->character))
            heights.push_back(character->rect.Height());
    for (CRecognizerTextWord& word : line.words) {
        CCharacters& characters = CharactersOf(word);
        // The mark is printed on the left. A text layer knows it.
        if (characters.size() < 2 || !IsRightToLeft(characters[1].character) || characters[0].layerPosition)
            continue;
        const double height = characters[0].rect.Height();
        const double slimness = height / std::max(1, characters[0].rect.Width());
        char16_t& mark = characters[0].character;
        const bool isStop = mark == u'،' && height < LowestComma * Median(heights) && slimness < SlimmestStop;
        if ((mark == u'-' || isStop) && slimness >= FlattestStop)
            mark = u'.';
    }
}

// The number of "Windows 10" goes with its name. By itself, it would be typed before it and look the same. In Arabic, a
// percent sign stands on the left of its number, but is typed after it.
std::u16string BindNumbers(std::u16string text)
{
    constexpr char16_t ArabicDigit = u'٠';
    constexpr std::u16string_view Separators = u".,:";
    const auto isLatin = [](char16_t character) { return u_charDirection(character) == U_LEFT_TO_RIGHT; };
    const auto isPartOfNumber = [&](size_t index) {
        return IsFigure(text[index]) || text[index] == u'%'
               || (IsAmong(text[index], Separators) && index + 1 < text.size() && IsFigure(text[index + 1]));
    };
    for (size_t index = 1; index < text.size(); ++index) {
        const bool followsLatin =
            isLatin(text[index - 1])
            || (index > 1 && (text[index - 1] == u' ' || text[index - 1] == u'-') && isLatin(text[index - 2]));
        const bool followsSign = text[index - 1] == u'%' && (index == 1 || !IsFigure(text[index - 2]));
        if (!IsFigure(text[index]) || !(followsLatin || followsSign))
            continue;
        for (; index < text.size() && isPartOfNumber(index); ++index)
            if (followsLatin)
                text[index] = u'a';
            else if (IsFigure(text[index]))
                text[index] = ArabicDigit;
    }
    return text;
}

// A sign that is printed before a number is typed before it too, even if it had to be typed after it to get there.
std::u16string BindSigns(std::u16string text)
{
    constexpr std::u16string_view Signs = u"-+\u2212\u2013";
    for (size_t index = 0; index + 1 < text.size(); ++index)
        if (IsAmong(text[index], Signs) && (index == 0 || text[index - 1] == u' ') && IsFigure(text[index + 1]))
            text[index] = u'0';
    return text;
}

// The places of a printed text in the order of typing.
std::vector<CPlace> FindLogicalOrder(std::u16string_view line, bool isRightToLeft)
{
    const std::u16string printed = BindNumbers(BindSigns(std::u16string(line)));
    UErrorCode status = U_ZERO_ERROR;
    const icu::LocalUBiDiPointer bidi(ubidi_open());
    ubidi_setReorderingMode(bidi.getAlias(), UBIDI_REORDER_INVERSE_LIKE_DIRECT);
    ubidi_setPara(bidi.getAlias(), printed.data(), int(printed.size()), isRightToLeft, nullptr, &status);
    std::vector<CPlace> places;
    for (int position = 0; position < std::ssize(printed); ++position) {
        const int index = ubidi_getLogicalIndex(bidi.getAlias(), position, &status);
        if (U_FAILURE(status))
            throw std::runtime_error("the directions of a line cannot be told");
        places.push_back({ size_t(index), ubidi_getLevelAt(bidi.getAlias(), index) % 2 != 0 });
    }
    return places;
}

CTextCharacter AsTyped(CTextCharacter character, CPlace place)
{
    if (place.isMirrored)
        character.character = char16_t(u_charMirror(character.character));
    return character;
}

void Reorder(CRecognizerTextWordVariant& reading, bool isRightToLeft)
{
    std::vector<CTextCharacter> typed;
    for (const CPlace place : FindLogicalOrder(reading.Text(), isRightToLeft))
        typed.push_back(AsTyped(reading.characters[place.index], place));
    reading.characters = std::move(typed);
}

// The word without the characters of its best reading. The other readings have no neighbours to go by.
CRecognizerTextWord StartWord(CRecognizerTextWord word, bool isRightToLeft)
{
    word.variants.front().characters.clear();
    word.variants.front().flags.Set(TextWordFlag::Continued);
    for (CRecognizerTextWordVariant& reading : word.variants)
        Reorder(reading, isRightToLeft);
    return word;
}

// Whether the white between them parts cells rather than words.
bool IsWide(const CTextCharacter& left, const CTextCharacter& right)
{
    return GapBetween(left, right) > left.rect.Height();
}

// Whether the figures on both sides of a space are one number, such as 12 500, rather than the cells of a table.
bool IsWithinNumber(std::u16string_view text, size_t space, const CTextCharacter& left, const CTextCharacter& right)
{
    constexpr size_t GroupLength = 3;
    const auto group = text.substr(space + 1, GroupLength);
    const bool isGroup = group.size() == GroupLength && std::ranges::all_of(group, IsFigure)
                         && (space + 1 + GroupLength == text.size() || !IsFigure(text[space + 1 + GroupLength]));
    return isGroup && IsFigure(text[space - 1]) && !IsWide(left, right);
}

// The row of a table that has no letters, such as the years at its head.
bool AreCellsOfFigures(const CRecognizerTextLine& line)
{
    const auto isFarFromNext = [](const CRecognizerTextWord& word, const CRecognizerTextWord& next) {
        return !word.Best().characters.empty() && !next.Best().characters.empty()
               && IsWide(word.Best().characters.back(), next.Best().characters.front());
    };
    return std::ranges::none_of(line.Text(), u_isalpha)
           && std::ranges::adjacent_find(line.words, isFarFromNext) != line.words.end();
}

// A word may fall apart: the full stop after a Latin phrase is printed before its first word.
void Reorder(CRecognizerTextLine& line, bool isRightToLeft)
{
    // For each place of the line's text; nothing for a space.
    std::vector<std::pair<const CRecognizerTextWord*, const CTextCharacter*>> sources;
    for (const CRecognizerTextWord& word : line.words) {
        for (const CTextCharacter& character : word.Best().characters)
            sources.emplace_back(&word, &character);
        if (!word.Best().characters.empty() && !word.Best().flags.Has(TextWordFlag::Continued))
            sources.emplace_back();
    }

    std::u16string text = line.Text();
    for (size_t index = 1; index + 1 < text.size(); ++index)
        if (text[index] == u' ' && IsWithinNumber(text, index, *sources[index - 1].second, *sources[index + 1].second))
            text[index] = NumberSpace;

    std::list<CRecognizerTextWord> typed;
    const CRecognizerTextWord* previous = nullptr;
    for (const CPlace place : FindLogicalOrder(text, isRightToLeft)) {
        const auto [word, character] = sources[place.index];
        if (word != nullptr && word != previous)
            typed.push_back(StartWord(*word, isRightToLeft));
        if (word != nullptr)
            typed.back().variants.front().characters.push_back(AsTyped(*character, place));
        else if (!typed.empty())
            typed.back().variants.front().flags.Clear(TextWordFlag::Continued);
        previous = word;
    }
    if (!typed.empty())
        typed.back().variants.front().flags.Clear(TextWordFlag::Continued);
    line.words = std::move(typed);
}

bool IsMostlyRightToLeft(std::u16string_view characters)
{
    return 2 * std::ranges::count_if(characters, IsRightToLeft) > std::ranges::count_if(characters, u_isalpha);
}

bool StartsOnTheRight(std::u16string_view line)
{
    const auto letter = std::find_if(line.rbegin(), line.rend(), u_isalpha);
    return letter != line.rend() && IsRightToLeft(*letter);
}

// A paragraph in another script may stand in the block, or be one of its own. The mark that ends a line tells on which
// side it ends. But all rows of a table run the same way.
bool RunsRightToLeft(std::u16string_view line, bool hasCells, bool isBlockRightToLeft, bool isPageRightToLeft)
{
    constexpr std::u16string_view EndMarks = u".,:;!?";
    if (std::ranges::any_of(line, IsRightToLeft))
        return isBlockRightToLeft || (IsMostlyRightToLeft(line) && !hasCells)
               || (isPageRightToLeft && StartsOnTheRight(line));
    if (isBlockRightToLeft)
        return std::ranges::none_of(line, u_isalpha) || u_ispunct(line.front());
    return isPageRightToLeft && !line.empty() && IsAmong(line.front(), EndMarks);
}

void PutInLogicalOrder(CBlockText& text, bool isPageRightToLeft)
{
    const bool isRightToLeft = RunsRightToLeft(text);
    for (CRecognizerTextLine& line : text.lines) {
        if (line.words.empty())
            continue;
        const std::u16string printed = line.Text();
        const bool runsRightToLeft =
            RunsRightToLeft(printed, FindTextCells(line).size() > 1, isRightToLeft, isPageRightToLeft)
            || (isPageRightToLeft && AreCellsOfFigures(line));
        if (isRightToLeft || runsRightToLeft || std::ranges::any_of(printed, IsRightToLeft)) {
            // As printed, where the white between letters tells.
            if (!SettleHebrewWords(line)) {
                SettleArabicSpaces(line);
                RestoreArabicLetters(line);
            }
            TellFullStops(line);
            Reorder(line, runsRightToLeft);
            // As typed, where the beginning and the end of a word tell.
            RestoreHebrewMarks(line);
        }
        ComposeThaiVowels(line);
    }
}

} // namespace

bool RunsRightToLeft(const CBlockText& text)
{
    return IsMostlyRightToLeft(text.Text());
}

void PutInLogicalOrder(std::span<CPageBlock> blocks)
{
    std::u16string page;
    for (const CPageBlock& block : blocks)
        page += block.text.Text();
    const bool isRightToLeft = IsMostlyRightToLeft(page);
    for (CPageBlock& block : blocks)
        PutInLogicalOrder(block.text, isRightToLeft);
}

} // namespace Kestrel

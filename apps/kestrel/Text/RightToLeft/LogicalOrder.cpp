#include "Text/RightToLeft/LogicalOrder.h"

#include "RightToLeft.h"
#include "Text/RightToLeft/ArabicWords.h"
#include "Text/TextParts.h"

#include <unicode/ubidi.h>
#include <unicode/uchar.h>

#include <algorithm>
#include <cmath>
#include <optional>
#include <stdexcept>

namespace Kestrel {

namespace {

struct CTwoShapeVowel {
    char16_t first;
    char16_t second;
    char16_t typed;
};

constexpr CTwoShapeVowel TwoShapeVowels[] = {
    { u'\u0E4D', u'\u0E32', u'\u0E33' }, // a ring and sara aa are sara am
    { u'\u0E4D', u'\u0E33', u'\u0E33' }, // the same, with the ring read twice
    { u'\u0E40', u'\u0E40', u'\u0E41' }, // twice sara e is sara ae
};

// Unlike a plain one, it keeps the figures beside it together.
constexpr char16_t NumberSpace = u'\u00A0';

struct CPlace {
    size_t index = 0; // in the text as it is printed
    bool isMirrored = false;
};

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
    CTextCharacter& hyphen = characters.back();
    CTextCharacter letter = hyphen;
    hyphen.character = u'-';
    letter.character = u'ב';
    hyphen.rect.right = letter.rect.left = (hyphen.rect.left + hyphen.rect.right) / 2;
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

// Parts the Hebrew words that the library has drawn together, as it has few spaces to compare in a short line.
void PartWords(CWords& words, int hebrewHeight)
{
    constexpr double LeastSpace = 0.35; // in heights of the letters
    const auto gapBefore = [](const CCharacters& characters, size_t index) {
        return GapBetween(characters[index - 1], characters[index]);
    };
    std::vector<int> gaps;
    for (const CRecognizerTextWord& word : words)
        for (size_t index = 1; index < word.Best().characters.size(); ++index)
            gaps.push_back(gapBefore(word.Best().characters, index));
    if (gaps.empty())
        return;
    const double leastSpace = std::max(LeastSpace * hebrewHeight, 2.0 * Median(gaps));
    const auto mayPart = [](const CTextCharacter& left, const CTextCharacter& right) {
        const bool isLeftHebrew = IsHebrewLetter(left.character);
        const bool isRightHebrew = IsHebrewLetter(right.character);
        // A text layer knows its words.
        return !left.layerPosition && (isLeftHebrew || isRightHebrew) && (isLeftHebrew || IsDigit(left))
               && (isRightHebrew || IsDigit(right));
    };
    for (auto word = words.begin(); word != words.end(); ++word) {
        for (size_t index = 1; index < CharactersOf(*word).size(); ++index) {
            const CCharacters& characters = CharactersOf(*word);
            if (mayPart(characters[index - 1], characters[index]) && gapBefore(characters, index) >= leastSpace) {
                PartWord(words, word, index);
                index = 0;
            }
        }
    }
}

// Tells commas and full stops apart where the ink of the mark is plainly one of them. That of a hyphen is flat.
void TellCommas(CRecognizerTextLine& line)
{
    constexpr double LowestComma = 0.3; // in heights of the letters
    constexpr double LeastSlimness = 1.45;
    constexpr double FlattestStop = 0.7;
    std::vector<int> heights;
    for (const CTextCharacter* character : ListCharacters(line))
        if (IsRightToLeft(character->character))
            heights.push_back(HeightOf(*character));
    for (CRecognizerTextWord& word : line.words) {
        CCharacters& characters = CharactersOf(word);
        // The mark is printed on the left. A text layer knows it.
        if (characters.size() < 2 || !IsRightToLeft(characters[1].character) || characters[0].layerPosition)
            continue;
        const double height = HeightOf(characters[0]);
        const double slimness = height / std::max(1, characters[0].rect.Width());
        const bool isLow = height < LowestComma * Median(heights);
        char16_t& mark = characters[0].character;
        if (mark == u'-' && slimness >= FlattestStop)
            mark = u'.';
        if (mark == u'.' && !isLow && slimness >= LeastSlimness)
            mark = IsHebrewLetter(characters[1].character) ? u',' : u'،';
        else if (mark == u'،' && isLow && slimness < LeastSlimness && 1 / slimness < LeastSlimness)
            mark = u'.';
    }
}

// The quotation marks of a Hebrew line, which small print draws as two strokes side by side. No word begins with a
// hyphen, and none has a tilde.
void RestoreQuotes(CRecognizerTextLine& line)
{
    bool startsWord = true;
    for (CRecognizerTextWord& word : line.words) {
        CCharacters& characters = CharactersOf(word);
        const bool isHebrew = std::ranges::any_of(
            characters, [](const CTextCharacter& character) { return IsHebrewLetter(character.character); });
        for (CTextCharacter& mark : characters)
            if (isHebrew
                && (mark.character == u'~' || (mark.character == u'־' && startsWord && &mark == &characters[0])))
                mark.character = u'"';
        startsWord = !word.Best().flags.Has(TextWordFlag::Continued);
    }
}

// A final mem stands at the end of a word. In faces with sharp corners, a samekh passes for one.
void RestoreSamekhs(CRecognizerTextWord& word)
{
    CCharacters& characters = CharactersOf(word);
    for (size_t index = 1; index < characters.size(); ++index)
        if (characters[index - 1].character == u'ם' && IsHebrewLetter(characters[index].character))
            characters[index - 1].character = u'ס';
}

// The two strokes in the abbreviations of "Ltd" and "VAT", which pass for yods or commas. Any other word ends in the
// final form of these letters.
void RestoreGershayim(CRecognizerTextWord& word)
{
    constexpr std::u16string_view LettersWithFinalForm = u"כמנצ";
    constexpr std::u16string_view Strokes = u"י',";
    CCharacters& characters = CharactersOf(word);
    const auto isStroke = [&](size_t index) { return IsAmong(characters[index].character, Strokes); };
    const auto last =
        std::ranges::find_if(characters.rbegin(), characters.rend(), IsHebrewLetter, &CTextCharacter::character);
    const size_t end = size_t(characters.rend() - last);
    if (end < 4 || !IsAmong(last->character, LettersWithFinalForm) || !isStroke(end - 2) || !isStroke(end - 3))
        return;
    characters[end - 3].character = u'״';
    characters[end - 3].rect |= characters[end - 2].rect;
    characters.erase(characters.begin() + std::ptrdiff_t(end) - 2);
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
    return GapBetween(left, right) > HeightOf(left);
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

// Makes one character of the two, if they are the shapes of one.
bool Compose(CTextCharacter& first, const CTextCharacter& second)
{
    const auto vowel = std::ranges::find_if(TwoShapeVowels, [&](const CTwoShapeVowel& row) {
        return row.first == first.character && row.second == second.character;
    });
    if (vowel == std::end(TwoShapeVowels))
        return false;
    first.character = vowel->typed;
    first.rect |= second.rect;
    return true;
}

// The ring of a sara am may be read before the tone that stands on it.
void PutRingsAfterTones(std::vector<CTextCharacter>& characters)
{
    constexpr std::u16string_view Tones = u"\u0E48\u0E49\u0E4A\u0E4B";
    for (size_t index = 2; index < characters.size(); ++index)
        if (characters[index - 2].character == u'\u0E4D' && IsAmong(characters[index - 1].character, Tones)
            && characters[index].character == u'\u0E32')
            std::swap(characters[index - 2], characters[index - 1]);
}

void ComposeVowels(std::vector<CTextCharacter>& characters)
{
    PutRingsAfterTones(characters);
    for (int index = 1; index < std::ssize(characters); ++index)
        if (Compose(characters[index - 1], characters[index]))
            characters.erase(characters.begin() + index);
}

// Without a dictionary, Thai is divided into words at any place.
void ComposeVowels(CRecognizerTextLine& line)
{
    CRecognizerTextWordVariant* previous = nullptr;
    for (CRecognizerTextWord& word : line.words) {
        CRecognizerTextWordVariant& best = word.variants.front();
        if (best.characters.empty())
            continue;
        if (previous != nullptr && Compose(previous->characters.back(), best.characters.front()))
            best.characters.erase(best.characters.begin());
        for (CRecognizerTextWordVariant& reading : word.variants)
            ComposeVowels(reading.characters);
        const bool isContinued = best.flags.Has(TextWordFlag::Continued);
        if (best.characters.empty())
            previous->flags.Set(TextWordFlag::Continued, isContinued);
        previous = isContinued && !best.characters.empty() ? &best : nullptr;
    }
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
// side it ends.
bool RunsRightToLeft(std::u16string_view line, bool isBlockRightToLeft, bool isPageRightToLeft)
{
    constexpr std::u16string_view EndMarks = u".,:;!?";
    if (std::ranges::any_of(line, IsRightToLeft))
        return isBlockRightToLeft || IsMostlyRightToLeft(line) || (isPageRightToLeft && StartsOnTheRight(line));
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
        const bool runsRightToLeft = RunsRightToLeft(printed, isRightToLeft, isPageRightToLeft)
                                     || (isPageRightToLeft && AreCellsOfFigures(line));
        if (isRightToLeft || runsRightToLeft || std::ranges::any_of(printed, IsRightToLeft)) {
            // As printed, where the white between letters tells.
            const std::optional<int> hebrewHeight = MeasureHebrew(line);
            for (CRecognizerTextWord& word : line.words) {
                if (hebrewHeight)
                    RestoreHighDash(word, *hebrewHeight);
                RestorePrefix(word, hebrewHeight);
            }
            if (hebrewHeight) {
                PartWords(line.words, *hebrewHeight);
            } else {
                SettleArabicSpaces(line);
                RestoreArabicLetters(line);
            }
            TellCommas(line);
            Reorder(line, runsRightToLeft);
            // As typed, where the beginning and the end of a word tell.
            RestoreQuotes(line);
            std::ranges::for_each(line.words, RestoreSamekhs);
            std::ranges::for_each(line.words, RestoreGershayim);
            std::ranges::for_each(line.words, RestoreAbbreviations);
        }
        ComposeVowels(line);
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

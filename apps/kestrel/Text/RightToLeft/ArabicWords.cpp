#include "Text/ScriptRules.h"

#include <algorithm>
#include <numeric>
#include <optional>
#include <span>

namespace Kestrel {
namespace {

// The widest white between the letters of an Arabic word, many of which do not join. The gaps are sorted. None if the
// line does not show which gaps are spaces.
std::optional<int> FindWidestLetterGap(std::span<const int> gaps)
{
    constexpr size_t FewestGaps = 6;
    constexpr double LeastContrast = 2;
    if (gaps.size() < FewestGaps)
        return std::nullopt;
    const auto mean = [](std::span<const int> some) {
        return std::accumulate(some.begin(), some.end(), 0.0) / double(some.size());
    };
    size_t best = 1;
    double bestSpread = 0;
    for (size_t split = 1; split < gaps.size(); ++split) {
        const double difference = mean(gaps.subspan(split)) - mean(gaps.first(split));
        const double spread = difference * difference * double(split) * double(gaps.size() - split);
        if (spread > bestSpread) {
            best = split;
            bestSpread = spread;
        }
    }
    const bool isClear = mean(gaps.subspan(best)) >= LeastContrast * mean(gaps.first(best));
    return isClear ? std::optional(gaps[best - 1]) : std::nullopt;
}

// A lam and a noon join the next letter, which stands on their left. An alef and a thal look like them and do not, and
// an alef may pass for a Latin letter too.
void RestoreUnjoinedLetters(CCharacters& characters, int xHeight)
{
    constexpr double LeastWhite = 0.12; // less may be a nick in the stroke that joins them
    constexpr std::pair<char16_t, char16_t> Twins[] = {
        { u'ل', u'ا' }, { u'ن', u'ذ' }, { u'I', u'ا' }, { u'l', u'ا' }, { u'|', u'ا' },
    };
    for (size_t index = 1; index < characters.size(); ++index) {
        const CTextCharacter& next = characters[index - 1];
        CTextCharacter& letter = characters[index];
        const auto twin = std::ranges::find(Twins, letter.character, &std::pair<char16_t, char16_t>::first);
        if (twin == std::end(Twins) || !IsArabicLetter(next))
            continue;
        if (GapBetween(next, letter) >= LeastWhite * xHeight)
            letter.character = twin->second;
    }
}

// The teeth at the beginning of a word, of whose two dots one was read as a mark.
void RestoreDots(CCharacters& characters)
{
    constexpr struct {
        std::u16string_view marks;
        char16_t tooth;
        char16_t letter;
    } Teeth[] = { { u".,،", u'ب', u'ي' }, { u"'*", u'ن', u'ت' } };
    if (characters.size() < 3)
        return;
    const auto letter = characters.end() - 2;
    for (const auto& row : Teeth)
        if ((letter->character == row.tooth || letter->character == row.letter)
            && IsAmong(characters.back().character, row.marks))
            return JoinWithNext(characters, letter, row.letter);
}

} // namespace

void SettleArabicSpaces(CRecognizerTextLine& line)
{
    CWords& words = line.words;
    const int widestSpace = 2 * GetXHeight(line); // more parts the cells of a table
    std::vector<int> gaps;
    const CTextCharacter* left = nullptr;
    for (const CRecognizerTextWord& word : words)
        for (const CTextCharacter& right : word.Best().characters) {
            // A text layer knows its words, though not the place of each letter.
            if (right.layerPosition)
                return;
            if (const int gap = left != nullptr ? GapBetween(*left, right) : 0;
                gap > 0 && gap < widestSpace && IsArabicLetter(*left) && IsArabicLetter(right))
                gaps.push_back(gap);
            left = &right;
        }
    std::ranges::sort(gaps);
    const std::optional<int> widest = FindWidestLetterGap(gaps);
    for (auto word = words.begin(); widest && std::next(word) != words.end(); ++word) {
        const CCharacters& before = CharactersOf(*word);
        const CCharacters& after = CharactersOf(*std::next(word));
        if (before.empty() || after.empty() || !IsArabicLetter(before.back()) || !IsArabicLetter(after.front()))
            continue;
        SetSpaceAfter(*word, GapBetween(before.back(), after.front()) > *widest);
    }
}

void RestoreArabicLetters(CRecognizerTextLine& line)
{
    const int xHeight = GetXHeight(line);
    for (CRecognizerTextWord& word : line.words) {
        CCharacters& characters = CharactersOf(word);
        // A text layer knows its letters.
        if (!characters.empty() && characters.front().layerPosition)
            continue;
        RestoreDots(characters);
        RestoreUnjoinedLetters(characters, xHeight);
    }
}

} // namespace Kestrel

#include "Layout/LineNoise.h"

#include <unicode/uchar.h>

#include <algorithm>
#include <array>
#include <cctype>
#include <numeric>
#include <span>
#include <utility>
#include <vector>

namespace Kestrel {

namespace {

// Strokes seldom read better. A perfect character has 55, one that could not be read 10.
constexpr int NoiseQuality = 36;
constexpr int MaxVote = 12;
constexpr int MarkVote = -2;
// One character that could not be read is enough to doubt the words beside a text, and one good letter to believe in a
// line, even in brackets.
constexpr int MaxVotesOfNoise = -20;
constexpr ptrdiff_t MinVotesOfText = 8;
constexpr ptrdiff_t MinVotesPerLetter = 4;
constexpr char16_t Unread = u'\uFFFD';

// Or a sign that no stroke passes for. Some rows of a table have only their units.
bool IsLetter(char16_t character)
{
    return u_isUAlphabetic(character) || u_isdigit(character) || u_charType(character) == U_CURRENCY_SYMBOL
           || character == u'%';
}

// Letters and figures that were read well speak for text. Marks never do, since any stroke may pass for one. A run of
// one mark, as in a rating or the empty cells of a row, counts once.
int CountVotes(const CRecognizerTextWord& word, char16_t& previous)
{
    if (word.Best().flags.Has(TextWordFlag::Leader))
        return 0;
    if (word.Best().characters.size() > 1)
        previous = 0;
    int votes = 0;
    for (const CTextCharacter& character : word.Best().characters) {
        const bool isLetter = IsLetter(character.character);
        if (isLetter || character.character == Unread || character.character != previous)
            votes += std::min(character.quality - NoiseQuality, isLetter ? MaxVote : MarkVote);
        previous = character.character;
    }
    return votes;
}

ptrdiff_t CountLetters(const CRecognizerTextLine& line)
{
    ptrdiff_t letters = 0;
    for (const CRecognizerTextWord& word : line.words)
        letters += std::ranges::count_if(word.Best().characters, IsLetter, &CTextCharacter::character);
    return letters;
}

// A weave lines up as letters do, and may read as one letter over and over.
bool IsMonotonous(const CRecognizerTextLine& line)
{
    constexpr int MinRepeats = 7;
    std::array<int, 26> counts{};
    int characters = 0;
    for (const char16_t character : line.Text()) {
        characters += character != u' ';
        if (character < 0x80 && std::isalpha(character))
            ++counts[std::tolower(character) - 'a'];
    }
    const int repeats = std::ranges::max(counts);
    return repeats >= MinRepeats && 5 * repeats >= 2 * characters;
}

int Sum(std::span<const int> votes)
{
    return std::accumulate(votes.begin(), votes.end(), 0);
}

// The words that speak most for text together, from the first to the one after the last.
std::pair<size_t, size_t> FindText(std::span<const int> votes)
{
    std::pair<size_t, size_t> text;
    int most = 0;
    int sum = 0;
    size_t first = 0;
    for (size_t word = 0; word < votes.size(); ++word) {
        if (sum <= 0) {
            sum = 0;
            first = word;
        }
        sum += votes[word];
        if (sum > most) {
            most = sum;
            text = { first, word + 1 };
        }
    }
    return text;
}

} // namespace

void DropNoise(CRecognizerTextLine& line, bool looksLikeText)
{
    looksLikeText = looksLikeText && !IsMonotonous(line);
    std::vector<int> votes;
    char16_t previous = 0;
    for (const CRecognizerTextWord& word : line.words)
        votes.push_back(CountVotes(word, previous));
    auto [first, last] = FindText(votes);
    const ptrdiff_t letters = CountLetters(line);
    const ptrdiff_t minVotes = std::max(MinVotesOfText, MinVotesPerLetter * letters);
    const auto readsLikeText = [&] { return Sum(std::span(votes).subspan(first, last - first)) >= minVotes; };
    // Text in another script, or in broken print, reads badly from end to end. A weave reads as marks.
    if (looksLikeText && 2 * letters > std::ssize(line.Text()) && !readsLikeText())
        return;
    // A good mark among bad ones goes with them.
    if (Sum(std::span(votes).first(first)) >= MaxVotesOfNoise)
        first = 0;
    if (Sum(std::span(votes).subspan(last)) >= MaxVotesOfNoise)
        last = votes.size();
    if (!looksLikeText && !readsLikeText())
        last = first;
    line.words.erase(std::next(line.words.begin(), last), line.words.end());
    line.words.erase(line.words.begin(), std::next(line.words.begin(), first));
}

} // namespace Kestrel

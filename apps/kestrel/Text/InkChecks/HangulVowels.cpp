#include "Text/InkChecks/InkChecks.h"

#include "Text/Cjk/CjkCharacters.h"

#include <algorithm>
#include <cmath>

namespace Kestrel {

namespace {

// The vowels with a long bar below the first consonant, by their place in Unicode.
constexpr int VowelO = 8;
constexpr int VowelYo = 12;
constexpr int VowelU = 13;
constexpr int VowelYu = 17;
constexpr int VowelEu = 18;
constexpr int BarVowels[] = { VowelO, VowelYo, VowelU, VowelYu, VowelEu };

constexpr int LastIeung = 21;

// The stroke that runs through the whole syllable.
std::optional<CRect> FindBar(const CPix& syllable)
{
    const std::vector<CBlob> bars = FindBlobs(Open(syllable, int(0.8 * WidthOf(syllable)), 1));
    const auto longest = std::ranges::max_element(bars, {}, &CBlob::Width);
    return longest == bars.end() ? std::nullopt : std::optional(longest->scanBox);
}

enum class Side { Blank, HasStem, Unclear };

// The ink of a row in the middle half of a syllable, from its first pixel to its last.
std::pair<int, int> FindInk(const CPix& syllable, int row)
{
    const int width = WidthOf(syllable);
    std::pair<int, int> ink{ width, 0 };
    for (int column = width / 4; column < width - width / 4; ++column)
        if (IsBlack(syllable, column, row))
            ink = { std::min(ink.first, column), column + 1 };
    return ink;
}

// Goes away from the bar, up or down. A consonant may touch it too, but is broader or stands off the middle.
Side LookBeside(const CPix& syllable, int firstRow, int step, int barThickness)
{
    const int width = WidthOf(syllable), height = HeightOf(syllable);
    const int stemHeight = std::max(2, Round(0.045 * height));
    const int reach = std::max(stemHeight + 1, height / 10);
    int stemRows = 0;
    for (int row = firstRow; row != firstRow + step * reach; row += step) {
        if (row < 0 || row >= height)
            return row == firstRow ? Side::Blank : Side::Unclear;
        const auto [left, right] = FindInk(syllable, row);
        if (left >= right)
            return Side::Blank;
        const bool isAsThick = right - left >= 0.7 * barThickness && right - left <= 2 * barThickness;
        stemRows += isAsThick && std::abs(left + right - width) <= 0.14 * width;
    }
    return stemRows >= stemHeight ? Side::HasStem : Side::Unclear;
}

std::optional<int> FindVowel(const CPix& syllable)
{
    const std::optional<CRect> bar = FindBar(syllable);
    if (!bar)
        return std::nullopt;
    const Side above = LookBeside(syllable, bar->top - 1, -1, bar->Height());
    const Side below = LookBeside(syllable, bar->bottom, 1, bar->Height());
    if (above == Side::Blank && below == Side::Blank)
        return VowelEu;
    if (above == Side::HasStem && below == Side::Blank)
        return VowelO;
    if (above == Side::Blank && below == Side::HasStem)
        return VowelU;
    return std::nullopt;
}

// Many words end in one of the particles 을, 를, 은 and 는, and hardly any in these.
bool PassesForParticle(char16_t syllable)
{
    return IsAmong(syllable, u"올롤온논");
}

void CheckVowel(CTextCharacter& syllable, bool endsWord, const CStraightBlock& ink)
{
    const int read = IsHangul(syllable.character) ? GetHangulVowel(syllable.character) : 0;
    if (std::ranges::count(BarVowels, read) == 0)
        return;
    const int likely = endsWord && PassesForParticle(syllable.character) ? VowelEu : read;
    const int seen = FindVowel(ink.CutOut(syllable.rect)).value_or(likely);
    // The ring below the bar may have a tick on its head, which looks like the stem.
    if (seen != VowelU || GetHangulLastConsonant(syllable.character) != LastIeung)
        syllable.character = char16_t(syllable.character + (seen - read) * HangulLastConsonantCount);
}

} // namespace

void CheckHangulVowels(CPageBlock& block, const CStraightBlock& ink)
{
    for (CRecognizerTextLine& line : block.text.lines)
        for (CRecognizerTextWord& word : line.words) {
            CCharacters& syllables = CharactersOf(word);
            for (CTextCharacter& syllable : syllables)
                CheckVowel(syllable, syllables.size() > 1 && &syllable == &syllables.back(), ink);
        }
}

} // namespace Kestrel

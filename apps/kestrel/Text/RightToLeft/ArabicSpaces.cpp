#include "Text/RightToLeft/ArabicSpaces.h"

#include "Text/TextParts.h"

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

} // namespace Kestrel

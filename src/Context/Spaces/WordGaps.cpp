/*
 * Decides for each gap in a row of words whether it is a space. CorrectWordGaps measures the usual
 * gap once, then puts each gap with its neighbouring words to DecideBinding and writes the answer
 * into the word on the left of the gap. JoinAcrossSeparators needs no measurement; it can only
 * take a space away, not add one.
 */
#include "Context/Spaces/WordGaps.h"

#include "Context/Models/CharacterSets.h"
#include "Context/Spaces/WordBinding.h"
#include "Graphemes/Languages/CharacterTools.h"

#include <cmath>
#include <numeric>

namespace Kestrel {

namespace {

struct CGapStatistics {
    int mean = 0;
    double deviation = 0;
};

CGapStatistics Measure(std::span<const int> gaps)
{
    const int count = std::ssize(gaps);
    const int64_t sum = std::accumulate(gaps.begin(), gaps.end(), int64_t{ 0 });
    const double squares = std::inner_product(gaps.begin(), gaps.end(), gaps.begin(), 0.0);
    // The sample variance, 0 for a single gap. Rounding may bring it slightly below zero, which
    // would make the root NaN, hence the cut at 0 below.
    const double variance = count > 1 ? (squares - static_cast<double>(sum) * sum / count) / (count - 1) : 0;
    return { static_cast<int>(Vsk::RoundDivideAwayFromZero(sum, count)), std::sqrt(std::max(variance, 0.0)) };
}

// Without the gaps that are far from the rest.
CGapStatistics MeasureUsualGap(std::span<CContextFragment* const> words)
{
    std::vector<int> gaps;
    for (size_t i = 1; i < words.size(); ++i)
        gaps.push_back(GapBetween(words[i - 1]->Best(), words[i]->Best()));
    const CGapStatistics all = Measure(gaps);
    // Gaps of 4, 4, 4, 4 and 24 have mean 8 and deviation 8.9, so the limit is 10: 24 goes, and
    // the second measurement gives 4 and 0. The added 1 covers the rounding of the mean, so at
    // least one gap stays and Measure has something to divide by.
    std::erase_if(gaps, [&](int gap) { return std::abs(gap - all.mean) > std::ceil(all.deviation) + 1; });
    return Measure(gaps);
}

void DecideGap(std::span<CContextFragment* const> words, int index, const CGapStatistics& usual)
{
    const int gapCount = std::ssize(words) - 1;
    CContextFragment& word = *words[index];
    const Binding binding = DecideBinding({
        .left = word.Best(),
        .right = words[index + 1]->Best(),
        .xHeight = word.XHeight(),
        .hasDigitsBefore = index > 0 && words[index - 1]->Best().letters.back().IsConfinedTo(DigitCharacters()),
        .hasDigitsAfter =
            index + 1 < gapCount && words[index + 2]->Best().letters.front().IsConfinedTo(DigitCharacters()),
        .gapCount = gapCount,
        .meanGap = std::max(usual.mean, 1),
        .gapDeviation = usual.deviation,
    });
    // Undecided leaves the gap as it was.
    if (binding != Binding::Undecided)
        word.SetSpaceAfter(binding == Binding::Separate);
}

// A separator or apostrophe that is the whole word does not count.
bool IsJoiner(const CContextVariant& variant, const CLetter& letter)
{
    return variant.LetterCount() > 1 && (letter.IsConfinedTo(CharacterSets::Separators()) || letter.Offers(u'\''));
}

} // namespace

void JoinAcrossSeparators(std::span<CContextFragment* const> words)
{
    for (size_t i = 1; i < words.size(); ++i) {
        const CContextVariant& left = words[i - 1]->Best();
        const CContextVariant& right = words[i]->Best();
        const bool areInOnePiece = words[i - 1]->Target() == words[i]->Source();
        if (areInOnePiece && !words[i]->Start().isSureSpace
            && (IsJoiner(left, left.letters.back()) || IsJoiner(right, right.letters.front())))
            words[i - 1]->SetSpaceAfter(false);
    }
}

void CorrectWordGaps(std::span<CContextFragment* const> words)
{
    // A single word has no gap, and Measure would divide by zero.
    VSK_ASSERT(words.size() > 1);
    const CGapStatistics usual = MeasureUsualGap(words);
    // A letter that one decision turns into a digit may change the decision on either side of it.
    const int gapCount = std::ssize(words) - 1;
    for (int i = 0; i < gapCount; ++i)
        DecideGap(words, i, usual);
    for (int i = gapCount - 1; i >= 0; --i)
        DecideGap(words, i, usual);
}

} // namespace Kestrel

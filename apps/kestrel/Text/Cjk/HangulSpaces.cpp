#include "Text/Cjk/CjkRules.h"

#include <algorithm>
#include <cmath>
#include <iterator>

namespace Kestrel {

namespace {

// In steps from one syllable to the next within a word.
constexpr double ShortestStepOverSpace = 1.12;
constexpr double Tolerance = 0.1;

// From the middle of a syllable to that of the next, if both are syllables.
std::optional<double> GetStep(const CTextCharacter& left, const CTextCharacter& right)
{
    const bool areSyllables = IsHangul(left.character) && IsHangul(right.character);
    return areSyllables ? std::optional(StepBetween(left, right)) : std::nullopt;
}

std::vector<double> CollectSteps(CRecognizerTextLine& line)
{
    std::vector<double> steps;
    const std::vector<CTextCharacter*> characters = ListCharacters(line);
    for (size_t index = 1; index < characters.size(); ++index)
        if (const std::optional<double> step = GetStep(*characters[index - 1], *characters[index]))
            steps.push_back(*step);
    return steps;
}

// Most words have several syllables, so the shorter steps are those within words.
double GetPitch(const std::vector<double>& steps)
{
    return NthSmallest(steps, 2 * std::ssize(steps) / 5);
}

// A line too short to tell has the pitch of the page, unless its letters are of another size.
std::optional<double> FindSyllablePitch(const std::vector<double>& steps, double usualPitch)
{
    constexpr size_t EnoughSteps = 12;
    if (steps.size() >= EnoughSteps)
        return GetPitch(steps);
    const bool isUsual = !steps.empty() && std::abs(std::ranges::min(steps) - usualPitch) <= Tolerance * usualPitch;
    return isUsual ? std::optional(usualPitch) : std::nullopt;
}

void SettleSpaces(CWords& words, double pitch)
{
    for (auto word = words.begin(), next = std::next(word); next != words.end(); word = next++)
        if (const std::optional<double> step = GetStep(CharactersOf(*word).back(), CharactersOf(*next).front()))
            SetSpaceAfter(*word, *step > ShortestStepOverSpace * pitch);
}

} // namespace

void SettleHangulSpaces(std::span<CPageBlock> blocks)
{
    std::vector<double> steps;
    for (CRecognizerTextLine& line : LinesOf(blocks))
        std::ranges::copy(CollectSteps(line), std::back_inserter(steps));
    if (steps.empty())
        return;
    const double usualPitch = GetPitch(steps);
    for (CRecognizerTextLine& line : LinesOf(blocks))
        if (const std::optional<double> pitch = FindSyllablePitch(CollectSteps(line), usualPitch))
            SettleSpaces(line.words, *pitch);
}

} // namespace Kestrel

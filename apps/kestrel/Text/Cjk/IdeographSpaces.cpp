#include "Text/Cjk/CjkRules.h"

#include <algorithm>
#include <cmath>
#include <optional>
#include <span>

namespace Kestrel {
namespace {

// Whether the letters on both sides of a break go on in equal steps, as those of a command in a monospaced face do.
bool KeepsPitch(std::span<CTextCharacter* const> characters, int first, int size)
{
    constexpr int Reach = 3;
    constexpr size_t MinSteps = 4;
    // In ideographs.
    constexpr double NarrowestPitch = 0.53;
    constexpr double WidestPitch = 0.75;
    const auto getStep = [&](int index) {
        if (index < 1 || index >= std::ssize(characters)
            || std::max(characters[index - 1]->character, characters[index]->character) >= 0x80)
            return 0.0;
        return StepBetween(*characters[index - 1], *characters[index]) / size;
    };
    const double own = getStep(first);
    std::vector<double> steps{ own };
    for (const int direction : { -1, 1 }) {
        for (int distance = 1; distance <= Reach; ++distance) {
            const double step = getStep(first + direction * distance);
            if (step == 0 || step > 1.6 * own)
                break;
            steps.push_back(step);
        }
    }
    const double pitch = Median(steps);
    return steps.size() >= MinSteps && pitch > NarrowestPitch && pitch < WidestPitch
           && std::ranges::all_of(steps, [&](double step) { return std::abs(step - pitch) < 0.2 * pitch; });
}

// Whether the characters on both sides of a break are full-width figures or the like. These stand in squares, as the
// ideographs on at least one side of them do.
bool FillSquares(std::span<CTextCharacter* const> characters, int index, int size)
{
    // The step from one square to the next, in ideographs.
    constexpr double NarrowestStep = 0.97;
    constexpr double WidestStep = 1.25;
    const int count = static_cast<int>(characters.size());
    const auto isEuropean = [&](int place) { return characters[place]->character < 0x80; };
    // A comma or a full stop stands at the edge of its square.
    const auto isAtEdge = [&](int place) { return IsAmong(characters[place]->character, u",."); };
    const auto startsNextSquare = [&](int place) {
        int left = place - 1;
        int right = place;
        while (left > 0 && isAtEdge(left))
            --left;
        while (right + 1 < count && isAtEdge(right))
            ++right;
        const double step = StepBetween(*characters[left], *characters[right]) / ((right - left) * size);
        return step > NarrowestStep && step < WidestStep;
    };
    int first = index;
    while (first > 0 && isEuropean(first) && startsNextSquare(first))
        --first;
    int last = index - 1;
    while (last + 1 < count && isEuropean(last) && startsNextSquare(last + 1))
        ++last;
    return (!isEuropean(first) && (!isEuropean(last) || last + 1 == count)) || (first == 0 && !isEuropean(last));
}

// A decimal point, or the comma before three more figures.
bool PartsNumber(std::span<CTextCharacter* const> characters, int index)
{
    const auto isFigure = [&](int place) {
        return place >= 0 && place < std::ssize(characters) && IsDigit(*characters[place]);
    };
    return isFigure(index - 1) && isFigure(index + 1)
           && (characters[index]->character == u'.'
               || (characters[index]->character == u',' && isFigure(index + 2) && isFigure(index + 3)));
}

// Their middles tell, as some fill little of their square.
bool AreNeighbours(const CTextCharacter& left, const CTextCharacter& right, int size)
{
    const auto isSquare = [](char16_t character) {
        return IsIdeograph(character) || IsKana(character) || IsAmong(character, u"・·%％");
    };
    return isSquare(left.character) && isSquare(right.character) && StepBetween(left, right) < 1.25 * size;
}

bool AreCellsApart(const CTextCharacter& left, const CTextCharacter& right, int size)
{
    // Full-width marks bring white of their own.
    const double maxGap = IsAsciiAlphanumeric(left) || IsAsciiAlphanumeric(right) ? 1.2 : 2;
    return GapBetween(left, right) > maxGap * size;
}

// Goes by the squares that the characters fill.
std::optional<bool> FindSpaceBesideIdeograph(const CTextCharacter& last, const CTextCharacter& first, int size)
{
    // It brings white of its own.
    if (IsAmong(last.character, u"（）") || IsAmong(first.character, u"（）") || IsFullWidthMark(first.character))
        return false;
    if (AreCellsApart(last, first, size))
        return true;
    if (IsFullWidthMark(last.character) || AreNeighbours(last, first, size))
        return false;
    return std::nullopt;
}

// Between European characters. The index is that of the second.
std::optional<bool> FindEuropeanSpace(std::span<CTextCharacter* const> characters, int index, int size)
{
    // In ideographs.
    constexpr double WidestGapInNumber = 0.5;
    constexpr double NarrowestWordSpace = 0.6;
    constexpr double NarrowestSpaceAtMark = 0.23; // where one is usual
    const CTextCharacter& last = *characters[index - 1];
    const CTextCharacter& first = *characters[index];
    const int gap = GapBetween(last, first);
    const bool isInNumber = PartsNumber(characters, index) || PartsNumber(characters, index - 1);
    if (KeepsPitch(characters, index, size) || FillSquares(characters, index, size)
        || (isInNumber && gap < WidestGapInNumber * size))
        return false;
    const bool isAtMark = IsAmong(last.character, u",/");
    return gap > (isAtMark ? NarrowestSpaceAtMark : NarrowestWordSpace) * size ? std::optional(true) : std::nullopt;
}

// Whether there is a space before a character; none where the library has to tell.
std::optional<bool> FindSpace(std::span<CTextCharacter* const> characters, int index, int size)
{
    const CTextCharacter& last = *characters[index - 1];
    const CTextCharacter& first = *characters[index];
    // At the beginning of a line it marks an item of a list.
    const auto joinsHangul = [&](int place) {
        return place > 0 && characters[place]->character == u'·'
               && (IsHangul(characters[place - 1]->character) || IsDigit(*characters[place - 1]));
    };
    if ((joinsHangul(index - 1) || joinsHangul(index)) && !AreCellsApart(last, first, size))
        return false;
    const bool areEuropean = std::max(last.character, first.character) < 0x80;
    if (const std::optional<bool> hasSpace = areEuropean ? FindEuropeanSpace(characters, index, size) : std::nullopt)
        return hasSpace;
    return FindSpaceBesideIdeograph(last, first, size);
}

} // namespace

// The library closes up what stands near an ideograph, also where both sides are European, and knows no pitch there.
void SettleIdeographSpaces(CRecognizerTextLine& line, int size)
{
    const std::vector<CTextCharacter*> characters = ListCharacters(line);
    int index = 0;
    for (CRecognizerTextWord& word : line.words) {
        index += int(CharactersOf(word).size());
        if (index == std::ssize(characters))
            break;
        if (const std::optional<bool> hasSpace = FindSpace(characters, index, size))
            SetSpaceAfter(word, *hasSpace);
    }
}

} // namespace Kestrel

#include "Pdf/LayerSteps.h"

#include <iterator>
#include <ranges>

namespace Kestrel {
namespace {

// Beside text in larger print, hardly any of which stands over or under the line.
bool IsInMargin(const CLayerLine& line, std::span<const CLayerLine> texts)
{
    constexpr double LargestPrint = 0.85;
    int across = 0;
    int apart = 0;
    bool isBeside = false;
    for (const CLayerLine& text : texts)
        if (line.fontSize <= LargestPrint * text.fontSize) {
            ++(GapBetweenLines(text, line) < 0 ? across : apart);
            isBeside |= ShiftBetween(text, line) < text.fontSize;
        }
    return isBeside && 10 * across <= apart;
}

// Whether it was painted right after a line of justified text. The cells of a table are ragged, and a number on the
// left is that of the line.
bool InterruptsText(const CLayerLine& part, const CLayerLine& before, std::span<const CLayerLine> texts)
{
    constexpr double MaxOverhang = 0.05;
    const auto isFlush = [&](const CLayerLine& text) {
        return std::abs(text.box.right - before.box.right) <= MaxOverhang * before.fontSize;
    };
    return AreInOneRow(before, part) && (CountLetters(part) > 0 || part.box.left > before.box.right)
           && 2 * std::ranges::count_if(texts, isFlush) > std::ssize(texts);
}

// An indented line after a short one.
bool BeginsParagraph(const CLayerLine& line, const CLayerLine& before)
{
    return std::min(line.box.left - before.box.left, line.box.right - before.box.right) > line.fontSize / 2;
}

} // namespace

std::vector<CLayerLine> TakeMarginNotes(std::vector<CLayerLine>& lines)
{
    // On average. Labels are shorter, and columns longer.
    constexpr size_t FewestLetters = 15;
    constexpr size_t MostLines = 3;
    constexpr double MaxPitch = 3; // in ems, of the parts of a column
    const auto isNear = [](const CLayerLine& above, const CLayerLine& line) {
        const double pitch = GetPitch(above, line);
        return pitch > 0 && pitch <= MaxPitch;
    };
    std::vector<CLayerLine> texts;
    std::ranges::copy_if(lines, std::back_inserter(texts), &CLayerLine::IsRunningText);
    std::vector<CLayerLine> notes;
    std::vector<CLayerLine> others;
    size_t count = 0;
    bool interruptText = false;
    for (const std::span<CLayerLine> part : SplitRuns(lines, isNear)) {
        const bool interrupts = !others.empty() && InterruptsText(part.front(), others.back(), texts);
        const bool isNote = interrupts || (CountLetters(part.front()) > 0 && IsInMargin(part.front(), texts));
        std::ranges::copy(part, std::back_inserter(isNote ? notes : others));
        count += isNote;
        interruptText |= interrupts;
    }
    size_t letters = 0;
    for (const CLayerLine& note : notes)
        letters += CountLetters(note);
    // What interrupts the text must be notes, unless most lines are followed by something, as in a table.
    const bool areLabels = letters < FewestLetters * count || notes.size() > MostLines * count;
    // Where print overlaps, the text itself may be part of the first one.
    if (others.empty() || 2 * count > texts.size() || (areLabels && !interruptText))
        return {};
    lines = std::move(others);
    return notes;
}

void PlaceMarginNotes(std::vector<CLayerLine>& lines, std::vector<CLayerLine> notes)
{
    const std::vector<std::span<CLayerLine>> parts = SplitRuns(notes, StandsRightUnder);
    // From the last, so that those of one paragraph keep their order.
    for (const std::span<CLayerLine> note : parts | std::views::reverse) {
        const auto shift = [&](const CLayerLine& line) { return ShiftBetween(line, note.front()); };
        size_t end = std::ranges::min_element(lines, {}, shift) - lines.begin() + 1;
        while (end < lines.size() && ContinuesPassage(lines, end) && !BeginsParagraph(lines[end], lines[end - 1]))
            ++end;
        lines.insert(lines.begin() + std::ptrdiff_t(end), note.begin(), note.end());
    }
}

} // namespace Kestrel

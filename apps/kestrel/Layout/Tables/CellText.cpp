#include "Layout/Tables/CellText.h"

#include <cstdlib>
#include <limits>
#include <utility>

namespace Kestrel {

namespace {

// Lengths are in letter sizes.
constexpr int LeastTextWidth = 14;
constexpr int LeastBlockGap = 6;
constexpr int MaxIndent = 3;
constexpr int LeastRoom = 6;

int FirstWordWidth(const CCellLine& line, const CCellStyle& style)
{
    CRect word = (style.isRightToLeft ? line.letters.back() : line.letters.front())->box;
    const auto belongs = [&](const CBlob* letter) {
        const int gap = -int(Overlap(letter->box.left, letter->box.right, word.left, word.right));
        if (3 * gap <= style.letterSize)
            word |= letter->box;
        return 3 * gap <= style.letterSize;
    };
    if (style.isRightToLeft)
        std::all_of(line.letters.rbegin(), line.letters.rend(), belongs);
    else
        std::ranges::all_of(line.letters, belongs);
    return word.Width();
}

// How far its capitals and ascenders rise above the base line.
int MeasureAscender(const CCell& cell, int letterSize)
{
    int ascender = 0;
    for (const CCellLine& line : cell.lines)
        ascender = std::max(ascender, line.box.Height());
    return std::min(ascender, 3 * letterSize / 2);
}

bool HasLineAt(const CCell& cell, int base, int letterSize)
{
    return std::ranges::any_of(
        cell.lines, [&](const CCellLine& line) { return std::abs(line.Base() - base) <= SameRow * letterSize; });
}

int GapBetween(const CCell& cell, const CCell& other)
{
    return std::max(cell.left, other.left) - std::min(cell.right, other.right);
}

// How a text runs down its cell beside the text of another one.
struct CFlow {
    int wraps = 0;     // long lines behind which there was no room for the next word
    int sentences = 0; // that run from one line into the next
    int entries = 0;   // lines that end although the next word would have fitted
};

// A sentence goes on in a line that begins with a small letter, or that stands indented between others.
CFlow FollowText(const CCell& cell, std::span<const CCell> cells, const CCellStyle& style)
{
    const int letterSize = style.letterSize;
    const int ascender = MeasureAscender(cell, letterSize);
    CFlow flow;
    int indented = 0;
    for (size_t index = 1; index < cell.lines.size(); ++index) {
        const CCellLine& line = cell.lines[index - 1];
        const CCellLine& next = cell.lines[index];
        const auto isBeside = [&](const CCell& other) {
            return &other != &cell && HasLineAt(other, line.Base(), letterSize)
                   && HasLineAt(other, next.Base(), letterSize);
        };
        if (std::ranges::none_of(cells, isBeside))
            continue;
        const auto getIndent = [&](const CCellLine& one) {
            return style.isRightToLeft ? cell.right - one.box.right : one.box.left - cell.left;
        };
        const int end = getIndent(line) + line.box.Width();
        const CBlob* first = style.isRightToLeft ? next.letters.back() : next.letters.front();
        const bool beginsSmall = next.Base() - first->box.top < ascender - letterSize / 3;
        const bool hasRoom = end + letterSize + FirstWordWidth(next, style) <= cell.right - cell.left;
        if (getIndent(next) > MaxIndent * letterSize || AreFigures(next.letters))
            return { .entries = 1 }; // a list of words or figures
        flow.entries += hasRoom;
        if (2 * getIndent(next) <= letterSize)
            flow.sentences += std::exchange(indented, 0);
        if (end > LeastTextWidth * letterSize && !hasRoom) {
            ++flow.wraps;
            flow.sentences += beginsSmall;
            indented += !beginsSmall && 2 * getIndent(next) > letterSize;
        }
    }
    return flow;
}

// Two blocks of which one begins and ends higher, as the address and the details in the head of a letter. The rows of a
// table run through.
bool AreStaggered(std::span<const CCell> cells, int letterSize)
{
    const auto isHigher = [&](const CCell& cell, const CCell& other) {
        return other.lines.front().Base() - cell.lines.front().Base() > letterSize
               && other.lines.back().Base() - cell.lines.back().Base() > letterSize
               && other.lines.front().Base() < cell.lines.back().Base() + letterSize;
    };
    return cells.size() == 2 && cells[0].lines.size() > 1 && cells[1].lines.size() > 1
           && GapBetween(cells[0], cells[1]) > LeastBlockGap * letterSize
           && (isHigher(cells[0], cells[1]) || isHigher(cells[1], cells[0]));
}

// Whether most lines of the shorter cell stand beside the white between two lines of the other.
bool AreOutOfStep(const CCell& cell, const CCell& other, const CCellStyle& style)
{
    if (cell.lines.size() > other.lines.size())
        return AreOutOfStep(other, cell, style);
    const auto isBetween = [&](const CCellLine& line) {
        int nearest = std::numeric_limits<int>::max();
        for (const CCellLine& next : other.lines)
            if (next.isText)
                nearest = std::min(nearest, std::abs(next.Base() - line.Base()));
        return line.isText && nearest > SameRow * style.letterSize && nearest < OutOfStep * style.closestPitch;
    };
    return 2 * std::ranges::count_if(cell.lines, isBetween) > std::ssize(cell.lines);
}

// Whether the lines of the cells are text that goes on: each but the last then fills its cell.
bool FillCells(std::span<const CCell> cells, const CCellStyle& style)
{
    bool hasText = false;
    for (const CCell& cell : cells) {
        for (size_t line = 0; line + 1 < cell.lines.size(); ++line) {
            const CRect& box = cell.lines[line].box;
            if ((style.isRightToLeft ? box.left - cell.left : cell.right - box.right) > LeastRoom * style.letterSize)
                return false;
        }
        hasText = hasText || cell.lines.size() > 1;
    }
    return hasText;
}

} // namespace

bool AreTextsSideBySide(std::span<const CCell> cells, bool isRuledRow, const CCellStyle& style)
{
    if (cells.size() < 2)
        return false;
    const auto areOutOfStep = [&](const CCell& cell, const CCell& next) { return AreOutOfStep(cell, next, style); };
    if (std::ranges::adjacent_find(cells, areOutOfStep) != cells.end() || AreStaggered(cells, style.letterSize))
        return true;
    if (!style.hasSmallLetters && isRuledRow) {
        const auto [fewest, most] = std::ranges::minmax(cells, {}, [](const CCell& cell) { return cell.lines.size(); });
        return (fewest.lines.size() == 1 && most.lines.size() > 1) || FillCells(cells, style);
    }
    CFlow all;
    for (const CCell& cell : cells) {
        const CFlow flow = FollowText(cell, cells, style);
        all.wraps += flow.wraps;
        all.sentences += flow.sentences;
        all.entries += flow.entries;
    }
    return all.sentences >= 2 || (isRuledRow && all.wraps > 0 && all.entries == 0);
}

} // namespace Kestrel

#include "Layout/Tables/CellText.h"

#include <array>
#include <utility>

namespace Kestrel {

namespace {

// Lengths are in letter sizes.
constexpr int LeastTextWidth = 14;
constexpr int LeastEntryWidth = 9; // a price or a date is narrower
constexpr int LeastBlockGap = 6;
constexpr int MaxIndent = 3;

// A line of a cell. Its ends are counted from the side where the text begins.
struct CCellLine {
    const CChain* start = nullptr;
    int indent = 0;
    int end = 0;

    int Base() const { return start->bodyBottom; }
};

std::vector<CCellLine> FindLines(const CCell& cell, int letterSize, bool isRightToLeft)
{
    std::vector<CCellLine> lines;
    for (const CPiece* piece : cell.pieces) {
        const CRect& box = piece->Box();
        const int indent = isRightToLeft ? cell.right - box.right : box.left - cell.left;
        if (lines.empty() || piece->Base() > lines.back().Base() + letterSize)
            lines.push_back({ &piece->chain, indent });
        CCellLine& line = lines.back();
        line.end = std::max(line.end, indent + box.Width());
        if (indent < line.indent) {
            line.indent = indent;
            line.start = &piece->chain;
        }
    }
    return lines;
}

int FirstWordWidth(const CChain& chain, int letterSize, bool isRightToLeft)
{
    CRect word = (isRightToLeft ? chain.letters.back() : chain.letters.front())->box;
    const auto belongs = [&](const CBlob* letter) {
        const int gap = -int(Overlap(letter->box.left, letter->box.right, word.left, word.right));
        if (3 * gap <= letterSize)
            word |= letter->box;
        return 3 * gap <= letterSize;
    };
    if (isRightToLeft)
        std::all_of(chain.letters.rbegin(), chain.letters.rend(), belongs);
    else
        std::all_of(chain.letters.begin(), chain.letters.end(), belongs);
    return word.Width();
}

// How far its capitals and ascenders rise above the base line.
int MeasureAscender(const CCell& cell, int letterSize)
{
    int ascender = 0;
    for (const CPiece* piece : cell.pieces)
        ascender = std::max(ascender, piece->Base() - piece->Box().top);
    return std::min(ascender, 3 * letterSize / 2);
}

bool HasLineAt(const CCell& cell, int base, int letterSize)
{
    return std::ranges::any_of(
        cell.pieces, [&](const CPiece* piece) { return std::abs(piece->Base() - base) <= SameRow * letterSize; });
}

// How a text runs down its cell beside the text of another one.
struct CFlow {
    int wraps = 0;     // long lines behind which there was no room for the next word
    int sentences = 0; // that run from one line into the next
    int entries = 0;   // lines that end although the next word would have fitted
};

// A sentence goes on in a line that begins with a small letter, or that stands indented between others.
CFlow FollowText(const CCell& cell, std::span<const CCell> cells, int letterSize, bool isRightToLeft)
{
    const std::vector<CCellLine> lines = FindLines(cell, letterSize, isRightToLeft);
    const int ascender = MeasureAscender(cell, letterSize);
    CFlow flow;
    int indented = 0;
    for (size_t index = 1; index < lines.size(); ++index) {
        const CCellLine& line = lines[index - 1];
        const CCellLine& next = lines[index];
        const auto isBeside = [&](const CCell& other) {
            return &other != &cell && other.right - other.left > LeastEntryWidth * letterSize
                   && HasLineAt(other, line.Base(), letterSize) && HasLineAt(other, next.Base(), letterSize);
        };
        if (std::ranges::none_of(cells, isBeside))
            continue;
        const CBlobList& letters = next.start->letters;
        const CBlob* first = isRightToLeft ? letters.back() : letters.front();
        const bool beginsSmall = next.Base() - first->box.top < ascender - letterSize / 3;
        const bool isLong = line.end > LeastTextWidth * letterSize;
        const int wordWidth = FirstWordWidth(*next.start, letterSize, isRightToLeft);
        const bool hasRoom = line.end + letterSize + wordWidth <= cell.right - cell.left;
        if ((hasRoom && beginsSmall) || next.indent > MaxIndent * letterSize)
            return { .entries = 1 }; // a list of words or figures
        flow.entries += hasRoom;
        if (2 * next.indent <= letterSize)
            flow.sentences += std::exchange(indented, 0);
        if (isLong && !hasRoom) {
            ++flow.wraps;
            flow.sentences += beginsSmall;
            indented += !beginsSmall && 2 * next.indent > letterSize;
        }
    }
    return flow;
}

// Two blocks of which one begins and ends higher, as the address and the details in the head of a letter. The rows of a
// table run through.
bool AreStaggered(std::span<const CCell> cells, int letterSize)
{
    const auto isHigher = [&](const CCell& cell, const CCell& other) {
        return other.Top() - cell.Top() > letterSize && other.Bottom() - cell.Bottom() > letterSize
               && other.Top() < cell.Bottom() + letterSize;
    };
    return cells.size() == 2 && !cells[0].IsOneRow(letterSize) && !cells[1].IsOneRow(letterSize)
           && cells[1].left - cells[0].right > LeastBlockGap * letterSize
           && (isHigher(cells[0], cells[1]) || isHigher(cells[1], cells[0]));
}

// Two blocks in print of different sizes, so that their lines fall out of step. The rows of a table are as far apart in
// each of its columns.
bool AreSpacedDifferently(std::span<const CCell> cells, int letterSize, bool isRightToLeft)
{
    constexpr int MinLines = 4;
    if (cells.size() != 2 || cells[1].left - cells[0].right <= LeastBlockGap * letterSize)
        return false;
    std::array<int, 2> pitches{};
    for (size_t cell = 0; cell < cells.size(); ++cell) {
        const std::vector<CCellLine> lines = FindLines(cells[cell], letterSize, isRightToLeft);
        if (std::ssize(lines) < MinLines)
            return false;
        pitches[cell] = (lines.back().Base() - lines.front().Base()) / int(lines.size() - 1);
        for (size_t line = 1; line < lines.size(); ++line)
            if (10 * std::abs(lines[line].Base() - lines[line - 1].Base() - pitches[cell]) > pitches[cell])
                return false;
    }
    const auto [closer, wider] = std::ranges::minmax(pitches);
    return 10 * wider > 11 * closer;
}

} // namespace

std::vector<CCell> FindCells(std::vector<const CPiece*> pieces, int letterSize)
{
    std::ranges::stable_sort(pieces, {}, [](const CPiece* piece) { return piece->Box().left; });
    std::vector<CCell> cells;
    for (const CPiece* piece : pieces) {
        const CRect& box = piece->Box();
        if (cells.empty() || box.left > cells.back().right + LeastCellGap * letterSize)
            cells.push_back({ {}, box.left, box.right });
        cells.back().pieces.push_back(piece);
        cells.back().right = std::max(cells.back().right, box.right);
    }
    for (CCell& cell : cells)
        std::ranges::stable_sort(cell.pieces, {}, [](const CPiece* piece) { return piece->Base(); });
    return cells;
}

bool AreTextsSideBySide(std::span<const CCell> cells, bool isRowOfGrid, int letterSize, bool isRightToLeft)
{
    CFlow all;
    for (const CCell& cell : cells) {
        const CFlow flow = FollowText(cell, cells, letterSize, isRightToLeft);
        all.wraps += flow.wraps;
        all.sentences += flow.sentences;
        all.entries += flow.entries;
    }
    return all.sentences >= 2 || (isRowOfGrid && all.wraps > 0 && all.entries == 0) || AreStaggered(cells, letterSize)
           || AreSpacedDifferently(cells, letterSize, isRightToLeft);
}

} // namespace Kestrel

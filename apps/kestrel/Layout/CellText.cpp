#include "Layout/CellText.h"

#include <utility>

namespace Kestrel {

namespace {

// Lengths are in letter sizes.
constexpr int LeastTextWidth = 14;
constexpr int LeastEntryWidth = 9; // a price or a date is narrower
constexpr int LeastBlockGap = 6;
constexpr int MaxIndent = 3;

// A line of a cell.
struct CCellLine {
    const CChain* start = nullptr;
    int right = 0;

    int Base() const { return start->bodyBottom; }
};

std::vector<CCellLine> FindLines(const CCell& cell, int letterSize)
{
    std::vector<CCellLine> lines;
    for (const CPiece* piece : cell.pieces) {
        if (lines.empty() || piece->Base() > lines.back().Base() + letterSize)
            lines.push_back({ &piece->chain, piece->Box().right });
        CCellLine& line = lines.back();
        line.right = std::max(line.right, piece->Box().right);
        if (piece->Box().left < line.start->box.left)
            line.start = &piece->chain;
    }
    return lines;
}

int FirstWordWidth(const CChain& chain, int letterSize)
{
    int right = chain.letters.front()->box.right;
    for (const CBlob* letter : chain.letters) {
        if (letter->box.left - right > letterSize / 3)
            break;
        right = std::max(right, letter->box.right);
    }
    return right - chain.box.left;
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

// A sentence goes on in a line that begins with a small letter, or that stands between others which begin further left.
CFlow FollowText(const CCell& cell, std::span<const CCell> cells, int letterSize)
{
    const std::vector<CCellLine> lines = FindLines(cell, letterSize);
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
        const bool beginsSmall = next.Base() - next.start->letters.front()->box.top < ascender - letterSize / 3;
        const int indent = next.start->box.left - cell.left;
        const bool isLong = line.right - cell.left > LeastTextWidth * letterSize;
        const bool hasRoom = line.right + letterSize + FirstWordWidth(*next.start, letterSize) <= cell.right;
        if ((hasRoom && beginsSmall) || indent > MaxIndent * letterSize)
            return { .entries = 1 }; // a list of words or figures
        flow.entries += hasRoom;
        if (2 * indent <= letterSize)
            flow.sentences += std::exchange(indented, 0);
        if (isLong && !hasRoom) {
            ++flow.wraps;
            flow.sentences += beginsSmall;
            indented += !beginsSmall && 2 * indent > letterSize;
        }
    }
    if (4 * flow.sentences < std::ssize(lines) - 1)
        flow.sentences = 0;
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

bool AreTextsSideBySide(std::span<const CCell> cells, bool isRowOfGrid, int letterSize)
{
    CFlow all;
    for (const CCell& cell : cells) {
        const CFlow flow = FollowText(cell, cells, letterSize);
        all.wraps += flow.wraps;
        all.sentences += flow.sentences;
        all.entries += flow.entries;
    }
    return all.sentences >= 2 || (isRowOfGrid && all.wraps > 0 && all.entries == 0) || AreStaggered(cells, letterSize);
}

} // namespace Kestrel

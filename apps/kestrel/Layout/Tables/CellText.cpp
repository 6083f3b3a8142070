#include "Layout/Tables/CellText.h"

#include "Layout/Columns/RowSides.h"
#include "Layout/Ink/Leaders.h"
#include "Layout/Median.h"

#include <cstdlib>
#include <limits>
#include <set>
#include <utility>

namespace Kestrel {

namespace {

// Lengths are in letter sizes.
constexpr int LeastBlockGap = 6;
constexpr size_t MinLettersOfText = 50;
constexpr int MaxIndent = 3;
constexpr int LeastRoom = 6;
constexpr int LeastWidthBeside = 5; // the numbers of the lines are narrower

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

int GapBetweenCells(const CCell& cell, const CCell& other)
{
    return std::max(cell.left, other.left) - std::min(cell.right, other.right);
}

// How the texts run down the cells of a row beside one another.
struct CFlow {
    int wraps = 0;     // lines behind which there was no room for the next word
    int longTexts = 0; // cells with long ones of these
    int entries = 0;   // lines that end although the next word would have fitted, and figures
    int sentences = 0; // that run from one long line into the next
};

// No space between the words of a sentence is as wide.
bool HasWideGap(const CCellLine& line, int letterSize)
{
    constexpr int LeastGap = 2;
    return std::ranges::adjacent_find(line.letters,
                                      [&](const CBlob* letter, const CBlob* next) {
                                          return next->box.left - letter->box.right >= LeastGap * letterSize;
                                      })
           != line.letters.end();
}

// A sentence goes on in a line that begins with a small letter, or that stands indented between others.
void FollowText(const CCell& cell, std::span<const CCell> cells, const CCellStyle& style, CFlow& flow)
{
    const int letterSize = style.letterSize;
    const int ascender = MeasureAscender(cell, letterSize);
    const bool mayBeFigures = cell.right - cell.left < LeastWidthBeside * letterSize; // old-style ones look like words
    int sentences = 0;
    int indented = 0;
    bool isLongText = false;
    bool isList = false; // of words or figures
    for (size_t index = 1; index < cell.lines.size(); ++index) {
        const CCellLine& line = cell.lines[index - 1];
        const CCellLine& next = cell.lines[index];
        const auto isBeside = [&](const CCell& other) {
            return &other != &cell && HasLineAt(other, line.Base(), letterSize)
                   && HasLineAt(other, next.Base(), letterSize);
        };
        if (next.letters.empty() || std::ranges::none_of(cells, isBeside))
            continue;
        const auto getIndent = [&](const CCellLine& one) {
            return style.isRightToLeft ? cell.right - one.box.right : one.box.left - cell.left;
        };
        const int end = getIndent(line) + line.box.Width();
        const CBlob* first = style.isRightToLeft ? next.letters.back() : next.letters.front();
        const bool beginsSmall = next.Base() - first->box.top < ascender - letterSize / 3;
        const bool hasRoom = end + letterSize + FirstWordWidth(next, style) <= cell.right - cell.left;
        const bool isFigure = AreFigures(next.letters);
        const bool isEntry =
            hasRoom || isFigure || HasLeader(line.letters) || mayBeFigures || HasWideGap(next, letterSize);
        isList = isList || isFigure || getIndent(next) > MaxIndent * letterSize;
        flow.entries += isEntry;
        flow.wraps += !isEntry;
        if (2 * getIndent(next) <= letterSize)
            sentences += std::exchange(indented, 0);
        const auto isTextBeside = [&](const CCell& other) {
            return other.right - other.left >= LeastWidthBeside * letterSize && isBeside(other);
        };
        if (end > MinWidthOfFullLine * letterSize && !isEntry && std::ranges::any_of(cells, isTextBeside)) {
            isLongText = true;
            sentences += beginsSmall;
            indented += !beginsSmall && 2 * getIndent(next) > letterSize;
        }
    }
    flow.sentences += isList ? 0 : sentences;
    flow.longTexts += isLongText;
}

// A postal code or a telephone number.
bool HasLongNumber(const CCellLine& line)
{
    constexpr ptrdiff_t MinFigures = 4;
    const auto isHigh = [&](const CBlob* letter) { return 5 * letter->Height() > 4 * line.box.Height(); };
    for (auto first = line.letters.begin(); line.letters.end() - first >= MinFigures; ++first)
        if (std::all_of(first, first + MinFigures, isHigh) && AreFigures({ first, first + MinFigures }))
            return true;
    return false;
}

// Whether they are blocks such as the addresses of the sender and the recipient: as wide as lines of text, with much
// white between them, and not as high as one another, or each with a long number near its end but not in its first
// line.
bool AreAddresses(std::span<const CCell> cells, int letterSize)
{
    constexpr size_t MinLines = 3;
    constexpr size_t MaxLines = 8;
    constexpr int LeastWidth = 8;
    constexpr int LeastGap = 5;
    bool areAlike = true;
    bool haveNumbers = true;
    for (const CCell& cell : cells) {
        const std::vector<CCellLine>& lines = cell.lines;
        const auto isNear = [&](const CCell& other) {
            return &other != &cell && GapBetweenCells(cell, other) < LeastGap * letterSize;
        };
        if (lines.size() < MinLines || lines.size() > MaxLines || std::ranges::any_of(cells, isNear)
            || Median(lines, [](const CCellLine& line) { return line.box.Width(); }) < LeastWidth * letterSize)
            return false;
        areAlike = areAlike && lines.size() == cells.front().lines.size();
        haveNumbers = haveNumbers && !HasLongNumber(lines.front())
                      && std::ranges::any_of(std::span(lines).last(2), HasLongNumber);
    }
    return cells.size() > 1 && (!areAlike || haveNumbers);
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
           && GapBetweenCells(cells[0], cells[1]) > LeastBlockGap * letterSize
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
bool AreCellsFilled(std::span<const CCell> cells, const CCellStyle& style)
{
    for (const CCell& cell : cells)
        for (size_t line = 0; line + 1 < cell.lines.size(); ++line) {
            const CRect& box = cell.lines[line].box;
            if ((style.isRightToLeft ? box.left - cell.left : cell.right - box.right) > LeastRoom * style.letterSize)
                return false;
        }
    return true;
}

// Gives each cell the room that the texts of its column have in all rows.
void WidenToColumns(std::span<CTableRow> table)
{
    const auto overlap = [](const CCell& cell, const CCell& other) {
        return Overlap(cell.left, cell.right, other.left, other.right) > 0;
    };
    std::vector<CCell> texts;
    for (const CTableRow& row : table)
        for (const CCell& cell : row.cells)
            texts.push_back({ cell.left, cell.right });
    for (CTableRow& row : table)
        for (CCell& cell : row.cells)
            for (const CCell& text : texts)
                if (overlap(text, cell) && std::ranges::none_of(row.cells, [&](const CCell& other) {
                        return &other != &cell && overlap(text, other);
                    })) {
                    cell.left = std::min(cell.left, text.left);
                    cell.right = std::max(cell.right, text.right);
                }
}

bool HasSeveralLines(const CCell& cell)
{
    return cell.lines.size() > 1;
}

// Texts that are out of step, or fill the cells of a ruled row where no small letter tells that a sentence goes on.
bool StandApart(const CTableRow& row, const CCellStyle& style)
{
    const auto areOutOfStep = [&](const CCell& cell, const CCell& next) { return AreOutOfStep(cell, next, style); };
    if (std::ranges::adjacent_find(row.cells, areOutOfStep) != row.cells.end()
        || AreStaggered(row.cells, style.letterSize))
        return true;
    return !style.hasSmallLetters && row.isRuled && std::ranges::any_of(row.cells, HasSeveralLines)
           && (!std::ranges::all_of(row.cells, HasSeveralLines) || AreCellsFilled(row.cells, style));
}

// Apart from a list of prices or pages, which has one only for each entry of the text beside it.
bool DifferInLines(std::span<const CCell> cells, int letterSize)
{
    constexpr int LeastCellWidth = 7;
    std::set<size_t> counts;
    for (const CCell& cell : cells)
        if (!HasSeveralLines(cell) || cell.right - cell.left >= LeastCellWidth * letterSize)
            counts.insert(cell.lines.size());
    return counts.size() > 1;
}

void JudgeTable(std::span<CTableRow> table, const CCellStyle& style, bool isHead)
{
    constexpr int MinHighRows = 3;
    for (CTableRow& row : table)
        row.readsByCell = isHead && AreAddresses(row.cells, style.letterSize);
    WidenToColumns(table);
    CFlow all;
    int high = 0; // rows of several lines
    // Those of them that reading line by line would tear. Where each line is a row of its own, all cells have as many,
    // and none goes on in the next.
    int torn = 0;
    for (CTableRow& row : table) {
        CFlow flow;
        for (const CCell& cell : row.cells)
            FollowText(cell, row.cells, style, flow);
        row.readsByCell = row.readsByCell || (flow.sentences >= 2 && 10 * flow.sentences > flow.wraps + flow.entries)
                          || StandApart(row, style);
        if (flow.wraps + flow.entries > 0) {
            ++high;
            torn += flow.sentences > 0 || flow.longTexts > 1 || DifferInLines(row.cells, style.letterSize);
        }
        all.wraps += flow.wraps;
        all.entries += flow.entries;
    }
    if (high >= MinHighRows && 2 * torn > high && all.wraps > 2 * all.entries)
        for (CTableRow& row : table)
            row.readsByCell = row.readsByCell || std::ranges::count_if(row.cells, HasSeveralLines) > 1;
}

} // namespace

bool HasLineAt(const CCell& cell, int base, int letterSize)
{
    return std::ranges::any_of(
        cell.lines, [&](const CCellLine& line) { return std::abs(line.Base() - base) <= SameRow * letterSize; });
}

void JudgeRows(std::span<CTableRow> rows, const CCellStyle& style)
{
    const auto hasCells = [](const CTableRow& row) { return row.cells.size() > 1; };
    // Addresses stand in the head of a letter or an invoice. A table like them mostly follows some text.
    const auto isText = [&](const CTableRow& row) {
        const auto isLong = [&](const CCellLine& line) { return line.letters.size() >= MinLettersOfText; };
        return std::ranges::any_of(row.cells.front().lines, isLong);
    };
    for (auto first = std::ranges::find_if(rows, hasCells); first != rows.end();) {
        const auto end = std::find_if_not(first, rows.end(), hasCells);
        JudgeTable({ first, end }, style, std::none_of(rows.begin(), first, isText));
        first = std::find_if(end, rows.end(), hasCells);
    }
}

} // namespace Kestrel

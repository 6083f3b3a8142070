#include "Layout/Tables/Cells.h"

#include "Bounds.h"
#include "Layout/Columns/Gutters.h"
#include "Layout/Ink/TextChains.h"
#include "Layout/Tables/CellText.h"

#include <cstdlib>
#include <iterator>
#include <limits>
#include <map>
#include <utility>

namespace Kestrel {

namespace {

bool OverlapInWidth(const CRect& box, const CRect& other)
{
    return Overlap(box.left, box.right, other.left, other.right) > 0;
}

// Whether a text beside the rule goes on above and below it, as beside the underlined sender of a letter.
bool IsBesideText(const CRect& rule, const CBlobList& letters, int letterSize)
{
    const auto hasTextBeside = [&](int top, int bottom) {
        return std::ranges::any_of(letters, [&](const CBlob* letter) {
            const int middle = (letter->box.top + letter->box.bottom) / 2;
            return middle >= top && middle < bottom
                   && Overlap(letter->box.left, letter->box.right, rule.left, rule.right) < -6 * letterSize;
        });
    };
    return hasTextBeside(rule.top - 3 * letterSize, rule.top) && hasTextBeside(rule.top, rule.top + 3 * letterSize);
}

// What stands between the level rules, from top to bottom.
std::vector<CBlobList> CutAtLevelRules(const CBlobList& column, std::span<const CRect> rules, int letterSize)
{
    std::vector<int> levels;
    for (const CRect& rule : rules)
        if (!IsBesideText(rule, column, letterSize))
            levels.push_back(rule.top);
    std::ranges::sort(levels);
    std::map<size_t, CBlobList> rows; // by the number of rules above them
    for (const CBlob* piece : column)
        rows[std::ranges::upper_bound(levels, (piece->box.top + piece->box.bottom) / 2) - levels.begin()].push_back(
            piece);
    std::vector<CBlobList> parts;
    for (auto& [above, row] : rows)
        parts.push_back(std::move(row));
    return parts;
}

// What stands between the upright rules, from left to right.
std::vector<CCell> CutAtUprightRules(const CBlobList& row, std::span<const CRect> rules)
{
    const CRect whole = BoundsOf(row, &CBlob::box);
    const int middle = (whole.top + whole.bottom) / 2;
    std::map<int, CCell> byRule; // the one on the right
    for (const CBlob* piece : row) {
        CCell cell{ whole.left, whole.right };
        for (const CRect& rule : rules) {
            if (rule.top >= middle || rule.bottom <= middle)
                continue;
            if (rule.left >= piece->box.right - piece->Width() / 2)
                cell.right = std::min(cell.right, rule.left);
            else
                cell.left = std::max(cell.left, rule.left);
        }
        byRule.try_emplace(cell.right, cell).first->second.letters.push_back(piece);
    }
    std::vector<CCell> cells;
    for (auto& [right, cell] : byRule)
        cells.push_back(std::move(cell));
    return cells;
}

// Most tables have no rules between their columns, and the white there may be as narrow as that between two words.
std::vector<CRect> FindWhiteUprights(const CBlobList& column, int letterSize)
{
    constexpr double WordGap = 1;
    constexpr int MinRows = 6;
    const std::vector<CChain> words = LinkLetters(column, WordGap);
    CChainList byRow;
    for (const CChain& word : words)
        byRow.push_back(&word);
    std::ranges::stable_sort(byRow, {}, [](const CChain* word) { return MiddleRow(*word); });
    std::vector<CRect> uprights;
    for (const CChannel& channel : FindChannels(byRow, letterSize)) {
        std::vector<CRowSide> flush = MeasureSide(byRow, channel, true, letterSize);
        std::erase_if(flush, [&](const CRowSide& row) { return row.distance >= letterSize; });
        // Above and below the table, a space between two words may lie in the channel.
        if (std::ssize(flush) >= MinRows && std::ssize(MeasureSide(byRow, channel, false, letterSize)) >= MinRows)
            uprights.emplace_back(channel.x - 1, flush.front().base - 2 * letterSize, channel.x, flush.back().base);
    }
    return uprights;
}

// What forms no line by itself, such as a dash or a number, goes with the cell beside it.
std::vector<CCell> FindCellsWithLines(std::span<CCell> cells, const CLineFinder& findLines)
{
    std::vector<CCell> texts;
    for (CCell& cell : cells) {
        for (const CRect& box : findLines(cell.letters))
            cell.lines.push_back({ box });
        if (texts.empty() || (!texts.back().lines.empty() && !cell.lines.empty())) {
            texts.push_back(std::move(cell));
            continue;
        }
        CCell& text = texts.back();
        if (text.lines.empty())
            std::swap(text, cell);
        text.letters.insert(text.letters.end(), cell.letters.begin(), cell.letters.end());
    }
    return texts;
}

// The words of one cell that stand on one line.
struct CPiece {
    CChain chain;
    bool isText = false;
    int pitch = 0; // from the line above it; 0 if there is none

    int Base() const { return chain.bodyBottom; }
    const CRect& Box() const { return chain.box; }
};

// From top to bottom.
std::vector<CPiece> FindPieces(std::span<const CCell> cells, int letterSize)
{
    constexpr int MostMarks = 5;
    std::vector<CPiece> pieces;
    for (const CCell& cell : cells) {
        for (CChain& chain : LinkLetters(cell.letters, CellGap)) {
            // A few quotes and commas line up as a word does, only higher or lower than the line.
            const bool mayBeMarks = 5 * chain.BodyHeight() < 4 * letterSize && chain.Count() <= MostMarks;
            const bool isText = IsEvidentText(chain) && !mayBeMarks;
            pieces.push_back({ std::move(chain), isText });
        }
    }
    std::ranges::stable_sort(pieces, {}, &CPiece::Base);
    for (size_t index = 0; index < pieces.size(); ++index) {
        CPiece& piece = pieces[index];
        const auto isAbove = [&](const CPiece& other) {
            return other.isText && piece.Base() - other.Base() >= std::min(other.chain.BodyHeight(), letterSize)
                   && OverlapInWidth(other.Box(), piece.Box());
        };
        const std::span above(pieces.data(), index);
        const auto nearest = std::find_if(above.rbegin(), above.rend(), isAbove);
        if (piece.isText && nearest != above.rend())
            piece.pitch = piece.Base() - nearest->Base();
    }
    return pieces;
}

// How closely lines follow one another where they do so most closely.
int MeasureClosestPitch(std::span<const CPiece> pieces, int letterSize)
{
    constexpr double Widest = 2.4;
    std::vector<int> pitches;
    for (const CPiece& piece : pieces)
        if (piece.pitch > 0)
            pitches.push_back(piece.pitch);
    if (pitches.empty())
        return int(Widest * letterSize);
    const auto close = pitches.begin() + std::ssize(pitches) / 10;
    std::ranges::nth_element(pitches, close);
    return std::min(*close, int(Widest * letterSize));
}

// Pieces that are level, or lines of two texts that are out of step.
struct CRow {
    std::span<const CPiece> pieces;
    int pitchAbove = std::numeric_limits<int>::max(); // from the rows above it
    int pitchWithin = std::numeric_limits<int>::max();
};

std::vector<CRow> GroupLevelPieces(std::span<const CPiece> pieces, int closestPitch)
{
    std::vector<CRow> rows;
    for (const CPiece& piece : pieces) {
        if (rows.empty() || piece.Base() - rows.back().pieces.back().Base() >= OutOfStep * closestPitch)
            rows.push_back({ { &piece, 0 } });
        CRow& row = rows.back();
        row.pieces = { row.pieces.data(), row.pieces.size() + 1 };
        int& pitch = piece.Base() - piece.pitch < row.pieces.front().Base() ? row.pitchAbove : row.pitchWithin;
        if (piece.pitch > 0)
            pitch = std::min(pitch, piece.pitch);
    }
    return rows;
}

// Joins the rows that stand closer to one another than to the others: the lines of a table's row, or of a text.
std::vector<std::span<const CPiece>> JoinCloseRows(std::span<const CRow> rows)
{
    constexpr int None = std::numeric_limits<int>::max();
    std::vector<std::span<const CPiece>> joined;
    int usual = None;
    for (size_t index = 0; index < rows.size(); ++index) {
        const CRow& row = rows[index];
        const int next = index + 1 < rows.size() ? rows[index + 1].pitchAbove : None;
        if (index > 0 && row.pitchAbove <= 1.15 * std::min({ usual, next, row.pitchWithin })) {
            joined.back() = { joined.back().data(), joined.back().size() + row.pieces.size() };
            usual = std::min(usual, row.pitchAbove);
        } else {
            joined.push_back(row.pieces);
            usual = None;
        }
        usual = std::min(usual, row.pitchWithin);
    }
    return joined;
}

std::vector<CCellLine> GatherLines(std::span<const CPiece* const> pieces, int letterSize)
{
    std::vector<CCellLine> lines;
    for (const CPiece* piece : pieces) {
        if (lines.empty() || piece->Base() > lines.back().Base() + letterSize)
            lines.push_back({ .isText = false });
        CCellLine& line = lines.back();
        const int base = piece->chain.letters.size() > line.letters.size() ? piece->Base() : line.Base();
        line.box |= piece->Box();
        line.box.bottom = base;
        line.isText = line.isText || piece->isText;
        line.letters.insert(line.letters.end(), piece->chain.letters.begin(), piece->chain.letters.end());
    }
    for (CCellLine& line : lines)
        std::ranges::stable_sort(line.letters, {}, [](const CBlob* letter) { return letter->box.left; });
    return lines;
}

// The cells between the white channels that run through the pieces.
std::vector<CCell> CutAtWhite(std::span<const CPiece> group, int letterSize)
{
    std::vector<const CPiece*> pieces;
    for (const CPiece& piece : group)
        pieces.push_back(&piece);
    std::ranges::stable_sort(pieces, {}, [](const CPiece* piece) { return piece->Box().left; });
    std::vector<CCell> cells;
    for (auto first = pieces.begin(); first != pieces.end();) {
        CCell& cell = cells.emplace_back((*first)->Box().left, (*first)->Box().right);
        auto end = first;
        for (; end != pieces.end() && (*end)->Box().left <= cell.right + LeastCellGap * letterSize; ++end) {
            cell.right = std::max(cell.right, (*end)->Box().right);
            cell.letters.insert(cell.letters.end(), (*end)->chain.letters.begin(), (*end)->chain.letters.end());
        }
        std::ranges::stable_sort(first, end, {}, &CPiece::Base);
        cell.lines = GatherLines({ first, end }, letterSize);
        first = end;
    }
    return cells;
}

// Where rows stand as close as the lines of their texts, a new one begins at a line that all cells have, once the first
// cell has lacked one.
std::vector<std::span<const CPiece>> PartRows(std::span<const CPiece> group, int letterSize)
{
    const std::vector<CCell> cells = CutAtWhite(group, letterSize);
    const auto isFull = [&](const CPiece& piece) {
        return std::ranges::all_of(cells, [&](const CCell& cell) { return HasLineAt(cell, piece.Base(), letterSize); });
    };
    const auto firstText = std::ranges::find_if(group, &CPiece::isText);
    const bool beginsFull = firstText != group.end() && isFull(*firstText);
    std::vector<std::span<const CPiece>> rows{ { group.data(), 0 } };
    bool hasEnded = false;
    for (const CPiece& piece : group) {
        if (isFull(piece)) {
            if (std::exchange(hasEnded, false))
                rows.push_back({ &piece, 0 });
        } else if (piece.isText) {
            hasEnded = beginsFull && !HasLineAt(cells.front(), piece.Base(), letterSize);
        }
        rows.back() = { rows.back().data(), rows.back().size() + 1 };
    }
    return rows;
}

// A number or a code may stand before a longer text.
bool AreOneRow(const CCell& cell, const CCell& next, int letterSize)
{
    constexpr int MaxNumber = 5;
    return cell.lines.size() == 1 && (next.lines.size() == 1 || cell.lines.front().box.Width() < MaxNumber * letterSize)
           && std::abs(next.lines.front().Base() - cell.lines.front().Base()) <= SameRow * letterSize;
}

// A row that reads by its cells gives a part for each. The rows between two such rows are one part.
std::vector<CBlobList> GatherParts(std::span<const CTableRow> rows, int letterSize)
{
    std::vector<CBlobList> parts;
    bool isOpen = false;
    for (const CTableRow& row : rows) {
        for (size_t cell = 0; cell < row.cells.size(); ++cell) {
            // Cells of one line that stand on one row are read together.
            const bool isNew = cell == 0
                                   ? row.readsByCell || !isOpen
                                   : row.readsByCell && !AreOneRow(row.cells[cell - 1], row.cells[cell], letterSize);
            CBlobList& part = isNew ? parts.emplace_back() : parts.back();
            part.insert(part.end(), row.cells[cell].letters.begin(), row.cells[cell].letters.end());
        }
        isOpen = !row.readsByCell;
    }
    return parts;
}

} // namespace

std::vector<CBlobList> PartCells(const CBlobList& column, const CRules& rules, int letterSize, CPageScript script,
                                 const CLineFinder& findLines)
{
    CCellStyle style{ letterSize, script.isRightToLeft, script.lettering == Lettering::Cased };
    std::vector<CRect> uprights = rules.upright;
    if (!findLines) {
        style.closestPitch =
            MeasureClosestPitch(FindPieces(std::vector{ CCell{ .letters = column } }, letterSize), letterSize);
        std::ranges::move(FindWhiteUprights(column, letterSize), std::back_inserter(uprights));
    }
    std::vector<CTableRow> rows;
    const auto add = [&](std::vector<CCell> cells, bool isRuledRow) {
        if (script.isRightToLeft)
            std::ranges::reverse(cells);
        rows.push_back({ std::move(cells), isRuledRow });
    };
    for (const CBlobList& row : CutAtLevelRules(column, rules.level, letterSize)) {
        const bool isRuledRow = CutAtUprightRules(row, rules.upright).size() > 1;
        std::vector<CCell> cells = CutAtUprightRules(row, uprights);
        if (findLines) {
            add(FindCellsWithLines(cells, findLines), isRuledRow);
            continue;
        }
        const std::vector<CPiece> pieces = FindPieces(cells, letterSize);
        if (isRuledRow)
            add(CutAtWhite(pieces, letterSize), true);
        else
            for (const std::span<const CPiece> group : JoinCloseRows(GroupLevelPieces(pieces, style.closestPitch)))
                for (const std::span<const CPiece> one : PartRows(group, letterSize))
                    add(CutAtWhite(one, letterSize), false);
    }
    JudgeRows(rows, style);
    return GatherParts(rows, letterSize);
}

} // namespace Kestrel

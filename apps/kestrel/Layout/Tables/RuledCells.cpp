#include "Layout/Tables/RuledCells.h"

#include <algorithm>
#include <limits>
#include <map>

namespace Kestrel {

namespace {

struct CRuledCell {
    CBlobList pieces;
    // Where the rules stand.
    int left = std::numeric_limits<int>::min();
    int right = std::numeric_limits<int>::max();
};

// The cells between two level rules, from left to right; a single one if no upright rule stands between them.
std::vector<CRuledCell> FindCells(const CBlobList& row, std::span<const CRect> uprightRules, int middle)
{
    std::map<int, CRuledCell> byRule; // the one on the right
    for (const CBlob* piece : row) {
        CRuledCell cell;
        for (const CRect& rule : uprightRules) {
            if (rule.top >= middle || rule.bottom <= middle)
                continue;
            if (rule.left >= piece->box.right - piece->Width() / 2)
                cell.right = std::min(cell.right, rule.left);
            else
                cell.left = std::max(cell.left, rule.left);
        }
        byRule.try_emplace(cell.right, cell).first->second.pieces.push_back(piece);
    }
    std::vector<CRuledCell> cells;
    for (auto& [right, cell] : byRule)
        cells.push_back(std::move(cell));
    return cells;
}

using CCellLines = std::vector<CRect>;

// Whether the lines of the cells are text that goes on: each but the last then fills its cell.
bool HaveRunningText(std::span<const CRuledCell> cells, std::span<const CCellLines> lines, int size, bool isRightToLeft)
{
    bool hasText = false;
    for (size_t cell = 0; cell < cells.size(); ++cell) {
        for (size_t line = 0; line + 1 < lines[cell].size(); ++line) {
            const CRect& box = lines[cell][line];
            if (isRightToLeft ? cells[cell].left + 3 * size < box.left : cells[cell].right - 3 * size > box.right)
                return false;
        }
        hasText = hasText || lines[cell].size() > 1;
    }
    return hasText;
}

// Whether a cell of one line stands beside a text of several.
bool HasLineBesideText(std::span<const CCellLines> cells)
{
    const auto [fewest, most] = std::ranges::minmax(cells, {}, &CCellLines::size);
    return fewest.size() == 1 && most.size() > 1;
}

// Whether a line stands beside the white between two others. The entries of a table that share a cell keep step.
bool AreOutOfStep(std::span<const CCellLines> cells, int size)
{
    const auto getMiddle = [](const CRect& line) { return (line.top + line.bottom) / 2; };
    const auto isBetween = [&](const CRect& line, const CCellLines& others) {
        const auto isLevel = [&](const CRect& other) {
            return 3 * std::abs(getMiddle(other) - getMiddle(line)) < size;
        };
        return others.size() > 1 && getMiddle(line) > getMiddle(others.front())
               && getMiddle(line) < getMiddle(others.back()) && std::ranges::none_of(others, isLevel);
    };
    return std::ranges::any_of(cells, [&](const CCellLines& lines) {
        return std::ranges::any_of(lines, [&](const CRect& line) {
            return std::ranges::any_of(cells, [&](const CCellLines& others) { return isBetween(line, others); });
        });
    });
}

bool ReadsByCell(std::span<const CRuledCell> cells, int size, bool isRightToLeft, const CLineFinder& findLines)
{
    if (cells.size() < 2)
        return false;
    std::vector<CCellLines> lines;
    for (const CRuledCell& cell : cells)
        lines.push_back(findLines(cell.pieces));
    return HasLineBesideText(lines) || AreOutOfStep(lines, size) || HaveRunningText(cells, lines, size, isRightToLeft);
}

} // namespace

std::vector<CBlobList> PartRuledCells(const CBlobList& column, const CRules& rules, int size, bool isRightToLeft,
                                      const CLineFinder& findLines)
{
    std::vector<int> levels;
    for (const CRect& rule : rules.level)
        levels.push_back(rule.top);
    std::ranges::sort(levels);
    std::map<size_t, CBlobList> rows; // by the number of rules above them
    for (const CBlob* piece : column)
        rows[std::ranges::upper_bound(levels, (piece->box.top + piece->box.bottom) / 2) - levels.begin()].push_back(
            piece);

    std::vector<CBlobList> parts;
    bool isOpen = false;
    for (const auto& [above, row] : rows) {
        CRect box;
        for (const CBlob* piece : row)
            box |= piece->box;
        std::vector<CRuledCell> cells = FindCells(row, rules.upright, (box.top + box.bottom) / 2);
        if (isRightToLeft)
            std::ranges::reverse(cells);
        const bool readsByCell = ReadsByCell(cells, size, isRightToLeft, findLines);
        if (readsByCell)
            for (CRuledCell& cell : cells)
                parts.push_back(std::move(cell.pieces));
        else if (isOpen)
            parts.back().insert(parts.back().end(), row.begin(), row.end());
        else
            parts.push_back(row);
        isOpen = !readsByCell;
    }
    return parts;
}

} // namespace Kestrel

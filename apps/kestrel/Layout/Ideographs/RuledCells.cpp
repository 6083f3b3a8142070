#include "Layout/Ideographs/RuledCells.h"

#include "Layout/Ideographs/IdeographRows.h"

#include <limits>
#include <map>

namespace Kestrel {

namespace {

struct CRuledCell {
    CBlobList pieces;
    int right = 0; // where the rule stands
};

// The cells between two level rules, from left to right; a single one if no upright rule stands between them.
std::vector<CRuledCell> FindCells(const CBlobList& row, std::span<const CRect> uprightRules, int middle)
{
    std::map<int, CBlobList> byRule; // the one on the right
    for (const CBlob* piece : row) {
        int right = std::numeric_limits<int>::max();
        for (const CRect& rule : uprightRules)
            if (rule.top < middle && rule.bottom > middle && rule.left >= piece->box.right - piece->Width() / 2)
                right = std::min(right, rule.left);
        byRule[right].push_back(piece);
    }
    std::vector<CRuledCell> cells;
    for (auto& [right, pieces] : byRule)
        cells.push_back({ std::move(pieces), right });
    return cells;
}

using CCellRows = std::vector<CIdeographRow>;

// Whether the lines of the cells are text that goes on: each but the last then fills its cell.
bool HaveRunningText(std::span<const CRuledCell> cells, std::span<const CCellRows> rows, int size)
{
    int texts = 0;
    for (size_t cell = 0; cell < cells.size(); ++cell) {
        for (size_t row = 0; row + 1 < rows[cell].size(); ++row)
            if (cells[cell].right - rows[cell][row].box.right > 3 * size)
                return false;
        texts += rows[cell].size() > 1;
    }
    return texts > 1;
}

// Whether a line stands beside the white between two others. The entries of a table that share a cell keep step.
bool AreOutOfStep(std::span<const CCellRows> cells, int size)
{
    const auto getMiddle = [](const CIdeographRow& row) { return (row.box.top + row.box.bottom) / 2; };
    const auto isBetween = [&](const CIdeographRow& row, const CCellRows& others) {
        const auto isLevel = [&](const CIdeographRow& other) {
            return 3 * std::abs(getMiddle(other) - getMiddle(row)) < size;
        };
        return others.size() > 1 && getMiddle(row) > getMiddle(others.front())
               && getMiddle(row) < getMiddle(others.back()) && std::ranges::none_of(others, isLevel);
    };
    return std::ranges::any_of(cells, [&](const CCellRows& rows) {
        return std::ranges::any_of(rows, [&](const CIdeographRow& row) {
            return std::ranges::any_of(cells, [&](const CCellRows& others) { return isBetween(row, others); });
        });
    });
}

bool ReadsByCell(std::span<const CRuledCell> cells, int size)
{
    std::vector<CCellRows> rows;
    for (const CRuledCell& cell : cells)
        rows.push_back(FindIdeographRows(cell.pieces, size, false));
    return HaveRunningText(cells, rows, size) || AreOutOfStep(rows, size);
}

} // namespace

std::vector<CBlobList> PartRuledCells(const CBlobList& column, const CRules& rules, int size)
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
        const bool readsByCell = ReadsByCell(cells, size);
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

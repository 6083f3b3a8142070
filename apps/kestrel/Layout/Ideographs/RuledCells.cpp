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

// Whether the lines of the cells are text that goes on: each but the last then fills its cell.
bool HaveRunningText(std::span<const CRuledCell> cells, int size)
{
    int texts = 0;
    for (const CRuledCell& cell : cells) {
        const std::vector<CIdeographRow> rows = FindIdeographRows(cell.pieces, size, false);
        for (size_t index = 0; index + 1 < rows.size(); ++index)
            if (cell.right - rows[index].box.right > 3 * size)
                return false;
        texts += rows.size() > 1;
    }
    return texts > 1;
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
        const int middle = (row.front()->box.top + row.front()->box.bottom) / 2;
        std::vector<CRuledCell> cells = FindCells(row, rules.upright, middle);
        const bool readsByCell = HaveRunningText(cells, size);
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

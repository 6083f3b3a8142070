/*
 * Rearranges lists whose numbered items were set side by side, so that the lines follow the
 * numbers. Each line of a block is cut into cells, runs of neighbouring lines are tested for
 * numbers that count down the columns, and a run that passes is replaced by one line per cell. The
 * block's text lines and its own line records are changed together, because they are matched by
 * index.
 */
#include "Text/Typography.h"

#include "Text/TextParts.h"

#include <algorithm>

namespace Kestrel {
namespace {

// That of an item such as "12.", whose figures may have been read as letters.
std::optional<int> ReadNumber(const CRecognizerTextWord& word)
{
    constexpr size_t MostDigits = 3;
    const std::u16string text = word.Best().Text();
    if (text.size() < 2 || text.size() > MostDigits + 1 || text.back() != u'.')
        return std::nullopt;
    // Each character goes through ToFigure first, and one that still is no figure rejects the
    // whole item. "12." gives 1, then 12.
    int number = 0;
    for (const char16_t character : text.substr(0, text.size() - 1)) {
        const char16_t digit = ToFigure(character);
        if (!IsFigure(digit))
            return std::nullopt;
        number = 10 * number + (digit - u'0');
    }
    return number;
}

using CRow = std::vector<CTextCell>;

// The numbers run down each column, and from the foot of one to the head of the next. The last rows may lack items.
bool IsReadByColumns(std::span<const CRow> rows)
{
    // Rows may only get shorter downwards: 3, 3, 2 cells pass, 2, 3 do not. As the last row must
    // not be empty, none is.
    const auto isLonger = [](const CRow& left, const CRow& right) { return left.size() > right.size(); };
    if (rows[0].size() < 2 || rows.back().empty() || !std::ranges::is_sorted(rows, isLonger))
        return false;
    std::optional<int> last;
    for (size_t column = 0; column < rows[0].size(); ++column) {
        for (const CRow& row : rows) {
            if (column >= row.size())
                break;
            const std::optional<int> number = ReadNumber(*row[column].first);
            // The count may start anywhere but must rise by one, also across columns: rows "1.
            // 4.", "2. 5." and "3." read as 1 to 5.
            if (!number || (last && *number != *last + 1))
                return false;
            last = number;
        }
    }
    return true;
}

void PutInColumns(CPageBlock& block, size_t first, std::span<const CRow> rows)
{
    std::vector<CRecognizerTextLine> lines;
    std::vector<CBlockLine> places;
    for (size_t column = 0; column < rows[0].size(); ++column) {
        for (size_t row = 0; row < rows.size() && column < rows[row].size(); ++row) {
            const auto cell = rows[row][column].Words();
            CWords& words = lines.emplace_back().words;
            // Splicing moves the words without copying, so the cells' iterators stay valid; the
            // emptied lines are erased below.
            words.splice(words.end(), block.text.lines[first + row].words, cell.begin(), cell.end());
            places.push_back(block.lines[first + row]);
        }
    }
    // Rows of 2, 2 and 1 cells become five lines, so the block grows.
    const auto replace = [&](auto& all, auto& part) {
        const auto place = all.erase(all.begin() + first, all.begin() + first + rows.size());
        all.insert(place, std::make_move_iterator(part.begin()), std::make_move_iterator(part.end()));
    };
    replace(block.text.lines, lines);
    replace(block.lines, places);
}

void OrderColumns(CPageBlock& block)
{
    std::vector<CRow> rows;
    for (CRecognizerTextLine& line : block.text.lines)
        rows.push_back(FindTextCells(line));
    // From below, so that the rows above stay where they are.
    for (size_t end = rows.size(); end >= 2; --end) {
        // Starting at the top finds the longest run that ends here, of two rows at least.
        for (size_t first = 0; first + 2 <= end; ++first) {
            const std::span<const CRow> list(rows.begin() + first, rows.begin() + end);
            if (IsReadByColumns(list)) {
                PutInColumns(block, first, list);
                // The loop's decrement then makes the next run end just above this list, so its
                // moved cells are not read again.
                end = first + 1;
                break;
            }
        }
    }
}

} // namespace

void OrderNumberedLists(std::span<CPageBlock> blocks)
{
    for (CPageBlock& block : blocks)
        OrderColumns(block);
}

} // namespace Kestrel

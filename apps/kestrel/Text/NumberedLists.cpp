#include "Text/Typography.h"

#include "Text/TextParts.h"

#include <algorithm>

namespace Kestrel {
namespace {

constexpr size_t MostDigits = 3;
// An item may be a long paragraph, and some of its lines may begin with a number of another kind.
constexpr size_t FarthestNeighbour = 6;

// Capitals such as L and S are initials.
char16_t GetDigit(char16_t character)
{
    return IsAmong(character, u"tfrj!|") ? u'1'
           : character == u'z'           ? u'2'
           : character == u's'           ? u'5'
                                         : ToFigure(character);
}

// A word such as "12." at the beginning of a line or behind a wide gap.
struct CItem {
    CRecognizerTextWord* word = nullptr;
    int number = 0;
    // Otherwise some of its digits were read as letters.
    bool isPlain = true;
};

std::optional<CItem> FindItem(CRecognizerTextWord& word)
{
    const std::u16string text = word.Best().Text();
    if (text.size() < 2 || text.size() > MostDigits + 1 || text.back() != u'.')
        return std::nullopt;
    CItem item{ &word };
    for (const char16_t character : text.substr(0, text.size() - 1)) {
        const char16_t digit = GetDigit(character);
        if (!IsFigure(digit))
            return std::nullopt;
        item.isPlain &= digit == character;
        item.number = 10 * item.number + (digit - u'0');
    }
    return item;
}

void SetDigits(CRecognizerTextWord& word)
{
    for (CTextCharacter& character : CharactersOf(word))
        character.character = GetDigit(character.character);
}

// The numbers of the nearest plain items before or after one, nearest first.
std::vector<int> ListNumbers(std::span<const CItem> items, size_t index, int direction)
{
    std::vector<int> numbers;
    for (size_t distance = 1; distance <= FarthestNeighbour; ++distance) {
        const size_t neighbour = index + direction * distance;
        if (neighbour < items.size() && items[neighbour].isPlain)
            numbers.push_back(items[neighbour].number);
    }
    return numbers;
}

bool Fits(int number, std::span<const int> before, std::span<const int> after)
{
    // Between "1." and "2.", a "T." is an initial.
    if ((!before.empty() && before.front() == number) || (!after.empty() && after.front() == number))
        return false;
    // Behind "10.", a "II." with a new list under it is a heading.
    const bool isHeading = !after.empty() && after.front() < number;
    return (!isHeading && std::ranges::count(before, number - 1) > 0) || std::ranges::count(after, number + 1) > 0;
}

void RestoreNumbers(std::vector<CItem>& items)
{
    for (size_t index = 0; index < items.size(); ++index) {
        CItem& item = items[index];
        if (item.isPlain || !Fits(item.number, ListNumbers(items, index, -1), ListNumbers(items, index, 1)))
            continue;
        item.isPlain = true;
        SetDigits(*item.word);
    }
}

using CRow = std::vector<CTextCell>;

// The numbers run down each column, and from the foot of one to the head of the next. The last rows may lack items.
bool IsReadByColumns(std::span<const CRow> rows)
{
    const auto isLonger = [](const CRow& left, const CRow& right) { return left.size() > right.size(); };
    if (rows[0].size() < 2 || rows.back().empty() || !std::ranges::is_sorted(rows, isLonger))
        return false;
    std::optional<int> last;
    for (size_t column = 0; column < rows[0].size(); ++column) {
        for (const CRow& row : rows) {
            if (column >= row.size())
                break;
            const std::optional<CItem> item = FindItem(*row[column].first);
            if (!item || !item->isPlain || (last && item->number != *last + 1))
                return false;
            last = item->number;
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
            words.splice(words.end(), block.text.lines[first + row].words, cell.begin(), cell.end());
            places.push_back(block.lines[first + row]);
        }
    }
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
        rows.push_back(FindCells(line));
    // From below, so that the rows above stay where they are.
    for (size_t end = rows.size(); end >= 2; --end) {
        for (size_t first = 0; first + 2 <= end; ++first) {
            const std::span<const CRow> list(rows.begin() + first, rows.begin() + end);
            if (IsReadByColumns(list)) {
                PutInColumns(block, first, list);
                end = first + 1;
                break;
            }
        }
    }
}

} // namespace

void RestoreNumberedLists(std::span<CPageBlock> blocks)
{
    std::vector<CItem> items;
    for (CRecognizerTextLine& line : LinesOf(blocks))
        for (const CTextCell& cell : FindCells(line))
            if (const std::optional<CItem> item = FindItem(*cell.first))
                items.push_back(*item);
    RestoreNumbers(items);
    for (CPageBlock& block : blocks)
        OrderColumns(block);
}

} // namespace Kestrel

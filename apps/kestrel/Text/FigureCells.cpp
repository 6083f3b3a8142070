/*
 * Rewrites signs that resemble figures in the table cells of a block, and puts back the decimal
 * sign that an amount has lost. RestoreFigureCells first sorts the cells by their content, then
 * lets the numbers and words above and below a doubtful cell decide whether it becomes figures,
 * becomes a bar or stays as it is. Decimal signs come last, and only in cells that were numbers
 * from the start. Cells refer to the words of their line, so changes reach the block; no word is
 * added or removed while they are in use.
 */
#include "Text/TypographyRules.h"

#include <unicode/uchar.h>

#include <algorithm>
#include <cstdlib>
#include <iterator>
#include <span>
#include <string_view>

namespace Kestrel {
namespace {

// Any one of the signs stands for the whole of the figures, which may be two: "Ю" alone gives
// "10".
struct CLikeness {
    std::u16string_view signs;
    std::u16string_view figures;
};

constexpr CLikeness Likenesses[] = {
    { u"Il|[]!ІΙاเ", u"1" }, { u"ПΠ", u"11" }, { u"Ю", u"10" }, { u"OoОоΟο๐", u"0" }, { u"Зз", u"3" }, { u"б", u"6" },
};

enum class CellKind { Number, LooksLikeNumber, Marks, Words };

const CLikeness* FindLikeness(char16_t character)
{
    const auto likeness =
        std::ranges::find_if(Likenesses, [=](const CLikeness& row) { return IsAmong(character, row.signs); });
    return likeness == std::end(Likenesses) ? nullptr : likeness;
}

// A single sign that is neither figure, likeness nor mark makes the whole cell Words, as in "12
// kg". A single likeness outweighs real figures, so "1O" is doubtful while "12.5" is a Number.
CellKind GetKind(const CTextCell& cell)
{
    constexpr std::u16string_view Marks = u".,:%-–—+±";
    bool hasFigure = false;
    bool hasLikeness = false;
    for (const CRecognizerTextWord& word : cell.Words()) {
        for (const CTextCharacter& sign : word.Best().characters) {
            // The Thai zero is a digit to ICU, but counts as a likeness here, so that it becomes 0
            // only where the column bears it out.
            const bool isFigure = u_isdigit(sign.character) && sign.character != u'๐';
            const bool isAlike = !isFigure && FindLikeness(sign.character) != nullptr;
            if (!isFigure && !isAlike && !IsAmong(sign.character, Marks))
                return CellKind::Words;
            hasFigure |= isFigure;
            hasLikeness |= isAlike;
        }
    }
    return hasLikeness ? CellKind::LooksLikeNumber : hasFigure ? CellKind::Number : CellKind::Marks;
}

// The bar of a timetable, where a train does not stop, is taller than the figures.
bool IsBar(const CTextCell& cell, int figureHeight)
{
    const CCharacters& characters = cell.first->Best().characters;
    // Above 1.1 times the height of a figure: where figures are 20 high, a stroke of 23 is a bar
    // and one of 22 is not.
    return cell.first == cell.last && characters.size() == 1 && IsAmong(characters.front().character, u"|Il")
           && 10 * characters.front().rect.Height() > 11 * figureHeight;
}

// Not counting those of words such as "4th".
bool HasFigure(const CRecognizerTextLine& line)
{
    return std::ranges::any_of(
        line.words,
        [](const CRecognizerTextWord& word) {
            const CCharacters& characters = word.Best().characters;
            return std::ranges::any_of(characters, IsDigit) && std::ranges::none_of(characters, IsSmallLetter);
        });
}

CCharacters WithFigures(const CCharacters& characters)
{
    // Built anew, since one sign may become two. These share its width: a "П" from 100 to 120
    // gives ones at 100 to 110 and 110 to 120.
    CCharacters figures;
    for (const CTextCharacter& sign : characters) {
        const CLikeness* const likeness = FindLikeness(sign.character);
        const std::u16string_view text = likeness ? likeness->figures : std::u16string_view(&sign.character, 1);
        const int count = int(text.size());
        for (int index = 0; index < count; ++index) {
            CTextCharacter& figure = figures.emplace_back(sign);
            figure.character = text[index];
            figure.rect.left = sign.rect.left + sign.rect.Width() * index / count;
            figure.rect.right = sign.rect.left + sign.rect.Width() * (index + 1) / count;
        }
    }
    return figures;
}

void WriteFigures(const CTextCell& cell)
{
    constexpr double WidestJoint = 0.3; // in heights of a figure
    for (CRecognizerTextWord& word : cell.Words())
        CharactersOf(word) = WithFigures(CharactersOf(word));
    // Spaces are only closed here, never opened. Before a figure 20 high, a gap below 6 is closed.
    for (auto word = cell.first; word != cell.last; ++word) {
        const CRect next = std::next(word)->Best().Rect();
        if (next.left - word->Best().Rect().right < WidestJoint * next.Height())
            SetSpaceAfter(*word, false);
    }
}

// Under "12.50" and flush with it, "7 00" has lost its point.
void RestoreDecimalSign(const CTextCell& cell, std::span<const CTextCell> numbers)
{
    constexpr size_t Cents = 2;
    const CCharacters& cents = cell.last->Best().characters;
    const CRect rect = cell.last->Best().Rect();
    // The cell must be exactly two words, the second of two figures, with no more white between
    // them than the figures are high.
    if (std::next(cell.first) != cell.last || cents.size() != Cents || !std::ranges::all_of(cents, IsDigit)
        || !IsDigit(cell.first->Best().characters.back())
        || rect.left - cell.first->Best().Rect().right > rect.Height())
        return;
    for (const CTextCell& other : numbers) {
        const std::u16string amount = other.last->Best().Text();
        // This wraps round for a short word, so the size is tested before the sign is read. In
        // "12.50" it is 2, the place of the point. The same test passes over the cell itself,
        // whose last word is just the cents.
        const size_t sign = amount.size() - Cents - 1;
        if (amount.size() <= Cents + 1 || !IsAmong(amount[sign], u".,")
            || 2 * std::abs(other.Right() - cell.Right()) > rect.Height())
            continue;
        CTextCharacter point = CharactersOf(*cell.first).back();
        point.character = amount[sign];
        // The new sign fills the gap between the words, in the lowest quarter of the height of the
        // cents.
        point.rect = { point.rect.right, rect.bottom - rect.Height() / 4, rect.left, rect.bottom };
        CharactersOf(*cell.first).push_back(point);
        SetSpaceAfter(*cell.first, false);
        return;
    }
}

} // namespace

void RestoreFigureCells(CPageBlock& block)
{
    constexpr int EnoughNumbers = 2;
    std::vector<CTextCell> numbers;
    std::vector<CTextCell> others;
    std::vector<CTextCell> doubtful;
    std::vector<int> figureHeights;
    for (CRecognizerTextLine& line : block.text.lines)
        for (const CTextCharacter* sign : ListCharacters(line))
            if (u_isdigit(sign->character))
                figureHeights.push_back(sign->rect.Height());
    for (CRecognizerTextLine& line : block.text.lines) {
        const std::vector<CTextCell> cells = FindTextCells(line);
        for (const CTextCell& cell : cells) {
            const CellKind kind = GetKind(cell);
            // Cells of marks alone, such as a dash, count neither for nor against a column of
            // numbers.
            if (kind != CellKind::Marks)
                (kind == CellKind::Number ? numbers : kind == CellKind::Words ? others : doubtful).push_back(cell);
        }
    }
    for (const CTextCell& cell : doubtful) {
        const auto isInColumn = [&](const CTextCell& other) {
            return cell.Left() < other.Right() && other.Left() < cell.Right();
        };
        // Cells rewritten in this loop are not added to the numbers, so one guess does not raise
        // the count for the next.
        const auto numberCount = std::ranges::count_if(numbers, isInColumn);
        const auto followsNumber = [&](const CTextCell& other) { return other.line < cell.line && isInColumn(other); };
        // The heads of columns, as in "U  I", have no figures beside or above them.
        if ((HasFigure(*cell.line) || std::ranges::any_of(numbers, followsNumber)) && numberCount >= EnoughNumbers
            && numberCount > std::ranges::count_if(others, isInColumn)) {
            // The median has at least one height to go by, as the column was found to hold numbers
            // and each of them has a figure.
            if (IsBar(cell, Median(figureHeights)))
                CharactersOf(*cell.first).front().character = u'|';
            else
                WriteFigures(cell);
        }
    }
    for (const CTextCell& cell : numbers)
        RestoreDecimalSign(cell, numbers);
}

} // namespace Kestrel

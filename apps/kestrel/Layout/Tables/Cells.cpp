#include "Layout/Tables/Cells.h"

#include "Layout/Ink/TextChains.h"
#include "Layout/Tables/CellText.h"
#include "Layout/Tables/PieceGroups.h"

#include <cstdlib>
#include <limits>
#include <map>
#include <optional>
#include <utility>

namespace Kestrel {

namespace {

// The parts of the chain that stand between the rules.
std::vector<CChain> CutAtRules(CChain chain, std::span<const CRect> rules)
{
    std::vector<int> cuts;
    for (const CRect& rule : rules)
        if (rule.left > chain.box.left && rule.right < chain.box.right
            && Overlap(rule.top, rule.bottom, chain.bodyTop, chain.bodyBottom) == chain.BodyHeight())
            cuts.push_back(rule.left);
    if (cuts.empty())
        return { std::move(chain) };
    std::map<ptrdiff_t, CBlobList> cells;
    for (const CBlob* letter : chain.letters)
        cells[std::ranges::count_if(cuts, [&](int cut) { return cut < letter->box.left; })].push_back(letter);
    std::vector<CChain> parts;
    for (auto& [cell, letters] : cells)
        std::ranges::move(LinkLetters(std::move(letters), CellGap), std::back_inserter(parts));
    return parts;
}

std::vector<CPiece> FindPieces(const CBlobList& column, std::span<const CRect> uprightRules, int letterSize)
{
    constexpr int MostMarks = 5;
    std::vector<CPiece> pieces;
    std::vector<CChain> chains;
    for (CChain& chain : LinkLetters(column, CellGap))
        std::ranges::move(CutAtRules(std::move(chain), uprightRules), std::back_inserter(chains));
    for (CChain& chain : chains) {
        const int size = std::min(chain.BodyHeight(), letterSize);
        // A few quotes and commas line up as a word does, only higher or lower than the line.
        const bool mayBeMarks = 5 * size < 4 * letterSize && chain.Count() <= MostMarks;
        const bool isText = IsEvidentText(chain) && !mayBeMarks;
        pieces.push_back({ std::move(chain), size, isText });
    }
    std::ranges::stable_sort(pieces, {}, &CPiece::Base);
    return pieces;
}

// Cells of one line that stand on one row are read together.
std::vector<CCell> JoinRows(std::vector<CCell> cells, int letterSize)
{
    std::vector<CCell> joined;
    for (CCell& cell : cells) {
        if (!joined.empty() && joined.back().IsOneRow(letterSize) && cell.IsOneRow(letterSize)
            && std::abs(cell.Top() - joined.back().Top()) <= SameRow * letterSize) {
            joined.back().right = cell.right;
            joined.back().pieces.insert(joined.back().pieces.end(), cell.pieces.begin(), cell.pieces.end());
        } else {
            joined.push_back(std::move(cell));
        }
    }
    return joined;
}

// Pieces that are read together: rows of them, or texts that stand side by side.
struct CPart {
    std::vector<const CPiece*> pieces;
    bool readsByCell = false;
};

// Whether the lines of the cells go on in the next part, as those of two addresses do. Between the rows of a table
// there is more room than between the lines of a cell.
bool GoesOnIn(const CPart& part, const CPart& next, int letterSize)
{
    constexpr double WidestPitch = 3.2;
    if (!part.readsByCell || (!next.readsByCell && next.pieces.size() > 1))
        return false;
    const std::vector<CCell> cells = FindCells(part.pieces, letterSize);
    std::vector<const CPiece*> both = part.pieces;
    both.insert(both.end(), next.pieces.begin(), next.pieces.end());
    const std::vector<CCell> joined = FindCells(std::move(both), letterSize);
    if (joined.size() != cells.size())
        return false;
    int usual = int(WidestPitch * letterSize);
    int pitchToNext = 0;
    for (size_t cell = 0; cell < joined.size(); ++cell) {
        const std::vector<const CPiece*>& lines = joined[cell].pieces;
        for (size_t line = 1; line < lines.size(); ++line) {
            const int pitch = lines[line]->Base() - lines[line - 1]->Base();
            if (line == cells[cell].pieces.size())
                pitchToNext = std::max(pitchToNext, pitch);
            else if (pitch > letterSize)
                usual = std::min(usual, 6 * pitch / 5);
        }
    }
    return pitchToNext <= usual;
}

void Append(const std::vector<const CPiece*>& pieces, std::vector<const CPiece*>& all)
{
    all.insert(all.end(), pieces.begin(), pieces.end());
}

// How far the lines of the part stand below those above them.
int PitchBetween(const CPart& above, const CPart& part)
{
    std::optional<int> pitch;
    for (const CPiece* piece : part.pieces)
        for (const CPiece* other : above.pieces)
            if (piece->isText && other->isText
                && Overlap(piece->Box().left, piece->Box().right, other->Box().left, other->Box().right) > 0)
                pitch = std::min(pitch.value_or(std::numeric_limits<int>::max()), piece->Base() - other->Base());
    return pitch.value_or(part.pieces.front()->Base() - above.pieces.front()->Base());
}

bool IsRuleBetween(const CPart& above, const CPart& part, std::span<const CRect> levelRules)
{
    const CPiece& last = *above.pieces.back();
    const CPiece& first = *part.pieces.front();
    return std::ranges::any_of(levelRules, [&](const CRect& rule) {
        return rule.top >= last.Base() && rule.bottom <= first.Base() && rule.left <= first.Box().left
               && rule.right >= first.Box().right;
    });
}

bool HasRuleBetweenCells(std::span<const CCell> cells, std::span<const CRect> uprightRules)
{
    return std::ranges::any_of(
        uprightRules,
        [&](const CRect& rule) {
            return rule.top < cells.front().Top() && rule.bottom > cells.front().Bottom()
                   && rule.left > cells.front().left && rule.right < cells.back().right;
        });
}

// Joins the rows that stand closer to one another than to the others, if they are lines of texts side by side.
std::vector<CPart> JoinTextsSideBySide(std::vector<CPart> rows, const CRules& rules, int letterSize, bool isRightToLeft)
{
    std::vector<int> pitches{ std::numeric_limits<int>::max() };
    for (size_t row = 1; row < rows.size(); ++row)
        pitches.push_back(PitchBetween(rows[row - 1], rows[row]));
    pitches.push_back(std::numeric_limits<int>::max());
    std::vector<bool> isBelowRule{ false };
    for (size_t row = 1; row < rows.size(); ++row)
        isBelowRule.push_back(IsRuleBetween(rows[row - 1], rows[row], rules.level));
    isBelowRule.push_back(false);

    std::vector<CPart> parts;
    for (size_t first = 0, end = 0; first < rows.size(); first = end) {
        CPart joined{ .readsByCell = true };
        do {
            Append(rows[end++].pieces, joined.pieces);
        } while (end < rows.size() && !isBelowRule[end]
                 && pitches[end] <= 1.2 * std::min(pitches[end - 1], pitches[end + 1]));
        const std::vector<CCell> cells = FindCells(joined.pieces, letterSize);
        if (AreTextsSideBySide(cells, isBelowRule[first] && HasRuleBetweenCells(cells, rules.upright), letterSize,
                               isRightToLeft))
            parts.push_back(std::move(joined));
        else
            std::move(rows.begin() + first, rows.begin() + end, std::back_inserter(parts));
    }
    return parts;
}

// In the order of their first lines.
std::vector<CPart> FindParts(std::vector<CPiece>& pieces, int letterSize)
{
    const CPieceGroups groups(pieces);
    std::map<size_t, CPart> groupParts;
    for (const CPiece& piece : pieces) {
        CPart& part = groupParts[piece.group];
        part.pieces.push_back(&piece);
        part.readsByCell = groups.IsOutOfStep(piece.group);
    }
    std::vector<CPart> parts;
    for (auto& [group, part] : groupParts) {
        // The commas of a line lie lower than its letters.
        const bool isSameRow = !parts.empty() && !parts.back().readsByCell && !part.readsByCell
                               && PitchBetween(parts.back(), part) < letterSize;
        if (isSameRow)
            Append(part.pieces, parts.back().pieces);
        else
            parts.push_back(std::move(part));
    }
    return parts;
}

std::vector<CPart> JoinContinuedParts(std::vector<CPart> parts, int letterSize)
{
    std::vector<CPart> joined;
    for (CPart& part : parts) {
        part.readsByCell = part.readsByCell && FindCells(part.pieces, letterSize).size() > 1;
        const bool goesOn =
            !joined.empty()
            && (joined.back().readsByCell ? GoesOnIn(joined.back(), part, letterSize) : !part.readsByCell);
        if (goesOn)
            Append(part.pieces, joined.back().pieces);
        else
            joined.push_back(std::move(part));
    }
    return joined;
}

CBlobList CollectLetters(std::span<const CPiece* const> pieces)
{
    CBlobList letters;
    for (const CPiece* piece : pieces)
        letters.insert(letters.end(), piece->chain.letters.begin(), piece->chain.letters.end());
    return letters;
}

} // namespace

std::vector<CBlobList> PartCells(const CBlobList& column, const CRules& rules, int letterSize, bool isRightToLeft)
{
    std::vector<CPiece> pieces = FindPieces(column, rules.upright, letterSize);
    std::vector<CPart> parts = FindParts(pieces, letterSize);
    parts = JoinTextsSideBySide(std::move(parts), rules, letterSize, isRightToLeft);
    parts = JoinContinuedParts(std::move(parts), letterSize);

    std::vector<CBlobList> texts;
    for (const CPart& part : parts) {
        if (!part.readsByCell) {
            texts.push_back(CollectLetters(part.pieces));
            continue;
        }
        std::vector<CCell> cells = JoinRows(FindCells(part.pieces, letterSize), letterSize);
        if (isRightToLeft)
            std::ranges::reverse(cells);
        for (const CCell& cell : cells)
            texts.push_back(CollectLetters(cell.pieces));
    }
    return texts;
}

} // namespace Kestrel

/*
 * Lifts the ink of a block's lines off the scan and sets it on level base lines, one line below
 * the other, as a bilevel image for the recognizer. AddLine measures the height of a line and has
 * Place or PlaceAlong record its blobs as placements; AddCells then enters it in the block, split
 * where marks stand far apart. The image is painted after the last line, since its size is known
 * only then. CutOut and ToScan work from the same placements, and JoinSplitLines takes back the
 * split.
 */
#include "Layout/StraightBlock.h"

#include <cmath>
#include <limits>
#include <numeric>

namespace Kestrel {

namespace {

// In pixels: the white at the left and right of the block, and between a drop capital and the
// text.
constexpr int Margin = 8;
// In x-heights: the least room above and below a base line.
constexpr double Ascent = 2.0;
constexpr double Descent = 0.8;
// The same in heights of an ideograph. The recognizer looks for furigana in the upper half of the room above.
constexpr double IdeographAscent = 1.25;
constexpr double IdeographDescent = 0.3;
// In x-heights.
constexpr double WidestLetter = 1.5;
constexpr double LongestDash = 2.5;
constexpr double DashGap = 1.5; // beside a dash for nil, which may stand close to the next figure
constexpr int MinLoneLetters = 2;

// Only underlines join so many letters. They and what touches them are set straight column by column.
bool IsUnderlined(const CBlob& blob, const CScanLine& line)
{
    // With an x-height of 20, a blob has to be wider than 120 pixels.
    constexpr int LongestWord = 6;
    return blob.Width() > LongestWord * line.xHeight;
}

// The highest and the lowest row of the base line that the blob is set by.
std::pair<int, int> FindBaseRows(const CBlob& blob, const CScanLine& line)
{
    const int middle = Round(line.base.Under(blob));
    std::pair rows(middle, middle);
    // For an ordinary blob the loop ends at once, and both rows are the same. An underlined one is
    // cut where the base line steps, so its pieces move by different amounts and need the room of
    // the extremes.
    for (int x = blob.scanBox.left; IsUnderlined(blob, line) && x < blob.scanBox.right; ++x) {
        const int row = Round(line.base.At(x));
        rows = { std::min(rows.first, row), std::max(rows.second, row) };
    }
    return rows;
}

// A short line that starts or ends under or above a line of text, in the same size, is no dirt however it reads.
bool AdjoinsText(const CScanLine& line, const CScanLine& text)
{
    // Positive where the line starts to the left of the text. It may start almost four x-heights
    // further left, but less than one further right.
    const double indent = text.left - line.left;
    return ((indent > -line.xHeight && indent < 4 * line.xHeight) || std::abs(text.right - line.right) < line.xHeight)
           && std::abs(line.xHeight - text.xHeight) < 0.15 * text.xHeight;
}

// Those that neither look like text nor belong to such a line.
std::vector<bool> FindDoubtfulLines(const CScanBlock& lines)
{
    std::vector<bool> areText;
    for (const CScanLine& line : lines)
        areText.push_back(JudgeLine(line) == LineVerdict::Text);
    std::vector<bool> areDoubtful;
    for (int index = 0; index < std::ssize(lines); ++index) {
        const auto adjoins = [&](int other) {
            return other >= 0 && other < std::ssize(lines) && areText[other] && AdjoinsText(lines[index], lines[other]);
        };
        // A line that is kept for the sake of its neighbour does not vouch for the next one:
        // areText stays as judged.
        areDoubtful.push_back(!areText[index] && !adjoins(index - 1) && !adjoins(index + 1));
    }
    return areDoubtful;
}

} // namespace

// Needs at least one line. The left edge and the widest drop capital must be known before any line
// is placed, as all share one shift. With ink from column 300 and a capital 40 wide, the shift is
// 8 + 48 - 300 = -244: the capital takes columns 8 to 48, and the text starts at 56.
CStraightBlock::CStraightBlock(const CScanBlock& lines, int resolution)
{
    int left = std::numeric_limits<int>::max();
    int capitalWidth = 0;
    for (const CScanLine& line : lines) {
        for (const CBlob& blob : line.ink)
            left = std::min(left, blob.scanBox.left);
        capitalWidth = std::max(capitalWidth, line.dropCapital ? line.dropCapital->Width() + Margin : 0);
    }
    for (const CScanLine& line : lines)
        AddLine(line, Margin + capitalWidth - left);
    doubtfulLines_ = FindDoubtfulLines(lines);

    // A drop capital may hang below the last line, so the placements count as well as the lines.
    CRect extent(0, 0, 1, block_.lines.back().bottom);
    for (const CPlacement& placement : placements_)
        extent |= placement.rect.Shifted(Margin, 1);
    const CPix bilevel = Own(pixCreate(extent.right, extent.bottom, 1));
    for (const CPlacement& placement : placements_)
        Paint(bilevel, placement.pixels, placement.rect.left, placement.rect.top);
    image_ = std::make_unique<CPageImage>(extent.right, extent.bottom, resolution, ToBytes(bilevel));
    block_.image = image_.get();
    block_.area = extent;
}

void CStraightBlock::AddLine(const CScanLine& line, int shiftRight)
{
    const bool isIdeographic = line.lettering == Lettering::Ideographic;
    int ascent = Round((isIdeographic ? IdeographAscent : Ascent) * line.xHeight);
    int descent = Round((isIdeographic ? IdeographDescent : Descent) * line.xHeight);
    for (const CBlob& blob : line.ink) {
        // The piece over the lowest base row rises highest, and the one over the highest row sinks
        // lowest. With base rows 100 to 104 and a box from 80 to 110, that takes 26 rows above and
        // 12 below, two of them to spare.
        const auto [highest, lowest] = FindBaseRows(blob, line);
        ascent = std::max(ascent, lowest - blob.scanBox.top + 2);
        descent = std::max(descent, blob.scanBox.bottom - highest + 2);
    }
    CBlockLine straight;
    // The cells of a line share its bottom, so the last one entered tells where the next line
    // starts.
    straight.top = block_.lines.empty() ? 0 : block_.lines.back().bottom;
    straight.baseLine = straight.top + ascent;
    straight.meanLine = straight.baseLine - std::max(1, Round(line.xHeight));
    straight.bottom = straight.baseLine + descent;

    const size_t firstPlacement = placements_.size();
    for (size_t index = 0; index < line.ink.size(); ++index) {
        const CBlob& blob = line.ink[index];
        const int shift = shiftRight + (line.shifts.empty() ? 0 : line.shifts[index]);
        if (IsUnderlined(blob, line))
            PlaceAlong(blob, line.base, shift, straight.baseLine);
        else
            Place(blob, shift, straight.baseLine - Round(line.base.Under(blob)));
    }
    if (const std::optional<CBlob>& capital = line.dropCapital) {
        Place(*capital, Margin - capital->scanBox.left, straight.top + 1 - capital->scanBox.top);
        // Before AddCells, so that the number of lines is still the index of this line's first
        // cell.
        block_.dropCaps.push_back({ placements_.back().rect, int(block_.lines.size()) });
    }
    AddCells(straight, firstPlacement, line.xHeight);
}

void CStraightBlock::AddCells(CBlockLine line, size_t firstPlacement, double xHeight)
{
    std::vector<CRect> marks;
    for (const CPlacement& placement : std::span(placements_).subspan(firstPlacement))
        marks.push_back(placement.rect);
    std::ranges::sort(marks, {}, &CRect::left);
    const auto isLoneLetter = [&](const CRect& cell) { return cell.Width() < WidestLetter * xHeight; };
    // The recognizer would take one that stands alone for dirt.
    const auto isDash = [&](const CRect& cell) {
        // With an x-height of 20: less than 50 wide, at most 6 high, and at least twice as wide as
        // high.
        return cell.Width() >= 2 * cell.Height() && cell.Width() < LongestDash * xHeight && 3 * cell.Height() < xHeight;
    };
    std::vector<CRect> cells;
    for (const CRect& mark : marks) {
        // The last cell is judged as it has grown so far, so marks joined to a dash may end its
        // being one.
        const bool isBesideDash = !cells.empty() && (isDash(cells.back()) || isDash(mark));
        if (cells.empty() || mark.left - cells.back().right > (isBesideDash ? DashGap : CellGap) * xHeight)
            cells.push_back(mark);
        cells.back() |= mark;
    }
    // Ordinary words with a wide gap stay one line. A dash in the first cell is no reason to
    // split. Only the number of cells matters from here on, so the first may stand for the whole
    // line.
    if (std::ranges::count_if(cells, isLoneLetter) < MinLoneLetters
        && std::none_of(cells.begin() + 1, cells.end(), isDash))
        cells.resize(1);
    cellCounts_.push_back(int(cells.size()));
    // Neighbours meet halfway across the gap. Cells at 10 to 20, 100 to 110 and 200 to 215 are
    // parted at 60 and 155; the outer limits stay as they were.
    for (size_t cell = 1; cell < cells.size(); ++cell) {
        CBlockLine before = line;
        before.rightLimit = line.leftLimit = std::midpoint(cells[cell - 1].right, cells[cell].left);
        before.isClosed = before.isBounded = line.isBounded = true;
        block_.lines.push_back(before);
    }
    block_.lines.push_back(line);
}

void CStraightBlock::JoinSplitLines(CPageBlock& block) const
{
    std::vector<CRecognizerTextLine>& texts = block.text.lines;
    // Gives each cell an entry to take words from, even if fewer came back.
    texts.resize(block.lines.size());
    size_t cell = 0;
    for (size_t line = 0; line < cellCounts_.size(); ++line) {
        block.lines[line] = block.lines[cell];
        block.lines[line].rightLimit = block.lines[cell + cellCounts_[line] - 1].rightLimit;
        block.lines[line].isBounded = false;
        std::list<CRecognizerTextWord> words;
        for (int count = 0; count < cellCounts_[line]; ++count)
            words.splice(words.end(), texts[cell++].words);
        texts[line].words = std::move(words);
    }
    block.lines.resize(cellCounts_.size());
    texts.resize(cellCounts_.size());
}

// If an underline moved as one piece, its ends would run into the letters above them.
void CStraightBlock::PlaceAlong(const CBlob& blob, const CBaseCurve& base, int shiftRight, int baseLine)
{
    const CRect& box = blob.scanBox;
    // Cuts the blob into runs of columns over which the rounded base line keeps to one row. Each
    // run has at least one column, so the loop moves on.
    for (int left = box.left, right = left; left < box.right; left = right) {
        const int row = Round(base.At(left));
        while (right < box.right && Round(base.At(right)) == row)
            ++right;
        const CPix part = Own(pixCreate(right - left, box.Height(), 1));
        Paint(part, blob.pixels, box.left - left, 0);
        Place({ .pixels = part, .scanBox = { left, box.top, right, box.bottom } }, shiftRight, baseLine - row);
    }
}

void CStraightBlock::Place(const CBlob& blob, int shiftRight, int shiftDown)
{
    // The opposite shift is kept, so that ToScan can take the ink back exactly.
    placements_.push_back({ blob.scanBox.Shifted(shiftRight, shiftDown), { -shiftRight, -shiftDown }, blob.pixels });
}

CPix CStraightBlock::CutOut(const CRect& rect) const
{
    CPix part = Own(pixCreate(rect.Width(), rect.Height(), 1));
    for (const CPlacement& placement : placements_)
        if (placement.rect.Intersects(rect))
            Paint(part, placement.pixels, placement.rect.left - rect.left, placement.rect.top - rect.top);
    return part;
}

CRect CStraightBlock::ToScan(const CRect& rect) const
{
    CRect result;
    // Ink goes back piece by piece, since letters side by side may have moved by different
    // amounts.
    for (const CPlacement& placement : placements_)
        result |= (placement.rect & rect).Shifted(placement.toScan.x, placement.toScan.y);
    if (!result.IsEmpty())
        return result;
    // A space, or a base line: it moves as the nearest ink does.
    const auto distance = [&](const CPlacement& placement) {
        const CRect& ink = placement.rect;
        // Rows weigh more, to stay on the same line: ink 200 columns away on the same base counts
        // 200, ink 30 rows away in the same column 240.
        return std::abs(ink.left - rect.left) + 8 * std::abs(ink.bottom - rect.bottom);
    };
    // Needs at least one placement.
    const CPoint toScan = std::ranges::min_element(placements_, {}, distance)->toScan;
    return rect.Shifted(toScan.x, toScan.y);
}

} // namespace Kestrel

#include "Layout/Ideographs/IdeographLines.h"

#include "Bounds.h"
#include "Layout/Columns/Columns.h"
#include "Layout/Ideographs/IdeographRows.h"
#include "Layout/Ideographs/WritingDirection.h"
#include "Layout/Ink/TextChains.h"
#include "Layout/Lines/LineInk.h"
#include "Layout/Median.h"
#include "Layout/Tables/Cells.h"

#include <cmath>
#include <ranges>

namespace Kestrel {

namespace {

// In heights of an ideograph: how far its foot lies below that of European letters, and how high those are at most.
constexpr double EuropeanRise = 0.1;
constexpr double MaxEuropeanHeight = 1.3;
constexpr double MaxCharacterWidth = 1.1;
// So many square characters tell the size of their line.
constexpr size_t MinSquaresForSize = 4;

// The rules for columns and cells measure by small letters. An ideograph has the width of two.
int ToLetterSize(int ideographSize)
{
    return ideographSize / 2;
}

// Pieces that are taken together.
struct CCluster {
    CBlobList pieces;
    CRect box;
    CRect scanBox;
};

// Joins the pieces that stand above each other, and the neighbours that fit into a width together.
std::vector<CCluster> FindClusters(CBlobList pieces, double maxWidth)
{
    std::ranges::stable_sort(pieces, {}, [](const CBlob* piece) { return piece->box.left; });
    std::vector<CCluster> clusters;
    for (const CBlob* piece : pieces) {
        const bool isApart = clusters.empty()
                             || (2 * (clusters.back().box.right - piece->box.left)
                                     < std::min(piece->Width(), clusters.back().box.Width())
                                 && piece->box.right - clusters.back().box.left > maxWidth);
        CCluster& cluster = isApart ? clusters.emplace_back() : clusters.back();
        cluster.pieces.push_back(piece);
        cluster.box |= piece->box;
        cluster.scanBox |= piece->scanBox;
    }
    return clusters;
}

// A row and those of its characters that are as wide as high, and fill it. Few European letters are like that.
struct CMeasuredRow {
    CIdeographRow row;
    std::vector<CCluster> squares{};
    double size = 0;
    bool isEuropean = false;
};

CMeasuredRow Measure(CIdeographRow row)
{
    std::vector<CCluster> stacks = FindClusters(row.pieces, 0);
    std::ranges::stable_sort(stacks, {}, [](const CCluster& stack) { return stack.box.Height(); });
    const int tall = stacks[stacks.size() * 9 / 10].box.Height();
    CMeasuredRow measured{ std::move(row) };
    for (CCluster& stack : stacks) {
        const CRect& box = stack.box;
        const bool isPlainLetter = stack.pieces.size() == 1 && box.Height() < 0.85 * measured.row.box.Height();
        if (box.Height() >= 0.8 * tall && box.Width() >= 0.8 * box.Height() && box.Width() <= 1.3 * box.Height()
            && !isPlainLetter)
            measured.squares.push_back(std::move(stack));
    }
    if (!measured.squares.empty())
        measured.size = measured.squares[measured.squares.size() * 3 / 4].box.Height();
    return measured;
}

bool TellsItsSize(const CMeasuredRow& row)
{
    return row.size > 0 && row.squares.size() >= MinSquaresForSize;
}

using CRowRun = std::vector<CMeasuredRow>;

// A row that is too short or too European to be measured has the size of the body text, if that is at all possible.
void SettleSizes(std::span<CRowRun> columns, int roughSize)
{
    std::vector<double> sizes;
    for (const CMeasuredRow& row : columns | std::views::join)
        if (TellsItsSize(row))
            sizes.insert(sizes.end(), row.squares.size(), row.size);
    const double usual = sizes.empty() ? roughSize : Median(sizes);
    const auto isOnePiece = [](const CCluster& square) { return square.pieces.size() == 1; };
    for (CMeasuredRow& row : columns | std::views::join) {
        // Small letters without ascenders pass for squares.
        if (row.size < 0.75 * usual && std::ranges::all_of(row.squares, isOnePiece))
            row.squares.clear();
        const double tolerance = TellsItsSize(row) ? 0.07 : 0.15;
        if (std::abs(row.size - usual) <= tolerance * usual || (row.size < usual && !TellsItsSize(row)))
            row.size = row.row.box.Height() <= MaxEuropeanHeight * usual
                           ? usual
                           : std::max(row.size, row.row.box.Height() / 1.1);
    }
}

// A line goes through the middles of its square characters. Without any, it is set by the feet of its letters.
CBaseCurve FitBase(const CMeasuredRow& row, double slope)
{
    std::vector<CBlob> feet;
    const auto addFoot = [&](CRect box, double bottom) {
        box = box.Shifted(0, Round(bottom) - box.bottom);
        feet.push_back({ nullptr, box, box });
    };
    const bool hasSquares =
        std::ranges::any_of(row.squares, [&](const CCluster& square) { return square.box.Height() > 0.86 * row.size; });
    if (hasSquares)
        for (const CCluster& character : FindClusters(row.row.pieces, MaxCharacterWidth * row.size))
            if (const CRect& box = character.scanBox; box.Height() > 0.8 * row.size)
                addFoot(box, (box.top + box.bottom + row.size) / 2);
    if (feet.empty())
        for (const CCluster& letter : FindClusters(row.row.pieces, 0))
            addFoot(letter.scanBox, letter.scanBox.bottom + EuropeanRise * row.size);
    CBlobList list;
    for (const CBlob& foot : feet)
        list.push_back(&foot);
    return CBaseCurve(list, slope);
}

CBlob Merge(const CCluster& cluster)
{
    if (cluster.pieces.size() == 1)
        return *cluster.pieces.front();
    CBlob whole{ Own(pixCreate(cluster.scanBox.Width(), cluster.scanBox.Height(), 1)), cluster.scanBox,
                 cluster.scanBox };
    for (const CBlob* piece : cluster.pieces) {
        Paint(whole.pixels, piece->pixels, piece->scanBox.left - whole.scanBox.left,
              piece->scanBox.top - whole.scanBox.top);
        whole.ink += piece->ink;
    }
    return whole;
}

class CLineMaker {
public:
    CLineMaker(const CMeasuredRow& row, double slope) : row_(row), base_(FitBase(row, slope)), pieces_(row.row.pieces)
    {
    }

    const CIdeographRow& Row() const { return row_.row; }
    // A dot or a dash in the band of the line.
    bool Claims(const CBlob& blob) const
    {
        const double size = row_.size;
        const double base = base_.Under(blob);
        return blob.box.right > row_.row.box.left - 1.5 * size && blob.box.left < row_.row.box.right + 1.5 * size
               && blob.scanBox.top > base - 1.12 * size && blob.scanBox.bottom < base + 0.22 * size
               && blob.Width() < 3 * size;
    }
    void Add(const CBlob& blob) { (blob.ink > std::pow(row_.size / 15, 2) ? pieces_ : crumbs_).push_back(&blob); }

    // What is smaller than any dot is dirt, unless it lies so close to a stroke that it has broken off.
    void KeepCrumbsOfCharacters()
    {
        const int reach = int(row_.size / 12);
        const auto isBrokenOff = [&](const CBlob* crumb) {
            return std::ranges::any_of(pieces_, [&](const CBlob* stroke) {
                return stroke->scanBox.Inflated(reach, 1).Contains(crumb->scanBox);
            });
        };
        const auto broken = std::ranges::stable_partition(crumbs_, std::not_fn(isBrokenOff));
        pieces_.insert(pieces_.end(), broken.begin(), broken.end());
        crumbs_.erase(broken.begin(), broken.end());
    }
    const CBlobList& Crumbs() const { return crumbs_; }
    // Whether it lies where a full stop does: at the foot of a character, with white behind it.
    bool IsFullStop(const CBlob& crumb) const
    {
        const int near = int(row_.size / 3);
        const CRect& box = crumb.scanBox;
        const double elevation = (base_.Under(crumb) - box.bottom) / row_.size;
        const CRect before(box.left - near, int(box.bottom - row_.size), box.left, box.bottom);
        const CRect after(box.left, int(box.bottom - row_.size), box.right + near, box.bottom);
        const auto touches = [&](const CRect& area) {
            return std::ranges::any_of(pieces_, [&](const CBlob* piece) { return piece->scanBox.Intersects(area); });
        };
        return elevation > 0 && elevation < 0.25 && touches(before) && !touches(after);
    }
    void RestoreFullStops()
    {
        const int side = std::max(Round(row_.size / 12), 1);
        for (const CBlob* crumb : crumbs_) {
            if (!IsFullStop(*crumb))
                continue;
            const CPix dot = Own(pixCreate(side, side, 1));
            pixSetAll(dot.get());
            fullStops_.push_back(MakeBlob(dot, { crumb->scanBox.left, crumb->scanBox.bottom - side }));
        }
        for (const CBlob& fullStop : fullStops_)
            pieces_.push_back(&fullStop);
    }

    CScanLine Make()
    {
        CScanLine line{ .base = base_, .lettering = Lettering::Ideographic, .xHeight = row_.size, .ascent = row_.size };
        // Each character is one piece of ink from here on, so that straightening cannot pull it apart.
        for (const CCluster& character : FindClusters(pieces_, MaxCharacterWidth * row_.size))
            line.ink.push_back(Merge(character));
        line.letterCount = int(line.ink.size());
        line.left = line.ink.front().scanBox.left;
        line.right = line.ink.back().scanBox.right;
        line.row = row_.row.box.bottom;
        for (const CBlob* kana : row_.row.furigana)
            line.ink.push_back(*kana);
        return line;
    }

private:
    const CMeasuredRow& row_;
    CBaseCurve base_;
    CBlobList pieces_;
    CBlobList crumbs_;
    std::vector<CBlob> fullStops_;
};

// Thin print keeps a pixel or two of its full stops. Dirt lies anywhere.
void RestoreFullStops(std::span<CLineMaker> makers)
{
    int stops = 0;
    int others = 0;
    for (CLineMaker& maker : makers) {
        maker.KeepCrumbsOfCharacters();
        for (const CBlob* crumb : maker.Crumbs())
            ++(maker.IsFullStop(*crumb) ? stops : others);
    }
    if (stops > others)
        for (CLineMaker& maker : makers)
            maker.RestoreFullStops();
}

// Whether something between two spaces consists of nothing but high stacks, as 朝 and 月 do. A bracket is narrower.
bool HasHighWord(std::span<const CCluster> stacks, double size)
{
    CRect word;
    bool isHigh = false;
    const auto isFound = [&] { return isHigh && word.Width() > 0.35 * size; };
    for (const CCluster& stack : stacks) {
        if (word.IsEmpty() || stack.box.left - word.right > 0.2 * size) {
            if (isFound())
                return true;
            word = {};
            isHigh = true;
        }
        word |= stack.box;
        isHigh &= stack.box.Height() > 0.84 * size;
    }
    return isFound();
}

// Brackets are as high as an ideograph, and some letters as wide, but nothing European is both.
bool IsEuropean(const CMeasuredRow& row)
{
    constexpr size_t MinLetters = 2;
    const std::vector<CCluster> stacks = FindClusters(row.row.pieces, 0);
    const auto mayBeIdeograph = [&](const CCluster& stack) {
        return stack.box.Height() > (stack.pieces.size() > 2 ? 0.6 : 0.84) * row.size
               && stack.box.Width() > 0.55 * row.size;
    };
    const auto isSmallLetter = [&](const CCluster& stack) {
        return stack.box.Height() > 0.35 * row.size && stack.box.Height() < 0.8 * row.size
               && stack.box.Width() < 0.6 * row.size;
    };
    const size_t letters = std::ranges::count_if(stacks, isSmallLetter);
    return !TellsItsSize(row) && letters >= MinLetters && 2 * letters >= stacks.size()
           && std::ranges::none_of(stacks, mayBeIdeograph) && !HasHighWord(stacks, row.size);
}

// Whether their middles lie between the level rules of one table. Two rules may be those at the head and foot of a
// page.
bool AreInRuledTable(const CRect& first, const CRect& second, std::span<const CRect> levelRules)
{
    const auto [left, right] = std::minmax({ first.left + first.right, second.left + second.right });
    const auto [upper, lower] = std::minmax({ first.top + first.bottom, second.top + second.bottom });
    constexpr int MinRules = 3;
    int rules = 0;
    bool hasHead = false;
    bool hasFoot = false;
    for (const CRect& rule : levelRules)
        if (2 * rule.left <= left && 2 * rule.right >= right) {
            ++rules;
            hasHead |= 2 * rule.top < upper;
            hasFoot |= 2 * rule.top > lower;
        }
    return hasHead && hasFoot && rules >= MinRules;
}

// Rows that mostly end halfway to the next column are the cells of a table.
bool AreOneTable(const CBlobList& left, const CBlobList& right, std::span<const CRect> levelRules, int size)
{
    const CRect first = BoundsOf(left, &CBlob::box);
    const CRect second = BoundsOf(right, &CBlob::box);
    if (AreInRuledTable(first, second, levelRules))
        return true;
    if (first.right > second.left || Overlap(first.top, first.bottom, second.top, second.bottom) <= 0)
        return false;
    const std::vector<CIdeographRow> rows = FindIdeographRows(left, size, false);
    if (rows.empty())
        return false;
    const int end = Median(rows, [](const CIdeographRow& row) { return row.box.right; });
    return 5 * (end - first.left) < 3 * (second.left - first.left);
}

std::vector<CBlobList> FindColumns(const CBlobList& all, const CScan& scan, int size)
{
    std::vector<CBlobList> columns;
    for (CBlobList& pieces : DivideIntoColumns(LinkPieces(all, size), ToLetterSize(size)))
        if (!scan.transform.isSetInColumns && !columns.empty()
            && AreOneTable(columns.back(), pieces, scan.print.rules.level, size))
            columns.back().insert(columns.back().end(), pieces.begin(), pieces.end());
        else
            columns.push_back(std::move(pieces));
    return columns;
}

// The rows of each column, cut where their lettering changes.
std::vector<CRowRun> FindRuns(const CScan& scan, CPageScript script)
{
    const int size = MeasureIdeographSize(scan.print.blobs).value_or(MinLetterHeight);
    CBlobList all;
    for (const CBlob& blob : scan.print.blobs)
        all.push_back(&blob);

    const auto findRowBoxes = [&](const CBlobList& pieces) {
        std::vector<CRect> boxes;
        for (const CIdeographRow& row : FindIdeographRows(pieces, size, false))
            boxes.push_back(row.box);
        return boxes;
    };
    std::vector<CRowRun> columns;
    for (const CBlobList& pieces : FindColumns(all, scan, size)) {
        for (const CBlobList& part : PartCells(pieces, scan.print.rules, ToLetterSize(size), script, findRowBoxes)) {
            CRowRun& column = columns.emplace_back();
            for (CIdeographRow& row : FindIdeographRows(part, size, script.hasFurigana))
                column.push_back(Measure(std::move(row)));
        }
    }
    SettleSizes(columns, size);

    std::vector<CRowRun> runs;
    for (CRowRun& column : columns) {
        for (CMeasuredRow& row : column) {
            row.isEuropean = script.partsEuropeanLines && !scan.transform.isSetInColumns && IsEuropean(row);
            if (&row == &column.front() || row.isEuropean != runs.back().back().isEuropean)
                runs.emplace_back();
            runs.back().push_back(std::move(row));
        }
    }
    return runs;
}

// Still without their ink.
std::vector<CScanLine> FindEuropeanLines(const CRowRun& run, const CPrint& print)
{
    std::vector<CBlob> blobs;
    for (const CMeasuredRow& row : run)
        for (const CBlob* piece : row.row.pieces)
            blobs.push_back(*piece);
    const int letterSize = MeasureLetterSize(blobs).value_or(*print.letterSize);
    CBlobList letters;
    for (const CChain& chain : FindTextChains(blobs, print.area, letterSize))
        letters.insert(letters.end(), chain.letters.begin(), chain.letters.end());
    return FindLines(std::span(&letters, 1), print.slope, letterSize, Lettering::Cased);
}

// Returns the ink that is left over.
std::vector<CBlob> ShareLooseInk(const CPrint& print, std::span<CLineMaker> makers)
{
    std::vector<bool> isTaken(print.blobs.size());
    for (const CLineMaker& maker : makers) {
        for (const CBlobList* pieces : { &maker.Row().pieces, &maker.Row().furigana })
            for (const CBlob* piece : *pieces)
                isTaken[piece - print.blobs.data()] = true;
    }
    std::vector<CBlob> rest;
    for (const CBlob& blob : print.blobs) {
        if (isTaken[&blob - print.blobs.data()])
            continue;
        const auto maker = std::ranges::find_if(makers, [&](const CLineMaker& other) { return other.Claims(blob); });
        if (maker != makers.end())
            maker->Add(blob);
        else
            rest.push_back(blob);
    }
    return rest;
}

} // namespace

std::vector<std::vector<CScanLine>> FindIdeographLines(const CScan& scan, CPageScript script)
{
    const std::vector<CRowRun> runs = FindRuns(scan, script);
    std::vector<CLineMaker> makers;
    for (const CRowRun& run : runs) {
        for (const CMeasuredRow& row : run)
            if (!row.isEuropean)
                makers.emplace_back(row, scan.print.slope);
    }
    const std::vector<CBlob> rest = ShareLooseInk(scan.print, makers);
    RestoreFullStops(makers);

    std::vector<std::vector<CScanLine>> lines;
    std::vector<CScanLine*> european;
    auto maker = makers.begin();
    for (const CRowRun& run : runs) {
        if (run.front().isEuropean)
            for (CScanLine& line : lines.emplace_back(FindEuropeanLines(run, scan.print)))
                european.push_back(&line);
        else
            std::generate_n(
                std::back_inserter(lines.emplace_back()), run.size(), [&] { return maker++->Make(); });
    }
    if (!european.empty())
        ShareInk(rest, european);
    return lines;
}

} // namespace Kestrel

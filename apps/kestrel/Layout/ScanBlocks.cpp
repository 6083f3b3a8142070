#include "Layout/ScanBlocks.h"

#include "Layout/Columns/Columns.h"
#include "Layout/Ideographs/IdeographLines.h"
#include "Layout/Ink/Leaders.h"
#include "Layout/Ink/TextChains.h"
#include "Layout/Lines/JoinedLines.h"
#include "Layout/Lines/LineInk.h"
#include "Layout/Lines/Spacing.h"
#include "Layout/Median.h"
#include "Layout/Tables/Cells.h"

#include <cmath>

namespace Kestrel {

namespace {

// Keeps the image of a block within the coordinates of the recognizer, even when it is enlarged.
constexpr size_t MaxLinesInBlock = 60;

void CleanLines(std::vector<CScanLine>& lines, const CPix& gray, int threshold, bool partsTouchingLetters)
{
    std::erase_if(lines, [](const CScanLine& line) { return JudgeLine(line) == LineVerdict::Noise; });
    Despeckle(lines);
    if (gray == nullptr)
        return;
    for (CScanLine& line : lines) {
        if (line.lettering == Lettering::Cased || line.lettering == Lettering::Stacked)
            RestoreFaintDots(line, gray);
        // Afterwards, because what has joined two letters would pass for a faint dot between them.
        if (partsTouchingLetters && line.lettering == Lettering::Cased)
            PartTouchingLetters(line, gray, threshold);
    }
}

// Blocks end where a column leaves more room than between its lines, or changes to another size of print, and where the
// reading goes back up, from one text of several lines to the next.
void AddBlocks(std::vector<CScanLine> lines, std::vector<CScanBlock>& blocks)
{
    std::vector<double> pitches;
    for (size_t index = 1; index < lines.size(); ++index)
        pitches.push_back(std::abs(lines[index].row - lines[index - 1].row) / lines[index].xHeight);
    const double usualPitch = pitches.size() < 3 ? 3 : std::min(Median(pitches), 5.0);
    for (size_t index = 0; index < lines.size(); ++index) {
        if (index == 0 || pitches[index - 1] > 1.45 * usualPitch || blocks.back().size() == MaxLinesInBlock
            || std::abs(std::log(lines[index].xHeight / blocks.back().back().xHeight)) > std::log(1.4))
            blocks.emplace_back();
        blocks.back().push_back(std::move(lines[index]));
    }
}

// Hebrew has heavy bars and thin stems. Where those break, the bars would line up in rows of their own. Empty
// when the letters are whole.
std::vector<CBlob> MendStems(const CPrint& print)
{
    std::vector<int> widths{ *print.letterSize };
    for (const CBlob& blob : print.blobs)
        if (2 * blob.Width() > *print.letterSize)
            widths.push_back(blob.Width());
    // Whole letters are higher than wide. Mending those would only join them to their vowel points. Blots are wider
    // than any letter, and would take minutes.
    constexpr int WidestLetter = 1000;
    const int width = Median(widths);
    if (width < *print.letterSize || width > WidestLetter)
        return {};

    const CPix page = Own(pixCreate(print.area.right, print.area.bottom, 1));
    for (const CBlob& blob : print.blobs)
        Paint(page, blob.pixels, blob.scanBox.left, blob.scanBox.top);
    std::vector<CBlob> blobs = FindBlobs(Own(pixCloseSafeBrick(nullptr, page.get(), 1, width / 2)));
    LevelBlobs(blobs, print.slope);
    return blobs;
}

// A gutter may be as narrow as a wide space, so that a full line runs on into the next column. The rows around it tell
// where that begins, and that no letter stands in the gutter.
std::vector<CChain> PartAtGutters(const std::vector<CChain>& chains, int letterSize)
{
    constexpr int MinRows = 7;
    constexpr int Reach = 30; // in letters, up and down
    const auto beginsColumn = [&](const CBlob* next) {
        int flush = 0, across = 0;
        for (const CChain& chain : chains) {
            if (chain.Count() < 2 || std::abs(chain.bodyBottom - next->box.bottom) > Reach * letterSize)
                continue;
            flush += 3 * std::abs(chain.box.left - next->box.left) <= letterSize;
            if (chain.box.left < next->box.left - letterSize && chain.box.right > next->box.left)
                across += std::ranges::any_of(chain.letters, [&](const CBlob* letter) {
                    return Overlap(letter->box.left, letter->box.right, next->box.left - letterSize,
                                   next->box.left - letterSize / 4)
                           > 0;
                });
        }
        return flush >= MinRows && 5 * across <= flush;
    };
    std::vector<CChain> parts;
    for (const CChain& chain : chains) {
        const auto isGutter = [&](const CBlob* letter, const CBlob* next) {
            return next->box.left - letter->box.right >= std::max(letterSize, chain.BodyHeight()) && beginsColumn(next);
        };
        const auto gutter = std::ranges::adjacent_find(chain.letters, isGutter);
        if (gutter == chain.letters.end()) {
            parts.push_back(chain);
            continue;
        }
        for (const CBlobList& letters :
             { CBlobList(chain.letters.begin(), std::next(gutter)), CBlobList(std::next(gutter), chain.letters.end()) })
            std::ranges::move(LinkLetters(letters, CellGap), std::back_inserter(parts));
    }
    return parts;
}

// Columns that go from right to left, and are flush on the right, are ordinary ones in a mirror.
std::vector<CBlobList> FindColumns(std::vector<CChain> chains, const CPrint& print, int letterSize, bool isRightToLeft)
{
    if (!isRightToLeft)
        chains = PartAtGutters(chains, letterSize);
    for (const CRect& rule : print.rules.level)
        chains.push_back({ .box = rule, .bodyTop = rule.top, .bodyBottom = rule.bottom });
    CDividers dividers{ print.rules.frames, print.rules.cuts, print.area.Width() > print.area.Height() };
    if (isRightToLeft) {
        for (CChain& chain : chains)
            chain = Mirrored(std::move(chain));
        for (std::vector<CRect>* boxes : { &dividers.frames, &dividers.cuts })
            for (CRect& box : *boxes)
                box = box.Shifted(-box.right - box.left, 0);
    }
    return DivideIntoColumns(chains, letterSize, dividers);
}

// The lines of one column, still without their ink.
std::vector<CScanLine> FindColumnLines(const CBlobList& letters, const CPrint& print, CPageScript script,
                                       int letterSize)
{
    if (script.lettering != Lettering::Joined)
        return FindLines(PartCells(letters, print.rules, letterSize, script), print.slope, letterSize,
                         script.lettering);
    const auto findLineBoxes = [&](const CBlobList& cell) {
        std::vector<CRect> boxes;
        for (const CScanLine& line :
             FindJoinedLines(std::span(&cell, 1), print.slope, letterSize, script.hasEvenLetters)) {
            const int toLevel = int(print.slope * line.row);
            const CRect box(line.left + toLevel, int(line.row - line.xHeight), line.right + toLevel, line.row);
            // A few marks may line up over or under their letters.
            const bool isOfLine = !boxes.empty() && 2 * (box.bottom - boxes.back().bottom) < 3 * letterSize;
            (isOfLine ? boxes.back() : boxes.emplace_back()) |= box;
        }
        return boxes;
    };
    return FindJoinedLines(PartCells(letters, print.rules, letterSize, script, findLineBoxes), print.slope, letterSize,
                           script.hasEvenLetters);
}

// For each column.
std::vector<std::vector<CScanLine>> FindLetterLines(const CPrint& print, CPageScript script)
{
    std::vector<CBlob> standIns = script.lettering == Lettering::Square ? MendStems(print) : std::vector<CBlob>();
    const int letterSize = MeasureLetterSize(standIns).value_or(*print.letterSize);
    const bool isJoined = script.lettering == Lettering::Joined;
    if (isJoined)
        standIns = CutToBodies(print.blobs, letterSize);
    const std::vector<CBlob> leaders = isJoined ? std::vector<CBlob>() : FindLeaders(print.blobs, letterSize);
    std::vector<CChain> chains =
        FindTextChains(standIns.empty() ? print.blobs : standIns, print.area, letterSize, leaders);
    std::vector<std::vector<CScanLine>> columns;
    std::vector<CScanLine*> lines;
    for (CBlobList& letters : FindColumns(std::move(chains), print, letterSize, script.isRightToLeft)) {
        // Back from the bodies to the parts of words that they stand for.
        if (isJoined)
            for (const CBlob*& letter : letters)
                letter = &print.blobs[letter - standIns.data()];
        columns.push_back(FindColumnLines(letters, print, script, letterSize));
        for (CScanLine& line : columns.back())
            lines.push_back(&line);
    }
    ShareInk(print.blobs, lines);
    return columns;
}

} // namespace

std::vector<CScanBlock> FindBlocks(const CScan& scan, CPageScript script)
{
    if (!scan.print.letterSize)
        return {};
    std::vector<std::vector<CScanLine>> columns = script.lettering == Lettering::Ideographic
                                                      ? FindIdeographLines(scan, script)
                                                      : FindLetterLines(scan.print, script);
    std::vector<CScanBlock> blocks;
    for (std::vector<CScanLine>& column : columns) {
        if (!column.empty() && column.front().lettering != Lettering::Ideographic)
            CleanLines(column, scan.gray, scan.threshold, script.partsTouchingLetters);
        AddBlocks(std::move(column), blocks);
    }
    if (script.closesUpLetters)
        CloseUpLetters(blocks);
    return blocks;
}

} // namespace Kestrel

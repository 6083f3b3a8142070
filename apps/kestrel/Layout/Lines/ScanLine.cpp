#include "Layout/Lines/ScanLine.h"

#include "Layout/Ink/Leaders.h"
#include "Layout/Ink/TextChains.h"
#include "Layout/Lines/RowSlopes.h"
#include "Layout/Median.h"

#include <cmath>
#include <functional>
#include <limits>

namespace Kestrel {

namespace {

constexpr double XHeightPerCapital = 0.68;

// Letters of nearly one height.
struct CHeightGroup {
    double height = 0;
    double support = 0;
};

CHeightGroup FindLargestGroup(std::span<const double> heights, double from, double to)
{
    CHeightGroup best;
    for (const double center : heights) {
        if (center < from || center > to)
            continue;
        const double tolerance = std::max(2.0, 0.12 * center);
        double support = 0;
        double sum = 0;
        for (const double height : heights) {
            const double weight = std::max(0.0, 1 - std::pow((height - center) / tolerance, 2));
            support += weight;
            sum += weight * height;
        }
        if (support > best.support)
            best = { sum / support, support };
    }
    return best;
}

void MeasureXHeight(CScanLine& line, const CBlobList& letters)
{
    const double size = Median(letters, &CBlob::Height);
    std::vector<double> heights;
    for (const CBlob* letter : letters) {
        const double base = line.base.Under(*letter);
        if (letter->scanBox.bottom > base - 0.2 * size && base - letter->scanBox.top > 0.45 * size)
            heights.push_back(base - letter->scanBox.top);
    }
    const CHeightGroup usual = FindLargestGroup(heights, 0, std::numeric_limits<double>::max());
    const CHeightGroup lower = FindLargestGroup(heights, 0.52 * usual.height, 0.82 * usual.height);
    const auto higher = std::ranges::count_if(heights, [&](double height) { return height > 1.2 * usual.height; });
    const bool isUsualTall =
        line.lettering == Lettering::Cased && lower.support >= 0.15 * usual.support && lower.support > double(higher);
    line.ascent = heights.empty() ? size : std::ranges::max(heights);
    line.xHeight = heights.empty() ? size : isUsualTall ? lower.height : usual.height;
    // The tails of Q and J are shorter than those of small letters.
    const auto descending = std::ranges::count_if(letters, [&](const CBlob* letter) {
        return letter->scanBox.bottom - line.base.Under(*letter) > 0.33 * line.xHeight
               && letter->Height() > 1.25 * line.xHeight && letter->Width() > 0.7 * line.xHeight;
    });
    // As in "Το καΐκι του παππού", which has no other tall letter.
    const CBlob& initial = *letters.front();
    const bool hasCapital = !heights.empty() && line.base.Under(initial) - initial.scanBox.top > 1.25 * usual.height;
    line.hasBothHeights =
        isUsualTall || hasCapital || (higher + descending > 0 && higher + descending >= 0.08 * usual.support);
}

// The asterisks before the last figures of a card's number may outnumber what stands on the base line.
CBlobList WithoutAsterisks(const CBlobList& letters)
{
    constexpr int MinAsterisks = 4;
    const int height = NthSmallest(letters, (3 * std::ssize(letters) - 1) / 4, &CBlob::Height); // of the taller ones
    CBlobList figures = letters;
    std::erase_if(figures, [&](const CBlob* letter) { return 5 * std::abs(letter->Height() - height) > height; });
    CBlobList standing = letters;
    std::erase_if(standing, [&](const CBlob* letter) {
        const auto distance = [&](const CBlob* other) { return std::abs(other->box.left - letter->box.left); };
        const CRect& nearest = (*std::ranges::min_element(figures, {}, distance))->box;
        return 4 * letter->box.bottom < nearest.top + 3 * nearest.bottom && 5 * letter->Height() < 3 * height;
    });
    return letters.size() - standing.size() < MinAsterisks ? letters : standing;
}

// Whether few letters of the row have letters of the line above, below or near them.
bool StandsApart(const CChain& row, const CChain& line)
{
    const int reach = 2 * line.BodyHeight();
    const auto hasNeighbour = [&](const CBlob* letter) {
        return std::ranges::any_of(line.letters, [&](const CBlob* other) {
            return Overlap(letter->box.left, letter->box.right, other->box.left, other->box.right) > -reach;
        });
    };
    return 3 * std::ranges::count_if(row.letters, hasNeighbour) < row.Count();
}

// Words in another cell of a table, or beside handwriting or a stamp.
bool IsLineOfItsOwn(const CChain& row, const CChain& line, int letterSize)
{
    if (!IsEvidentText(row) || row.BodyHeight() < 0.7 * std::min(line.BodyHeight(), letterSize))
        return false;
    const bool isAtItsHeight = 2 * std::abs(row.bodyBottom - line.bodyBottom) <= line.BodyHeight();
    // The commas or the quotes of a line form a row too, but a sparse one.
    int adjoining = 0;
    for (int index = 1; index < row.Count(); ++index)
        adjoining += row.letters[index]->box.left - row.letters[index - 1]->box.right < row.BodyHeight();
    if (IsEvidentText(line) && 2 * adjoining >= row.Count() && StandsApart(row, line))
        return !isAtItsHeight;
    // Where most letters have a tail, as in some lines of Armenian, the tails count as part of the body.
    const bool couldBeLine = row.BodyHeight() > 0.85 * line.BodyHeight()
                             || Overlap(row.bodyTop, row.bodyBottom, line.bodyTop, line.bodyBottom) <= 0;
    return adjoining >= 4 && (!IsEvidentText(line) || (couldBeLine && !isAtItsHeight));
}

// Several accented capitals have a row of marks above them.
bool AreAccents(const CChain& row, const CChain& line)
{
    const auto standsOnLetter = [&](const CBlob* mark) {
        return std::ranges::any_of(line.letters, [&](const CBlob* letter) {
            return Overlap(letter->box.left, letter->box.right, mark->box.left, mark->box.right) > 0
                   && 5 * std::abs(letter->box.top - mark->box.bottom) < 2 * line.BodyHeight();
        });
    };
    // Small print above a headline has more letters than what it stands on.
    const auto isUnderRow = [&](const CBlob* letter) {
        return Overlap(letter->box.left, letter->box.right, row.box.left, row.box.right) > 0;
    };
    return 2 * row.BodyHeight() < line.BodyHeight()
           && 2 * row.Count() <= std::ranges::count_if(line.letters, isUnderRow)
           && std::ranges::all_of(row.letters, standsOnLetter);
}

// Whether the row is no line of its own beside the larger one, but a part of it or dirt.
bool IsStray(const CChain& row, const CChain& line, int letterSize)
{
    const double height = line.BodyHeight();
    const double shared =
        Overlap(row.bodyTop, row.bodyBottom, line.bodyTop - 0.6 * height, line.bodyBottom + 0.4 * height);
    const bool isSmallPrint = row.BodyHeight() < 0.6 * height && row.Count() >= 8 && IsEvidentText(row)
                              && row.box.Width() < 2 * row.Count() * row.BodyHeight();
    // A short line, such as the end of a number in a narrow cell, has letters of full size.
    const double leastPitch = (row.BodyHeight() > 0.85 * height ? 1.3 : 1.7) * height;
    const bool isSqueezedIn = std::abs(row.bodyBottom - line.bodyBottom) < leastPitch
                              && Overlap(row.box.left, row.box.right, line.box.left, line.box.right) > 0;
    return (shared > 0.5 * row.BodyHeight() && !isSmallPrint && !IsLineOfItsOwn(row, line, letterSize))
           || (isSqueezedIn && !IsEvidentText(row)) || AreAccents(row, line);
}

// Quotes, commas, raised figures and broken letters start rows of their own inside a line.
void MergeStrayRows(std::vector<CChain>& rows, int letterSize)
{
    std::ranges::stable_sort(rows, std::greater(), [](const CChain& row) { return row.Count() * row.BodyHeight(); });
    std::vector<CChain> kept;
    for (CChain& row : rows) {
        const auto host =
            std::ranges::find_if(kept, [&](const CChain& line) { return IsStray(row, line, letterSize); });
        if (host == kept.end()) {
            kept.push_back(std::move(row));
        } else if (2 * Overlap(row.bodyTop, row.bodyBottom, host->bodyTop, host->bodyBottom) > host->BodyHeight()) {
            host->letters.insert(host->letters.end(), row.letters.begin(), row.letters.end());
            std::ranges::stable_sort(host->letters, {}, [](const CBlob* letter) { return letter->box.left; });
        }
    }
    rows = std::move(kept);
}

bool IsRowOfDirt(const CChain& row, int letterSize)
{
    if (row.Count() >= 5)
        return row.Alignment() < 0.45 || row.IsRowOfLumps();
    const auto couldBeLetter = [&](const CBlob* letter) {
        const bool isBlot = letter->Fill() > 0.72 && 2 * letter->Width() > letter->Height();
        return letter->Height() >= 0.7 * letterSize && !isBlot;
    };
    return !IsEvidentText(row) && std::ranges::none_of(row.letters, couldBeLetter);
}

// A line of one height is set in capitals, unless its paragraph says otherwise: it may be a word like "same", or
// Cyrillic, which has few letters that rise or hang.
void SettleXHeights(std::vector<CScanLine>& lines, int letterSize)
{
    const auto isReliable = [](const CScanLine& line) { return line.hasBothHeights && line.letterCount >= 12; };
    for (int index = 0; index < std::ssize(lines); ++index) {
        CScanLine& line = lines[index];
        if (isReliable(line))
            continue;
        const CScanLine* reliable = nullptr;
        for (const int step : { 4, -4, 3, -3, 2, -2, 1, -1 }) {
            const int other = index + step;
            reliable = other >= 0 && other < std::ssize(lines) && isReliable(lines[other]) ? &lines[other] : reliable;
        }
        const double nearby = reliable ? reliable->xHeight : letterSize;
        const bool isLikeNeighbours = std::abs(line.xHeight - nearby) < 0.1 * nearby;
        const auto adjoins = [&](int other, double maxPitch) {
            return other >= 0 && other < std::ssize(lines) && std::abs(line.row - lines[other].row) < maxPitch * nearby
                   && std::abs(line.left - lines[other].left) < 5 * nearby;
        };
        const bool followsText = adjoins(index - 1, 4.5);
        const bool isInParagraph = reliable && (adjoins(index - 1, 3.7) || adjoins(index + 1, 3.7));
        const bool endsParagraph = followsText && line.letterCount < 12
                                   && (isLikeNeighbours || (line.ascent > 1.3 * nearby && line.ascent < 1.7 * nearby));
        if (endsParagraph || (isLikeNeighbours && (line.hasBothHeights || isInParagraph)))
            line.xHeight = nearby;
        else if (!line.hasBothHeights && line.lettering == Lettering::Cased)
            line.xHeight *= XHeightPerCapital;
    }
}

} // namespace

CScanLine MeasureLine(const CChain& row, double pageSlope, Lettering lettering, std::optional<double> rowSlope)
{
    const CBlobList letters = WithoutAsterisks(row.letters);
    CScanLine line{ .base = CBaseCurve(letters, pageSlope, rowSlope), .lettering = lettering };
    MeasureXHeight(line, letters);
    line.letterCount = row.Count();
    line.row = row.bodyBottom;
    line.left = std::numeric_limits<int>::max();
    for (const CBlob* letter : row.letters) {
        line.left = std::min(line.left, letter->scanBox.left);
        line.right = std::max(line.right, letter->scanBox.right);
        if (line.stretches.empty() || letter->scanBox.left > line.stretches.back().second + 2 * line.xHeight)
            line.stretches.emplace_back(letter->scanBox.left, 0);
        line.stretches.back().second = line.right;
    }
    return line;
}

LineVerdict JudgeLine(const CScanLine& line)
{
    if (line.lettering == Lettering::Ideographic)
        return line.letterCount >= 4 ? LineVerdict::Text : LineVerdict::Doubtful;
    int letters = 0;
    int standing = 0;
    int hanging = 0; // as brackets do, and most letters in some lines of Armenian
    std::vector<double> speckDepths;
    for (const CBlob& blob : line.ink) {
        const double depth = blob.scanBox.bottom - line.base.Under(blob);
        const bool hangsFromLine = line.lettering == Lettering::Joined && depth > 0;
        const bool stands = std::abs(depth) <= 1 + 0.1 * line.xHeight || hangsFromLine;
        const bool isLetter = blob.Height() > 0.75 * line.xHeight;
        const double rise = line.base.Under(blob) - blob.scanBox.top;
        letters += isLetter;
        standing += isLetter && stands;
        hanging += isLetter && !stands && depth > 0 && rise >= 0.9 * line.xHeight - 1;
        if (!isLetter && !stands)
            speckDepths.push_back(depth);
    }
    // A long row of letters is text however dirty the paper; a short one among dots is part of a halftone, unless
    // nearly all of them form a row of their own, as a leader does that hangs below the line.
    const double leaderDepth = speckDepths.empty() ? 0 : Median(speckDepths);
    const auto inLeader = std::ranges::count_if(
        speckDepths, [&](double depth) { return std::abs(depth - leaderDepth) <= 1 + 0.1 * line.xHeight; });
    const bool isLeader = 10 * inLeader > 9 * std::ssize(speckDepths);
    const auto floatingSpecks = letters < 15 && !isLeader ? std::ssize(speckDepths) : 0;
    if (letters == 0 || line.xHeight <= MinLetterHeight || (letters >= 8 && standing + hanging < 0.35 * letters)
        || floatingSpecks > 8 * (letters + 1))
        return LineVerdict::Noise;
    const bool isDoubtful = letters < 5 || standing < 0.65 * letters || floatingSpecks > 2 * letters;
    return isDoubtful ? LineVerdict::Doubtful : LineVerdict::Text;
}

std::vector<CScanLine> FindLines(std::span<const CBlobList> parts, double pageSlope, int letterSize,
                                 Lettering lettering)
{
    std::vector<CChain> allRows;
    for (const CBlobList& letters : parts) {
        std::vector<CChain> rows = LinkLetters(letters, std::numeric_limits<double>::infinity());
        for (CChain& row : rows)
            std::erase_if(row.letters, IsLeader);
        std::erase_if(rows, [](const CChain& row) { return row.letters.empty(); });
        MergeStrayRows(rows, letterSize);
        std::erase_if(rows, [&](const CChain& row) { return IsRowOfDirt(row, letterSize); });
        std::ranges::stable_sort(rows, {}, &CChain::bodyBottom);
        std::ranges::move(rows, std::back_inserter(allRows));
    }
    const CRowSlopes slopes(allRows);
    std::vector<CScanLine> lines;
    for (const CChain& row : allRows)
        lines.push_back(MeasureLine(row, pageSlope, lettering, slopes.Of(row)));
    SettleXHeights(lines, letterSize);
    return lines;
}

} // namespace Kestrel

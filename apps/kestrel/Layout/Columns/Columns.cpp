#include "Layout/Columns/Columns.h"

#include "Layout/Columns/Gutters.h"
#include "Layout/Ink/TextChains.h"
#include "Layout/Median.h"

#include <array>
#include <deque>
#include <numeric>
#include <ranges>

namespace Kestrel {

namespace {

// Whether each chain lies left of running text that makes way for it, and is out of step with the rows of that text:
// the caption of a small picture, or a note in the margin. The labels of a list stand on the rows of their items.
std::vector<bool> FindInsetsOnTheLeft(const CChainList& chains, int letterSize)
{
    constexpr int MinInsetLetters = 8;
    std::vector<bool> isInset(chains.size());
    for (const CGutter& channel : FindChannels(chains, letterSize)) {
        const auto flush = std::ranges::count_if(MeasureSide(chains, channel, true, letterSize), [&](CRowSide row) {
            return row.distance < letterSize && row.width >= MinColumnWidth * letterSize;
        });
        if (flush < MinRowsBesideInset || 2 * std::ssize(MeasureSide(chains, channel, false, letterSize)) > flush)
            continue;
        const auto isBeside = [&](const CChain* chain) {
            return MiddleRow(*chain) >= channel.top && MiddleRow(*chain) < channel.bottom
                   && chain->box.left < channel.x;
        };
        const auto isInStep = [&](const CChain* chain) {
            return std::ranges::any_of(chains, [&](const CChain* other) {
                return other->box.left >= channel.x && 4 * std::abs(other->bodyBottom - chain->bodyBottom) < letterSize;
            });
        };
        int lettersOutOfStep = 0;
        for (const CChain* chain : chains)
            lettersOutOfStep += isBeside(chain) && !isInStep(chain) ? chain->Count() : 0;
        if (lettersOutOfStep >= MinInsetLetters)
            for (size_t index = 0; index < chains.size(); ++index)
                isInset[index] = isInset[index] || isBeside(chains[index]);
    }
    return isInset;
}

// The words on the two sides of a gutter.
std::array<CChainList, 2> GetSides(const CChainList& chains, const CGutter& gutter)
{
    std::array<CChainList, 2> sides;
    for (const CChain* chain : chains)
        if (chain->Count() > 1 && MiddleRow(*chain) >= gutter.top && MiddleRow(*chain) < gutter.bottom)
            sides[chain->box.left < gutter.x ? 0 : 1].push_back(chain);
    return sides;
}

// Notes in the right margin are set smaller than the text, and have fewer lines.
CChainList FindNotesOnTheRight(const CChainList& chains, int letterSize)
{
    CChainList found;
    for (const CGutter& channel : FindChannels(chains, letterSize)) {
        const auto [text, notes] = GetSides(chains, channel);
        const auto isLong = [&](const CChain* chain) { return chain->box.Width() >= MinColumnWidth * letterSize; };
        const auto longLines = std::ranges::count_if(text, isLong);
        if (!notes.empty() && longLines >= std::max(MinRowsBesideInset, 2 * int(notes.size()))
            && 10 * Median(notes, &CChain::BodyHeight) <= 9 * Median(text, &CChain::BodyHeight))
            found.insert(found.end(), notes.begin(), notes.end());
    }
    return found;
}

// A column, and after it what is set into its sides.
void AddColumn(const CChainList& chains, int letterSize, std::vector<CBlobList>& columns)
{
    std::deque<CChain> reflections;
    CChainList mirrored;
    for (const CChain* chain : chains)
        mirrored.push_back(&reflections.emplace_back(Mirrored(*chain)));
    const std::vector<bool> isOnLeft = FindInsetsOnTheLeft(chains, letterSize);
    const std::vector<bool> isOnRight = FindInsetsOnTheLeft(mirrored, letterSize);
    const CChainList notes = FindNotesOnTheRight(chains, letterSize);

    CBlobList parts[2];
    for (size_t index = 0; index < chains.size(); ++index) {
        const bool isNote = std::ranges::find(notes, chains[index]) != notes.end();
        CBlobList& letters = parts[isOnLeft[index] || isOnRight[index] || isNote];
        letters.insert(letters.end(), chains[index]->letters.begin(), chains[index]->letters.end());
    }
    for (CBlobList& letters : parts)
        if (!letters.empty())
            columns.push_back(std::move(letters));
}

// A gutter goes on beyond a caption or a quote across it, but not beyond a line that begins where the column does.
CGutter JoinParts(CGutter gutter, std::span<const CGutter> gutters, const CChainList& chains, int letterSize)
{
    const std::vector<CRowSide> column = MeasureSide(chains, gutter, false, letterSize);
    if (column.empty()) // beside the lower part of a picture
        return gutter;
    const int width = Median(column, [](const CRowSide& row) { return row.distance + row.width; });
    for (const CGutter& part : gutters) {
        const int top = std::min(part.bottom, gutter.bottom);
        const int bottom = std::max(part.top, gutter.top);
        const auto fillsColumn = [&](const CChain* chain) {
            return MiddleRow(*chain) >= top && MiddleRow(*chain) < bottom && chain->box.right > gutter.x
                   && chain->box.left < gutter.x - width + 4 * letterSize;
        };
        if (top <= bottom && std::abs(part.x - gutter.x) < letterSize && std::ranges::none_of(chains, fillsColumn)) {
            gutter.top = std::min(part.top, gutter.top);
            gutter.bottom = std::max(part.bottom, gutter.bottom);
            gutter.rows += part.rows;
        }
    }
    return gutter;
}

// Whether nothing stands beside it, so that no column runs on there.
bool StandsAlone(const CChain& headline, const CChainList& text, std::span<const CRect> pictures, int letterSize)
{
    // The white between two paragraphs is not as high.
    const int margin = 3 * letterSize / 2;
    const auto isBeside = [&](const CRect& box) {
        return Overlap(box.top, box.bottom, headline.bodyTop, headline.bodyBottom) > -margin
               && Overlap(box.left, box.right, headline.box.left, headline.box.right) <= 0;
    };
    return std::ranges::none_of(pictures, isBeside) && std::ranges::none_of(text, [&](const CChain* chain) {
               return isBeside({ chain->box.left, chain->bodyTop, chain->box.right, chain->bodyBottom });
           });
}

// Newspapers set their articles in rows, each with a headline over some of its columns.
void EndAtHeadline(CGutter& gutter, const CChainList& chains, std::span<const CRect> pictures, int letterSize)
{
    CChainList text;
    std::ranges::copy_if(chains, std::back_inserter(text), [](const CChain* chain) { return IsEvidentText(*chain); });
    if (text.empty())
        return;
    const int usualHeight = Median(text, &CChain::BodyHeight);
    bool hasText = false;
    for (const CChain* chain : text) {
        if (MiddleRow(*chain) < gutter.top)
            continue;
        if (2 * chain->BodyHeight() < 3 * usualHeight || !StandsAlone(*chain, text, pictures, letterSize)) {
            hasText = true;
        } else if (!hasText) {
            gutter.top = chain->box.bottom;
        } else {
            gutter.bottom = std::min(gutter.bottom, chain->box.top);
            return;
        }
    }
}

// A running head or foot whose words happen to leave the gutter free still belongs to no column.
void ExcludeRunningHeadAndFoot(CGutter& gutter, const CChainList& chains, int letterSize)
{
    std::vector<int> rows;
    for (const CChain* chain : chains)
        if (!IsRule(*chain) && (rows.empty() || MiddleRow(*chain) > rows.back() + letterSize))
            rows.push_back(MiddleRow(*chain));
    if (rows.size() < 3)
        return;
    std::vector<int> pitches(rows.size());
    std::adjacent_difference(rows.begin(), rows.end(), pitches.begin());
    const int usual = Median(std::span(pitches).subspan(1));
    const auto isSetOff = [&](size_t row) { return 2 * pitches[row] > std::max(8 * letterSize, 3 * usual); };
    if (gutter.top < rows.front() && isSetOff(1))
        gutter.top = rows.front() + 2 * letterSize;
    if (gutter.bottom > rows.back() && isSetOff(rows.size() - 1))
        gutter.bottom = rows.back() - 2 * letterSize;
}

// Notes in smaller print, set off at the foot of the page, follow both columns even if they are as narrow as one.
void ExcludeNotes(CGutter& gutter, const CChainList& chains, int letterSize)
{
    const std::array<CChainList, 2> sides = GetSides(chains, gutter);
    if (sides[0].empty() || sides[1].empty())
        return;
    const auto [shorter, longer] =
        std::ranges::minmax(sides, {}, [](const CChainList& side) { return MiddleRow(*side.back()); });
    const int end = MiddleRow(*shorter.back());
    for (auto notes = longer.begin() + 1; notes != longer.end(); ++notes) {
        const int row = MiddleRow(**notes);
        // The caption at the foot of one column is small and set off too, but the other column goes on beside it.
        if (row <= end + letterSize || row - MiddleRow(**std::prev(notes)) <= 3 * letterSize)
            continue;
        const int bodyHeight = Median(std::span(longer.begin(), notes), &CChain::BodyHeight);
        const auto isSmall = [&](const CChain* chain) { return 10 * chain->BodyHeight() < 9 * bodyHeight; };
        if (4 * std::count_if(notes, longer.end(), isSmall) > 3 * (longer.end() - notes)) {
            gutter.bottom = row - letterSize;
            return;
        }
    }
}

// The text in a frame that the lines of a column make way for: an advertisement or a note. Among several columns it may
// stand between the lines of one instead; then hardly any line above or below it reaches past its sides.
CChainList FindFramedInset(const CChainList& chains, std::span<const CRect> frames, bool haveGutters, int letterSize)
{
    constexpr int MinLines = 2;
    for (const CRect& frame : std::views::reverse(frames)) {
        const CRect reach = frame.Inflated(letterSize / 2, letterSize / 2);
        const CRect surroundings = frame.Inflated(0, 10 * letterSize);
        const auto isAcross = [&](const CChain* chain, int side) {
            return chain->box.left < side - 4 * letterSize && chain->box.right > side + 4 * letterSize;
        };
        CChainList inset;
        int linesBeside = 0;
        int linesAcross = 0;
        for (const CChain* chain : chains) {
            const int row = MiddleRow(*chain);
            if (reach.Contains(chain->box))
                inset.push_back(chain);
            else if (IsRule(*chain) || chain->box.Width() < MinColumnWidth * letterSize)
                continue;
            else if (row > frame.top && row < frame.bottom)
                ++linesBeside;
            else if (row > surroundings.top && row < surroundings.bottom)
                linesAcross += isAcross(chain, frame.left) || isAcross(chain, frame.right);
        }
        if (!inset.empty() && linesBeside >= MinLines && (!haveGutters || linesAcross >= MinLines))
            return inset;
    }
    return {};
}

enum Part { Above, Left, Within, Right, Across, Below };

// What crosses the gutter is a caption or a quote, unless a picture stands there.
std::vector<CChainList> PartAlong(const CGutter& gutter, const CChainList& chains)
{
    std::vector<CChainList> parts(Below + 1);
    for (const CChain* chain : chains) {
        const CRect& box = chain->box;
        const int row = MiddleRow(*chain);
        const int middle = (box.left + box.right) / 2;
        parts[row < gutter.top                                                   ? Above
              : row >= gutter.bottom                                             ? Below
              : gutter.width == 0 && box.left < gutter.x && box.right > gutter.x ? Across
              : middle >= gutter.x                                               ? Right
              : middle >= gutter.x - gutter.width                                ? Within
                                                                                 : Left]
            .push_back(chain);
    }
    return parts;
}

// Texts that stand apart but would pass for the rows of a table: beside the stub of a ticket, or in cards with frames.
std::vector<CChainList> PartAtCut(const CChainList& chains, const CDividers& dividers, int letterSize)
{
    std::vector<CRect> cuts = dividers.cuts;
    for (const CRect& frame : dividers.frames)
        for (const CRect& next : dividers.frames)
            if (frame.right <= next.left && Overlap(frame.top, frame.bottom, next.top, next.bottom) > 0)
                cuts.emplace_back(frame.right, std::min(frame.top, next.top), next.left,
                                  std::max(frame.bottom, next.bottom));
    // One between two low cards could go through a higher one beside them.
    std::ranges::stable_sort(cuts, std::greater{}, &CRect::Height);
    for (const CRect& cut : cuts) {
        const CGutter gutter{ cut.left, cut.top, cut.bottom };
        std::vector<CChainList> parts = PartAlong(gutter, chains);
        const auto runsPast = [&](const CChain* chain) {
            const auto isBeside = [&](int end) {
                return 2 * Overlap(chain->bodyTop, chain->bodyBottom, end, end) > -letterSize;
            };
            return IsEvidentText(*chain) && (isBeside(cut.top) || isBeside(cut.bottom));
        };
        if (MeasureSide(parts[Left], gutter, false, letterSize).size() > 1
            && MeasureSide(parts[Right], gutter, true, letterSize).size() > 1 && std::ranges::none_of(chains, runsPast))
            return parts;
    }
    return {};
}

void Divide(const CChainList& chains, const CDividers& dividers, int letterSize, std::vector<CBlobList>& columns)
{
    const auto divideEach = [&](const std::vector<CChainList>& parts) {
        for (const CChainList& part : parts)
            if (!part.empty())
                Divide(part, dividers, letterSize, columns);
    };
    if (const std::vector<CChainList> parts = PartAtCut(chains, dividers, letterSize); !parts.empty())
        return divideEach(parts);
    const std::vector<CGutter> gutters = FindGutters(chains, dividers.pictures, letterSize);
    if (const CChainList inset = FindFramedInset(chains, dividers.frames, !gutters.empty(), letterSize);
        !inset.empty()) {
        CChainList others;
        std::ranges::copy_if(chains, std::back_inserter(others),
                             [&](const CChain* chain) { return std::ranges::find(inset, chain) == inset.end(); });
        return divideEach({ others, inset });
    }
    if (gutters.empty())
        return AddColumn(chains, letterSize, columns);
    std::vector<CGutter> whole;
    for (const CGutter& part : gutters)
        whole.push_back(JoinParts(part, gutters, chains, letterSize));
    CGutter gutter = std::ranges::max(whole, {}, &CGutter::rows);
    EndAtHeadline(gutter, chains, dividers.pictures, letterSize);
    ExcludeRunningHeadAndFoot(gutter, chains, letterSize);
    ExcludeNotes(gutter, chains, letterSize);
    const std::vector<CChainList> parts = PartAlong(gutter, chains);
    // Beside a picture, a gutter may be so short that nothing is left of it.
    if (std::ranges::any_of(parts, [&](const CChainList& part) { return part.size() == chains.size(); }))
        return AddColumn(chains, letterSize, columns);
    divideEach(parts);
}

} // namespace

std::vector<CBlobList> DivideIntoColumns(std::span<const CChain> chains, int letterSize, const CDividers& dividers)
{
    CChainList byRow;
    for (const CChain& chain : chains)
        byRow.push_back(&chain);
    std::ranges::stable_sort(byRow, {}, [](const CChain* chain) { return MiddleRow(*chain); });
    std::vector<CBlobList> columns;
    Divide(byRow, dividers, letterSize, columns);
    return columns;
}

} // namespace Kestrel

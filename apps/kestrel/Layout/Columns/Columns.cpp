#include "Layout/Columns/Columns.h"

#include "Layout/Columns/Gutters.h"
#include "Layout/Columns/TableColumns.h"
#include "Layout/Ink/TextChains.h"
#include "Layout/Median.h"
#include "Layout/PartOrder.h"

#include <array>
#include <deque>
#include <numeric>
#include <ranges>

namespace Kestrel {

namespace {

struct CColumn {
    CRect box;
    std::vector<CBlobList> texts;
};

CColumn Join(std::vector<CColumn> columns)
{
    CColumn joined;
    for (CColumn& column : columns) {
        joined.box |= column.box;
        std::ranges::move(column.texts, std::back_inserter(joined.texts));
    }
    return joined;
}

std::vector<CColumn> PutInOrder(std::vector<CColumn> columns)
{
    std::vector<CRect> boxes;
    for (const CColumn& column : columns)
        boxes.push_back(column.box);
    std::vector<CColumn> ordered;
    for (const size_t index : FindReadingOrder(boxes))
        ordered.push_back(std::move(columns[index]));
    return ordered;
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

// Whether they are notes in the margin of the text, or captions beside it: fewer lines, and smaller or out of step with
// its rows. The labels of a list stand on the rows of their items.
bool AreNotesBeside(const CChainList& text, const CChainList& notes, int letterSize)
{
    constexpr int MinLetters = 8;
    const auto isLong = [&](const CChain* chain) { return chain->box.Width() >= MinColumnWidth * letterSize; };
    const auto longLines = std::ranges::count_if(text, isLong);
    if (notes.empty() || longLines < std::max(MinRowsBesideInset, 2 * int(notes.size())))
        return false;
    int lettersOutOfStep = 0;
    for (const CChain* note : notes) {
        const auto isInStep = [&](const CChain* line) {
            return 2 * std::abs(line->bodyBottom - note->bodyBottom) < letterSize;
        };
        lettersOutOfStep += std::ranges::none_of(text, isInStep) ? note->Count() : 0;
    }
    return lettersOutOfStep >= MinLetters
           || 10 * Median(notes, &CChain::BodyHeight) <= 9 * Median(text, &CChain::BodyHeight);
}

// A column, and after it what is set into its sides.
CColumn ReadColumn(const CChainList& chains, int letterSize)
{
    std::deque<CChain> reflections;
    CChainList mirrored;
    for (const CChain* chain : chains)
        mirrored.push_back(&reflections.emplace_back(Mirrored(*chain)));
    std::vector<CGutter> channels = FindChannels(chains, letterSize);
    for (CGutter& channel : FindChannels(mirrored, letterSize)) {
        channel.x = -channel.x;
        channels.push_back(channel);
    }
    CChainList notes;
    for (const CGutter& channel : channels) {
        const auto [left, right] = GetSides(chains, channel);
        if (AreNotesBeside(left, right, letterSize))
            notes.insert(notes.end(), right.begin(), right.end());
        else if (AreNotesBeside(right, left, letterSize))
            notes.insert(notes.end(), left.begin(), left.end());
    }
    CColumn column{ .texts = std::vector<CBlobList>(2) };
    for (const CChain* chain : chains) {
        CBlobList& letters = column.texts[std::ranges::find(notes, chain) != notes.end()];
        letters.insert(letters.end(), chain->letters.begin(), chain->letters.end());
        column.box |= chain->box;
    }
    return column;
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
        const bool isElsewhere = part.top < gutter.top || part.bottom > gutter.bottom;
        if (isElsewhere && top <= bottom && std::abs(part.x - gutter.x) < letterSize
            && std::ranges::none_of(chains, fillsColumn)) {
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

// The text in a frame that stands beside long lines: an advertisement or a note.
CChainList FindFramedInset(const CChainList& chains, std::span<const CRect> frames, int letterSize)
{
    constexpr int MinLinesBeside = 2;
    for (const CRect& frame : frames) {
        const CRect reach = frame.Inflated(letterSize / 2, letterSize / 2);
        CChainList inset;
        int linesBeside = 0;
        for (const CChain* chain : chains)
            if (reach.Contains(chain->box))
                inset.push_back(chain);
            else if (!IsRule(*chain) && chain->box.Width() >= MinColumnWidth * letterSize)
                linesBeside += MiddleRow(*chain) > frame.top && MiddleRow(*chain) < frame.bottom;
        if (!inset.empty() && linesBeside >= MinLinesBeside)
            return inset;
    }
    return {};
}

enum Part { Above, Left, Right, Across, Below };

// The words of the captions and quotes that stand across the gutter: there is less white between them than in it.
std::vector<bool> FindWordsAcross(const CGutter& gutter, const CChainList& chains, int letterSize)
{
    std::vector<bool> areAcross(chains.size());
    const auto isOneRow = [](const CChain& one, const CChain& other) {
        return 2 * std::abs(MiddleRow(one) - MiddleRow(other)) < std::max(one.BodyHeight(), other.BodyHeight());
    };
    // Unlike a speck, a black border or the dark line of a fold.
    const auto isWord = [](const CChain* chain) { return chain->Count() > 1; };
    std::vector<size_t> found;
    for (size_t index = 0; index < chains.size(); ++index) {
        const CRect& box = chains[index]->box;
        areAcross[index] = box.left < gutter.x - letterSize && box.right > gutter.x + letterSize;
        for (size_t other = 0; other < chains.size() && !areAcross[index]; ++other) {
            const CRect& next = chains[other]->box;
            areAcross[index] = box.right <= next.left && box.right < gutter.x && next.right > gutter.x
                               && 2 * (next.left - box.right) < gutter.white && isWord(chains[other])
                               && isOneRow(*chains[index], *chains[other]);
        }
        if (areAcross[index] && isWord(chains[index]))
            found.push_back(index);
    }
    while (!found.empty()) {
        const CChain& word = *chains[found.back()];
        found.pop_back();
        for (size_t index = 0; index < chains.size(); ++index) {
            const CRect& box = chains[index]->box;
            if (areAcross[index] || !isOneRow(word, *chains[index])
                || std::max(box.left - word.box.right, word.box.left - box.right) > 2 * word.BodyHeight())
                continue;
            areAcross[index] = true;
            found.push_back(index);
        }
    }
    return areAcross;
}

// What crosses the gutter is a caption or a quote.
std::vector<CChainList> PartAlong(const CGutter& gutter, const CChainList& chains, int letterSize)
{
    const std::vector<bool> areAcross = FindWordsAcross(gutter, chains, letterSize);
    std::vector<CChainList> parts(Below + 1);
    for (size_t index = 0; index < chains.size(); ++index) {
        const CChain* chain = chains[index];
        const CRect& box = chain->box;
        const int row = MiddleRow(*chain);
        const int middle = (box.left + box.right) / 2;
        parts[row < gutter.top       ? Above
              : row >= gutter.bottom ? Below
              : areAcross[index]     ? Across
              : middle >= gutter.x   ? Right
                                     : Left]
            .push_back(chain);
    }
    return parts;
}

// Texts that stand apart but would pass for the rows of a table: beside the stub of a ticket, or in cards with frames.
std::vector<CChainList> PartAtCut(const CChainList& chains, const CDividers& dividers, int letterSize)
{
    std::vector<CRect> cuts = dividers.cuts;
    // An upright rule between the cells of a table may be broken into dashes where the level ones meet it.
    std::erase_if(cuts, [&](const CRect& cut) {
        const CRect inner = cut.Inflated(letterSize / 2, -letterSize / 2);
        return std::ranges::any_of(chains,
                                   [&](const CChain* chain) { return IsRule(*chain) && chain->box.Intersects(inner); });
    });
    for (const CRect& frame : dividers.frames)
        for (const CRect& next : dividers.frames)
            if (frame.right <= next.left && Overlap(frame.top, frame.bottom, next.top, next.bottom) > 0)
                cuts.emplace_back(frame.right, std::min(frame.top, next.top), next.left,
                                  std::max(frame.bottom, next.bottom));
    // One between two low cards could go through a higher one beside them.
    std::ranges::stable_sort(cuts, std::greater{}, &CRect::Height);
    for (const CRect& cut : cuts) {
        const CGutter gutter{ cut.left, cut.top, cut.bottom };
        std::vector<CChainList> parts = PartAlong(gutter, chains, letterSize);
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

// The longest one. Where columns are short, a channel in line with a gutter is part of it too. On the whole it may
// still prove to part the cells of a table.
std::optional<CGutter> ChooseGutter(std::span<const CGutter> gutters, const CChainList& chains, int letterSize)
{
    std::vector<CGutter> channels = FindChannels(chains, letterSize);
    for (CGutter& channel : channels)
        channel.rows = int(std::ranges::count_if(MeasureSide(chains, channel, true, letterSize),
                                                 [&](const CRowSide& row) { return row.distance < letterSize; }));
    std::vector<CGutter> whole;
    for (const CGutter& part : gutters) {
        const CGutter joined = JoinParts(part, channels, chains, letterSize);
        if (joined.rows == part.rows || !PartsCells(chains, joined, letterSize))
            whole.push_back(joined);
    }
    if (whole.empty())
        return std::nullopt;
    return std::ranges::max(whole, {}, [&](const CGutter& gutter) {
        const int top = std::max(gutter.top, MiddleRow(*chains.front()));
        const int bottom = std::min(gutter.bottom, MiddleRow(*chains.back()));
        return std::pair(bottom - top, gutter.rows);
    });
}

std::vector<CColumn> Divide(const CChainList& chains, const CDividers& dividers, int letterSize, bool isPage = false)
{
    const auto divideEach = [&](std::span<const CChainList> parts) {
        std::vector<CColumn> columns;
        for (const CChainList& part : parts)
            if (!part.empty())
                std::ranges::move(Divide(part, dividers, letterSize), std::back_inserter(columns));
        return columns;
    };
    if (const std::vector<CChainList> parts = PartAtCut(chains, dividers, letterSize); !parts.empty())
        return divideEach(parts);
    const std::vector<CGutter> gutters = FindGutters(chains, letterSize);
    if (const CChainList inset = FindFramedInset(chains, dividers.frames, letterSize); !inset.empty()) {
        CChainList others = chains;
        std::erase_if(others, [&](const CChain* chain) { return std::ranges::find(inset, chain) != inset.end(); });
        return divideEach(std::array{ others, inset });
    }
    const std::optional<CGutter> longest = ChooseGutter(gutters, chains, letterSize);
    if (!longest)
        return { ReadColumn(chains, letterSize) };
    CGutter gutter = *longest;
    EndAtHeadline(gutter, chains, dividers.pictures, letterSize);
    if (isPage)
        ExcludeRunningHeadAndFoot(gutter, chains, letterSize);
    ExcludeNotes(gutter, chains, letterSize);
    const std::vector<CChainList> parts = PartAlong(gutter, chains, letterSize);
    // Beside a picture, a gutter may be so short that nothing is left of it.
    if (std::ranges::any_of(parts, [&](const CChainList& part) { return part.size() == chains.size(); }))
        return { ReadColumn(chains, letterSize) };

    return divideEach(parts);
}

// No gutter runs on through a table under the columns. Three figures that follow one another in a row are the cells of
// one, and are given a rule.
std::deque<CChain> RuleRowsOfFigures(const CChainList& byRow, int letterSize)
{
    constexpr int MinFigures = 3;
    constexpr int MaxSmallCell = 3; // in letters, which are too few to tell figures by
    std::deque<CChain> rules;
    for (auto first = byRow.begin(); first != byRow.end();) {
        const int rowEnd = MiddleRow(**first) + letterSize / 2;
        const auto end =
            std::find_if(first, byRow.end(), [&](const CChain* chain) { return MiddleRow(*chain) > rowEnd; });
        CChainList row(first, end);
        std::ranges::stable_sort(row, {}, [](const CChain* chain) { return chain->box.left; });
        int figures = 0;
        CRect cells;
        for (const CChain* chain : row) {
            if (AreFigures(chain->letters)) {
                cells |= chain->box.Inflated(4 * letterSize, 0);
                if (++figures == MinFigures)
                    rules.push_back({ .bodyTop = chain->bodyTop, .bodyBottom = chain->bodyBottom });
                if (figures >= MinFigures)
                    rules.back().box = cells;
            } else if (chain->Count() > MaxSmallCell) {
                figures = 0;
                cells = {};
            }
        }
        first = end;
    }
    return rules;
}

} // namespace

std::vector<CBlobList> DivideIntoColumns(std::span<const CChain> chains, int letterSize, const CDividers& dividers)
{
    CChainList byRow;
    for (const CChain& chain : chains)
        byRow.push_back(&chain);
    const auto sort = [&] {
        std::ranges::stable_sort(byRow, {}, [](const CChain* chain) { return MiddleRow(*chain); });
    };
    sort();
    const std::deque<CChain> rules = RuleRowsOfFigures(byRow, letterSize);
    for (const CChain& rule : rules)
        byRow.push_back(&rule);
    sort();
    std::vector<CChainList> pages{ byRow };
    if (const std::optional<CGutter> binding = dividers.mayBeSpread ? FindBinding(byRow, letterSize) : std::nullopt) {
        pages = PartAlong(*binding, byRow, letterSize);
        // What goes over both pages is their headline.
        std::ranges::rotate(pages, pages.begin() + Across);
    }
    std::vector<CBlobList> texts;
    for (const CChainList& page : pages)
        if (!page.empty())
            std::ranges::move(Join(PutInOrder(Divide(page, dividers, letterSize, true))).texts,
                              std::back_inserter(texts));
    std::erase_if(texts, [](const CBlobList& letters) { return letters.empty(); });
    return texts;
}

} // namespace Kestrel

#include "Layout/Columns/Columns.h"

#include "Bounds.h"
#include "Layout/Columns/Gutters.h"
#include "Layout/Ink/TextChains.h"
#include "Layout/Median.h"
#include "Layout/PartOrder.h"

#include <array>
#include <deque>

namespace Kestrel {

namespace {

// From left to right, without rules. The chains are sorted by row.
std::vector<CChainList> GroupRows(const CChainList& chains, int letterSize)
{
    std::vector<CChainList> rows;
    int row = 0;
    for (const CChain* chain : chains) {
        if (IsRule(*chain))
            continue;
        if (rows.empty() || 2 * (MiddleRow(*chain) - row) > std::max(letterSize, chain->BodyHeight())) {
            rows.emplace_back();
            row = MiddleRow(*chain);
        }
        rows.back().push_back(chain);
    }
    for (CChainList& chainsOfRow : rows)
        std::ranges::stable_sort(chainsOfRow, {}, [](const CChain* chain) { return chain->box.left; });
    return rows;
}

// Whether they are notes in the margin of the text, or captions beside it: fewer lines, and much smaller or out of
// step with its rows. The labels of a list stand on the rows of their items.
bool AreNotesBeside(const CChainList& text, const CChainList& notes, int letterSize)
{
    constexpr int MinLetters = 8; // the sign at the head of a column has fewer
    const auto isLong = [&](const CChain* chain) { return chain->box.Width() >= MinTextWidth * letterSize; };
    const auto longLines = std::ranges::count_if(text, isLong);
    if (notes.empty() || longLines < std::max(MinRowsBesideInset, 2 * int(notes.size())))
        return false;
    const bool areSmall = 5 * Median(notes, &CChain::BodyHeight) <= 4 * Median(text, &CChain::BodyHeight);
    int letters = 0;
    for (const CChain* note : notes) {
        const auto isInStep = [&](const CChain* line) {
            return 2 * std::abs(line->bodyBottom - note->bodyBottom) < letterSize;
        };
        letters += areSmall || std::ranges::none_of(text, isInStep) ? note->Count() : 0;
    }
    return letters >= MinLetters;
}

// What is set into the sides of a column is read after it.
std::vector<CChainList> PartNotes(const CChainList& chains, int letterSize)
{
    std::deque<CChain> reflections;
    CChainList mirrored;
    for (const CChain* chain : chains)
        mirrored.push_back(&reflections.emplace_back(Mirrored(*chain)));
    std::vector<CChannel> channels = FindChannels(chains, letterSize);
    for (CChannel& channel : FindChannels(mirrored, letterSize)) {
        channel.x = -channel.x;
        channels.push_back(channel);
    }
    CChainList notes;
    for (const CChannel& channel : channels) {
        const auto [left, right] = GetSides(chains, channel);
        if (AreNotesBeside(left, right, letterSize))
            notes.insert(notes.end(), right.begin(), right.end());
        else if (AreNotesBeside(right, left, letterSize))
            notes.insert(notes.end(), left.begin(), left.end());
    }
    std::vector<CChainList> parts(2);
    for (const CChain* chain : chains)
        parts[std::ranges::find(notes, chain) != notes.end()].push_back(chain);
    return parts;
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
            else if (!IsRule(*chain) && !chain->box.Intersects(frame)
                     && chain->box.Width() >= MinTextWidth * letterSize)
                linesBeside += MiddleRow(*chain) > frame.top && MiddleRow(*chain) < frame.bottom;
        if (!inset.empty() && linesBeside >= MinLinesBeside)
            return inset;
    }
    return {};
}

enum Part { Above, Left, Right, Across, Below };

// The words of the captions and quotes that stand across the gutter: there is less white between them than in it. A
// full line of the left column may leave as little, but what follows begins at the edge of the right one.
CChainList FindWordsAcross(const CChannel& gutter, const CChainList& chains, int letterSize)
{
    CChainList across;
    for (const CChainList& row : GroupRows(chains, letterSize)) {
        for (auto first = row.begin(); first != row.end();) {
            const auto isApart = [&](const CChain* word, const CChain* next) {
                const int white = next->box.left - word->box.right;
                const int lower = std::min(word->BodyHeight(), next->BodyHeight());
                if (word->box.right >= gutter.x || next->box.left <= gutter.x - letterSize)
                    return white > 2 * lower;
                const bool isFullLine = word->box.right - (*first)->box.left >= MinTextWidth * letterSize;
                return 2 * white >= gutter.white
                       || (isFullLine && white >= lower && next->box.left < gutter.x + letterSize);
            };
            auto end = std::adjacent_find(first, row.end(), isApart);
            end += end != row.end();
            if ((*first)->box.left < gutter.x - letterSize && (*std::prev(end))->box.right > gutter.x + letterSize)
                across.insert(across.end(), first, end);
            first = end;
        }
    }
    return across;
}

std::vector<CChainList> PartAlong(const CChannel& gutter, const CChainList& chains, int letterSize)
{
    const CChainList across = FindWordsAcross(gutter, chains, letterSize);
    std::vector<CChainList> parts(Below + 1);
    for (const CChain* chain : chains) {
        const int row = MiddleRow(*chain);
        parts[row < gutter.top                                       ? Above
              : row >= gutter.bottom                                 ? Below
              : std::ranges::find(across, chain) != across.end()     ? Across
              : (chain->box.left + chain->box.right) / 2 >= gutter.x ? Right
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
        const CChannel gutter{ cut.left, cut.top, cut.bottom };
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

std::vector<CChainList> Divide(const CChainList& chains, const CDividers& dividers, int letterSize, bool isPage = false)
{
    const auto divideEach = [&](std::span<const CChainList> parts) {
        std::vector<CChainList> columns;
        for (const CChainList& part : parts)
            if (!part.empty())
                std::ranges::move(Divide(part, dividers, letterSize), std::back_inserter(columns));
        return columns;
    };
    if (const std::vector<CChainList> parts = PartAtCut(chains, dividers, letterSize); !parts.empty())
        return divideEach(parts);
    if (const CChainList inset = FindFramedInset(chains, dividers.frames, letterSize); !inset.empty()) {
        CChainList others = chains;
        std::erase_if(others, [&](const CChain* chain) { return std::ranges::find(inset, chain) != inset.end(); });
        std::vector<CChainList> columns = Divide(others, dividers, letterSize, isPage);
        std::ranges::move(Divide(inset, dividers, letterSize), std::back_inserter(columns));
        return columns;
    }
    const std::optional<CChannel> gutter = FindLongestGutter(chains, letterSize, isPage);
    if (!gutter)
        return PartNotes(chains, letterSize);
    std::vector<CChainList> parts = PartAlong(*gutter, chains, letterSize);
    if (AreNotesBeside(parts[Right], parts[Left], letterSize))
        std::swap(parts[Left], parts[Right]);
    // Beside a picture, a gutter may be so short that nothing is left of it.
    const bool isWhole = std::ranges::find(parts, chains.size(), &CChainList::size) != parts.end();
    return isWhole ? PartNotes(chains, letterSize) : divideEach(parts);
}

// A gutter would run on through the table under its columns. So the cells of a row, when they are figures, get a rule.
std::deque<CChain> RuleRowsOfFigures(const CChainList& byRow, int letterSize)
{
    constexpr int MinFigures = 3;
    constexpr int MaxSmallCell = 3; // in letters, which are too few to tell figures by
    std::deque<CChain> rules;
    for (const CChainList& row : GroupRows(byRow, letterSize)) {
        int figures = 0;
        CRect cells;
        for (const CChain* chain : row) {
            if (AreFigures(chain->letters)) {
                cells |= chain->box.Inflated(RuleReach * letterSize, 0);
                if (++figures == MinFigures)
                    rules.push_back({ .bodyTop = chain->bodyTop, .bodyBottom = chain->bodyBottom });
                if (figures >= MinFigures)
                    rules.back().box = cells;
            } else if (chain->Count() > MaxSmallCell) {
                figures = 0;
                cells = {};
            }
        }
    }
    return rules;
}

void SortByRow(CChainList& chains)
{
    std::ranges::stable_sort(
        chains, {}, [](const CChain* chain) { return MiddleRow(*chain); });
}

} // namespace

std::vector<CBlobList> DivideIntoColumns(std::span<const CChain> chains, int letterSize, const CDividers& dividers)
{
    CChainList byRow;
    for (const CChain& chain : chains)
        byRow.push_back(&chain);
    SortByRow(byRow);
    const std::deque<CChain> rules = RuleRowsOfFigures(byRow, letterSize);
    for (const CChain& rule : rules)
        byRow.push_back(&rule);
    SortByRow(byRow);
    std::vector<CChainList> pages{ byRow };
    if (const std::optional<CChannel> binding = dividers.mayBeSpread ? FindBinding(byRow, letterSize) : std::nullopt) {
        pages = PartAlong(*binding, byRow, letterSize);
        // What goes over both pages is their headline.
        std::ranges::rotate(pages, pages.begin() + Across);
    }
    std::vector<CBlobList> texts;
    for (const CChainList& page : pages) {
        const std::vector<CChainList> columns =
            page.empty() ? std::vector<CChainList>() : Divide(page, dividers, letterSize, true);
        std::vector<CRect> boxes;
        for (const CChainList& column : columns)
            boxes.push_back(BoundsOf(column, &CChain::box));
        for (const size_t index : FindReadingOrder(boxes)) {
            texts.emplace_back();
            for (const CChain* chain : columns[index])
                std::ranges::copy(chain->letters, std::back_inserter(texts.back()));
        }
    }
    std::erase_if(texts, [](const CBlobList& letters) { return letters.empty(); });
    return texts;
}

} // namespace Kestrel

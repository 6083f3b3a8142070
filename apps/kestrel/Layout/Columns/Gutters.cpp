#include "Layout/Columns/Gutters.h"

#include "Bounds.h"
#include "Layout/Ink/TextChains.h"
#include "Layout/Median.h"

#include <functional>
#include <limits>
#include <utility>

namespace Kestrel {

namespace {

// All lengths are in letter sizes.
constexpr double PlainGutterWidth = 2.5; // too wide to be a chance stack of word spaces
constexpr int MinSidebarWidth = 3;

constexpr int MaxHangingIndent = 8;

constexpr int MinFlushRows = 3;

bool HasRunningText(std::span<const CRowSide> side, int letterSize)
{
    const auto isLong = [&](const CRowSide& row) { return row.width >= MinTextWidth * letterSize; };
    return std::ranges::count_if(side, isLong) >= MinRowsBesideInset;
}

// The narrower two columns are, and the white between them, the more rows it takes to tell them from chance.
bool HaveEnoughRows(std::span<const CRowSide> left, std::span<const CRowSide> right, int flushRows, int white,
                    int letterSize)
{
    const int rows = std::min(flushRows, int(left.size()));
    // The numbers at the end of a list are narrower than it.
    const int width = std::min(Median(left, &CRowSide::entryWidth), Median(right, &CRowSide::width));
    const int least = white < PlainGutterWidth * letterSize                                   ? 7
                      : HasRunningText(left, letterSize) || HasRunningText(right, letterSize) ? 4
                                                                                              : 5;
    return width >= MinSidebarWidth * letterSize && rows >= least;
}

// The numbers of paragraphs may hang in the margin of their column, so that its other lines begin at an indent. Numbers
// that stand nearer to the text before them, `white` away, belong to that: they are prices or pages.
int CountFlushRows(std::span<const CRowSide> rows, int white, int letterSize)
{
    const auto isFlush = [&](const CRowSide& row) { return row.distance < letterSize; };
    std::vector<CRowSide> flush;
    std::vector<CRowSide> indented;
    for (const CRowSide& row : rows)
        (isFlush(row) ? flush : indented).push_back(row);
    if (flush.size() < MinFlushRows || indented.empty())
        return int(flush.size());
    const int indent = Median(indented, &CRowSide::distance);
    if (indent > MaxHangingIndent * letterSize || indent - Median(flush, &CRowSide::cellWidth) >= white)
        return int(flush.size());
    const auto hangs = [&](const CRowSide& row) { return std::abs(row.distance - indent) < letterSize / 2; };
    return int(flush.size() + std::ranges::count_if(indented, hangs));
}

// The number of flush rows right of the channel when it parts two columns, else 0.
int CountColumnRows(const CChainList& chains, CChannel& gutter, int letterSize)
{
    const std::vector<CRowSide> right = MeasureSide(chains, gutter, true, letterSize);
    const std::vector<CRowSide> left = MeasureSide(chains, gutter, false, letterSize);
    if (left.size() < MinFlushRows)
        return 0;
    const int white = std::ranges::min(left, {}, &CRowSide::distance).distance;
    const int flush = CountFlushRows(right, white, letterSize);
    if (flush < MinFlushRows || 3 * flush < std::ssize(right))
        return 0;
    const bool areColumns =
        HaveEnoughRows(left, right, flush, white, letterSize) && PartsColumns(chains, gutter, letterSize);
    gutter.white = white;
    return areColumns ? flush : 0;
}

// The left edges that at least three chains share.
std::vector<int> FindFlushEdges(const CChainList& chains, int letterSize)
{
    std::vector<int> lefts;
    for (const CChain* chain : chains)
        if (!IsRule(*chain))
            lefts.push_back(chain->box.left);
    std::ranges::sort(lefts);
    std::vector<int> edges;
    for (size_t index = 0; index + 2 < lefts.size(); ++index) {
        const bool isNew = edges.empty() || lefts[index] - edges.back() > letterSize / 4;
        if (isNew && lefts[index + 2] - lefts[index] < letterSize)
            edges.push_back(lefts[index]);
    }
    return edges;
}

// The last row of a table above the columns, with the total.
void ExcludeTotal(CChannel& channel, std::span<const CRowSide> left, std::span<const CRowSide> right, int letterSize)
{
    constexpr int MinSetOff = 4;
    if (right.front().hasFigures && 5 * std::abs(left.front().base - right.front().base) <= letterSize
        && std::min(left[1].base, right[1].base) - right.front().base > MinSetOff * letterSize)
        channel.top = std::max(channel.top, right.front().base);
}

// A line over the whole width leaves the channel free when a space between its words happens to lie there. Such a space
// is narrower than the gutter.
void ExcludeLinesAcross(CChannel& channel, const CChainList& chains, int letterSize)
{
    const std::vector<CRowSide> left = MeasureSide(chains, channel, false, letterSize);
    const std::vector<CRowSide> right = MeasureSide(chains, channel, true, letterSize);
    if (left.size() < 3 || right.size() < 3)
        return;
    const auto isAcross = [&](const CRowSide& start, const CRowSide& end, std::span<const CRowSide> others) {
        const int gutter = std::ranges::min(others, {}, &CRowSide::distance).distance;
        return std::abs(start.base - end.base) <= 5 * letterSize / 4
               && 5 * (start.distance + end.distance) < 4 * gutter;
    };
    if (isAcross(left.front(), right.front(), std::span(left).subspan(1)))
        channel.top = std::max(left.front().base, right.front().base);
    if (isAcross(left.back(), right.back(), std::span(left).first(left.size() - 1)))
        channel.bottom = std::min(left.back().base, right.back().base) - letterSize;
    ExcludeTotal(channel, left, right, letterSize);
}

// Two figures, which are as high as capitals but narrower.
bool IsShortNumber(const CChain& chain, int letterSize)
{
    return chain.Count() == 2
           && std::ranges::all_of(
               chain.letters,
               [&](const CBlob* letter) {
                   return 5 * letter->Height() > 6 * letterSize && 5 * letter->Height() > 6 * letter->Width();
               });
}

// How far from the left edge of a list its figures end, be they the prices of dishes or the times of a programme.
std::optional<int> FindFigures(const CChainList& list, std::span<const CRowSide> rows, int letterSize)
{
    std::vector<int> ends;
    for (const CChain* chain : list)
        if (AreFigures(chain->letters) || IsShortNumber(*chain, letterSize))
            ends.push_back(chain->box.right);
    const auto lone = std::ranges::count(rows, true, &CRowSide::hasFigures);
    if (ends.size() < MinFlushRows || 3 * (std::ssize(ends) - lone) < std::ssize(rows))
        return std::nullopt;
    return Median(ends) - BoundsOf(list, &CChain::box).left;
}

} // namespace

std::vector<CChannel> FindChannels(const CChainList& chains, int letterSize)
{
    std::vector<CChannel> channels;
    for (const int x : FindFlushEdges(chains, letterSize)) {
        int top = std::numeric_limits<int>::min();
        int flushChains = 0;
        const auto endAt = [&](int bottom) {
            if (std::exchange(flushChains, 0) >= 3)
                channels.push_back({ x, top, bottom });
        };
        for (const CChain* chain : chains) {
            const bool isSpeck = chain->Count() == 1 && chain->BodyHeight() < 0.8 * letterSize;
            const int reach = RuleReach * letterSize;
            if (IsRule(*chain) && (chain->box.left > x - reach || chain->box.right < x + reach))
                continue;
            if (chain->box.left >= x) {
                flushChains += chain->box.left < x + letterSize;
            } else if (chain->box.right > x - MinGutterWidth * letterSize && !isSpeck) {
                endAt(chain->box.top);
                top = chain->box.bottom;
            }
        }
        endAt(std::numeric_limits<int>::max());
    }
    for (CChannel& channel : channels)
        ExcludeLinesAcross(channel, chains, letterSize);
    return channels;
}

std::vector<CChannel> FindGutters(const CChainList& chains, int letterSize)
{
    std::vector<CChannel> gutters = FindChannels(chains, letterSize);
    for (CChannel& gutter : gutters)
        gutter.rows = CountColumnRows(chains, gutter, letterSize);
    std::erase_if(gutters, [](const CChannel& gutter) { return gutter.rows == 0; });
    return gutters;
}

std::array<CChainList, 2> GetSides(const CChainList& chains, const CChannel& gutter)
{
    std::array<CChainList, 2> sides;
    for (const CChain* chain : chains)
        if (chain->Count() > 1 && MiddleRow(*chain) >= gutter.top && MiddleRow(*chain) < gutter.bottom)
            sides[chain->box.left < gutter.x ? 0 : 1].push_back(chain);
    return sides;
}

bool PartsColumns(const CChainList& chains, const CChannel& channel, int letterSize)
{
    const std::array<CChainList, 2> sides = GetSides(chains, channel);
    const std::vector<CRowSide> left = MeasureSide(chains, channel, false, letterSize);
    const std::vector<CRowSide> right = MeasureSide(chains, channel, true, letterSize);
    const std::optional<int> leftFigures = FindFigures(sides[0], left, letterSize);
    const std::optional<int> rightFigures = FindFigures(sides[1], right, letterSize);
    if (leftFigures && rightFigures && std::abs(*leftFigures - *rightFigures) <= 2 * letterSize)
        return true;
    return !RunsThroughTable(chains, channel, letterSize);
}

std::optional<CChannel> FindBinding(const CChainList& chains, int letterSize)
{
    constexpr int MinWidth = 3; // in letter sizes
    CChainList text;
    std::ranges::copy_if(chains, std::back_inserter(text), [](const CChain* chain) { return IsEvidentText(*chain); });
    if (text.empty())
        return std::nullopt;
    // A headline may go over both pages.
    const int usualHeight = Median(text, &CChain::BodyHeight);
    std::erase_if(text, [&](const CChain* chain) { return 2 * chain->BodyHeight() >= 3 * usualHeight; });
    CChainList byLeft = text;
    std::ranges::sort(byLeft, {}, [](const CChain* chain) { return chain->box.left; });
    CRect page;
    std::vector<CRect> gaps{ CRect(), CRect() };
    for (const CChain* chain : byLeft) {
        if (!page.IsEmpty() && chain->box.left > page.right)
            gaps.emplace_back(page.right, 0, chain->box.left, 1);
        page |= chain->box;
    }
    // Between the columns of a page, or the cells of a table, there is less white.
    std::ranges::partial_sort(gaps, gaps.begin() + 2, std::greater{}, &CRect::Width);
    const CRect white = gaps[0];
    const int middle = (white.left + white.right) / 2;
    if (white.Width() < std::max(MinWidth * letterSize, 2 * gaps[1].Width())
        || 3 * std::min(middle - page.left, page.right - middle) < page.Width())
        return std::nullopt;
    const CChannel binding{ .x = middle,
                            .top = std::numeric_limits<int>::min(),
                            .bottom = std::numeric_limits<int>::max(),
                            .white = white.Width() };
    const bool arePages = HasRunningText(MeasureSide(text, binding, false, letterSize), letterSize)
                          && HasRunningText(MeasureSide(text, binding, true, letterSize), letterSize)
                          && !RunsThroughTable(text, binding, letterSize);
    return arePages ? std::optional(binding) : std::nullopt;
}

} // namespace Kestrel

#include "Layout/Columns/Gutters.h"

#include "Layout/Ink/TextChains.h"
#include "Layout/Median.h"

#include <limits>
#include <numeric>

namespace Kestrel {

namespace {

// A gutter goes on beyond a caption or a quote across it, but not beyond a line that begins where the column does.
CChannel JoinParts(CChannel gutter, std::span<const CChannel> gutters, const CChainList& chains, int letterSize)
{
    const std::vector<CRowSide> column = MeasureSide(chains, gutter, false, letterSize);
    if (column.empty()) // beside the lower part of a picture
        return gutter;
    const int width = Median(column, [](const CRowSide& row) { return row.distance + row.width; });
    for (const CChannel& part : gutters) {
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

// Whether nothing stands beside it, and both columns go on right below. One that stands beside a picture heads its own
// column.
bool HeadsBothColumns(const CChain& headline, const CChainList& text, const CChannel& gutter, int letterSize)
{
    // The white between two paragraphs is not as high.
    const int margin = 3 * letterSize / 2;
    constexpr int None = std::numeric_limits<int>::max() / 2;
    std::array<int, 2> tops{ None, None };
    for (const CChain* chain : text) {
        if (Overlap(chain->bodyTop, chain->bodyBottom, headline.bodyTop, headline.bodyBottom) > -margin
            && Overlap(chain->box.left, chain->box.right, headline.box.left, headline.box.right) <= 0)
            return false;
        int& top = tops[chain->box.left < gutter.x ? 0 : 1];
        if (chain->bodyTop > headline.bodyBottom && chain->BodyHeight() < headline.BodyHeight())
            top = std::min(top, chain->bodyTop);
    }
    return std::abs(tops[0] - tops[1]) <= 3 * letterSize;
}

// Newspapers set their articles in rows, each with a headline over some of its columns.
void EndAtHeadline(CChannel& gutter, const CChainList& chains, int letterSize)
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
        if (2 * chain->BodyHeight() < 3 * usualHeight || !HeadsBothColumns(*chain, text, gutter, letterSize)) {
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
void ExcludeRunningHeadAndFoot(CChannel& gutter, const CChainList& chains, int letterSize)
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
        gutter.bottom = rows.back() - letterSize;
}

// What is set off below the shorter column follows both, even if it is as narrow as one: notes in smaller print, or the
// text of a letter below the blocks in its head.
void ExcludeTextBelow(CChannel& gutter, const CChainList& chains, int letterSize)
{
    const std::array<CChainList, 2> sides = GetSides(chains, gutter);
    if (sides[0].empty() || sides[1].empty())
        return;
    const auto [shorter, longer] =
        std::ranges::minmax(sides, {}, [](const CChainList& side) { return MiddleRow(*side.back()); });
    const int end = MiddleRow(*shorter.back());
    const auto isLong = [&](const CChain* chain) { return chain->box.Width() >= MinTextWidth * letterSize; };
    for (auto below = longer.begin() + 1; below != longer.end(); ++below) {
        const int row = MiddleRow(**below);
        // The caption at the foot of one column is small and set off too, but the other column goes on beside it.
        if (row <= end + letterSize || row - MiddleRow(**std::prev(below)) <= 3 * letterSize)
            continue;
        const int bodyHeight = Median(std::span(longer.begin(), below), &CChain::BodyHeight);
        const auto isSmall = [&](const CChain* chain) { return 10 * chain->BodyHeight() < 9 * bodyHeight; };
        if (4 * std::count_if(below, longer.end(), isSmall) > 3 * (longer.end() - below)
            || std::count_if(longer.begin(), below, isLong) + std::ranges::count_if(shorter, isLong)
                   < MinRowsBesideInset) {
            gutter.bottom = row - letterSize;
            return;
        }
    }
}

// The longest one. Where columns are short, a channel in line with a gutter is part of it too. On the whole it may
// still prove to part the cells of a table.
std::optional<CChannel> ChooseGutter(const CChainList& chains, int letterSize)
{
    std::vector<CChannel> channels = FindChannels(chains, letterSize);
    for (CChannel& channel : channels)
        channel.rows = int(std::ranges::count_if(MeasureSide(chains, channel, true, letterSize),
                                                 [&](const CRowSide& row) { return row.distance < letterSize; }));
    std::vector<CChannel> whole;
    for (const CChannel& part : FindGutters(chains, letterSize)) {
        const CChannel joined = JoinParts(part, channels, chains, letterSize);
        if (joined.rows == part.rows || PartsColumns(chains, joined, letterSize))
            whole.push_back(joined);
    }
    if (whole.empty())
        return std::nullopt;
    return std::ranges::max(whole, {}, [&](const CChannel& gutter) {
        const int top = std::max(gutter.top, MiddleRow(*chains.front()));
        const int bottom = std::min(gutter.bottom, MiddleRow(*chains.back()));
        return std::pair(bottom - top, gutter.rows);
    });
}

} // namespace

std::optional<CChannel> FindLongestGutter(const CChainList& chains, int letterSize, bool isPage)
{
    std::optional<CChannel> gutter = ChooseGutter(chains, letterSize);
    if (!gutter)
        return std::nullopt;
    EndAtHeadline(*gutter, chains, letterSize);
    if (isPage)
        ExcludeRunningHeadAndFoot(*gutter, chains, letterSize);
    ExcludeTextBelow(*gutter, chains, letterSize);
    return gutter;
}

} // namespace Kestrel

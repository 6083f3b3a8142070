#include "Layout/Columns/Columns.h"

#include "Layout/Columns/Gutters.h"
#include "Layout/Columns/Insets.h"
#include "Layout/Ink/TextChains.h"
#include "Layout/Median.h"

#include <array>
#include <deque>
#include <numeric>
#include <optional>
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
        const std::vector<CRowSide> text = MeasureSide(chains, channel, true, letterSize);
        const auto flush = std::ranges::count_if(
            text, [&](CRowSide row) { return row.distance < letterSize && row.width >= MinColumnWidth * letterSize; });
        if (flush < MinRowsBesideInset || 3 * flush < 2 * std::ssize(text)
            || 2 * std::ssize(MeasureSide(chains, channel, false, letterSize)) > flush)
            continue;
        const auto isWithin = [&](const CChain* chain) {
            return MiddleRow(*chain) >= channel.top && MiddleRow(*chain) < channel.bottom;
        };
        const auto isInStep = [&](const CChain* chain) {
            return std::ranges::any_of(
                chains,
                [&](const CChain* other) {
                    return other->box.left >= channel.x
                           && 4 * std::abs(other->bodyBottom - chain->bodyBottom) < letterSize;
                });
        };
        const auto isBeside = [&](const CChain* chain) { return isWithin(chain) && chain->box.left < channel.x; };
        int letters = 0;
        int lettersInStep = 0;
        for (const CChain* chain : chains) {
            letters += isBeside(chain) ? chain->Count() : 0;
            lettersInStep += isBeside(chain) && isInStep(chain) ? chain->Count() : 0;
        }
        if (letters - lettersInStep >= MinInsetLetters && 3 * lettersInStep <= 2 * letters)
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

    enum Part { Column, LeftInsets, RightInsets };
    std::array<CBlobList, 3> parts;
    for (size_t index = 0; index < chains.size(); ++index) {
        const bool isNote = std::ranges::find(notes, chains[index]) != notes.end();
        CBlobList& letters = parts[isOnLeft[index] ? LeftInsets : isOnRight[index] || isNote ? RightInsets : Column];
        letters.insert(letters.end(), chains[index]->letters.begin(), chains[index]->letters.end());
    }
    for (CBlobList& letters : parts)
        if (!letters.empty())
            columns.push_back(std::move(letters));
}

// Whether they part the same two columns: where both run, there is a picture between them and no third column.
bool AreOneChannel(const CGutter& first, const CGutter& second, const CChainList& chains)
{
    const int top = std::max(first.top, second.top);
    const int bottom = std::min(first.bottom, second.bottom);
    const auto [left, right] = std::minmax(first.x, second.x);
    int between = 0;
    int beside = 0;
    for (const CChain* chain : chains)
        if (MiddleRow(*chain) >= top && MiddleRow(*chain) < bottom)
            (chain->box.left >= left && chain->box.left < right ? between : beside) += chain->Count();
    return top <= bottom && 6 * between <= beside;
}

// The longest gutter, with those that carry it on upwards and downwards where the columns flow around a picture.
std::deque<CGutter> FollowLongestGutter(std::span<const CGutter> gutters, const CChainList& chains)
{
    std::deque<CGutter> course{ std::ranges::max(gutters, {}, &CGutter::rows) };
    for (size_t length = 0; length != course.size();) {
        length = course.size();
        for (const CGutter& gutter : gutters) {
            if (gutter.top < course.front().top && AreOneChannel(gutter, course.front(), chains))
                course.push_front({ gutter.x, gutter.top, course.front().top, 0, gutter.width });
            if (gutter.bottom > course.back().bottom && AreOneChannel(gutter, course.back(), chains))
                course.push_back({ gutter.x, course.back().bottom, gutter.bottom, 0, gutter.width });
        }
    }
    return course;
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
void EndAtHeadline(std::deque<CGutter>& course, const CChainList& chains, std::span<const CRect> pictures,
                   int letterSize)
{
    CChainList text;
    std::ranges::copy_if(chains, std::back_inserter(text), [](const CChain* chain) { return IsEvidentText(*chain); });
    if (text.empty())
        return;
    const int usualHeight = Median(text, &CChain::BodyHeight);
    bool hasText = false;
    for (const CChain* chain : text) {
        if (MiddleRow(*chain) < course.front().top)
            continue;
        if (2 * chain->BodyHeight() < 3 * usualHeight || !StandsAlone(*chain, text, pictures, letterSize)) {
            hasText = true;
        } else if (!hasText) {
            course.front().top = chain->box.bottom;
        } else {
            while (course.size() > 1 && course.back().top >= chain->box.top)
                course.pop_back();
            course.back().bottom = std::min(course.back().bottom, chain->box.top);
            return;
        }
    }
}

// A running head or foot whose words happen to leave the gutter free still belongs to no column.
void ExcludeRunningHeadAndFoot(CGutter& first, CGutter& last, const CChainList& chains, int letterSize)
{
    std::vector<int> rows;
    for (const CChain* chain : chains) {
        if (IsRule(*chain))
            continue;
        const bool isOfRow = !rows.empty() && MiddleRow(*chain) <= rows.back() + letterSize;
        (isOfRow ? rows.back() : rows.emplace_back()) = MiddleRow(*chain);
    }
    if (rows.size() < 3)
        return;
    std::vector<int> pitches(rows.size());
    std::adjacent_difference(rows.begin(), rows.end(), pitches.begin());
    const int usual = Median(std::span(pitches).subspan(1));
    const auto isSetOff = [&](size_t row) { return 2 * pitches[row] > std::max(8 * letterSize, 3 * usual); };
    if (first.top < rows.front() && isSetOff(1))
        first.top = rows.front() + 2 * letterSize;
    if (last.bottom > rows.back() && isSetOff(rows.size() - 1))
        last.bottom = rows.back() - 2 * letterSize;
}

// Notes in smaller print, set off at the foot of the page, follow both columns even if they are as narrow as one.
void ExcludeNotes(CGutter& last, const CChainList& chains, int letterSize)
{
    const std::array<CChainList, 2> sides = GetSides(chains, last);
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
            last.bottom = row - letterSize;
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
        if (linesBeside >= MinLines && (!haveGutters || linesAcross >= MinLines)
            && std::ranges::any_of(inset, [](const CChain* chain) { return IsEvidentText(*chain); }))
            return inset;
    }
    return {};
}

// Where texts stand apart that would pass for the rows of a table: at the stub of a ticket, or between framed cards.
std::optional<CGutter> FindCut(const CChainList& chains, const CDividers& dividers, int letterSize)
{
    std::vector<CRect> cuts = dividers.cuts;
    for (const CRect& frame : dividers.frames)
        for (const CRect& next : dividers.frames)
            if (frame.right <= next.left && Overlap(frame.top, frame.bottom, next.top, next.bottom) > 0)
                cuts.emplace_back(frame.right, std::min(frame.top, next.top), next.left,
                                  std::max(frame.bottom, next.bottom));
    std::ranges::stable_sort(cuts, std::greater{}, &CRect::Height);
    const auto isCut = [&](const CRect& cut) {
        const auto runsPast = [&](const CChain* chain) {
            const auto isBeside = [&](int end) {
                return 2 * Overlap(chain->bodyTop, chain->bodyBottom, end, end) > -letterSize;
            };
            return IsEvidentText(*chain) && (isBeside(cut.top) || isBeside(cut.bottom));
        };
        const auto hasRows = [&](bool isRight) {
            return MeasureSide(chains, { cut.left, cut.top, cut.bottom }, isRight, letterSize).size() > 1;
        };
        return hasRows(false) && hasRows(true) && std::ranges::none_of(chains, runsPast);
    };
    const auto cut = std::ranges::find_if(cuts, isCut);
    return cut == cuts.end() ? std::nullopt : std::optional(CGutter{ cut->left, cut->top, cut->bottom });
}

// What stands above the gutter, on its two sides, and below it. The caption of a picture may begin or end a little
// beside it.
std::vector<CChainList> PartAlong(const std::deque<CGutter>& course, const CChainList& chains)
{
    enum Part { Above, Left, Within, Right, Below };
    std::vector<CChainList> parts(Below + 1);
    for (const CChain* chain : chains) {
        const int row = MiddleRow(*chain);
        const int middle = (chain->box.left + chain->box.right) / 2;
        const auto gutter = std::ranges::upper_bound(course, row, {}, &CGutter::bottom);
        parts[row < course.front().top              ? Above
              : gutter == course.end()              ? Below
              : middle >= gutter->x                 ? Right
              : middle >= gutter->x - gutter->width ? Within
                                                    : Left]
            .push_back(chain);
    }
    return parts;
}

void Divide(const CChainList& chains, const CDividers& dividers, int letterSize, std::vector<CBlobList>& columns)
{
    const auto divideEach = [&](const std::vector<CChainList>& parts) {
        for (const CChainList& part : parts)
            if (!part.empty())
                Divide(part, dividers, letterSize, columns);
    };
    if (const std::optional<CGutter> cut = FindCut(chains, dividers, letterSize))
        return divideEach(PartAlong({ *cut }, chains));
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
    std::deque<CGutter> course = FollowLongestGutter(gutters, chains);
    EndAtHeadline(course, chains, dividers.pictures, letterSize);
    ExcludeRunningHeadAndFoot(course.front(), course.back(), chains, letterSize);
    ExcludeNotes(course.back(), chains, letterSize);
    const std::vector<CChainList> parts = PartAlong(course, chains);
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
    std::vector<CBlobList> insets = TakeOutInsets(byRow, FindGutters(byRow, dividers.pictures, letterSize), letterSize);
    std::vector<CBlobList> columns;
    Divide(byRow, dividers, letterSize, columns);
    std::ranges::move(insets, std::back_inserter(columns));
    return columns;
}

} // namespace Kestrel

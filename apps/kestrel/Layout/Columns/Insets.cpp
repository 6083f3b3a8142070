/*
 * Takes out of the chains what stands across a gutter while a column flows around it, and returns
 * its letters. Lines are first linked into runs by the usual distance between them and their size
 * of print. Runs of eight lines or more count as columns, and each run across a gutter is held
 * against these. The chains must come sorted by row, as the search for a next line stops at a set
 * depth.
 */
#include "Layout/Columns/Insets.h"

#include "Layout/Median.h"

#include <cstdlib>
#include <numeric>
#include <utility>

namespace Kestrel {

namespace {

// What is read on from line to line: a column, whatever its width beside a picture, or a caption. A rule stands alone.
struct CTextRun {
    CChainList lines;
    CRect box;
};

// The bottoms must differ, so no chain is under itself and a search for the next line may start at
// the line itself.
bool IsUnder(const CChain& line, const CChain& other)
{
    return !IsRule(line) && !IsRule(other) && line.bodyBottom > other.bodyBottom
           && Overlap(line.box.left, line.box.right, other.box.left, other.box.right) > 0;
}

int MeasurePitch(const CChainList& chains)
{
    // The 0 gives the median a value when no chain has another under it.
    std::vector<int> pitches{ 0 };
    for (auto line = chains.begin(); line != chains.end(); ++line) {
        const auto next =
            std::find_if(line, chains.end(), [&](const CChain* other) { return IsUnder(*other, **line); });
        if (next != chains.end())
            pitches.push_back((*next)->bodyBottom - (*line)->bodyBottom);
    }
    return Median(pitches);
}

// In one size of print, or at the usual pitch when there are too few letters to tell their size.
bool RunsOn(const CChain& line, const CChain& next, int pitch)
{
    constexpr int MinLetters = 5;
    const int distance = next.bodyBottom - line.bodyBottom;
    const auto [smaller, larger] = std::minmax({ line.BodyHeight(), next.BodyHeight() });
    // At a pitch of 30, short lines join when they are 27 to 33 apart, longer ones up to 39 if
    // their heights differ no more than 18 and 20 do.
    if (std::min(line.Count(), next.Count()) < MinLetters)
        return larger < 2 * smaller && 10 * std::abs(distance - pitch) <= pitch;
    return 9 * larger <= 10 * smaller && 10 * distance <= 13 * pitch;
}

std::vector<CTextRun> FindTextRuns(const CChainList& chains)
{
    const int pitch = MeasurePitch(chains);
    // Each line points to another of its run, and the one that points to itself stands for the
    // whole. Linking two of these merges their runs, even when they meet only at a later line.
    std::vector<size_t> previous(chains.size());
    std::iota(previous.begin(), previous.end(), 0);
    const auto findFirst = [&](size_t line) {
        while (previous[line] != line)
            line = previous[line] = previous[previous[line]];
        return line;
    };
    for (size_t line = 0; line < chains.size(); ++line) {
        // At a pitch of 30 and a body height of 12 the search goes 60 down.
        const int reach = MiddleRow(*chains[line]) + 2 * std::max(pitch, 2 * chains[line]->BodyHeight());
        for (size_t next = line + 1; next < chains.size() && MiddleRow(*chains[next]) < reach; ++next)
            if (IsUnder(*chains[next], *chains[line]) && RunsOn(*chains[line], *chains[next], pitch))
                previous[findFirst(next)] = findFirst(line);
    }
    std::vector<CTextRun> runs(chains.size());
    for (size_t line = 0; line < chains.size(); ++line) {
        CTextRun& run = runs[findFirst(line)];
        run.lines.push_back(chains[line]);
        run.box |= chains[line]->box;
    }
    std::erase_if(runs, [](const CTextRun& run) { return run.lines.empty(); });
    return runs;
}

// It is wider above or below than beside the inset.
bool FlowsAround(const CTextRun& column, const CTextRun& inset, int letterSize)
{
    const auto isBeside = [&](const CChain* line) {
        return std::ranges::any_of(column.lines, [&](const CChain* other) {
            return std::abs(MiddleRow(*other) - MiddleRow(*line)) < 2 * letterSize
                   && Overlap(other->box.left, other->box.right, inset.box.left, inset.box.right) < 0;
        });
    };
    // Else it is a word of the column that stands apart.
    const auto isInStep = [&](const CChain* line) {
        return !IsRule(*line) && std::ranges::any_of(column.lines, [&](const CChain* other) {
            return 8 * std::abs(other->bodyBottom - line->bodyBottom) <= letterSize;
        });
    };
    // Each line of the inset needs text of the column beside it, clear of the inset's box. At
    // letter size 16, at least one must also be more than 2 off every baseline of the column.
    return Overlap(column.box.left, column.box.right, inset.box.left, inset.box.right) > 0
           && std::ranges::all_of(inset.lines, isBeside) && !std::ranges::all_of(inset.lines, isInStep);
}

} // namespace

std::vector<CBlobList> TakeOutInsets(CChainList& chains, std::span<const CGutter> gutters, int letterSize)
{
    constexpr size_t MinLinesOfColumn = 8;
    if (gutters.empty())
        return {};
    std::vector<CTextRun> runs = FindTextRuns(chains);
    // These are copies: the loop below empties the runs it takes out, but later ones are still
    // compared with whole columns.
    std::vector<CTextRun> columns;
    std::ranges::copy_if(runs, std::back_inserter(columns),
                         [](const CTextRun& run) { return run.lines.size() >= MinLinesOfColumn; });
    std::vector<CBlobList> insets;
    for (const CTextRun& run : runs) {
        const auto isAcross = [&](const CGutter& gutter) {
            return run.box.left < gutter.x && run.box.right > gutter.x;
        };
        const auto flowsAround = [&](const CTextRun& column) { return FlowsAround(column, run, letterSize); };
        if (run.lines.empty() || std::ranges::none_of(gutters, isAcross) || std::ranges::none_of(columns, flowsAround))
            continue;
        CBlobList& inset = insets.emplace_back();
        for (CTextRun& part : runs) {
            if (!run.box.Contains(part.box))
                continue;
            // The run lies in its own box and is emptied too, but its box stays for testing the
            // other parts.
            for (const CChain* line : std::exchange(part.lines, {})) {
                inset.insert(inset.end(), line->letters.begin(), line->letters.end());
                std::erase(chains, line);
            }
        }
    }
    std::erase_if(insets, [](const CBlobList& inset) { return inset.empty(); }); // a rule
    return insets;
}

} // namespace Kestrel

#include "Pdf/LayerSteps.h"

#include <array>
#include <climits>
#include <queue>
#include <ranges>

namespace Kestrel {
namespace {

// In ems.
constexpr double MaxEvenPitch = 2.5;
// Browsers round the places of lines.
constexpr double MaxUnevenness = 0.1;

// A paragraph or a table, with its initial.
struct CPassage {
    std::span<CLayerLine> lines;
    CRect box;
    int lastBaseLine = 0;
    int letterCount = 0;
    // The letters of the passages that were painted before it but stand under it, or after it but over it.
    int strain = 0;
    // It stands apart from what was painted before and after it.
    bool isMoved = false;
    // It was moved to the top or the bottom of the page.
    bool isTitle = false;

    bool IsHigherThan(const CPassage& other) const { return lastBaseLine <= other.box.top; }
    bool StandsOver(const CPassage& other) const
    {
        return IsHigherThan(other) && box.left < other.box.right && other.box.left < box.right;
    }
};

std::vector<CPassage> FindPassages(std::span<CLayerLine> lines)
{
    std::vector<CPassage> passages;
    for (size_t first = 0, end = 0; first < lines.size(); first = end) {
        CPassage& passage = passages.emplace_back();
        do {
            passage.box |= lines[end].box;
            passage.lastBaseLine = std::max(passage.lastBaseLine, lines[end].baseLine);
            passage.letterCount += static_cast<int>(lines[end].glyphs.size());
            ++end;
        } while (end < lines.size() && (lines[end - 1].isInitial || ContinuesPassage(lines, end)));
        passage.lines = lines.subspan(first, end - first);
    }
    return passages;
}

// A page number that is painted first, or a running head that is painted last, need not stand under or over any column.
// Returns the passages among which there may be another one.
std::span<CPassage> PlaceRunningTitle(std::span<CPassage> passages)
{
    std::vector<int> lowestAfter(passages.size());
    for (size_t index = passages.size(); index-- > 1;)
        lowestAfter[index - 1] = std::max(lowestAfter[index], passages[index].lastBaseLine);
    int top = INT_MAX;
    for (size_t count = 1; count < passages.size(); ++count) {
        top = std::min(top, passages[count - 1].box.top);
        if (lowestAfter[count - 1] <= top) {
            std::ranges::rotate(passages, passages.begin() + count);
            return passages.first(passages.size() - count);
        }
    }
    return {};
}

// A map or a drawing may have tens of thousands of passages, most of which are not over or under each other.
class CPassagesByColumn {
public:
    explicit CPassagesByColumn(std::span<CPassage> passages)
    {
        for (CPassage& passage : passages) {
            const auto [first, last] = FindColumns(passage);
            for (size_t column = first; column <= last; ++column)
                columns_[column].push_back(&passage);
        }
    }

    // Adds to the strain of all that the passage was painted before or after in spite of where they stand.
    void AddStrain(const CPassage& passage, int letterCount)
    {
        const auto [first, last] = FindColumns(passage);
        for (size_t column = first; column <= last; ++column)
            for (CPassage* const other : columns_[column]) {
                const bool isFirstMeeting = column == std::max(first, FindColumns(*other).first);
                if (isFirstMeeting && (&passage < other ? other->StandsOver(passage) : passage.StandsOver(*other)))
                    other->strain += letterCount;
            }
    }

private:
    static constexpr int ColumnWidth = 100;
    static constexpr int ColumnCount = 160;

    // A damaged file may give a letter any width. What lies beside the page counts to its first or last column.
    static std::pair<size_t, size_t> FindColumns(const CPassage& passage)
    {
        const auto findColumn = [](int x) { return std::clamp(x / ColumnWidth, 0, ColumnCount - 1); };
        return { findColumn(passage.box.left), findColumn(passage.box.right) };
    }

    std::array<std::vector<CPassage*>, ColumnCount> columns_;
};

// Finds those that stand apart: the fewest letters whose removal leaves nothing painted before what stands over it.
void FindMoved(std::span<CPassage> passages)
{
    CPassagesByColumn columns(passages);
    for (const CPassage& passage : passages)
        columns.AddStrain(passage, passage.letterCount);

    // Of equals, the first goes first. The strain of those that wait only falls, so it is looked up again.
    std::priority_queue<std::pair<double, std::ptrdiff_t>> waiting;
    const auto rank = [&](const CPassage& passage) {
        return std::pair(static_cast<double>(passage.strain) / passage.letterCount, passages.data() - &passage);
    };
    for (const CPassage& passage : passages)
        waiting.push(rank(passage));
    while (!waiting.empty()) {
        const auto known = waiting.top();
        waiting.pop();
        CPassage& worst = passages[-known.second];
        if (worst.strain == 0)
            continue;
        if (rank(worst) < known) {
            waiting.push(rank(worst));
        } else {
            worst.isMoved = true;
            columns.AddStrain(worst, -worst.letterCount);
        }
    }
}

// After what was painted before it, unless it stands over that or under something that comes later.
void Place(CPassage& passage, std::span<const CPassage> all, std::vector<const CPassage*>& placed)
{
    const auto isOver = [&](const CPassage* other) { return other->StandsOver(passage); };
    const auto isUnder = [&](const CPassage* other) { return passage.StandsOver(*other); };
    const auto isHigher = [&](const CPassage* other) { return other->IsHigherThan(passage); };
    const auto isLower = [&](const CPassage* other) { return passage.IsHigherThan(*other); };

    const auto before = all.first(&passage - all.data()) | std::views::reverse;
    const auto last = std::ranges::find(before, false, &CPassage::isTitle);
    auto place = last == before.end() ? placed.begin() : std::ranges::find(placed, &*last) + 1;
    const auto afterHigher = std::find_if(placed.rbegin(), placed.rend(), isOver).base();
    const auto firstLower = std::ranges::find_if(placed, isUnder);
    if (place > firstLower) {
        passage.isTitle = std::all_of(placed.begin(), firstLower, isLower);
        place = passage.isTitle ? placed.begin() : firstLower;
    } else if (place < afterHigher) {
        passage.isTitle = std::all_of(afterHigher, placed.end(), isHigher);
        place = passage.isTitle ? placed.end() : afterHigher;
    }
    placed.insert(place, &passage);
}

} // namespace

// Text may be set with much white, but then evenly.
bool ContinuesPassage(std::span<const CLayerLine> lines, size_t index)
{
    const double pitch = GetPitch(lines[index - 1], lines[index]);
    const auto isEven = [&](size_t next) {
        return next > 0 && next < lines.size()
               && std::abs(GetPitch(lines[next - 1], lines[next]) - pitch) < MaxUnevenness;
    };
    return pitch > 0
           && (StandsRightUnder(lines[index - 1], lines[index])
               || (pitch <= MaxEvenPitch && (isEven(index - 1) || isEven(index + 1))));
}

std::vector<CLayerLine> PutInReadingOrder(std::vector<CLayerLine> lines)
{
    std::vector<CPassage> passages = FindPassages(lines);
    for (std::span<CPassage> others = passages; !others.empty();)
        others = PlaceRunningTitle(others);
    FindMoved(passages);
    std::vector<const CPassage*> placed;
    for (const CPassage& passage : passages)
        if (!passage.isMoved)
            placed.push_back(&passage);
    for (CPassage& passage : passages)
        if (passage.isMoved)
            Place(passage, passages, placed);

    std::vector<CLayerLine> ordered;
    for (const CPassage* passage : placed)
        std::ranges::move(passage->lines, std::back_inserter(ordered));
    return ordered;
}

} // namespace Kestrel

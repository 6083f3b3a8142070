#include "Layout/PartOrder.h"

#include "Bounds.h"

#include <algorithm>
#include <cstdlib>
#include <numeric>

namespace Kestrel {

namespace {

bool StandsOver(const CRect& upper, const CRect& lower)
{
    const int shared = std::min(upper.right, lower.right) - std::max(upper.left, lower.left);
    return upper.bottom <= lower.top && 5 * shared > std::min(upper.Width(), lower.Width());
}

// Parts that follow one another down a column.
struct CRun {
    CRect box;
    size_t first;
    size_t end;
};

std::vector<CRun> FindRuns(std::span<const CRect> parts)
{
    std::vector<CRun> runs;
    for (size_t index = 0; index < parts.size(); ++index) {
        const CRect& part = parts[index];
        // What something else stands over too may have to wait for that.
        const auto continuesRun = [&](const CRect& above) {
            return StandsOver(above, part) && std::ranges::none_of(parts, [&](const CRect& other) {
                       return &other != &above && StandsOver(other, part) && !StandsOver(other, above);
                   });
        };
        if (index == 0 || !continuesRun(parts[index - 1]))
            runs.push_back({ .first = index });
        runs.back().box |= part;
        runs.back().end = index + 1;
    }
    return runs;
}

// A headline with nothing beside it goes over all columns, however short it is, and so does a page number. The numbers
// along an axis do not. Neither do a drawing's labels on the right, nor the text beside it, which is as wide as the
// rest of its column.
void WidenLoneRuns(std::span<CRun> runs)
{
    const CRect page = BoundsOf(runs, &CRun::box);
    for (CRun& run : runs) {
        const auto isBeside = [&](const CRun& other) {
            return &other != &run && other.box.top < run.box.bottom && run.box.top < other.box.bottom;
        };
        const auto isInItsColumn = [&](const CRun& other) {
            return &other != &run
                   && 50 * (std::abs(other.box.left - run.box.left) + std::abs(other.box.right - run.box.right))
                          < page.Width();
        };
        const bool isOuter = run.box.top == page.top || run.box.bottom == page.bottom;
        const bool isHeadline = 12 * run.box.Width() > page.Width() && 2 * run.box.left < page.left + page.right;
        if ((isOuter || isHeadline) && std::ranges::none_of(runs, isBeside)
            && std::ranges::none_of(runs, isInItsColumn))
            run.box = CRect(page.left, run.box.top, page.right, run.box.bottom);
    }
}

} // namespace

std::vector<size_t> FindReadingOrder(std::span<const CRect> parts)
{
    constexpr size_t MaxParts = 2000; // a map or a drawing has more, and no order
    std::vector<size_t> ordered(parts.size());
    std::iota(ordered.begin(), ordered.end(), 0);
    if (parts.size() > MaxParts)
        return ordered;
    std::vector<CRun> runs = FindRuns(parts);
    WidenLoneRuns(runs);

    auto next = ordered.begin();
    std::vector<bool> isPlaced(runs.size());
    const auto place = [&](const auto& placeOther, size_t index) -> void {
        const CRun& run = runs[index];
        isPlaced[index] = true;
        for (size_t other = 0; other < runs.size(); ++other)
            if (!isPlaced[other] && StandsOver(runs[other].box, run.box))
                placeOther(placeOther, other);
        for (size_t part = run.first; part < run.end; ++part)
            *next++ = part;
    };
    for (size_t index = 0; index < runs.size(); ++index)
        if (!isPlaced[index])
            place(place, index);
    return ordered;
}

} // namespace Kestrel

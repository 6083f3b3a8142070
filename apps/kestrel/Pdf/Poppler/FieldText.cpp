/*
 * Moves the runs of a form field, which stand at the end of the list, next to the nearest label of
 * the page, so that the two are read together.
 */
#include "Pdf/Poppler/LayerDevice.h"

#include <algorithm>
#include <climits>
#include <span>

namespace Kestrel {
namespace {

CRect BoundsOf(std::span<const CLayerRun> runs)
{
    CRect bounds;
    for (const CLayerRun& run : runs)
        for (const CLayerCharacter& character : run.characters)
            bounds |= character.code != u' ' ? character.box : CRect();
    return bounds;
}

// Of a label beside its field or close over it.
std::optional<int> GetDistance(const CRect& label, const CRect& field)
{
    const int gap = std::max(label.left - field.right, field.left - label.right);
    const int drop = field.top - label.bottom;
    // Beside: the field covers the middle of the label's height. For a label from 100 to 120 that
    // is 110, so a field from 105 to 125 counts, and one from 112 does not.
    if (2 * drop < -label.Height() && 2 * (field.bottom - label.top) > label.Height())
        return std::max(gap, 0);
    return gap < 0 && std::abs(drop) < label.Height() ? std::optional(std::max(drop, 0)) : std::nullopt;
}

} // namespace

void PlaceFieldText(std::vector<CLayerRun>& runs, size_t first, int paintOrderOfPage)
{
    const CRect field = BoundsOf(std::span(runs).subspan(first));
    size_t place = first;
    std::optional<int> leastDistance;
    for (size_t index = 0; index < first; ++index) {
        const CRect label = BoundsOf({ &runs[index], 1 });
        const std::optional<int> distance = GetDistance(label, field);
        // Text painted after that of the page is no label. Of labels equally far away, the first
        // is kept.
        if (runs[index].paintOrder > paintOrderOfPage || label.IsEmpty() || !distance
            || distance >= leastDistance.value_or(INT_MAX))
            continue;
        leastDistance = distance;
        // The field follows a label on its left or above it, and goes before one on its right.
        place = label.left < field.left || label.bottom <= field.top ? index + 1 : index;
    }
    // The day, the month and the year may have fields of their own.
    while (place < first && runs[place].paintOrder > paintOrderOfPage
           && BoundsOf({ &runs[place], 1 }).left < field.left)
        ++place;
    // Both groups keep their inner order. Without a label, place is still first, and nothing
    // moves.
    std::rotate(runs.begin() + std::ptrdiff_t(place), runs.begin() + std::ptrdiff_t(first), runs.end());
}

} // namespace Kestrel

// Decides from the look of the print whether a morphological filter may help to read it, and which one. The strokes,
// specks and holes of the image are measured and compared with the profiles of a few kinds of damage.
#pragma once

#include "Lines/Filter/MorphologicalFilter.h"

namespace Kestrel {

enum class FilterState {
    // The print fits a profile in every measure, so the filter is worth trying before the plain reading.
    First,
    // It nearly does: the filter is for pieces that read badly.
    OnDoubt,
    // A line may be of mixed print, so each piece has to choose for itself.
    Undecided,
    NoFilter,
};

struct CFilterChoice {
    FilterState state = FilterState::NoFilter;
    CMorphologicalFilter filter{};

    bool HasFilter() const { return state == FilterState::First || state == FilterState::OnDoubt; }
    bool operator==(const CFilterChoice&) const = default;
};

CFilterChoice ChooseFilter(const CRLEImage& image, int xHeight);
// Fits the size of a filter that was chosen for a whole line to the strokes of one of its pieces.
CFilterChoice RefitFilterSize(CFilterChoice choice, const CRLEImage& image, int xHeight);

} // namespace Kestrel

// Decides from what two neighbouring words say whether the gap between them is a space. A letter that the decision
// shows to be a digit, or an elided article, is corrected on the way.
#pragma once

#include "Context/Variants/ContextVariant.h"

namespace Kestrel {

enum class Binding { Bind, Separate, Undecided };

// Every letter of both readings holds one character.
struct CBindingRequest {
    CContextVariant& left;
    CContextVariant& right;
    int xHeight = 0;
    // The words beyond these two touch them with digits.
    bool hasDigitsBefore = false;
    bool hasDigitsAfter = false;
    // Of the gaps between the words of the line.
    int gapCount = 0;
    int meanGap = 0;
    double gapDeviation = 0;
};

Binding DecideBinding(const CBindingRequest& request);
// From the last cell of `left` to the first of `right`, in pixels.
int GapBetween(const CContextVariant& left, const CContextVariant& right);

} // namespace Kestrel

// Whether a reading is good enough to end the search for the slant of its pieces.
#pragma once

#include "Hypotheses/FragmentHypothesis.h"

namespace Kestrel {

struct CAcceptance {
    bool isAccepted = false;
    // It is good, agrees with the measured slant and has letters that do not look upright.
    bool settlesSlant = false;
    // It is not good, but the user patterns know its letters: the slant is not what is wrong with it.
    bool isKnownFont = false;
};

// `isFirstChoice` says that the reading has the slant that was the likeliest.
CAcceptance JudgeReading(const CFragmentHypothesis& reading, Vsk::rational measuredSlant, bool isFirstChoice);

} // namespace Kestrel

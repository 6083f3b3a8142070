// Finds out how well a difference procedure tells the two graphemes of a pair apart, on faces that it was not fitted
// on.
#pragma once

#include "Patterns/Structural/StructDiffPattern.h"
#include "Structure/Contests.h"

namespace Kestrel {

struct CProcedureTrial {
    const Qel::CModule* module = nullptr;
    // Fitted on all faces.
    CStructDiffWeights weights;
    int errors = 0;
    // Lower is better. It also counts narrow escapes, and the time that the features take.
    double loss = 0;
};

// The best of the procedures, which must be one at least. The style is the data name of the stores.
CProcedureTrial TryProcedures(std::span<const Qel::CModule* const> procedures, std::span<const CContest> contests,
                              const CRecognizerStores& stores, std::string_view style);

} // namespace Kestrel

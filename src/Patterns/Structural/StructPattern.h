// A first-level structural pattern: a script that approves or rejects a cell as one grapheme.
#pragma once

#include "Graphemes/Results/PatId.h"

namespace Kestrel {

class CCalligraphAnalyzerContext;
class CStructFirstLevelDecision;
struct CRecVariant;

namespace Qel {
class CModule;
}

struct CStructPattern {
    CCompactPatId id;
    // One that only approves is not worth running unless an approval is of use.
    bool mayReject = true;
    const Qel::CModule* module = nullptr;

    // Whether the module's main procedure takes a cell and a decision.
    static bool CanRun(const Qel::CModule& module);

    // A script that fails before it has decided leaves the cell undecided.
    CStructFirstLevelDecision Run(CCalligraphAnalyzerContext& context) const;
    // Gives a variant of the pattern's grapheme its verdict and its probable graphemes, unless it has them.
    void Apply(CRecVariant& variant, CCalligraphAnalyzerContext& context) const;
};

} // namespace Kestrel

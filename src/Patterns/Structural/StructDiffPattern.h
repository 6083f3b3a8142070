// A structural difference pattern decides between two readings of a cell. Its code is a script that measures the cell,
// and serves every kind of print; its weights are trained for one kind, and turn the measures into a score.
#pragma once

#include "Graphemes/Results/PatId.h"

#include <optional>
#include <span>
#include <vector>

namespace Kestrel {

class CDiffFeaturesVector;

namespace Qel {
class CModule;
}

struct CStructDiffPatternCode {
    CCompactPatIdPair pair;
    const Qel::CModule* module = nullptr;

    // Whether the module's main procedure takes a cell and a vector of features.
    static bool CanRun(const Qel::CModule& module);

    void Run(CDiffFeaturesVector& features) const;
};

struct CStructDiffWeights {
    // A feature counts in these parts of its weight.
    static constexpr int FeatureUnit = 1024;

    std::vector<int32_t> weights;
    // What stands in for each feature when it is undefined, in whole units.
    std::optional<std::vector<double>> substitutes;
    int32_t bias = 0;
    int32_t divisor = 1;

    bool Fit(std::span<const int> features) const;
    // The features must fit.
    int GetScore(std::span<const int> features) const;

    static CStructDiffWeights Read(Vsk::CArchive& archive);
    void Write(Vsk::CArchive& archive) const;
};

// The score of a script that has decided by itself; nothing when it has not.
std::optional<int> GetVerdictScore(const CDiffFeaturesVector& features);

struct CStructDiffPattern {
    CStructDiffPatternCode code;
    CStructDiffWeights weights;

    // Positive for the vector's first variant; nothing when the script neither measures nor decides. A script that
    // fails, or whose features do not fit the weights, throws CInterpreterError.
    std::optional<int> Evaluate(CDiffFeaturesVector& features) const;
};

} // namespace Kestrel

// Fits a difference pattern to examples of its two cases: a logistic regression over the character features, to which
// the D-features that help most are added one by one.
#pragma once

#include "Patterns/DFeatures/DiffPattern.h"

namespace Kestrel {

// All that a rule may look at in a cell.
struct CRuleInputs {
    CCharacterFeatures features{};
    // The values of a fixed stock of D-features.
    std::vector<uint8_t> dFeatures;

    CRuleInputs() = default;
    explicit CRuleInputs(const CRecognizerImage& cell);
};

struct CRuleExample {
    const CRuleInputs* inputs = nullptr;
    bool isPositive = false;
    int omnifontStep = 0;
    int rasterStep = 0;
};

class CLinearRule {
public:
    CLinearRule(std::span<const CRuleExample> examples, int maxTerms);

    // Its value is a hundred times the log-odds of the positive case.
    const CDiffPattern& Pattern() const { return pattern_; }
    bool IsRightAbout(const CRuleExample& example) const;

private:
    CDiffPattern pattern_;
    std::vector<size_t> termSources_; // in the stock
};

} // namespace Kestrel

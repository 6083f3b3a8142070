// What a first-level structural procedure says of a cell: whether it is the procedure's grapheme, and which others it
// may be.
#pragma once

#include "Graphemes/Containers/GridSet.h"
#include "Graphemes/Results/RecVariant.h"

#include <string>
#include <vector>

namespace Kestrel {

class CStructPatternsProbableGraphemes {
public:
    struct CProbability {
        GridId grid;
        double value;
    };

    // Both refuse a name that is no grapheme's.
    void SetProbability(std::u16string_view name, double probability);
    double GetProbability(std::u16string_view name) const;
    // Those that are not 0, in the order in which they came.
    const std::vector<CProbability>& GetProbabilities() const { return probabilities_; }
    // Every grapheme that was ever given a probability, even one of 0.
    const CGridSet& GetGraphemes() const { return graphemes_; }

    // The names are a list of their own, of any texts.
    void AddName(std::u16string name) { names_.push_back(std::move(name)); }
    bool ContainsName(std::u16string_view name) const;
    const std::vector<std::u16string>& GetNames() const { return names_; }

private:
    std::vector<std::u16string> names_;
    std::vector<CProbability> probabilities_;
    CGridSet graphemes_;
};

class CStructFirstLevelDecision : public CStructPatternsProbableGraphemes {
public:
    StructuralVerdict GetState() const { return state_; }
    std::string_view GetStateText() const;

    // A decision is made once. All three answer false, which ends a chain of conditions.
    bool Approve() { return Settle(StructuralVerdict::Approved); }
    bool Reject() { return Settle(StructuralVerdict::Rejected); }
    bool DontKnow() { return Settle(StructuralVerdict::Undecided); }

private:
    StructuralVerdict state_ = StructuralVerdict::Undecided;

    bool Settle(StructuralVerdict state);
};

} // namespace Kestrel

// Independent rules vote on the gaps of a line, and a clear majority decides.
#pragma once

#include "Context/Spaces/SpaceGap.h"

namespace Kestrel {

class CSpacingVotes {
public:
    explicit CSpacingVotes(std::span<CSpaceGap> gaps) : gaps_(gaps), tallies_(gaps.size()) {}

    std::span<const CSpaceGap> Gaps() const { return gaps_; }
    // Votes are percents, and add up like independent probabilities.
    void VoteSpace(int gap, int percent);
    void VoteNoSpace(int gap, int percent);
    void Decide();

private:
    struct CTally {
        int space = 0;
        int noSpace = 0;
    };

    CTally& TallyOf(int gap);

    std::span<CSpaceGap> gaps_;
    std::vector<CTally> tallies_;
};

class CSpacingRule {
public:
    virtual ~CSpacingRule() = default;
    virtual void Apply(CSpacingVotes& votes) const = 0;
};

void ApplySpacingRules(std::initializer_list<const CSpacingRule*> rules, std::span<CSpaceGap> gaps);

} // namespace Kestrel

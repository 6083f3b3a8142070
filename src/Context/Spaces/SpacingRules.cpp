/*
 * Every rule adds its votes to two tallies per gap. Once all have voted, the difference between
 * the tallies decides; a small one leaves the gap as it was.
 */
#include "Context/Spaces/SpacingRules.h"

namespace Kestrel {

namespace {

constexpr int MinMajority = 21;

void AddVote(int& tally, int percent)
{
    VSK_ASSERT(percent >= 0 && percent <= 100);
    // Votes of 50 and 50 give 50 + 50 - 25 = 75, so the tally cannot pass 100. Rounding the
    // overlap up rounds the sum down.
    tally += percent - Vsk::CeilDivide(tally * percent, 100);
}

} // namespace

CSpacingVotes::CTally& CSpacingVotes::TallyOf(int gap)
{
    VSK_ASSERT(gap >= 0 && gap < std::ssize(tallies_));
    return tallies_[gap];
}

void CSpacingVotes::VoteSpace(int gap, int percent)
{
    AddVote(TallyOf(gap).space, percent);
}

void CSpacingVotes::VoteNoSpace(int gap, int percent)
{
    AddVote(TallyOf(gap).noSpace, percent);
}

void CSpacingVotes::Decide()
{
    for (size_t index = 0; index < gaps_.size(); ++index) {
        const int majority = tallies_[index].space - tallies_[index].noSpace;
        if (std::abs(majority) >= MinMajority && gaps_[index].IsInner())
            gaps_[index].Decide(majority > 0);
    }
}

void ApplySpacingRules(std::initializer_list<const CSpacingRule*> rules, std::span<CSpaceGap> gaps)
{
    CSpacingVotes votes(gaps);
    for (const CSpacingRule* rule : rules)
        rule->Apply(votes);
    votes.Decide();
}

} // namespace Kestrel

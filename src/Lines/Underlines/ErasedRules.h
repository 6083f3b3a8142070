// Where rules were erased from a line, so that its letters can be marked as underlined or struck through.
#pragma once

#include <vector>

namespace Kestrel {

// Columns of the page over which a rule was erased, and the pixels that went.
struct CErasedRule {
    int left = 0;
    int right = 0;
    int weight = 0;

    int Length() const { return right - left; }
    bool operator==(const CErasedRule&) const = default;
};

// Each list is sorted and disjoint. A line that is made from another inherits them.
struct CErasedRules {
    std::vector<CErasedRule> underlines;
    std::vector<CErasedRule> strikeThroughs;
};

// The rules that it overlaps or meets end to end become one with it, of their summed weight.
void InsertWeightedInterval(std::vector<CErasedRule>& rules, CErasedRule rule);

} // namespace Kestrel

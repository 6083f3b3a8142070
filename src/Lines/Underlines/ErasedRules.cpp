/*
 * Keeps a list of erased rules sorted and disjoint by replacing those that a new rule touches with
 * their union.
 */
#include "Lines/Underlines/ErasedRules.h"

#include <algorithm>

namespace Kestrel {

void InsertWeightedInterval(std::vector<CErasedRule>& rules, CErasedRule rule)
{
    const auto first = std::ranges::lower_bound(rules, rule.left, {}, &CErasedRule::right);
    // Rules [10, 20) and [20, 30) of weights 5 and 7 become [10, 30) of weight 12.
    const auto last = std::ranges::upper_bound(first, rules.end(), rule.right, {}, &CErasedRule::left);
    for (auto met = first; met != last; ++met)
        rule = { std::min(rule.left, met->left), std::max(rule.right, met->right), rule.weight + met->weight };
    rules.insert(rules.erase(first, last), rule);
}

} // namespace Kestrel

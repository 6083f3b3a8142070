/*
 * Keeps the probabilities that a procedure gives to graphemes, looked up by grid, and settles its
 * single verdict on the cell.
 */
#include "Script/Objects/StructFirstLevelDecision.h"

#include <Kestrel/Errors.h>

#include <algorithm>

namespace Kestrel {

void CStructPatternsProbableGraphemes::SetProbability(std::u16string_view name, double probability)
{
    const GridId grid = GetGridByUnicodeName(name);
    // Done before the probability is looked at, so that a grapheme set to 0 is still remembered.
    graphemes_.Add(grid);
    const auto known = std::ranges::find(probabilities_, grid, &CProbability::grid);
    if (known == probabilities_.end()) {
        if (probability != 0)
            probabilities_.push_back({ grid, probability });
    } else if (probability != 0) {
        // Overwriting in place keeps the grapheme's position in the list; one erased by 0 and set
        // again goes to the end.
        known->value = probability;
    } else {
        probabilities_.erase(known);
    }
}

double CStructPatternsProbableGraphemes::GetProbability(std::u16string_view name) const
{
    const auto known = std::ranges::find(probabilities_, GetGridByUnicodeName(name), &CProbability::grid);
    return known == probabilities_.end() ? 0 : known->value;
}

bool CStructPatternsProbableGraphemes::ContainsName(std::u16string_view name) const
{
    return std::ranges::find(names_, name) != names_.end();
}

std::string_view CStructFirstLevelDecision::GetStateText() const
{
    constexpr std::string_view Texts[] = { "Rejected", "Don't know", "Approved" };
    // The texts follow the values of the enumeration, so Rejected, Undecided and Approved must
    // stay 0, 1 and 2.
    return Texts[static_cast<int>(state_)];
}

bool CStructFirstLevelDecision::Settle(StructuralVerdict state)
{
    VSK_ASSERT(state_ == StructuralVerdict::Undecided);
    state_ = state;
    return false;
}

} // namespace Kestrel

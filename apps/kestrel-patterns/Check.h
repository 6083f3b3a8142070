// `kestrel-patterns check`: reads cells from faces that the patterns were not made from.
#pragma once

#include "Recipe.h"

namespace Kestrel {

// Prints the most frequent confusions and then one line of figures.
void CheckPatterns(const CRecipe& recipe, const std::string& folder);

} // namespace Kestrel

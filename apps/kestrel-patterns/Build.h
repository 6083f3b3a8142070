// `kestrel-patterns build`: makes the pattern files of a recipe.
#pragma once

#include "Recipe.h"

namespace Kestrel {

// Learns one of the recipe's pattern sets, or an addition to one, and puts it into its files in the folder.
void BuildPatterns(const CRecipe& recipe, const CSampleSet& set, const std::string& folder);

} // namespace Kestrel

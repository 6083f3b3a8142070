// `kestrel-patterns build`: makes the pattern files of a recipe.
#pragma once

#include "Recipe.h"

namespace Kestrel {

// Writes the files of one pattern set of the recipe to the folder.
void BuildPatterns(const CRecipe& recipe, const CSampleSet& set, const std::string& folder);

} // namespace Kestrel

// `kestrel-patterns structure`: compiles the scripts and trains the structural patterns.
#pragma once

#include "Recipe.h"

namespace Kestrel {

// Makes the structural files of all pattern sets of the recipe, whose other files must be in the folder. A set gets
// difference patterns if the recipe has samples named "structure-" and the set's name. Prints the best procedure of
// each pair.
void BuildStructuralPatterns(const CRecipe& recipe, const std::string& folder);

} // namespace Kestrel

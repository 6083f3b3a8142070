// Reads CJK cells from faces that the patterns were not made from.
#pragma once

#include "Recipe.h"

namespace Kestrel {

// The recipe must have the sets LANGUAGE-clean and LANGUAGE-degraded. Prints how the answers lie, what has decided
// them, the most frequent confusions and then one line of figures.
void CheckCjkPatterns(const CRecipe& recipe, const std::string& language, const std::string& folder);

} // namespace Kestrel

// Makes the pattern files of Chinese, Japanese and Korean from their recipe.
#pragma once

#include "Recipe.h"

namespace Kestrel {

// One of the recipe's pattern sets: "Roots", which must come first, "Ideographs" or "Korean".
void BuildCjkPatterns(const CSampleSet& set, const std::string& folder);

} // namespace Kestrel

// `kestrel-patterns confusions`: finds what the raster patterns take for what when they are confident.
#pragma once

#include "Recipe.h"

namespace Kestrel {

// Prints data/tables/MeasuredConfusions.txt.
void PrintConfusionTable(const CRecipe& recipe, const std::string& folder);

} // namespace Kestrel

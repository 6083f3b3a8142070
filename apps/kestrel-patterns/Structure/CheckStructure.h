// What the structural patterns do for the look-alikes, on faces that they were not trained on.
#pragma once

#include "Recipe.h"

namespace Kestrel {

// Prints how often each first-level pattern decides, and the errors without and with the difference patterns. The
// stores are those of the current patterns manager.
void CheckStructuralPatterns(const CSampleSet& set);

} // namespace Kestrel

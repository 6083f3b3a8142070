// The last word on letters that still offer characters of several classes: a reading is split into the longest
// stretches of small letters, capitals or digits, and each letter keeps only what fits its stretch.
#pragma once

#include "Context/Variants/ContextVariant.h"

namespace Kestrel {

void FilterTranslations(CContextVariant& variant);

} // namespace Kestrel

// One printing and scanning of a CJK glyph, with everything about it that is left to chance.
#pragma once

#include "Images/Cell/MetricImage.h"
#include "Recipe.h"

namespace Kestrel {

// The glyph and the lengths of the conditions are in ems. Empty when too little of the glyph is left to know it by.
CMetricImage PrintCjkGlyph(COutline glyph, const CPrintConditions& conditions, CRandom& random);

} // namespace Kestrel

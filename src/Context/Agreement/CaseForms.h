// The ways in which a word whose letters offer both cases can be written consistently: word, WORD, Word, Two-Part.
#pragma once

#include "Context/Variants/ContextVariant.h"

namespace Kestrel {

// Appends a copy of the variant for each such form that it allows and is not confined to already.
void AddCaseForms(const CContextVariant& variant, CVariantList& result);

} // namespace Kestrel

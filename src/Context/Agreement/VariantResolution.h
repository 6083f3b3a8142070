// Settles the letters that still offer several characters: O or 0, l or 1 or I, a capital or a small letter.
#pragma once

#include "Context/Fragments/ContextFragment.h"

namespace Kestrel {

// Copies of the word's readings, and their other case forms, with one character in every letter; never empty.
// `xHeight` is the height of small letters to assume, 0 when none is known.
CVariantList ResolveFragmentVariants(const CContextFragment& fragment, int xHeight);

} // namespace Kestrel

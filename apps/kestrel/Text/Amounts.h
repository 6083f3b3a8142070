// The commas of amounts that have lost their tails.
#pragma once

#include "Text/TextParts.h"

#include <span>

namespace Kestrel {

// No amount has two points, so the first of "1.234.56" may be a comma. Then it reaches lower than the other, which that
// of a version or an article number does not. The size is that of the figures.
void RestoreCommas(std::span<CTextCharacter* const> characters, int size);

} // namespace Kestrel

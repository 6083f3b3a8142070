// Chinese, Japanese and Korean text has marks of its own that look like European ones, or like letters.
#pragma once

#include "Context/Fragments/ContextFragment.h"

#include <span>

namespace Kestrel {

// Gives the marks that follow an ideograph their full-width forms, and sorts out dashes and the strokes like them.
void ConvertCjkPunctuation(std::span<CContextFragment* const> words);

} // namespace Kestrel

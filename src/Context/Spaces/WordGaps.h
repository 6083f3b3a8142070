// Joins words that belong together by what they say: across hyphens and apostrophes, in numbers, before punctuation.
#pragma once

#include "Context/Fragments/ContextFragment.h"

#include <span>

namespace Kestrel {

// A word that ends or starts with a separator or an apostrophe joins its neighbour, unless a sure space parts them.
void JoinAcrossSeparators(std::span<CContextFragment* const> words);
// Asks DecideBinding about every gap between the words, of which there must be at least two.
void CorrectWordGaps(std::span<CContextFragment* const> words);

} // namespace Kestrel

// Chooses the readings of the words of a line together, from the last word to the first, so that they agree on the
// height of the letters and on the language.
#pragma once

#include "Context/Fragments/ContextFragment.h"

#include <optional>
#include <span>
#include <vector>

namespace Kestrel {

// Leaves every word with one reading of one character a letter. Without a `lineContext`, the line is tried under the
// heights that the left context of its last word suggests.
void AgreeLine(std::span<CContextFragment* const> words, const std::optional<CWordContext>& lineContext,
               bool keepAlternatives);

} // namespace Kestrel

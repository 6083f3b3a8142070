// The corrections that need the whole line: spaces, punctuation between words, leaders, numerals read as words.
#pragma once

#include "Context/Fragments/ContextFragment.h"

#include <span>

namespace Kestrel {

// Runs after AgreeLine. `linePitch` is the pitch last found for fixed-pitch text, -1 for none; it is kept up to date.
void PostCorrectLine(std::span<CContextFragment* const> words, Vsk::rational& linePitch);

} // namespace Kestrel

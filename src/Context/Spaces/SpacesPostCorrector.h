// Once the words of a line are known, every gap between two letters is looked at again: is it a space? The README of
// this layer lists the steps, with those before and after.
#pragma once

#include "Context/Fragments/ContextFragment.h"

namespace Kestrel {

// Changes the space marks of the words and of their letters. `linePitch` is the pitch last found in fixed-pitch text,
// -1 for none; it is kept up to date.
void CorrectSpaces(std::span<CContextFragment* const> words, Vsk::rational& linePitch);

} // namespace Kestrel

// Graphemes that look like two others side by side: a double quote is two apostrophes, "ы" is "ь" and a stick.
#pragma once

#include "Graphemes/Graphemes.h"

#include <span>

namespace Kestrel {

struct CCompoundGrapheme {
    GridId compound;
    GridId left;
    GridId right;
};

// Every way to take the grapheme apart; empty for most.
std::span<const CCompoundGrapheme> FindCompoundGraphemes(GridId compound);

} // namespace Kestrel

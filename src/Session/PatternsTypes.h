// All kinds of pattern stores, for those who know a kind only by its name.
#pragma once

#include "Patterns/Stores/PatternsManager.h"

namespace Kestrel {

// By the name that GetPatternsKindName gives. Any other is an internal error.
const CPatternsTypeRegistration& FindPatternsTypeRegistration(std::string_view kindName);

} // namespace Kestrel

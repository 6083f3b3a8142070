// How the geometry and contour tools refuse an argument that a pattern script should not have passed.
#pragma once

#include <Kestrel/Errors.h>

namespace Kestrel {

// The reason documents the precondition at the call; the error itself is a plain broken assumption.
constexpr void CheckInterpreterArgument(bool condition, [[maybe_unused]] const char* reason)
{
    VSK_ASSERT(condition);
}

} // namespace Kestrel

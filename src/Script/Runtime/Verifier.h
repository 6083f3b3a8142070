// Proves, once, what the interpreter takes for granted: that every code, type, offset, index and literal is sound, and
// that a call ends soon and within a small stack. Byte code has no loops, and recursion is refused here.
#pragma once

#include "Script/Runtime/Assembly.h"

namespace Kestrel::Qel {

// Both hold for a procedure together with all that it calls.
inline constexpr int MaxNesting = 400;
inline constexpr int MaxSteps = 50'000;

// The message begins with the file and the line.
class CVerificationError : public Vsk::CException {
public:
    using CException::CException;
};

void VerifyAssembly(const CAssembly& assembly);

} // namespace Kestrel::Qel

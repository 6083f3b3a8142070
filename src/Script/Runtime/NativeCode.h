// Assemblies that the build has translated to C++. They are optional: one that is not found here is interpreted.
#pragma once

#include "Script/Runtime/FunctionSet.h"

#include <exception>

namespace Kestrel::Qel {

class CAssembly;

struct CNativeProcedure {
    Type result = TypeOf<Statement>;
    std::span<const Type> parameters;
    // Points to a CFunction::Body of those types. Null for a main procedure that has no code.
    const void* body = nullptr;
};

struct CAssemblyNativeCode {
    std::uint32_t assemblyId;
    // By module and procedure.
    std::span<const std::span<const CNativeProcedure>> modules;
};

// Before any thread looks for it. The code must stay where it is until it is unregistered.
void RegisterAssemblyNativeCode(const CAssemblyNativeCode& code);
void UnregisterAssemblyNativeCode(const CAssemblyNativeCode& code);
// The one that was registered last, or null.
const CAssemblyNativeCode* FindAssemblyNativeCode(std::uint32_t assemblyId);

// Carries a failure from precompiled code, which knows the place but not the assembly, out to CallProcedure.
class CNativeFailure : public std::exception {
public:
    // Inside the handler of the failure.
    CNativeFailure(int module, int procedure, int line) : module_(module), procedure_(procedure), line_(line) {}

    [[noreturn]] void ThrowInterpreterError(const CAssembly& assembly) const;

private:
    int module_;
    int procedure_;
    int line_;
    std::exception_ptr inner_ = std::current_exception();
};

} // namespace Kestrel::Qel

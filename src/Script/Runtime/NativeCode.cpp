/*
 * Keeps a process-wide list of precompiled assemblies, searched by id, and turns failures in their
 * code into script errors.
 */
#include "Script/Runtime/NativeCode.h"

#include "Script/Runtime/InterpreterError.h"

namespace Kestrel::Qel {

namespace {

// The newest first.
std::vector<const CAssemblyNativeCode*>& GetRegistry()
{
    // Made on first use, so static initialisers elsewhere can already register.
    static std::vector<const CAssemblyNativeCode*> registry;
    return registry;
}

} // namespace

void RegisterAssemblyNativeCode(const CAssemblyNativeCode& code)
{
    GetRegistry().insert(GetRegistry().begin(), &code);
}

void UnregisterAssemblyNativeCode(const CAssemblyNativeCode& code)
{
    // Matches the address, not the id, so an older entry with the same id is found again
    // afterwards.
    const auto found = std::ranges::find(GetRegistry(), &code);
    VSK_ASSERT(found != GetRegistry().end());
    GetRegistry().erase(found);
}

const CAssemblyNativeCode* FindAssemblyNativeCode(std::uint32_t assemblyId)
{
    const auto found = std::ranges::find(GetRegistry(), assemblyId, &CAssemblyNativeCode::assemblyId);
    return found != GetRegistry().end() ? *found : nullptr;
}

void CNativeFailure::ThrowInterpreterError(const CAssembly& assembly) const
{
    throw CInterpreterError(*assembly.GetModule(module_), procedure_, line_, inner_);
}

} // namespace Kestrel::Qel

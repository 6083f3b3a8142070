// How native code calls a script procedure:
//
//     CallProcedure<Verdict(CalligraphContext, FeatureVector, ResultFeatureVector)>(module, index, context, v, v)
//
// The procedure must have that signature (see CProcedure::HasSignature). A failure inside it is a CInterpreterError.
#pragma once

#include "Script/Runtime/InterpretationLog.h"
#include "Script/Runtime/InterpreterError.h"
#include "Script/Runtime/NativeCode.h"
#include "Script/Runtime/ProgramState.h"

namespace Kestrel::Qel {

// For a state whose arguments are on its stack.
template <class Result>
Result RunForResult(CProgramState& state)
{
    [[maybe_unused]] const int result = state.GetVariables().GetCount();
    state.Run(!std::is_void_v<Result>);
    if constexpr (!std::is_void_v<Result>)
        return state.GetVariables().Get<Result>(result).GetValue();
}

template <class Signature>
struct CCallStub;

template <class Result, class... Parameters>
struct CCallStub<Result(Parameters...)> {
    static Result Call(IDebuggerCallback& callback, const CModule& module, int procedure,
                       const Parameters&... arguments)
    {
        VSK_ASSERT(module.GetProcedure(procedure).HasSignature<Result, Parameters...>());
        if (const void* native = module.GetNativeProcedure(procedure)) {
            try {
                return (*static_cast<const CFunction::Body<Result, Parameters...>*>(native))(arguments...);
            } catch (const CNativeFailure& failure) {
                failure.ThrowInterpreterError(module.GetAssembly());
            }
        }
        CInterpreterStack variables;
        (variables.Push<Parameters>(arguments), ...);
        CProgramState state(module, procedure, variables, &callback, nullptr);
        return RunForResult<Result>(state);
    }
};

// The callback hears nothing of a precompiled procedure.
template <class Signature, class... Arguments>
auto CallProcedure(IDebuggerCallback& callback, const CModule& module, int procedure, Arguments&&... arguments)
{
    return CCallStub<Signature>::Call(callback, module, procedure, std::forward<Arguments>(arguments)...);
}

template <class Signature, class... Arguments>
auto CallProcedure(const CModule& module, int procedure, Arguments&&... arguments)
{
    return CallProcedure<Signature>(GetInterpretationLog(), module, procedure, std::forward<Arguments>(arguments)...);
}

} // namespace Kestrel::Qel

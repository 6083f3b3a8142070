/*
 * Wraps a caught failure through delegating constructors: a program state is reduced to module,
 * procedure and line, and the last constructor stores the message, the failure and the module.
 */
#include "Script/Runtime/InterpreterError.h"

#include "Script/Runtime/ProgramState.h"

namespace Kestrel {

namespace {

std::string GetMessage(const std::exception_ptr& failure)
{
    // Rethrowing is the way to reach the exception behind the pointer.
    try {
        std::rethrow_exception(failure);
    } catch (const std::exception& exception) {
        return exception.what();
    }
}

} // namespace

CInterpreterError::CInterpreterError(const Qel::CProgramState& state, std::exception_ptr inner)
    : CInterpreterError(state.GetModule(), state.GetProcedureIndex(),
                        state.GetModule().GetSourcePosition(state.GetProcedureIndex(), state.GetPosition()), inner)
{
}

CInterpreterError::CInterpreterError(const Qel::CModule& module, int procedure, int line, std::exception_ptr inner)
    : CInterpreterError(inner, module)
{
    line_ = line;
    location_ = module.GetLocationText(procedure, line);
}

// The pointer addresses the module but shares ownership of the assembly, which a shared_ptr must
// already hold.
CInterpreterError::CInterpreterError(std::exception_ptr inner, const Qel::CModule& module)
    : CException(GetMessage(inner)), inner_(inner), module_(module.GetAssembly().shared_from_this(), &module)
{
}

} // namespace Kestrel

/*
 * Steps through a procedure's byte code until the read position reaches its end, each evaluated
 * function reading its own operands on the way.
 */
#include "Script/Runtime/ProgramState.h"

#include "Script/Runtime/InterpreterError.h"
#include "Script/Runtime/Variables.h"

namespace Kestrel::Qel {

// A null callback gives flags of 0, which keeps Report from calling through it.
CProgramState::CProgramState(const CModule& module, int procedure, CInterpreterStack& variables,
                             IDebuggerCallback* callback, const CProgramState* caller)
    : functions_(module.GetAssembly().GetFunctionSet()),
      module_(module),
      procedure_(procedure),
      variables_(variables),
      callback_(callback),
      debuggerFlags_(callback ? callback->GetFlags() : 0),
      caller_(caller),
      code_(module.GetProcedure(procedure).code),
      next_(code_.data())
{
}

void CProgramState::Run(bool isResultNeeded)
{
    try {
        // With 2 arguments on the stack, the result is variable 2, the first one pushed after
        // them.
        const int result = variables_.GetCount();
        Report(&IDebuggerCallback::OnEnterProcedure);
        while (next_ != code_.data() + code_.size())
            Evaluate<Statement>();
        Report(&IDebuggerCallback::OnLeaveProcedure);
        VSK_ASSERT(!isResultNeeded || (variables_.GetCount() > result && variables_[result].IsDefined()));
    } catch (const CInterpreterError&) {
        // A procedure that this one called has told where it failed.
        throw;
    } catch (const Vsk::CException&) {
        // The callback may throw a replacement; if it returns or is null, the original goes on.
        if (callback_)
            callback_->OnError(*this, std::current_exception());
        throw;
    }
}

String CProgramState::ReadStringLiteral()
{
    String text;
    // The closing zero is consumed too: bytes 41 00 42 00 00 00 give "AB" and advance six.
    while (const char16_t character = Read<std::uint16_t>())
        text += character;
    return text;
}

} // namespace Kestrel::Qel

// The debugger callback that the library's own calls carry, and the record of variables for one that shows more.
#pragma once

#include "Script/Runtime/DebuggerCallback.h"
#include "Script/Runtime/Variables.h"

namespace Kestrel {

// Asks for nothing, and turns a failure into a CInterpreterError.
class CInterpretationLog : public Qel::IDebuggerCallback {
public:
    std::uint32_t GetFlags() const override { return 0; }
    void OnError(const Qel::CProgramState& state, std::exception_ptr failure) override;
};

// It has no state, so all threads share it.
CInterpretationLog& GetInterpretationLog();

// A variable as it stood at one step of a procedure.
struct CExecutionLogVariable {
    Qel::String name;
    std::string_view typeName;
    std::unique_ptr<Qel::CInterpreterVariableBase> value;
};

// Replaces the list by the variables of the state, from the bottom of its stack.
void FillExecutionLogVariables(std::vector<CExecutionLogVariable>& list, const Qel::CProgramState& state);

} // namespace Kestrel

/*
 * Turns script failures into located errors and copies a running procedure's variables into a
 * list.
 */
#include "Script/Runtime/InterpretationLog.h"

#include "Script/Runtime/InterpreterError.h"
#include "Script/Runtime/ProgramState.h"

namespace Kestrel {

void CInterpretationLog::OnError(const Qel::CProgramState& state, std::exception_ptr failure)
{
    // Thrown from inside the handler in CProgramState::Run, it replaces the original failure
    // there.
    throw CInterpreterError(state, failure);
}

CInterpretationLog& GetInterpretationLog()
{
    static CInterpretationLog log;
    return log;
}

void FillExecutionLogVariables(std::vector<CExecutionLogVariable>& list, const Qel::CProgramState& state)
{
    const auto& names = state.GetModule().GetProcedure(state.GetProcedureIndex()).variableNames;
    const Qel::CInterpreterStack& variables = state.GetVariables();
    list.clear();
    // Variables beyond the recorded names get an empty one. The clone keeps the value when the
    // procedure assigns again.
    for (int i = 0; i < variables.GetCount(); ++i)
        list.push_back(
            { i < std::ssize(names) ? names[i] : u"", GetTypeName(variables[i].GetType()), variables[i].Clone() });
}

} // namespace Kestrel

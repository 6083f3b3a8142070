// One running call of a procedure: where it stands in its byte code, and its variables. The code was verified when it
// was loaded, so reading it checks nothing.
#pragma once

#include "Script/Runtime/ByteCode.h"
#include "Script/Runtime/DebuggerCallback.h"
#include "Script/Runtime/FunctionSet.h"

namespace Kestrel::Qel {

class CInterpreterStack;
class CModule;

class CProgramState {
public:
    // The callback and the caller may be null.
    CProgramState(const CModule& module, int procedure, CInterpreterStack& variables, IDebuggerCallback* callback,
                  const CProgramState* caller);

    const CModule& GetModule() const { return module_; }
    int GetProcedureIndex() const { return procedure_; }
    CInterpreterStack& GetVariables() const { return variables_; }
    IDebuggerCallback* GetCallback() const { return callback_; }
    const CProgramState* GetCaller() const { return caller_; }
    int GetPosition() const { return static_cast<int>(next_ - code_.data()); }

    // Runs the statements of the procedure. Its result is then the variable after the arguments.
    // A failure is reported to the callback and passed on.
    void Run(bool isResultNeeded);

    bool IsTracing() const { return (debuggerFlags_ & IDebuggerCallback::WantsTraceLines) != 0; }
    void Trace(const std::string& text) const { callback_->OnTraceLine(*this, text); }

    template <class Unsigned>
    Unsigned Read()
    {
        return ReadLittleEndian<Unsigned>(std::exchange(next_, next_ + sizeof(Unsigned)));
    }
    std::uint32_t ReadIndex()
    {
        const std::uint8_t first = *next_++;
        return first != LongIndexMark ? first : Read<std::uint32_t>();
    }
    String ReadStringLiteral();

    // Reads a code of T's table and runs that function, which reads its own operands.
    template <class T>
    T Evaluate()
    {
        if constexpr (std::is_void_v<T>)
            Report(&IDebuggerCallback::OnStatement);
        const CFunction& function = *functions_.GetTable(TypeOf<T>)[ReadIndex()];
        return (*static_cast<const CFunction::Interpreter<T>*>(function.interpreter))(*this, function);
    }

    // The block of offsets at the current position. Its operands count from 0.
    class CBlock {
    public:
        explicit CBlock(CProgramState& state) : state_(state), start_(state.next_) {}

        template <class T>
        T Evaluate(int operand) const
        {
            Seek(operand + 1);
            return state_.Evaluate<T>();
        }
        void Leave() const { Seek(0); }

    private:
        CProgramState& state_;
        const std::uint8_t* start_;

        void Seek(int slot) const
        {
            state_.next_ = start_ + ReadLittleEndian<std::uint32_t>(start_ + slot * BlockSlotSize);
        }
    };

private:
    const CFunctionSet& functions_;
    const CModule& module_;
    int procedure_;
    CInterpreterStack& variables_;
    IDebuggerCallback* callback_;
    std::uint32_t debuggerFlags_;
    const CProgramState* caller_;
    std::span<const std::uint8_t> code_;
    const std::uint8_t* next_;

    void Report(void (IDebuggerCallback::*event)(const CProgramState&)) const
    {
        if ((debuggerFlags_ & IDebuggerCallback::WantsEvents) != 0) [[unlikely]]
            (callback_->*event)(*this);
    }
};

} // namespace Kestrel::Qel

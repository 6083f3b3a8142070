// How someone follows a running script. A callback outlives the calls that it is given to.
#pragma once

#include <cstdint>
#include <exception>
#include <string>

namespace Kestrel::Qel {

class CProgramState;

class IDebuggerCallback {
public:
    static constexpr std::uint32_t WantsEvents = 1;
    static constexpr std::uint32_t WantsTraceLines = 2;

    // Asked once for each call of a procedure.
    virtual std::uint32_t GetFlags() const = 0;

    // The events.
    virtual void OnEnterProcedure(const CProgramState&) {}
    virtual void OnLeaveProcedure(const CProgramState&) {}
    virtual void OnStatement(const CProgramState&) {}

    // What a script displays, and the operands of its logical operators.
    virtual void OnTraceLine(const CProgramState&, const std::string& /*text*/) {}
    // Whatever the flags are. Unless it throws, the failure goes on to the caller as it is.
    virtual void OnError(const CProgramState& state, std::exception_ptr failure) = 0;

protected:
    ~IDebuggerCallback() = default;
};

} // namespace Kestrel::Qel

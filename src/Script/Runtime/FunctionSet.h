// The library of functions that byte code names by number: one table for the statements and one for each type of
// result. The interpreter, the verifier, the compiler and precompiled code all work from the same rows.
#pragma once

#include "Script/Runtime/Types.h"

#include <array>
#include <span>
#include <vector>

namespace Kestrel::Qel {

class CProgramState;

template <class... Operands>
inline constexpr std::array<Type, sizeof...(Operands)> OperandTypes{ TypeOf<Operands>... };

// What follows a function's code in the byte code. A block is a list of 32-bit offsets from its own start: that of its
// end, and one for each operand, so that operands can be skipped.
enum class Form : std::uint8_t {
    Plain,       // the operands, in order
    Conversion,  // one operand; the compiler applies it unasked
    Literal,     // the value
    Variable,    // a variable index
    Call,        // a module index, a procedure index and the arguments
    Conditional, // a block of a condition and two alternatives
    And,         // a block of two conditions
    Or,
    Sequence,    // a block of a statement and then a value or another statement
    Declaration, // nothing
    Assignment,  // the operands, and the index of the variable that is assigned
};

struct CFunction {
    template <class Result>
    using Interpreter = Result (*)(CProgramState&, const CFunction&);
    template <class Result, class... Operands>
    using Body = Result (*)(const Operands&...);

    Type result = TypeOf<Statement>;
    // A stored format: no code may move.
    int code = 0;
    // In scripts. Functions of one name differ in their operands, or else do the same.
    std::string_view name;
    Form form = Form::Plain;
    std::span<const Type> operands;
    // Of the variable that is declared or assigned.
    Type variable = TypeOf<Statement>;
    // These point to an Interpreter and a Body of the types above. Only plain functions and conversions have a body.
    const void* interpreter = nullptr;
    const void* body = nullptr;

    template <class Result, class... Operands>
    Body<Result, Operands...> GetBody() const
    {
        return *static_cast<const Body<Result, Operands...>*>(body);
    }
};

// Gives a function an address that a row can hold whatever the function's type is.
template <auto Function>
inline constexpr auto Stored = Function;

// Of the statements that do nothing but evaluate their operand, if they have one.
inline constexpr std::string_view DiscardName = "Discard";

using CFunctionGroup = std::span<const CFunction>;

class CFunctionSet {
public:
    static constexpr std::uint32_t GeneralId = 0xB3A985CD;
    static constexpr std::uint32_t AlternativeId = 0x78FF2838;

    // Sorts the rows into their tables. No two may claim one code.
    CFunctionSet(std::uint32_t id, std::span<const CFunctionGroup> groups);

    // Files record the id of the set that their code was compiled against.
    std::uint32_t GetId() const { return id_; }
    // By code.
    std::span<const CFunction* const> GetTable(Type result) const { return tables_[static_cast<int>(result)]; }
    // Null when there is no such code.
    const CFunction* Find(Type result, std::uint32_t code) const;

private:
    std::uint32_t id_;
    std::array<std::vector<const CFunction*>, TypeCount> tables_;
};

// The two sets hold the same functions. Each is put together on first use.
const CFunctionSet& GetGeneralFunctionSet();
const CFunctionSet& GetAlternativeFunctionSet();

} // namespace Kestrel::Qel

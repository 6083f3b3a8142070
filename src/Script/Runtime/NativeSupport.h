// What scripts that were translated to C++ are written in. Operands come in braces, which have them evaluated from left
// to right as the interpreter does.
#pragma once

#include "Script/Runtime/NativeCode.h"
#include "Script/Runtime/Values.h"

#include <optional>
#include <tuple>

namespace Kestrel::Qel::Native {

template <class... Operands>
using COperands = std::type_identity_t<std::tuple<const Operands&...>>;

template <class Result, class... Operands>
Result Apply(Result (*function)(const Operands&...), const COperands<Operands...>& operands)
{
    return std::apply(function, operands);
}

template <class Result, class... Operands>
auto FindBody(Result (*)(Operands...), const CFunctionSet& library, int code)
{
    return library.GetTable(TypeOf<Result>)[code]->template GetBody<Result, Operands...>();
}

template <class Signature>
auto GetBody(const CFunctionSet& library, int code)
{
    return FindBody(static_cast<Signature*>(nullptr), library, code);
}

template <class T>
T Read(const std::optional<T>& variable)
{
    VSK_ASSERT(variable.has_value());
    return *variable;
}

template <class T>
void Assign(std::optional<T>& variable, const COperands<T>& value)
{
    variable.emplace(std::get<0>(value));
}

// Joins two verdicts, and answers whether one of them has acted.
inline Boolean Assign(std::optional<Verdict>& variable, const COperands<Verdict, Verdict>& verdicts)
{
    return !variable.emplace(std::get<0>(verdicts) && std::get<1>(verdicts));
}

template <auto Procedure, class Result, class... Parameters>
constexpr CNativeProcedure Describe(Result (*)(const Parameters&...))
{
    return { TypeOf<Result>, OperandTypes<Parameters...>, &Stored<Procedure> };
}

} // namespace Kestrel::Qel::Native

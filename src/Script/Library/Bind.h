// Makes a row of the function library from a plain function. Its result type selects the table, and its parameters say
// which operands are read, verified and compiled. A function without a result is a statement.
//
//     Length Distance(Point from, Point to) { ... }
//     Bind<Distance>(36, "Distance")
//
// An object may be taken by reference (`const CSingleContourPart&`), which refuses a null one, and a new one returned
// by value. Where the C++ types do not tell the script types, as `int` does not tell an Angle, the row states them:
//
//     Bind<&CImageSegment::GetDirection, Direction(Segment)>(9, "Direction")
//
// Operators are named by their signs. Any operand may hold any value of its type, so a function must check what it
// relies on, and must not overflow.
#pragma once

#include "Script/Runtime/ProgramState.h"

#include <functional>
#include <tuple>

namespace Kestrel::Qel {

namespace Binding {

// The script type that a parameter or a result stands for.
template <class T>
auto ScriptTypeFor()
{
    if constexpr (CScriptTypes::Contains<T>)
        return std::type_identity<T>();
    else if constexpr (CScriptTypes::Contains<Vsk::CPtr<T>>)
        return std::type_identity<Vsk::CPtr<T>>();
    else
        return std::type_identity<CBorrowed<T>>();
}
template <class T>
using ScriptType = typename decltype(ScriptTypeFor<std::remove_cvref_t<T>>())::type;

template <class Result, class... Parameters>
using Signature = std::type_identity<ScriptType<Result>(ScriptType<Parameters>...)>;

template <class Result, class... Parameters>
Signature<Result, Parameters...> Deduce(Result (*)(Parameters...));
template <class Result, class Class, class... Parameters>
Signature<Result, Class, Parameters...> Deduce(Result (Class::*)(Parameters...));
template <class Result, class Class, class... Parameters>
Signature<Result, Class, Parameters...> Deduce(Result (Class::*)(Parameters...) const);
template <class Lambda>
auto Deduce(Lambda lambda) -> decltype(Deduce(+lambda));

template <auto Function>
using SignatureOf = typename decltype(Deduce(Function))::type;

template <class T>
decltype(auto) Dereference(const T& operand)
{
    if constexpr (requires { operand.operator->(); })
        return *operand;
    else
        return operand;
}

template <auto Function, class... Operands>
decltype(auto) Invoke(const Operands&... operands)
{
    if constexpr (std::is_invocable_v<decltype(Function), const Operands&...>)
        return std::invoke(Function, operands...);
    else
        return std::invoke(Function, Dereference(operands)...);
}

template <class Signature>
struct CRow;

template <class Result, class... Operands>
struct CRow<Result(Operands...)> {
    template <auto Function>
    static Result Call(const Operands&... operands)
    {
        using Returned = decltype(Invoke<Function>(operands...));
        if constexpr (std::is_void_v<Result> || std::is_enum_v<Returned> || std::is_constructible_v<Result, Returned>)
            return static_cast<Result>(Invoke<Function>(operands...));
        else
            return Vsk::MakeObject<std::remove_cvref_t<Returned>>(Invoke<Function>(operands...));
    }

    static Result Interpret([[maybe_unused]] CProgramState& state, const CFunction& function)
    {
        // The braces make the operands be read from left to right.
        return std::apply(function.GetBody<Result, Operands...>(),
                          std::tuple<Operands...>{ state.Evaluate<Operands>()... });
    }

    template <auto Function>
    static constexpr CFunction Make(int code, std::string_view name)
    {
        return { .result = TypeOf<Result>,
                 .code = code,
                 .name = name,
                 .operands = OperandTypes<Operands...>,
                 .interpreter = &Stored<&Interpret>,
                 .body = &Stored<&Call<Function>> };
    }
};

} // namespace Binding

template <auto Function, class Signature = Binding::SignatureOf<Function>>
constexpr CFunction Bind(int code, std::string_view name)
{
    return Binding::CRow<Signature>::template Make<Function>(code, name);
}

// A function of one operand that the compiler applies unasked. Scripts may also call it by the name of its result type.
template <auto Function, class Signature = Binding::SignatureOf<Function>>
constexpr CFunction BindConversion(int code)
{
    CFunction row = Bind<Function, Signature>(code, {});
    row.name = GetTypeName(row.result);
    row.form = Form::Conversion;
    return row;
}

} // namespace Kestrel::Qel

// Functions and runs of rows that several tables have in common.
#pragma once

#include "Script/Library/Bind.h"

#include <algorithm>

namespace Kestrel::Qel {

template <size_t... Counts>
constexpr auto Join(const std::array<CFunction, Counts>&... runs)
{
    std::array<CFunction, (Counts + ...)> rows;
    auto next = rows.begin();
    ((next = std::ranges::copy(runs, next).out), ...);
    return rows;
}

// Whole numbers wrap on overflow.
constexpr int Wrap(std::int64_t value)
{
    return static_cast<int>(value);
}

constexpr int NegateInteger(int value)
{
    return Wrap(-std::int64_t{ value });
}

constexpr int AbsInteger(int value)
{
    return value >= 0 ? value : NegateInteger(value);
}

// A script can make a direction of any number. This is the same one, small enough to calculate with.
constexpr int Reduced(Direction direction)
{
    return direction == UndefinedAngle ? UndefinedAngle : NormalizeAngle(direction);
}

template <auto Value>
auto Constant()
{
    return Value;
}

template <class T>
T Same(T value)
{
    return value;
}

template <auto Function, class A, class B>
auto Swapped(A a, B b)
{
    return Function(b, a);
}

template <class T, class... Others>
T Least(T first, Others... others)
{
    return std::min({ first, others... });
}

template <class T, class... Others>
T Greatest(T first, Others... others)
{
    return std::max({ first, others... });
}

// Of two, three and four operands: six codes in a row.
template <class T>
constexpr std::array<CFunction, 6> BindMinAndMax(int code)
{
    return { Bind<Least<T, T>, T(T, T)>(code, "Min"),
             Bind<Greatest<T, T>, T(T, T)>(code + 1, "Max"),
             Bind<Least<T, T, T>, T(T, T, T)>(code + 2, "Min"),
             Bind<Greatest<T, T, T>, T(T, T, T)>(code + 3, "Max"),
             Bind<Least<T, T, T, T>, T(T, T, T, T)>(code + 4, "Min"),
             Bind<Greatest<T, T, T, T>, T(T, T, T, T)>(code + 5, "Max") };
}

// A row that the interpreter does not run by evaluating its operands and calling a body.
template <auto Interpreter, class Result, class... Operands>
constexpr CFunction BindConstruct(int code, Form form, std::string_view name = {}, Type variable = TypeOf<Statement>)
{
    static_assert(std::is_same_v<decltype(Interpreter), CFunction::Interpreter<Result>>);
    return { .result = TypeOf<Result>,
             .code = code,
             .name = name,
             .form = form,
             .operands = OperandTypes<Operands...>,
             .variable = variable,
             .interpreter = &Stored<Interpreter> };
}

// Lets the interpreter do more than the row's body does, which is all that precompiled code runs.
template <auto Interpreter>
constexpr CFunction InterpretedBy(CFunction row)
{
    row.interpreter = &Stored<Interpreter>;
    return row;
}

} // namespace Kestrel::Qel

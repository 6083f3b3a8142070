// Integer division with a stated rounding. The divisor must be positive.
#pragma once

#include <type_traits>

namespace Vsk {

template <class A, class B>
constexpr std::common_type_t<A, B> FloorDivide(A dividend, B divisor)
{
    return dividend / divisor - (dividend % divisor < 0);
}

template <class A, class B>
constexpr std::common_type_t<A, B> CeilDivide(A dividend, B divisor)
{
    return dividend / divisor + (dividend % divisor > 0);
}

// Halves go up, also below zero.
template <class A, class B>
constexpr std::common_type_t<A, B> RoundDivide(A dividend, B divisor)
{
    return FloorDivide(dividend + divisor / 2, divisor);
}

// Halves go away from zero.
template <class A, class B>
constexpr std::common_type_t<A, B> RoundDivideAwayFromZero(A dividend, B divisor)
{
    return (dividend < 0 ? dividend - divisor / 2 : dividend + divisor / 2) / divisor;
}

} // namespace Vsk

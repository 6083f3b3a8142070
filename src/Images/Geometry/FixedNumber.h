// Fixed-point numbers with ten fraction bits. Trained patterns depend on the exact rounding, so every operation is
// defined to the bit: sums wrap on overflow, products round down, quotients round toward zero.
#pragma once

#include "Images/Geometry/InterpreterCheck.h"
#include "Platform/Vsk/Arithmetic.h"

#include <compare>
#include <cstdint>

namespace Kestrel {

class CFixedNumber {
public:
    static constexpr int FractionBits = 10;
    static constexpr int One = 1 << FractionBits;

    constexpr CFixedNumber() = default;
    constexpr explicit CFixedNumber(int whole) : raw_(whole << FractionBits) {}

    // From the value times 1024; only the low 32 bits count.
    static constexpr CFixedNumber FromRaw(int64_t raw)
    {
        CFixedNumber result;
        result.raw_ = static_cast<int32_t>(raw);
        return result;
    }
    static constexpr CFixedNumber FromDouble(double value) { return FromRaw(static_cast<int64_t>(value * One)); }
    static constexpr CFixedNumber FromRatio(int numerator, int denominator)
    {
        CheckInterpreterArgument(denominator != 0, "Division by zero.");
        return FromRaw(int64_t{ CFixedNumber(numerator).raw_ } / denominator);
    }
    static constexpr CFixedNumber FromDifference(int a, int b) { return CFixedNumber(a) - CFixedNumber(b); }
    static constexpr CFixedNumber Divide(CFixedNumber a, CFixedNumber b)
    {
        CheckInterpreterArgument(b.raw_ != 0, "Division by zero.");
        return FromDouble(static_cast<double>(a.raw_) / b.raw_);
    }

    constexpr int32_t Raw() const { return raw_; }
    // The nearest whole number; halves go up.
    constexpr int Round() const { return (*this + FromRaw(One / 2)).raw_ >> FractionBits; }

    constexpr CFixedNumber operator-() const { return FromRaw(-int64_t{ raw_ }); }
    constexpr CFixedNumber operator+(CFixedNumber other) const { return FromRaw(int64_t{ raw_ } + other.raw_); }
    constexpr CFixedNumber operator-(CFixedNumber other) const { return FromRaw(int64_t{ raw_ } - other.raw_); }
    constexpr CFixedNumber operator*(int factor) const { return FromRaw(int64_t{ raw_ } * factor); }
    constexpr CFixedNumber operator*(CFixedNumber other) const
    {
        return FromRaw((int64_t{ raw_ } * other.raw_) >> FractionBits);
    }
    constexpr auto operator<=>(const CFixedNumber&) const = default;

private:
    int32_t raw_ = 0;
};

// With three decimals. The largest and the smallest value stand for the infinities.
std::string FixedToString(CFixedNumber value);

} // namespace Kestrel

// An exact fraction with 32-bit terms. When the reduced terms of a result do not fit, it becomes the nearest fraction
// that does, so that running means can be kept in it. Terms are reduced only when they must be.
#pragma once

#include "Platform/Vsk/Arithmetic.h"

#include <compare>
#include <concepts>
#include <cstdint>
#include <numeric>

namespace Vsk {

class rational {
public:
    constexpr rational() = default;

    // Throws ERR_DIVIDE_ZERO, or ERR_RATIONAL_OVERFLOW for a value outside 32 bits.
    constexpr rational(int64_t numerator, int64_t denominator = 1)
        : numerator_(static_cast<int32_t>(numerator)), denominator_(static_cast<int32_t>(denominator))
    {
        if (numerator_ != numerator || denominator_ != denominator || denominator <= 0) [[unlikely]]
            *this = Fit(numerator, denominator);
    }
    template <std::floating_point Real>
    rational(Real) = delete;

    // In lowest terms, with a positive denominator.
    constexpr int Numerator() const { return Numerator64() / std::gcd(Numerator64(), Denominator64()); }
    constexpr int Denominator() const { return Denominator64() / std::gcd(Numerator64(), Denominator64()); }

    constexpr int Floor() const { return FloorDivide(numerator_, denominator_); }
    constexpr int Ceil() const { return CeilDivide(numerator_, denominator_); }
    constexpr int Truncate() const { return numerator_ / denominator_; }
    constexpr int Round() const { return RoundDivide(Numerator64(), Denominator64()); } // halves go up
    constexpr double ToDouble() const { return static_cast<double>(numerator_) / denominator_; }

    constexpr rational operator-() const { return { -Numerator64(), denominator_ }; }
    friend constexpr rational operator+(rational a, rational b)
    {
        return { a.Numerator64() * b.denominator_ + b.Numerator64() * a.denominator_,
                 a.Denominator64() * b.denominator_ };
    }
    friend constexpr rational operator-(rational a, rational b)
    {
        return { a.Numerator64() * b.denominator_ - b.Numerator64() * a.denominator_,
                 a.Denominator64() * b.denominator_ };
    }
    friend constexpr rational operator*(rational a, rational b)
    {
        return { a.Numerator64() * b.numerator_, a.Denominator64() * b.denominator_ };
    }
    friend constexpr rational operator/(rational a, rational b)
    {
        return { a.Numerator64() * b.denominator_, a.Denominator64() * b.numerator_ };
    }
    constexpr rational& operator+=(rational other) { return *this = *this + other; }
    constexpr rational& operator-=(rational other) { return *this = *this - other; }
    constexpr rational& operator*=(rational other) { return *this = *this * other; }
    constexpr rational& operator/=(rational other) { return *this = *this / other; }

    friend constexpr std::strong_ordering operator<=>(rational a, rational b)
    {
        return a.Numerator64() * b.denominator_ <=> b.Numerator64() * a.denominator_;
    }
    friend constexpr bool operator==(rational a, rational b) { return std::is_eq(a <=> b); }
    friend constexpr rational abs(rational value) { return value.numerator_ < 0 ? -value : value; }

private:
    static rational Fit(int64_t numerator, int64_t denominator);

    constexpr int64_t Numerator64() const { return numerator_; }
    constexpr int64_t Denominator64() const { return denominator_; }

    int32_t numerator_ = 0;
    int32_t denominator_ = 1;
};

// The first convergent of the value's continued fraction that lies within about the tolerance.
rational ApproximateRational(double value, double tolerance);

} // namespace Vsk

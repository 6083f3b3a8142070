/*
 * Finds a nearby fraction with small terms by continued fractions, in exact integers for
 * rational::Fit and in floating point for ApproximateRational. Both work on magnitudes and put the
 * sign back at the end. The constructor of rational calls Fit when its terms do not fit; Fit hands
 * back terms that do, so the calls end there.
 */
#include "Platform/Vsk/Rational.h"

#include <Kestrel/Errors.h>

#include <algorithm>
#include <cmath>
#include <limits>
#include <utility>

namespace Vsk {
namespace {

constexpr uint64_t MaxTerm = std::numeric_limits<int32_t>::max();

struct Fraction {
    uint64_t numerator;
    uint64_t denominator;
};

uint64_t Magnitude(int64_t value)
{
    // Negated as unsigned, so that the least int64_t, which has no positive counterpart, gives
    // 2^63.
    return value < 0 ? -static_cast<uint64_t>(value) : value;
}

bool IsNearer(Fraction a, Fraction b, Fraction target)
{
    using Wide = __int128;
    // The distance from the target times both denominators, so no division is needed. With terms
    // below 2^31 in f and up to 2^63 in the target, the final products stay below 2^125.
    const auto error = [&](Fraction f) {
        const Wide difference = Wide(f.numerator) * target.denominator - Wide(target.numerator) * f.denominator;
        return difference < 0 ? -difference : difference;
    };
    return error(a) * b.denominator < error(b) * a.denominator;
}

// Follows the continued fraction for as long as the terms fit. Where they stop fitting, the best fraction is the last
// convergent or the largest step from it towards the next one.
Fraction NearestThatFits(Fraction target)
{
    Fraction previous{ 0, 1 };
    Fraction current{ 1, 0 };
    // 7/3 takes 2 steps to 2/1, then 3 steps to (1 + 3 * 2)/(0 + 3 * 1) = 7/3, and the rest is
    // used up.
    for (Fraction rest = target; rest.denominator != 0;
         rest = { rest.denominator, rest.numerator % rest.denominator }) {
        const uint64_t wholeSteps = rest.numerator / rest.denominator;
        uint64_t steps = wholeSteps;
        if (current.numerator != 0)
            steps = std::min(steps, (MaxTerm - previous.numerator) / current.numerator);
        if (current.denominator != 0)
            steps = std::min(steps, (MaxTerm - previous.denominator) / current.denominator);

        const Fraction next{ previous.numerator + steps * current.numerator,
                             previous.denominator + steps * current.denominator };
        if (steps < wholeSteps)
            return IsNearer(next, current, target) ? next : current;
        previous = std::exchange(current, next);
    }
    return current;
}

} // namespace

rational rational::Fit(int64_t numerator, int64_t denominator)
{
    Check(denominator != 0, ERR_DIVIDE_ZERO);
    const Fraction exact{ Magnitude(numerator), Magnitude(denominator) };
    Check(exact.numerator / exact.denominator <= MaxTerm, ERR_RATIONAL_OVERFLOW);

    const Fraction nearest = NearestThatFits(exact);
    const int64_t sign = (numerator < 0) == (denominator < 0) ? 1 : -1;
    return { sign * static_cast<int64_t>(nearest.numerator), static_cast<int64_t>(nearest.denominator) };
}

rational ApproximateRational(double value, double tolerance)
{
    // A NaN fails this comparison too and is refused.
    Check(std::abs(value) <= MaxTerm, ERR_RATIONAL_OVERFLOW);
    // A convergent with denominator q is off by less than 1/q^2, so from this denominator on the
    // tolerance is met. 2.5 goes from 2/1 to (2 * 2 + 1)/(1 * 2 + 0) = 5/2.
    const double denominatorLimit = std::sqrt(1 / tolerance);
    double rest = std::abs(value);
    Fraction previous{ 1, 0 };
    Fraction current{ static_cast<uint64_t>(rest), 1 };
    while (current.denominator < denominatorLimit && rest - std::floor(rest) > tolerance) {
        rest = 1 / (rest - std::floor(rest));
        const auto steps = static_cast<uint64_t>(rest);
        previous = std::exchange(current, { current.numerator * steps + previous.numerator,
                                            current.denominator * steps + previous.denominator });
    }
    const rational magnitude(current.numerator, current.denominator);
    return value < 0 ? -magnitude : magnitude;
}

} // namespace Vsk

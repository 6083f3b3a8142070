/*
 * Checks exact arithmetic on fractions, their rounding, their limits and the approximation of real
 * numbers.
 */
#include "Platform/Vsk/Rational.h"

#include "Support/Failures.h"

#include <random>

namespace Vsk {
namespace {

using Kestrel::FailsWith;

TEST(Rational, IsExactAndReportsLowestTerms)
{
    const rational sum = rational(1, 6) + rational(2, -4);
    EXPECT_EQ(sum.Numerator(), -1);
    EXPECT_EQ(sum.Denominator(), 3);
    // Both terms exceed 32 bits and fit only after the common factor is taken out.
    EXPECT_EQ(rational(int64_t{ 3 } << 40, int64_t{ 7 } << 40), rational(3, 7));
    EXPECT_LT(rational(2, 3) * 3, rational(9, 4));
}

TEST(Rational, RoundsBelowZeroAsAbove)
{
    const rational value(-5, 2);
    EXPECT_EQ(value.Floor(), -3);
    EXPECT_EQ(value.Ceil(), -2);
    EXPECT_EQ(value.Truncate(), -2);
    // Halves go up on both sides of zero: -2.5 becomes -2 and 2.5 becomes 3.
    EXPECT_EQ(value.Round(), -2);
    EXPECT_EQ((-value).Round(), 3);
}

TEST(Rational, HoldsARunningMeanOverAWholePage)
{
    std::mt19937 random(1);
    rational mean;
    double expected = 0;
    // Sample denominators run up to 97, so the exact denominator of the mean would soon be huge;
    // hence the comparison with a tolerance.
    for (int count = 1; count <= 5000; ++count) {
        const rational sample(random() % 1000, 1 + random() % 97);
        mean = (mean * (count - 1) + sample) / count;
        expected += (sample.ToDouble() - expected) / count;
    }
    EXPECT_NEAR(mean.ToDouble(), expected, 1e-6);
}

TEST(Rational, RefusesOnlyWhatHasNoValueInRange)
{
    EXPECT_THAT([] { return rational(1) / 0; }, FailsWith(ERR_DIVIDE_ZERO));
    EXPECT_THAT([] { return rational(1 << 30) * 4; }, FailsWith(ERR_RATIONAL_OVERFLOW));
    // Too small a value becomes 0, while too large a one, such as 2 to the power 32 above, is an
    // error.
    EXPECT_EQ(rational(1, int64_t{ 1 } << 50), 0);
}

TEST(Rational, ApproximatesRealNumbers)
{
    EXPECT_EQ(ApproximateRational(0.33333, 0.001), rational(1, 3));
    EXPECT_EQ(ApproximateRational(-2.5, 0.001), rational(-5, 2));
}

} // namespace
} // namespace Vsk

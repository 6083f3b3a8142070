/*
 * Turns the vector between two image points into a length in whole pixels or an angle in degrees
 * by table lookup. FitIntoTable reduces a vector to two indices below 64; the length is then
 * scaled back up, and the angle mirrored back into its quadrant. The tables are filled by the
 * first call that needs them. Finer distances and deviations from a line build on these two
 * lookups.
 */
#include "Images/Geometry/ImagePoint.h"

#include <algorithm>
#include <array>
#include <bit>
#include <cmath>
#include <numbers>

namespace Kestrel {

namespace {

constexpr int TableBits = 6;
constexpr int TableSize = 1 << TableBits;

using CVectorTable = std::array<std::array<uint8_t, TableSize>, TableSize>;

CVectorTable Tabulate(double (*function)(double x, double y))
{
    // Entries fit a byte: the longest length is that of (63, 63), which rounds to 89, and
    // first-quadrant angles end at 90.
    CVectorTable table{};
    for (int x = 0; x < TableSize; ++x)
        for (int y = 0; y < TableSize; ++y)
            table[x][y] = static_cast<uint8_t>(std::lround(function(x, y)));
    return table;
}

// A vector mirrored into the first quadrant and halved until the tables hold it.
struct CTableVector {
    unsigned x;
    unsigned y;
    int halvings;
};

// Both components lose the same number of bits, so the direction survives. For (100, 30) the wider
// one needs 7 bits, so one halving gives (50, 15); its length 52 is doubled to 104.
CTableVector FitIntoTable(CImageVector vector)
{
    const auto x = static_cast<unsigned>(std::abs(int64_t{ vector.x }));
    const auto y = static_cast<unsigned>(std::abs(int64_t{ vector.y }));
    const int halvings = std::max(0, static_cast<int>(std::bit_width(x | y)) - TableBits);
    return { x >> halvings, y >> halvings, halvings };
}

} // namespace

int GetVectorLength(CImageVector vector)
{
    static const CVectorTable lengths = Tabulate([](double x, double y) { return std::sqrt(x * x + y * y); });
    const auto [x, y, halvings] = FitIntoTable(vector);
    return lengths[x][y] << halvings;
}

int GetVectorAngle(CImageVector vector)
{
    static const CVectorTable angles =
        Tabulate([](double x, double y) { return std::atan2(y, x) * 180 / std::numbers::pi; });
    VSK_ASSERT(vector.x != 0 || vector.y != 0);
    const CTableVector fitted = FitIntoTable(vector);
    const int inFirstQuadrant = angles[fitted.x][fitted.y];
    // Undoes the mirroring, first left to right and then top to bottom: (-10, 10) looks up 45 and
    // gives 135, (-10, -10) gives -135.
    const int inLowerHalf = vector.x < 0 ? 180 - inFirstQuadrant : inFirstQuadrant;
    return vector.y < 0 ? -inLowerHalf : inLowerHalf;
}

int GetPerpendicularDeviation(CImageVector vector, int lineDirection)
{
    const int length = GetVectorLength(vector);
    // The zero vector has to leave here, because GetVectorAngle asserts that there is a direction.
    if (length == 0)
        return 0;
    const int sine = GetSine(NormalizeAngle(GetVectorAngle(vector) - NormalizeAngle(lineDirection)));
    return Vsk::RoundDivideAwayFromZero(sine * length, CFixedNumber::One);
}

int CImagePoint::GetX() const
{
    CheckDefined();
    return x;
}

int CImagePoint::GetY() const
{
    CheckDefined();
    return y;
}

CFixedNumber CImagePoint::GetDistance(CImagePoint other) const
{
    CheckDefined();
    other.CheckDefined();
    // Measuring the vector enlarged 32 times keeps the fraction: 3 pixels give 96 subpixels, times
    // 32 is raw 3072, which is 3.0.
    return CFixedNumber::FromRaw(GetLengthInSubpixels(other - *this) * (CFixedNumber::One / SubpixelsPerPixel));
}

CImageVector CImageVector::DivideByFixed(CFixedNumber divisor) const
{
    if (divisor.Raw() == 0)
        return {};
    const auto divide = [divisor](double component) {
        // The component is a double, so scaling it by 1024 cannot overflow an int. 7 divided by
        // 2.0 is 3.5 and gives 4; -7 gives -3.
        return CFixedNumber::FromDouble(component * CFixedNumber::One / divisor.Raw()).Round();
    };
    return { divide(x), divide(y) };
}

} // namespace Kestrel

/*
 * Reads sines from a table filled on first use, one entry per degree from -180 to 180.
 */
#include "Images/Geometry/Angles.h"

#include <array>
#include <cmath>
#include <numbers>

namespace Kestrel {

int GetSine(int angle)
{
    static const auto sines = [] {
        std::array<int16_t, 361> table{};
        for (int degrees = -180; degrees <= 180; ++degrees) {
            const double sine = std::sin(degrees * std::numbers::pi / 180);
            table[degrees + 180] = static_cast<int16_t>(std::lround(CFixedNumber::One * sine));
        }
        return table;
    }();
    VSK_ASSERT(-180 <= angle && angle <= 180);
    return sines[angle + 180];
}

int GetCosine(int angle)
{
    // Past 90 a full turn is taken off to stay within the table: 120 reads the sine of -150.
    return GetSine(angle <= 90 ? angle + 90 : angle - 270);
}

} // namespace Kestrel

/*
 * Prints the raw value divided by One with three decimals, and the two extreme raw values as
 * infinities.
 */
#include "Images/Geometry/FixedNumber.h"

#include "Platform/Vsk/Strings.h"

namespace Kestrel {

std::string FixedToString(CFixedNumber value)
{
    if (value.Raw() == INT32_MAX || value.Raw() == INT32_MIN)
        return value.Raw() > 0 ? "+inf" : "-inf";
    return Vsk::Format("%.3f", static_cast<double>(value.Raw()) / CFixedNumber::One);
}

} // namespace Kestrel

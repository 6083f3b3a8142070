// Which characters are written from right to left, as those of Arabic and Hebrew.
#pragma once

#include <unicode/uchar.h>

namespace Kestrel {

inline bool IsRightToLeft(char16_t character)
{
    const UCharDirection direction = u_charDirection(character);
    return direction == U_RIGHT_TO_LEFT || direction == U_RIGHT_TO_LEFT_ARABIC;
}

} // namespace Kestrel

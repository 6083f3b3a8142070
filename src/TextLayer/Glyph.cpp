/*
 * Weighs the three bytes of a fill colour into one gray value and returns its darkness, or 0
 * without a fill.
 */
#include "TextLayer/Glyph.h"

#include "Images/Gray/GrayImage.h"

namespace Kestrel {

int CXChar::Darkness() const
{
    if (!fillColor)
        return 0;
    if (*fillColor == ReservedBackgroundColor)
        return ReservedBackgroundGray;
    const auto channel = [this](int index) { return static_cast<int>(*fillColor >> 8 * index & 0xFF); };
    // The weights add up to 32768, so white gives exactly 255 and passes 0 on.
    return ToRealDarkness(255 - ((9798 * channel(0) + 19235 * channel(1) + 3735 * channel(2)) >> 15));
}

} // namespace Kestrel

// The rectangle around several things.
#pragma once

#include <Kestrel/Rect.h>

#include <functional>

namespace Kestrel {

// `box` is the place of each: a member, or what a function makes of it.
template <class Items, class Box = std::identity>
CRect BoundsOf(const Items& items, Box box = {})
{
    CRect bounds;
    for (const auto& item : items)
        bounds |= std::invoke(box, item);
    return bounds;
}

} // namespace Kestrel

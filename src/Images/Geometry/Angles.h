// Angles in whole degrees. 0 points along +x and 90 along +y, which is down the page.
#pragma once

#include "Images/Geometry/FixedNumber.h"

namespace Kestrel {

inline constexpr int UndefinedAngle = -32768;

// Into -179..180.
constexpr int NormalizeAngle(int angle)
{
    const int rest = angle % 360;
    return rest > 180 ? rest - 360 : rest < -179 ? rest + 360 : rest;
}

// 1024 times the sine or cosine, rounded, of an angle in -180..180.
int GetSine(int angle);
int GetCosine(int angle);

constexpr int MultiplyAngle(CFixedNumber factor, int angle)
{
    return NormalizeAngle((factor * angle).Round());
}

// The turn that leads from one direction to the other, in -179..180.
constexpr int GetAngleDifference(int from, int to)
{
    CheckInterpreterArgument(from != UndefinedAngle && to != UndefinedAngle, "At least one direction is undefined.");
    return NormalizeAngle(to - from);
}

constexpr bool IsAngleLess(int a, int b)
{
    return NormalizeAngle(a) < NormalizeAngle(b);
}

// Whether the angle lies on the arc that runs through increasing angles, both ends included.
constexpr bool IsAngleBetween(int angle, int from, int to)
{
    if (angle == UndefinedAngle || from == UndefinedAngle || to == UndefinedAngle)
        return false;
    const auto turnTo = [from](int target) { return ((target - from) % 360 + 360) % 360; };
    return turnTo(angle) <= turnTo(to);
}

} // namespace Kestrel

// Leptonica has the same, with a pass over the picture for each row and column of the rectangle. Here each pass doubles
// what a pixel stands for.
#include "Layout/Picture/Opening.h"

#include <algorithm>
#include <vector>

namespace Kestrel {

namespace {

// The distances that make one pixel stand for a run of the length.
std::vector<int> FindSteps(int length)
{
    std::vector<int> steps;
    for (int reach = 1; reach < length; reach += steps.back())
        steps.push_back(std::min(reach, length - reach));
    return steps;
}

CPix Shift(const CPix& bilevel, int x, int y)
{
    // Leptonica's function for it fails where the distance exceeds the width.
    const CPix shifted = Own(pixCreateTemplate(bilevel.get()));
    Paint(shifted, bilevel, x, y);
    return shifted;
}

} // namespace

CPix Open(const CPix& bilevel, int width, int height)
{
    CPix opened = Own(pixCopy(nullptr, bilevel.get()));
    for (const int step : FindSteps(height))
        pixAnd(opened.get(), opened.get(), Shift(opened, 0, -step).get());
    for (const int step : FindSteps(width))
        pixAnd(opened.get(), opened.get(), Shift(opened, -step, 0).get());
    for (const int step : FindSteps(width))
        pixOr(opened.get(), opened.get(), Shift(opened, step, 0).get());
    for (const int step : FindSteps(height))
        pixOr(opened.get(), opened.get(), Shift(opened, 0, step).get());
    return opened;
}

} // namespace Kestrel

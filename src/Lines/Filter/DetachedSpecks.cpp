/*
 * Decides whether a stretch of a line holds nothing but isolated dirt. A first pass over the
 * connected areas collects those that reach into the columns and gives up at the first one too big
 * for a speck. A second pass measures the white distance from the specks to the nearest letter and
 * to the nearest object at their height. Removed areas are ignored in both.
 */
#include "Lines/Filter/DetachedSpecks.h"

#include "Lines/Filter/LineImageFilter.h"

#include <climits>
#include <cmath>

namespace Kestrel {

namespace {

int SizeOf(const CRect& object)
{
    return object.Width() + object.Height();
}

// Each must hold the other's middle row, so a dot beside the foot of a tall letter is not level
// with it.
bool AreLevel(const CRect& a, const CRect& b)
{
    const auto holdsMiddle = [](const CRect& outer, const CRect& inner) {
        const int middle = (inner.top + inner.bottom) / 2;
        return outer.top <= middle && middle <= outer.bottom;
    };
    return holdsMiddle(a, b) && holdsMiddle(b, a);
}

} // namespace

bool AreDetachedSpecks(const CLineImageFilter& line, double strokeThickness, int first, int last)
{
    const CLineAreaClassifier& analysis = line.Analysis();
    // Width and height are added: with strokes 4 thick, an object of 5 by 7 reaches 12 and is no
    // speck.
    const int speckSize = static_cast<int>(std::lround(3 * strokeThickness));
    std::vector<CRect> specks;
    for (int index = 0; index < std::ssize(analysis.Areas()); ++index) {
        const CRect& object = analysis.Areas()[index].rect;
        if (object.right >= first && object.left <= last && !analysis.IsRemoved(index)) {
            if (SizeOf(object) >= speckSize)
                return false;
            specks.push_back(object);
        }
    }
    if (specks.empty())
        return false;
    // Specks below the mean line and level with their neighbours may be dots of the text; three or
    // more are kept as such.
    const bool isLowRow =
        specks.back().top >= line.LineInfo().meanLine
        && std::ranges::adjacent_find(specks, [](auto& a, auto& b) { return !AreLevel(a, b); }) == specks.end();
    if (isLowRow && specks.size() >= 3)
        return false;

    const int left = std::ranges::min(specks, {}, &CRect::left).left;
    const int right = std::ranges::max(specks, {}, &CRect::right).right;
    int toLetter = INT_MAX;
    int toLevelObject = INT_MAX;
    for (int index = 0; index < std::ssize(analysis.Areas()); ++index) {
        const CRect& object = analysis.Areas()[index].rect;
        const int distance = std::max(left - object.right, object.left - right);
        // Objects that overlap the specks' columns, the specks themselves among them, have no
        // positive distance and drop out.
        if (distance > 0 && !analysis.IsRemoved(index)) {
            toLetter = SizeOf(object) > speckSize ? std::min(toLetter, distance) : toLetter;
            toLevelObject = AreLevel(specks.back(), object) ? std::min(toLevelObject, distance) : toLevelObject;
        }
    }
    const int h = line.LineInfo().XHeight();
    // At an x-height of 20 a letter must be 40 away, and for a low row a level object 50. If no
    // letter is found at all, the answer is no.
    return toLetter != INT_MAX && toLetter >= 2 * h && (!isLowRow || toLevelObject >= 5 * h / 2);
}

} // namespace Kestrel

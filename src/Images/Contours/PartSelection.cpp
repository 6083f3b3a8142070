/*
 * Picks one contour or part out of a set, or builds a set by taking contours and stretches away
 * from a larger one. The pickers by size and position share PickGreatest and differ in the list
 * they read and in the key, which is negated where the smallest coordinate should win. The
 * functions that return a set start from everything and remove what does not belong.
 */
#include "Images/Contours/PartSelection.h"

#include "Images/Contours/PartPixels.h"

#include <algorithm>

namespace Kestrel {

namespace {

// max_element keeps the earliest of equal keys. For an empty span it returns the end, which must
// not be read, so that case is answered first.
template <class Part, class Key>
Part PickGreatest(std::span<const Part> members, Key getKey)
{
    return members.empty() ? Part() : *std::ranges::max_element(members, {}, getKey);
}

// Rows grow downward, so the minus makes the smallest top the greatest key.
int GetHighness(const CImageContourPart& part)
{
    return -part.GetRect().top;
}

int GetLowness(const CImageContourPart& part)
{
    return part.GetRect().bottom;
}

// Removes from the set the stretches of the part that the contour follows pixel by pixel.
void RemoveSharedStretches(const CContour& contour, const CSingleContourPart& part, const CPartPixels& pixels,
                           CMultipleContourParts& pieces)
{
    const std::span<const CImagePoint> loop = contour.GetPixels();
    const CContourPixel start = part.GetStartPixel();
    for (size_t next = 0; next < loop.size();) {
        // Only distance 0 is a match, so the search can start from a limit of 1. The part's last
        // pixel is passed over, as no stretch can start there.
        const CNearestPixel same = FindNearestPixel(pixels, loop[next++], { .squaredDistance = 1 });
        if (same.squaredDistance != 0 || same.index + 1 == pixels.Count())
            continue;
        int last = same.index;
        // The pixel that ends a stretch begins no other.
        while (next <= loop.size()) {
            // The remainder lets a stretch that reaches the end of the loop run on to its first
            // pixel, once: in a loop of 10 pixels, index 10 reads pixel 0 and then the walk ends.
            const CImagePoint pixel = loop[next++ % loop.size()];
            if (last + 1 == pixels.Count() || pixels[last + 1] != pixel)
                break;
            ++last;
        }
        // A single shared pixel has no length and stays. Only two or more in a row, met in the
        // part's own order, are removed.
        if (last != same.index)
            pieces.RemoveSinglePart({ start.GetPixelAhead(same.index), start.GetPixelAhead(last) });
    }
}

} // namespace

CConnectedContour GetLargestContour(const CMultipleContourParts& set)
{
    return PickGreatest(
        set.GetWholeContours(),
        [](const CConnectedContour& whole) { return GetSegmentLength(whole.GetContour()->GetFarthestPixels()); });
}

CConnectedContour GetLargestAreaContour(const CMultipleContourParts& set)
{
    return PickGreatest(
        set.GetWholeContours(), [](const CConnectedContour& whole) { return std::abs(whole.GetContour()->GetArea()); });
}

CConnectedContour GetTopmostContour(const CMultipleContourParts& set)
{
    return PickGreatest(set.GetWholeContours(), GetHighness);
}

CConnectedContour GetBottommostContour(const CMultipleContourParts& set)
{
    return PickGreatest(set.GetWholeContours(), GetLowness);
}

CConnectedContour GetLeftmostContour(const CMultipleContourParts& set)
{
    return PickGreatest(
        set.GetWholeContours(), [](const CConnectedContour& whole) { return -whole.GetRect().left; });
}

CConnectedContour GetRightmostContour(const CMultipleContourParts& set)
{
    return PickGreatest(
        set.GetWholeContours(), [](const CConnectedContour& whole) { return whole.GetRect().right; });
}

CSingleContourPart GetLongestSinglePart(const CMultipleContourParts& set)
{
    return PickGreatest(set.GetSingleParts(), &CSingleContourPart::GetLength);
}

CSingleContourPart GetTopmostSinglePart(const CMultipleContourParts& set)
{
    return PickGreatest(set.GetSingleParts(), GetHighness);
}

CSingleContourPart GetBottommostSinglePart(const CMultipleContourParts& set)
{
    return PickGreatest(set.GetSingleParts(), GetLowness);
}

CSingleContourPart MakeSinglePartBetweenPixels(const CContourPixel& from, const CContourPixel& to)
{
    if (!from.IsDefined() || from.GetContour() != to.GetContour() || from == to)
        return {};
    return { from, to };
}

CConnectedContour FindInnerContourInRect(const CConnectedContour& contour, const CImageRect& rect)
{
    const CContour* largest = nullptr;
    int64_t greatestSize = 0;
    for (const CContour& inner : contour.GetContour()->GetChildren()) {
        const CImageRect box = inner.GetPixelRect();
        const int64_t size = GetSquaredDistance({ box.left, box.top }, { box.right, box.bottom });
        // The union equals the rectangle only if the box lies inside it. A tie clears the answer
        // but keeps the size, so that a larger contour can still win later: squared diagonals of
        // 25, 25 and 40 pick the third, while 25 and 25 pick none.
        if (rect.Union(box) == rect && size >= greatestSize) {
            largest = size > greatestSize ? &inner : nullptr;
            greatestSize = size;
        }
    }
    return largest ? CConnectedContour(*largest) : CConnectedContour();
}

CMultipleContourParts MakeOtherContoursOfImage(const CConnectedContour& contour)
{
    CMultipleContourParts others = GetAllContours(contour.GetContourImage());
    others.RemoveContour(*contour.GetContour());
    return others;
}

CMultipleContourParts MakeComplementOfSinglePart(const CSingleContourPart& part)
{
    CMultipleContourParts rest = GetAllContours(part.GetContourImage());
    rest.RemoveSinglePart(part);
    return rest;
}

CMultipleContourParts GetUnsharedPartPieces(const CContourImage& other, const CSingleContourPart& part)
{
    // Gathered once for all contours of the other image, each of which takes its stretches out of
    // the same set.
    const CPartPixels pixels(part);
    CMultipleContourParts pieces(part);
    for (const CContour& contour : other.GetContours())
        RemoveSharedStretches(contour, part, pixels, pieces);
    return pieces;
}

} // namespace Kestrel

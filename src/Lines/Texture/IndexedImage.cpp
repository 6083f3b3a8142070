/*
 * Visits the runs inside a rectangle by a binary search in each row, and counts or copies them,
 * cut to the rectangle.
 */
#include "Lines/Texture/IndexedImage.h"

#include <algorithm>

namespace Kestrel {

template <class Visit>
void CIndexedImage::ForEachRunIn(const CRect& rect, int y, Visit visit) const
{
    const CRLERun* const terminator = rowStarts_[y + 1] - 1;
    // The first run that ends beyond the left side. For columns 5 to 10 and runs 2-5, 8-12 and
    // 20-25 that is 8-12, visited as 8-10; 20 ends the loop. In the last stretch of a row the
    // terminator must end it.
    const CRLERun* run = std::ranges::upper_bound(rowStarts_[y], terminator, rect.left, {}, &CRLERun::end);
    for (; run->start < rect.right; ++run)
        visit(std::max<int>(run->start, rect.left), std::min<int>(run->end, rect.right));
}

CRunCount CIndexedImage::CountIn(const CRect& rect) const
{
    VSK_ASSERT(Rect().Contains(rect));
    CRunCount count;
    for (int y = rect.top; y < rect.bottom; ++y) {
        ForEachRunIn(
            rect, y,
            [&](int start, int end) {
                ++count.runs;
                count.pixels += end - start;
            });
    }
    return count;
}

CRLEImage CIndexedImage::Crop(const CRect& rect) const
{
    VSK_ASSERT(Rect().Contains(rect));
    CRLEImageBuilder part(rect.Width());
    for (int y = rect.top; y < rect.bottom; ++y) {
        ForEachRunIn(rect, y, [&](int start, int end) { part.AddRun(start - rect.left, end - rect.left); });
        part.EndRow();
    }
    return part.Build();
}

} // namespace Kestrel

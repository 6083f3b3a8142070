/*
 * Describes a cut by the rows in which it passes through black. The rows are first counted
 * together with the range they span, and the range is then compared with the cell's height and
 * base line. Diagonal contacts widen the range but not the count.
 */
#include "Lines/Cuts/CutLocation.h"

#include <climits>

namespace Kestrel {

CCrossedRows CountCrossedRows(const CRLEBound& cut)
{
    const std::span<const CRLEBound::CCrossing> rows = cut.Crossings();
    // The first row stays at INT_MAX when nothing is found, so the count must be checked before
    // the range is used.
    CCrossedRows crossed{ .first = INT_MAX };
    for (int y = 0; y < std::ssize(rows); ++y) {
        const CRLEBound::CCrossing& row = rows[y];
        if (row.x > row.run->start) {
            ++crossed.count;
            crossed.first = std::min(crossed.first, y);
            crossed.end = y + 1;
        } else if (y + 1 < std::ssize(rows)) {
            const CRLEBound::CCrossing& below = rows[y + 1];
            if (below.x == below.run->start && (row.x <= below.run[-1].end || below.x <= row.run[-1].end)) {
                crossed.first = std::min(crossed.first, y + 1);
                crossed.end = y + 1;
            }
        }
    }
    return crossed;
}

CutLocation ClassifyCutLocation(const CRLEBound& cut, int top, int bottom, int baseLine)
{
    if (!cut.TouchesBlack())
        return CutLocation::Clean;
    const auto [count, first, end] = CountCrossedRows(cut);
    if (count == 0)
        return CutLocation::Diagonal;
    const int height = bottom - top;
    const int whiteRows = end - first - count;
    // In a cell of 40 rows, up to 5 may be free at either end, and more than 10 white rows between
    // make it broken.
    if (first - top <= height / 8 && bottom - end <= height / 8)
        return whiteRows > height / 4 ? CutLocation::FullBroken : CutLocation::Full;
    if (count <= 3 * height / 5 && whiteRows <= 0) {
        const int middle = (first + end) / 2;
        // With the top at 0 and the base line at 30, a middle from row 20 on is Low and one up to
        // row 10 is High.
        if (3 * middle >= top + 2 * baseLine)
            return CutLocation::Low;
        return 3 * middle <= 2 * top + baseLine ? CutLocation::High : CutLocation::Middle;
    }
    return whiteRows <= std::max(height / 4, count) ? CutLocation::Long : CutLocation::LongBroken;
}

} // namespace Kestrel

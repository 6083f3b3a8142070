#include "Images/Cell/IdeographThickening.h"

#include "Images/Rle/ScratchArray.h"

#include <climits>

namespace Kestrel {
namespace {

constexpr int MaxCountedStrokes = 8;

bool HasInkBetween(const CRLERun* row, int start, int end)
{
    while (row->UnsignedEnd() <= start)
        ++row;
    return row->start < end;
}

// A short gap with nothing above or below it is a break in a stroke, not the room between two.
void CountGapsByLength(const CRLEImage& image, std::span<int> counts)
{
    const int sureGap = std::max(1, image.Width() / 10);
    const CRLERun* above = EmptyRLERow;
    const CRLERun* row = image.Runs();
    for (int y = 0; y < image.Height(); ++y) {
        const CRLERun* const next = NextRLERow(row);
        const CRLERun* const below = y + 1 < image.Height() ? next : EmptyRLERow;
        for (const CRLERun* run = row; run + 2 < next; ++run) {
            const int start = run->end;
            const int end = run[1].start;
            if (end - start >= sureGap || HasInkBetween(above, start, end) || HasInkBetween(below, start, end))
                ++counts[end - start];
        }
        above = std::exchange(row, next);
    }
}

// The length at which a quantity that rises from `before` to `after` between length - 1 and length passes the level.
int FindCrossing(int length, int before, int level, int after)
{
    return before >= level || 2 * (level - before) >= after - before ? length : length - 1;
}

// Where the short gaps become common, or have made up a tenth of the white between the strokes.
int FindTypicalGap(std::span<const int> counts)
{
    const int commonCount = Vsk::RoundDivide(4 * std::ranges::max(counts), 5);
    if (commonCount == 0)
        return 0;
    int white = 0;
    for (int length = 1; length < std::ssize(counts); ++length)
        white += length * counts[length];
    const int whiteLimit = Vsk::RoundDivide(white, 10);

    for (int length = 1, sum = 0; length < std::ssize(counts); ++length) {
        const int before = std::exchange(sum, sum + length * counts[length]);
        if (sum > whiteLimit)
            return FindCrossing(length, before, whiteLimit, sum);
        if (counts[length] >= commonCount && 2 * sum > whiteLimit)
            return FindCrossing(length, counts[length - 1], commonCount, counts[length]);
    }
    return INT_MAX - 1;
}

} // namespace

int FindIdeographThickening(const CRLEImage& image, const CRunCount& strokes, int frameAlong, int frameAcross)
{
    const int strokesInRow = std::min(strokes.runs / std::max(frameAcross, 1), MaxCountedStrokes);
    const Vsk::rational wanted =
        std::max(Vsk::rational(std::min(frameAlong, 2 * frameAcross), strokesInRow + 6), Vsk::rational(2)) + 1;
    const int missing = (wanted - Vsk::rational(strokes.pixels, strokes.runs)).Round();
    if (missing <= 0)
        return 0;

    CScratchArray<int> counts(image.Width() + 1);
    CountGapsByLength(image, counts);
    const int gap = FindTypicalGap(counts);
    return std::max(std::min({ missing, (gap + 1) / 2, gap - 1 }), 0);
}

} // namespace Kestrel

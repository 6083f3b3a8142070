/*
 * Smooths or sharpens gray images with a kernel, and lightens dark pixels that their neighbours do
 * not support. Convolution returns a new image, while the openings change theirs in place. They
 * read from a copy taken beforehand, so a pixel already lightened does not influence the next one.
 * The ring openings share one loop and differ in the function that turns eight neighbours into a
 * supported darkness.
 */
#include "Images/Gray/GrayFilters.h"

#include <array>
#include <numeric>

namespace Kestrel {

namespace {

using Darkness = std::uint8_t;
// Clockwise from the upper left.
using CRing = std::array<Darkness, 8>;

// Lightens every pixel to `support(ring)`. The top and the bottom row stand in for the rows beyond them.
template <class Support>
void OpenByRing(CGrayImage& image, Support support)
{
    const CGrayImage source = image;
    const int width = source.Width();
    for (int y = 0; y < source.Height(); ++y) {
        const Darkness* const above = source.Row(std::max(y - 1, 0)).data();
        const Darkness* const own = source.Row(y).data();
        const Darkness* const below = source.Row(std::min(y + 1, source.Height() - 1)).data();
        Darkness* const result = image.MutableRow(y).data();
        // The first and last columns lack a neighbour on one side and keep their values; an image
        // narrower than three columns is left as it is.
        for (int x = 1; x < width - 1; ++x) {
            const CRing ring{ above[x - 1], above[x], above[x + 1], own[x + 1],
                              below[x + 1], below[x], below[x - 1], own[x - 1] };
            // Taking the minimum with the pixel itself means that an opening can lighten but never
            // darken.
            result[x] = std::min(own[x], support(ring));
        }
    }
}

// An arc is as dark as its lightest pixel, and the darkest of the eight possible arcs wins. The
// index wraps around the ring. If four adjacent neighbours are 200 and the others 0, a length of 4
// gives 200 and a length of 5 gives 0.
template <int Length>
Darkness DarkestArc(const CRing& ring)
{
    Darkness darkest = 0;
    for (int first = 0; first < 8; ++first) {
        Darkness arc = ring[first];
        for (int i = 1; i < Length; ++i)
            arc = std::min(arc, ring[(first + i) % 8]);
        darkest = std::max(darkest, arc);
    }
    return darkest;
}

// The darkest level that three pixels in a line through the middle one of five support.
Darkness DarkestSegment(Darkness farBefore, Darkness before, Darkness after, Darkness farAfter)
{
    // Each pair completes one of the three segments that contain the middle pixel. The middle
    // itself is left out because the caller takes the minimum with it.
    return std::max({ std::min(farBefore, before), std::min(before, after), std::min(after, farAfter) });
}

} // namespace

CGrayImage ConvolveGrayImage(const CGrayImage& image, std::span<const int> kernel, int radius, int divisor)
{
    const int side = 2 * radius + 1;
    VSK_ASSERT(radius > 0 && divisor > 0 && std::ssize(kernel) == side * side);
    const int width = image.Width();
    const int kernelSum = std::accumulate(kernel.begin(), kernel.end(), 0);
    CGrayImage result = image;
    std::vector<int> sums(width);
    for (int y = 0; y < image.Height(); ++y) {
        const Darkness* const own = image.Row(y).data();
        // As if all neighbours were the pixel itself; those that have data then add their difference.
        std::transform(own, own + width, sums.begin(), [kernelSum](int darkness) { return kernelSum * darkness; });
        // The kernel is read row by row. With radius 1, tap 5 has dx 1 and row offset 0, the right
        // neighbour. Working through a whole row per tap lets the edge tests stay outside the
        // inner loop.
        for (int tap = 0; tap < side * side; ++tap) {
            const int weight = kernel[tap];
            const int dx = tap % side - radius;
            const int row = y + tap / side - radius;
            if (weight == 0 || row < 0 || row >= image.Height())
                continue;
            const Darkness* const neighbours = image.Row(row).data();
            // The bounds keep x + dx inside the row: dx of -1 starts at column 1, dx of 1 stops
            // before the last column.
            for (int x = std::max(-dx, 0); x < std::min(width - dx, width); ++x)
                sums[x] += neighbours[x + dx] == ReservedBackgroundGray ? 0 : weight * (neighbours[x + dx] - own[x]);
        }
        std::transform(own, own + width, sums.begin(), result.MutableRow(y).begin(),
                       [divisor](Darkness darkness, int sum) {
                           // The pixel's own marker is tested here because sums were built for
                           // pixels without data as well. The quotient drops its fraction toward
                           // zero.
                           return darkness == ReservedBackgroundGray ? darkness : ToRealDarkness(sum / divisor);
                       });
    }
    return result;
}

void OpenGrayHalfRing(CGrayImage& image)
{
    OpenByRing(
        image, [](const CRing& ring) { return DarkestArc<4>(ring); });
}

void OpenGrayFiveRing(CGrayImage& image)
{
    OpenByRing(
        image, [](const CRing& ring) { return DarkestArc<5>(ring); });
}

void OpenGrayRank4(CGrayImage& image)
{
    OpenByRing(
        image,
        [](const CRing& ring) {
            // Holds the four darkest neighbours so far, darkest first. Each value is inserted by
            // pushing lighter ones down: 90 turns 200, 100, 80, 10 into 200, 100, 90, 80. The last
            // entry is then the darkest level that at least four neighbours reach.
            std::array<Darkness, 4> darkest{};
            for (Darkness value : ring) {
                for (Darkness& rank : darkest) {
                    const Darkness lighter = std::min(rank, value);
                    rank = std::max(rank, value);
                    value = lighter;
                }
            }
            return darkest.back();
        });
}

void OpenGrayLines(CGrayImage& image)
{
    const CGrayImage source = image;
    const int width = source.Width();
    const int height = source.Height();
    if (width < 5 || height < 5)
        return;
    // Segments are cut at the edges, which is as if the rows beyond were black.
    const std::vector<Darkness> black(width, 255);
    // Black rows beyond the edge fully support the first and last row, which therefore keep their
    // values. The second row is supported at least as far as the first is dark.
    const auto rowAt = [&](int y) { return y >= 0 && y < height ? source.Row(y).data() : black.data(); };
    for (int y = 0; y < height; ++y) {
        const std::array rows{ rowAt(y - 2), rowAt(y - 1), rowAt(y + 1), rowAt(y + 2) };
        const Darkness* const own = rowAt(y);
        Darkness* const result = image.MutableRow(y).data();
        for (int x = 2; x < width - 2; ++x) {
            const Darkness horizontal = DarkestSegment(own[x - 2], own[x - 1], own[x + 1], own[x + 2]);
            const Darkness vertical = DarkestSegment(rows[0][x], rows[1][x], rows[2][x], rows[3][x]);
            // Support along either direction is enough, hence the maximum of the two.
            result[x] = std::min(own[x], std::max(horizontal, vertical));
        }
    }
}

} // namespace Kestrel

/*
 * Estimates stroke thickness in two independent ways. One solves for the rectangle that matches
 * the area and corrected outline of the ink. The other counts horizontal run lengths in a
 * histogram, finds a smoothed peak near their mean and averages the lengths around it, returning a
 * fraction and whether there were enough runs to rely on.
 */
#include "Images/Rle/StrokeThickness.h"

#include "Images/Statistics/Histogram.h"

#include <cmath>
#include <numbers>

namespace Kestrel {

namespace {

int FindSmoothedPeak(const CHistogram& lengths, int from, int end)
{
    const auto smoothed = [&](int x) {
        return lengths.At(x - 2) + 2 * lengths.At(x - 1) + 4 * lengths.At(x) + 2 * lengths.At(x + 1)
               + lengths.At(x + 2);
    };
    int peak = from;
    for (int length = from + 1; length < end; ++length)
        if (smoothed(length) > smoothed(peak))
            peak = length;
    return peak;
}

int SumLengths(const CHistogram& lengths, int from, int to)
{
    int sum = 0;
    for (int length = from; length <= to; ++length)
        sum += length * lengths.At(length);
    return sum;
}

} // namespace

// A 2 by 10 rectangle has outline 24 and area 20, which gives (24 - sqrt(576 - 320)) / 4 = 2. Its
// four convex corners are cancelled by the added 4.
CStrokeThickness EstimateStrokeThickness(const CRLEImage& image)
{
    const CPerimeter perimeter = image.CalculatePerimeter();
    const int area = image.GetTotalBlackPixelCount();
    // A staircase counts as the diagonal that it stands for.
    const double outline =
        perimeter.length - perimeter.convexCorners + (std::numbers::sqrt2 - 1) * perimeter.concaveCorners + 4;
    // The smaller root of 2 t^2 - outline t + 2 area = 0.
    const double discriminant = std::max(outline * outline - 16.0 * area, 0.0);
    // For a shape more compact than a square the clamped discriminant is 0, and the result is a
    // quarter of the outline.
    return { (outline - std::sqrt(discriminant)) / 4, area };
}

CDominantRunLength EstimateDominantRunLength(const CRLEImage& image, int xHeight)
{
    const int limit = (2 * xHeight + 1) / 3;
    CHistogram lengths(0, std::max(limit - 1, 0));
    for (const CRLERow& row : image.Rows()) {
        for (const CRLERun run : row)
            if (run.Length() < limit)
                ++lengths[run.Length()];
    }
    const int count = lengths.Total();
    const bool hasEnoughRuns = count >= xHeight;
    if (count == 0)
        return { Vsk::rational(0, 1), hasEnoughRuns };

    const int mean = (SumLengths(lengths, 0, limit) + count / 2) / count;
    // With a mean of 6 and a limit of 20 the peak is sought from 3 to 8. A peak of 5 gives radius
    // 2, so lengths 3 to 6 are averaged.
    const int peak = std::min(FindSmoothedPeak(lengths, mean / 2, std::min(3 * mean / 2, limit)), 4 * limit / 5);
    const int radius = std::max(peak / 4, 2);
    const int nearPeak = lengths.SumInRange(peak - radius, peak + radius - 1);
    return { Vsk::rational(SumLengths(lengths, peak - radius, peak + radius - 1), std::max(nearPeak, 1)),
             hasEnoughRuns };
}

} // namespace Kestrel

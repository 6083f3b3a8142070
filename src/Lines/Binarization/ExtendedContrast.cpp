/*
 * Decides whether print is too faint for the usual treatment, and makes an enhanced copy of the
 * image. The decision compares the peak of the paper with the prominent darker peaks among the
 * flat areas. The enhancement sharpens, stretches if the range is still narrow, and opens the
 * lines last; along the way it keeps the range on the scale of the source image up to date.
 */
#include "Lines/Binarization/ExtendedContrast.h"

#include "Images/Gray/GrayFilters.h"
#include "Platform/Vsk/Arithmetic.h"

#include <numeric>

namespace Kestrel {

namespace {

constexpr int PeakRadius = 4;

constexpr int Sharpening[] = {
    -1, -1, -1, -1, -1, //
    -1, 1,  1,  1,  -1, //
    -1, 1,  11, 1,  -1, //
    -1, 1,  1,  1,  -1, //
    -1, -1, -1, -1, -1,
};
constexpr int SharpeningRadius = 2;
constexpr int SharpeningDivisor = 2;

// Whether the histogram falls by a seventh on both sides of the plateau that ends at `peak`.
bool IsProminentPeak(const CHistogram& histogram, int peak, int searchStart)
{
    // A count of 70 has to drop by at least 10 within four levels; running off the histogram
    // counts as a fall.
    const auto fallsFrom = [&](int level, int offset) {
        return !histogram.Contains(level + offset)
               || histogram[level] - histogram[level + offset] >= Vsk::RoundDivide(histogram[level], 7);
    };
    return fallsFrom(peak, PeakRadius)
           && fallsFrom(histogram.FindLastDifferent(peak, searchStart, histogram[peak]), -PeakRadius);
}

} // namespace

bool NeedsExtendedContrast(const CGrayImage& image)
{
    const CHistogram flat = CollectSmoothAreaHistogram(image, 0, image.Width());
    const int paper = flat.FindLastMaxInRange(0, DarkestLevel);
    std::vector<int> inks;
    for (int start = paper + PeakRadius; start < DarkestLevel;) {
        const int peak = flat.FindNextPeak(start, DarkestLevel);
        if (peak < DarkestLevel && IsProminentPeak(flat, peak, start))
            inks.push_back(peak);
        start = peak + PeakRadius;
    }
    // Two or more prominent inks need no help. With none, the level of the paper alone decides.
    if (inks.size() != 1)
        return inks.empty() && paper > PeakRadius;
    const int ink = inks.front();
    // With paper at 1000 and ink at 200, the valley between them must stay above 100, and the ink
    // passes as weak because 200 < 250.
    return flat[flat.FindMinInRange(paper, ink)] > Vsk::RoundDivide(flat[ink], 2)
           && flat[ink] < Vsk::RoundDivide(flat[paper], 4);
}

CEnhancedImage ExtendContrast(const CGrayImage& image)
{
    // The kernel amplifies, so lighter pixels than before are full black.
    constexpr int Gain = std::accumulate(std::begin(Sharpening), std::end(Sharpening), 0);
    // The weights add up to 3 and are divided by 2, so an even darkness of 255 * 2 / 3 = 170
    // already comes out as 255.
    CEnhancedImage enhanced{ ConvolveGrayImage(image, Sharpening, SharpeningRadius, SharpeningDivisor),
                             { 0, 255 * SharpeningDivisor / Gain } };

    const CStrip all[] = { { 0, image.Width() } };
    // The corrector measures on the sharpened scale, so its range has to be narrowed into the
    // earlier one: 40 to 200 within 0 to 170 gives 26 to 133.
    if (const CDynamicRangeCorrector corrector(enhanced.image, all); corrector.IsNarrow())
        enhanced = { corrector.Correct(), enhanced.range.Narrowed(corrector.Range()) };
    OpenGrayLines(enhanced.image);
    return enhanced;
}

} // namespace Kestrel

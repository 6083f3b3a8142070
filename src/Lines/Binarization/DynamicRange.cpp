/*
 * Finds the span of levels that the smooth areas of some strips occupy and maps it linearly onto
 * the full scale of darkness. The constructor adds up the strips and trims both ends, and the
 * other methods only read the result. IsPaperAndInk looks at the shape of the histogram within
 * that span, while Correct needs just its two ends. Correct must not be called on a span of zero,
 * which IsNarrow also rules out.
 */
#include "Lines/Binarization/DynamicRange.h"

#include "Images/Gray/GrayFilters.h"

#include <array>

namespace Kestrel {

namespace {

constexpr int MaxNarrowSpan = 45;
constexpr int BlackLevel = 60;
// A shade holds at least this part of the flat areas.
constexpr int SmallestShare = 45;

constexpr int BlurRadius = 1;
// Equal to the sum of the weights, 4 + 4 * 1, so the blur leaves the darkness of an even area as
// it is.
constexpr int BlurDivisor = 8;
constexpr int Blur[] = {
    0, 1, 0, //
    1, 4, 1, //
    0, 1, 0,
};

// Valley i lies between the peaks i and i + 1.
struct CModes {
    std::vector<int> peaks;
    std::vector<int> valleys;

    // Takes out one peak together with a valley beside it, which keeps the peaks one more than the
    // valleys.
    void Remove(std::size_t peak, std::size_t valley)
    {
        peaks.erase(peaks.begin() + peak);
        valleys.erase(valleys.begin() + valley);
    }
};

// A plateau counts at its light end.
CModes FindModes(const CHistogram& table)
{
    CModes modes;
    for (int level = table.Maximum(); true;) {
        while (level > table.Minimum() && table[level - 1] >= table[level])
            --level;
        modes.peaks.insert(modes.peaks.begin(), level);
        level = table.FindPrevValley(table.Minimum(), level);
        if (level == table.Minimum())
            return modes;
        modes.valleys.insert(modes.valleys.begin(), level);
    }
}

// A peak must be half as high again as the valleys beside it.
void RemoveWeakPeaks(CModes& modes, const CHistogram& table)
{
    const auto removeIfWeak = [&](std::size_t peak, std::size_t valley) {
        if (2 * table[modes.peaks[peak]] < 3 * table[modes.valleys[valley]])
            modes.Remove(peak, valley);
    };
    // Inner peaks go first, each judged against the higher of its two valleys and removed with it,
    // so the deeper one remains as the border. The outermost peaks have a single valley and come
    // last. A peak of 14 beside a valley of 10 goes, since 28 < 30; one of 15 stays.
    for (auto i = std::ssize(modes.peaks) - 2; i >= 1; --i)
        removeIfWeak(i, table[modes.valleys[i - 1]] > table[modes.valleys[i]] ? i - 1 : i);
    if (!modes.valleys.empty())
        removeIfWeak(modes.valleys.size(), modes.valleys.size() - 1);
    if (!modes.valleys.empty())
        removeIfWeak(0, 0);
}

} // namespace

CDynamicRangeCorrector::CDynamicRangeCorrector(const CGrayImage& image, std::span<const CStrip> strips) : image_(image)
{
    for (const CStrip strip : strips) {
        const CHistogram part = CollectSmoothAreaHistogram(image, strip.start, strip.end);
        for (int level = 0; level < LevelCount; ++level)
            histogram_[level] += part[level];
    }
    const int total = histogram_.Total();
    if (total == 0)
        return;
    // At least one, so that with fewer than 100 pairs the ends still move in to the outermost
    // levels in use.
    const int tail = std::max(total / 100, 1);
    while (histogram_.SumInRange(0, low_) < tail)
        ++low_;
    while (histogram_.SumInRange(high_, DarkestLevel) < tail)
        --high_;
}

bool CDynamicRangeCorrector::IsNarrow() const
{
    return LevelSpan() > 0 && LevelSpan() <= MaxNarrowSpan;
}

bool CDynamicRangeCorrector::IsPaperAndInk() const
{
    // Each level takes the highest count within two levels of it, so that narrow gaps between
    // spikes do not pass for valleys. The masses below still come from the real histogram.
    CHistogram envelope(low_, high_);
    for (int level = low_; level <= high_; ++level)
        envelope[level] = histogram_[histogram_.FindMaxInRange(std::max(level - 2, low_), std::min(level + 2, high_))];
    CModes modes = FindModes(envelope);
    RemoveWeakPeaks(modes, envelope);

    struct CShade {
        int peak;
        int mass;
    };
    std::vector<CShade> shades;
    for (std::size_t i = 0; i < modes.peaks.size(); ++i) {
        // A valley counts towards the darker shade, so no level is counted twice.
        const int mass = histogram_.SumInRange(i > 0 ? modes.valleys[i - 1] : 0,
                                               i < modes.valleys.size() ? modes.valleys[i] - 1 : DarkestLevel);
        if (mass >= histogram_.Total() / SmallestShare)
            shades.push_back({ modes.peaks[i], mass });
    }
    return shades.size() < 2
           || (shades.size() == 2 && shades[1].mass > shades[0].mass / 3 && shades[1].peak >= BlackLevel);
}

CGrayImage CDynamicRangeCorrector::Correct() const
{
    VSK_ASSERT(LevelSpan() > 0);
    const auto [low, high] = Range();
    std::array<std::uint8_t, 256> stretched;
    // With a range of 40 to 200, a darkness of 120 becomes 80 * 255 / 160 = 127. Equal ends would
    // divide by zero, hence the assertion.
    for (int darkness = 0; darkness < std::ssize(stretched); ++darkness)
        stretched[darkness] = ToRealDarkness((darkness - low) * 255 / (high - low));
    // This value marks pixels without data and has to come through unchanged, or they would turn
    // into a shade of the page.
    stretched[ReservedBackgroundGray] = ReservedBackgroundGray;

    CGrayImage result = image_;
    for (std::uint8_t& darkness : result.MutablePixels())
        darkness = stretched[darkness];
    return ConvolveGrayImage(result, Blur, BlurRadius, BlurDivisor);
}

} // namespace Kestrel

// Stretches the darkness of a faint or dim gray image over the whole scale.
#pragma once

#include "Lines/Binarization/LevelStatistics.h"
#include "Lines/Binarization/StripBinarizer.h"

namespace Kestrel {

// The darkness of the page that 0 and 255 stand for in an image that was stretched.
struct CDarknessRange {
    int low = 0;
    int high = 255;

    // The range after the image was stretched once more, by a `part` of its own scale.
    CDarknessRange Narrowed(CDarknessRange part) const
    {
        return { low + (high - low) * part.low / 255, low + (high - low) * part.high / 255 };
    }
    bool operator==(const CDarknessRange&) const = default;
};

class CDynamicRangeCorrector {
public:
    // Measures the flat areas of the strips, less a hundredth at either end.
    CDynamicRangeCorrector(const CGrayImage& image, std::span<const CStrip> strips);

    int LevelSpan() const { return high_ - low_; }
    CDarknessRange Range() const { return { DarknessPerLevel * low_, DarknessPerLevel * high_ }; }
    // The range is narrow enough to gain by stretching, and is not a single level.
    bool IsNarrow() const;
    // The image has one shade, or two of which the darker is heavy black.
    bool IsPaperAndInk() const;
    // Stretched and then slightly blurred, against the noise that stretching brings out.
    CGrayImage Correct() const;

private:
    CGrayImage image_;
    CHistogram histogram_{ 0, DarkestLevel };
    int low_ = 0;
    int high_ = DarkestLevel;
};

} // namespace Kestrel

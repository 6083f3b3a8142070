/*
 * Lays a span over an axis as weights that rise from one border, stay level and fall to the other,
 * and keeps their running sums so that the weight of a stretch is one subtraction.
 */
#include "Images/Cell/GreyBorder.h"

#include <algorithm>

namespace Kestrel {

CGreyBorderProfile::CGreyBorderProfile(CGreyBorderSpan span, int length)
{
    VSK_ASSERT(span.IsValid() && length <= MaxLength);
    const auto toPixels = [length](int position) {
        return Vsk::RoundDivideAwayFromZero(position * length, CGreyBorderSpan::GridSize);
    };
    // At length 40 the first half has a ramp of 8 and reaches pixel 24: pixel 15 weighs the full
    // 9, pixel 20 on the border 4, and pixel 23 just 1.
    const int ramp = toPixels(2 * span.Blur);
    const int start = toPixels(span.from - span.Blur);
    reach_ = std::max(start + 2 * ramp, toPixels(span.to + span.Blur));
    first_ = std::max(start, 0);
    end_ = std::min(reach_, length);
    sums_[0] = 0;
    for (int i = 0; i < length; ++i)
        sums_[i + 1] = static_cast<int16_t>(sums_[i] + std::clamp(std::min(i - start + 1, reach_ - i), 0, ramp + 1));
    total_ = std::max<int>(sums_[length], 1);
}

CGreyBorderProfiles MakeGreyBorderProfiles(int length)
{
    const auto make = [length](GreyBorderPart part) { return CGreyBorderProfile(GreyBorderSpans[part], length); };
    return { make(WholeSpan), make(FirstHalf), make(MiddleHalf), make(LastHalf) };
}

CRLEImage ShrinkToFit(CRLEImage image, int maxSide)
{
    while (image.Width() > maxSide || image.Height() > maxSide) {
        const bool canHalve = std::min(image.Width(), image.Height()) >= 3;
        image =
            canHalve ? image.Halve() : image.Scale(std::min(image.Width(), maxSide), std::min(image.Height(), maxSide));
    }
    return image;
}

} // namespace Kestrel

/*
 * Rewrites the qualities of an ordered list from front to back, placing each variant relative to
 * the one before it, and then shifts the whole list by one amount.
 */
#include "Patterns/Stores/QualitySpacing.h"

#include <algorithm>

namespace Kestrel {

void SpreadQualities(std::span<CRecVariant> variants, int topQuality, CQualityGaps gaps)
{
    constexpr int MarginPerQualityPoint = 60;
    for (size_t i = 1; i < variants.size(); ++i) {
        const int above = variants[i - 1].quality;
        int quality = variants[i].quality;
        if (variants[i].pairMargin != NoPairMargin)
            quality = std::min(quality, above - std::min(variants[i].pairMargin / MarginPerQualityPoint, gaps.widest));
        else if (quality > above)
            quality = above - gaps.passed;
        // A margin of 59 divides to a gap of 0, so a variant level with the one above still drops
        // by one point.
        variants[i].quality = static_cast<int16_t>(quality == above ? above - 1 : quality);
    }
    // Taken after the loop, from a front that the loop left alone; the span must hold at least one
    // variant.
    const int lift = topQuality - variants.front().quality;
    for (CRecVariant& variant : variants)
        variant.quality = static_cast<int16_t>(variant.quality + lift);
}

} // namespace Kestrel

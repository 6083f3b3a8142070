// Small tests and adjustments of the qualities in a cell's result.
#pragma once

#include "Patterns/Omnifont/OmnifontPatterns.h"

#include <algorithm>
#include <span>

namespace Kestrel {

// From here up an answer is taken for right unless a look-alike beats it.
inline constexpr int GoodConfidence = 50;

// Whether an omnifont pattern came near, as opposed to having been compared at another classifier's request.
inline bool HasOmnifontMatch(const CRecVariant& variant)
{
    return variant.Has(VariantFlag::Omnifont) && variant.omnifont.distance < OmnifontDistanceLimit;
}

inline void SetQuality(CRecVariant& variant, int quality)
{
    variant.quality = static_cast<std::int16_t>(quality);
}

// Lowers the variant, if need be, so that it stands strictly behind the other.
inline void KeepBehind(CRecVariant& variant, const CRecVariant& ahead)
{
    SetQuality(variant, std::min<int>(variant.quality, ahead.quality - 1));
}

inline void MakeQualitiesFall(std::span<CRecVariant> variants)
{
    for (size_t index = 1; index < variants.size(); ++index)
        KeepBehind(variants[index], variants[index - 1]);
}

} // namespace Kestrel

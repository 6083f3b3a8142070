#include "Pdf/Fractions.h"

#include <algorithm>

namespace Kestrel {

std::vector<CRect> FindBars(std::span<const CRect> rulings, std::span<const CLayerDrawing> paths)
{
    constexpr int ThickestBar = 6;
    constexpr int LongestBar = 200;
    std::vector<CRect> bars(rulings.begin(), rulings.end());
    std::ranges::transform(paths, std::back_inserter(bars), &CLayerDrawing::bounds);
    std::erase_if(bars, [](const CRect& bar) { return bar.Height() > ThickestBar || bar.Width() > LongestBar; });
    return bars;
}

void OrderFractions(CLayerLine& line, std::span<const CRect> bars)
{
    // In ems over the base line.
    constexpr double HighestBar = 0.5;
    constexpr double LeastShift = 0.2;
    for (const CRect& bar : bars) {
        if (bar.bottom > line.baseLine || bar.top < line.baseLine - HighestBar * line.fontSize)
            continue;
        const auto isInFraction = [&](const CLayerLine::CInkGlyph& glyph) {
            const CLayerCharacter& character = *glyph.character;
            const int middle = (character.box.left + character.box.right) / 2;
            return bar.left <= middle && middle < bar.right
                   && std::abs(character.origin.y - line.baseLine) > LeastShift * line.fontSize;
        };
        const auto numerator = std::ranges::find_if(line.glyphs, isInFraction);
        const auto end = std::find_if_not(numerator, line.glyphs.end(), isInFraction);
        const auto denominator = std::stable_partition(
            numerator, end, [&](const auto& glyph) { return glyph.character->origin.y < line.baseLine; });
        if (numerator == denominator || denominator == end)
            continue;
        numerator->place = FractionPlace::Numerator;
        denominator->place = FractionPlace::Denominator;
    }
}

} // namespace Kestrel

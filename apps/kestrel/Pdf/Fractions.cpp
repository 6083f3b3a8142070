/*
 * Finds fractions by their bars, which are thin rulings or drawn paths with a number over and one
 * under them. JoinFractions works on separate strings: it moves both numbers into the text beside
 * the bar and marks their glyphs as raised. OrderFractions comes later, on a line that has been
 * measured and sorted from left to right, and parts the woven glyphs of the two numbers. Both take
 * the bars that FindBars has sorted.
 */
#include "Bounds.h"
#include "Pdf/LayerSteps.h"

#include <algorithm>
#include <map>

namespace Kestrel {

namespace {

using CPartsByBaseLine = std::multimap<int, CLayerLine*>;

// Those with a base line between the two whose place across satisfies the test. Glyphs without width have no place.
template <typename Test>
std::vector<CLayerLine*> FindParts(const CPartsByBaseLine& parts, double top, double bottom, Test test)
{
    // The range excludes its top and includes its bottom, both cut to whole numbers, and the top
    // must not exceed the bottom. Parts that Join has emptied are still in the index and are
    // passed over here.
    std::vector<CLayerLine*> found;
    const auto end = parts.upper_bound(static_cast<int>(bottom));
    for (auto part = parts.upper_bound(static_cast<int>(top)); part != end; ++part)
        if (!part->second->glyphs.empty() && !part->second->box.IsEmpty() && test(*part->second))
            found.push_back(part->second);
    return found;
}

void Join(CLayerLine& line, std::span<CLayerLine* const> parts)
{
    for (CLayerLine* const part : parts) {
        // Measure leaves raised glyphs out, so the numbers do not shift the base line of the text.
        for (CLayerLine::CInkGlyph& glyph : part->glyphs)
            glyph.isRaised = true;
        line.TakeGlyphs(*part);
    }
}

} // namespace

std::vector<CRect> FindBars(std::span<const CRect> rulings, std::span<const CLayerDrawing> paths)
{
    constexpr int ThickestBar = 6;
    std::vector<CRect> bars(rulings.begin(), rulings.end());
    std::ranges::transform(paths, std::back_inserter(bars), &CLayerDrawing::bounds);
    std::erase_if(bars, [](const CRect& bar) { return bar.Height() > ThickestBar; });
    // OrderFractions finds its bars by binary search in this order.
    std::ranges::sort(bars, {}, &CRect::bottom);
    return bars;
}

void JoinFractions(std::vector<CLayerLine>& parts, std::span<const CRect> bars)
{
    // In ems, from the bar.
    constexpr double MaxGap = 0.7;
    constexpr double MaxOverhang = 0.3;
    constexpr double LowestBaseLine = 0.45;
    constexpr double HighestNumerator = 0.8;
    constexpr double HighestDenominator = 0.35;
    constexpr double LowestDenominator = 1.2;
    CPartsByBaseLine byBaseLine;
    double largest = 0;
    for (CLayerLine& part : parts) {
        byBaseLine.emplace(part.baseLine, &part);
        largest = std::max(largest, part.fontSize);
    }
    for (const CRect& bar : bars) {
        const auto isBeside = [&](const CLayerLine& part) {
            // Text that overlaps the bar has a negative gap. Refusing it also keeps the line out
            // of its own numerator and denominator, whose middles lie within the bar.
            const int gap = std::max(part.box.left - bar.right, bar.left - part.box.right);
            return gap >= 0 && gap < MaxGap * part.fontSize
                   && part.baseLine <= bar.bottom + LowestBaseLine * part.fontSize;
        };
        // The search reaches as far as the largest print allows; isBeside then holds each part to
        // its own size.
        const std::vector<CLayerLine*> beside =
            FindParts(byBaseLine, bar.bottom, bar.bottom + LowestBaseLine * largest, isBeside);
        if (beside.empty())
            continue;
        // The one that was painted first.
        CLayerLine& line = **std::ranges::min_element(beside);
        const double em = line.fontSize;
        const auto isWithin = [&](const CLayerLine& part) {
            const int middle = (part.box.left + part.box.right) / 2;
            return bar.left <= middle && middle < bar.right;
        };
        // With an em of 40 and a bar from 498 to 500, the base line of a numerator lies after 466
        // and up to 498, that of a denominator after 514 and up to 548.
        const auto numerator = FindParts(byBaseLine, bar.top - HighestNumerator * em, bar.top, isWithin);
        const auto denominator =
            FindParts(byBaseLine, bar.bottom + HighestDenominator * em, bar.bottom + LowestDenominator * em, isWithin);
        // The side of a cell is longer than the text in it.
        const int width =
            std::max(BoundsOf(numerator, &CLayerLine::box).Width(), BoundsOf(denominator, &CLayerLine::box).Width());
        if (numerator.empty() || denominator.empty() || bar.Width() > width + MaxOverhang * em)
            continue;
        Join(line, numerator);
        Join(line, denominator);
    }
    // Not before all bars are done, since erasing moves the lines that the index points to.
    std::erase_if(parts, [](const CLayerLine& part) { return part.glyphs.empty(); });
}

void OrderFractions(CLayerLine& line, std::span<const CRect> bars)
{
    // In ems over the base line.
    constexpr double HighestBar = 0.5;
    // Text on the base line is struck out by the bar.
    constexpr double LeastShift = 0.2;
    const auto first = std::ranges::lower_bound(bars, line.baseLine - HighestBar * line.fontSize, {}, &CRect::bottom);
    for (const CRect& bar :
         std::ranges::subrange(first, std::ranges::upper_bound(bars, line.baseLine, {}, &CRect::bottom))) {
        const auto isInFraction = [&](const CLayerLine::CInkGlyph& glyph) {
            const CLayerCharacter& character = *glyph.character;
            const int middle = (character.box.left + character.box.right) / 2;
            return bar.left <= middle && middle < bar.right
                   && std::abs(character.origin.y - line.baseLine) > LeastShift * line.fontSize;
        };
        // Sorted by their left edges, 12 over 34 may come as 1, 3, 2, 4. The stable partition
        // makes that 1, 2, 3, 4, and the marks fall on 1 and 3.
        const auto numerator = std::ranges::find_if(line.glyphs, isInFraction);
        const auto end = std::find_if_not(numerator, line.glyphs.end(), isInFraction);
        const auto denominator = std::stable_partition(
            numerator, end, [&](const auto& glyph) { return glyph.character->origin.y < line.baseLine; });
        // Glyphs on one side only make no fraction. This also catches a bar without any, where
        // both iterators may be at the end of the line.
        if (numerator == denominator || denominator == end)
            continue;
        numerator->place = FractionPlace::Numerator;
        denominator->place = FractionPlace::Denominator;
    }
}

} // namespace Kestrel

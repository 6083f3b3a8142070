// Where a character sits on its line. This helps to tell apart the readings of one grapheme, such as O and o.
#pragma once

#include <array>
#include <vector>

namespace Kestrel {

// The range of a coefficient, in percent. Where a bound is not positive, it takes the other bound of its operand.
struct CGeometryRange {
    int low = 0;
    int high = 0;

    bool operator==(const CGeometryRange&) const = default;
};

// The height of a letter's top above the base line, or the depth of its bottom below it, as a sum of three measures
// of the line.
struct CGeometryDescription {
    CGeometryRange baseLine;
    CGeometryRange smallHeight; // once a group has expressed everything in it, the band that the edge must lie in
    CGeometryRange capitalHeight;

    bool operator==(const CGeometryDescription&) const = default;
};

// A change of measures: for each new measure, what the three old ones contribute to it.
using CGeometryGroup = std::array<CGeometryDescription, 3>;

// The alternative edges are those of the letter's body, without its accent or tail.
struct CGeometryRecord {
    CGeometryDescription top;
    CGeometryDescription alternativeTop;
    CGeometryDescription bottom;
    CGeometryDescription alternativeBottom;

    bool operator==(const CGeometryRecord&) const = default;
};

// Records from translation tables; equal records have one address.
using CGeometryList = std::vector<const CGeometryRecord*>;

namespace Geometry {

inline constexpr CGeometryDescription AnyTop{ { 100, 100 }, { -300, 300 }, { 0, 0 } };
inline constexpr CGeometryDescription DigitTop{ { 100, 100 }, { 100, 100 }, { 0, 0 } };
inline constexpr CGeometryDescription SmallTop{ { 100, 100 }, { 100, 100 }, { 0, 0 } };
inline constexpr CGeometryDescription AccentedSmallTop{ { 100, 100 }, { 125, 15 }, { 0, 100 } };
inline constexpr CGeometryDescription CapitalTop{ { 100, 100 }, { 0, 0 }, { 100, 100 } };
inline constexpr CGeometryDescription AccentedCapitalTop{ { 100, 100 }, { 10, 50 }, { 100, 100 } };
// Anywhere from the small letters up to the capitals.
inline constexpr CGeometryDescription DottedTop{ { 100, 100 }, { 100, 15 }, { 0, 100 } };
// As high as the capitals, or higher.
inline constexpr CGeometryDescription TallTop{ { 100, 100 }, { 0, 300 }, { 100, 0 } };

inline constexpr CGeometryDescription AnyBottom{ { -100, -100 }, { -300, 300 }, { 0, 0 } };
inline constexpr CGeometryDescription BaseLineBottom{ { -100, -100 }, { 0, 0 }, { 0, 0 } };
inline constexpr CGeometryDescription DescendingBottom{ { -100, -100 }, { 20, 300 }, { 0, 0 } };
inline constexpr CGeometryDescription BaseLineOrLowerBottom{ { -100, -100 }, { 0, 300 }, { 0, 0 } };

// The standard descriptions in the order of the geometry classes that a host sees.
inline constexpr std::array StandardTops{ AnyTop,     DigitTop,           SmallTop,  AccentedSmallTop,
                                          CapitalTop, AccentedCapitalTop, DottedTop, TallTop };
inline constexpr std::array StandardBottoms{ AnyBottom, BaseLineBottom, DescendingBottom, BaseLineOrLowerBottom };

inline constexpr CGeometryRecord Unconstrained{ AnyTop, AnyTop, AnyBottom, AnyBottom };

} // namespace Geometry

// The coefficient that the description has for one new measure.
constexpr CGeometryRange ProjectGeometry(const CGeometryDescription& description, const CGeometryDescription& measure)
{
    CGeometryRange sum;
    const auto add = [&sum](CGeometryRange factor, CGeometryRange operand) {
        sum.low += factor.low * (factor.low > 0 ? operand.low : operand.high) / 100;
        sum.high += factor.high * (factor.high > 0 ? operand.high : operand.low) / 100;
    };
    add(description.baseLine, measure.baseLine);
    add(description.smallHeight, measure.smallHeight);
    add(description.capitalHeight, measure.capitalHeight);
    return sum;
}

// The description in the measures of the group.
CGeometryDescription GetGeometryProduct(const CGeometryDescription& description, const CGeometryGroup& group);

// The range of `to` minus `from`.
CGeometryDescription GetGeometryDifference(const CGeometryDescription& from, const CGeometryDescription& to);

// How far a value lies outside the band, where scale is the height of the small letters in the value's units.
int GetGeometryPenalty(int value, int scale, const CGeometryDescription& description, int weight);

} // namespace Kestrel

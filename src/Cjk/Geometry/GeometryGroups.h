// The classes of graphemes that have the same size and place in a CJK line, and so share one geometry pattern.
#pragma once

#include "Graphemes/Containers/GridSet.h"

#include <span>

namespace Kestrel {

// Pattern files hold the numbers.
enum class GeometryGroup : std::int16_t {
    Hieroglyph = 1,
    EuroSmallLetter,
    EuroDescentSmallLetter,
    EuroAscentSmallLetter,
    EuroCapitalLetter,
    Bracket,
    VerticalBracket,
    CircledNumber,
    Semicolon,
    NarrowHieroglyph,
    LowHieroglyph,
    Bullet,
    CjkSmallPunct,
    Kana,
    CjkLeftCorner,
    CjkRightCorner,
    CjkLeftVerticalCorner,
    CjkRightVerticalCorner,
};

constexpr bool IsGeometryGroupRegistered(GeometryGroup group)
{
    return group >= GeometryGroup::Hieroglyph && group <= GeometryGroup::CjkRightVerticalCorner;
}

namespace GeometryGroups {

// None, one or two.
std::span<const GeometryGroup> GetGroups(GridId grid);
// The graphemes that belong to this group and to no other.
const CGridSet& GetSingleGroupMembers(GeometryGroup group);
CGridSet GetGroupMembers(GeometryGroup group);

} // namespace GeometryGroups

} // namespace Kestrel

/*
 * Assigns graphemes to geometry groups through one table, built and checked on first use. A row
 * joins a set of graphemes with the one or two groups they all belong to, and no grapheme may be
 * in two rows. The lookups by grapheme and by group scan these rows, and the spans and references
 * they return point into static data, so they stay valid.
 */
#include "Cjk/Geometry/GeometryGroups.h"

#include "Graphemes/Cjk/CjkSets.h"
#include "Graphemes/Shapes/NamedGridSets.h"

#include <Kestrel/Errors.h>

#include <algorithm>

namespace Kestrel::GeometryGroups {

namespace {

struct CMembership {
    std::vector<GeometryGroup> groups;
    CGridSet graphemes;
};

std::vector<CMembership> BuildMemberships()
{
    using enum GeometryGroup;
    const CGridSet& dot = "j_U+4E36"_grids;
    const CGridSet& ambiguous = CjkOtherSpecialGraphemes();
    // These are kept out of the plain ideograph and kana rows. The ambiguous ones among them can
    // get a row with two groups further down.
    const CGridSet irregular = CjkNonSquareGraphemes() | ambiguous;
    const CGridSet marks =
        CjkCommaGraphemes() | KanaGraphemes() | GeometricSymbolGraphemes() | CornerBracketGraphemes();
    return {
        { { Hieroglyph }, CjkGraphemes() - EuropeanPunctuationAndGeometricGraphemes() - irregular - KanaGraphemes() },
        { { Kana }, KanaGraphemes() - SmallFormKanaGraphemes() - irregular },
        { { Bracket }, BracketGraphemes() | BracketGrids() },
        { { VerticalBracket }, VerticalBracketGraphemes() },
        { { CircledNumber }, EnclosedSymbolGraphemes() },
        { { CjkSmallPunct }, CjkCommaGraphemes() },
        { { Semicolon }, ColonSemicolonGrids() },
        { { Bullet }, GeometricSymbolGraphemes() | GeometricSymbolGrids() },
        { { CjkLeftCorner }, OpeningCornerBracketGraphemes() },
        { { CjkRightCorner }, ClosingCornerBracketGraphemes() },
        { { CjkLeftVerticalCorner }, VerticalOpeningCornerBracketGraphemes() },
        { { CjkRightVerticalCorner }, VerticalClosingCornerBracketGraphemes() },
        { { LowHieroglyph },
          (FlatGlyphGraphemes() | GeometryGroupThreeGraphemes()) - VerticalBracketGraphemes() - marks },
        { { NarrowHieroglyph }, NarrowGlyphGraphemes() - BracketGraphemes() - marks - dot },
        { { EuroCapitalLetter }, "Q R F G N"_grids },
        { { EuroSmallLetter }, "r n a e"_grids },
        { { Hieroglyph, LowHieroglyph }, (GeometryGroupTwoGraphemes() | GeometryGroupFourGraphemes()) & ambiguous },
        { { Hieroglyph, NarrowHieroglyph }, GeometryGroupOneGraphemes() & ambiguous },
        // Capitals whose small letters have the same shape, and digits, which may be old-style ones.
        { { EuroCapitalLetter, EuroSmallLetter },
          "E T U A S H L W K Z X C V B Й Н Г Э З Ф Ы П Л Д Я Ч И Ь Б Ю 2 3 4 5 6 7 8 9"_grids },
    };
}

// A new row must not overlap the others, which the assertion checks: GetGroups stops at the first
// row that has the grapheme and would miss the groups of a second.
const std::vector<CMembership>& Memberships()
{
    static const std::vector<CMembership> memberships = [] {
        std::vector<CMembership> rows = BuildMemberships();
        CGridSet assigned;
        for (const CMembership& row : rows) {
            VSK_ASSERT(!assigned.Intersects(row.graphemes));
            assigned |= row.graphemes;
        }
        return rows;
    }();
    return memberships;
}

} // namespace

std::span<const GeometryGroup> GetGroups(GridId grid)
{
    for (const CMembership& row : Memberships())
        if (row.graphemes.Has(grid))
            return row.groups;
    return {};
}

// A group has at most one row of its own, so the first match is complete. EuroCapitalLetter gives
// Q, R, F, G and N here, while GetGroupMembers adds E, T, the digits 2 to 9 and the rest of the
// shared row. A group without such a row, like EuroAscentSmallLetter, gives the empty set.
const CGridSet& GetSingleGroupMembers(GeometryGroup group)
{
    static const CGridSet none;
    for (const CMembership& row : Memberships())
        if (row.groups.size() == 1 && row.groups[0] == group)
            return row.graphemes;
    return none;
}

CGridSet GetGroupMembers(GeometryGroup group)
{
    CGridSet members;
    for (const CMembership& row : Memberships())
        if (std::ranges::count(row.groups, group) > 0)
            members |= row.graphemes;
    return members;
}

} // namespace Kestrel::GeometryGroups

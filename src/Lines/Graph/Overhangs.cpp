/*
 * Works out how many columns of white are hidden because two neighbouring letters reach out of
 * their boxes. A table holds the reach of each listed letter as percentages, and the first lookup
 * turns it into a map by grapheme. The right side of the left letter then meets the left side of
 * the right letter, each scaled by its own letter's width.
 */
#include "Lines/Graph/Overhangs.h"

#include "Graphemes/Containers/GridMap.h"
#include "Platform/Vsk/Arithmetic.h"

#include <algorithm>

namespace Kestrel {

namespace {

// Of two overhangs at the same level only the larger counts.
enum Level { Low, High };

// In percent of the letter's width.
struct COverhang {
    // A negative value, as for the dash, takes away from what the neighbour adds.
    int left = 0;
    int right = 0;
    Level level = Low;
};

struct CLetterOverhangs {
    std::string_view letters;
    COverhang upright;
    COverhang italic;
};

constexpr CLetterOverhangs Overhangs[] = {
    { "f", { 1, 35, High }, { 20, 35, High } },
    { "f2", { 20, 20, High }, { 20, 20, High } },
    { "I/", { 1, 15, High }, {} },
    { "V Y", { 10, 0, High }, { 5, 0, High } },
    { "W", { 7, 0, High }, { 5, 0, High } },
    { "-", { -15, 1, Low }, { -10, 1, Low } },
    { "A", { 10, 1, Low }, { 10, 1, Low } },
    { "y", { 0, 10, Low }, { 0, 10, Low } },
    { "д", { 10, 7, Low }, { 10, 0, Low } },
    { "л", { 10, 7, Low }, {} },
    { "j", { 30, 0, Low }, { 30, 0, Low } },
    { "J", { 20, 0, Low }, { 20, 0, Low } },
    { "r", { 0, 10, High }, { 0, 10, High } },
    { "t", { 7, 7, High }, { 7, 7, High } },
    { "ff", { 1, 15, High }, { 15, 15, High } },
    { "fl fi ffl ffi fo fe fc fa1", {}, { 15, 0, High } },
    { "fr", { 0, 8, Low }, { 15, 7, High } },
    { "rt", { 0, 5, Low }, {} },
    { "ft", { 1, 5, Low }, { 15, 5, High } },
    { "tf", { 5, 20, High }, { 1, 15, High } },
    { "to", { 5, 0, High }, {} },
    { "(R)", { 0, 7, High }, { 0, 7, High } },
};

const COverhang& FindOverhang(const CLetterBesideGap& letter)
{
    static const CGridMap<CLetterOverhangs> index = [] {
        CGridMap<CLetterOverhangs> map;
        // A grapheme listed in two rows would keep the later one.
        for (const CLetterOverhangs& row : Overhangs)
            for (const GridId grapheme : MakeGridArray(row.letters))
                map.GetOrCreate(grapheme) = row;
        return map;
    }();
    const CLetterOverhangs& row = index[letter.grapheme];
    return letter.isItalic ? row.italic : row.upright;
}

} // namespace

int GetOverhangAllowance(const CLetterBesideGap& left, const CLetterBesideGap& right)
{
    const COverhang& before = FindOverhang(left);
    const COverhang& after = FindOverhang(right);
    const int fromLeft = before.right * left.width;
    const int fromRight = after.left * right.width;
    // An "f" 20 wide (35%) before a "V" 40 wide (10%) gives 700 and 400 at the same level, so 7
    // columns and not 11. Before a dash 20 wide the levels differ, and 700 - 300 gives 4.
    const bool shareRoom = before.level == after.level && before.right >= 0 && after.left >= 0;
    return std::max(0, Vsk::RoundDivide(shareRoom ? std::max(fromLeft, fromRight) : fromLeft + fromRight, 100));
}

} // namespace Kestrel

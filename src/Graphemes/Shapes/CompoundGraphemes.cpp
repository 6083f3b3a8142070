/*
 * Looks up the pairs of graphemes that a compound can be split into. The rows are written by name,
 * turned into grid ids on the first lookup and sorted by compound, so all splits of one grapheme
 * lie together and can be returned as a span.
 */
#include "Graphemes/Shapes/CompoundGraphemes.h"

#include "Platform/Vsk/Sort.h"

#include <Kestrel/Errors.h>

#include <algorithm>

namespace Kestrel {
namespace {

struct CompoundRow {
    std::string_view compound;
    std::string_view left;
    std::string_view right;
};

// A compound may have several rows, each a separate way to split it: "ы" has three, which differ
// in the stick on the right.
constexpr CompoundRow Rows[] = {
    { "\"", "'", "'" },         { "<<", "<", "<" },       { ">>", ">", ">" },
    { "нм", "N", "o_" },        { "TM", "TM-", "-TM" },   { "\"1", ",", "," },
    { "d'", "d", "'" },         { "L'", "L", "'" },       { "t'", "t", "'" },
    { "'A", "'", "A" },         { "'E", "'", "E" },       { "'Y", "'", "Y" },
    { "'O", "'", "O" },         { "'I", "'", "I" },       { "'H", "'", "H" },
    { "'Omega", "'", "Omega" }, { "G'1", "G", "'" },      { "g'1", "g", "'" },
    { "g1'1", "g1", "'" },      { "O'", "O", "'" },       { "2vav", "vav", "vav" },
    { "vavyod", "vav", "yod" }, { "2yod", "yod", "yod" }, { "ы", "ь", "I" },
    { "ы", "ь", "|" },          { "ы", "ь", "l1" },       { "l'", "l", "'" },
    { "l'", "|", "'" },         { "l'", "l1", "'" },      { "saraAe", "saraE", "saraE" },
};

std::vector<CCompoundGrapheme> BuildTable()
{
    std::vector<CCompoundGrapheme> table;
    for (const CompoundRow& row : Rows)
        table.push_back({ GetGridByName(row.compound), GetGridByName(row.left), GetGridByName(row.right) });
    // The lookup needs this order. Being stable, the sort leaves the splits of one compound in the
    // order of the rows.
    std::ranges::stable_sort(table, {}, &CCompoundGrapheme::compound);
    return table;
}

} // namespace

std::span<const CCompoundGrapheme> FindCompoundGraphemes(GridId compound)
{
    VSK_ASSERT(IsValidGrid(compound));
    // Built once and not changed afterwards, so returned spans stay valid between calls.
    static const std::vector<CCompoundGrapheme> table = BuildTable();
    return Vsk::FindEqual(table, compound, &CCompoundGrapheme::compound);
}

} // namespace Kestrel

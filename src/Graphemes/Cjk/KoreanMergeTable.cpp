#include "Graphemes/Cjk/KoreanMergeTable.h"

#include "Graphemes/Cjk/KoreanSyllables.h"
#include "Graphemes/Containers/GridMap.h"

#include <algorithm>

namespace Kestrel::KoreanMergeTable {
namespace {

struct Bonuses {
    int cleanJunction;
    int inkJunction;
};

constexpr Bonuses CloseLikeness{ 1, -10 };
constexpr Bonuses LooseLikeness{ -1, -15 };

struct Group {
    std::string_view lookAlikes;
    std::string_view jamo;
    Bonuses bonuses;
};

constexpr Group Groups[] = {
    { "G+11106 O g_O g_O1 g_o G_O dg o th_0 j_full_stop j_number_zero", "G+1110B", CloseLikeness },
    { "D", "G+1110B", LooseLikeness },
    { "7", "G+11100", CloseLikeness },
    { "| 1 l I l1 [ ] ! !1 l2 i, vav nunf ar_l", "G+11175", CloseLikeness },
    { "j_KO7", "G+11105", CloseLikeness },
    { "}", "G+11161", LooseLikeness },
    { "j_DAI", "G+1110E", LooseLikeness },
    { "j_NIN", "G+11109", CloseLikeness },
};

CGridMap<CKoreanPiece> BuildPieces()
{
    CGridMap<CKoreanPiece> pieces;
    for (const Group& group : Groups) {
        for (const GridId grid : MakeGridArray(group.lookAlikes))
            pieces.GetOrCreate(grid) = { GetGridByName(group.jamo), group.bonuses.cleanJunction,
                                         group.bonuses.inkJunction };
    }
    return pieces;
}

} // namespace

CKoreanPiece Lookup(GridId grid)
{
    static const CGridMap<CKoreanPiece> pieces = BuildPieces();
    return pieces.Has(grid) ? pieces[grid]
                            : CKoreanPiece{ grid, CloseLikeness.cleanJunction, CloseLikeness.inkJunction };
}

std::optional<CKoreanMerge> MergePieces(GridId first, GridId second, bool vertical)
{
    const CKoreanPiece left = Lookup(first);
    const CKoreanPiece right = Lookup(second);
    const GridId merged = MergeKoreanGraphemes(left.grid, right.grid, vertical);
    if (merged == NoGrid)
        return std::nullopt;
    return CKoreanMerge{ left.grid,
                         right.grid,
                         { merged, std::min(left.cleanJunctionBonus, right.cleanJunctionBonus),
                           std::min(left.inkJunctionBonus, right.inkJunctionBonus) } };
}

} // namespace Kestrel::KoreanMergeTable

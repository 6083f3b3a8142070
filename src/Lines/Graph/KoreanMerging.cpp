/*
 * Decides which neighbouring pieces of a CJK line may be joined into Hangul and how strongly a
 * join is favoured. The tests for a first and a last piece look the grapheme up in the merge table
 * and judge the table's answer, so a shape that stands in for a jamo counts as one. The adjustment
 * works on two cells already read and weighs their kinds against the cut between them and the
 * white after them. No state is kept between calls.
 */
#include "Lines/Graph/KoreanMerging.h"

#include "Graphemes/Cjk/CjkSets.h"
#include "Graphemes/Cjk/KoreanMergeTable.h"
#include "Graphemes/Cjk/KoreanSyllables.h"
#include "Graphemes/Results/CellQuality.h"
#include "Lines/Graph/ImageSplitter.h"
#include "Lines/Line.h"

namespace Kestrel::KoreanMerging {

namespace {

bool IsJamo(GridId grapheme)
{
    return GetCompatibilityJamo(grapheme) != 0;
}

bool IsSyllable(GridId grapheme)
{
    return KoreanGraphemes().Has(grapheme) && !HangulJamoGraphemes().Has(grapheme);
}

// A long stem and a shorter round or angle after it, as in a column of 이 or 기.
bool IsStemAndRound(const CImageRecognizer& left, const CImageRecognizer& right)
{
    const auto depth = [](const CMetricImage& cell) { return cell.Height() - cell.baseLineOffset; };
    const int excess = left.Image().Height() - right.Image().Height();
    // Of heights 30 and 20 the excess of 10 passes, being below half of 30; with 30 and 15 it is
    // 15 and fails.
    return IsBarRoundPair(left.TopGrapheme(), right.TopGrapheme()) && depth(left.Image()) > depth(right.Image())
           && excess > 0 && excess < left.Image().Height() / 2;
}

} // namespace

bool CanStart(GridId grapheme, bool isColumn)
{
    return IsSimpleKoreanGrapheme(KoreanMergeTable::Lookup(grapheme).grid, isColumn);
}

bool CanEnd(GridId grapheme)
{
    return IsJamo(KoreanMergeTable::Lookup(grapheme).grid);
}

bool IsHangul(GridId first, GridId second)
{
    return KoreanGraphemes().Has(first) || KoreanGraphemes().Has(second);
}

std::optional<CGraphemeMergeEntry> FindRule(GridId first, GridId second, bool isColumn)
{
    const auto merge = KoreanMergeTable::MergePieces(first, second, isColumn);
    if (!merge)
        return std::nullopt;
    return CGraphemeMergeEntry{ merge->first,
                                merge->second,
                                merge->merged.grid,
                                { MergeCondition::TopsMayDiffer, MergeCondition::BottomsMayDiffer },
                                merge->merged.cleanJunctionBonus,
                                merge->merged.inkJunctionBonus };
}

int GetAdjustment(const CImageRecognizer& left, const CImageRecognizer& right)
{
    const CImageSplitter& end = right.EndCut();
    const int gapAfter = end.GetClearance();
    if (IsJamo(left.TopGrapheme()) || IsJamo(right.TopGrapheme())) {
        // A complete syllable on the right needs no more letters, so the jamo before it earns
        // little, and loses a point if ink was cut.
        if (IsSyllable(right.TopGrapheme()))
            return left.EndCut().CrossesInk() ? -1 : 1;
        return !end.CrossesInk() && gapAfter < 0 ? 4 : 2;
    }
    if (!end.CrossesInk() && gapAfter > 0 && IsStemAndRound(left, right))
        return 3;
    const CCjkLineComposition* composition = end.Line().CjkComposition();
    const int base = composition != nullptr && composition->verdict == CjkLineVerdict::CleanCjk ? -3 : -1;
    if (end.CrossesInk())
        return base;
    // Wide white after the pair speaks against joining it: a gap of one x-height costs half of
    // Perfect, on top of the base and one point. An overhang costs nothing extra.
    return base - 1
           - std::max(0, Vsk::RoundDivideAwayFromZero(CellQuality::Perfect * gapAfter, 2 * end.Line().XHeight()));
}

bool IsOnlyBeginning(const CImageRecognizer& left, GridId merged, int quality)
{
    // The last test demands that the table maps the left grapheme to itself, so a look-alike from
    // another script does not qualify.
    return quality > CellQuality::Passable && IsSyllable(merged)
           && KoreanMergeTable::Lookup(left.TopGrapheme()).grid == left.TopGrapheme();
}

} // namespace Kestrel::KoreanMerging

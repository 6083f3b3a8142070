/*
 * Finds, among the cells that start at one cut, those that are only the beginning of another cell
 * from the same cut. Each cell is held against all the others, first as a piece of a punctuation
 * mark, by grapheme, shape and where it ends, and then as a piece of a nearly square character.
 * The second test depends on the cut at the end of the shorter reading: through ink it looks for a
 * borrowed Korean stroke, otherwise for the same character cut short or a known first component.
 * Lengths are compared in percent of the line's character size, so the limits hold for any print
 * size.
 */
#include "Cjk/Graph/CjkPrefixDetector.h"

#include "Cjk/Geometry/GeometryFeatures.h"
#include "Graphemes/Cjk/CjkSets.h"
#include "Graphemes/Cjk/KoreanSyllables.h"
#include "Graphemes/Cjk/Radicals.h"
#include "Graphemes/Results/CellQuality.h"
#include "Lines/Graph/ImageSplitter.h"
#include "Lines/Line.h"

#include <algorithm>

namespace Kestrel {

namespace {

struct CPercentRange {
    int low;
    int high;

    bool Contains(int percent) const { return low <= percent && percent <= high; }
};

// In percent of the size of the line's characters.
struct CShapeRanges {
    CPercentRange width;
    CPercentRange height;
    CPercentRange depth;
    CPercentRange columnDepth;
};

// A mark and a lesser one that its first part may be taken for.
struct CPrefixPair {
    const CGridSet& whole;
    CShapeRanges wholeShape;
    const CGridSet& part;
    CShapeRanges partShape;
    // How much earlier the part ends.
    CPercentRange offset;
};

// The part's ranges describe the lesser mark when it is genuine. IsPartOfMark wants the whole to
// fit its ranges and the part to miss its own.
std::span<const CPrefixPair> PrefixPairs()
{
    constexpr CShapeRanges DoubleAngle{ { 10, 50 }, { 50, 110 }, { -25, 1 }, { -25, 1 } };
    constexpr CShapeRanges Angle{ { 10, 40 }, { 50, 110 }, { -25, 1 }, { -25, 1 } };
    // clang-format off
    static const CPrefixPair Pairs[] = {
        { ": ;"_grids, { { 4, 15 }, { 25, 90 }, { -10, 5 }, { -100, 0 } },
          ". blt black_circle"_grids, { { 4, 15 }, { 4, 15 }, { -90, 0 }, { -100, 0 } }, { -5, 10 } },
        { "j_((angle j_((angle1"_grids, DoubleAngle, "j_(angle j_(angle1"_grids, Angle, { 5, 20 } },
        { "j_))angle j_))angle1"_grids, DoubleAngle, "j_)angle j_)angle1"_grids, Angle, { 5, 20 } },
        { "\""_grids, { { 10, 45 }, { 15, 50 }, { -95, -50 }, { -100, 0 } },
          ", cjk_comma j_comma"_grids, { { 10, 30 }, { 15, 50 }, { -95, -50 }, { -100, 0 } }, { 5, 20 } },
    };
    // clang-format on
    return Pairs;
}

// Of the size that the record of the image gives, or else of the line's height.
int PercentOf(int length, const CMetricImage& cell, CjkRecord record)
{
    const CCjkSizeRange size = SelectRecord(cell.lineGeometry, record);
    // With a typical size of 40, a length of 18 makes 45. The lower bound of 1 prevents a division
    // by zero.
    return Vsk::RoundDivideAwayFromZero(100 * length, std::max(1, size.IsMeasured() ? size.typical : cell.xHeight));
}

bool Fits(const CImageRecognizer& cell, const CShapeRanges& ranges)
{
    const CMetricImage& image = cell.WorkingImage();
    const CGeometryRawValues values = GetGeometryRawValues(image);
    const auto fits = [&](std::optional<int> value, CjkRecord unit, CPercentRange range) {
        // A value that could not be measured passes, so it never rules a shape out.
        return !value || range.Contains(PercentOf(*value, image, unit));
    };
    return fits(values.width, CjkRecord::Width, ranges.width) && fits(values.height, CjkRecord::Height, ranges.height)
           && fits(values.depth, CjkRecord::Height, ranges.depth)
           && fits(values.columnDepth, CjkRecord::Width, ranges.columnDepth);
}

bool IsPartOfMark(const CImageRecognizer& part, const CImageRecognizer& whole)
{
    // Positive when the whole ends farther along. For the angle brackets the lead must be 5 to 20:
    // with characters of 40, an end that lies 4 farther makes 10 and passes.
    const int offset =
        PercentOf(whole.EndCut().Cut().Left() - part.EndCut().Cut().Left(), whole.Image(), CjkRecord::Width);
    return std::ranges::any_of(PrefixPairs(), [&](const CPrefixPair& pair) {
        // A part that has the true shape of the lesser mark is kept, even if a longer cell reads
        // as the greater one.
        return pair.whole.Has(whole.TopGrapheme()) && pair.part.Has(part.TopGrapheme()) && pair.offset.Contains(offset)
               && Fits(whole, pair.wholeShape) && !Fits(part, pair.partShape);
    });
}

int WidthPercent(const CImageRecognizer& cell)
{
    return PercentOf(cell.Image().Width(), cell.Image(), CjkRecord::Width);
}

int FlatnessPercent(const CImageRecognizer& cell)
{
    return Vsk::RoundDivide(100 * cell.Image().Width(), cell.Image().Height());
}

// A wider cell must read well to count.
bool IsNearlySquare(const CImageRecognizer& cell)
{
    // Both the width against the line and the width against the cell's own height must pass. A
    // cell 36 wide and 30 high, in a line of 40, gives 90 and 120, so it needs a quality above
    // Fair.
    const auto [narrower, wider] = std::minmax({ WidthPercent(cell), FlatnessPercent(cell) });
    return narrower >= 70 && (wider < 120 || (wider <= 150 && cell.TopQuality() > CellQuality::Fair));
}

// The shorter cell lacks a bit that the next character overhangs.
bool IsSameCharacter(const CImageRecognizer& part, const CImageRecognizer& whole)
{
    // The end cut of the part must overlap the next character by more than the lack. For a whole
    // of 40 and an end cut of -6, the limit is min(8, 6), so a lack of 0 to 5 passes. Without an
    // overlap nothing does.
    const int lack = whole.Image().Width() - part.Image().Width();
    return part.TopGrapheme() == whole.TopGrapheme() && IsCjkRegularGrapheme(whole.TopGrapheme()) && lack >= 0
           && lack < std::min(whole.Image().Width() / 5, -part.EndCut().Cut().Width());
}

bool Begins(GridId part, GridId whole, bool isColumn)
{
    // For the last of the three ways the part alone decides: a radical of the group for this
    // direction begins any character.
    return IsFormOfRadical(part, whole) || std::ranges::count(GetSyllablePartGraphemes(whole, isColumn), part) > 0
           || (isColumn ? RadicalGroupBGraphemes() : RadicalGroupAGraphemes()).Has(part);
}

bool IsKnownBeginning(const CImageRecognizer& part, const CImageRecognizer& whole)
{
    // Only a narrow character needs this help against its own beginning.
    constexpr int UsualWidth = 80;
    constexpr int FlatShape = 150;
    if (WidthPercent(whole) >= UsualWidth || FlatnessPercent(whole) >= FlatShape)
        return false;
    // Readings more than 20 behind the better of the two cells are ignored, and nothing at or
    // below Poor counts.
    const int floor = std::max(CellQuality::Poor, std::max(part.TopQuality(), whole.TopQuality()) - 20);
    const auto leaders = [floor](const CImageRecognizer& cell) {
        // Only variants less than 5 behind their own best remain. The search stops at the first
        // that is too weak, which relies on falling quality. With bests of 50 and 55 the floor is
        // 35, unless Poor is higher, and the first cell keeps what is above 45. A best at or below
        // the floor leaves none.
        const auto isBehind = [least = std::max(floor, cell.TopQuality() - 5)](const CRecVariant& variant) {
            return variant.quality <= least;
        };
        return std::span(cell.result.begin(), std::ranges::find_if(cell.result, isBehind));
    };
    const bool isColumn = whole.Line().Params().flags.Has(LineFlag::VerticalCjk);
    for (const CRecVariant& character : leaders(whole)) {
        for (const CRecVariant& beginning : leaders(part))
            if (Begins(beginning.grid, character.grid, isColumn))
                return true;
    }
    return false;
}

// 기 with a bit of the next syllable reads as 가.
bool HasBorrowedStroke(const CImageRecognizer& cell, const CImageRecognizer& syllable)
{
    // Here the cell to be dropped is the wider one, since it took in ink of its neighbour. One
    // that is 30 wide may exceed the true syllable by up to 10.
    const int excess = cell.Image().Width() - syllable.Image().Width();
    return IsVowelAToIPair(cell.TopGrapheme(), syllable.TopGrapheme()) && excess >= 0
           && excess <= cell.Image().Width() / 3;
}

bool IsExplainedBy(const CImageRecognizer& part, const CImageRecognizer& whole)
{
    if (&part == &whole || part.result.empty() || whole.result.empty())
        return false;
    // Marks are tested before squareness, because a colon or a bracket would fail that test.
    if (IsPartOfMark(part, whole))
        return true;
    if (!IsNearlySquare(whole))
        return false;
    return part.EndCut().CrossesInk() ? HasBorrowedStroke(part, whole)
                                      : IsSameCharacter(part, whole) || IsKnownBeginning(part, whole);
}

} // namespace

std::vector<CImageRecognizer*> DetectPrefixes(const CImageSplitter& cut)
{
    std::vector<CImageRecognizer*> prefixes;
    // The list is completed before the caller rejects anything, so a cell that is itself a
    // beginning can still explain another. The pointers refer to cells that the cut holds.
    for (CImageRecognizer& part : cut.Cells())
        if (cut.Cells().Find([&](const CImageRecognizer& whole) { return IsExplainedBy(part, whole); }) != nullptr)
            prefixes.push_back(&part);
    return prefixes;
}

} // namespace Kestrel

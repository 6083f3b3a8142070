/*
 * Turns the ink between two cuts into a measured cell and, when asked to drop noise, returns an
 * empty cell for what does not look like part of a letter. Tests on the cell's shape come first;
 * only light cells then have their pixels counted row by row. A glyph that the text layer reports
 * for the place overrules a rejection.
 */
#include "Lines/Graph/GraphBounds.h"

namespace Kestrel {

namespace {

// A piece that weighs no more than this, such as a comma, may be stepped over.
constexpr int SmallPieceWeight = 1800;

// Only cells one pixel wide or high can be slivers. Bold strokes condemn them at once: for E13B
// with an x-height of 54 the limit is 3, otherwise it is 4. With thinner strokes the cell must
// also stand at the margin between cuts free of ink.
bool IsSliver(const CMetricImage& cell, const CLineBoundsIterator& start, const CLineBoundsIterator& end)
{
    if (cell.Width() > 1 && cell.Height() > 1)
        return false;
    const CLine& line = start.Line();
    const bool isE13B = line.Params().textType.Has(TextType::E13B);
    const int boldStroke = isE13B ? std::max(2, Vsk::RoundDivide(line.XHeight(), 18)) : 4;
    if (line.StrokeWidth() >= boldStroke)
        return true;
    const bool isAtMargin = start.GapIndex() == 0 || end.GapIndex() + 1 == std::ssize(line.Gaps());
    return cell.Width() == 1 && isAtMargin && !start.CrossesInk() && !end.CrossesInk()
           && start.Width() >= line.XHeight() / 3;
}

bool IsVerticalRule(const CMetricImage& cell, const CLineParams& line)
{
    // With an x-height of 30, a cell up to 10 wide that spans the body counts as a rule; in tables
    // and ruled text, so does one up to 3 wide and at least 52 high.
    const int h = line.xHeight;
    if (cell.Width() <= h / 3 && cell.rect.top <= line.bodyTop && cell.rect.bottom >= line.bodyBottom)
        return true;
    return line.textType.HasAny({ TextType::TableCell, TextType::RuledText }) && cell.Width() <= h / 10
           && cell.Height() >= 7 * h / 4;
}

bool BelongsToOtherLine(const CMetricImage& cell, const CLineParams& line)
{
    // With an x-height of 30, the first test takes cells that end 24 or more rows above the base
    // row. The second takes those that reach 15 or more below it, start at most 6 above it and are
    // narrower than 90.
    const int h = line.xHeight;
    const int descent = cell.Height() - cell.baseLineOffset;
    if (cell.rect.top <= line.bodyTop && descent <= -4 * h / 5)
        return true;
    return cell.rect.bottom >= line.bodyBottom && descent >= h / 2 && cell.baseLineOffset <= h / 5
           && cell.Width() < 3 * h;
}

// It may lie so far below the line that it weighs no more than a speck.
bool IsUnderscore(const CMetricImage& cell)
{
    return cell.baseLineOffset <= 0 && 2 * cell.Width() > cell.xHeight && cell.Width() >= 4 * cell.Height();
}

CMetricImage CutOutCell(const CLineBoundsIterator& start, const CLineBoundsIterator& end, int baseRow, CellCheck check)
{
    CImageCutOut cutOut = start.Bound().ExtractImageBetween(end.Bound(), true);
    if (cutOut.image.IsNull()) {
        if (check == CellCheck::DropNoise)
            return {};
        CRLEImageBuilder pixel(1);
        pixel.AddRun(0, 1);
        pixel.EndRow();
        cutOut.image = pixel.Build();
    }
    const CLineParams& line = start.Line().Params();
    // Must be computed before the image is moved into the cell.
    const CRect rect = cutOut.image.Rect().Shifted(cutOut.left, cutOut.top);
    return CMetricImage(std::move(cutOut.image), rect, baseRow - rect.top, line.xHeight,
                        { .scaleFactor = line.scale.Floor() });
}

} // namespace

CMetricImage ComputeGraphBounds(const CLineBoundsIterator& start, const CLineBoundsIterator& end, int baseRow,
                                CellCheck check)
{
    const CLine& line = start.Line();
    CMetricImage cell = CutOutCell(start, end, baseRow, check);
    if (cell.IsEmpty())
        return cell;
    if (line.Params().flags.Has(LineFlag::VerticalCjk)) {
        const int width = cell.Width();
        const int usual = line.CharacterLength();
        // A narrow cell is widened halfway to the usual length, but by no more than the width at
        // the end cut: 20 against 30 gives 25, or 24 if that width is 4.
        cell.baseColumn = width >= usual ? width : std::min((width + usual) / 2, width + end.Width());
    }
    if (check == CellCheck::None)
        return cell;
    const auto isGlyph = [&] { return line.Layer() && line.Layer()->HasGlyphForCell(line, cell.rect, end.Width()); };
    if ((IsSliver(cell, start, end) || IsVerticalRule(cell, line.Params()) || BelongsToOtherLine(cell, line.Params()))
        && !isGlyph())
        return {};
    const int ink = cell.image.GetTotalBlackPixelCount();
    // With a limit of 10, a cell of 21 pixels skips this block, one of 15 can only be marked
    // small, and one of 10 may be dropped as a speck.
    if (ink <= 2 * line.BodyWeightLimit() && !IsUnderscore(cell)) {
        const std::vector<int> rowPixels = cell.CountRowPixels();
        if (ink <= line.BodyWeightLimit() && line.IsSpeck(cell.rect.top, rowPixels, baseRow) && !isGlyph())
            return {};
        cell.isSmallPiece = line.GetWeightedRowSum(cell.rect.top, rowPixels, baseRow) <= SmallPieceWeight;
    }
    return cell;
}

} // namespace Kestrel

/*
 * Evaluates short script expressions on points, vectors, segments, lines and rectangles and
 * compares the printed values, where "error" marks an expression that must fail. ExpectGeometry
 * expands a shorthand in each case into calls relative to the cell's origin, then evaluates them
 * all against one small cell with two strokes. Y grows downwards, and coordinates are whole
 * pixels.
 */
#include "Support/Images/Picture.h"
#include "Support/Script/Evaluate.h"

#include <gtest/gtest.h>

#include <regex>

namespace Kestrel::Qel {

namespace {

// The cases may make points with P(x, y) and vectors with V(x, y), from plain numbers.
void ExpectGeometry(std::vector<CExpectedValue> cases)
{
    // Eight columns by three rows: one stroke fills columns 0 and 1, the other 5 to 7. The sides,
    // outlines and centre of gravity expected below follow from this.
    const CRecognizerImage cell(CreateMetricImageAtOrigin(Picture({ "##...###", "##...###", "##...###" }), 3, 3));
    const std::regex shorthand(R"(\b([PV])\((-?\d+), (-?\d+)\))");
    for (CExpectedValue& test : cases) {
        // Plain numbers must be expanded first, while the names are still the single letters that
        // the pattern looks for; the later passes only lengthen the names. P(3, 4) ends as
        // Point(origin.X + 3px, origin.Y + 4px).
        test.source = std::regex_replace(test.source, shorthand, "$1(origin.X + $2px, origin.Y + $3px)");
        test.source = std::regex_replace(test.source, std::regex(R"(\bP\()"), "Point(");
        test.source =
            "let origin = cell.Copy.Rect.TopLeft;" + std::regex_replace(test.source, std::regex(R"(\bV\()"), "Vector(");
    }
    ExpectValues(cases, cell);
}

TEST(ScriptGeometry, PointsRoundHalvesUpAndWrap)
{
    // 32767 + 1 wraps to -32768, the value that marks an undefined coordinate. Halves go up, not
    // away from zero: a middle at 1.5 becomes 2, and a centre at -1.5 becomes -1.
    ExpectGeometry({
        { "(P(32767, 0) + V(1, 0)).IsDefined", "false" },
        { "P(4, 5) - V(1, 2) == P(3, 3)", "true" },
        { "Segment(P(3, 3), P(0, 0)).Middle", "(2, 2)" },
        { "Segment(P(0, 0), P(3, 0)).At(-1)", "(-3, 0)" },
        { "Segment(P(5, 1), P(5, 9)).RightEnd", "(5, 9)" },
        { "Segment(P(5, 1), P(5, 9)).LeftEnd", "(5, 1)" },
        { "Segment(P(5, 9), P(2, 1)).TopEnd", "(2, 1)" },
        { "Segment(P(5, 9), P(2, 1)).BottomEnd", "(5, 9)" },
        { "V(1, 1) + Segment(P(5, 9), P(2, 1)) - 2 * V(1, 0)", "(4, 10) - (1, 2)" },
        { "Line(V(1, 2) + P(3, 3), 0).Oriented(90)", "{ (4, 5), 180 }" },
        { "cell.Copy.BottomSide", "(0, 2) - (7, 2)" },
        { "Segment(UndefinedPoint(), P(5, 9)).RightEnd.IsDefined", "false" },
        { "Rect(P(-3, -3), P(0, 0)).Centre", "(-1, -1)" },
        { "Rect(P(0, 0), P(10, 20)).At(0.25, 0.75)", "(3, 15)" },
        { "cell.CentreOfGravity(cell.Rect.RightHalf)", "(6, 1)" },
        { "Point(UndefinedPixel())", "error" },
    });
}

TEST(ScriptGeometry, RectanglesHoldAllFourSides)
{
    // Right and bottom may not lie before left and top. The cell's own rectangle, (-1, -1) to (8,
    // 3), reaches one pixel beyond the ink, while that of its copy ends on the last ink pixel.
    // Around(1.5px, 0.5px) of (10, 10) spans 8.5 to 11.5 across, which rounds to 9 and 12.
    ExpectGeometry({
        { "Rect(P(4, 0), P(3, 9))", "error" },
        { "Rect(origin.X, origin.Y, origin.X + 4px, origin.Y + 3px).BottomHalf", "(0, 2) - (4, 3)" },
        { "Rect(origin.X + 1px, origin.Y, origin.X, origin.Y)", "error" },
        { "V(1, 1) + P(10, 10).Around(2px)", "(9, 9) - (13, 13)" },
        { "Difference(cell, cell).Rect.IsDefined", "false" },
        { "P(10, 10).Around(1.5px, 0.5px) == Rect(P(9, 10), P(12, 11))", "true" },
        { "P(10, 10).Around(0px, 0px, 0px, 1px)", "error" },
        { "Union(P(1, 5).Rect, P(3, 2).Rect, P(0, 3).Rect) - V(1, 1) == Rect(P(-1, 1), P(2, 4))", "true" },
        { "Rect(P(0, 0), P(100, 50)).Window(0.25, 0.5, 0.75, 1) == Rect(P(25, 25), P(75, 50))", "true" },
        { "cell.Rect == Rect(P(-1, -1), P(8, 3))", "true" },
        { "cell.Outlines.Rightmost.PixelRect.TopLeft", "(4, -1)" },
        { "let r = Rect(P(1, 2), P(4, 5)); Segment(r.BottomLeft, r.BottomRight)", "(1, 5) - (4, 5)" },
        { "Segment(cell.LeftSide.End, cell.Copy.RightSide.End)", "(-1, 3) - (7, 2)" },
    });
}

TEST(ScriptGeometry, SegmentsAndLinesHaveADirection)
{
    // Orienting by an angle exactly 90 degrees away reverses a segment, while 89 leaves it alone.
    // Mirroring takes 30 to 180 - 30 = 150. The closest segment starts on its second operand: 5 is
    // the left edge of the right stroke.
    ExpectGeometry({
        { "Segment(P(0, 0), P(10, 0)).Oriented(90).Start", "(10, 0)" },
        { "Segment(P(0, 0), P(10, 0)).Oriented(89).Start", "(0, 0)" },
        { "Segment(P(0, 0), P(10, 0)).Oriented(-2147483647 - 1)", "error" },
        { "cell.RightSide.Reversed.Start", "(8, 3)" },
        { "let left = cell.Outlines.Leftmost; let right = cell.Outlines.Rightmost;"
          "ClosestSegment(left, Part(right.ExtremePixel(135), right.ExtremePixel(-135))).Start.X == P(5, 0).X",
          "true" },
        { "Line(P(2, 2), P(2, 2))", "error" },
        { "Line(P(0, 0), 30).Mirrored.Direction == Line(P(0, 0), 150).Direction", "true" },
        { "UndefinedLine().Mirrored.IsDefined", "false" },
        { "Line(UndefinedPoint, 30).Mirrored.UncheckedDirection", "150" },
        { "V(3, -3) * 0.5 == V(2, -1) && V(3, -3) / 2 == V(2, -1)", "true" },
        { "-V(1, 2) + V(5, 5) - V(1, 1) == V(3, 2)", "true" },
    });
}

TEST(ScriptGeometry, MeasuresComeFromTheTables)
{
    // The measures are approximate: the two lengths would add up to about 244.6, but 242 is
    // expected. Positions are cut to 1/1024, so 409.6 becomes 409 and -307.2 becomes -307. Beyond
    // a segment's end the distance runs to that end, 3 and 4 giving 5, with the sign of the side.
    // Factors of 10 and 100 pack several measures into one number. Width is a difference, 4 - 1 =
    // 3, but Area counts the pixels of both sides, 4 * 5 = 20.
    ExpectGeometry({
        { "P(5, 3).PositionOn(Segment(P(0, 0), P(10, 0)))", "0.500" },
        { "P(-3, 4).PositionOn(Segment(P(0, 0), P(10, 0))) * 1024", "-307.000" },
        { "P(3, 4).PositionOn(Segment(P(0, 0), P(0, 10))) * 1024", "409.000" },
        { "P(3, 4).PositionOn(UndefinedSegment)", "error" },
        { "V(65, 1).Length + V(127, 127).Length", "242.000" },
        { "let s = Segment(P(0, 0), P(1, 1)); s.Length - s.RoughLength", "0.406" },
        { "Distance(P(1, 1), P(4, 5))", "5.000" },
        { "SignedDistance(P(5, -5), Line(P(0, 0), 0))", "-5.000" },
        { "SignedDistance(P(5, 5), Segment(P(0, 0), P(10, 0)))", "5.000" },
        { "SignedDistance(P(-3, -4), Segment(P(0, 0), P(10, 0)))", "-5.000" },
        { "Distance(P(-3, -4), Segment(P(0, 0), P(10, 0)))", "5.000" },
        { "Distance(Segment(P(0, 0), P(9, 0)), Segment(P(4, 3), P(4, 8)))", "3.000" },
        { "Distance(Rect(P(2, 2)).TopSide, Rect(P(5, 6)).TopSide)", "5.000" },
        { "let s = Segment(P(5, 30), P(40, 7)); s.Width * 100 + s.Height", "3523.000" },
        { "let r = Rect(P(1, 1), P(4, 5)); r.Width * 100 + r.Height * 10 + r.Diagonal", "345.000" },
        { "Rect(P(1, 1), P(4, 5)).Area", "20" },
        { "V(-3, 4).Direction", "127" },
        { "V(-100, -1).Direction", "-180" },
        { "V(0, 0).Direction", "error" },
        { "Segment(P(0, 0), P(0, 5)).Direction", "90" },
        { "UndefinedLine.Direction", "error" },
        { "Line(UndefinedPoint, 30).UncheckedDirection", "30" },
        { "Line(P(1, 2), 30) == Line(P(1, 2), 30) && Line(P(1, 2), 30) != Line(P(1, 2), 31)", "true" },
    });
}

TEST(ScriptGeometry, CoordinatesMoveByWholePixels)
{
    // A length is rounded, halves up, before it moves a coordinate: 1.5px counts as 2, taking 10
    // to 12 or 8, but -1.5px counts as -1 and gives 9. Subtracting 1.5px is therefore not the same
    // as adding -1.5px.
    ExpectGeometry({
        { "P(10, 0).X + 1.5px", "12" },
        { "-1.5px + P(0, 10).Y", "9" },
        { "P(10, 0).X - 1.5px", "8" },
        { "P(3, 0).X - P(10, 0).X", "-7.000" },
        { "P(3, 0).X.LeftOf(P(10, 0).X)", "7.000" },
        { "P(0, 3).Y.Above(P(0, 10).Y) * 10 + P(0, 3).Y.Below(P(0, 1).Y)", "72.000" },
        { "let s = Segment(P(5, 30), P(40, 7)); Segment(Point(s.MinX, s.MinY), Point(s.MaxX, s.MaxY))",
          "(5, 7) - (40, 30)" },
        { "let r = Rect(P(1, 2), P(4, 5)); Segment(Point(r.Right, r.Top), Point(r.Left, r.Bottom))",
          "(4, 2) - (1, 5)" },
        { "Point(Max(V(7, 0).X, origin.X), Min(V(0, -2).Y, origin.Y))", "(7, -2)" },
        { "P(3, 0).X < P(4, 0).X && P(0, 3).Y >= P(0, 3).Y", "true" },
        { "UndefinedPoint.Y", "error" },
        { "UndefinedPoint.UncheckedX", "-32768" },
        { "UndefinedSegment.MaxY", "error" },
    });
}

} // namespace

} // namespace Kestrel::Qel

/*
 * Checks the script functions that work on contours, images, sticks and arcs, mostly against one
 * small picture whose coordinates can be counted by hand. ExpectOf puts shared names in front of a
 * case, WithPoints turns its literal points into script offsets, and Evaluate returns the text to
 * compare. One test compiles a whole module instead and calls its main procedure with C++ objects,
 * to see what it leaves in them. The last test walks the library's function tables and calls their
 * entries with awkward operands, asking only that no C++ exception gets out.
 */
#include "Script/Library/Library.h"
#include "Script/Objects/CalligraphAnalyzerContext.h"
#include "Script/Objects/DiffFeaturesVector.h"
#include "Script/Objects/StructFirstLevelDecision.h"
#include "Script/Runtime/CallProcedure.h"
#include "Support/Images/Shapes.h"
#include "Support/Script/Evaluate.h"

#include <gmock/gmock.h>

#include <map>
#include <random>
#include <regex>

namespace Kestrel::Qel {
namespace {

// Scripts have no literal coordinates, so `Point(3, 4)` is spelled out as an offset from zero.
std::string WithPoints(const std::string& source)
{
    // Only whole numbers separated by a comma and one space match, so Point(stem.X, stem.Y) passes
    // through untouched. Point(3, -4) becomes Point(zero.X + 3px, zero.Y + -4px). Multiplying the
    // corner vector by 0 makes the offsets absolute, wherever the picture lies.
    static const std::regex point(R"(Point\((-?\d+), (-?\d+)\))");
    return "let zero = Vector(cell.Rect.Left, cell.Rect.Top) * 0; "
           + std::regex_replace(source, point, "Point(zero.X + $1px, zero.Y + $2px)");
}

void ExpectOf(const CRecognizerImage& cell, const std::string& names, const std::vector<CExpectedValue>& cases)
{
    // The names are evaluated again for each case, so a case that edits copy or a set of parts
    // cannot affect the next one. A failure prints the case without this shared text.
    for (const auto& [source, text] : cases)
        EXPECT_EQ(Evaluate(WithPoints(names + source), cell), text) << source;
}

// Its corner is (10, 20).
CRecognizerImage Tower()
{
    // clang-format off
    return CellOfPicture(Picture({ "###.....###..##",
                                   "###.....###..##",
                                   "###.....###....",
                                   "###.....###....",
                                   "###########....",
                                   "###########....",
                                   "#..###...##....",
                                   "#..###...##....",
                                   "######...##....",
                                   "###########....",
                                   "###########...." }), { 10, 20 });
    // clang-format on
}

// Outlines run clockwise as seen on the picture: top goes from (10, 20) down into the dent and out
// again to (20, 20), and wall continues from there down to (20, 30). Reordering the two ends of a
// part would select the rest of the outline instead. Edits go to copy because cell refuses them,
// and none is an image without ink.
const std::string TowerNames = R"(
    let body = cell.Outlines.Largest;
    let dot = cell.Outlines.Rightmost;
    let top = Part(cell.RayEntry(Line(Point(10, 0), 90)), cell.RayEntry(Line(Point(20, 0), 90)));
    let wall = Part(top.EndPixel, top.EndPixel.Ahead(10));
    let nothing = Part(UndefinedPixel, UndefinedPixel);
    let copy = cell.Copy;
    let none = Difference(cell, cell);
)";

void ExpectOfTower(const std::vector<CExpectedValue>& cases)
{
    ExpectOf(Tower(), TowerNames, cases);
}

TEST(ShapeFunctions, PickAndCombineParts)
{
    // A hole's contour lies on the ink around it, so the 3 by 3 hole at (16, 26) has the rectangle
    // (15, 25) - (19, 29). HoleInRect wants that whole rectangle inside the given one, edges
    // included: starting at x = 11 instead of 10 loses the left hole. Adding wall to a set that
    // holds top joins them where they meet, 17 + 10 = 27. A set refuses parts that come from
    // another image.
    ExpectOfTower({
        { "body", "(10, 20) - (20, 30)" },
        { "dot", "(23, 20) - (24, 21)" },
        { "cell.AllContours.Count", "4" },
        { "cell.Outlines.Extent(0)", "17.000" },
        { "Point(30, 20).Distance(cell.Outlines)", "6.000" },
        { "body.Holes.LargestByArea", "(15, 25) - (19, 29)" },
        { "body.Holes.Leftmost", "(10, 25) - (13, 28)" },
        { "body.Holes.Bottommost.IsOnSameContour(body.Holes.Rightmost)", "true" },
        { "body.Holes.Topmost.IsOnSameContour(body.Holes.Leftmost)", "true" },
        { "dot.Holes.Largest", "Undefined" },
        { "cell.HoleInRect(body, body.Rect).Width", "3.000" },
        { "cell.HoleInRect(body, body.Rect.LeftHalf).Width", "2.000" },
        { "cell.HoleInRect(body, body.Rect.TopHalf)", "Undefined" },
        { "cell.HoleInRect(body, body.Holes.Leftmost.Rect).IsDefined", "true" },
        { "cell.HoleInRect(body, Rect(Point(11, 25), Point(13, 28))).IsDefined", "false" },
        { "body.HasHoles && !dot.HasHoles && body.IsOutline && !body.Holes.Largest.IsOutline", "true" },
        { "body.HasHoleLargerThan(2.9px) && !body.HasHoleLargerThan(3px)", "true" },
        { "body.Holes.Largest.IsInside(body) && !body.IsInside(body) && !dot.IsInside(body)", "true" },
        { "top.IsOnSameContour(body) && !dot.IsOnSameContour(top) && !nothing.IsOnSameContour(dot)", "true" },
        { "top.IsOnSameContour(UndefinedContour)", "error" },
        { "top.Intersects(wall) && top.Contains(wall.StartPixel) && !top.Contains(wall.EndPixel)", "true" },
        { "Part(top.StartPixel, top.StartPixel).IsDefined || Part(top.StartPixel, dot.ExtremePixel(0)).IsDefined",
          "false" },
        { "body.Complement.Count", "3" },
        { "top.Complement.LongestPart.StartPixel", "(20, 20)" },
        { "let set = top.Parts; set.Add(wall); set.LongestPart.Length", "27.000" },
        { "let set = body.Parts; set.Remove(top); set.Remove(Part(wall.PixelAt(0.5), wall.EndPixel)); "
          "Union(set.TopmostPart.Rect, set.BottommostPart.Rect)",
          "(10, 20) - (20, 30)" },
        { "let set = cell.AllContours; set.KeepNested; set.Add(dot); set.Remove(body.Holes); set",
          "(23, 20) - (24, 21)" },
        { "let set = cell.AllContours; set.KeepTopLevel; set.Remove(dot); set.Count", "1" },
        { "copy.Crop(body.Rect.TopHalf); copy.UnsharedPieces(wall)", "(20, 25) - (20, 30)" },
        { "copy.Crop(dot); copy.UnsharedPieces(wall)", "(20, 20) - (20, 30)" },
        { "top.Parts.Add(copy.Outlines.Largest.Complement.LongestPart); 0", "error" },
        { "none.Outlines", "error" },
    });
}

TEST(ShapeFunctions, MeasureBendsAndDents)
{
    // The dent in top spans the white columns 13 to 17 and reaches down from y = 20 to y = 24,
    // which gives depth 4, width 5 and a chord area of 5 * 4 = 20. A notch must be deeper than the
    // limit to count, so 3.9px finds it and 4px does not. Dividing by 1px turns a length into a
    // plain number that Round accepts, for results that need not be whole. MeanX of a part is
    // relative: x = 15 reads as 5.
    ExpectOfTower({
        { "top.Length", "17.000" },
        { "wall.Length", "10.000" },
        { "top.Extent(90)", "4.000" },
        { "Distance(Point(15, 20), top)", "3.000" },
        { "top.MeanX", "5.000" },
        { "wall.MeanY", "5.000" },
        { "top.DipDepth(90)", "4.000" },
        { "top.DipDepth(-90)", "0.000" },
        { "Round(top.DipDepth(80) / 1px)", "4" },
        { "top.DipWidth(90)", "5.000" },
        { "top.DipWidth(45)", "error" },
        { "top.NotchDepthCCW(90)", "4.000" },
        { "top.NotchDepthCW(90)", "0.000" },
        { "top.NotchWidthCCW(90)", "5.000" },
        { "top.NotchWidthCW(90)", "0.000" },
        { "top.NotchPixelCCW(90)", "(15, 24)" },
        { "wall.NotchPixelCCW(180)", "Undefined" },
        { "top.NotchCountCCW(90, 3.9px)", "1" },
        { "top.NotchCountCCW(90, 4px)", "0" },
        // The rest of the outline, seen from inside, turns the other way.
        { "Part(top.EndPixel, top.StartPixel).NotchDepthCW(90)", "10.000" },
        { "Round(top.HullDeviationCW / 1px)", "4" },
        { "Round(top.HullDeviationCW(2px) / 1px)", "4" },
        { "top.HullDeviationCW(5px)", "0.000" },
        { "top.HullDeviationCW(-0.5px)", "error" },
        { "Round(top.HullDeviationCCW(0px) / 1px)", "3" },
        { "wall.HullDeviationCCW + wall.HullDeviationCW + dot.HullDeviation + body.Holes.Largest.HullDeviation",
          "0.000" },
        { "Round(body.HullDeviation / 1px)", "4" },
        { "Round(top.RightOfChord / 1px)", "4" },
        { "top.LeftOfChord", "0.000" },
        { "top.ChordArea", "20.000" },
        { "Part(top.PixelAt(0.5), wall.EndPixel.Ahead(5)).ChordArea > 0", "true" },
        { "Part(top.StartPixel, top.PixelAt(0.6)).ChordArea", "error" },
        { "top.Direction", "0" },
        { "wall.RegressionLine", "{ (20, 20), 90 }" },
        { "Part(wall.EndPixel, wall.EndPixel.Ahead(10)).RegressionLine", "{ (10, 30), 180 }" },
        { "wall.MainVerticalLine(1)", "{ (20, 20), 90 }" },
        { "top.MainHorizontalLine(0.5)", "{ (10, 24), 0 }" },
        { "top.MainVerticalLine(1.5)", "Undefined" },
        { "ClosestSegment(wall, dot)", "(20, 20) - (23, 20)" },
        { "QuickClosestSegment(wall, Part(dot.ExtremePixel(135), dot.ExtremePixel(-135)))", "(21, 20) - (22, 20)" },
        { "nothing.StrokeWidth", "-1.000" },
        { "nothing.DipDepth(90)", "error" },
    });
}

TEST(ShapeFunctions, FindPixels)
{
    // Where two pixels compete, a direction settles it: from (14, 21) the left side of the dent is
    // nearer, but the sector from -45 to 45 faces right and finds (18, 21). Likewise the right
    // side is the one that runs upwards. A ray that starts in ink must leave it before it can
    // enter, so from (10, 27) it crosses the hole and enters at x = 13. RayExit accepts a Line
    // that starts off the ink, but from a white Point it is undefined. Huge steps along a closed
    // contour come back to where they began.
    ExpectOfTower({
        { "top.StartPixel.Behind(2)", "(10, 22)" },
        { "top.StartPixel.Ahead(2147483647).Behind(2147483647)", "(10, 20)" },
        { "top.PixelAt(1)", "(20, 20)" },
        { "Segment(top.StartPoint, top.EndPoint)", "(10, 20) - (20, 20)" },
        { "top.PixelAt(1.01)", "error" },
        { "NearestPixel(Point(17, 10), top)", "(18, 20)" },
        { "top.NearestPixel(Point(14, 21), -45, 45)", "(18, 21)" },
        { "top.NearestPixelRunning(Point(14, 22), -90)", "(18, 22)" },
        { "top.RayHit(Point(15, 0), 90)", "(15, 24)" },
        { "top.ExtremePixel(90, body.Rect.RightHalf)", "(15, 24)" },
        { "cell.ExtremePixel(-45)", "(24, 20)" },
        { "copy.ExtremePixel(body.Rect, -45)", "(20, 20)" },
        { "none.ExtremePixel(0)", "Undefined" },
        { "copy.NearestPixel(Point(17, 26))", "(17, 24)" },
        { "cell.RayEntry(Line(Point(0, 27), 0))", "(10, 27)" },
        { "cell.RayEntry(Line(Point(10, 27), 0))", "(13, 27)" },
        { "cell.RayEntry(Line(Point(0, 27), 120))", "Undefined" },
        { "copy.RayExit(Line(Point(17, 0), 90))", "(17, 25)" },
        { "copy.RayExit(Line(Point(17, 0), 90)).Contour.IsOutline", "false" },
        { "cell.RayExit(Point(10, 20), 45)", "(12, 23)" },
        { "cell.RayExit(Point(15, 20), 90)", "Undefined" },
        { "cell.RayExit(UndefinedPoint, 90)", "error" },
        { "cell.NearestExit(Point(14, 29), 80, 170)", "(14, 30)" },
        { "cell.NearestExit(Point(14, 29), 2147483647, 2147483647).IsDefined", "true" },
        { "top.NearestPixelRunning(Point(14, 22), -2147483647 - 1)", "(18, 22)" },
        { "cell.ColourChanges(Line(Point(9, 27), 0))", "6" },
        { "body.Crossings(Line(Point(0, 22), 0))", "4" },
        { "cell.Normal(wall.PixelAt(0.3))", "180" },
        { "cell.Normal(top.PixelAt(0.5))", "90" },
    });
}

TEST(ShapeFunctions, MeasureAndEditImages)
{
    // The picture holds 92 black pixels in 15 * 11 = 165, which gives the density. Shear moves
    // rows left by y times the tangent: at 45 degrees (10, 30) goes to -20 and (24, 20) to 4.
    // After ShearColumns it moves columns down by x instead, so (20, 30) lands at y = 50. Slant
    // adds up without folding, hence 127 + 127 = 254, and 90 degrees is refused because its
    // tangent has no bound. Halves include the middle column, so erasing the left one leaves ink
    // from x = 16.
    ExpectOfTower({
        { "cell.Width + copy.Height + cell.LineHeight", "37.000" },
        { "none.Width", "error" },
        { "cell.IsBlack(Point(10, 20)) && !copy.IsBlack(Point(9, 20)) && !none.IsBlack(Point(0, 0))", "true" },
        { "cell.Density", "0.557" },
        { "cell.BlackPixels(body.Rect)", "88" },
        { "cell.MeanX(dot.PixelRect)", "23.500" },
        { "Round(copy.MeanY(body.Rect.TopHalf) / 1px)", "23" },
        { "cell.MeanY(Rect(Point(14, 20), Point(16, 23)))", "22.000" },
        { "cell.MeanY(Rect(Point(0, 0)))", "error" },
        { "cell.StrokeWidth(wall.PixelAt(0.2))", "3.000" },
        { "cell.StrokeWidth(Rect(Point(0, 0)))", "0.000" },
        { "none.Fill(Rect(Point(0, 0), Point(2, 29))); Round(none.StrokeWidth(none.Rect) / 1px)", "3" },
        { "copy.HasOnlySpecks(body.Rect)", "false" },
        { "copy.Erase(body); copy.HasOnlySpecks(body.Rect)", "true" },
        { "copy.Fill(body); copy.AllContours.Count", "2" },
        { "copy.Erase(body.Rect.LeftHalf); Intersection(cell, copy)", "(16, 20) - (24, 30)" },
        { "copy.Draw(Segment(Point(20, 20), Point(30, 20)), 1px); copy.Outlines.Count", "1" },
        { "copy.Cut(Line(Point(0, 22), 0), 90, 0px); copy", "(10, 20) - (24, 22)" },
        { "copy.Shear(45deg); copy", "(-20, 20) - (4, 30)" },
        { "copy.ShearColumns; copy.Shear(45deg); copy", "(10, 30) - (24, 50)" },
        { "copy.Shear(45deg); copy.Sheared(Point(10, 20))", "(-10, 20)" },
        { "copy.Shear(20deg); copy.Unshear; Difference(cell, copy).IsEmpty", "true" },
        { "copy.Shear(2147483647); copy.Shear(2147483647); copy.Slant", "254" },
        { "copy.Shear(90deg); 0", "error" },
        { "copy.Fill(Rect(Point(30000, 0))); 0", "error" },
        { "cell.Erase(dot); 0", "error" },
    });
}

TEST(ShapeFunctions, FindSticksAndArcs)
{
    const std::string stem = "{ A:90, L:40.0, W:5.2, MW:6.0, X:12.0, Y:30.0 }";
    const std::string names = R"(
        let params = StickParams(Point(12, 20), 90);
        let stem = cell.VerticalStickThrough(Point(12, 20));
        let bar = cell.HorizontalStickThrough(Point(30, 30));
        let side = Part(cell.RayEntry(Line(Point(20, 0), 90)), cell.RayEntry(Line(Point(40, 0), 90)));
        let arc = cell.Arc(side);
    )";
    // Lengths run between pixel centres, so a bar drawn 41 long and 5 thick measures 40 and 4. The
    // "From" functions need a point at the end of the stick: (12, 10) works, while (12, 30) is in
    // the middle and gives Undefined, as SetMustEndAtPoint does for (12, 20). TeeScore depends on
    // order, with the stem first and the bar that ends on it second. An undefined arc reports a
    // length of -1, yet measuring its side is an error.
    ExpectOf(
        CellOfShapes(CDrawnBar{ 12, 30, 90, 41, 5 }, CDrawnBar{ 30, 30, 0, 31, 3 }), names,
        {
            { "stem", stem },
            { "cell.VerticalStickFrom(Point(12, 10))", stem },
            { "cell.VerticalStickFrom(Point(12, 30))", "Undefined" },
            { "cell.HorizontalStickFrom(Point(45, 30)).Length", "35.000" },
            { "cell.StickThrough(Point(12, 20), 90).Thickness", "4.000" },
            { "cell.StickThrough(Point(12, 30), 84, 10deg).Direction", "90" },
            { "cell.StickOfThickness(Point(12, 20), 90, 0deg, 3px).Thickness", "3.000" },
            { "cell.DenseStick(Point(30, 30), 0, 0deg).MaxWidth", "4.000" },
            { "cell.VerticalStickThrough(Point(30, 30)).Image.IsEmpty", "true" },
            { "cell.VerticalStickThrough(UndefinedPoint)", "error" },
            { "cell.StickThrough(Point(12, 20), 2147483647, 10deg)", "error" },
            { "UndefinedStick.Width", "error" },
            { "cell.Stick(params)", stem },
            { "params.SetLength(30px); cell.Stick(params).Length", "30.000" },
            { "params.SetMustEndAtPoint(true); cell.Stick(params).IsUndefined", "true" },
            { "params.SetThickness(7px); cell.Stick(params).IsDefined", "true" },
            { "params.SetThickness(7px); params.SetStrictDensity(true); cell.Stick(params)", "Undefined" },
            { "params.SetCrossRatio(-1); cell.Stick(params)", "Undefined" },
            { "params.SetLength(100000px); cell.Stick(params)", "error" },
            { "TeeScore(stem, bar)", "1.000" },
            { "TeeScore(bar, stem) + CrossScore(stem, bar) + CornerScore(stem, bar)", "0.000" },
            { "OverlapScore(stem, stem) + OverlapScore(stem, bar) + ApartScore(stem, bar)", "1.000" },
            { "let slanted = cell.Copy; slanted.Shear(45deg); slanted.ShearStickImage(stem); stem.Image.Slant", "45" },
            { "arc.IsDefined && arc.IsMeasured", "true" },
            { "arc.MaxWidth", "2.000" },
            { "arc.ShortSide", "(20, 29) - (40, 29)" },
            { "arc.EndPixel", "(40, 29)" },
            { "arc.ShortRadius", "-1.000" },
            { "cell.Arc(side, cell.Outlines.Largest.Holes).IsUndefined", "true" },
            { "UndefinedArc.Length", "-1.000" },
            { "UndefinedArc.LongSide.Length", "error" },
        });
}

// Gives the distances 300 and 200 to the graphemes 1 and 2, and knows no other.
class CTwoPatterns final : public ICellClassifiers {
public:
    // Mutable because CompleteAnswer is const and still has to count its calls.
    mutable int runs = 0;

    void CompleteAnswer(CRecVariant& variant, VariantFlag classifier) const override
    {
        // Counted before the early return, so a question about an unknown grapheme is counted too.
        ++runs;
        if (variant.grid > 2)
            return;
        // The flag marks the variant as answered. Without it the distance below could not be told
        // from a variant that was never filled in.
        variant.flags |= classifier;
        variant.omnifont = { .confidence = 50, .distance = static_cast<int16_t>(400 - 100 * variant.grid) };
    }
    // Only this classifier is on offer, so the contour and raster comparisons in the script come
    // out as 0.
    bool HasClassifier(VariantFlag classifier) const override { return classifier == VariantFlag::Omnifont; }
    // A result other than 0 would show in the raster feature if this were consulted, since the
    // test expects 0 there.
    int CompareRasterAnswers(const CRecVariant&, const CRecVariant&) const override { return 1; }
    // Looks at the first grapheme only, so swapping a pair changes 14 into 30.
    std::optional<int> GetOmnifontPairScore(GridId first, GridId) const override { return first == 1 ? 14 : 30; }
    std::optional<int> CompareByRasterPatterns(CRecVariant&, CRecVariant&) const override { return std::nullopt; }
};

TEST(ShapeFunctions, AskEachClassifierOnceAndLeaveResultsForTheCaller)
{
    // The order of the Append calls is the order of the values checked below. SetProbability("o",
    // 0.25) does not add "o" to the names, so the condition at the end holds and the result is
    // 0.25, not 0.0.
    const auto assembly = Compile(R"(module Test;
        void main(CalligraphContext cell, FeatureVector pair, ResultFeatureVector features, FirstLevelDecision decision) {
            features.Append(pair.OmnifontComparison);
            features.Append(pair.ContourComparison);
            features.Append(pair.RasterComparison);
            features.Append(pair.OmnifontPairScore);
            features.Append(cell.OmnifontQuality(pair.SecondVariant));
            features.Append(cell.IsBold && !cell.IsNormal);
            features.Append(-1deg);
            features.Append(UndefinedDirection);
            features.AppendUndefined;
            cell.MarkSelected;
            decision.SetProbability("o", 0.25);
            decision.AddName("round");
            cell.SetResultValue(decision.HasName("round") && !decision.HasName("o") ? decision.Probability("o") : 0.0);
        })");
    const CTwoPatterns classifiers;
    CCalligraphAnalyzerContext context(Tower(), u"Bold", &classifiers);
    CRecVariant first(1);
    CRecVariant second(2);
    CDiffFeaturesVector features(first, second, context);
    CStructFirstLevelDecision decision;
    // features is passed twice, once as the pair the script reads and once as the vector it
    // appends to. The signature has to list the same types, in the same order, as the parameters
    // of main.
    CallProcedure<void(CalligraphContext, FeatureVector, ResultFeatureVector, FirstLevelDecision)>(
        *assembly->GetModule(0), CModule::MainProcedure, context, features, features, decision);

    // Fixed-point values hold 1024 for 1.0: the pair score 14 and the confidence 50 appear shifted
    // left by 10, and the true from the boldness test is 1024. AppendUndefined still takes a place
    // of its own, so later features would keep their positions.
    EXPECT_THAT(features.GetFeatures(), testing::ElementsAre(512 << 8, 0, 0, 14 << 10, 50 << 10, 1024, -2912, -33554432,
                                                             CDiffFeaturesVector::UndefinedFeature));
    // One run for each variant. The second is needed by both OmnifontComparison and
    // OmnifontQuality, so a third run would mean that its stored answer was not reused.
    EXPECT_EQ(classifiers.runs, 2);
    EXPECT_THAT(context.GetProperties(), testing::ElementsAre(testing::FieldsAre(u"Selected", u"True")));
    // 0.25 * 1024 = 256.
    EXPECT_EQ(context.GetResultValue().Raw(), 256);

    // The classifier leaves grapheme 3 without an answer, and a comparison with such a variant
    // favours neither side.
    CRecVariant unknown(3);
    EXPECT_EQ(context.CompareByOmnifont(first, unknown).Raw(), 0);
    EXPECT_EQ(context.GetOmnifontPairScore(second, first), 30);
}

// Every function must answer, or refuse with a script error, whatever it is given.
TEST(ShapeFunctions, SurviveExtremeEmptyAndForeignOperands)
{
    // far keeps its ink close to the limits of signed 16-bit coordinates, so that arithmetic on
    // its positions has little room before it overflows. It begins as a copy of the empty image
    // because cell itself cannot be drawn on.
    const std::string names = TowerNames + R"(
        let far = none.Copy;
        far.Draw(Segment(Point(32700, -32760), Point(32764, -32700)), 1px);
        far.Fill(Rect(Point(32700, -32700)));
        let thread = far.Outlines.Largest;
        let speck = far.Outlines.Leftmost;
        let params = StickParams(Point(-32767, 32767), 30);
        params.SetThickness(32766px);
        params.SetExtentRatio(-2097151);
    )";
    // Keys must match what GetTypeName returns. A library function with an operand type that has
    // no row here makes at() throw outside the EXPECT_NO_THROW below and ends the test, so a new
    // operand type needs its own row. Rows mix ordinary values with extreme, empty and undefined
    // ones.
    const std::map<std::string_view, std::vector<std::string>> operands = {
        { "Boolean", { "true", "false" } },
        { "Integer", { "0", "2147483647", "-2147483647 - 1" } },
        { "Number", { "0.0", "0.5", "2097151.999", "-2097151.999" } },
        { "Length", { "0px", "2px", "-1px", "2097151.999px", "-2097151.999px" } },
        { "Angle", { "0deg", "89deg", "-90deg", "180deg" } },
        { "Direction", { "Direction(90deg)", "Direction(180deg)", "Direction(-44deg)", "UndefinedDirection" } },
        { "Point", { "Point(11, 22)", "Point(32700, -32760)", "Point(-32767, 32767)", "UndefinedPoint" } },
        { "Line", { "wall.RegressionLine", "Line(Point(32767, -32767), 179)", "UndefinedLine" } },
        { "Segment", { "body.Diameter", "thread.Diameter", "UndefinedSegment" } },
        { "Rect", { "body.Rect", "none.Rect", "far.Rect", "Rect(Point(-32767, -32767), Point(32767, 32767))" } },
        { "ContourPixel", { "top.StartPixel", "thread.ExtremePixel(0)", "speck.ExtremePixel(0)", "UndefinedPixel" } },
        { "ContourPart", { "top", "nothing", "thread", "speck", "dot.Holes", "UndefinedArc.LongSide" } },
        { "SingleContourPart",
          { "top", "nothing", "UndefinedArc.LongSide",
            "Part(thread.ExtremePixel(0).Behind(5), thread.ExtremePixel(0).Ahead(5))" } },
        { "ConnectedContour", { "body", "body.Holes.Largest", "thread", "speck", "UndefinedContour" } },
        { "MultipleContourParts", { "top.Complement", "far.AllContours", "dot.Holes" } },
        { "CalligraphContext", { "cell" } },
        { "RecognizerImage", { "copy", "none", "far", "RecognizerImage(cell)", "UndefinedArc.Image" } },
        { "Arc", { "cell.Arc(top)", "cell.Arc(wall, far.AllContours)", "UndefinedArc" } },
        { "Stick", { "cell.VerticalStickThrough(Point(19, 22))", "far.Stick(params)", "UndefinedStick" } },
        { "StickExtractionParams", { "params", "StickParams(Point(32730, -32730), 45)" } },
    };
    const CRecognizerImage tower = Tower();
    // The shared names must evaluate cleanly before the loop means anything. If they failed, each
    // call would stop at "error" before reaching its function, and the loop would still pass,
    // because it does not look at the returned text.
    ASSERT_EQ(Evaluate(WithPoints(names + "0"), tower), "0");

    // Left at its default seed, so the calls are the same on each run and a failure can be
    // repeated.
    std::minstd_rand random;
    for (const CFunctionGroup group :
         { GetContourPixelFunctions(), GetContourPartFunctions(), GetContourMeasureFunctions(), GetImageFunctions(),
           GetStickFunctions(), GetArcFunctions() }) {
        for (const CFunction& function : group) {
            // The number of calls grows with the number of operands: a function of three gets 12,
            // and one without operands gets none.
            for (size_t round = 0; round < 4 * function.operands.size(); ++round) {
                std::string call;
                for (const Type type : function.operands) {
                    const std::vector<std::string>& choice = operands.at(GetTypeName(type));
                    call += (call.empty() ? "" : ", ") + choice[random() % choice.size()];
                }
                // A Statement gives no value, so the script ends in 0 to have something to
                // evaluate.
                call = std::string(function.name) + '(' + call + (function.result == TypeOf<Statement> ? "); 0" : ")");
                // An "error" answer is accepted here; only an exception that escapes from Evaluate
                // fails, and then the generated call is printed.
                EXPECT_NO_THROW(Evaluate(WithPoints(names + call), tower)) << call;
            }
        }
    }
}

} // namespace
} // namespace Kestrel::Qel

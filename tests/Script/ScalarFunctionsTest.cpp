/*
 * Checks what scripts compute with plain values, angles, strings, comparisons and counts of ink. A
 * case pairs a script with the text it must evaluate to, and an operation the language refuses
 * shows up as the text "error". ExpectValues runs the tables, with a drawn picture added where the
 * script reads cell. Some scripts pack several answers into one number as decimal digits, so the
 * wrong digit tells which call went astray.
 */
#include "Images/Cell/CellProbes.h"
#include "Images/Strokes/ImageArc.h"
#include "Support/Images/Shapes.h"
#include "Support/Script/Evaluate.h"

#include <gtest/gtest.h>

namespace Kestrel::Qel {

namespace {

// Written as a subtraction because 2147483648 alone is past the 32-bit range. The parentheses also
// serve as the argument list in "Abs" + Lowest.
const std::string Lowest = "(-2147483647 - 1)";

TEST(ScriptIntegers, CalculateAndWrap)
{
    // Overflow wraps at 32 bits: 65536 * 65537 is 2^32 + 65536, which leaves 65536. The lowest
    // integer has no positive counterpart, so Abs returns it unchanged. Round sends halves
    // upwards, hence -1.5 gives -1.
    ExpectValues({
        { "2 + 3 * 4 - -1", "15" },
        { "254 + 255 + 300", "809" },
        { "2147483647 + 1", "-2147483648" },
        { "65536 * 65537", "65536" },
        { "Abs(-7)", "7" },
        { "Abs" + Lowest, "-2147483648" },
        { "Min(4, 2) + 10 * Min(5, 6, 3) + 100 * Min(9, 8, 7, 1)", "132" },
        { "Max(4, 2) + 10 * Max(5, 6, 3) + 100 * Max(1, 8, 7, 9)", "964" },
        { "Round(1.5)", "2" },
        { "Round(-1.5)", "-1" },
        { "Round(-0.5)", "0" },
    });
}

TEST(ScriptNumbers, AreFixedPoint)
{
    // Numbers are 32-bit counts of 1/1024. 0.7 is held as 716 of them, so 0.7 * 1024 is 716, not
    // 716.8. 3000000.0 is past the limit of 2097152 and wraps to -1194304, which divided by 1024
    // prints as -1166.312. 4194304 * 1024 is exactly 2^32 and wraps to zero, so dividing by it is
    // an error. The largest count prints as +inf.
    ExpectValues({
        { "0.7 * 1024", "716.000" },
        { "NumberConstant == 0.45", "true" },
        { "3000000.0 / 1024", "-1166.312" },
        { "1 + 0.5 - Abs(-2.25)", "-0.750" },
        { "3 * 0.5 + 0.5 * 0.5", "1.750" },
        { "-0.001 * 0.5", "-0.001" },
        { "-1 / 3 * 1024", "-341.000" },
        { "1 / 4.0 + 3.0 / 2 + 1.0 / 0.5", "3.750" },
        { "90deg / 45deg", "2.000" },
        { "5px / 2px", "2.500" },
        { "Min(1, 0.5, 2) + Max(0.25, 0.125)", "0.750" },
        { "Sine(30) + Cosine(180)", "-0.500" },
        { "Sine(390)", "0.500" },
        { "2097151.9995", "+inf" },
        { "7 / 0", "error" },
        { "1.0 / 0.0", "error" },
        { "3.0 / 4194304", "error" },
        { Lowest + " / -1", "0.000" },
    });
}

TEST(ScriptLengths, Calculate)
{
    ExpectValues({
        { "1.5px + 2px - Abs(-1px)", "2.500" },
        { "2 * 3px * 2 * 0.25 / 2", "1.500" },
        { "0.5 * Max(1px, 4px, 2px, 3px)", "2.000" },
        { "1 / 2px", "0.500" },
        { "1 / 0px", "error" },
    });
}

TEST(ScriptAngles, StayWithinHalfATurn)
{
    // Sums fold by whole turns without wrapping at 32 bits first: 2147483647 is 127 degrees past
    // whole turns, and 127 + 127 = 254 folds to -106, where a wrapped sum would give -2. Negating
    // 180deg does not fold, so -180 survives there. AngleBetween turns from its first argument to
    // its second, while AngleFrom turns from its argument to the receiver, hence 20 against -20.
    ExpectValues({
        { "170deg + 20", "-170" },
        { "-90deg - 90", "180" },
        { "-180deg", "-180" },
        { "Angle(2147483647) + 2147483647", "-106" },
        { "Direction(170) + 20deg", "-170" },
        { "10deg - Direction(30)", "-20" },
        { "Direction(0) - UndefinedDirection", "8" },
        { "3deg * 0.5", "2" },
        { "0.5 * -3deg", "-1" },
        { "30deg / 4", "8" },
        { "-30deg / 4", "-7" },
        { "UnitAngle / 0", "error" },
        { "AngleBetween(170, -170)", "20" },
        { "Direction(170).AngleFrom(-170)", "-20" },
        { "AngleBetween(" + Lowest + ", 2147483647)", "-105" },
        { "AngleBetween(UndefinedDirection, 0)", "error" },
    });
}

TEST(ScriptAngles, FollowSticksAndEdges)
{
    const std::string sticks = "let box = cell.Rect; let bar = cell.HorizontalStickThrough(box.At(0.8, 0.5));"
                               "let left = cell.RayEntry(Line(box.At(0, 0.2), 0));"
                               "let stem = cell.VerticalStickThrough(left);";
    // The y axis points down, so 90 is downwards. On the left edge of the stem the normal, 0,
    // points into the ink, and the tangent, -90, runs up the picture.
    ExpectValues(
        { { sticks + "Point(stem.X, stem.Y)", "(12, 30)" },
          { sticks + "stem.Direction - bar.Direction", "90" },
          { sticks + "Relation(stem, bar) == SecondEndsOnFirst && Relation(bar, stem) == FirstEndsOnSecond", "true" },
          { sticks + "cell.Normal(left)", "0" },
          { sticks + "cell.Copy.Tangent(left)", "-90" },
          { "UndefinedStick.X", "error" } },
        CellOfShapes(CDrawnBar{ 12, 30, 90, 41, 5 }, CDrawnBar{ 30, 30, 0, 31, 3 }));
}

TEST(ScriptAngles, FollowBothSidesOfAnArc)
{
    const CRecognizerImage ring = CellOfShapes(CDrawnRing{ 30, 30, 15, 21 });
    const CImageArc arc(ring, { GetExtremeContourPixel(ring, -90), GetExtremeContourPixel(ring, 90) });
    const std::pair<std::string, CImageArc::CCourse> courses[] = { { "", arc.mean },
                                                                   { "Short", arc.shortSide },
                                                                   { "Long", arc.longSide } };
    for (const auto& [side, course] : courses) {
        // The side is glued to the property name, so "Short" asks for ShortTurn and the empty side
        // for plain Turn. Expected numbers come from CImageArc itself, which makes this a check of
        // which course each name reads.
        const std::string of = "cell.Arc(Part(cell.ExtremePixel(-90), cell.ExtremePixel(90)))." + side;
        ExpectValues({ { of + "Turn", std::to_string(course.turn) },
                       { of + "StartDirection", std::to_string(course.firstDirection) },
                       { of + "EndDirection", std::to_string(course.secondDirection) } },
                     ring);
    }
}

TEST(ScriptComparisons, TellEveryOrderApart)
{
    for (const std::string unit : { "", ".0", "px", "deg" }) {
        const auto compare = [&](const char* sign) {
            std::string outcomes;
            // Lefts 1, 2 and 3 stand below, at and above the right side, and only the first letter
            // of "true" or "false" is kept, so "<" yields "tff".
            for (const char* left : { "1", "2", "3" })
                outcomes += Evaluate(left + unit + sign + "2" + unit)[0];
            return outcomes;
        };
        EXPECT_EQ(compare("<") + compare("<=") + compare(">") + compare(">=") + compare("==") + compare("!="), "tff"
                                                                                                               "ttf"
                                                                                                               "fft"
                                                                                                               "ftt"
                                                                                                               "ftf"
                                                                                                               "tft")
            << unit;
    }
    // Order between angles follows the turn, not the plain number: -180deg lies 10 degrees beyond
    // 170deg and is therefore greater. 10 is between 350 and 20 because the range passes through
    // 0.
    ExpectValues({
        { "190deg < -170deg || 190deg == -170deg", "false" },
        { "-180deg > 170deg", "true" },
        { "UndefinedDirection == UndefinedDirection", "true" },
        { "IsBetween(10, 350, 20) && !IsBetween(30, 350, 20)", "true" },
        { "IsBetween(0, UndefinedDirection, 20)", "false" },
        { R"("Bo" + "ld" == "Bold" && !("Bold" == "bold"))", "true" },
        { R"("é\"" + "")", "é\"" },
    });
}

TEST(ScriptIntegers, CountWhatIsOnAPicture)
{
    // clang-format off
    const CRecognizerImage cell(CreateMetricImageAtOrigin(Picture({ "##..##....",
                                                                    "##..##....",
                                                                    "##..##....",
                                                                    "########..",
                                                                    "#...#.##..",
                                                                    "#...####..",
                                                                    "########.#" }), 7, 5));
    // clang-format on
    const std::string shapes = "let image = cell.Copy; let box = image.Rect; let body = cell.Outlines.Largest;"
                               "let top = Part(body.NearestPixel(box.TopLeft), body.NearestPixel(box.TopRight));";
    // The picture has 38 black pixels, 20 of them in the upper four rows, so the middle row
    // belongs to TopHalf. Area counts holes as filled: 37 pixels of ink plus holes of 6 and 1 make
    // 44. A limit of 1px drops the lone dot and the one-pixel hole.
    ExpectValues({ { shapes + "cell.BlackPixels(box.TopHalf) * 100 + image.BlackPixels(box)", "2038" },
                   { shapes + "cell.ContourCount(0px) * 10 + image.ContourCount(1px)", "21" },
                   { shapes + "body.HoleCount * 10 + body.HoleCount(1px)", "21" },
                   { shapes + "body.Area", "44" },
                   { shapes + "cell.AllContours.Count", "4" },
                   { shapes + "body.Crossings(Line(box.At(0, 0.2), 180))", "4" },
                   { shapes + "body.Crossings(Line(box.TopLeft, 45))", "error" },
                   { shapes + "cell.ColourChanges(Line(box.TopLeft, 0))", "3" },
                   { shapes + "top.NotchCountCCW(90, 1px) * 10 + top.NotchCountCW(90, 1px)", "10" },
                   { shapes + "cell.MetricHeight * 10 + Difference(cell, cell).MetricHeight", "55" },
                   { shapes + "image.BaseLine", "7" },
                   { "UndefinedContour.HoleCount", "error" },
                   { "decision.AddName(\"a\"); decision.NameCount", "1" } },
                 cell);
}

TEST(ScriptVerdicts, SettleADecisionOnce)
{
    // An undecided verdict can still be approved, but a rejected one refuses a later approval.
    // result and decision reach the same verdict.
    ExpectValues({
        { "Approve(decision)", "false" },
        { "KeepUndecided(decision); decision", "Don't know" },
        { "KeepUndecided(decision); Approve(decision); decision", "Approved" },
        { "Reject(result); decision", "Rejected" },
        { "Reject(result); Approve(decision)", "error" },
    });
}

} // namespace

} // namespace Kestrel::Qel

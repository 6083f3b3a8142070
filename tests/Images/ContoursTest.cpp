/*
 * Checks the tracing of black and white pictures into nested contours and the measures and
 * features taken from them. Small pictures are compared with contours written out as text, and
 * random ones are rebuilt from their contours, which tests steps, nesting and offsets together.
 * Contours run along pixel corners, while their lengths and indexes count the black pixels beside
 * them. The last tests cover letter features and the contours that a recognizer cell hands out.
 */
#include "Images/Cell/RecognizerImage.h"
#include "Images/Contours/CellContours.h"
#include "Support/Images/Picture.h"

#include <gmock/gmock.h>

#include <random>

namespace Kestrel {
namespace {

using testing::ElementsAre;

// "x,y:RDLU" for a contour, with its children in brackets.
std::string Describe(CSiblingContours contours)
{
    std::string text;
    for (const CContour& contour : contours) {
        text += (text.empty() ? "" : " ") + std::to_string(contour.GetStart().x) + ','
                + std::to_string(contour.GetStart().y) + ':';
        // The letters follow the numeric order of Step, so a change to that enumeration has to be
        // made here too.
        for (const Step step : contour.GetSteps())
            text += "RDLU"[static_cast<int>(step)];
        if (!contour.GetDescendants().empty())
            text += '[' + Describe(contour.GetChildren()) + ']';
    }
    return text;
}

CRLEImage Noise(int width, int height, unsigned seed)
{
    // The seed also sets the density, from 30 percent ink at remainder 0 to 80 percent at
    // remainder 5.
    std::mt19937 random(seed);
    return PictureWhere(width, height, [&](int, int) { return random() % 10 < 3 + seed % 6; });
}

const std::initializer_list<const char*> DotInRing = { "#####", "#...#", "#.#.#", "#...#", "#####" };

TEST(Contours, StartAtTheirLastLowestEdgeAndKeepBlackOnTheRight)
{
    // Starts are corners, so the pixel (1, 0) starts at (2, 1), its lower right one. Black pixels
    // that touch at a corner share one contour, which passes that corner twice, whereas white
    // pixels that touch so are two holes. Siblings are ordered by the row of their start and then
    // by its column, which puts 3,1 and 5,1 before 1,2.
    const std::pair<CRLEImage, std::string> cases[] = {
        { Picture({ "..", ".." }), "" },
        { Picture({ ".#" }), "2,1:LURD" },
        { Picture({ "#.", ".#" }), "2,2:LULURDRD" },
        { Picture({ ".#", "#." }), "1,2:LURURDLD" },
        { Picture({ "###", "#.#", "###" }), "3,3:LLLUUURRRDDD[1,2:RULD]" },
        { Picture({ "####", "#.##", "##.#", "####" }), "4,4:LLLLUUUURRRRDDDD[1,2:RULD 2,3:RULD]" },
        { Picture({ "#.#.#", "#...." }), "3,1:LURD 5,1:LURD 1,2:LUURDD" },
    };
    for (const auto& [picture, expected] : cases)
        EXPECT_EQ(Describe(CContourImage(picture).GetTopLevelContours()), expected);
}

TEST(Contours, FillBackToTheirPictureAndNestAsTheyEncloseEachOther)
{
    for (unsigned seed = 0; seed < 60; ++seed) {
        // Halving the even seeds takes Noise through all six densities; used as they are, they
        // would give just the remainders 0, 2 and 4.
        const CRLEImage picture = seed % 2 == 0 ? Noise(17, 13, seed / 2) : RandomPicture(40, 30, seed);
        const CContourImage image(picture, -5, 7);
        // A pixel is black when an odd number of contours enclose it: one for plain ink, two in a
        // hole, three for a dot in that hole. The shift by (-5, 7) has to match the offset given
        // to the image.
        const CRLEImage filled = PictureWhere(picture.Width(), picture.Height(), [&](int x, int y) {
            const auto encloses = [&](const CContour& contour) { return contour.ContainsPixel({ x - 5, y + 7 }); };
            return std::ranges::count_if(image.GetContours(), encloses) % 2 == 1;
        });
        ASSERT_EQ(filled, picture) << seed;
        EXPECT_EQ(image.GetBlackArea(), picture.GetTotalBlackPixelCount());

        for (const CContour& inner : image.GetContours()) {
            // The pixel above the first step is the last of what the contour encloses.
            const CImagePoint inside = inner.GetStart() + CImageVector{ inner.IsHole() ? 0 : -1, -1 };
            for (const CContour& outer : image.GetContours()) {
                if (&outer != &inner) {
                    ASSERT_EQ(outer.IsAncestorOf(inner), outer.ContainsPixel(inside)) << seed;
                }
            }
            EXPECT_EQ(inner.IsHole(), inner.GetParent() && !inner.GetParent()->IsHole());
        }
    }
}

TEST(Contours, AreFoundFromEverySideOfAPixelThatFacesWhite)
{
    const CRLEImage picture = Noise(15, 12, 2);
    const std::vector<std::string> rows = RowsOf(picture);
    // Takes image coordinates, whose rows start at -4. The test of the rectangle must come first,
    // since the loops below step outside the picture and rows has no such entries.
    const auto isBlack = [&](CImagePoint p) {
        return picture.Rect().Contains(CPoint{ p.x, p.y + 4 }) && rows[p.y + 4][p.x] == '#';
    };
    const CContourImage image(picture, 0, -4);
    for (int y = -5; y <= picture.Height(); ++y) {
        for (int x = -1; x <= picture.Width(); ++x) {
            for (const Step side : { Step::Right, Step::Down, Step::Left, Step::Up }) {
                const CImagePoint pixel(x, y);
                const auto found = image.FindContourPixel(pixel, side);
                // Pixels beyond the border count as white, so ink at the edge of the picture has a
                // contour on its outer side too.
                ASSERT_EQ(found.has_value(), isBlack(pixel) && !isBlack(pixel + GetStepVector(side)));
                EXPECT_TRUE(!found || found->contour->GetPixels()[found->index] == pixel);
            }
        }
    }
}

TEST(Contours, MeasureThroughTheirBoundaryPixels)
{
    const CContourImage stroke(Picture({ "###" }));
    const CContour& outline = stroke.GetContours()[0];
    EXPECT_THAT(outline.GetPixels(),
                ElementsAre(CImagePoint(2, 0), CImagePoint(1, 0), CImagePoint(0, 0), CImagePoint(1, 0)));
    EXPECT_EQ(outline.GetLength(), 4);
    // Arcs wrap round: from index 3 over 0 to 1 is two steps.
    EXPECT_EQ(outline.GetArcLength(3, 1), 2);
    EXPECT_EQ(outline.GetFarthestPixels(), (CImageSegment{ { 0, 0 }, { 2, 0 } }));

    const CContourImage ring(Picture(DotInRing));
    const CContour& outer = ring.GetContours()[0];
    EXPECT_EQ(outer.GetPixelRect(), CImageRect(0, 0, 4, 4));
    // A hole is measured through the black pixels around it, so in a ring one pixel thick it has
    // the same rectangle as the outer contour.
    EXPECT_EQ(ring.GetContours()[1].GetPixelRect(), CImageRect(0, 0, 4, 4));
    EXPECT_EQ(outer.GetSubtreeArea(), 17);
    EXPECT_EQ(outer.GetSubtreeLength(), ring.GetTotalLength());
    EXPECT_TRUE(outer.HasChildLargerThan(CFixedNumber(2)));
    EXPECT_FALSE(outer.HasChildLargerThan(CFixedNumber(3)));
    // The two arcs complete each other and together give the full 5 by 5 square, with the hole
    // counted in.
    EXPECT_EQ(outer.GetArcArea(2, 10) + outer.GetArcArea(10, 2), CFixedNumber(25));
    EXPECT_EQ(ring.CountTurnsInRect({ 0, 0, 1, 1 }), 5);
}

TEST(Contours, TellTheWidthOfAStroke)
{
    for (const auto& [width, length] : { std::pair(1, 1), { 1, 3 }, { 4, 30 }, { 7, 7 } })
        EXPECT_EQ(CContourImage(PictureOfRects(width, length, { { 0, 0, width, length } })).GetStrokeWidth(),
                  CFixedNumber(width));
    EXPECT_EQ(CContourImage(CRLEImage::Blank(3, 3)).GetStrokeWidth(), CFixedNumber(0));
}

TEST(ContourFeatures, DescribeALetterWhereverItStands)
{
    const CRLEImage letterL = PictureOfRects(12, 16, { { 0, 0, 3, 16 }, { 0, 13, 12, 16 } });
    const CContourFeatures features = CalculateContourFeatures(CreateMetricImageAtOrigin(letterL, 16, 12));
    const auto part = [&](int first, int count) { return std::span(features).subspan(first, count); };

    EXPECT_THAT(part(6, 3), ElementsAre(22, 0, 5)) << "the right columns are open at the top";
    EXPECT_THAT(part(9, 3), ElementsAre(0, 21, 5)) << "the top rows are open on the right";
    // Half of the left-top quadrant is ink, in its first three columns. Its contour runs up, right and down.
    EXPECT_THAT(part(18, 14), ElementsAre(30, 20, 2, 10, 15, 5, 3, 6, 23, 0, 0, 0, 23, 6));
    // Blocks of 14 values start at 18, so the third starts at 18 + 2 * 14 = 46. It is blank like
    // the right-top quadrant, the one that the L leaves without ink.
    EXPECT_THAT(part(46, 14), testing::Each(0));

    EXPECT_EQ(GetContourFeatures(CRecognizerImage(CMetricImage(letterL, letterL.Rect().Shifted(301, 9), 16, 12))),
              features);
}

TEST(ContourFeatures, StayInRangeForAnyCell)
{
    for (unsigned seed = 0; seed < 100; ++seed) {
        const CRLEImage picture = Noise(1 + seed % 9, 1 + seed * 7 % 40, seed);
        // Sizes start at 1 by 1, so some of these pictures can come out without ink and are passed
        // over.
        if (picture.GetTotalBlackPixelCount() > 0) {
            EXPECT_THAT(CalculateContourFeatures(CreateMetricImageAtOrigin(picture, 5, 1 + seed % 20)),
                        testing::Each(testing::Le(30)));
        }
    }
}

TEST(CellContours, OutliveAnEditOfTheCellWhenHeld)
{
    CRecognizerImage cell(CreateMetricImageAtOrigin(Picture(DotInRing), 5, 5));
    const Vsk::CPtr<const CContourImage> before = GetContourImage(cell);
    // The edit leaves a cell with one contour, while the pointer taken before it still shows the
    // ring, its hole and the dot.
    cell.SetImage({ 0, 0, 1, 1 }, Picture({ "#" }));
    EXPECT_EQ(before->GetContours().size(), 3u);
    EXPECT_EQ(GetContourImage(cell)->GetContours().size(), 1u);
}

} // namespace
} // namespace Kestrel

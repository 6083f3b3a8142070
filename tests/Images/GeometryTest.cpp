/*
 * Pins down the arithmetic beneath the image code: fixed-point numbers, angles in degrees,
 * vectors, segments, rectangles and the search for a cheap path through a picture. Many expected
 * values are the exact results of integer rounding or of lookup tables and not the true
 * mathematical ones, so a more precise implementation would fail here as well.
 */
#include "Images/Geometry/CheapestPathFinder.h"
#include "Images/Geometry/ImageRect.h"
#include "Support/Images/Picture.h"

#include <gmock/gmock.h>

namespace Kestrel {
namespace {

using testing::ElementsAre;

// Builds a number from its internal units, of which 1024 make one.
CFixedNumber Raw(int value)
{
    return CFixedNumber::FromRaw(value);
}

TEST(FixedNumber, RoundsHalvesUpProductsDownAndQuotientsTowardZero)
{
    for (const auto& [raw, rounded] : { std::pair(1536, 2), { -1536, -1 }, { -512, 0 }, { 511, 0 }, { 512, 1 } })
        EXPECT_EQ(Raw(raw).Round(), rounded);
    // The exact product is -0.5 units, which goes down to -1 and not to zero.
    EXPECT_EQ(Raw(512) * Raw(-1), Raw(-1));
    // The product is 2^40 before it is scaled back by 1024, so it needs more than 32 bits on the
    // way.
    EXPECT_EQ(Raw(1 << 20) * Raw(1 << 20), Raw(1 << 30));
    EXPECT_EQ(CFixedNumber::Divide(Raw(-1024), Raw(3072)), Raw(-341));
    EXPECT_EQ(CFixedNumber::FromRatio(1, -3), Raw(-341));
    EXPECT_THROW(CFixedNumber::Divide(Raw(1), Raw(0)), Vsk::CInternalError);
}

TEST(Angles, WorkAcrossTheSeam)
{
    // Normal angles run from -179 to 180, so -180 becomes 180.
    for (const auto& [angle, normal] :
         { std::pair(180, 180), { -180, 180 }, { -179, -179 }, { 181, -179 }, { 900, 180 } })
        EXPECT_EQ(NormalizeAngle(angle), normal);
    EXPECT_EQ(GetAngleDifference(170, -170), 20);
    // Half of 361 is 180.5, which rounds up to 181 and then wraps to -179.
    EXPECT_EQ(MultiplyAngle(Raw(512), 361), -179);
    EXPECT_TRUE(IsAngleLess(350, 5));
    EXPECT_TRUE(IsAngleBetween(180, 170, -170));
    EXPECT_FALSE(IsAngleBetween(0, 170, -170));
    EXPECT_EQ(GetCosine(180), -1024);
}

TEST(Vectors, TakeLengthAndDirectionFromTheTables)
{
    // The lengths fit a table for coordinates below 64, with larger ones halved until they fit and
    // the result scaled back. So 101 becomes 50 and gives 100, and (300, 400) becomes (37, 50),
    // whose length 62 times 8 is 496. The angle -180 shows that this result is not normalised.
    const std::tuple<CImagePoint, int, int> cases[] = {
        { { 10, 0 }, 10, 0 },   { { 0, 10 }, 10, 90 },  { { -10, 0 }, 10, 180 },     { { 0, -10 }, 10, -90 },
        { { 63, 63 }, 89, 45 }, { { 101, 0 }, 100, 0 }, { { -200, -1 }, 200, -180 }, { { 300, 400 }, 496, 53 },
    };
    for (const auto& [head, length, angle] : cases) {
        EXPECT_EQ(GetSegmentLength({ head, {} }), length);
        EXPECT_EQ(GetVectorAngle(head, {}), angle) << "from the second point to the first";
    }
    // 1440 units are 1.406, slightly less than the root of two, which would be 1448.
    EXPECT_EQ(CImagePoint().GetDistance({ 1, 1 }), Raw(1440));
    EXPECT_EQ((CImageVector{ 3, -3 }).DivideByFixed(CFixedNumber(2)), (CImageVector{ 2, -1 }));
}

TEST(Segments, MeasureTheDistanceToPointsAndToEachOther)
{
    const CImageSegment base{ { 0, 0 }, { 10, 0 } };
    EXPECT_EQ(base.GetDistance({ 5, 5 }), CFixedNumber(5));
    // The point lies before the start of the segment, so the distance is taken to that end: 3
    // across and 4 down make 5.
    EXPECT_EQ(base.GetDistance({ -3, 4 }), CFixedNumber(5));
    EXPECT_EQ(CImageLine::FromSegment(base).GetSignedDistance({ 0, 10 }), CFixedNumber(10));
    EXPECT_EQ(CImageLine::FromSegment(base.OrientTowards(90)).GetSignedDistance({ 0, 10 }), CFixedNumber(-10));

    const std::pair<CImageSegment, int> cases[] = {
        { { { 2, -3 }, { 8, 3 } }, 0 },   // crossing
        { { { 5, 3 }, { 5, 10 } }, 3 },   // a T with a gap
        { { { 14, 3 }, { 14, 10 } }, 5 }, // corner to corner
        { { { 20, 5 }, { 30, 5 } }, 11 }, // parallel and apart
        { { { 8, 4 }, { 2, 4 } }, 4 },    // parallel and side by side
        { { { 10, 0 }, { 20, 0 } }, 0 },  // end to end
    };
    for (const auto& [other, distance] : cases) {
        EXPECT_EQ(GetSegmentsDistance(base, other), distance);
        EXPECT_EQ(GetSegmentsDistance(other, base), distance);
    }
    EXPECT_EQ(GetSegmentsDistance({ { 0, 0 }, { 0, 10 } }, { { 8, 20 }, { 8, 30 } }), 10);
    // A cross product of these sides is already in the tens of millions, and two such values
    // multiplied together no longer fit into 32 bits.
    EXPECT_EQ(GetSegmentsDistance({ { 0, 0 }, { 9000, 9000 } }, { { 0, 9000 }, { 9000, 0 } }), 0);
}

TEST(ImageRect, IncludesAllItsSides)
{
    EXPECT_EQ(CImageRect(0, 0, 0, 0).GetArea(), 1);
    // With an odd number of columns the middle one belongs to the half, so 0 to 2 gives 1 to 2.
    EXPECT_EQ(CImageRect(0, 0, 2, 0).GetRightHalf(), CImageRect(1, 0, 2, 0));
    EXPECT_EQ(CImageRect(0, 0, 3, 0).GetRightHalf(), CImageRect(2, 0, 3, 0));
    EXPECT_EQ(CImageRect::AroundPointSymmetric({ 10, 10 }, Raw(512), Raw(512)), CImageRect(10, 10, 11, 11));
    // The fractions are left, top, right and bottom: 8 * 0.25 = 2 for the top and 10 + 10 * 0.5 =
    // 15 for the right.
    EXPECT_EQ(CImageRect(10, 0, 20, 8).GetSubRect(Raw(0), Raw(256), Raw(512), Raw(1024)), CImageRect(10, 2, 15, 8));
    EXPECT_EQ((CImageSegment{ { 0, 0 }, { 3, -3 } }).GetMiddlePoint(), CImagePoint(2, -1));
    EXPECT_THROW(CImageRect::FromCorners({ 5, 0 }, { 4, 0 }), Vsk::CInternalError);
}

TEST(CheapestPath, GoesAroundInkOnlyWhileThatIsCheaperThanCuttingIt)
{
    const CRLEImage image = Picture({ "........", //
                                      "........", //
                                      "...##...", //
                                      "...##...", //
                                      "...##...", //
                                      "...##...", //
                                      "...##..." });
    const CCheapestPathRequest request{ { 1, 1, 7, 7 }, 4, 4, 4 };
    // The result has one column for each of the six rows from 1 to 6. With dear ink the path
    // swings out to column 2, beside the bar in columns 3 and 4; with dear distance it stays at 4
    // and cuts through.
    EXPECT_THAT(FindCheapestPath(image, request, { .distance = 1, .ink = 20 }), ElementsAre(4, 3, 2, 2, 4, 4));
    EXPECT_THAT(FindCheapestPath(image, request, { .distance = 20, .ink = 1 }), testing::Each(4));
    EXPECT_THAT(FindCheapestPath(image, { request.rect, 4, 2, 6 }, {}), testing::Each(2));
    EXPECT_THROW(FindCheapestPath(image, { request.rect, 4, 5, 3 }, {}), Vsk::CInternalError);
    EXPECT_THROW(FindCheapestPath(CRLEImage::Blank(8, 8), request, { .ink = -1 }), Vsk::CInternalError);
}

} // namespace
} // namespace Kestrel

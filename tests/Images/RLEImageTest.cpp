/*
 * Compares operations on run-length images with plain pixel loops over the same picture. The
 * fixture draws a random image from the test parameter and keeps its rows as text; At and CountIn
 * read that text, and the expected pictures are built from them, so the code under test does not
 * judge itself. The tests after the fixture's own use small hand-made pictures to pin down
 * rounding, limits on size, malformed rows and stroke thickness.
 */
#include "Images/Areas/ConnectedAreas.h"
#include "Images/Raster/RasterImage.h"
#include "Images/Rle/RLEMorphology.h"
#include "Images/Rle/StrokeThickness.h"
#include "Images/Statistics/EvenDistribution.h"
#include "Support/Failures.h"
#include "Support/Images/Picture.h"

#include <gmock/gmock.h>

namespace Kestrel {
namespace {

using testing::ElementsAre;

// Every operation on runs must agree with the obvious one on pixels.
class RLEImageAgainstPixels : public testing::TestWithParam<int> {
protected:
    // Whatever lies outside the image is white. The bounds are tested first because the row text
    // must not be indexed with such a point.
    bool At(int x, int y) const { return image.Rect().Contains(CPoint{ x, y }) && rows[y][x] == '#'; }
    // The rectangle may stick out of the image, which lets windows at the border be counted
    // without special cases.
    int CountIn(const CRect& rect) const
    {
        int count = 0;
        for (int y = rect.top; y < rect.bottom; ++y) {
            for (int x = rect.left; x < rect.right; ++x)
                count += At(x, y);
        }
        return count;
    }
    // Applies the edit to a copy and then compares the original with its saved rows, since a copy
    // that shares its runs must part from them before it changes.
    template <class Edit>
    CRLEImage Edited(Edit edit) const
    {
        CRLEImage copy = image;
        edit(copy);
        EXPECT_EQ(RowsOf(image), rows) << "an edit changed another holder's image";
        EXPECT_TRUE(copy.IsValid());
        return copy;
    }
    // Cuts white columns off both sides but keeps the full height, as the erosions do that are
    // compared with it. A null picture stays null: seed 0 is one row high and its reach is 1, so
    // vertical erosion leaves no rows.
    static CRLEImage WithoutSideMargins(const CRLEImage& picture)
    {
        if (picture.IsNull())
            return {};
        const CRect black = picture.GetBlackBounds();
        return picture.Crop({ black.left, 0, black.right, picture.Height() });
    }

    // The members are initialised in this order, and the later ones read the earlier: the image
    // needs its size, and the rows need the image. Seed 10 gives 71 by 91 pixels, a reach of 3 and
    // the part from (17, 30) to (48, 73); seed 0 gives a single pixel.
    const int width = 1 + GetParam() * 7 % 71;
    const int height = 1 + GetParam() * 9 % 130;
    const int reach = 1 + GetParam() % 4;
    const CRect part{ width / 4, height / 3, width - width / 3, height - height / 5 };
    const CRLEImage image = RandomPicture(width, height, GetParam());
    const std::vector<std::string> rows = RowsOf(image);
};

INSTANTIATE_TEST_SUITE_P(Seeds, RLEImageAgainstPixels, testing::Range(0, 40));

TEST_P(RLEImageAgainstPixels, Geometry)
{
    EXPECT_EQ(image.Transpose(), PictureWhere(height, width, [&](int x, int y) { return At(y, x); }));
    EXPECT_EQ(image.Crop(part),
              PictureWhere(part.Width(), part.Height(), [&](int x, int y) { return At(x + part.left, y + part.top); }));
    EXPECT_EQ(Edited([](CRLEImage& copy) { copy.MirrorHorizontally(); }),
              PictureWhere(width, height, [&](int x, int y) { return At(width - 1 - x, y); }));

    // Padding moves the ink 3 to the right and 2 down, so the trim has to report the old margins
    // plus these amounts. Padding first makes sure that there is something to trim.
    const CRect black = image.GetBlackBounds();
    CRLEImage padded = image.Pad(3, 2, 1, 4);
    const CTrimOffset trimmed = padded.TrimMargins();
    EXPECT_EQ(padded, image.Crop(black));
    // The extra parentheses keep the commas inside the braces from splitting the macro's
    // arguments.
    EXPECT_EQ((CPoint{ trimmed.left, trimmed.top }), (CPoint{ black.left + 3, black.top + 2 }));
}

TEST_P(RLEImageAgainstPixels, Logic)
{
    // Seeds from 1000 up do not meet those of the fixture, so the two pictures are drawn from
    // different seeds.
    const CRLEImage other = RandomPicture(width, height, 1000 + GetParam());
    const CRasterImage raster(other);
    // Hands the rule three facts about a pixel: whether the fixture's image is black there,
    // whether the other one is, and whether it lies in the part.
    const auto where = [&](auto rule) {
        return PictureWhere(width, height, [&](int x, int y) {
            return rule(At(x, y), raster.IsBlack(x, y), part.Contains(CPoint{ x, y }));
        });
    };

    EXPECT_EQ(raster.CreateRLEImage(), other);
    EXPECT_EQ(image.Invert(), where([](bool a, bool, bool) { return !a; }));
    EXPECT_EQ(IntersectRLEImages(image, other), where([](bool a, bool b, bool) { return a && b; }));
    EXPECT_EQ(UniteRLEImages(image, other), where([](bool a, bool b, bool) { return a || b; }));
    EXPECT_EQ(SubtractRLEImages(image, other), where([](bool a, bool b, bool) { return a && !b; }));
    EXPECT_EQ(PasteRect(image, other, part), where([](bool a, bool b, bool inside) { return inside ? a : b; }));
}

TEST_P(RLEImageAgainstPixels, Morphology)
{
    // A window of reach + 1 pixels ends or begins at the pixel itself. Dilation asks for one black
    // pixel in it, erosion for a count above reach, which means all of them. With a reach of 2,
    // the run 3 to 7 (end excluded) erodes to 3 to 5, because the window at 5 already includes the
    // white 7.
    const auto anyLeft = [&](int x, int y) { return CountIn({ x - reach, y, x + 1, y + 1 }) > 0; };
    const auto allRight = [&](int x, int y) { return CountIn({ x, y, x + reach + 1, y + 1 }) > reach; };
    const auto anyAbove = [&](int x, int y) { return CountIn({ x, y - reach, x + 1, y + 1 }) > 0; };
    const auto allBelow = [&](int x, int y) { return CountIn({ x, y, x + 1, y + reach + 1 }) > reach; };

    EXPECT_EQ(Edited([&](CRLEImage& copy) { copy.DilateRight(reach); }), PictureWhere(width + reach, height, anyLeft));
    EXPECT_EQ(Edited([&](CRLEImage& copy) { copy.ErodeRight(reach); }),
              WithoutSideMargins(PictureWhere(width, height, allRight)));
    // This erosion and ErodeDown keep the size of the image, whereas the member functions trim the
    // sides or drop rows.
    EXPECT_EQ(Edited([&](CRLEImage& copy) { WidenRuns(copy, -reach); }), PictureWhere(width, height, allRight));
    EXPECT_EQ(image.DilateVertically(reach), PictureWhere(width, height + reach, anyAbove));
    EXPECT_EQ(image.ErodeVertically(reach), WithoutSideMargins(PictureWhere(width, height - reach, allBelow)));
    EXPECT_EQ(ErodeDown(image, reach), PictureWhere(width, height, allBelow));
    // The square grows to the right and downward only, and what would pass the border is cut off.
    EXPECT_EQ(DilateSquare(image, reach), PictureWhere(width, height, [&](int x, int y) {
                  return CountIn({ x - reach, y - reach, x + 1, y + 1 }) > 0;
              }));
    EXPECT_EQ(KeepVerticallySupported(image),
              PictureWhere(width, height, [&](int x, int y) { return At(x, y) && (At(x, y - 1) || At(x, y + 1)); }));
}

TEST_P(RLEImageAgainstPixels, Scaling)
{
    EXPECT_EQ(image.Double(), PictureWhere(2 * width, 2 * height, [&](int x, int y) { return At(x / 2, y / 2); }));
    // An odd width is rounded up and an odd height down. Two black pixels of four are enough, but
    // in the last block of an odd width half the pixels lie outside, so both of the others must be
    // black.
    EXPECT_EQ(image.Halve(), PictureWhere((width + 1) / 2, height / 2, [&](int x, int y) {
                  return CountIn({ 2 * x, 2 * y, 2 * x + 2, 2 * y + 2 }) >= 2;
              }));
    EXPECT_EQ(image.Scale(2 * width, 2 * height), image.Double());

    // Both sizes are rounded up, so they never reach zero even for a single pixel. The boundaries
    // hold one entry more than there are blocks, which is why x + 1 can be read below.
    const int newWidth = (2 * width + 2) / 3;
    const int newHeight = (2 * height + 4) / 5;
    const std::vector<int> columns = DistributeEvenly(width, newWidth);
    const std::vector<int> bands = DistributeEvenly(height, newHeight);
    EXPECT_EQ(image.Scale(newWidth, newHeight), PictureWhere(newWidth, newHeight, [&](int x, int y) {
                  const CRect block(columns[x], bands[y], columns[x + 1], bands[y + 1]);
                  return 2 * CountIn(block) >= block.Area();
              }));
    // One black pixel in a band is enough here, while Scale asks for half of the block.
    EXPECT_EQ(Edited([&](CRLEImage& copy) { copy.ScaleHeight(newHeight); }),
              PictureWhere(width, newHeight, [&](int x, int y) {
                  return CountIn({ x, bands[y], x + 1, bands[y + 1] }) > 0;
              }));
}

TEST_P(RLEImageAgainstPixels, Measures)
{
    CPerimeter expected;
    std::vector<int> columnPixels(width);
    std::vector<int> columnRuns(width);
    // The loops visit pixel corners, one more than there are pixels each way, and look at the four
    // pixels around each. A lone pixel gives four convex corners and a length of 4. Two pixels
    // that touch only diagonally give two concave corners where they meet, as for joined ink.
    for (int y = 0; y <= height; ++y) {
        for (int x = 0; x <= width; ++x) {
            const int around = CountIn({ x - 1, y - 1, x + 1, y + 1 });
            expected.convexCorners += around == 1;
            expected.concaveCorners += (around == 3) + 2 * (around == 2 && At(x, y) == At(x - 1, y - 1));
            expected.length += (At(x, y) != At(x - 1, y)) + (At(x, y) != At(x, y - 1));
            // At is false in the extra row and column, so the vectors are not indexed past their
            // ends. A pixel under a white one starts a new run in its column.
            if (At(x, y)) {
                ++columnPixels[x];
                columnRuns[x] += !At(x, y - 1);
            }
        }
    }
    EXPECT_THAT(image.CalculatePerimeter(),
                testing::FieldsAre(expected.convexCorners, expected.concaveCorners, expected.length));
    EXPECT_EQ(image.GetBlackPixelCount(part), CountIn(part));
    EXPECT_EQ(CalculateRLEColumnHistogram(image.Runs(), width, height), columnPixels);
    EXPECT_EQ(CountRLEColumnRuns(image.Runs(), width, height), columnRuns);
}

TEST_P(RLEImageAgainstPixels, ConnectedAreasAreWhatAFloodFills)
{
    for (const Connectivity connectivity : { Connectivity::Eight, Connectivity::Four }) {
        const CConnectedAreas found = ExtractConnectedAreas(image, connectivity);
        // The floods of one pass share these rows and wipe what they take. A pixel claimed by two
        // areas is missing from the second flood, and ink that no area claims is still there at
        // the end.
        std::vector<std::string> left = rows;
        for (int index = 0; index < std::ssize(found.areas); ++index) {
            const CRLEImage area = KeepAreas(image, found, [index](int other) { return other == index; });
            const CRect bounds = area.GetBlackBounds();
            std::vector<CRect> flooded;
            std::vector<CPoint> front{ { area.Row(bounds.top)->start, bounds.top } };
            while (!front.empty()) {
                const auto [x, y] = front.back();
                front.pop_back();
                // At must come first, since the front also holds points outside the image. The
                // exchange takes the pixel and tells in one step whether an earlier visit already
                // had it.
                if (!At(x, y) || std::exchange(left[y][x], '.') != '#')
                    continue;
                flooded.emplace_back(x, y, x + 1, y + 1);
                front.insert(front.end(), { { x - 1, y }, { x + 1, y }, { x, y - 1 }, { x, y + 1 } });
                if (connectivity == Connectivity::Eight)
                    front.insert(front.end(),
                                 { { x - 1, y - 1 }, { x + 1, y - 1 }, { x - 1, y + 1 }, { x + 1, y + 1 } });
            }
            ASSERT_EQ(area, PictureOfRects(width, height, flooded));
            EXPECT_EQ(found.areas[index].rect, bounds);
            EXPECT_EQ(found.areas[index].pixels, std::ssize(flooded));
            // One copy is moved down by a row, so the intersection counts the pixels with ink
            // directly above them. An upright line of three pixels has an overlap of 2.
            EXPECT_EQ(found.areas[index].overlap,
                      IntersectRLEImages(area.Pad(0, 1, 0, 0), area.Pad(0, 0, 0, 1)).GetTotalBlackPixelCount());
        }
        EXPECT_EQ(Picture(left).GetRunCount(), 0);
    }
}

TEST(RLEImage, ShearRoundsHalvesTowardZeroAndTrimsTheSides)
{
    CRLEImage image = Picture({ "...#", "...#", "...#", "...#" });
    std::vector<int> shifts;
    // The rows should move by 0, -0.5, -1 and -1.5, which rounds to 0, 0, -1 and -1. The two
    // columns then trimmed at the left are included in the reported shifts.
    EXPECT_EQ(image.Shear(1, 2, 0, &shifts), 2);
    EXPECT_EQ(image, Picture({ ".#", ".#", "#.", "#." }));
    EXPECT_THAT(shifts, ElementsAre(-2, -2, -3, -3));
}

TEST(RLEImage, RowFiltersLookAtRunAndGapLengths)
{
    const auto filtered = [](void (CRLEImage::*filter)(int), int argument) {
        CRLEImage image = Picture({ ".#.###..##." });
        (image.*filter)(argument);
        return RowsOf(image).at(0);
    };
    // The gap of one is closed and that of two stays, yet a run of exactly two is removed as
    // short. Thinning by 2 leaves at least one pixel of each run. When 11 columns shrink to 6, the
    // first run's ends, 1 and 2, both round to 1, and it vanishes.
    EXPECT_EQ(filtered(&CRLEImage::CloseGaps, 1), ".#####..##.");
    EXPECT_EQ(filtered(&CRLEImage::RemoveShortRuns, 2), "...###.....");
    EXPECT_EQ(filtered(&CRLEImage::ThinRight, 2), ".#.#....#");
    EXPECT_EQ(filtered(&CRLEImage::ScaleWidth, 6), "..#.#.");
}

TEST(RLEImage, RunCountsOfRowProfilesAreSmoothed)
{
    const CRLEImage image = Picture({ ".##..", "#.#.#", "..#.." });
    using testing::FieldsAre;
    // The middle row has three runs but reports one, like the rows around it. Its count of black
    // pixels, 3, is not smoothed.
    EXPECT_THAT(CalculateRLERowProfiles(image.Runs(), 5, 3),
                ElementsAre(FieldsAre(2, 1, 1, 2), FieldsAre(0, 0, 1, 3), FieldsAre(2, 2, 1, 1)));
}

TEST(RLEImage, RefusesToOutgrowItsCoordinates)
{
    CRLEImage wide = PictureOfRects(20000, 1, { { 0, 0, 20000, 1 } });
    EXPECT_THAT([&] { return wide.Double(); }, FailsWith(ERR_KS_IMAGE_TOO_LARGE));
    EXPECT_THAT([&] { wide.DilateRight(20000); }, FailsWith(ERR_KS_IMAGE_TOO_LARGE));
    // The refused dilation must leave the image as it was.
    EXPECT_EQ(wide.GetTotalBlackPixelCount(), 20000);
}

TEST(RLEImage, MalformedRowsAreNotValid)
{
    const auto isValid = [](std::initializer_list<CRLERun> cells) {
        return CRLEImage::FromCells(8, 1, cells).IsValid();
    };
    // A run may end at the width itself. Runs that touch without a gap, a run past the edge and a
    // row without its terminator are refused.
    EXPECT_TRUE(isValid({ { 3, 5 }, { 6, 8 }, RLETerminator }));
    EXPECT_FALSE(isValid({ { 3, 5 }, { 5, 8 }, RLETerminator }));
    EXPECT_FALSE(isValid({ { 3, 9 }, RLETerminator }));
    EXPECT_FALSE(isValid({ { 3, 5 } }));
}

TEST(StrokeThickness, OfBarsIsTheirWidth)
{
    EXPECT_DOUBLE_EQ(EstimateStrokeThickness(PictureOfRects(5, 12, { { 1, 1, 4, 11 } })).thickness, 3);

    // Both stems give twenty runs, of 4 and of 5 pixels, so the answer lies halfway. The long bar
    // adds only three runs of 40 and does not pull it up.
    const CRLEImage stems = PictureOfRects(60, 20, { { 0, 0, 4, 20 }, { 10, 0, 15, 20 }, { 20, 0, 60, 3 } });
    const CDominantRunLength dominant = EstimateDominantRunLength(stems, 20);
    EXPECT_EQ(dominant.length, Vsk::rational(9, 2));
    EXPECT_TRUE(dominant.hasEnoughRuns);
}

} // namespace
} // namespace Kestrel

/*
 * Checks how a cell is trimmed to its letter, placed on its base line and turned into the forms
 * recognizers work on: stretched, scaled, transposed and framed images, border features and
 * projection scores. Most cells are drawn from a few rectangles, so the expected sizes and offsets
 * can be worked out by hand. The recognizer image test follows one cell through caching, editing,
 * locking and cloning, and its steps depend on that order.
 */
#include "Images/Cell/BorderProfileFeatures.h"
#include "Images/Cell/ImageInspectors.h"
#include "Images/Cell/ImageProjection.h"
#include "Images/Cell/ImageRotations.h"
#include "Support/Images/Picture.h"

#include <gmock/gmock.h>

namespace Kestrel {
namespace {

using testing::FieldsAre;

// The base line is put at the bottom edge of the picture, so ink that reaches the last row stands
// on it.
CMetricImage CellOf(int width, int height, const std::vector<CRect>& ink, int xHeight)
{
    return CreateMetricImageAtOrigin(PictureOfRects(width, height, ink), height, xHeight);
}

TEST(MetricImage, CutsOffASpeckOnlyWhenItLiesFarFromTheLetter)
{
    // Four empty rows part the speck from the letter, so its 2 pixels go and the base line offset
    // is counted from the new top: 26 - 6 = 20.
    const CMetricImage far = CellOf(12, 26, { { 4, 0, 5, 2 }, { 1, 6, 11, 26 } }, 20);
    EXPECT_EQ(far.rect, CRect(1, 6, 11, 26));
    EXPECT_EQ(far.baseLineOffset, 20);
    EXPECT_EQ(far.removedPixels, 2);

    // Here a single empty row lies between them, so the mark stays as part of the letter and the
    // gap is reported instead.
    const CMetricImage near = CellOf(12, 23, { { 4, 0, 5, 2 }, { 1, 3, 11, 23 } }, 20);
    EXPECT_EQ(near.rect, CRect(1, 0, 11, 23));
    EXPECT_TRUE(near.hasEmptyRow);

    // A picture without ink is an internal error, not an empty cell.
    EXPECT_THROW(CellOf(3, 3, {}, 20), Vsk::CInternalError);
}

TEST(MetricImage, FindsWhereAscenderAndDescenderMeetTheBody)
{
    const CRLEImage thorn = PictureOfRects(16, 40, { { 0, 0, 3, 40 }, { 0, 10, 16, 30 } });
    const CMetricImage cell = CreateMetricImageAtOrigin(thorn, 30, 20);
    // Steps are measured from the base line at row 30, positive upwards. The body is 20 rows high,
    // so the stem leaves it at 21 above and at -1 below.
    EXPECT_EQ(cell.upperStep, 21);
    EXPECT_EQ(cell.lowerStep, -1);
}

TEST(MetricImage, ShearsACellThatReachesAboveItsLine)
{
    const CMetricImage stem(PictureOfRects(4, 40, { { 0, 0, 4, 40 } }), { 10, -6, 14, 34 }, 40, 20);
    // Leaning 1 column in 4 rows over 40 rows adds 10 columns, widening the stem from 4 to 14. The
    // negative top must survive unchanged.
    EXPECT_EQ(ShearMetricImage(stem, 1, 4).rect, CRect(0, -6, 14, 34));
}

TEST(MetricImage, RecutRemovesWhatTheNeighbouringLinesLeft)
{
    const CRect letter(0, 14, 14, 34);
    // The first two intruders are separated from the letter by empty rows, above and below; the
    // third touches its bottom edge at row 34 and must be cut away as well.
    const struct {
        CRect intruder;
        CRect remains;
    } cases[] = {
        { { 2, 0, 10, 5 }, { 0, 14, 14, 34 } },
        { { 2, 38, 10, 44 }, { 0, 14, 14, 34 } },
        { { 5, 34, 8, 44 }, { 0, 14, 14, 34 } },
    };
    for (const auto& [intruder, remains] : cases) {
        CMetricImage cell = CreateMetricImageAtOrigin(PictureOfRects(14, 44, { letter, intruder }), 34, 20);
        EXPECT_TRUE(cell.Recut(44, true));
        EXPECT_EQ(cell.rect, remains);
    }

    CMetricImage touchedFromAbove = CellOf(14, 34, { letter, { 0, 0, 12, 7 }, { 5, 7, 7, 14 } }, 20);
    // A blob 12 wide in rows 0 to 6 hangs on the letter by a neck 2 wide. The split is found at
    // row 6, the last row of the blob.
    EXPECT_EQ(touchedFromAbove.FindTopSplit(), 6);
}

TEST(MetricImage, QuarterTurnsExchangeTheBaseLines)
{
    const CMetricImage cell = CreateMetricImageAtOrigin(Picture({ "#.", "#.", "##" }), 3, 3);
    const CMetricImage turned = RotateMetricImage(cell, Rotation::Clockwise);
    // The left column, read from the bottom up, becomes the top row. The base line at row 3 is
    // then expected as base column 3.
    EXPECT_EQ(turned.image, Picture({ "###", "#.." }));
    EXPECT_EQ(turned.baseColumn, 3);
    EXPECT_TRUE(turned.lineGeometry.isVerticalLine);
    EXPECT_EQ(RotateMetricImage(turned, InvertRotation(Rotation::Clockwise)).image, cell.image);
}

TEST(StretchedImage, HasTheSizeOfItsKeyWhateverTheCell)
{
    for (unsigned seed = 0; seed < 100; ++seed) {
        const CRLEImage image = RandomPicture(1 + seed * 7 % 90, 1 + seed * 13 % 50, seed);
        const CMetricImage cell = CreateMetricImageAtOrigin(image, image.Height(), 10 + seed % 20);
        // Runs through all 32 combinations of the five lowest flag bits, so options must not spoil
        // the size when they meet.
        for (std::uint32_t flags = 0; flags < 32; ++flags) {
            const CRLEImage stretched =
                BuildStretchedImage(cell, { 14, 22, Vsk::CFlags<StretchFlag>::FromWord(flags) });
            ASSERT_TRUE(stretched.IsValid()) << seed << ' ' << flags;
            // The first size of the key, 14, is the height of the result, and the second, 22, its
            // width.
            ASSERT_EQ(stretched.Rect(), CRect(0, 0, 22, 14)) << seed << ' ' << flags;
        }
    }
}

TEST(StretchedImage, BringsLightAndBoldStrokesToOneWeight)
{
    for (const StretchFlag kind : { StretchFlag::LimitAspect, StretchFlag::FitStrokes, StretchFlag::KeepThin }) {
        for (const int stroke : { 2, 6, 12 }) {
            const CMetricImage ell = CellOf(40, 40, { { 0, 0, stroke, 40 }, { 0, 40 - stroke, 40, 40 } }, 40);
            const CRLEImage upright = BuildStretchedImage(ell, { 14, 14, kind }).Transpose();
            // Plain scaling by 14/40 would give strokes of about 0.7, 2.1 and 4.2 pixels; all must
            // come out between 2 and 4. Row 4 crosses only one of the two strokes, so its first
            // run measures that stroke's width.
            EXPECT_NEAR(upright.Row(4)->Length(), 3, 1) << stroke << testing::PrintToString(upright);
        }
    }
}

TEST(StretchedImage, DeslantingSetsALeaningBarUpright)
{
    // The bar is 6 columns wide and shifts left by one column every two rows, so it covers only
    // 6/21 of its box.
    const CRLEImage leaning = PictureWhere(21, 32, [](int x, int y) { return x >= 15 - y / 2 && x < 21 - y / 2; });
    const CRLEImage stretched =
        BuildStretchedImage(CreateMetricImageAtOrigin(leaning, 32, 32), { 14, 14, StretchFlag::Deslant });
    // Set upright, the bar fills most of its box: more than 147 of the 196 pixels.
    EXPECT_GT(stretched.GetTotalBlackPixelCount(), 14 * 14 * 3 / 4);
}

TEST(GraphemeImage, ScalesByPowersOfTwoAndMapsRectanglesBack)
{
    const CGraphemeImage halved(CellOf(120, 160, { { 0, 0, 120, 160 } }, 200));
    EXPECT_EQ(halved.image.Rect(), CRect(0, 0, 30, 40));
    EXPECT_EQ(halved.xHeight, 50);
    // At a quarter of the size each pixel stands for four, and the far edges come back 3 pixels
    // further out: 10 * 4 + 3 = 43 and 20 * 4 + 3 = 83.
    EXPECT_EQ(halved.MapRect({ 0, 0, 10, 20 }), CRect(0, 0, 43, 83));

    const CGraphemeImage doubled(CellOf(10, 12, { { 0, 0, 10, 12 } }, 12));
    EXPECT_EQ(doubled.image.Rect(), CRect(0, 0, 20, 24));
    EXPECT_EQ(doubled.MapRect({ 4, 6, 20, 24 }), CRect(2, 3, 10, 12));
}

TEST(GraphemeImage, ThickensHairlinesAndShavesWhiskers)
{
    const CGraphemeImage hairline(CellOf(24, 24, { { 0, 0, 1, 24 }, { 0, 23, 24, 24 } }, 24));
    // Each stroke grows from 1 to 4 pixels to the right and downwards, which also enlarges the
    // picture from 24 to 27.
    EXPECT_EQ(hairline.image, PictureOfRects(27, 27, { { 0, 0, 4, 27 }, { 0, 23, 27, 27 } }));

    const CGraphemeImage whiskered(CellOf(20, 21, { { 0, 1, 20, 21 }, { 7, 0, 8, 1 } }, 20));
    EXPECT_EQ(whiskered.image.Rect(), CRect(0, 0, 20, 20));
    // The lone pixel above the block is shaved off with its row, and the trim is recorded so that
    // positions can still be related to the cell.
    EXPECT_EQ(whiskered.trimTop, 1);
    EXPECT_EQ(whiskered.transposedImage, whiskered.image.Transpose());
}

TEST(ImageInspectors, AFlatImageIsCentredInItsFrame)
{
    const CRecognizerImage dash(CellOf(40, 8, { { 0, 0, 40, 8 } }, 50));
    EXPECT_THAT(OmnifontImageInspector().GetImageSize(dash), FieldsAre(40, 13));
    // The frame has 5 rows more than the dash, and half of that, rounded down, goes above it.
    EXPECT_THAT(OmnifontImageInspector().GetImageOffset(dash), FieldsAre(0, 2));
    EXPECT_THAT(OriginalImageInspector().GetImageOffset(dash), FieldsAre(0, 0));
}

TEST(RecognizerImage, KeepsDerivedFormsUntilItIsEdited)
{
    CRecognizerImage cell(CMetricImage(Picture({ "##", "#." }), CRect(10, 20, 12, 22), 2, 20));
    int builds = 0;
    const auto blackPixels = [&] {
        // Counts how often the value is really computed, which shows whether the stored one was
        // used.
        return cell.Cached<int>([&] { return ++builds, cell.GetImage().GetTotalBlackPixelCount(); });
    };
    const CRLEImage* const stretched = &cell.GetStretchedImage({});
    // A copy is taken on purpose: it must keep the old picture after the cell has been edited.
    const CRLEImage keptByCaller = cell.GetTransposedImage();
    EXPECT_EQ(blackPixels() + blackPixels(), 6);
    EXPECT_EQ(builds, 1);
    EXPECT_NE(&cell.GetStretchedImage({ .firstSize = 15 }), stretched);
    // Asking for a different key in between must not drop or move the form built first.
    EXPECT_EQ(&cell.GetStretchedImage({}), stretched);

    // The canvas grows by one column to the left and one row above, to 3 by 3 pixels, so the new
    // corner pixel has room and the old ink keeps its place on the page.
    const auto canvas = cell.ExpandToRect({ 9, 19, 10, 20 });
    cell.SetImage(canvas.rect, UniteRLEImages(canvas.image, Picture({ "#..", "...", "..." })));
    // The old count was 3; getting 4 shows that the edit discarded the stored value.
    EXPECT_EQ(blackPixels(), 4);
    EXPECT_EQ(cell.GetImageRect(), CImageRect(9, 19, 11, 21));
    // The base line stays at row 20 + 2 = 22 although the top of the cell has moved up.
    EXPECT_EQ(cell.GetMetricImage().BaseLine(), 22);
    EXPECT_EQ(cell.GetTransposedImage(), Picture({ "#..", ".##", ".#." }));
    EXPECT_EQ(keptByCaller, Picture({ "##", "#." }));

    cell.MakeReadOnly();
    EXPECT_THROW(cell.SetImage({}, {}), Vsk::CInternalError);
    // A clone of a locked cell can be edited again, which is the way to change a cell that others
    // share.
    const Vsk::CPtr<CRecognizerImage> clone = cell.Clone();
    clone->SetImage({}, {});
    EXPECT_TRUE(clone->IsPointOutsideImage({ 10, 20 }));
    clone->AddSlant(45);
    // At 45 degrees a point moves left by as many columns as its row number, here 10.
    EXPECT_EQ(clone->ShearPoint({ 0, 10 }), CImagePoint(-10, 10));
}

TEST(BorderProfileFeatures, CountStrokesAtAnySize)
{
    // Two bars in the upper half.
    const CRLEImage bars = PictureOfRects(80, 80, { { 0, 8, 80, 14 }, { 0, 22, 80, 28 } });
    const auto features = CalculateBorderProfileFeatures(bars, bars.Transpose());
    // The division is between integers and gives 13, so values from 10 to 16 pass.
    EXPECT_NEAR(features[0], 4 * 30 / 9, 3);
    EXPECT_EQ(features[1], 0);
    EXPECT_EQ(features[11], 0);

    const CRLEImage large = bars.ScaleByPowerOfTwo(2);
    EXPECT_NEAR(CalculateBorderProfileFeatures(large, large.Transpose())[0], features[0], 1);
    EXPECT_NEAR(CalculateGreyBorderFeature({ -25, -25, 281, 128 }, large), features[0], 1);
    // A region 1 wide must score the same as one 7 wide that starts at the same left edge.
    EXPECT_EQ(CalculateGreyBorderFeature({ 100, 0, 101, 128 }, bars),
              CalculateGreyBorderFeature({ 100, 0, 107, 128 }, bars));
}

TEST(ImageProjection, ScoresHowFarOneImageReachesAlongAnother)
{
    const auto bar = [](int left, int right) { return CellOf(right, 2, { { left, 0, right, 2 } }, 20); };
    const CRecognizerImage reference(bar(10, 49));
    // A bar strictly inside the reference scores 0, and one flush with its left edge 1024. Each
    // pixel beyond that edge adds 128, so 5 pixels give 1664.
    EXPECT_EQ(GetProjectionContainmentScore(0, reference, CRecognizerImage(bar(25, 35))), 0);
    EXPECT_EQ(GetProjectionContainmentScore(0, reference, CRecognizerImage(bar(10, 20))), 1024);
    EXPECT_EQ(GetProjectionContainmentScore(0, reference, CRecognizerImage(bar(5, 20))), 1024 + 5 * 128);
}

} // namespace
} // namespace Kestrel

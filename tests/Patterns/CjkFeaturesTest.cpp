/*
 * Checks ideograph features, convolution kernels and root cutting against pixel-by-pixel sums,
 * fixed values and symmetry. Pictures are drawn from rectangles, a rule or a seed, wrapped by
 * MakeCell into a recognizer image, and then measured by an extractor, by GetCjkFeatures or,
 * through Measure, by a single DFeature. Several checks compare a picture with its transposition
 * and expect the two directions to change places, which needs no value known beforehand.
 */
#include "Patterns/Features/Ideographs/CjkFeatures.h"
#include "Images/Cell/ImageInspectors.h"
#include "Patterns/DFeatures/DFeatureMeasures.h"
#include "Patterns/DFeatures/DerivedImages.h"
#include "Patterns/DFeatures/RootCut.h"
#include "Patterns/Features/FeatureCatalog.h"
#include "Patterns/Features/Ideographs/Convolution.h"
#include "Patterns/Features/Ideographs/StrokeRunWeights.h"
#include "Support/Images/Picture.h"

#include <gmock/gmock.h>

#include <cmath>

namespace Kestrel {
namespace {

using namespace testing;

CRecognizerImage MakeCell(const CRLEImage& image)
{
    return CRecognizerImage(CreateStandaloneMetricImage(image, image.Rect()));
}

// Four upright bars.
CRLEImage MakeGrating()
{
    // The bars start at 0, 15, 31 and 47, so 54 columns hold nearly three and a half periods. The
    // Fourier checks below depend on this spacing.
    return PictureOfRects(54, 54, { { 0, 0, 7, 54 }, { 15, 0, 22, 54 }, { 31, 0, 38, 54 }, { 47, 0, 54, 54 } });
}

// Only kind and parameter are set; the window and the other fields keep their defaults. The
// meaning of the parameter depends on the kind: Triangle takes a WindowSide, Fourier takes two
// numbers packed together.
int Measure(const CRLEImage& image, DFeatureKind kind, uint32_t parameter)
{
    return CalculateInspectedDFeature(OriginalImageInspector(), MakeCell(image),
                                      { .kind = kind, .parameter = parameter });
}

TEST(Convolution, AgreesWithSummingPixelByPixel)
{
    const CConvolutionKernel kernels[] = {
        { [](double, double) { return 1.0; }, 54, 54 },
        { [](double x, double y) { return std::cos(9 * x) * (1 - y); }, 90, 30 },
        { [](double x, double y) { return -x * y; }, 20, 20 },
    };
    // Places such as { -15, -9 } and { 40, 45 } push kernels over the edge of the image, so
    // clipping is tested too.
    const CPoint places[] = { { 0, 0 }, { -15, -9 }, { 40, 45 }, { 7, 0 }, { 0, 30 }, { -3, 20 } };
    const std::vector<CConvolutionBank::CPlacedKernel> placed = CConvolutionBank::Place(kernels, places);
    const CConvolutionBank bank(placed);

    for (const CRLEImage& image : { RandomPicture(54, 54, 1), CRLEImage::Blank(54, 54).Invert() }) {
        const std::vector<CKernelResponse> responses = bank.Convolve(image);
        for (size_t i = 0; i < placed.size(); ++i) {
            const auto [kernel, place] = placed[i];
            // Only the part of the kernel that lies over the image counts, both for the sum and
            // for the masses that scale it.
            const CRect seen = kernel->Rect().Shifted(place.x, place.y) & image.Rect();
            int sum = 0;
            int masses[2] = {};
            for (int y = seen.top; y < seen.bottom; ++y) {
                for (int x = seen.left; x < seen.right; ++x) {
                    // SumBefore is a running sum along a row, so the difference of two neighbours
                    // is the weight of one pixel.
                    const int value =
                        kernel->SumBefore(x - place.x + 1, y - place.y) - kernel->SumBefore(x - place.x, y - place.y);
                    sum += value * image.GetBlackPixelCount({ x, y, x + 1, y + 1 });
                    // Index 0 collects the weights from zero up, index 1 the sizes of the negative
                    // ones.
                    masses[value < 0] += std::abs(value);
                }
            }
            // The heavier sign is scaled to 512, and 0.5 allows for rounding to a whole number. A
            // placement with no weight over the image would give 0 / 0 here and fail, so each
            // kernel must reach into the image at every place.
            EXPECT_NEAR(responses[i].value, 512.0 * sum / std::max(masses[0], masses[1]), 0.5) << i;
            EXPECT_EQ(std::max(responses[i].range.positive, -responses[i].range.negative), 512);
        }
    }
}

TEST(CjkFeatures, StayOnTheirScaleForCellsOfAnyShape)
{
    const CFeatureExtractor all(CFeatureSelection().set());
    const auto solid = [](int width, int height) { return CRLEImage::Blank(width, height).Invert(); };
    // Single pixels, slivers and large cells are where a ratio or a count would most easily leave
    // the scale that ends at 30.
    for (const CRLEImage& image : { solid(1, 1), solid(400, 2), solid(3, 900), solid(60, 60), RandomPicture(40, 45, 2),
                                    RandomPicture(300, 240, 3), RandomPicture(9, 4, 4) })
        EXPECT_THAT(all.Extract(MakeCell(image)), AllOf(SizeIs(CatalogFeatureCount), Each(Le(30))));
}

TEST(CjkFeatures, FollowTheStrokes)
{
    const CRecognizerImage bars = MakeCell(MakeGrating());
    const CRecognizerImage lines = MakeCell(MakeGrating().Transpose());
    // These are positions in the feature list, so they must follow any change in its order.
    constexpr int RowRuns = 0;
    constexpr int ColumnRuns = 40;
    constexpr int Aspect = 176;
    EXPECT_EQ(GetCjkFeatures(bars)[RowRuns], 20);
    EXPECT_EQ(GetCjkFeatures(lines)[ColumnRuns], 20);
    EXPECT_EQ(GetCjkFeatures(MakeCell(CRLEImage::Blank(90, 30).Invert()))[Aspect], 24);

    // What is measured across the one is measured down the other.
    for (const FeatureFlag family :
         { FeatureFlag::CjkWaveFamily, FeatureFlag::FourierFamily, FeatureFlag::ShiftedFourierFamily }) {
        // Leaving out Down keeps Across, and the reverse; the diagonals go in both cases, so the
        // lists compared differ only in direction.
        const auto measure = [&](const CRecognizerImage& cell, FeatureFlag unwanted) {
            using enum FeatureFlag;
            return CFeatureExtractor(
                       SelectFeatures(AllFeatureKinds.Without({ unwanted, FirstDiagonal, SecondDiagonal }) | family))
                .Extract(cell);
        };
        EXPECT_EQ(measure(bars, FeatureFlag::Down), measure(lines, FeatureFlag::Across));
        // Without this, features that ignore direction altogether would pass the check above.
        EXPECT_NE(measure(bars, FeatureFlag::Down), measure(lines, FeatureFlag::Down));
    }
}

TEST(CjkAdjustedImage, ThickensThinStrokesButKeepsThemApart)
{
    const auto makeComb = [](int pitch) {
        // Both 24 and 3 divide 48, so a tooth stands at each end of the 49 columns. Pitch 24
        // leaves 23 white columns between teeth and room to thicken; pitch 3 leaves two, and no
        // dilation is expected.
        return PictureWhere(49, 48, [pitch](int x, int y) { return x % pitch == 0 || y == 24; });
    };
    EXPECT_EQ(GetCjkAdjustedImage(MakeCell(makeComb(24))).dilationX, 6);
    EXPECT_EQ(GetCjkAdjustedImage(MakeCell(makeComb(3))).dilationX, 0);
}

TEST(StrokeRunWeights, CountLongRunsLessAndLess)
{
    const auto estimate = [](std::initializer_list<int> lengths) {
        CStrokeRunWeights weights(30);
        for (const int length : lengths)
            weights.AddRun(length);
        // The width is in 32nds of a pixel, so 6 * 32 means six pixels.
        return weights.GetStrokeWidth();
    };
    EXPECT_EQ(estimate({ 6, 6, 1, 10 }), 6 * 32);
    // 320 / 48 is 6.67 pixels, times 32 is 213.3, cut to 213. Weights of 32 for the 6 and 16 for
    // the 8 give these figures: 6 * 32 + 8 * 16 = 320 and 32 + 16 = 48.
    EXPECT_EQ(estimate({ 6, 8 }), 213); // 320 over 48
    EXPECT_EQ(estimate({ 20 }), 10 * 32);
}

TEST(CjkDFeatures, MeasureLeanAndWaves)
{
    // The thin bar at row 30 carries a little ink to the right edge, while the mass stays in the
    // first 25 columns.
    const CRLEImage heavyAtLeft = PictureOfRects(60, 60, { { 0, 0, 25, 60 }, { 0, 30, 60, 31 } });
    const auto lean = [](const CRLEImage& image, WindowSide side) {
        return Measure(image, DFeatureKind::Triangle, static_cast<uint32_t>(side));
    };
    // Even ink gives 15, the middle of the scale, so the values below are read as leaning to one
    // side of it.
    EXPECT_EQ(lean(CRLEImage::Blank(60, 60).Invert(), WindowSide::Left), 15);
    EXPECT_GT(lean(heavyAtLeft, WindowSide::Left), 20);
    EXPECT_LT(lean(heavyAtLeft, WindowSide::Right), 5);
    EXPECT_EQ(lean(heavyAtLeft.Transpose(), WindowSide::Top), lean(heavyAtLeft, WindowSide::Left));

    EXPECT_GT(Measure(MakeGrating(), DFeatureKind::Fourier, 3 << 8), 15);
    EXPECT_LT(Measure(MakeGrating(), DFeatureKind::Fourier, 1 << 8), 15);
    // The low bit selects another measurement, which is 0 for bars that do not change from top to
    // bottom.
    EXPECT_EQ(Measure(MakeGrating(), DFeatureKind::Fourier, 3 << 8 | 1), 0);
}

TEST(RootCut, BendsThroughTheGapBetweenTheParts)
{
    // Each part has an arm that reaches past the middle.
    const std::vector<CRect> left = { { 0, 0, 4, 40 }, { 0, 4, 23, 8 } };
    const std::vector<CRect> right = { { 36, 0, 40, 40 }, { 17, 30, 40, 34 } };
    const CRLEImage image = UniteRLEImages(PictureOfRects(40, 40, left), PictureOfRects(40, 40, right));
    const CRLEImage transposed = image.Transpose();

    // The left arm ends at column 23 and the right one starts at 17, so a straight cut at 20 would
    // clip one and take in a piece of the other. The image and its transposition must be passed as
    // a matching pair, and change places when the cut runs the other way.
    EXPECT_EQ(CutRoot(image, transposed, { 0, 0, 20, 40 }, {}), PictureOfRects(40, 40, left));
    EXPECT_EQ(CutRoot(transposed, image, { 0, 20, 40, 40 }, {}), PictureOfRects(40, 40, right).Transpose());
    EXPECT_EQ(CutRoot(image, transposed, image.Rect(), {}), image);
    // A window can yield a null image, which callers have to expect.
    EXPECT_TRUE(CutRoot(image, transposed, { 0, 0, 2, 40 }, {}).IsNull());

    const CRecognizerImage cell = MakeCell(image);
    // Windows are in 256ths of the cell, so 128 is half the width, here 20 of 40 columns.
    const CDFeature feature{ .window = { 0, 0, 128, 256 }, .kind = DFeatureKind::RootGraphemePair };
    const CRecognizerImage* const root = GetDerivedImage(OriginalImageInspector(), cell, feature);
    EXPECT_EQ(root->Rect().Width(), 23);
    // The same pointer comes back, so the derived image is kept between calls and the caller must
    // not free it.
    EXPECT_EQ(GetDerivedImage(OriginalImageInspector(), cell, feature), root);
}

} // namespace
} // namespace Kestrel

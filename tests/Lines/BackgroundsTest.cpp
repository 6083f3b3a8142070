// Lines of real type on difficult paper. What comes out is compared with the print itself, pixel by pixel.
#include "Graphemes/Languages/ActiveParams.h"
#include "Images/Gray/GrayFilters.h"
#include "Images/Raster/RasterImage.h"
#include "Images/Rle/RLEMorphology.h"
#include "Lines/Binarization/Binarizer.h"
#include "Lines/Binarization/GlobalThreshold.h"
#include "Lines/Binarization/StripBinarizer.h"
#include "Lines/Filter/LineImageFilter.h"
#include "Lines/Texture/FalseGray.h"
#include "Lines/Texture/Flooding.h"
#include "Lines/Texture/GrayTexture.h"
#include "Lines/Texture/IndexedImage.h"
#include "Lines/Texture/TextureExtractor.h"
#include "Lines/TopLevelLineImage.h"
#include "Rendering/RenderedText.h"
#include "Support/Images/Picture.h"
#include "Support/ScopedSetting.h"

#include <gmock/gmock.h>

#include <random>

namespace Kestrel {
namespace {

// Renders one line of type as the truth, spoils it with a pattern or turns it into a gray scan,
// and measures how much of the damage is left after cleaning. A test may replace the print, and
// ErrorOf then compares with the new one, but the line geometry in info does not follow by itself
// and must be adapted where it is used. The random numbers start from the same state in each test,
// so the results repeat.
class Backgrounds : public testing::Test {
protected:
    Backgrounds()
    {
        const CRenderedText text =
            RenderText(CTypeface("LiberationSans-Regular.ttf"), U"Quick brown foxes jump over the lazy dog, twice.",
                       { .pointSize = 14, .margin = 10 });
        print = text.image;
        info.baseLine = text.lines[0].baseLine;
        // Rows count downward, so the mean line is found by going up from the baseline.
        info.meanLine = info.baseLine - text.lines[0].xHeight;
        info.bottom = print.Height();
        info.extentRight = print.Width();
    }

    // The share of the ink that is missing, or is there though it was not printed.
    double ErrorOf(const CRLEImage& image) const
    {
        // Missing and surplus pixels are counted apart, since in a plain difference of totals they
        // would cancel out. With 400 pixels printed, 60 missing and 40 surplus give 0.25. The
        // print must contain ink, because its count is the divisor.
        const int wrong = SubtractRLEImages(image, print).GetTotalBlackPixelCount()
                          + SubtractRLEImages(print, image).GetTotalBlackPixelCount();
        return static_cast<double>(wrong) / print.GetTotalBlackPixelCount();
    }

    template <class IsBlack>
    CRLEImage PrintedOn(IsBlack isBlack) const
    {
        return UniteRLEImages(print, PictureWhere(print.Width(), print.Height(), isBlack));
    }

    // `darkness(isInk, place along the line from 0 to 1)`, seen through a scanner's blur and noise.
    template <class Darkness>
    CGrayImage Scan(Darkness darkness, int noise, int resolution = 300)
    {
        const CRasterImage ink(print);
        CGrayImage sharp(print.Width(), print.Height(), resolution);
        for (int y = 0; y < sharp.Height(); ++y) {
            for (int x = 0; x < sharp.Width(); ++x)
                sharp.MutableRow(y)[x] =
                    ToRealDarkness(static_cast<int>(darkness(ink.IsBlack(x, y), double(x) / sharp.Width())));
        }
        // The weights add up to 20, the divisor, so flat areas keep their darkness. A single dark
        // pixel keeps only 8 / 20 of its contrast, and a line one pixel wide 12 / 20.
        constexpr int Blur[] = { 1, 2, 1, 2, 8, 2, 1, 2, 1 };
        CGrayImage scan = ConvolveGrayImage(sharp, Blur, 1, 20);
        // The difference of two draws lies between -noise and noise, with small values more
        // likely. With a noise of 0 both draws are 0 and the scan is only blurred. The sum can
        // leave the range of a byte and so goes through ToRealDarkness before it is stored.
        for (std::uint8_t& pixel : scan.MutablePixels())
            pixel = ToRealDarkness(pixel + Below(noise + 1) - Below(noise + 1));
        return scan;
    }

    // Gives 0 to limit - 1. The limit must be at least 1, as it divides.
    int Below(int limit) { return static_cast<int>(random() % limit); }

    // The code under test gets no parameters passed to it; a test changes them here and they take
    // effect while the scope below lasts. They are declared before that scope, so they outlive it.
    CActiveParams params;
    Vsk::CScopedCurrent<CActiveParams> currentParams{ params };
    CRLEImage print;
    CLineImageInfo info;
    std::mt19937 random;
};

TEST_F(Backgrounds, CleanPrintAndLeaderDotsAreNoTexture)
{
    // The dots are two pixels square and repeat every five columns, as regular as a tint, but they
    // fill just the two rows above the baseline.
    const CRLEImage leaders =
        PrintedOn([&](int x, int y) { return x % 5 < 2 && y >= info.baseLine - 2 && y < info.baseLine; });
    for (const CRLEImage& image : { print, leaders }) {
        EXPECT_THAT(FindTextureRegions(image, 300), testing::IsEmpty());
        // A null result means that nothing was taken away.
        EXPECT_TRUE(RemoveFalseGray(image, 300, info.XHeight(), FalseGrayExtent::PartOfLine).IsNull());
    }
}

TEST_F(Backgrounds, ATintEndsWhereALeaderBegins)
{
    constexpr int LeaderStart = 300;
    // Both halves have the same columns of dots. On the left they repeat every six rows as well,
    // while on the right only rows 40 and 41 carry them, so the regions can be told apart by their
    // rows alone.
    const CRLEImage image = PictureWhere(
        2 * LeaderStart, 72, [](int x, int y) { return x % 6 < 2 && (x < LeaderStart ? y % 6 < 2 : y / 2 == 20); });
    const auto regions = FindTextureRegions(image, 300);
    ASSERT_EQ(regions.size(), 1U);
    EXPECT_NEAR(regions[0].rect.right, LeaderStart, 100);
}

TEST_F(Backgrounds, TheFilterTakesTintsFromUnderTheText)
{
    // The shares of black range from one pixel in twelve for the specks to one in two for the
    // chequered screen, whose pixels touch at their corners.
    const std::pair<const char*, CRLEImage> tints[] = {
        { "dots", PrintedOn([](int x, int y) { return x % 6 < 2 && y % 6 < 2; }) },
        { "dots under half of the line",
          PrintedOn([&](int x, int y) { return x > print.Width() / 2 && x % 6 < 2 && y % 6 < 2; }) },
        { "fine dots", PrintedOn([](int x, int y) { return (x + 2 * y) % 4 == 0; }) },
        { "a chequered screen", PrintedOn([](int x, int y) { return (x + y) % 2 == 0; }) },
        { "a rain of specks", PrintedOn([&](int, int) { return Below(12) == 0; }) },
    };
    for (const auto& [name, image] : tints) {
        const CRLEImage filtered = CLineImageFilter(image, info, 300).Image();
        // The filter must remove at least three quarters of the error and also stay below a fixed
        // limit. An error of 2 has to fall below 0.25 and not just 0.5, while one of 0.6 has to
        // fall below 0.15.
        EXPECT_LT(ErrorOf(filtered), std::min(ErrorOf(image) / 4, 0.25)) << name;
    }
}

TEST_F(Backgrounds, AFineScreenGoesFromUnderAShortWordToo)
{
    print = print.Crop({ 0, 0, 60, print.Height() });
    // The end of the line has to follow the cropped print, or it would point past the image.
    info.extentRight = print.Width();
    const CRLEImage image = PrintedOn([](int x, int y) { return (x + y) % 2 == 0; });
    EXPECT_LT(ErrorOf(CLineImageFilter(image, info, 300).Image()), 0.25);
}

TEST_F(Backgrounds, AnIndexedImageGivesTheSamePartsAsAPlainOne)
{
    const CRLEImage image = PrintedOn([&](int, int) { return Below(9) == 0; });
    const CIndexedImage indexed(image);
    for (int round = 0; round < 100; ++round) {
        // The corner falls inside the image and the sides are at least one pixel long, so clipping
        // never leaves an empty rectangle. Many of them are cut at the right or bottom edge.
        const CRect rect =
            CRect(0, 0, 1 + Below(200), 1 + Below(40)).Shifted(Below(image.Width()), Below(image.Height()))
            & image.Rect();
        const CRLEImage part = image.Crop(rect);
        EXPECT_EQ(indexed.Crop(rect), part);
        EXPECT_EQ(indexed.CountIn(rect).runs, part.GetRunCount());
        EXPECT_EQ(indexed.CountIn(rect).pixels, part.GetTotalBlackPixelCount());
    }
}

TEST_F(Backgrounds, SpecksGoOnlyInsideTheirRegionsAndComeBackWhereTheyAreFew)
{
    const auto picture = [](std::string_view row) {
        return PictureWhere(static_cast<int>(row.size()), 4, [&](int x, int y) { return row[x] == '#' && y < 2; });
    };
    const auto region = [](int left, int right) {
        return CLineObject{ { left, 0, right, 4 }, TextureKind::TouchingSpecks, 4, 2 };
    };
    // The regions are out of order, and two of them overlap in columns 3 and 4.
    const std::vector regions{ region(20, 28), region(0, 5), region(3, 6), region(6, 9) };
    const CSeparatedTexture separated = RemoveTexture(picture("##.##..##.######.##.##..#####"), regions, 300);
    // The pairs at 0, 3, 7 and 20 lie wholly inside a region and go. The pair at 17 and the run at
    // 10 lie outside, and the last run passes the end of its region by one column, so they stay.
    EXPECT_EQ(separated.text, picture("..........######.##.....#####"));
    // Column 0 stays white because the rectangle asked for begins at 1. The pair at 7 stays away
    // too, since neither of the two regions given covers it.
    EXPECT_EQ(RestoreSparseTexture(separated, { region(0, 5), region(20, 28) }, { 1, 0, 29, 4 }),
              picture(".#.##.....######.##.##..#####"));
    EXPECT_EQ(RestoreSparseTexture(separated, regions, { 1, 0, 4, 4 }), separated.text);
}

TEST_F(Backgrounds, FalseGrayIsErodedAroundHeavyStrokes)
{
    // Dilation keeps the size of the print, so the line geometry still fits. The thickened strokes
    // become the truth that the cleaned image is compared with.
    print = DilateSquare(print, 4);
    const CRLEImage shaded = PrintedOn([&](int, int) { return Below(5) == 0; });
    const CRLEImage cleaned = RemoveFalseGray(shaded, 300, info.XHeight(), FalseGrayExtent::WholeLine);
    ASSERT_TRUE(cleaned);
    EXPECT_LT(ErrorOf(cleaned), 0.1);
}

TEST_F(Backgrounds, FloodingJoinsTheDotsOfPorousPrint)
{
    // One pixel in five is knocked out in slanting rows, which leaves strokes full of small holes.
    const CRLEImage porous = IntersectRLEImages(
        print, PictureWhere(print.Width(), print.Height(), [](int x, int y) { return (x + 2 * y) % 5 != 0; }));
    EXPECT_EQ(ClassifyPorosity(print, info.XHeight(), 1, false), Porosity::Solid);
    EXPECT_EQ(ClassifyPorosity(porous, info.XHeight(), 1, false), Porosity::Porous);
    const CFloodedImage flooded = Flood(porous, 1);
    // Flooding thickens the outlines while it fills the holes. The print is thickened by the same
    // amount, so that only real differences count as errors.
    print = DilateSquare(print, flooded.amount);
    EXPECT_LT(ErrorOf(flooded.image), 0.08);
}

TEST_F(Backgrounds, GrayLinesAreBinarizedWhateverTheLight)
{
    // The numbers are darkness, with 255 as black. In the fading light, ink and paper go from 215
    // and 15 at the left to 235 and 135 at the right. At the stain the paper reaches 140, more
    // than the ink's 110 at the ends, so no single threshold could separate the two.
    const std::pair<const char*, CGrayImage> scans[] = {
        { "black on white", Scan([](bool ink, double) { return ink ? 255 : 0; }, 0) },
        { "an ordinary scan", Scan([](bool ink, double) { return ink ? 220 : 25; }, 8) },
        { "faint print", Scan([](bool ink, double) { return ink ? 90 : 25; }, 5) },
        { "dark paper", Scan([](bool ink, double) { return ink ? 240 : 150; }, 8) },
        { "light that falls by half",
          Scan([](bool ink, double x) { return 255 - (ink ? 40 : 240) * (1 - x / 2); }, 6) },
        { "a stain darker than the ink elsewhere",
          Scan([](bool ink, double x) { return (ink ? 110 : 10) + 130 * std::exp(-40 * (x - 0.5) * (x - 0.5)); }, 5) },
    };
    for (const auto& [name, scan] : scans) {
        CTopLevelLineImage line(scan, info);
        const auto& levels = line.Levels().images;
        EXPECT_LT(ErrorOf(line.GetLevelImage(MainLevel)), 0.05) << name;
        // The levels must be nested: what is black in the thin one is black in the main one, and
        // that again in the bold one.
        EXPECT_EQ(SubtractRLEImages(levels[ThinLevel], levels[MainLevel]).GetRunCount(), 0) << name;
        EXPECT_EQ(SubtractRLEImages(levels[MainLevel], levels[BoldLevel]).GetRunCount(), 0) << name;
        EXPECT_GT(line.GetColumnContrast(0, scan.Width()), 0) << name;
    }
}

TEST_F(Backgrounds, TheOutermostColumnsOfALineKeepTheirInk)
{
    // Two strokes are just one pixel wide and are the first and last ink of the line, where little
    // around them supports a threshold. The image is sharp and without noise, so an exact match
    // can be asked for.
    print = PictureOfRects(200, 50, { { 10, 10, 11, 40 }, { 40, 10, 60, 40 }, { 189, 10, 190, 40 } });
    info = { { .baseLine = 40, .meanLine = 20, .bottom = 50, .extentRight = 200 } };
    CGrayImage gray(200, 50, 300);
    std::ranges::transform(RLEImageToByteRaster(print), gray.MutablePixels().begin(),
                           [](std::uint8_t ink) { return ink != 0 ? 220 : 0; });
    EXPECT_EQ(BinarizeLine(gray, info, BinarizationMode::Full, false).images[MainLevel], print);
}

TEST_F(Backgrounds, LighterThresholdsAreTheUsualOnesMovedUpAStep)
{
    const CGrayImage scan = Scan([](bool ink, double) { return ink ? 220 : 25; }, 4);
    const CThresholdRows usual = FindLineThresholds(scan, info, BinarizationMode::Full, false).thresholds;
    const CThresholdRows lighter = FindLighterLineThresholds(scan, info, BinarizationMode::Full).thresholds;
    // If both thresholds were equal, the comparisons below would hold even without any move.
    EXPECT_NE(usual.normal, usual.light);
    EXPECT_EQ(lighter.normal, usual.light);
    EXPECT_EQ(lighter.dark, usual.normal);
}

TEST_F(Backgrounds, SettingsFixTheThresholdsOrSharpenSmallPrint)
{
    const CGrayImage scan = Scan([](bool ink, double) { return ink ? 220 : 25; }, 4);
    // Sets the height of small letters to 30 rows, whatever the font gave.
    info.meanLine = info.baseLine - 30;
    const auto binarize = [&](bool maySharpen) {
        return FindLineThresholds(scan, info, BinarizationMode::Simple, maySharpen);
    };
    {
        const CScopedSetting predefined("Kestrel\\Binarizer\\UsePredefinedThreshold", "1");
        // The value is beyond a byte and must come out as 255; the other two thresholds are not
        // set here and show their defaults. The inner block ends both settings before the
        // sharpening is tried below.
        const CScopedSetting tooLarge("Kestrel\\Binarizer\\PredefinedThresholdDark", "300");
        const CThresholdRows rows = binarize(false).thresholds;
        const int x = scan.Width() / 2;
        EXPECT_THAT((std::array{ rows.light[x], rows.normal[x], rows.dark[x] }), testing::ElementsAre(64, 128, 255));
    }
    // Ink of 220 with a noise of 4 does not pass 224, so a value of 255 can only come from
    // sharpening, which overshoots at edges. It takes both the setting and the caller's consent.
    const auto darkest = [&](bool maySharpen) { return std::ranges::max(binarize(maySharpen).image.Pixels()); };
    EXPECT_LT(darkest(true), 230);
    const CScopedSetting sharpening("Kestrel\\Binarizer\\UseGraySharpeningFilter", "1");
    EXPECT_LT(darkest(false), 230);
    EXPECT_EQ(darkest(true), 255);
}

TEST_F(Backgrounds, ThresholdsCanBeFittedToThePaperWhenTheInkIsTooThinToBeFlat)
{
    // Leaves lines one pixel wide along the right and lower edges of the letters. The blur takes
    // an upright one from 250 down to about 160, so hardly any ink reaches its full darkness.
    print = SubtractRLEImages(DilateSquare(print, 1), print);
    const CGrayImage scan = Scan([](bool ink, double) { return ink ? 250 : 25; }, 8);
    const auto binarize = [&] { return BinarizeLine(scan, info, BinarizationMode::Full, false).images[MainLevel]; };
    const CRLEImage usual = binarize();
    const CScopedSetting fitting("Kestrel\\Binarizer\\FitToSingleCluster", "1");
    const CRLEImage fitted = binarize();
    EXPECT_GT(fitted.GetTotalBlackPixelCount(), usual.GetTotalBlackPixelCount());
    // DilateSquare grows to the right and down, so growing by 2 and moving back by 1 gives a
    // margin of one pixel on every side. That is as far as the blur reaches, so ink beyond it
    // would be noise in the paper.
    const CRLEImage blurredPrint = DilateSquare(print, 2).Pad(0, 0, 1, 1).Crop(print.Rect().Shifted(1, 1));
    EXPECT_EQ(SubtractRLEImages(fitted, blurredPrint).GetRunCount(), 0);
}

TEST_F(Backgrounds, ScriptsWithFaintStrokesGetBolderLevels)
{
    const CGrayImage scan = Scan([](bool ink, double) { return ink ? 220 : 25; }, 8);
    // The languages are looked up during the call, so each call sees what was set just before it.
    const auto binarize = [&] { return BinarizeLine(scan, info, BinarizationMode::Full, false).images; };
    const auto latin = binarize();
    EXPECT_EQ(latin[SecondPassLevel], latin[BoldLevel]);

    params.languages.vietnamese = true;
    const auto vietnamese = binarize();
    EXPECT_EQ(vietnamese[MainLevel], latin[MainLevel]);
    EXPECT_EQ(vietnamese[SecondPassLevel], BinarizeLine(scan, info, BinarizationMode::Simple, false).images[MainLevel]);

    // Clears the earlier language first, so that the comparison shows the effect of the new one
    // alone.
    params.languages = {};
    params.languages.cjk = true;
    EXPECT_GT(binarize()[MainLevel].GetTotalBlackPixelCount(), latin[MainLevel].GetTotalBlackPixelCount());
}

TEST_F(Backgrounds, EmptyPaperStaysWhiteAndNoImageIsTooSmall)
{
    // The ink flag is ignored, so the scan holds nothing but noise around one shade, even a middle
    // gray that could pass for ink.
    for (const int paper : { 0, 30, 128 }) {
        CTopLevelLineImage line(Scan([paper](bool, double) { return paper; }, 8), info);
        EXPECT_EQ(line.GetLevelImage(MainLevel).GetRunCount(), 0) << paper;
    }
    for (int round = 0; round < 300; ++round) {
        // The first round gives a single pixel, and later ones up to 300 by 60, at resolutions
        // from 50 to 649. The mean line stays above the baseline, so the letter height is at least
        // 1.
        CGrayImage noise(1 + Below(round + 1), 1 + Below(round / 5 + 1), 50 + Below(600));
        const int lightest = Below(256);
        const int range = 1 + Below(256);
        // A range of 1 gives a flat image. The minimum keeps the sum within a byte, which often
        // leaves many pixels fully dark.
        std::ranges::generate(noise.MutablePixels(), [&] { return std::min(lightest + Below(range), 255); });
        info.bottom = info.baseLine = noise.Height();
        info.meanLine = Below(noise.Height());
        info.textType.Set(TextType::CleanPaper, round % 2 == 0);
        CTopLevelLineImage line(noise, info);
        // The result is not looked at; the call just has to get through images this small.
        line.GetExtendedContrastImage();
        EXPECT_TRUE(line.GetLevelImage(BoldLevel).IsValid());
    }
}

TEST_F(Backgrounds, ColumnsWithoutDataStayWhite)
{
    CGrayImage scan = Scan([](bool ink, double) { return ink ? 220 : 25; }, 4);
    constexpr int Margin = 150;
    // Marks the first columns as having no data. The thresholds found there must lie above this
    // value, or the whole margin would turn black.
    for (int y = 0; y < scan.Height(); ++y)
        std::ranges::fill(scan.MutableRow(y).first(Margin), ReservedBackgroundGray);
    for (const BinarizationMode mode : { BinarizationMode::Full, BinarizationMode::Simple }) {
        CThresholdRows rows(scan.Width());
        CDoubtfulColumns doubtful;
        BinarizeStrip(scan, { 0, scan.Width() }, mode, rows, doubtful);
        EXPECT_GT(std::ranges::min(std::span(rows.dark).first(Margin)), ReservedBackgroundGray);
    }
}

TEST_F(Backgrounds, CoarseLinesAreDoubledAndLowContrastGetsASecondTry)
{
    info.textType.Set(TextType::CleanPaper);
    CTopLevelLineImage line(Scan([](bool ink, double) { return ink ? 110 : 80; }, 6, 200), info);
    EXPECT_EQ(line.Resolution(), 400);
    EXPECT_EQ(line.LineInfo().baseLine, 2 * info.baseLine);
    // The line works at twice the resolution of the scan, so its images are halved before they are
    // compared with the print. Doubled sizes are even, so halving returns the exact size.
    EXPECT_LT(ErrorOf(line.GetLevelImage(MainLevel).Halve()), 0.35);

    // Ink and paper are only 30 apart before blur and noise, which is what calls for the second
    // try. Its image is doubled as well.
    const Vsk::CPtr<CTopLevelLineImage> enhanced = line.GetExtendedContrastImage();
    ASSERT_TRUE(enhanced);
    EXPECT_LT(ErrorOf(enhanced->GetLevelImage(MainLevel).Halve()), 0.35);
}

TEST_F(Backgrounds, DotsAreWhitenedInTheGrayImage)
{
    // The dots are three pixels square, thirty columns and ten rows apart, and 3 is the size to be
    // found. The plain print must give no size at all, even though it has dots of its own.
    const CRLEImage dotted = PrintedOn([](int x, int y) { return x % 30 < 3 && y % 10 >= 7; });
    EXPECT_EQ(FindGrayTextureDotSize(dotted, info, 300), 3);
    EXPECT_EQ(FindGrayTextureDotSize(print, info, 300), std::nullopt);

    CGrayImage gray(dotted.Width(), dotted.Height(), 300);
    std::ranges::copy(RLEImageToByteRaster(dotted), gray.MutablePixels().begin());
    // There is one threshold for each column, all equal, so that a change in the result can only
    // come from the whitening.
    const Thresholds middle(gray.Width(), 128);
    // At least a third of the error must go.
    EXPECT_LT(ErrorOf(BinarizeByThresholds(middle, RemoveGrayTexture(gray, info, middle, 3))), ErrorOf(dotted) * 2 / 3);
}

TEST_F(Backgrounds, ADropCapitalGetsOneThreshold)
{
    print = RenderText(CTypeface("LiberationSerif-Regular.ttf"), U"R", { .pointSize = 48 }).image;
    // The line geometry is left as it was for the old print, which does no harm because the search
    // for a single threshold is not given it.
    const CGrayImage scan = Scan([](bool ink, double) { return ink ? 130 : 50; }, 8);
    for (const BinarizationMode mode : { BinarizationMode::Full, BinarizationMode::Simple }) {
        const std::optional<int> threshold = FindGlobalThreshold(scan, mode);
        // The result may be empty, so it is checked before it is read.
        ASSERT_TRUE(threshold);
        EXPECT_LT(ErrorOf(ByteRasterToRLEImage(scan.Pixels(), scan.Width(), scan.Height(), *threshold)), 0.15);
    }
}

} // namespace
} // namespace Kestrel

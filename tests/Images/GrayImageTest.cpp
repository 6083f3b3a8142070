/*
 * Checks the conversion of colour to gray, the filters on gray images and the coarser grey bitmap.
 * Gray values are inverted, with 0 for white and 255 for black, and the value 1 is set apart for
 * pixels without data, which the filters must neither spread nor average in.
 */
#include "Images/Gray/GrayFilters.h"
#include "Images/Raster/GreyBitmap.h"
#include "Images/Raster/RasterImage.h"
#include "Support/Images/Picture.h"

#include <gmock/gmock.h>

namespace Kestrel {
namespace {

using testing::ElementsAre;

template <class Image, class Pixel>
Image RowOf(std::initializer_list<Pixel> pixels)
{
    Image image(static_cast<int>(pixels.size()), 1, 300);
    std::ranges::copy(pixels, image.MutablePixels().begin());
    return image;
}

TEST(GrayImage, OnlyPixelsWithoutDataGetTheReservedValue)
{
    const auto color = RowOf<CColorImage, std::uint32_t>({ 0xFFFFFF, 0xFEFEFE, 0xFEFEFF, 0x7F7F7F, 0x0000FF, 0 });
    // 0xFEFEFE is the colour that gives the reserved 1, while its neighbour 0xFEFEFF gives 0. Red
    // sits in the low byte and weighs 0.299, so it gives 255 - 76 = 179.
    EXPECT_THAT(ToGray(color).Pixels(), ElementsAre(0, 1, 0, 131, 179, 255));
    EXPECT_TRUE(std::ranges::equal(FromPlanes(SplitPlanes(color)).Pixels(), color.Pixels()));

    const CGrayImage doubled = Upscale2x(RowOf<CGrayImage, std::uint8_t>({ 1, 0, 4, 10, 200 }));
    EXPECT_THAT(doubled.Row(0), ElementsAre(1, 1, 0, 0, 4, 0, 10, 125, 200, 220));
    EXPECT_EQ(doubled.Resolution(), 600);
}

TEST(GrayFilters, OpeningsKeepWhatTheirShapeFitsInto)
{
    const CRLEImage shapes = Picture({ "...................", "...................", "...................",
                                       "..#..##..###.......", ".....##..###.####..", ".........###.......",
                                       "...................", "...................", "..................." });
    const auto opened = [&](void (*open)(CGrayImage&)) {
        CGrayImage gray(shapes.Width(), shapes.Height(), 300);
        std::ranges::copy(RLEImageToByteRaster(shapes), gray.MutablePixels().begin());
        open(gray);
        const CRLEImage result = ByteRasterToRLEImage(gray.Pixels(), gray.Width(), gray.Height());
        // Cropping leaves just the shape that survived, wherever it stood among the dot, the small
        // square, the block and the line.
        return result.Crop(result.GetBlackBounds());
    };
    for (const auto open : { OpenGrayHalfRing, OpenGrayFiveRing, OpenGrayRank4 })
        EXPECT_EQ(opened(open), Picture({ ".#.", "###", ".#." }));
    EXPECT_EQ(opened(OpenGrayLines), Picture({ "###.....", "###.####", "###....." }));
}

TEST(GrayFilters, ConvolutionTakesMissingNeighboursForThePixelItself)
{
    constexpr int Box[] = { 1, 1, 1, 1, 1, 1, 1, 1, 1 };
    EXPECT_THAT(ConvolveGrayImage(RowOf<CGrayImage, std::uint8_t>({ 1, 90, 180 }), Box, 1, 9).Pixels(),
                ElementsAre(1, 100, 170));
}

TEST(GreyBitmap, ShrinksByAveragingAndGrowsByRepeating)
{
    CGreyBitmap bitmap(5, 1, 10);
    std::ranges::copy(std::array<std::int16_t, 5>{ 0, 4, 9, 10, 10 }, bitmap.Cells().begin());
    const CGreyBitmap small = bitmap.Resize(2, 2);
    EXPECT_THAT(small.Cells(), ElementsAre(5, 10, 5, 10));
    // Half of the full scale becomes 128, and each row is filled up with zeros to four bytes.
    EXPECT_THAT(small.CreateDisplayBitmap(), ElementsAre(128, 255, 0, 0, 128, 255, 0, 0));
    EXPECT_EQ(small.Resize(5, 1).WithFullScale(3).At(2, 0), 2);
}

} // namespace
} // namespace Kestrel

/*
 * Paints onto a small colour canvas through a scaled view and compares the pixels that turned red
 * with a picture. A last test covers the printing of fixed-point numbers.
 */
#include "Images/Drawing/DrawTools.h"

#include "Support/Images/Picture.h"

#include <gtest/gtest.h>

namespace Kestrel {
namespace {

constexpr uint32_t White = 0xFFFFFF;
constexpr uint32_t Red = 0x0000FF;

template <class Draw>
CRLEImage Drawn(int width, int height, Vsk::rational scale, Draw draw)
{
    CColorImage picture(width, height, 300, White);
    // The origin is in canvas pixels and is not scaled: at scale 2, column 0 stays empty and
    // column x starts at 1 + 2 * x.
    CDrawingView view(picture, { 1, 0 }, scale);
    draw(view);
    return PictureWhere(width, height, [&](int x, int y) { return picture.At(x, y) == Red; });
}

TEST(DrawTools, MagnifiesAnImageAndClipsIt)
{
    const auto draw = [](CDrawingView& view) { view.DrawImage({ 0, 0 }, Picture({ "#.#", ".#." }), Red); };
    EXPECT_EQ(Drawn(6, 3, 2, draw), Picture({ ".##..#", ".##..#", "...##." }));
}

TEST(DrawTools, ContoursRunAlongCornersAndLinesThroughCentres)
{
    const auto outline = [](CDrawingView& view) { view.DrawContours(CContourImage(Picture({ "#" })), Red); };
    EXPECT_EQ(Drawn(4, 3, 2, outline), Picture({ ".###", ".#.#", ".###" }));

    const CImagePoint pixels[] = { { 0, 0 }, { 1, 1 } };
    const auto line = [&](CDrawingView& view) { view.DrawPolyline(pixels, Red); };
    // Centres lie half a pixel in: (1, 1) becomes 1 + 2 * 1.5 = 4 across and 2 * 1.5 = 3 down.
    EXPECT_EQ(Drawn(5, 4, 2, line), Picture({ ".....", "..#..", "...#.", "....#" }));
}

TEST(FixedNumber, PrintsThreeDecimalsAndTheInfinities)
{
    EXPECT_EQ(FixedToString(CFixedNumber::FromRatio(-1, 2)), "-0.500");
    EXPECT_EQ(FixedToString(CFixedNumber::FromRaw(INT32_MAX)), "+inf");
}

} // namespace
} // namespace Kestrel

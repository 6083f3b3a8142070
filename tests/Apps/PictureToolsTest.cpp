// The fast ways of the host, against Leptonica's.
#include "Input/Decoders.h"
#include "Layout/Picture/PictureSteps.h"

#include <gmock/gmock.h>

#include <random>

namespace Kestrel {
namespace {

using namespace testing;

// GoogleTest builds a new fixture for each test and random_ starts from its default seed, so a
// failure comes back with the same picture.
class PictureTools : public Test {
protected:
    int Random(int limit) { return int(random_() % limit); }

    // With flat parts, slopes in each direction and grain, so that an encoder finds a use for every filter.
    CPix RandomColors(int width, int height)
    {
        const CPix picture = Own(pixCreate(width, height, 32));
        for (int y = 0; y < height; ++y) {
            // Grain is at least 1, since Random divides by its limit. Rows 0 to 7 get Random(1),
            // which is 0 and adds no noise; in rows 16 to 23 grain reaches up to 1 + 2 * 19 = 39.
            const int grain = 1 + y / 8 % 3 * Random(20), slope = y / 24 % 4, shade = y / 3 * 17 % 100;
            for (int x = 0; x < width; ++x) {
                const int level = slope == 0 ? shade : slope * x + y + Random(grain);
                pixSetRGBPixel(picture.get(), x, y, level % 256, (level + x) % 256, level / 2 % 256);
            }
        }
        return picture;
    }

    static std::string WritePng(const CPix& picture)
    {
        l_uint8* bytes = nullptr;
        size_t size = 0;
        pixWriteMemPng(&bytes, &size, picture.get(), 0);
        const std::string png(reinterpret_cast<const char*>(bytes), size);
        lept_free(bytes);
        return png;
    }

    static bool AreEqual(const CPix& one, const CPix& other)
    {
        l_int32 areEqual = 0;
        pixEqual(one.get(), other.get(), &areEqual);
        return areEqual;
    }

private:
    std::mt19937 random_;
};

TEST_F(PictureTools, BinarizeAsLeptonicaDoes)
{
    // A binary row is packed in words of 32 pixels, so 31, 32 and 33 end one short of a word, on
    // it and one past it, where a loop over whole words goes wrong first.
    for (const int width : { 1, 31, 32, 33, 65, 200 }) {
        const CPix gray = Own(pixConvertRGBToGray(RandomColors(width, 30).get(), 0, 0, 0));
        for (const int threshold : { 1, 127, 128, 255 })
            EXPECT_TRUE(AreEqual(Binarize(gray, threshold), Own(pixThresholdToBinary(gray.get(), threshold))))
                << width << ", " << threshold;
    }
}

TEST_F(PictureTools, EnlargeAsLeptonicaDoes)
{
    for (const int width : { 1, 31, 32, 65, 200 }) {
        const CPix gray = Own(pixConvertRGBToGray(RandomColors(width, 70).get(), 0, 0, 0));
        for (const float scale : { 1.1F, 1.7F, 2.F, 3.33F, 4.F })
            EXPECT_TRUE(AreEqual(Enlarge(gray, scale), Own(pixScaleGrayLI(gray.get(), scale, scale))))
                << width << ", " << scale;
    }
}

TEST_F(PictureTools, OnlyPixelsWithoutNeighboursAreLone)
{
    const CPix page = Own(pixCreate(70, 9, 1));
    // Pairs that touch across a word of 32 pixels or at an edge: 31 and 32 by a corner, 63 and 64
    // side by side in the last row. The lone pixels are added after the copy for comparison; (34,
    // 1) has one white column between it and (32, 1).
    for (const CPoint pixel : { CPoint{ 31, 0 }, { 32, 1 }, { 0, 4 }, { 1, 3 }, { 63, 8 }, { 64, 8 } })
        pixSetPixel(page.get(), pixel.x, pixel.y, 1);
    const CPix clean = Own(pixCopy(nullptr, page.get()));
    for (const CPoint pixel : { CPoint{ 0, 0 }, { 34, 1 }, { 69, 5 }, { 31, 5 }, { 0, 8 } })
        pixSetPixel(page.get(), pixel.x, pixel.y, 1);
    EXPECT_TRUE(AreEqual(RemoveLonePixels(page), clean));
}

TEST_F(PictureTools, DecodePngOfEveryFilter)
{
    const CPix colors = RandomColors(101, 300);
    const CPix gray = Own(pixCreate(101, 300, 8));
    for (int y = 0; y < 300; ++y) {
        for (int x = 0; x < 101; ++x) {
            l_int32 red = 0, green = 0, blue = 0;
            pixGetRGBPixel(colors.get(), x, y, &red, &green, &blue);
            // The weights add up to 256, so white stays 255. The quotient is cut, not rounded: red
            // 1, green 1 and blue 0 give 227 / 256, which is 0.
            pixSetPixel(gray.get(), x, y, (77 * red + 150 * green + 29 * blue) / 256);
        }
    }
    pixSetResolution(colors.get(), 300, 200);
    const std::string png = WritePng(colors);
    const CPix decoded = DecodePlainPngAsGray(png);
    ASSERT_TRUE(decoded);
    EXPECT_TRUE(AreEqual(decoded, gray));
    EXPECT_EQ(pixGetXRes(decoded.get()), 300);
    EXPECT_EQ(pixGetYRes(decoded.get()), 200);
    EXPECT_TRUE(AreEqual(DecodePlainPngAsGray(WritePng(gray)), gray));

    // Byte 18 belongs to the width, behind 8 bytes of signature and 8 of chunk length and name;
    // the flipped bit turns 101 into 357. The checksum of the chunk no longer fits, so the decoder
    // must refuse.
    for (const size_t place : { size_t{ 18 }, png.size() / 2 }) {
        std::string damaged = png;
        damaged[place] ^= 1;
        EXPECT_FALSE(DecodePlainPngAsGray(damaged)) << place;
    }
    EXPECT_FALSE(DecodePlainPngAsGray(png.substr(0, png.size() / 2)));
}

} // namespace
} // namespace Kestrel

/*
 * Measures a dark bar on a light ground, four pixels wide and twenty high, and expects its width,
 * area and colours.
 */
#include "Page/Text/CharacterAppearance.h"

#include <gmock/gmock.h>

namespace Kestrel {
namespace {

using testing::FieldsAre;

TEST(CharacterAppearance, AGrayBarHasItsWidthUpToItsDarknessAndItsColour)
{
    CGrayImage gray(10, 30, 300, 20);
    for (int y = 5; y < 25; ++y)
        std::ranges::fill(gray.MutableRow(y).subspan(3, 4), 200);
    const CColorImage noColor;
    const CCharacterPixels pixels{ gray, noColor, { 0, 0, 10, 30 }, false, 110, 150, 60 };

    CTextCharacter record;
    FillGrayProfile(pixels, record);
    FillCharacterColors(pixels, record);
    // Each entry holds a level, a width in tenths of a pixel and an area. Darkness 200 becomes the
    // colour 255 - 200 = 0x37.
    EXPECT_THAT(record.grayProfile[1], FieldsAre(16, 100, 300));
    EXPECT_THAT(record.grayProfile[12], FieldsAre(192, 40, 80));
    EXPECT_THAT(record.grayProfile[13], FieldsAre(208, 1, 1));
    EXPECT_THAT(record.textColor, testing::Optional(FieldsAre(0x373737, 80)));
    EXPECT_THAT(record.backgroundColor, testing::Optional(FieldsAre(0xEBEBEB, 220)));
}

} // namespace
} // namespace Kestrel

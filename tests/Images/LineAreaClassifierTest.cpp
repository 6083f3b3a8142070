/*
 * Checks which marks above and below the letters of a text line are kept as part of them and which
 * are dropped as scraps or as strokes of a neighbouring line. Each case draws the same letters
 * plus one mark and expects the filtered picture to be either unchanged or free of exactly that
 * mark. The languages of the text can change the verdict on the same shape.
 */
#include "Images/Areas/LineAreaClassifier.h"

#include "Graphemes/Languages/ActiveParams.h"
#include "Support/Images/Picture.h"

#include <gtest/gtest.h>

namespace Kestrel {
namespace {

constexpr int Width = 400;
constexpr int Height = 60;

// Small letters stand in the rows [24, 44).
CLineImageInfo Line()
{
    CLineImageInfo line;
    line.meanLine = 24;
    line.baseLine = 44;
    line.bottom = Height;
    return line;
}

TEST(LineAreaClassifier, KeepsMarksOnlyWhereALetterCarriesThem)
{
    const CRect small(100, 24, 116, 44);
    const CRect capital(160, 12, 180, 44);
    // Together with the upper bar among the cases this makes a Xi of three bars that do not touch.
    const CRect middleOfXi(202, 26, 214, 29);
    const CRect footOfXi(200, 41, 216, 44);
    CLanguageSwitches thai;
    thai.thai = true;
    CLanguageSwitches vietnamese;
    vietnamese.vietnamese = true;
    CLanguageSwitches both = thai;
    both.vietnamese = true;
    // Some rectangles come twice with different languages, such as the bar from 90 to 140, dropped
    // by default and kept for Thai. Position counts too: a mark in the rows 0 to 8 is kept 4 rows
    // above the capital but dropped 16 rows above the small letter.
    const struct {
        const char* what;
        CRect mark;
        bool isKept;
        CLanguageSwitches languages{};
    } cases[] = {
        { "a high dot over a letter", { 106, 10, 110, 15 }, true },
        { "an accent at the top edge over a capital", { 166, 0, 174, 8 }, true },
        { "a descender of the line above", { 104, 0, 112, 8 }, false },
        { "a blot with no letter under it", { 250, 6, 256, 12 }, false },
        { "an underline of the line above", { 90, 15, 140, 18 }, false },
        { "the macron of an a", { 102, 14, 114, 17 }, true },
        { "the upper bar of a Xi", { 200, 12, 216, 15 }, true },
        { "a long Thai vowel sign", { 90, 15, 140, 18 }, true, thai },
        { "a stacked tone mark", { 104, 2, 112, 8 }, true, vietnamese },
        { "the same in Latin", { 104, 2, 112, 8 }, false },
        { "a scrap beside the top of a capital", { 183, 9, 189, 13 }, false },
        { "a scrap far under a letter without a descender", { 100, 54, 107, 57 }, false },
        { "a comma", { 120, 41, 124, 50 }, true },
        { "an ascender of the line below", { 104, 54, 108, 60 }, false },
        { "a dot below a Vietnamese letter", { 106, 48, 110, 53 }, true, vietnamese },
        { "a vowel below a Thai letter, beside Vietnamese", { 101, 48, 115, 58 }, true, both },
        { "a single pixel", { 130, 30, 131, 31 }, false },
    };
    for (const auto& [what, mark, isKept, languages] : cases) {
        const CRLEImage image = PictureOfRects(Width, Height, { small, capital, middleOfXi, footOfXi, mark });
        const CRLEImage without = PictureOfRects(Width, Height, { small, capital, middleOfXi, footOfXi });
        const CRLEImage filtered = CLineAreaClassifier(Line(), image, 300, languages).CreateFilteredImage();
        // Comparing whole pictures also proves that the letters themselves are left untouched.
        EXPECT_TRUE(filtered == (isKept ? image : without)) << what;
    }
}

TEST(LineAreaClassifier, NoticesABlackBlockOfAnInch)
{
    // The block fills the full height of the line. At a resolution of 300 an inch is 300 pixels,
    // so a width of 299 is just too narrow.
    const auto isSolid = [](int width) {
        return CLineAreaClassifier(Line(), PictureOfRects(Width, Height, { { 0, 0, width, Height } }), 300, {})
            .HasSolidBlock();
    };
    EXPECT_TRUE(isSolid(300));
    EXPECT_FALSE(isSolid(299));
}

} // namespace
} // namespace Kestrel

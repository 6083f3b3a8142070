/*
 * Places a rendered initial on an otherwise white page, lets the finder read it, and checks which
 * letter it finds, which lines it stands beside and what part of the block it takes from the text.
 * Each test goes through Search, which fills the block and finder of the fixture; the checks then
 * read those two, so they concern the latest search only.
 */
#include "Lines/DropCapitals.h"
#include "Patterns/RecognizerPatternsManager.h"
#include "Rendering/RenderedText.h"
#include "Support/Images/Picture.h"
#include "Support/Lines/TestLines.h"

#include <gmock/gmock.h>

namespace Kestrel {
namespace {

// A block of four lines whose picture holds nothing but the initial.
class DropCapitals : public testing::Test {
protected:
    void Search(const CRLEImage& initial, const CRect& area, double slant = 0, bool isInverted = false)
    {
        constexpr size_t BytesPerRow = 100;
        std::vector<uint8_t> bits(BytesPerRow * 300);
        for (const CRLERow& row : initial.Rows()) {
            for (const CRLERun run : row) {
                for (int x = run.start; x < run.end; ++x) {
                    // The leftmost pixel of a byte is its highest bit: column 10 is bit 0x20 of
                    // byte 1.
                    bits[row.y * BytesPerRow + x / 8] |= 0x80 >> x % 8;
                }
            }
        }
        CPageImage image(800, 300, 300, { bits.data(), BytesPerRow });
        image.SetSlant(slant);
        // Assigning the whole block also empties its lines. Tests that search twice need this, or
        // four more lines would be added to the old ones.
        block = { .image = &image, .area = CRect(0, 0, 800, 300), .dropCaps = { { area, 0, isInverted } } };
        for (int top = 0; top < 240; top += 60) {
            block.lines.push_back({ top, top + 25, top + 45, top + 60 });
        }
        finder = {};
        finder.FindDropCaps(block);
    }

    static CRLEImage Initial(std::u32string_view letter)
    {
        return RenderText(CTypeface("LiberationSerif-Regular.ttf"), letter, { .pointSize = 48 }).image;
    }

    CDefaultParams params;
    CRecognizerPatternsManager patterns;
    // Has to come after patterns, which it refers to: members are built in this order and
    // destroyed in reverse.
    Vsk::CScopedCurrent<CRecognizerPatternsManager> currentPatterns{ patterns };
    CPageBlock block;
    CDropCapFinder finder;
};

TEST_F(DropCapitals, InitialIsReadAndLeftOutOfTheBlock)
{
    const CRLEImage initial = Initial(U"R");
    const CRect ink = initial.GetBlackBounds();
    Search(initial, ink.Inflated(3, 3));

    ASSERT_THAT(finder.GetLineDropCapitals({ .lineNumber = 1 }), testing::ElementsAre(0));
    EXPECT_THAT(finder.GetLineDropCapitals({ .lineNumber = 1, .scaleShift = -8 }), testing::IsEmpty());
    EXPECT_EQ(finder[0].result.front().grid, "R"_grid);
    // A scale shift of 1 doubles the page coordinates before the line's own left is taken off, so
    // ink from column 6 would start at 2.
    EXPECT_EQ(finder.GetImageForLine(0, { .left = 10, .scaleShift = 1 }).rect.left, 2 * ink.left - 10);
    // The region reaches from the block's left edge to the right of the area, and down at least to
    // row 180, where the third line ends. Ink down to row 170 gives 181, ink down to 190 gives
    // 194.
    EXPECT_EQ(finder.GetBlockRegion(block).GetRect(),
              CRect(0, ink.top - 3, ink.right + 3, std::max(180, ink.bottom + 3) + 1));
}

TEST_F(DropCapitals, AnIWithSerifsIsRead)
{
    const CRLEImage initial = Initial(U"I");
    Search(initial, initial.GetBlackBounds());
    ASSERT_TRUE(finder.HasDropCapOnLine(0));
    EXPECT_EQ(finder[0].result.front().grid, "I"_grid);
}

TEST_F(DropCapitals, InitialOnASlantedPageIsReadUpright)
{
    CRLEImage initial = Initial(U"R");
    // A shift of 1 column in 2 rows is a slant of about 26.6 degrees, so that slant straightens
    // the letter and its opposite leans it further.
    initial.Shear(1, 2);
    const auto isRead = [&](double slant) {
        Search(initial, initial.GetBlackBounds(), slant);
        return finder.HasDropCapOnLine(0) && finder[0].result.front().grid == "R"_grid;
    };
    EXPECT_TRUE(isRead(26.6));
    EXPECT_FALSE(isRead(-26.6));
}

TEST_F(DropCapitals, MarginThatIsLeftOutLiesWhereTheLinesBegin)
{
    const CRLEImage initial = Initial(U"R").Pad(100, 0, 0, 0);
    const CRect ink = initial.GetBlackBounds();
    const auto columnsLeftOut = [&](bool hasLeftToRightLanguage) {
        CTextLanguage& text = params.params.textLanguage;
        text.languages.resize(2);
        // The text and its first language stay right to left in both cases. One left-to-right
        // language is enough to move the margin to the left side.
        text.isRightToLeft = text.languages[0].isRightToLeft = true;
        text.languages[1].isRightToLeft = !hasLeftToRightLanguage;
        Search(initial, ink);
        const CRect rect = finder.GetBlockRegion(block).GetRect();
        return std::pair(rect.left, rect.right);
    };
    EXPECT_EQ(columnsLeftOut(false), std::pair(ink.left, 800));
    EXPECT_EQ(columnsLeftOut(true), std::pair(0, ink.right));
}

TEST_F(DropCapitals, AnAreaEndsWithThePage)
{
    const CRLEImage panel = Initial(U"R").Invert();
    // The area begins 2 pixels outside the page on two sides, and the letter is white on a black
    // panel.
    Search(panel, { -2, -2, panel.Width(), panel.Height() }, 0, true);
    ASSERT_TRUE(finder.HasDropCapOnLine(0));
    EXPECT_EQ(finder[0].result.front().grid, "R"_grid);
}

TEST_F(DropCapitals, WhatIsNoSingleLetterStaysInTheBlock)
{
    Search(Initial(U"R"), { 0, 0, 500, 300 });
    EXPECT_FALSE(finder.HasDropCapOnLine(0)) << "it fills too little of its area";
    // The two bars cover 140 of the 150 rows over the full width, so too little ink cannot be the
    // reason for refusing them.
    Search(PictureOfRects(100, 150, { { 0, 0, 100, 70 }, { 0, 80, 100, 150 } }), { 0, 0, 100, 150 });
    EXPECT_FALSE(finder.HasDropCapOnLine(0)) << "two parts, one above the other";
    EXPECT_TRUE(finder.GetBlockRegion(block).IsEmpty());
}

} // namespace
} // namespace Kestrel

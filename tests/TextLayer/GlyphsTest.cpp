// From the layer that a host gives to the glyphs of a line.
#include "Lines/Kinds/ItalicLine.h"
#include "Support/Images/PageImages.h"
#include "Support/Images/Picture.h"
#include "Support/Lines/TestLines.h"
#include "TextLayer/CoordsConverter.h"
#include "TextLayer/CutZones.h"
#include "TextLayer/LineGlyphs.h"
#include "TextLayer/StripBinarizer.h"

#include <gmock/gmock.h>

#include <climits>
#include <random>

namespace Kestrel {
namespace {

using enum GlyphStyle;

// Letters 20 wide, on a base line at row 60.
CLayerRun RunOf(std::u16string_view text, int left, int paintOrder = 0, uint32_t color = 0)
{
    // The boxes touch: "ab" from 10 gives 10 to 30 and 30 to 50, both in rows 30 to 70.
    CLayerRun run{ .paintOrder = paintOrder, .fontSize = 40, .glyphHeight = 20, .fillColor = color };
    for (const char16_t code : text) {
        run.characters.push_back({ code, code, { left, 60 }, { left, 30, left + 20, 70 } });
        left += 20;
    }
    return run;
}

// Builds the glyphs of one line from runs given by a test. Paths and pictures that a test puts in
// the layer stay for its later calls, while the runs are replaced each time.
class Glyphs : public testing::Test {
protected:
    CXLineGlyphs Select(std::vector<CLayerRun> runs, const CRect& line = { 0, 25, 400, 75 })
    {
        layer.runs = std::move(runs);
        // Replaces the former page, so glyphs from an earlier call should not be used after a
        // later one.
        page.emplace(block.area.GetRect(), layer, fonts);
        return BuildLineGlyphs(*page, block, line, {});
    }

    // Marks a bold glyph with "*" after its text.
    std::u16string TextOf(std::vector<CLayerRun> runs, const CRect& line = { 0, 25, 400, 75 })
    {
        std::u16string text;
        for (const CXGlyph& glyph : Select(std::move(runs), line).glyphs)
            text += glyph.text + (glyph.Has(Bold) ? u"*" : u"");
        return text;
    }

    const CPageImage image = ToPageImage(CRLEImage::Blank(400, 100));
    const CPageBlock block{ &image, CRect(0, 0, 400, 100) };
    CTextLayer layer{ .fonts = { {} } };
    CFontTable fonts;
    std::optional<CXTextPreprocessor> page;
};

TEST_F(Glyphs, WhatIsPrintedOverOtherTextReplacesIt)
{
    // The same text printed again 2 columns further on counts once, as bold. In gray the second
    // print is dropped without making the first bold, and at a distance of 9 both remain.
    EXPECT_EQ(TextOf({ RunOf(u"ab", 10), RunOf(u"ab", 12, 1) }), u"a*b*");
    EXPECT_EQ(TextOf({ RunOf(u"ab", 10), RunOf(u"ab", 12, 1, 0x808080) }), u"ab") << "a shadow";
    EXPECT_EQ(TextOf({ RunOf(u"a", 10), RunOf(u"a", 19, 1) }), u"aa") << "too far apart";
    // White text painted later hides what lies under it; with equal paint order, as in the next
    // case, both stay.
    EXPECT_EQ(TextOf({ RunOf(u"ab", 10, 1, 0xFFFFFF), RunOf(u"xy", 11) }), u"ab");
    EXPECT_EQ(TextOf({ RunOf(u"a", 10, 0, 0xFFFFFF), RunOf(u"x", 11) }), u"ax") << "neither is on top";
    // The space lies at 30 to 50, just where "x" is printed, and gives way to it.
    EXPECT_EQ(TextOf({ RunOf(u"a b", 10), RunOf(u"x", 30, 1) }), u"axb");
}

TEST_F(Glyphs, ALineHasThoseThatLieMostlyOnIt)
{
    // The letters fill 10 to 90, so "b" and "c" lie wholly within 30 to 70, and "a" and "d"
    // outside.
    EXPECT_EQ(TextOf({ RunOf(u"abcd", 10) }, { 30, 25, 70, 75 }), u"bc");
    // The line covers rows 50 to 70 of boxes that span 30 to 70; exactly half is not enough.
    EXPECT_EQ(TextOf({ RunOf(u"abcd", 10) }, { 0, 50, 400, 100 }), u"");
    EXPECT_EQ(TextOf({ RunOf(u"   ", 10) }), u"");

    layer.paths = { { { 0, 65, 100, 67 } } };
    // The picture covers the whole block at paint order 5. A letter of order 6 lies above it and
    // is kept, but one of order 4 beneath it leaves the line with no glyphs, not even the visible
    // one.
    layer.pictures = { { { 0, 0, 400, 100 }, 5 } };
    EXPECT_TRUE(Select({ RunOf(u"a", 10, 6) }).hasOtherInk);
    EXPECT_EQ(TextOf({ RunOf(u"a", 10, 6) }), u"a");
    EXPECT_EQ(TextOf({ RunOf(u"a", 10, 6), RunOf(u"b", 30, 4) }), u"");
}

TEST_F(Glyphs, BoxesAndCodesAreMadePlain)
{
    // The length is given because the text contains a null character, which would otherwise end
    // it. That character is dropped, and the minus sign becomes a hyphen.
    CLayerRun run = RunOf({ u"\u2212\0bcd", 5 }, 10);
    run.characters[2].box = { 70, 70, 50, 30 };
    run.characters[3].box = { 70, -100, 90, 70 };
    // A height of 170 rows is not believed: the box keeps its columns and gets rows 20 to 80
    // around the base line at 60.
    run.characters[4].box = { INT_MIN, INT_MIN, INT_MIN + 5, INT_MAX };
    run.characterSpacing = 8.5;
    EXPECT_EQ(TextOf({ run }), u"-bc");
    const CXLineGlyphs line = Select({ run });
    // The box was given with its corners exchanged. Once in order it is 50 to 70, and the
    // character spacing of 8.5 is taken off its right side, which leaves 61.
    EXPECT_EQ(line.glyphs.at(1).box, CRect(50, 30, 61, 70));
    EXPECT_EQ(line.glyphs.at(2).box, CRect(70, 20, 90, 80));
}

TEST_F(Glyphs, AMeasureWithoutSenseSpoilsNothingAroundIt)
{
    // A box a billion columns wide lies over the good "a", which must neither vanish nor turn
    // bold.
    CLayerRun endless = RunOf(u"a", 0, 1);
    endless.characters[0].origin.y = INT_MIN;
    endless.characters[0].box = { -500'000'000, 30, 500'000'000, 70 };
    EXPECT_EQ(TextOf({ RunOf(u"a", 10), endless }), u"a");

    CLayerRun below = RunOf(u"a b", 10);
    CLayerRun above = RunOf(u"x", 30, 1);
    // Even with an absurd glyph height, "x" must still find the space that it replaces.
    below.glyphHeight = above.glyphHeight = 1e30;
    EXPECT_EQ(TextOf({ below, above }), u"axb");
}

TEST_F(Glyphs, ACellMayOverhangItsGlyphALittle)
{
    // The boxes are "a" 10 to 30, "f" 30 to 50, the space 50 to 70 and "b" 70 to 90.
    const CXLineGlyphs line = Select({ RunOf(u"af b", 10) });
    CGlyphFinder finder(line.glyphs);
    // The cell reaches 8 columns past "f", into the space, and is still given to it. Below, a cell
    // that reaches 9 columns past "a", into "f", is given to "a" only with the first flag set.
    EXPECT_EQ(finder.FindLayerCharForCell({ 32, 30, 58, 60 }, false, false), 1);
    EXPECT_EQ(finder.FindLayerCharForCell({ 12, 40, 28, 60 }, false, false), 0);
    EXPECT_EQ(finder.FindLayerCharForCell({ 12, 40, 39, 60 }, false, false), std::nullopt);
    EXPECT_EQ(finder.FindLayerCharForCell({ 12, 40, 39, 60 }, true, false), 0);
}

TEST_F(Glyphs, TheStripIsBinarizedByTheirColours)
{
    // The image holds darkness, the reverse of the colour: 0x37 is 55, and 255 - 55 = 200, the
    // value painted for matching ink.
    const CXLineGlyphs line = Select({ RunOf(u"a", 0, 0, 0x373737), RunOf(u"b", 100, 0, 0x373737) });
    const CLineImageInfo info{ { .baseLine = 25, .meanLine = 10, .bottom = 30, .extentRight = 120 } };
    CGrayImage gray(120, 30, 300);
    const auto paint = [&](int left, int right, uint8_t darkness, int bottom = 25) {
        for (int y = 5; y < bottom; ++y)
            std::ranges::fill(gray.MutableRow(y).subspan(left, right - left), darkness);
    };
    paint(5, 15, 200);
    // This ink lies between the two letters, where the layer has no glyph, and is half as dark as
    // they are.
    paint(50, 55, 100);
    paint(105, 115, 255);
    // The second letter is painted at 255, not at the 200 that its colour calls for.
    EXPECT_FALSE(CXStripBinarizer(gray, line.glyphs, info).Binarize());

    paint(105, 115, 200);
    CXStripBinarizer binarizer(gray, line.glyphs, info);
    ASSERT_TRUE(binarizer.Binarize() && binarizer.AreGapsLighter());
    // The 20 painted rows hold 10 + 5 + 10 columns of ink, 500 pixels; above the level of the gap
    // the 5 in the middle are lost, which leaves 400.
    EXPECT_EQ(binarizer.CreateImage().GetTotalBlackPixelCount(), 500) << "with the last column, and what is in the gap";
    EXPECT_EQ(binarizer.CreateImageAboveGapLevel().GetTotalBlackPixelCount(), 400);

    // Wipes the second letter and paints just rows 5 to 9, above the mean line at 10.
    paint(105, 115, 0);
    paint(105, 115, 200, 10);
    EXPECT_TRUE(CXStripBinarizer(gray, line.glyphs, info).Binarize()) << "a mark above the small letters";

    const CXLineGlyphs white = Select({ RunOf(u"a", 0, 0, 0xFFFFFF) });
    // White letters on a dark band: the paper has darkness 200 and the letter 0, yet the letter
    // must come out black. The first 5 rows carry the reserved value and must give no ink.
    CGrayImage band(20, 30, 300, 200);
    std::ranges::fill(band.MutablePixels().first(20 * 5), ReservedBackgroundGray);
    for (int y = 10; y < 25; ++y)
        std::ranges::fill(band.MutableRow(y).subspan(5, 10), 0);
    CXStripBinarizer onBand(band, white.glyphs, info);
    ASSERT_TRUE(onBand.Binarize());
    EXPECT_EQ(onBand.CreateImage().GetBlackBounds(), CRect(5, 10, 15, 25)) << "nothing from outside the block";
}

TEST_F(Glyphs, ACollapsedSpaceDoesNotHideTheNext)
{
    // Must live while the line is made and its spaces are marked, since it makes the default
    // parameters current.
    CDefaultParams params;
    const auto line = MakeLine(
        PictureOfRects(200, 80, { { 12, 40, 28, 60 }, { 32, 40, 48, 60 }, { 72, 40, 88, 60 }, { 92, 40, 108, 60 } }),
        60, 20);
    CLayerRun run = RunOf(u"ab cd", 10);
    // A space one column wide goes between "a" and "b"; the real one, 50 to 70, follows after "b".
    run.characters.insert(run.characters.begin() + 1, { u' ', u' ', { 30, 60 }, { 30, 30, 31, 70 } });
    const CXLineGlyphs glyphs = Select({ run });
    // Comes after Select, which has filled the font table by then.
    fonts.begin()->second.VoteFontChar(u' ');
    std::vector<CGap> gaps = line->Gaps();
    // All gaps start as letter gaps, so a space found below was set by MarkLayerSpaces.
    for (CGap& gap : gaps)
        gap.SetKind(GapKind::Letter);
    MarkLayerSpaces(*line, glyphs.glyphs, gaps);
    std::vector<int> spaces;
    for (const CGap& gap : gaps)
        if (gap.kind == GapKind::Space)
            spaces.push_back(gap.start);
    // The ink of "b" ends at 48, where the wide gap starts; the narrow one at 28 stays a letter
    // gap.
    EXPECT_THAT(spaces, testing::ElementsAre(48));
}

TEST_F(Glyphs, AShearedPieceLiesAtTheHeightOfItsLettersWhereverItsLineBegins)
{
    CDefaultParams params;
    layer.fonts[0].name = "Demo Italic";
    const CRLEImage image = PictureOfRects(200, 80, { { 12, 40, 28, 60 }, { 32, 40, 48, 60 } });
    // The line and its letters move together, so the origin measured from `left` must be the same
    // for 0 and for 300.
    const auto offsetOf = [&](int left) {
        const CLineParams lineParams{ .left = left, .baseLine = 60, .xHeight = 40, .bodyBottom = 80 };
        const CFragmentImageInfo piece(CreateLine(lineParams, image), 0);
        const CItalicLine line(0, { 1, 4 }, piece, piece.image);
        return FindLineOrigin(line, Select({ RunOf(u"ab", left + 10) }).glyphs).x - left;
    };
    EXPECT_EQ(offsetOf(0), offsetOf(300));
}

TEST(FontData, TheStyleComesFromTheNameAndTheFlags)
{
    // Five equal widths, from which a font without a telling name is taken as fixed in pitch.
    const std::vector<int> even(5, 600);
    // A known name outweighs the flags: Arial is sans serif despite the serif flag, and "regular"
    // cancels the italic one. For "F1", which says nothing, the serif flag decides. Courier is
    // fixed in pitch without any widths.
    const std::pair<CLayerFont, GlyphStyles> cases[] = {
        { { .name = "Arial-BoldItalic", .flags = LayerFontFlag::Serif, .widths = { 1, 2, 3, 4, 5 } },
          { SansSerif, Bold, Italic, Proportional } },
        { { .name = "TIMES", .flags = { LayerFontFlag::Italic, LayerFontFlag::Capitals } },
          { Serif, NormalWeight, Italic, Capitals } },
        { { .name = "F1", .flags = { LayerFontFlag::Serif, LayerFontFlag::Capitals }, .widths = even },
          { NamelessFont, Serif, FixedPitch } },
        { { .name = "DemoFace" }, { SansSerif, NormalWeight } },
        { { .name = "DemoFace", .isImageOnly = true }, NormalWeight },
        { { .name = "courier regular", .flags = LayerFontFlag::Italic }, { SansSerif, NormalWeight, FixedPitch } },
    };
    // Whole sets are compared, so a style too many fails as well as one too few.
    for (const auto& [font, style] : cases)
        EXPECT_EQ(PDFFontExtendedData(font).attributes.ToWord(), style.ToWord()) << font.name;
}

TEST(CoordsConverter, TheInverseUndoesEveryTurn)
{
    for (const int direction : { 0, 1, 2, 3 }) {
        for (const bool isMirrored : { false, true }) {
            // The two measures differ, so an inverse that mixed them up in a quarter turn would
            // show.
            const CCoordsConverter converter{ static_cast<TextDirection>(direction), 100, 70, isMirrored };
            EXPECT_EQ(converter.Inverse().ConvertPoint(converter.ConvertPoint({ 3, 8 })), (CPoint{ 3, 8 }));
        }
    }
}

TEST(ObjectsMap, FindsAllThatMeetARectangleAndNothingFarFromIt)
{
    const CRect page(0, 0, 800, 600);
    // Has the default seed, so the same rectangles come in every run.
    std::mt19937 random;
    const auto draw = [&](int size) {
        const auto below = [&](int limit) { return static_cast<int>(random() % limit); };
        // The corner falls between -50 and 849 across and -50 and 649 down, so some rectangles lie
        // partly or wholly off the page.
        return CRect(0, 0, 1 + below(size), 1 + below(size)).Shifted(below(900) - 50, below(700) - 50);
    };
    for (const int count : { 7, 500 }) {
        std::vector<CRect> objects(count);
        std::ranges::generate(objects, [&] { return draw(60); });
        // The map is given its objects in order of their top rows.
        std::ranges::sort(objects, {}, &CRect::top);
        const CObjectsMapBody map(page, objects);
        for (int round = 0; round < 300; ++round) {
            const CRect query = draw(200);
            const CObjectIndexSet found = map.FindObjects(query);
            // Checks both directions. What is found must meet the query widened by 40 and 30, and
            // what is not found must not meet the part of the query on the page. An object in the
            // margin between may be reported or not. The binary search relies on the answer being
            // sorted.
            for (int index = 0; index < count; ++index)
                EXPECT_TRUE(std::ranges::binary_search(found, index) ? objects[index].Intersects(query.Inflated(40, 30))
                                                                     : !objects[index].Intersects(query & page));
        }
    }
}

} // namespace
} // namespace Kestrel

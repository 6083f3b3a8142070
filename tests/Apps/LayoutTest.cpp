/*
 * Draws pages whose layout is known and checks that the library finds the same lines in reading
 * order. Print renders text, paints it onto the shared page and returns the lines with their boxes
 * moved to where they lie. Tests merge and join these boxes into the expected list, and
 * ExpectLines runs CPageLayout on the page, or on a picture made from it, and compares line by
 * line. Other tests stop at an earlier stage, such as CScan, FindBlocks or FindPictures, and often
 * count pieces of ink. What is drawn stays on the page, so tests that check several drawings clear
 * it in between.
 */
#include "Layout/Columns/RowSides.h"
#include "Layout/LineNoise.h"
#include "Layout/Lines/LineInk.h"
#include "Layout/Lines/RowSlopes.h"
#include "Layout/PageLayout.h"
#include "Layout/PartOrder.h"
#include "Layout/Picture/PictureSteps.h"
#include "Layout/Picture/Pictures.h"
#include "Layout/Picture/Rulings.h"
#include "Layout/ScanBlocks.h"
#include "Layout/StraightBlock.h"
#include "Layout/Tables/Cells.h"
#include "Rendering/RenderedText.h"
#include "Text/InkChecks/InkChecks.h"

#include <gmock/gmock.h>

#include <array>
#include <cmath>
#include <deque>
#include <random>
#include <utility>

namespace Kestrel {
namespace {

using namespace testing;

// Nine lines, the last one short. Tests index into them, and PrintColumnAroundPicture counts on
// nine when it places what follows, so another number of lines would move pictures, notes and
// captions off their places.
constexpr std::u32string_view Paragraph = U"The harbour lay quiet when the boats\n"
                                          "came round the point, and nobody on\n"
                                          "the quay looked up. A gull stood upon\n"
                                          "every post; the nets hung out to dry.\n"
                                          "We tied up below the old light, took\n"
                                          "our baskets ashore and went slowly\n"
                                          "up the hill to find the inn, talking of\n"
                                          "the weather and of the price of fish\n"
                                          "as ever.";

CBlob MakeSolidBlob(const CRect& box)
{
    // A new 1-bit picture is white, so its pixels are set afterwards; the blob then has as much
    // ink as its box has area.
    const CPix pixels = Own(pixCreate(box.Width(), box.Height(), 1));
    pixSetAll(pixels.get());
    return MakeBlob(pixels, box.TopLeft());
}

// Each test gets a fixture of its own and so a blank page. Tests that need more room put a new
// picture into page before they print, since Print and Fill paint on whatever page holds at that
// moment.
class Layout : public Test {
protected:
    // Returns the lines where they lie on the page.
    std::vector<CRenderedLine> Print(std::u32string_view text, CPoint corner,
                                     CTypesetting typesetting = { .pointSize = 11 },
                                     const char* font = "LiberationSerif-Regular.ttf")
    {
        CRenderedText rendered = RenderText(CTypeface(font), text, typesetting, TypicalScan(1));
        // Runs are painted as strips one pixel high. Painting sets bits and clears none, so text
        // can be printed over or beside earlier drawings without a white box around it.
        for (const CRLERow& row : rendered.image.Rows()) {
            for (const CRLERun run : row) {
                Fill(CRect(run.start, row.y, run.end, row.y + 1).Shifted(corner.x, corner.y));
            }
        }
        // The boxes of the lines move to the page, while the boxes of the letters and the base
        // line stay as rendered. Tests that use letters have to shift them by the corner
        // themselves; differences of base lines need no shift.
        for (CRenderedLine& line : rendered.lines) {
            line.box = line.box.Shifted(corner.x, corner.y);
        }
        return rendered.lines;
    }

    void Fill(const CRect& rect)
    {
        // Leptonica clips the rectangle to the page, so text and bars may reach over its edges, as
        // the paragraph printed at -300 does.
        pixRasterop(page.get(), rect.left, rect.top, rect.Width(), rect.Height(), PIX_SET, nullptr, 0, 0);
    }

    // With white after every dash, if it has any.
    void DrawFrame(const CRect& frame, int dash = 0)
    {
        constexpr int Thickness = 4;
        // Without dashes the step is 1 and each piece is one pixel long, which gives a solid line.
        // With a dash of 12 the pieces are 13 long and start 24 apart, so 11 stay white.
        const int step = dash == 0 ? 1 : 2 * dash;
        // The minimum cuts the last dash off at the edge of the frame, which would otherwise stick
        // out by up to the length of a dash.
        for (int x = frame.left; x < frame.right; x += step)
            for (const int y : { frame.top, frame.bottom - Thickness })
                Fill({ x, y, std::min(x + dash + 1, frame.right), y + Thickness });
        for (int y = frame.top; y < frame.bottom; y += step)
            for (const int x : { frame.left, frame.right - Thickness })
                Fill({ x, y, x + Thickness, std::min(y + dash + 1, frame.bottom) });
    }

    std::vector<CRenderedLine> PrintArabic(std::u32string_view text, CPoint corner)
    {
        return Print(text, corner, { .pointSize = 14 }, "FreeSerif.otf:arabic");
    }

    std::vector<CRect> FindRightToLeftLines(Lettering lettering) const
    {
        const CPageLayout layout(page.get(), 300, { .lettering = lettering, .isRightToLeft = true });
        std::vector<CRect> found;
        // The boxes of lines are relative to their straightened block, so ToPicture needs the
        // index of the block to map them back. The result keeps the reading order.
        for (size_t block = 0; block < layout.Blocks().size(); ++block)
            for (const CBlockLine& line : layout.Blocks()[block].lines)
                found.push_back(layout.ToPicture(block, line.Rect()));
        return found;
    }

    // It is narrow beside the picture, from its tenth line to its last but nine.
    std::vector<CRenderedLine> PrintColumnAroundPicture(int left, int leftBesidePicture)
    {
        constexpr std::u32string_view Narrow =
            U"and so we came at last\nto the door of the inn,\nwhere an old man sat\n"
            "mending a net. He told\nus that all the rooms\nwere taken, but that his\n"
            "sister had a loft above\nthe stable which would\ndo for a night or two,\n"
            "and called a boy to go\nwith us and show us\nthe way through the yard";
        const auto above = Print(Paragraph, { left, 100 });
        // The distance of two lines is measured from the print itself, so that the narrow lines
        // and the second paragraph go on at the pitch of the first.
        const int pitch = above[1].box.top - above[0].box.top;
        return Join({ above, Print(Narrow, { leftBesidePicture, 100 + 9 * pitch }),
                      Print(Paragraph, { left, 100 + 21 * pitch }) });
    }

    // The picture may be a scaled copy of the page.
    void ExpectLines(const CPix& picture, const std::vector<CRenderedLine>& expected, int tolerance = 2) const
    {
        // Turns distances in the picture into distances on the page. A picture twice as wide as
        // the page gives 0.5, so a line found at 600 is compared at 300.
        const double scale = double(WidthOf(page)) / WidthOf(picture);
        const CPageLayout layout(picture.get(), std::nullopt);
        size_t next = 0;
        for (size_t block = 0; block < layout.Blocks().size(); ++block) {
            EXPECT_EQ(layout.Blocks()[block].image->GetResolution(), layout.Blocks()[0].image->GetResolution());
            for (const CBlockLine& line : layout.Blocks()[block].lines) {
                // A failed ASSERT leaves the function, so a surplus line cannot read past the end
                // of expected. The check after the loops catches the opposite case, lines that
                // were not found.
                ASSERT_LT(next, expected.size());
                const CRect found = layout.ToPicture(block, line.Rect());
                const CRect& box = expected[next].box;
                SCOPED_TRACE(next);
                EXPECT_NEAR(found.left * scale, box.left, tolerance);
                EXPECT_NEAR(found.right * scale, box.right, tolerance);
                // The middle of the height is compared instead of top and bottom, and with three
                // times the tolerance, so a rectangle that is too high by the same amount at both
                // ends still passes.
                EXPECT_NEAR((found.top + found.bottom) * scale / 2, (box.top + box.bottom) / 2, 3 * tolerance);
                // The x-height is compared only where the picture is as wide as the page; with
                // another scale the two numbers would be in different units.
                EXPECT_TRUE(scale != 1 || std::abs(line.XHeight() - expected[next].xHeight) <= 2) << line.XHeight();
                ++next;
            }
        }
        EXPECT_EQ(next, expected.size());
    }

    // The page lies open in a soft shadow, and the sheets meet in a dark line.
    CPix TakePhotoOfBook(int fold) const
    {
        constexpr int Paper = 220, Ink = 30, Reach = 100;
        const CPix gray = Own(pixConvert1To8(nullptr, page.get(), Paper, Ink));
        for (int x = fold - Reach; x < fold + Reach; ++x) {
            // The paper is darkest beside the fold: at a distance of 4 it is 220 - 100 + 4 = 124,
            // at 99 it is 219 and so meets the flat paper without an edge. Closer than 4 the fold
            // itself is painted as dark as ink.
            const int distance = std::abs(x - fold);
            BOX column{ .x = x, .y = 0, .w = 1, .h = HeightOf(gray) };
            const CPix print = Clip(page, { x, 0, x + 1, HeightOf(page) });
            pixSetInRectArbitrary(gray.get(), &column, distance < 4 ? Ink : Paper - Reach + distance);
            // The shadow has just overwritten the print in this column, so the print is laid over
            // it again from the bits of the page.
            pixSetMaskedGeneral(gray.get(), print.get(), Ink, x, 0);
        }
        // Positions in the photo are 1.2 times those on the page: a fold at 950 lies at 1140.
        // ExpectLines takes the scale out again by comparing the widths.
        return Own(pixScale(gray.get(), 1.2, 1.2));
    }

    static std::vector<CRenderedLine> Join(std::initializer_list<std::vector<CRenderedLine>> parts)
    {
        std::vector<CRenderedLine> lines;
        for (const std::vector<CRenderedLine>& part : parts) {
            lines.insert(lines.end(), part.begin(), part.end());
        }
        return lines;
    }

    CPix page = Own(pixCreate(1900, 1300, 1));
};

TEST(PartOrder, IsThatOfFindingButPutsNothingBeforeWhatStandsOverIt)
{
    constexpr CRect Headline(300, 0, 500, 50);
    constexpr CRect Left(0, 100, 390, 400);
    constexpr CRect LowerLeft(0, 600, 390, 900);
    constexpr CRect Right(410, 100, 800, 900);
    constexpr CRect Caption(0, 450, 300, 500);
    constexpr CRect Number(390, 950, 410, 980);
    // The result lists indices of the parts, counted in the order in which they are handed over,
    // which stands for the order of finding.
    const auto order = [](std::initializer_list<CRect> parts) { return FindReadingOrder(parts); };
    EXPECT_THAT(order({ Headline, Left, Right, Number }), ElementsAre(0, 1, 2, 3));
    // The number was found first but stands under both columns, so it comes last. The headline was
    // found last but stands over them, so it comes first.
    EXPECT_THAT(order({ Number, Left, Right, Headline }), ElementsAre(3, 1, 2, 0));
    // The caption ends at 500 and the lower left part begins at 600, so the caption has to come
    // before that part though it was found after it.
    EXPECT_THAT(order({ Left, LowerLeft, Right, Caption }), ElementsAre(0, 3, 1, 2));
    // Side by side, neither part stands over the other, so the order of finding decides, even with
    // the right one first.
    EXPECT_THAT(order({ Right, Left }), ElementsAre(0, 1));
    // Beside a drawing, a paragraph and the next heading may stand alone, and so may a label of the drawing.
    EXPECT_THAT(order({ { 0, 0, 80, 20 },
                        { 0, 30, 390, 200 },
                        { 150, 220, 240, 240 },
                        { 0, 260, 390, 300 },
                        { 150, 320, 240, 340 },
                        { 0, 360, 390, 600 },
                        { 410, 0, 800, 190 },
                        { 510, 380, 590, 390 },
                        { 500, 245, 600, 255 },
                        { 410, 400, 800, 600 } }),
                ElementsAre(0, 1, 2, 3, 4, 5, 6, 8, 7, 9));
}

TEST_F(Layout, ReadsAHeadingThenEachColumnThenThePageNumber)
{
    // The second column begins 17 lower than the first, so their lines are not level as the rows
    // of a table would be. The number below stands between the columns and comes after both.
    ExpectLines(page,
                Join({ Print(U"A VOYAGE TO THE NORTHERN ISLES", { 300, 100 }, { .pointSize = 16 }),
                       Print(Paragraph, { 100, 300 }), Print(Paragraph, { 900, 317 }), Print(U"214", { 830, 1100 }) }));
}

TEST_F(Layout, ReadsNoColumnOnPastTheHeadlineOfTheNextArticles)
{
    page = Own(pixCreate(1900, 2000, 1));
    const auto printColumns = [&](int top) {
        return Join({ Print(Paragraph, { 100, top }), Print(Paragraph, { 900, top + 17 }) });
    };
    const auto above = printColumns(100);
    // The headline starts at the left edge of the first column and belongs to the columns below
    // it. If the left column were read on past it, the lower left paragraph would come before the
    // upper right one.
    const auto headline = Print(U"The old mill burns", { 100, 770 }, { .pointSize = 24 });
    ExpectLines(page, Join({ above, headline, printColumns(930) }));
}

// As newspapers set them. The lines of a scan are never quite even.
TEST_F(Layout, ReadsColumnsOnPastAShortHeadingBesideAFaintPicture)
{
    page = Own(pixCreate(1700, 2000, 1));
    // Nothing is drawn for the picture; it is the white between the two paragraphs of the left
    // column. The short heading at 700 lies beside that white, and the right column must still go
    // on below it as one column.
    const auto left = Join({ Print(Paragraph, { 100, 100 }), Print(Paragraph, { 100, 1000 }) });
    ExpectLines(page, Join({ left, Print(Paragraph, { 900, 117 }),
                             Print(U"The fifth", { 900, 700 }, { .pointSize = 13 }), Print(Paragraph, { 900, 800 }) }));
}

TEST_F(Layout, ReadsShortColumnsWhoseLinesAreLevelOneAfterTheOther)
{
    std::array<std::vector<CRenderedLine>, 3> columns;
    for (int row = 0; row < 11; ++row)
        for (size_t column = 0; column < columns.size(); ++column) {
            // Each third row is 3 lower, in all three columns alike, so the rows stay level across
            // the page while their pitch varies. Level lines alone must not turn the columns into
            // a table.
            const CPoint place(50 + 610 * int(column), 100 + 46 * row + (row % 3 == 0 ? 3 : 0));
            columns[column].push_back(Print(U"The harbour lay quiet when we came", place, { .pointSize = 9 }).front());
        }
    ExpectLines(page, Join({ columns[0], columns[1], columns[2] }));
}

TEST_F(Layout, ReadsColumnsWhoseWordsLieFarApart)
{
    // Three blanks stand between the words, so the white within a line comes closer to the width
    // of a gutter. The two columns are level as well, which makes it easier still to read across
    // them by mistake.
    constexpr std::u32string_view Justified =
        U"the   old   inn   had   no   room\nfor   us   so   we   all   slept   in\n"
        "the   hay   and   ate   some   figs\nat   dawn   the   rain   set   in   and\n"
        "it   ran   down   our   necks   but\nwe   went   on   to   the   sea   and\n"
        "sat   on   the   sand   for   a   day\nto   wait   for   the   boat   home";
    ExpectLines(page, Join({ Print(Justified, { 100, 100 }), Print(Justified, { 900, 100 }) }));
}

TEST_F(Layout, ReadsTheNarrowColumnsOfAnIndexWhoseLinesAreOutOfStep)
{
    constexpr std::u32string_view Entries =
        U"anchor, 12, 214\nbarrel, 7, 31, 96\nbasket, 31, 118\ncanvas, 9\ncargo, 22, 40";
    const auto printGroups = [&](std::initializer_list<int> tops, int left) {
        std::vector<CRenderedLine> lines;
        for (const int top : tops)
            lines = Join({ lines, Print(Entries, { left, top }, { .pointSize = 9 }) });
        return lines;
    };
    // The groups begin level at 100 and then drift apart, by 20 at the second group and by 10 at
    // the third, so the entries of the two columns do not line up as rows.
    ExpectLines(page, Join({ printGroups({ 100, 410, 690 }, 100), printGroups({ 100, 390, 700 }, 480) }));
}

TEST_F(Layout, ReadsTheNumberOfEachLineWithIt)
{
    std::vector<CRenderedLine> lines = Print(Paragraph, { 300, 100 });
    const std::vector<CRenderedLine> numbers = Print(U"1\n2\n3\n4\n5\n6\n7\n8\n9", { 100, 100 });
    // Each number is merged into the box of its line. A number read by itself would fail here and
    // also put every later comparison out by one.
    for (size_t line = 0; line < lines.size(); ++line)
        lines[line].box |= numbers[line].box;
    ExpectLines(page, lines);
}

TEST_F(Layout, KeepsTheNumbersBesideParagraphsInTheirColumn)
{
    const auto printColumn = [&](int left, std::u32string_view number, int shift) {
        auto text = Print(Paragraph, { left, 100 }, { .pointSize = 9 });
        const int pitch = text[1].box.top - text[0].box.top;
        text = Join({ text, Print(Paragraph, { left, 100 + 9 * pitch }, { .pointSize = 9 }) });
        for (const int row : { 0, 4, 9, 15 })
            text[row].box |= Print(number, { left + shift, 100 + row * pitch }, { .pointSize = 9 }).front().box;
        return text;
    };
    // The shift places the number relative to the left edge of its column. With -120 the second
    // column's number stands at 930, out in the gutter before its text at 1050. With 640 the first
    // column's price stands at 790, not far from the next column at 920.
    const auto expectColumns = [&](std::u32string_view number, int shift, int distance) {
        SCOPED_TRACE(shift);
        pixClearAll(page.get());
        ExpectLines(page, Join({ printColumn(150, number, shift), printColumn(150 + distance, number, shift) }));
    };
    expectColumns(U"7.", -50, 900);
    expectColumns(U"7.", -120, 900);
    expectColumns(U"4.95", 640, 770);
}

TEST_F(Layout, ReadsALineAboveTheColumnsWholeEvenIfASpaceLiesOverTheGutter)
{
    constexpr std::u32string_view Start = U"Serves six people, and keeps";
    // The first print only serves to measure the words. They are then set again so that they end
    // near 955, and the next words begin at 1000, where the right column begins below. So the
    // space between them lies over the gutter.
    const int width = Print(Start, { 100, 240 }).front().box.Width();
    pixClearAll(page.get());
    CRenderedLine across = Print(Start, { 955 - width, 240 }).front();
    across.box |= Print(U"for two days", { 1000, 240 }).front().box;
    ExpectLines(page, Join({ { across }, Print(Paragraph, { 100, 317 }), Print(Paragraph, { 1000, 300 }) }));
}

TEST_F(Layout, ReadsARunningFootAndATableAfterTheColumnsAboveThem)
{
    page = Own(pixCreate(1900, 2000, 1));
    const auto columns = Join({ Print(Paragraph, { 100, 100 }), Print(Paragraph, { 900, 117 }) });
    // Each row of the table and the foot below it are expected as one line from the left edge to
    // the last cell, over white that is as wide as the gutter of the columns above them or wider.
    std::vector<CRenderedLine> table = Print(U"the fat sheep\nthe old goat\nthe black bull", { 100, 760 });
    for (const int left : { 600, 1000, 1400 }) {
        const auto figures = Print(U"217\n305\n418", { left, 760 });
        for (size_t row = 0; row < table.size(); ++row)
            table[row].box |= figures[row].box;
    }
    CRenderedLine foot = Print(U"the farm", { 100, 1100 }).front();
    foot.box |= Print(U"the end", { 1500, 1100 }).front().box;
    ExpectLines(page, Join({ columns, table, { foot } }));
}

TEST_F(Layout, ReadsTheNotesAtTheFootOfThePageAfterBothColumns)
{
    page = Own(pixCreate(1900, 2000, 1));
    const auto columns = Join({ Print(Paragraph, { 100, 100 }), Print(Paragraph, { 900, 117 }) });
    // The notes stand under the left column alone but belong to the whole page. Read straight
    // down, they would come before the right column.
    const auto notes =
        Print(U"Kept since then in the old light.\nNobody knows when.", { 100, 780 }, { .pointSize = 8 });
    ExpectLines(page, Join({ columns, notes }));
}

TEST_F(Layout, ReadsThePagesOfAnOpenBookOneAfterTheOther)
{
    const auto printPage = [&](std::u32string_view head, std::u32string_view foot, int left) {
        // Head, text and foot of one page are expected together before the next page begins. The
        // heads of both pages stand at the same height, and so do the feet, so by height alone
        // they would pair up across the fold.
        return Join(
            { Print(head, { left + 250, 100 }), Print(Paragraph, { left, 220 }), Print(foot, { left + 50, 1150 }) });
    };
    ExpectLines(page, Join({ printPage(U"The Harbour", U"Boats came round the point.", 100),
                             printPage(U"The Inn", U"The old light after the storm", 1000) }));
}

TEST_F(Layout, ReadsAHeadlineOverTwoPagesBeforeThem)
{
    page = Own(pixCreate(1900, 1300, 1));
    // The black border of a copy goes over both pages too.
    Fill({ 0, 0, 1900, 80 });
    // The headline runs over the gap between the two paragraphs. It is expected as a single line
    // and before either of them, so the page may not be parted there at its full height.
    const auto headline = Print(U"The Boats That Never Came Back", { 350, 200 }, { .pointSize = 24 });
    ExpectLines(page, Join({ headline, Print(Paragraph, { 100, 400 }), Print(Paragraph, { 1050, 400 }) }));
}

TEST_F(Layout, ReadsAColumnToItsEndWhenItFlowsAroundAPicture)
{
    page = Own(pixCreate(1700, 2000, 1));
    const auto lines = Join({ PrintColumnAroundPicture(100, 100), PrintColumnAroundPicture(900, 1150) });
    Fill({ 650, lines[9].box.top + 20, 1100, lines[20].box.top });
    ExpectLines(page, lines);
}

TEST_F(Layout, ReadsACaptionBetweenTwoColumnsAfterThem)
{
    page = Own(pixCreate(1700, 2000, 1));
    const auto columns = Join({ PrintColumnAroundPicture(100, 100), PrintColumnAroundPicture(900, 1150) });
    Fill({ 650, columns[9].box.top + 20, 1100, columns[17].box.top });
    const auto caption =
        Print(U"The old light and the\nharbour after the storm", { 700, columns[18].box.top }, { .pointSize = 8 });
    ExpectLines(page, Join({ columns, caption }));
}

TEST_F(Layout, ReadsAFramedAdvertisementAfterTheTextThatMakesWayForIt)
{
    page = Own(pixCreate(1900, 2200, 1));
    const auto column = PrintColumnAroundPicture(100, 420);
    const auto other = Print(Paragraph, { 900, 117 });
    // The frame stands in the room that the narrow lines leave from 100 to 390, beginning at the
    // first of them. The advertisement is expected after the other column too, so that it does not
    // interrupt the text.
    const int top = column[9].box.top;
    DrawFrame({ 100, top, 390, top + 480 });
    const auto advertisement =
        Print(U"Fresh crabs\nevery day at\nthe old pier.\nBoats to let\nby the hour", { 125, top + 80 });
    ExpectLines(page, Join({ column, other, advertisement }));

    pixClearAll(page.get());
    DrawFrame({ 100, 100, 480, 280 });
    // Here the framed note stands to the left of the text, where reading would begin, and still
    // comes after it.
    const auto note = Print(U"Letter 4471\nRead on Monday", { 125, 140 });
    ExpectLines(page, Join({ Print(U"The harbour lay quiet when the boats came round the point, and\n"
                                   "nobody on the quay looked up. A gull stood upon every post; the\n"
                                   "nets hung out to dry.",
                                   { 520, 115 }),
                             note }));
}

TEST_F(Layout, ReadsCardsAndCouponsOneByOne)
{
    // Three ways to part cards: a solid frame, a dashed frame, and no frame but a dashed upright
    // line in the gap between the two cards of a row.
    enum Edge { Line, Dashes, DashesBetween };
    for (const Edge edge : { Line, Dashes, DashesBetween }) {
        SCOPED_TRACE(edge);
        pixClearAll(page.get());
        std::vector<CRenderedLine> cards;
        for (const int top : { 100, 400, 700 }) {
            for (const int left : { 100, 700 }) {
                if (edge != DashesBetween)
                    DrawFrame({ left, top, left + 560, top + 250 }, edge == Dashes ? 12 : 0);
                // The cards are expected row by row, left before right, each with its three lines
                // together, although the lines of neighbouring cards are level.
                cards = Join({ cards, Print(U"Grace Penhallow\nBoats and nets\nNorwich", { left + 30, top + 50 }) });
            }
            // Dashes of 12 every 24 pixels at x 680, between the left card, whose frame would end
            // at 660, and the right one, which begins at 700.
            if (edge == DashesBetween)
                for (int y = top; y < top + 250; y += 24)
                    Fill({ 680, y, 684, y + 12 });
        }
        ExpectLines(page, cards);
    }
}

TEST_F(Layout, TakesNoColumnOfStemsForADashedRule)
{
    std::vector<CRenderedLine> entries;
    // Each of the eight words begins with an l, which is a plain upright stroke in a face without
    // serifs. These strokes stand below each other at the same x, 38 apart, like the dashes of a
    // rule.
    for (const std::u32string_view entry : { U"last, 97", U"leaves, 12", U"letters, 31", U"light, 8", U"load, 121",
                                             U"long, 214", U"looks, 7", U"lost, 41" })
        entries.push_back(
            Print(entry, { 100, 100 + 38 * int(entries.size()) }, { .pointSize = 11 }, "LiberationSans-Regular.ttf")
                .front());
    ExpectLines(page, entries);

    pixClearAll(page.get());
    size_t letters = 0;
    for (int y = 100; y < 600; y += 38)
        for (const auto& [cell, x] : { std::pair(U"80906", 100), std::pair(U"I", 350), std::pair(U"95680", 500) })
            letters += Print(cell, { x, y }, { .pointSize = 11 }, "LiberationSans-Regular.ttf")[0].letters.size();
    EXPECT_THAT(CScan(page.get()).print.blobs, SizeIs(letters));
}

TEST_F(Layout, ReadsAMenuOfFourEntriesBeforeTheTextBesideIt)
{
    std::vector<CRenderedLine> menu;
    for (const std::u32string_view entry : { U"Inbox", U"Sent", U"Drafts", U"Bin" })
        menu.push_back(Print(entry, { 100, 100 + 75 * int(menu.size()) }).front());
    ExpectLines(page, Join({ menu, Print(Paragraph, { 500, 100 }) }));
}

TEST_F(Layout, ReadsTextThatEndsInTheCornerOfAPhotoBeforeTheColumnBehindIt)
{
    page = Own(pixCreate(2100, 1700, 1));
    const auto column = Print(Paragraph, { 100, 100 });
    const int end = column.back().box.bottom;
    const auto last = Print(U"and nobody in the town knew the name of the old boat", { 100, end + 15 });
    // The two blocks make one photo whose lower left corner is open. The line below it runs on
    // from the left column into that corner, level with the second paragraph on the far side, with
    // which it must not be joined.
    Fill({ 850, 100, 1250, end });
    Fill({ 1150, 100, 1250, 1600 });
    const auto other = Join({ Print(Paragraph, { 1300, 100 }), Print(Paragraph, { 1300, end + 15 }) });
    ExpectLines(page, Join({ column, last, other }));
}

TEST_F(Layout, ReadsNoRowAcrossAPhotoBetweenTwoColumns)
{
    page = Own(pixCreate(2700, 1400, 1));
    const auto left = Print(Paragraph, { 100, 100 });
    const auto right = Print(Paragraph, { 1800, 100 });
    const CRect photo(900, 90, 1780, left.back().box.top);
    // The dark parts of the photo are its top, its foot and its left side. What they enclose is
    // white with grain on it and lies open towards the right column.
    Fill({ photo.left, photo.top, photo.right, photo.top + 200 });
    Fill({ photo.left, photo.bottom - 100, photo.right, photo.bottom });
    Fill({ photo.left, photo.top, photo.left + 100, photo.bottom });
    // The grain of its light parts is as large as letters.
    std::mt19937 random(1);
    // The generator has a fixed seed, so the page does not change from run to run. The grain
    // starts between 1020 and 1759 and is 8 to 21 wide, so it ends at 1780 at the latest, which is
    // the right edge of the photo.
    for (int grain = 0; grain < 150; ++grain) {
        const CPoint place(photo.left + 120 + int(random() % 740), photo.top + 210 + int(random() % 180));
        Fill({ place.x, place.y, place.x + 8 + int(random() % 14), place.y + 8 + int(random() % 14) });
    }
    const auto caption = Print(U"The old light and the harbour after the storm", { 910, photo.bottom + 15 });
    ExpectLines(page, Join({ left, right, caption }));
}

TEST_F(Layout, ReadsACaptionAfterTheTextThatMakesWayForIt)
{
    const auto text = Print(Paragraph, { 700, 100 });
    // The picture takes the height of the first five lines, and the caption starts level with the
    // sixth. It stands to the left of the text and is expected after it all the same.
    const auto caption = Print(U"Fig. 8. The old light\nand the harbour", { 150, text[5].box.top }, { .pointSize = 9 });
    Fill({ 150, text[0].box.top, 600, text[4].box.bottom });
    ExpectLines(page, Join({ text, caption }));
}

TEST_F(Layout, ReadsTheNotesInTheMarginAfterTheText)
{
    const auto text = Print(Paragraph, { 100, 100 });
    std::vector<CRenderedLine> notes;
    for (const auto& [row, note] : { std::pair(0, U"Of the harbour."), { 3, U"The old light." }, { 6, U"An inn." } })
        notes = Join({ notes, Print(note, { 860, text[row].box.top }, { .pointSize = 8 }) });
    ExpectLines(page, Join({ text, notes }));
}

TEST_F(Layout, ReadsTheNotesInTheLeftMarginAfterTheText)
{
    const auto text = Join({ Print(Paragraph, { 400, 100 }), Print(Paragraph, { 400, 690 }) });
    std::vector<CRenderedLine> notes;
    for (const int row : { 0, 5, 10 })
        notes =
            Join({ notes, Print(U"Of the harbour\nand the light", { 100, text[row].box.top }, { .pointSize = 8 }) });
    ExpectLines(page, Join({ text, notes }));
}

TEST_F(Layout, ReadsTheListsOfAMenuOneAfterTheOtherButKeepsThePricesInTheirRows)
{
    const auto printList = [&](CPoint corner) {
        auto rows = Print(U"Onion soup\nGrilled trout\nLentil stew\nLeek pie\nApple tart\nCheese\nCoffee", corner);
        // A price stands 380 to the right of its dish and is merged into the row, while the next
        // list starts at 1000. The white within a list has to be crossed, and that between the
        // lists must not be.
        const auto prices = Print(U"4.50\n12.80\n9.70\n8.40\n5.25\n6.60\n2.10", { corner.x + 380, corner.y });
        for (size_t row = 0; row < rows.size(); ++row)
            rows[row].box |= prices[row].box;
        return rows;
    };
    // With 100 the two lists are level row for row, with 125 they are out of step. The expected
    // order is the same in both rounds.
    for (const int top : { 100, 125 }) {
        SCOPED_TRACE(top);
        pixClearAll(page.get());
        ExpectLines(page, Join({ printList({ 100, 100 }), printList({ 1000, top }) }));
    }
}

TEST_F(Layout, ReadsTwoListsOneAfterTheOtherThoughTheirNumbersAreShort)
{
    const auto printList = [&](std::u32string_view names, std::u32string_view numbers, int left) {
        auto rows = Print(names, { left, 100 });
        const auto ends = Print(numbers, { left + 500, 100 });
        for (size_t row = 0; row < rows.size(); ++row)
            rows[row].box |= ends[row].box;
        return rows;
    };
    // Names stand at 100 and 1000 and numbers at 600 and 1500, so the four columns begin 500, 400
    // and 500 apart. All seven rows are level, and neither the spacing nor the height shows where
    // one list ends.
    const auto first = printList(U"Main office\nLibrary\nCafeteria\nNurse\nArt room\nGym\nCustodian",
                                 U"10\n24\n22\n14\n31\n25\n29", 100);
    const auto second = printList(U"Mr Castle\nMs Abara\nMrs Finch\nMr Pell\nMs Tran\nMrs Ortiz\nMs Lund",
                                  U"55\n56\n57\n52\n51\n53\n54", 1000);
    ExpectLines(page, Join({ first, second }));
}

TEST_F(Layout, ReadsTheEntriesOfACurriculumWithTheirLabels)
{
    const auto entries =
        Print(U"Head of purchasing at the furniture works,\nwith a staff of six and a budget of its own,\n"
              "before that a buyer for a textile mill\n"
              "Evening classes in book-keeping at the college,\nwith a certificate, and a summer course\n"
              "Polish, spoken and written,\nlearnt during three years in Gdansk,\nand some French\n"
              "Treasurer of the rowing club\nsince the new boathouse was built",
              { 600, 100 });
    std::vector<CRenderedLine> lines = entries;
    for (const auto& [row, label] : { std::pair(0, U"Experience"), std::pair(3, U"Education"),
                                      std::pair(5, U"Languages"), std::pair(8, U"Free time") })
        lines[row].box |= Print(label, { 100, 100 + entries[row].baseLine - entries[0].baseLine }).front().box;
    ExpectLines(page, lines);
}

TEST_F(Layout, ReadsTheTotalOfATableBeforeTheColumnsUnderIt)
{
    page = Own(pixCreate(1900, 2000, 1)); // no open book
    const auto heading =
        Print(U"These are your charges for the months of October, November and December, with tax", { 100, 100 });
    CRenderedLine total = Print(U"Total", { 100, 160 }).front();
    // The amount at 1500 stands over the right column below but belongs to the word at the left
    // edge. The two are one line, which comes before both columns.
    total.box |= Print(U"287.46", { 1500, 160 }).front().box;
    ExpectLines(page, Join({ heading, { total }, Print(Paragraph, { 100, 320 }), Print(Paragraph, { 1000, 320 }) }));
}

TEST_F(Layout, ReadsATableRowByRow)
{
    std::vector<CRenderedLine> rows =
        Print(U"1. Joseph\n2. Hannah\n3. Caleb\n4. Mary\n5. Joshua\n6. Sarah", { 100, 100 });
    const auto years = Print(U"born 1632\nborn 1634\nborn 1640\nborn 1643\nborn 1648\nborn 1650", { 700, 100 });
    for (size_t row = 0; row < rows.size(); ++row) {
        rows[row].box |= years[row].box;
    }
    ExpectLines(page, rows);
}

TEST_F(Layout, ReadsATableRowByRowThoughSomeOfItsFiguresHangBelowTheLine)
{
    std::vector<CRenderedLine> rows;
    for (int row = 0; row < 16; ++row) {
        rows.push_back(Print(U"Sample", { 100, 100 + 60 * row }).front());
        // In every other row the figures stand 10 lower than the word and are still part of its
        // row. The tolerance of 12 also lets the middle of a line be 36 off, as ExpectLines
        // triples it.
        for (const int cell : { 1, 2 })
            rows.back().box |= Print(U"21150", { 100 + 300 * cell, 100 + 60 * row + (row % 2) * 10 }).front().box;
    }
    ExpectLines(page, rows, 12);
}

// Its figures fill their columns as the words of a text do.
TEST_F(Layout, ReadsATableOfLongFiguresRowByRow)
{
    constexpr CTypesetting Small{ .pointSize = 9 };
    constexpr const char* Mono = "LiberationMono-Regular.ttf";
    // Each cell holds two numbers of seven digits with a blank between them, so a row has a label
    // and six numbers. The white within the cells must not be taken for a gutter between columns.
    constexpr std::u32string_view Figures = U"1087948 1022490\n2586688 2568738\n3867692 3576723\n7808033 7401349\n"
                                            "9795497 9208607\n8340788 4032118\n5492738 5745424\n2895086 2644242";
    std::vector<CRenderedLine> rows =
        Print(U"2-11\n12-19\n20-29\n30-39\n40-49\n50-59\n60-69\n70-79", { 100, 100 }, Small, Mono);
    for (const int left : { 300, 700, 1100 }) {
        const auto cells = Print(Figures, { left, 100 }, Small, Mono);
        for (size_t row = 0; row < rows.size(); ++row)
            rows[row].box |= cells[row].box;
    }
    ExpectLines(page, rows, 4);
}

TEST_F(Layout, FollowsTheRowsOfAPhotographedTableToTheirFarCells)
{
    std::vector<int> bases;
    for (int row = 0; row < 12; ++row) {
        Print(U"The old harbour", { 100, 100 + 80 * row });
        // The names are 80 apart and the far figures 81, beginning 1 lower, so the slope grows
        // from row to row: in the first row the figures are 1 lower than the name, in the last 12.
        // One slope for the whole page would not fit.
        bases.push_back(Print(U"217", { 1600, 101 + 81 * row }).front().box.bottom);
    }
    size_t row = 0;
    // The base line of each row, taken far out at 1650, has to meet the feet of the figures there
    // within 2. The rows are expected in order, and at() throws if more lines than rows are found.
    for (const CScanBlock& block : FindBlocks(CScan(page.get()), {}))
        for (const CScanLine& line : block)
            EXPECT_NEAR(line.base.At(1650), bases.at(row++), 2);
    EXPECT_EQ(row, bases.size());
}

// Ingredients beside the steps of a recipe, and the rows of a table on warped paper.
TEST(RowSides, AreInStepOnlyIfMostRowsAreLevel)
{
    constexpr int LetterSize = 22;
    std::vector<CRowSide> list;
    std::vector<CRowSide> cells;
    // The rows of the list are 64 apart. The cells hang 10, 14, 18 or 22 below them, which varies,
    // but each one is lower than its row.
    for (int row = 0; row < 12; ++row) {
        list.push_back({ .base = 64 * row });
        cells.push_back({ .base = 64 * row + 10 + row % 4 * 4 });
    }
    std::vector<CRowSide> steps;
    // The third and fifth steps have three lines and the others two, 51 apart, which makes 12 like
    // the list. Against the rows at 0, 64, 128 and so on they lie from 15 above to 12 below: 51 is
    // 13 above its row, 134 is 6 below. They are nearer to the rows than many cells are, and still
    // count as out of step.
    for (const int top : { 0, 134, 268, 453, 587 })
        for (const int line : { 0, 1, 2 })
            if (line < 2 || top == 268 || top == 587)
                steps.push_back({ .base = top + 51 * line });
    EXPECT_FALSE(AreInStep(list, steps, LetterSize));
    EXPECT_TRUE(AreInStep(list, cells, LetterSize));
}

TEST(RowSlopes, AreNotMeasuredToTheMarkOverAWord)
{
    // The rows keep pointers to these blobs. A deque leaves its elements in place when it grows at
    // the end, while a vector may move them.
    std::deque<CBlob> ink;
    std::vector<CChain> rows;
    const auto add = [&](CRect box) { rows.back().letters.push_back(&ink.emplace_back(CPix(), box, box)); };
    for (int top = 100; top < 900; top += 100) {
        rows.push_back({ .bodyTop = top, .bodyBottom = top + 30 });
        for (int left = 0; left < 200; left += 25)
            add({ left, top, left + 20, top + 30 });
        // Lower and lower, as the far cells of a photographed table.
        const int bottom = top - 50 + top / 20;
        // The mark lies over the word itself, between 150 and 170, and comes closer from row to
        // row: its foot is 45 above the first row and 10 above the last. This drift must not be
        // read as a slope, so the expected answer is that there is none.
        add({ 150, bottom - 10, 170, bottom });
    }
    EXPECT_EQ(CRowSlopes(rows).Of(rows.front()), std::nullopt);
}

TEST_F(Layout, KeepsTheDashOfAnEmptyCell)
{
    std::vector<CRenderedLine> rows = Print(U"Joseph Barton\nHannah Finch\nCaleb Finch\nMary Hale", { 100, 100 });
    const auto days = Print(U"12\n–\n14\n20", { 900, 100 });
    // Row 1 has the dash and is left out of the merging. The dash is expected as a line right
    // after its name, so a layout that drops it as dirt fails.
    for (const size_t row : { 0, 2, 3 })
        rows[row].box |= days[row].box;
    rows.insert(rows.begin() + 2, days[1]); // far from the rest, it is read by itself
    ExpectLines(page, rows);
}

TEST_F(Layout, ReadsATableRowByRowThoughOneOfItsColumnsIsNearlyEmpty)
{
    std::vector<CRenderedLine> rows =
        Print(U"Rent and rates\nWages\nTravel\nPostage\nInsurance\nRepairs\nBank charges\nInterest received\n"
              U"Sundry income\nDepreciation\nBad debts\nTraining\nAudit fee\nLight\nTelephone\nStationery",
              { 100, 60 });
    // The first column has figures in 5 of the 16 rows, so most of its height is white and could
    // be taken for a part of the gap between its neighbours.
    for (const auto& [column, x] :
         { std::pair(U"4\n \n \n13\n \n \n15\n \n \n \n \n \n \n \n6\n17", 560),
           std::pair(U"59,589.23\n94.92\n \n356.58\n \n82.19\n85,786.26\n49,851.67\n57.08\n1,377.07\n54.40\n \n"
                     U"1,976.04\n79.26",
                     640),
           std::pair(U"58.95\n \n8,079.60\n63.87\n67.39\n175.55\n28.73\n1,661.38\n \n1,403.72\n \n \n488.53\n \n"
                     U"74,845.91\n1,938.06",
                     872) }) {
        // A blank stands for an empty cell and gives a line without letters, which must not be
        // merged into the row. The second column ends after 14 of the 16 rows, so the loop goes by
        // the cells and not by the rows.
        const auto cells = Print(column, { x, 60 });
        for (size_t row = 0; row < cells.size(); ++row)
            if (!cells[row].letters.empty())
                rows[row].box |= cells[row].box;
    }
    ExpectLines(page, rows);
}

TEST_F(Layout, KeepsTheDashRightBeforeTheNextCellAndTheBarAtTheEndOfARow)
{
    const std::vector<CRenderedLine> names = Print(U"Quay\nMill\nHill\nFarm", { 100, 100 });
    const auto rises = Print(U"12\n14\n–\n15", { 900, 100 });
    const auto times = Print(U"0647\n0654\n0701\n0708", { 965, 100 });
    const auto others = Print(U"0747\n|\n0801\n0808", { 1400, 100 });
    std::vector<CRenderedLine> expected;
    for (size_t row = 0; row < names.size(); ++row) {
        // In the row with the dash, the four pieces are expected one by one from left to right.
        // The other three rows are expected whole.
        if (row == 2) {
            expected.insert(expected.end(), { names[row], rises[row], times[row], others[row] });
            continue;
        }
        expected.push_back(names[row]);
        // The union of the first and the last cell covers what lies between them, so the two
        // middle columns need no merging. In the second row that last cell is the bar, so the line
        // has to reach as far as the bar.
        expected.back().box |= others[row].box;
    }
    ExpectLines(page, expected);
}

TEST_F(Layout, ReadsATableRowByRowHoweverLongIfItIsRuled)
{
    const auto printColumn = [&](const std::u32string& row, int left) {
        std::u32string text = row;
        for (int count = 1; count < 16; ++count) {
            text += U'\n' + row;
        }
        return Print(text, { left, 100 });
    };
    std::vector<CRenderedLine> rows = printColumn(U"installed packages", 100);
    const auto notes = printColumn(U"match those in use", 700);
    for (size_t row = 0; row < rows.size(); ++row) {
        rows[row].box |= notes[row].box;
        // A rule 3 thick runs under each row. The 16 rows repeat the same words, so both columns
        // look like running text of even width, and it is the rules that show a table.
        Fill({ 80, rows[row].box.bottom + 4, 1200, rows[row].box.bottom + 7 });
    }
    ExpectLines(page, rows);
}

TEST_F(Layout, ReadsAListOfMessagesRowByRowAndTheMenuBesideItByItself)
{
    std::vector<CRenderedLine> menu;
    for (const std::u32string_view folder : { U"Inbox 14", U"Starred", U"Sent", U"Drafts 2", U"Spam", U"Bin" })
        menu.push_back(Print(folder, { 60, 120 + 83 * int(menu.size()) }).front());
    std::vector<CRenderedLine> messages;
    const auto add = [&](std::u32string_view sender, std::u32string_view subject, std::u32string_view time) {
        // The entries of the menu are 83 apart and the messages 100, so the two are out of step. A
        // message is one line from 400 to beyond 1700, over wide gaps that change with the length
        // of its subject.
        const int top = 100 + 100 * int(messages.size());
        messages.push_back(Print(sender, { 400, top }).front());
        messages.back().box |= Print(subject, { 800, top }).front().box;
        messages.back().box |= Print(time, { 1700, top }).front().box;
    };
    add(U"Agnes Moreau", U"The roof of the boat house is to be mended", U"1042");
    add(U"Library", U"Your books are due on Friday", U"0915");
    add(U"Tom Finch", U"Bring the cake if I can bring the tea", U"3 July");
    add(U"Northern Bank", U"Your bill for June is here to be read", U"2 July");
    add(U"Oskar Nyman", U"Boats for hire", U"1 July");
    ExpectLines(page, Join({ menu, messages }));
}

TEST_F(Layout, ReadsALongTableRowByRowButAnIndexColumnByColumn)
{
    const auto printColumn = [&](std::initializer_list<std::u32string_view> texts, int left) {
        std::vector<CRenderedLine> lines;
        // Three texts in five rounds give 15 lines, 60 apart, so the columns printed by this
        // lambda are level with each other.
        while (lines.size() < 15)
            for (const std::u32string_view text : texts)
                lines.push_back(Print(text, { left, 100 + 60 * int(lines.size()) }).front());
        return lines;
    };
    std::vector<CRenderedLine> rows =
        printColumn({ U"Leaves fall early", U"The pump was voted cheaper than last year", U"Stairs for tenants" }, 100);
    for (const auto& cells : { printColumn({ U"Harriet Cole", U"Ines Duarte", U"Peter Lindqvist" }, 1000),
                               printColumn({ U"12 May", U"4 July", U"24 March" }, 1400) })
        for (size_t row = 0; row < rows.size(); ++row)
            rows[row].box |= cells[row].box;
    ExpectLines(page, rows);

    pixClearAll(page.get());
    // The two columns of the index are as level as those of the table above, and have as many
    // lines. What differs is the text: each entry is a word with its page numbers, and each column
    // is read to its end.
    const std::initializer_list<std::u32string_view> entries = { U"anchor, 12, 214", U"barrel, 7, 31, 96, 118, 204",
                                                                 U"cargo, 22" };
    ExpectLines(page, Join({ printColumn(entries, 100), printColumn(entries, 800) }));
}

TEST_F(Layout, ReadsANumberWithTheWordsThatItsDotsLeadFrom)
{
    constexpr std::u32string_view Index = U"anchor . . . . . . . . . . . . .  12\n"
                                          "barrel . . . . . . . . . . . . . .  7\n"
                                          "    of herring . . . . . . . . .  31\n"
                                          "basket . . . . . . . . . . . . .  31\n"
                                          "canvas . . . . . . . . . . . . . .  9\n"
                                          "cargo . . . . . . . . . . . . . .  22\n"
                                          "    of a steamer . . . . . . . .  40";
    const CTypesetting monospaced{ .pointSize = 9 };
    const auto print = [&](std::u32string_view text, int left) {
        return Print(text, { left, 100 }, monospaced, "LiberationMono-Regular.ttf");
    };
    // Within each index the dots lead from the words to the number, so that is one line. The
    // gutter has no dots and parts the two indexes.
    ExpectLines(page, Join({ print(Index, 100), print(Index, 1000) }));

    pixClearAll(page.get());
    std::vector<CRenderedLine> rows = print(Index, 100);
    for (const int left : { 1000, 1200 }) {
        // Blanks before the shorter figures set them flush right, since the signs of this face are
        // equally wide. The same index now has two more columns behind it, level with its lines,
        // and each row is expected whole.
        const auto cells = print(U"1,300\n  903\n  527\n1,367\n   67\n  862\n   21", left);
        for (size_t row = 0; row < rows.size(); ++row)
            rows[row].box |= cells[row].box;
    }
    ExpectLines(page, rows);
}

TEST_F(Layout, ReadsTheStubOfATicketByItself)
{
    std::vector<CRenderedLine> ticket;
    for (const std::u32string_view line :
         { U"Boat to the Northern Isles", U"From the old harbour at noon", U"Bring this half on board",
           U"No dogs upon the upper deck", U"No return after the last boat" })
        ticket.push_back(Print(line, { 100, 100 + 95 * int(ticket.size()) }).front());
    std::vector<CRenderedLine> stub;
    for (const std::u32string_view line : { U"Name", U"Ines Duarte", U"Seat", U"22 C", U"Boat", U"Heron", U"Price" })
        stub.push_back(Print(line, { 1100, 90 + 64 * int(stub.size()) }).front());
    const auto terms =
        Print(U"We tied up below the old light, took our baskets ashore and went slowly up the hill.", { 100, 700 });
    ExpectLines(page, Join({ ticket, stub, terms }));
}

TEST_F(Layout, ReadsATimetableRowByRow)
{
    std::vector<CRenderedLine> rows = Print(U"Quay\nMill\nHill\nInn\nFarm\nLight\nForge", { 100, 100 });
    // Nine columns of times, 155 apart, with four figures each. Read column by column, the names
    // would lose their times.
    for (int left = 300; left < 1600; left += 155) {
        const auto times = Print(U"0647\n0654\n0701\n0708\n0715\n0722\n0729", { left, 100 });
        for (size_t row = 0; row < rows.size(); ++row) {
            rows[row].box |= times[row].box;
        }
    }
    ExpectLines(page, rows);
}

TEST_F(Layout, KeepsTheNameInALetterheadApartFromTheAddressBesideIt)
{
    // The name is almost three times as large as the address beside it and begins 20 higher. The
    // two overlap in height but are expected as separate lines.
    const CRenderedLine name = Print(U"Barton Harbour Trust", { 100, 100 }, { .pointSize = 22 }).front();
    const auto address = Print(U"Telephone 01392 44781", { 1300, 120 }, { .pointSize = 8 });
    ExpectLines(page, Join({ { name }, address, Print(Paragraph, { 100, 300 }) }));
}

// The tail of the first letter makes it far higher than most letters of the row.
TEST_F(Layout, KeepsALargeTotalInTheRowOfItsSmallWord)
{
    const CTypesetting large{ .pointSize = 16 };
    // A trial print at 0 shows how deep the large figures reach, so that they can be set to end
    // level with the small words. The trial is cleared away before the real lines are printed.
    const int height = Print(U"22.25", { 900, 0 }, large).front().box.bottom;
    pixClearAll(page.get());
    std::vector<CRenderedLine> lines = Print(U"Three lamps\nOne mirror\nsum owed", { 100, 100 });
    lines.back().box |= Print(U"22.25", { 900, lines.back().box.bottom - height }, large).front().box;
    ExpectLines(page, lines);
}

TEST_F(Layout, KeepsAShortHeadingOfATableInItsRow)
{
    CRenderedLine heading = Print(U"Наименование", { 100, 100 }).front();
    heading.box |= Print(U"Цена", { 900, 100 }).front().box;
    ExpectLines(page, Join({ { heading }, Print(Paragraph, { 100, 300 }) }));
}

TEST_F(Layout, KeepsTheSmallNumbersOfAListOnTheirLines)
{
    constexpr CTypesetting Small{ .pointSize = 7 };
    // The depth of the base line in small print. It is subtracted from that of the larger line, so
    // that a number shares the base line of its words instead of their top.
    const int smallBase = RenderText(CTypeface("LiberationSerif-Regular.ttf"), U"340", Small).lines.front().baseLine;
    std::vector<CRenderedLine> lines =
        Print(U"Harbour light\nNorthern quay\nBoats for hire\nThe old inn", { 400, 100 });
    for (CRenderedLine& line : lines)
        line.box |= Print(U"340", { 100, 100 + line.baseLine - smallBase }, Small).front().box;
    ExpectLines(page, lines, 4);
}

TEST_F(Layout, ReadsEachCellWholeWhenSomeHaveMoreLinesThanOthers)
{
    const auto text = Print(Paragraph, { 100, 100 });
    const auto cell = Print(U"ballroom\nupper hall", { 100, 800 });
    // The figures stand half a pitch lower, between the two lines of the cell beside them. They
    // are to be joined to neither, and the cell is read to its end first.
    const auto figures = Print(U"0635 0710 0750 0850", { 700, 800 + (cell[1].box.top - cell[0].box.top) / 2 });
    ExpectLines(page, Join({ text, cell, figures }));
}

TEST_F(Layout, ReadsTwoAddressesOneAfterTheOtherWhenTheirLinesAreOutOfStep)
{
    const auto address = Print(U"Mr T Ashworth\n5 Mill Brow\nKendal LA9 4QT", { 100, 100 });
    // The account begins 18 lower and has four lines against three, so it shares no rows with the
    // address and the two are read as blocks.
    const auto account = Print(U"Bill no. 7731\nAccount 40318829\nMeter 09155\n1 to 31 August", { 1200, 118 });
    ExpectLines(page, Join({ address, account, Print(Paragraph, { 100, 500 }) }));
}

TEST_F(Layout, ReadsTwoLevelAddressesOneAfterTheOtherButATableRowByRow)
{
    constexpr std::u32string_view Sender = U"Harbour Trust Ltd\nSamuel Finch\n88 Station Road\n40318 Norwich";
    // The second address has four lines or three, at the same heights as those of the sender, so
    // level lines alone do not make a table. The agenda printed afterwards has much the same shape
    // and is expected row by row.
    for (const auto recipient : { U"Grace Penhallow\nRose Cottage\n14 Mill Brow\n50714 Kendal",
                                  U"Grace Penhallow\nRose Cottage\nLower Barton" }) {
        pixClearAll(page.get());
        const auto sender = Print(Sender, { 100, 100 });
        ExpectLines(page, Join({ sender, Print(recipient, { 900, 100 }), Print(Paragraph, { 100, 500 }) }));
    }
    pixClearAll(page.get());
    auto rows = Print(U"Opening of the meeting\nReport on the harbour\nRepair of the old light", { 100, 100 });
    const auto speakers = Print(U"Grace Penhallow\nSamuel Finch\nInes Duarte", { 900, 100 });
    for (size_t row = 0; row < rows.size(); ++row)
        rows[row].box |= speakers[row].box;
    ExpectLines(page, Join({ rows, Print(Paragraph, { 100, 500 }) }));
}

TEST_F(Layout, ReadsTheBlocksOfALetterheadOneAfterTheOtherWhenTheirPrintHasTwoSizes)
{
    // The smaller print on the right starts from 36 above to 24 below the address. Since the two
    // pitches differ as well, the lines meet at other places in each round, and the order must not
    // depend on that.
    for (const int top : { 64, 84, 104, 124 }) {
        SCOPED_TRACE(top);
        pixClearAll(page.get());
        const auto address = Print(U"Mrs\nInes Duarte\n14 Mill Brow\nLeeds LS2 9JT", { 100, 100 });
        const auto account = Print(U"Bill no. 7731\nAccount 40318\nMeter 09155\nTel. 0155 214\n31 August",
                                   { 1200, top }, { .pointSize = 9 });
        const auto text = Print(U"The harbour lay quiet when the boats came round the point, and nobody on the quay\n"
                                "looked up. A gull stood upon every post; the nets hung out to dry. We tied up below\n"
                                "the old light, took our baskets ashore and went slowly up the hill to find the inn,\n"
                                "talking of the weather and of the price of fish as ever.",
                                { 100, 600 });
        ExpectLines(page, Join({ address, account, text }));
    }
}

TEST_F(Layout, ReadsTheBlocksOfALetterheadOneAfterTheOtherWhenOneBeginsALineHigher)
{
    // Two trial prints give the pitch. The address then begins one pitch lower than the account,
    // so its first two lines are level with the last two of the account. The blocks are still
    // expected one after the other.
    const int pitch = Print(U"a\na", { 100, 100 })[1].box.top - Print(U"a", { 100, 100 })[0].box.top;
    pixClearAll(page.get());
    const auto address = Print(U"Mr T Ashworth\n5 Mill Brow\nKendal LA9 4QT", { 100, 100 + pitch });
    const auto account = Print(U"Bill no. 7731\nAccount 40318829\nMeter 09155", { 1200, 100 });
    ExpectLines(page, Join({ address, account, Print(Paragraph, { 100, 500 }) }));
}

TEST_F(Layout, ReadsAnAddressUnderItsUnderlinedSenderApartFromTheDetailsBesideIt)
{
    const CRenderedLine sender =
        Print(U"Barton Harbour Trust, 1 The Quay, Exeter", { 100, 100 }, { .pointSize = 8 }).front();
    Fill({ 100, sender.box.bottom + 4, sender.box.right, sender.box.bottom + 6 });
    const auto address = Print(U"Mr T Ashworth\n5 Mill Brow\nKendal LA9 4QT", { 100, sender.box.bottom + 20 });
    // The details begin at 96, a little higher than the sender, and run down beside the address.
    // The sender is expected as a line by itself, and its underline must not turn up as a line at
    // all.
    const auto account = Print(U"Bill no. 7731\nAccount 40318829\nMeter 09155\n1 to 31 August", { 1200, 96 });
    const auto text = Print(U"The harbour lay quiet when the boats came round the point, and nobody on the quay\n"
                            "looked up. A gull stood upon every post; the nets hung out to dry. We tied up below\n"
                            "the old light, took our baskets ashore and went slowly up the hill to find the inn,",
                            { 100, 600 });
    ExpectLines(page, Join({ { sender }, address, account, text }));
}

TEST_F(Layout, ReadsAListAndTheTextBesideItOneAfterTheOther)
{
    const auto list = Print(U"250 g butter\n1 lemon\n90 g brown sugar\n4 eggs, beaten\n30 g walnuts", { 100, 100 });
    // Both blocks have five lines of the same size from the same height, so they are level
    // throughout. The sentences on the right run on from line to line, and reading by rows would
    // tear them apart.
    const auto text = Print(U"Melt the butter and leave it to cool.\nGrate the peel of the lemon, add the\n"
                            "sugar and beat until the mixture is\npale. Stir in the eggs one by one, then\n"
                            "the walnuts, and bake for an hour.",
                            { 700, 100 });
    ExpectLines(page, Join({ list, text }));
}

TEST_F(Layout, ReadsEachCellOfARuledTableWhole)
{
    std::vector<CRenderedLine> cells;
    int top = 100;
    for (const std::u32string_view item : { U"Door\nhandle", U"Copper\npipe" }) {
        // Each round draws the rule above its row and then moves top to 20 below the last line of
        // the last cell. The rule after the loop closes the table. Cells are expected one after
        // the other, each with both of its lines.
        Fill({ 80, top, 1200, top + 3 });
        cells = Join({ cells, Print(item, { 100, top + 20 }),
                       Print(U"Both engines were tested\nat full load for six hours", { 300, top + 20 }),
                       Print(U"Rents rose again last year\nas nobody had expected", { 800, top + 20 }) });
        top = cells.back().box.bottom + 20;
    }
    Fill({ 80, top, 1200, top + 3 });
    for (const int x : { 80, 280, 780, 1200 })
        Fill({ x, 100, x + 3, top + 3 });
    ExpectLines(page, cells);
}

TEST_F(Layout, ReadsEachCellWholeThoughNoRulesPartTheColumns)
{
    const std::u32string_view names[] = { U"Hannah Cole\nMoreau", U"Peter John\nAshford", U"Samuel\nLindqvist",
                                          U"Ines\nDuarte" };
    const std::u32string_view streets[] = { U"Harbour View\n50, Exeter\nEX4 3PL", U"Mill Lane 97,\nNorwich",
                                            U"Station Road\n74, York", U"Bridge Street\n70, Norwich\nNR1 4QP" };
    std::vector<CRenderedLine> cells;
    for (int row = 0; row < 4; ++row) {
        const int top = 100 + 230 * row;
        // The number of the row stands 80 before the name and is merged with its first line. The
        // other cells have from one to three lines and are expected whole, from left to right.
        const CRenderedLine number = Print(std::u32string(1, U'1' + row), { 100, top }).front();
        std::vector<CRenderedLine> name = Print(names[row], { 180, top });
        name.front().box |= number.box;
        cells = Join({ cells, name, Print(streets[row], { 500, top }), Print(U"done", { 860, top }) });
    }
    ExpectLines(page, cells);
}

// They are as wide as the columns of a journal, but their rows begin side by side.
TEST_F(Layout, ReadsTwoColumnsOfTextsRowByRowThoughOneIsLongerThanTheOther)
{
    page = Own(pixCreate(1900, 2000, 1));
    constexpr std::u32string_view Short = U"The boats came in late and we all\ntook the baskets to the inn.";
    constexpr std::u32string_view Long = U"Fish is sold on the quay when the\nboats are in, but the best of it\n"
                                         "is taken to the inn on the hill\non a cart.";
    std::vector<CRenderedLine> cells;
    int top = 100;
    // Short has two lines and Long has four. The pairs put the longer text on the left, on the
    // right or on neither side, so the rows cannot be told from the white in one column alone.
    for (const auto& [left, right] : { std::pair(Short, Long), std::pair(Long, Long), std::pair(Short, Short),
                                       std::pair(Long, Short), std::pair(Short, Short), std::pair(Short, Long) }) {
        cells = Join({ cells, Print(left, { 100, top }), Print(right, { 1000, top }) });
        // A row is given 290 if one of its texts is Long and 170 otherwise, so its height follows
        // the longer cell and the shorter one has white below it.
        top += left == Long || right == Long ? 290 : 170;
    }
    ExpectLines(page, cells);
}

TEST_F(Layout, ReadsEachCellWholeThoughTheRowsStandAsCloseAsTheirLines)
{
    const std::pair<std::u32string_view, std::u32string_view> rows[] = {
        { U"Lower\nharbour",
          U"Boats that are not to be taken out\nbefore the end of the winter are\nkept in the yard." },
        { U"Mill\nyard", U"The miller sells flour on Mondays\nand bread on every other day, but\nnone on Sundays." },
        { U"Old light\ntower", U"Nobody may climb the stairs after\ndark, as the lamps have been taken\nto the inn." },
        { U"Station\nroad", U"The carts wait behind the gate for\nthe last train and go back to the\nfarms at ten." },
    };
    std::vector<CRenderedLine> cells;
    int top = 100;
    const int pitch = Print(U"a\na", { 100, 100 })[1].box.top - Print(U"a", { 100, 100 })[0].box.top;
    pixClearAll(page.get());
    for (int row = 0; row < 4; ++row) {
        std::vector<CRenderedLine> name = Print(rows[row].first, { 200, top });
        name.front().box |= Print(std::u32string(1, U'1' + row), { 100, top }).front().box;
        const auto text = Print(rows[row].second, { 600, top });
        cells = Join({ cells, name, text });
        // Each text has three lines, so the next row starts where a fourth line would stand. No
        // extra white shows where a row ends; what marks it is the number and the name on the
        // left.
        top += pitch * int(text.size());
    }
    ExpectLines(page, cells);
}

TEST_F(Layout, ReadsEachCellOfAnArabicTableWholeAndTheRightOneFirst)
{
    for (const int y : { 100, 400, 600 })
        Fill({ 80, y, 1000, y + 3 });
    for (const int x : { 80, 500, 1000 })
        Fill({ x, 100, x + 3, 603 });
    // Read from right to left, the cell at 600 comes before the one at 120 in each row. The single
    // line in the first row begins at 190, lower than the three lines of its neighbour, and still
    // comes after all three.
    const auto cells = Join(
        { PrintArabic(U"عاد الأولاد إلى\nالمدرسة في\nالصباح", { 600, 120 }), PrintArabic(U"لكل شخص الحق", { 120, 190 }),
          PrintArabic(U"حرية التعبير\nوالرأي", { 600, 440 }), PrintArabic(U"المدرسة", { 120, 440 }) });
    const std::vector<CRect> found = FindRightToLeftLines(Lettering::Joined);
    ASSERT_THAT(found, SizeIs(cells.size()));
    // More than three quarters of the area found has to lie in the expected box. Exact edges are
    // not asked for, but a cell out of order does not overlap its box and fails.
    for (size_t cell = 0; cell < cells.size(); ++cell)
        EXPECT_GT(4 * (found[cell] & cells[cell].box).Area(), 3 * found[cell].Area()) << cell;
}

TEST_F(Layout, KeepsTheDashesInTheCellsOfATableThoughTheyFormNoLineByThemselves)
{
    const CBlob before = MakeSolidBlob({ 100, 113, 130, 117 });
    const CBlob word = MakeSolidBlob({ 500, 100, 700, 130 });
    const CBlob behind = MakeSolidBlob({ 900, 113, 930, 117 });
    const CRules rules{ .upright = { { 400, 80, 403, 150 }, { 800, 80, 803, 150 } } };
    // Stands in for the search for words: a cell that begins with the solid word yields its box,
    // and the cells of the dashes yield nothing. The comparison is by address, so these very blobs
    // have to be handed to PartCells.
    const auto findWords = [&](const CBlobList& cell) {
        return cell.front() == &word ? std::vector{ word.box } : std::vector<CRect>();
    };
    // The two upright rules stand between the three pieces and would make three cells, but two of
    // these have no words. One group with all three pieces is expected, in any order, so the
    // dashes are not lost.
    EXPECT_THAT(PartCells({ &before, &word, &behind }, rules, 30, { .lettering = Lettering::Ideographic }, findWords),
                ElementsAre(UnorderedElementsAre(&before, &word, &behind)));
}

TEST_F(Layout, KeepsTheLinesOfHebrewWholeWhoseStemsTheScannerHasLost)
{
    const auto lines = Print(U"יום אחד לא נמצאו המשקפיים\nהילדים חיפשו בארונות ומתחת\nלשולחן ולא מצאו דבר\n"
                             "מאז נהגו לשבת יחד בשעה ארבע\nוהספרן סיפר להם סיפור חדש",
                             { 200, 100 }, { .pointSize = 15 }, "FreeSerif.otf:hebrew");
    // Opening with a brick 2 wide and 1 high removes ink that is a single pixel wide in its row.
    // Thin upright strokes vanish, and the broad ones stay.
    page = Own(pixOpenBrick(nullptr, page.get(), 2, 1));
    EXPECT_THAT(FindRightToLeftLines(Lettering::Square), SizeIs(lines.size()));
}

TEST_F(Layout, EnlargesSmallPrintOnALongStripNoFurtherThanTheLibraryReads)
{
    page = Own(pixCreate(20'000, 200, 1));
    Print(U"The harbour lay quiet when the boats came round the point", { 100, 100 }, { .pointSize = 5 });
    const CScan scan(page.get(), Lettering::Cased);
    EXPECT_GT(scan.transform.scale, 1);
    // The strip is 20,000 wide, so a limit of 32,766 for the enlarged print leaves room for a
    // scale of about 1.6, however small the letters are.
    EXPECT_LE(scan.print.area.right, 32'766);
}

TEST_F(Layout, MeasuresArabicByItsAlefsHoweverLowItsWordsAre)
{
    constexpr std::u32string_view LowWords = U"محمد ا سعد حمد ا صمد محمد ا مسعد\nسعد ا حمد محمد ا سعد صمد ا حمد\n"
                                             "صمد ا محمد سعد ا مسعد حمد ا سعد\nحمد ا صمد مسعد ا محمد سعد ا صمد";
    const int xHeight = PrintArabic(LowWords, { 200, 100 })[0].xHeight;
    for (const int top : { 500, 900 })
        PrintArabic(LowWords, { 200, top });
    // The letter size is expected at one and a half times the x-height, within 3 pixels. If the
    // scan finds no size, value_or gives 0 and the test fails without reading an empty optional.
    EXPECT_NEAR(CScan(page.get(), Lettering::Joined).print.letterSize.value_or(0), 1.5 * xHeight, 3);
}

TEST_F(Layout, TakesTheUnderlineAwayFromArabicWords)
{
    const auto lines =
        PrintArabic(U"عاد الأولاد إلى المدرسة في الصباح\nحياته كرسيا\nلكل شخص الحق في حرية التعبير", { 200, 100 });
    const auto countBlobs = [&] { return CScan(page.get(), Lettering::Joined).print.blobs.size(); };
    const size_t count = countBlobs();
    const CRect& words = lines[1].box;
    Fill({ words.left, lines[1].baseLine + 3, words.right, lines[1].baseLine + 6 });
    EXPECT_GE(countBlobs(), count);
}

TEST_F(Layout, StandsHebrewAndCapitalsOnTheirFeetAmongArabic)
{
    const auto printHebrew = [&](std::u32string_view text, int top) {
        return Print(text, { 200, top }, { .pointSize = 15 }, "FreeSerif.otf:hebrew");
    };
    const auto lines =
        Join({ printHebrew(U"הילדים חיפשו בארונות ומתחת", 100), Print(U"PETTY OFFICERS OF THE FIFTH", { 200, 200 }),
               printHebrew(U"הילדים חיפשו בארונות", 300) });
    for (const int top : { 400, 500 })
        PrintArabic(U"عاد الأولاد إلى المدرسة", { 200, top });
    const CPageLayout layout(page.get(), 300, { .lettering = Lettering::Joined, .hasEvenLetters = true });
    // Collects where each line stands in the picture. A rectangle from the mean line to the base
    // line is mapped back through its block, and its bottom is the foot of the letters.
    std::vector<int> feet;
    for (size_t block = 0; block < layout.Blocks().size(); ++block) {
        for (const CBlockLine& line : layout.Blocks()[block].lines) {
            const CRect rect = line.Rect();
            feet.push_back(layout.ToPicture(block, { rect.left, line.meanLine, rect.right, line.baseLine }).bottom);
        }
    }
    // Three lines of Hebrew and capitals and two of Arabic. The first three are compared with the
    // bottoms of their boxes, in reading order. The Arabic ones are only counted, as their letters
    // reach below the base line.
    ASSERT_THAT(feet, SizeIs(lines.size() + 2));
    for (size_t line = 0; line < lines.size(); ++line)
        EXPECT_NEAR(feet[line], lines[line].box.bottom, 4) << line;
}

TEST_F(Layout, PartsArabicColumnsAtANarrowGutter)
{
    std::u32string text;
    for (int line = 0; line < 10; ++line)
        text += U"يجري مع عمي في حي قريب حتى ينتهي يوم جميل\n";
    // Drops the last line break, so that the text ends with its tenth line.
    text.pop_back();
    const auto left = PrintArabic(text, { 200, 100 });
    // The right column starts 42 beyond the edge of the left one and 25 lower. It is printed
    // second, because its place depends on the left one, but listed first, because the page is
    // read from right to left.
    const auto lines = Join({ PrintArabic(text, { left[0].box.right + 42, 125 }), left });
    const std::vector<CRect> found = FindRightToLeftLines(Lettering::Joined);
    ASSERT_THAT(found, SizeIs(lines.size()));
    for (size_t line = 0; line < lines.size(); ++line)
        EXPECT_GT(4 * (found[line] & lines[line].box).Area(), 3 * found[line].Area()) << line;
}

TEST_F(Layout, TakesAShortArabicTableForLevel)
{
    int top = 100;
    for (const std::u32string_view item : { U"تفاح", U"برتقال", U"موز", U"عنب", U"خبز", U"حليب", U"جبن", U"زيت" }) {
        PrintArabic(item, { 900, top });
        PrintArabic(U"١٢٠", { 400, top });
        top += 80;
    }
    // A slope of 0.001 is about 2 pixels over the width of the page. The words differ in depth and
    // the figures stand 500 to the left of them, and neither may be taken for a slant.
    EXPECT_NEAR(CScan(page.get(), Lettering::Joined).print.slope, 0, 0.001);
}

TEST_F(Layout, KeepsTheArabicLinesAroundAPictureInPieces)
{
    constexpr std::u32string_view Text = U"عاد الأولاد إلى المدرسة\nفي الصباح مع المعلم\nلكل شخص الحق في حرية";
    const auto lines = Join({ PrintArabic(Text, { 200, 100 }), PrintArabic(Text, { 200, 860 }) });
    // Seven bars, each 60 wide with 20 of white behind it, stand for a picture in the gap between
    // the two texts.
    for (int x = 200; x < 700; x += 80)
        Fill({ x, 400, x + 60, 800 });
    const std::vector<CRect> found = FindRightToLeftLines(Lettering::Joined);
    for (const CRenderedLine& line : lines)
        EXPECT_TRUE(std::ranges::any_of(found, [&](const CRect& box) {
            // The overlap has to exceed three quarters of the larger of the two boxes, so neither
            // a small fragment nor a line joined with its neighbour counts as found. The order of
            // the lines is not checked here.
            return 4 * (box & line.box).Area() > 3 * std::max(box.Area(), line.box.Area());
        })) << line.box.top;
}

TEST_F(Layout, HandsOverLoneFiguresOneByOneAndJoinsTheirRowAfterwards)
{
    const auto text = Print(Paragraph, { 100, 100 });
    Print(U"Ashford", { 100, 800 });
    for (const int left : { 500, 800, 1100 })
        Print(U"1", { left, 800 });
    CPageLayout layout(page.get(), 300);
    CPageBlock& row = layout.Blocks().back();
    // The name and the three ones stand in one row but come as four lines of one block, so that
    // each can be read by itself.
    ASSERT_THAT(row.lines, SizeIs(4));
    for (const CBlockLine& line : row.lines) {
        EXPECT_LT(line.leftLimit, line.rightLimit);
        // Each line gets a text, here one word without characters. JoinSplitLines has to merge
        // lines and texts alike, into one line with four words, and to leave the lines of the
        // first block as they were.
        row.text.lines.emplace_back().words.emplace_back().variants.emplace_back();
    }
    layout.JoinSplitLines();
    EXPECT_THAT(row.lines, SizeIs(1));
    EXPECT_THAT(row.text.lines, ElementsAre(Field(&CRecognizerTextLine::words, SizeIs(4))));
    EXPECT_THAT(layout.Blocks().front().lines, SizeIs(text.size()));
}

TEST_F(Layout, SetsALineByItsFiguresHoweverManyAsterisksItHas)
{
    const auto text = Print(Paragraph, { 100, 100 });
    ExpectLines(page, Join({ text, Print(U"Debit ************4417", { 100, 800 }) }));
}

TEST_F(Layout, TellsAPlusMinusSignFromAFigureByItsBars)
{
    // Each case gives the sign that is printed, what it was read as, and the text after the check.
    // A plus-minus sign read as 1 or as =1= is set right. A printed 1 or t that was read as 1 has
    // no such bars, and the reading stays.
    constexpr struct {
        char32_t sign;
        std::u16string_view reading, result;
    } Cases[] = { { U'±', u"1", u"±0" }, { U'±', u"=1=", u"±0" }, { U'1', u"1", u"10" }, { U't', u"1", u"10" } };
    for (const auto& [sign, reading, result] : Cases) {
        pixClearAll(page.get());
        const CRenderedLine line = Print(U"within " + std::u32string(1, sign) + U"0.4", { 100, 100 }).front();
        CPageLayout layout(page.get(), 300);
        CPageBlock& block = layout.Blocks().at(0);
        const CPix print = layout.Ink(0).CutOut({ 0, 0, 1900, block.lines[0].bottom });
        // The ink of the block has another origin than the rendering. The leftmost ink shows how
        // far it moved sideways, and the two base lines show how far it moved in height.
        const int shiftRight = MakeBlob(print, {}).scanBox.left - line.letters.front().box.left;
        const auto boxOf = [&](size_t letter) {
            return line.letters[letter].box.Shifted(shiftRight, block.lines[0].baseLine - line.baseLine);
        };
        CRecognizerTextWord& word = block.text.lines.emplace_back().words.emplace_back();
        auto& characters = word.variants.emplace_back().characters;
        // Letters are counted without blanks. The word before has six of them, so 6 is the sign
        // and 7 is the nought behind it.
        CRect part = boxOf(6);
        // The box of the sign is shared out among the characters of the reading, a third each for
        // =1=. The last one is afterwards extended to the true right edge, because the division
        // drops the remainder.
        const int width = part.Width() / int(reading.size());
        for (const char16_t character : reading) {
            part.right = part.left + width;
            characters.push_back({ .character = character, .rect = part });
            part.left = part.right;
        }
        characters.back().rect.right = boxOf(6).right;
        characters.push_back({ .character = u'0', .rect = boxOf(7) });
        CheckInk(layout);
        EXPECT_EQ(word.Best().Text(), result);
        // This box was not taken from the print, so the character and the ink need not agree. The
        // check must get through without throwing.
        word.variants.front().characters.front() = { .character = u'l', .rect = CRect(8, 20, 11, 50) };
        EXPECT_NO_THROW(CheckInk(layout));
    }
}

TEST_F(Layout, TakesNoBoxForALetter)
{
    const auto text = Print(Paragraph, { 200, 200 });
    const auto answers = Print(U"by post\nby telephone\nby messenger\nnot at all", { 300, 800 });
    for (const CRenderedLine& line : answers) {
        // Each answer has a box of 30 by 30 before it, cleared inside but for walls of 4. The
        // lines are expected to begin with the text near 300, so a box read as a letter would move
        // their left edge to 250.
        const CRect box(250, line.box.top, 280, line.box.top + 30);
        Fill(box);
        pixRasterop(page.get(), box.left + 4, box.top + 4, 22, 22, PIX_CLR, nullptr, 0, 0);
    }
    const auto tick = [&](CPoint from, CPoint middle, CPoint to) {
        pixRenderLine(page.get(), from.x, from.y, middle.x, middle.y, 3, L_SET_PIXELS);
        pixRenderLine(page.get(), middle.x, middle.y, to.x, to.y, 3, L_SET_PIXELS);
    };
    // The first tick starts in the left wall and leaves the box at the upper right, to 284 and 8
    // above it, so it is one piece with the frame. The second stays inside and touches no wall.
    tick({ 252, answers[1].box.top + 12 }, { 264, answers[1].box.top + 26 }, { 284, answers[1].box.top - 8 });
    tick({ 258, answers[2].box.top + 14 }, { 264, answers[2].box.top + 20 }, { 271, answers[2].box.top + 9 });
    ExpectLines(page, Join({ text, answers }));
}

TEST_F(Layout, FindsNoTextWhereOnlyAFrameIsPrinted)
{
    DrawFrame({ 300, 300, 500, 500 });
    const CPix gray = Own(pixConvert1To8(nullptr, page.get(), 255, 0));
    pixSetPixel(gray.get(), 400, 400, 200); // a third shade
    EXPECT_THAT(CPageLayout(gray.get(), 300).Blocks(), IsEmpty());
}

TEST_F(Layout, KeepsTheFullStopThatThinPrintLeavesAsDust)
{
    std::vector<CRenderedLine> lines = Print(U"The old inn had been closed", { 100, 400 });
    const CRect last = lines.front().letters.back().box.Shifted(100, 400);
    // The dot is 3 by 2 pixels and starts 6 behind the last letter. The expected line ends with
    // it, so if it is dropped the right edge is 9 short, well beyond the tolerance of 2.
    Fill({ last.right + 6, last.bottom - 2, last.right + 9, last.bottom });
    lines.front().box.right = last.right + 9;
    ExpectLines(page, lines);
}

TEST_F(Layout, MovesAnUnderlineWithTheWordsAboveIt)
{
    const CRenderedLine line =
        Print(U"The old inn had been closed all winter", { 100, 400 }, { .pointSize = 11, .skew = 0.015F }).front();
    const CRect first = line.letters.front().box.Shifted(100, 400);
    const CRect last = line.letters.back().box.Shifted(100, 400);
    // The underline follows the slant of the words, 6 below the feet of the first and of the last
    // letter.
    pixRenderLine(page.get(), first.left, first.bottom + 6, last.right, last.bottom + 6, 3, L_SET_PIXELS);
    const CStraightBlock block(FindBlocks(CScan(page.get()), {}).at(0), 300);
    const int baseLine = block.Block().lines.at(0).baseLine;
    // In the straightened block the rule has to be level too. Two rows close below the base line
    // hold no ink, and the six rows after them hold more than twice the width of the line, as a
    // rule 3 thick does if it is whole.
    EXPECT_EQ(CountInk(block.CutOut({ 0, baseLine + 2, 1900, baseLine + 4 })), 0);
    EXPECT_GT(CountInk(block.CutOut({ 0, baseLine + 4, 1900, baseLine + 10 })), 2 * line.box.Width());
}

// In the lower line, only the slope makes the two strokes as high as an ideograph.
TEST_F(Layout, FindsALineOfIdeographsOnASlopeThoughNoneIsWhole)
{
    // The page is blank. The blobs are put in by hand, and slope and letter size are set to match,
    // so FindBlocks is tested without the steps that would measure them.
    CScan scan(page.get(), Lettering::Ideographic);
    // Three squares form the upper line. In the lower one the second stroke stands 7 further to
    // the right, which makes a difference of almost 2 pixels in height at a slope of 0.25.
    for (const CRect& box : { CRect(0, 0, 20, 20), CRect(22, 0, 42, 20), CRect(44, 0, 64, 20), CRect(0, 60, 14, 67),
                              CRect(7, 68, 21, 76) })
        scan.print.blobs.push_back(MakeSolidBlob(box.Shifted(100, 100)));
    scan.print.slope = -0.25;
    scan.print.letterSize = 12;
    // Blobs that are put in by hand have to be levelled here, with the same slope that is noted in
    // the scan.
    LevelBlobs(scan.print.blobs, scan.print.slope);
    EXPECT_THAT(FindBlocks(scan, { .lettering = Lettering::Ideographic }), Not(IsEmpty()));
}

// As where a panel ends in a line that is not level.
TEST(StraightBlocks, HaveRoomForTheHighEndOfAnUnderline)
{
    constexpr int XHeight = 20;
    std::vector<CBlob> ink;
    // Each letter stands 30 further right and 1 lower than the one before, so the last is 19 lower
    // than the first.
    for (int letter = 0; letter < 20; ++letter)
        ink.push_back(MakeSolidBlob(CRect(100, 180, 120, 200).Shifted(30 * letter, letter)));
    CBlobList letters;
    std::ranges::transform(ink, std::back_inserter(letters), [](const CBlob& blob) { return &blob; });
    // The base line is made from the letters before the bar is added. The list points into ink,
    // and the push_back that follows may move the blobs, so the list is not used after it.
    const CBaseCurve base(letters, 0);
    // The bar is level while the letters sink: it ends 10 above the first letter and 29 above the
    // last. Once the line is straightened its right end stands higher, and the block needs room
    // for it.
    ink.push_back(MakeSolidBlob({ 100, 150, 700, 170 }));
    EXPECT_EQ(CStraightBlock({ { .base = base, .xHeight = XHeight, .ink = ink } }, 300).Block().area.GetRect().top, 0);
}

TEST(InkSharing, GivesAThaiToneToTheVowelUnderIt)
{
    constexpr int XHeight = 15;
    std::vector<CScanLine> lines;
    // Two lines of 20 letters with their feet at 100 and 135. The letters are 15 high, so 20
    // pixels of white lie between the lines.
    for (const int row : { 100, 135 }) {
        std::vector<CBlob> ink;
        for (int left = 100; left < 500; left += 20)
            ink.push_back(MakeSolidBlob({ left, row - XHeight, left + 16, row }));
        CBlobList letters;
        std::ranges::transform(ink, std::back_inserter(letters), [](const CBlob& blob) { return &blob; });
        lines.push_back({ .base = CBaseCurve(letters, 0),
                          .lettering = Lettering::Stacked,
                          .xHeight = XHeight,
                          .left = 100,
                          .right = 496,
                          .row = row,
                          .stretches = { { 100, 496 } },
                          .ink = ink });
    }
    const CBlob vowel = MakeSolidBlob({ 200, 109, 214, 117 });
    const CBlob tone = MakeSolidBlob({ 210, 103, 214, 108 }); // close under the upper line
    ShareInk(std::array{ vowel, tone }, std::array{ &lines[0], &lines[1] });
    EXPECT_EQ(lines[0].ink.size(), 20);
    EXPECT_EQ(lines[1].ink.size(), 22);
}

TEST(ArabicDots, AreTwoWhereTheyRanTogether)
{
    constexpr int XHeight = 20;
    // A piece 5 wide and 5 high is one dot, and the letter stays as it was. At 11 wide it is two
    // dots that ran together, and the letter has to become the one with two dots below.
    for (const auto& [width, expected] : { std::pair(5, u'ب'), std::pair(11, u'ي') }) {
        std::vector<CBlob> ink;
        for (const CRect& box :
             { CRect(100, 80, 112, 100), CRect(114, 80, 126, 100), CRect(115, 104, 115 + width, 109) })
            ink.push_back(MakeSolidBlob(box));
        const CBaseCurve base({ &ink[0], &ink[1] }, 0);
        const CStraightBlock straight({ { .base = base, .xHeight = XHeight, .ink = ink } }, 300);
        CPageBlock block = straight.Block();
        CRecognizerTextWordVariant& word = block.text.lines.emplace_back().words.emplace_back().variants.emplace_back();
        word.height = XHeight;
        // The straightened block has its own origin. The first blob shows how far the ink moved
        // sideways, and the base line, which is 100 in the drawing, how far it moved in height.
        const int shift = FindBlobs(straight.CutOut({ 0, 0, 200, 200 })).front().scanBox.left - 100;
        const int baseLine = block.lines.front().baseLine;
        // Both letters are handed in as the one with a single dot. The box of the second reaches
        // down to 109, where the dot ends, so the dot lies within it.
        for (const CRect& letter : { CRect(100, 80, 112, 100), CRect(114, 80, 126, 109) })
            word.characters.push_back({ u'ب', letter.Shifted(shift, baseLine - 100) });
        CheckArabicDots(block, straight);
        EXPECT_EQ(word.characters.back().character, expected);
    }
}

TEST_F(Layout, TakesNoUnderlinedWordForAPanel)
{
    const auto heavy = [&](bool isUnderlined) {
        pixClearAll(page.get());
        const CRenderedLine line =
            Print(U"Karl Brandt", { 100, 400 }, { .pointSize = 11 }, "LiberationSerif-Bold.ttf").front();
        // Letters keep the coordinates of the rendering, so 400 is added to get their feet on the
        // page. The underline begins right there and touches them.
        const int feet = line.letters.front().box.bottom + 400;
        if (isUnderlined)
            Fill({ line.box.left, feet, line.box.right, feet + 4 });
        // Dilating with a brick of 4 by 2 makes the strokes 3 wider and 1 higher. Gaps and holes
        // shrink, so the word and its rule come close to a solid dark area with small light spots,
        // which is what a panel looks like.
        return Own(pixDilateBrick(nullptr, page.get(), 4, 2));
    };
    EXPECT_FALSE(FindInvertedPanels(heavy(true), FindBlobs(heavy(true))));
}

TEST_F(Layout, IgnoresBordersFramesPicturesAndDirt)
{
    const std::vector<CRenderedLine> lines = Print(Paragraph, { 200, 200 });
    // Each of these stands on the same page as the nine lines. Taken for print, it would add a
    // line or widen one of them, and the comparison would fail.
    for (const CRect& junk : { CRect(0, 0, 60, 1300), CRect(0, 1240, 1900, 1300),          // border
                               CRect(150, 150, 1750, 153), CRect(150, 150, 153, 1100),     // frame
                               CRect(1747, 150, 1750, 1100), CRect(150, 1100, 1750, 1103), //
                               CRect(1100, 250, 1600, 700), CRect(400, 900, 700, 903),     // picture, rule
                               CRect(90, 300, 97, 308), CRect(500, 1000, 515, 1017), CRect(1850, 400, 1856, 425) }) {
        Fill(junk);
    }
    ExpectLines(page, lines);
}

TEST_F(Layout, TakesNoRowOfPicturesForAWord)
{
    CRenderedLine captions = Print(U"Brass lamp", { 100, 420 }).front();
    for (const int left : { 100, 550, 1000 }) {
        captions.box |= Print(U"Brass lamp", { left, 420 }).front().box;
        Fill({ left, 100, left + 400, 410 });
        // Clears the inside but for a rim of 24: 400 - 48 = 352 wide and 310 - 48 = 262 high. The
        // three frames stand side by side like huge letters, while the captions below them are one
        // line.
        pixRasterop(page.get(), left + 24, 124, 352, 262, PIX_CLR, nullptr, 0, 0);
    }
    ExpectLines(page, Join({ { captions }, Print(Paragraph, { 100, 600 }) }));
}

TEST_F(Layout, FindsAPictureWithTheLoosePartsBetweenItsPieces)
{
    const auto text = Print(Paragraph, { 100, 100 });
    Fill({ 1000, 100, 1500, 250 });
    Fill({ 1000, 260, 1150, 700 });
    Fill({ 20, 20, 1880, 26 });
    const CScan scan(page.get());
    // The box spans both pieces, the 10 pixels of white between them and the empty corner at the
    // lower right. The bar along the top of the page is no part of it.
    EXPECT_THAT(FindPictures(scan.print.blobs, scan.print.area, *scan.print.letterSize),
                ElementsAre(CRect(1000, 100, 1500, 700)));
}

TEST_F(Layout, TakesNoPieceOfAPaleGridForALetter)
{
    for (const int y : { 100, 400 })
        Fill({ 80, y, 1000, y + 3 });
    for (const int x : { 80, 1000 })
        Fill({ x, 100, x + 3, 403 });
    const auto date = Print(U"12 May", { 520, 110 }, { .pointSize = 16 });
    // Two pieces are left of the upright rule at 512. The upper one, 25 high right below the date,
    // has about the size of a letter, and still just the five signs of the date may remain.
    Fill({ 512, date[0].box.bottom, 515, date[0].box.bottom + 25 });
    Fill({ 512, 280, 515, 403 });
    EXPECT_THAT(CScan(page.get()).print.blobs, SizeIs(5));
}

TEST_F(Layout, TakesGridsAwayHoweverTheirRulesAreBroken)
{
    enum Style { Dots, Dashes, PaleBesideBlackPrint };
    for (const Style style : { Dots, Dashes, PaleBesideBlackPrint }) {
        SCOPED_TRACE(style);
        pixClearAll(page.get());
        // A piece is half a step long, rounded up: dots of 3 every 6 pixels, dashes of 10 every
        // 20. With a step of 1 it is 1 long, and the rule is solid.
        const int step = style == Dots ? 6 : style == Dashes ? 20 : 1;
        for (int y = 100; y <= 460; y += 60)
            for (int x = 100; x < 1000; x += step)
                Fill({ x, y, x + (step + 1) / 2, y + 3 });
        for (int x = 100; x <= 1000; x += 180)
            for (int y = 100; y < 460; y += step)
                Fill({ x, y, x + 3, y + (step + 1) / 2 });
        CPix picture = page;
        // The pale grid goes into a gray copy, in 165 on 245. The page is then cleared, so that it
        // holds just the figures printed next, which are laid over the copy in 25.
        if (style == PaleBesideBlackPrint) {
            picture = Own(pixConvert1To8(nullptr, page.get(), 245, 165));
            pixClearAll(page.get());
        }
        // Six rows of five cells, each with the six signs of 24,637, make 180 letters. As many
        // blobs have to be left once the grid is gone: fewer mean lost or joined figures, more
        // mean crumbs of the grid.
        size_t letters = 0;
        for (int y = 100; y < 460; y += 60)
            for (int x = 120; x < 1000; x += 180)
                letters += Print(U"24,637", { x, y - 5 }, { .pointSize = 10 }).front().letters.size();
        if (style == PaleBesideBlackPrint)
            pixSetMasked(picture.get(), page.get(), 25);
        EXPECT_THAT(CScan(picture.get()).print.blobs, SizeIs(letters));
    }
}

TEST_F(Layout, FreesLettersFromTheGridOfATable)
{
    const std::vector<CRenderedLine> rows = Print(U"gypsy camp\nplay group", { 200, 200 });
    for (const CRenderedLine& row : rows) {
        // The rule covers the lowest row of ink, so it runs into the tails of g, y and p. It has
        // to go without taking the tails with it.
        Fill({ 150, row.box.bottom - 1, 1200, row.box.bottom + 2 });
    }
    Fill({ 150, 150, 153, 400 });
    ExpectLines(page, rows);
}

TEST_F(Layout, FreesTheWordsThatStandOnALineOfAForm)
{
    const auto print = Print(Paragraph, { 200, 200 });
    const auto entry = Print(U"Alice Margaret Pemberton, Lower Marden", { 200, 900 });
    // The A at the start stands on the base line, so its bottom gives the feet of the words. The
    // rule covers the last two rows above them and joins the letters that stand on it into one
    // piece.
    const int feet = 900 + entry[0].letters.front().box.bottom;
    Fill({ 150, feet - 2, 1600, feet + 1 });
    ExpectLines(page, Join({ print, entry }), 5);
}

TEST_F(Layout, FindsWhiteTextOnBlack)
{
    const auto lines = Join({ Print(U"A heading on a black band", { 300, 200 }), Print(Paragraph, { 300, 400 }) });
    // Inverts a band from 180 to 310. The heading lies in it and turns white on black, while the
    // paragraph from 400 on stays as it is.
    pixRasterop(page.get(), 250, 180, 1000, 130, PIX_NOT(PIX_DST), nullptr, 0, 0);
    ExpectLines(page, lines);
}

TEST_F(Layout, FindsTheWhiteNumbersOfBusLines)
{
    const CPoint corner{ 320, 200 };
    const auto lines = Print(U"34      Station, Harbour View\n92      Castle Hill, Bridge Street", corner);
    for (const CRenderedLine& line : lines) {
        // The first two letters are the figures of the bus line. Their boxes are still relative to
        // the rendering, hence the shift by the corner. A margin of 30 by 12 around them makes the
        // badge, which is then inverted.
        const CRect number = (line.letters[0].box | line.letters[1].box).Shifted(corner.x, corner.y).Inflated(30, 12);
        pixRasterop(page.get(), number.left, number.top, number.Width(), number.Height(), PIX_NOT(PIX_DST), nullptr, 0,
                    0);
    }
    ExpectLines(page, lines);
}

TEST_F(Layout, FindsTheFewSignsOnColoredBadgesAndOnTheButtonOfADialog)
{
    // The signs on the badge are counted from the start of the text, without blanks, so Ex. 3 has
    // four. Three rows have light signs on grounds from 60 to 160, and the third has dark ones on
    // 170.
    constexpr struct {
        std::u32string_view text;
        size_t signsOnBadge;
        int ground, ink;
    } Rows[] = { { U"1      Take the road to the old mill.", 1, 110, 250 },
                 { U"A4     Turn left behind the bridge.", 2, 160, 250 },
                 { U"€8     Pay the toll at the gate.", 2, 170, 20 },
                 { U"Ex. 3     Which way did you go?", 4, 60, 250 } };
    std::vector<CRenderedLine> lines;
    CPix gray = Own(pixCreate(WidthOf(page), HeightOf(page), 8));
    pixSetAllArbitrary(gray.get(), 250);
    // Fills the area with its ground and then sets the print that the page has there in ink. The
    // bits come from the page each time, so an area can be painted again in other shades.
    const auto paint = [&](const CRect& area, int ground, int ink) {
        BOX box{ .x = area.left, .y = area.top, .w = area.Width(), .h = area.Height() };
        pixSetInRectArbitrary(gray.get(), &box, ground);
        pixSetMaskedGeneral(gray.get(), Own(pixClipRectangle(page.get(), &box, nullptr)).get(), ink, box.x, box.y);
    };
    for (const auto& [text, signsOnBadge, ground, ink] : Rows) {
        const CPoint corner{ 300, 100 + 120 * int(lines.size()) };
        lines.push_back(Print(text, corner).front());
        CRect badge;
        for (size_t sign = 0; sign < signsOnBadge; ++sign)
            badge |= lines.back().letters[sign].box;
        // The whole line comes first, dark on the 250 of the paper, then the badge over its first
        // signs. In the other order the line would wipe the badge out.
        paint(lines.back().box.Inflated(2, 2), 250, 20);
        paint(badge.Shifted(corner.x, corner.y).Inflated(14, 11), ground, ink);
    }
    lines = Join({ lines, Print(U"Do you want to stay on the road?", { 400, 750 }), Print(U"Yes", { 700, 900 }) });
    // The dialog is painted before its button for the same reason. The last line is the word on
    // the button, whose box gives the button its place.
    paint({ 250, 650, 1500, 1050 }, 40, 240);
    paint(lines.back().box.Inflated(40, 16), 120, 250);
    ExpectLines(Own(pixScale(gray.get(), 2, 2)), lines, 3);
}

TEST_F(Layout, TakesNoHolesOfBoldLettersForThePrintOfABadge)
{
    Print(U"4 44 oo 00 DO 8B ao", { 300, 100 }, { .pointSize = 18 }, "DejaVuSans-Bold.ttf");
    // The holes of bold letters are light shapes in dark surroundings, as the signs on a badge
    // are. The search for panels has to find none, and flattening has to leave the gray picture
    // equal, pixel for pixel.
    EXPECT_FALSE(FindInvertedPanels(page, FindBlobs(page)));
    const CPix gray = Own(pixConvert1To8(nullptr, page.get(), 250, 20));
    l_int32 isSame = 0;
    pixEqual(gray.get(), FlattenPanels(gray).get(), &isSame);
    EXPECT_TRUE(isSame);
}

TEST_F(Layout, TakesNoIdeographWithAFrameForABadge)
{
    const auto frame = [&](const CRect& outside, int stroke) {
        Fill(outside);
        const CRect inside = outside.Inflated(-stroke, -stroke);
        pixRasterop(page.get(), inside.left, inside.top, inside.Width(), inside.Height(), PIX_CLR, nullptr, 0, 0);
    };
    for (int place = 0; place < 60; ++place) {
        const int left = 100 + 70 * (place % 12), top = 100 + 70 * (place / 12);
        // Each fifth sign, 12 of the 60, is a box within a box; the others are two flat boxes, one
        // over the other. All of them have dark rims around light insides, so a rim alone does not
        // make a badge.
        if (place % 5 == 0) {
            frame({ left, top, left + 56, top + 60 }, 12);
            frame({ left + 18, top + 20, left + 38, top + 40 }, 5);
        } else {
            frame({ left, top, left + 56, top + 26 }, 5);
            frame({ left, top + 33, left + 56, top + 60 }, 5);
        }
    }
    const CPix gray = Own(pixConvert1To8(nullptr, page.get(), 250, 20));
    l_int32 isSame = 0;
    pixEqual(gray.get(), FlattenPanels(gray).get(), &isSame);
    EXPECT_TRUE(isSame);
}

TEST_F(Layout, FreesAHeadingFromThePictureAboveIt)
{
    const CRenderedLine heading = Print(U"The road to the chapel", { 300, 500 }, { .pointSize = 16 }).front();
    const auto text = Print(Paragraph, { 300, 600 });
    // The black picture ends one row below the top of the heading, so it runs into the tallest
    // letters and they become one piece with it.
    Fill({ 300, 100, 1500, heading.box.top + 1 });
    ExpectLines(page, Join({ { heading }, text }));
}

TEST_F(Layout, FindsWhiteTextBesideAPhotoOnBlack)
{
    const auto lines = Join({ Print(Paragraph, { 300, 100 }), Print(Paragraph, { 300, 700 }) });
    // What lies between 50 and 690 is inverted after it was drawn. The first paragraph turns white
    // on black, and the dark photo beside it turns white. The second paragraph begins at 700 and
    // stays black on white.
    Fill({ 1150, 100, 1600, 500 });
    pixRasterop(page.get(), 250, 50, 1400, 640, PIX_NOT(PIX_DST), nullptr, 0, 0);
    ExpectLines(page, lines);
}

TEST_F(Layout, FindsWhiteHeadingsThatThickRulesJoinToAForm)
{
    std::vector<CRenderedLine> lines;
    for (int top = 100; top < 1000; top += 300) {
        lines = Join({ lines, Print(U"Details of the vehicle", { 300, top + 15 }),
                       Print(U"Make, model and colour\nand where it is kept", { 300, top + 130 }) });
        // Three headings turn white on bands 90 high. The uprights drawn after the loop touch the
        // bands on both sides, so bands and rules become one piece of ink around the form, and its
        // white fields hold black text.
        pixRasterop(page.get(), 250, top, 1000, 90, PIX_NOT(PIX_DST), nullptr, 0, 0);
    }
    Fill({ 242, 100, 250, 1000 });
    Fill({ 1250, 100, 1258, 1000 });
    ExpectLines(page, lines);
}

TEST_F(Layout, FindsLightAndDarkTextOnColoredPanels)
{
    const auto lines =
        Join({ Print(U"Free delivery on Sunday", { 300, 200 }), Print(U"Summer sale", { 300, 400 }),
               Print(U"Terms and conditions", { 300, 600 }), Print(U"as long as stocks last", { 300, 800 }) });
    const CPix gray = Own(pixConvert1To8(nullptr, page.get(), 250, 20));
    const CPix print = std::exchange(page, Own(pixCreateTemplate(page.get())));
    // The grounds 150 and 160 are nearly alike, yet the first carries light print and the second
    // dark, so the ground alone does not tell which is which. The fourth line stands on plain
    // paper.
    constexpr struct {
        int top, ground, ink;
    } Panels[] = { { 170, 88, 250 }, { 370, 150, 250 }, { 570, 160, 20 } };
    for (const auto& [top, ground, ink] : Panels) {
        pixClearAll(page.get());
        // The page serves as a mask here, since the print was moved out of it. It holds first the
        // shape of the panel, for the ground, and then, after the AND, the print within that
        // shape, for the ink.
        Fill({ 250, top, 1750, top + 110 });
        pixSetMasked(gray.get(), page.get(), ground);
        pixAnd(page.get(), page.get(), print.get());
        pixSetMasked(gray.get(), page.get(), ink);
    }
    ExpectLines(Own(pixScale(gray.get(), 2, 2)), lines, 3);
}

// Cut off at the edges of the row, its rules would pass for ones.
TEST_F(Layout, LeavesTheGridOfAShadedRowWhole)
{
    Print(U"Total of the first quarter", { 300, 400 }, { .pointSize = 8 });
    for (const int x : { 280, 900, 1100 })
        Fill({ x, 200, x + 2, 600 });
    const CPix gray = Own(pixConvert1To8(nullptr, page.get(), 250, 20));
    const CPix shaded = Own(pixCreateTemplate(page.get()));
    pixRasterop(shaded.get(), 280, 392, 820, 44, PIX_SET, nullptr, 0, 0);
    // Subtracting the page leaves the shade where nothing is printed, so text and rules keep their
    // 20. The band is 44 high, and the rules run on above and below it.
    pixSetMasked(gray.get(), Own(pixSubtract(nullptr, shaded.get(), page.get())).get(), 170);
    l_int32 isSame = 0;
    pixEqual(gray.get(), FlattenPanels(gray).get(), &isSame);
    EXPECT_TRUE(isSame);
}

// The lists would pass for the columns of a table. The smaller one is enlarged more.
TEST_F(Layout, ReadsThePagesOfAnOpenBookOneAfterTheOtherButNoneThatIsCutOff)
{
    constexpr std::u32string_view List = U"Bread 2.40\nButter 3.10\nCoffee 4.75\nHoney 6.20\nMilk 1.15\nSalt 0.90";
    const auto left = Print(List, { 300, 300 });
    const auto right = Print(List, { 1400, 300 }, { .pointSize = 8 });
    // With the fold at 950 both pages are equally wide. At 1290 the right one has 610 left of the
    // 1900, and its list is still read.
    ExpectLines(TakePhotoOfBook(950), Join({ left, right }), 3);
    ExpectLines(TakePhotoOfBook(1290), Join({ left, right }), 3);
    // This paragraph runs off the right edge, so the right page looks cut off. Its list is then
    // not expected either, although the list itself is whole.
    Print(Paragraph, { 1700, 300 });
    ExpectLines(TakePhotoOfBook(1290), left, 3);
}

// At the top they sink by several lines to the right, and at the foot they rise as much.
TEST_F(Layout, FollowsTheLinesOfACurvedPage)
{
    constexpr int Paper = 220, Ink = 30, Depth = 270, Width = 1900, Height = 2200;
    page = Own(pixCreate(Width, Height, 1));
    std::vector<CRenderedLine> lines;
    constexpr std::u32string_view Sentences[] = {
        U"The harbour lay quiet when the boats came round the point, and nobody on",
        U"the quay looked up. A gull stood upon every post; the nets hung out to dry.",
        U"We tied up below the old light, took our baskets ashore and went slowly",
    };
    for (int row = 0; row < 28; ++row)
        lines = Join({ lines, Print(Sentences[row % 3], { 150, 350 + 54 * row }) });
    const CPix flat = Own(pixConvert1To8(nullptr, page.get(), Paper, Ink));
    const CPix photo = Own(pixCopy(nullptr, flat.get()));
    // Nothing at the left edge, 67 in the middle and almost 270 at the right: the lines bend
    // instead of just slanting.
    const auto sunk = [](int x) { return Depth * x / Width * x / Width; };
    // The first and the last 270 rows stay flat, since the height that is looked up below could
    // otherwise lie outside the page.
    for (int y = Depth; y < Height - Depth; ++y)
        for (int x = 0; x < Width; ++x)
            pixSetPixel(photo.get(), x, y, ShadeAt(flat, x, y - sunk(x) + 2 * sunk(x) * y / Height));
    for (CRenderedLine& line : lines) {
        // Solves the same mapping for the height in the photo. At x = 1900, where the paper sinks
        // by 270, a row at 350 lands at 620 * 2200 / 2740 = 497, while one at 1100, half the
        // height, stays where it is.
        const auto bend = [&](int x, int y) { return (y + sunk(x)) * Height / (Height + 2 * sunk(x)); };
        const CRect box = line.box;
        // A bent line has no single height, so the mean of its two ends is expected. ExpectLines
        // compares just the middle, with 12 to spare at a tolerance of 4.
        line.box.top = (bend(box.left, box.top) + bend(box.right, box.top)) / 2;
        line.box.bottom = (bend(box.left, box.bottom) + bend(box.right, box.bottom)) / 2;
    }
    ExpectLines(Own(pixScale(photo.get(), 1.2, 1.2)), lines, 4);
}

// No cell has letters enough to tell how the paper bends.
TEST_F(Layout, LevelsTheRowsOfACurvedTable)
{
    constexpr int Size = 20, Depth = 70, Width = 1200;
    const auto sunk = [](int x) { return Depth * x / Width * x / Width; };
    std::vector<CBlob> letters;
    for (int y = 100; y < 1000; y += 3 * Size)
        for (int column = 0; column < Width; column += 10 * Size)
            for (int x = column; x < column + 4 * Size; x += Size) {
                // Letters stand in groups of four, 80 wide, with 120 to the next group, and each
                // is moved down by the curve at its own x. The blobs have boxes but no pixels, so
                // the bend has to be found from their places.
                const CRect box = CRect(x, y, x + Size - 4, y + Size).Shifted(0, sunk(x));
                letters.push_back({ .scanBox = box, .box = box });
            }
    const CBend bend(letters);
    // Between 0 and 1000 a row sinks by 48: 70 * 1000 / 1200 is 58, and 58 * 1000 / 1200 is 48.
    // Half a letter, 10, is allowed as error.
    EXPECT_NEAR(bend.At(1000, 500) - bend.At(0, 500), sunk(1000), Size / 2);
}

TEST_F(Layout, ReadsAHeadlineAcrossTheFoldBeforeBothPages)
{
    const auto headline = Print(U"The Boats That Never Came Back", { 350, 100 }, { .pointSize = 24 });
    const auto pages = Join({ Print(Paragraph, { 100, 350 }), Print(Paragraph, { 1100, 350 }) });
    // The fold at 950 crosses the headline, which is still expected as one line, before the text
    // of either page.
    ExpectLines(TakePhotoOfBook(950), Join({ headline, pages }), 3);
}

// Of pages that follow one another from right to left, where most of the other is cut off.
TEST_F(Layout, ReadsAHeadlineAcrossTheFoldBeforeTheOnlyPage)
{
    Print(U"The Boats That Never Came Back", { 350, 100 }, { .pointSize = 24 });
    Print(Paragraph, { 100, 350 });
    Print(Paragraph, { 1100, 350 });
    const CPix photo = TakePhotoOfBook(950);
    // The fold lies at 950 * 1.2 = 1140 in the photo and at 490 once 650 columns are cut off. So
    // 490 columns of the left page are left beside 1140 of the right one, and the headline has
    // lost its beginning.
    const CPix picture = Clip(photo, { 650, 0, WidthOf(photo), HeightOf(photo) });
    ASSERT_THAT(FindBookPages(picture.get()), SizeIs(2));
    CPageLayout layout(picture.get(), std::nullopt, { .isRightToLeft = true });
    // In the photo the headline begins near 120 and the paragraphs near 420, so a first block
    // above 250 is the headline.
    EXPECT_LT(layout.ToPicture(0, layout.Blocks().front().area.GetRect()).top, 250);
}

TEST_F(Layout, LeavesOutAStripOfTheFacingPage)
{
    // The paragraph begins 300 before the edge, so at most the ends of its lines show. These
    // strips are not in the expected list and have to be left out.
    Print(Paragraph, { -300, 300 });
    ExpectLines(page, Print(Paragraph, { 700, 300 }));
}

// As on the cover of a book.
TEST_F(Layout, FindsTheFewLinesOnALargePanel)
{
    const auto lines = Print(U"The Quiet Harbour\nA novel", { 600, 300 }, { .pointSize = 16, .lineSpacing = 2 });
    const CPix print = std::exchange(page, Own(pixCreateTemplate(page.get())));
    Fill({ 200, 100, 1700, 1100 });
    // Takes the letters out of the panel instead of painting them, so they have the 200 of the
    // paper around it. Panel and letters are 70 apart, and the two lines fill little of the area.
    pixSubtract(page.get(), page.get(), print.get());
    const CPix gray = Own(pixConvert1To8(nullptr, page.get(), 200, 130));
    ExpectLines(Own(pixScale(gray.get(), 2, 2)), lines, 3);
}

// An o that is smaller than the usual letters, and so full that it reaches far into its corners.
TEST_F(Layout, TakesNoRoundLetterForABox)
{
    constexpr int Width = 20, Height = 23;
    const auto isInside = [](int x, int y, double radiusX, double radiusY) {
        // A limit of 1 would give a plain ellipse. With 1.2 it is about a tenth larger each way,
        // so the picture cuts it flat at the sides, at top and at foot, and it fills more of the
        // corners, as a box does.
        return std::pow((x - (Width - 1) / 2.0) / radiusX, 2) + std::pow((y - (Height - 1) / 2.0) / radiusY, 2) < 1.2;
    };
    const CPix letter = Own(pixCreate(Width, Height, 1));
    for (int y = 0; y < Height; ++y)
        for (int x = 0; x < Width; ++x)
            if (isInside(x, y, 10, 11.5) && !isInside(x, y, 6, 9.5))
                pixSetPixel(letter.get(), x, y, 1);
    std::vector<CBlob> blobs = FindBlobs(letter);
    DissolveRulings(blobs, 24, Lettering::Cased);
    EXPECT_EQ(blobs.size(), 1);
}

// As a final mem is.
TEST_F(Layout, TakesABoxOfHebrewForALetter)
{
    DrawFrame({ 100, 100, 130, 132 });
    // The same box of 30 by 32 is a ruling among cased letters and goes, but a letter in square
    // script and stays. The blobs are searched anew in each round, because DissolveRulings changes
    // the list.
    for (const auto& [lettering, count] : { std::pair(Lettering::Cased, 0), std::pair(Lettering::Square, 1) }) {
        std::vector<CBlob> blobs = FindBlobs(page);
        DissolveRulings(blobs, 24, lettering);
        EXPECT_EQ(blobs.size(), count);
    }
}

TEST_F(Layout, FindsPanelsOnATurnedPage)
{
    constexpr double Slope = 0.035;
    const CRenderedLine title = Print(U"Summer sale", { 300, 400 }, { .pointSize = 11, .skew = float(Slope) }).front();
    const CPix band = Own(pixCreateTemplate(page.get()));
    // The band is drawn column by column, each one lowered by the slope, so it sinks by 52 over
    // its 1500 columns. The title was printed with the same skew and stays inside it.
    for (int x = 0; x < 1500; ++x)
        pixRasterop(band.get(), 250 + x, title.box.top - 15 + int(Slope * x), 1, 60, PIX_SET, nullptr, 0, 0);
    // The exclusive or turns the print within the band white and the rest of the band black.
    pixXor(page.get(), page.get(), band.get());
    EXPECT_TRUE(FindInvertedPanels(page, FindBlobs(page)));
}

TEST_F(Layout, TakesNoPaperInTheShadeForAPanel)
{
    const CPix gray = Own(pixCreate(1600, 1200, 8));
    // The shade grows in small steps from 120 at the left to 242 at the right. One side is as dark
    // as a panel, but no sharp edge marks where a panel would begin.
    for (int x = 0; x < WidthOf(gray); x += 10) {
        BOX strip{ .x = x, .y = 0, .w = 10, .h = HeightOf(gray) };
        pixSetInRectArbitrary(gray.get(), &strip, 120 + x / 13);
    }
    EXPECT_EQ(FlattenPanels(gray), gray);
}

TEST_F(Layout, TakesNoShortLineBesideTextForDirt)
{
    Print(U"Tom\nThe harbour lay quiet when the boats\ncame.", { 100, 100 });
    const CPageLayout layout(page.get(), std::nullopt);
    // The first and the last line are far shorter than the one between them. They belong to the
    // text all the same, so neither may be marked as doubtful.
    for (const int line : { 0, 2 })
        EXPECT_FALSE(layout.Ink(0).IsDoubtful(line));
}

TEST_F(Layout, FindsNoTextInAHalftone)
{
    const std::vector<CRenderedLine> lines = Print(Paragraph, { 100, 200 });
    // Rings pass for letters one by one.
    for (int y = 200; y < 1000; y += 13) {
        // Each ring is 10 wide with a wall of 2, and they are 13 apart. That makes 62 by 62, or
        // 3,844 rings beside nine lines of text, and none of them may turn up as a line.
        for (int x = 1000; x < 1800; x += 13) {
            Fill({ x, y, x + 10, y + 10 });
            pixRasterop(page.get(), x + 2, y + 2, 6, 6, PIX_CLR, nullptr, 0, 0);
        }
    }
    ExpectLines(page, lines);
}

TEST_F(Layout, FindsNoTextInAGrating)
{
    const std::vector<CRenderedLine> lines = Print(Paragraph, { 100, 200 });
    // Diamonds, spaced and sized like letters in lines.
    constexpr int Radius = 11;
    for (int y = 200; y < 1000; y += 50) {
        for (int x = 1000; x < 1800; x += 28) {
            for (int row = -Radius; row <= Radius; ++row) {
                // The widest row of a diamond is 26, and the next diamond begins 28 further on, so
                // 2 stay white between them. The tips are 4 wide.
                const int reach = Radius + 2 - std::abs(row);
                Fill({ x - reach, y + row, x + reach, y + row + 1 });
            }
        }
    }
    ExpectLines(page, lines);
}

TEST_F(Layout, FindsAShortWordBeforeTheDotsOfARating)
{
    std::vector<CRenderedLine> lines = Print(Paragraph, { 100, 200 });
    for (const auto& [word, top] : { std::pair(U"Tax", 1000), std::pair(U"Go", 1060) }) {
        lines.push_back(Print(word, { 100, top }).front());
        CRect& row = lines.back().box;
        // The box of the row grows with the dots. Each dot reaches from 8 to 28 behind the current
        // end, which then moves on by 26. The last dot therefore ends 2 beyond it, which is added
        // after the loop.
        for (int dot = 0; dot < 5; ++dot, row.right += 26) {
            // Two overlapping bars, 16 by 18 and 20 by 14, give a dot whose corners are cut off.
            Fill({ row.right + 10, row.bottom - 20, row.right + 26, row.bottom - 2 });
            Fill({ row.right + 8, row.bottom - 18, row.right + 28, row.bottom - 4 });
        }
        row.right += 2;
    }
    ExpectLines(page, lines);
}

TEST(LineNoise, IsWhatADrawingLeavesBesideTheText)
{
    // One word with a quality for each of its characters. Both have to be equally long, since the
    // lambda below goes through them with one index.
    struct CReading {
        std::u16string_view text;
        std::vector<int> qualities;
    };
    const auto withoutNoise = [](std::vector<CReading> words, bool looksLikeText) {
        CRecognizerTextLine line;
        for (const auto& [text, qualities] : words) {
            CRecognizerTextWordVariant& word = line.words.emplace_back().variants.emplace_back();
            for (size_t index = 0; index < text.size(); ++index)
                word.characters.push_back({ .character = text[index], .quality = qualities[index] });
        }
        DropNoise(line, looksLikeText);
        return line.Text();
    };
    const CReading stroke{ u"/", { 54 } };
    const CReading scrawl{ u"\uFFFD'\uFFFD", { 10, 53, 10 } };
    const CReading says{ u"says,", { 50, 53, 47, 52, 54 } };
    // Strokes and scrawls go on either side of a word, and a line of nothing else becomes empty.
    // Quality alone does not decide: the stroke goes with 54, while percent signs with 50 and
    // dashes with 55 stay.
    for (const bool looksLikeText : { true, false }) {
        EXPECT_EQ(withoutNoise({ stroke, scrawl, stroke, scrawl, says }, looksLikeText), u"says,");
        EXPECT_EQ(withoutNoise({ says, stroke, scrawl, scrawl, scrawl, scrawl }, looksLikeText), u"says,");
        EXPECT_EQ(withoutNoise({ scrawl, stroke }, looksLikeText), u"");
        EXPECT_EQ(withoutNoise({ { u"4", { 47 } }, { u"eggs", { 41, 38, 40, 44 } } }, looksLikeText), u"4 eggs");
        const CReading percent{ u"%", { 50 } };
        EXPECT_EQ(withoutNoise({ percent, percent, percent }, looksLikeText), u"% % %");
        const CReading nil{ u"-", { 55 } };
        EXPECT_EQ(withoutNoise({ { u"6", { 55 } }, nil, nil, nil, nil }, looksLikeText), u"6 - - - -");
    }
    // Broken print reads badly from end to end.
    EXPECT_EQ(withoutNoise({ { u"religi", { 37, 40, 38, 36, 38, 38 } }, { u"0us", { 20, 24, 20 } } }, true),
              u"religi 0us");
}

TEST_F(Layout, TakesTheHugeLettersOfAPosterForNoPictures)
{
    const CRenderedLine headline = Print(U"SALE", { 100, 50 }, { .pointSize = 120 }).front();
    Print(Paragraph, { 100, 700 });
    // The first line has one piece of ink for each of the four letters, so none was taken for a
    // picture and none was broken up.
    EXPECT_EQ(FindBlocks(CScan(page.get()), {}).front().front().ink.size(), headline.letters.size());
}

TEST_F(Layout, TakesNoLargeHeadingForTheGrainOfTheLeadersBelowIt)
{
    std::vector<CRenderedLine> lines =
        Print(U"Price list", { 100, 100 }, { .pointSize = 26 }, "LiberationSans-Bold.ttf");
    for (int top = 300; top < 1200; top += 60) {
        lines.push_back(Print(U"Coffee and cake", { 100, top }).front());
        CRect& row = lines.back().box;
        // Each dot starts 18 behind the end of the row and is 6 wide, and the end then moves on by
        // 24, just to its edge. So the expected lines include their 40 dots, 600 over the 15 rows,
        // against the few letters of the heading.
        for (int dot = 0; dot < 40; ++dot, row.right += 24)
            Fill({ row.right + 18, row.bottom - 6, row.right + 24, row.bottom });
    }
    ExpectLines(page, lines);
}

TEST_F(Layout, FindsNoTextInNoise)
{
    // The default seed is fixed, so the 8,000 specks fall on the same places in each run.
    std::minstd_rand random;
    for (int speck = 0; speck < 8000; ++speck) {
        const int x = int(random() % 1900), y = int(random() % 1300);
        Fill({ x, y, x + 6, y + 6 });
    }
    for (const Lettering lettering : { Lettering::Cased, Lettering::Ideographic, Lettering::Stacked })
        EXPECT_THAT(CPageLayout(page.get(), 300, { lettering }).Blocks(), IsEmpty());
}

TEST_F(Layout, TakesATintOutFromAmongTheLetters)
{
    Print(Paragraph, { 200, 200 }, { .pointSize = 12, .lineSpacing = 3 });
    // Counted before the tint is printed. The tint adds 150 rows of 184 dots, 27,600 in all,
    // between and over the letters. The number of blobs may then differ by a third, which leaves
    // room for a few losses but not for the tint.
    const size_t cleanCount = CScan(page.get()).print.blobs.size();
    for (int y = 100; y < 1000; y += 6) {
        for (int x = 100; x < 1200; x += 6) {
            Fill({ x, y, x + 2, y + 2 });
        }
    }
    EXPECT_NEAR(CScan(page.get()).print.blobs.size(), cleanCount, cleanCount / 3);
}

TEST_F(Layout, MapsSkewedPagesBackToTheirPicture)
{
    // A skew of 0.015 moves a line by 15 pixels over 1,000, and -0.07 moves it by 70 the other
    // way. Print returns the boxes of the skewed lines, and ToPicture has to turn the found ones
    // back to the same places.
    for (const float skew : { 0.015F, -0.07F }) {
        pixClearAll(page.get());
        ExpectLines(page, Print(Paragraph, { 300, 300 }, { .pointSize = 11, .skew = skew }), 5);
    }
}

TEST_F(Layout, EnlargesSmallGrayPrintAndEstimatesItsResolution)
{
    const std::vector<CRenderedLine> lines = Print(Paragraph, { 300, 300 });
    // Scaling to gray halves the picture, and the next line darkens it, so white paper falls to
    // about 178. ExpectLines then works with a scale of 2 and does not compare x-heights.
    const CPix gray = Own(pixScaleToGray2(page.get()));
    pixMultConstantGray(gray.get(), 0.7F);
    ExpectLines(gray, lines, 4);
    // The 9600 handed in does not fit the print. The layout has to go by the letters instead,
    // which are half as large as on a page of 300 and so give about 150.
    EXPECT_NEAR(CPageLayout(gray.get(), 9600).Resolution(), 150, 30);
}

TEST_F(Layout, TakesAwayGrainAsLargeAsDotsOnlyWhereFinerGrainLiesAbout)
{
    // The first word has four signs and the amount five, which makes 9. The two specks drawn
    // between them are extra.
    constexpr size_t Signs = 9, Specks = 2;
    Print(U"Cash", { 100, 100 });
    const CRect amount = Print(U"20.00", { 900, 100 }).front().box;
    const auto countInk = [&] { return FindBlocks(CScan(page.get()), {}).front().front().ink.size(); };
    for (const int x : { 400, 600 })
        Fill({ x, amount.top + 4, x + 4, amount.top + 9 });
    // While nothing finer lies about, the two specks of 4 by 5 might be dots, so they stay in the
    // line. Once three grains of 2 by 2 are added, all five are taken for grain and the 9 signs
    // are left.
    EXPECT_EQ(countInk(), Signs + Specks);
    for (const int x : { 350, 500, 700 })
        Fill({ x, amount.top + 9, x + 2, amount.top + 11 });
    EXPECT_EQ(countInk(), Signs);
}

TEST_F(Layout, TakesNoNoiseForInkOnASparseGrayPage)
{
    const CRenderedLine line = Print(U"The harbour lay quiet when the boats came", { 100, 100 }).front();
    // Paper and ink are 150 apart, so even a deviation of 16 leaves the letters clear. With a
    // single line on the page, though, noise taken for ink would soon outnumber the letters.
    for (const float deviation : { 8.F, 16.F }) {
        const CPix gray = Own(pixConvert1To8(nullptr, page.get(), 220, 70));
        const std::vector<CScanBlock> blocks =
            FindBlocks(CScan(Own(pixAddGaussianNoise(gray.get(), deviation)).get()), {});
        ASSERT_THAT(blocks, ElementsAre(SizeIs(1)));
        // A piece for each letter and for the dot of the i.
        EXPECT_NEAR(blocks[0][0].ink.size(), line.letters.size() + 1, 3) << deviation;
    }
}

// As on the tinted paper of carbon copies.
TEST_F(Layout, KeepsLettersWholeOnPaperWhoseGrainIsCoarse)
{
    constexpr int Paper = 150, Ink = 95;
    constexpr float Deviation = 18;
    size_t letters = 0;
    for (const CRenderedLine& line : Print(Paragraph, { 300, 300 }, { .pointSize = 13 }))
        letters += line.letters.size();
    // Averaging over 3 by 3 pixels softens the edges of the print. In the next line the noise is
    // added and averaged too, which spreads single grains into coarse ones, on a page whose paper
    // and ink are just 55 apart.
    const CPix gray = Own(pixBlockconvGray(Own(pixConvert1To8(nullptr, page.get(), Paper, Ink)).get(), nullptr, 1, 1));
    const CPix rough = Own(pixBlockconvGray(Own(pixAddGaussianNoise(gray.get(), Deviation)).get(), nullptr, 1, 1));
    size_t pieces = 0;
    for (const CScanBlock& block : FindBlocks(CScan(rough.get()), {}))
        for (const CScanLine& line : block)
            pieces += line.ink.size();
    // A tenth is allowed because dots over an i are pieces of their own. Letters broken by the
    // grain would give far more pieces, and letters joined by it fewer.
    EXPECT_NEAR(pieces, letters, letters / 10);
}

TEST_F(Layout, SmoothsRaggedPrintOnPaperOfAnyShade)
{
    const size_t lines = Print(Paragraph, { 300, 300 }).size();
    // Black on white, and print of 30 on paper of 95, which is itself darker than a middle gray.
    // Both have to give one block with the nine lines of the paragraph, so smoothing cannot rest
    // on a fixed shade for the paper.
    for (const auto& [paper, ink] : { std::pair(255, 0), std::pair(95, 30) }) {
        const CPix gray = Own(pixConvert1To8(nullptr, page.get(), paper, ink));
        const CPix smooth = SmoothRaggedPrint(Own(pixBlockconvGray(gray.get(), nullptr, 1, 1)).get());
        const CPageLayout layout(smooth.get(), std::nullopt);
        ASSERT_THAT(layout.Blocks(), SizeIs(1)) << paper;
        EXPECT_THAT(layout.Blocks()[0].lines, SizeIs(lines)) << paper;
    }
}

TEST_F(Layout, WhitensTheDeskButNoPictureOnTheSheet)
{
    constexpr int Desk = 70, Paper = 200, Ink = 40;
    constexpr int Left = 400, Top = 300, Right = 150, Bottom = 500, Rim = 50;
    Print(Paragraph, { 300, 300 });
    Fill({ 300, 900, 1300, 1200 });
    const CPix sheet = Own(pixConvert1To8(nullptr, page.get(), Paper, Ink));
    // Here the sheet fills the picture and there is no desk, for which a null result is expected.
    EXPECT_EQ(WhitenDesk(sheet.get()), nullptr);
    // The desk goes around the sheet with another width on each side: 400 at the left, 150 at the
    // right, 300 above and 500 below. The sheet is therefore not in the middle.
    const CPix clean = WhitenDesk(Own(pixAddBorderGeneral(sheet.get(), Left, Right, Top, Bottom, Desk)).get());
    ASSERT_NE(clean, nullptr);
    for (const CPoint corner : { CPoint(0, 0), CPoint(WidthOf(clean) - 1, HeightOf(clean) - 1) })
        EXPECT_EQ(ShadeAt(clean, corner.x, corner.y), Paper);
    // A rim of 50 is left out of the comparison. Inside it the sheet has to be equal pixel for
    // pixel, with its picture of 1000 by 300, which is even darker than the desk.
    const CRect inside = CRect(0, 0, WidthOf(sheet), HeightOf(sheet)).Inflated(-Rim, -Rim);
    l_int32 isSame = 0;
    pixEqual(Clip(clean, inside.Shifted(Left, Top)).get(), Clip(sheet, inside).get(), &isSame);
    EXPECT_TRUE(isSame);
}

TEST_F(Layout, FindsAFewWordsOnRoughPaper)
{
    constexpr int Paper = 220, Grain = 175, Ink = 70;
    const std::vector<CRenderedLine> lines = Print(U"Report on the\nold harbour", { 700, 500 }, { .pointSize = 24 });
    const CPix gray = Own(pixConvert1To8(nullptr, page.get(), Paper, Ink));
    std::minstd_rand random;
    for (int grain = 0; grain < 3000; ++grain) {
        const int size = 3 + int(random() % 5);
        const int x = int(random() % (WidthOf(gray) - size)), y = int(random() % (HeightOf(gray) - size));
        // Grain replaces only pixels that still have the shade of the paper, so it surrounds the
        // letters but changes none of them. Its spots are 3 to 7 wide.
        for (int pixel = 0; pixel < size * size; ++pixel)
            if (ShadeAt(gray, x + pixel % size, y + pixel / size) == Paper)
                pixSetPixel(gray.get(), x + pixel % size, y + pixel / size, Grain);
    }
    ExpectLines(gray, lines, 3);
}

TEST_F(Layout, TakesNoColumnOfSmearedFiguresForAPicture)
{
    constexpr int Amounts = 5, LetterSize = 20, Height = 30, Pitch = 54;
    Print(U"Total amount of the goods, with the tax and the change", { 100, 50 });
    // Five amounts of six solid bars, each bar 14 by 30 with 6 of white behind it, and 24 of white
    // between the rows. So close and regular a group could pass for one picture.
    for (int row = 0; row < Amounts; ++row)
        for (int x = 600; x < 720; x += 20)
            Fill({ x, 150 + Pitch * row, x + 14, 150 + Pitch * row + Height });
    const std::vector<CBlob> blobs = FindBlobs(page);
    const auto chains = FindTextChains(blobs, { 0, 0, WidthOf(page), HeightOf(page) }, LetterSize, {});
    // Chains with a body as high as the bars are the amounts. Five of them mean that each row was
    // found, and found as one chain.
    EXPECT_EQ(std::ranges::count(chains, Height, &CChain::BodyHeight), Amounts);
}

// A worn print head leaves faint streaks.
TEST_F(Layout, KeepsTheLettersOfFadedPrintWhole)
{
    const CRenderedLine line = Print(U"The harbour lay quiet when the boats came", { 100, 100 }).front();
    const CPix gray = Own(pixConvert1To8(nullptr, page.get(), 250, 30));
    const CPix streaks = Own(pixCreate(WidthOf(page), HeightOf(page), 1));
    // Streaks 2 high lie across the line every 9 rows. The AND below keeps them where there is
    // print, and there 185 replaces 30, so each letter is cut into slices by much lighter gaps
    // that must not break it.
    for (int y = line.box.top; y < line.box.bottom; y += 9)
        pixRasterop(streaks.get(), 0, y, WidthOf(page), 2, PIX_SET, nullptr, 0, 0);
    pixAnd(streaks.get(), streaks.get(), page.get());
    pixSetMasked(gray.get(), streaks.get(), 185);
    const std::vector<CScanBlock> blocks = FindBlocks(CScan(gray.get()), {});
    ASSERT_THAT(blocks, ElementsAre(SizeIs(1)));
    EXPECT_NEAR(blocks[0][0].ink.size(), line.letters.size() + 1, 3);
}

TEST_F(Layout, KeepsFaintPrintBesideABlackBorder)
{
    const CRenderedLine line = Print(U"The harbour lay quiet when the boats came", { 100, 100 }).front();
    // Print is just 35 darker than the paper, while the border added next is fully black. A single
    // threshold halfway between black and white would find the border and lose the line.
    const CPix gray = Own(pixConvert1To8(nullptr, page.get(), 250, 215));
    pixRasterop(gray.get(), 0, 0, 20, HeightOf(gray), PIX_CLR, nullptr, 0, 0);
    const std::vector<CScanBlock> blocks = FindBlocks(CScan(gray.get()), {});
    ASSERT_THAT(blocks, ElementsAre(SizeIs(1)));
    EXPECT_NEAR(blocks[0][0].ink.size(), line.letters.size() + 1, 3);
}

TEST_F(Layout, TakesTheBlurredTipOfAFigureForNoFaintDot)
{
    const CRenderedLine line = Print(U"The rent rose to 802.20 in all", { 100, 100 }).front();
    // Counted without blanks, the four words before the amount have 3 + 4 + 4 + 2 = 13 letters, so
    // 802 takes 13 to 15, the point is 16 and the figure behind it 17.
    const CRect point = line.letters[16].box.Shifted(100, 100);
    const CRect figure = line.letters[17].box.Shifted(100, 100);
    const CPix gray = Own(pixConvert1To8(nullptr, page.get(), 255, 0));
    // A gray patch 4 high in the gap between the point and the next figure, near the top of that
    // figure. Together with the point below it would have the shape of a colon.
    BOX tip{ .x = point.right, .y = figure.top + 6, .w = figure.left - point.right, .h = 4 };
    pixSetInRectArbitrary(gray.get(), &tip, 170);
    // A piece for each letter and for the dot of the i: the point is no colon.
    EXPECT_EQ(FindBlocks(CScan(gray.get()), {}).at(0).at(0).ink.size(), line.letters.size() + 1);
}

TEST_F(Layout, KeepsThePointOfAnAmountThroughGrainAndTheCrumbsOfARuling)
{
    const CRenderedLine line = Print(U"The rent rose to 802.20 in all", { 100, 100 }).front();
    const CRect point = line.letters[16].box.Shifted(100, 100);
    const CRect figure = line.letters[17].box.Shifted(100, 100);
    // Starts from a fresh gray copy each time, paints one spot in the given shade and one crumb in
    // black, and counts the pieces of the first line.
    const auto countPieces = [&](const CRect& spot, int shade, const CRect& crumb) {
        const CPix gray = Own(pixConvert1To8(nullptr, page.get(), 255, 0));
        BOX spotBox{ .x = spot.left, .y = spot.top, .w = spot.Width(), .h = spot.Height() };
        pixSetInRectArbitrary(gray.get(), &spotBox, shade);
        BOX crumbBox{ .x = crumb.left, .y = crumb.top, .w = crumb.Width(), .h = crumb.Height() };
        pixSetInRectArbitrary(gray.get(), &crumbBox, 0);
        return FindBlocks(CScan(gray.get()), {}).at(0).at(0).ink.size();
    };
    const size_t whole = line.letters.size() + 1; // with the dot of the i
    const CRect crumb(point.left - 4, figure.top - 8, figure.right, figure.top - 5);
    // The point itself is painted in 180 here, and a black crumb lies 5 to 8 above the figures.
    // The faint point still has to be counted, and the crumb makes one piece more.
    EXPECT_EQ(countPieces(point, 180, crumb), whole + 1);
    // The spot moves up by half the height of a figure, where it would make a colon of the point,
    // which is black again in this copy. The count must not grow.
    const CRect grain = point.Shifted(0, -figure.Height() / 2);
    EXPECT_EQ(countPieces(grain, 170, {}), whole); // no colon
}

TEST_F(Layout, PartsLettersAtADarkerShadeUnlessThatBreaksOthers)
{
    const CRenderedLine line = Print(U"all men in a mill haul hemp in", { 100, 100 }).front();
    Print(Paragraph, { 100, 400 }); // which shows that the page as a whole is binarized well
    const CPix gray = Own(pixConvert1To8(nullptr, page.get(), 255, 0));
    const auto countPieces = [&](CPageScript script = {}) {
        return FindBlocks(CScan(gray.get()), script).at(0).at(0).ink.size();
    };
    // Boxes of letters are relative to the rendering, so 100 is added for the corner. The 120 lies
    // a little on the dark side of the middle, so it is ink at a middle threshold and paper at a
    // darker one.
    const auto shade = [&](const CRect& rect) {
        BOX box{ .x = rect.left + 100, .y = rect.top + 100, .w = rect.Width(), .h = rect.Height() };
        pixSetInRectArbitrary(gray.get(), &box, 120);
    };
    // Counted before any bridge is drawn, as the measure for the checks that follow.
    const size_t whole = countPieces();
    for (size_t index = 1; index < line.letters.size(); ++index) {
        const CRect& left = line.letters[index - 1].box;
        const CRect& right = line.letters[index].box;
        // Letters closer than a quarter of the x-height are joined, so the words grow together but
        // the spaces between them stay. Each bridge is 3 high and reaches 3 into both of its
        // letters.
        if (right.left - left.right < line.xHeight / 4)
            shade({ left.right - 3, left.bottom - 6, right.left + 3, left.bottom - 3 });
    }
    // The bridges have also grayed the edges of the letters. Setting the print to black again
    // leaves gray in the gaps alone, so a darker threshold can part the letters without harm to
    // them.
    pixSetMasked(gray.get(), page.get(), 0);
    EXPECT_EQ(countPieces(), whole);
    EXPECT_LT(countPieces({ .partsTouchingLetters = false }), whole);
    // Now a gray strip crosses each letter as well. At the shade that parts the bridges, the
    // letters themselves would break, so the bridges are expected to stay and fewer than two
    // thirds of the pieces to remain.
    for (const CRenderedLetter& letter : line.letters)
        shade({ letter.box.left, letter.box.top + 10, letter.box.right, letter.box.top + 13 });
    EXPECT_LT(countPieces(), 2 * whole / 3);
}

TEST(Scans, MayBeTooLowForAnyText)
{
    // Wide enough for a long line, but 3 pixels high. The shades follow a formula, so the noise is
    // the same in each run, and the expected answer is an empty result, not a failure.
    constexpr int Width = 4000;
    const CPix strip = Own(pixCreate(Width, 3, 8));
    for (int x = 0; x < Width; ++x)
        for (int y = 0; y < HeightOf(strip); ++y)
            pixSetPixel(strip.get(), x, y, (97 * x + 31 * y) % 256);
    EXPECT_THAT(FindBlocks(CScan(strip.get()), {}), IsEmpty());
}

TEST_F(Layout, IgnoresThePrintOfTheOtherSide)
{
    const std::vector<CRenderedLine> lines = Print(Paragraph, { 500, 100 });
    // The other side is the page in mirror image and 25 lower, so its lines need not meet those of
    // the front. It is printed in 175 on 230, and the front is laid over it in 40.
    const CPix back = Own(pixTranslate(nullptr, Own(pixFlipLR(nullptr, page.get())).get(), 0, 25, L_BRING_IN_WHITE));
    const CPix gray = Own(pixConvert1To8(nullptr, back.get(), 230, 175));
    pixSetMasked(gray.get(), page.get(), 40);
    ExpectLines(Own(pixScale(gray.get(), 2, 2)), lines, 3);
}

TEST_F(Layout, PartsLinesThatTouch)
{
    ExpectLines(page, Print(Paragraph, { 300, 300 }, { .pointSize = 11, .lineSpacing = 1.9F }));
}

TEST_F(Layout, KeepsLinesInWhichMostLettersHaveATail)
{
    ExpectLines(page, Print(U"փոփոխությունը կանդրադառնա այլ մասնակիցներին տեսանելի միջերեսը այս վիքիի վրա։\n"
                            "Սխալ կամ գոյություն չունեցող տարբերակ։ Հնարավոր է դուք անցել եք սխալ հղմամբ, կամ\n"
                            "տարբերակը վերականգնվել է, կամ էլ ջնջվել արխիվից։ Էջերը, որոնք փոփոխվել են ձեր\n"
                            "նիշքերի ցանկը։",
                            { 60, 300 }, { .pointSize = 10 }, "FreeSansOblique.otf"));
}

TEST_F(Layout, KeepsARowOfNumbersInBrackets)
{
    ExpectLines(page, Join({ Print(U"(1) (2) (3) (4) (5)", { 100, 100 }), Print(Paragraph, { 100, 200 }) }));
}

TEST_F(Layout, MeasuresALineWhoseOnlyTallLetterIsItsCapital)
{
    // After the A each letter is of plain x-height, so the line offers just one tall letter to
    // measure by. ExpectLines checks the x-height here too, since the picture is not scaled.
    ExpectLines(page, Print(U"A raven was seen once more near our new cave", { 100, 100 }));
}

TEST_F(Layout, GivesTheAccentsOfCapitalsToTheirLine)
{
    constexpr std::u32string_view Names = U"no one here was\nÍñigo, Óscar y Álvaro en Ávila\nor so";
    const auto countInk = [](const CScanLine& line) { return line.ink.size(); };
    for (const float lineSpacing : { 3.F, 1.95F }) { // the tighter accents are as near to the line above
        SCOPED_TRACE(lineSpacing);
        pixClearAll(page.get());
        Print(Names, { 100, 100 }, { .pointSize = 22, .lineSpacing = lineSpacing }, "Caladea-Regular.ttf");
        const std::vector<CScanBlock> blocks = FindBlocks(CScan(page.get(), Lettering::Cased), {});
        ASSERT_EQ(blocks.size(), 1U);
        // Accents and dots are pieces of their own. The middle line has 9 for its first name with
        // the comma, 6 for the second, 1 for y, 7 for the third, 2 for en and 7 for the last, 32
        // in all. An accent lost to the line above would give 13 and 31.
        EXPECT_THAT(blocks[0], ElementsAre(ResultOf(countInk, 12), ResultOf(countInk, 32), ResultOf(countInk, 4)));
    }
}

TEST_F(Layout, GivesNoAccentToTheColumnBesideIt)
{
    constexpr CTypesetting Tight{ .pointSize = 22, .lineSpacing = 1.95F };
    Print(U"no one saw us\nno one saw us\nno one saw us\nno one saw us", { 20, 90 }, Tight, "Caladea-Regular.ttf");
    Print(U"no one here was\nÍñigo, Óscar y Álvaro en Ávila\nor so", { 750, 100 }, Tight, "Caladea-Regular.ttf");
    const std::vector<CScanBlock> blocks = FindBlocks(CScan(page.get(), Lettering::Cased), {});
    ASSERT_EQ(blocks.size(), 2U);
    // Each line of the left column has 10 letters and no accents. An eleventh piece would have
    // come from the capitals of the other column, whose text starts 10 lower.
    EXPECT_THAT(blocks[0], Each(Field(&CScanLine::ink, SizeIs(10))));
}

TEST_F(Layout, JoinsALooseSerifToItsLetterButNoHyphen)
{
    const CRenderedLine line = Print(U"The old well now", { 100, 100 }).front();
    const auto countPieces = [&] { return FindBlocks(CScan(page.get()), {}).at(0).at(0).ink.size(); };
    const size_t whole = countPieces();
    const auto countWithPieceAt = [&](int depth) {
        // The page is copied so that it can be put back after the count; otherwise the piece drawn
        // for the first depth would still be there at the second.
        const CPix before = Own(pixCopy(nullptr, page.get()));
        // The piece is 8 by 4 and starts 2 behind the line. At depth 0 it is level with the top of
        // the last letter, like a serif that broke off. At half the x-height it stands where a
        // hyphen would, and has to count by itself.
        Fill(CRect(2, depth, 10, depth + 4).Shifted(line.box.right, line.letters.back().box.top + 100));
        const size_t count = countPieces();
        page = before;
        return count;
    };
    EXPECT_EQ(countWithPieceAt(0), whole);
    EXPECT_EQ(countWithPieceAt(line.xHeight / 2), whole + 1);
}

TEST_F(Layout, TakesNoColonsForTheCrumbsOfFaintPrint)
{
    constexpr std::u32string_view Times =
        U"05:13 06:14 07:15 08:16 09:17 10:18 11:19\n05:26 06:27 07:28 08:29 09:30 10:31 11:32\n"
        "05:39 06:40 07:41 08:42 09:43 10:44 11:45\n05:52 06:53 07:54 08:55 09:56 10:57 11:58";
    Print(Times, { 100, 100 });
    int ink = 0;
    const auto blocks = FindBlocks(CScan(page.get()), {});
    // Adds up the ink of the pieces in the first block. The sum has to equal the ink of the page,
    // so no colon may be dropped, and no stroke may have been made thicker on the way.
    for (const CScanLine& line : blocks.at(0))
        for (const CBlob& blob : line.ink)
            ink += CountInk(blob.pixels);
    EXPECT_EQ(ink, CountInk(page)) << "faint print is thickened";
}

TEST_F(Layout, FindsADropCapital)
{
    Print(U"W", { 150, 291 }, { .pointSize = 40 });
    Print(Paragraph.substr(0, Paragraph.find(U"\nevery")), { 330, 300 });
    const CPageLayout layout(page.get(), 300);
    ASSERT_THAT(layout.Blocks(), ElementsAre(Field(&CPageBlock::lines, SizeIs(3))));
    EXPECT_THAT(layout.Blocks()[0].dropCaps, ElementsAre(Field(&CBlockDropCap::line, 0)));
}

TEST_F(Layout, BlankAndBlackPagesHaveNoBlocks)
{
    for (const int side : { 1, 40, 900 }) {
        for (const int depth : { 1, 8, 32 }) {
            // New pictures are filled with zeros, which is white at depth 1 and black at depths 8
            // and 32. Setting all bits turns this round, so each depth is tried both blank and
            // black, down to a page of a single pixel.
            const CPix picture = Own(pixCreate(side, side, depth));
            EXPECT_THAT(CPageLayout(picture.get(), 300).Blocks(), IsEmpty());
            pixSetAll(picture.get());
            EXPECT_THAT(CPageLayout(picture.get(), 300).Blocks(), IsEmpty());
        }
    }
}

} // namespace
} // namespace Kestrel

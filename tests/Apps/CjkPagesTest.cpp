// Small Chinese, Japanese and Korean pages, from the picture to the text.
#include "Images/Raster/RasterImage.h"
#include "Layout/PageLayout.h"
#include "Rendering/RenderedText.h"
#include "Support/Session/RenderedPage.h"
#include "Text/Cjk/EuropeanRuns.h"
#include "Text/InkChecks/InkChecks.h"
#include "Text/TextParts.h"
#include "Text/Typography.h"
#include "Trust.h"

#include <Kestrel/Utf8.h>

#include <gmock/gmock.h>

#include <cmath>

namespace Kestrel {
namespace {

using namespace testing;

// Each test prints on a white page of one bit per pixel, reads it and compares the text. The
// layout is that of the latest Read, so whatever looks at it or at Characters needs a Read before.
// Tests that read several pages clear the page between them, and those that need more room put a
// larger one in its place.
class CjkPages : public Test {
protected:
    // The width of an ideograph in pixels at the usual size: 11 points at 300 dots per inch are 11
    // * 300 / 72, about 46.
    static constexpr int Em = 46;

    // The point is where the base line of European letters begins. Returns the box of the ink.
    CRect Print(std::u32string_view text, CPoint origin, float pointSize = 11)
    {
        const CRenderedText rendered = RenderText(face, text, { .pointSize = pointSize }, TypicalScan(1));
        // The call above names no margin, so the default one is taken off to bring the start of
        // the text to the origin.
        const CPoint shift{ origin.x - CTypesetting().margin, origin.y - rendered.lines[0].baseLine };
        // Sets just the black runs, so that the white around the text does not wipe out ink that
        // is there already.
        for (const CRLERow& row : rendered.image.Rows()) {
            for (const CRLERun run : row)
                pixRasterop(page.get(), run.start + shift.x, row.y + shift.y, run.end - run.start, 1, PIX_SET, nullptr,
                            0, 0);
        }
        return rendered.lines[0].box.Shifted(shift.x, shift.y);
    }

    CRect Fill(const CRect& rect)
    {
        pixRasterop(page.get(), rect.left, rect.top, rect.Width(), rect.Height(), PIX_SET, nullptr, 0, 0);
        return rect;
    }

    // Returns the box of each character.
    std::vector<CRect> PrintColumn(std::u32string_view text, int left)
    {
        std::vector<CRect> boxes;
        for (int index = 0; index < std::ssize(text); ++index) {
            // The typeface draws these for lines, while in a column they stand towards the upper
            // right. The full stop moves by 27 pixels to the right and upwards, the small kana by
            // 5.
            const CPoint raised = text[index] == U'。'   ? CPoint{ 3 * Em / 5, -3 * Em / 5 }
                                  : text[index] == U'っ' ? CPoint{ Em / 8, -Em / 8 }
                                                         : CPoint();
            const int baseLine = 80 + index * Em;
            // The dash of a column is upright, so a bar takes the place of the glyph. It is 4
            // pixels wide and 43 high, and as characters follow every 46 pixels, two dashes in a
            // row leave 3 white pixels between them.
            if (text[index] == U'―')
                boxes.push_back(Fill({ left + Em / 2 - 2, baseLine - 7 * Em / 8, left + Em / 2 + 2, baseLine + 3 }));
            else
                boxes.push_back(Print(text.substr(index, 1), { left + raised.x, baseLine + raised.y }));
        }
        return boxes;
    }

    // Takes the page through layout, recognition and the later corrections and returns the text of
    // its blocks, one after the other. The page itself is not changed, so a test may add ink and
    // read again.
    std::string Read(std::string_view languages, CParamsFlags flags = {})
    {
        CRecognizerParams params = ParamsFor(languages);
        params.flags |= flags;
        const CPageScript script = ChoosePageScript(params);
        // Replaces the layout of an earlier Read, and with it the characters that a test may still
        // point to.
        layout.emplace(page.get(), 300, script);
        const auto session = OpenSession();
        const int paramsId = session->RegisterParams(params);
        // The same parameters without ideographs, for the stretches of European print. The layout
        // learns both numbers before the first recognition.
        const int europeanParamsId = session->RegisterParams(WithoutIdeographs(params));
        layout->SetParams(paramsId, europeanParamsId);
        session->RecognizePage(layout->Blocks());
        // Works on what the first recognition left in the layout, and uses the same session to
        // read the runs it picks, so it cannot come earlier.
        MendEuropeanRuns(*layout, europeanParamsId, [&](std::span<CPageBlock> runs) { session->RecognizePage(runs); });
        layout->JoinSplitLines();
        layout->DropNoise();
        CheckInk(*layout);
        RefineTypography(layout->Blocks());
        std::u16string text;
        for (const CPageBlock& block : layout->Blocks())
            text += block.text.Text();
        return Vsk::ToUtf8(text);
    }

    // Looks at the first block alone and takes the best reading of each word. Without a block, at
    // throws and the test fails.
    std::vector<CTextCharacter> Characters() const
    {
        std::vector<CTextCharacter> characters;
        for (const CRecognizerTextLine& line : layout->Blocks().at(0).text.lines) {
            for (const CRecognizerTextWord& word : line.words)
                std::ranges::copy(word.Best().characters, std::back_inserter(characters));
        }
        return characters;
    }

    const CTypeface face{ "wqy-microhei.ttc" };
    CPix page = Own(pixCreate(1300, 800, 1));
    std::optional<CPageLayout> layout;
};

TEST_F(CjkPages, EachLanguageReadsAloneAndWithEnglish)
{
    // The text is both what is printed and what is expected, so each character has to come back as
    // itself.
    const std::pair<const char*, std::u16string> lines[] = {
        { "zh", u"他们在北京的小学里读书，一共有八个班。" },
        { "zh_Hant", u"他們在臺灣的學校裡讀書，一共有三個班。" },
        { "ja", u"「カメラを持って、力いっぱい川へ走った。」" },
        { "ja", u"入口でロボットのニュースを一つ見ました。" },
        // The white inside い is as wide as a word space.
        { "ja", u"古いものは使わないでください。" },
        // The strokes of パ are no marks of their own.
        { "ja", u"パンとパソコンをスーパーで買った。" },
        { "ko", u"우리는 오늘 학교에서 한국어를 배웠습니다." },
        { "ja,en", u"次にpackage managerを使って12個の設定を変更します。" },
        // Marks that only their place tells.
        { "ja", u"レオナルド・ダ・ヴィンチの絵を見た。" },
        { "ja", u"〒060-0042札幌市中央区" },
        { "zh", u"一个人说：“科学——尤其是数学。”" },
        // A full stop of the European kind, and a comma.
        { "zh", u"请先保存文件.然后关闭程序，再重新启动。" },
        { "zh,en", u"使用Linux系统的用户可以阅读README文件。" },
        { "zh,en", u"现代的GUI（图形界面）程序都很容易使用。" },
        // By itself, M could pass for an ideograph.
        { "zh,en", u"用MAIN函数打开HTML文件。" },
        // Spaces in proportion to the small letters, not to the ideographs.
        { "ja,en", u"for all small lettersと書いた。" },
    };
    for (const auto& [languages, text] : lines) {
        // Otherwise the line of the turn before would lie under this one.
        pixClearAll(page.get());
        Print(std::u32string(text.begin(), text.end()), { 60, 100 });
        EXPECT_EQ(Read(languages), Vsk::ToUtf8(text) + '\n');
    }
}

TEST_F(CjkPages, FullWidthFiguresHaveNoSpacesBetweenThem)
{
    // Here the print differs from the text expected: wide figures come back as ordinary ones. In
    // the last line the space between the two numbers stays, while the one before an ideograph,
    // which is in the print too, goes.
    const std::tuple<const char*, std::u32string, const char*> lines[] = {
        { "ja", U"東京では１２月に雪が降ることがあります。", "東京では12月に雪が降ることがあります。\n" },
        { "ja", U"午前１０時４０分に始まります。", "午前10時40分に始まります。\n" },
        { "zh", U"一共有１，２００个学生。", "一共有1,200个学生。\n" },
        { "zh", U"我们有两个班，人数是 20 30 个。", "我们有两个班，人数是20 30个。\n" },
    };
    for (const auto& [language, printed, text] : lines) {
        pixClearAll(page.get());
        Print(printed, { 60, 100 });
        EXPECT_EQ(Read(language), text);
    }

    // The same in columns, which are printed from right to left in steps of 80 pixels. The middle
    // one begins with the figures.
    pixClearAll(page.get());
    PrintColumn(U"今日は朝から雨が降っていた。", 600);
    PrintColumn(U"１２人の子供は家で本を読んだ。", 520);
    PrintColumn(U"夜になると空は晴れた。", 440);
    // The line break in front makes sure that the figures begin their column and are not torn from
    // it.
    EXPECT_THAT(Read("ja"), HasSubstr("\n12人の子供は"));
}

TEST_F(CjkPages, TheLongDashOfAColumnIsNoRomanNumber)
{
    PrintColumn(U"今日は朝から雨が降っていた。", 600);
    // The two dashes become two bars, one above the other, with a narrow gap between them. They
    // have to come back as the same two dashes.
    PrintColumn(U"三人の子供――と犬は家にいた。", 520);
    PrintColumn(U"夜になると空は晴れた。", 440);
    EXPECT_THAT(Read("ja"), HasSubstr("\n三人の子供――と犬は"));
}

TEST_F(CjkPages, CharactersThatTouchAreParted)
{
    const std::tuple<const char*, std::u32string, std::u32string> lines[] = {
        { "zh", U"运行程序之前请先", U"保存文件。" },
        { "ko", U"할머니께서 맛", U"있는 음식을 만드셨다." },
    };
    for (const auto& [language, start, end] : lines) {
        pixClearAll(page.get());
        const CRect first = Print(start, { 60, 100 });
        // Starts 3 pixels before the ink of the first part ends, so that the characters on both
        // sides of the seam run into each other.
        const CRect second = Print(end, { first.right - 3, 100 });
        // If there were white between the parts, the test would pass without showing anything.
        ASSERT_LE(second.left, first.right);
        const std::u32string text = start + end;
        EXPECT_EQ(Read(language), Vsk::ToUtf8(std::u16string(text.begin(), text.end())) + '\n');
    }
}

TEST_F(CjkPages, TheDictionaryTellsIdeographsThatLookAlike)
{
    const std::pair<const char*, std::u16string> lines[] = {
        { "zh", u"千万不要触碰电线。" },
        { "zh_Hant", u"千萬不要觸碰電線。" },
        { "ja", u"千円札と小銭を用意する。" },
    };
    for (const auto& [language, text] : lines) {
        pixClearAll(page.get());
        // At 8 points an ideograph is about 33 pixels wide instead of 46, which leaves less ink to
        // tell similar ones apart.
        Print(std::u32string(text.begin(), text.end()), { 60, 100 }, 8);
        EXPECT_EQ(Read(language), Vsk::ToUtf8(text) + '\n');
    }
}

TEST_F(CjkPages, AnOldFormReadsAsTheUsualCharacter)
{
    // Printed with 爲 and expected with 為. The other characters stay as they are.
    Print(U"因爲天氣很好，我們去了公園。", { 60, 100 });
    EXPECT_EQ(Read("zh_Hant"), "因為天氣很好，我們去了公園。\n");
}

TEST_F(CjkPages, TheNeighboursTellKatakanaFromIdeographs)
{
    // In the first two words 夕 and 一 are printed as ideographs and have to come back as タ and ー,
    // because katakana surround them. In the last word 一 belongs to 一覧 and must stay an ideograph.
    Print(U"ポイン夕一をアダプ夕一に適したプリンタ一覧へ動かす。", { 60, 100 });
    EXPECT_EQ(Read("ja"), "ポインターをアダプターに適したプリンタ一覧へ動かす。\n");
}

TEST_F(CjkPages, AWordInKatakanaMayGoOnAfterABreakOfTheLine)
{
    Print(U"この設定を使っているユーザ", { 60, 100 });
    // The line begins with the long mark, which by itself looks much like the ideograph 一. That it
    // is a mark follows from the katakana at the end of the line above.
    Print(U"ーがいることを忘れないでほしい。", { 60, 180 });
    EXPECT_THAT(Read("ja"), HasSubstr("\nーがいる"));
}

TEST_F(CjkPages, AMarkInTheMiddleIsACommaWhenItHasATail)
{
    const auto read = [&](int height) {
        pixClearAll(page.get());
        const CRect before = Print(U"我們在學校裡讀書", { 60, 100 });
        // The mark stands 20 pixels behind the text, 7 pixels wide and centred on the height of
        // the line. Only its height differs between the two readings: 7 makes a square dot, 10
        // leaves a tail.
        pixRasterop(page.get(), before.right + 20, (before.top + before.bottom - height) / 2, 7, height, PIX_SET,
                    nullptr, 0, 0);
        Print(U"他們在公園裡看花。", { before.right + Em, 100 });
        return Read("zh_Hant");
    };
    EXPECT_EQ(read(7), "我們在學校裡讀書·他們在公園裡看花。\n");
    EXPECT_EQ(read(10), "我們在學校裡讀書，他們在公園裡看花。\n");
}

// The line in question stands between two Japanese ones, so the page as a whole still looks
// ideographic.
TEST_F(CjkPages, ALineWithoutIdeographsIsReadAsEuropeanPrint)
{
    const auto read = [&](std::u32string_view line) {
        pixClearAll(page.get());
        Print(U"次の命令を端末に入力してから結果を確認します。", { 60, 100 });
        Print(line, { 60, 180 });
        Print(U"設定は再起動の後で有効になります。", { 60, 260 });
        return Read("ja,en");
    };
    EXPECT_EQ(read(U"sudo apt install gentoo"), "次の命令を端末に入力してから結果を確認します。\n"
                                                "sudo apt install gentoo\n設定は再起動の後で有効になります。\n");
    // Refers to the page just read: three blocks, because the middle line was parted from its
    // neighbours.
    ASSERT_THAT(layout->Blocks(), SizeIs(3));
    // Different parameters show that the line was read as European print, and not merely with the
    // right result.
    EXPECT_NE(layout->Blocks()[1].paramsId, layout->Blocks()[0].paramsId);
    // Without ascenders, its letters are as square as ideographs.
    EXPECT_THAT(read(U"we saw no one near us"), HasSubstr("\nwe saw no one near us\n"));
    // Neither half of the last character is as wide as one.
    EXPECT_THAT(read(U"some new needle 針"), HasSubstr("針\n"));
}

TEST_F(CjkPages, TheRunningHeadOfColumnsIsALine)
{
    PrintColumn(U"今日は朝から雨が降っていた。", 600);
    PrintColumn(U"三人の子供は家で本を読んだ。", 520);
    PrintColumn(U"夜になると空は晴れた。", 440);
    // Moves the columns down by 100 pixels, from a first base line of 80 to one of 180, to make
    // room for the head.
    pixRasteropVip(page.get(), 0, 1300, 100, L_BRING_IN_WHITE);
    const CRect head = Print(U"日本の昔話", { 420, 70 }, 9);
    ASSERT_THAT(Read("ja"), StartsWith("日本の昔話\n今日は朝から雨が降っていた。\n"));
    // The head has to be the first block by itself. If the block went on into a column, its last
    // character would lie outside the box of the head.
    EXPECT_TRUE(head.Inflated(2, 2).Contains(layout->ToPicture(0, Characters().back().rect)));
}

TEST_F(CjkPages, AFolioUnderColumnsMayBeSmall)
{
    PrintColumn(U"今日は朝から雨が降っていた。", 600);
    PrintColumn(U"三人の子供は家で本を読んだ。", 520);
    PrintColumn(U"夜になると空は晴れた。", 440);
    // At 4 points the characters are about 17 pixels wide, little more than a third of those in
    // the columns. The test asks only that the first column is still read rightly, not what
    // becomes of the folio.
    Print(U"第十二頁", { 500, 790 }, 4);
    EXPECT_THAT(Read("ja"), StartsWith("今日は朝から雨が降っていた。\n"));
}

TEST_F(CjkPages, ColumnsReadFromRightToLeftAndKeepTheirPlaces)
{
    PrintColumn(U"今日は朝から雨が降っていた。", 600);
    const std::vector<CRect> second = PrintColumn(U"三人の子供は家で本を読んだ。", 520);
    PrintColumn(U"夜になると空は晴れた。", 440);
    ASSERT_EQ(Read("ja"), "今日は朝から雨が降っていた。\n三人の子供は家で本を読んだ。\n夜になると空は晴れた。\n");

    const std::vector<CTextCharacter> characters = Characters();
    // The first column has 14 characters, as many as the second, so those of the second begin at
    // second.size().
    for (size_t index = 0; index < second.size(); ++index) {
        const CRect found = layout->ToPicture(0, characters[second.size() + index].rect);
        // Each box, widened by 2 pixels, has to contain the other, so no edge may be off by more
        // than 2 pixels.
        EXPECT_TRUE(second[index].Inflated(2, 2).Contains(found) && found.Inflated(2, 2).Contains(second[index]))
            << index;
    }
}

TEST_F(CjkPages, TheWhiteBehindFullStopsIsNoGutterHoweverTheyStackUp)
{
    // A column of 28 characters has its last base line at 80 + 27 * 46 = 1322, below the foot of
    // the usual page.
    page = Own(pixCreate(1300, 1450, 1));
    std::string text;
    for (int column = 0; column < 9; ++column) {
        // The columns are alike, so their full stops lie side by side, and the white after the
        // first sentence runs across all nine of them at one height.
        PrintColumn(U"三人の子供は家で本を読んだ。今日は朝から雨が降っていた。", 1100 - 80 * column);
        text += "三人の子供は家で本を読んだ。今日は朝から雨が降っていた。\n";
    }
    EXPECT_EQ(Read("ja"), text);
}

TEST_F(CjkPages, LinesAreNoColumnsHoweverFarTheyStandApart)
{
    for (const int pitch : { 5 * Em / 4, 14 * Em / 5 }) {
        pixClearAll(page.get());
        for (int row = 0; row < 5; ++row)
            Print(U"우리는 오늘 학교에서 한국어를 배웠습니다.", { 60, 100 + pitch * row });
        EXPECT_THAT(Read("ko"), StartsWith("우리는 오늘 학교에서 한국어를 배웠습니다.\n")) << pitch;
    }
}

TEST_F(CjkPages, EachCellOfARuledTableIsReadWhole)
{
    // Four level rules and three upright ones make three rows of two cells.
    for (const int row : { 40, 200, 360, 590 })
        Fill({ 40, row, 1020, row + 3 });
    for (const int column : { 40, 520, 1017 })
        Fill({ column, 40, column + 3, 590 });
    // Running text in both cells, and single lines that stand in the middle of their cells.
    Print(U"他们在北京的小学里", { 60, 100 });
    Print(U"读书。", { 60, 170 });
    Print(U"现代的程序都很容易", { 560, 100 });
    Print(U"使用。", { 560, 170 });
    Print(U"小学里的", { 60, 260 });
    Print(U"孩子", { 60, 330 });
    // Its base line, 295, lies halfway between those of the cell on the left, 260 and 330. Read by
    // height alone, it would come between them.
    Print(U"我们去公园", { 560, 295 });
    Print(U"现代的程序都很容易", { 60, 420 });
    Print(U"使用，他们在小学里", { 60, 490 });
    Print(U"读书。", { 60, 560 });
    Print(U"我们去公园", { 560, 490 });
    // The cells follow row by row, and the lines of a cell stay together.
    EXPECT_EQ(Read("zh"), "他们在北京的小学里\n读书。\n现代的程序都很容易\n使用。\n小学里的\n孩子\n我们去公园\n"
                          "现代的程序都很容易\n使用，他们在小学里\n读书。\n我们去公园\n");
}

TEST_F(CjkPages, ColumnsWithANarrowGutterAreReadOneByOneBesideAPicture)
{
    constexpr int Pitch = 70;
    // Twelve characters fill the left column, and the gutter after it is 4 * 46 / 5 = 36 pixels,
    // less than the width of one character.
    constexpr int Width = 12 * Em;
    page = Own(pixCreate(1300, 1100, 1));
    std::string left;
    std::string right;
    for (int row = 0; row < 13; ++row) {
        // A little out of step.
        Print(U"我们在学校里学习中文读书", { 60 + Width + 4 * Em / 5, 116 + row * Pitch });
        right += "我们在学校里学习中文读书\n";
        // Leaves rows 4 to 7 of the left column free for the rings below. The right column goes on
        // beside them.
        if (row > 3 && row < 8)
            continue;
        Print(U"他们在北京的小学里读书学", { 60, 100 + row * Pitch });
        left += "他们在北京的小学里读书学\n";
    }
    // Rings.
    for (int y = 100 + 3 * Pitch + 30; y < 100 + 7 * Pitch; ++y)
        for (int x = 60; x < 60 + Width; ++x)
            if (int(std::hypot(x - 250, y - 450)) % 30 < 16)
                pixSetPixel(page.get(), x, y, 1);
    // The rings must add no characters, and the left column has to be read to its end, past the
    // picture, before the right one begins.
    EXPECT_EQ(Read("zh"), left + right);
}

TEST_F(CjkPages, ColumnsBetweenTheRulesOfAPageAreNoTable)
{
    page = Own(pixCreate(1300, 1100, 1));
    // Rules above and below both columns, with none upright between them, so there are no cells.
    for (const int rule : { 30, 1040 })
        Fill({ 40, rule, 1260, rule + 3 });
    std::string left;
    std::string right;
    for (int row = 0; row < 13; ++row) {
        Print(U"他们在北京的小学里读书学", { 60, 120 + row * 70 });
        Print(U"我们在学校里学习中文读书", { 680, 120 + row * 70 });
        left += "他们在北京的小学里读书学\n";
        right += "我们在学校里学习中文读书\n";
    }
    // Taken for a table, the page would be read across, a line from the left and then one from the
    // right.
    EXPECT_EQ(Read("zh"), left + right);
}

TEST_F(CjkPages, AnUprightBarDoesNotJoinTheLinesBesideIt)
{
    std::string text;
    for (int row = 0; row < 4; ++row) {
        const CRect line = Print(U"他们在北京的小学里", { 60, 120 + row * 70 });
        text += "他们在北京的小学里\n";
        // The bar is 3 pixels wide and stands 28 pixels behind the text. It reaches from 100 down
        // to 238, past the first two lines and into the height of the third, so it could tie them
        // together.
        if (row == 1)
            Fill({ line.right + 28, 100, line.right + 31, 100 + 3 * Em });
    }
    EXPECT_EQ(Read("zh"), text);
}

TEST_F(CjkPages, TheCaptionAtTheFootOfAColumnStaysInIt)
{
    page = Own(pixCreate(1300, 1100, 1));
    std::string left;
    std::string right;
    for (int row = 0; row < 13; ++row) {
        Print(U"我们在学校里学习中文读书", { 680, 100 + row * 70 });
        right += "我们在学校里学习中文读书\n";
        // The left column stops after nine rows while the right one has thirteen, which leaves a
        // gap above the caption.
        if (row < 9) {
            Print(U"他们在北京的小学里读书学", { 60, 100 + row * 70 });
            left += "他们在北京的小学里读书学\n";
        }
    }
    // Its base line is that of the thirteenth row, so it stands level with the last line on the
    // right. It still has to be read after the left column and before the right one.
    Print(U"他们在北京的小学里读书", { 60, 100 + 12 * 70 }, 8);
    EXPECT_EQ(Read("zh"), left + "他们在北京的小学里读书\n" + right);
}

TEST_F(CjkPages, SmallFiguresAreNoIdeographs)
{
    // In points. An ideograph is then about 29 pixels wide, and the figures are smaller still.
    constexpr int Reduced = 7;
    const std::pair<const char*, std::u16string> lines[] = {
        { "ja", u"12歳の子供は10日と15日に学校へ行きました。11時に帰ります。" },
        { "zh", u"最后一班车22:15从车站开出，12岁的孩子有18个。" },
        { "zh", u"我们有12张复印纸 A4可以用。" },
    };
    for (const auto& [language, text] : lines) {
        pixClearAll(page.get());
        for (int row = 0; row < 3; ++row)
            Print(std::u32string(text.begin(), text.end()), { 60, 100 + 80 * row }, Reduced);
        std::u16string line = text + u'\n';
        // A space is printed before A4, but a space beside an ideograph is not kept in the text.
        std::erase(line, u' '); // beside an ideograph
        EXPECT_EQ(Read(language), Vsk::ToUtf8(line + line + line));
    }
}

TEST_F(CjkPages, AnAmountKeepsItsSign)
{
    const std::pair<const char*, std::u16string> lines[] = {
        { "ja", u"合計は¥5,480です。小計は¥1,830です。" },
        { "zh", u"合计¥815.80元，税额¥238.31元。" },
    };
    for (const auto& [language, text] : lines) {
        pixClearAll(page.get());
        Print(std::u32string(text.begin(), text.end()), { 60, 100 });
        EXPECT_EQ(Read(language), Vsk::ToUtf8(text) + '\n');
    }

    pixClearAll(page.get());
    // In Japanese accounts the triangle stands for a minus. It is printed 8 pixels before the
    // figures and must stay with them as the character it is.
    const CRect minus = Print(U"△", { 60, 100 });
    Print(U"525円の損失です。", { minus.right + 8, 100 });
    EXPECT_EQ(Read("ja"), "△525円の損失です。\n");
}

// Tries the check of the ink by itself: a right reading is spoilt on purpose, and the picture has
// to mend it.
TEST_F(CjkPages, TheStemTellsTheVowelOfAKoreanSyllable)
{
    constexpr std::u16string_view Printed = u"울산에서온소년들은꽃을들고물가로돌아오는꿈을꾼다";
    Print(std::u32string(Printed.begin(), Printed.end()), { 60, 100 });
    // The text does not matter here. The call fills the layout with characters and their places.
    Read("ko");
    // These point into the layout, so what is written through them is what CheckInk finds there.
    const std::vector<CTextCharacter*> syllables = ListCharacters(layout->Blocks().at(0).text.lines.front());
    // Each place gets a syllable that differs from the printed one in its vowel alone, such as 을
    // for 울 at 0 and 온 for 은 at 8. Mistakes go both ways, so a check that favoured one vowel would
    // fail.
    const std::vector<std::pair<size_t, char16_t>> mistakes = { { 0, u'을' },  { 4, u'은' },  { 8, u'온' },
                                                                { 10, u'울' }, { 11, u'돌' }, { 13, u'믈' },
                                                                { 16, u'들' } };
    for (const auto& [index, mistake] : mistakes)
        syllables.at(index)->character = mistake;
    CheckInk(*layout);
    std::u16string text;
    for (const CTextCharacter* syllable : syllables)
        text += syllable->character;
    EXPECT_EQ(Vsk::ToUtf8(text), Vsk::ToUtf8(Printed));
}

TEST_F(CjkPages, IdeographsArePreferredToSyllablesThatLookAlike)
{
    // With both languages allowed, syllables compete with the ideographs for each shape.
    Print(U"汉字是最多的", { 60, 100 });
    EXPECT_EQ(Read("zh,ko"), "汉字是最多的\n");
}

TEST_F(CjkPages, ASpeckIsAFullStopUnlessThePageIsDirty)
{
    // One pixel wide and two high, which is all there is to tell a full stop from dirt.
    const auto addSpeck = [&](int x, int y) { pixRasterop(page.get(), x, y, 1, 2, PIX_SET, nullptr, 0, 0); };
    const CRect text = Print(U"우리는 오늘 학교에서 한국어를 배웠습니다", { 60, 100 });
    addSpeck(text.right + 6, 98);
    EXPECT_EQ(Read("ko"), "우리는 오늘 학교에서 한국어를 배웠습니다.\n");
    // The same speck again every 92 pixels, just under the line. The one at the end is still
    // there, but now that the page is full of them it no longer counts as a full stop.
    for (int x = text.left; x < text.right; x += 2 * Em)
        addSpeck(x, 104);
    EXPECT_EQ(Read("ko"), "우리는 오늘 학교에서 한국어를 배웠습니다\n");
}

TEST_F(CjkPages, AKoreanHeadingWithoutATallStrokeIsOneLine)
{
    // At 18 points the heading is about 75 pixels high against 46 for the lines below, so its
    // parts lie far apart by their measure.
    Print(U"알림", { 60, 100 }, 18);
    Print(U"박물관은 월요일에 쉽니다.", { 60, 220 });
    Print(U"도서관은 화요일에 쉽니다.", { 60, 300 });
    EXPECT_THAT(Read("ko"), StartsWith("알림\n"));
}

TEST_F(CjkPages, TheFiguresOfATableAreNotOneNumber)
{
    for (int row = 0; row < 4; ++row) {
        Print(U"田中由美子", { 60, 100 + 80 * row });
        // Single figures 200 pixels apart. They have to come out with spaces between them, not run
        // together as 1111.
        for (int cell = 0; cell < 4; ++cell)
            Print(U"1", { 400 + 200 * cell, 100 + 80 * row });
    }
    EXPECT_THAT(Read("ja"), StartsWith("田中由美子 1 1 1 1\n"));
}

TEST_F(CjkPages, AWideTableIsReadRowByRow)
{
    // The second cell begins at 1200, which is beyond what the usual page could hold.
    page = Own(pixCreate(2000, 800, 1));
    for (int row = 0; row < 8; ++row) {
        Print(U"我们在学校里学习中文", { 60, 100 + 80 * row });
        Print(U"他们在北京的小学读书", { 1200, 100 + 80 * row });
    }
    // Which white stands between the cells is left open. What matters is that the second cell
    // follows the first and not the row below.
    EXPECT_THAT(Read("zh"), ContainsRegex("^我们在学校里学习中文[ \t]*他们在北京的小学读书\n"));
}

TEST_F(CjkPages, ATimetableIsReadRowByRow)
{
    page = Own(pixCreate(1400, 1000, 1));
    std::string expected;
    for (int row = 0; row < 10; ++row) {
        const int base = 100 + 75 * row;
        // The times begin 8 characters to the right of this and then follow every 156 pixels. The
        // white between them forms upright strips through all ten rows, much like gutters.
        Print(U"我们在北京学习", { 60, base });
        for (int cell = 0; cell < 6; ++cell)
            Print(U"17:25", { 60 + 8 * Em + cell * 34 * Em / 10, base });
        expected += "我们在北京学习 17:25 17:25 17:25 17:25 17:25 17:25\n";
    }
    EXPECT_EQ(Read("zh"), expected);
}

TEST_F(CjkPages, TheArmOfAKanaIsNoPartOfALeader)
{
    // The strokes below draw ト and ー by hand. The first three are the stem and the arm of ト, with
    // the arm in two pieces that end at 28. The fourth is ー, which begins at 36 and lies at nearly
    // the same height, so that arm and mark look like a row of dashes.
    const int left = Print(U"新しい設定をインス", { 60, 100 }).right + 16;
    for (const CRect stroke :
         { CRect(0, 64, 4, 103), CRect(0, 78, 15, 82), CRect(12, 81, 28, 85), CRect(36, 80, 74, 84) })
        pixRasterop(page.get(), left + stroke.left, stroke.top, stroke.Width(), stroke.Height(), PIX_SET, nullptr, 0,
                    0);
    Print(U"ルしました。", { left + 79, 100 });
    EXPECT_EQ(Read("ja"), "新しい設定をインストールしました。\n");
}

TEST_F(CjkPages, FuriganaAreLeftOut)
{
    Print(U"東京の学校で日本語を勉強しました。", { 60, 100 });
    // Half the usual size, with a base line one character above that of the text. It stands over
    // the first two characters, the next over the eleventh and twelfth.
    Print(U"とうきよう", { 60 - Em / 4, 100 - Em }, 5.5F);
    Print(U"べんきよう", { 60 + 10 * Em - Em / 4, 100 - Em }, 5.5F);
    EXPECT_EQ(Read("ja"), "東京の学校で日本語を勉強しました。\n");
}

TEST_F(CjkPages, AThinKanaIsLeftOutWithTheNextOne)
{
    Print(U"祖父は椅子に乗って新聞を読んだ。", { 60, 100 });
    // Reading aids of one character each, set over the middle of 椅 and 子. This one is two thin
    // strokes with white between them, and neither it nor its neighbour may reach the text.
    Print(U"い", { 60 + 3 * Em + Em / 4, 100 - Em }, 5.5F);
    Print(U"す", { 60 + 4 * Em + Em / 4, 100 - Em }, 5.5F);
    EXPECT_EQ(Read("ja"), "祖父は椅子に乗って新聞を読んだ。\n");
}

TEST_F(CjkPages, OnlyTheHeadlinesAreBelievedOverPrintThatIsIllegible)
{
    // A height between the headlines, whose base lines are 100 and 190, and the body, which begins
    // at 330.
    constexpr int HeadlineHeight = 230;
    Print(U"市立図書館が来月から休館します。", { 60, 100 });
    Print(U"館長", { 60, 190 }); // too short to be believed by itself
    for (int line = 0; line < 6; ++line)
        Print(U"建物は古く屋根と配管の傷みが進んでいた。本の貸し出しは", { 60, 330 + 70 * line });
    Read("ja");
    // The page has to pass while it is whole, or the result after the damage would prove nothing.
    EXPECT_FALSE(IsHopeless(layout->Blocks()));
    // Wipes out 5 of every 10 pixel columns from that height down. The headlines above stay whole.
    for (int stripe = 0; stripe < WidthOf(page); stripe += 10)
        pixRasterop(page.get(), stripe, HeadlineHeight, 5, HeightOf(page), PIX_CLR, nullptr, 0, 0);
    // Plenty is still read, counted in bytes of UTF-8, so the page is not judged hopeless for want
    // of text.
    EXPECT_THAT(Read("ja"), SizeIs(Gt(300)));
    EXPECT_TRUE(IsHopeless(layout->Blocks()));
    EXPECT_TRUE(KeepCertainLines(layout->Blocks()));
    // The short second headline stays because of the one above it, and the lines of the body are
    // gone.
    EXPECT_EQ(layout->Blocks().front().text.Text(), u"市立図書館が来月から休館します。\n館長\n");
}

TEST_F(CjkPages, SlantedPrintIsShearedUpright)
{
    Print(U"中国是世界上人口最多的国家之一", { 60, 100 });
    // Shears about the base line by 0.27 radians, some 15 degrees. Ink 40 pixels above the line
    // moves sideways by about 11.
    pixHShearIP(page.get(), 100, 0.27F, L_BRING_IN_WHITE);
    EXPECT_EQ(Read("zh"), "中国是世界上人口最多的国家之一\n");
}

TEST_F(CjkPages, BrokenGrayPrintIsBinarizedDarker)
{
    // The rendered ink serves as a pattern for a gray picture, which is the only thing the reader
    // gets to see.
    CRenderedText text = RenderText(face, U"我们的国家有很多美丽的城市和河流", { .pointSize = 11 });
    const CRasterImage ink(text.image);
    std::vector<uint8_t> shades;
    for (int y = 0; y < ink.Height(); ++y)
        for (int x = 0; x < ink.Width(); ++x)
            shades.push_back(!ink.IsBlack(x, y) ? 235 : x % 9 < 3 ? 120 : 30);
    // Blanks the black and white picture before the page is made from it, so that a right reading
    // can come only from the gray one.
    text.image = CRLEImage::Blank(ink.Width(), ink.Height());
    CRenderedPage gray(text);
    gray.image.SetGray({ shades.data(), size_t(ink.Width()) });
    CBlockLine& line = gray.block.lines.front();
    // Ideographs fill the whole height of a line, so its two guide lines are set to the bottom and
    // the top of the ink.
    line.baseLine = text.lines[0].box.bottom;
    line.meanLine = text.lines[0].box.top;
    EXPECT_EQ(gray.Read(ParamsFor("zh")), "我们的国家有很多美丽的城市和河流\n");
}

TEST_F(CjkPages, CharactersTellWhetherTheyStandUpright)
{
    const auto count = [&](CharacterOrientation orientation) {
        return std::ranges::count(Characters(), orientation, &CTextCharacter::orientation);
    };
    Print(U"他们都说这种新方法能很快解决问题", { 60, 100 });
    Read("zh", ParamsFlag::DetectOrientation);
    // Of the 16 characters, some may stay undecided, but none may be taken for turned.
    EXPECT_GE(count(CharacterOrientation::Upright), 10);
    EXPECT_EQ(count(CharacterOrientation::Turned), 0);

    // Turns the page in place, so the same ink is read upside down.
    pixRotate180(page.get(), page.get());
    Read("zh", ParamsFlag::DetectOrientation);
    EXPECT_GT(count(CharacterOrientation::Turned), count(CharacterOrientation::Upright));
    // The flag and the orientation have to agree for each character, whichever way it was judged.
    for (const CTextCharacter& character : Characters())
        EXPECT_EQ(character.flags.Has(CharacterFlag::Turned), character.orientation == CharacterOrientation::Turned);
}

} // namespace
} // namespace Kestrel

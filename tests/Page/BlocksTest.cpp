/*
 * Takes page blocks from their geometry to prepared lines and written words. The layout checks the
 * blocks, gives each line a scale and joins neighbouring lines into runs; the inserters write
 * words through that layout into the text of the block; the block recognizer turns separators,
 * objects and limits into a record for each line. Blocks hold only a pointer to their image, so
 * the image has to outlive them. Most tests alter one detail of a regular block and look at what
 * becomes of it.
 */
#include "Page/Blocks/BlockLayoutOptimizer.h"
#include "Page/Blocks/BlockRecognizer.h"
#include "Page/Text/WordsToCoordsInserter.h"

#include "Context/Analyzer/ContextAnalyzer.h"
#include "Graphemes/Languages/ActiveParams.h"
#include "Support/Failures.h"
#include "Support/Images/PageImages.h"

namespace Kestrel {
namespace {

using testing::ElementsAre;
using testing::ElementsAreArray;

// Answers for every index with the same parameters and the same analyzer, offers no cache and
// ignores all setup calls, so that the layout can be tested without a recognizer behind it.
class COneParamsSession final : public IPageSession {
public:
    CRecognizerParams params{ CTextLanguage::FromNames("English") };

private:
    const CRecognizerParams& GetParams(int) const override { return params; }
    const CContextAnalyzer& GetContextAnalyzer(int) const override { return analyzer_; }
    const CCache* GetCache(int) override { return nullptr; }
    void SetupBlock(const CPageBlock&, const CLanguageIdSet&) override {}
    void SetupLanguages(const CLanguageIdSet&, bool) override {}
    void KeepVariants(bool, bool) override {}
    void UseScratchCaches(bool) override {}
    void ClearMorphologyWords() override {}

    // Has to stay below params: members are initialised in the order of their declaration, and
    // this one reads params.textLanguage.
    CContextAnalyzer analyzer_{ params.textLanguage };
};

// As large as the image of the fixture, so that the missing resolution is its only fault when a
// block is pointed at it.
struct CImageWithoutResolution final : IPageImageSource {
    CImageCapabilities GetCapabilities() const override { return {}; }
    int GetWidth() const override { return 600; }
    int GetHeight() const override { return 600; }
    int GetResolution() const override { return 0; }
    void ReadImage(const CRegion&, ImageMode, IRecognizerImageCallback&) const override {}
};

// Lines of 100 rows each, with their base lines at row 70.
CPageBlock BlockOf(const CPageImage& image, const std::vector<int>& xHeights)
{
    // Without any x-heights the block has no lines but still an area 100 rows high. An x-height of
    // 30 in the first line puts the mean line at row 40 and the base line at row 70.
    CPageBlock block{ &image, CRect(100, 0, 500, 100 * std::max<int>(xHeights.size(), 1)) };
    for (const int xHeight : xHeights) {
        const int top = 100 * block.lines.size();
        block.lines.push_back({ top, top + 70 - xHeight, top + 70, top + 100 });
    }
    return block;
}

class Blocks : public testing::Test {
protected:
    COneParamsSession session;
    const CPageImage image = ToPageImage(CRLEImage::Blank(600, 600));
};

TEST_F(Blocks, LinesAreScaledIntoTheWorkingRangeAndRunsShareAScale)
{
    // isJoined refers to the following line, so it is false for the last line of each case. An
    // equal shift is not enough for joining: 20, 36 and 19 all get shift 0, and 20 is joined to
    // 36, but 36 is not joined to 19.
    const struct {
        int resolution;
        std::vector<int> xHeights;
        std::vector<std::pair<int, bool>> shiftsAndJoins;
    } cases[] = {
        { 150, { 30 }, { { 0, false } } },
        { 300, { 14, 64 }, { { 1, false }, { -1, false } } },
        { 300, { 15, 14, 13 }, { { 1, true }, { 1, true }, { 1, false } } },
        { 300, { 20, 36, 19 }, { { 0, true }, { 0, false }, { 0, false } } },
    };
    for (const auto& [resolution, xHeights, expected] : cases) {
        const CPageImage page = ToPageImage(CRLEImage::Blank(600, 600), resolution);
        CPageBlock block = BlockOf(page, xHeights);
        const CBlockLayoutOptimizer layout(session, { &block, 1 });
        std::vector<std::pair<int, bool>> actual;
        for (int line = 0; line < layout.LineCount(); ++line)
            actual.emplace_back(layout.Line(line).shift, layout.Line(line).isJoined);
        EXPECT_THAT(actual, ElementsAreArray(expected));
    }
}

TEST_F(Blocks, EmptyOnesAreDoneAtOnceAndAWordMayGoOnInALikeBlock)
{
    CPageBlock blocks[] = { BlockOf(image, {}), BlockOf(image, { 20 }), BlockOf(image, { 20 }),
                            BlockOf(image, { 20 }) };
    blocks[0].text.lines.resize(1);
    blocks[3].kind = BlockKind::TableCell;
    const CBlockLayoutOptimizer layout(session, blocks);
    EXPECT_EQ(blocks[0].text.state, CBlockText::State::Done);
    EXPECT_TRUE(blocks[0].text.lines.empty()) << "left from an earlier reading";
    EXPECT_EQ(layout.HostIndex(0), 1);
    EXPECT_TRUE(layout.Line(0).isJoined);
    EXPECT_FALSE(layout.Line(1).isJoined);
}

TEST_F(Blocks, WhatCannotBeIsRefused)
{
    const CImageWithoutResolution unmeasured;
    const std::function<void(CPageBlock&)> faults[] = {
        [](CPageBlock& block) { block.kind = static_cast<BlockKind>(5); },
        [](CPageBlock& block) { block.image = nullptr; },
        [&](CPageBlock& block) { block.image = &unmeasured; },
        [](CPageBlock& block) {
            // One column more than the image has.
            block.area.AddRect({ 0, 0, 601, 1 });
        },
        [](CPageBlock& block) { block.lines[0].bottom = 101; },
        [](CPageBlock& block) { block.lines[0].meanLine = block.lines[0].baseLine; },
        [](CPageBlock& block) { block.lines[0].rightLimit = 50; },
        [](CPageBlock& block) {
            block.objects.push_back({ CRect(100, 0, 120, 20), 4 });
        },
        [](CPageBlock& block) {
            block.dropCaps.push_back({ CRect(100, 0, 120, 20), 1 });
        },
    };
    for (const auto& fault : faults) {
        // Each fault gets a new block; otherwise the first one would make all later cases fail for
        // its own reason.
        CPageBlock block = BlockOf(image, { 20 });
        fault(block);
        EXPECT_THAT([&] { CBlockLayoutOptimizer(session, { &block, 1 }); }, FailsWith(ERR_KS_BAD_PAGE));
    }
}

TEST_F(Blocks, NewWordsTakeThePlaceOfOldOnes)
{
    CPageBlock block = BlockOf(image, { 20, 20 });
    const CBlockLayoutOptimizer layout(session, { &block, 1 });
    const auto write = [](CWordsToCoordsInserter& inserter, int line, char16_t letter) {
        const CWrittenWord written = inserter.GetNextWord(line);
        written.word->variants.push_back({ { { letter } } });
        return written;
    };
    CWordsToCoordsAdd add(layout);
    write(add, 1, u'a');
    // Only the word b is marked for replacement, while a and c have to survive. The new words go
    // in where b stood, and z, written to the next line, lands ahead of c.
    const CTextCoords old{ write(add, 1, u'b') };
    write(add, 2, u'c');

    CWordsToCoordsReplace replace(layout, old);
    write(replace, 1, u'x');
    write(replace, 1, u'y');
    write(replace, 2, u'z');
    replace.RemoveOldWords();
    EXPECT_EQ(block.text.Text(), u"a x y\nz c\n");
}

TEST_F(Blocks, RulesAndTintsAreNotedOnTheLinesThatTheyTouch)
{
    CPageBlock block = BlockOf(image, { 30, 30 });
    block.kind = BlockKind::RuledText;
    block.horizontalSeparators = { { CRect(110, 80, 300, 82), 2 }, { CRect(100, 140, 500, 170), 30 } };
    block.verticalSeparators = { { CRect(100, 0, 103, 200), 3 }, { CRect(300, 20, 302, 80), 2 } };
    block.objects = { { CRect(200, 90, 250, 120), 1 }, { .area = CRect(100, 0, 500, 200), .isInverted = true } };

    const std::vector<CBlockLineInfo> lines = CBlockRecognizer(block, {}).Lines();
    // The rule at rows 80 to 82 is noted with two more rows above and below. Its left end at 110
    // is drawn out to the edge of the block at 100, while its right end stays at 300.
    EXPECT_EQ(lines[0].lowerIntrusion, CRect(100, 78, 300, 84));
    EXPECT_FALSE(lines[0].hasEmptyImage);
    // The thick rule covers rows 140 to 170 over the full width of the block, just the rows
    // between the mean line and the base line of the second line.
    EXPECT_TRUE(lines[1].hasEmptyImage);
    using enum CLineSeparator::Position;
    // Both rules are widened by two columns on either side: 100 to 103 becomes 98 to 105. The flag
    // is set for the rule that covers only rows 20 to 80 of the line.
    EXPECT_THAT(lines[0].verticalSeparators, ElementsAre(testing::FieldsAre(98, 105, 3, false, LeftEnd),
                                                         testing::FieldsAre(298, 304, 2, true, Inside)));
    // The object begins at row 90 in the line above and is cut to this line's top at 100. The
    // inverted area is not listed among the objects.
    EXPECT_THAT(lines[1].objects, ElementsAre(testing::Field(&CLineObject::rect, CRect(200, 100, 250, 120))));
}

TEST_F(Blocks, TheRecordOfALineCountsFromTheFirstPixelOfItsImage)
{
    CActiveParams params(session.params);
    // Declared after params, so it is destroyed first and does not outlive the parameters that it
    // makes current.
    const Vsk::CScopedCurrent current(params);
    CPageBlock block = BlockOf(image, { 30, 30 });
    block.kind = BlockKind::RuledText;
    block.area.ExcludeRegion(CRect(100, 100, 180, 200));
    block.lines[0].leftLimit = 160;
    block.horizontalSeparators = { { CRect(200, 80, 300, 82), 2 } };
    block.verticalSeparators = { { CRect(300, 0, 303, 200), 3 } };
    block.objects = { { CRect(200, 90, 250, 120), 1 } };

    std::vector<CLineImageInfo> lines;
    CBlockRecognizer(block, {}).Run([&](const auto& line) { lines.push_back(line->LineInfo()); });
    EXPECT_EQ(lines[0].origin, CPoint(160, 0));
    EXPECT_EQ(lines[0].extentLeft, 0);
    // Columns count from the origin at 160: 200 - 160 = 40 and 300 - 160 = 140. The separator
    // below is first widened by two columns, hence 300 - 2 - 160 = 138.
    EXPECT_EQ(lines[0].lowerIntrusion, CRect(40, 78, 140, 84));
    EXPECT_EQ(lines[0].verticalSeparators[0].left, 138);
    EXPECT_EQ(lines[0].objects[0].rect, CRect(40, 90, 90, 100));
    EXPECT_EQ(lines[1].origin, CPoint(100, 100));
    EXPECT_EQ(lines[1].baseLine, 70);
    // The excluded region ends at column 180 and the image of the line starts at 100, which gives
    // 80.
    EXPECT_EQ(lines[1].extentLeft, 80) << "the block narrows here, but not its image";
    EXPECT_EQ(lines[1].objects[0].rect, CRect(100, 0, 150, 20));
}

TEST_F(Blocks, ALineStartsAtItsLeftLimitButNotBeforeItsBlock)
{
    CActiveParams params(session.params);
    const Vsk::CScopedCurrent current(params);
    CPageBlock block = BlockOf(image, { 30, 30 });
    block.lines[0].leftLimit = 60;
    block.lines[1].leftLimit = 160;
    std::vector<int> lefts;
    CBlockRecognizer(block, {}).Run([&](const auto& line) { lefts.push_back(line->LineInfo().origin.x); });
    EXPECT_THAT(lefts, ElementsAre(100, 160));
}

TEST_F(Blocks, EvenLinesTellWhereTheNeighboursOfTheOuterOnesWouldStand)
{
    CActiveParams params(session.params);
    const Vsk::CScopedCurrent current(params);
    const CPageBlock block = BlockOf(image, { 30, 30, 30 });
    std::vector<CLineImageInfo> lines;
    CBlockRecognizer(block, CRect(0, 0, 600, 50)).Run([&](const auto& line) { lines.push_back(line->LineInfo()); });

    ASSERT_EQ(lines.size(), 3u);
    EXPECT_EQ(lines[0].origin.y, 0) << "a drop capital must not take the first row away";
    EXPECT_THAT(lines[0].previousLine, testing::Optional(testing::FieldsAre(-30, 30)));
    EXPECT_THAT(lines[1].nextLine, testing::Optional(testing::FieldsAre(140, 30)));
    EXPECT_THAT(lines[2].nextLine, testing::Optional(testing::FieldsAre(140, 30)));
}

} // namespace
} // namespace Kestrel

/*
 * Checks the steps that divide a CJK line into cells: the set of covered columns, the pitch
 * measured from gaps, the store of cells read ahead, and the marking and cutting of cells in a
 * mixed line. Cells are named by the gaps before and after them, not by pixels, so a gap inside a
 * character makes its span longer. Two more tests cover the certainties of a fully read line and
 * the base line and x-height of European letters.
 */
#include "Cjk/Lines/CjkLine.h"
#include "Cjk/Lines/CjkLineAdmixture.h"
#include "Cjk/Lines/CjkPitch.h"
#include "Cjk/Lines/IntervalSet.h"
#include "Cjk/Unified/EuropeanView.h"
#include "Lines/LineFactory.h"
#include "Support/Hypotheses/LineReader.h"
#include "Support/Images/Shapes.h"
#include "Support/Lines/TestLines.h"
#include "Support/ScopedSetting.h"

#include <gmock/gmock.h>

#include <random>

namespace Kestrel {
namespace {

using namespace testing;

TEST(IntervalSet, AgreesWithAPlainSetOfColumns)
{
    // The default seed gives the same sequence in each run, so a failure can be repeated.
    std::mt19937 random;
    CIntervalSet intervals;
    std::vector<bool> columns(220);
    for (int round = 0; round < 30; ++round) {
        const int first = static_cast<int>(random() % 200);
        const int last = first + static_cast<int>(random() % 8);
        intervals.Insert(first, last);
        // Insert includes its last column, while std::fill stops before its end, hence the + 1.
        std::fill(columns.begin() + first, columns.begin() + last + 1, true);
        for (int x = 0; x < 210; ++x) {
            ASSERT_EQ(intervals.Contains(x), columns[x]);
            ASSERT_EQ(intervals.Intersects(x, x + 2), columns[x] || columns[x + 1] || columns[x + 2]);
        }
    }
}

TEST(CjkPitch, CellsStepOverTheGapsInsideCharacters)
{
    constexpr int Pitch = 44;
    constexpr CCjkLineTraits Line{ .height = 40 };
    std::vector<CGap> gaps{ { 0, 8 } };
    std::vector<CCjkCellSpan> cells;
    for (int index = 0; index < 12; ++index) {
        const int left = 8 + index * Pitch;
        // Taken before the gaps of this character are added, so it names the gap to its left.
        // Character 0 spans gaps 0 to 1; character 1 has an inner gap and spans 1 to 3.
        const int start = static_cast<int>(gaps.size()) - 1;
        if (index % 3 == 1)
            gaps.push_back({ left + 12 + index, left + 16 + index });
        gaps.push_back({ left + 39, left + Pitch });
        cells.push_back({ start, static_cast<int>(gaps.size()) - 1 });
    }
    const CCjkSizeRange pitch = MeasurePitch(gaps, Line);
    EXPECT_TRUE(pitch.weight >= ReliableCjkWeight && pitch.Contains(41));
    EXPECT_EQ(FindFittingCells(gaps, pitch, Line), cells);
    // Five gaps hold just three characters, one of them split, which is too little to measure, so
    // the default for the height comes back.
    EXPECT_EQ(MeasurePitch(std::span(gaps).first(5), Line), GetDefaultPitch(Line.height));
}

TEST(CjkPrerecognizer, KeepsCellsThatOverlapButFollowsOneOfThem)
{
    CCjkPrerecognizer cells;
    for (const CCjkCellSpan span : { CCjkCellSpan{ 0, 2 }, { 2, 3 }, { 4, 5 }, { 2, 4 }, { 2, 3 } })
        cells.AddCell({ span });
    // The second { 2, 3 } is not counted again, while { 2, 4 } stays beside the first.
    EXPECT_EQ(cells.Count(), 4);
    EXPECT_EQ(cells.FindCell(2)->end, 3);
    EXPECT_NE(cells.FindCell({ 2, 4 }), nullptr);
    EXPECT_THAT(cells.FindChain(),
                ElementsAre(Field(&CCjkPrerecognizedCell::start, 0), Field(&CCjkPrerecognizedCell::start, 2),
                            Field(&CCjkPrerecognizedCell::start, 4)));
}

TEST(CjkLine, NoReadingOfACellIsSurerThanTheBest)
{
    CLineReader reader("ChinesePRC");
    const CRenderedText text = RenderText(CTypeface("wqy-microhei.ttc"), U"未来的末日和土地上的士兵");
    const CRect box = text.lines[0].box;
    const CLineParams params{ .baseLine = box.bottom, .xHeight = box.Height(), .textType = TextType::Cjk };
    const Vsk::CPtr<CLine> line = ConstructLine<CCJKLine>(text.image, params, {});
    ASSERT_TRUE(line->Initialize());
    // A cell without variants is passed over, so result[0] is read just where it exists.
    for (const auto& fragment : reader.Split(line))
        for (const CImageSplitter& cut : fragment->Cuts())
            for (const CImageRecognizer& cell : cut.Cells())
                for (const CRecVariant& variant : cell.result)
                    EXPECT_LE(variant.certainty, cell.result[0].certainty);
}

TEST(CjkLineAdmixture, ANeighbourThatSharesAnEdgeIsNotInsideACell)
{
    const CDefaultParams params;
    const Vsk::CPtr<CLine> line = MakeLine(PictureOfRects(40, 40, { { 0, 0, 40, 40 } }), 40, 40);
    CCjkLineAdmixture admixture(*line);
    admixture.MarkCjkCell(20, 40);
    EXPECT_TRUE(admixture.IsWithinCjkCells(25, 35));
    EXPECT_FALSE(admixture.IsWithinCjkCells(25, 40));
    admixture.MarkCjkCell(60, 80);
    // The span fills the room between the two marked cells and touches both, yet lies inside
    // neither.
    EXPECT_FALSE(admixture.IsWithinCjkCells(40, 60));
}

// Words in other letters are measured by them.
TEST(CjkLineAdmixture, CutsOutCellsWithoutReadingAhead)
{
    const CScopedSetting readsNothingAhead("CJKParams\\DisableCjk0Stage", "true");
    const CDefaultParams params;
    const Vsk::CPtr<CLine> line = MakeLine(PictureOfRects(90, 40, { { 0, 0, 40, 40 }, { 50, 0, 90, 40 } }), 40, 40);
    CCjkLineAdmixture admixture(*line);
    admixture.RunZeroStage();
    // Gap 1 lies between the rectangles and gap 2 after the second, so this is the second
    // rectangle, cut out although the zero stage was disabled.
    EXPECT_EQ(admixture.CutOut({ 1, 2 }).rect, CRect(50, 0, 90, 40));
}

TEST(EuropeanMetrics, LettersCorrectTheGuessAsFarAsTheyTell)
{
    const CEuropeanMetrics guess = GuessEuropeanMetrics(50, 40);
    const CRect small(0, 29, 16, 47);
    const CRect tall(0, 20, 16, 47);
    const CRect hanging(0, 29, 16, 56);
    const auto measure = [&](std::vector<CRect> boxes) {
        const CEuropeanMetrics metrics = MeasureEuropeanMetrics(boxes, guess);
        return std::pair(metrics.baseLine, metrics.xHeight);
    };
    EXPECT_THAT(measure({ tall, small, hanging, small }), Pair(47, 18));
    // Without a small letter the x-height has to be inferred from the 27 rows of the tall ones.
    EXPECT_THAT(measure({ tall, tall }), Pair(47, 19));
    // One hanging letter does not move the base line, though its height still corrects the
    // x-height.
    EXPECT_THAT(measure({ hanging }), Pair(guess.baseLine, 17));
    // A dot of 4 by 4 pixels tells nothing about letters, so the guess stands.
    EXPECT_THAT(measure({ CRect(0, 43, 4, 47) }), Pair(guess.baseLine, guess.xHeight));
}

} // namespace
} // namespace Kestrel

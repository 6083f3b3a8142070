/*
 * Feeds hand-made height samples to the histogram and checks the height it settles on and how its
 * weight fades from line to line. The left-context tests then build the words of written lines and
 * look at the height and language that were learnt on the way.
 */
#include "Context/Geometry/HeightHistogram.h"

#include "Support/Context/WrittenLine.h"

#include <gmock/gmock.h>

namespace Kestrel {
namespace {

CHeightHistogram HistogramOf(std::vector<CHeightSample> samples)
{
    CHeightHistogram histogram;
    histogram.Add(samples);
    return histogram;
}

TEST(HeightHistogram, HeightNeedsOnePeakAndEstablishedHeightAHeavyOne)
{
    const struct {
        std::vector<CHeightSample> samples;
        int height;
        int established;
    } cases[] = {
        { {}, 0, 0 },
        { { { 20, 1000 } }, 20, 0 },
        { { { 20, 500 }, { 21, 500 }, { 22, 500 } }, 21, 21 },
        { { { 20, 2000 }, { 30, 1800 } }, 0, 0 },
        { { { 20, 1600 }, { 30, 2000 } }, 30, 30 },
    };
    // A total of 1000 gives a height but not an established one, while 1500 spread over three
    // neighbours gives both. Two separate peaks give no height when the lesser has 1800 against
    // 2000, but one of 1600 is weak enough to be passed over.
    for (const auto& [samples, height, established] : cases) {
        EXPECT_EQ(HistogramOf(samples).GetHeight(), height);
        EXPECT_EQ(HistogramOf(samples).GetEstablishedHeight(), established);
    }
}

TEST(HeightHistogram, FadesByHowMuchTheNextLineDiffers)
{
    const auto weightAfter = [](const CHeightHistogram::CLineLook& next) {
        CHeightHistogram histogram;
        // The look of the first line is set before its samples are added, as the second call
        // measures the next line against it. Of the weight 3000, half is left after a similar
        // line.
        histogram.CarryTo({ 20, 3 }, WritingSystem::Latin);
        histogram.Add(std::vector<CHeightSample>{ { 20, 3000 } });
        histogram.CarryTo(next, WritingSystem::Latin);
        return histogram.Estimate().weight;
    };
    EXPECT_EQ(weightAfter({ 21, 3 }), 1500);
    EXPECT_EQ(weightAfter({ 29, 3 }), 1500) << "a line of capitals of the same font";
    EXPECT_EQ(weightAfter({ 14, 3 }), 50);
    EXPECT_EQ(weightAfter({ 20, 5 }), 50);
    EXPECT_EQ(weightAfter({ 20, 3, TextType::TableCell }), 0);
}

TEST(LeftContext, LearnsTheHeightFromSmallLettersAndFromCapitals)
{
    CContextStage stage("English");
    for (const char* text : { "many men", "THE GREAT BEAR" }) {
        CWrittenLine line(stage, text);
        const CLeftContext before = line.LeftContext();
        line.BuildWords();
        EXPECT_EQ(line.LeftContext().MeasuredHeights().GetEstablishedHeight(), CWrittenLine::XHeight) << text;
        EXPECT_TRUE(before.MeasuredHeights().IsEmpty()) << "a copy must not change with its original";
    }
}

TEST(LeftContext, LanguageChangesOnlyAfterSeveralWords)
{
    CContextStage stage("English,German");
    const auto languageAfter = [&](const char* text) {
        CWrittenLine line(stage, text);
        line.BuildWords();
        return line.LeftContext().language;
    };
    // One German word after two English ones is not enough, three are.
    EXPECT_EQ(languageAfter("nothing without Schwierigkeit"), "English"_language);
    EXPECT_EQ(languageAfter("nothing without Schwierigkeit niemals vergessen"), "German"_language);
}

} // namespace
} // namespace Kestrel

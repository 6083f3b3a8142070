// The second look at the spaces of a line, once its words are known.
#include "Support/Session/RenderedPage.h"

#include <gtest/gtest.h>

namespace Kestrel {
namespace {

// Every "|" of the text stands for a gap of so many percent of the x-height between the letters beside it.
CRenderedText RenderWithGaps(std::u32string text, const std::vector<int>& percents)
{
    std::vector<size_t> letterAfterGap;
    for (size_t place; (place = text.find(U'|')) != text.npos; text.erase(place, 1)) {
        letterAfterGap.push_back(place - std::count(text.begin(), text.begin() + place, U' '));
    }
    CRenderedText page = RenderText(CTypeface("PTF55F.ttf"), text, { .tracking = 0.05F, .margin = 150 });
    const CRenderedLine& line = page.lines.at(0);
    CRLEImageBuilder image(page.image.Width());
    for (const CRLERow& row : page.image.Rows()) {
        for (const CRLERun run : row) {
            int shift = 0;
            for (size_t gap = 0; gap < letterAfterGap.size(); ++gap) {
                const int left = line.letters[letterAfterGap[gap] - 1].box.right;
                const int right = line.letters[letterAfterGap[gap]].box.left;
                shift += 2 * run.start >= left + right ? percents.at(gap) * line.xHeight / 100 - (right - left) : 0;
            }
            image.AddRun(run.start + shift, run.end + shift);
        }
        image.EndRow();
    }
    page.image = image.Build();
    return page;
}

TEST(Spaces, FollowFromTheWordsWhereTheWidthsMislead)
{
    const struct {
        const char32_t* print;
        std::vector<int> gapPercents;
        const char* text;
        BlockKind kind = BlockKind::Text;
    } cases[] = {
        { U"and then they|'|ve gone home again", { 35, 55 }, "and then they've gone home again\n" },
        { U"and then they|'|ve gone home again", { 55, 55 }, "and then they've gone home again\n" },
        { U"the men and|/|or women were there", { 40, 65 }, "the men and / or women were there\n" },
        { U"he|was|given|81|200|marks|in|all", { 53, 53, 53, 53, 53, 53, 53 }, "he was given 81200 marks in all\n" },
        { U"4050|8236|9608", { 55, 55 }, "4050 8236 9608\n", BlockKind::RuledText },
    };
    for (const auto& test : cases) {
        CRenderedPage page(RenderWithGaps(test.print, test.gapPercents));
        page.block.kind = test.kind;
        EXPECT_EQ(page.Read(), test.text);
    }
}

TEST(Spaces, KeepNumbersApart)
{
    EXPECT_EQ(CRenderedPage(U"On March 12, 2024, we met 25, 37 or 48 men.").Read(),
              "On March 12, 2024, we met 25, 37 or 48 men.\n");
    EXPECT_EQ(CRenderedPage(U"In 2023 17 men and in 1991 12 men came home.", "Caladea-Regular.ttf").Read(),
              "In 2023 17 men and in 1991 12 men came home.\n");
}

// The wide gaps between the columns make its space look narrow, so the month must be a known word.
TEST(Spaces, PartTheDayOfAStatementFromItsMonth)
{
    CRenderedPage row(U"03 Jun          Balance brought forward              1,204.18", "Carlito-Regular.ttf");
    EXPECT_EQ(row.Read(), "03 Jun Balance brought forward 1,204.18\n");
}

} // namespace
} // namespace Kestrel

/*
 * Draws artificial text with rules through or near it, has the rules erased, and expects exactly
 * the text drawn without them. One picture builder serves both for the input and for the expected
 * result, so a pixel lost from a letter fails a test just as a remnant of the rule does. Other
 * tests cover strokes that must stay, the record of the erased columns, and the merging of such
 * records.
 */
#include "Lines/Filter/RuleRemoval.h"
#include "Lines/Underlines/ErasedRules.h"
#include "Lines/Underlines/UnderlineRemover.h"
#include "Support/Images/Picture.h"

#include <gmock/gmock.h>

namespace Kestrel {
namespace {

using testing::ElementsAre;

// Small letters stand in the rows 20 to 40; one stem descends to row 52.
constexpr CTextRows Text{ .baseLine = 40, .xHeight = 20 };

// The stem that starts at x = 100 reaches down to row 52 and so crosses an underline at rows 44 to
// 46. Called without strokes, this gives the picture expected after a removal.
CRLEImage TextWith(std::vector<CRect> strokes = {}, int width = 400)
{
    for (int x = 10; x < width - 10; x += 15)
        strokes.emplace_back(x, 20, x + 4, x == 100 ? 52 : 40);
    return PictureOfRects(width, 56, strokes);
}

TEST(UnderlineRemover, TakesTheLineAndLeavesTheLettersThatCrossIt)
{
    const std::pair<const char*, std::vector<CRect>> cases[] = {
        { "underline", { { 0, 44, 400, 46 } } },
        { "broken underline", { { 0, 44, 150, 46 }, { 153, 44, 170, 46 }, { 174, 44, 400, 46 } } },
        { "sloping underline", { { 0, 43, 140, 45 }, { 140, 44, 280, 46 }, { 280, 45, 400, 47 } } },
        { "strike-through", { { 0, 29, 400, 31 } } },
        { "overline", { { 0, 5, 400, 8 } } },
    };
    for (const auto& [name, lines] : cases) {
        CUnderlineRemover remover(TextWith(lines), Text);
        EXPECT_TRUE(remover.RemoveFromWholeImage()) << name;
        EXPECT_EQ(remover.Image(), TextWith()) << name;
    }
}

TEST(UnderlineRemover, RecordsTheColumnsInWhichItErased)
{
    CUnderlineRemover remover(TextWith({ { 5, 44, 145, 46 } }, 150), Text);
    remover.RemoveFromWholeImage();
    // The descending stem in columns 100 to 104 is kept and splits the band in two. The third
    // number counts the erased pixels over two rows: 2 * (100 - 5) = 190 and 2 * (145 - 104) = 82.
    ASSERT_EQ(remover.RemovedBands().size(), 1u);
    EXPECT_THAT(remover.RemovedBands()[0].segments,
                ElementsAre(testing::FieldsAre(5, 100, 190), testing::FieldsAre(104, 145, 82)));
}

TEST(UnderlineRemover, LeavesWhatMayBelongToTheText)
{
    // The first stroke is 40 pixels long, exactly twice the x-height of 20, the second lies where
    // a strike-through would but is only 70 long, and the third is 12 rows thick.
    const std::pair<const char*, CRect> cases[] = {
        { "no longer than two x-heights", { 200, 44, 240, 46 } },
        { "a long dash", { 200, 29, 270, 31 } },
        { "a bar", { 0, 42, 400, 54 } },
    };
    for (const auto& [name, stroke] : cases)
        EXPECT_FALSE(CUnderlineRemover(TextWith({ stroke }), Text).RemoveFromWholeImage()) << name;
}

TEST(UnderlineRemover, FindsTheDottedRuleOfAFormOnlyInWholeLineMode)
{
    std::vector<CRect> dashes;
    for (int x = 0; x < 400; x += 10)
        dashes.emplace_back(x, 46, x + 7, 48);
    EXPECT_FALSE(CUnderlineRemover(TextWith(dashes), Text).RemoveFromWholeImage());
    CUnderlineRemover remover(TextWith(dashes), Text, true);
    EXPECT_TRUE(remover.RemoveFromWholeImage());
    EXPECT_EQ(remover.Image(), TextWith());
}

TEST(UnderlineRemover, ServesTheLineFilterWhereARuleTouchesTheText)
{
    CLineImageInfo line;
    line.baseLine = 40;
    line.meanLine = 20;
    for (const CRect rule : { CRect(0, 44, 400, 47), CRect(80, 44, 130, 47) }) {
        line.lowerIntrusion = rule;
        EXPECT_EQ(RemoveIntrusions(TextWith({ rule }), line), TextWith());
    }
}

TEST(ErasedRules, MergeWhenTheyOverlapOrMeet)
{
    std::vector<CErasedRule> rules;
    for (const CErasedRule rule : { CErasedRule{ 7, 8, 1 }, { 1, 2, 1 }, { 10, 12, 1 }, { 4, 5, 1 }, { 2, 7, 1 } })
        InsertWeightedInterval(rules, rule);
    // The last interval, 2 to 7, meets 1 to 2 and 7 to 8 at its ends and covers 4 to 5, so the
    // four become one and their weights add up to 4. 10 to 12 touches nothing and stays.
    EXPECT_THAT(rules, ElementsAre(CErasedRule{ 1, 8, 4 }, CErasedRule{ 10, 12, 1 }));
}

} // namespace
} // namespace Kestrel

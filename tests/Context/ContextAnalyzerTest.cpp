/*
 * Checks how a set of languages, built from names, steers the analyzer: which graphemes, models,
 * direction and slants it accepts, and how this changes when the active languages are set anew.
 * The last test asks the quality predictor for the best path through a written word, where
 * leading, body and trailing characters must follow in that order.
 */
#include "Context/Analyzer/QualityPredictor.h"
#include "Context/Models/Model.h"
#include "Support/Context/WrittenLine.h"

#include <gmock/gmock.h>

namespace Kestrel {
namespace {

TEST(TextLanguage, IsBuiltFromNames)
{
    // Commas and spaces both separate names, and the repeated English counts once, so three names
    // give two languages.
    EXPECT_EQ(CTextLanguage::FromNames("English, German English").languages.size(), 2u);
    EXPECT_TRUE(CTextLanguage::FromNames("Hebrew").isRightToLeft);
    EXPECT_THROW(CTextLanguage::FromNames("English,Elvish"), std::invalid_argument);
    EXPECT_THROW(CTextLanguage::FromNames(" ,"), std::invalid_argument);
}

TEST(ContextAnalyzer, FollowsTheActiveLanguages)
{
    CContextAnalyzer analyzer(CTextLanguage::FromNames("English,Russian"));
    EXPECT_TRUE(analyzer.ActiveGraphemes().Has("Ж"_grid));
    EXPECT_FALSE(analyzer.Alphabets().safeDigits.Has(u'3')) << "it looks like the Cyrillic Ze";

    analyzer.SetActiveLanguages({ "English"_language }, false);
    EXPECT_FALSE(analyzer.IsLanguageActive("Russian"_language));
    EXPECT_TRUE(analyzer.ActiveGraphemes().Has("G"_grid));
    EXPECT_FALSE(analyzer.HasLookAlikeAlphabets());

    analyzer.UseAllLanguages();
    EXPECT_TRUE(analyzer.ActiveGraphemes().Has("Ж"_grid));
    std::vector<const CBaseLanguage*> languages;
    // The brackets and the comma around the word do not keep Russian from being found.
    analyzer.FindLanguagesForText(u"(жук),", languages);
    EXPECT_THAT(languages, testing::ElementsAre(testing::Field(&CBaseLanguage::id, "Russian"_language)));
}

TEST(ContextAnalyzer, DetectionKeepsOnlyWordsAndAddresses)
{
    CContextAnalyzer analyzer(CTextLanguage::FromNames("English,German,French"), true);
    EXPECT_TRUE(analyzer.HasActiveModelOfClass(ModelClass::Number));
    analyzer.SetActiveLanguages({}, true);
    EXPECT_FALSE(analyzer.HasActiveModelOfClass(ModelClass::Number));
    EXPECT_TRUE(analyzer.HasActiveModelOfClass(ModelClass::Word));
    EXPECT_TRUE(analyzer.HasActiveModelOfClass(ModelClass::Emergency));
}

TEST(ContextAnalyzer, DirectionFollowsTheActiveLanguages)
{
    CContextAnalyzer analyzer(CTextLanguage::FromNames("English,Hebrew"));
    EXPECT_FALSE(analyzer.IsRightToLeft());
    analyzer.SetActiveLanguages({ "Hebrew"_language }, false);
    EXPECT_TRUE(analyzer.IsRightToLeft());
}

TEST(ContextAnalyzer, AcceptsSlantsNearTheMeasuredOne)
{
    const CContextAnalyzer latin(CTextLanguage::FromNames("English"));
    const CContextAnalyzer cyrillic(CTextLanguage::FromNames("Russian"));
    EXPECT_TRUE(cyrillic.IsSlantAcceptable(0, -1));
    EXPECT_TRUE(cyrillic.IsSlantAcceptable({ 2, 5 }, 1));
    EXPECT_FALSE(latin.IsSlantAcceptable({ 1, 2 }, { 1, 2 }));
    // The same pair of slants passes for English and fails for Russian, so the limits depend on
    // the languages.
    EXPECT_TRUE(latin.IsSlantAcceptable({ 1, 5 }, { -1, 5 }));
    EXPECT_FALSE(cyrillic.IsSlantAcceptable({ 1, 5 }, { -1, 5 }));
}

TEST(QualityPredictor, FindsTheCheapestPathWhosePhasesAreInOrder)
{
    CContextStage stage("English");
    CGraphemeAlphabets allowed;
    allowed.Leading() = "("_grids;
    allowed.Body() = "a r n e"_grids;
    allowed.Trailing() = "."_grids;
    const auto predict = [&](const char* text) -> std::optional<int> {
        const CWrittenLine line(stage, text);
        const auto path = PredictBestPath(*line.Words()[0], allowed);
        return path ? std::optional(path->quality) : std::nullopt;
    };
    EXPECT_EQ(predict("(a."), 0);
    // The x is not allowed, so the path takes e and pays the distance from the best reading, 55 -
    // 45 = 10.
    EXPECT_EQ(predict("a[x:55 e:45]"), -10);
    EXPECT_EQ(predict("{[a:40]|[r:50][n:52]}"), -8);
    // The full stop is allowed only as a trailing character and an a follows, so e is taken at a
    // cost of 55 - 48 = 7.
    EXPECT_EQ(predict("a[.:55 e:48]a"), -7);
    // A leading character alone has no body, and a bracket after the body breaks the order;
    // neither has a path.
    EXPECT_EQ(predict("("), std::nullopt);
    EXPECT_EQ(predict("a(a"), std::nullopt);
}

} // namespace
} // namespace Kestrel

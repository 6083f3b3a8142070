/*
 * Tests the comparison of word readings at several depths. The fixture makes copies of one built
 * reading, sets their estimates by hand and lets a comparator with chosen rules sort and thin them
 * out; the ordinals of the survivors tell what happened. Other tests call single rules or the
 * substitution penalty directly on prepared readings. The last ones read whole lines and look at
 * the marks and rival readings left on the words.
 */
#include "Context/Comparison/DiffComparator.h"

#include "Context/Comparison/Rules/Rules.h"
#include "Context/Structural/StructSubstitutions.h"
#include "Lines/Graph/ImageSplitter.h"
#include "Support/Context/WrittenLine.h"

#include <gmock/gmock.h>

namespace Kestrel {
namespace {

using testing::ElementsAre;

// Readings of one word that differ in their estimates, numbered from 1 by their ordinals.
class DiffComparator : public testing::Test {
protected:
    // Declared before the line, which is built from it; members are initialised in this order.
    CContextStage stage{ "English" };
    CWrittenLine line{ stage, "word" };
    CComparisonRules rules;
    CVariantList variants;

    // Add copies the best reading of the first word, so the words have to exist before a test
    // starts.
    void SetUp() override { line.BuildWords(); }

    CContextVariant& Add(int estimate)
    {
        CContextVariant& variant = variants.emplace_back(line.Words()[0]->Best());
        variant.flags = {};
        variant.estimate = estimate;
        variant.ordinal = std::ssize(variants);
        return variant;
    }

    // The ordinals of what is left.
    std::vector<int> Compare()
    {
        CDiffComparator(rules, *line.Words()[0]).CompareVariants(variants);
        std::vector<int> order;
        for (const CContextVariant& variant : variants)
            order.push_back(variant.ordinal);
        return order;
    }
};

TEST_F(DiffComparator, KeepsTheBestTheDictionaryWordsAndAFewCloseRivals)
{
    for (const int estimate : { -3, 0, -1, -1, -2, -4, -5, -6 })
        Add(estimate);
    Add(-50).flags.Set(ReadingFlag::DictionaryWord);
    // The best comes first, then the dictionary word 9 in spite of its -50, then rivals down to
    // -4. Of the two readings at -1 only the first, 3, is left, and those at -5 and -6 fall out.
    EXPECT_THAT(Compare(), ElementsAre(2, 9, 3, 5, 1, 6));
}

TEST_F(DiffComparator, DropsWhatIsFarBehindOrNotAskedFor)
{
    for (const int estimate : { 0, -10, -11 })
        Add(estimate);
    // Ten behind the best is still kept, eleven is not.
    EXPECT_THAT(Compare(), ElementsAre(1, 2));
    stage.analyzer.SetOptions(ContextOption::SingleReading);
    EXPECT_THAT(Compare(), ElementsAre(1));
}

TEST_F(DiffComparator, RulesThatGoInACircleStillGiveEveryReadingAPlace)
{
    // Rock, paper, scissors: each beats the one before it.
    rules.pairs.push_back([](const CRuleScope&, const CComparisonRecord& a, const CComparisonRecord& b) {
        // Adding 3 keeps the remainder from going negative: for 1 against 3 it is (1 - 3 + 3) % 3
        // = 1, so 1 wins. In the expected order 1 beats 3 and 3 beats 2, and only the pair 2 and 1
        // stands against its rule.
        return (a.variant->ordinal - b.variant->ordinal + 3) % 3 == 1 ? 100 : -100;
    });
    for (const int estimate : { 0, -1, -2 })
        Add(estimate);
    EXPECT_THAT(Compare(), ElementsAre(1, 3, 2));
}

TEST_F(DiffComparator, BonusThatWasCutShortIsFinishedLater)
{
    const BonusRule minusFive = [](const CRuleScope&, const CComparisonRecord&) { return -5; };
    rules.bonuses = { minusFive, minusFive, minusFive };
    const CDiffComparator comparator(rules, *line.Words()[0]);
    CContextVariant& variant = Add(0);
    // The first bonus of -5 already falls below the limit of -4, so the other two wait. The second
    // call adds just those, giving -15 and not -20.
    comparator.CalculateBonus(variant, -4);
    EXPECT_EQ(variant.bonus, -5);
    comparator.CalculateBonus(variant);
    EXPECT_EQ(variant.bonus, -15);
}

TEST(ComparisonRules, NamesInAListingAreLettersWithAShortNumberAtTheEnd)
{
    CContextStage stage("English");
    CWrittenLine line(stage, "listingnames", TextType::NoSpacingRules);
    line.BuildWords();
    const CContextFragment& word = *line.Words()[0];
    const CRuleScope scope{ stage.analyzer, word, word.LeftContext(), word.LineFlags() };
    // The strings overwrite the letters of listingnames in place, so the first may have at most
    // twelve characters and the second may not be shorter than the first. Positive results favour
    // the first reading.
    const auto compare = [&](std::u16string_view first, std::u16string_view second) {
        CContextVariant readings[] = { word.Best(), word.Best() };
        for (size_t i = 0; i < first.size(); ++i) {
            readings[0].letters[i].alternatives = first[i];
            readings[1].letters[i].alternatives = second[i];
        }
        return Rules::ListingLetterDigitCompare(scope, { .variant = &readings[0] }, { .variant = &readings[1] });
    };
    EXPECT_EQ(compare(u"bufferline10", u"bufferlinelO"), 2);
    EXPECT_EQ(compare(u"fi1eposition", u"fileposition"), -1);
    // The sixth character from the end has no say.
    EXPECT_EQ(compare(u"buffer000000", u"bufferOOOOOO"), 5);
    // The last zero counts for the digits, the four before the x against them.
    EXPECT_EQ(compare(u"buffer0000x0", u"bufferOOOOxO"), 1 - 4);
}

TEST(StructSubstitutions, ALowDigitIsMoreEasilyReadAsALetter)
{
    CContextStage stage("English");
    const CWrittenLine line(stage, "[5 s:50]hes[s:0 5 s:50]");
    const auto penaltyAt = [&](int cut) {
        // Each place of the notation is one cut here, so 0 is the first cell and 4 the last.
        CImageRecognizer& cell = line.Graph().Cuts()[cut]->Cells()[0];
        cell.result[0].flags |= VariantFlag::Structural;
        cell.result[0].verdict = StructuralVerdict::Approved;
        return GetStructSubstitutionPenalty(cell, 0, 1, CWrittenLine::XHeight, true);
    };
    EXPECT_EQ(penaltyAt(0), -50);
    EXPECT_EQ(penaltyAt(4), -5);
}

TEST(ComparisonRules, ARoundCellIsHeldAgainstTheZerosAndLettersSoFar)
{
    CContextStage stage("English");
    CWrittenLine line(stage, "O");
    line.BuildWords();
    const CContextFragment& word = *line.Words()[0];
    CContextVariant zero = word.Best();
    zero.letters[0].alternatives = u'0';
    CContextVariant letter = word.Best();
    letter.letters[0].alternatives = u'O';
    const struct {
        std::optional<double> zeroAspect;
        std::optional<double> letterAspect;
        int evidenceForZero;
    } cases[] = { { {}, {}, 0 },   { 0.9, {}, 2 }, { 0.7, {}, -1 },  { 1.2, {}, 1 },
                  { {}, 0.9, -2 }, { {}, 1.2, 1 }, { 0.6, 0.9, -2 }, { 0.9, 1.2, 2 } };
    for (const auto& [zeroAspect, letterAspect, evidenceForZero] : cases) {
        // A fresh copy for each case, with the shapes cleared, so no measurement passes from one
        // case to the next. The word has aspect 1, and with both kinds known the nearer one wins:
        // a zero at 0.6 and a letter at 0.9 give -2, in favour of the letter.
        CLeftContext context = word.LeftContext();
        context.shapes = {};
        context.shapes.wordAspect.Add(1);
        if (zeroAspect)
            context.shapes.zeroAspect.Add(*zeroAspect);
        if (letterAspect)
            context.shapes.relativeOAspect.Add(*letterAspect);
        const CRuleScope scope{ stage.analyzer, word, context, word.LineFlags() };
        int sum = 0;
        for (const PairRule rule : Rules::LetterDigitCompares())
            sum += rule(scope, { .variant = &zero }, { .variant = &letter });
        EXPECT_EQ(sum, evidenceForZero) << testing::PrintToString(zeroAspect) << testing::PrintToString(letterAspect);
    }
}

TEST(LineAgreement, MarksTheLetterInWhichCloseRivalsDiffer)
{
    CContextStage stage("English");
    stage.analyzer.SetOptions({ ContextOption::NoMixedWordDictionary, ContextOption::NoItalicDetection });
    CWrittenLine line(stage, "many a b[s:55 a:53 e:53]nd");
    EXPECT_EQ(line.Read(), "many a band");
    const CContextFragment& word = *line.Words().back();
    EXPECT_TRUE(word.Best().letters[1].flags.Has(LetterFlag::DisputedByDictionaryWord));
    // Stops the test here if there is no rival, because front needs at least one.
    ASSERT_FALSE(word.otherVariants.empty());
    EXPECT_EQ(word.otherVariants.front().Text(), u"bend");
}

TEST(LineAgreement, KeepsEachReadingOnceWhenNoHeightIsKnown)
{
    CContextStage stage("English");
    stage.analyzer.SetOptions({ ContextOption::NoHeightStatistics, ContextOption::NoItalicDetection });
    std::string text = "cow";
    for (int i = 0; i < 40; ++i)
        text += " [c:55 v:54]ow";
    CWrittenLine line(stage, text);
    line.Read();
    const CVariantList& rivals = line.Words().front()->otherVariants;
    EXPECT_LT(rivals.size(), 10u);
    EXPECT_EQ(rivals.front().Text(), u"COW");
}

} // namespace
} // namespace Kestrel

/*
 * Runs the path search over small graphs and checks which paths come out, in what order, and that
 * the search ends. Generate builds the line, empties the generator in one mode and turns each path
 * into its text and a score; Texts keeps the texts in the order found.
 */
#include "Context/Models/Generation/WordVariantGenerator.h"

#include "Context/Models/Processors/LanguageProcessor.h"
#include "Context/Trigramms/TrigrammManager.h"
#include "Graphemes/Translations/TwinGraphemesTable.h"
#include "Support/Context/WrittenLine.h"

#include <gmock/gmock.h>

#include <random>
#include <set>

namespace Kestrel {
namespace {

using testing::ElementsAre;

class WordVariantGenerator : public testing::Test {
protected:
    struct CPath {
        std::string text;
        int score = 0;
    };

    // All the paths of one run, over the letters a, b, e, h, n, r and t between parentheses.
    std::vector<CPath> Generate(const std::string& notation, GeneratorMode mode,
                                const CTrigrammChecker* trigrams = nullptr)
    {
        // The alphabets, tables and line are declared before the generator and so outlive it.
        CGraphemeAlphabets alphabets;
        alphabets.Leading() = "("_grids;
        alphabets.Body() = "a b e h n r t"_grids;
        alphabets.Trailing() = ")"_grids;
        const CTranslationTable noTranslations;
        const CTwinGraphemesTable noTwins(noTranslations);
        const CWrittenLine line(stage_, notation);
        const Machines::CStateSet noMachine;
        CWordVariantGenerator generator(*line.Words().front(), { alphabets, stage_.analyzer.TranslationTable(), noTwins,
                                                                 trigrams, noMachine, false });
        std::vector<CPath> paths;
        // The mode is set once, before the first HasMore.
        for (generator.SetMode(mode); generator.HasMore();) {
            CPath path;
            for (const CPathStep& step : generator.GetNext()) {
                path.text += GetGridNameUtf8(step.grapheme);
                // Costs are subtracted, so a higher score is a better path.
                path.score -= LetterCost(step.cell->result[step.variantIndex].quality, *step.cell);
            }
            // GetNext may return no steps although HasMore was true; such a turn is not counted as
            // a path.
            if (!path.text.empty())
                paths.push_back(path);
        }
        return paths;
    }

    static std::vector<std::string> Texts(const std::vector<CPath>& paths)
    {
        std::vector<std::string> texts;
        std::ranges::transform(paths, std::back_inserter(texts), &CPath::text);
        return texts;
    }

    CContextStage stage_{ "English" };
};

TEST_F(WordVariantGenerator, ListsEveryPathOnceAndBestFirst)
{
    std::mt19937 random(1);
    const auto cell = [&] {
        // The a lies between 45 and 54 and the b between 30 and 44, so a is the better one in
        // every cell.
        return "[a:" + std::to_string(45 + random() % 10) + " b:" + std::to_string(30 + random() % 15) + "]";
    };
    for (int round = 0; round < 20; ++round) {
        // 2 * (2 + 2) * 2 * 2 paths.
        const std::string notation = cell() + "{" + cell() + "|[r:50]" + cell() + "}" + cell() + cell();
        const std::vector<CPath> paths = Generate(notation, GeneratorMode::Free);
        const std::vector<std::string> texts = Texts(paths);
        EXPECT_EQ(paths.size(), 32u) << notation;
        // The branch with the r is one letter longer, so no two paths can share a text and a
        // repeated text means a repeated path.
        EXPECT_EQ(std::set(texts.begin(), texts.end()).size(), 32u) << notation;
        EXPECT_TRUE(std::ranges::is_sorted(paths, std::greater(), &CPath::score)) << notation;
    }
}

TEST_F(WordVariantGenerator, PunctuationStaysOutsideAndNeedsALetter)
{
    // Of the 12 combinations, those without a letter, with a closing sign before a letter or an
    // opening one after it drop out. The sums of quality put the rest in order: "(a)" has 55 + 50
    // + 55 = 160, "t))" 147, "ta)" 145, "((n" 140, "(an" 135 and "tan" 120.
    EXPECT_THAT(Texts(Generate("[(:55 t:40][(:55 ):52 a:50][):55 n:30]", GeneratorMode::Free)),
                ElementsAre("(a)", "t))", "ta)", "((n", "(an", "tan"));
}

TEST_F(WordVariantGenerator, FreeRunGivesWhatTheTrigramRunDoesNot)
{
    const CTrigrammChecker* trigrams = &TrigrammManager::GetChecker("English"_language);
    EXPECT_THAT(Texts(Generate("[h:55 t:50]hr", GeneratorMode::Trigram, trigrams)), ElementsAre("thr"));
    // The free run gets the trigrams too, and so can leave out "thr", which the other run has
    // already given.
    EXPECT_THAT(Texts(Generate("[h:55 t:50]hr", GeneratorMode::Free, trigrams)), ElementsAre("hhr"));
}

TEST_F(WordVariantGenerator, RunOnNoiseEndsEarly)
{
    std::string notation;
    for (int i = 0; i < 100; ++i)
        notation += "[a:40 b:40 e:40 h:40 n:40]";
    // There are 5 to the power of 100 paths of equal quality, so nothing but a limit can end the
    // run.
    EXPECT_THAT(Generate(notation, GeneratorMode::Free).size(), testing::AllOf(testing::Gt(0u), testing::Le(1000u)));
}

} // namespace
} // namespace Kestrel

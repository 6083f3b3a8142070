/*
 * Runs a table of written lines through the context stage and checks that each is read as the
 * table says. A row gives the readings offered for a line, with their estimates, and the text that
 * has to win, often against a reading that was estimated higher. The test walks the table once and
 * keeps one stage for neighbouring rows with the same languages, so the grouping of the rows
 * decides how many stages are built.
 */
#include "Support/Context/WrittenLine.h"

#include <gtest/gtest.h>

#include <iterator>

namespace Kestrel {
namespace {

// One row of the table. In the graph, square brackets list the readings of one place with their
// estimates, and braces list different ways to divide the same stretch. For example
// {[h:53]|[l:50][i:50]}ar offers one cell h at 53 or the two cells l and i at 50 each; the
// expected text is liar, although h has the higher estimate.
struct CRuleExample {
    // This name and the misreading are only printed when a row fails. The test does not switch the
    // named rule on or off, so a wrong name here would go unnoticed.
    std::string_view rule;
    // Names separated by commas. Rows are grouped by comparing this text as it stands, so the same
    // languages in another order count as a different set.
    std::string_view languages;
    std::string_view graph;
    // Compared with the whole line, punctuation and spaces included. For to cal[!:55 l:43]. Then,
    // the line has to take the l at 43 and not the exclamation mark, which leads by 12.
    std::string_view text;
    // How the line would read without the rule.
    std::string_view misreading;
    // Empty unless a row needs a special kind of text, such as TableCell for the lone bar that has
    // to become I. It is passed on to the line, so neighbouring rows may differ in it and still
    // share a stage.
    TextTypes textType = {};
};

// Lines in which one rule tips the scales between two readings. Most rules without a line need what a written one
// lacks: user patterns, structural patterns, a text layer or ideographs.
// clang-format off
constexpr CRuleExample Examples[] = {
    { "BadPunctuatorsBonus", "English", "to cal[!:55 l:43]. Then", "to call. Then", "to cal!. Then" },
    { "BadInnerPunctBonus", "English", "the wx[%:55 k:45]qz", "the wxkqz", "the wx%qz" },
    { "BadPunctPairBonus", "English", R"(the dog''[':55 ":52] came)", R"(the dog''" came)", "the dog''' came" },
    { "MismatchedPunctBonus", "English", "the (dog[]:55 ):52] came", "the (dog) came", "the (dog] came" },
    { "CuttedNarrowPunctBonus", "English", "the x{[i:19]|[l:50]~[.:50]}xk", "the xixk", "the xl.xk" },
    { "BrokenRepeatSequenceBonus", "English", "***[.:55 *:24]***", "*******", "***.***" },
    { "BadSingleSuperscriptBonus", "English", "is 20[^o:55 °:49]C", "is 20°C", "is 20oC" },
    { "UnmodelSuperscriptBonus", "English", "the xqk[^2:55 ':42]z came", "the xqk'z came", "the xqk2z came" },
    { "NumberApostropheWordBonus", "English", "the [1:55 l:54].arge", "the l.arge", "the 1.arge" },
    { "CapitalizationBonus", "English", "the mc[D:55 d:52]owqld came", "the mcdowqld came", "the mcDowqld came" },
    { "EnglishNumbersBonus", "English", "is oo here", "is oo here", "is 00 here" },
    { "BadTranslationBonus", "English", "the |xqk was", "the Ixqk was", "the fxqk was" },
    { "TranslationGeometryBonus", "English", "the word O was", "the word O was", "the word o was" },
    { "LocalGeometryBonus", "English", "the [h:0 n:55 h:36]xqk came", "the hxqk came", "the nxqk came" },
    { "SpellingCompare", "English", R"("H[o:55 e:48]llo," he cried)", R"("Hello," he cried)", R"("Hollo," he cried)" },
    { "RomanNumbersCompare", "English", "chapter I[1:55 I:54]", "chapter II", "chapter 11" },
    { "SuffixOverLangDigitWord", "English", "10-[t:0 f:55 t:50]h of May", "10-th of May", "10-fh of May" },
    { "ClearApostrophe", "English", R"([':55 ":48]Hello," he)", R"('Hello," he)", R"("Hello," he)" },
    { "PunctSequenceCompare", "English", "[_:55 -:54] - -", "- - -", "_ - -" },
    { "RomanII", "English", "chapter {[H:49]|[I:50][I:50]} is", "chapter II is", "chapter H is" },
    { "LoneLetterOverDigit", "English", "an O and a 0", "an O and a 0", "an 0 and a 0" },
    { "OLetterDigitCompare", "English", "is 10[O:55 0:34]", "is 10O", "is 100" },
    { "UnlikelyCuts", "English", "the {[d:37]|[c:50]~[l:50]}xq", "the dxq", "the clxq" },
    { "DotsCompare", "English", "the x{[i:18]|[l:50]~[.:50]}xk", "the xixk", "the xl.xk" },
    { "ExplainedTops", "English", "in Hawa{[u:50]|[i:50]~[i:50]} now", "in Hawaii now", "in Hawau now" },
    { "HOverLi", "English", "the {[h:53]|[l:50][i:50]}ar", "the liar", "the har" },
    { "WiderSmallF", "English", "the xo{[f:37][i:50]|[f:50]~[l:50]}xe of", "the xoflxe of", "the xofixe of" },
    { "TwoStemCompare", "English", "chapter {[U:49]|[|:50][|:50]} is", "chapter II is", "chapter U is" },
    { "LiUCompare", "English", "the {[U:53]|[L:50][i:50]}ly", "the Lily", "the Uly" },
    { "CldCompare", "English", "met {[d:49]|[C:50][l:50]}arqe", "met Clarqe", "met darqe" },
    { "TallStems", "English", "at {[H:50]|[1:50][1:50]} is", "at 11 is", "at H is" },
    { "BrokenCapitalL", "English", "it is xq{[L:51]|[l:50][.:50]} Then", "it is xql. Then", "it is xqL Then" },
    { "CutOutBackslash", "English", R"(open C:\too{[w:44]|[v:50]~[\:50]}x.txt)", R"(open C:\toowx.txt)", R"(open C:\toov\x.txt)" },
    { "RnForM", "English", "the xqde{[m:49]|[r:50][n:50]}", "the xqdern", "the xqdem" },
    { "BrokenColon", "English", "he said{[::35]|[':50][.:50]} no", "he said: no", "he said', no" },
    { "BracketsInNumber", "English", "at 12{[0:43]|[(:50][1:50]}55", "at 12055", "at 12(155" },
    { "TrimmedMark", "English", "ACME{[™:53t]|[™:50][.:50]} Is", "ACME™. Is", "ACME™ Is" },
    { "FilterCompare", "English", "the x{[w:46]|[v:50t][v:50]}q", "the xwq", "the xvvq" },
    { "SubstitutedExclamation", "English", "the cat[l !:52s] was", "the catl was", "the cat! was" },
    { "SmallCapsCompare", "English", "ACME™ Is", "ACME™ Is", "acme™ Is" },
    { "TrigrammsCompare", "English", "is in the Unio[u:55 n:42]", "is in the Union", "is in the Uniou" },
    { "GlobalGeometry", "English", "the ri[v:0 y:55 v:29]er", "the river", "the riyer" },
    { "FirstPath", "English", "I ha[b:55 d:45] it", "I hab it", "I had it" },
    { "UnexpectedDigitsCompare", "English", "see www.a[1:55 l:31]l.com", "see www.all.com", "see www.a1l.com" },
    { "EqualSpell", "English", "when | was", "when I was", "when 1 was", TextType::TableCell },
    { "NumberOverAbbreviation", "English", "12[B:55 8:50]4", "1284", "12B4", TextType::RuledText },
    { "ShortNumSuffBonus", "German", "[1:55 i:34]m Jahre 1910", "Im Jahre 1910", "1m Jahre 1910", TextType::NoSpacingRules },
    { "UsualCapitalization", "German", "das üxq", "das üxq", "das Üxq" },
    { "LApostropheBonus", "French", "de |'hOmme et", "de l'hOmme et", "de 1'hOmme et" },
    { "SmallLOverCapitalI", "French", "où est-il? I[o:55 c:54]i", "où est-il? Ici", "où est-il? loi" },
    { "DiaeresisCompare", "French", "de {[ï:49]|[l:50][':50]}axqt", "de l'axqt", "de ïaxqt" },
    { "SpanishExclamation", "Spanish", "[i:55 ¡:43]hola amigo", "ihola amigo", "¡hola amigo" },
    { "RightLangCompare", "English,French", "[o:55 a:53] dog", "a dog", "o dog" },
    { "LikelyLanguage", "English,French", "il est [!:55 i:31]l", "il est !l", "il est !1" },
    { "LanguageBonus", "Russian,English", "он po[s:55 з:42]a был", "он роза был", "он posa был" },
    { "CuttedLRusCompare", "Russian", "5{[л:54]|[.:50][1:50]} метра", "5.1 метра", "5л метра" },
    { "HebrewSuperscriptOneBonus", "Hebrew", "[^l:55 י:47]ל", "יל", "1ל" },
    { "ThaiSaraAmBonus", "Thai", "น[ํ:55 า:38]น", "นาน", "นํน" },
    { "VietnameseCapitalizationCompare", "Vietnamese", "Ồ", "Ồ", "ồ" },
};
// clang-format on

TEST(ComparisonRules, EachDecidesALine)
{
    // Has no step of its own, because the inner loop moves the iterator. That loop runs at least
    // once in each outer round, since the first row always matches its own languages, so the walk
    // cannot stall.
    for (auto example = std::begin(Examples); example != std::end(Examples);) {
        const std::string_view languages = example->languages;
        CContextStage stage(languages);
        // The end is tested before the row is read, which matters after the last row. A failed
        // expectation does not stop the loop, so one run reports every row that is misread.
        for (; example != std::end(Examples) && example->languages == languages; ++example)
            EXPECT_EQ(CWrittenLine(stage, example->graph, example->textType).Read(), example->text)
                << example->rule << " should have kept this from reading as " << example->misreading;
    }
}

} // namespace
} // namespace Kestrel

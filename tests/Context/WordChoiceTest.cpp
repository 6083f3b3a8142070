/*
 * Feeds small letter graphs to a context stage and compares the text it settles on with the text
 * expected. In a graph, square brackets list the readings of one letter with their figures, braces
 * hold rival cuts of one stretch, an underscore is a narrow gap, and a stick outside braces is a
 * stroke still to be read as I, l or 1. Tables of cases go to one helper that builds a stage from
 * a language, and some tests change that language first. One test goes a step lower and filters
 * the readings of a built word directly.
 */
#include "Context/Agreement/HeuristicTranslationsFilter.h"
#include "Support/Context/WrittenLine.h"
#include "Support/TemporaryFolder.h"

#include <gmock/gmock.h>

#include <fstream>

namespace Kestrel {
namespace {

// A row of a table. Both fields only view their text, which here is a string literal in each row,
// so nothing has to be kept alive for them.
struct CCase {
    std::string_view graph;
    std::string_view text;
};

void ExpectTexts(const CTextLanguage& language, std::initializer_list<CCase> cases)
{
    // The rows of one table share this stage and are read in order. Each call builds a new one, so
    // a change made to the language between two calls is seen by the second.
    CContextStage stage(language);
    for (const auto& [graph, text] : cases)
        EXPECT_EQ(stage.Read(graph), text) << "from " << graph;
}

// Takes language names divided by commas, as in "Russian,English", for tests that use the
// languages unchanged.
void ExpectTexts(std::string_view languages, std::initializer_list<CCase> cases)
{
    ExpectTexts(CTextLanguage::FromNames(languages), cases);
}

TEST(WordChoice, SticksAndRingsFollowTheirCompany)
{
    // The same three sticks become "Ill" before "inois" but "III" after "Henry", and a stick
    // before "000" becomes 1. Rows whose text equals their graph guard against changing what was
    // already right.
    ExpectTexts("English", {
                               { "in |||inois", "in Illinois" },
                               { "about |000 men", "about 1000 men" },
                               { "a|| the wor|d", "all the world" },
                               { "when | was there", "when I was there" },
                               { "bag 1 X 4.50", "bag 1 X 4.50" },
                               { "the GOOD old", "the GOOD old" },
                               { "chapter X|V", "chapter XIV" },
                               { "Henry ||| was", "Henry III was" },
                               { "of George |||, who", "of George III, who" },
                           });
}

TEST(WordChoice, HeightSettlesCase)
{
    // Capitals inside a line must survive where they belong, as in "Cox" and "SOS", while "James"
    // takes small letters although its brackets offer capitals too. In the last row the digit 8
    // pulls its neighbours to 1827.
    ExpectTexts("English", {
                               { "some cows were seen", "some cows were seen" },
                               { "they met Cox and Wood there", "they met Cox and Wood there" },
                               { "and the SOS came", "and the SOS came" },
                               { "when dear J[a:0 A][m:0 M][e:0 E]s came", "when dear James came" },
                               { "old McDona|d came", "old McDonald came" },
                               { "born there in [a:0 I]8[a:0 2][g:0 7] and", "born there in 1827 and" },
                           });
    // Most Russian capitals have the shape of their small letters.
    ExpectTexts("Russian", { { "КОРОТКИЙ ВЫВОД", "КОРОТКИЙ ВЫВОД" } });
}

TEST(WordChoice, ALetterThatNothingSettledJoinsTheRunOfItsNeighbours)
{
    // The ring is read from its neighbours: K keeps it a capital, 12 makes it a zero, and the
    // small a makes it a small o.
    CContextStage stage("English");
    const std::pair<const char*, std::u16string> cases[] = { { "OK-", u"OK-" }, { "O12", u"012" }, { "Oak", u"oak" } };
    for (const auto& [word, text] : cases) {
        CWrittenLine line(stage, word);
        // Words are built but the line is not read, so the filter below is the step that settles
        // the letter.
        line.BuildWords();
        CContextVariant& reading = line.Words().front()->Best();
        // Puts back all three readings of the ring, whatever the building of words left, so that
        // the filter has a real choice. The reading is a reference into the line and is narrowed
        // in place.
        reading.letters.front().alternatives = u"0oO";
        FilterTranslations(reading);
        EXPECT_EQ(reading.Text(), text) << word;
    }
}

TEST(WordChoice, DictionaryOutweighsSmallDifferencesOnly)
{
    // A word from the dictionary makes up for a gap of 5, so "these" wins with h at 50 against b
    // at 55. Where both readings are words, as "bat" and "hat", the gap of 25 decides. A name such
    // as "Krzywicki" stays as it is read.
    ExpectTexts("English", {
                               { "mode{[m:55]|[r:40][n:40]}", "modem" },
                               { "mode{[m:40]|rn}", "modern" },
                               { "gove{[m:55]|[r:50][n:50]}ment", "government" },
                               { "t[b:55 h:50]ese", "these" },
                               { "[b:55 h:30]at", "bat" },
                               { "said Krzywicki then", "said Krzywicki then" },
                           });
}

TEST(WordChoice, LeaderIsMadeOfOneMark)
{
    // The comma among the dots counts as one of them: six dots, a comma and five dots give twelve
    // dots, so the length of the leader is kept.
    ExpectTexts("English", { { "Preface ......,..... 12", "Preface ............ 12" } });
}

TEST(WordChoice, FormatsAreRecognized)
{
    // A known format can outweigh the figures: in the telephone number 5 at 52 beats S at 55. It
    // also settles sticks, which become 1 in the sum and the year but l in the web address and the
    // file path.
    ExpectTexts("English", {
                               { "paid $|,250.00 for", "paid $1,250.00 for" },
                               { "the 3rd day", "the 3rd day" },
                               { "in De{[c:54]|c.}, then", "in Dec., then" },
                               { "on May 1, |845, he", "on May 1, 1845, he" },
                               { "([S:55 5:52]55) 0|0-2345", "(555) 010-2345" },
                               { "see www.examp|e.org/a1", "see www.example.org/a1" },
                               { "see HTTP://WWW.PHOTOBOOK.NET", "see HTTP://WWW.PHOTOBOOK.NET" },
                               { "open C:\\too|s\\|og.txt", "open C:\\tools\\log.txt" },
                           });
}

TEST(WordChoice, HyphenatedWordIsLookedUpWhole)
{
    // The hyphen and the line break vanish and the halves are joined before the lookup, so i at 50
    // beats l at 55 because "recognition" is a word.
    ExpectTexts("English", { { "the recog-\nn[l:55 i:50]tion", "the recognition" },
                             // "ed." is in the dictionary.
                             { "was mention-\ned. Then", "was mentioned. Then" } });
}

TEST(WordChoice, OtherLanguages)
{
    ExpectTexts("French", { { "de |'homme", "de l'homme" } });
    // The two readings are 3 apart, and the word as a whole turns the choice to the weaker one.
    ExpectTexts("German", { { "die Stra[B:55 ß:52]e", "die Straße" } });
    // Several Russian letters share their shape with Latin ones. Next to Russian words such
    // letters must come out as Cyrillic, while the English phrase in the last row must stay Latin.
    ExpectTexts("Russian,English", {
                                       { "большая pocca и copoка", "большая росса и сорока" },
                                       { "утренняя poca", "утренняя роса" },
                                       { "a copy of the poem", "a copy of the poem" },
                                   });
}

TEST(WordChoice, UserWordsWin)
{
    const CTemporaryFolder folder;
    // The stream is a temporary and closes at the end of this statement, so the word is on disk
    // before a dictionary is made from the file.
    std::ofstream(folder / "words.txt") << "zorblat\n";
    CTextLanguage language = CTextLanguage::FromNames("English");
    // Without the user's word h wins, 55 against 50. This reading must come first, since it shows
    // that the added dictionary is what changes the result below.
    ExpectTexts(language, { { "the zor[h:55 b:50]lat", "the zorhlat" } });
    language.languages[0].dictionaries.push_back(CDictionaryDescription::User(folder / "words.txt"));
    ExpectTexts(language, { { "the zor[h:55 b:50]lat", "the zorblat" } });
}

TEST(WordChoice, PatternLanguageForcesItsShape)
{
    // The alphabet limits which characters may be read, and the expression fixes their order: two
    // capitals, then one digit or more.
    const CTextLanguage codes{ .languages = {
                                   CRecognitionLanguage::FromPattern(u"ABILOSZ0123456789", u"[A-Z][A-Z][0-9]+") } };
    // Place decides between equal shapes: in "O|O|" the first ring and stick are letters and the
    // second pair digits, giving "OI01". In the other row the reading at 50 beats the one at 55
    // twice.
    ExpectTexts(codes, { { "O|O|", "OI01" }, { "[5:55 S:50]B[S:55 5:50]", "SB5" } });
}

TEST(WordChoice, ProhibitedWordsGiveWay)
{
    const CTemporaryFolder folder;
    std::ofstream(folder / "never.txt") << "house\n";
    std::ofstream(folder / "hardly.txt") << "bear\n";
    CTextLanguage language = CTextLanguage::FromNames("English");
    // Files and expressions can be mixed in one list. "bear" is prohibited as a whole word, which
    // must not touch "ear".
    language.prohibitedDictionaries = { CDictionaryDescription::User(folder / "never.txt"),
                                        CDictionaryDescription::User(folder / "hardly.txt"),
                                        CDictionaryDescription::RegularExpression(u"ca[a-z]"),
                                        CDictionaryDescription::RegularExpression(u"x+") };
    // Being prohibited outweighs a gap of 10: "house" and "car" have the better first letter at
    // 55, yet the readings at 45 are taken.
    ExpectTexts(language, {
                              { "the [h:55 m:45]ouse", "the mouse" },
                              { "the [c:55 e:45]ar", "the ear" },
                          });
}

// The letters stand as they are printed, from left to right.
TEST(WordChoice, RightToLeftWordsAreComparedFromTheirFirstLetter)
{
    CTextLanguage hebrew = CTextLanguage::FromNames("Hebrew");
    // The expression is written in reading order, while the graph and the expected text run as
    // printed. The printed first letter is therefore the last one of the word, and the prohibited
    // reading is the one that ends in final mem.
    hebrew.prohibitedDictionaries = { CDictionaryDescription::RegularExpression(u"שלום") };
    ExpectTexts(hebrew, { { "[ם:55 ס:45]ולש", "סולש" } });

    CRecognitionLanguage code = CRecognitionLanguage::FromPattern(u"אבג", u"א+ב");
    // The direction is set on the recognition language here and on the text language in the next
    // statement. The pattern wants alefs and then bet, which fits the printed text only when it is
    // read from the right.
    code.isRightToLeft = true;
    ExpectTexts({ .languages = { code }, .isRightToLeft = true }, { { "[ג:55 ב:50]אא", "באא" } });

    const CTemporaryFolder folder;
    std::ofstream(folder / "words.txt") << "שלום\n";
    CTextLanguage listed = CTextLanguage::FromNames("Hebrew");
    listed.languages[0].dictionaryWordsOnly = true;
    // Replaces the list instead of adding to it, so together with the flag above the word in the
    // file is the one word allowed. It wins although its outer letters stand at 45 and 40 against
    // 55.
    listed.languages[0].dictionaries = { CDictionaryDescription::User(folder / "words.txt") };
    ExpectTexts(listed, { { "[ס:55 ם:45]ול[ע:55 ש:40]", "םולש" } });
}

TEST(LineCorrections, NextWordSettlesDotOrComma)
{
    // A small letter after the mark asks for a comma and "Then" for a dot, but a name such as
    // "London" may follow a comma. An abbreviation and an ellipsis keep their dots. In a sum the
    // first dot becomes a comma if the result is well formed, so "$1.234.56" changes and
    // "$1.234.56.78.90" stays.
    ExpectTexts("English", {
                               { "the garden. and then", "the garden, and then" },
                               { "the garden, Then they", "the garden. Then they" },
                               { "the garden. Then they", "the garden. Then they" },
                               { "the garden, London and", "the garden, London and" },
                               { "see fig. and then", "see fig. and then" },
                               { "the garden... and then", "the garden... and then" },
                               { "paid $1.234.56 for", "paid $1,234.56 for" },
                               { "paid $12.34 for", "paid $12.34 for" },
                               { "paid $1.234.56.78.90 for", "paid $1.234.56.78.90 for" },
                               { "......,...", ".........." },
                           });
}

TEST(LineCorrections, NumeralsReadAsWordsArePutRight)
{
    // After "page" the three strokes are a number, but at the start of a sentence "Ill" stays a
    // word. Roman numerals and abbreviations before a comma are left alone.
    ExpectTexts("English", {
                               { "on page I[l][l] then", "on page 111 then" },
                               { "he left. Ill winds blew", "he left. Ill winds blew" },
                               { "see vol. ii., and Dec., then", "see vol. ii., and Dec., then" },
                           });
}

TEST(LineCorrections, MarksAfterIdeographsTakeTheirFullWidthForms)
{
    // The dot takes its wide form because ideographs stand before it, even with English among the
    // languages.
    ExpectTexts("ChinesePRC,English", { { "中国[.:0 p]", "中国。" } });
    ExpectTexts("ChinesePRC", { { "北京、上海", "北京、上海" } });
}

TEST(LineCorrections, NarrowGapsCloseWhereTheTextRunsOn)
{
    // A narrow gap is dropped inside a word or number, before a comma and after a dash. In the
    // Hebrew rows the dot belongs to the word on its right, so that gap closes, while the one
    // beside the bracket becomes a full space.
    ExpectTexts("English", {
                               { "they don_'t know that", "they don't know that" },
                               { "it was 3_.14 or so", "it was 3.14 or so" },
                               { "it was |_23 or so", "it was 123 or so" },
                               { "they came_, and they went", "they came, and they went" },
                               { "very well—_I think so", "very well—I think so" },
                           });
    // Read from the right, this bracket opens.
    ExpectTexts("Hebrew", { { "הלכ (םלוע)_םולש", "הלכ (םלוע) םולש" },
                            { "הלכ ._םולש", "הלכ .םולש" },
                            { "הלכ םולש....._...", "הלכ םולש........" } });
}

} // namespace
} // namespace Kestrel

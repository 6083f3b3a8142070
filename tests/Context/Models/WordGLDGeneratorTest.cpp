/*
 * Cuts lines without spaces into words and compares the result as one string. Segment writes the
 * word list to a temporary folder, makes it the sole dictionary of the language, builds the graph
 * of the notation and passes its cuts to SegmentIntoWords. The tests vary the list, the qualities
 * and the shape of the graph.
 */
#include "Context/Models/WordGraph/WordGLDGenerator.h"

#include "Lines/Graph/ImageSplitter.h"
#include "Support/Context/WrittenLine.h"
#include "Support/TemporaryFolder.h"

#include <Kestrel/Utf8.h>

#include <gmock/gmock.h>

#include <fstream>

namespace Kestrel {
namespace {

// The words of a line without spaces, those of the dictionary in ‹›. The line may also end at cut `otherEnd`.
std::string Segment(std::string_view languageName, std::string_view wordList, std::string_view notation,
                    std::optional<int> otherEnd = {})
{
    const CTemporaryFolder folder;
    std::ofstream(folder / "words.txt") << wordList;
    CTextLanguage language = CTextLanguage::FromNames(languageName);
    language.languages[0].dictionaries = { CDictionaryDescription::User(folder / "words.txt") };
    CContextStage stage(language);
    const CWrittenLine line(stage, notation);
    if (otherEnd) {
        // The arcs go first, so that a path which reaches this cut has to end there.
        line.Graph().Cuts()[*otherEnd]->ClearArcs();
        line.Graph().Cuts()[*otherEnd]->SetFinal();
    }

    std::u16string text;
    for (const CSegmentedWord& word : SegmentIntoWords(line.Graph().Cuts(), stage.analyzer)) {
        std::u16string characters;
        for (const CWordReading::CItem& item : word.reading.items)
            characters += item.characters;
        text += (text.empty() ? u"" : u" ") + (word.reading.isDictionaryWord ? u'‹' + characters + u'›' : characters);
    }
    return Vsk::ToUtf8(text);
}

TEST(WordGLDGenerator, PrefersFewLongDictionaryWords)
{
    // Two words win over three, 東京 大学 学生, and over four, 東 京 大学 学生.
    EXPECT_EQ(Segment("Japanese", "東\n京\n東京\n大学\n東京大学\n学生\n", "東京大学学生"), "‹東京大学› ‹学生›");
}

TEST(WordGLDGenerator, DictionaryOutweighsASmallDifferenceInQuality)
{
    // Two points of quality are given up for a listed word, but not the 25 of the next line, where
    // the unlisted pair stays together as one word.
    EXPECT_EQ(Segment("Japanese", "東京\n大学\n", "[束:55 東:53]京大学"), "‹東京› ‹大学›");
    EXPECT_EQ(Segment("Japanese", "東京\n大学\n", "[束:55 東:30]京大学"), "束京 ‹大学›");
}

TEST(WordGLDGenerator, ADoubleMarkIsNotReadAsTwoSingleOnes)
{
    EXPECT_EQ(Segment("Japanese", "東京\n大学\n", "東京{》|〉〉}"), "‹東京》›");
    EXPECT_EQ(Segment("Japanese", "東京\n大学\n", "{《|〈〈}大学"), "‹《大学›");
}

TEST(WordGLDGenerator, NumbersStandBetweenWords)
{
    EXPECT_EQ(Segment("Japanese", "東京\n大学\n", "東京2468大学"), "‹東京› 2468 ‹大学›");
    EXPECT_EQ(Segment("Thai", "มาก\n", "12[th_3][th_4][ma][saraAa][kai]"), "12 ๓๔ ‹มาก›");
}

TEST(WordGLDGenerator, ThaiVowelIsPutTogetherFromTwoCells)
{
    EXPECT_EQ(Segment("Thai", "ทำงาน\nมาก\n", "[thahan][nikhahit][saraAa][ngu][saraAa][nonu][ma][saraAa][kai]"),
              "‹ท\u0E4D\u0E32งาน› ‹มาก›");
}

TEST(WordGLDGenerator, OfSeveralLineEndsTheBestCounts)
{
    EXPECT_EQ(Segment("Japanese", "", "{1|[2:54]3}", 1), "1");
}

TEST(WordGLDGenerator, GivesUpOnALineWithTooManyWays)
{
    constexpr int Length = 14;
    std::string words;
    // One word for each pattern of 14 bits, 16384 in all.
    for (int word = 0; word < 1 << Length; ++word) {
        for (int i = 0; i < Length; ++i)
            words += word >> i & 1 ? "가" : "나";
        words += '\n';
    }
    std::string line;
    for (int i = 1; i < Length; ++i)
        line += "[가:50 나:49]";
    // Thirteen cells with two readings give 8192 ways, and each is the beginning of listed words.
    // The last letter is in none of them, so no way is ever completed.
    EXPECT_EQ(Segment("Korean", words, line + "다"), "");
}

} // namespace
} // namespace Kestrel

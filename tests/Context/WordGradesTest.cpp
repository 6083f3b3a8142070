/*
 * Checks the grades that words carry once a line has been built or read: how far a word is
 * confirmed, whether it may be joined, whether it is doubtful and how reliable it is. Each test
 * makes a line from a graph, builds or reads it, and then questions its words, which belong to the
 * line.
 */
#include "Context/Variants/WordReliability.h"
#include "Support/Context/WrittenLine.h"

#include <gmock/gmock.h>

namespace Kestrel {
namespace {

TEST(WordGrades, FollowTheDictionaryAndTheLetters)
{
    using enum WordReliability;
    // The last two rows agree in level and flags, so the reliability alone tells weak letters from
    // mere marks. A single letter, though a word, is confirmed one level lower than "garden".
    const struct {
        const char* graph;
        int confirmationLevel;
        bool isJoinable;
        bool isDoubtful;
        WordReliability reliability;
    } cases[] = {
        { "garden", 2, true, false, Reliable },
        { "2,478", 2, true, false, Reliable },
        { "a", 1, true, false, Likely },
        { "[q:38][k:38][d:38][h:38]", 0, false, true, Doubtful },
        { "[;:30][':30][,:30][;:30]", 0, false, true, Garbage },
    };
    CContextStage stage("English");
    for (const auto& expected : cases) {
        // Names the graph in a failure message, since all rows share the same checks.
        SCOPED_TRACE(expected.graph);
        CWrittenLine line(stage, expected.graph);
        line.Read();
        const CContextFragment& word = *line.Words()[0];
        EXPECT_EQ(word.ConfirmationLevel(), expected.confirmationLevel);
        EXPECT_EQ(word.flags.Has(WordFlag::Joinable), expected.isJoinable);
        EXPECT_EQ(word.IsDoubtful(), expected.isDoubtful);
        EXPECT_EQ(ClassifyWordReliability(word.Best()), expected.reliability);
    }
}

TEST(WordGrades, ALineBreakAloneIsNoWord)
{
    CContextStage stage("English");
    CWrittenLine line(stage, "gar-\nden");
    line.Read();
    // This is a copy, so the letters can be cut down without changing the line.
    CContextVariant word = line.Words()[0]->Best();
    // Keeps just the letters that offer a line break. The assertion after it makes sure that
    // exactly one is left, for an empty word would test something else.
    std::erase_if(word.letters, [](const CLetter& letter) { return !letter.Offers(Unicode::NewLineSymbol); });
    ASSERT_EQ(word.LetterCount(), 1);
    EXPECT_EQ(ClassifyWordReliability(word), WordReliability::Garbage);
}

TEST(WordGrades, SentenceEndsAreSeenFromTheNextWord)
{
    CContextStage stage("English");
    CWrittenLine line(stage, "Stop! Who, then");
    // Building the words is enough here. "Who" follows an exclamation mark and so begins a
    // sentence, while "then" follows a comma.
    line.BuildWords();
    EXPECT_TRUE(line.Words()[1]->FollowsSentenceEnd());
    EXPECT_FALSE(line.Words()[2]->FollowsSentenceEnd());
}

TEST(WordGrades, DigitsAmongLettersAreSuspect)
{
    CContextStage stage("English");
    CWrittenLine line(stage, "ha7d hard");
    line.BuildWords();
    // One digit between letters is enough to mark the word.
    EXPECT_TRUE(line.Words()[0]->IsDigitMix());
    EXPECT_FALSE(line.Words()[1]->IsDigitMix());
}

} // namespace
} // namespace Kestrel

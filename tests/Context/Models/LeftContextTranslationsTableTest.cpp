/*
 * Teaches a table of letter shapes from one written word and asks whether another word contradicts
 * it. Both words pass through CollectReadings, whose first reading is used, so a notation must
 * give at least one reading of the chosen model class.
 */
#include "Context/Models/LeftContextTranslationsTable.h"

#include "ModelReadings.h"

#include <gmock/gmock.h>

namespace Kestrel {
namespace {

TEST(LeftContextTranslationsTable, AnotherShapeOfALearntLetterIsContradicted)
{
    CContextStage stage("English");
    const auto isContradicted = [&](std::string_view learnt, std::string_view asked) {
        // A new table for each question, so nothing learnt in one check affects another.
        CLeftContextTranslationsTable table;
        const CWrittenLine first(stage, learnt);
        table.Learn(CollectReadings(first, ModelClass::Word).front());
        const CWrittenLine second(stage, asked);
        return table.IsContradicted(0, CollectReadings(second, ModelClass::Word).front(), u'a');
    };
    EXPECT_TRUE(isContradicted("[a:40]nd", "[a1]nd"));
    EXPECT_FALSE(isContradicted("[a:40]nd", "and"));
    // Outside a dictionary word it takes a better letter to learn from.
    EXPECT_FALSE(isContradicted("[a:40]ndk", "[a1]nd"));
    // At 50 the a is good enough to be learnt from, though andk is no dictionary word; at 40 it
    // was not.
    EXPECT_TRUE(isContradicted("[a:50]ndk", "[a1]nd"));
}

TEST(LeftContextTranslationsTable, ClearlyCrossedZerosMayFollowPlainOnes)
{
    CContextStage stage("English");
    CLeftContextTranslationsTable table;
    const CWrittenLine text(stage, "2[O]");
    table.Learn(CollectReadings(text, ModelClass::Number).front());
    const auto isContradicted = [&](std::string_view asked) {
        const CWrittenLine code(stage, asked);
        return table.IsContradicted(1, CollectReadings(code, ModelClass::Number).front(), u'0');
    };
    EXPECT_FALSE(isContradicted("2[01]"));
    // This may be a blotted 8.
    EXPECT_TRUE(isContradicted("2[01:50]"));
}

} // namespace
} // namespace Kestrel

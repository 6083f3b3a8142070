/*
 * Tests the word search against dictionaries small enough to follow by hand: a host dictionary
 * that knows a single word, word lists written to a temporary folder, and those a language name
 * brings along. The dictionaries are put into the text language before the stage is built from it.
 * A written line is then read as a whole, or its word readings are collected and the front one is
 * checked. The tests of the request processor walk a dictionary directly, without a line.
 */
#include "Context/Dictionaries/Speller.h"

#include "Context/Dictionaries/DictionaryRequestProcessor.h"
#include "Context/Dictionaries/ExternalDictionaryMachine.h"
#include "Lines/Graph/ImageSplitter.h"
#include "ModelReadings.h"
#include "Support/TemporaryFolder.h"

#include <Kestrel/ExternalDictionary.h>

#include <gmock/gmock.h>

#include <fstream>

namespace Kestrel {
namespace {

// Knows one word, and gives a malformed answer besides.
class COneWord : public IExternalDictionary {
public:
    explicit COneWord(bool correctsAnything = false) : correctsAnything_(correctsAnything) {}

    std::vector<CWord> Check(FuzzyWord word) override
    {
        // The length is compared first because AcceptsPrefix is also true for a mere beginning
        // such as "khb". The first answer has twelve characters for six letters asked; the search
        // has to get past it to the second.
        if (word.size() == Text.size() && (correctsAnything_ || AcceptsPrefix(word)))
            return { { u"far too long" }, { std::u16string(Text), 95 } };
        return {};
    }
    bool KnowsPrefixes() const override { return true; }
    bool AcceptsPrefix(FuzzyWord prefix) override
    {
        // Each element of the prefix is a set of alternatives for one letter, so "Kk", "h" matches
        // the beginning "kh". The size must be tested first: std::equal is bounded by the prefix
        // alone and would run past the end of Text. An empty prefix is accepted.
        return prefix.size() <= Text.size()
               && std::equal(prefix.begin(), prefix.end(), Text.begin(),
                             [](std::u16string_view letter, char16_t c) { return letter.find(c) != letter.npos; });
    }

private:
    static constexpr std::u16string_view Text = u"khbadr";

    // Loosens Check alone: six letters are answered with the word whatever they are, while
    // AcceptsPrefix stays strict.
    bool correctsAnything_;
};

TEST(Speller, AStateOfTheHostDictionaryDescribesTheLettersRead)
{
    const Machines::MachinePtr machine = CreateExternalDictionaryMachine(std::make_shared<COneWord>());
    const Machines::CStateSet states =
        Machines::CStateSet(machine->CreateInitialState({})).Advance(u"Kk", {}).Advance(u"h", {});
    // The numbers are character codes, one pair of parentheses for each step: 75 and 107 are K and
    // k, 104 is h.
    EXPECT_EQ((*states.begin())->Dump(), "\tCExternalDictionaryMachineState\r\n\t(75107)(104)\r\n");
}

TEST(Speller, HostDictionaryGuidesTheSearchAndWeighsTheWord)
{
    CTextLanguage text = CTextLanguage::FromNames("English");
    text.languages[0].dictionaries = {
        { .type = DictionaryType::External, .weight = 80, .external = std::make_shared<COneWord>() }
    };
    text.languages[0].dictionaryWordsOnly = true;
    CContextStage stage(text);
    // Hundreds of paths are better than the right one.
    const std::string rivals = "[e:55 n:55 m:55 ";
    // Four cells with four alternatives each make 256 paths. The right letter is the worst of its
    // cell every time, so the other 255 are better, and the search gets there by dropping
    // beginnings the dictionary refuses.
    const CWrittenLine line(stage, rivals + "k:45]" + rivals + "h:45]" + rivals + "b:45]" + rivals + "a:45]dr,");
    const CVariantList readings = CollectReadings(line, ModelClass::Word);
    ASSERT_FALSE(readings.empty());
    EXPECT_EQ(readings.front().Text(), u"khbadr,");
    // The 95 of the answer is scaled by the weight 80 of the dictionary: 95 * 80 / 100 = 76.
    EXPECT_EQ(readings.front().lengthWeightPercent, 76);
}

TEST(Speller, HostDictionaryMayCorrectALetter)
{
    CTextLanguage text = CTextLanguage::FromNames("English");
    text.languages[0].dictionaries = { { .type = DictionaryType::External,
                                         .external = std::make_shared<COneWord>(true) } };
    CContextStage stage(text);
    // The g stands where the word has a d, so "khbag" is no accepted prefix; the correction comes
    // from Check, which is asked about all six letters.
    EXPECT_EQ(stage.Read("khbagr"), "khbadr");
}

TEST(Speller, FewSingleLettersAreWords)
{
    const std::tuple<const char*, const char*, bool> cases[] = {
        { "English", "a", true }, { "English", "I", true }, { "English", "k", false }, { "Spanish", "ó", true }
    };
    for (const auto& [language, letter, isWord] : cases) {
        CContextStage stage(language);
        const CWrittenLine line(stage, letter);
        EXPECT_EQ(std::ranges::any_of(CollectReadings(line, ModelClass::Word), &CContextVariant::IsDictionaryWord),
                  isWord)
            << letter;
    }
}

TEST(Speller, CompoundCountsAsItsShortestPart)
{
    CContextStage stage("English");
    // "garden" is broken over two lines and joined to "hat" by a hyphen that belongs to the
    // compound.
    const CWrittenLine line(stage, "gar-\nden-hat");
    const CContextVariant word = CollectReadings(line, ModelClass::Word).front();
    EXPECT_TRUE(word.IsDictionaryWord() && word.Has(ReadingFlag::CompoundWord));
    // The hyphen of the line break turns into a soft one followed by a line separator, while the
    // other stays as written.
    EXPECT_EQ(word.Text(), u"gar\u00AD\u2028den-hat");
    // The parts have six and three letters, and "hat" sets the count.
    EXPECT_EQ(word.builtLetterCount, 3);
}

// Hebrew with a dictionary of these words only.
CTextLanguage ListedHebrew(const CTemporaryFolder& folder, std::string_view words)
{
    // The stream is a temporary that closes at the end of this statement, so the list is complete
    // on disk before a dictionary is made from it.
    std::ofstream(folder / "words.txt") << words;
    CTextLanguage language = CTextLanguage::FromNames("Hebrew");
    language.languages[0].dictionaries = { CDictionaryDescription::User(folder / "words.txt") };
    return language;
}

TEST(Speller, TheJointOfAHebrewCompoundIsWhereItIsPrinted)
{
    const CTemporaryFolder folder;
    CContextStage stage(ListedHebrew(folder, "שלום\nילד\n"));
    // The notation runs from left to right as printed, so both words are spelt backwards and the
    // second word of the compound comes first.
    const CWrittenLine line(stage, "דלי-םולש");
    // Cut 3 lies behind the three cells of the left word, between it and the hyphen.
    line.Graph().Cuts()[3]->space.isPossible = true;
    EXPECT_TRUE(CollectReadings(line, ModelClass::Word).front().Has(ReadingFlag::SplitAtSpace));
}

TEST(Speller, ALineBreakIsNoWordWhereTheSoftHyphenIsPunctuation)
{
    CTextLanguage hebrew = CTextLanguage::FromNames("Hebrew");
    hebrew.languages.front().leadingPunctuation += Unicode::CarrySymbol;
    EXPECT_EQ(CContextStage(hebrew).Read("\n-"), "-");
}

TEST(Speller, AHebrewAbbreviationOwnsTheFullStopOnItsLeft)
{
    const CTemporaryFolder folder;
    CContextStage stage(ListedHebrew(folder, "פרופ.\n"));
    // Both signs are at the left end of the print. The listed word includes its full stop, so just
    // the exclamation mark is left over as punctuation.
    const CWrittenLine line(stage, "!.פורפ");
    const CContextVariant word = CollectReadings(line, ModelClass::Word).front();
    EXPECT_TRUE(word.Has(ReadingFlag::Abbreviation));
    EXPECT_FALSE(word.Has(ReadingFlag::BadLeadingPunctuation));
}

TEST(DictionaryRequestProcessor, FindsTheWordsThatATextStartsWith)
{
    const Morphology::CCacheDictionary cache;
    const CBaseLanguage english(CRecognitionLanguage::FromName("English"));
    const std::u16string_view text[] = { u"t", u"bh", u"e", u"m", u"e", u"q" };
    // With h taken from "bh", the beginnings are "the", "them" and "theme"; the q rules out all
    // six letters.
    EXPECT_THAT(CDictionaryRequestProcessor::ForLanguage(english, cache, false)->FindPrefixLengths(text),
                testing::AllOf(testing::IsSupersetOf({ 3, 4, 5 }), testing::Not(testing::Contains(6))));

    // A word of two languages has no dictionary that could be read letter by letter.
    const CBaseLanguage german(CRecognitionLanguage::FromName("German"));
    const auto pair = CDictionaryRequestProcessor::ForLanguagePair(english, german, cache, false);
    EXPECT_THAT(pair->FindPrefixLengths(text), testing::IsEmpty());
    EXPECT_EQ(pair->CreateMachine(), nullptr);
}

TEST(DictionaryRequestProcessor, HebrewWordsAreWalkedAsTheyArePrinted)
{
    const Morphology::CCacheDictionary cache;
    const CBaseLanguage hebrew(CRecognitionLanguage::FromName("Hebrew"));
    const Machines::MachinePtr words = CDictionaryRequestProcessor::ForLanguage(hebrew, cache, false)->CreateMachine();
    ASSERT_NE(words, nullptr);
    const auto accepts = [&](std::u16string_view text) {
        Machines::CStateSet states(words->CreateInitialState({}));
        for (const char16_t letter : text)
            states = states.Advance({ &letter, 1 }, Machines::Position::Normal);
        return states.IsFinal();
    };
    // The accepted text begins with the final mem, the last letter of the word but the leftmost in
    // print. The refused one is the same word in reading order.
    EXPECT_TRUE(accepts(u"םולש"));
    EXPECT_FALSE(accepts(u"שלום"));
}

TEST(Speller, LearntWordWinsLater)
{
    const struct {
        const char *language, *word, *doubtful, *before, *after;
    } cases[] = {
        { "English", "Zarbant", "the zar[h:55 b:50]ant", "the zarhant", "the zarbant" },
        { "Hebrew", "טנברז", "טנ[כ:55 ב:50]רז", "טנכרז", "טנברז" },
    };
    for (const auto& test : cases) {
        CContextStage stage(test.language);
        // This read has to come before the learning: it shows that h at 55 wins over b at 50 as
        // long as the word is unknown.
        EXPECT_EQ(stage.Read(test.doubtful), test.before);
        CWrittenLine line(stage, test.word);
        line.Read();
        LearnRecognizedWord(line.Words().front()->Best());
        EXPECT_EQ(stage.Read(test.doubtful), test.after);
    }
}

} // namespace
} // namespace Kestrel

/*
 * Tests word lists compiled into dictionaries and the two ways of asking them: a search that
 * returns answers with text, weight and joints, and a machine that advances cell by cell and only
 * says whether a word may end there. Words come in a notation where one position can offer several
 * letters, which ParseFuzzy splits for both ways. Hand-made lists pin down case, compounds and
 * damage, random ones are compared with brute force, and the last tests turn to the engine's
 * settings and the installed dictionaries.
 */
#include "Platform/Languages/Unicode.h"
#include "Platform/Morphology/DictionaryMachine.h"
#include "Platform/Morphology/Engine.h"
#include "Platform/Morphology/WordSearch.h"
#include "Platform/Vsk/Strings.h"
#include "Support/Failures.h"
#include "Support/ScopedSetting.h"
#include "Support/TemporaryFolder.h"

#include <Kestrel/Utf8.h>

#include <fstream>
#include <map>
#include <random>
#include <set>

namespace Morphology {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

std::shared_ptr<const CDictionary> Compile(std::string_view list, std::string_view language = "English")
{
    return std::make_shared<const CDictionary>(CompileDictionary(list, Languages::GetId(language), "list"), "list");
}

// "[Oo]f": brackets hold the alternatives of one position.
std::vector<std::u16string_view> ParseFuzzy(std::u16string_view text)
{
    // The views point into text, so the string must outlive the result. For [Oo]f the bracket at 0
    // closes at 3, which yields the two letters between, and the loop goes on at 4 with f. Each
    // opening bracket needs its closing one.
    std::vector<std::u16string_view> word;
    for (size_t i = 0; i < text.size(); ++i) {
        const size_t end = text[i] == u'[' ? text.find(u']', i) : i;
        word.push_back(end == i ? text.substr(i, 1) : text.substr(i + 1, end - i - 1));
        i = end;
    }
    return word;
}

std::vector<CAnswer> Find(const CDictionary& dictionary, std::u16string_view word, CRequest request = {})
{
    // request was taken by value so that it can point at this local array, which lasts until
    // FindWords returns.
    const CDictionary* const dictionaries[] = { &dictionary };
    request.dictionaries = dictionaries;
    return FindWords(request, ParseFuzzy(word));
}

std::set<std::u16string> Texts(const std::vector<CAnswer>& answers)
{
    std::set<std::u16string> texts;
    for (const CAnswer& answer : answers)
        texts.insert(answer.text);
    return texts;
}

bool MachineAccepts(const Machines::MachinePtr& machine, std::u16string_view word)
{
    Machines::CStateSet states(machine->CreateInitialState({}));
    for (const std::u16string_view alternatives : ParseFuzzy(word))
        states = states.Advance(alternatives, Machines::Position::Normal);
    return states.IsFinal();
}

TEST(Dictionary, SearchAndMachineKnowTheFormsOfAWord)
{
    const auto dictionary = Compile("the\nLondon\nMcCoy\nNATO\nl'\nwell\npre-\n");
    const auto machine = CreateMachine(dictionary);
    // A word listed in small letters may be capitalised or wholly in capitals, but listed capitals
    // may not be lowered, so london and Nato fail. In the bracketed word only the soft hyphen
    // leads to an entry: it is passed over inside well, while a hyphen would need we and ll as
    // words.
    for (const char16_t* word : { u"the", u"The", u"THE", u"LONDON", u"McCoy", u"MCCOY", u"NATO", u"L'London",
                                  u"well-the", u"pre-London", u"we[-\u00AD]ll", u"well—The" }) {
        EXPECT_EQ(Find(*dictionary, word).size(), 1u) << Vsk::ToUtf8(word);
        EXPECT_TRUE(MachineAccepts(machine, word)) << Vsk::ToUtf8(word);
    }
    for (const char16_t* word :
         { u"", u"th", u"tHe", u"THe", u"london", u"Mccoy", u"Nato", u"well-", u"-well", u"wellthe", u"\u00AD" }) {
        EXPECT_THAT(Find(*dictionary, word), IsEmpty()) << Vsk::ToUtf8(word);
        EXPECT_FALSE(MachineAccepts(machine, word)) << Vsk::ToUtf8(word);
    }
}

TEST(Dictionary, TheMachineTakesAnyLetterForAnUnreadCell)
{
    const auto machine = CreateMachine(Compile("year\nERA\nold\nl'\nжизнь\n東京\n"));
    for (const char16_t* word : { u"y\uFFFDar", u"\uFFFDear", u"\uFFFD\uFFFDd", u"\uFFFD\uFFFD\uFFFD\uFFFD",
                                  u"\uFFFD'old", u"\uFFFD\uFFFDзнь", u"\uFFFD京", u"Y\uFFFDAR" })
        EXPECT_TRUE(MachineAccepts(machine, word)) << Vsk::ToUtf8(word);
    // An unread cell is a single letter: it does not stand for the apostrophe in l'old, nor does
    // it excuse mixed case around it.
    for (const char16_t* word : { u"\uFFFDld\uFFFD", u"\uFFFD", u"o\uFFFDar", u"l\uFFFDold", u"Y\uFFFDaR" })
        EXPECT_FALSE(MachineAccepts(machine, word)) << Vsk::ToUtf8(word);
}

// With so many words that it remembers where its steps led to.
TEST(Dictionary, TheMachineAcceptsWhatBruteForceDoes)
{
    std::mt19937 random(5);
    const auto pick = [&](std::u16string_view letters) { return letters[random() % letters.size()]; };
    std::vector<std::u16string> words(500);
    std::string list;
    for (std::u16string& word : words) {
        // Words and texts both have 3 to 6 letters. The texts draw from nine characters, three of
        // them the unread mark, so about a third of their cells are open.
        word.resize(random() % 4 + 3);
        std::ranges::generate(word, [&] { return pick(u"abcdefghijk"); });
        list += Vsk::ToUtf8(word) + '\n';
    }
    const auto machine = CreateMachine(Compile(list));
    for (int round = 0; round < 2000; ++round) {
        std::u16string text(random() % 4 + 3, 0);
        std::ranges::generate(text, [&] { return pick(u"\uFFFD\uFFFD\uFFFDabcdef"); });
        const bool isListed = std::ranges::any_of(words, [&](const std::u16string& word) {
            return std::ranges::equal(word, text, [](char16_t a, char16_t b) { return a == b || b == u'\uFFFD'; });
        });
        ASSERT_EQ(MachineAccepts(machine, text), isListed) << Vsk::ToUtf8(text);
    }
}

TEST(Dictionary, AnswersSayHowTheWordWasFound)
{
    const auto dictionary = Compile("etc.\t90\n-ish\nyear\t80\nyear\t50\nold\n");
    // etc is listed only with its full stop and ish only behind a hyphen; the kind of match tells
    // the caller what belongs around the word.
    EXPECT_EQ(Find(*dictionary, u"etc").at(0).kind, MatchKind::BeforeFullStop);
    EXPECT_EQ(Find(*dictionary, u"ish").at(0).kind, MatchKind::AfterHyphen);
    EXPECT_EQ(Find(*dictionary, u"year").at(0).weight, 80);

    // Numbers join a compound only on request, and even then not with numbers alone.
    EXPECT_THAT(Find(*dictionary, u"20-year-old"), IsEmpty());
    EXPECT_THAT(Find(*dictionary, u"20-30", { .allowsNumbersInCompounds = true }), IsEmpty());
    const CAnswer compound = Find(*dictionary, u"2[O0]-year-old", { .allowsNumbersInCompounds = true }).at(0);
    EXPECT_EQ(compound.text, u"20-year-old");
    // Joints give position and length: 20 fills 0 and 1, so the first hyphen stands at 2, and year
    // fills 3 to 6, so the second stands at 7.
    EXPECT_THAT(compound.joints, ElementsAre(CJoint{ 2, 1 }, CJoint{ 7, 1 }));
    EXPECT_LT(compound.weight, 80);

    // Unlike the machine, the word search takes the mark for an open letter only when isSearch is
    // set.
    EXPECT_THAT(Find(*dictionary, u"y\uFFFDar"), IsEmpty());
    EXPECT_THAT(Texts(Find(*dictionary, u"y\uFFFDar", { .isSearch = true })), ElementsAre(u"year"));
}

TEST(Dictionary, GermanWordsJoinWithoutAMark)
{
    const auto dictionary = Compile("Arbeit\nZeit\nan\n", "German");
    const CAnswer answer = Find(*dictionary, u"Arbeitszeit").at(0);
    EXPECT_TRUE(answer.isIrregular);
    // Arbeits has 7 letters with its linking s, and with no mark between the parts the joint has
    // length 0.
    EXPECT_THAT(answer.joints, ElementsAre(CJoint{ 7, 0 }));
    // The capital of Zeit may not stay inside the compound, and the listed an joins on neither
    // side.
    for (const char16_t* word : { u"ArbeitZeit", u"Arbeitan", u"anzeit" })
        EXPECT_THAT(Find(*dictionary, word), IsEmpty()) << Vsk::ToUtf8(word);
}

TEST(Dictionary, SearchFindsWhatBruteForceDoes)
{
    std::mt19937 random(3);
    const std::u16string letters = u"abяя語";
    std::set<std::u16string> words;
    std::string list;
    while (words.size() < 150) {
        std::u16string word(random() % 5 + 1, 0);
        std::ranges::generate(word, [&] { return letters[random() % letters.size()]; });
        list += Vsk::ToUtf8(*words.insert(word).first) + '\n';
    }
    const auto dictionary = Compile(list);
    for (int round = 0; round < 500; ++round) {
        std::u16string fuzzy;
        // Each position offers two neighbouring letters, or one when the draw falls on the last.
        for (int length = random() % 5 + 1; length > 0; --length)
            fuzzy += u'[' + letters.substr(random() % letters.size(), 2) + u']';
        std::set<std::u16string> expected = words;
        std::erase_if(expected, [&](const std::u16string& word) {
            return !std::ranges::equal(word, ParseFuzzy(fuzzy), [](char16_t letter, std::u16string_view offered) {
                return offered.find(letter) != offered.npos;
            });
        });
        ASSERT_EQ(Texts(Find(*dictionary, fuzzy)), expected);
    }
}

TEST(Dictionary, TurnedRoundItHoldsTheWordsAsTheyArePrinted)
{
    std::map<std::u16string, int> words;
    CDictionary(TurnRound(*Compile("שלום\t60\nחיוך😀", "Hebrew")), "list")
        .ForEachWord([&](std::u16string_view word, int weight) { words.emplace(word, weight); });
    // The emoji takes two code units, which must keep their order while the letters around them
    // are reversed. A line without a weight counts as FullWeight.
    EXPECT_THAT(words, ElementsAre(std::pair(u"םולש", 60), std::pair(u"😀ךויח", FullWeight)));
}

TEST(Dictionary, CachedWordsAreForgottenByKind)
{
    const auto dictionary = Compile("the");
    CCacheDictionary cache;
    cache.AddWord(u"zorp", LearnedWords, Languages::GetId("EnglishUnitedKingdom"));
    cache.AddWord(u"zorb", UserWords, Languages::GetId("English"));
    cache.AddWord(u"zord", UserWords, Languages::GetId("German"));
    // The word learned in British English serves an English dictionary, the German one does not.
    // The cached words are in small letters and still answer to the capital.
    EXPECT_THAT(Texts(Find(*dictionary, u"Zor[pbd]", { .cache = &cache })), ElementsAre(u"Zorb", u"Zorp"));
    cache.Clear(LearnedWords);
    EXPECT_THAT(Texts(Find(*dictionary, u"Zor[pbd]", { .cache = &cache })), ElementsAre(u"Zorb"));
}

TEST(Dictionary, DamageIsAnError)
{
    EXPECT_THAT([] { Compile("caf\xE9"); }, Kestrel::FailsWith(ERR_BAD_WORD_LIST));
    const std::vector<uint8_t> bytes = CompileDictionary("one\ntwo", 0, "list");
    // Each seventh byte has one bit flipped, and the data is also cut at that length, beginning
    // with nothing at all. Both must throw on opening, before a word is looked up.
    for (size_t i = 0; i < bytes.size(); i += 7) {
        std::vector<uint8_t> changed = bytes;
        changed[i] ^= 0x10;
        EXPECT_THROW(CDictionary(changed, "changed"), Vsk::CCheckException) << i;
        EXPECT_THROW(CDictionary({ bytes.begin(), bytes.begin() + i }, "cut"), Vsk::CCheckException) << i;
    }
}

TEST(MorphologyEngine, OnlyInstalledDictionariesAreOffered)
{
    const auto english = Languages::GetId("EnglishCanadian");
    const auto finnish = Languages::GetId("Finnish");
    EXPECT_EQ(OpenStandardDictionary(english), OpenStandardDictionary(Languages::GetId("English")));
    std::vector<Kestrel::CDictionaryDescription> asked(1);
    asked[0].languageId = finnish;
    const Kestrel::CTemporaryFolder folder;
    std::ofstream(folder / "words.txt") << "find";
    for (const std::string_view engine : { "Auto", "Old", "New", "new" }) {
        const Kestrel::CScopedSetting setting("MorphologyEngine", engine);
        // The setting is read with its case: New offers the dictionary and new does not. The
        // language passed in decides, since the description asked for names Finnish in both calls.
        EXPECT_EQ(GetDictionaryDescriptions(english, asked).size(), engine == "New" ? 1u : 0u);
        EXPECT_THAT(GetDictionaryDescriptions(finnish, asked), IsEmpty());
        EXPECT_NO_THROW(OpenUserDictionary(folder / "words.txt"));
    }
    const Kestrel::CScopedSetting setting("MorphologyEngine", "auto");
    EXPECT_THAT([] { CreateCacheDictionary(); }, Kestrel::FailsWith(Vsk::ERR_BAD_SETTING_VALUE));
}

TEST(MorphologyEngine, TellsWhatItHasForALanguage)
{
    const auto english = Languages::GetId("EnglishCanadian");
    EXPECT_THAT(GetMorphologyLanguages(), testing::Contains(english));
    EXPECT_THAT(GetMorphologyLanguages(SupportLevel::Names), testing::Contains(english));
    EXPECT_THAT(GetMorphologyLanguages(), testing::Not(testing::Contains(Languages::GetId("Bashkir"))));
    EXPECT_EQ(CMorphologyDictionaryDescription({ .languageId = english }, u"Notes").name,
              u"Notes/Standard/English Canadian");
}

struct StandardCase {
    std::string language;
    std::u16string_view words;
    std::u16string_view misreadings;
};

TEST(StandardDictionaries, HoldTheirListsAndNoMisreadings)
{
    // The misreadings include slips between look-alike shapes, such as rn for m in rnay; a
    // dictionary that held them would confirm the error.
    const StandardCase cases[] = {
        { "English", u"colour color naive don't I cm lbs", u"tbe rnay wbich aud tlie arid1 modem0 london" },
        { "German", u"Straße STRASSE Hauses Fußballwetter dass daß Uebung", u"nnd uicht dcr Strabe" },
        { "French", u"l'homme qu'il cœur Etat à", u"dcs ponr rnais l'hornme" },
        { "Spanish", u"niños hablábamos", u"qne cornpra nifios" },
        { "Russian", u"ещё еще книгами Москве кг", u"чго бьло кннга" },
    };
    for (const StandardCase& test : cases) {
        const auto dictionary = OpenStandardDictionary(Languages::GetId(test.language));
        for (const std::u16string_view word : Vsk::Split(test.words))
            EXPECT_FALSE(Find(*dictionary, word).empty()) << Vsk::ToUtf8(word);
        for (const std::u16string_view word : Vsk::Split(test.misreadings))
            EXPECT_THAT(Find(*dictionary, word), IsEmpty()) << Vsk::ToUtf8(word);

        std::ifstream list(KESTREL_WORD_LISTS "/" + test.language + ".words");
        // A list that cannot be opened leaves the count at 0, which fails the minimum below.
        int count = 0;
        // ASSERT ends the test at the first word not found, which spares a flood of messages from
        // a long list. A line without a tab is taken whole, because find then returns npos and
        // substr runs to the end.
        for (std::string line; std::getline(list, line); ++count)
            ASSERT_FALSE(Find(*dictionary, Vsk::FromUtf8(line.substr(0, line.find('\t')))).empty()) << line;
        EXPECT_GT(count, 100'000) << test.language;
    }
}

} // namespace
} // namespace Morphology

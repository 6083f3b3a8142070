/*
 * Builds texts from groups of equal words and checks which languages are concluded from them and
 * how firmly. A first test asks for the answer that the parameters alone allow, before there is
 * any text; the second weighs words marked as found in a dictionary against unknown ones.
 */
#include "Page/Languages/PageLanguageRecognizer.h"

#include <gmock/gmock.h>

namespace Kestrel {
namespace {

struct Words {
    int count;
    std::u16string text;
    // Of the dictionary that holds it; null for none.
    const char* language;
};

CBlockText TextOf(const std::vector<Words>& groups)
{
    CRecognizerTextLine line;
    for (const auto& [count, text, language] : groups) {
        CRecognizerTextWordVariant word{ .coreLength = static_cast<int>(text.size()) };
        for (const char16_t character : text)
            word.characters.push_back({ character });
        word.flags.Set(TextWordFlag::InDictionary, language != nullptr);
        word.language = language ? CRecognitionLanguage::FromName(language).id : 0;
        // Adds count copies of the word, each with this single variant, all in one line. The
        // dictionary flag and the language id are set together, so an unknown word has neither.
        line.words.insert(line.words.end(), count, { { word } });
    }
    return { { line } };
}

TEST(PageLanguageRecognizer, IsOnlyOfUseAmongManyLanguagesWithoutIdeographs)
{
    // Two candidates are settled at once and three leave the matter open, unless Japanese is among
    // them.
    const std::pair<const char*, DetectionStatus> cases[] = {
        { "English,German", DetectionStatus::Confident },
        { "English,German,French", DetectionStatus::Undecided },
        { "English,German,Japanese", DetectionStatus::Confident },
    };
    for (const auto& [languages, status] : cases) {
        const CRecognizerParams params{ .textLanguage = CTextLanguage::FromNames(languages),
                                        .flags = ParamsFlag::DetectLanguages };
        EXPECT_EQ(CPageLanguageRecognizer::GetBlockLanguages(params).status, status) << languages;
    }
}

TEST(PageLanguageRecognizer, WeighsTheWordsOfEachLanguage)
{
    using enum DetectionStatus;
    // A single French word among twenty English ones does not add French, but a single "für" does
    // add German. The share of known words does not decide alone: 6 of 15 give a doubtful result,
    // while 4 of 9 give none and 5 of 9 are reported as few words.
    const struct {
        std::vector<Words> words;
        std::vector<const char*> languages;
        DetectionStatus status;
    } cases[] = {
        { { { 20, u"house", "English" }, { 1, u"chat", "French" } }, { "English" }, Confident },
        { { { 20, u"house", "English" }, { 1, u"für", "German" } }, { "English", "German" }, Confident },
        { { { 6, u"house", "English" }, { 9, u"xxxx", nullptr } }, { "English" }, Doubtful },
        { { { 5, u"maison", "French" }, { 4, u"xxxx", nullptr } }, { "French" }, FewWords },
        { { { 4, u"maison", "French" }, { 5, u"xxxx", nullptr } }, {}, Undecided },
        { { { 30, u"xxxx", nullptr } }, {}, Undecided },
    };
    const CTextLanguages candidates(CTextLanguage::FromNames("English,German,French"));
    for (const auto& [words, languages, status] : cases) {
        CLanguageIdSet expected;
        for (const char* name : languages)
            expected.Add(CRecognitionLanguage::FromName(name).id);
        EXPECT_THAT(CPageLanguageRecognizer(candidates).Evaluate(TextOf(words)),
                    testing::FieldsAre(expected, status, testing::_));
    }
}

} // namespace
} // namespace Kestrel

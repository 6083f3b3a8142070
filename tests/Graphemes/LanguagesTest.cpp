/*
 * Checks the language tools that recognition relies on: sets of languages and their text form,
 * alphabets and case rules, the split of letters into vowels, consonants and signs, and the
 * building of Korean syllables. The Korean tests go both ways, taking syllables apart and joining
 * pieces, first as characters and then as graphemes.
 */
#include "Graphemes/Cjk/KoreanMergeTable.h"
#include "Graphemes/Cjk/KoreanSyllables.h"
#include "Graphemes/Languages/CharacterTools.h"
#include "Graphemes/Languages/LanguageIdSet.h"

#include <Kestrel/Errors.h>

#include <gmock/gmock.h>

namespace Kestrel {
namespace {

using Unicode::SymbolPosition;

TEST(LanguageIdSet, GroupsHoldEveryVariant)
{
    // The @ sign asks for the whole group, here seven languages, while the plain name gives one.
    // Group names are read in any case and written in capitals.
    EXPECT_EQ("@English"_languages.GetCount(), 7);
    EXPECT_EQ("English"_languages.ToString(), u"English");
    EXPECT_EQ("@aLL"_languages.ToString(), u"@ALL");
    CLanguageIdSet set;
    // Parsing stops at the first unknown name and keeps what came before it, so French is not
    // added. The constructor throws on such text instead.
    EXPECT_FALSE(set.Parse("German @Klingon French"));
    EXPECT_EQ(set.ToString(), u"German");
    EXPECT_THROW(CLanguageIdSet("German Klingon"), Vsk::CInternalError);
}

TEST(Languages, AlphabetsAndCaseFollowTheLanguage)
{
    EXPECT_EQ(Languages::GetAlphabet("English"_language), BasicLatinLetters());
    EXPECT_EQ(Languages::GetAlphabet("German"_language) - BasicLatinLetters(), Vsk::CUnicodeSet(u"äöüßÄÖÜ"));
    // Thirty-three letters, each in two cases.
    EXPECT_EQ(Languages::GetAlphabet("Russian"_language).Count(), 66);
    // The language changes the answer: the Turkish capital of i keeps its dot.
    EXPECT_EQ(GetOtherCaseForms(u'i', "Turkish"_language, SymbolPosition::Inner), u"İ");
    // The position says that the text is a whole word, so its last sigma takes the final form and
    // the first does not.
    EXPECT_EQ(Unicode::MakeLower(u"ΣΟΦΟΣ", "Greek"_language, SymbolPosition::Single), u"σοφος");
    // One letter may turn into two, which is why the result is a string.
    EXPECT_EQ(Unicode::ConvertLetter(u'ß', "German"_language, Unicode::Conversion::ToUpper, SymbolPosition::Last),
              u"SS");
    EXPECT_EQ(
        Unicode::ConvertLetter(u'ё', "Russian"_language, Unicode::Conversion::DropOptionalMarks, SymbolPosition::Last),
        u"е");
}

TEST(CharacterTools, EveryEuropeanLetterIsAVowelAConsonantOrASign)
{
    for (const Languages::LanguageId language : { "English"_language, "German"_language, "Russian"_language }) {
        const Vsk::CUnicodeSet letters = Languages::GetAlphabet(language);
        // The first check finds letters in no group, the second those that are both vowel and
        // consonant.
        EXPECT_TRUE((letters - VowelLetters() - ConsonantLetters() - NeutralLetters()).IsEmpty());
        EXPECT_TRUE((letters & VowelLetters() & ConsonantLetters()).IsEmpty());
    }
}

TEST(Korean, EverySyllableComposesFromItsJamo)
{
    // Runs through all 11172 syllables and stops at the first failure, so that one mistake does
    // not print thousands of lines.
    for (char16_t syllable = u'가'; syllable <= u'힣'; ++syllable)
        ASSERT_EQ(ComposeHangulSyllables(DecomposeHangulSyllable(syllable)), std::u16string(1, syllable));
    // A consonant before a vowel opens the next syllable instead of closing the last one, so of
    // the two ㄴ one closes 간 and the other begins 나. A vowel or consonant left without a partner
    // stays as it is.
    EXPECT_EQ(ComposeHangulSyllables(u"ㅏㄱㅏㄴㄴㅏㄷㅏㄹㄷ"), u"ㅏ간나달ㄷ");
}

TEST(Korean, PiecesAndWholes)
{
    EXPECT_EQ(GetSyllableParts(u'곡', true), u"ㄱ고");
    EXPECT_EQ(GetSyllableParts(u'게', false), u"ㄱ거");
    // This syllable has no closing consonant, so the answer is empty.
    EXPECT_EQ(GetSyllableParts(u'가', true), u"");

    const auto grid = [](char16_t character) { return FirstCharacterGrid + character; };
    EXPECT_EQ(MergeKoreanGraphemes(grid(u'가'), grid(u'\u1100'), true), grid(u'각'));
    // The same two pieces join with the flag set and give no grapheme without it.
    EXPECT_EQ(MergeKoreanGraphemes(grid(u'가'), grid(u'\u1100'), false), NoGrid);
    // An upright stroke read as the letter l serves as part of a vowel here, turning 거 into 게.
    EXPECT_EQ(KoreanMergeTable::MergePieces(grid(u'거'), "l"_grid, false)->merged.grid, grid(u'게'));
    EXPECT_THAT(KoreanMergeTable::MergePieces("D"_grid, "|"_grid, false)->merged,
                testing::FieldsAre(grid(u'이'), -1, -15));
}

} // namespace
} // namespace Kestrel

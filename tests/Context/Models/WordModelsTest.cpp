/*
 * Shows single word models one short word at a time and checks what they read, refuse and trust. A
 * model refuses by leaving no reading, which ExpectVerdicts sees as an empty description; other
 * tests look into the front reading or compare the trust held in lengthWeightPercent. Options,
 * settings and script positions are set before the readings are collected. A few tests read a line
 * through the whole stage instead, where the models compete with each other.
 */
#include "ModelReadings.h"

#include "Context/Variants/ReadingLog.h"
#include "Lines/Graph/ImageSplitter.h"

#include <Kestrel/Settings.h>

#include <gmock/gmock.h>

namespace Kestrel {
namespace {

// Whether the model has any reading for each word.
void ExpectVerdicts(std::string_view languages, ModelClass modelClass, std::initializer_list<std::string> accepted,
                    std::initializer_list<std::string> refused)
{
    // One stage serves all the words of a call; the languages may be several names with commas
    // between them.
    CContextStage stage(languages);
    for (const std::string& word : accepted)
        EXPECT_NE(DescribeReadings(stage, modelClass, word), "") << word;
    for (const std::string& word : refused)
        EXPECT_EQ(DescribeReadings(stage, modelClass, word), "") << word;
}

TEST(WordModel, SplitsOffPunctuationAndGradesIt)
{
    CContextStage stage("English");
    const auto best = [&](std::string_view notation) {
        const CWrittenLine line(stage, notation);
        const CContextVariant reading = CollectReadings(line, ModelClass::Word).front();
        return std::tuple(reading.wordStart, reading.wordEnd, reading.IsDictionaryWord(),
                          reading.Has(ReadingFlag::BadLeadingPunctuation),
                          reading.Has(ReadingFlag::BadTrailingPunctuation));
    };
    EXPECT_EQ(best("(garden),"), std::tuple(1, 7, true, false, false));
    // The word covers the letters from 2 up to but not including 8. A doubled parenthesis and a
    // comma before a semicolon are both graded bad, yet the word between them is still found.
    EXPECT_EQ(best("((garden,;"), std::tuple(2, 8, true, true, true));
    EXPECT_EQ(best("garden......"), std::tuple(0, 6, true, false, false));
    // An unknown word is split from its full stop just the same.
    EXPECT_EQ(best("gardne."), std::tuple(0, 6, false, false, false));
}

TEST(WordModel, RefusesMisplacedSignsAndLineBreaks)
{
    // A break needs a hyphen before it, and "g-arden" is refused where "gar-den" passes.
    // Superscript digits may follow a word, but not with a comma in front of them.
    ExpectVerdicts("English", ModelClass::Word, { "well-known", "gar-\nden", "garden^12", "don't" },
                   { "well--known", "g-\narden", "gar\nden", "garden^,1", "ga(rden", "gar2den" });
}

TEST(WordModel, SticksFollowTheHabitsOfTheLanguage)
{
    const auto narrowed = [](std::string_view language, std::string_view notation) {
        CContextStage stage(language);
        stage.analyzer.SetOptions(ContextOption::NoDictionaries);
        const CWrittenLine line(stage, notation);
        CVariantList readings = CollectReadings(line, ModelClass::Word);
        std::erase_if(readings, [](const CContextVariant& reading) { return reading.IsSmallCaps(); });
        // Gives each stick both letters again, so that the step below has something to choose
        // from.
        for (CLetter& letter : readings.front().letters)
            letter.alternatives = letter.grapheme == "|"_grid ? u"Il" : letter.alternatives;
        // Works on the whole list in place, through the model of the front reading, so the list
        // must not be empty after the small capitals are gone.
        readings.front().model->ProcessDictionaryCandidates(readings);
        return DescribeLetters(readings.front());
    };
    EXPECT_EQ(narrowed("English", "|ate"), "late");
    EXPECT_EQ(narrowed("English", "|rta|"), "Irtal");
    EXPECT_EQ(narrowed("English", "|'||"), "I'l[Il]");
    EXPECT_EQ(narrowed("French", "|'|ta"), "l'Ita");
}

TEST(WordModel, DictionaryFillsInAnUnreadLetterOnlyOfALongWord)
{
    CContextStage stage("English");
    EXPECT_EQ(stage.Read("a gover[#:20]ment"), "a government");
    // With one letter of five unread the word is not filled in, unlike the one of ten above. What
    // is read instead is left open.
    EXPECT_NE(stage.Read("the ho[#:20]se"), "the house");
}

TEST(WordModel, TrigramsRestoreTheBarOfAnE)
{
    CContextStage stage("English");
    // The c has to be read as e for this. Just the end of the word is compared, which leaves the
    // readings of its beginning open.
    EXPECT_THAT(DescribeReadings(stage, ModelClass::Word, "Blundcrby"), testing::HasSubstr("nderby"));
}

TEST(WordModel, LesserReadingsAreSearchedWithoutTrigramsToo)
{
    CContextStage stage("English");
    stage.params.params.processingFlags = { ProcessingFlag::NoTrigrams, ProcessingFlag::NoItalicDetection };
    // The changed flags reach the analyzer through this call, after the stage has already been
    // built.
    stage.analyzer.SetRecognitionOptions(stage.params.params, BlockKind::Text);
    EXPECT_EQ(stage.Read("the gar[b:55 d:52]en"), "the garden");
}

TEST(ParWordModel, OneParenthesisStandsInsideTheWord)
{
    // Parentheses around the whole word are left to other models, and an opening one must have its
    // partner.
    ExpectVerdicts("English", ModelClass::ParWord, { "word(s)", "(re)read" }, { "(word)", "wo(rd", "w(o(rd)" });
}

TEST(WordModel, OcrAKeepsLettersAndDigitsApart)
{
    CContextStage stage("English");
    // In this type the l is not taken for a 1, though a number in ordinary type may hold such
    // shapes, as "|" and "O" in "1,250" below.
    EXPECT_EQ(DescribeReadings(stage, ModelClass::Number, "4l", TextType::OcrA), "");
    EXPECT_THAT(DescribeReadings(stage, ModelClass::Word, "I", TextType::OcrA), testing::StartsWith("I"));
}

TEST(NumberModel, ReadsDigitsWithTheirSeparatorsAndSigns)
{
    CContextStage stage("English");
    EXPECT_EQ(DescribeReadings(stage, ModelClass::Number, "($|,25O)"), "($‹1,250›)");
    // A number may be raised as a whole, "^12", but not in part, "4^2".
    ExpectVerdicts("English", ModelClass::Number, { "12:30", "4x4", "5.-6", "^12" }, { "5..6", "-.-", "4^2", "4a" });
}

TEST(PunctStringModel, ConfirmsKnownStringsOnly)
{
    const auto trust = [](std::string_view language, std::string_view notation) {
        CContextStage stage(language);
        const CWrittenLine line(stage, notation);
        return CollectReadings(line, ModelClass::PunctString).front().lengthWeightPercent;
    };
    EXPECT_EQ(trust("English", "(!)"), 100);
    EXPECT_EQ(trust("English", "?!"), 50);
    EXPECT_EQ(trust("English", "******"), 100);
    EXPECT_EQ(trust("English", ";"), 0);
    // A French semicolon has a blank before it, so one that stands alone earns some trust there
    // and none in English.
    EXPECT_EQ(trust("French", ";"), 30);
}

TEST(AffixedNumberModels, SuffixMustSuitTheNumber)
{
    // The ordinal has to agree with the last digits, 21st but not 22st. It may be raised, which a
    // unit may not, and "a.m." needs both its full stops.
    ExpectVerdicts("English", ModelClass::NumberPlusSuffix, { "21st", "21^st", "1-st", "5mm", "10a.m.", "64KB" },
                   { "22st", "10a.m", "5^mm", "st" });
    ExpectVerdicts("Russian", ModelClass::NumberPlusSuffix, { "2-го" }, { "2го" });
    ExpectVerdicts("Turkish", ModelClass::NumberPlusSuffix, { "1923'te" }, { "1923-te" });
    ExpectVerdicts("English", ModelClass::PrefixPlusNumber, { "US$12.50" }, { "US$", "SU$12" });
}

TEST(RomanNumberModel, ReadsNumeralsUpToThirtyNine)
{
    // The raised ending follows the value: XXI is 21 and takes "st", XXII is 22 and does not.
    ExpectVerdicts("English", ModelClass::RomanNumber, { "XXXIX", "VIII.", "XXI^st" }, { "IIII", "VX", "XXII^st" });
}

TEST(PhoneNumberModel, NeedsAPlusAnAreaCodeOrALabel)
{
    // The same seven digits pass behind a label and fail without one. The label must be
    // capitalised, and the area code in parentheses needs more than two digits.
    ExpectVerdicts("German", ModelClass::PhoneNumber, { "Tel.:123-4567", "(555)010-2345", "+49-301234" },
                   { "123-4567", "(55)010-2345", "+1-23", "tel.:123-4567" });
}

TEST(FormatModels, CitationsAndRules)
{
    ExpectVerdicts("English", ModelClass::JournalIndex, { "1998;12:345-350." },
                   { "3998;12:345-350", "1998;:345-3501" });
    // A letter in parentheses may follow a number, as (d) after (6), but not another letter, as
    // (d) after (b).
    ExpectVerdicts("English", ModelClass::LegalRule, { "12(b)", "12(b)(6)", "1.2(b)(6)(d)" }, { "12(b)(d)", "12(k)" });
}

TEST(FormatModels, FilePathsNeedARootOrAnExtension)
{
    ExpectVerdicts("English", ModelClass::FilePath, { "C:\\data\\notes", "readme.txt", "\\\\host\\data\\" },
                   { "readme.qqq", "C:\\data\\\\notes", "data\\notes" });

    CContextStage stage("English");
    const CWrittenLine line(stage, "C:\\data\\notes.txt");
    std::map<int, int> evidenceByTrust;
    for (const CContextVariant& reading : CollectReadings(line, ModelClass::FilePath))
        evidenceByTrust[reading.lengthWeightPercent] = reading.builtLetterCount;
    // Keyed by trust, the map comes out in rising order. The 17 is the full length of the path, 3
    // + 5 + 5 + 4 characters; the less trusted reading counts four.
    EXPECT_THAT(evidenceByTrust, testing::ElementsAre(std::pair(30, 4), std::pair(50, 17)));
}

TEST(URLModel, TrustGrowsWithEachKnownPart)
{
    CContextStage stage("English");
    const std::pair<std::string_view, int> cases[] = {
        { "http://www.abc.com", 70 }, { "abc.de", 20 },    { "a.b@ab.qq", 0 },
        { "abc.de:80/ab%2F", 20 },    { "abc.qq", -1 },    { "ab@a.com", -1 },
        { "abc.de/ab%2K", -1 },       { "abc.de:ka", -1 },
    };
    for (const auto& [address, trust] : cases) {
        const CWrittenLine line(stage, address);
        int best = -1;
        for (const CContextVariant& reading : CollectReadings(line, ModelClass::URL))
            best = std::max(best, reading.lengthWeightPercent);
        EXPECT_EQ(best, trust) << address;
    }
    // The stick could be several letters; the ending "fi" decides for i.
    EXPECT_EQ(DescribeReadings(stage, ModelClass::URL, "ab.f|"), "ab.fi");
}

TEST(MRZModel, CheckDigitsChooseBetweenLettersAndDigits)
{
    // The setting is global. It has to be on while the stage is built and is reset right after, so
    // that it does not reach other tests; the stage keeps the model.
    Vsk::SetSetting("MRZModelEnabled", "true");
    CContextStage stage("English");
    Vsk::ResetSettings();
    const auto read = [&](const std::string& line) {
        return DescribeReadings(stage, ModelClass::MRZ, line, TextType::OcrB);
    };
    EXPECT_EQ(read("L8989O2C36D<<74O8122F12O4159ZE184226B<<<<<1O"), "L898902C36D<<7408122F1204159ZE184226B<<<<<10");
    // The birth date 740812 with the weights 7, 3, 1 gives 49 + 12 + 0 + 56 + 3 + 2 = 122, so its
    // check digit is 2 and the 3 is refused.
    EXPECT_EQ(read("L898902C36D<<7408123F1204159ZE184226B<<<<<10"), "");
    EXPECT_EQ(read("P<NORERIKSSON<<ANNA<MARIA<<<<<<<<<<<<<<<<<<<"), "P<NORERIKSSON<<ANNA<MARIA<<<<<<<<<<<<<<<<<<<");
    // Differs from the accepted line in the country code alone.
    EXPECT_EQ(read("P<QQQERIKSSON<<ANNA<MARIA<<<<<<<<<<<<<<<<<<<"), "");
}

TEST(MixedWordModels, PartsMustBeOfDifferentKinds)
{
    ExpectVerdicts("English", ModelClass::LangDigitWord, { "25-year", "F-16" }, { "25.year", "25year" });
    // The digits need letters on both sides, each joined by a single hyphen.
    ExpectVerdicts("English", ModelClass::InnerDigits, { "RS-242-F" }, { "RS-242", "RS-FF-F", "RS--242-F" });
    ExpectVerdicts("English,Russian", ModelClass::DualLangWord, { "web-сайт", "сайт/web", "Windows'ом" },
                   { "web-site", "Windows'жж" });
}

TEST(MixedUnmodelWord, LeavesTheLanguageOfALineToPlainWords)
{
    CContextStage stage("Russian,English");
    // Words such as "copy", "a" and "top" consist of letters that look alike in both alphabets, so
    // they could pass as Russian or as a mixture.
    const std::string line = "было когда очень давно then they came home to copy a map at the top";
    EXPECT_EQ(stage.Read(line), line);
}

TEST(AbbreviationsModel, TakesTheLastFullStopIntoTheWord)
{
    CContextStage stage("English");
    EXPECT_EQ(DescribeReadings(stage, ModelClass::Abbreviations, "(N.A.T.O.)"), "(‹N.A.T.O.›)");
    EXPECT_EQ(DescribeReadings(stage, ModelClass::Abbreviations, "NATF."), "‹NATF›.");
}

TEST(UnmodelWord, LeavesPlainWordsToTheWordModel)
{
    ExpectVerdicts("English", ModelClass::UnmodelWord, { "a4#k" }, { "threw" });
}

TEST(UnmodelWord, DoubtsSimpleShapesThatStandHighOrLow)
{
    const auto isDoubted = [](char sign, ScriptPosition position) {
        CContextStage stage("English");
        const CWrittenLine line(stage, std::string("a4#") + sign);
        // The cells that start at cut 3 are those of the fourth character, the sign under test.
        for (CImageRecognizer& cell : line.Graph().Cuts()[3]->Cells())
            cell.result.front().SetScriptPosition(position);
        return CollectReadings(line, ModelClass::UnmodelWord).front().Has(ReadingFlag::Suspicious);
    };
    for (const ScriptPosition position : { ScriptPosition::Subscript, ScriptPosition::Superscript }) {
        EXPECT_TRUE(isDoubted('1', position));
        EXPECT_FALSE(isDoubted('2', position));
    }
}

TEST(FormulaModel, BracketsMustBalance)
{
    // The pattern lets brackets stand in any order, so a refusal comes from the balance. "a)+(k"
    // has one of each but closes before it opens.
    CTextLanguage text{ .languages = { CRecognitionLanguage::FromPattern(u"ak+()", u"[ak+()]+") } };
    text.languages[0].isFormula = true;
    CContextStage stage(text);
    EXPECT_EQ(DescribeReadings(stage, ModelClass::Formula, "(a+k)+(k)"), "(a+k)+(k)");
    EXPECT_EQ(DescribeReadings(stage, ModelClass::Formula, "a)+(k"), "");
}

TEST(RegExpModel, SplitsALetterWhoseAlternativesLeadApart)
{
    CContextStage stage({ .languages = { CRecognitionLanguage::FromPattern(u"Il1Oo0", u"1[Oo]|l0") } });
    // One reading with both letters left open would also allow "10" and "lO", which the pattern
    // does not. So the readings are split by their first letter.
    EXPECT_EQ(DescribeReadings(stage, ModelClass::RegExp, "|O", TextType::Typewriter), "1[Oo] l0");
}

TEST(EmergencyModel, ReadsWhatNoOtherModelTakes)
{
    CContextStage stage({ .languages = { CRecognitionLanguage::FromPattern(u"ak", u"a+k") } });
    // The pattern wants an a first, so this text does not fit it and is still read.
    EXPECT_EQ(stage.Read("kka"), "kka");
}

} // namespace
} // namespace Kestrel

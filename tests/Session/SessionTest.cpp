/*
 * The session is tested here as a host uses it: register a parameter set, pass blocks with its id
 * to RecognizePage, read the text from the blocks and release the set. Pages are rendered from
 * known text, so the truth is at hand for letters and positions. Much of the file checks that
 * nothing leaks from one use to the next, be it a language, a style, a stop, an exception or a
 * processor fault. The fixture gives each test an open session and an id for English.
 */
#include "Platform/Vsk/Files.h"
#include "Support/Failures.h"
#include "Support/Images/Picture.h"
#include "Support/ScopedSetting.h"
#include "Support/Session/RenderedPage.h"
#include "Support/TemporaryFolder.h"

#include <Kestrel/RecognizerInfo.h>
#include <Kestrel/TextLayer.h>
#include <Kestrel/Utf8.h>

#include <filesystem>
#include <fstream>

namespace Kestrel {
namespace {

using testing::Contains;

// The prose has three lines, and the test that stops at the first, second and third line counts on
// that.
constexpr std::u32string_view Prose = U"It was the best of times, it was the worst of\n"
                                      U"times, it was the age of wisdom, it was the age\n"
                                      U"of foolishness, it was the epoch of belief.";
constexpr std::string_view ProseText = "It was the best of times, it was the worst of\n"
                                       "times, it was the age of wisdom, it was the age\n"
                                       "of foolishness, it was the epoch of belief.\n";

// The call is recorded before the hook is asked, so a hook can look at the newest entry with
// back() and can count its own call. Its answer goes to the session: false stops the reading.
class CRecorder : public IRecognizerCallback {
public:
    bool OnProgress(RecognitionStage stage, int percent, int, const CRect& line) override
    {
        lastRect = line;
        stages.push_back(stage);
        percents.push_back(percent);
        return onProgress();
    }

    std::function<bool()> onProgress = [] { return true; };
    std::vector<RecognitionStage> stages;
    std::vector<int> percents;
    CRect lastRect;
};

class Session : public testing::Test {
protected:
    // The session is declared first because the next member is initialized through it.
    const Vsk::CPtr<IRecognizerSession> session = OpenSession();
    const int english = session->RegisterParams(ParamsFor("English"));
};

TEST_F(Session, EqualParametersShareAnIdUntilTheLastRelease)
{
    // The fixture registered these parameters once and this makes it twice. The first release
    // therefore answers true, for a set still in use, and the second answers false and ends the
    // id, which the calls below then find unknown.
    EXPECT_EQ(session->RegisterParams(ParamsFor("English")), english);
    EXPECT_NE(session->RegisterParams(ParamsFor("German")), english);
    EXPECT_TRUE(session->ReleaseParams(english));
    EXPECT_FALSE(session->ReleaseParams(english, true));

    CRenderedPage page(U"word");
    EXPECT_THAT([&] { session->ReleaseParams(english); }, FailsWith(ERR_KS_UNKNOWN_PARAMS));
    EXPECT_THAT([&] { session->AddUserWords(english, {}); }, FailsWith(ERR_KS_UNKNOWN_PARAMS));
    EXPECT_THAT([&] { session->ClearUserWords(99); }, FailsWith(ERR_KS_UNKNOWN_PARAMS));
    EXPECT_THAT(
        [&] {
            session->RecognizeCharacters({ &page.image, { 0, 0, 9, 9 }, 9, 9 }, 0);
        },
        FailsWith(ERR_KS_UNKNOWN_PARAMS));
    EXPECT_THAT([&] { page.Recognize(*session, -1); }, FailsWith(ERR_KS_UNKNOWN_PARAMS));
}

TEST_F(Session, RefusesHandprintedText)
{
    CRecognizerParams params = ParamsFor("English");
    params.textStyle = TextStyle::Handprinted;
    EXPECT_THAT([&] { session->RegisterParams(params); }, FailsWith(ERR_CANT_LOAD_DLL));
}

TEST_F(Session, RefusesParametersThatTheHostLeftUnfinishedOrOutOfRange)
{
    // Each entry spoils one field of a set that is otherwise valid, so the refusal can come only
    // from that field. The third adds an external dictionary with nothing but its type filled in.
    const std::function<void(CRecognizerParams&, CRecognitionLanguage&)> mistakes[] = {
        [](auto&, auto& language) { language.id = 0; },
        [](auto&, auto& language) { language.dictionaries.front().weight = -1; },
        [](auto&, auto& language) { language.dictionaries.push_back({ DictionaryType::External }); },
        [](auto& params, auto&) { params.textStyle = static_cast<TextStyle>(9); },
        [](auto& params, auto&) { params.textLanguage.blockKind = 5; },
    };
    for (const auto& make : mistakes) {
        CRecognizerParams params = ParamsFor("English");
        make(params, params.textLanguage.languages.front());
        EXPECT_THAT([&] { session->RegisterParams(params); }, FailsWith(ERR_KS_BAD_PARAMS));
    }
}

TEST_F(Session, EveryCharacterLiesOnItsLetter)
{
    session->PreloadPatterns();
    for (const int resolution : { 150, 300, 900 }) {
        CRenderedPage page(
            RenderText(CTypeface("PTF55F.ttf"), U"Read the page, 1984", { .pointSize = 14, .resolution = resolution }),
            resolution);
        ASSERT_EQ(page.Read(), "Read the page, 1984\n") << resolution;
        // One iterator runs through the letters of the whole line while the loops go word by word.
        // That works because the rendered letters have no entries for the spaces and each
        // character stands for one letter.
        auto truth = page.truth.lines[0].letters.begin();
        for (const CRecognizerTextWord& word : page.Words()) {
            // The tolerance grows with the resolution in whole steps: 2 pixels at 150, 3 at 300
            // and 5 at 900.
            EXPECT_NEAR(word.Best().baseLine, page.truth.lines[0].baseLine, 2 + resolution / 300);
            for (const CTextCharacter& character : word.Best().characters)
                EXPECT_TRUE((truth++)->box.Inflated(4, 4).Contains(character.rect)) << resolution;
        }
    }
}

TEST_F(Session, AWordBrokenOverTwoLinesIsOneWord)
{
    CRenderedPage page(U"a long and under-\nstanding friendship.");
    ASSERT_EQ(page.Read(), "a long and under-\nstanding friendship.\n");
    // The words before it are "a", "long" and "and", so the fourth is "under-". It must be marked
    // as going on in the next line, and its hyphen as one that the line break put there.
    const CRecognizerTextWordVariant firstHalf = page.Words()[3].Best();
    EXPECT_TRUE(firstHalf.flags.HasAll({ TextWordFlag::HasSequel, TextWordFlag::InDictionary }));
    EXPECT_TRUE(firstHalf.characters.back().flags.Has(CharacterFlag::Hyphenation));
    EXPECT_TRUE(page.Words().back().Best().flags.Has(TextWordFlag::EndsLineWithSentence));
    // Ideographs have the same full stop.
    EXPECT_FALSE(page.Words().back().Best().characters.back().flags.Has(CharacterFlag::Cjk));
}

TEST_F(Session, GivesAlternativesAndMarksOnRequest)
{
    CRecognizerParams params = ParamsFor("English");
    params.flags = { ParamsFlag::CharacterVariants, ParamsFlag::WordVariants, ParamsFlag::ExactConfidence };
    for (const SuspicionLevel level : { SuspicionLevel::Few, SuspicionLevel::All }) {
        params.suspicionLevel = level;
        CRenderedPage page(U"the cool morning");
        ASSERT_EQ(page.Read(params), "the cool morning\n");
        // This is the first "o" of "cool", which could also be a zero. It is marked only at the
        // level that marks the most, while the zero is offered as an alternative at both.
        const CTextCharacter letter = page.Words()[1].Best().characters[1];
        // The chosen variant is an index into the list of variants, so the character's own text is
        // found through it.
        EXPECT_EQ(letter.variants.at(letter.chosenVariant).text, u"o");
        EXPECT_THAT(letter.variants, Contains(testing::Field(&CCharacterVariant::text, u"0")));
        EXPECT_EQ(letter.flags.Has(CharacterFlag::Suspicious), level == SuspicionLevel::All);
        EXPECT_TRUE(letter.flags.Has(CharacterFlag::Upright));
        EXPECT_EQ(page.Words()[1].Best().languageName, u"English");
    }

    // The parameters still hold the level All from the last round of the loop, at which letters
    // are marked, so the missing mark is the work of this setting.
    const CScopedSetting setting("HiliteOnlySpaces", "true");
    CRenderedPage page(U"morning");
    page.Read(params);
    EXPECT_FALSE(page.Words().at(0).Best().characters.at(0).flags.Has(CharacterFlag::Suspicious));
}

TEST_F(Session, EachBlockGetsTheAlternativesThatItAsksFor)
{
    CRecognizerParams params = ParamsFor("English");
    params.flags = ParamsFlag::CharacterVariants;
    // The word may go on in the next block, so it is written only when that has become the current one.
    CRenderedPage first(U"cool");
    CRenderedPage second(U"cool");
    // The blocks are copies, so the results appear in this array and not in the two pages. The
    // pages must still outlive the call, because the blocks point to their images.
    CPageBlock blocks[] = { first.block, second.block };
    blocks[0].paramsId = session->RegisterParams(params);
    blocks[1].paramsId = english;
    session->RecognizePage(blocks);
    const auto countVariants = [](const CPageBlock& block) {
        return block.text.lines.at(0).words.front().Best().characters.at(1).variants.size();
    };
    EXPECT_GT(countVariants(blocks[0]), 1);
    // A block that did not ask for alternatives has one variant for a character, the chosen one.
    EXPECT_EQ(countVariants(blocks[1]), 1);
}

TEST_F(Session, ABlockOwesNothingToTheLanguageBeforeIt)
{
    CRenderedPage spanish(U"Llame por la mañana.");
    CRenderedPage page(U"On 1, 2 and 11, 12 and 31, 41 we rest.", "Caladea-Regular.ttf");
    // The Spanish block is read first in the same call, so a language left over from it would show
    // in the numbers and short words of the second.
    CPageBlock blocks[] = { spanish.block, page.block };
    blocks[0].paramsId = session->RegisterParams(ParamsFor("Spanish"));
    blocks[1].paramsId = english;
    session->RecognizePage(blocks);
    EXPECT_EQ(Vsk::ToUtf8(blocks[1].text.Text()), "On 1, 2 and 11, 12 and 31, 41 we rest.\n");
}

TEST_F(Session, EachLogSpeaksOnlyWhenItsSettingIsOn)
{
    CRenderedPage page(U"cool morning");
    // The capture starts just before the reading and ends just after it, so the returned text is
    // the log of that one reading. The result is checked as well, since a log must not change what
    // is read.
    const auto read = [&] {
        testing::internal::CaptureStderr();
        page.Recognize(*session, english);
        EXPECT_EQ(page.Text(), "cool morning\n");
        return testing::internal::GetCapturedStderr();
    };
    // The setting names are looked up as they are spelt here, so correcting a spelling on this
    // side alone would leave the log silent.
    const std::pair<const char*, const char*> logs[] = {
        { "EnableHypCompareLog", "normal \"[a-z ]*morning\": quality .*\\* .* m [0-9]+" },
        { "DumpMachinesInGenerator", "path 0 of words, best: m.*rning" },
        { "FullAddTransationsDump", "word \"morning.*cell 0-.*word, English, in dictionary" },
    };
    for (const auto& [name, pattern] : logs) {
        const CScopedSetting setting(name, "true");
        EXPECT_THAT(read(), testing::ContainsRegex(pattern)) << name;
    }
    // The scoped settings have ended with the loop, and with all of them back in place the session
    // writes nothing.
    EXPECT_EQ(read(), "");
}

TEST_F(Session, MarksALetterThatOnlyTheDictionarySuppliedOnRequest)
{
    CRecognizerParams params = ParamsFor("English");
    params.suspicionLevel = SuspicionLevel::Standard;
    for (const bool isOn : { false, true }) {
        const CScopedSetting setting("HiliteAdditionalTranslations", isOn ? "true" : "false");
        CRenderedPage page(U"the wonderlul morning");
        ASSERT_EQ(page.Read(params), "the wonderful morning\n");
        // The page is printed with "wonderlul" and read as "wonderful", so the letter at index 6
        // is an "f" where the print has an "l". The mark must follow the setting while the text
        // stays the same.
        EXPECT_EQ(page.Words()[1].Best().characters[6].flags.Has(CharacterFlag::Suspicious), isOn);
    }
}

TEST_F(Session, ReadsOnAfterAStopOrAFailureAtAnyLine)
{
    CRenderedPage page(Prose);
    for (size_t call = 1; call <= 3; ++call) {
        CRecorder stopper;
        // With call equal to 2 the first report finds one entry and answers true, and the second
        // finds two and answers false.
        stopper.onProgress = [&] { return stopper.percents.size() < call; };
        EXPECT_TRUE(page.Recognize(*session, english, &stopper).Has(PageFlag::Stopped));
        EXPECT_EQ(page.block.text.state, CBlockText::State::BeingRecognized);
        // The line whose report brought the stop is already in the text, so stopping at the second
        // report leaves two lines.
        EXPECT_EQ(page.block.text.lines.size(), call);

        CRecorder thrower;
        // The host's own exception must come out of the reading with its type unchanged.
        thrower.onProgress = [&] { return thrower.percents.size() < call ? true : throw std::runtime_error("host"); };
        EXPECT_THROW(page.Recognize(*session, english, &thrower), std::runtime_error);

        // The same session, id and page are used again without a callback. The whole text must
        // come back, with nothing kept from the two broken readings.
        EXPECT_TRUE(page.Recognize(*session, english).IsEmpty());
        EXPECT_EQ(page.Text(), ProseText);
    }
}

TEST_F(Session, ARuleBesideAnIndentedLineIsNoLetter)
{
    constexpr int Indent = 20;
    CRenderedText text = RenderText(CTypeface("PTF55F.ttf"), U"jumps", { .margin = 2 * Indent });
    // The rule spans 20 to 28 across and the full height of the page, and the text starts at 40.
    // The line's left limit is also 20, so the rule lies inside the line and only the list of
    // separators tells it from a letter.
    const CRect rule(Indent, 0, Indent + 8, text.image.Height());
    text.image = UniteRLEImages(text.image, PictureOfRects(text.image.Width(), text.image.Height(), { rule }));
    CRenderedPage page(text);
    page.block.lines[0].leftLimit = Indent;
    page.block.verticalSeparators = { { rule, rule.Width() } };
    EXPECT_EQ(page.Read(), "jumps\n");
}

TEST_F(Session, AStopWhileDoubtfulWordsAreReadAgainIsReported)
{
    CRenderedPage page(U"the word жфя is odd");
    CRecorder stopper;
    // A Cyrillic word in an English text is doubtful enough to be read again. The stop comes with
    // the first report of that second stage, when the whole line has been read once.
    stopper.onProgress = [&] { return stopper.stages.back() != RecognitionStage::SecondStage; };
    EXPECT_EQ(page.Recognize(*session, english, &stopper), PageFlag::Stopped);
    // The stopped page keeps the text of the first reading, in which the odd word may have come
    // out as anything.
    EXPECT_THAT(page.Text(), testing::MatchesRegex("the word .+ is odd\n"));

    CRenderedPage word(U"жфя");
    CRecorder recorder;
    word.Recognize(*session, english, &recorder);
    ASSERT_EQ(recorder.stages.back(), RecognitionStage::SecondStage);
    // The page holds a single word, so the last reported rectangle is that of the word read again
    // and can be measured against the rendered line.
    EXPECT_NEAR(recorder.lastRect.Width(), word.truth.lines[0].box.Width(), 2) << "without the margins of the line";
}

#ifndef KESTREL_SANITIZED

// The test writes through a null pointer on purpose, which a sanitizer would report as an error of
// the program; hence the condition around it.
TEST(SessionFaults, AProcessorFaultEndsTheSessionAndTheNextOneServes)
{
    CRenderedPage page(Prose);
    CRecorder faulty;
    // The pointer itself is volatile, so the compiler must load it at run time and cannot draw
    // conclusions from a null it knows of.
    int* volatile nowhere = nullptr;
    faulty.onProgress = [&] { return (*nowhere = 1) != 0; };
    Vsk::CPtr<IRecognizerSession> session = OpenSession();
    page.block.paramsId = session->RegisterParams(ParamsFor("English"));
    const CTextLayer layer;
    // The fault arrives at the caller as a C++ exception. From then on the session refuses to
    // work, even for a plain call without a callback.
    EXPECT_THROW(session->RecognizePage({ &page.block, 1 }, &faulty, &layer), Vsk::CSehException);
    EXPECT_THAT([&] { session->RecognizePage({ &page.block, 1 }); }, FailsWith(ERR_KS_SESSION_LOST));
    // While a session is held, opening one gives the same session again, so the lost one has to be
    // released before the page is read anew.
    session = nullptr;
    EXPECT_EQ(page.Read(), ProseText);
}

#endif

TEST_F(Session, FindsTheLanguageOfABlockAmongMany)
{
    CRecognizerParams params = ParamsFor("English,German,French,Russian");
    params.flags = ParamsFlag::DetectLanguages;
    CRenderedPage page(
        U"Über allen Gipfeln ist Ruhe, in allen Wipfeln\nspürest du kaum einen Hauch, die Vögel schweigen.");
    CRecorder recorder;
    page.Recognize(*session, session->RegisterParams(params), &recorder);
    EXPECT_EQ(page.Text(),
              "Über allen Gipfeln ist Ruhe, in allen Wipfeln\nspürest du kaum einen Hauch, die Vögel schweigen.\n");
    EXPECT_EQ(recorder.stages.front(), RecognitionStage::LanguageDetection);
    // The languages keep the order of their names, so index 1 is German. The id of the word must
    // be that of the detected language and not of the first in the list.
    EXPECT_EQ(page.Words()[1].Best().language, params.textLanguage.languages[1].id);
}

TEST_F(Session, ABlockIsNotReadInTheLanguageOfAnother)
{
    CRenderedPage prose(Prose);
    CRenderedPage name(U"Зюзин К. Ф.");
    // Each block gets a parameter set with candidates of its own. The second is a short name in
    // Cyrillic, which gives detection little to go by, and the languages found for the prose must
    // not stand in for it.
    std::vector<CPageBlock> blocks{ prose.block, name.block };
    const char* const languages[] = { "English,German,French", "Russian,Ukrainian,Bulgarian" };
    for (size_t i = 0; i < blocks.size(); ++i) {
        CRecognizerParams params = ParamsFor(languages[i]);
        params.flags = ParamsFlag::DetectLanguages;
        blocks[i].paramsId = session->RegisterParams(params);
    }
    session->RecognizePage(blocks);
    EXPECT_EQ(Vsk::ToUtf8(blocks[1].text.Text()), "Зюзин К. Ф.\n");
}

TEST_F(Session, ANumberIsInALanguageOfItsOwnBlock)
{
    CRecognizerParams several = ParamsFor("English,German,French");
    several.flags = ParamsFlag::DetectLanguages;
    CRenderedPage german(U"Über allen Gipfeln");
    CRenderedPage number(U"1984");
    CPageBlock blocks[] = { german.block, number.block };
    blocks[0].paramsId = session->RegisterParams(several);
    blocks[1].paramsId = session->RegisterParams(ParamsFor("Spanish,Russian"));
    session->RecognizePage(blocks);
    // Digits do not show a language. The block before was German, but this block allows only
    // Spanish and Russian, so the number is given to the first of its own.
    EXPECT_EQ(blocks[1].text.lines.at(0).words.front().Best().characters.at(0).language,
              CRecognitionLanguage::FromName("Spanish").id);
}

TEST_F(Session, AWordThatGoesOnInTheNextLineIsJoinedWhereHebrewIsReadAsWell)
{
    CRenderedPage page(U"under-\nstanding between old friends");
    EXPECT_EQ(page.Read(ParamsFor("English,Hebrew")), "under-\nstanding between old friends\n");
    EXPECT_TRUE(page.Words().front().Best().flags.Has(TextWordFlag::HasSequel));
}

TEST_F(Session, HebrewLinesAmongIdeographsKeepAllTheirWords)
{
    CRenderedPage page(U"ןכיה דמוע לכ רפס\nןקזה לש הרייעה", "FreeSerif.otf");
    for (CBlockLine& line : page.block.lines) {
        // The lines are given as they would be for ideographs, which fill the whole height: the
        // mean line goes to the top and the base line to the bottom. The Hebrew words must survive
        // these limits.
        line.meanLine = line.top;
        line.baseLine = line.bottom;
    }
    EXPECT_EQ(page.Read(ParamsFor("Japanese,Hebrew")), "ןכיה דמוע לכ רפס\nןקזה לש הרייעה\n");
}

TEST_F(Session, ABlockMayBeInLettersThatNoOtherHas)
{
    CRecognizerParams params = ParamsFor("English,French,Hebrew");
    params.flags = ParamsFlag::DetectLanguages;
    const int several = session->RegisterParams(params);
    // As it is printed, from left to right. The dictionary knows some words of the first text.
    for (const std::u32string_view hebrew : { U"הלודגה הדעווה\nגגה תא", U"ףרוחה ינפל\nגגה תא" }) {
        CRenderedPage prose(
            U"Children under twelve travel free when they are\nwith an adult. The committee met on Tuesday\n"
            U"and agreed to repair the roof before winter.");
        CRenderedPage other(hebrew, "FreeSerif.otf");
        CPageBlock blocks[] = { prose.block, other.block };
        // Both blocks share one set of candidates, so nothing but the letters on the page can tell
        // the second block's language from that of the first.
        blocks[0].paramsId = blocks[1].paramsId = several;
        session->RecognizePage(blocks);
        EXPECT_EQ(blocks[1].text.Text(), std::u16string(hebrew.begin(), hebrew.end()) + u'\n');
    }
}

TEST_F(Session, ALineMayBeInLettersThatNoOtherHas)
{
    CRecognizerParams params = ParamsFor("English,French,SerbianCyrillic");
    params.flags = ParamsFlag::DetectLanguages;
    // Both lines are in one block, so the languages found for the block must still leave room for
    // a line in another script.
    EXPECT_EQ(CRenderedPage(U"when the boats came\nстара кућа поред реке").Read(params),
              "when the boats came\nстара кућа поред реке\n");
}

TEST_F(Session, OrdinaryPrintIsNotReadAsTheBlackLetterBeforeIt)
{
    CRecognizerParams gothic = ParamsFor("German");
    gothic.textStyle = TextStyle::Gothic;
    CRecognizerParams fast = ParamsFor("Russian");
    fast.flags = ParamsFlag::FastMode;
    CRenderedPage heading(U"Der alte Mann", "Blankenburg_UNZ1A.ttf");
    CRenderedPage text(U"щедрый съезд пришёл");
    // The Gothic heading and the ordinary text go through one call, with a different style and
    // speed for each. The second block must be read with patterns chosen for its own parameters.
    CPageBlock blocks[] = { heading.block, text.block };
    blocks[0].paramsId = session->RegisterParams(gothic);
    blocks[1].paramsId = session->RegisterParams(fast);
    session->RecognizePage(blocks);
    EXPECT_EQ(Vsk::ToUtf8(blocks[1].text.Text()), "щедрый съезд пришёл\n");
}

TEST_F(Session, AStopWhileLanguagesAreDetectedLeavesTheBlockPending)
{
    CRecognizerParams params = ParamsFor("English,German,French,Russian");
    params.flags = ParamsFlag::DetectLanguages;
    params.textStyle = TextStyle::Typewriter;
    CRenderedPage page(Prose);
    CRecorder stopper;
    // The first report is let through and the second answers false. The last recorded stage shows
    // that detection was still running then.
    stopper.onProgress = [&] { return stopper.stages.size() < 2; };
    EXPECT_EQ(page.Recognize(*session, session->RegisterParams(params), &stopper), PageFlag::Stopped);
    EXPECT_EQ(stopper.stages.back(), RecognitionStage::LanguageDetection);
    // No line was begun, so the block is pending and not half recognized, as it would be after a
    // stop at a line. The style asked for is noted in the result even so.
    EXPECT_EQ(page.block.text.state, CBlockText::State::Pending);
    EXPECT_EQ(page.block.text.textStyle, TextStyle::Typewriter);
    EXPECT_EQ(page.Text(), "");
    EXPECT_EQ(page.Read(), ProseText);
}

TEST_F(Session, UserWordsCountAsKnownUntilTheyAreCleared)
{
    CRenderedPage page(U"the zorblat sleeps");
    const auto isKnown = [&] {
        page.Recognize(*session, english);
        return page.Words().at(1).Best().flags.Has(TextWordFlag::InDictionary);
    };
    CUserWord words[] = { { u"zorblat" } };
    session->AddUserWords(english, words);
    // The word is looked up twice to show that a reading does not use it up.
    EXPECT_TRUE(isKnown());
    EXPECT_TRUE(isKnown());
    // The score is copied now, because the readings below write their results into the same page.
    const int knownWeight = page.Words().at(1).Best().scores[1];
    session->ClearUserWords(english);
    EXPECT_FALSE(isKnown());

    // A guess still counts as known, but its score must be lower than that of a word given
    // outright.
    words[0].kind = CUserWord::Guess;
    session->AddUserWords(english, words);
    EXPECT_TRUE(isKnown());
    EXPECT_LT(page.Words().at(1).Best().scores[1], knownWeight);
}

TEST_F(Session, AUserWordIsOfTheLanguageThatHasItsLetters)
{
    const int both = session->RegisterParams(ParamsFor("English,Russian"));
    const CUserWord words[] = { { u"зорблат" } };
    // The call names no language. The word has to end up with Russian, the one of the two that has
    // its letters.
    session->AddUserWords(both, words);
    CRenderedPage page(U"этот зорблат спит");
    page.Recognize(*session, both);
    EXPECT_TRUE(page.Words().at(1).Best().flags.Has(TextWordFlag::InDictionary));
}

TEST_F(Session, LearnedPatternsGoToTheirFileAndADamagedOneIsRefused)
{
    const CTemporaryFolder folder;
    CRecognizerParams params = ParamsFor("English");
    params.userPatternsFile = folder / "book.ptn";
    // Without training, the file of user patterns is something to read, so a missing one is an
    // error. With training switched on, the same missing file is accepted and made by the save.
    EXPECT_THAT([&] { session->RegisterParams(params); }, FailsWith(Vsk::ERR_FILE));

    params.flags = ParamsFlag::TrainUserPatterns;
    const int id = session->RegisterParams(params);
    CRenderedPage page(Prose);
    page.Recognize(*session, id);
    session->SaveUserPatterns();
    session->ReleaseParams(id);
    // The size shows that patterns were really stored, and the next line shows that they load
    // again and do not spoil the reading.
    EXPECT_GT(std::filesystem::file_size(params.userPatternsFile), 1000u);
    EXPECT_EQ(page.Read(params), ProseText);

    // With its last 100 bytes gone the file is still recognized as an archive but ends too early.
    // Plain text, written below, is refused by a check instead.
    std::filesystem::resize_file(params.userPatternsFile, std::filesystem::file_size(params.userPatternsFile) - 100);
    EXPECT_THAT([&] { session->RegisterParams(params); }, FailsWith(Vsk::ERR_BAD_ARCHIVE));
    // The stream is a temporary, so the file is emptied, written and closed by the end of this
    // statement, before it is opened again.
    std::ofstream(params.userPatternsFile) << "not patterns";
    EXPECT_THROW(session->RegisterParams(params), Vsk::CCheckException);
}

TEST_F(Session, AParameterSetStaysUntilWhatItHasLearnedIsSaved)
{
    const CTemporaryFolder folder;
    std::filesystem::create_directory(folder / "books");
    CRecognizerParams params = ParamsFor("English");
    params.userPatternsFile = folder / "books/one.ptn";
    params.flags = ParamsFlag::TrainUserPatterns;
    const int id = session->RegisterParams(params);
    CRenderedPage(Prose).Recognize(*session, id);

    // This removes only an empty folder, and it is empty because nothing has been saved yet.
    // Without it the file cannot be created, and each release that has to save fails.
    std::filesystem::remove(folder / "books");
    for (const bool keep : { true, false })
        EXPECT_THAT([&] { session->ReleaseParams(id, keep); }, FailsWith(Vsk::ERR_FILE));
    params.flags |= ParamsFlag::FastMode; // another set with the same file
    EXPECT_THAT([&] { session->ReleaseParams(session->RegisterParams(params)); }, FailsWith(Vsk::ERR_FILE));
    std::filesystem::create_directory(folder / "books");
    // The failed releases left the id in place. Now that the folder is back, the same release
    // saves the file, and its false answer says that the set is gone.
    EXPECT_FALSE(session->ReleaseParams(id));
    EXPECT_GT(std::filesystem::file_size(params.userPatternsFile), 1000u);
}

TEST_F(Session, SpacesBelongToWordsOnlyWhenEveryLanguageHasThem)
{
    CRecognizerParams params;
    params.flags = ParamsFlag::SpacesInWords;
    // The space is among the letters of this language, and the pattern asks for three groups of
    // digits with a space between them. The whole of "4075 236 98" is therefore one word.
    params.textLanguage.languages = { CRecognitionLanguage::FromPattern(u"0123456789 ", u"[0-9]+ [0-9]+ [0-9]+") };
    CRenderedPage page(U"4075 236 98");
    EXPECT_EQ(page.Read(params), "4075 236 98\n");
    EXPECT_EQ(page.Words().size(), 1u);
    EXPECT_EQ(CRenderedPage(U"4025 236 98", "PTF56F.ttf").Read(params), "4025 236 98\n");

    // English has no space among its letters. One such language is enough to keep spaces out of
    // words, and the groups are then run together as "407523698".
    params.textLanguage.languages.push_back(CRecognitionLanguage::FromName("English"));
    EXPECT_EQ(page.Read(params), "407523698\n");
}

TEST_F(Session, ReadsASingleCharacter)
{
    const CRenderedPage page(U"g");
    const CRenderedLine& line = page.truth.lines[0];
    // The cell is described by its place on the page together with the base line and the height of
    // small letters, which tell a "g" that hangs below the line from other round shapes.
    const auto answers =
        session->RecognizeCharacters({ &page.image, line.box.Inflated(3, 3), line.baseLine, line.xHeight }, english);
    ASSERT_FALSE(answers.empty());
    // A grapheme may stand for several texts that look alike, so "g" need only be among those of
    // the first answer.
    EXPECT_THAT(Vsk::CreateObject<IRecognizerInfo>(IRecognizerInfo::ClassName)->GetGraphemeTexts(answers[0].grid),
                Contains(u"g"));
}

TEST_F(Session, CanTellTheLinesInPlaceOfReadingThem)
{
    const CScopedSetting setting("LinesExtractionOnly", "true");
    CRenderedPage page(U"word");
    page.block.lines = { { 5, 10, 30, 40 } };
    // The output repeats the line's given values: 10 and 30 for its inner pair, 5 and 40 for its
    // outer pair, and 20 for the height between 10 and 30. No letter is read.
    EXPECT_EQ(page.Read(), "Line:U=10,B=30,H=20,UB=5,LB=40,L=0,R=32767\n");
}

TEST_F(Session, LettersInPrintedCellsMayBeDotMatrixPrint)
{
    CRecognizerParams params = ParamsFor("English");
    params.textStyle = TextStyle::Matrix;
    params.markedCellCount = 10;
    // The prose is not dot-matrix print, so its text is not compared. What counts is that this mix
    // of style and cells gives a reading at all.
    EXPECT_NE(CRenderedPage(Prose).Read(params), "");
}

TEST_F(Session, LettersInPrintedCellsAreWordsHoweverFarApart)
{
    CRecognizerParams params = ParamsFor("English");
    // The longest text, "SMITH JOHN 1957", has 15 characters with its spaces, which just fills the
    // cells. The others leave some empty.
    params.markedCellCount = 15;
    for (const char* text : { "SMITH JOHN 1957", "05.11.1963", "JONES" }) {
        const std::string_view letters(text);
        CRenderedPage field(RenderText(CTypeface("PTM55F.ttf"), std::u32string(letters.begin(), letters.end()),
                                       { .pointSize = 12, .tracking = 1.2F }));
        EXPECT_EQ(field.Read(params), text + std::string("\n"));
        const std::vector<CRenderedLetter>& boxes = field.truth.lines.front().letters;
        // The field is read first without a known pitch and then with the distance between the
        // left edges of its first two letters. Both readings must keep the wide gaps from
        // splitting the words.
        field.block.lines.front().letterPitch = boxes[1].box.left - boxes[0].box.left;
        EXPECT_EQ(field.Read(params), text + std::string("\n"));
    }
}

TEST_F(Session, ALongChequeCodeIsReadToItsEnd)
{
    CRecognizerParams params = ParamsFor("English");
    params.textStyle = TextStyle::Cmc7;
    // The code is 48 digits in one unbroken run, far longer than an ordinary word, so a limit on
    // the length of words would cut it short.
    const std::u32string code(U"021000089447391560734000012586065379821488023765");
    CRenderedPage page(RenderText(CTypeface("CMC7.glyphs"), code, { .pointSize = 18 }));
    EXPECT_EQ(page.Read(params), std::string(code.begin(), code.end()) + '\n');
}

TEST_F(Session, TheDigitsOfAChequeAreNoArabicLettersOrIdeographs)
{
    for (const char* language : { "Arabic", "Japanese" }) {
        CRecognizerParams params = ParamsFor(language);
        params.textStyle = TextStyle::E13B;
        // The host asks for a language whose script is not that of the digits. The style has to
        // decide what is looked for, or the figures would be matched with letters of that script.
        EXPECT_EQ(CRenderedPage(U"22586919", "E13B.glyphs").Read(params), "22586919\n") << language;
    }
}

TEST_F(Session, TypewrittenPrintIsKnownAfterAPageThatWasNone)
{
    CRecognizerParams params = ParamsFor("English");
    params.textStyle = TextStyle::Typewriter;
    const int typewriter = session->RegisterParams(params);
    // The first page is in a face with letters of different widths, read under the typewriter
    // style. What is learned from it must not settle the question for the next page.
    CRenderedPage(Prose).Recognize(*session, typewriter);
    CRenderedPage typed(Prose, "PTM55F.ttf");
    typed.Recognize(*session, typewriter);
    EXPECT_TRUE(typed.Words().front().Best().flags.Has(TextWordFlag::FixedPitch));
}

TEST_F(Session, TypewrittenPrintIsKnownBelowAPrintedLetterhead)
{
    CRecognizerParams params = ParamsFor("English");
    params.textStyle = TextStyle::Typewriter;
    const CRenderedPage head(Prose);
    const CRenderedPage letter(Prose, "PTM55F.ttf");
    CPageBlock blocks[] = { head.block, letter.block };
    for (CPageBlock& block : blocks)
        block.paramsId = session->RegisterParams(params);
    // The same contrast occurs here within one call: the style is requested for both blocks, but
    // only the second has an even pitch, and it has to be judged by its own lines.
    session->RecognizePage(blocks);
    EXPECT_TRUE(blocks[1].text.lines.front().words.front().Best().flags.Has(TextWordFlag::FixedPitch));
}

TEST_F(Session, EuropeanWordsAmongIdeographsMayBeTypewritten)
{
    CRecognizerParams params = ParamsFor("Japanese,English");
    params.textStyle = TextStyle::Typewriter;
    EXPECT_EQ(CRenderedPage(U"under the old wooden fence", "PTM55F.ttf").Read(params), "under the old wooden fence\n");
}

TEST_F(Session, EveryFastModeStillReadsCleanPrint)
{
    for (const char* mode : { "1", "2", "3" }) {
        // The setting is in force before the page is made and read, and it is restored after each
        // round, so the modes do not mix.
        const CScopedSetting setting("UseFastMode", mode);
        EXPECT_EQ(CRenderedPage(U"It was the age of wisdom").Read(), "It was the age of wisdom\n") << mode;
    }
}

} // namespace
} // namespace Kestrel

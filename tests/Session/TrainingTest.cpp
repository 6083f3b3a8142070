// Teaching while a page is read, with a script in place of the person. The windows have tests of their own.

#include "Platform/Vsk/Current.h"
#include "Support/Failures.h"
#include "Support/ScopedSetting.h"
#include "Support/Session/TrainingSamples.h"
#include "Support/TemporaryFolder.h"
#include "Training/TrainingManager.h"

#include <Kestrel/Utf8.h>

#include <deque>
#include <filesystem>
#include <gmock/gmock.h>
#include <random>

namespace Kestrel {
namespace {

using enum TrainingAnswer;
using testing::ElementsAre;
using CStep = std::function<TrainingAnswer(ITeacherInformation&, bool canGoBack)>;

CStep Answer(TrainingAnswer answer)
{
    return [answer](ITeacherInformation&, bool) { return answer; };
}

// Narrows the allowed rectangle to a strip of OddLetterWidth at its left edge, names it and trains
// it. The name is captured by value, as the step runs after this call has returned.
CStep Teach(std::u16string name)
{
    return [=](ITeacherInformation& teacher, bool) {
        CRect rect = teacher.GetAllowedRect();
        rect.right = rect.left + OddLetterWidth;
        teacher.SetSelectionRect(rect);
        EXPECT_TRUE(teacher.SetName(name));
        return Train;
    };
}

// The fixture is the training host. RunStep answers each question with the next step of the
// script, and with otherwise once the script has run out; told and asked gather messages and
// questions over the whole test.
class Training : public testing::Test, public ITrainingHost {
protected:
    Training() { session->SetTrainingHost(this); }
    ~Training() override { session->SetTrainingHost(nullptr); }

    void OpenTrainingDialog() override { isDialogOpen = true; }
    void CloseTrainingDialog() noexcept override { isDialogOpen = false; }
    void Tell(TrainingMessage message) override { told.push_back(message); }
    bool Ask(TrainingQuestion question, const std::string&) override
    {
        asked.push_back(question);
        return saysYes;
    }
    TrainingAnswer RunStep(ITeacherInformation& teacher, bool canGoBack) override
    {
        EXPECT_TRUE(isDialogOpen);
        if (script.empty())
            return otherwise(teacher, canGoBack);
        // The step leaves the queue before it runs, so one that throws is not met again.
        const CStep step = std::move(script.front());
        script.pop_front();
        return step(teacher, canGoBack);
    }

    // Reads one page with the given steps. A step left over means that a question was not asked,
    // and fails the test. When recognition throws, these checks are passed over, so such a test
    // has to look at isDialogOpen itself.
    std::string Read(std::u32string_view text, std::deque<CStep> steps = {})
    {
        script = std::move(steps);
        CRenderedPage page(text);
        flags = page.Recognize(*session, session->RegisterParams(TeachingParams(file)));
        EXPECT_TRUE(script.empty());
        EXPECT_FALSE(isDialogOpen);
        return page.Text();
    }

    // Saves first and then reads the file through a pattern set of its own, so the names are those
    // on disk and not those in the session.
    std::vector<std::string> SavedNames()
    {
        session->SaveUserPatterns();
        return NamesIn(*OpenUserPatterns(file));
    }

    const CTemporaryFolder folder;
    const std::string file = folder / "book.ptn";
    const Vsk::CPtr<IRecognizerSession> session = OpenSession();
    std::deque<CStep> script;
    CStep otherwise = Answer(Skip);
    bool saysYes = true;
    bool isDialogOpen = false;
    std::vector<TrainingMessage> told;
    std::vector<TrainingQuestion> asked;
    CPageFlags flags;
};

TEST_F(Training, ATaughtLetterIsReadAtOnceAndInALaterSession)
{
    // One lesson has to serve for the five places where the letter occurs.
    EXPECT_EQ(Read(U"ж swжжt trжж", { Teach(u"e") }), "e sweet tree\n");
    EXPECT_EQ(flags, CPageFlags());
    EXPECT_THAT(SavedNames(), ElementsAre("e"));
    session->SetTrainingHost(nullptr);
    EXPECT_EQ(Read(OddPage), OddPageText);
}

TEST_F(Training, ATipTellsThatLettersWereTaughtAtAnotherResolution)
{
    struct : IRecognizerCallback {
        // A vector keeps repeats, so two pages that both gave the tip would show up as two
        // entries.
        std::vector<Tip> tips;
        bool OnProgress(RecognitionStage, int, int, const CRect&) override { return true; }
        void OnTip(Tip tip, const std::string&, int) override { tips.push_back(tip); }
    } host;
    Read(U"ж", { Teach(u"e") });
    session->SaveUserPatterns();
    CRecognizerParams params = ParamsFor("English");
    params.userPatternsFile = file;
    for (const int resolution : { 310, 400 }) {
        CRenderedPage page(RenderText(CTypeface("PTF55F.ttf"), U"word", { .resolution = resolution }), resolution);
        page.Recognize(*session, session->RegisterParams(params), &host);
    }
    EXPECT_THAT(host.tips, ElementsAre(Tip::UserPatternsOfOtherResolution));
}

TEST_F(Training, ProposesAWholeSignAndNotItsFirstHalf)
{
    const auto look = [](ITeacherInformation& teacher, bool) {
        EXPECT_EQ(teacher.GetName(), u"\"");
        // One step back narrows the selection to half of the sign, which reads as an apostrophe.
        teacher.SelectPrevious();
        EXPECT_EQ(teacher.GetName(), u"'");
        return Skip;
    };
    Read(U"\"жф", { look });
}

TEST_F(Training, BackUndoesThePatternAndWhatWasReadWithIt)
{
    // The second ж is read with the new pattern and not asked about, so this step stands at ф,
    // beyond the first letter, as the left edge shows.
    const auto backFromLastLetter = [](ITeacherInformation& teacher, bool canGoBack) {
        EXPECT_TRUE(canGoBack);
        EXPECT_GT(teacher.GetSelectionRect().left, OddLetterWidth);
        return Back;
    };
    // Back at the first letter there is nothing further to undo, and the name taught before is
    // offered again.
    const auto rename = [](ITeacherInformation& teacher, bool canGoBack) {
        EXPECT_FALSE(canGoBack);
        EXPECT_EQ(teacher.GetName(), u"z");
        return Teach(u"e")(teacher, canGoBack);
    };
    // z is taught at the first ж, Back takes it away, e replaces it and also serves for the second
    // ж, then ф becomes g: eeg. The file must hold no z.
    EXPECT_EQ(Read(U"жжф", { Teach(u"z"), backFromLastLetter, rename, Teach(u"g") }), "eeg\n");
    EXPECT_THAT(SavedNames(), ElementsAre("e", "g"));
}

TEST_F(Training, DiscardingForgetsWhatWasTaughtButNotWhatIsTaughtLater)
{
    Read(U"ж ф ф", { Teach(u"e"), Answer(StopAndDiscard) });
    EXPECT_EQ(flags, PageFlag::TrainingCancelled);
    session->SaveUserPatterns();
    EXPECT_FALSE(std::filesystem::exists(file));

    Read(U"ф", { Teach(u"g") });
    EXPECT_EQ(flags, CPageFlags());
    EXPECT_THAT(SavedNames(), ElementsAre("g"));
}

TEST_F(Training, GoesOnAfterAFailureInAStep)
{
    // The return type is spelled out because a body that only throws would be taken to return
    // void, which CStep does not accept.
    const auto fail = [](ITeacherInformation&, bool) -> TrainingAnswer { throw std::range_error("no more windows"); };
    EXPECT_THROW(Read(U"ж", { fail }), std::range_error);
    EXPECT_FALSE(isDialogOpen);
    EXPECT_EQ(Read(U"ж", { Teach(u"e") }), "e\n");
}

TEST_F(Training, AChangeOfStateWaitsForTheEndOfTheStep)
{
    const auto askForStop = [this](ITeacherInformation&, bool) {
        // The cast holds as long as the current line teacher is the training manager. The dialog
        // has to stay open until this step returns, and ф must not be asked about afterwards.
        static_cast<CTrainingManager&>(Vsk::Current<ILineTeacher>()).SetState(TrainingState::Stopped);
        EXPECT_TRUE(isDialogOpen);
        return Skip;
    };
    otherwise = [](ITeacherInformation&, bool) { return ADD_FAILURE() << "asked after the stop", Skip; };
    Read(U"жф", { askForStop });
}

TEST_F(Training, SavingFromWithinAStepLosesNothingThatIsTaughtLater)
{
    const auto saveAndTeach = [this](ITeacherInformation& teacher, bool canGoBack) {
        // The file is written in the middle of a page, with e in it; g has to reach the file at
        // the next saving.
        EXPECT_THAT(SavedNames(), ElementsAre("e"));
        EXPECT_TRUE(isDialogOpen);
        return Teach(u"g")(teacher, canGoBack);
    };
    Read(U"ж ф", { Teach(u"e"), saveAndTeach });
    EXPECT_THAT(SavedNames(), ElementsAre("e", "g"));
}

TEST_F(Training, RefusesNamesWithoutAnError)
{
    saysYes = false;
    const auto tryNames = [](ITeacherInformation& teacher, bool) {
        // Saying no to the new ligature counts as a refusal too. The seven refused names, with the
        // two below, leave three messages and one question, so some are turned down silently.
        for (const std::u16string_view name : { u"", u"ж", u"a b", u"abc", u"abcdefghijklmnopq" })
            EXPECT_FALSE(teacher.SetName(name)) << Vsk::ToUtf8(name);
        const CScopedSetting graphemes("GraphemesTrainingMode", "true");
        EXPECT_FALSE(teacher.SetName(u"nonsense") || teacher.SetName(u"UNKNOWN"));
        // Accepted while saysYes is still false, so no question stands in the way here. The step
        // then skips, and an accepted name without Train saves nothing.
        EXPECT_TRUE(teacher.SetName(u"a1"));
        return Skip;
    };
    Read(U"ж", { tryNames });
    using enum TrainingMessage;
    EXPECT_THAT(told, ElementsAre(CharacterIsNotInLanguage, CharacterIsNotInLanguage, LigatureIsTooLong));
    EXPECT_THAT(asked, ElementsAre(TrainingQuestion::CreateNewLigature));
    EXPECT_THAT(SavedNames(), ElementsAre());
}

TEST_F(Training, OffersToSaveWhatIsLeftOfADamagedFile)
{
    Read(U"ж ф", { Teach(u"e"), Teach(u"g") });
    session->SaveUserPatterns();
    const std::string damaged = folder / "damaged.ptn";
    std::filesystem::copy_file(file, damaged);
    std::filesystem::resize_file(damaged, std::filesystem::file_size(file) - 100);
    // No comes first: it leaves the file damaged, so the next registration has to ask again. After
    // yes the file is whole and opens unmodified.
    for (const bool answer : { false, true }) {
        saysYes = answer;
        session->ReleaseParams(session->RegisterParams(TeachingParams(damaged)));
        EXPECT_EQ(OpenUserPatterns(damaged)->GetAttributes(), answer ? 0 : IUserPattern::Modified);
    }
    EXPECT_THAT(asked, ElementsAre(TrainingQuestion::SaveConverted, TrainingQuestion::SaveConverted));
}

TEST_F(Training, FailsBeforeTheFirstQuestionWhenTheFileCannotBeSaved)
{
    // The second path is the folder itself. Registering alone has to fail, before a page is read.
    const std::string unwritable[] = { folder / "missing/book.ptn", folder / "" };
    for (const std::string& path : unwritable)
        EXPECT_THAT([&] { session->RegisterParams(TeachingParams(path)); }, FailsWith(Vsk::ERR_FILE)) << path;
    session->RegisterParams(TeachingParams(file));
    // Trying whether the file can be saved must not leave one behind.
    EXPECT_TRUE(std::filesystem::is_empty(folder / ""));
}

TEST_F(Training, SurvivesWhateverThePersonDoes)
{
    std::mt19937 random(1);
    const auto below = [&](int limit) { return static_cast<int>(random() % limit); };
    int stepCount = 0;
    otherwise = [&](ITeacherInformation& teacher, bool canGoBack) {
        ++stepCount;
        for (int moves = below(4); moves > 0; --moves) {
            const CRect allowed = teacher.GetAllowedRect();
            if (below(2) == 0)
                teacher.SetSelectionRect({ allowed.left, below(40) - 20, allowed.left + below(90), below(70) });
            else if (below(2) == 0 && teacher.HasNext())
                teacher.SelectNext();
            else if (teacher.HasPrevious())
                teacher.SelectPrevious();
            EXPECT_FALSE(teacher.GetSelectionRect().IsEmpty());
        }
        constexpr CPatternStyles Styles[] = {
            {}, {}, PatternStyle::Italic, PatternStyle::Bold, PatternStyle::Subscript
        };
        constexpr std::u16string_view Names[] = { u"a", u"O", u"-", u"7", u"fi", u"que", u"'" };
        teacher.SetStyleFlags(Styles[below(std::size(Styles))]);
        if (canGoBack && below(4) == 0)
            return Back;
        return below(3) > 0 && teacher.SetName(Names[below(std::size(Names))]) ? Train : Skip;
    };
    for (int round = 0; round < 3; ++round) {
        EXPECT_THAT(Read(U"«Fjфrd», жж... Vяй: “qюi” (ffжé) 1ж%\nTжy-ж'ф!"), testing::MatchesRegex(".+\n.+\n"));
        session->SaveUserPatterns();
        // Gives no error when nothing was trained and the file is missing.
        std::filesystem::remove(file);
    }
    // Guards against passing because hardly a question was asked.
    EXPECT_GT(stepCount, 50);
}

} // namespace
} // namespace Kestrel

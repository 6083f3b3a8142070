/*
 * These tests follow the module from start to end: the numbered steps that set it up, the one
 * session it gives out, the classes registered while it runs, and a close at process exit. The
 * rest ask its information classes about alphabets and drawing manners. One test terminates the
 * module, so those that create its classes directly call InitializeModule first and do not count
 * on the order of tests.
 */
#include "Graphemes/Cjk/DrawingManners.h"
#include "Graphemes/Graphemes.h"
#include "Graphemes/Translations/GlobalTranslationTable.h"
#include "Session/InitializerList.h"
#include "Support/Failures.h"

#include <Kestrel/RecognizerInfo.h>
#include <Kestrel/RecognizerSession.h>

namespace Kestrel {
namespace {

TEST(InitializerList, AFailedStepUndoesThoseBeforeItAndALaterRunStartsAgain)
{
    // The steps are lambdas without captures, so they can reach only static variables. These
    // outlive the test, hence the reset before use.
    static std::string log;
    static bool fails;
    log.clear();
    fails = true;
    CInitializerList list;
    // The steps are added as 3, 2, 1 to show that their numbers set the order, not the order of
    // adding. Undoing step 3 fails each time, while doing it fails only as long as the flag is
    // set.
    list.AddInitializer({ 3, [] { VSK_ASSERT(!fails); }, [] { VSK_FAIL(); } });
    list.AddInitializer({ 2, [] { log += "+2"; }, [] { log += "-2"; } });
    list.AddInitializer({ 1, [] { log += "+1"; }, [] { log += "-1"; } });
    // The number 2 is taken, and a duplicate is refused.
    EXPECT_THROW(list.AddInitializer({ 2 }), Vsk::CInternalError);

    EXPECT_THROW(list.DoInitialization(), Vsk::CInternalError);
    EXPECT_EQ(std::exchange(log, ""), "+1+2-2-1");
    fails = false;
    list.DoInitialization();
    // Step 3 is undone first and fails, yet the log shows that steps 2 and 1 are undone all the
    // same before the error comes out.
    EXPECT_THROW(list.DoDeinitialization(), Vsk::CInternalError);
    EXPECT_EQ(std::exchange(log, ""), "+1+2-2-1");

    list.RemoveInitializer(3);
    list.DoInitialization();
    // A step removed after it ran is no longer undone, so the log ends in "-2" without "-1".
    list.RemoveInitializer(1);
    list.DoDeinitialization();
    EXPECT_EQ(log, "+1+2-2");
    EXPECT_THROW(list.RemoveInitializer(1), Vsk::CInternalError);
}

TEST(Module, HasOneSessionAtATimeAndItsClassesOnlyWhileItRuns)
{
    // Both pointers live until the end of the statement, so the second call meets a session that
    // is still open.
    EXPECT_EQ(OpenSession(), OpenSession());
    EXPECT_TRUE(Vsk::IsRegisteredClassName(IRecognizerInfo::ClassName));
    TerminateModule();
    EXPECT_FALSE(Vsk::IsRegisteredClassName(IRecognizerInfo::ClassName));
    EXPECT_THAT([] { Vsk::CreateObject<IRecognizerInfo>(IRecognizerInfo::ClassName); },
                FailsWith(Vsk::ERR_UNKNOWN_CLASS));
}

TEST(Module, ASessionOfTheHostsOwnMayLeaveOutThreeOperations)
{
    // Six operations are overridden here. The three called below fall to the base class, which
    // throws.
    struct CHostSession final : IRecognizerSession {
        int RegisterParams(const CRecognizerParams&) override { return 1; }
        bool ReleaseParams(int, bool) override { return false; }
        CPageFlags RecognizePage(std::span<CPageBlock>, IRecognizerCallback*, const CTextLayer*) override { return {}; }
        std::vector<CCharacterAnswer> RecognizeCharacters(const CCharacterCell&, int) override { return {}; }
        void SetTrainingHost(ITrainingHost*) override {}
        void SaveUserPatterns() override {}
    };
    const auto session = Vsk::MakeObject<CHostSession>();
    EXPECT_THROW(session->AddUserWords(1, {}), Vsk::CInternalError);
    EXPECT_THROW(session->ClearUserWords(1), Vsk::CInternalError);
    EXPECT_THROW(session->PreloadPatterns(), Vsk::CInternalError);
}

TEST(ModuleDeathTest, ASessionInAStaticVariableClosesAtExit)
{
    // In this style the child process runs the test binary afresh, so it does not start from a
    // copy of the state that earlier tests left.
    GTEST_FLAG_SET(death_test_style, "threadsafe");
    const auto host = [] {
        // The static pointer is released inside std::exit, while a parameter set and a user
        // grapheme are still registered. A crash at that point would end the child with a signal
        // instead of code 0.
        static const auto session = OpenSession();
        session->RegisterParams({ CTextLanguage::FromNames("English") });
        AddUserGrapheme(u"qfj");
        std::exit(0);
    };
    EXPECT_EXIT(host(), testing::ExitedWithCode(0), "");
}

TEST(Module, TellsTheAlphabetsOfALanguage)
{
    InitializeModule();
    Vsk::CreateObject<IRecognizerSetup>(IRecognizerSetup::ClassName)->Setup();
    const auto info = Vsk::CreateObject<IRecognizerInfo>(IRecognizerInfo::ClassName);
    const Vsk::CUnicodeSet alphabet = info->GetLanguageAlphabets(CTextLanguage::FromNames("German"))[0];
    EXPECT_TRUE(alphabet.HasAllOf(u"aZß7,("));
    EXPECT_FALSE(alphabet.HasOneOf(u"ж\u2028"));
    for (const char16_t* text : { u"丁", u"한", u"กี่" })
        EXPECT_THAT(info->GetGraphemeTexts(GetGridByUnicodeName(text)), testing::ElementsAre(text));
    EXPECT_THAT(ListLanguages(), testing::Contains(testing::FieldsAre("German", testing::StartsWith("de"), true)));
    EXPECT_THAT(ListLanguages(), testing::Not(testing::Contains(testing::Field(&CLanguageInfo::name, "User"))));
}

TEST(Module, HidesTheAliasesAmongTheDrawingManners)
{
    InitializeModule();
    const auto manners = Vsk::CreateObject<IRecognizerDrawingManners>(IRecognizerDrawingManners::ClassName);
    EXPECT_EQ(manners->GetMannerName(manners->GetParentManner(manners->GetMannerByName("FangSong"))), "KaiShu");
    EXPECT_FALSE(manners->IsValidMannerName("Song2"));
    EXPECT_THROW(manners->GetParentManner(DrawingManners::Unknown), Vsk::CInternalError);

    // The set starts with Song alone and grows until a pass adds nothing. The text shows the
    // highest bit first, so the family is bits 1, 2, 3, 7 and 8.
    DrawingManners::MannerSet family(1 << DrawingManners::Song);
    while (DrawingManners::ExpandToDescendants(family)) {}
    EXPECT_EQ(family.to_string(), "110001110");
}

} // namespace
} // namespace Kestrel

// What each structural expert does for a page, in faces that the patterns were not made from.
#include "Context/Structural/StructSubstitutions.h"
#include "Patterns/RecognizerPatternsManager.h"
#include "Patterns/Structural/StructCode.h"
#include "Platform/Vsk/Strings.h"
#include "Script/Runtime/Assembly.h"
#include "Session/PrecompiledScripts.h"
#include "Support/ScopedSetting.h"
#include "Support/Session/RenderedPage.h"

#include <gmock/gmock.h>

#include <list>

namespace Kestrel {
namespace {

// Compares the assembly id inside the pattern file with that of the precompiled scripts, so it
// fails when one of the two was rebuilt without the other.
TEST(StructuralExperts, TheFilesHoldTheScriptsThatWereBuilt)
{
    EXPECT_EQ(CRecognizerPatternsManager().Share<CStructCode>("Normal")->GetAssembly().GetId(),
              Qel::GetPrecompiledScripts().assemblyId)
        << "run `kestrel-patterns structure`";
}

constexpr int LineCount = 6;

// Every line is printed and worn anew.
struct CWornPage {
    // Both the typeface that prints the page and, with the typesetting, what decides how closely
    // the letters stand.
    const char* font;
    CTypesetting typesetting;
    float threshold;
    std::string line;
};

// With the expert whose setting is named, and with no other. Without one, the first level alone has a say.
int CountRightWords(const CWornPage& page, std::string_view expert, CProcessingFlags flags = {})
{
    // A list builds each setting in place and never moves it, and it keeps all of them in force
    // until the page has been read.
    std::list<CScopedSetting> settings;
    // Each of the five is set outright, so a name that matches none of them turns them all off. An
    // expert missing from this list would never be switched on by its name.
    for (const char* name : { "UseStructRegularDiffPatterns", "UseStructLindivDiffPatterns",
                              "UseStructApprovedSubstitutionBonus", "UseStructHelveticOne", "UseStructCheckMerge" })
        settings.emplace_back(name, name == expert ? "true" : "false");
    CRecognizerParams params = ParamsFor("English");
    params.processingFlags |= flags;

    // The same line is set six times. Each char is widened on its own, so the line has to be plain
    // ASCII.
    std::u32string text;
    for (int line = 0; line < LineCount; ++line)
        text.append(line == 0 ? U"" : U"\n").append(page.line.begin(), page.line.end());
    // The seed is fixed, so two calls with the same page read the same damaged image, and a
    // difference between their counts comes from the settings or flags alone.
    const CDegradation scan{ .blur = 0.9F, .threshold = page.threshold, .grain = 0.2F, .blotches = 0.25F, .seed = 1 };
    const std::string read = CRenderedPage(RenderText(CTypeface(page.font), text, page.typesetting, scan)).Read(params);
    const std::vector<std::string_view> words = Vsk::Split(page.line);
    // Counts the words read that occur anywhere in the line; their place is not checked. A line of
    // four words thus gives 24 when all six copies are read rightly.
    return std::ranges::count_if(Vsk::Split(read, " \n"),
                                 [&](auto word) { return std::ranges::count(words, word) > 0; });
}

// In serif type only its shape tells whether a word begins with an l or with an I.
TEST(StructuralExperts, TheFirstLevelSettlesAFirstLetter)
{
    const CWornPage page{ "PTF55F.ttf", { .pointSize = 10 }, 0.4F, "run lsof lvm ldd lpr for Iago Iolcos Ieyasu" };
    EXPECT_GT(CountRightWords(page, ""), CountRightWords(page, "", ProcessingFlag::NoStructuralPatterns));
}

// A 1 and a J resemble the halves of a U, and the bars of a bold numeral those of an H.
TEST(StructuralExperts, TheFirstLevelKeepsTwoStrokesApart)
{
    // The whole text is compared here, not a count of words, and the settings are left as they
    // are.
    const auto read = [](const char* font, float pointSize, std::u32string_view line) {
        const CDegradation scan{ .blur = 0.6F };
        return CRenderedPage(RenderText(CTypeface(font), line, { .pointSize = pointSize }, scan)).Read();
    };
    EXPECT_EQ(read("LiberationSans-Regular.ttf", 8, U"01 Jun          Balance brought forward              1,204.18"),
              "01 Jun Balance brought forward 1,204.18\n");
    EXPECT_EQ(read("DejaVuSans-Bold.ttf", 12, U"Henry III and Louis II"), "Henry III and Louis II\n");
}

// The comparison is strict, so each line must be hard enough that the first level alone gets some
// words wrong. A line it reads perfectly would leave the expert nothing to gain.
TEST(StructuralExperts, EachTurnsWrongWordsIntoRightOnes)
{
    const char* const names = "Arnside Karnak Bernal Dornoch Hamlyn Marclay Tarvvin Camden corner";
    const std::pair<const char*, CWornPage> cases[] = {
        { "UseStructRegularDiffPatterns",
          { "Caladea-Regular.ttf",
            { .pointSize = 6 },
            0.38F,
            "$HOME $5.10, $PATH; 1,250.75 No.5, (GST) 8.5, 3:15; $S8 {a}" } },
        { "UseStructLindivDiffPatterns",
          { "Yrsa-Regular.ttf", { .pointSize = 10, .tracking = -0.08F }, 0.36F, names } },
        { "UseStructApprovedSubstitutionBonus",
          { "Lato-Regular.ttf", { .pointSize = 8 }, 0.4F, "GST GATS GOLD GUP $ALE $HOP $END Gity Ghair Goat" } },
        { "UseStructHelveticOne", { "PTS55F.ttf", { .pointSize = 8 }, 0.5F, "see make(1), press F1 in X11" } },
        { "UseStructCheckMerge", { "Yrsa-Regular.ttf", { .pointSize = 10 }, 0.36F, "modern corner burn yarn stern" } },
    };
    for (const auto& [expert, page] : cases)
        EXPECT_GT(CountRightWords(page, expert), CountRightWords(page, "")) << expert;
}

// The dictionary knows both words of each pair, so the shape alone must tell them apart.
TEST(StructuralExperts, TheMergeCheckFindsTheLettersRunTogetherAndNoOthers)
{
    // The second line holds the twins of the first, rn against m. A check that leaned to one side
    // would pass one line and fail the other.
    for (const char* line : { "modern corner stern yarn", "modem comer stem yam" }) {
        const CWornPage page{ "Caladea-Bold.ttf", { .pointSize = 10 }, 0.36F, line };
        // Four words on six lines make 24, of which three may be wrong, so at least 21 must be
        // right.
        EXPECT_GE(CountRightWords(page, "UseStructCheckMerge"), 4 * LineCount - 3) << line;
    }
}

TEST(StructuralExperts, ListedCellsPayNoSubstitutionPenalty)
{
    // With the penalty lifted from every listed cell the expert gains nothing over the first
    // level; with a single far cell listed it still does.
    const CWornPage page{ "Lato-Regular.ttf", { .pointSize = 8 }, 0.4F, "$ALE $HOP Gity Ghair" };
    const auto countWithout = [&](const char* cells) {
        // The setting must be in place before the init call takes it up, and both must come before
        // the page is read.
        const CScopedSetting setting("NoStructSubstitutionPenaltyArcs", cells);
        InitStructSubstitutionPenaltyArcs();
        return CountRightWords(page, "UseStructApprovedSubstitutionBonus");
    };
    // The list may hold empty items and blanks around a dash. This one covers 0 and everything
    // from 1 to 999999.
    EXPECT_EQ(countWithout("0, ,1 - 999999"), CountRightWords(page, ""));
    EXPECT_GT(countWithout("999999"), CountRightWords(page, ""));
    // A range that runs backwards is refused with an exception, not skipped.
    EXPECT_THROW(countWithout("5-2"), Vsk::CException);
}

TEST(StructuralExperts, ThoseThatAreOffByDefaultDoNoHarm)
{
    // None of these names is among those that CountRightWords sets, so they stay on while it reads
    // the page.
    std::list<CScopedSetting> settings;
    for (const char* name : { "UseStructMergeEstimations2", "UseStructHypothesesCompare2",
                              "UseStructResultInGenerator2", "UseEquivalentSticks", "UseStructApprovalBonus2" })
        settings.emplace_back(name, "true");
    const CWornPage page{ "PTF56F.ttf", { .pointSize = 11 }, 0.6F, "morning rinse and bring nine men" };
    // Six words on six lines make 36, and two may be wrong.
    EXPECT_GE(CountRightWords(page, "UseStructLindivDiffPatterns"), 6 * LineCount - 2);
}

} // namespace
} // namespace Kestrel

// kestrel-patterns with a recipe small enough for a test.

#include "Patterns/Omnifont/OmnifontPatterns.h"
#include "Patterns/Stores/PatternsManager.h"
#include "Platform/Vsk/Files.h"
#include "Rendering/RenderedText.h"
#include "Support/TemporaryFolder.h"

#include <fstream>
#include <gmock/gmock.h>
#include <sys/wait.h>

namespace Kestrel {
namespace {

constexpr const char* Recipe = R"(
[faces some]
1 LiberationSerif-Regular.ttf LiberationSans-Regular.ttf
[characters some]
1 c e l
[shapes sticks]
| plain l
[patterns Part]
faces some 1
characters some 1
shapes sticks
samples 200
patterns 2
non-characters 0.5
blur 0.02 0.05
distortion 1
)";

// Returns the exit code.
int Build(const CTemporaryFolder& folder, const std::string& recipe, const std::string& launcher = "",
          const std::string& units = "")
{
    // The unnamed stream is closed at the end of this statement, so the recipe is complete on disk
    // before the command below reads it.
    std::ofstream(folder / "recipe.txt") << recipe;
    const std::string command = "cd " + folder.Path() + " && " + launcher
                                + " '" KESTREL_PATTERNS_PROGRAM "' build --recipe recipe.txt --folder . 2>errors "
                                + units;
    // The result of system is a wait status, from which the exit code has to be taken.
    return WEXITSTATUS(std::system(command.c_str()));
}

std::string ReadText(const std::string& path)
{
    const Vsk::CMappedFile file(path);
    return { file.Bytes().begin(), file.Bytes().end() };
}

TEST(PatternTool, MakesPatternsThatReadAndTheSameOnesOnAnyNumberOfProcessors)
{
    const CTemporaryFolder folder;
    const CTemporaryFolder again;
    ASSERT_EQ(Build(folder, Recipe), 0);
    // Pinned to one processor, this build must give the same bytes as the free one. The processor
    // this test runs on is surely one that it may use, which a fixed number might not be.
    ASSERT_EQ(Build(again, Recipe, "taskset -c " + std::to_string(sched_getcpu())), 0);
    for (const char* name : { "Part.pat", "Part.pts" })
        EXPECT_TRUE(ReadText(folder / name) == ReadText(again / name)) << name;

    const auto store = CPatternsManager(folder.Path()).Share<COmnifontPatterns>("Part");
    const auto read = [&](const char* font, std::u32string_view text) {
        CRecResult result;
        store->RecognizeFeatures(result, CRecognizerImage(RenderCell(CTypeface(font), text)), ScriptPosition::Normal,
                                 true);
        return result.empty() ? "" : GetGridNameUtf8(result.front().grid);
    };
    EXPECT_EQ(read("LiberationSerif-Regular.ttf", U"e"), "e");
    EXPECT_EQ(read("LiberationSerif-Regular.ttf", U"l"), "l");
    EXPECT_EQ(read("LiberationSans-Regular.ttf", U"l"), "|");
}

TEST(PatternTool, AnAdditionLeavesTheOtherPatternsAsTheyAreAndIsRemadeAlone)
{
    const auto withLetters = [](const std::string& letters) {
        // The brackets make a std::string first; without them two pointers to characters would be
        // added.
        return Recipe + ("[characters more]\n1 c " + letters + "\n[addition More]\ncharacters more 1\nto Part\n");
    };
    const auto listDistances = [](const CTemporaryFolder& folder) {
        const CRecognizerImage cell(RenderCell(CTypeface("LiberationSerif-Regular.ttf"), U"ε"));
        const auto store = CPatternsManager(folder.Path()).Share<COmnifontPatterns>("Part");
        std::map<std::string, int> distances;
        // Maps the name of each grapheme to the distance between its best pattern and a drawn ε.
        for (const GridId grid : store->GetGraphemes())
            distances[GetGridNameUtf8(grid)] = store->FindBestPatternOfGrapheme(grid, cell, true).distance;
        return distances;
    };
    const CTemporaryFolder folder;
    ASSERT_EQ(Build(folder, Recipe), 0);
    const std::map<std::string, int> before = listDistances(folder);
    ASSERT_EQ(Build(folder, withLetters("λ"), "", "More"), 0);
    // The second addition takes the place of the first: were anything of λ left, the maps compared
    // below would differ by more than E1.
    ASSERT_EQ(Build(folder, withLetters("ε"), "", "More"), 0);

    std::map<std::string, int> after = listDistances(folder);
    EXPECT_LT(after.at("E1"), after.at("C"));
    after.erase("E1");
    EXPECT_EQ(after, before);

    const CTemporaryFolder atOnce;
    ASSERT_EQ(Build(atOnce, withLetters("ε")), 0);
    // Remaking Part alone must keep the addition that the folder already has, and so give the same
    // files as a build of everything at once.
    ASSERT_EQ(Build(folder, withLetters("ε"), "", "Part"), 0);
    for (const char* name : { "Part.pat", "Part.pts" })
        EXPECT_TRUE(ReadText(folder / name) == ReadText(atOnce / name)) << name;
}

TEST(PatternTool, SaysWhatIsWrongWithARecipe)
{
    const std::pair<const char*, const char*> cases[] = {
        { "samples many", "recipe.txt:17: \"many\" is not a number" },
        { "faces others 1", "recipe.txt:17: unknown name \"others\"" },
        { "[faces lost]\n1 Lost.ttf\n[patterns Bold]\nfaces lost 1", "Lost.ttf: the font is not installed" },
    };
    // None of the additions ends in a line break, so the last line of a recipe must be understood
    // without one.
    for (const auto& [addition, message] : cases) {
        const CTemporaryFolder folder;
        EXPECT_EQ(Build(folder, std::string(Recipe) + addition), 1);
        EXPECT_THAT(ReadText(folder / "errors"), testing::HasSubstr(message));
    }
}

} // namespace
} // namespace Kestrel

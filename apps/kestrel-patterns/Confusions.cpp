#include "Confusions.h"

#include "Parallel.h"
#include "Patterns/Raster/RasterPatterns.h"
#include "Patterns/Stores/PatternsManager.h"
#include "Recognizers/Omnifont/Qualities.h"
#include "Samples/SampleSource.h"

#include <cstdio>

namespace Kestrel {
namespace {

constexpr std::string_view Heading =
    "// A grapheme that the raster patterns read with confidence, then what it has turned out to be. Such an answer "
    "is\n"
    "// compared with these alone; one without a row is compared with all omnifont patterns.\n"
    "// Made by `kestrel-patterns confusions`.\n";

constexpr size_t CellsPerSet = 150'000;
// The cache is surer of a look-alike than the raster patterns are, and its answers are checked by the same table.
constexpr int LeastAnswer = GoodConfidence - 5;
// A grapheme that was read less often has not shown all its confusions.
constexpr int MinAnswers = 200;
// A rarer confusion is taken for an accident.
constexpr int MinConfusions = 2;
constexpr int AnswersPerConfusion = 1000;

// Every run builds the table, with all accented forms of its pairs. The other scripts would add a third to its start.
constexpr Scripts ListedScripts{ Script::Latin, Script::Cyrillic, Script::Greek, Script::Armenian };

// By what was read, then by what was shown.
using CTally = std::map<GridId, std::map<GridId, int>>;

struct CReading {
    GridId shown = NoGrid;
    // Every confident answer, since another alphabet or face may let any of them lead.
    CGridSet answers;
};

void AddSet(CSampleSet set, std::string_view patternSet, const std::string& folder, CTally& tally)
{
    // Cells that the patterns have not seen.
    set.seed = ~set.seed;
    const CSampleSource source(set);
    if (std::ranges::any_of(source.Shapes(),
                            [](const auto& shape) { return !shape.second.scripts.HasAny(ListedScripts); }))
        return;
    const CPatList graphemes(source.ListGraphemes());
    const std::shared_ptr patterns = CPatternsManager(folder).Share<CRasterPatterns>(patternSet, &graphemes);
    std::vector<CReading> readings(std::min(CellsPerSet, source.GetLetterCount()));
    ParallelFor(readings.size(), 256, [&](size_t index) {
        const CLabelledCell cell = source.MakeCell(index * source.GetLetterCount() / readings.size());
        CRecResult result;
        patterns->Recognize(result, CRecognizerImage(cell.image), ScriptPosition::Normal, true);
        readings[index].shown = cell.grid;
        for (const CRecVariant& variant : result)
            if (variant.quality >= LeastAnswer)
                readings[index].answers.Add(variant.grid);
    });
    for (const CReading& reading : readings)
        for (const GridId answer : reading.answers)
            ++tally[answer][reading.shown];
}

} // namespace

void PrintConfusionTable(const CRecipe& recipe, const std::string& folder)
{
    CTally tally;
    for (const CSampleSet& set : recipe.patternSets)
        if (set.name == "Normal" || set.name == "Bold" || set.name == "Italic")
            AddSet(set, set.name, folder, tally);
    AddSet(recipe.GetSet("alphabets"), "Normal", folder, tally);

    std::string table(Heading);
    for (auto& [read, counts] : tally) {
        const int rightAnswers = counts[read];
        if (rightAnswers < MinAnswers)
            continue;
        table += GetGridNameUtf8(read);
        for (const auto& [shown, count] : counts)
            if (shown != read && count >= std::max(MinConfusions, rightAnswers / AnswersPerConfusion))
                table += ' ' + GetGridNameUtf8(shown);
        table += '\n';
    }
    std::fputs(table.c_str(), stdout);
}

} // namespace Kestrel

/*
 * Measures how well a folder of patterns reads cells whose graphemes are known. Each cell of a
 * sample set is rendered, read against the alphabet of its script and compared with its label;
 * cells without a grapheme test whether rubbish is rejected. One checker reads both the clean and
 * the degraded set, so its confusions and its speed cover the two together, while the scores are
 * kept apart. The patterns must be loaded and made current before the first cell is read.
 */
#include "Check.h"

#include "Patterns/RecognizerPatternsManager.h"
#include "Recognizers/SingleCharRecognizer.h"
#include "Samples/SampleSource.h"
#include "Structure/CheckStructure.h"

#include <chrono>
#include <cstdio>

namespace Kestrel {
namespace {

// Later stages do not take a cell for a letter at this confidence or below.
constexpr int RejectedConfidence = 35;
constexpr int GoodConfidence = 45;
constexpr int SureConfidence = 50;
constexpr size_t ShownConfusions = 40;

// Counts how many of a number of cases meet a condition: 3 of 4 give 75 %. With no cases at all
// the divisor becomes 1 and the share 0.
struct CShare {
    int count = 0;
    int total = 0;

    void Add(bool counts)
    {
        count += counts;
        ++total;
    }
    double Percent() const { return 100.0 * count / std::max(total, 1); }
};

// The first three shares have the same total, the letters shown. A sure answer is also a good one,
// and a good one is also right, so the shares can only fall in that order.
struct CScore {
    CShare right;
    CShare good;
    CShare sure;
    CShare rejected; // of the non-characters
};

class CChecker {
public:
    CScore Check(const CSampleSet& set);
    void PrintConfusions() const;
    // Only the time spent in Read counts, not the rendering of the cells.
    double GetCellsPerSecond() const { return cellCount_ / readingTime_.count(); }

private:
    std::map<std::pair<GridId, GridId>, int> confusions_; // by what was shown and what was read
    std::chrono::duration<double> readingTime_{};
    int cellCount_ = 0;

    CCharacterAnswer Read(const CMetricImage& cell, const CGridSet& alphabet, const CSampleSet& set);
};

// Collects the graphemes of the source that belong to the script. A shape shared by two scripts
// gets into both alphabets.
CGridSet GetAlphabet(const CSampleSource& source, Script script)
{
    CGridSet alphabet;
    for (const auto& [grid, shape] : source.Shapes())
        if (shape.scripts.Has(script))
            alphabet.Add(grid);
    return alphabet;
}

CCharacterAnswer CChecker::Read(const CMetricImage& cell, const CGridSet& alphabet, const CSampleSet& set)
{
    const CGridSet none;
    CharacterRequestFlags flags = CharacterRequestFlag::Thorough;
    // Tells the recognizer that the cell is italic if the set's print was straightened.
    flags.Set(CharacterRequestFlag::Italic, set.print.effect == PrintEffect::Straightened);

    // The clock covers preparing the task as well as recognizing it, but not making the cell.
    const auto start = std::chrono::steady_clock::now();
    const CCharacterTask task = PrepareCharacterTask(cell.image, cell.baseLineOffset, cell.xHeight, flags);
    const std::vector<CCharacterAnswer> answers = RecognizeCharacterTask(
        task, CRecognizerStores::ForTextType(task.textType), alphabet, { none, none, none, none, alphabet });
    readingTime_ += std::chrono::steady_clock::now() - start;
    ++cellCount_;
    // Only the first answer is judged. No answer becomes UnknownGrid, which makes a letter count
    // as wrong and shows up among the confusions.
    return answers.empty() ? CCharacterAnswer{ UnknownGrid } : answers.front();
}

CScore CChecker::Check(const CSampleSet& set)
{
    const CSampleSource source(set);
    const CGridSet latin = GetAlphabet(source, Script::Latin);
    const CGridSet cyrillic = GetAlphabet(source, Script::Cyrillic);
    CScore score;
    for (size_t number = 0; number < source.GetCount(); ++number) {
        const CLabelledCell cell = source.MakeCell(number);
        // A cell of both scripts is read with the Latin alphabet, and one of neither with the
        // Cyrillic.
        const CCharacterAnswer answer = Read(cell.image, cell.scripts.Has(Script::Latin) ? latin : cyrillic, set);
        // A non-character has no right answer, so only the confidence is judged: 35 passes as
        // rejected, 36 does not. It must not reach the shares of letters below.
        if (cell.grid == NoGrid) {
            score.rejected.Add(answer.confidence <= RejectedConfidence);
            continue;
        }
        const bool isRight = answer.grid == cell.grid;
        score.right.Add(isRight);
        score.good.Add(isRight && answer.confidence >= GoodConfidence);
        score.sure.Add(isRight && answer.confidence >= SureConfidence);
        if (!isRight)
            ++confusions_[{ cell.grid, answer.grid }];
    }
    std::printf("%s: %d letters, %.2f%% right, %.1f%% at %d or more, %.1f%% at %d or more\n", set.name.c_str(),
                score.right.total, score.right.Percent(), score.good.Percent(), GoodConfidence, score.sure.Percent(),
                SureConfidence);
    return score;
}

void CChecker::PrintConfusions() const
{
    std::vector<std::pair<std::pair<GridId, GridId>, int>> sorted(confusions_.begin(), confusions_.end());
    // Most frequent first; pairs with equal counts stay in the order of the map, so the output is
    // the same from run to run.
    std::ranges::stable_sort(sorted, std::greater(), [](const auto& entry) { return entry.second; });
    // The minimum keeps resize from padding a short list with empty pairs.
    sorted.resize(std::min(sorted.size(), ShownConfusions));
    for (const auto& [pair, count] : sorted) {
        std::printf("%6d  %s read as %s\n", count, GetGridNameUtf8(pair.first).c_str(),
                    GetGridNameUtf8(pair.second).c_str());
    }
}

} // namespace

void CheckPatterns(const CRecipe& recipe, const std::string& folder)
{
    CRecognizerPatternsManager patterns(folder);
    // Read names no manager when it asks for its stores, so this one has to be current for as long
    // as cells are read.
    const Vsk::CScopedCurrent<CRecognizerPatternsManager> current(patterns);
    // Done before the first timed cell, so that what is loaded here does not lower the measured
    // speed.
    patterns.PreloadPatterns({});

    CChecker checker;
    const CScore clean = checker.Check(recipe.GetSet("clean"));
    const CScore degraded = checker.Check(recipe.GetSet("degraded"));
    checker.PrintConfusions();
    CheckStructuralPatterns(recipe.GetSet("look-alikes"));
    // The rejected share is taken from the degraded set alone.
    std::printf("clean=%.1f%% degraded=%.1f%% noncharacters_rejected=%.1f%% cells_per_second=%.0f\n",
                clean.right.Percent(), degraded.right.Percent(), degraded.rejected.Percent(),
                checker.GetCellsPerSecond());
}

} // namespace Kestrel

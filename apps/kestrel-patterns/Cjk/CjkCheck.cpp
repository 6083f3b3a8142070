/*
 * Reads CJK cells with a finished collection and reports how often the answer is right and which
 * stage earned it. For each set the commonest graphemes are rendered, read and compared with their
 * labels. A right answer is traced back through the recognizer's searches to the stage that
 * decided it, and its distances are kept for percentiles; a wrong one is counted as a confusion.
 * Deciders, confusions and speed add up over both sets, while the percentiles are printed and
 * cleared after each.
 */
#include "Cjk/CjkCheck.h"

#include "Cjk/Cells/CjkCollectionCharRecognizer.h"
#include "Cjk/CjkSampleSource.h"
#include "Graphemes/Cjk/SymbolFrequency.h"
#include "Images/Cell/ImageInspectors.h"
#include "Patterns/Stores/PatternsManager.h"
#include "Training/Sample.h"
#include <Kestrel/Utf8.h>

#include <algorithm>
#include <cstdio>
#include <ctime>
#include <map>

namespace Kestrel {
namespace {

// A limit on graphemes, not cells: with 2 samples each, up to 6000 cells are read for a set.
constexpr size_t CheckedCount = 3000;
constexpr size_t ShownConfusions = 30;

// A language that is not named here keeps the default modes.
CCjkRecognitionModes GetModes(const std::string& language)
{
    CCjkRecognitionModes modes;
    modes.cjk.Set(CjkLevelMode::SimpleFirst, language == "ja");
    if (language == "zh_Hant")
        modes.language = CjkLanguageIndex::ChineseTraditional;
    if (language == "ko")
        modes.language = CjkLanguageIndex::Korean;
    return modes;
}

// The commonest of the graphemes that the recipe gives a frequency.
std::vector<size_t> ChooseGraphemes(const std::vector<CSampleGrapheme>& graphemes)
{
    std::vector<size_t> chosen;
    for (size_t i = 0; i < graphemes.size(); ++i)
        if (graphemes[i].frequency > 0)
            chosen.push_back(i);
    // Sorts by falling frequency, then by rising frequency class, with unclassed graphemes last.
    // Frequency 5 in class 900 comes before frequency 2 in class 10. The result holds indices into
    // the source's graphemes, which MakeCell expects.
    std::ranges::stable_sort(chosen, {}, [&](size_t i) {
        return std::pair(-graphemes[i].frequency, GetFrequencyClass(graphemes[i].grid).value_or(INT32_MAX));
    });
    chosen.resize(std::min(chosen.size(), CheckedCount));
    return chosen;
}

// An empty list is led by nothing, so Best is not asked for in that case.
bool IsLedBy(const CCandidateSearch& search, GridId grid)
{
    return !search.List().IsEmpty() && search.List().Best().pattern.grid == grid;
}

// Only the thorough stage compares the better part of a scan's step at a time.
bool HasScanned(const CGeneralSearch& search, const CCjkLevelLimits& limits)
{
    // True if some stage compared more than two thirds of a scan step. With a step of 300, 200
    // comparisons are not enough and 201 are. Whole numbers avoid rounding.
    return std::ranges::any_of(
        search.Universal().Stages(),
        [&](const CStageSummary& stage) { return 3 * stage.compared > 2 * limits.scanStep; });
}

// Refers to the collection without owning it, so the collection must outlive the checker.
class CChecker {
public:
    CChecker(const CCjkCollectionPatterns& collection, const CCjkRecognitionModes& modes)
        : collection_(collection), modes_(modes)
    {
    }

    // Returns the percentage of right answers.
    double Check(const CSampleSet& set);
    void PrintFindings() const;
    // std::clock counts processor time, so the figure is cells for each second of processor time.
    double GetCellsPerSecond() const { return static_cast<double>(cellCount_) * CLOCKS_PER_SEC / readingTime_; }

private:
    const CCjkCollectionPatterns& collection_;
    CCjkRecognitionModes modes_;
    int cellCount_ = 0;
    std::clock_t readingTime_ = 0;
    std::map<std::pair<GridId, GridId>, int> confusions_; // by what was shown and what was read
    std::map<std::string, int> deciders_;
    // Check empties this after printing, whereas the two maps above go on counting through all
    // sets.
    std::map<std::string, std::vector<int>> measures_; // of the right answers of one set

    bool Read(const CMetricImage& image, GridId grid);
    const char* FindDecider(const CRecognizerImage& cell, const CCjkCollectionCharRecognizer& recognizer,
                            const CRecResult& result) const;
};

// The stage without which a right answer would have been missed, or else the one that ended the search.
const char* CChecker::FindDecider(const CRecognizerImage& cell, const CCjkCollectionCharRecognizer& recognizer,
                                  const CRecResult& result) const
{
    // The tests go from the earliest way out to the last, and the first that fits gives the name,
    // so their order matters. The result must not be empty; Read calls this only for a right
    // answer.
    if (recognizer.IsHighQualityAnswer())
        return "high-quality stage";
    const CRecVariant& answer = result.front();
    const CCjkHeuristics& heuristics = GetCjkHeuristics(modes_.language);
    const CGeneralSearch& cjk = recognizer.HighQualityStage().CjkSearch();
    const CGeneralSearch& simple = recognizer.HighQualityStage().SimpleSearch();
    // If neither feature search listed the grapheme, it was brought in later. A font search that
    // scanned gets the credit, otherwise the neighbours do.
    if (!cjk.Universal().List().HasGrapheme(answer.grid) && !simple.Universal().List().HasGrapheme(answer.grid))
        return HasScanned(recognizer.FontSearch(), heuristics.font) ? "font level" : "neighbours";

    if (result.size() > 1) {
        const CPatIdPair pair = OrderPatIds(CPatId(answer.grid), CPatId(result[1].grid));
        // Rules are looked up by the ordered pair, whichever of the two variants won. Only a rule
        // with derived features can owe its outcome to the roots.
        const CCommonDifPattern* const rule = collection_.SecondLevel().Data().pairPatterns.Find(pair);
        if (rule != nullptr && !rule->dFeatures.empty()) {
            const bool isFirst = pair.first.grid == answer.grid;
            // Compares the pair again without the roots. The bool serves as an index, so the
            // variants go in the order of the pair: if the answer is second there, result[1] comes
            // first and result[0] second.
            const int withoutRoots = rule->Compare(result[!isFirst], result[isFirst], { cell, CjkImageInspector() });
            // Zero or more favours the first of the pair. If the answer is the second and the
            // comparison gives 12, the other grapheme would have won, so the roots decided.
            if ((withoutRoots >= 0) != isFirst)
                return "roots";
        }
    }
    // If the answer did not lead the list of its own level, the second level must have moved it to
    // the front.
    if (collection_.Simple().Graphemes().Has(answer.grid))
        return IsLedBy(simple.Universal(), answer.grid) ? "simple level" : "second level";
    if (!IsLedBy(cjk.Universal(), answer.grid))
        return "second level";
    return HasScanned(cjk, heuristics.cjk) ? "universal scan" : "fast raster";
}

bool CChecker::Read(const CMetricImage& image, GridId grid)
{
    // The time includes building the recognizer image but not rendering the cell, which is done
    // before the call.
    const std::clock_t start = std::clock();
    const CRecognizerImage cell(image);
    CRecResult result;
    // The recognizer writes its answers into result. Both are still needed below, where
    // FindDecider looks into the searches.
    CCjkCollectionCharRecognizer recognizer(cell, collection_, result, modes_);
    recognizer.Recognize();
    readingTime_ += std::clock() - start;
    ++cellCount_;

    if (result.empty() || result.front().grid != grid) {
        // An empty result counts as a confusion with UnknownGrid.
        ++confusions_[{ grid, result.empty() ? UnknownGrid : result.front().grid }];
        return false;
    }
    ++deciders_[FindDecider(cell, recognizer, result)];
    const CRecVariant& answer = result.front();
    measures_["quality"].push_back(answer.quality);
    measures_["percent"].push_back(answer.percent);
    measures_["feature distance"].push_back(answer.general.distance);
    measures_["raster distance"].push_back(answer.generalRaster.distance);
    measures_["font distance"].push_back(answer.cjkFont.distance);
    return true;
}

double CChecker::Check(const CSampleSet& set)
{
    const CCjkSampleSource source(set);
    int count = 0;
    int right = 0;
    // Every chosen grapheme is shown as often as the set has samples, and each cell adds to count
    // whether it is read rightly or not.
    for (const size_t grapheme : ChooseGraphemes(source.Graphemes()))
        for (int number = 0; number < static_cast<int>(set.samples); ++number, ++count)
            right += Read(source.MakeCell(grapheme, number).image, source.Graphemes()[grapheme].grid);
    std::printf("%s: %d of %d cells right; the 5th, 50th and 95th percentile of their\n", set.name.c_str(), right,
                count);
    // Takes the measures out and leaves an empty map, so the next set starts afresh. The map taken
    // out lives until the loop ends.
    for (const auto& [name, values] : std::exchange(measures_, {}))
        std::printf("  %-17s %4d %4d %4d\n", name.c_str(), GetQuantile(values, 0.05F), GetQuantile(values, 0.5F),
                    GetQuantile(values, 0.95F));
    return 100.0 * right / std::max(count, 1);
}

// Meant to be called after all sets are read, since it prints the totals of them all.
void CChecker::PrintFindings() const
{
    for (const auto& [name, count] : deciders_)
        std::printf("%6d  decided by the %s\n", count, name.c_str());
    std::vector<std::pair<std::pair<GridId, GridId>, int>> sorted(confusions_.begin(), confusions_.end());
    std::ranges::stable_sort(sorted, std::greater(), [](const auto& entry) { return entry.second; });
    sorted.resize(std::min(sorted.size(), ShownConfusions));
    for (const auto& [pair, count] : sorted)
        std::printf("%6d  %s read as %s\n", count, Vsk::ToUtf8(GetGridUnicode(pair.first)).c_str(),
                    Vsk::ToUtf8(GetGridUnicode(pair.second)).c_str());
}

} // namespace

void CheckCjkPatterns(const CRecipe& recipe, const std::string& language, const std::string& folder)
{
    const CSampleSet& clean = recipe.GetSet(language + "-clean");
    // The alphabet comes from the clean set, and the same collection also reads the degraded one.
    const CPatList alphabet(CCjkSampleSource::ListAlphabet(clean));
    CPatternsManager files(folder);
    // Korean has a collection of its own; the other languages share \"Normal\".
    const auto collection = files.Share<CCjkCollectionPatterns>(language == "ko" ? "Korean" : "Normal", &alphabet);

    CChecker checker(*collection, GetModes(language));
    const double cleanShare = checker.Check(clean);
    const double degradedShare = checker.Check(recipe.GetSet(language + "-degraded"));
    checker.PrintFindings();
    std::printf("%s: clean=%.2f%% degraded=%.2f%% cells_per_second=%.0f\n", language.c_str(), cleanShare, degradedShare,
                checker.GetCellsPerSecond());
}

} // namespace Kestrel

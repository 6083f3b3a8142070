/*
 * Fits small linear rules that separate two graphemes, or the upright and italic forms of one. For
 * pairs, the cells are read with the store and near rivals noted as contests, which are then
 * grouped by pair and thinned out. The cells still needed are made again and measured, and a rule
 * is fitted to each group. The parallel steps write to a slot of their own per item, and random
 * choices and insertions happen between them in a fixed order, so thread timing does not affect
 * the result.
 */
#include "Training/DifferenceTraining.h"

#include "Graphemes/Shapes/NamedGridSets.h"
#include "Parallel.h"
#include "Training/LinearRule.h"

#include <deque>

namespace Kestrel {
namespace {

// A rival that is farther than this behind the right grapheme is not compared with it when a page is read.
constexpr int WidestContest = 110;
constexpr size_t MaxRivals = 3;
constexpr size_t MaxExamples = 4000;
// A pair needs this many mistakes, and examples of either side, to get a rule.
constexpr int MinMistakes = 8;
constexpr int MinExamplesOfEachSide = 40;
constexpr int MaxPairTerms = 8;
// Every so many examples, one is kept back to try the rule on.
constexpr size_t TrialInterval = 4;

constexpr int MaxItalicTerms = 3;
constexpr float MinItalicAccuracy = 0.95F;

// A sample of one grapheme of a pair that the other came close to.
struct CContest {
    CCompactPatIdPair pair;
    size_t cell = 0;
    // How much nearer the right grapheme was.
    int lead = 0;
    // Whether the store, asked about the two, prefers the right grapheme.
    bool isWon = false;
    CRuleExample example;
};

// A few pixels have no shape to speak of. A rule would overturn what their size and place say.
bool AreSmallMarks(GridId first, GridId second)
{
    return SmallPunctuationClassifierGrids().Has(first) && SmallPunctuationClassifierGrids().Has(second);
}

// Gives nothing when the right grapheme is not among the answers left after pruning, since a rule
// between two answers could not bring it back.
std::vector<CContest> FindContests(const CGridSet& graphemes, const COmnifontPatterns& store,
                                   const CSampleSource& source, size_t number)
{
    const CLabelledCell labelled = source.MakeCell(number);
    const CRecognizerImage cell(labelled.image);
    CRecResult result;
    store.RecognizeFeatures(result, cell, ScriptPosition::Normal, true);
    result.MergeAndPrune(0);
    if (result.FindGrapheme(labelled.grid) == nullptr)
        return {};
    store.CompleteAnswers(result, cell);

    const CRecVariant& right = *result.FindGrapheme(labelled.grid);
    std::vector<CContest> contests;
    for (const CRecVariant& rival : result) {
        // Negative when the rival is nearer. There is no lower limit, so clear mistakes are kept,
        // while a lead of 110 still counts and 111 does not.
        const int lead = rival.omnifont.distance - right.omnifont.distance;
        if (rival.grid == right.grid || lead > WidestContest || contests.size() == MaxRivals
            || AreSmallMarks(right.grid, rival.grid) || !(graphemes.Has(right.grid) || graphemes.Has(rival.grid))
            || !source.Shapes().at(rival.grid).scripts.HasAny(labelled.scripts))
            continue;
        // The smaller grapheme goes first whichever is right, so that samples of both graphemes
        // meet under one key. A positive example is one where the first is right.
        const bool isRightFirst = right.grid < rival.grid;
        const CRecVariant& first = isRightFirst ? right : rival;
        const CRecVariant& second = isRightFirst ? rival : right;
        contests.push_back(
            { { { static_cast<int16_t>(first.grid) }, { static_cast<int16_t>(second.grid) } },
              number,
              lead,
              lead >= 0 ? store.IsFirstPreferred(right, rival) : !store.IsFirstPreferred(rival, right),
              { nullptr, isRightFirst, store.GetDistanceStep(first, second), store.GetRasterStep(first, second) } });
    }
    return contests;
}

// The contests of each pair that deserves a rule; of too many, the closest and an even sample of the others.
std::vector<std::vector<CContest>> GroupByPair(const std::vector<std::vector<CContest>>& byCell, CRandom& random)
{
    std::map<CCompactPatIdPair, std::vector<CContest>> byPair;
    for (const std::vector<CContest>& contests : byCell)
        for (const CContest& contest : contests)
            byPair[contest.pair].push_back(contest);
    std::vector<std::vector<CContest>> groups;
    for (auto& [pair, contests] : byPair) {
        const auto positives = std::ranges::count_if(contests, [](const CContest& c) { return c.example.isPositive; });
        // Whatever passes has at least 80 contests, so no group is empty and the trial in
        // FitPairRule gets 20 or more.
        if (std::ranges::count(contests, false, &CContest::isWon) < MinMistakes
            || std::min(positives, std::ssize(contests) - positives) < MinExamplesOfEachSide)
            continue;
        if (contests.size() > MaxExamples) {
            // Sorted by lead, the mistakes by distance come first. Of 10000 contests, the 2000
            // with the smallest leads stay, along with 2000 drawn from the other 8000.
            std::ranges::stable_sort(contests, {}, &CContest::lead);
            auto others = std::span(contests).subspan(MaxExamples / 2);
            random.Shuffle(others);
            contests.resize(MaxExamples);
        }
        // FitPairRule keeps back the front of the list, which must therefore not be ordered by
        // lead or by cell.
        random.Shuffle(contests);
        groups.push_back(std::move(contests));
    }
    return groups;
}

// Measures the cells that the contests name, and only those.
std::vector<CRuleInputs> AttachInputs(std::vector<std::vector<CContest>>& groups, const CSampleSource& source)
{
    // Sized once and never grown, because the examples point into it. Returning the vector keeps
    // its elements in place, and the caller must hold it until the rules are fitted.
    std::vector<CRuleInputs> inputs(source.GetLetterCount());
    std::vector<bool> isNeeded(inputs.size());
    for (std::vector<CContest>& contests : groups) {
        for (CContest& contest : contests) {
            isNeeded[contest.cell] = true;
            contest.example.inputs = &inputs[contest.cell];
        }
    }
    // The flags are all set before this and are just read here; neighbouring ones may share a
    // byte, so threads could not write them.
    ParallelFor(inputs.size(), 64, [&](size_t number) {
        if (isNeeded[number])
            inputs[number] = CRuleInputs(CRecognizerImage(source.MakeCell(number).image));
    });
    return inputs;
}

std::optional<CDiffPattern> FitPairRule(std::span<const CContest> contests)
{
    const size_t trialCount = contests.size() / TrialInterval;
    std::vector<CRuleExample> examples;
    for (const CContest& contest : contests.subspan(trialCount))
        examples.push_back(contest.example);
    const CLinearRule rule(examples, MaxPairTerms);
    int gain = 0;
    // Of 400 contests, 100 are tried here. If the rule is right about 90 and the store about 85,
    // the gain is 5. A tie gives no rule.
    for (const CContest& contest : contests.first(trialCount))
        gain += rule.IsRightAbout(contest.example) - contest.isWon;
    return gain > 0 ? std::optional(rule.Pattern()) : std::nullopt;
}

} // namespace

void TrainDifferencePatterns(COmnifontDifPatterns& patterns, const CGridSet& graphemes, const COmnifontPatterns& store,
                             const CSampleSource& source)
{
    std::vector<std::vector<CContest>> byCell(source.GetLetterCount());
    ParallelFor(byCell.size(), 256,
                [&](size_t number) { byCell[number] = FindContests(graphemes, store, source, number); });
    CRandom random(source.Set().seed);
    std::vector<std::vector<CContest>> groups = GroupByPair(byCell, random);
    const std::vector<CRuleInputs> inputs = AttachInputs(groups, source);

    std::vector<std::optional<CDiffPattern>> rules(groups.size());
    ParallelFor(groups.size(), 1, [&](size_t i) { rules[i] = FitPairRule(groups[i]); });
    for (size_t i = 0; i < groups.size(); ++i)
        if (rules[i])
            patterns.Insert(groups[i].front().pair) = *rules[i];
}

CItalicDiffPatterns TrainItalicPatterns(const std::string& name, const CSampleSource& upright,
                                        const CSampleSource& italic)
{
    // A deque, since growing it at the end for the italic source leaves the upright inputs where
    // the examples point to them.
    std::deque<CRuleInputs> inputs;
    std::map<GridId, std::vector<CRuleExample>> examples;
    for (const CSampleSource* source : { &upright, &italic }) {
        const size_t first = inputs.size();
        std::vector<GridId> graphemes(source->GetLetterCount());
        inputs.resize(first + graphemes.size());
        ParallelFor(graphemes.size(), 64, [&](size_t number) {
            const CLabelledCell cell = source->MakeCell(number);
            graphemes[number] = cell.grid;
            inputs[first + number] = CRuleInputs(CRecognizerImage(cell.image));
        });
        // A grapheme that one of the two sources lacks would have examples of one side alone.
        for (size_t number = 0; number < graphemes.size(); ++number)
            if (upright.Shapes().contains(graphemes[number]) && italic.Shapes().contains(graphemes[number]))
                examples[graphemes[number]].push_back({ &inputs[first + number], source == &upright });
    }

    CItalicDiffPatterns patterns(name);
    for (const auto& [grid, ofGrapheme] : examples) {
        const CLinearRule rule(ofGrapheme, MaxItalicTerms);
        const auto right =
            std::ranges::count_if(ofGrapheme, [&](const CRuleExample& e) { return rule.IsRightAbout(e); });
        // Counted on the samples of the fit itself: of 200, at least 190 must be right.
        if (right >= MinItalicAccuracy * ofGrapheme.size())
            patterns.FindOrAddPattern(grid) = rule.Pattern();
    }
    return patterns;
}

} // namespace Kestrel

/*
 * Picks from several measuring procedures the one that best tells the graphemes of a pair apart. A
 * long list is first cut to six on the leading contests, and those are then ranked on all of them.
 * Ranking runs the procedures on the cells, fits weights to what they measured, and scores each
 * contest with weights that were fitted without its face's group. The winner carries weights
 * fitted on all faces, while its errors and loss come from the held-out scoring.
 */
#include "Structure/ProcedureTrial.h"

#include "Patterns/Structural/CellAnalysis.h"
#include "Script/Objects/DiffFeaturesVector.h"
#include "Structure/WeightFitting.h"

#include <cmath>

namespace Kestrel {
namespace {

// The faces fall into so many groups, and each group is judged by weights that were fitted on the others.
constexpr int FoldCount = 3;
// No remainder of a face number from 0 up equals this, so FitWithout then leaves out no face.
constexpr int NoFold = -1;
// All procedures are tried on so many contests, and the best of them on all.
constexpr size_t QualifyingContests = 1000;
constexpr size_t Finalists = 6;
constexpr double LossPerFeature = 0.002;
// One hopeless cell must not decide between two procedures.
constexpr double MaxLogOdds = 5;

// What a procedure has made of a contest.
struct CMeasurement {
    std::vector<int> features;
    // Without features: the procedure's verdict, or else that of the classifiers.
    int score = 0;
};

// A verdict leaves the features empty, which tells FitWithout to pass the contest over and Judge
// to take the score as given. The classifiers' score is needed where no weights could be fitted.
CMeasurement Measure(const Qel::CModule& module, CRecVariant& first, CRecVariant& second, CCellAnalysis& analysis)
{
    CDiffFeaturesVector features(first, second, analysis.Context());
    CStructDiffPatternCode{ .module = &module }.Run(features);
    if (const std::optional<int> score = GetVerdictScore(features))
        return { .score = *score };
    return { { features.GetFeatures().begin(), features.GetFeatures().end() }, first.quality - second.quality };
}

// Nothing when there is nothing to fit to.
std::optional<CStructDiffWeights> FitWithout(int fold, std::span<const CContest> contests,
                                             std::span<const CMeasurement> measurements)
{
    std::vector<CMeasuredExample> examples;
    for (size_t i = 0; i < contests.size(); ++i)
        if (contests[i].face % FoldCount != fold && !measurements[i].features.empty())
            examples.push_back({ measurements[i].features, contests[i].isFirstRight });
    return examples.empty() ? std::nullopt : std::optional(FitWeights(examples));
}

CProcedureTrial Judge(const Qel::CModule& module, std::span<const CContest> contests,
                      std::span<const CMeasurement> measurements)
{
    CProcedureTrial trial{ &module, FitWithout(NoFold, contests, measurements).value_or(CStructDiffWeights()) };
    for (int fold = 0; fold < FoldCount; ++fold) {
        const std::optional<CStructDiffWeights> weights = FitWithout(fold, contests, measurements);
        for (size_t i = 0; i < contests.size(); ++i) {
            if (contests[i].face % FoldCount != fold)
                continue;
            const auto& [features, givenScore] = measurements[i];
            const int score = weights && !features.empty() ? weights->GetScore(features) : givenScore;
            // Turned so that above 0 is right. A score of 40 gives 2 and a loss of about 0.13 if
            // the first is right, or -2, an error and about 2.13 if the second is. A score of 0 is
            // an error too.
            const double logOdds = (contests[i].isFirstRight ? score : -score) / ScorePerLogOdds;
            trial.errors += logOdds <= 0;
            trial.loss += std::log1p(std::exp(std::min(-logOdds, MaxLogOdds)));
        }
    }
    // Ten features raise the loss by 2 percent.
    trial.loss *= 1 + LossPerFeature * trial.weights.weights.size();
    return trial;
}

// The best comes first.
std::vector<CProcedureTrial> Rank(std::span<const Qel::CModule* const> procedures, std::span<const CContest> contests,
                                  const CRecognizerStores& stores, std::string_view style)
{
    std::vector<std::vector<CMeasurement>> measurements(procedures.size());
    // Copied because Measure takes the variants by mutable reference. With the cells in the outer
    // loop, one analysis serves all procedures.
    for (CContest contest : contests) {
        const CRecognizerImage cell(contest.cell);
        CCellAnalysis analysis(stores.Subject(cell), style);
        for (size_t i = 0; i < procedures.size(); ++i)
            measurements[i].push_back(Measure(*procedures[i], contest.first, contest.second, analysis));
    }
    std::vector<CProcedureTrial> trials;
    for (size_t i = 0; i < procedures.size(); ++i)
        trials.push_back(Judge(*procedures[i], contests, measurements[i]));
    std::ranges::stable_sort(trials, {}, &CProcedureTrial::loss);
    return trials;
}

} // namespace

CProcedureTrial TryProcedures(std::span<const Qel::CModule* const> procedures, std::span<const CContest> contests,
                              const CRecognizerStores& stores, std::string_view style)
{
    std::vector<const Qel::CModule*> finalists(procedures.begin(), procedures.end());
    if (finalists.size() > Finalists) {
        const std::vector<CProcedureTrial> qualifying =
            Rank(procedures, contests.first(std::min(contests.size(), QualifyingContests)), stores, style);
        // The loss is a sum over contests, so qualifying losses mean nothing in the final, and the
        // modules alone are carried over.
        finalists.resize(Finalists);
        std::ranges::transform(std::span(qualifying).first(Finalists), finalists.begin(), &CProcedureTrial::module);
    }
    return Rank(finalists, contests, stores, style).front();
}

} // namespace Kestrel

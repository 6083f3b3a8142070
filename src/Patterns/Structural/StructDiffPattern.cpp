/*
 * Runs the script that compares two readings of a cell and turns its outcome into a signed score.
 * The script works on a vector of features, which also carries its verdict. A verdict settles the
 * score at once; otherwise the features are summed by their weights. Evaluate keeps the order that
 * this needs: run, verdict, test for no features, test of the sizes, sum.
 */
#include "Patterns/Structural/StructDiffPattern.h"

#include "Platform/Vsk/Archive.h"
#include "Script/Objects/DiffFeaturesVector.h"
#include "Script/Runtime/CallProcedure.h"
#include "Script/Runtime/InterpreterError.h"

#include <cmath>

namespace Kestrel {

using namespace Qel;

namespace {

constexpr int VerdictScore = 80;
// Stands where a count would be, so that a missing list differs from an empty one, whose count is
// 0.
constexpr int32_t NoSubstitutes = -1;
// Keeps a score clear of the ends of its type, whatever a file holds.
constexpr double MaxScore = 1 << 30;

} // namespace

bool CStructDiffPatternCode::CanRun(const CModule& module)
{
    // This must stay the same signature as the one that Run calls; CStructCode tests it when it
    // loads its records.
    return module.GetProcedure(CModule::MainProcedure)
        .HasSignature<Verdict, CalligraphContext, FeatureVector, ResultFeatureVector>();
}

void CStructDiffPatternCode::Run(CDiffFeaturesVector& features) const
{
    // One vector serves as both the second and the third argument, so the caller finds the results
    // in the object it passed.
    CallProcedure<Verdict(CalligraphContext, FeatureVector, ResultFeatureVector)>(
        *module, CModule::MainProcedure, features.GetContext(), features, features);
}

bool CStructDiffWeights::Fit(std::span<const int> features) const
{
    // GetScore uses one index for features, weights and substitutes, so their sizes must agree.
    // Missing substitutes fit as long as no feature is undefined.
    return features.size() == weights.size() && (!substitutes || substitutes->size() == weights.size());
}

int CStructDiffWeights::GetScore(std::span<const int> features) const
{
    double sum = bias;
    for (size_t i = 0; i < features.size(); ++i) {
        const bool isDefined = features[i] != CDiffFeaturesVector::UndefinedFeature;
        VSK_ASSERT(isDefined || substitutes);
        // With a weight of 10, a feature of 512 adds 10 * 512 / 1024 = 5. An undefined one with a
        // substitute of 0.5 adds the same 5, as substitutes are not divided by the unit.
        sum += isDefined ? static_cast<double>(weights[i]) * features[i] / FeatureUnit : weights[i] * (*substitutes)[i];
    }
    // The root of the count keeps long vectors from outweighing short ones, and needs at least one
    // feature. The clamp makes the conversion to int well defined.
    const double score = std::clamp(sum / std::sqrt(features.size()) * FeatureUnit / divisor, -MaxScore, MaxScore);
    // With a positive divisor this rounds away from zero, so a small lead does not vanish: a sum
    // of 5 over four features with divisor 1024 gives 2.5 and so 3, and a sum of -5 gives -3.
    return static_cast<int>(sum < 0 ? std::floor(score) : std::ceil(score));
}

CStructDiffWeights CStructDiffWeights::Read(Vsk::CArchive& archive)
{
    CStructDiffWeights read;
    read.weights = archive.ReadArray<int32_t>(archive.Read<int32_t>());
    if (const int32_t count = archive.Read<int32_t>(); count != NoSubstitutes) {
        read.substitutes = archive.ReadArray<double>(count);
        // The comparison is false for a NaN too, so neither that nor an infinity gets into the
        // sum.
        archive.Require(
            std::ranges::all_of(*read.substitutes, [](double value) { return std::abs(value) < MaxScore; }));
    }
    read.bias = archive.Read<int32_t>();
    read.divisor = archive.Read<int32_t>();
    // GetScore divides by it.
    archive.Require(read.divisor != 0);
    return read;
}

void CStructDiffWeights::Write(Vsk::CArchive& archive) const
{
    archive.Write<int32_t>(weights.size());
    archive.WriteArray<int32_t>(weights);
    archive.Write<int32_t>(substitutes ? std::ssize(*substitutes) : NoSubstitutes);
    if (substitutes)
        archive.WriteArray<double>(*substitutes);
    archive.Write<int32_t>(bias);
    archive.Write<int32_t>(divisor);
}

std::optional<int> GetVerdictScore(const CDiffFeaturesVector& features)
{
    using enum CDiffFeaturesVector::Verdict;
    if (features.GetVerdict() == ByFeatures)
        return std::nullopt;
    // Whatever is neither ByFeatures nor First counts for the second variant.
    return features.GetVerdict() == First ? VerdictScore : -VerdictScore;
}

std::optional<int> CStructDiffPattern::Evaluate(CDiffFeaturesVector& features) const
{
    code.Run(features);
    if (const std::optional<int> score = GetVerdictScore(features))
        return score;
    // This comes before the test of the sizes, because empty weights would fit an empty vector,
    // and GetScore would then divide by the root of zero.
    if (features.GetFeatures().empty())
        return std::nullopt;
    if (!weights.Fit(features.GetFeatures())) {
        // The misfit travels inside the interpreter error, which adds the module and the two
        // graphemes, so callers handle it like a failure of the script.
        const Vsk::CInternalError misfit("the features of a difference pattern do not fit its weights");
        CInterpreterError error(std::make_exception_ptr(misfit), *code.module);
        error.SetPatIdPair(code.pair.first.grid, code.pair.second.grid);
        throw error;
    }
    return weights.GetScore(features.GetFeatures());
}

} // namespace Kestrel

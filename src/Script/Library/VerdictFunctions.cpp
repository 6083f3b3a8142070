// The actions by which a procedure decides. Each yields false.
#include "Script/Library/Families.h"
#include "Script/Library/Library.h"
#include "Script/Objects/DiffFeaturesVector.h"
#include "Script/Objects/StructFirstLevelDecision.h"

namespace Kestrel::Qel {

CFunctionGroup GetVerdictFunctions()
{
    // The table is static so that it outlives the call. The first three rows end in Settle, which
    // asserts that the decision is still undecided, so a procedure may not approve and then
    // reject. "KeepUndecided" leaves the state as it was, so a later decision is still accepted.
    // DecideFirst and DecideSecond have no such check, and the last call wins.
    static constexpr CFunction Rows[] = {
        Bind<&CStructFirstLevelDecision::Approve, Verdict(FirstLevelDecision)>(1, "Approve"),
        Bind<&CStructFirstLevelDecision::DontKnow, Verdict(FirstLevelDecision)>(2, "KeepUndecided"),
        Bind<&CStructFirstLevelDecision::Reject, Verdict(FirstLevelDecisionResult)>(3, "Reject"),
        Bind<&CDiffFeaturesVector::DecideFirst, Verdict(FeatureVector)>(4, "DecideFirst"),
        Bind<&CDiffFeaturesVector::DecideSecond, Verdict(FeatureVector)>(5, "DecideSecond"),
        Bind<&CDiffFeaturesVector::ClearFeatures, Verdict(FeatureVector)>(6, "ClearFeatures"),
        Bind<&CDiffFeaturesVector::DecideFirst, Verdict(FeatureVector)>(7, "DecideFirst"),
        Bind<&CDiffFeaturesVector::DecideSecond, Verdict(FeatureVector)>(8, "DecideSecond"),
        Bind<Constant<true>, Verdict()>(9, "NoVerdict"),
    };
    return Rows;
}

} // namespace Kestrel::Qel

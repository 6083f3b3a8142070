/*
 * Runs a first-level script on a cell and stores its outcome in a variant. Apply calls Run, which
 * gives the script a decision object to fill in and returns it, and then copies the verdict and
 * probable graphemes from it. The Structural flag marks a variant as done, so a second Apply
 * returns at once.
 */
#include "Patterns/Structural/StructPattern.h"

#include "Graphemes/Shapes/ProbableGraphemes.h"
#include "Script/Objects/StructFirstLevelDecision.h"
#include "Script/Runtime/CallProcedure.h"

namespace Kestrel {

using namespace Qel;

bool CStructPattern::CanRun(const CModule& module)
{
    return module.GetProcedure(CModule::MainProcedure)
        .HasSignature<Verdict, CalligraphContext, FirstLevelDecision, FirstLevelDecisionResult>();
}

CStructFirstLevelDecision CStructPattern::Run(CCalligraphAnalyzerContext& context) const
{
    CStructFirstLevelDecision decision;
    if (!module->IsDefined())
        return decision;
    try {
        // The one decision object fills both decision parameters of the signature that CanRun
        // checks. The Verdict that the procedure returns is dropped: what counts is the state left
        // in the object.
        CallProcedure<Verdict(CalligraphContext, FirstLevelDecision, FirstLevelDecisionResult)>(
            *module, CModule::MainProcedure, context, decision, decision);
    } catch (const Vsk::CException&) {
        decision.DontKnow();
    }
    return decision;
}

void CStructPattern::Apply(CRecVariant& variant, CCalligraphAnalyzerContext& context) const
{
    VSK_ASSERT(variant.grid == id.grid && id.number == CPatId::NoNumber);
    if (variant.Has(VariantFlag::Structural))
        return;
    const CStructFirstLevelDecision decision = Run(context);
    variant.flags.Set(VariantFlag::Structural);
    variant.verdict = decision.GetState();
    variant.probableGroups = GetProbableGraphemeFlags(variant.grid, decision.GetGraphemes());
}

} // namespace Kestrel

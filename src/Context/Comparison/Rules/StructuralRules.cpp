// The rules that ask the structural patterns.
#include "Context/Comparison/Rules/Rules.h"

#include "Context/Structural/LinearDivisionExpert.h"
#include "Context/Structural/StructSubstitutions.h"
#include "Graphemes/Languages/ActiveParams.h"
#include "Platform/Vsk/Setup.h"

namespace Kestrel::Rules {

namespace {

const Vsk::CCacheSetup<bool> UseSubstitutionBonus("Kestrel\\Structural", "UseStructApprovedSubstitutionBonus", true);
const Vsk::CCacheSetup<bool> UseLinearDivision("Kestrel\\Structural", "UseStructLindivDiffPatterns", true);

constexpr int LinearDivisionWeight = 5;

// The processing flag overrides the settings and switches off both rules of this file.
bool IsInUse(const Vsk::CCacheSetup<bool>& setting)
{
    return setting.Get() && !CurrentParams().Has(ProcessingFlag::NoStructuralPatterns);
}

int StructApprovedSubstitutionBonus(const CRuleScope& scope, const CComparisonRecord& record)
{
    if (!IsInUse(UseSubstitutionBonus))
        return 0;
    const CContextVariant& variant = *record.variant;
    const int height = scope.ReferenceHeight(record);
    // A reference height of 0 is passed on as 0. Otherwise the stroke offset is taken off and the
    // result is held at 0 or above: 20 with an offset of 3 gives 17.
    const int xHeight = height == 0 ? 0 : std::max(height - scope.fragment.StrokeOffset(), 0);
    int sum = 0;
    // Moves from group to group, so letters that belong together are scored once, at the first of
    // them.
    for (int index = 0; index < variant.LetterCount(); index = variant.NextGroup(index))
        sum += GetLetterStructSubstitutionPenalty(variant, index, xHeight);
    return sum;
}

int StructLinearDivisionCompare(const CRuleScope&, const CStretch& a, const CStretch& b)
{
    // The pair may come on either side. If the first stretch is not a pair, the second is tried as
    // one, and the check below turns away two pairs or two singles.
    const bool isFirstDivided = a.IsPair();
    const CStretch& pair = isFirstDivided ? a : b;
    const CStretch& single = isFirstDivided ? b : a;
    if (!pair.IsPair() || !single.IsSingle() || !IsInUse(UseLinearDivision))
        return 0;
    const int score =
        EvaluateStructLinearDivision(pair.First(), pair.Last(), single.First(), a.First().cell->GetTextType());
    // Only the sign of the score matters, and a positive one speaks for the pair. If the pair is
    // the second stretch, a positive score gives -5 and a negative one 5.
    return score == 0 ? 0 : (score > 0) == isFirstDivided ? LinearDivisionWeight : -LinearDivisionWeight;
}

} // namespace

std::span<const BonusRule> StructuralBonuses()
{
    static constexpr BonusRule Table[] = { StructApprovedSubstitutionBonus };
    return Table;
}

// Stretch rules weigh parts of two readings and have their own type, so they cannot share the
// table of bonuses above.
std::span<const StretchRule> StructuralCompares()
{
    static constexpr StretchRule Table[] = { StructLinearDivisionCompare };
    return Table;
}

} // namespace Kestrel::Rules

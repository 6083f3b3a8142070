// The D-features of pair patterns that have the patterns of roots read a part of the cell.

#include "Patterns/DFeatures/DerivedImages.h"
#include "Patterns/Features/CharacterFeatures.h"
#include "Patterns/General/GeneralPatterns.h"

#include <algorithm>

namespace Kestrel {
namespace {

// 0 for a part that surely is the root and 30 for one that is not. The worse the whole cell reads, the more is
// forgiven.
int RootScore(int percent, int cellPercent)
{
    const int allowance = Vsk::RoundDivide(40 * cellPercent, 100);
    const int low = allowance + 40;
    const int high = std::max(allowance + 100, cellPercent + 50);
    return std::clamp(Vsk::RoundDivideAwayFromZero(MaxFeatureValue * (percent - low), high - low), 0, MaxFeatureValue);
}

std::optional<int> RecognizeRoot(const CInspectedCell& cell, const CDFeature& feature, int cellPercent)
{
    CRecVariant root(feature.GetRootGrapheme());
    if (!cell.partPatterns->Graphemes().Has(root.grid))
        return std::nullopt;
    if (const CRecognizerImage* const part = GetDerivedImage(cell.inspector, cell.image, feature))
        cell.partPatterns->RecognizeOfKinds({ &root, 1 }, *part, 1U << feature.GetRootManner());
    return root.flags.HasAny(PercentCarryingFlags) ? std::optional(RootScore(root.percent, cellPercent)) : std::nullopt;
}

std::optional<int> CompareParts(const CInspectedCell& cell, const CDFeature& feature)
{
    const CRecognizerImage* const part = GetDerivedImage(cell.inspector, cell.image, feature);
    CRecVariant first(feature.GetFirstGrapheme());
    CRecVariant second(feature.GetSecondGrapheme());
    return part != nullptr ? cell.partPatterns->CompareBySecondLevelScaled(first, second, *part) : std::nullopt;
}

} // namespace

int CalculateComparisonDFeature(const CInspectedCell& cell, const CDFeature& feature, int percent)
{
    if (cell.partPatterns == nullptr)
        return feature.defaultValue;
    return (feature.kind == DFeatureKind::CjkRoot ? RecognizeRoot(cell, feature, percent) : CompareParts(cell, feature))
        .value_or(feature.defaultValue);
}

} // namespace Kestrel

// Reorders the leading variants of a cell by the structural difference patterns between them.
#pragma once

#include "Patterns/Structural/CellAnalysis.h"
#include "Patterns/Structural/StructPatternSet.h"

namespace Kestrel {

// Whether the qualities of two variants leave room for the second to be the right one.
bool AreCloseEnoughToSort(const CRecVariant& leader, const CRecVariant& rival, bool isItalic);

class CStructDiffSorter {
public:
    // The result must have more than one variant. The style is the data name of the patterns.
    CStructDiffSorter(CRecResult& result, const CStructPatternSet& patterns, const CStructuralSubject& subject,
                      std::string_view style, const std::optional<CStructuralSortHints>& hints);

    // Whichever variant comes out first has the quality that the leader had.
    void Sort();
    bool IsPairComparable(const CRecVariant& leader, const CRecVariant& rival) const;

private:
    CRecResult& result_;
    const CStructPatternSet& patterns_;
    const CStructuralSubject& subject_;
    const CMetricImage& cell_;
    const std::string_view style_;
    const bool isItalic_;
    const std::optional<CStructuralSortHints> hints_;
    const int count_;
    // Made when the first pattern is found, which for most cells is never.
    std::optional<CCellAnalysis> analysis_;

    bool IsWorthFirstPass(const CRecVariant& leader, const CRecVariant& rival) const;
    bool IsLetterCutThroughInk() const;
    bool DifferInAccent(GridId leader, GridId rival) const;
    std::optional<int> ComparePair(CRecVariant& leader, CRecVariant& rival);
    void AdjustQualities(int topQuality);
};

} // namespace Kestrel

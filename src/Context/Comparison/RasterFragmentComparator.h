// The comparator of readings with all its rules: those of language and those of shapes and cuts.
#pragma once

#include "Context/Comparison/DiffComparator.h"

namespace Kestrel {

class CRasterFragmentComparator : public CDiffComparator {
public:
    explicit CRasterFragmentComparator(const CContextFragment& fragment);
};

// 10 when `whole` is a ligature and `left` and `right` are the halves it was wrongly cut into, else 0.
int GetCutLigatureValue(const CLetter& whole, const CLetter& left, const CLetter& right);
// Read as a plain number, in European or Arabic digits.
bool IsNumberWord(const CContextVariant& variant);
// The sum of the penalties of the cuts between the cells of letters [from, to).
int SumCutPenalties(const CContextVariant& variant, int from, int to);

} // namespace Kestrel

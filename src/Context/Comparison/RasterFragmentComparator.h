// The comparator of readings with all its rules: those of language and those of shapes and cuts.
#pragma once

#include "Context/Comparison/DiffComparator.h"

namespace Kestrel {

class CRasterFragmentComparator : public CDiffComparator {
public:
    explicit CRasterFragmentComparator(const CContextFragment& fragment);
};

// Read as a plain number, in European or Arabic digits.
bool IsNumberWord(const CContextVariant& variant);
// The sum of the penalties of the cuts between the cells of letters [from, to).
int SumCutPenalties(const CContextVariant& variant, int from, int to);

} // namespace Kestrel

// What a reading pays for passing over a variant that its structural pattern has approved. All penalties are 0 or less.
#pragma once

#include "Context/Variants/ContextVariant.h"

namespace Kestrel {

// Reads the setting "NoStructSubstitutionPenaltyArcs", at the start of the module, and refuses a value that is no list.
void InitStructSubstitutionPenaltyArcs();

// For reading the cell as its variant `chosen` and not as the earlier one, `better`. The x-height may be 0.
int GetStructSubstitutionPenalty(CImageRecognizer& cell, int better, int chosen, int xHeight, bool startsWord);
// The heaviest over all the variants that the letter passes over.
int GetLetterStructSubstitutionPenalty(const CContextVariant& variant, int index, int xHeight);

} // namespace Kestrel

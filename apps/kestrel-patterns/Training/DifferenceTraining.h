// Learns the difference patterns: those between graphemes, and those between upright and italic letters.
#pragma once

#include "Patterns/Omnifont/ItalicDiffPatterns.h"
#include "Patterns/Omnifont/OmnifontPatterns.h"
#include "Samples/SampleSource.h"

namespace Kestrel {

// Reads new samples with the store, leaving its difference patterns aside, and fits a rule to each pair that it
// confuses and that has one of the graphemes. A rule is added only if it does better than the store on samples that it
// was not fitted to.
void TrainDifferencePatterns(COmnifontDifPatterns& patterns, const CGridSet& graphemes, const COmnifontPatterns& store,
                             const CSampleSource& source);

CItalicDiffPatterns TrainItalicPatterns(const std::string& name, const CSampleSource& upright,
                                        const CSampleSource& italic);

} // namespace Kestrel

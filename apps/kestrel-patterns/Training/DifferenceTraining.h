// Learns the difference patterns: those between graphemes, and those between upright and italic letters.
#pragma once

#include "Patterns/Omnifont/ItalicDiffPatterns.h"
#include "Patterns/Omnifont/OmnifontPatterns.h"
#include "Samples/SampleSource.h"

namespace Kestrel {

// Reads new samples with a store that has no difference patterns yet and fits a rule to each pair of graphemes that it
// confuses. A rule is kept only if it does better than the store on samples that it was not fitted to.
COmnifontDifPatterns TrainDifferencePatterns(const COmnifontPatterns& store, const CSampleSource& source);

CItalicDiffPatterns TrainItalicPatterns(const std::string& name, const CSampleSource& upright,
                                        const CSampleSource& italic);

} // namespace Kestrel

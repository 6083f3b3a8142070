// Makes the general store of a small alphabet from its samples.
#pragma once

#include "General/GeneralSamples.h"
#include "Patterns/General/SscPatterns.h"
#include "Samples/SampleSource.h"

namespace Kestrel {

// The distances and the quality of a typical sample, to which the recognizers' limits are suited.
inline constexpr int TypicalUniversalDistance = 280;
inline constexpr int TypicalQuality = 53;

// Of the given features, the patterns use the most telling. All qualities are lowered by the handicap.
void LearnSimpleStore(CSscPatterns& store, std::vector<CSampleGrapheme> graphemes,
                      const CGeneralSamples::CCellMaker& makeCell, const CFeatureSelection& features, int handicap = 0);

// Writes the Arabic store, learnt from the letters of the source.
void BuildArabicPatterns(const CSampleSource& source, const std::string& folder);

} // namespace Kestrel

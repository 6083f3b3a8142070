// Divides a line that is written without spaces into words: a best-first search for the chain of words that scores
// highest, in which the guides of all active word models take part.
#pragma once

#include "Context/Variants/ContextVariant.h"

#include <span>
#include <vector>

namespace Kestrel {

class CImageSplitter;
class CWordGLDModel;

struct CSegmentedWord {
    int startCut = 0;
    int endCut = 0;
    // A word of a script without spaces. The others only fill the stretches between these, and need no reading.
    bool isUnspaced = false;
    CWordReading reading;
};

// Each cut must have its index for its number. Empty when no chain of words reaches the end of the line.
std::vector<CSegmentedWord> SegmentIntoWords(std::span<CImageSplitter* const> cuts,
                                             const CTranslationTable& translations,
                                             std::span<const CWordGLDModel* const> guides);
std::vector<CSegmentedWord> SegmentIntoWords(std::span<CImageSplitter* const> cuts, const CContextAnalyzer& analyzer);

} // namespace Kestrel

// The beginning of a character may read well by itself: a radical, half a syllable, one stroke of a double bracket.
#pragma once

#include <vector>

namespace Kestrel {

class CImageRecognizer;
class CImageSplitter;

// The cells from the cut that another cell from it explains as its beginning.
std::vector<CImageRecognizer*> DetectPrefixes(const CImageSplitter& cut);

} // namespace Kestrel

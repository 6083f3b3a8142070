// Makes what a CJK collection needs to read whole lines: the geometry patterns inside it, and the store that weighs
// its readings against European ones.
#pragma once

#include "Cjk/CjkSampleSource.h"

namespace Kestrel {

// The collection of that name and the European "Normal" patterns must be in the folder already.
void BuildLinePatterns(const CCjkSampleSource& source, const std::string& name, const std::string& folder);

} // namespace Kestrel

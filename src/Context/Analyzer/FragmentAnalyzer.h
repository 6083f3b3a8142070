// Runs the language processors over a word, the cheapest and most specific first, and stops as soon as one of them has
// a reading that convinces on its own.
#pragma once

namespace Kestrel {

class CContextFragment;

// Appends the readings to the fragment's, unranked.
void AnalyzeFragment(CContextFragment& fragment);

} // namespace Kestrel

// The library has one long dash. Print has two, which differ only in their width.
#pragma once

#include <Kestrel/RecognizedText.h>

namespace Kestrel {

// Makes en dashes of the long dashes that are too short for an em.
void TellEnDashes(CBlockText& text);

} // namespace Kestrel

// Print in a script that was not asked for is the slowest of all to read, since every hypothesis is tried on every word
// and none succeeds.
#pragma once

#include <Kestrel/RecognizerSession.h>

namespace Kestrel {

// Reads the blocks. If their first lines are hopeless, those that have the given parameters are read in the fast mode
// instead, unless that shows the rest to be worth the time. False when the callback stopped it.
bool RecognizeOrSkim(IRecognizerSession& session, const CRecognizerParams& params, int paramsId,
                     std::span<CPageBlock> blocks, const CTextLayer* layer, IRecognizerCallback& callback);

} // namespace Kestrel

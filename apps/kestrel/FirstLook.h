// A first look at print, to find out how it is to be read before much time goes into it.
#pragma once

#include "Trust.h"

#include <Kestrel/RecognizerSession.h>

namespace Kestrel {

// How much can be believed of some lines from all over the page. They are read in the fast mode.
CCharacterCounts ReadSample(const CPageLayout& layout, IRecognizerSession& session, const CRecognizerParams& params,
                            IRecognizerCallback& callback);

// Reads the blocks. If their first lines are hopeless, those that have the given parameters are read in the fast mode
// instead, unless that shows the rest to be worth the time: print in a script that was not asked for is the slowest of
// all to read, since every hypothesis is tried on every word and none succeeds. False when the callback stopped it.
bool RecognizeOrSkim(IRecognizerSession& session, const CRecognizerParams& params, int paramsId,
                     std::span<CPageBlock> blocks, const CTextLayer* layer, IRecognizerCallback& callback);

} // namespace Kestrel

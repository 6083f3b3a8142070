// A first look at a page, to find out how it is to be read.
#pragma once

#include "Layout/PageLayout.h"

#include <Kestrel/RecognizerSession.h>

namespace Kestrel {

// The share of the text that can be believed, in some lines from all over the page. They are read in the fast mode.
double ReadSample(const CPageLayout& layout, IRecognizerSession& session, const CRecognizerParams& params,
                  IRecognizerCallback& callback);

} // namespace Kestrel

// The gutter at which a page, or a part of it, is divided next.
#pragma once

#include "Layout/Columns/Gutters.h"

namespace Kestrel {

// It ends at headlines and notes that go over both columns, and on a whole page at its running head and foot.
std::optional<CGutter> FindLongestGutter(const CChainList& chains, int letterSize, bool isPage);

} // namespace Kestrel

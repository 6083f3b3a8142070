// Print whose letters are not connected pieces of black.
#pragma once

#include "Layout/Ink/Blob.h"

#include <optional>

namespace Kestrel {

// A mask of the black areas that hold white text, be it a headline or the whole page. Null when there are none.
CPix FindInvertedPanels(const CPix& bilevel, std::span<const CBlob> blobs);

// The blobs of a page with the dots of each letter joined, if that is how the page is printed.
std::optional<std::vector<CBlob>> JoinDots(const CPix& bilevel, std::span<const CBlob> blobs);

} // namespace Kestrel

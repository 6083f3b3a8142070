// How a cell matches the patterns of the user-pattern cache.
#pragma once

#include "Patterns/Cache/CacheContents.h"

namespace Kestrel {

struct CCacheMatch {
    // 0 for a perfect match, 2000 for the opposite, plus what a wrong height on the line costs.
    int distance = 0;
    // Where the cell fits best: the column in the bordered raster, and the row below the border.
    CPoint offset;
};

// The labelled patterns that a cell matches. They may be kept for as long as the cache calls them current.
struct CCacheMatches {
    // What they depend on besides the cell.
    struct CBasis {
        CPatternsIdentity contents{};
        bool isItalic = false;
        bool areBothListsScanned = false;
        bool hasExtendedThresholds = false;

        bool operator==(const CBasis&) const = default;
    };

    CBasis basis{};
    std::vector<std::pair<const CCacheEntry*, CCacheMatch>> patterns{};
};

} // namespace Kestrel

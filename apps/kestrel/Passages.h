// A page may change its script from one paragraph to the next. Lines in a script that it was not read in are full of
// characters that nobody can believe.
#pragma once

#include "Layout/PageLayout.h"

namespace Kestrel {

// Lines of a block that follow one another, and can all be believed or hardly at all.
struct CPassage {
    CRect place; // on the page, as wide as the block
    bool isStrange = false;
};

// None if the whole block can be believed.
std::vector<CPassage> FindPassages(const CPageLayout& layout, size_t block);

} // namespace Kestrel

// How much of what was read can be believed.
#pragma once

#include <Kestrel/PageBlock.h>

#include <span>

namespace Kestrel {

struct CCharacterCounts {
    int read = 0;
    // In words that look like their patterns, and more closely so if no dictionary knows them.
    int trusted = 0;
};

CCharacterCounts CountCharacters(std::span<const CPageBlock> blocks);

} // namespace Kestrel

// What the rules of the context stage ask of the pattern stores and of the user-pattern cache.
#pragma once

#include "Context/Variants/ContextVariant.h"

#include <Kestrel/TextType.h>

#include <optional>

namespace Kestrel {

// What the cache has learnt about one of its patterns as a grapheme.
struct CCachedLabel {
    // The character that the pattern last turned out to be, 0 when it never stood in a word.
    char16_t character = 0;
    bool isSmallCaps = false;
    bool isFullyReliable = false;
};

bool CacheHasGrapheme(GridId grapheme, TextTypes textType);
// Of the pattern that gave the variant; nothing for a variant that did not come from the cache.
std::optional<CCachedLabel> FindCachedLabel(const CRecVariant& variant);

bool HasOmnifontPatterns(GridId grapheme, TextTypes textType);
// Nothing when the shape of the letter does not tell.
std::optional<bool> LooksItalic(const CLetter& letter);

} // namespace Kestrel

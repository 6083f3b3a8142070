// The bytes of the user patterns file, in its current version and in the old ones. See docs/formats.md.
#pragma once

#include "Patterns/Cache/CacheLabel.h"
#include "Patterns/Cache/CachePattern.h"
#include "Platform/Vsk/Archive.h"

#include <optional>

namespace Kestrel {

struct CCacheEntry;

struct CStoredPattern {
    // As the file has them: the graphemes are not yet checked, and a user grapheme has only its text.
    CCachePatternLabels labels;
    CCachePattern pattern;
};

struct CUserPatternsFile {
    std::vector<CStoredPattern> patterns;
    // Absent in old files, and in those that were not read to the end.
    std::optional<std::vector<int>> resolutions;
    bool isPartlyRead = false;
};

// With `keepsReadable`, damage after the first pattern ends the reading instead of failing it.
CUserPatternsFile ReadUserPatterns(Vsk::CArchive& archive, bool keepsReadable);
void WriteUserPatterns(Vsk::CArchive& archive, std::span<const CCacheEntry* const> entries,
                       std::span<const int> resolutions);

} // namespace Kestrel

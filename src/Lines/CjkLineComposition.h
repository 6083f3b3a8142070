// How much of a line on a Chinese, Japanese or Korean page is in that script. The CJK layer measures it; the stages
// below only read it.
#pragma once

#include <cstdint>

namespace Kestrel {

// The script of a cell. Both is a mark that the two share, or no clear decision; None is no character at all.
enum class EuropeanOrCjk : std::uint8_t { NotAsked, European, Cjk, Both, None };

enum class CjkLineVerdict { NoEvidence, Cjk, CleanCjk };

// Percents of the line's length that add up to 100.
struct CCjkLineShares {
    // Outside the cells that were read ahead.
    int free = 100;
    // The white in and after those cells.
    int gaps = 0;
    // Their ink, by script.
    int cjk = 0;
    int european = 0;
    int both = 0;
    int none = 0;
};

struct CCjkLineComposition {
    int cellCount = 0;
    // The cells that hold a square character, the largest of them, and the percent of the line that they cover.
    int cjkCellCount = 0;
    int maxCjkCellWidth = 0;
    int maxCjkCellHeight = 0;
    int cjkCoverage = 0;
    CCjkLineShares shares;
    CjkLineVerdict verdict = CjkLineVerdict::NoEvidence;
};

} // namespace Kestrel

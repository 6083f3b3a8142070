/*
 * Places the boundaries by carrying the remainder from part to part, so no product of index and
 * total is needed.
 */
#include "Images/Statistics/EvenDistribution.h"

#include <Kestrel/Errors.h>

namespace Kestrel {

void DistributeEvenly(int total, std::span<int> boundaries, int phase)
{
    const int parts = static_cast<int>(boundaries.size()) - 1;
    VSK_ASSERT(parts >= 1);
    const int whole = total > parts ? total / parts : 0;
    const int rest = total - whole * parts;
    boundaries[0] = 0;
    for (int i = 1; i <= parts; ++i) {
        phase += rest;
        const bool carries = phase >= parts;
        // One carry is enough if phase starts in [0, parts). A total of 10 in 4 parts with phase 2
        // gives 0, 3, 5, 8, 10.
        phase -= carries ? parts : 0;
        boundaries[i] = boundaries[i - 1] + whole + carries;
    }
}

std::vector<int> DistributeEvenly(int total, int parts, int phase)
{
    VSK_ASSERT(parts >= 1);
    std::vector<int> boundaries(parts + 1);
    DistributeEvenly(total, boundaries, phase);
    return boundaries;
}

} // namespace Kestrel

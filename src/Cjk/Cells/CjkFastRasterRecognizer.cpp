/*
 * Compares graphemes with the raster templates in the order given and stops early once a good list
 * gets yet another entry. Scan fills the candidate list, and Verdict then judges it, may widen it
 * through neighbours and ends the stage. Along the way marked_ collects the graphemes worth a
 * check by the universal patterns.
 */
#include "Cjk/Cells/CjkFastRasterRecognizer.h"

#include <algorithm>

namespace Kestrel {

bool CCjkFastRasterRecognizer::Compare(GridId grid)
{
    // Read before the comparison, which may tighten the bound. Entries into a list that was still
    // loose are accepted but not marked.
    const int bound = search_.List().GetBound();
    const bool isAccepted = search_.Compare(grid);
    if (isAccepted && bound < store_.FastRasterOptions().markLimit)
        marked_.push_back(grid);
    return isAccepted;
}

void CCjkFastRasterRecognizer::Scan(std::span<const uint16_t> codes)
{
    const CGraphemeEncodingData& encoding = *store_.Universal().holder.Patterns().Encoding();
    for (size_t i = 0; i < codes.size(); ++i) {
        search_.Matcher().Prefetch(
            encoding.GetGrapheme(codes[std::min(i + CCellMatcher::PrefetchLead, codes.size() - 1)]));
        const bool isListGood = search_.List().GetBound() < store_.FastRasterOptions().refineLimit;
        if (Compare(encoding.GetGrapheme(codes[i])) && isListGood)
            break;
    }
}

bool CCjkFastRasterRecognizer::Verdict(bool mayRefine)
{
    const CCjkFastRasterOptions& options = store_.FastRasterOptions();
    const bool isRecognized = !search_.List().IsEmpty() && search_.GetBestDistance() <= options.acceptLimit;
    if (isRecognized && mayRefine && search_.GetBestDistance() <= options.refineLimit)
        Refine();
    search_.EndStage();
    return isRecognized;
}

void CCjkFastRasterRecognizer::Refine()
{
    constexpr int Margin = 50;
    // Fixed at the start: a best distance of 120 keeps the limit at 170, even if a nearer match
    // turns up.
    const int limit = search_.GetBestDistance() + Margin;
    for (bool hasGrown = true; hasGrown;) {
        hasGrown = false;
        // A copy, because Compare changes the list during the walk.
        const CCandidateList sources = search_.List();
        for (const auto& [distance, pattern] : sources.Candidates()) {
            if (distance > limit)
                break;
            for (const CNeighbour neighbour : store_.RasterNeighbours().FindEntry(pattern)) {
                if (neighbour.Distance() > limit)
                    break;
                // marked_ also serves as the record of what has been tried, so no neighbour is
                // compared twice here and the loop comes to an end.
                if (std::ranges::count(marked_, neighbour.Grapheme()) > 0)
                    continue;
                marked_.push_back(neighbour.Grapheme());
                hasGrown |= search_.Compare(neighbour.Grapheme());
            }
        }
    }
}

} // namespace Kestrel

/*
 * Builds the per-column profiles of a run-length image and levels narrow peaks in such profiles.
 */
#include "Lines/Cuts/ColumnProfiles.h"

#include "Images/Rle/RLEBound.h"

namespace Kestrel {

namespace {

// Works in place, so the value before is already flattened and the one after is not. Whatever lies
// beyond the ends counts as 0.
void FlattenOnce(std::span<int> profile, int scale)
{
    const int size = static_cast<int>(profile.size());
    for (int index = 0; index < size; ++index) {
        const int before = index >= scale ? profile[index - scale] : 0;
        const int after = index + scale < size ? profile[index + scale] : 0;
        profile[index] = std::min(profile[index], std::max(before, after));
    }
}

} // namespace

CColumnProfiles::CColumnProfiles(const CRLEImage& image)
    : width(image.Width()),
      height(image.Height()),
      ink(CalculateRLEColumnHistogram(image.Runs(), width, height)),
      strokes(CountRLEColumnRuns(image.Runs(), width, height))
{
    const CRLEBound edge(image);
    upper = edge.CalculateUpperProfile();
    lower = edge.CalculateLowerProfile();
    for (std::vector<int>* profile : { &ink, &upper, &lower, &strokes }) {
        profile->resize(width);
        profile->push_back(0);
    }
}

void FlattenPeaks(std::span<int> profile, int scale)
{
    // Smaller scales run before and after each larger one: on a long enough profile, scale 4 gives
    // the passes 1, 2, 1, 4, 1, 2, 1.
    for (; scale >= 1; scale /= 2) {
        FlattenPeaks(profile, scale / 2);
        if (2 * scale > std::ssize(profile))
            return;
        FlattenOnce(profile, scale);
    }
}

} // namespace Kestrel

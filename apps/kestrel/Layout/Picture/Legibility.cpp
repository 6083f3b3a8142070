/*
 * Rates binarized print by the sizes of its pieces, and compares two pictures by that rating. Both
 * are measured against the letter size found in the first.
 */
#include "Layout/Ink/TextChains.h"
#include "Layout/Picture/PictureSteps.h"

#include <algorithm>
#include <numeric>

namespace Kestrel {

// Ten letters, four crumbs and one group give (10 - 2 - 1) / 15, or about 0.47. Groups alone give
// -1, and no pieces at all 0. Pieces too large for any kind are left out of the count.
double RateLetters(std::span<const CBlob> blobs, int letterSize)
{
    // In heights of the small letters. What is larger than a group is no print of this size.
    constexpr double MaxCrumbSize = 0.7;
    constexpr double MaxLetterWidth = 1.4;
    constexpr double MaxLetterHeight = 1.9;
    constexpr double MaxGroupWidth = 8;
    constexpr double MaxGroupHeight = 3;
    int letters = 0, crumbs = 0, groups = 0;
    for (const CBlob& blob : blobs) {
        const double width = double(blob.Width()) / letterSize, height = double(blob.Height()) / letterSize;
        if (std::max(width, height) < MaxCrumbSize)
            ++crumbs;
        else if (width <= MaxLetterWidth)
            letters += height < MaxLetterHeight;
        else
            groups += width <= MaxGroupWidth && height <= MaxGroupHeight;
    }
    // A broken letter leaves two crumbs or more.
    return (letters - 0.5 * crumbs - groups) / std::max(letters + crumbs + groups, 1);
}

// False on a tie, and where the first picture shows no letter size.
bool IsMoreLegible(const CPix& one, const CPix& other)
{
    const auto findLetters = [](const CPix& even) {
        const int height = HeightOf(even);
        // The middle half of the height is enough to judge by, but the threshold comes from the
        // whole picture.
        const CPix middle = Clip(even, { 0, height / 4, WidthOf(even), height - height / 4 });
        return FindBlobs(RemoveLonePixels(Binarize(middle, std::midpoint(FindFaintStroke(even), White))));
    };
    const std::vector<CBlob> letters = findLetters(one);
    const std::optional<int> size = MeasureLetterSize(letters);
    return size && RateLetters(letters, *size) > RateLetters(findLetters(other), *size);
}

} // namespace Kestrel

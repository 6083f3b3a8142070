/*
 * Holds what is known about one cell of a strip and moves its normal threshold to a sensible
 * place. The clusters and noisy ranges are found first, from the cell's tables; the labelling and
 * threshold methods then work on them. Labels are kept in several fields of a cluster, and a
 * caller picks the field to read or write. The searches rely on clusters and ranges running from
 * light to dark.
 */
#include "Lines/Binarization/StripCell.h"

#include "Lines/Binarization/ThresholdWeights.h"
#include "Platform/Vsk/Rational.h"

#include <iterator>

namespace Kestrel {

namespace {

constexpr std::size_t MaxNoisyRanges = 4;
constexpr int MinGapInNoise = 5;
// A threshold is noisy when it makes more outline than this, in inches to the square inch. Less is enough when it also
// shatters the image, with more than this fragmentation to the square inch.
constexpr Vsk::rational NoisyOutline(10000, 77);
constexpr Vsk::rational NoisyOutlineWhenShattered(4000, 77);
constexpr int ShatteringFragmentation = 3200;
// A cluster this light is paper, whatever else the cell holds; one that starts this dark never is.
constexpr int PaperLevel = 12;
constexpr int DarkestPaperLevel = 47;

// The pointer leads into the container itself, so it is good only until that changes. Given
// reverse iterators, it finds the last element that fits.
template <class Iterator, class Predicate>
auto* FindOrNull(Iterator begin, Iterator end, Predicate fits)
{
    const Iterator found = std::find_if(begin, end, fits);
    return found == end ? nullptr : &*found;
}

} // namespace

CStripCell::CStripCell(const CGrayImage& image, int start, int end, int cellWidth)
    : statistics(image, start, end),
      width(cellWidth),
      area(std::int64_t(cellWidth) * image.Height()),
      resolution(image.Resolution())
{
}

// The noisy ranges must be empty before the call, since the scan only appends to them.
void CStripCell::FindClustersAndNoise(ClusterSearch search)
{
    clusters = FindClusters(statistics.flatPairs, area, search);
    FindNoisyRanges();
}

void CStripCell::FindNoisyRanges()
{
    const std::int64_t pixelsPerSquareInch = std::int64_t(resolution) * resolution;
    for (int threshold = 0; threshold <= LevelCount; ++threshold) {
        const bool isShattered =
            pixelsPerSquareInch * statistics.fragmentation[threshold] > ShatteringFragmentation * area;
        const Vsk::rational limit = isShattered ? NoisyOutlineWhenShattered : NoisyOutline;
        // Multiplied out to avoid rounding. At 300 dpi and an area of 9000 pixels, the limit is
        // passed from 3897 edges on, or from 1559 when the fragmentation is above 320.
        if (std::int64_t(limit.Denominator()) * resolution * statistics.edgeCounts[threshold]
            <= limit.Numerator() * area)
            continue;
        // Up to four quiet thresholds are bridged. After the range [10, 13), a noisy 17 extends it
        // to [10, 18), while 18 starts a new one.
        if (noisyRanges.empty() || threshold - noisyRanges.back().end >= MinGapInNoise)
            noisyRanges.push_back({ threshold, threshold });
        noisyRanges.back().end = threshold + 1;
    }
    std::erase_if(noisyRanges, [](const CLevelRange& range) { return range.Width() == 1; });
    // The narrowest range goes first, and the lightest of equals. The order stays, so the last
    // range is still the darkest.
    while (noisyRanges.size() > MaxNoisyRanges)
        noisyRanges.erase(std::ranges::min_element(noisyRanges, {}, &CLevelRange::Width));
}

const CLevelRange* CStripCell::FindNoisyRange(int level) const
{
    return FindOrNull(
        noisyRanges.begin(), noisyRanges.end(), [level](const CLevelRange& range) { return range.Contains(level); });
}

// The mean must lie in the noise, and the noise must cover more than half of the cluster: [18, 27)
// takes 7 levels of a cluster from 20 to 30, which is enough.
bool CStripCell::IsNoisy(const CLevelCluster& cluster) const
{
    const CLevelRange* const noise = FindNoisyRange(cluster.mean);
    return noise && 2 * (std::min(noise->end, cluster.high) - std::max(noise->begin, cluster.low)) > cluster.Width();
}

const CLevelCluster* CStripCell::FindDarkestBackground(LabelField label) const
{
    return FindOrNull(
        clusters.rbegin(), clusters.rend(),
        [label](const CLevelCluster& cluster) { return cluster.*label == Label::Background; });
}

const CLevelCluster* CStripCell::FindLightestInk(LabelField label) const
{
    return FindOrNull(
        clusters.begin(), clusters.end(),
        [label](const CLevelCluster& cluster) { return cluster.*label == Label::Ink; });
}

// One level beyond the outer end still counts, as that threshold is the first to turn the whole
// cluster white.
const CLevelCluster* CStripCell::FindClusterAround(int threshold) const
{
    return FindOrNull(
        clusters.begin(), clusters.end(),
        [threshold](const CLevelCluster& cluster) {
            return cluster.outerLow <= threshold && threshold <= cluster.outerHigh + 1;
        });
}

void CStripCell::LabelByLevel()
{
    const int allPixels = statistics.pixels.Total();
    int endOfLightestThird = 0;
    // Of 900 pixels with 200 at level 8 and 150 at level 9 as the lightest, the sum passes a third
    // at 350, and the end becomes 10. A cell without pixels gives 0.
    for (std::int64_t sum = 0; 3 * sum < allPixels && endOfLightestThird < DarkestPaperLevel;)
        sum += statistics.pixels[endOfLightestThird++];

    for (CLevelCluster& cluster : clusters) {
        const bool isDarkestOfSeveral = clusters.size() > 1 && &cluster == &clusters.back();
        if (cluster.high == DarkestLevel)
            cluster.byLevel = Label::Ink;
        else if ((cluster.mean < PaperLevel || cluster.low < endOfLightestThird) && !isDarkestOfSeveral)
            cluster.byLevel = Label::Background;
    }
    if (clusters.size() > 1)
        clusters.front().byLevel = Label::Background;
}

// A cluster that the threshold cuts through keeps its label: at 30, one from 30 to 40 becomes ink,
// one from 10 to 29 background, and one from 25 to 35 stays as it was.
void CStripCell::LabelByThreshold(LabelField label)
{
    if (!HasThreshold())
        return;
    for (CLevelCluster& cluster : clusters)
        if (normal <= cluster.low)
            cluster.*label = Label::Ink;
        else if (normal > cluster.high)
            cluster.*label = Label::Background;
}

std::optional<int> CStripCell::FindContrastThreshold(LabelField label) const
{
    const CLevelCluster* const background = FindDarkestBackground(label);
    const CLevelCluster* const ink = FindLightestInk(label);
    // A noisy cluster is kept clear of by its outer bounds, a calm one only by its inner ones.
    // Without a background or ink cluster the search runs to that end of the scale.
    const int from = !background ? 0 : IsNoisy(*background) ? background->outerHigh : background->high;
    const int to = !ink ? DarkestLevel : IsNoisy(*ink) ? ink->outerLow : ink->low;
    if (from > to || statistics.edgeSums.Total() == 0)
        return {};

    const CHistogram weights = CalculateThresholdWeights(statistics, area, resolution);
    const int best = weights.FindMaxInRange(from, to);
    if (weights[best] < FullThresholdWeight / 8)
        return {};
    // The middle of a flat top: a best weight held from 20 to 24 first differs at 25, which gives
    // 22.
    return (best + weights.FindFirstDifferent(best, to, weights[best]) - 1) / 2;
}

// A threshold inside a cluster, or near a lone noisy one, is refused, and the old one stays.
// Otherwise it is moved to the outer bound where needed, then out of any noise.
void CStripCell::TryThreshold(int threshold)
{
    const CLevelCluster* const near = FindClusterAround(threshold);
    if (near) {
        const bool isNoisy = IsNoisy(*near);
        if ((near->low <= threshold && threshold <= near->high) || (isNoisy && clusters.size() == 1))
            return;
        if (threshold < near->low && isNoisy)
            threshold = near->outerLow;
        else if (threshold > near->high && (isNoisy || near->byLevel == Label::Background))
            threshold = std::max(threshold, near->outerHigh);
    }
    normal = threshold;
    LeaveNoise(near != nullptr);
}

bool CStripCell::LeaveNoise()
{
    return HasThreshold() && LeaveNoise(FindClusterAround(normal) != nullptr);
}

bool CStripCell::LeaveNoise(bool wasNearCluster)
{
    const CLevelRange* const noise = FindNoisyRange(normal);
    if (!noise)
        return false;
    // Clusters that end within the noise are passed over, as they offer no clear place to stop.
    const CLevelCluster* const next = FindOrNull(clusters.begin(), clusters.end(), [&](const CLevelCluster& cluster) {
        return cluster.low > normal && cluster.high >= noise->end;
    });
    // For a threshold of 20 in noise that ends at 26: a next cluster with outer bound 30 gives 26;
    // one with outer bound 24, low 28 and mean 32 gives 28. With its mean at 25, most of it is
    // taken as noise and the threshold goes to its outer high end.
    if (!next || noise->end < next->outerLow)
        normal = std::min(noise->end, DarkestLevel);
    else if (noise->end > next->mean)
        normal = next->outerHigh;
    else if (noise->end < next->low || wasNearCluster)
        normal = next->low;
    else
        return false;
    return true;
}

std::optional<int> CStripCell::FindThresholdBetweenClusters() const
{
    const CLevelCluster* const background = FindDarkestBackground(&CLevelCluster::verdict);
    const CLevelCluster* const ink = FindLightestInk(&CLevelCluster::verdict);
    // Also fails when there is no ink, or when a cluster without a verdict lies between the two.
    if (!background || ink != background + 1)
        return {};
    // The valley between them goes to the side that has more.
    int inkLead = 0;
    for (const CLevelCluster& cluster : clusters)
        inkLead += &cluster < ink ? -cluster.area : cluster.area;
    // Areas of 900 on the light side and 300 of ink give -600, so a background that ends at 20
    // sets 21 and the valley turns black. With ink level or ahead, the valley turns white.
    return inkLead >= 0 ? ink->outerLow : std::min(background->outerHigh + 1, DarkestLevel);
}

} // namespace Kestrel

/*
 * Learns from the cells whose evidence all agrees which gray clusters are paper and which are ink,
 * then shifts the thresholds of cells that contradict this. A first pass fills lists of
 * backgrounds, inks and disputed shades; a second looks for known ink on the white side of a
 * cell's normal threshold and for known paper on its black side. The lists must be complete before
 * the second pass, which only reads them. A lower threshold makes more of the cell black, a higher
 * one less.
 */
#include "Lines/Binarization/StripConsensus.h"

namespace Kestrel {

namespace {

using Clusters = std::vector<CLevelCluster>;

// The overlap must exceed three quarters of the narrower width and hold both means. With a
// narrower width of 20, an overlap of 16 passes (64 > 60) and one of 15 does not.
bool AreAlike(const CLevelCluster& a, const CLevelCluster& b)
{
    const int low = std::max(a.low, b.low);
    const int high = std::min(a.high, b.high);
    return 4 * (high - low) > 3 * std::min(a.Width(), b.Width()) && low <= std::min(a.mean, b.mean)
           && std::max(a.mean, b.mean) <= high;
}

template <class List>
auto FindAlike(List& clusters, const CLevelCluster& cluster)
{
    return std::ranges::find_if(
        clusters, [&](const CLevelCluster& other) { return AreAlike(cluster, other); });
}

bool HasAlike(const Clusters& clusters, const CLevelCluster& cluster)
{
    return FindAlike(clusters, cluster) != clusters.end();
}

// Of clusters that are alike, the narrowest stands for all.
void Put(Clusters& clusters, const CLevelCluster& cluster)
{
    if (const auto alike = FindAlike(clusters, cluster); alike == clusters.end())
        clusters.push_back(cluster);
    else if (cluster.Width() < alike->Width())
        *alike = cluster;
}

// Paper and ink and nothing else, with all the evidence agreeing.
bool IsPlain(const CStripCell& cell)
{
    const auto isSurely = [&](int index, Label label) {
        const CLevelCluster& cluster = cell.clusters[index];
        const CLevelCluster* const source = cell.segments[index].source;
        return source && FindCounterpart(*source, cell.clusters) == &cluster && cluster.byThreshold == label
               && cluster.byThresholdSpread == label && cluster.verdict == label;
    };
    return cell.clusters.size() == 2 && cell.segments.size() == 2 && isSurely(0, Label::Background)
           && isSurely(1, Label::Ink) && cell.clusters[0].high <= cell.normal && cell.normal <= cell.clusters[1].low;
}

class CConsensus {
public:
    void Hear(const CStripCell& plainCell)
    {
        Offer(plainCell.clusters.front(), backgrounds_, inks_);
        Offer(plainCell.clusters.back(), inks_, backgrounds_);
    }

    void Align(CStripCell& cell) const
    {
        const std::span<const CLevelCluster> all = cell.clusters;
        const auto white = all.first(std::ranges::count_if(
            all, [&](const CLevelCluster& cluster) { return cluster.high < cell.normal; }));
        const auto black = all.last(
            std::ranges::count_if(all, [&](const CLevelCluster& cluster) { return cluster.low > cell.normal; }));
        // The clusters next to the threshold, the darkest white one and the lightest black one,
        // speak for their sides. An empty side never agrees.
        const bool whiteAgrees = !white.empty() && HasAlike(backgrounds_, white.back());
        const bool blackAgrees = !black.empty() && HasAlike(inks_, black.front());
        if (whiteAgrees && blackAgrees)
            return;

        CMoves moves{ whiteAgrees ? None : FindThresholdBelowInk(cell, white),
                      blackAgrees ? None : FindThresholdAboveBackground(cell, black) };
        if (moves.lower == None && moves.higher == None)
            moves = FindMovesBySegments(cell);
        // The move also takes the light or the dark threshold along to the new normal one, while
        // the opposite limit stays. With reasons both ways, or none, the cell is left alone.
        if (moves.lower != None && moves.higher == None)
            cell.normal = cell.light = moves.lower;
        else if (moves.higher != None && moves.lower == None)
            cell.normal = cell.dark = moves.higher;
    }

private:
    static constexpr int None = CCellThresholds::None;

    // Reasons to move both ways cancel each other.
    struct CMoves {
        int lower = None;
        int higher = None;
    };

    CMoves FindMovesBySegments(const CStripCell& cell) const
    {
        CMoves moves;
        // Segments run from light to dark: the last one filled with paper sets the higher move,
        // the first one filled with ink the lower. Neither goes past the cell's light or dark
        // threshold.
        for (const CLevelSegment& segment : cell.segments) {
            if (segment.end > cell.normal && IsFilledBy(segment, backgrounds_))
                moves.higher = std::min(segment.end, cell.light);
            if (moves.lower == None && segment.begin < cell.normal && IsFilledBy(segment, inks_))
                moves.lower = std::max(segment.begin, cell.dark);
        }
        return moves;
    }

    // A shade that is paper in one cell and ink in another counts for neither, unless one of them is far sharper.
    void Offer(const CLevelCluster& cluster, Clusters& own, Clusters& opposite)
    {
        const auto isFarSharper = [](const CLevelCluster& a, const CLevelCluster& b) {
            return 2 * a.Width() < b.Width();
        };
        // A dispute is settled only by a cluster less than half as wide as the one on record:
        // width 10 beats 24, width 12 does not. The winner then enters its own list.
        if (const auto disputed = FindAlike(disputed_, cluster); disputed != disputed_.end()) {
            if (!isFarSharper(cluster, *disputed)) {
                Put(disputed_, cluster);
                return;
            }
            disputed_.erase(disputed);
        } else if (const auto rival = FindAlike(opposite, cluster); rival != opposite.end()) {
            // A rival that is far sharper stays and the newcomer is dropped. Otherwise the rival
            // goes, and unless the newcomer is far sharper itself, neither list keeps the shade.
            if (isFarSharper(*rival, cluster))
                return;
            const bool wins = isFarSharper(cluster, *rival);
            opposite.erase(rival);
            if (!wins) {
                disputed_.push_back(cluster);
                return;
            }
        }
        Put(own, cluster);
    }

    int FindThresholdBelowInk(const CStripCell& cell, std::span<const CLevelCluster> white) const
    {
        const auto ink =
            std::ranges::find_if(white, [&](const CLevelCluster& cluster) { return HasAlike(inks_, cluster); });
        if (ink == white.end())
            return None;
        // The dark threshold bounds the move: if it already lies above the ink's outer edge, the
        // cell goes no lower.
        if (cell.dark > ink->outerLow)
            return cell.dark;
        if (ink == white.begin())
            return ink->outerLow;
        return cell.dark < ink[-1].high ? ink[-1].outerHigh : cell.dark;
    }

    int FindThresholdAboveBackground(const CStripCell& cell, std::span<const CLevelCluster> black) const
    {
        // Searching backwards finds the darkest paper; through the reverse iterator, paper[-1] is
        // the next darker cluster.
        const auto paper = std::find_if(black.rbegin(), black.rend(),
                                        [&](const CLevelCluster& cluster) { return HasAlike(backgrounds_, cluster); });
        if (paper == black.rend())
            return None;
        if (cell.light < paper->outerHigh)
            return cell.light;
        if (paper == black.rbegin())
            return paper->outerHigh;
        return cell.light > paper[-1].low ? paper[-1].outerLow : cell.light;
    }

    static bool IsFilledBy(const CLevelSegment& segment, const Clusters& clusters)
    {
        return std::ranges::any_of(
            clusters,
            [&](const CLevelCluster& cluster) {
                // More than three fifths of the segment must lie in one cluster; an overlap of 12
                // in a width of 20 is not enough.
                return 5 * (std::min(segment.end, cluster.high) - std::max(segment.begin, cluster.low))
                       > 3 * segment.Width();
            });
    }

    Clusters backgrounds_;
    Clusters inks_;
    Clusters disputed_;
};

} // namespace

void AlignWithStripConsensus(std::span<CStripCell> cells)
{
    CConsensus consensus;
    for (const CStripCell& cell : cells)
        if (IsPlain(cell))
            consensus.Hear(cell);
    // Cells without thresholds have None for both and are skipped here, as are those whose light
    // and dark thresholds leave no room to move.
    for (CStripCell& cell : cells)
        if (cell.light != cell.dark)
            consensus.Align(cell);
}

} // namespace Kestrel

/*
 * Carries paper and ink labels from the clusters of a cell to their counterparts in the cells
 * beside it. Spread sweeps the strip for background first and for ink afterwards, and a decision
 * function passed in by the two public functions weighs a cluster's own label against what the
 * neighbours say. Decisions go into the spread label, while the neighbours are asked for their own
 * labels. Own labels change on the way as well, since whatever is lighter than background becomes
 * background and plain ink may be taken over from a neighbour.
 */
#include "Lines/Binarization/ClusterLabels.h"

#include <array>

namespace Kestrel {

namespace {

// What the counterparts of a cluster in the neighbouring cells say.
struct CHearsay {
    // Both flags are set when the two neighbours disagree, and then IsOnlyInk fails.
    bool isBackground = false;
    bool isInk = false;
    int largestArea = 0;

    bool IsOnlyInk() const { return isInk && !isBackground; }
};

using Neighbours = std::array<const CStripCell*, 2>;

CHearsay AskNeighbours(const CLevelCluster& cluster, const Neighbours& neighbours, LabelField label)
{
    CHearsay hearsay;
    for (const CStripCell* neighbour : neighbours) {
        if (const CLevelCluster* const counterpart =
                neighbour ? FindCounterpart(cluster, neighbour->clusters) : nullptr) {
            hearsay.isBackground |= counterpart->*label == Label::Background;
            hearsay.isInk |= counterpart->*label == Label::Ink;
            hearsay.largestArea = std::max(hearsay.largestArea, counterpart->area);
        }
    }
    return hearsay;
}

void LabelAllThatIsLighterThanBackground(CStripCell& cell, LabelField label)
{
    // Goes from the darkest cluster to the lightest. From light to dark, the labels none, ink,
    // background, ink become background three times and ink, so ink that is lighter than paper is
    // overruled.
    bool isLighter = false;
    for (auto cluster = cell.clusters.rbegin(); cluster != cell.clusters.rend(); ++cluster) {
        isLighter |= (*cluster).*label == Label::Background;
        if (isLighter)
            (*cluster).*label = Label::Background;
    }
}

bool HasWhitePaperAndOneMore(const CStripCell& cell)
{
    return cell.clusters.size() == 2 && cell.clusters.front().low == 1;
}

// Beside a cell of plain ink on white paper, the same shade is ink even where it fills the cell.
void TakeInkFromPlainNeighbour(CStripCell& cell, const CStripCell& neighbour, LabelField label)
{
    const bool isPlain = HasWhitePaperAndOneMore(neighbour) && neighbour.segments.size() == 2
                         && neighbour.clusters.back().*label == Label::Ink;
    if (!isPlain || !(cell.clusters.size() == 1 || HasWhitePaperAndOneMore(cell)))
        return;
    // Only the darkest cluster can be paper or ink in doubt here; a label of background that it
    // already has is replaced.
    const CLevelCluster* const counterpart = FindCounterpart(cell.clusters.back(), neighbour.clusters);
    if (counterpart && counterpart->*label == Label::Ink)
        cell.clusters.back().*label = Label::Ink;
}

// Sweeps the cells back and forth for the background and then again for the ink. `decide(cluster, hearsay, sought)`
// returns the spread label.
template <class Decide>
void Spread(std::span<CStripCell> cells, LabelField own, LabelField spread, Decide decide)
{
    const auto visit = [&](std::size_t i, Label sought) {
        const Neighbours neighbours{ i + 1 < cells.size() ? &cells[i + 1] : nullptr, i > 0 ? &cells[i - 1] : nullptr };
        for (CLevelCluster& cluster : cells[i].clusters)
            cluster.*spread = decide(cluster, AskNeighbours(cluster, neighbours, own), sought);
        // This precedes the taking of ink, so that ink taken from a neighbour has the last word in
        // this visit.
        LabelAllThatIsLighterThanBackground(cells[i], own);
        for (const CStripCell* neighbour : neighbours)
            if (neighbour && sought == Label::Ink)
                TakeInkFromPlainNeighbour(cells[i], *neighbour, own);
    };
    for (const Label sought : { Label::Background, Label::Ink }) {
        // Each label is swept from the last cell to the first and back, so that own labels changed
        // on the way can travel in both directions. The index is unsigned, hence the decrement
        // inside the condition.
        for (std::size_t i = cells.size(); i-- > 0;)
            visit(i, sought);
        for (std::size_t i = 0; i < cells.size(); ++i)
            visit(i, sought);
    }
}

} // namespace

void SpreadLabelsByLevel(std::span<CStripCell> cells)
{
    Spread(
        cells, &CLevelCluster::byLevel, &CLevelCluster::byLevelSpread,
        [](const CLevelCluster& cluster, const CHearsay& hearsay, Label sought) {
            if (cluster.byLevelSpread != Label::None)
                return cluster.byLevelSpread;
            // The cluster's own label is used only now, after the background sweeps, and gives way
            // to neighbours that speak for ink alone.
            if (sought == Label::Ink)
                return hearsay.IsOnlyInk() ? Label::Ink : cluster.byLevel;
            // The cluster must have more than half the area of the largest counterpart: beside
            // 100, an area of 51 becomes background and 50 does not.
            return hearsay.isBackground && 2 * cluster.area > hearsay.largestArea ? Label::Background : Label::None;
        });
}

void SpreadLabelsByThreshold(std::span<CStripCell> cells)
{
    Spread(
        cells, &CLevelCluster::byThreshold, &CLevelCluster::byThresholdSpread,
        [](const CLevelCluster& cluster, const CHearsay& hearsay, Label sought) {
            // Unlike the spread by level, the cluster's own label comes first, and areas play no
            // part. Neighbours that disagree make it background, as that is sought first and needs
            // just one of them, while ink needs the absence of background.
            if (cluster.byThreshold != Label::None)
                return cluster.byThreshold;
            if (cluster.byThresholdSpread != Label::None)
                return cluster.byThresholdSpread;
            return (sought == Label::Ink ? hearsay.IsOnlyInk() : hearsay.isBackground) ? sought : Label::None;
        });
}

} // namespace Kestrel

/*
 * Finds the connected areas in one pass over the rows. Each run joins the part of the runs that it
 * touches in the row above, or opens a new part; where it touches two parts, they are merged in a
 * union-find forest whose roots hold the totals. Finish then numbers the roots without gaps and
 * turns the part of every run into an area index. The overload for an image keeps its last answer
 * for each thread.
 */
#include "Images/Areas/ConnectedAreas.h"

#include <algorithm>

namespace Kestrel {

namespace {

// For runs that touch at least at a corner.
bool AreConnected(CRLERun above, CRLERun below, Connectivity connectivity)
{
    if (connectivity == Connectivity::Eight)
        return true;
    // Ends are exclusive: runs 2..5 and 5..8 meet only at a corner, since 5 < 5 fails.
    const bool shareColumn = above.start < below.end && below.start < above.end;
    return shareColumn && (connectivity == Connectivity::Four || std::min(above.Length(), below.Length()) > 1);
}

// Labels the runs in one pass. Parts that turn out to meet are joined as disjoint sets.
class CAreaLabeller {
public:
    CAreaLabeller(Connectivity connectivity, std::size_t runCount) : connectivity_(connectivity)
    {
        partOfRun_.reserve(runCount);
    }

    void AddRow(const CRLERow& row)
    {
        const CRLERun* above = rowAbove_;
        const int* partAbove = partOfRun_.data() + firstRunAbove_;
        firstRunAbove_ = partOfRun_.size();
        rowAbove_ = row.data();

        for (const CRLERun run : row) {
            // Only the row's terminator stops this loop and the next. `above` stays at the first
            // run that touches, as a broad one may touch the next run too.
            for (; above->UnsignedEnd() < run.start; ++above)
                ++partAbove;
            int part = NoPart;
            int overlap = 0;
            for (int i = 0; above[i].start <= run.end; ++i) {
                if (!AreConnected(above[i], run, connectivity_))
                    continue;
                // Runs 2..5 and 4..9 add 1; a corner adds 0.
                overlap += std::min(run.end, above[i].end) - std::max(run.start, above[i].start);
                const int root = FindRoot(partAbove[i]);
                if (part == NoPart)
                    part = root;
                else if (root != part)
                    Join(part, root);
            }
            const CConnectedArea own{ CRect(run.start, row.y, run.end, row.y + 1), 1, run.Length(), overlap,
                                      run.Length() };
            if (part == NoPart) {
                part = static_cast<int>(parts_.size());
                parts_.push_back(own);
                parents_.push_back(part);
            } else {
                Absorb(parts_[part], own);
            }
            partOfRun_.push_back(part);
        }
    }

    CConnectedAreas Finish() &&
    {
        std::vector<int> areaOfPart(parts_.size());
        int areaCount = 0;
        for (int part = 0; part < std::ssize(parts_); ++part) {
            if (parents_[part] == part) {
                // `areaCount` is never above `part`, so no root is overwritten before it has been
                // copied.
                parts_[areaCount] = parts_[part];
                areaOfPart[part] = areaCount++;
            }
        }
        // Needs a pass of its own: the left part stays the root even when its number is the higher
        // one, and then its area index comes later than the part that asks for it.
        for (int part = 0; part < std::ssize(parts_); ++part)
            areaOfPart[part] = areaOfPart[FindRoot(part)];
        for (int& part : partOfRun_)
            part = areaOfPart[part];
        parts_.resize(areaCount);
        return { std::move(parts_), std::move(partOfRun_) };
    }

private:
    static constexpr int NoPart = -1;

    static void Absorb(CConnectedArea& area, const CConnectedArea& other)
    {
        area.rect.left = std::min(area.rect.left, other.rect.left);
        area.rect.top = std::min(area.rect.top, other.rect.top);
        area.rect.right = std::max(area.rect.right, other.rect.right);
        area.rect.bottom = std::max(area.rect.bottom, other.rect.bottom);
        area.runs += other.runs;
        area.pixels += other.pixels;
        area.overlap += other.overlap;
        area.longestRun = std::max(area.longestRun, other.longestRun);
    }

    int FindRoot(int part)
    {
        // Points the parts it passes at their grandparents, which shortens later searches.
        while (parents_[part] != part)
            part = parents_[part] = parents_[parents_[part]];
        return part;
    }

    // Both must be roots and differ, or totals would be counted twice. Those of `otherRoot` are
    // out of date from here on.
    void Join(int root, int otherRoot)
    {
        parents_[otherRoot] = root;
        Absorb(parts_[root], parts_[otherRoot]);
    }

    Connectivity connectivity_;
    std::vector<CConnectedArea> parts_;
    std::vector<int> parents_;
    // Reserved in full, so pointers into it last.
    std::vector<int> partOfRun_;
    const CRLERun* rowAbove_ = EmptyRLERow;
    std::size_t firstRunAbove_ = 0;
};

} // namespace

CConnectedAreas ExtractConnectedAreas(const CRLERun* rows, int rowCount, Connectivity connectivity)
{
    // The rows hold one element per run and one terminator each, so taking off the rows leaves the
    // number of runs.
    CAreaLabeller labeller(connectivity, SkipRLERows(rows, rowCount) - rows - rowCount);
    for (const CRLERow& row : CRLERows(rows, rowCount))
        labeller.AddRow(row);
    return std::move(labeller).Finish();
}

CConnectedAreas ExtractConnectedAreas(const CRLEImage& image, Connectivity connectivity)
{
    // The stages that clean a line ask one after another, and most find nothing to clean.
    struct CAnswer {
        CRLEImage image;
        Connectivity connectivity;
        CConnectedAreas areas;
    };
    thread_local CAnswer last;
    if (last.image.IsNull() || last.connectivity != connectivity || !(last.image == image))
        last = { image, connectivity, ExtractConnectedAreas(image.Runs(), image.Height(), connectivity) };
    // A copy, so a caller such as SortByCentre may reorder it without touching the kept answer.
    return last.areas;
}

} // namespace Kestrel

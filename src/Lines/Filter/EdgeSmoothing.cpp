/*
 * Removes small bumps and stray pixels from the left and right edges of letters, run by run, by
 * comparing each run with the rows above and below. Large areas are smoothed and medium ones are
 * put back unchanged, while tiny ones are lost. The smoothed image is used only if enough runs
 * changed; otherwise the caller gets the input back, as it does for small print.
 */
#include "Lines/Filter/EdgeSmoothing.h"

#include "Images/Areas/ConnectedAreas.h"

#include <optional>

namespace Kestrel {

namespace {

constexpr int MaxUnsmoothedXHeight = 20;
constexpr int MaxXHeightWithHairlines = 32;
constexpr int MaxBump = 2;

class CRunSmoother {
public:
    explicit CRunSmoother(bool dropsHairs) : dropsHairs_(dropsHairs) {}

    CRLEImage Smooth(const CRLEImage& image)
    {
        const std::vector<const CRLERun*> rows = image.RowStarts();
        CRLEImageBuilder result(image.Width());
        for (const CRLERow& row : image.Rows()) {
            const CRLERun* above = row.y > 0 ? rows[row.y - 1] : EmptyRLERow;
            const CRLERun* below = row.y + 1 < image.Height() ? rows[row.y + 1] : EmptyRLERow;
            for (const CRLERun run : row) {
                // Runs go from left to right, so the neighbours move on from where the previous
                // run left them. The loop has no bound of its own and relies on the row's
                // terminator to stop it.
                for (const CRLERun** neighbour : { &above, &below })
                    while ((*neighbour)->UnsignedEnd() < run.start)
                        ++*neighbour;
                if (const std::optional<CRLERun> smooth = SmoothRun(run, above, below)) {
                    result.AddRun(smooth->start, smooth->end);
                    ++keptRuns_;
                }
            }
            result.EndRow();
        }
        return result.Build();
    }

    // Meaningful only after Smooth. The limit is 7.5 percent: with 100 kept runs, 8 changes are
    // enough (320 > 300) and 7 are not.
    bool WasJagged() const { return 40 * changes_ > 3 * keptRuns_; }

private:
    // The neighbours are the first runs of their rows that reach the run's start.
    std::optional<CRLERun> SmoothRun(CRLERun run, const CRLERun* above, const CRLERun* below)
    {
        const auto [start, laterStart] = std::minmax(above->start, below->start);
        // A lone pixel goes if both neighbours start to the right of it. When hairs are dropped,
        // it is enough that one of them does not touch it even at a corner.
        if (run.Length() == 1 && (start > run.start || (dropsHairs_ && laterStart > run.end))) {
            ++changes_;
            return std::nullopt;
        }
        // A run from 10 with neighbours from 12 and 13 is cut back to 12. With neighbours from 12
        // and 15 it stays, as they disagree about the edge.
        if (run.Length() >= 4 && start > run.start && start - run.start <= MaxBump && laterStart - start < 2) {
            run.start = start;
            ++changes_;
        }
        if (run.Length() < 4 || above->IsTerminator() || below->IsTerminator())
            return run;
        // Moves to the runs near the right end. The pointers are copies, so the caller's positions
        // for the next run are not disturbed.
        for (const CRLERun** neighbour : { &above, &below })
            while ((*neighbour)[1].UnsignedEnd() < run.end)
                ++*neighbour;
        const auto [earlierEnd, end] = std::minmax(above->end, below->end);
        // The same test for the right edge, which also requires that no further run above or below
        // begins by the end of this one, since the bump may lead to it.
        if (end < run.end && run.end - end <= MaxBump && end - earlierEnd < 2
            && std::min(above[1].start, below[1].start) > run.end) {
            run.end = end;
            ++changes_;
        }
        return run;
    }

    bool dropsHairs_;
    int changes_ = 0;
    int keptRuns_ = 0;
};

} // namespace

CRLEImage SmoothEdges(const CRLEImage& image, int xHeight)
{
    if (xHeight <= MaxUnsmoothedXHeight)
        return image;
    const CConnectedAreas areas = ExtractConnectedAreas(image);
    // At an x-height of 40 an area is large from 160 pixels on, if it has a run of 4, and medium
    // from 4 pixels on.
    const auto isLarge = [&](int area) {
        return areas.areas[area].longestRun >= 4 && areas.areas[area].pixels >= 4 * xHeight;
    };
    const auto isMedium = [&](int area) { return !isLarge(area) && 10 * areas.areas[area].pixels >= xHeight; };

    CRunSmoother smoother(xHeight > MaxXHeightWithHairlines);
    const CRLEImage smooth = smoother.Smooth(KeepAreas(image, areas, isLarge));
    if (!smoother.WasJagged())
        return image;
    const CRLEImage result = UniteRLEImages(smooth, KeepAreas(image, areas, isMedium));
    return result.GetRunCount() > 0 ? result : image;
}

} // namespace Kestrel

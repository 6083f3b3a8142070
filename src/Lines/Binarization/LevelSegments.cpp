/*
 * Follows shades from cell to cell along a line. BuildSegmentChains turns the clusters and noisy
 * ranges of each cell into segments of levels, spreads them to the neighbours and links them into
 * chains. ClassifyChains then lets the clusters of a chain vote on one label, which
 * TakeVerdictsFromChains hands back to the clusters and SetLightAndDarkThresholds turns into
 * thresholds. Segments point at clusters and at each other, so neither vector may be resized once
 * the chains are built.
 */
#include "Lines/Binarization/LevelSegments.h"

#include <cstdlib>

namespace Kestrel {

namespace {

using Segments = std::vector<CLevelSegment>;
using Link = CLevelSegment* CLevelSegment::*;

// Segments that it overlaps are united with it; the union is the lightest of those, grown.
void InsertSegment(Segments& segments, CLevelSegment added)
{
    // The list is sorted and free of overlaps, and a segment's end is exclusive, so [first, last)
    // is what the new one overlaps. Adding 4 to 9 to the segments 2 to 5 and 8 to 12 leaves 2 to
    // 12, with the source of the first.
    const auto first = std::ranges::find_if(
        segments, [&](const CLevelSegment& segment) { return segment.end > added.begin; });
    const auto last =
        std::find_if(first, segments.end(), [&](const CLevelSegment& segment) { return segment.begin >= added.end; });
    if (first == last) {
        segments.insert(first, added);
        return;
    }
    first->end = std::max(added.end, last[-1].end);
    first->begin = std::min(added.begin, first->begin);
    segments.erase(first + 1, last);
}

bool WouldJoinSegments(const Segments& segments, const CLevelRange& range)
{
    return std::ranges::count_if(
               segments, [&](const CLevelSegment& segment) { return segment.Overlaps(range); })
           >= 2;
}

// Every copy is narrower than its model, so spreading comes to an end.
bool SpreadInto(const Segments& from, Segments& to)
{
    bool changed = false;
    for (const CLevelSegment& model : from) {
        // A segment from 10 to 16 is copied as 11 to 15, then as 12 to 14, and goes no further.
        // One that begins at 0 shrinks only at its dark end.
        const CLevelRange copy{ model.begin == 0 ? 0 : model.begin + 1, model.end - 1 };
        const auto coversCopy = [&](const CLevelSegment& segment) {
            return segment.begin <= copy.begin && copy.end <= segment.end;
        };
        // The test uses the full model, not the narrower copy, so a shade that spans two segments
        // of the neighbour is not spread there.
        if (copy.Width() > 0 && !WouldJoinSegments(to, model) && std::ranges::none_of(to, coversCopy)) {
            InsertSegment(to, { copy, model.source });
            changed = true;
        }
    }
    return changed;
}

void SpreadSegments(std::span<CStripCell> cells)
{
    // Both loops run against the direction of spreading, so a pass carries a segment only one cell
    // further each way; hence the repetition.
    for (bool changed = true; changed;) {
        changed = false;
        for (std::size_t i = 1; i < cells.size(); ++i)
            changed |= SpreadInto(cells[i].segments, cells[i - 1].segments);
        for (std::size_t i = cells.size() - 1; i > 0; --i)
            changed |= SpreadInto(cells[i - 1].segments, cells[i].segments);
    }
}

// One of the same source, or else the overlapping one whose middle is nearest.
CLevelSegment* FindPartner(const CLevelSegment& segment, Segments& candidates)
{
    // Segments made from noise have no source and are not kin to each other.
    const auto isKin = [&](const CLevelSegment& other) { return segment.source && other.source == segment.source; };
    const auto distance = [&](const CLevelSegment& other) {
        return std::abs(other.begin + other.end - segment.begin - segment.end);
    };
    CLevelSegment* partner = nullptr;
    // Kin wins even without an overlap and is not displaced by a nearer stranger. Among strangers
    // a tie goes to the darker one.
    for (CLevelSegment& other : candidates)
        if (isKin(other)
            || (other.Overlaps(segment) && (!partner || (!isKin(*partner) && distance(other) <= distance(*partner)))))
            partner = &other;
    return partner;
}

void CutOneWayLinks(Segments& segments, Link there, Link back)
{
    // Suppose B and C both name A as previous, and A names B as next. C's link is cut along with
    // A's, which leaves B pointing at A alone until the next round.
    for (CLevelSegment& segment : segments)
        if (CLevelSegment* const partner = segment.*there; partner && partner->*back != &segment)
            partner->*back = segment.*there = nullptr;
}

void LinkSegments(Segments& left, Segments& right)
{
    for (CLevelSegment& segment : right)
        segment.previous = FindPartner(segment, left);
    for (CLevelSegment& segment : left)
        segment.next = FindPartner(segment, right);
    // A segment that two others want ends its chain. Cutting its link leaves that link one-way, hence the second round.
    for (int round = 0; round < 2; ++round) {
        CutOneWayLinks(right, &CLevelSegment::previous, &CLevelSegment::next);
        CutOneWayLinks(left, &CLevelSegment::next, &CLevelSegment::previous);
    }
}

void LabelChain(CLevelSegment& member, Label label)
{
    for (const Link direction : { &CLevelSegment::previous, &CLevelSegment::next })
        for (CLevelSegment* segment = &member; segment; segment = segment->*direction)
            segment->label = label;
}

Label VoteOnChain(const CLevelSegment& head)
{
    int ink = 0;
    int background = 0;
    const CLevelCluster* lastVoter = nullptr;
    // Must start at the head, as it only walks forward. Copies of one cluster in adjacent cells
    // share a source and vote once, so a widely spread cluster gets no extra weight.
    for (const CLevelSegment* segment = &head; segment; segment = segment->next) {
        if (!segment->source || segment->source == lastVoter)
            continue;
        lastVoter = segment->source;
        ink += lastVoter->verdict == Label::Ink;
        background += lastVoter->verdict == Label::Background;
    }
    // A label needs more than one and a half times the votes of the other: 3 to 1 decides, while 3
    // to 2 or no votes at all give None.
    if (3 * background < 2 * ink)
        return Label::Ink;
    return 3 * ink < 2 * background ? Label::Background : Label::None;
}

void SetLightAndDark(CStripCell& cell)
{
    const CLevelSegment* background = nullptr;
    const CLevelSegment* ink = nullptr;
    // Ends with the darkest background and the lightest ink beyond it; ink that is lighter than
    // some background is forgotten.
    for (const CLevelSegment& segment : cell.segments) {
        if (segment.label == Label::Background) {
            background = &segment;
            ink = nullptr;
        } else if (segment.label == Label::Ink && !ink) {
            ink = &segment;
        }
    }

    cell.light = cell.dark = cell.normal;
    if (background && ink) {
        // With background from 3 to 20, ink from 30 to 50 and a normal threshold of 25, neighbours
        // give light 30 and dark 21. If an undecided segment lies between them, both stay at 25.
        const bool areNeighbours = ink == background + 1;
        cell.light = areNeighbours ? ink->begin : std::min(cell.normal, ink->begin);
        cell.dark = areNeighbours ? background->end + 1 : std::max(cell.normal, background->end + 1);
    } else if (background) {
        cell.dark = background->end + 1;
    } else if (ink) {
        cell.light = ink->begin;
        cell.dark = std::min(cell.normal, ink->begin);
    } else if (!cell.segments.empty()) {
        cell.light = cell.segments.front().end;
        cell.dark = cell.segments.front().begin;
    }
    // The order matters: dark may push normal up, and normal may then push light up, which keeps
    // dark <= normal <= light for a normal threshold on the scale.
    cell.dark = std::clamp(cell.dark, 0, DarkestLevel);
    cell.normal = std::max(cell.normal, cell.dark);
    cell.light = std::min(std::max(cell.light, cell.normal), DarkestLevel);
}

CLevelRange RangeOf(const CLevelCluster& cluster)
{
    // Shifted down by one against the core, so that `end + 1` in SetLightAndDark is the first
    // level past it. The noisy ranges are shifted alike.
    return { cluster.low - 1, cluster.high };
}

} // namespace

void BuildSegmentChains(std::span<CStripCell> cells)
{
    for (CStripCell& cell : cells)
        for (const CLevelCluster& cluster : cell.clusters)
            InsertSegment(cell.segments, { RangeOf(cluster), &cluster });
    // Clusters spread before noise is added, so noise can widen a segment or fill a gap but not
    // fuse two shades. Linking comes last, because insertion moves segments and would leave the
    // links pointing at the wrong ones.
    SpreadSegments(cells);
    for (CStripCell& cell : cells) {
        for (const CLevelRange& noise : cell.noisyRanges)
            if (const CLevelRange range{ noise.begin - 1, noise.end }; !WouldJoinSegments(cell.segments, range))
                InsertSegment(cell.segments, { range });
    }
    SpreadSegments(cells);
    for (std::size_t i = 1; i < cells.size(); ++i)
        LinkSegments(cells[i - 1].segments, cells[i].segments);
}

void ClassifyChains(std::span<CStripCell> cells)
{
    for (CStripCell& cell : cells) {
        for (CLevelSegment& segment : cell.segments)
            if (!segment.previous)
                LabelChain(segment, VoteOnChain(segment));
    }
}

void TakeVerdictsFromChains(std::span<CStripCell> cells)
{
    for (CStripCell& cell : cells) {
        for (const CLevelSegment& segment : cell.segments) {
            // Segments run from light to dark, so the darkest labelled one that overlaps a cluster
            // has the last word; without one the old verdict stays.
            for (CLevelCluster& cluster : cell.clusters)
                if (segment.label != Label::None && segment.Overlaps(RangeOf(cluster)))
                    cluster.verdict = segment.label;
        }
    }
}

void SetLightAndDarkThresholds(std::span<CStripCell> cells)
{
    // Votes afresh, so verdicts changed since the last vote count.
    ClassifyChains(cells);
    for (CStripCell& cell : cells) {
        const auto isUnlabelled = [](const CLevelSegment& segment) { return segment.label == Label::None; };
        // With no evidence at all, the lightest chain is taken for background and the darkest for
        // ink. These labels reach into other cells, so the thresholds wait for a loop of their
        // own.
        if (cell.segments.size() > 1 && std::ranges::all_of(cell.segments, isUnlabelled)) {
            LabelChain(cell.segments.front(), Label::Background);
            LabelChain(cell.segments.back(), Label::Ink);
        }
    }
    for (CStripCell& cell : cells)
        SetLightAndDark(cell);
}

} // namespace Kestrel

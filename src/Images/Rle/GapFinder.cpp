/*
 * Follows the white of a line image from row to row and turns each way through into a gap.
 * FindGaps sorts the traced channels, drops those that a wider one replaces and keeps one of each
 * bent cluster. If the channels grow too many, it takes straight gaps from the image scaled to a
 * single row instead. The per-zone edges gathered while tracing serve GetGapWidth later, which
 * compares a gap with both its neighbours, so FindGaps has to run first.
 */
#include "Images/Rle/GapFinder.h"

#include <algorithm>
#include <tuple>

namespace Kestrel {

namespace {

// A gap while it is traced down the image.
struct CChannel {
    CGap gap;
    // Its white in the last row.
    int whiteStart = 0;
    int whiteEnd = 0;

    // `start` can only grow and `end` only shrink, and once they cross, the channel is bent. A gap
    // 10 to 20 continued through white 18 to 30 becomes 18 to 20 with a passage of 2. White 25 to
    // 30 in the next row makes it 25 to 20, a width of -5, and the passage stays 2.
    CChannel Continue(int start, int end, LineZone zone) const
    {
        CChannel next{ gap, start, end };
        next.gap.start = std::max(gap.start, start);
        next.gap.end = std::min(gap.end, end);
        next.gap.zoneStart[zone] = std::max(gap.zoneStart[zone], start);
        next.gap.zoneEnd[zone] = std::min(gap.zoneEnd[zone], end);
        next.gap.narrowestPassage =
            std::min(gap.narrowestPassage, std::min(whiteEnd, end) - std::max(whiteStart, start));
        return next;
    }
};

CGap StraightGap(int start, int end)
{
    CGap gap;
    gap.start = start;
    gap.end = end;
    gap.narrowestPassage = end - start;
    gap.zoneStart.fill(start);
    gap.zoneEnd.fill(end);
    return gap;
}

bool IsBent(const CGap& gap)
{
    return gap.Width() < 0;
}

// Whether a later channel passes the same place and overhangs no further.
bool IsSuperseded(const CGap& bent, std::span<const CGap> later)
{
    for (const CGap& gap : later) {
        // Later gaps end no further left, so one that also starts no further right is at least as
        // wide: 25 to 20 gives way to 24 to 22.
        if (gap.start <= bent.start)
            return true;
        // From here on the gaps lie wholly to the right of the bent one.
        if (!IsBent(gap) || gap.end > bent.start)
            return false;
    }
    return false;
}

// Expects the gaps sorted by end, then by start.
std::vector<CGap> DropSupersededGaps(std::span<const CGap> gaps)
{
    std::vector<CGap> kept;
    for (std::size_t i = 0; i < gaps.size();) {
        const CGap& gap = gaps[i++];
        if (IsBent(gap) && IsSuperseded(gap, gaps.subspan(i)))
            continue;
        kept.push_back(gap);
        // In sorted order these bent gaps end at the same column as the straight one but start
        // further right, so they are poorer ways through the same place.
        while (!IsBent(gap) && i < gaps.size() && IsBent(gaps[i]) && gaps[i].end <= gap.end)
            ++i;
    }
    return kept;
}

// Bent channels that overlap are ways around the same accents and specks.
std::vector<CGap> KeepWidestOfClusters(std::span<const CGap> gaps)
{
    std::vector<CGap> kept;
    for (std::size_t i = 0; i < gaps.size();) {
        const CGap* widest = &gaps[i++];
        if (IsBent(*widest)) {
            // The cluster grows as long as the next gap ends within its reach. 25 to 20, 30 to 24
            // and 33 to 29 form one cluster, and the last is kept with its width of -4. On a tie
            // the first stays.
            for (int reach = widest->start; i < gaps.size() && gaps[i].end <= reach; ++i) {
                reach = std::max(reach, gaps[i].start);
                if (gaps[i].Width() > widest->Width())
                    widest = &gaps[i];
            }
        }
        kept.push_back(*widest);
    }
    return kept;
}

// Whether the letter left of the gap leans over it with its ascender, as an "f" or an italic letter does.
bool LeftLetterLeansOver(const CGap& previous, const CGap& gap)
{
    // The letter's left edge is where the previous gap ends, and its right edge is where this gap
    // starts.
    const auto& leftEdge = previous.zoneEnd;
    const auto& rightEdge = gap.zoneStart;
    const int ascenderLean = leftEdge[AboveBody] - leftEdge[UpperBody];
    const int bodyLean = rightEdge[UpperBody] - rightEdge[LowerBody];
    // The right edge must lean at least as far above the body as within it, and the left edge at
    // least four fifths as far. Where no black bounded the zone above, its right edge is still 0
    // and the test fails.
    return bodyLean >= 1 && ascenderLean >= 1 && rightEdge[BelowBody] <= rightEdge[UpperBody]
           && rightEdge[AboveBody] - rightEdge[UpperBody] >= bodyLean
           && 5 * ascenderLean >= 4 * (leftEdge[UpperBody] - leftEdge[LowerBody]);
}

// Whether the letter right of the gap reaches under it with its descender, as a "j" does.
bool RightLetterReachesUnder(const CGap& gap, const CGap& next)
{
    // Here the letter's left edge is the end of this gap, and its right edge is the start of the
    // next.
    const auto& leftEdge = gap.zoneEnd;
    const auto& rightEdge = next.zoneStart;
    const int descenderLean = rightEdge[LowerBody] - rightEdge[BelowBody];
    const int bodyLean = leftEdge[UpperBody] - leftEdge[LowerBody];
    return bodyLean >= 1 && descenderLean >= 1 && leftEdge[LowerBody] <= leftEdge[AboveBody]
           && 2 * (leftEdge[LowerBody] - leftEdge[BelowBody]) >= bodyLean
           && 2 * descenderLean >= rightEdge[UpperBody] - rightEdge[LowerBody];
}

// Two neighbouring gaps with the same edge in a zone are bounded there by the same black, so what
// lies between them adds nothing to that zone.
bool DifferInBothBodyZones(const std::array<int, LineZoneCount>& a, const std::array<int, LineZoneCount>& b)
{
    return a[UpperBody] != b[UpperBody] && a[LowerBody] != b[LowerBody];
}

} // namespace

CGapFinder::CGapFinder(CRLEImage image, int xHeight, int baseRow)
    : image_(std::move(image)), xHeight_(xHeight), baseRow_(baseRow), allowedOverlap_(std::max(xHeight / 3, 3))
{
    // TraceChannels divides by the x-height.
    VSK_ASSERT(!image_.IsNull() && xHeight > 0);
}

void CGapFinder::FindGaps()
{
    gaps_.clear();
    // A failed trace has added nothing to `gaps_`, so the projection starts from an empty list.
    if (!TraceChannels()) {
        FindGapsByProjection();
        return;
    }
    // Both filters below rely on this order.
    std::stable_sort(gaps_.begin(), gaps_.end(),
                     [](const CGap& a, const CGap& b) { return std::tie(a.end, a.start) < std::tie(b.end, b.start); });
    gaps_ = KeepWidestOfClusters(DropSupersededGaps(gaps_));
    VSK_ASSERT(!gaps_.empty());
    // Traced outer gaps reach one column beyond the image.
    gaps_.front().start = 0;
    gaps_.back().end = image_.Width();
}

// With an x-height of 20 and base row 50, rows up to 29 are above the body, 30 to 39 upper, 40 to
// 50 lower, and the rest below.
LineZone CGapFinder::ZoneOfRow(int y) const
{
    if (y < baseRow_ - xHeight_)
        return AboveBody;
    if (y < baseRow_ - xHeight_ / 2)
        return UpperBody;
    return y <= baseRow_ ? LowerBody : BelowBody;
}

// Gives up on an image so speckled that the channels multiply.
bool CGapFinder::TraceChannels()
{
    const std::size_t channelLimit = std::clamp(3 * image_.Capacity() / xHeight_, 20, 1000);
    const int width = image_.Width();

    // One column wider than the image on each side, so that black at an edge still leaves a
    // channel beside it.
    CChannel whole{ StraightGap(0, width), -1, width + 1 };
    whole.gap.start = whole.whiteStart;
    whole.gap.end = whole.whiteEnd;
    whole.gap.narrowestPassage = whole.gap.Width();
    std::vector<CChannel> channels{ whole };
    std::vector<CChannel> continued;

    for (const CRLERow& row : image_.Rows()) {
        const LineZone zone = ZoneOfRow(row.y);
        auto first = channels.begin();
        // The white before each run, and before the terminator.
        for (const CRLERun& run : std::span(row.data(), row.size() + 1)) {
            const int start = (&run)[-1].end;
            const int end = run.start;
            // The whites of a row come from left to right, as do the channels, so a channel passed
            // here is not needed again in this row.
            while (first != channels.end() && first->whiteEnd <= start)
                ++first;
            // `first` stays put, since a channel may fork into several whites. Channels that meet
            // in one white remain separate, which is how they multiply.
            for (auto channel = first; channel != channels.end() && channel->whiteStart < end; ++channel)
                if (std::max(channel->gap.start, start) - std::min(channel->gap.end, end) <= allowedOverlap_)
                    continued.push_back(channel->Continue(start, end, zone));
            if (continued.size() > channelLimit)
                return false;
        }
        channels.swap(continued);
        continued.clear();
    }
    for (const CChannel& channel : channels)
        gaps_.push_back(channel.gap);
    return true;
}

void CGapFinder::FindGapsByProjection()
{
    CRLEImage projection = image_;
    projection.ScaleHeight(1);
    int start = 0;
    // Each run closes one gap and opens the next. A run at column 0 yields an empty gap, so there
    // is always one gap more than runs.
    for (const CRLERun* run = projection.Runs(); !run->IsTerminator(); ++run) {
        gaps_.push_back(StraightGap(start, run->start));
        start = run->end;
    }
    gaps_.push_back(StraightGap(start, image_.Width()));
    // The edges are the same in all zones, so there is no lean to discount.
    for (CGap& gap : gaps_)
        gap.effectiveWidth = gap.Width();
}

int CGapFinder::FindNearestGap(int x) const
{
    const int count = static_cast<int>(gaps_.size());
    const auto right = std::find_if(gaps_.begin(), gaps_.end(), [x](const CGap& gap) { return gap.end > x; });
    const int index = static_cast<int>(right - gaps_.begin());
    if (index == count)
        return count - 1;
    // Inside a gap the left side is not positive, so that gap wins. Between 10 to 20 and 30 to 40,
    // column 25 goes to the later and 24 to the earlier.
    return index == 0 || right->start - x <= x - right[-1].end ? index : index - 1;
}

int CGapFinder::GetBlackLength() const
{
    VSK_ASSERT(!gaps_.empty());
    int length = gaps_.back().end - gaps_.front().start;
    // A bent gap has no column of its own and takes nothing off.
    for (const CGap& gap : gaps_)
        length -= std::max(gap.Width(), 0);
    VSK_ASSERT(length >= 0);
    return length;
}

int CGapFinder::GetGapWidth(int index) const
{
    VSK_ASSERT(index >= 0 && index < std::ssize(gaps_));
    const CGap& gap = gaps_[index];
    // The width is kept from the first call on, and later changes to the edges through Gaps() do
    // not renew it.
    if (!gap.effectiveWidth)
        gap.effectiveWidth = CalculateGapWidth(index);
    return *gap.effectiveWidth;
}

int CGapFinder::CalculateGapWidth(int index) const
{
    const CGap& gap = gaps_[index];
    if (index == 0 || index + 1 == std::ssize(gaps_))
        return gap.Width();

    const CGap& previous = gaps_[index - 1];
    const CGap& next = gaps_[index + 1];
    const bool hasLettersOnBothSides =
        DifferInBothBodyZones(previous.zoneStart, gap.zoneStart) && DifferInBothBodyZones(gap.zoneEnd, next.zoneEnd);
    if (!hasLettersOnBothSides)
        return gap.Width();

    // An overhang is left out by measuring from the body's edge. With `start` 30, an upper body
    // edge of 26 and `end` 33, the width is 7 instead of 3, unless the narrowest passage is
    // smaller.
    const int left = LeftLetterLeansOver(previous, gap) ? gap.zoneStart[UpperBody] : gap.start;
    const int right = RightLetterReachesUnder(gap, next) ? gap.zoneEnd[LowerBody] : gap.end;
    return std::min(right - left, gap.narrowestPassage);
}

} // namespace Kestrel

/*
 * Turns the glyphs of a line into zones of columns where the line may be cut, and carries what
 * those zones say over to the gaps of the image. The builder closes a zone before a glyph and
 * opens the next one behind it, looking up gaps through a cursor that only moves right. Gaps first
 * get their flags from the zones; their kinds are changed later, from zones that the line's match
 * has kept. Zones name gaps by index, so no gap may be added or removed in between.
 */
#include "TextLayer/CutZones.h"

#include "Platform/Languages/Unicode.h"

namespace Kestrel {

namespace {

using Vsk::RoundDivide;
using CGlyphs = std::span<const CXGlyph>;

constexpr int None = CCutZone::None;

// The start of a gap may lie right of its end, so range tests go through LowEnd and HighEnd.
int LowEnd(const CGap& gap)
{
    return std::min(gap.start, gap.end);
}

int HighEnd(const CGap& gap)
{
    return std::max(gap.start, gap.end);
}

class CZoneBuilder {
public:
    CZoneBuilder(const CLine& line, const CLineFrame& frame, CGlyphs glyphs)
        : line_(line), frame_(frame), glyphs_(glyphs), gaps_(line.Gaps())
    {
    }

    // Where EndZoneAt returns false, zone_ stays open with any hint it has been given, and the
    // next glyph tries to end the same zone.
    std::vector<CCutZone> Build()
    {
        const int width = line_.Image().Width();
        std::vector<CCutZone> zones;
        zone_ = { .start = frame_.ToColumn(0) };
        for (int index = 0; index < std::ssize(glyphs_) && zone_.start <= width; ++index) {
            if (!EndZoneAt(index))
                continue;
            zones.push_back(zone_);
            // The right side is evaluated first, so FindZoneStart still sees the end of the zone
            // just closed. The assignment then resets the fields not named here, the hints among
            // them.
            zone_ = { .start = FindZoneStart(index), .before = index };
        }
        // The last zone is open to the right, and its start is held inside the image even if the
        // loop stopped because a zone began beyond it.
        zone_.start = std::min(zone_.start, width - 1);
        zone_.end = MaxRLEImageSide;
        zone_.after = static_cast<int>(glyphs_.size()) - 1;
        zone_.origin = width;
        zones.push_back(zone_);
        return zones;
    }

private:
    struct CGapRange {
        int low;
        int high;
    };

    const CXGlyph* Next(int index) const { return index + 1 < std::ssize(glyphs_) ? &glyphs_[index + 1] : nullptr; }

    // How far the shear has moved a row of an upright glyph, this far above its base line.
    int GetShear(const CXGlyph& glyph, int rise) const
    {
        // Rows above the base line are negative: a glyph standing 2 rows above it and a rise of 10
        // give -12, which a slant of 0.25 turns into -3 columns. Italic glyphs get no shift.
        const int row = frame_.ToRow(glyph.origin.y) - line_.Params().baseLine - rise;
        return glyph.Has(GlyphStyle::Italic) ? 0 : (row * line_.GetSlant()).Round();
    }

    // No cut before the glyph lies further right.
    int GetLeftLimit(int index) const
    {
        const CXGlyph& glyph = glyphs_[index];
        // A tenth of the x-height is allowed past the origin or the previous box, but not past the
        // glyph's own middle. With a box of 100 to 120, a previous right edge of 103 and an
        // x-height of 20, the limit is 105.
        const int start = std::max(glyph.origin.x, index > 0 ? glyphs_[index - 1].box.right : glyph.origin.x);
        const int x = std::min(start + RoundLength(frame_.ToPageWidth(line_.XHeight()) / 10),
                               RoundDivide(glyph.box.left + glyph.box.right, 2));
        return frame_.ToColumn(x) + 1 + GetShear(glyph, 0);
    }

    // No cut after the glyph lies further left.
    int GetRightLimit(int index) const
    {
        const CRect& box = glyphs_[index].box;
        // A box 40 high and 20 wide moves the limit 2 to the left; for narrow boxes a quarter of
        // the width caps this.
        const int slack = std::min(RoundDivide(box.Height(), 20), RoundDivide(box.Width(), 4));
        const CXGlyph* const next = Next(index);
        if (next == nullptr)
            return frame_.ToColumn(box.right - slack);
        const int x = std::min(RoundDivide(box.right + next->box.left, 2), next->origin.x);
        // The shear is taken near the top of the next glyph. The clamp keeps the rise usable when
        // glyphHeight is 0: an x-height of 20 then gives 10.
        const int rise = std::clamp(RoundLength(next->run->glyphHeight), line_.XHeight() / 2, line_.XHeight());
        return frame_.ToColumn(x - slack) + GetShear(*next, rise);
    }

    // Moves on to the gap that holds the column, if one does. `widen(index, range)` may count in the white under an
    // overhang.
    template <class Widen>
    std::optional<CGapRange> FindGap(int x, Widen widen)
    {
        // Gaps left of the cursor are not searched again, so columns have to be asked for from
        // left to right. With gaps at 10 to 14 and 30 to 35, column 20 moves the cursor to the
        // second gap but finds nothing.
        for (int index = cursor_; index < std::ssize(gaps_); ++index) {
            CGapRange range{ LowEnd(gaps_[index]), HighEnd(gaps_[index]) };
            widen(index, range);
            if (x <= range.high) {
                cursor_ = index;
                return x >= range.low ? std::optional(range) : std::nullopt;
            }
        }
        return std::nullopt;
    }

    std::optional<CGapRange> FindGapAtEnd()
    {
        return FindGap(
            zone_.end,
            [this](int index, CGapRange& range) {
                const auto& starts = gaps_[index].zoneStart;
                // Widening is allowed only if the zone starts past the gap before. A low end of
                // 30, a previous end of 20 and body starts of 26 and 24 give 26, the furthest
                // right of the three bounds.
                if (index > 0 && zone_.start > gaps_[index - 1].end)
                    range.low =
                        std::min(range.low, std::max({ gaps_[index - 1].end, starts[UpperBody], starts[LowerBody] }));
            });
    }

    int FindZoneStart(int before)
    {
        const int start = GetRightLimit(before);
        const int end = Next(before) ? GetLeftLimit(before + 1) : zone_.end;
        const std::optional<CGapRange> gap = FindGap(start, [&](int index, CGapRange& range) {
            const auto& ends = gaps_[index].zoneEnd;
            if (index + 1 < std::ssize(gaps_) && gaps_[index + 1].start > end)
                range.high =
                    std::max(range.high, std::min({ gaps_[index + 1].start, ends[UpperBody], ends[LowerBody] }));
        });
        // Starting one column before the gap puts the whole gap into the zone, even if the limit
        // fell in its middle.
        return gap ? gap->low - 1 : start;
    }

    // False for a glyph that has no ink on the line.
    bool EndZoneAt(int index)
    {
        const CXGlyph& glyph = glyphs_[index];
        zone_.end = GetLeftLimit(index);
        // The glyph begins left of the image. If part of it is inside, its middle ends the zone,
        // but at column 1 or later, so that the first zone is not lost.
        if (zone_.end < 0) {
            if (frame_.ToColumn(glyph.box.right) < 0)
                return false;
            zone_.end = std::max(1, frame_.ToColumn(RoundDivide(glyph.box.left + glyph.box.right, 2)));
        }
        if (zone_.end <= zone_.start)
            return false;

        if (const std::optional<CGapRange> gap = FindGapAtEnd()) {
            const int right = GetRightLimit(index);
            if (right > gap->high) {
                // The glyph reaches past the gap, so the zone is stretched to take in all of the
                // gap.
                zone_.end = gap->high + 1;
            } else if (right >= gap->low) {
                // Both limits of the glyph lie in the same white gap, so it has no ink and ends no
                // zone. The pair is kept as a hint; cursor_ is still at the gap that FindGapAtEnd
                // has found.
                zone_.hintGap = cursor_;
                zone_.hintGlyph = index;
                return false;
            }
        }
        if (glyph.IsReliableSpace())
            return false;

        zone_.after = index;
        zone_.origin = frame_.ToColumn(glyph.origin.x);
        if (zone_.before != None)
            CompareSides(glyphs_[zone_.before], glyph);
        return true;
    }

    // May set hintGap while hintGlyph stays None. MarkLayerSpaces reads that combination as a
    // possible space between two fonts, unlike a hint that comes from a glyph lying in white.
    void CompareSides(const CXGlyph& before, const CXGlyph& after)
    {
        zone_.isInsideRun = before.run == after.run;
        if (zone_.hintGap != None || before.run->fontId == after.run->fontId || after.box.left - before.box.right <= 2)
            return;
        const int nearest = line_.GapFinder().FindNearestGap((zone_.start + zone_.end) / 2);
        // Doubled values compare the middle of the gap without rounding; a gap whose middle is not
        // right of the zone's start is refused.
        if (2 * zone_.start < gaps_[nearest].start + gaps_[nearest].end)
            zone_.hintGap = nearest;
    }

    const CLine& line_;
    const CLineFrame& frame_;
    CGlyphs glyphs_;
    const std::vector<CGap>& gaps_;
    int cursor_ = 0;
    // The one that is being built.
    CCutZone zone_;
};

// The two glyphs follow each other too closely for a space.
bool JoinsGlyphs(const CCutZone& zone, CGlyphs glyphs, int xHeight)
{
    // A zone that passed over a glyph, such as a space, joins nothing.
    if (zone.before == None || zone.after != zone.before + 1)
        return false;
    const CXGlyph& before = glyphs[zone.before];
    const CXGlyph& after = glyphs[zone.after];
    const int distance = std::abs(after.box.left - before.box.right);
    // With an x-height of 20, boxes up to 5 apart or overlapping by 5 count as joined if the
    // font's space is known, otherwise only up to 1.
    return before.run->fontId == after.run->fontId && before.style == after.style
           && (distance <= 1 || (distance <= xHeight / 4 && before.Font().IsFontSpaceReliable()));
}

// A space of no width that lies on the edge of its neighbour.
bool IsCollapsed(CGlyphs glyphs, size_t index, int width)
{
    const CRect& box = glyphs[index].box;
    return width < 3
           && ((index >= 2 && glyphs[index - 1].box.right == box.right)
               || (index + 1 < glyphs.size() && glyphs[index + 1].box.left == box.left));
}

void MarkSpaceGlyphs(const CLine& line, CGlyphs glyphs, std::vector<CGap>& gaps)
{
    const CLineFrame frame(line);
    // A lower threshold of 12 gives 4, and gaps no wider than that are never marked from a space
    // glyph.
    const int widestJoint = line.SpaceThresholds().lower / 4 + 1;
    auto gap = gaps.begin();
    for (size_t index = 0; index < glyphs.size(); ++index) {
        if (!glyphs[index].IsReliableSpace())
            continue;
        const int left = frame.ToColumn(glyphs[index].box.left);
        const int right = frame.ToColumn(glyphs[index].box.right);
        if (IsCollapsed(glyphs, index, right - left))
            continue;
        for (; gap != gaps.end(); ++gap) {
            if (HighEnd(*gap) < left || gap->Width() <= widestJoint)
                continue;
            // The gap's middle lies right of this space, so the gap is left for the next one. For
            // a space at 40 to 52, a gap at 44 to 50 is marked and one at 50 to 58 waits.
            if (gap->start + gap->end > 2 * right)
                break;
            if (gap->start + gap->end >= 2 * left) {
                gap->SetKind(GapKind::Space);
                // holdsGlyph also protects the gap from the last loop of MarkLayerSpaces, which
                // turns doubtful spaces back into letter gaps.
                gap->layer.isCertainSpace = gap->layer.holdsGlyph = true;
            }
        }
    }
}

} // namespace

std::vector<CCutZone> BuildCutZones(const CLine& line, const CLineFrame& frame, std::span<const CXGlyph> glyphs)
{
    // Without glyphs the last zone would get -1 as its after index.
    VSK_ASSERT(!glyphs.empty());
    return CZoneBuilder(line, frame, glyphs).Build();
}

void MarkLineGaps(const CLine& line, std::span<const CCutZone> zones, std::span<const CXGlyph> glyphs,
                  std::vector<CGap>& gaps)
{
    auto gap = gaps.begin();
    for (const CCutZone& zone : zones) {
        // Zones and gaps run from left to right together, so a gap belongs to the first zone that
        // reaches it and is not visited again.
        for (; gap != gaps.end() && gap->start <= zone.end; ++gap) {
            if (gap->end < zone.start)
                continue;
            gap->layer.isInCutZone = true;
            gap->layer.isInsideRun = zone.isInsideRun;
            gap->layer.joinsGlyphs |= JoinsGlyphs(zone, glyphs, line.XHeight());
            if (zone.hintGlyph != None)
                gaps[zone.hintGap].layer.holdsGlyph = true;
        }
    }
}

void MarkLayerSpaces(const CLine& line, std::span<const CXGlyph> glyphs, std::vector<CGap>& gaps)
{
    const std::vector<CCutZone>& zones = line.LayerMatch().zones;
    // The votes have to come before MarkSpaceGlyphs, since they decide which glyphs pass
    // IsReliableSpace there.
    for (const CCutZone& zone : zones)
        if (zone.hintGlyph != None && glyphs[zone.hintGlyph].code != Unicode::UnknownSymbol)
            glyphs[zone.hintGlyph].Font().VoteFontChar(glyphs[zone.hintGlyph].code);
    MarkSpaceGlyphs(line, glyphs, gaps);

    // Without a mean, -1 wins both minimums below: a change of font then needs no width, and no
    // gap counts as narrow.
    const int meanSpace = line.MeanSpaceWidth().value_or(-1);
    const auto widthOf = [&](int index) { return line.GapFinder().GetGapWidth(index); };
    std::vector<bool> partsFonts(gaps.size());
    for (const CCutZone& zone : zones) {
        // A third of a space is enough where the font changes: with a lower threshold of 12 and a
        // mean of 15, a width of 4 passes.
        if (zone.hintGap != None && zone.hintGlyph == None
            && 3 * widthOf(zone.hintGap) >= std::min(line.SpaceThresholds().lower, meanSpace)) {
            gaps[zone.hintGap].SetKind(GapKind::Space);
            partsFonts[zone.hintGap] = true;
        }
    }

    // The first and the last gap keep their kinds. With an upper threshold of 20 and a mean of 15,
    // a width of 7 is narrow and 8 is not.
    for (int index = 1; index + 1 < std::ssize(gaps); ++index) {
        CGap& gap = gaps[index];
        const bool isNarrow =
            2 * widthOf(index) < std::min(line.SpaceThresholds().upper, meanSpace) && !partsFonts[index];
        if (gap.kind == GapKind::Space && !gap.layer.holdsGlyph && (isNarrow || gap.layer.isInsideRun))
            gap.SetKind(GapKind::Letter);
    }
}

} // namespace Kestrel

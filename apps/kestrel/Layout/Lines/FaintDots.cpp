/*
 * Puts back the full stops and colons that the gray scan still shows between the letters of a
 * line. Gaps lie after glyphs with a tall enough blob. In each, the darkest small spot near the
 * base line is sought first, and only once that is settled as a dot is a second one sought above
 * it. A dot goes into the line's ink as a solid square, in place of the fragments it touches. The
 * letters are found on a copy of the line before any dot is set.
 */
#include "Layout/Lines/LineInk.h"

#include "Layout/Lines/Glyphs.h"

#include <algorithm>

namespace Kestrel {

namespace {

// Lengths are in x-heights.
constexpr double DotSide = 0.22;
constexpr double ReachAfterLetter = 1.2;
constexpr double LetterHeight = 0.6;
// Of the 255 that the print around it has.
constexpr int MinDarkness = 50;

struct CSpot {
    CRect box; // at half its darkness
    int darkness;
};

// The darkest spot of an area, if white surrounds it and it is no larger than a dot.
std::optional<CSpot> FindSpot(const CPix& gray, CRect area, int side)
{
    const CRect page(0, 0, WidthOf(gray), HeightOf(gray));
    // The walk below goes up to 2 * side pixels from the darkest one without checking bounds, so
    // the area stays one pixel more than that away from the page edges.
    area = area & page.Inflated(-2 * side - 1, -2 * side - 1);
    const auto darknessAt = [&](int x, int y) { return White - ShadeAt(gray, x, y); };
    CPoint middle;
    int peak = 0;
    for (int y = area.top; y < area.bottom; ++y) {
        for (int x = area.left; x < area.right; ++x) {
            if (darknessAt(x, y) > peak) {
                peak = darknessAt(x, y);
                middle = { x, y };
            }
        }
    }
    if (peak < MinDarkness)
        return std::nullopt;
    // Counts the steps to the first pixel at half the peak or lighter. A walk that finds none ends
    // at 2 * side + 1, which makes the box too large: with a side of 4, a dot may measure 6 pixels
    // at most.
    const auto reach = [&](int dx, int dy) {
        int steps = 1;
        while (steps <= 2 * side && 2 * darknessAt(middle.x + steps * dx, middle.y + steps * dy) > peak)
            ++steps;
        return steps;
    };
    const CRect box(middle.x + 1 - reach(-1, 0), middle.y + 1 - reach(0, -1), middle.x + reach(1, 0),
                    middle.y + reach(0, 1));
    return std::max(box.Width(), box.Height()) <= 3 * side / 2 ? std::optional(CSpot{ box, peak }) : std::nullopt;
}

class CDotRestorer {
public:
    CDotRestorer(CScanLine& line, const CPix& gray)
        : line_(line), gray_(gray), side_(std::max(2, Round(DotSide * line.xHeight)))
    {
    }

    void Run()
    {
        // The crumbs of a ruling over the letters would join a dot to its neighbours.
        CScanLine body = line_;
        std::erase_if(body.ink,
                      [&](const CBlob& blob) { return line_.base.Under(blob) - blob.scanBox.bottom > line_.xHeight; });
        std::vector<CInkGlyph> letters = FindGlyphs(body);
        // Low marks such as stops are no letters here, so a gap runs across them. The indexes are
        // those of body.ink, not of line_.ink.
        std::erase_if(letters, [&](const CInkGlyph& glyph) {
            return std::ranges::none_of(
                glyph.blobs, [&](size_t blob) { return body.ink[blob].Height() > LetterHeight * line_.xHeight; });
        });
        for (size_t index = 0; index < letters.size(); ++index) {
            const int left = letters[index].box.right;
            const int reach = left + Round(ReachAfterLetter * line_.xHeight);
            SearchGap(left, index + 1 < letters.size() ? std::min(reach, letters[index + 1].box.left) : reach);
        }
    }

private:
    void SearchGap(int left, int right)
    {
        const int margin = std::max(1, side_ / 2);
        const int base = Round(line_.base.At(left));
        const CRect lowerArea(left + margin, base - Round(0.3 * line_.xHeight), right - margin, base + 1);
        // The clamp in SetDot needs room for the dot and a free column on either side, or its
        // limits would cross.
        if (right - left < side_ + 2 || lowerArea.IsEmpty())
            return;
        const std::optional<CSpot> lower = FindSpot(gray_, lowerArea, side_);
        if (!lower || !SetDot(lower->box, left, right))
            return;
        const CRect upperArea(lower->box.left - 1, base - Round(1.15 * line_.xHeight), lower->box.right + side_ / 2,
                              base - Round(0.55 * line_.xHeight));
        // The tip of a y may hang over the stop after it, and that of a 2 over the one before.
        const std::optional<CSpot> upper = FindSpot(gray_, upperArea, side_);
        // The upper dot may be fainter, down to two fifths of the lower: above one of 200, 80 is
        // enough.
        if (upper && 5 * upper->darkness >= 2 * lower->darkness && upper->box.left >= left && upper->box.right <= right)
            SetDot(upper->box, left, right);
    }

    // False when the spot belongs to something larger, such as a comma.
    bool SetDot(const CRect& spot, int minLeft, int maxRight)
    {
        const int left = std::clamp((spot.left + spot.right - side_) / 2, minLeft + 1, maxRight - side_ - 1);
        const CRect dot = CRect(0, 0, side_, side_).Shifted(left, spot.bottom - side_);
        const auto touches = [&](const CBlob& blob) { return blob.scanBox.Intersects(dot.Inflated(0, 1)); };
        const auto isLarger = [&](const CBlob& blob) {
            return touches(blob) && std::max(blob.Width(), blob.Height()) > side_;
        };
        // A touching blob of up to twice the side counts as a dot that is already there. It stays
        // as it is, and the search for an upper dot goes on.
        if (const auto larger = std::ranges::find_if(line_.ink, isLarger); larger != line_.ink.end())
            return std::max(larger->Width(), larger->Height()) <= 2 * side_;
        std::erase_if(line_.ink, touches);
        const CPix pixels = Own(pixCreate(side_, side_, 1));
        pixSetAll(pixels.get());
        line_.ink.push_back(MakeBlob(pixels, dot.TopLeft()));
        return true;
    }

    CScanLine& line_;
    const CPix& gray_;
    const int side_;
};

} // namespace

void RestoreFaintDots(CScanLine& line, const CPix& gray)
{
    CDotRestorer(line, gray).Run();
}

} // namespace Kestrel

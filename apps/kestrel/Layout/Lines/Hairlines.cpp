/*
 * Finds small loose pieces whose tops lie near the x-height and joins each to the nearest tall
 * blob within reach. The distance is measured between black pixels on the scan, and the closest
 * pair becomes the ends of a drawn stroke. The letter then takes over the pixels of the piece,
 * which leaves the line's ink. Pieces without a letter in reach stay as they are.
 */
#include "Layout/Lines/LineInk.h"

#include <cmath>
#include <utility>

namespace Kestrel {

namespace {

// In x-heights.
constexpr double LongestHairline = 0.3;
constexpr double MaxSerifSize = 0.7;
constexpr double TopTolerance = 0.15;

struct CBridge {
    CPoint from;
    CPoint to;
    double length = 0;
};

bool IsLooseSerif(const CBlob& blob, const CScanLine& line)
{
    const double top = (line.base.Under(blob) - blob.scanBox.top) / line.xHeight;
    // With an x-height of 20, the top has to lie 17 to 23 pixels above the base line, and neither
    // side may exceed 14.
    if (std::max(blob.Width(), blob.Height()) > MaxSerifSize * line.xHeight || std::abs(top - 1) > TopTolerance)
        return false;
    // Narrow ink below, with its middle less than a quarter of an x-height aside, makes the blob
    // the upper part of a colon or the like.
    const auto makesColon = [&](const CBlob& other) {
        return other.box.top > blob.box.bottom
               && 2 * std::abs(other.ScanMiddle() - blob.ScanMiddle()) < line.xHeight / 2
               && other.Width() < MaxSerifSize * line.xHeight;
    };
    return std::ranges::none_of(line.ink, makesColon);
}

// The black pixels of a blob within a window of the scan.
std::vector<CPoint> ListPixels(const CBlob& blob, const CRect& window)
{
    std::vector<CPoint> points;
    const CRect area = blob.scanBox & window;
    for (int y = area.top; y < area.bottom; ++y)
        for (int x = area.left; x < area.right; ++x)
            if (IsBlack(blob.pixels, x - blob.scanBox.left, y - blob.scanBox.top))
                points.push_back({ x, y });
    return points;
}

std::optional<CBridge> FindBridge(const CBlob& serif, const CBlob& letter, int reach)
{
    // Letter pixels outside this window are farther than reach from every pixel of the serif, so
    // leaving them out loses no bridge.
    const std::vector<CPoint> ends = ListPixels(letter, serif.scanBox.Inflated(reach, reach));
    if (ends.empty())
        return {};
    std::optional<CBridge> shortest;
    for (const CPoint from : ListPixels(serif, serif.scanBox)) {
        for (const CPoint to : ends) {
            const double length = std::hypot(to.x - from.x, to.y - from.y);
            if (length <= reach && (!shortest || length < shortest->length))
                shortest = { from, to, length };
        }
    }
    return shortest;
}

void Join(CBlob& letter, const CBlob& serif, const CBridge& bridge)
{
    const CRect area = letter.scanBox | serif.scanBox;
    const CPix pixels = Own(pixCreate(area.Width(), area.Height(), 1));
    for (const CBlob* part : { &std::as_const(letter), &serif })
        Paint(pixels, part->pixels, part->scanBox.left - area.left, part->scanBox.top - area.top);
    pixRenderLine(pixels.get(), bridge.from.x - area.left, bridge.from.y - area.top, bridge.to.x - area.left,
                  bridge.to.y - area.top, 2, L_SET_PIXELS);
    // The letter is replaced only after its old pixels are painted. The ink is counted anew, since
    // the stroke adds to it and the parts may overlap.
    letter = { pixels, area, letter.box | serif.box, CountInk(pixels) };
}

} // namespace

void MendHairlines(CScanLine& line)
{
    if (!line.hasBothHeights)
        return;
    const int reach = Round(LongestHairline * line.xHeight);
    // Going backwards, an erased blob shifts only those that have had their turn.
    for (size_t index = line.ink.size(); index-- > 0;) {
        const CBlob& serif = line.ink[index];
        if (!IsLooseSerif(serif, line))
            continue;
        CBlob* owner = nullptr;
        CBridge best;
        for (CBlob& letter : line.ink) {
            // A serif is never taller than this limit, so it cannot become its own owner.
            std::optional<CBridge> bridge =
                letter.Height() > MaxSerifSize * line.xHeight ? FindBridge(serif, letter, reach) : std::nullopt;
            if (!bridge)
                continue;
            // Serifs that hang on a hairline lie at the right of their letters: v, w, y, r, c, k.
            bridge->length *= letter.box.left >= serif.box.left ? 2 : 1;
            // The doubled length has to be within reach too: with a reach of 6, a letter that
            // begins right of the serif may be only 3 pixels away.
            if (bridge->length <= reach && (owner == nullptr || bridge->length < best.length)) {
                owner = &letter;
                best = *bridge;
            }
        }
        if (owner != nullptr) {
            // Both the owner and the serif refer into line.ink, so the join has to come before the
            // erasure.
            Join(*owner, serif, best);
            line.ink.erase(line.ink.begin() + index);
        }
    }
}

} // namespace Kestrel

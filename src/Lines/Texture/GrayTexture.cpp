/*
 * Finds the size of background dots in a binarized line and erases such dots from the gray image.
 * The size comes from small connected areas away from the base line and the edges, and is accepted
 * only when they cover enough of the line. For the removal, four shifted tile grids add their
 * marks to one shared bitmap, leaving out tiles that seem part of a stroke. The marks are then
 * judged and wiped stripe by stripe.
 */
#include "Lines/Texture/GrayTexture.h"

#include "Images/Areas/ConnectedAreas.h"
#include "Images/Statistics/Histogram.h"
#include "Platform/Vsk/Arithmetic.h"

namespace Kestrel {

namespace {

constexpr int StripeWidth = 32;

// The image in tiles of the size of a dot, each with its mean darkness beyond the threshold.
class CTileGrid {
public:
    // With an offset the first column or row of tiles is that much wide.
    CTileGrid(const CGrayImage& image, std::span<const std::uint8_t> thresholds, int side, CPoint offset)
        : bounds_(0, 0, image.Width(), image.Height()),
          side_(side),
          origin_{ offset.x > 0 ? offset.x - side : 0, offset.y > 0 ? offset.y - side : 0 },
          tiles_(0, 0, Vsk::CeilDivide(image.Width() - origin_.x, side),
                 Vsk::CeilDivide(image.Height() - origin_.y, side))
    {
        ForEachPoint(
            tiles_,
            [&](CPoint tile) {
                // With a side of 5 and an offset of 3 the origin is -2, and the cut to the image
                // leaves columns 0 to 2 to the first tile.
                const CRect rect = RectOf(tile);
                int excess = 0;
                ForEachPoint(
                    rect,
                    [&](CPoint pixel) { excess += std::max(image.At(pixel.x, pixel.y) - thresholds[pixel.x], 0); });
                // In hundredths of a gray level: four pixels of a 5 by 5 tile that exceed their
                // thresholds by 30 give 100 * 120 / 25 = 480. The tiles come row by row, which is
                // the order DarknessOf indexes.
                darkness_.push_back(100 * excess / (rect.Width() * rect.Height()));
            });
    }

    void MarkLoneTiles(std::vector<bool>& isDot) const
    {
        ForEachPoint(
            tiles_,
            [&](CPoint tile) {
                if (DarknessOf(tile) > 0 && IsLone(tile))
                    ForEachPoint(
                        RectOf(tile), [&](CPoint pixel) { isDot[pixel.y * bounds_.Width() + pixel.x] = true; });
            });
    }

private:
    template <class Visit>
    static void ForEachPoint(const CRect& rect, Visit visit)
    {
        for (int y = rect.top; y < rect.bottom; ++y)
            for (int x = rect.left; x < rect.right; ++x)
                visit(CPoint{ x, y });
    }

    CRect RectOf(CPoint tile) const
    {
        return CRect(0, 0, side_, side_).Shifted(origin_.x + tile.x * side_, origin_.y + tile.y * side_) & bounds_;
    }
    int DarknessOf(CPoint tile) const { return darkness_[tile.y * tiles_.Width() + tile.x]; }

    // The tiles of the rectangle that are at least half as dark.
    int CountSimilar(const CRect& tiles, int darkness) const
    {
        int count = 0;
        ForEachPoint(tiles & tiles_, [&](CPoint tile) { count += 2 * DarknessOf(tile) >= darkness; });
        return count;
    }

    // A stroke goes on for three tiles or more; a dot covers two at most.
    bool IsLone(CPoint tile) const
    {
        const CRect around(tile.x - 1, tile.y - 1, tile.x + 2, tile.y + 2);
        // The tile is similar to itself, hence the 1 taken off.
        int similar = CountSimilar(around, DarknessOf(tile)) - 1;
        if (similar >= 2)
            return false;

        CPoint best = tile;
        ForEachPoint(around & tiles_, [&](CPoint other) {
            if (other != tile && (best == tile || DarknessOf(other) > DarknessOf(best)))
                best = other;
        });
        const int darkness = std::min(DarknessOf(tile), DarknessOf(best));
        // One step further the same way: from (4, 4) with the darkest neighbour at (5, 4) this is
        // (6, 4), and rows 3 to 5 of column 6 are searched for more of the stroke.
        const CPoint beyond = best + (best - tile);
        if (best.x != tile.x)
            similar += CountSimilar({ beyond.x, best.y - 1, beyond.x + 1, best.y + 2 }, darkness);
        if (best.y != tile.y)
            similar += CountSimilar({ best.x - 1, beyond.y, best.x + 2, beyond.y + 1 }, darkness);
        return similar < 2;
    }

    CRect bounds_;
    int side_;
    CPoint origin_;
    // Must be declared after `origin_` and `side_`, since its initializer reads `origin_`.
    CRect tiles_;
    std::vector<int> darkness_;
};

// A dot may straddle the tiles of one grid, so four are laid, half a tile apart.
std::vector<bool> MarkDots(const CGrayImage& image, std::span<const std::uint8_t> thresholds, int dotSize)
{
    std::vector<bool> isDot(image.Pixels().size());
    // A dot size of 5 gives 3. A size of 1 gives 0, and the four grids coincide.
    const int half = (dotSize + 1) / 2 % dotSize;
    for (const CPoint offset : { CPoint{ 0, 0 }, CPoint{ half, 0 }, CPoint{ 0, half }, CPoint{ half, half } })
        CTileGrid(image, thresholds, dotSize, offset).MarkLoneTiles(isDot);
    return isDot;
}

} // namespace

std::optional<int> FindGrayTextureDotSize(const CRLEImage& image, const CLineImageInfo& line, int resolution)
{
    const int largestDot = Vsk::RoundDivide(resolution, 100);
    // At a resolution of 300 the largest dot is 3 pixels and the x-height must be at least 14.
    if (largestDot <= 1 || line.XHeight() < resolution * 14 / 300)
        return {};
    const int height = image.Height();
    const auto [bodyTop, bodyBottom] = line.BodyRows(height);

    CHistogram dots(1, largestDot);
    CHistogram dotsAbove(1, largestDot);
    CHistogram dotsBelow(1, largestDot);
    int dotSizes = 0;
    int letterSizes = 0;
    for (const CConnectedArea& area : ExtractConnectedAreas(image).areas) {
        const CRect& rect = area.rect;
        const bool mayBePunctuation = rect.top <= bodyBottom && rect.bottom >= bodyBottom - largestDot;
        const bool isAtEdge = rect.top <= largestDot || rect.bottom >= height - largestDot;
        if (area.Size() > largestDot) {
            letterSizes += area.Size();
        } else if (!mayBePunctuation && !isAtEdge) {
            dotSizes += area.Size();
            ++dots[area.Size()];
            dotsAbove[area.Size()] += rect.bottom < bodyTop;
            dotsBelow[area.Size()] += rect.top > bodyBottom;
        }
    }

    const int size = dots.FindMaxInRange(2, largestDot);
    const auto coverMoreThan = [&](std::int64_t count, int perMille, std::int64_t rows) {
        // Each dot counts as a full square. For dots of 3 pixels, 50 rows and a width of 1000, 6
        // per mille takes 34 dots: 1000 * 34 * 9 = 306000 exceeds 300000.
        return 1000 * count * size * size > perMille * rows * image.Width();
    };
    // The dots must also stay minor beside the letters and not lie on one side only: 40 above, 3
    // below and 1 between the letters fail, as 44 - 40 is not more than 4.
    const bool isTexture =
        coverMoreThan(dots[size], 6, height - 3 * largestDot)
        && coverMoreThan(dotsAbove[size] + dotsBelow[size], 5, height - 2 * largestDot - (bodyBottom - bodyTop))
        && 2 * dotSizes < letterSizes && dots.Total() - std::max(dotsAbove.Total(), dotsBelow.Total()) > 4;
    if (!isTexture)
        return {};
    // The smaller size wins when it is nearly as common: 40 dots of 3 pixels and 31 of 2 give 2,
    // but 30 of 2 give 3.
    return size > 2 && dots[size - 1] > 3 * dots[size] / 4 ? size - 1 : size;
}

CGrayImage RemoveGrayTexture(const CGrayImage& image, const CLineImageInfo& line,
                             std::span<const std::uint8_t> thresholds, int dotSize)
{
    const int width = image.Width();
    const int height = image.Height();
    const std::vector<bool> isDot = MarkDots(image, thresholds, dotSize);
    const CLineImageInfo::CRows body = line.BodyRows(height);
    const CLineImageInfo::CRows outer{ std::min(dotSize, body.top), std::max(body.bottom, height - dotSize) };
    const auto holds = [](CLineImageInfo::CRows rows, int y) { return y >= rows.top && y <= rows.bottom; };

    CGrayImage cleaned = image;
    const std::span<std::uint8_t> pixels = cleaned.MutablePixels();
    for (int left = 0; left < width; left += StripeWidth) {
        const int columns = std::min(StripeWidth, width - left);
        int inBody = 0;
        int aroundBody = 0;
        for (int y = 0; y < height; ++y) {
            const auto row = isDot.begin() + y * width + left;
            if (holds(outer, y))
                (holds(body, y) ? inBody : aroundBody) += static_cast<int>(std::count(row, row + columns, true));
        }
        const int bodyArea = (body.bottom - body.top) * columns;
        // The stripe is left alone unless marks cover over one percent of the area around the
        // letters. With 32 rows around them and 32 columns that is 1024 pixels, so 11 marked
        // pixels are needed.
        if (100 * aroundBody <= (outer.bottom - outer.top) * columns - bodyArea)
            continue;
        // A few marks among the letters are more likely their own dots and serifs.
        const bool sparesBody = 100 * inBody < 5 * bodyArea;
        for (int y = 0; y < height; ++y) {
            // Goes over all rows, also those at the edges that `outer` kept out of the counts.
            for (int i = y * width + left; i < y * width + left + columns; ++i)
                if (isDot[i] && !(sparesBody && holds(body, y)))
                    pixels[i] = 0;
        }
    }
    return cleaned;
}

} // namespace Kestrel

/*
 * Measures how far a scanned cell is from a stored pattern by laying the cell's black pixels over
 * the pattern's signed weights and summing what they cover. The constructor turns the cell into
 * byte masks once, so that each comparison is only masking and adding. GetSizePenalty comes first
 * and rejects pairs too unlike in size. Match then relies on that check: it lets FindPlacement
 * slide the masks over the bordered raster, with Evaluate scoring each place, and turns the best
 * score into a distance.
 */
#include "Patterns/Cache/CacheCompareCode.h"

#include "Patterns/Stores/Vectorized.h"
#include "Platform/Vsk/Arithmetic.h"

#include <climits>
#include <cstdlib>

namespace Kestrel {

namespace {

// A pixel more or less changes the score of so small a shape too much for the first placement to tell anything.
bool IsTiny(const CCellMeasures& raster)
{
    return std::min(raster.width, raster.height) < 7;
}

// The score at which the distance is 1000 - permille.
int GetScoreAt(const CCachePattern& pattern, int permille)
{
    // With best 900 and worst -300, 965 permille gives (1158 + 600) / 2 = 879, which
    // GetShapeDistance turns back into 35.
    const std::int64_t range = pattern.GetBestScore() - pattern.GetWorstScore();
    return static_cast<int>((range * permille / 1000 + pattern.GetBestScore() + pattern.GetWorstScore()) / 2);
}

// Maps the best possible score to 0, the middle of the range to 1000 and the worst to about 2000.
// The division is done once in fixed point with 20 fractional bits. A pattern whose best and worst
// scores are equal can tell nothing and gets 1000 for any score.
int GetShapeDistance(const CCachePattern& pattern, int score)
{
    constexpr int Precision = 20;
    constexpr std::int64_t Unrelated = std::int64_t{ 1000 } << Precision;
    const int range = pattern.GetBestScore() - pattern.GetWorstScore();
    const std::int64_t normalizer = range == 0 ? 0 : Unrelated / range;
    const int agreement = 2 * score - pattern.GetBestScore() - pattern.GetWorstScore();
    return static_cast<int>((Unrelated - normalizer * agreement) >> Precision);
}

// The square of a difference in pixels that was brought to the nominal size of a cell.
int SquareScaled(int pixels, int scale, int divisor)
{
    // The scale is a factor in 65536ths, and the fraction is dropped before squaring: 3 pixels at
    // 131072 give 6, hence 36, or with divisor 2 give 3, hence 9. The cap leaves room to add two
    // such squares in an int.
    const std::int64_t scaled = std::int64_t{ pixels } * scale / (std::int64_t{ 65536 } * divisor);
    return static_cast<int>(std::min<std::int64_t>(scaled * scaled, INT_MAX / 4));
}

} // namespace

CCacheCompareCode::CCacheCompareCode(const CMetricImage& cell)
    : cell_(CCellMeasures::Of(cell)), raster_(cell_.FitToRaster())
{
    constexpr int StripWidth = CCachePattern::ReadAhead;
    // All rows of the first strip come first, then those of the second: at height 10, row 3 of the
    // second strip is element 13. The new bytes are zero, which means white.
    mask_.resize(size_t(Vsk::CeilDivide(raster_.width, StripWidth)) * raster_.height);
    const CRLEImage image = ScaleToCacheRaster(cell);
    for (const CRLERow& row : image.Rows())
        for (const CRLERun run : row)
            for (int x = run.start, end = 0; x < run.end; x = end) {
                // A run is cut at each strip border, because neighbouring pixels across it lie a
                // whole strip apart in the mask.
                end = std::min<int>(run.end, (x / StripWidth + 1) * StripWidth);
                std::fill_n(&mask_[x / StripWidth * raster_.height + row.y][x % StripWidth], end - x, UINT8_MAX);
            }
}

std::optional<int> CCacheCompareCode::GetSizePenalty(const CCachePattern& pattern) const
{
    const CCellMeasures& other = pattern.GetCell();
    // A fifth of the smaller size, but at least 4 pixels: 30 against 37 is refused, since 7
    // exceeds 6, while 10 against 14 passes.
    const auto tolerance = [](int size, int otherSize) { return std::max(4, std::min(size, otherSize) / 5); };
    const int dx = cell_.width - other.width;
    const int dy = cell_.height - other.height;
    // The raster must also fit into the pattern's bordered one, or FindPlacement would have no
    // place to try.
    if (std::abs(dx) > tolerance(cell_.width, other.width)
        || std::max(std::abs(dy), std::abs(cell_.baseLine - other.baseLine)) > tolerance(cell_.height, other.height)
        || raster_.width > pattern.GetLayout().GetWidth() || raster_.height > pattern.GetLayout().GetHeight())
        return std::nullopt;
    // Height counts a quarter as much as width: at scale 65536 a difference of 4 pixels adds 16
    // across but 4 down.
    return SquareScaled(dx, std::max(cell_.GetHorizontalScale(), other.GetHorizontalScale()), 1)
           + SquareScaled(dy, std::max(cell_.GetVerticalScale(), other.GetVerticalScale()), 2);
}

// Adds up each column in 16 bits so that a whole row is handled at once. With weights down to
// -128, a column can hold 256 rows before it could overflow. Full strip rows are read even where
// the raster ends sooner, so the weights there must be readable; the zero mask keeps them out of
// the sum.
KESTREL_VECTORIZED int CCacheCompareCode::SumStrip(const std::int8_t* weights, int stride,
                                                   std::span<const CMaskRow> mask)
{
    std::array<std::int16_t, CCachePattern::ReadAhead> sums{};
    for (const CMaskRow& row : mask) {
        // The mask byte keeps the weight or clears it. The inner cast restores the sign: -3 & 255
        // is 253, which becomes -3 again.
        for (size_t x = 0; x < row.size(); ++x)
            sums[x] = static_cast<std::int16_t>(sums[x] + static_cast<std::int8_t>(weights[x] & row[x]));
        weights += stride;
    }
    int total = 0;
    for (const int sum : sums)
        total += sum;
    return total;
}

int CCacheCompareCode::Evaluate(const CCachePattern& pattern, CPoint place) const
{
    const int stride = pattern.GetLayout().GetWidth();
    const std::int8_t* weights = pattern.GetWeights().data() + place.y * stride + place.x;
    int score = 0;
    // The mask holds a whole number of strips of raster_.height rows, so the loop ends exactly at
    // its end.
    for (std::span<const CMaskRow> rest = mask_; !rest.empty(); rest = rest.subspan(raster_.height)) {
        score += SumStrip(weights, stride, rest.first(raster_.height));
        weights += CCachePattern::ReadAhead;
    }
    return score;
}

// Starts with the middles and the base lines aligned, and walks on for as long as each step raises the score.
CCacheCompareCode::CPlacement CCacheCompareCode::FindPlacement(const CCachePattern& pattern) const
{
    const CCacheRasterLayout& layout = pattern.GetLayout();
    const CRect places(0, 0, layout.GetWidth() - raster_.width + 1, layout.GetHeight() - raster_.height + 1);
    VSK_ASSERT(!places.IsEmpty());
    // Clamping keeps the start inside when the base lines or widths would push the cell over the
    // border. The right and bottom of the places are exclusive.
    const CPoint start{ std::clamp((layout.raster.width - raster_.width) / 2 + layout.borderX, 0, places.right - 1),
                        std::clamp(layout.raster.baseLine - raster_.baseLine + layout.borderY, 0, places.bottom - 1) };
    CPlacement best{ start, Evaluate(pattern, start) };

    // These scores stand for distances of 35, where further search is not worth its cost, and 440,
    // where a better place is not expected to help.
    const int nearPerfect = GetScoreAt(pattern, 965);
    const int hopeless = GetScoreAt(pattern, 560);
    if (best.score <= hopeless && !(IsTiny(layout.raster) && IsTiny(raster_)))
        return best;

    // Moves best along one direction and tells whether it moved at all. The opposite direction is
    // tried only if it did not, since after a gain the place behind is known to score less.
    const auto walk = [&](CPoint step) {
        const CPoint from = best.place;
        while (best.score <= nearPerfect && places.Contains(best.place + step)) {
            const int score = Evaluate(pattern, best.place + step);
            if (score <= best.score)
                break;
            best = { best.place + step, score };
        }
        return best.place != from;
    };
    if (!walk({ 0, -1 }))
        walk({ 0, 1 });
    if (!walk({ 1, 0 }))
        walk({ -1, 0 });
    return best;
}

CCacheMatch CCacheCompareCode::Match(const CCachePattern& pattern) const
{
    const auto [place, score] = FindPlacement(pattern);
    const int rowsDown = place.y - pattern.GetLayout().borderY;
    const int baseLineShift = cell_.baseLine - pattern.GetCell().baseLine + cell_.height * rowsDown / raster_.height;
    const int scale = std::max(cell_.GetHorizontalScale(), pattern.GetCell().GetHorizontalScale());
    return { GetShapeDistance(pattern, score) + SquareScaled(baseLineShift, scale, 2), { place.x, rowsDown } };
}

} // namespace Kestrel

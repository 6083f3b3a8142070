/*
 * Picks the column ranges of a gray line that hold text, along with the contrast they were judged
 * by. The column levels give a contrast that is clamped to limits, columns above a share of it
 * grow into strips, and strips without one strong column are dropped before close neighbours are
 * joined.
 */
#include "Lines/Binarization/TextStrips.h"

#include "Lines/Binarization/ColumnLevels.h"

#include <numeric>

namespace Kestrel {

namespace {

constexpr int MinContrastOnWhite = 30;
constexpr int MaxContrast = 140;

// Scales the minimum by how light the lightest background is, sampling every fifth column: level 0
// gives 30, level 128 gives 15.
int FindMinContrast(const CColumnLevels& levels)
{
    int lightest = 255;
    for (std::size_t x = 0; x < levels.background.size(); x += 5)
        lightest = std::min<int>(lightest, levels.background[x]);
    return (256 - lightest) * MinContrastOnWhite / 256;
}

// The columns from the first to the last that holds more than white or no data.
CStrip FindUsedColumns(const CGrayImage& image)
{
    const auto isUsed = [&](int x) {
        for (int y = 0; y < image.Height(); ++y)
            if (image.At(x, y) > ReservedBackgroundGray)
                return true;
        return false;
    };
    CStrip used{ 0, image.Width() };
    while (used.start < used.end && !isUsed(used.start))
        ++used.start;
    while (used.start < used.end && !isUsed(used.end - 1))
        --used.end;
    return used;
}

std::vector<CStrip> SurroundTextColumns(const CColumnLevels& levels, CStrip used, int contrast, int margin)
{
    const int shaded = levels.lightestBackground + (levels.darkestBackground - levels.lightestBackground) / 3;
    std::vector<CStrip> strips;
    for (int x = used.start; x < used.end; ++x) {
        // On the darker two thirds of the background range a sixth of the contrast is enough: with
        // 90, more than 15 instead of more than 30.
        if (levels.contrast[x] <= contrast / (levels.background[x] > shaded ? 6 : 3))
            continue;
        const int start = std::max(x - margin, used.start);
        // A margin that reaches the last strip extends it, so the strips stay ordered and apart.
        if (strips.empty() || start > strips.back().end)
            strips.push_back({ start, start });
        strips.back().end = std::min(x + 1 + margin, used.end);
    }
    return strips;
}

} // namespace

CTextStrips FindTextStrips(const CGrayImage& image, const CLineImageInfo& line)
{
    const CColumnLevels levels = EstimateGrayLineLevels(image, line);
    CTextStrips found;
    found.minContrast = FindMinContrast(levels);
    found.contrast = std::clamp(levels.typicalContrast, found.minContrast, MaxContrast);
    found.sumOfColumnContrasts = std::accumulate(levels.contrast.begin(), levels.contrast.end(), std::int64_t(0));

    const int unit = ScaleToGrayRowLength(image.Resolution());
    const CStrip used = FindUsedColumns(image);
    // From three eighths of an inch in height on, 75 rows at 200 per inch, the used columns are
    // taken as one strip.
    const bool isHeadline = 8 * image.Height() >= 3 * image.Resolution();
    for (const CStrip strip :
         isHeadline ? std::vector{ used } : SurroundTextColumns(levels, used, found.contrast, unit / 2)) {
        const auto columns = std::span(levels.contrast).subspan(strip.start, strip.Width());
        if (std::ranges::none_of(columns, [&](int contrast) { return contrast > found.contrast / 2; }))
            continue;
        if (!found.strips.empty() && strip.start - found.strips.back().end < unit / 4)
            found.strips.back().end = strip.end;
        else
            found.strips.push_back(strip);
    }
    return found;
}

} // namespace Kestrel

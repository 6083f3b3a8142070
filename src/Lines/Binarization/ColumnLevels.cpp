#include "Lines/Binarization/ColumnLevels.h"

#include "Lines/Binarization/LevelStatistics.h"

#include <array>

namespace Kestrel {

namespace {

using Column = std::span<const std::uint8_t>;

// Marks a column whose ink lies below the letters, until it is known how wide that ink is.
constexpr std::uint8_t InkBelowLetters = 255;
// An extreme that is missing from a stretch of this many quarter inches is not typical of the line.
constexpr int UnitsPerWindow = 5;

// By a reciprocal of 15 bits, which errs a little to the light side.
int MeanOf(std::int64_t sum, int count)
{
    return count <= 0 ? 0 : static_cast<int>(sum * (32768 / count) >> 15);
}

// Up to two less than the square root.
int RoughRoot(int square)
{
    int low = 0;
    for (int high = 256; high - low > 1;) {
        const int middle = (low + high + 1) / 2;
        if (middle * middle < square)
            low = middle;
        else
            high = middle - 1;
    }
    return low;
}

// The rows of the line's image that are measured, from the top down.
struct CBands {
    CBands(const CLineImageInfo& line, int height)
    {
        const CLineImageInfo::CRows body = line.BodyRows(height);
        bodyTop = body.top;
        bodyBottom = body.bottom;
        const int top = line.upperIntrusion.IsEmpty() ? 0 : std::clamp(line.upperIntrusion.bottom, 0, bodyTop);
        const int bottom =
            line.lowerIntrusion.IsEmpty() ? height : std::clamp(line.lowerIntrusion.top, bodyBottom, height);
        textTop = (top + bodyTop) / 2;
        lowerBodyTop = (bodyTop + 2 * bodyBottom) / 3;
        textBottom = (bodyBottom + bottom) / 2;
        descentBottom = std::max(std::min(2 * bodyBottom - bodyTop, bottom), textBottom);
    }

    int textTop;
    int bodyTop;
    int lowerBodyTop;
    int bodyBottom;
    int textBottom;
    int descentBottom;
};

int DarknessOfLevel(int level)
{
    return level == 0 ? 0 : level == DarkestLevel ? 255 : DarknessPerLevel * level + DarknessPerLevel / 2;
}

// The rows above and below the letters count three times.
int MeasureBackground(Column column, const CBands& bands)
{
    const int height = static_cast<int>(column.size());
    const int bodyHeight = bands.bodyBottom - bands.bodyTop;
    std::array<int, LevelCount> counts{};
    int sum = 0;
    int count = 0;
    int bodyWithoutData = 0;
    for (int y = 0; y < height; ++y) {
        const bool isBody = y >= bands.bodyTop && y < bands.bodyBottom;
        const int weight = isBody ? 1 : 3;
        sum += weight * column[y];
        if (column[y] == ReservedBackgroundGray) {
            bodyWithoutData += isBody;
        } else {
            counts[column[y] / DarknessPerLevel] += weight;
            count += weight;
        }
    }
    if (2 * bodyWithoutData > bodyHeight)
        return 255;

    const auto darknessAtRank = [&](int rank) {
        int level = 0;
        for (int reached = counts[0]; reached < std::min(rank, count);)
            reached += counts[++level];
        return DarknessOfLevel(level);
    };
    const int median = darknessAtRank(3 * (height - bodyHeight) / 2);
    const int darkestButStrokes = darknessAtRank(3 * height - 2 * bodyHeight - bodyHeight / 2);
    const int background = std::clamp(MeanOf(sum, count), (median + darkestButStrokes) / 2, 255);
    return background == ReservedBackgroundGray ? background + 1 : background;
}

std::int64_t SumSquaredExcess(Column column, int top, int bottom, int background)
{
    std::int64_t sum = 0;
    for (const int darkness : column.subspan(top, bottom - top))
        sum += std::max(darkness - background, 0) * std::max(darkness - background, 0);
    return sum;
}

int MeasureContrast(Column column, int top, int bottom, int background)
{
    return RoughRoot(MeanOf(SumSquaredExcess(column, top, bottom, background), bottom - top));
}

// The body counts twice.
int MeasureTextContrast(Column column, const CBands& bands, int background)
{
    const std::int64_t sum = SumSquaredExcess(column, bands.textTop, bands.textBottom, background)
                             + SumSquaredExcess(column, bands.bodyTop, bands.bodyBottom, background);
    return RoughRoot(MeanOf(sum, bands.textBottom - bands.textTop + bands.bodyBottom - bands.bodyTop));
}

struct CMaxima {
    int overall = 1;
    // The least that stayed the maximum of a sliding window until it slid out; at most the overall one.
    int weakest = 255;
};

// Goes round the values twice, so that the window also slides over the ends.
CMaxima FindMaxima(const std::vector<int>& values, int window)
{
    CMaxima maxima;
    std::array<int, 257> lastSeen{};
    int windowMaximum = 1;
    for (int position = 0; position < 2 * std::ssize(values); ++position) {
        const int value = values[position % values.size()];
        const auto isOutside = [&](int seen) { return position - lastSeen[seen] >= window; };
        lastSeen[value] = position;
        maxima.overall = std::max(maxima.overall, value);
        windowMaximum = std::max(windowMaximum, value);
        if (windowMaximum > 1 && isOutside(windowMaximum)) {
            maxima.weakest = std::min(maxima.weakest, windowMaximum);
            while (windowMaximum > 1 && isOutside(windowMaximum))
                --windowMaximum;
        }
    }
    maxima.weakest = std::min(maxima.weakest, maxima.overall);
    return maxima;
}

int FindRobustMaximum(const std::vector<std::uint8_t>& values, int window)
{
    const CMaxima maxima = FindMaxima({ values.begin(), values.end() }, window);
    return (3 * maxima.overall + maxima.weakest) / 4;
}

int FindRobustMinimum(const std::vector<std::uint8_t>& values, int window)
{
    std::vector<int> mirrored;
    for (const int value : values)
        mirrored.push_back(256 - value);
    const CMaxima maxima = FindMaxima(mirrored, window);
    return (4 * 256 - 3 * maxima.overall - maxima.weakest) / 4;
}

// A long stretch of it is an underline or a blank to fill in, and counts as text; a short one is dirt.
void JudgeInkBelowLetters(CColumnLevels& levels, int minLength)
{
    const auto end = levels.contrast.end();
    for (auto start = levels.contrast.begin(); (start = std::find(start, end, InkBelowLetters)) != end;) {
        const auto stop = std::find_if(start, end, [](int contrast) { return contrast != InkBelowLetters; });
        const bool isLong = (stop == end ? 2 : 1) * (stop - start) >= minLength;
        std::fill(start, stop, isLong ? levels.typicalContrast : 0);
        start = stop;
    }
}

} // namespace

CColumnLevels EstimateGrayLineLevels(const CGrayImage& image, const CLineImageInfo& line)
{
    const CBands bands(line, image.Height());
    CColumnLevels levels;
    // Of the feet of the letters, and of what lies below them.
    std::vector<std::pair<int, int>> lowContrasts;
    std::vector<std::uint8_t> column(image.Height());
    for (int x = 0; x < image.Width(); ++x) {
        for (int y = 0; y < image.Height(); ++y)
            column[y] = image.At(x, y);
        const int background = MeasureBackground(column, bands);
        levels.background.push_back(static_cast<std::uint8_t>(background));
        levels.contrast.push_back(static_cast<std::uint8_t>(MeasureTextContrast(column, bands, background)));
        lowContrasts.emplace_back(MeasureContrast(column, bands.lowerBodyTop, bands.textBottom, background),
                                  MeasureContrast(column, bands.textBottom, bands.descentBottom, background));
    }

    const int unit = ScaleToGrayRowLength(image.Resolution());
    const int window = UnitsPerWindow * unit;
    levels.lightestBackground = FindRobustMinimum(levels.background, window);
    levels.darkestBackground = FindRobustMaximum(levels.background, window);
    levels.typicalContrast = FindRobustMaximum(levels.contrast, window);

    for (int x = 0; x < image.Width(); ++x) {
        const auto [feet, below] = lowContrasts[x];
        const int text = levels.contrast[x];
        const bool isInkBelow = below > feet && below > 2 * text && 5 * below > levels.typicalContrast;
        levels.contrast[x] = isInkBelow
                                 ? InkBelowLetters
                                 : static_cast<std::uint8_t>(std::max(text, std::min(feet, levels.typicalContrast)));
    }
    JudgeInkBelowLetters(levels, unit);
    return levels;
}

} // namespace Kestrel

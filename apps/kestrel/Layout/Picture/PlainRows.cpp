#include "Layout/Picture/PlainRows.h"

#include "Layout/Ink/Blob.h"
#include "Layout/Median.h"

#include <numeric>
#include <optional>

namespace Kestrel {

namespace {

constexpr int StripWidth = 50; // a few letters of an ordinary page, and so little that a slope does not matter

// The rows of a strip that are full of strokes.
struct CBand {
    int top, bottom;
    std::vector<double> columns; // how far each is from the mean shade

    int Height() const { return bottom - top; }
};

CBand MeasureBand(const CPix& gray, int left, int top, int bottom)
{
    CBand band{ top, bottom, std::vector<double>(StripWidth) };
    for (int y = top; y < bottom; ++y)
        for (int x = 0; x < StripWidth; ++x)
            band.columns[x] += ShadeAt(gray, left + x, y);
    const double mean = std::reduce(band.columns.begin(), band.columns.end()) / StripWidth;
    for (double& column : band.columns)
        column -= mean;
    return band;
}

// For each row, how much the shade changes from pixel to pixel: in print, even if it is broken or blurred, but not in
// white, rules and shadows.
std::vector<int> MeasureStrokes(const CPix& gray, int left)
{
    std::vector<int> rows(HeightOf(gray) + 2);
    for (int y = 0; y < HeightOf(gray); ++y) {
        int strokes = 0;
        for (int x = left + 1; x < left + StripWidth; ++x)
            strokes += std::abs(ShadeAt(gray, x, y) - ShadeAt(gray, x - 1, y));
        for (int near = y; near <= y + 2; ++near)
            rows[near] += strokes;
    }
    return { rows.begin() + 1, rows.end() - 1 };
}

std::vector<CBand> FindBands(const CPix& gray, int left)
{
    constexpr int MinContrast = 2;
    constexpr int MinStrokes = 6 * StripWidth; // what shows through from the other side has fewer
    const std::vector<int> rows = MeasureStrokes(gray, left);
    const int white = NthSmallest(rows, std::ssize(rows) / 10), print = NthSmallest(rows, std::ssize(rows) * 9 / 10);
    std::vector<CBand> bands;
    if (print < MinContrast * white || print - white < MinStrokes)
        return bands;
    const auto isPrint = [&](int strokes) { return strokes > (white + print) / 2; };
    for (auto top = std::ranges::find_if(rows, isPrint); top != rows.end();) {
        const auto bottom = std::find_if_not(top, rows.end(), isPrint);
        bands.push_back(MeasureBand(gray, left, int(top - rows.begin()), int(bottom - rows.begin())));
        top = std::find_if(bottom, rows.end(), isPrint);
    }
    return bands;
}

// The columns of a grid, a grating or a form are the same in each of its rows.
bool AreColumnsAlike(const CBand& one, const CBand& other)
{
    constexpr double MinCorrelation = 0.9;
    const auto multiply = [](const CBand& left, const CBand& right) {
        return std::inner_product(left.columns.begin(), left.columns.end(), right.columns.begin(), 0.0);
    };
    return std::abs(multiply(one, other)) >= MinCorrelation * std::sqrt(multiply(one, one) * multiply(other, other));
}

// How far one line stands below the other, if these are two lines of one size with white between them.
std::optional<double> MeasurePitch(const CBand& upper, const CBand& lower)
{
    constexpr int MinPitch = 8, MaxPitch = 40;
    const double pitch = (lower.top + lower.bottom - upper.top - upper.bottom) / 2.0;
    const auto [least, most] = std::minmax({ upper.Height(), lower.Height() });
    const bool areLines = pitch >= MinPitch && pitch <= MaxPitch && least >= 2 && most <= 1.5 * least + 1
                          && upper.Height() >= 0.2 * pitch && upper.Height() <= 0.8 * pitch;
    return areLines && !AreColumnsAlike(upper, lower) ? std::optional(pitch) : std::nullopt;
}

// The middles of the lines that follow one another at an even pitch.
std::vector<int> FindEvenLines(const std::vector<CBand>& bands)
{
    constexpr size_t MinLines = 3;
    constexpr double MaxChange = 0.15;
    std::vector<int> middles;
    std::optional<double> previous;
    for (size_t first = 0, next = 1; next <= bands.size(); ++next) {
        const std::optional<double> pitch =
            next < bands.size() ? MeasurePitch(bands[next - 1], bands[next]) : std::nullopt;
        if (!pitch || (previous && std::abs(*pitch - *previous) > MaxChange * *pitch)) {
            for (size_t line = first; next - first >= MinLines && line < next; ++line)
                middles.push_back((bands[line].top + bands[line].bottom) / 2);
            first = pitch ? next - 1 : next;
        }
        previous = pitch;
    }
    return middles;
}

} // namespace

int CountPlainRows(PIX* picture)
{
    constexpr double Pixels = 500'000;
    constexpr int MaxStep = 2;
    if (std::min(pixGetWidth(picture), pixGetHeight(picture)) < MinLetterHeight)
        return 0;
    CPix gray = Own(pixGetDepth(picture) == 1 ? pixScaleToGray2(picture) : pixConvertTo8(picture, 0));
    const auto getScale = [&] { return float(std::sqrt(Pixels / WidthOf(gray) / HeightOf(gray))); };
    while (getScale() < 0.5) // much faster by halves
        gray = Own(pixScaleAreaMap2(gray.get()));
    gray = Own(pixScaleGrayLI(gray.get(), getScale(), getScale()));
    gray = Own(pixBlockconvGray(gray.get(), nullptr, 1, 1)); // or the dots of a screen would beat with the pixels
    int rows = 0;
    std::vector<int> previous;
    for (int left = 0; left + StripWidth <= WidthOf(gray); left += StripWidth) {
        std::vector<int> lines = FindEvenLines(FindBands(gray, left));
        rows += int(std::ranges::count_if(lines, [&](int line) {
            return std::ranges::any_of(previous, [&](int other) { return std::abs(other - line) <= MaxStep; });
        }));
        if (!lines.empty())
            previous = std::move(lines);
    }
    return rows;
}

} // namespace Kestrel

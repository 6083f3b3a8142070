#include "Layout/Lines/BaseCurve.h"

#include "Layout/Median.h"

#include <cmath>

namespace Kestrel {

namespace {

// Lengths are in letter heights.
constexpr double OnLineTolerance = 0.16; // descenders reach more than twice as far
constexpr double BendLength = 8;
constexpr size_t MinLettersForSlope = 12;

// The median slope between letters half a line apart.
double MeasureLineSlope(const CBlobList& letters, double pageSlope, double size)
{
    std::vector<double> slopes;
    const size_t half = letters.size() / 2;
    for (size_t index = 0; letters.size() >= MinLettersForSlope && index < half; ++index) {
        const CBlob& first = *letters[index];
        const CBlob& second = *letters[index + half];
        if (const double distance = second.ScanMiddle() - first.ScanMiddle(); distance > 8 * size)
            slopes.push_back((second.scanBox.bottom - first.scanBox.bottom) / distance);
    }
    return slopes.size() >= MinLettersForSlope / 2 ? Median(slopes) : pageSlope;
}

// The level that most letters stand on; between two well supported ones the upper, as the lower is of descenders.
double FindLevel(std::vector<double> levels, double tolerance)
{
    std::ranges::sort(levels);
    std::span<const double> best;
    for (auto first = levels.begin(); first != levels.end(); ++first) {
        const std::span<const double> group(first, std::upper_bound(first, levels.end(), *first + tolerance));
        const bool isLowerLevel = !best.empty() && *first > best.back() + tolerance / 2;
        if (group.size() > (isLowerLevel ? 2 : 1) * best.size())
            best = group;
    }
    return best[best.size() / 2];
}

} // namespace

CBaseCurve::CBaseCurve(const CBlobList& letters, double pageSlope, std::optional<double> lineSlope)
{
    const double size = Median(letters, &CBlob::Height);
    CBlobList standing = letters;
    std::erase_if(standing, [&](const CBlob* letter) { return letter->Height() < 0.6 * size; });

    slope_ = lineSlope ? *lineSlope : MeasureLineSlope(standing, pageSlope, size);
    std::vector<double> levels;
    for (const CBlob* letter : standing)
        levels.push_back(letter->scanBox.bottom - slope_ * letter->ScanMiddle());
    left_ = letters.front()->scanBox.left;
    const double length = std::max(letters.back()->scanBox.right - left_, 1.0);
    const int steps = int(std::ceil(2 * length / (BendLength * size)));
    step_ = length / steps;
    levels_.assign(steps + 1, FindLevel(levels, OnLineTolerance * size));

    // Every round brings letters further out on a bent end within reach.
    for (int round = 0; round < 4; ++round)
        Follow(standing, size);
}

double CBaseCurve::At(double x) const
{
    const double position = std::clamp((x - left_) / step_, 0.0, levels_.size() - 1.0);
    const size_t index = std::min(size_t(position), levels_.size() - 2);
    return slope_ * x + std::lerp(levels_[index], levels_[index + 1], position - index);
}

// A local straight fit at every knot, over the letters that stand close to the present curve.
void CBaseCurve::Follow(const CBlobList& letters, double size)
{
    CBlobList close = letters;
    std::erase_if(close, [&](const CBlob* letter) {
        return std::abs(letter->scanBox.bottom - Under(*letter)) > std::max(1.5, OnLineTolerance * size);
    });
    // These keep a knot with few letters around it where it is and level.
    constexpr double LevelInertia = 0.02;
    constexpr double SlopeInertia = 0.5;
    for (size_t knot = 0; knot < levels_.size(); ++knot) {
        double count = LevelInertia, sumX = 0, sumXX = SlopeInertia, sumY = 0, sumXY = 0;
        for (const CBlob* letter : close) {
            const double x = (letter->ScanMiddle() - left_ - knot * step_) / (BendLength * size);
            if (std::abs(x) < 3) {
                const double y = letter->scanBox.bottom - slope_ * letter->ScanMiddle() - levels_[knot];
                const double weight = std::exp(-x * x / 2);
                count += weight;
                sumX += weight * x;
                sumXX += weight * x * x;
                sumY += weight * y;
                sumXY += weight * x * y;
            }
        }
        levels_[knot] += (sumY * sumXX - sumX * sumXY) / (count * sumXX - sumX * sumX);
    }
}

} // namespace Kestrel

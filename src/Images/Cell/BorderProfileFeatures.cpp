#include "Images/Cell/BorderProfileFeatures.h"

#include "Platform/Vsk/Arithmetic.h"

#include <algorithm>

namespace Kestrel {

namespace {

constexpr int MaxSide = 199;
constexpr int MaxValue = 30;
// Windows lie on a grid on which the image spans 0..40. Their edges are blurred by 4 to either side.
constexpr int GridSize = 40;
constexpr int GridBlur = 4;

struct CGridSpan {
    int from;
    int to;
};

constexpr CGridSpan All{ -GridBlur, GridSize + GridBlur };
constexpr CGridSpan First{ -GridBlur, 20 };
constexpr CGridSpan Middle{ 10, 30 };
constexpr CGridSpan Last{ 20, GridSize + GridBlur };

constexpr struct {
    CGridSpan columns;
    CGridSpan rows;
} Windows[] = {
    { All, First },    { All, Last },     { First, First },   { Last, First },  { First, Last },  { Last, Last },
    { First, Middle }, { Middle, First }, { Middle, Middle }, { Middle, Last }, { Last, Middle },
};

// A trapezoid of weights along one axis of the image.
class CGreyBorderBand {
public:
    CGreyBorderBand(CGridSpan span, int length)
    {
        const auto toPixels = [length](int position) {
            return Vsk::RoundDivideAwayFromZero(position * length, GridSize);
        };
        const int ramp = toPixels(2 * GridBlur);
        const int start = toPixels(span.from - GridBlur);
        const int end = std::max(start + 2 * ramp, toPixels(span.to + GridBlur));
        first_ = std::max(start, 0);
        end_ = std::min(end, length);
        for (int i = 0; i < length; ++i)
            sums_[i + 1] = sums_[i] + std::clamp(std::min(i - start + 1, end - i), 0, ramp + 1);
        total_ = std::max(sums_[length], 1);
    }

    int First() const { return first_; }
    int End() const { return end_; }
    int Weigh(int start, int end) const { return sums_[end] - sums_[start]; }
    int Total() const { return total_; }

private:
    std::array<int, MaxSide + 1> sums_{};
    int first_;
    int end_;
    int total_;
};

// The climbs to and from the peaks of a profile, each weighed by the row of its peak. The profile counts as 0 after the
// band, but neither end of the band is a climb.
std::int64_t SumClimbs(std::span<const int> profile, const CGreyBorderBand& rows, int smallClimb)
{
    const auto damp = [smallClimb](std::int64_t climb) {
        return climb < smallClimb ? climb * climb / smallClimb : climb;
    };
    const int end = rows.End();
    std::int64_t sum = 0;
    int valley = rows.First();
    int peak = valley;
    const auto closeHump = [&](int foot) {
        sum +=
            (damp(profile[peak] - profile[valley]) + damp(profile[peak] - profile[foot])) * rows.Weigh(peak, peak + 1);
    };
    for (int row = rows.First(), next = row; row < end; row = next) {
        while (next < end && profile[next] == profile[row])
            ++next;
        const int before = profile[std::max(row - 1, rows.First())];
        const int after = next < end ? profile[next] : 0;
        if (profile[row] > std::max(before, after)) {
            peak = row;
        } else if (profile[row] < std::min(before, after)) {
            closeHump(row);
            peak = valley = next - 1;
        }
    }
    if (peak != valley)
        closeHump(end - 1);
    return sum;
}

std::uint8_t MeasureWindow(const CRLEImage& image, CGridSpan columnSpan, CGridSpan rowSpan)
{
    VSK_ASSERT(image.Width() <= MaxSide && image.Height() <= MaxSide);
    const CGreyBorderBand columns(columnSpan, image.Width());
    const CGreyBorderBand rows(rowSpan, image.Height());
    std::array<int, MaxSide> profile{};
    for (const CRLERow& row : image.Rows())
        for (const CRLERun run : row)
            profile[row.y] += columns.Weigh(run.start, run.end);
    const std::int64_t climbs = SumClimbs(profile, rows, std::max(Vsk::RoundDivide(columns.Total(), 6), 1));
    const int fullScale = std::max(9 * rows.Total() * columns.Total() / std::max(rows.End() - rows.First(), 1), 1);
    return static_cast<std::uint8_t>(std::min<std::int64_t>(Vsk::RoundDivide(MaxValue * climbs, fullScale), MaxValue));
}

CRLEImage ShrinkToFit(CRLEImage image)
{
    while (image.Width() > MaxSide || image.Height() > MaxSide) {
        const bool canHalve = std::min(image.Width(), image.Height()) >= 3;
        image =
            canHalve ? image.Halve() : image.Scale(std::min(image.Width(), MaxSide), std::min(image.Height(), MaxSide));
    }
    return image;
}

} // namespace

std::array<std::uint8_t, 22> CalculateBorderProfileFeatures(const CRLEImage& image, const CRLEImage& transposed)
{
    VSK_ASSERT(image.Width() == transposed.Height() && image.Height() == transposed.Width());
    const CRLEImage fitted = ShrinkToFit(image);
    std::array<std::uint8_t, 22> features;
    auto feature = features.begin();
    for (const CRLEImage& view : { fitted, fitted.SharesRowsWith(image) ? transposed : fitted.Transpose() })
        for (const auto& [columns, rows] : Windows)
            *feature++ = MeasureWindow(view, columns, rows);
    return features;
}

int CalculateGreyBorderFeature(const CRect& window, CRLEImage image)
{
    const auto toGrid = [](int a, int b) {
        const CGridSpan span{ Vsk::RoundDivideAwayFromZero(GridSize * std::min(a, b), 256),
                              Vsk::RoundDivideAwayFromZero(GridSize * std::max(a, b), 256) };
        VSK_ASSERT(All.from <= span.from && span.from < span.to && span.to <= All.to);
        return span;
    };
    return MeasureWindow(ShrinkToFit(std::move(image)), toGrid(window.left, window.right),
                         toGrid(window.top, window.bottom));
}

} // namespace Kestrel

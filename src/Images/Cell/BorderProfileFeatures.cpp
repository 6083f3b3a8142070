/*
 * Measures how strongly the ink of an image rises and falls from row to row within weighted
 * windows, as values from 0 to 30. Ink is first summed per row under a column profile, then the
 * climbs around the peaks of that sum are added up under a row profile and scaled. The feature set
 * does this for the image and its transpose, the single feature for one window given by the
 * caller. Images are shrunk first, because the row sums have a fixed size.
 */
#include "Images/Cell/BorderProfileFeatures.h"

#include "Images/Cell/GreyBorder.h"
#include "Platform/Vsk/Arithmetic.h"

#include <algorithm>

namespace Kestrel {

namespace {

constexpr int MaxSide = CGreyBorderProfile::MaxLength;
constexpr int MaxValue = 30;

// Eleven windows for each of two views fill the 22 features exactly. Another entry here needs a
// larger array, and a new order moves the features.
constexpr struct {
    GreyBorderPart columns;
    GreyBorderPart rows;
} Windows[] = {
    { WholeSpan, FirstHalf },   { WholeSpan, LastHalf },  { FirstHalf, FirstHalf },  { LastHalf, FirstHalf },
    { FirstHalf, LastHalf },    { LastHalf, LastHalf },   { FirstHalf, MiddleHalf }, { MiddleHalf, FirstHalf },
    { MiddleHalf, MiddleHalf }, { MiddleHalf, LastHalf }, { LastHalf, MiddleHalf },
};

// The ink of each row.
using CRowInk = std::array<int, MaxSide>;

CRowInk WeighRows(const CRLEImage& image, const CGreyBorderProfile& columns)
{
    CRowInk ink{};
    for (const CRLERow& row : image.Rows())
        for (const CRLERun run : row)
            ink[row.y] += columns.Weigh(run.start, run.end);
    return ink;
}

// The climbs to and from the peaks of a profile, each weighed by the row of its peak. The profile counts as 0 after the
// band, but neither end of the band is a climb.
std::int64_t SumClimbs(std::span<const int> profile, const CGreyBorderProfile& rows, int smallClimb)
{
    const auto damp = [smallClimb](std::int64_t climb) {
        // Squaring plays down small ripples and meets the plain value at the limit: with a limit
        // of 10, a climb of 5 counts 2 and one of 10 counts 10.
        return climb < smallClimb ? climb * climb / smallClimb : climb;
    };
    const int end = rows.End();
    std::int64_t sum = 0;
    int valley = rows.First();
    int peak = valley;
    const auto closeHump = [&](int foot) {
        sum += (damp(profile[peak] - profile[valley]) + damp(profile[peak] - profile[foot])) * rows.Weigh(peak);
    };
    for (int row = rows.First(), next = row; row < end; row = next) {
        // Equal rows are taken as one step, so a flat top or bottom is judged once by its outer
        // neighbours.
        while (next < end && profile[next] == profile[row])
            ++next;
        // For the first row this is the row itself, which makes the first step neither a peak nor
        // a valley.
        const int before = profile[std::max(row - 1, rows.First())];
        const int after = next < end ? profile[next] : 0;
        if (profile[row] > std::max(before, after)) {
            peak = row;
        } else if (profile[row] < std::min(before, after)) {
            // With weights and limit of 1, the rows 0, 4, 1, 3 close a hump here at the 1, worth 4
            // + 3 = 7. The last hump adds 2 after the loop, 9 in all.
            closeHump(row);
            peak = valley = next - 1;
        }
    }
    // A peak since the last valley is still open, and its descent is measured to the last row of
    // the band.
    if (peak != valley)
        closeHump(end - 1);
    return sum;
}

std::uint8_t MeasureWindow(const CRowInk& profile, const CGreyBorderProfile& columns, const CGreyBorderProfile& rows)
{
    const std::int64_t climbs = SumClimbs(profile, rows, std::max(Vsk::RoundDivide(columns.Total(), 6), 1));
    // Nine climbs of the columns' total weight, at the average row weight, reach the top value.
    // The inner maximum avoids dividing by 0 for an empty band, the outer one for a scale of 0.
    const int fullScale = std::max(9 * rows.Total() * columns.Total() / std::max(rows.End() - rows.First(), 1), 1);
    return static_cast<std::uint8_t>(std::min<std::int64_t>(Vsk::RoundDivide(MaxValue * climbs, fullScale), MaxValue));
}

} // namespace

std::array<std::uint8_t, 22> CalculateBorderProfileFeatures(const CRLEImage& image, const CRLEImage& transposed)
{
    VSK_ASSERT(image.Width() == transposed.Height() && image.Height() == transposed.Width());
    const CRLEImage fitted = ShrinkToFit(image, MaxSide);
    std::array<std::uint8_t, 22> features;
    auto feature = features.begin();
    // The caller's transposed image matches only if nothing was shrunk. Otherwise the shrunk image
    // is transposed anew.
    for (const CRLEImage& view : { fitted, fitted.SharesRowsWith(image) ? transposed : fitted.Transpose() }) {
        const CGreyBorderProfiles across = MakeGreyBorderProfiles(view.Width());
        const CGreyBorderProfiles down = MakeGreyBorderProfiles(view.Height());
        std::array<CRowInk, GreyBorderPartCount> ink;
        // Each column part is weighed once per view and shared by the windows that use it.
        std::ranges::transform(across, ink.begin(), [&](const auto& columns) { return WeighRows(view, columns); });
        for (const auto& [columns, rows] : Windows)
            *feature++ = MeasureWindow(ink[columns], across[columns], down[rows]);
    }
    return features;
}

int CalculateGreyBorderFeature(const CRect& window, CRLEImage image)
{
    // Takes the two edges in either order and maps 256 to the full grid.
    const auto toGrid = [](int a, int b) {
        // A window narrower than a step of the grid gets one step.
        const int from = Vsk::RoundDivideAwayFromZero(CGreyBorderSpan::GridSize * std::min(a, b), 256);
        const int to = Vsk::RoundDivideAwayFromZero(CGreyBorderSpan::GridSize * std::max(a, b), 256);
        return CGreyBorderSpan{ from, std::max(to, from + 1) };
    };
    // Comes before the profiles, which are laid out for the shrunk width and height.
    image = ShrinkToFit(std::move(image), MaxSide);
    const CGreyBorderProfile columns(toGrid(window.left, window.right), image.Width());
    return MeasureWindow(WeighRows(image, columns), columns, { toGrid(window.top, window.bottom), image.Height() });
}

} // namespace Kestrel

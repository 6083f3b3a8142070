/*
 * Measures the black in a window and expresses each result as a share of MaxFeatureValue. Most
 * measures work on a scan window, a series of lines with a range along them, so the same code
 * serves the rows of an image and the columns of its transposed copy. The measures of outline
 * shape first reduce each line to its outermost run, seen from one end. Bays are followed from row
 * to row, and holes are found as connected white areas while the black is thickened step by step.
 */
#include "Patterns/DFeatures/DFeatureMeasures.h"

#include "Images/Areas/ConnectedAreas.h"
#include "Patterns/Features/CharacterFeatures.h"
#include "Platform/Vsk/Arithmetic.h"

#include <climits>
#include <cstdlib>

namespace Kestrel {
namespace {

// Values outside 0 to `full` are clamped first, so callers may pass sums that overshoot. `full`
// has to be positive. A value of 5 with a full of 20 gives a quarter of the scale.
int ToScale(int64_t value, int64_t full)
{
    return static_cast<int>(Vsk::RoundDivide(std::clamp<int64_t>(value, 0, full) * MaxFeatureValue, full));
}

// Calls visit(line, start, end) for the part of every run that lies in the window.
template <class Visit>
void ForEachRun(const CScanWindow& window, Visit visit)
{
    // The line number passed on counts from the first line of the window, so it can index an array
    // of `count` entries. Positions along the line stay those of the image: with a window from 10
    // to 20, a run from 5 to 12 is visited as 10 to 12.
    for (const CRLERow& line : CRLERows(window.lines, window.count)) {
        for (const CRLERun run : line)
            if (run.end > window.from && run.start < window.to)
                visit(line.y, std::max<int>(run.start, window.from), std::min<int>(run.end, window.to));
    }
}

std::vector<int> CountBlack(const CScanWindow& window)
{
    std::vector<int> black(window.count);
    ForEachRun(window, [&](int line, int start, int end) { black[line] += end - start; });
    return black;
}

// The outermost run of each line, as distances from one end of the window. A line without black is white throughout.
struct CProfile {
    std::vector<int> depth;
    std::vector<int> runEnd;

    // A line without black keeps the window length in both fields. `runEnd` copies `depth`, so
    // `depth` has to be declared first.
    CProfile(const CScanWindow& window, ProfileEnd side) : depth(window.count, window.Length()), runEnd(depth)
    {
        ForEachRun(
            window,
            [&](int line, int start, int end) {
                // In a window from 0 to 20, a run from 4 to 9 seen from the far end has depth 11
                // and run end 16.
                const int distance = side == ProfileEnd::Near ? start - window.from : window.to - end;
                if (distance < depth[line]) {
                    depth[line] = distance;
                    runEnd[line] = distance + end - start;
                }
            });
    }
};

// How far the first of the highest values rises above the higher of the lowest points on its two sides.
int GetPeakHeight(const std::vector<int>& values)
{
    // Needs at least one value. For 2, 7, 4 the result is 7 - max(2, 4) = 3. A peak in the first
    // place gives 0, since the left minimum includes the peak itself; a peak in the last place has
    // no right side and is handled apart.
    const auto peak = std::max_element(values.begin(), values.end());
    if (peak + 1 == values.end())
        return 0;
    return *peak - std::max(*std::min_element(values.begin(), peak + 1), *std::min_element(peak + 1, values.end()));
}

// A run of a region that is being followed downwards, with the rows since which it has been closed on either flank.
struct CBayRun {
    CRLERun run;
    std::optional<int> leftClosed;
    std::optional<int> rightClosed;

    int DepthAt(int row) const { return leftClosed && rightClosed ? row - std::min(*leftClosed, *rightClosed) : 0; }
};

std::vector<CBayRun> FollowBay(const std::vector<CBayRun>& above, const CRLERow& row, int width)
{
    std::vector<CBayRun> followed;
    for (const CRLERun run : row) {
        CBayRun next{ run, run.start > 0 ? std::optional(row.y) : std::nullopt,
                      run.end < width ? std::optional(row.y) : std::nullopt };
        // Only regions that begin in the first row are followed; a run that touches nothing above
        // it is dropped.
        bool isReached = row.y == 0;
        for (const CBayRun& upper : above) {
            // Run ends are exclusive, so runs that meet only at a corner still count as connected.
            if (upper.run.start > run.end || run.start > upper.run.end)
                continue;
            isReached = true;
            // Where several regions from above join in one run, the deepest one is carried on.
            if (upper.DepthAt(row.y) > next.DepthAt(row.y))
                next = { run, upper.leftClosed, upper.rightClosed };
        }
        if (isReached)
            followed.push_back(next);
    }
    return followed;
}

// Brings the given side to the top, so that bays need to be followed in one direction only. For
// the bottom, the two transpositions around the mirroring make a vertical flip; for the right, one
// transposition after the mirroring is enough.
void TurnToTop(CRLEImage& image, WindowSide side)
{
    if (side == WindowSide::Bottom)
        image = image.Transpose();
    if (side == WindowSide::Bottom || side == WindowSide::Right)
        image.MirrorHorizontally();
    if (side != WindowSide::Top)
        image = image.Transpose();
}

// The sides of a window that are sides of the whole image. White that reaches one of them still counts as enclosed.
struct COuterSides {
    bool left = false;
    bool right = false;
    bool topOrBottom = false;

    bool Enclose(const CRect& area, const CRect& window) const
    {
        const int atLeft = area.left == window.left;
        const int atRight = area.right == window.right;
        const int atTopOrBottom = (area.top == window.top) + (area.bottom == window.bottom);
        // An area may touch one side of the window at most, and that side has to be an outer one.
        // An area that touches two sides is not enclosed, even if both are outer.
        return atLeft + atRight + atTopOrBottom <= 1 && atLeft <= left && atRight <= right
               && atTopOrBottom <= topOrBottom;
    }
};

} // namespace

CScanWindow CScanWindow::OfRows(const CRLEImage& image, const CRect& window)
{
    return { image.Row(window.top), window.Height(), window.left, window.right };
}

// Columns of the image are rows of the transposed copy, so left and right select the lines, and
// top and bottom limit them.
CScanWindow CScanWindow::OfColumns(const CRLEImage& transposedImage, const CRect& window)
{
    return { transposedImage.Row(window.left), window.Width(), window.top, window.bottom };
}

int MeasureDensity(const CScanWindow& window)
{
    int black = 0;
    ForEachRun(window, [&](int, int start, int end) { black += end - start; });
    return ToScale(black, window.Length() * window.count);
}

int MeasureEmptyBand(const CScanWindow& window)
{
    int longest = 0;
    int current = 0;
    // Only neighbouring blank lines add up: the counts 0, 3, 0, 0 give a band of 2 out of 4, half
    // the scale.
    for (const int black : CountBlack(window)) {
        current = black == 0 ? current + 1 : 0;
        longest = std::max(longest, current);
    }
    return ToScale(longest, window.count);
}

// Takes the line with the most black, adding up all its runs. The units correct for the shape of
// the window in the frame: with 20 lines, 64 units along and 128 across, full scale is 20 * 64 /
// 128 = 10 pixels, so 5 black pixels give half.
int MeasureLongestRun(const CScanWindow& window, int unitsAlong, int unitsAcross)
{
    return ToScale(std::ranges::max(CountBlack(window)) * unitsAcross, window.count * unitsAlong);
}

int MeasureCentreOfMass(const CScanWindow& window)
{
    int64_t black = 0;
    int64_t moment = 0;
    ForEachRun(window, [&](int line, int start, int end) {
        black += end - start;
        // The first line weighs most and the last one nothing, so black near the first line gives
        // high values.
        moment += (window.count - 1 - line) * (end - start);
    });
    // The middle three fifths of the range take the whole scale.
    const int64_t low = window.count * black / 5;
    // With 10 lines and 5 black pixels the scale runs from 10 to 40, and a moment of 25 lands in
    // the middle. Without black both limits would be 0; the maximum keeps the divisor at 1, and
    // the result is 0.
    const int64_t high = std::max(window.count * black - low, low + 1);
    return ToScale(moment - low, high - low);
}

int MeasureConcavity(const CScanWindow& window, ProfileEnd end)
{
    return ToScale(GetPeakHeight(CProfile(window, end).depth), window.Length());
}

int MeasureConvexity(const CScanWindow& window, ProfileEnd end)
{
    CProfile profile(window, end);
    // Negated depths turn a bulge towards the chosen end into a peak. The negative values do no
    // harm, as the peak height is a difference.
    for (int& depth : profile.depth)
        depth = -depth;
    return ToScale(GetPeakHeight(profile.depth), window.Length());
}

int MeasureSlope(const CScanWindow& window, ProfileEnd end)
{
    const CProfile profile(window, end);
    const int64_t n = window.count;
    int64_t moment = 0;
    // The weights are symmetric around the middle line, so a level profile adds up to 0 and ends
    // at half the scale.
    for (int i = 0; i < n; ++i)
        moment += profile.depth[i] * (2 * i + 1 - n);
    // Depths from the far end grow in the opposite direction, so the sign is turned to give the
    // same lean the same value from either end.
    if (end == ProfileEnd::Far)
        moment = -moment;
    // The moment of a profile that deepens by one pixel per line. For three lines with depths 0,
    // 1, 2 it is 2 * 2 = 4, which equals (9 - 1) * 3 / 6 and reaches the top of the scale.
    const int64_t unitSlope = (n * n - 1) * n / 6;
    return static_cast<int>(
        std::clamp<int64_t>((moment + unitSlope) * MaxFeatureValue / 2 / unitSlope, 0, MaxFeatureValue));
}

int MeasureMaxStep(const CScanWindow& window, ProfileEnd end)
{
    const CProfile profile(window, end);
    int step = 0;
    for (int i = 1; i < window.count; ++i)
        step = std::max(step, std::abs(profile.depth[i] - profile.depth[i - 1]));
    return ToScale(step + window.Length(), 2 * window.Length());
}

int MeasureBreaks(const CScanWindow& window, ProfileEnd end)
{
    const CProfile profile(window, end);
    int sum = 0;
    // The step counts only where the outermost runs of two neighbouring lines do not overlap: a
    // run from 2 to 5 followed by one from 8 to 10 adds 6. Next to a blank line the depth jumps to
    // the window length, while two blank lines add nothing.
    for (int i = 1; i < window.count; ++i)
        if (profile.runEnd[i] <= profile.depth[i - 1] || profile.runEnd[i - 1] <= profile.depth[i])
            sum += std::abs(profile.depth[i] - profile.depth[i - 1]);
    return ToScale(sum, window.Length());
}

std::optional<int> MeasureSkew(const CRLEImage& image, const CRect& window)
{
    int64_t black = 0;
    int64_t sumX = 0;
    int64_t sumY = 0;
    int64_t sumXY = 0;
    ForEachRun(CScanWindow::OfRows(image, window), [&](int line, int start, int end) {
        const int64_t y = window.Height() - line;
        // The sum of the column numbers in the run: from 3 to 6 it is 3 + 4 + 5 = 8 * 3 / 2 = 12.
        // The product is always even, so the division is exact.
        const int64_t columns = int64_t{ start + end - 1 } * (end - start) / 2;
        black += end - start;
        sumX += columns;
        sumY += y * (end - start);
        sumXY += y * columns;
    });
    if (black == 0 || black > INT_MAX / (window.right * window.bottom))
        return std::nullopt;
    // Both branches take eight times the size of the covariance of column and height, relative to
    // the window area. This one divides only at the end; the other works with rounded means when
    // the product would pass INT_MAX. The direction of the lean is lost in the absolute value.
    if (sumXY <= INT_MAX / black)
        return ToScale(8 * std::abs(sumXY * black - sumX * sumY), window.Area() * black * black);
    const int64_t meanX = Vsk::CeilDivide(sumX, black);
    return ToScale(8 * std::abs(sumXY / black - meanX * sumY / black), window.Area());
}

int MeasureBay(CRLEImage image, WindowSide side)
{
    TurnToTop(image, side);
    std::vector<CBayRun> runs;
    int depth = 0;
    for (const CRLERow& row : image.Rows()) {
        runs = FollowBay(runs, row, image.Width());
        // Once no run is connected to the first row, nothing further down can be.
        if (runs.empty())
            break;
        // The next row number is used so that the current row counts in the depth.
        for (const CBayRun& run : runs)
            depth = std::max(depth, run.DepthAt(row.y + 1));
    }
    return ToScale(depth, image.Height());
}

int MeasureHoles(const CRLEImage& image, const CRect& window)
{
    constexpr int MaxSide = 40;
    const COuterSides outer{ window.left == 0, window.right == image.Width(),
                             window.top == 0 || window.bottom == image.Height() };
    CRLEImage black = image.Crop(window);
    // A window of 100 by 60 is halved twice, to 25 by 15, which bounds the work of the rounds
    // below.
    while (black && std::max(black.Width(), black.Height()) > MaxSide)
        black = black.Halve();
    if (!black)
        return 0;

    const int64_t area = black.Rect().Area();
    std::vector<CRect> holes;
    int white = 0;
    // Each round thickens the black by a pixel, so loops with a small opening close in a later
    // round and their white is counted then. The shorter side limits the number of rounds.
    for (int growth = std::min(black.Width(), black.Height()); growth > 0 && black.GetRunCount() > 0; --growth) {
        const CConnectedAreas gaps = ExtractConnectedAreas(black.Invert());
        if (gaps.areas.empty())
            break;
        for (const CConnectedArea& gap : gaps.areas) {
            const auto isAround = [&](const CRect& hole) { return hole.Contains(gap.rect); };
            // In later rounds a hole that was already counted shows up again, only smaller; its
            // rectangle lies within the recorded one, so it is not added twice.
            if (outer.Enclose(gap.rect, black.Rect()) && std::ranges::none_of(holes, isAround)) {
                white += gap.pixels;
                holes.push_back(gap.rect);
            }
        }
        black.DilateRight(1);
        black = black.DilateVertically(1);
    }
    // Holes that fill a third of the area already reach the top of the scale.
    return ToScale(3 * white, area);
}

} // namespace Kestrel

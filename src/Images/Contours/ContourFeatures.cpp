/*
 * Reduces a character cell to small numbers by which its shape can be compared. Profiles of the
 * columns and then of the rows are smoothed and summed over three bands each, after which the
 * contours are gathered into four quadrants. One writer appends the results, so the order of the
 * calls alone decides which feature a number becomes, and stored patterns depend on that order.
 */
#include "Images/Contours/ContourFeatures.h"

#include "Images/Cell/MetricImage.h"
#include "Images/Contours/ContourImage.h"
#include "Images/Statistics/Median.h"

#include <algorithm>
#include <span>
#include <vector>

namespace Kestrel {

namespace {

constexpr int MaxFeature = 30;
constexpr int MaxCountedRuns = 6;
// Neither a half nor a band is narrower than this, unless the whole cell is.
constexpr int MinZoneSize = 4;

// A chord joins the pixels two places before and two places after. Neighbouring contour pixels
// differ by at most 1 in x and in y, so both parts of the chord lie in -4..4 and fit the table.
constexpr int ChordSpan = 4;
constexpr int DirectionCount = 16;
constexpr int NoDirection = -1;
// By dx + 4 and dy + 4 of a chord. 1 points along +x, 5 along +y, 9 along -x and 13 along -y.
constexpr int8_t ChordDirections[2 * ChordSpan + 1][2 * ChordSpan + 1] = {
    { 11, 11, 10, 10, 9, 8, 8, 7, 7 },           //
    { 11, 11, 11, 10, 9, 8, 7, 7, 7 },           //
    { 12, 11, 11, 10, 9, 8, 7, 7, 6 },           //
    { 12, 12, 12, 11, 9, 7, 6, 6, 6 },           //
    { 13, 13, 13, 13, NoDirection, 5, 5, 5, 5 }, //
    { 14, 14, 14, 15, 1, 3, 4, 4, 4 },           //
    { 14, 15, 15, 0, 1, 2, 3, 3, 4 },            //
    { 15, 15, 15, 0, 1, 2, 3, 3, 3 },            //
    { 15, 15, 0, 0, 1, 2, 2, 3, 3 },
};

struct CZone {
    int begin = 0;
    int end = 0;

    int GetSize() const { return end - begin; }
    bool Has(int coordinate) const { return begin <= coordinate && coordinate < end; }
};

class CFeatureWriter {
public:
    // Appends how much of the whole the part is.
    void Add(int64_t part, int64_t whole)
    {
        // Rounds down and caps at 30: 7 of 20 gives 210 / 20 = 10. A whole of 0 is taken as 1. The
        // part must not be negative, as only the top is capped.
        const int64_t share = MaxFeature * part / std::max<int64_t>(1, whole);
        features_[count_++] = static_cast<uint8_t>(std::min<int64_t>(MaxFeature, share));
    }
    const CContourFeatures& GetFeatures() const { return features_; }

private:
    CContourFeatures features_{};
    // The bands add 18 values and the quadrants 56, which fills the array exactly; Add does not
    // check for more.
    size_t count_ = 0;
};

// One row or column of the cell.
struct CProfileEntry {
    int leadingMargin;
    int trailingMargin;
    int runs;
};

using CProfile = std::vector<CProfileEntry>;

// Margins are measured from and limited to the cell's width in both directions; the trained patterns rely on that.
CProfile MakeRowProfile(const CRLEImage& image)
{
    const int width = image.Width();
    CProfile profile(image.Height(), { width, width, 0 });
    for (const CRLERow& row : image.Rows())
        if (!row.empty())
            profile[row.y] = { row.front().start, width - row.back().end, static_cast<int>(row.size()) };
    return profile;
}

// The horizontal steps are the two ends of the vertical runs, so the image need not be transposed.
CProfile MakeColumnProfile(const CContourImage& contours, CImagePoint origin, int width)
{
    CProfile profile(width, { width, width, 0 });
    for (const CContour& contour : contours.GetContours()) {
        contour.ForEachStep([&](CImagePoint corner, Step step, int) {
            const auto [x, y] = corner - origin;
            // A Right step is the top edge of a run. A Left step is the bottom edge and begins at
            // its right corner, hence column x - 1. In a cell 10 wide, a run with edges at 3 and 8
            // gives margins 3 and 2.
            if (step == Step::Right) {
                profile[x].leadingMargin = std::min(profile[x].leadingMargin, y);
                ++profile[x].runs;
            } else if (step == Step::Left) {
                profile[x - 1].trailingMargin = std::min(profile[x - 1].trailingMargin, width - y);
            }
        });
    }
    return profile;
}

void SmoothByMedian(CProfile& profile)
{
    // Holds the unsmoothed neighbour, so one median does not feed the next. The first and last
    // entries stay unchanged, and the profile must not be empty.
    CProfileEntry previous = profile.front();
    for (size_t index = 1; index + 1 < profile.size(); ++index) {
        const CProfileEntry current = profile[index];
        const CProfileEntry& next = profile[index + 1];
        profile[index] = { Median(previous.leadingMargin, current.leadingMargin, next.leadingMargin),
                           Median(previous.trailingMargin, current.trailingMargin, next.trailingMargin),
                           Median(previous.runs, current.runs, next.runs) };
        previous = current;
    }
}

std::array<CZone, 3> SplitIntoBands(int size, int outerBandEighths)
{
    const int trim = size >= 6 ? 1 : 0;
    const CZone whole{ trim, size - trim };
    const int length = whole.GetSize();
    if (length <= MinZoneSize)
        return { whole, whole, whole };
    // Outer bands shorter than 4 are widened and then overlap the middle one. Size 10 with two
    // eighths gives outer = 2 and bands 1..5, 3..7 and 5..9, ends excluded; size 18 with three
    // eighths gives 1..7, 7..11 and 11..17.
    const int outer = length * outerBandEighths / 8;
    return { CZone{ whole.begin, whole.begin + std::max(outer, MinZoneSize) },
             CZone{ whole.begin + std::min(outer, length / 2 - MinZoneSize / 2),
                    whole.begin + std::max(length - outer, length / 2 + MinZoneSize / 2) },
             CZone{ whole.end - std::max(outer, MinZoneSize), whole.end } };
}

// `depth` is the length of the rows or columns that the profile describes.
void WriteBands(CProfile profile, int depth, int outerBandEighths, CFeatureWriter& writer)
{
    SmoothByMedian(profile);
    const int size = static_cast<int>(profile.size());
    // A very narrow cell is measured as if it stood in the middle of a wider frame.
    const int64_t frame = std::max(depth, size / 3);
    for (const CZone band : SplitIntoBands(size, outerBandEighths)) {
        const int length = band.GetSize();
        // Starting at -length takes one off each margin, to match the frame - 1 in the divisor.
        CProfileEntry sum{ -length, -length, 0 };
        for (const CProfileEntry& entry : std::span(profile).subspan(band.begin, length)) {
            sum.leadingMargin += entry.leadingMargin;
            sum.trailingMargin += entry.trailingMargin;
            sum.runs += std::min(entry.runs, MaxCountedRuns);
        }
        // For the rows of a cell 4 wide and 30 high the frame is 10, which adds 3 to each margin.
        const int64_t padding = (frame - depth) * length / 2;
        writer.Add(std::max(sum.leadingMargin, 0) + padding, (frame - 1) * length);
        writer.Add(std::max(sum.trailingMargin, 0) + padding, (frame - 1) * length);
        writer.Add(sum.runs, MaxCountedRuns * length);
    }
}

std::array<CZone, 2> SplitIntoHalves(int begin, int size)
{
    // Sizes 5 to 7 give overlapping halves: 5 becomes 0..4 and 1..5. Odd sizes from 9 up leave the
    // middle line out of both: 9 becomes 0..4 and 5..9.
    const int half = size > MinZoneSize ? std::max(MinZoneSize, size / 2) : size;
    return { CZone{ begin, begin + half }, CZone{ begin + size - half, begin + size } };
}

struct CQuadrant {
    CZone columns;
    CZone rows;
    int64_t ink = 0;
    // Of 2y + 1 and of x over the black pixels, both counted from the quadrant's corner.
    int64_t doubledRowSum = 0;
    int64_t columnSum = 0;
    int contourPixels = 0;
    int horizontalEdges = 0;
    int verticalEdges = 0;
    std::array<int, DirectionCount> directions{};

    void AddHorizontalEdge(int column, int y, int sign);
};

// A vertical run adds what lies above its bottom edge (sign +1) less what lies above its top edge (sign -1).
void CQuadrant::AddHorizontalEdge(int column, int y, int sign)
{
    // Clamping makes the parts of a run outside the quadrant cancel out. The sum of 2y + 1 over
    // the first n rows is n * n, so a run with edges at 3 and 6 adds 36 - 9 = 27, which is 7 + 9 +
    // 11.
    const int64_t rowsAbove = std::clamp(y, rows.begin, rows.end) - rows.begin;
    ink += sign * rowsAbove;
    doubledRowSum += sign * rowsAbove * rowsAbove;
    columnSum += sign * rowsAbove * (column - columns.begin);
    horizontalEdges += rows.Has(y) ? 1 : 0;
}

// Add every contour before calling Write: the ink sums balance only when both edges of each run
// are in, and the shares need the final number of contour pixels.
class CQuadrants {
public:
    CQuadrants(CImagePoint origin, int width, int height);

    void Add(const CContour& contour);
    void Write(int xHeight, CFeatureWriter& writer) const;

private:
    std::array<CQuadrant, 4> quadrants_;
    int64_t cellArea_;
    int64_t contourPixels_ = 0;

    void AddPixels(std::span<const CImagePoint> pixels);
    void AddStep(CImagePoint corner, Step step);
};

CQuadrants::CQuadrants(CImagePoint origin, int width, int height) : cellArea_(int64_t{ width } * height)
{
    size_t index = 0;
    for (const CZone columns : SplitIntoHalves(origin.x, width))
        for (const CZone rows : SplitIntoHalves(origin.y, height))
            quadrants_[index++] = { .columns = columns, .rows = rows };
}

void CQuadrants::Add(const CContour& contour)
{
    AddPixels(contour.GetPixels());
    contour.ForEachStep([this](CImagePoint corner, Step step, int) { AddStep(corner, step); });
}

void CQuadrants::AddPixels(std::span<const CImagePoint> pixels)
{
    const int count = static_cast<int>(pixels.size());
    const auto at = [&](int index) {
        return pixels[index < 0 ? index + count : index >= count ? index - count : index];
    };
    contourPixels_ += count;
    for (int index = 0; index < count; ++index) {
        int direction = NoDirection;
        // In a contour of four pixels, two places before and two places after are the same pixel,
        // so there is no chord to measure.
        if (count > ChordSpan) {
            const CImageVector chord = at(index + ChordSpan / 2) - at(index - ChordSpan / 2);
            direction = ChordDirections[chord.x + ChordSpan][chord.y + ChordSpan];
        }
        for (CQuadrant& quadrant : quadrants_) {
            if (quadrant.columns.Has(pixels[index].x) && quadrant.rows.Has(pixels[index].y)) {
                ++quadrant.contourPixels;
                // At the tip of a stroke one pixel wide the chord has zero length and no
                // direction, though the pixel itself still counts.
                if (direction != NoDirection)
                    ++quadrant.directions[direction];
            }
        }
    }
}

void CQuadrants::AddStep(CImagePoint corner, Step step)
{
    const int column = step == Step::Left ? corner.x - 1 : corner.x;
    for (CQuadrant& quadrant : quadrants_) {
        if (!quadrant.columns.Has(column))
            continue;
        // Horizontal edges are passed on whatever their row, because an edge below the quadrant
        // can still end a run that has ink in it. An Up step begins at the bottom of its row,
        // hence y - 1.
        if (step == Step::Left || step == Step::Right)
            quadrant.AddHorizontalEdge(column, corner.y, step == Step::Left ? 1 : -1);
        else if (quadrant.rows.Has(step == Step::Up ? corner.y - 1 : corner.y))
            ++quadrant.verticalEdges;
    }
}

void CQuadrants::Write(int xHeight, CFeatureWriter& writer) const
{
    for (const CQuadrant& quadrant : quadrants_) {
        const int width = quadrant.columns.GetSize();
        const int height = quadrant.rows.GetSize();
        // Scales an amount for the whole cell to the quadrant's part of the area, which must not
        // be 0. In a 16 by 16 cell with 8 by 8 quadrants, half the area becomes 128 * 64 / 256 =
        // 32, so 16 black pixels give 15.
        const auto shareOf = [&](int64_t perCell) { return perCell * width * height / cellArea_; };
        writer.Add(quadrant.ink, shareOf(cellArea_ / 2));
        writer.Add(quadrant.contourPixels, shareOf(2 * contourPixels_));
        writer.Add(quadrant.horizontalEdges, MaxCountedRuns * width);
        writer.Add(quadrant.verticalEdges, MaxCountedRuns * height);
        writer.Add(quadrant.doubledRowSum, 2 * quadrant.ink * height);
        writer.Add(quadrant.columnSum, quadrant.ink * width);
        const auto& directions = quadrant.directions;
        for (int first = 0; first < DirectionCount; first += 2) {
            // Each group shares its ends with its neighbours, and the last one wraps around to
            // take 14, 15 and 0.
            const int count = directions[first] + directions[first + 1] + directions[(first + 2) % DirectionCount];
            writer.Add(count, shareOf(3 * xHeight));
        }
    }
}

} // namespace

CContourFeatures CalculateContourFeatures(const CMetricImage& cell, const CContourImage& contours)
{
    const CRLEImage& image = cell.image;
    const CImagePoint origin(cell.rect.left, cell.rect.top);
    CFeatureWriter writer;
    // The outer bands take three eighths of the columns but only a quarter of the rows.
    WriteBands(MakeColumnProfile(contours, origin, image.Width()), image.Height(), 3, writer);
    WriteBands(MakeRowProfile(image), image.Width(), 2, writer);

    CQuadrants quadrants(origin, image.Width(), image.Height());
    for (const CContour& contour : contours.GetContours())
        quadrants.Add(contour);
    quadrants.Write(cell.xHeight, writer);
    return writer.GetFeatures();
}

CContourFeatures CalculateContourFeatures(const CMetricImage& cell)
{
    return CalculateContourFeatures(cell, CContourImage(cell.image, cell.rect.left, cell.rect.top));
}

} // namespace Kestrel

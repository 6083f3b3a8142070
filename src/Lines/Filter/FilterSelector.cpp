#include "Lines/Filter/FilterSelector.h"

#include "Images/Areas/ConnectedAreas.h"

#include <algorithm>
#include <array>
#include <climits>
#include <optional>
#include <set>

namespace Kestrel {

namespace {

// All are percentages.
enum Measure {
    StrokeWidth, // of half the x-height
    UsualStroke, // the most common run among the shorter half, of the median run
    FlatAreas,   // of the areas: blots and letters that run together
    Specks,      // of the areas
    SmallShapes, // how many of the possible sizes of small round areas occur
    Pinholes,    // of the holes
    Holes,       // of the areas
    MeasureCount,
};
using CMeasures = std::array<int, MeasureCount>;

struct CBounds {
    std::optional<int> low;
    std::optional<int> high;

    // 0 for a typical value, 100 for one on a bound.
    int GetMisfit(int value) const;
};

constexpr CBounds Any{};
constexpr CBounds AtLeast(int low)
{
    return { low, std::nullopt };
}
constexpr CBounds AtMost(int high)
{
    return { std::nullopt, high };
}

struct CPrintProfile {
    std::optional<FilterOperation> remedy;
    CBounds bounds[MeasureCount];
};

using enum FilterOperation;

// clang-format off
constexpr CPrintProfile PrintProfiles[] = {
    //              StrokeWidth  UsualStroke  FlatAreas    Specks       SmallShapes  Pinholes     Holes
    { std::nullopt, { { 30, 50 },  AtLeast(70), AtMost(10),  AtMost(10),  AtMost(10),  AtMost(10),  AtMost(60) } },
    { Opening,      { { 30, 50 },  Any,         AtMost(10),  AtLeast(70), AtMost(70),  AtMost(10),  AtMost(30) } },
    { Closing,      { AtMost(50),  AtLeast(55), AtMost(15),  AtMost(15),  AtMost(15),  AtLeast(80), AtLeast(80) } },
    { Opening,      { { 30, 50 },  { 10, 25 },  { 5, 25 },   { 5, 25 },   AtMost(20),  { 35, 60 },  AtLeast(40) } },
    { Erosion,      { AtLeast(60), AtLeast(80), AtLeast(65), AtMost(10),  AtMost(20),  Any,         Any } },
    { Erosion,      { AtLeast(60), AtLeast(80), { 25, 40 },  AtMost(10),  AtMost(20),  { 50, 70 },  AtLeast(80) } },
    { Dilation,     { { 15, 35 },  Any,         AtMost(10),  { 30, 50 },  { 60, 80 },  Any,         Any } },
};
// clang-format on

constexpr int MisfitOnBound = 100;
constexpr int MisfitLimit = 300;
// A share is not taken of fewer areas or holes than this.
constexpr int MinSample = 15;

int CBounds::GetMisfit(int value) const
{
    if (low && high)
        return std::abs((*low + *high) / 2 - value) * 2 * MisfitOnBound / (*high - *low);
    if (low)
        return std::max(0, (*low + 100) / 2 - value) * 2 * MisfitOnBound / (100 - *low);
    return high ? std::max(0, value - *high / 2) * 2 * MisfitOnBound / *high : 0;
}

// The print at a scale at which its x-height is between about 15 and 60 pixels.
struct CPrintSample {
    CRLEImage image;
    int xHeight;
    int exponent = 0;

    CPrintSample(const CRLEImage& source, int sourceXHeight) : xHeight(sourceXHeight)
    {
        VSK_ASSERT(xHeight > 0);
        if (xHeight < 15) {
            xHeight *= 2;
            exponent = 1;
        }
        for (; xHeight >= 60; xHeight /= 2)
            --exponent;
        image = source.ScaleByPowerOfTwo(exponent);
    }

    bool IsBlank() const { return image.IsNull() || image.GetRunCount() == 0; }
    int ToSourceScale(int length) const { return exponent > 0 ? length >> exponent : length << -exponent; }
};

struct CRunLengths {
    int median = 0;
    // Of those up to the median.
    int mostCommon = 0;
};

CRunLengths MeasureRuns(const CRLEImage& image)
{
    std::vector<int> counts(image.Width() + 1);
    int longer = 0;
    for (const CRLERow& row : image.Rows()) {
        longer += static_cast<int>(row.size());
        for (const CRLERun run : row)
            ++counts[run.Length()];
    }
    CRunLengths lengths;
    for (int shorter = 0; shorter < longer;) {
        const int count = counts[++lengths.median];
        shorter += count;
        longer -= count;
        if (count >= counts[lengths.mostCommon])
            lengths.mostCommon = lengths.median;
    }
    return lengths;
}

int MeasureSmallShapes(std::span<const CConnectedArea> areas)
{
    std::int64_t widths = 0;
    std::int64_t heights = 0;
    for (const CConnectedArea& area : areas) {
        widths += area.rect.Width();
        heights += area.rect.Height();
    }
    const std::int64_t meanWidth = widths / std::ssize(areas);
    const std::int64_t meanHeight = heights / std::ssize(areas);
    std::set<std::pair<int, int>> sizes;
    for (const CConnectedArea& area : areas) {
        const auto width = 100 * area.rect.Width() / meanWidth;
        const auto height = 100 * area.rect.Height() / meanHeight;
        if (std::max(width, height) < 75 && std::abs(width - height) < 15)
            sizes.emplace(area.rect.Width(), area.rect.Height());
    }
    // The part of all sizes up to the mean that the test above lets through.
    const std::int64_t possible = meanWidth * meanHeight * 2025 / 10000;
    return possible > 0 ? static_cast<int>(100 * std::ssize(sizes) / possible) : 0;
}

CMeasures MeasurePrint(const CPrintSample& print, CRunLengths runs)
{
    const int h = print.xHeight;
    const std::vector<CConnectedArea> areas = ExtractConnectedAreas(print.image).areas;
    std::vector<CConnectedArea> holes = ExtractConnectedAreas(print.image.Invert(), Connectivity::Four).areas;
    const CRect inner = print.image.Rect().Inflated(-1, -1);
    std::erase_if(
        holes, [&](const CConnectedArea& white) { return !inner.Contains(white.rect); });

    const auto isFlat = [h](const CConnectedArea& area) {
        return 4 * area.rect.Height() < 3 * area.rect.Width() && area.pixels > 3 * h && area.rect.Height() < 2 * h;
    };
    const auto isSpeck = [h](const CConnectedArea& area) { return area.pixels < h / 2; };
    const auto isPinhole = [](const CConnectedArea& hole) {
        return std::max(hole.rect.Width(), hole.rect.Height()) < 3;
    };
    const auto percent = [](std::int64_t part, std::int64_t whole) { return static_cast<int>(100 * part / whole); };

    CMeasures measures;
    measures[StrokeWidth] = percent(2 * runs.median, h);
    measures[UsualStroke] = percent(runs.mostCommon, runs.median);
    measures[FlatAreas] = percent(std::ranges::count_if(areas, isFlat), std::ssize(areas));
    measures[Specks] =
        percent(std::ranges::count_if(areas, isSpeck), std::max<std::int64_t>(std::ssize(areas), MinSample));
    measures[SmallShapes] = MeasureSmallShapes(areas);
    measures[Pinholes] =
        percent(std::ranges::count_if(holes, isPinhole), std::max<std::int64_t>(std::ssize(holes) + 1, MinSample));
    measures[Holes] = percent(std::ssize(holes) + 1, std::ssize(areas));
    return measures;
}

struct CProfileFit {
    const CPrintProfile* profile = nullptr;
    int misfit = MisfitLimit;
};

// The best profile of clean print, of print that lacks ink, and of print that has too much; the best of the three
// first.
std::array<CProfileFit, 3> FitProfiles(const CMeasures& measures)
{
    std::array<CProfileFit, 3> fits;
    for (const CPrintProfile& profile : PrintProfiles) {
        int misfit = 0;
        for (int measure = 0; measure < MeasureCount; ++measure)
            misfit = std::max(misfit, profile.bounds[measure].GetMisfit(measures[measure]));
        CProfileFit& best = fits[!profile.remedy ? 0 : profile.remedy == Closing || profile.remedy == Dilation ? 1 : 2];
        if (misfit < best.misfit)
            best = { &profile, misfit };
    }
    for (const int last : { 2, 1 }) {
        int worst = 0;
        for (int index = 1; index <= last; ++index)
            worst = fits[index].misfit >= fits[worst].misfit ? index : worst;
        std::swap(fits[worst], fits[last]);
    }
    return fits;
}

// 0 when the strokes are too thin or too thick for the filter to do any good.
int GetFilterSize(const CMorphologicalFilter& filter, int strokeWidth)
{
    switch (filter.operation) {
    case Erosion:
        return strokeWidth < 5 ? 0 : strokeWidth < 7 ? 1 : strokeWidth < 20 ? 2 : 3;
    case Opening:
        return strokeWidth <= 2 ? 0 : strokeWidth <= 20 ? 2 : 3;
    case Dilation:
        return strokeWidth > 25 ? 0 : strokeWidth > 2 || filter.element == FilterElement::Square ? 2 : 3;
    case Closing:
        return strokeWidth > 40 ? 0 : strokeWidth > 2 ? 2 : 3;
    }
    VSK_FAIL();
}

// Where no size suits the strokes, a sure choice becomes a doubtful one of the least size, and a doubtful one is given
// up.
CFilterChoice WithSize(CFilterChoice choice, int strokeWidth, FilterState whenGivenUp)
{
    choice.filter.size = GetFilterSize(choice.filter, strokeWidth);
    if (choice.filter.size > 0)
        return choice;
    choice.filter.size = 1;
    return choice.state == FilterState::First ? CFilterChoice{ FilterState::OnDoubt, choice.filter }
                                              : CFilterChoice{ whenGivenUp };
}

} // namespace

CFilterChoice ChooseFilter(const CRLEImage& image, int xHeight)
{
    const CPrintSample print(image, xHeight);
    if (print.IsBlank())
        return {};
    const CRunLengths runs = MeasureRuns(print.image);
    const auto [best, rival, last] = FitProfiles(MeasurePrint(print, runs));
    if (best.profile && !best.profile->remedy)
        return {};
    if (!best.profile || (rival.profile && rival.profile->remedy && 3 * best.misfit >= 2 * rival.misfit))
        return { FilterState::Undecided };

    const CFilterChoice choice{ best.misfit <= MisfitOnBound ? FilterState::First : FilterState::OnDoubt,
                                { *best.profile->remedy, FilterElement::Cross } };
    return WithSize(choice, print.ToSourceScale(runs.median), FilterState::Undecided);
}

CFilterChoice RefitFilterSize(CFilterChoice choice, const CRLEImage& image, int xHeight)
{
    VSK_ASSERT(choice.HasFilter());
    const CPrintSample print(image, xHeight);
    return print.IsBlank() ? CFilterChoice() : WithSize(choice, MeasureRuns(print.image).median, FilterState::NoFilter);
}

} // namespace Kestrel

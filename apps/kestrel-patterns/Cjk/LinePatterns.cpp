#include "Cjk/LinePatterns.h"

#include "Cjk/Cells/CjkCollectionCharRecognizer.h"
#include "Cjk/Unified/UnifiedPatterns.h"
#include "General/Percentiles.h"
#include "Graphemes/Cjk/CjkSets.h"
#include "Images/Cell/ImageRotations.h"
#include "Parallel.h"
#include "Patterns/Contour/ContourPatterns.h"
#include "Patterns/Omnifont/OmnifontPatterns.h"
#include "Patterns/Raster/RasterPatterns.h"
#include "Patterns/Stores/PatternsManager.h"

#include <climits>
#include <cmath>

namespace Kestrel {

namespace {

// In percent of the size of an ideograph.
struct CSpan {
    int low = INT_MAX;
    int high = INT_MIN;

    void Include(float share)
    {
        low = std::min(low, static_cast<int>(std::lround(100 * share)));
        high = std::max(high, static_cast<int>(std::lround(100 * share)));
    }
    bool Holds(const CSpan& other) const { return low <= other.low && other.high <= high; }
};

struct CExtents {
    CSpan height;
    CSpan width;
    // Above the foot of the ideographs.
    CSpan top;
    CSpan bottom;
    // The width in percent of the height.
    CSpan aspect{};

    bool Holds(const CExtents& other) const
    {
        return height.Holds(other.height) && width.Holds(other.width) && top.Holds(other.top)
               && bottom.Holds(other.bottom);
    }
};

constexpr CExtents SquareExtents{ { 82, 112 }, { 76, 112 }, { 88, 110 }, { -9, 13 } };
// The other groups need none: each of their members gets a pattern of its own.
constexpr std::pair<GeometryGroup, CExtents> GroupExtents[] = {
    { GeometryGroup::Hieroglyph, SquareExtents },
    { GeometryGroup::EuroSmallLetter, { { 40, 70 }, { 20, 90 }, { 48, 78 }, { 0, 18 } } },
    { GeometryGroup::EuroCapitalLetter, { { 60, 100 }, { 25, 110 }, { 68, 102 }, { -8, 18 } } },
};

CGeometryPattern ToPattern(const CExtents& extents)
{
    // Beyond its span by twice this many percent, a cell loses all its quality.
    constexpr std::uint8_t Tolerance = 12;
    // Print and scan add to a glyph or take from it.
    constexpr int Margin = 3;
    using enum GeometryFeature;
    CGeometryPattern pattern;
    for (const auto& [feature, span] : { std::pair(Height, extents.height),
                                         { Width, extents.width },
                                         { Top, extents.top },
                                         { Bottom, extents.bottom } })
        pattern.push_back({ feature, Tolerance,
                            static_cast<std::uint8_t>(ConvertToGeometryScale(span.low - Margin, feature)),
                            static_cast<std::uint8_t>(ConvertToGeometryScale(span.high + Margin, feature)) });
    // A dot is no larger than a hyphen is long, and only its shape is surely another.
    if (const CSpan& aspect = extents.aspect; aspect.low <= aspect.high)
        pattern.push_back({ Aspect, Tolerance,
                            static_cast<std::uint8_t>(ConvertToGeometryScale(4 * aspect.low / 5, Aspect)),
                            static_cast<std::uint8_t>(ConvertToGeometryScale(5 * aspect.high / 4, Aspect)) });
    return pattern;
}

CGeometryPatterns LearnGeometry(const CCjkSampleSource& source, const std::string& name)
{
    CGeometryPatterns geometry(name);
    for (const auto& [group, extents] : GroupExtents)
        geometry.SetGroupPattern(group, ToPattern(extents));
    for (size_t index = 0; index < source.Graphemes().size(); ++index) {
        CExtents extents;
        for (const COutlineBox& box : source.MeasureGlyphs(index)) {
            extents.height.Include(box.Height());
            extents.width.Include(box.Width());
            extents.top.Include(box.top);
            extents.bottom.Include(box.bottom);
            extents.aspect.Include(box.Width() / std::max(box.Height(), 0.01F));
        }
        const GridId grid = source.Graphemes()[index].grid;
        if (std::ranges::count(GeometryGroups::GetGroups(grid), GeometryGroup::Hieroglyph) == 0
            || !SquareExtents.Holds(extents))
            geometry.SetGraphemePattern(grid, ToPattern(extents));
    }
    return geometry;
}

// The store's own curve is fitted to its distances already, and its normalized weights are those of true samples.
template <class Store>
CEuropeanScale FitScale(CPatternsManager& files)
{
    const auto& data = files.Share<Store>("Normal")->Data();
    const auto& tables = data.normalizedWeights.Tables();
    std::vector<int> distances;
    for (const GridId grid : tables.Keys())
        distances.insert(distances.end(), tables[grid].thresholds.begin(), tables[grid].thresholds.end());
    return { data.confidence,
             FitPercentiles(std::move(distances), { { 0, 55 }, { 50, 54 }, { 100, 45 }, { 150, 20 }, { 255, 0 } }) };
}

// What each common character is taken for when it stands turned.
CRotatedNeighbours LearnRotatedNeighbours(const CCjkSampleSource& source, const CCjkCollectionPatterns& collection)
{
    constexpr int MaxPercent = 110;
    // No more are ever tried.
    constexpr size_t ListLength = 10;
    constexpr Rotation Turns[] = { Rotation::Clockwise, Rotation::HalfTurn, Rotation::CounterClockwise };
    const std::vector<CSampleGrapheme>& graphemes = source.Graphemes();
    std::array bases{ CPatternsNeighbours(""), CPatternsNeighbours(""), CPatternsNeighbours("") };
    for (size_t turn = 0; turn < bases.size(); ++turn) {
        std::vector<CRecResult> readings(graphemes.size());
        ParallelFor(graphemes.size(), 16, [&](size_t index) {
            if (graphemes[index].frequency > 1.5F)
                CCjkCollectionCharRecognizer(*RotateRecognizerImage(source.MakeCell(index, 0).image, Turns[turn]),
                                             collection, readings[index])
                    .Recognize();
        });
        std::map<GridId, std::vector<CNeighbour>> lists;
        for (size_t index = 0; index < graphemes.size(); ++index)
            for (const CRecVariant& variant : readings[index])
                if (variant.percent <= MaxPercent)
                    lists[variant.grid].emplace_back(graphemes[index].grid, variant.percent);
        for (auto& [grid, list] : lists) {
            std::ranges::sort(list);
            list.erase(list.begin() + std::min(list.size(), ListLength), list.end());
            bases[turn].AddEntry(CPatId(grid), list);
        }
    }
    CRotatedNeighbours neighbours(collection.Name());
    neighbours.Set(std::move(bases), source.ListGraphemes());
    return neighbours;
}

} // namespace

void BuildLinePatterns(const CCjkSampleSource& source, const std::string& name, const std::string& folder)
{
    CPatternsManager files(folder);
    const auto collection = files.Share<CCjkCollectionPatterns>(name);
    collection->SetGeometry(LearnGeometry(source, name));
    files.Save(*collection);

    // Steeper than the default, since these patterns give even a wrong reading a high quality.
    const CConfidenceCurve cjkQuality{ { 0, 55 }, { 5, 52 }, { 10, 41 }, { 15, 28 }, { 25, 16 }, { 55, 0 } };
    CEuropeanAndCjkUnifiedPatterns unified(name);
    unified.SetData({ FitScale<COmnifontPatterns>(files), FitScale<CRasterPatterns>(files),
                      FitScale<CContourPatterns>(files), cjkQuality });
    unified.SetRotatedNeighbours(LearnRotatedNeighbours(source, *collection));
    files.Save(unified);
}

} // namespace Kestrel

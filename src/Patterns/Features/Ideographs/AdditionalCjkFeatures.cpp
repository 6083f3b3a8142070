/*
 * Computes the additional features of an ideograph from eleven overlapping zones with soft
 * borders, in the upright and the transposed image, and then from waves in two convolution images.
 * SumRow weighs the pixels of a row by column, and MeasureZones adds the rows of each zone by
 * their own weights. CZone turns the sums into values from 0 to 30, relative to area and stroke
 * width. The order in which values are appended is that of the feature catalogue.
 */
#include "Images/Cell/GreyBorder.h"
#include "Images/Cell/ImageInspectors.h"
#include "Patterns/Features/CharacterFeatures.h"
#include "Patterns/Features/Ideographs/CjkFeatures.h"
#include "Patterns/Features/Ideographs/Convolution.h"
#include "Patterns/Features/Ideographs/FourierFeatures.h"
#include "Patterns/Features/Ideographs/StrokeRunWeights.h"

#include <algorithm>

namespace Kestrel {
namespace {

constexpr int MaxSide = 127;

constexpr struct {
    GreyBorderPart columns;
    GreyBorderPart rows;
} Zones[] = {
    { WholeSpan, WholeSpan },  { WholeSpan, FirstHalf }, { WholeSpan, LastHalf },  { FirstHalf, FirstHalf },
    { LastHalf, FirstHalf },   { FirstHalf, LastHalf },  { LastHalf, LastHalf },   { FirstHalf, MiddleHalf },
    { MiddleHalf, FirstHalf }, { MiddleHalf, LastHalf }, { LastHalf, MiddleHalf },
};

// Every pixel counts with its weight; in the moment and the white, also with the length of its run.
struct CRowSums {
    int ink = 0;
    int moment = 0;
    int edges = 0;
    int white = 0;
};

// If First() is 0, Reach() is 10 and each pixel weighs 1, a run from 2 to 5 gives ink 3, moment 3
// * 3 = 9, edges 2 and white 2 * 2 + 5 * 5 = 29.
CRowSums SumRow(const CRLERow& row, const CGreyBorderProfile& columns)
{
    const auto weighByLength = [&](int start, int end) {
        // The last gap may end at Reach(), beyond End(). Its whole length counts, but only the
        // pixels before End() are weighed.
        return (end - start) * columns.Weigh(start, std::min(end, columns.End()));
    };
    CRowSums sums;
    int gapStart = columns.First();
    for (const CRLERun run : row) {
        const int start = std::max<int>(run.start, columns.First());
        const int end = std::min<int>(run.end, columns.End());
        if (start >= end)
            continue;
        sums.ink += columns.Weigh(start, end);
        sums.moment += weighByLength(start, end);
        // The run's own ends are weighed, not the clipped ones: a cut at the border of the zone is
        // no edge.
        sums.edges += columns.Weigh(run.start) + columns.Weigh(run.end - 1);
        sums.white += weighByLength(gapStart, start);
        gapStart = end;
    }
    // gapStart has moved only if the zone has ink in this row. A row without ink adds no white.
    if (gapStart > columns.First())
        sums.white += weighByLength(gapStart, columns.Reach());
    return sums;
}

uint8_t ToFeature(int64_t dividend, int64_t divisor)
{
    return static_cast<uint8_t>(
        std::min<int64_t>(Vsk::RoundDivide(dividend, std::max<int64_t>(divisor, 1)), MaxFeatureValue));
}

struct CZone {
    int64_t ink = 0;
    int64_t moment = 0;
    int64_t edges = 0;
    int64_t white = 0;
    // The weight of all its pixels.
    int64_t area = 1;
    int width = 1;

    // The share of ink is divided by the stroke width relative to the size, so that bold and light
    // print come closer together.
    uint8_t GetInk(int size, int strokeWidth) const { return ToFeature(960 * size * ink, 14 * strokeWidth * area); }
    uint8_t GetMoment(int size, int strokeWidth) const
    {
        // The moment holds a run length on top of the weight, hence the extra division by the
        // width.
        return ToFeature(1920 * size * moment, 21 * strokeWidth * area * width);
    }
    // Edges are counted per row, not per pixel. Should area / width round down to 0, ToFeature
    // divides by 1.
    uint8_t GetEdges() const { return ToFeature(edges, area / width); }
    uint8_t GetWhite() const;
};

uint8_t CZone::GetWhite() const
{
    constexpr int Gain = 150;
    constexpr int64_t Saturation = 240;
    const int64_t full = area * width;
    // A large area is divided by the gain first, instead of multiplying the white. The two ways
    // may round differently.
    const int64_t share = std::min(full < INT16_MAX ? Vsk::RoundDivide(Gain * white, full)
                                                    : Vsk::RoundDivide(white, Vsk::RoundDivide(full, Gain)),
                                   Saturation);
    // The curve is steep for little white and flat near saturation: a share of 80 gives 160 - 27 =
    // 133, hence 17, and 240 gives 30.
    return ToFeature(2 * share - Vsk::RoundDivide(share * share, Saturation), Saturation / MaxFeatureValue);
}

std::array<CZone, std::size(Zones)> MeasureZones(const CRLEImage& image)
{
    const CGreyBorderProfiles across = MakeGreyBorderProfiles(image.Width());
    const CGreyBorderProfiles down = MakeGreyBorderProfiles(image.Height());
    // Rows are summed once for each part of the columns, and zones that differ only in their rows
    // share these sums.
    std::vector<std::array<CRowSums, GreyBorderPartCount>> rowSums(image.Height());
    for (const CRLERow& row : image.Rows())
        for (size_t part = 0; part < across.size(); ++part)
            rowSums[row.y][part] = SumRow(row, across[part]);

    std::array<CZone, std::size(Zones)> zones;
    std::ranges::transform(Zones, zones.begin(), [&](const auto& place) {
        const CGreyBorderProfile& columns = across[place.columns];
        const CGreyBorderProfile& rows = down[place.rows];
        const CGreyBorderSpan span = GreyBorderSpans[place.columns];
        // The weight of a pixel is that of its column times that of its row, so the area is the
        // product of the two totals.
        CZone zone{ .area = columns.Total() * rows.Total(), .width = std::max(columns.Reach() - columns.First(), 1) };
        for (int y = rows.First(); y < rows.End(); ++y) {
            const int64_t weight = rows.Weigh(y);
            const CRowSums& sums = rowSums[y][place.columns];
            zone.ink += weight * sums.ink;
            zone.moment += weight * sums.moment;
            zone.edges += weight * sums.edges;
            zone.white += weight * sums.white;
        }
        // A narrow zone crosses fewer strokes.
        zone.edges *= std::max(span.GridSize / (span.to - span.from), 1);
        return zone;
    });
    return zones;
}

struct CAdditionalCjkFeatures : std::vector<uint8_t> {};

CAdditionalCjkFeatures CalculateAdditionalCjkFeatures(const CGraphemeImage& adjusted,
                                                      const CCjkConvolutionImagePair& images)
{
    const CRLEImage image = ShrinkToFit(adjusted.image, MaxSide);
    // If nothing was shrunk, the ready transposed image still fits; otherwise the smaller image
    // has to be transposed anew.
    const CRLEImage transposed = image.SharesRowsWith(adjusted.image) ? adjusted.transposedImage : image.Transpose();
    const int size = (image.Width() + image.Height()) / 2;
    // Stems are measured from the rows of the upright image alone, strokes from both directions.
    // All runs must be added before a stroke width is asked for.
    CStrokeRunWeights stems(image.Width());
    stems.AddRuns(image);
    CStrokeRunWeights strokes(size);
    strokes.AddRuns(image);
    strokes.AddRuns(transposed);

    CAdditionalCjkFeatures features;
    features.reserve(AdditionalCjkFeatureCount);
    for (const CZone& zone : MeasureZones(image))
        features.insert(features.end(),
                        { zone.GetInk(size, strokes.GetStrokeWidth()), zone.GetEdges(), zone.GetWhite() });
    for (const CZone& zone : MeasureZones(transposed))
        features.insert(features.end(),
                        { zone.GetEdges(), zone.GetMoment(image.Width(), stems.GetStrokeWidth()), zone.GetWhite() });
    CalculateShiftedFourierFeatures(images.image, features);
    CalculateShiftedFourierFeatures(images.transposed, features);
    return features;
}

} // namespace

// The span points into the vector that the cell keeps, so it must not outlive the cell.
std::span<const uint8_t> GetAdditionalCjkFeatures(const CRecognizerImage& cell)
{
    return cell.Cached<CAdditionalCjkFeatures>(
        [&] { return CalculateAdditionalCjkFeatures(GetCjkAdjustedImage(cell), GetCjkConvolutionImages(cell)); });
}

} // namespace Kestrel

/*
 * Turns each labelled cell of a source into the features, pixels and geometry that training reads,
 * and offers helpers for grouping samples and summing up distances. Measuring runs in parallel but
 * keeps the order of the source, on which GroupLetters depends.
 */
#include "Training/Sample.h"

#include "Images/Contours/CellContours.h"
#include "Parallel.h"
#include "Patterns/Features/CharacterFeatures.h"

namespace Kestrel {
namespace {

CSample Measure(const CLabelledCell& labelled)
{
    const CRecognizerImage cell(labelled.image);
    CSample sample{ labelled.grid, labelled.scripts, labelled.face };
    // The features fill only the front of the array; the rest stays zero as padding.
    std::ranges::copy(GetFeatures(cell), sample.omnifont.begin());
    std::ranges::copy(GetContourFeatures(cell), sample.contour.begin());
    // The pixels start out white, so only the black runs are painted, row after row.
    for (const CRLERow& row : cell.GetStretchedImage(TrainedRasterShape.GetStretchKey()).Rows())
        for (const CRLERun run : row)
            std::fill_n(&sample.pixels[row.y * RasterSide + run.start], run.Length(), 1);
    sample.cellGeometry = CCellGeometry(cell.GetMetricImage());
    sample.normalizedGeometry = CCellGeometry(cell.GetGraphemeImage());
    return sample;
}

} // namespace

std::vector<CSample> MeasureSamples(const CSampleSource& source)
{
    // Sized beforehand, so that each thread writes to its own element.
    std::vector<CSample> samples(source.GetCount());
    ParallelFor(samples.size(), 256, [&](size_t number) { samples[number] = Measure(source.MakeCell(number)); });
    return samples;
}

// Expects the samples of a grapheme side by side and non-characters at the end, for it stops at
// the first of these. The spans point into the caller's samples.
std::map<GridId, std::span<const CSample>> GroupLetters(std::span<const CSample> samples)
{
    std::map<GridId, std::span<const CSample>> groups;
    for (auto first = samples.begin(); first != samples.end() && first->grid != NoGrid;) {
        const auto end =
            std::find_if(first, samples.end(), [&](const CSample& next) { return next.grid != first->grid; });
        groups.emplace(first->grid, std::span(first, end));
        first = end;
    }
    return groups;
}

int GetQuantile(std::vector<int> values, float share)
{
    // Rounds down: a share of 0.5 of ten values picks index 4, the fifth smallest. There must be
    // at least one value.
    const auto place = values.begin() + static_cast<ptrdiff_t>(share * (values.size() - 1));
    std::nth_element(values.begin(), place, values.end());
    return *place;
}

} // namespace Kestrel

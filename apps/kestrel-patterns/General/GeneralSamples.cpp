#include "General/GeneralSamples.h"

#include "Graphemes/Cjk/DrawingManners.h"
#include "Images/Cell/RecognizerImage.h"
#include "Parallel.h"
#include "Training/Clustering.h"

#include <algorithm>
#include <array>

namespace Kestrel {
namespace {

std::vector<size_t> ListFirsts(std::span<const CSampleGrapheme> graphemes)
{
    std::vector<size_t> firsts{ 0 };
    for (const CSampleGrapheme& grapheme : graphemes)
        firsts.push_back(firsts.back() + grapheme.sampleCount);
    return firsts;
}

int FindCommonestManner(const CGeneralSamples& samples, std::span<const size_t> members)
{
    std::array<int, DrawingManners::Count> counts{};
    for (const size_t sample : members)
        ++counts[samples.GetManner(sample)];
    return static_cast<int>(std::ranges::max_element(counts) - counts.begin());
}

std::vector<CCluster> ClusterGrapheme(const CGeneralSamples& samples, size_t grapheme, int count)
{
    const GridId grid = samples.Graphemes()[grapheme].grid;
    std::vector<std::span<const uint8_t>> vectors;
    for (size_t sample = samples.First(grapheme); sample < samples.End(grapheme); ++sample)
        vectors.push_back(samples.Features()[sample]);
    CRandom random(grid);
    std::vector<CCluster> clusters;
    for (std::vector<size_t>& members : FindClusters(vectors, count, random)) {
        for (size_t& member : members)
            member += samples.First(grapheme);
        const CPatId id(grid, static_cast<int>(clusters.size()), FindCommonestManner(samples, members));
        clusters.push_back({ grapheme, id, std::move(members) });
    }
    return clusters;
}

} // namespace

CFeatureRows CFeatureRows::SelectColumns(std::span<const int> columns) const
{
    CFeatureRows selected(GetCount(), columns.size());
    ParallelFor(GetCount(), 1024, [&](size_t row) {
        std::ranges::transform(columns, selected[row].begin(),
                               [all = (*this)[row]](int column) { return all[column]; });
    });
    return selected;
}

CGeneralSamples::CGeneralSamples(std::vector<CSampleGrapheme> graphemes, const CCellMaker& makeCell,
                                 const CFeatureSelection& features, const CRasterShape& shape)
    : graphemes_(std::move(graphemes)),
      firsts_(ListFirsts(graphemes_)),
      shape_(shape),
      features_(firsts_.back(), features.count()),
      rasterRows_(firsts_.back() * shape.rows),
      manners_(firsts_.back())
{
    for (size_t number = 0; number < features.size(); ++number)
        if (features[number])
            catalogNumbers_.push_back(number);

    const CFeatureExtractor extractor(features);
    ParallelFor(graphemes_.size(), 1, [&](size_t grapheme) {
        for (size_t sample = First(grapheme); sample < End(grapheme); ++sample) {
            const CSampleCell made = makeCell(grapheme, static_cast<int>(sample - First(grapheme)));
            const CRecognizerImage cell(made.image);
            std::ranges::copy(extractor.Extract(cell), features_[sample].begin());
            for (const CRLERow& row : cell.GetStretchedImage(shape.GetStretchKey()).Rows())
                for (const CRLERun run : row)
                    rasterRows_[sample * shape.rows + row.y] |=
                        static_cast<uint32_t>((1ULL << run.end) - (1ULL << run.start));
            manners_[sample] = static_cast<uint8_t>(made.manner);
        }
    });
}

CFeatureSelection CGeneralSamples::ToSelection(std::span<const int> columns) const
{
    CFeatureSelection selection;
    for (const int column : columns)
        selection.set(catalogNumbers_[column]);
    return selection;
}

std::vector<int> CGeneralSamples::ToColumns(const CFeatureSelection& selection) const
{
    std::vector<int> columns;
    for (int column = 0; column < std::ssize(catalogNumbers_); ++column)
        if (selection[catalogNumbers_[column]])
            columns.push_back(column);
    return columns;
}

std::vector<size_t> CGeneralSamples::PickSamples(size_t grapheme, size_t count) const
{
    const size_t all = graphemes_[grapheme].sampleCount;
    std::vector<size_t> picked(std::min(count, all));
    for (size_t i = 0; i < picked.size(); ++i)
        picked[i] = First(grapheme) + i * all / picked.size();
    return picked;
}

std::vector<uint8_t> CGeneralSamples::GetPixels(size_t sample) const
{
    std::vector<uint8_t> pixels(shape_.rows * shape_.columns);
    for (int y = 0; y < shape_.rows; ++y)
        for (int x = 0; x < shape_.columns; ++x)
            pixels[y * shape_.columns + x] = rasterRows_[sample * shape_.rows + y] >> x & 1;
    return pixels;
}

std::vector<CCluster> FindClusters(const CGeneralSamples& samples,
                                   const std::function<int(const CSampleGrapheme&)>& countOf)
{
    std::vector<std::vector<CCluster>> byGrapheme(samples.Graphemes().size());
    ParallelFor(byGrapheme.size(), 16, [&](size_t grapheme) {
        byGrapheme[grapheme] = ClusterGrapheme(samples, grapheme, countOf(samples.Graphemes()[grapheme]));
    });
    std::vector<CCluster> clusters;
    for (std::vector<CCluster>& own : byGrapheme)
        std::ranges::move(own, std::back_inserter(clusters));
    return clusters;
}

} // namespace Kestrel

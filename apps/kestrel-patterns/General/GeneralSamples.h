// Sample cells as the classifiers of a general store see them, measured by the library's own code.
#pragma once

#include "Images/Cell/MetricImage.h"
#include "Patterns/Features/FeatureCatalog.h"
#include "Patterns/Raster/RasterPattern.h"

#include <functional>
#include <span>
#include <vector>

namespace Kestrel {

struct CSampleGrapheme {
    GridId grid = NoGrid;
    int sampleCount = 0;
    int patternCount = 1;
    // How much its mistakes matter.
    float frequency = 1;
    // A bit for each alphabet that has it. Graphemes need to be told apart only within an alphabet.
    unsigned alphabets = ~0U;
};

struct CSampleCell {
    CMetricImage image;
    int manner = 0;
};

// A byte for each of some features of some cells.
class CFeatureRows {
public:
    CFeatureRows(size_t rowCount, size_t width) : width_(width), values_(rowCount * width) {}

    size_t Width() const { return width_; }
    size_t GetCount() const { return values_.size() / width_; }
    std::span<const uint8_t> operator[](size_t row) const { return { &values_[row * width_], width_ }; }
    std::span<uint8_t> operator[](size_t row) { return { &values_[row * width_], width_ }; }
    CFeatureRows SelectColumns(std::span<const int> columns) const;

private:
    size_t width_;
    std::vector<uint8_t> values_;
};

// Graphemes are known by their indices, and the samples of each lie together.
class CGeneralSamples {
public:
    // Is called on any thread with the index of a grapheme and the number of one of its samples.
    using CCellMaker = std::function<CSampleCell(size_t grapheme, int number)>;

    // The graphemes must be sorted.
    CGeneralSamples(std::vector<CSampleGrapheme> graphemes, const CCellMaker& makeCell,
                    const CFeatureSelection& features, const CRasterShape& shape);

    const std::vector<CSampleGrapheme>& Graphemes() const { return graphemes_; }
    size_t First(size_t grapheme) const { return firsts_[grapheme]; }
    size_t End(size_t grapheme) const { return firsts_[grapheme + 1]; }
    // At most so many of its samples, evenly spread.
    std::vector<size_t> PickSamples(size_t grapheme, size_t count) const;
    bool AreRivals(size_t first, size_t second) const
    {
        return first != second && (graphemes_[first].alphabets & graphemes_[second].alphabets) != 0;
    }

    const CFeatureRows& Features() const { return features_; }
    // Between the columns of the features and the catalogue. Columns ascend.
    CFeatureSelection ToSelection(std::span<const int> columns) const;
    std::vector<int> ToColumns(const CFeatureSelection& selection) const;

    const CRasterShape& Shape() const { return shape_; }
    // 1 is black.
    std::vector<uint8_t> GetPixels(size_t sample) const;
    int GetManner(size_t sample) const { return manners_[sample]; }

private:
    std::vector<CSampleGrapheme> graphemes_;
    std::vector<size_t> firsts_;
    std::vector<size_t> catalogNumbers_; // by column
    CRasterShape shape_;
    CFeatureRows features_;
    std::vector<uint32_t> rasterRows_;
    std::vector<uint8_t> manners_;
};

// Some samples of one grapheme that lie near each other, from which one pattern is made.
struct CCluster {
    size_t grapheme = 0;
    CPatId id;
    std::vector<size_t> samples;
};

// As many for each grapheme as `countOf` says, grapheme by grapheme.
std::vector<CCluster> FindClusters(const CGeneralSamples& samples,
                                   const std::function<int(const CSampleGrapheme&)>& countOf);

} // namespace Kestrel

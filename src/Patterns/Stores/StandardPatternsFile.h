// What the files of the omnifont, raster, contour and italic stores have in common. See docs/formats.md.
#pragma once

#include "Images/Statistics/PiecewiseLinear.h"
#include "Platform/Vsk/Archive.h"

namespace Kestrel {

// The omnifont and the raster files begin with this word.
inline constexpr int32_t StandardPatternsMagic = 342854;
inline constexpr int StandardHeaderWords = 10;

// Turns the distance between a cell and a pattern into a confidence, which never rises with the distance.
class CConfidenceCurve {
public:
    CConfidenceCurve(std::initializer_list<CCurvePoint> points) : points_(points) {}
    explicit CConfidenceCurve(std::vector<CCurvePoint> points) : points_(std::move(points)) {}

    int operator()(int distance) const { return InterpolatePiecewiseLinear(distance, points_); }

    static CConfidenceCurve Read(Vsk::CArchive& archive);
    void Write(Vsk::CArchive& archive) const;

private:
    std::vector<CCurvePoint> points_;
};

// A count and the points, which may be any.
std::vector<CCurvePoint> ReadCurvePoints(Vsk::CArchive& archive);
void WriteCurvePoints(Vsk::CArchive& archive, std::span<const CCurvePoint> points);
void SkipCountedRecords(Vsk::CArchive& archive, size_t recordSize);

// A header has a fixed number of words; those that its store does not use are zero.
void WriteHeader(Vsk::CArchive& archive, int wordCount, std::initializer_list<int32_t> words);
void RequireVersion(const Vsk::CArchive& archive, bool isKnown);
// The text that ends a file. Nothing reads it back.
void WriteBanner(Vsk::CArchive& archive, std::string_view title, std::string_view plea = "Do not edit!");
void WriteStandardBanner(Vsk::CArchive& archive);

} // namespace Kestrel

// The templates of a raster store, sorted by grapheme, and the scan that compares a cell with all of them.
#pragma once

#include "Patterns/Raster/RasterPattern.h"
#include "Patterns/Stores/GraphemeIndex.h"
#include "Patterns/Stores/PatList.h"
#include "Patterns/Stores/RecentAnswers.h"

namespace Kestrel {

struct CRasterMatch {
    int index = 0; // in the table
    int distance = 0;

    bool operator==(const CRasterMatch&) const = default;
};

class CRasterPatternTable {
public:
    CRasterPatternTable() = default;
    // Whole records of the shape, one after another.
    CRasterPatternTable(const CRasterShape& shape, std::vector<uint8_t> records);

    const CPatternsIdentity& Identity() const { return identity_; }
    const CRasterShape& Shape() const { return shape_; }
    int GetCount() const { return static_cast<int>(scales_.size()); }
    std::span<const uint8_t> Bytes() const { return records_; }
    CRasterPattern operator[](int index) const { return CRasterPattern(&records_[size_t(index) * recordSize_]); }
    const CGraphemeIndex& Index() const { return index_; }
    int GetDistance(int index, int sum) const { return scales_[index].GetDistance(sum); }

    // Every template nearer than the shape's limit, in the order of the table.
    void FindMatches(const CRLEImage& stretchedCell, std::vector<CRasterMatch>& matches) const;
    CRasterPatternTable Filtered(const CPatList* filter) const;
    // The same templates with the thresholds of another shape; none if it has another size.
    CRasterPatternTable WithShape(const CRasterShape& shape) const;

private:
    // For the scan the bytes of this many records are interleaved, so that one vector operation adds a run to the sums
    // of them all. That is several times faster than generated code, which takes the records one by one.
    static constexpr int BlockSize = 32;
    using CBlockBytes = std::array<uint8_t, BlockSize>;
    struct CRunOffsets {
        int start;
        int end;
    };

    CPatternsIdentity identity_;
    CRasterShape shape_;
    int recordSize_ = 0;
    std::vector<uint8_t> records_;
    std::vector<CRasterPattern::CScale> scales_;
    CGraphemeIndex index_;
    // Empty when the sums of some template may not fit the 16 bits that the scan has for them.
    std::vector<CBlockBytes> interleaved_;

    void Interleave();
    void ScanInterleaved(std::span<const CRunOffsets> runs, std::vector<CRasterMatch>& matches) const;
};

} // namespace Kestrel

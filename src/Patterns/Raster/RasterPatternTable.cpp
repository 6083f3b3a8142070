/*
 * Finds the raster templates that a stretched cell comes near to. The constructor takes whole
 * records and derives from them an index by grapheme and one scale per record; it also lays the
 * records out in blocks if their sums fit 16 bits. FindMatches scans those blocks when there are
 * any and otherwise runs a comparer made for the cell over the records one by one. Filtered and
 * WithShape go through the same constructor, so the derived data of a new table agrees with its
 * bytes.
 */
#include "Patterns/Raster/RasterPatternTable.h"

#include "Patterns/Raster/RasterCompareCode.h"
#include "Patterns/Stores/Vectorized.h"
#include "Platform/Vsk/Arithmetic.h"

#include <algorithm>

namespace Kestrel {
namespace {

// The factor falls as the total weight of a template rises.
bool AreSumsShort(const CRasterPattern::CScale& scale)
{
    // Before the shift the distances from 0 to 2000 span 2000 << 20, and this constant, 64002,
    // times 32767 is just above that. A template with at least this factor therefore reaches all
    // its distances with sums that span less than 32767. With factor 0 the distance does not
    // depend on the sum at all.
    constexpr uint32_t MinFactor =
        2 * ((CRasterPattern::NeutralDistance << CRasterPattern::CScale::ScaleBits) / INT16_MAX + 1);
    return scale.factor == 0 || scale.factor >= MinFactor;
}

} // namespace

CRasterPatternTable::CRasterPatternTable(const CRasterShape& shape, std::vector<uint8_t> records)
    : shape_(shape), recordSize_(shape.GetRecordSize()), records_(std::move(records))
{
    GridId previous = NoGrid;
    for (size_t offset = 0; offset < records_.size(); offset += recordSize_) {
        const CRasterPattern pattern(&records_[offset]);
        VSK_ASSERT(pattern.GetId().grid >= previous);
        previous = pattern.GetId().grid;
        index_.Append(previous);
        scales_.push_back(pattern.GetScale());
    }
    // GetCount is the size of scales_, so the blocks can be laid out only after the loop.
    if (std::ranges::all_of(scales_, AreSumsShort))
        Interleave();
}

void CRasterPatternTable::Interleave()
{
    const size_t size = recordSize_;
    // 40 records make two blocks, and record 35 goes to lane 3 of the second. Lanes without a
    // record stay zero.
    interleaved_.resize(Vsk::CeilDivide(GetCount(), BlockSize) * size);
    for (int index = 0; index < GetCount(); ++index) {
        const uint8_t* const record = (*this)[index].Data();
        CBlockBytes* const block = &interleaved_[index / BlockSize * size];
        for (size_t offset = CRasterShape::HeadSize; offset < size; ++offset)
            block[offset][index % BlockSize] = record[offset];
    }
}

KESTREL_VECTORIZED void CRasterPatternTable::ScanInterleaved(std::span<const CRunOffsets> runs,
                                                             std::vector<CRasterMatch>& matches) const
{
    const int limit = shape_.distanceLimit;
    const CBlockBytes* block = interleaved_.data();
    for (int first = 0; first < GetCount(); first += BlockSize, block += recordSize_) {
        std::array<int16_t, BlockSize> sums{};
        // A run scores the running sum at its end minus the one at its start: pixels 3 to 5 take
        // bytes 6 and 3. Partial sums may wrap, as only the total has to fit.
        for (const CRunOffsets run : runs)
            for (int lane = 0; lane < BlockSize; ++lane)
                sums[lane] = static_cast<int16_t>(sums[lane] + block[run.end][lane] - block[run.start][lane]);
        const int count = std::min(BlockSize, GetCount() - first);
        for (int lane = 0; lane < count; ++lane)
            if (const int distance = GetDistance(first + lane, sums[lane]); distance < limit) [[unlikely]]
                matches.push_back({ first + lane, distance });
    }
}

void CRasterPatternTable::FindMatches(const CRLEImage& stretchedCell, std::vector<CRasterMatch>& matches) const
{
    VSK_ASSERT(stretchedCell.Height() == shape_.rows && stretchedCell.Width() == shape_.columns);
    matches.clear();
    if (interleaved_.empty()) {
        const CRasterCompareCode code(stretchedCell, shape_, CRasterCompareCode::Pruning::On);
        for (int index = 0; index < GetCount(); ++index)
            if (const int distance = GetDistance(index, code((*this)[index])); distance < shape_.distanceLimit)
                matches.push_back({ index, distance });
        return;
    }

    // A row of 32 pixels has at most 16 separate runs.
    std::array<CRunOffsets, CRasterShape::MaxSide * CRasterShape::MaxSide / 2> runs;
    size_t runCount = 0;
    const CRLERun* run = stretchedCell.Runs();
    // In the default shape row 3 is the first with a threshold, so the sums of row 4 start at byte
    // 78, and a run from 3 to 6 there becomes 81 and 84.
    shape_.ForEachRow([&](int, int sums, std::optional<int>) {
        for (; !run->IsTerminator(); ++run)
            runs[runCount++] = { sums + run->start, sums + run->end };
        ++run;
    });
    ScanInterleaved({ runs.data(), runCount }, matches);
}

CRasterPatternTable CRasterPatternTable::Filtered(const CPatList* filter) const
{
    std::vector<uint8_t> kept;
    for (int index = 0; index < GetCount(); ++index) {
        const CRasterPattern pattern = (*this)[index];
        if (Admits(filter, pattern.GetId()))
            kept.insert(kept.end(), pattern.Data(), pattern.Data() + recordSize_);
    }
    return { shape_, std::move(kept) };
}

CRasterPatternTable CRasterPatternTable::WithShape(const CRasterShape& shape) const
{
    if (shape.rows != shape_.rows || shape.columns != shape_.columns)
        return { shape, {} };
    std::vector<uint8_t> records;
    for (int index = 0; index < GetCount(); ++index) {
        const CRasterPattern pattern = (*this)[index];
        // The weights are taken out with the old shape, because other threshold rows put the sums
        // at other offsets.
        const std::vector<uint8_t> record =
            CRasterPattern::MakeRecord(shape, pattern.GetId(), pattern.GetWeights(shape_), pattern.GetAttribute());
        records.insert(records.end(), record.begin(), record.end());
    }
    return { shape, std::move(records) };
}

} // namespace Kestrel

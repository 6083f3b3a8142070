// The scaling operations of CRLEImage.
#include "Images/Rle/RLEImage.h"
#include "Images/Rle/RowWriter.h"
#include "Images/Rle/ScratchArray.h"
#include "Images/Statistics/EvenDistribution.h"

#include <algorithm>

namespace Kestrel {

namespace {

// One axis cut into as many blocks as the shorter of its two lengths has pixels. Block i is the pixels
// [source[i], source[i + 1]) before the scaling and [target[i], target[i + 1]) after it.
struct CAxisBlocks {
    // One of the two lengths equals the count, so each block is one pixel on that side, and the
    // other side gets rounded boundaries. From 10 to 4 pixels, source is 0, 3, 5, 8, 10 and target
    // 0, 1, 2, 3, 4.
    CAxisBlocks(int oldLength, int newLength)
        : count(std::min(oldLength, newLength)), source(count + 1), target(count + 1)
    {
        DistributeEvenly(oldLength, source, count / 2);
        DistributeEvenly(newLength, target, count / 2);
    }

    int SourceSize(int block) const { return source[block + 1] - source[block]; }
    int TargetSize(int block) const { return target[block + 1] - target[block]; }

    int count;
    CScratchArray<int> source;
    CScratchArray<int> target;
};

// One output row from a band of source rows: a block is black when at least half of it is.
CRLERun* ScaleBand(const CRLERun* band, int bandHeight, const CAxisBlocks& columns, std::span<int> changes,
                   CRLERun* destination)
{
    std::fill(changes.begin(), changes.end(), 0);
    for (const CRLERow& row : CRLERows(band, bandHeight)) {
        for (const CRLERun run : row) {
            // A run is noted at its two ends only, and the running sum below turns the notes into
            // the number of black rows in each column. An end may equal the image width, so the
            // table needs one entry more than there are columns.
            ++changes[run.start];
            --changes[run.end];
        }
    }
    CRowWriter writer(destination);
    for (int block = 0, x = 0, blackInColumn = 0; block < columns.count; ++block) {
        int blackInBlock = 0;
        for (; x < columns.source[block + 1]; ++x) {
            blackInColumn += changes[x];
            blackInBlock += blackInColumn;
        }
        // Doubling avoids a fraction, and a tie is black: in 2 rows by 3 columns, 3 black pixels
        // are enough.
        if (2 * blackInBlock >= columns.SourceSize(block) * bandHeight)
            writer.Add(columns.target[block], columns.target[block + 1]);
    }
    return writer.EndRow();
}

// Repeats the row that ends at `end` until it stands there `count` times.
CRLERun* RepeatRow(const CRLERun* row, CRLERun* end, int count)
{
    const CRLERun* const rowEnd = end;
    for (; count > 1; --count)
        end = std::copy(row, rowEnd, end);
    return end;
}

// A pixel is black when two of its four source pixels are. Inside a stretch that is black in either row this always
// holds, so only a column at an end of the stretch needs both rows.
CRLERun* HalveRows(const CRLERun* upper, const CRLERun* lower, CRLERun* destination)
{
    CRowWriter writer(destination);
    while (!upper->IsTerminator() || !lower->IsTerminator()) {
        const int start = std::min(upper->start, lower->start);
        const bool bothStart = upper->start == lower->start;
        int upperEnd = start;
        int lowerEnd = start;
        // Collects overlapping and touching runs of both rows into one stretch. It stops only if a
        // terminator starts beyond every run end.
        while (std::min(upper->start, lower->start) <= std::max(upperEnd, lowerEnd))
            if (upper->start <= lower->start)
                upperEnd = (upper++)->end;
            else
                lowerEnd = (lower++)->end;
        const bool bothEnd = upperEnd == lowerEnd;
        // A column black in one row needs its partner column to reach two pixels. A lone start at
        // 4 gives 5 / 2 = 2 and keeps pixel 2, a lone start at 5 gives 3 and skips it, and a
        // common start at 5 gives 2. The writer drops stretches that become empty.
        writer.Add((start + (bothStart ? 0 : 1)) / 2, (std::max(upperEnd, lowerEnd) + (bothEnd ? 1 : 0)) / 2);
    }
    return writer.EndRow();
}

int CapacityForHeight(const CRLEImage& image, int newHeight)
{
    // How often a source row can be repeated, rounded up: from 10 rows to 25 it is 34 / 10 = 3,
    // and 1 when the image shrinks.
    const std::int64_t mostRepeats = (newHeight + image.Height() - 1) / image.Height();
    const std::int64_t densest = std::int64_t(newHeight) * MaxRLERowCells(image.Width());
    return static_cast<int>(std::min(mostRepeats * image.GetDataLength(), densest));
}

} // namespace

CRLEImage CRLEImage::Scale(int width, int height) const
{
    VSK_ASSERT(width >= 1 && height >= 1);
    if (width == Width() && height == Height())
        return *this;

    CRLEImage scaled(width, height, CapacityForHeight(*this, height));
    const CAxisBlocks columns(Width(), width);
    const CAxisBlocks rows(Height(), height);
    CScratchArray<int> changes(Width() + 1);
    const CRLERun* band = Runs();
    CRLERun* destination = scaled.MutableRuns();
    for (int block = 0; block < rows.count; ++block) {
        CRLERun* const rowEnd = ScaleBand(band, rows.SourceSize(block), columns, changes, destination);
        // Shrinking needs no copies here, while growth from 4 rows to 10 makes them stand 3, 2, 3
        // and 2 times.
        destination = RepeatRow(destination, rowEnd, rows.TargetSize(block));
        band = SkipRLERows(band, rows.SourceSize(block));
    }
    return scaled;
}

// The last row of an odd height has no partner and is dropped, but the last column of an odd width
// still gets a pixel.
CRLEImage CRLEImage::Halve() const
{
    if (Height() == 1)
        return {};
    CRLEImage half((Width() + 1) / 2, Height() / 2, GetDataLength());
    CRLERun* destination = half.MutableRuns();
    const CRLERun* upper = Runs();
    for (int y = 0; y < half.Height(); ++y) {
        const CRLERun* const lower = NextRLERow(upper);
        destination = HalveRows(upper, lower, destination);
        upper = NextRLERow(lower);
    }
    return half;
}

CRLEImage CRLEImage::Double() const
{
    CRLEImage doubled(2 * Width(), 2 * Height(), 2 * GetDataLength());
    CRLERun* destination = doubled.MutableRuns();
    for (const CRLERow& row : Rows())
        destination = RepeatRow(destination, DoubleRLERows(row.data(), destination, 1), 2);
    return doubled;
}

// Each halving decides afresh, so two of them differ from one scaling to a quarter: 4 black pixels
// of 16 can be enough for a black one.
CRLEImage CRLEImage::ScaleByPowerOfTwo(int exponent) const
{
    CRLEImage result = *this;
    for (; exponent > 0; --exponent)
        result = result.Double();
    for (; exponent < 0; ++exponent)
        result = result.Halve();
    return result;
}

void CRLEImage::ScaleWidth(int width)
{
    CScratchArray<int> table(Width() + 1);
    // Entry x is the new place of the old column boundary x, so the table must be ready before
    // SetSize changes Width(). From 10 columns to 4, boundary 3 goes to 17 / 10 = 1.
    DistributeEvenly(width, table, Width() / 2);
    SetSize(width, Height());
    MapAndMergeRLERows(Runs(), MutableRuns(), table, Height());
}

// Unlike in Scale, one black source row is enough to make a pixel of its block black.
void CRLEImage::ScaleHeight(int height)
{
    VSK_ASSERT(height >= 1);
    if (height == Height())
        return;

    CRLEImage scaled(Width(), height, CapacityForHeight(*this, height));
    const CAxisBlocks rows(Height(), height);
    CScratchArray<CRLERun> united(MaxRLERowCells(Width()));
    const CRLERun* source = Runs();
    CRLERun* destination = scaled.MutableRuns();
    for (int block = 0; block < rows.count; ++block) {
        CRLERun* rowEnd = WriteEmptyRLERows(destination, 1);
        for (int i = 0; i < rows.SourceSize(block); ++i, source = NextRLERow(source)) {
            // The union goes to a separate buffer because the row being built is one of its
            // inputs, and is then copied back over that row.
            UniteRLERows(destination, source, united.data());
            rowEnd = CopyRLERows(united.data(), destination, 1);
        }
        destination = RepeatRow(destination, rowEnd, rows.TargetSize(block));
    }
    *this = std::move(scaled);
}

} // namespace Kestrel

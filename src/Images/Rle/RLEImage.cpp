// Storage and measures of the run-length image; its transforms and its scaling have files of their own.
#include "Images/Rle/RLEImage.h"

#include <algorithm>
#include <bit>
#include <new>
#include <string>

namespace Kestrel {

namespace {

// Takes back what was counted for runs of two neighbouring rows as if they stood alone.
void AddRowSeam(const CRLERun* upper, const CRLERun* lower, CPerimeter& perimeter)
{
    while (!upper->IsTerminator() && !lower->IsTerminator()) {
        // Two runs 5 to 9, one above the other, count 20 edges and 8 convex corners alone. The
        // overlap of 4 takes off 8 edges and 4 corners, which leaves the 12 and 4 of a 4 by 2
        // block. An overlap of 0 is a touch at a corner, which joins the runs too.
        const int overlap = std::min(upper->end, lower->end) - std::max(upper->start, lower->start);
        const int flushEnds = (upper->start == lower->start) + (upper->end == lower->end);
        // Each end of an overlap is a concave corner or, where both runs end together, no corner at all.
        perimeter.length -= 2 * std::max(overlap, 0);
        perimeter.concaveCorners += overlap >= 0 ? 2 - flushEnds : 0;
        perimeter.convexCorners -= overlap >= 0 ? 2 + flushEnds : 0;
        // The run that ends first can meet nothing more in the other row, while the longer one may
        // still overlap the next.
        const bool upperEndsFirst = upper->end <= lower->end;
        upper += upperEndsFirst;
        lower += !upperEndsFirst;
    }
}

} // namespace

void CheckRLEImageSize(int width, int height)
{
    if (width > MaxRLEImageSide || height > MaxRLEImageSide)
        Vsk::GenerateCheck(ERR_KS_IMAGE_TOO_LARGE, std::to_string(width) + " x " + std::to_string(height));
}

CRLEImage::CRLEImage(int width, int height, int capacity)
{
    CheckRLEImageSize(width, height);
    // Even an empty row takes one cell, for its terminator.
    VSK_ASSERT(width >= 1 && height >= 1 && capacity >= height);
    // Header and cells share one allocation. The terminator that ends the header lets run[-1] be
    // read in the first row. The cells are not filled in here, so whoever creates the image has to
    // write all its rows.
    data_ = new (::operator new(sizeof(CData) + capacity * sizeof(CRLERun)))
        CData{ 1, capacity, width, height, RLETerminator };
}

// Pairs with the raw allocation in the constructor and runs no destructor, so the header must not
// come to own anything.
void CRLEImage::Free(CData* data) noexcept
{
    ::operator delete(data);
}

CRLEImage CRLEImage::Blank(int width, int height)
{
    CRLEImage image(width, height, height);
    WriteEmptyRLERows(image.MutableRuns(), height);
    return image;
}

// The cells must hold a terminator for each of the `height` rows, which is not checked here.
CRLEImage CRLEImage::FromCells(int width, int height, std::span<const CRLERun> cells)
{
    CRLEImage image(width, height, static_cast<int>(cells.size()));
    std::copy(cells.begin(), cells.end(), image.MutableRuns());
    return image;
}

const CRLERun* CRLEImage::Row(int y) const
{
    VSK_ASSERT(y >= 0 && y <= Height());
    // Walks over all rows above, so RowStarts is cheaper for visiting many. `y` may equal the
    // height, which gives the end of the data.
    return SkipRLERows(Runs(), y);
}

std::vector<const CRLERun*> CRLEImage::RowStarts() const
{
    std::vector<const CRLERun*> starts(Height() + 1, Runs());
    for (std::size_t y = 1; y < starts.size(); ++y)
        starts[y] = NextRLERow(starts[y - 1]);
    return starts;
}

CRLERun* CRLEImage::MutableRuns()
{
    // Other holders keep the old rows, and pointers taken from Runs() before the call may still
    // point at those.
    if (Data().references > 1)
        *this = Duplicate();
    return data_->Cells();
}

void CRLEImage::SetSize(int width, int height)
{
    CheckRLEImageSize(width, height);
    VSK_ASSERT(width >= 1 && height >= 1);
    // Called only to detach the data, as the new size would otherwise show in every image that
    // shares it. The cells stay as they are, so the caller must make the rows fit.
    MutableRuns();
    data_->width = width;
    data_->height = height;
}

CRLEImage CRLEImage::Duplicate() const
{
    if (IsNull())
        return {};
    // Keeps the full capacity, although only the used cells are copied.
    CRLEImage copy(Width(), Height(), Capacity());
    CopyRLERows(Runs(), copy.data_->Cells(), Height());
    return copy;
}

int CRLEImage::GetDataLength() const
{
    // Counts the terminators as well as the runs.
    return static_cast<int>(Row(Height()) - Runs());
}

int CRLEImage::GetTotalBlackPixelCount() const
{
    // No run is longer than the largest side, so every run counts.
    return CountShortRuns(MaxRLEImageSide).pixels;
}

int CRLEImage::GetBlackPixelCount(const CRect& rect) const
{
    VSK_ASSERT(0 <= rect.left && rect.left <= rect.right && rect.right <= Width());
    VSK_ASSERT(0 <= rect.top && rect.top <= rect.bottom && rect.bottom <= Height());
    return CountRLEBlackPixels(Row(rect.top), rect.bottom - rect.top, rect.left, rect.right);
}

CRunCount CRLEImage::CountShortRuns(int maxLength) const
{
    VSK_ASSERT(maxLength >= 0);
    CRunCount count;
    const CRLERun* cell = Runs();
    for (int rowsLeft = Height(); rowsLeft > 0; ++cell) {
        const int length = cell->Length();
        // A terminator has no positive length, so it is counted only as the end of a row.
        const bool isShortRun = length > 0 && length <= maxLength;
        count.runs += isShortRun;
        count.pixels += isShortRun ? length : 0;
        rowsLeft -= cell->IsTerminator();
    }
    return count;
}

CRect CRLEImage::GetBlackBounds() const
{
    const CRLERowsBounds bounds = FindRLERowsBounds(Runs(), Height());
    if (bounds.IsEmpty())
        return CRect(0, 0, 0, 0);
    // In an image 10 high with 2 empty rows on top and 3 at the bottom, the black spans rows 2 to
    // 7, the end excluded.
    return CRect(bounds.left, bounds.emptyTopRows, bounds.right, Height() - bounds.emptyBottomRows);
}

std::uint32_t CRLEImage::CalculateHash() const
{
    std::uint32_t hash = 0;
    // Neither the size nor the row ends enter the hash, so the same runs on other rows hash alike,
    // and every blank image gives 0. Equal hashes still need a comparison.
    for (const CRLERow& row : Rows())
        for (const CRLERun run : row)
            hash = std::rotl(std::rotl(hash ^ run.start, 5) ^ run.end, 5);
    return hash;
}

CPerimeter CRLEImage::CalculatePerimeter() const
{
    CPerimeter perimeter;
    const CRLERun* above = EmptyRLERow;
    for (const CRLERow& row : Rows()) {
        const int runs = static_cast<int>(row.size());
        // Each run as if alone: its two ends, and its length above and below. Runs of 3 and 5 give
        // 20.
        perimeter.length += 2 * (runs + row.BlackLength());
        perimeter.convexCorners += 4 * runs;
        AddRowSeam(above, row.data(), perimeter);
        above = row.data();
    }
    return perimeter;
}

bool CRLEImage::IsValid() const
{
    if (IsNull())
        return true;
    int rowsLeft = Height();
    // Lets the first run start at column 0. Later runs must leave at least one white column after
    // the one before.
    int previousEnd = -1;
    // Bounded by the capacity, so rows that lack a terminator end in false instead of a read past
    // the cells.
    for (const CRLERun run : std::span(Runs(), Capacity())) {
        if (run == RLETerminator) {
            if (--rowsLeft == 0)
                return true;
        } else if (run.start <= previousEnd || run.end <= run.start || run.end > Width()) {
            return false;
        }
        // After a terminator this resets the limit for the next row.
        previousEnd = run.end;
    }
    return false;
}

bool CRLEImage::operator==(const CRLEImage& other) const
{
    if (IsNull() || other.IsNull() || SharesRowsWith(other))
        return SharesRowsWith(other);
    // Compares only the cells in use, so spare capacity makes no difference.
    return Width() == other.Width() && Height() == other.Height()
           && std::equal(Runs(), Row(Height()), other.Runs(), other.Row(Height()));
}

void CRLEImageBuilder::AddRows(const CRLERun* rows, int rowCount)
{
    // The rows are copied with their terminators and must be as wide as the builder expects, since
    // no width is checked here.
    cells_.insert(cells_.end(), rows, SkipRLERows(rows, rowCount));
    height_ += rowCount;
}

CRLEImage CRLEImageBuilder::Build() const
{
    if (width_ <= 0 || height_ == 0)
        return {};
    // Leaves out the builder's leading cell, because the image brings its own terminator in front
    // of the first row.
    return CRLEImage::FromCells(width_, height_, std::span(cells_).subspan(1));
}

} // namespace Kestrel

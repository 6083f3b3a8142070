// The bilevel image that every stage passes around: rows of black runs in one block of memory.
#pragma once

#include "Images/Rle/RLERows.h"
#include "Platform/Vsk/Rational.h"
#include <Kestrel/Errors.h>
#include <Kestrel/Rect.h>

#include <utility>

namespace Kestrel {

inline constexpr Vsk::CError ERR_KS_IMAGE_TOO_LARGE{ "ERR_KS_IMAGE_TOO_LARGE",
                                                     "an image of %0 pixels is too large: no side may exceed 32766" };

// Refuses a side beyond MaxRLEImageSide.
void CheckRLEImageSize(int width, int height);

// Columns and rows that an operation removed at the left and at the top.
struct CTrimOffset {
    int left = 0;
    int top = 0;
};

// Lattice points of the outline with one black pixel around them are convex, those with three concave; two black pixels
// that meet diagonally count as two concave corners.
struct CPerimeter {
    int convexCorners = 0;
    int concaveCorners = 0;
    int length = 0;
};

// A value that is cheap to copy: copies share their rows until one of them changes. An image without rows or columns is
// the null image; reading its size or rows is an internal error. The methods that are const return a new image, the
// others change this one. An image and its copies belong to one thread.
class CRLEImage {
public:
    CRLEImage() = default;
    // Room for `capacity` cells, which the caller must fill through MutableRuns(). See also CRLEImageBuilder.
    CRLEImage(int width, int height, int capacity);
    static CRLEImage Blank(int width, int height);
    static CRLEImage FromCells(int width, int height, std::span<const CRLERun> cells);

    CRLEImage(const CRLEImage& other) noexcept : data_(other.data_)
    {
        if (data_)
            ++data_->references;
    }
    CRLEImage(CRLEImage&& other) noexcept : data_(std::exchange(other.data_, nullptr)) {}
    CRLEImage& operator=(CRLEImage other) noexcept
    {
        std::swap(data_, other.data_);
        return *this;
    }
    ~CRLEImage()
    {
        if (data_ && --data_->references == 0)
            Free(data_);
    }

    bool IsNull() const { return data_ == nullptr; }
    explicit operator bool() const { return data_ != nullptr; }
    bool SharesRowsWith(const CRLEImage& other) const { return data_ == other.data_; }

    int Width() const { return Data().width; }
    int Height() const { return Data().height; }
    CRect Rect() const { return CRect(0, 0, Width(), Height()); }
    int Capacity() const { return Data().capacity; }

    // The first cell of row 0. A terminator precedes it, so the cell before any row's first run ends at -1.
    const CRLERun* Runs() const { return Data().Cells(); }
    // Walks past the rows above: for repeated access take RowStarts().
    const CRLERun* Row(int y) const;
    // Height() + 1 entries; the last one is the end of the data.
    std::vector<const CRLERun*> RowStarts() const;
    CRLERows Rows() const { return { Runs(), Height() }; }
    CRLERows Rows(int top, int bottom) const { return { Row(top), bottom - top, top }; }

    // Unshares the rows. Whoever writes must leave well-formed rows within the capacity.
    CRLERun* MutableRuns();
    // Records the size after the rows were rewritten; it moves no pixel.
    void SetSize(int width, int height);
    // A copy that shares nothing.
    CRLEImage Duplicate() const;

    // Measures

    // Cells in use: the runs and one terminator per row.
    int GetDataLength() const;
    int GetRunCount() const { return GetDataLength() - Height(); }
    int GetTotalBlackPixelCount() const;
    // The rectangle must lie inside the image.
    int GetBlackPixelCount(const CRect& rect) const;
    CRunCount CountShortRuns(int maxLength) const;
    // All zeros for an image without black.
    CRect GetBlackBounds() const;
    // Of the run columns alone. Image bases store this value.
    std::uint32_t CalculateHash() const;
    CPerimeter CalculatePerimeter() const;
    bool IsValid() const;
    // Same size and same pixels.
    bool operator==(const CRLEImage& other) const;

    // Geometry

    // The rectangle must lie inside the image; an empty one gives the null image.
    [[nodiscard]] CRLEImage Crop(const CRect& rect) const;
    // Adds white margins.
    [[nodiscard]] CRLEImage Pad(int left, int top, int right, int bottom) const;
    [[nodiscard]] CRLEImage Transpose() const;
    [[nodiscard]] CRLEImage Invert() const;
    // Both images must have the same size.
    [[nodiscard]] CRLEImage CombineRows(const CRLEImage& other, RLERowOperation operation) const;
    // An image without black becomes null, with `top` its former height.
    CTrimOffset TrimMargins();
    void MirrorHorizontally();
    // Moves row y left by (y + origin) * numerator / denominator, halves rounded toward zero, and trims the side
    // margins. Returns the old column that became column 0. `rowShifts`, when given, gets how far right each row really
    // moved.
    int Shear(int numerator, int denominator, int origin = 0, std::vector<int>* rowShifts = nullptr);

    // Morphology

    // Every run, and the image, grows by `dx` at its right end.
    void DilateRight(int dx);
    // Trims the side margins afterwards and returns the columns removed at the left. May leave the image null.
    int ErodeRight(int dx);
    // No run vanishes; trims the right margin.
    void ThinRight(int dx);
    // `dy` rows higher: row y is the union of the rows y - dy .. y.
    [[nodiscard]] CRLEImage DilateVertically(int dy) const;
    // `dy` rows lower: row y is the intersection of the rows y .. y + dy. Trims the side margins and stores the columns
    // removed at the left in `trimmedLeft`. Null when no black is left.
    [[nodiscard]] CRLEImage ErodeVertically(int dy, int* trimmedLeft = nullptr) const;
    void RemoveShortRuns(int maxLength);
    void CloseGaps(int maxGap);

    // Scaling

    // A shrunk pixel is black when at least half of its source pixels are.
    [[nodiscard]] CRLEImage Scale(int width, int height) const;
    // (width + 1) / 2 by height / 2; null for a single row.
    [[nodiscard]] CRLEImage Halve() const;
    [[nodiscard]] CRLEImage Double() const;
    [[nodiscard]] CRLEImage ScaleByPowerOfTwo(int exponent) const;
    // Moves the column boundaries, so short runs may vanish.
    void ScaleWidth(int width);
    // Unites or repeats rows.
    void ScaleHeight(int height);

private:
    // The head of the block; the cells follow it.
    struct CData {
        int references;
        int capacity;
        int width;
        int height;
        CRLERun beforeFirstRow;

        CRLERun* Cells() { return reinterpret_cast<CRLERun*>(this + 1); }
    };

    CData& Data() const
    {
        VSK_ASSERT(data_ != nullptr);
        return *data_;
    }
    static void Free(CData* data) noexcept;
    int TrimSideMargins();

    CData* data_ = nullptr;
};

CRLEImage IntersectRLEImages(const CRLEImage& first, const CRLEImage& second);
CRLEImage UniteRLEImages(const CRLEImage& first, const CRLEImage& second);
CRLEImage SubtractRLEImages(const CRLEImage& first, const CRLEImage& second);

// Collects an image row by row when the number of runs is not known beforehand.
class CRLEImageBuilder {
public:
    explicit CRLEImageBuilder(int width) : width_(width) {}

    // Runs come in the order of their starts. An empty one is ignored, and one that touches the last joins it.
    void AddRun(int start, int end)
    {
        if (start >= end)
            return;
        if (start > cells_.back().end)
            cells_.emplace_back(start, end);
        else if (end > cells_.back().end)
            cells_.back().end = static_cast<std::int16_t>(end);
    }
    void EndRow()
    {
        cells_.push_back(RLETerminator);
        ++height_;
    }
    // Appends whole terminated rows.
    void AddRows(const CRLERun* rows, int rowCount = 1);

    int Height() const { return height_; }
    // Null without rows or columns.
    CRLEImage Build() const;

private:
    std::vector<CRLERun> cells_{ RLETerminator };
    int width_;
    int height_ = 0;
};

} // namespace Kestrel

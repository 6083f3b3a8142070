// The geometric, logical and morphological transforms of CRLEImage.
#include "Images/Rle/RLEImage.h"
#include "Images/Rle/ScratchArray.h"

#include <algorithm>
#include <bit>
#include <climits>

namespace Kestrel {

namespace {

// Rounds the magnitude and then restores the sign, so both signs behave alike: 7 / 4 gives 2,
// while 6 / 4 and -6 / 4 give 1 and -1.
int DivideRoundingHalvesTowardZero(std::int64_t dividend, int divisor)
{
    const std::int64_t magnitude = (std::abs(dividend) + (divisor - 1) / 2) / divisor;
    return static_cast<int>(dividend < 0 ? -magnitude : magnitude);
}

using AdjacentRowsOperation = CRLERun* (*)(const CRLERun*, CRLERun*, int);

// One step of vertical morphology: no row can get more runs than it and its neighbour have together.
CRLEImage CombineAdjacentRows(const CRLEImage& image, AdjacentRowsOperation operation, int newHeight)
{
    CRLEImage result(image.Width(), newHeight, 2 * image.GetDataLength());
    operation(image.Runs(), result.MutableRuns(), image.Height());
    return result;
}

} // namespace

CRLEImage CRLEImage::Crop(const CRect& rect) const
{
    VSK_ASSERT(0 <= rect.left && rect.left <= rect.right && rect.right <= Width());
    VSK_ASSERT(0 <= rect.top && rect.top <= rect.bottom && rect.bottom <= Height());
    const int width = rect.right - rect.left;
    const int height = rect.bottom - rect.top;
    if (width == 0 || height == 0)
        return {};

    const CRLERun* const rows = Row(rect.top);
    const int sourceCells = static_cast<int>(SkipRLERows(rows, height) - rows);
    // Cutting adds no runs, so both the present cells and the densest rows of the new width are
    // upper bounds, and the smaller is reserved.
    CRLEImage part(width, height, std::min(sourceCells, height * MaxRLERowCells(width)));
    CropRLERows(rows, rect.left, rect.right, part.MutableRuns(), -rect.left, height);
    return part;
}

CRLEImage CRLEImage::Pad(int left, int top, int right, int bottom) const
{
    VSK_ASSERT(left >= 0 && top >= 0 && right >= 0 && bottom >= 0);
    // An empty row takes one cell, its terminator, which is all that top and bottom add. The right
    // margin shows in the width only.
    CRLEImage padded(left + Width() + right, top + Height() + bottom, top + GetDataLength() + bottom);
    CRLERun* const content = WriteEmptyRLERows(padded.MutableRuns(), top);
    WriteEmptyRLERows(ShiftRLERows(Runs(), content, left, Height()), bottom);
    return padded;
}

CRLEImage CRLEImage::Transpose() const
{
    constexpr int WordBits = 64;
    const int width = Width();
    // A run in the last row toggles bit Height(), so a height of 64 already needs a second word.
    const int words = Height() / WordBits + 1;

    // Bit y of a column says that its colour changes at row y. A run toggles two such bits in all its columns, so it is
    // noted at its two ends only and spread afterwards. Nothing here branches on the shape, which makes it fast.
    CScratchArray<std::uint64_t> changes((width + 1) * words);
    const CRLERun* run = Runs();
    for (unsigned y = 0; y < static_cast<unsigned>(Height()); ++y, ++run) {
        for (; !run->IsTerminator(); ++run) {
            for (const unsigned row : { y, y + 1 }) {
                // Changes between two black rows cancel out: rows 3 and 4 toggle bits 3, 4 and 4,
                // 5, which leaves 3 and 5, the ends of the vertical run.
                changes[run->start * words + row / WordBits] ^= std::uint64_t(1) << row % WordBits;
                changes[run->end * words + row / WordBits] ^= std::uint64_t(1) << row % WordBits;
            }
        }
    }
    int changeCount = 0;
    for (int i = 0; i < width * words; ++i) {
        // Hands each column's bits on to the next, so a run holds from its start to the column
        // before its end. Word i is final by now, because the preceding column was added to it
        // earlier, and can be counted at once.
        changes[i + words] ^= changes[i];
        changeCount += std::popcount(changes[i]);
    }

    // Each column has an even number of changes, two for a run, and each new row needs a
    // terminator, so the size is exact.
    CRLEImage transposed(Height(), width, changeCount / 2 + width);
    CRLERun* cell = transposed.MutableRuns();
    for (int x = 0; x < width; ++x) {
        const std::uint64_t* const column = &changes[x * words];
        int word = 0;
        std::uint64_t bits = column[0];
        const auto hasChange = [&] {
            while (bits == 0 && word + 1 < words)
                bits = column[++word];
            return bits != 0;
        };
        const auto takeChange = [&] {
            // Clears the lowest set bit and returns its row: bit 6 of word 1 is row 70.
            return word * WordBits + std::countr_zero(std::exchange(bits, bits & (bits - 1)));
        };
        while (hasChange()) {
            const int start = takeChange();
            // The end may lie in a later word, as for a run from 60 to 70, so it must be looked up
            // before it is taken. It exists because the changes come in pairs.
            hasChange();
            *cell++ = CRLERun(start, takeChange());
        }
        *cell++ = RLETerminator;
    }
    return transposed;
}

CRLEImage CRLEImage::Invert() const
{
    // A row with n runs has at most n + 1 gaps, hence one extra cell for each row.
    CRLEImage negative(Width(), Height(), GetDataLength() + Height());
    InvertRLERows(Runs(), negative.MutableRuns(), Width(), Height());
    return negative;
}

CRLEImage CRLEImage::CombineRows(const CRLEImage& other, RLERowOperation operation) const
{
    VSK_ASSERT(Width() == other.Width() && Height() == other.Height());
    CRLEImage result(Width(), Height(), GetDataLength() + other.GetDataLength());
    CRLERun* destination = result.MutableRuns();
    const CRLERun* otherRow = other.Runs();
    for (const CRLERow& row : Rows()) {
        // The operation returns where the next result row begins, but the other image's row has to
        // be advanced separately.
        destination = operation(row.data(), otherRow, destination);
        otherRow = NextRLERow(otherRow);
    }
    return result;
}

CRLEImage IntersectRLEImages(const CRLEImage& first, const CRLEImage& second)
{
    return first.CombineRows(second, IntersectRLERows);
}

CRLEImage UniteRLEImages(const CRLEImage& first, const CRLEImage& second)
{
    return first.CombineRows(second, UniteRLERows);
}

CRLEImage SubtractRLEImages(const CRLEImage& first, const CRLEImage& second)
{
    return first.CombineRows(second, SubtractRLERows);
}

CTrimOffset CRLEImage::TrimMargins()
{
    const CRLERowsBounds bounds = FindRLERowsBounds(Runs(), Height());
    if (bounds.IsEmpty()) {
        *this = {};
        // The image is empty now, but the number of its blank top rows is still reported.
        return { .left = 0, .top = bounds.emptyTopRows };
    }
    const int width = bounds.right - bounds.left;
    const int height = Height() - bounds.emptyTopRows - bounds.emptyBottomRows;
    if (width != Width() || height != Height()) {
        CRLERun* const cells = MutableRuns();
        // A blank row is a single cell, so adding their number skips the top margin. The rows move
        // towards the front, which lets the shift work in place.
        ShiftRLERows(cells + bounds.emptyTopRows, cells, -bounds.left, height);
        SetSize(width, height);
    }
    return { .left = bounds.left, .top = bounds.emptyTopRows };
}

// Blank rows at the top and bottom stay, so row numbers remain valid unless the whole image is
// blank and becomes empty.
int CRLEImage::TrimSideMargins()
{
    const CRLERowsBounds bounds = FindRLERowsBounds(Runs(), Height());
    if (bounds.IsEmpty()) {
        *this = {};
        return 0;
    }
    CRLERun* const cells = MutableRuns();
    ShiftRLERows(cells, cells, -bounds.left, Height());
    SetSize(bounds.right - bounds.left, Height());
    return bounds.left;
}

void CRLEImage::MirrorHorizontally()
{
    CRLERun* const cells = MutableRuns();
    MirrorRLERows(cells, cells, Width(), Height());
}

int CRLEImage::Shear(int numerator, int denominator, int origin, std::vector<int>* rowShifts)
{
    VSK_ASSERT(denominator > 0 && origin >= 0);
    CScratchArray<int> shifts(Height());
    int left = INT_MAX;
    int right = INT_MIN;
    for (const CRLERow& row : Rows()) {
        // With a slope of 1 / 4 and origin 0, rows 0 to 2 stay, rows 3 to 6 move left by 1 and row
        // 7 by 2.
        shifts[row.y] = -DivideRoundingHalvesTowardZero(std::int64_t(row.y + origin) * numerator, denominator);
        if (!row.empty()) {
            left = std::min(left, row.front().start + shifts[row.y]);
            right = std::max(right, row.back().end + shifts[row.y]);
        }
    }
    // Without ink the bounds still hold their start values, so a width of 1 takes their place.
    if (left > right) {
        left = 0;
        right = 1;
    }

    SetSize(right - left, Height());
    CRLERun* row = MutableRuns();
    for (int& shift : shifts) {
        // Puts the leftmost ink at column 0. The caller receives these final shifts, and the
        // returned left is what was subtracted from them.
        shift -= left;
        row = ShiftRLERows(row, row, shift, 1);
    }
    if (rowShifts)
        rowShifts->assign(shifts.begin(), shifts.end());
    return left;
}

void CRLEImage::DilateRight(int dx)
{
    VSK_ASSERT(dx >= 0);
    SetSize(Width() + dx, Height());
    DilateRLERowsRight(Runs(), MutableRuns(), dx, Height());
}

int CRLEImage::ErodeRight(int dx)
{
    VSK_ASSERT(dx >= 0);
    CRLERun* const cells = MutableRuns();
    ErodeRLERowsRight(cells, cells, dx, Height());
    return TrimSideMargins();
}

// Cuts the right side only, so columns keep their numbers, in contrast to ErodeRight, which also
// cuts the left and returns by how much.
void CRLEImage::ThinRight(int dx)
{
    VSK_ASSERT(dx >= 0);
    CRLERun* const cells = MutableRuns();
    ThinRLERowsRight(cells, cells, dx, Height());
    const CRLERowsBounds bounds = FindRLERowsBounds(cells, Height());
    if (bounds.IsEmpty())
        *this = {};
    else
        SetSize(bounds.right, Height());
}

// Each step unites neighbouring rows and adds one to the height, so after dy steps a row covers up
// to dy + 1 source rows.
CRLEImage CRLEImage::DilateVertically(int dy) const
{
    VSK_ASSERT(dy >= 0);
    CRLEImage result = *this;
    for (; dy > 0; --dy)
        result = CombineAdjacentRows(result, UniteAdjacentRLERows, result.Height() + 1);
    return result;
}

CRLEImage CRLEImage::ErodeVertically(int dy, int* trimmedLeft) const
{
    VSK_ASSERT(dy >= 0);
    // Set before the early returns, so that the caller gets a defined value on each path.
    if (trimmedLeft)
        *trimmedLeft = 0;
    if (dy == 0)
        return *this;
    // Each step takes one row away, so no row would be left.
    if (dy >= Height())
        return {};

    CRLEImage result = *this;
    for (; dy > 0; --dy)
        result = CombineAdjacentRows(result, IntersectAdjacentRLERows, result.Height() - 1);
    const int left = result.TrimSideMargins();
    if (trimmedLeft)
        *trimmedLeft = left;
    return result;
}

// The size stays as it is, even when the outer columns lose their ink.
void CRLEImage::RemoveShortRuns(int maxLength)
{
    VSK_ASSERT(maxLength >= 0);
    CRLERun* const cells = MutableRuns();
    RemoveShortRLERuns(cells, cells, maxLength, Height());
}

void CRLEImage::CloseGaps(int maxGap)
{
    VSK_ASSERT(maxGap >= 0);
    CRLERun* const cells = MutableRuns();
    CloseRLERowGaps(cells, cells, maxGap, Height());
}

} // namespace Kestrel

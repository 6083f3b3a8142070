// Leptonica has the same, weighing four pixels for each new one. Here each row is widened once, and the new rows are
// mixed of those, many pixels at a time.
#include "Layout/Picture/Enlargement.h"

#include <algorithm>
#include <array>
#include <bit>
#include <utility>
#include <vector>

namespace Kestrel {

namespace {

// A new pixel lies at some sixteenth of the way from one old pixel to the next.
constexpr int Parts = 16;

struct CPosition {
    int first;
    int second;
    int part;
};

std::vector<CPosition> FindPositions(int oldSize, int newSize)
{
    const float step = float(double(Parts) * oldSize / newSize);
    std::vector<CPosition> positions(newSize);
    for (int i = 0; i < newSize; ++i) {
        const int place = int(step * float(i));
        positions[i] = { place / Parts, std::min(place / Parts + 1, oldSize - 1), place % Parts };
    }
    return positions;
}

// Leptonica has the first pixel in the highest byte of a word.
constexpr int ByteOf(int x)
{
    return std::endian::native == std::endian::little ? x ^ 3 : x;
}

uint8_t* RowOf(const CPix& pix, int y)
{
    return reinterpret_cast<uint8_t*>(pixGetData(pix.get()) + size_t(y) * pixGetWpl(pix.get()));
}

size_t BytesInRow(const CPix& pix)
{
    return pixGetWpl(pix.get()) * sizeof(l_uint32);
}

// The rows of an image in the width of the enlarged one, in sixteenths of a shade.
class CWidenedRows {
public:
    CWidenedRows(const CPix& gray, const CPix& enlarged) : gray_(gray), columns_(BytesInRow(enlarged))
    {
        const std::vector<CPosition> positions = FindPositions(WidthOf(gray), WidthOf(enlarged));
        for (int x = 0; x < WidthOf(enlarged); ++x)
            columns_[ByteOf(x)] = { ByteOf(positions[x].first), ByteOf(positions[x].second), positions[x].part };
        rows_.fill(std::vector<uint16_t>(columns_.size()));
    }

    // Stays until the next row but one is asked for.
    const uint16_t* Get(int y)
    {
        uint16_t* const wide = rows_[y % 2].data();
        if (std::exchange(rowsAtHand_[y % 2], y) == y)
            return wide;
        const uint8_t* const row = RowOf(gray_, y);
        for (size_t x = 0, count = columns_.size(); x < count; ++x) {
            const CPosition& column = columns_[x];
            wide[x] = uint16_t(Parts * row[column.first] + column.part * (row[column.second] - row[column.first]));
        }
        return wide;
    }

private:
    const CPix& gray_;
    std::vector<CPosition> columns_;
    // An even and an odd one.
    std::array<std::vector<uint16_t>, 2> rows_;
    std::array<int, 2> rowsAtHand_{ -1, -1 };
};

} // namespace

CPix Enlarge(const CPix& gray, float scale)
{
    // For these it rounds in another way.
    if (scale == 2 || scale == 4)
        return Own(pixScaleGrayLI(gray.get(), scale, scale));

    const int width = int(scale * float(WidthOf(gray)) + 0.5);
    const int height = int(scale * float(HeightOf(gray)) + 0.5);
    CPix enlarged = Own(pixCreateNoInit(width, height, 8));
    pixCopyResolution(enlarged.get(), gray.get());
    pixScaleResolution(enlarged.get(), scale, scale);

    CWidenedRows rows(gray, enlarged);
    const size_t bytesInRow = BytesInRow(enlarged);
    int y = 0;
    for (const CPosition& position : FindPositions(HeightOf(gray), height)) {
        const uint16_t *const upper = rows.Get(position.first), *const lower = rows.Get(position.second);
        const auto upperShare = uint16_t(Parts - position.part), lowerShare = uint16_t(position.part);
        uint8_t* const target = RowOf(enlarged, y++);
        for (size_t x = 0; x < bytesInRow; ++x) {
            const auto sum = uint16_t(upper[x] * upperShare + lower[x] * lowerShare + Parts * Parts / 2);
            target[x] = uint8_t(sum / (Parts * Parts));
        }
    }
    pixSetPadBits(enlarged.get(), 0);
    return enlarged;
}

} // namespace Kestrel

// Leptonica has the same, weighing four pixels for each new one. Here the rows are mixed first, many pixels at a time.
#include "Layout/Enlargement.h"

#include <algorithm>
#include <bit>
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

    std::vector<CPosition> columns = FindPositions(WidthOf(gray), width);
    for (CPosition& column : columns)
        column = { ByteOf(column.first), ByteOf(column.second), column.part };
    const auto rowOf = [](const CPix& pix, int y) {
        return reinterpret_cast<uint8_t*>(pixGetData(pix.get()) + size_t(y) * pixGetWpl(pix.get()));
    };
    std::vector<uint16_t> mixed(pixGetWpl(gray.get()) * sizeof(l_uint32));
    int y = 0;
    for (const CPosition& row : FindPositions(HeightOf(gray), height)) {
        const uint8_t* const upper = rowOf(gray, row.first);
        const uint8_t* const lower = rowOf(gray, row.second);
        for (size_t x = 0; x < mixed.size(); ++x)
            mixed[x] = uint16_t(upper[x] * (Parts - row.part) + lower[x] * row.part);
        uint8_t* const target = rowOf(enlarged, y++);
        for (int x = 0; x < width; ++x) {
            const CPosition& column = columns[x];
            const int sum = mixed[column.first] * (Parts - column.part) + mixed[column.second] * column.part;
            target[ByteOf(x)] = uint8_t((sum + Parts * Parts / 2) / (Parts * Parts));
        }
    }
    return enlarged;
}

} // namespace Kestrel

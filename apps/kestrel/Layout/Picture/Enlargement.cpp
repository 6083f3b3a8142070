// Leptonica has the same, weighing four pixels for each new one. Here each row is widened once, and the new rows are
// mixed of those, many pixels at a time.
#include "Layout/Picture/PictureSteps.h"

#include <algorithm>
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
    return x ^ 3;
}

uint8_t* RowOf(const CPix& pix, int y)
{
    return reinterpret_cast<uint8_t*>(pixGetData(pix.get()) + size_t(y) * pixGetWpl(pix.get()));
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

    std::vector<CPosition> columns(pixGetWpl(enlarged.get()) * sizeof(l_uint32)); // in the order of the bytes
    const std::vector<CPosition> positions = FindPositions(WidthOf(gray), width);
    for (int x = 0; x < width; ++x)
        columns[ByteOf(x)] = { ByteOf(positions[x].first), ByteOf(positions[x].second), positions[x].part };
    // The old rows around a new one, widened, in sixteenths of a shade.
    std::vector<uint16_t> upper(columns.size()), lower(columns.size());
    int rowsWidened = 0;
    int y = 0;
    for (const CPosition& position : FindPositions(HeightOf(gray), height)) {
        for (; rowsWidened < position.first + 2; ++rowsWidened) {
            upper.swap(lower);
            const uint8_t* const row = RowOf(gray, std::min(rowsWidened, HeightOf(gray) - 1));
            std::ranges::transform(columns, lower.begin(), [&](const CPosition& column) {
                return uint16_t(Parts * row[column.first] + column.part * (row[column.second] - row[column.first]));
            });
        }
        const auto upperShare = uint16_t(Parts - position.part), lowerShare = uint16_t(position.part);
        uint8_t* const target = RowOf(enlarged, y++);
        for (size_t x = 0, count = columns.size(); x < count; ++x) {
            const auto sum = uint16_t(upper[x] * upperShare + lower[x] * lowerShare + Parts * Parts / 2);
            target[x] = uint8_t(sum / (Parts * Parts));
        }
    }
    pixSetPadBits(enlarged.get(), 0);
    return enlarged;
}

} // namespace Kestrel

/*
 * Turns eight-bit PNG files, gray or red-green-blue and not interlaced, into gray images. Unwrap
 * checks the chunks and joins the packed data, which libdeflate unpacks in one call into the tail
 * of a block of memory. DecodeRows then undoes the filters row by row and writes the gray rows
 * from the start of that same block. Apart from this path, DropTransparentShade edits the bytes of
 * a PNG and decodes nothing.
 */
#include "Input/Decoders.h"

#include <arpa/inet.h>
#include <libdeflate.h>

#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <functional>
#include <optional>
#include <span>
#include <vector>

namespace Kestrel {
namespace {

// The parts of a file, and of each chunk in it.
constexpr size_t SignatureSize = 8, HeadSize = 8, CheckSize = 4;

// The values are the filter numbers of the PNG standard, 0 to 4, and DecodeRows casts the first
// byte of a row to this type, so their order counts.
enum class Filter : uint8_t { None, Left, Above, Average, Nearest };

struct CPlainPng {
    uint32_t width = 0;
    uint32_t height = 0;
    int channels = 0;
    CPoint resolution;
    std::string packedRows;
};

// Big-endian, and copied out because a chunk may start at an odd address. The caller must make
// sure of four bytes.
uint32_t ReadNumber(std::string_view bytes)
{
    uint32_t number = 0;
    std::memcpy(&number, bytes.data(), sizeof(number));
    return ntohl(number);
}

// False for a kind that is not plain.
bool ReadHeader(std::string_view header, CPlainPng& png)
{
    // Depth, colour type, compression, filter and interlacing, all of which must match. The
    // lengths are given because the zeros would end the strings.
    constexpr std::string_view GrayKind("\x08\0\0\0\0", 5);
    constexpr std::string_view ColorKind("\x08\x02\0\0\0", 5);
    if (header.size() != 13)
        return false;
    const std::string_view kind = header.substr(8);
    png.width = ReadNumber(header);
    png.height = ReadNumber(header.substr(4));
    png.channels = kind == GrayKind ? 1 : kind == ColorKind ? 3 : 0;
    return png.channels != 0;
}

CPoint ReadResolution(std::string_view scale)
{
    constexpr char Meter = 1;
    if (scale.size() != 9 || scale.back() != Meter)
        return {};
    // An inch is 127/5000 of a metre, and 2500 rounds to the nearest: 11811 per metre gives
    // 1502497 / 5000 = 300. The product may need more than 32 bits.
    const auto perInch = [](uint64_t perMeter) { return int((perMeter * 127 + 2500) / 5000); };
    return { perInch(ReadNumber(scale)), perInch(ReadNumber(scale.substr(4))) };
}

std::optional<CPlainPng> Unwrap(std::string_view bytes)
{
    CPlainPng png;
    for (bytes.remove_prefix(SignatureSize); bytes.size() >= HeadSize + CheckSize;) {
        const size_t size = ReadNumber(bytes);
        // At least 12 bytes are left here, so the subtraction cannot wrap.
        if (size > bytes.size() - HeadSize - CheckSize)
            return std::nullopt;
        const std::string_view name = bytes.substr(4, 4);
        const std::string_view data = bytes.substr(HeadSize, size);
        // The checksum covers the name and the data, which lie side by side, but not the length
        // before them.
        if (libdeflate_crc32(0, name.data(), name.size() + size) != ReadNumber(bytes.substr(HeadSize + size)))
            return std::nullopt;
        // Zero channels mean that no header was read yet: IHDR must be the first chunk, and no
        // later one may bear that name.
        const bool isFirst = png.channels == 0;
        if (isFirst != (name == "IHDR") || (isFirst && !ReadHeader(data, png)) || name == "tRNS")
            return std::nullopt;
        if (name == "pHYs")
            png.resolution = ReadResolution(data);
        else if (name == "IDAT")
            png.packedRows += data;
        bytes.remove_prefix(HeadSize + size + CheckSize);
    }
    return png;
}

// The estimate is left + above - corner, and the nearest of the three wins, ties going to left,
// then above. With 100, 110 and 105 the estimate is 105, the distances are 5, 5 and 0, and the
// corner is taken.
uint8_t PredictByNearest(int left, int above, int corner)
{
    const int fromLeft = std::abs(above - corner);
    const int fromAbove = std::abs(left - corner);
    const int fromCorner = std::abs(left + above - 2 * corner);
    return uint8_t(fromLeft <= fromAbove && fromLeft <= fromCorner ? left : fromAbove <= fromCorner ? above : corner);
}

// Adds to each byte what its neighbours in the same channel foretell.
template <int Channels, class Predict>
void AddPredictions(std::span<uint8_t> row, const uint8_t* above, Predict predict)
{
    uint8_t left[Channels]{}, corner[Channels]{};
    for (size_t x = 0; x < row.size(); x += Channels) {
        for (int channel = 0; channel < Channels; ++channel) {
            uint8_t& value = row[x + channel];
            value += predict(left[channel], above[x + channel], corner[channel]);
            left[channel] = value;
            corner[channel] = above[x + channel];
        }
    }
}

// The row comes in filtered and goes out restored. `above` must be the restored row before it, or
// zeros for the first. False for a filter byte above 4.
template <int Channels>
bool Restore(std::span<uint8_t> row, const uint8_t* above, Filter filter)
{
    switch (filter) {
    case Filter::None:
        return true;
    case Filter::Left:
        AddPredictions<Channels>(row, above, [](uint8_t left, uint8_t, uint8_t) { return left; });
        return true;
    case Filter::Above:
        std::transform(row.begin(), row.end(), above, row.begin(), std::plus<uint8_t>());
        return true;
    case Filter::Average:
        AddPredictions<Channels>(row, above, [](int left, int up, int) { return uint8_t((left + up) / 2); });
        return true;
    case Filter::Nearest:
        AddPredictions<Channels>(row, above, PredictByNearest);
        return true;
    }
    return false;
}

// The weights add up to 256, so white stays 255, and pure red gives 77 * 255 / 256 = 76.
template <int Channels>
void ToGray(std::span<const uint8_t> row, uint8_t* gray)
{
    if constexpr (Channels == 1)
        std::ranges::copy(row, gray);
    else
        for (size_t x = 0, width = row.size() / Channels; x < width; ++x)
            gray[x] = uint8_t((77 * row[Channels * x] + 150 * row[Channels * x + 1] + 29 * row[Channels * x + 2]) >> 8);
}

// The rows lie at the end of the memory that the gray ones fill from its start, which are shorter.
template <int Channels>
bool DecodeRows(std::span<const uint8_t> rows, const CPix& gray)
{
    std::vector<uint8_t> row(size_t(WidthOf(gray)) * Channels), above(row.size());
    const int wordsInRow = pixGetWpl(gray.get());
    l_uint32* words = pixGetData(gray.get());
    for (; !rows.empty(); rows = rows.subspan(1 + row.size()), words += wordsInRow) {
        std::ranges::copy(rows.subspan(1, row.size()), row.begin());
        if (!Restore<Channels>(row, above.data(), Filter(rows.front())))
            return false;
        // As between the lines of a page.
        if (row == above && words != pixGetData(gray.get())) {
            // The first row is left out: it may equal the zeros in `above`, but has no gray row
            // before it to copy.
            std::copy_n(words - wordsInRow, wordsInRow, words);
            continue;
        }
        // Makes the padding behind the last pixel white; ToGray then overwrites the bytes that
        // belong to the row.
        words[wordsInRow - 1] = ~l_uint32{};
        ToGray<Channels>(row, reinterpret_cast<uint8_t*>(words));
        // Leptonica keeps the first pixel in the highest byte.
        std::transform(words, words + wordsInRow, words, [](l_uint32 word) { return ntohl(word); });
        std::swap(row, above);
    }
    return true;
}

} // namespace

CPix DecodePlainPngAsGray(std::string_view bytes)
{
    const std::optional<CPlainPng> png = Unwrap(bytes);
    if (!png)
        return nullptr;
    const CPix gray = Own(pixCreateHeader(int(png->width), int(png->height), 8));
    pixSetResolution(gray.get(), png->resolution.x, png->resolution.y);
    const size_t size = (size_t(png->width) * png->channels + 1) * png->height;
    // Gray rows are padded to whole words and may outgrow the unpacked ones: five gray pixels take
    // 8 bytes against 6 with the filter byte. A spare word for each row keeps the writing behind
    // the reading.
    const size_t place = png->height * sizeof(l_uint32);
    const auto memory = static_cast<uint8_t*>(std::malloc(place + size));
    pixSetData(gray.get(), reinterpret_cast<l_uint32*>(memory));
    const std::unique_ptr<libdeflate_decompressor, decltype(&libdeflate_free_decompressor)> decompressor(
        libdeflate_alloc_decompressor(), libdeflate_free_decompressor);
    if (!memory || !decompressor)
        throw std::bad_alloc();
    const std::span rows(memory + place, size);
    // Without a place for the true size, libdeflate fails unless exactly `size` bytes come out.
    const bool isSound = libdeflate_zlib_decompress(decompressor.get(), png->packedRows.data(), png->packedRows.size(),
                                                    rows.data(), size, nullptr)
                             == LIBDEFLATE_SUCCESS
                         && (png->channels == 1 ? DecodeRows<1>(rows, gray) : DecodeRows<3>(rows, gray));
    if (!isSound)
        return nullptr;
    const size_t graySize = size_t(pixGetWpl(gray.get())) * sizeof(l_uint32) * png->height;
    // Gives back what lies behind the gray rows. The block may move, so the image gets the new
    // address.
    pixSetData(gray.get(), static_cast<l_uint32*>(std::realloc(memory, graySize)));
    return gray;
}

// Takes the tRNS chunk out of a gray PNG, in place. The other chunks stay valid, as each has its
// own checksum.
void DropTransparentShade(std::string& png)
{
    constexpr size_t ColorType = 25;
    constexpr char Gray = 0;
    const std::string_view bytes = png;
    if (bytes.size() <= ColorType || bytes[ColorType] != Gray)
        return;
    for (size_t place = SignatureSize; place + HeadSize <= bytes.size();) {
        const size_t size = HeadSize + ReadNumber(bytes.substr(place)) + CheckSize;
        const std::string_view name = bytes.substr(place + 4, 4);
        if (name == "IDAT")
            return;
        if (name == "tRNS") {
            // `bytes` looks into this string and is stale afterwards, hence the return.
            png.erase(place, size);
            return;
        }
        place += size;
    }
}

} // namespace Kestrel

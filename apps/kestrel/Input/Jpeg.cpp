#include "Input/Jpeg.h"

#include "Input/TiffDirectories.h"

#include <arpa/inet.h>
#include <turbojpeg.h>

#include <algorithm>
#include <memory>

namespace Kestrel {
namespace {

constexpr std::string_view NotesSignature("Exif\0\0", 6);

// They stand in one of the segments before the pixels.
std::string_view FindCameraNotes(std::string_view bytes)
{
    constexpr size_t HeadSize = 4; // 0xFF, the kind, and the length of the rest with these two bytes
    constexpr char Pixels = '\xDA';
    size_t place = 2;
    while (place + HeadSize <= bytes.size() && bytes[place] == '\xFF' && bytes[place + 1] != Pixels) {
        const std::string_view segment = bytes.substr(place + HeadSize);
        if (segment.starts_with(NotesSignature))
            return segment.substr(NotesSignature.size());
        place += 2 + (uint8_t(bytes[place + 2]) << 8 | uint8_t(bytes[place + 3]));
    }
    return {};
}

CPix TurnUpright(CPix pix, uint64_t orientation)
{
    struct CTurn {
        bool isMirrored;
        int quarters;
    };
    constexpr CTurn Turns[] = { { false, 0 }, { true, 0 },  { false, 2 }, { true, 2 },
                                { true, 3 },  { false, 1 }, { true, 1 },  { false, 3 } };
    if (orientation <= 1 || orientation > std::size(Turns))
        return pix;
    const auto [isMirrored, quarters] = Turns[orientation - 1];
    if (isMirrored)
        pix = Own(pixFlipLR(nullptr, pix.get()));
    return Own(pixRotateOrth(pix.get(), quarters));
}

// Null for a damaged file, and for the inks of a printer, which have no luminance.
CPix DecodeLuminance(const l_uint8* bytes, size_t size)
{
    const std::unique_ptr<void, decltype(&tjDestroy)> decoder(tjInitDecompress(), tjDestroy);
    CPoint extent, resolution;
    int sampling = 0, colors = 0;
    if (tjDecompressHeader3(decoder.get(), bytes, size, &extent.x, &extent.y, &sampling, &colors) != 0)
        return nullptr;
    const CPix gray = Own(pixCreateNoInit(extent.x, extent.y, 8));
    l_uint32* const words = pixGetData(gray.get());
    const int wordsInRow = pixGetWpl(gray.get());
    if (tjDecompress2(decoder.get(), bytes, size, reinterpret_cast<l_uint8*>(words), extent.x,
                      int(wordsInRow * sizeof(l_uint32)), extent.y, TJPF_GRAY, 0)
        != 0)
        return nullptr;
    // Leptonica keeps the first pixel in the highest byte.
    std::transform(words, words + size_t(wordsInRow) * extent.y, words, [](l_uint32 word) { return ntohl(word); });
    pixSetPadBits(gray.get(), 0);
    readResolutionMemJpeg(bytes, size, &resolution.x, &resolution.y);
    pixSetResolution(gray.get(), resolution.x, resolution.y);
    return gray;
}

} // namespace

CPix DecodeJpeg(std::string_view bytes)
{
    constexpr int OrientationTag = 0x112;
    const auto data = reinterpret_cast<const l_uint8*>(bytes.data());
    CPix pix = DecodeLuminance(data, bytes.size());
    if (!pix) {
        // Leptonica reads the inks, and what is left of a damaged page.
        PIX* const colored = pixReadMemJpeg(data, bytes.size(), 0, 1, nullptr, 0);
        if (colored == nullptr)
            return nullptr;
        pix = Own(colored);
    }
    const CTiffDirectories notes(FindCameraNotes(bytes));
    return TurnUpright(pix, notes.GetNumber(notes.First(), OrientationTag));
}

} // namespace Kestrel

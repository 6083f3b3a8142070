#include "Input/Decoders.h"

#include "Input/DecoderMessages.h"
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

// Mixes the inks of a printer, whose files keep the white that each of them leaves.
l_uint32 MixInks(l_uint32 inks)
{
    l_int32 red = 0, green = 0, blue = 0, black = 0;
    extractRGBAValues(inks, &red, &green, &blue, &black);
    l_uint32 mixed = 0;
    composeRGBPixel(red * black / White, green * black / White, blue * black / White, &mixed);
    return mixed;
}

// Gray where the file has a luminance, which the inks of a printer have not.
CDecodedImage DecodePixels(const l_uint8* bytes, size_t size)
{
    CPoint extent, resolution;
    int samples = 0, isYcck = 0, isCmyk = 0;
    if (readHeaderMemJpeg(bytes, size, &extent.x, &extent.y, &samples, &isYcck, &isCmyk) != 0)
        return {};
    const bool hasInks = isYcck || isCmyk;
    const CPix pix = Own(pixCreateNoInit(extent.x, extent.y, hasInks ? 32 : 8));
    pixSetAll(pix.get()); // what a damaged file lacks
    l_uint32* const words = pixGetData(pix.get());
    const int wordsInRow = pixGetWpl(pix.get());
    const std::unique_ptr<void, decltype(&tjDestroy)> decoder(tjInitDecompress(), tjDestroy);
    const bool isSound = tjDecompress2(decoder.get(), bytes, size, reinterpret_cast<l_uint8*>(words), extent.x,
                                       int(wordsInRow * sizeof(l_uint32)), extent.y, hasInks ? TJPF_CMYK : TJPF_GRAY, 0)
                         == 0;
    if (!isSound && tjGetErrorCode(decoder.get()) != TJERR_WARNING)
        return {};
    // Leptonica keeps the first pixel in the highest byte.
    std::transform(words, words + size_t(wordsInRow) * extent.y, words,
                   [&](l_uint32 word) { return hasInks ? MixInks(ntohl(word)) : ntohl(word); });
    pixSetPadBits(pix.get(), 0);
    readResolutionMemJpeg(bytes, size, &resolution.x, &resolution.y);
    pixSetResolution(pix.get(), resolution.x, resolution.y);
    return { pix, !isSound && TellsOfLoss(tjGetErrorStr2(decoder.get())) };
}

} // namespace

CDecodedImage DecodeJpeg(std::string_view bytes)
{
    constexpr int OrientationTag = 0x112;
    CDecodedImage image = DecodePixels(reinterpret_cast<const l_uint8*>(bytes.data()), bytes.size());
    const CTiffDirectories notes(FindCameraNotes(bytes));
    if (image.pix)
        image.pix = TurnUpright(image.pix, notes.GetNumber(notes.First(), OrientationTag));
    return image;
}

} // namespace Kestrel

/*
 * Decodes one page of a TIFF file in one of two ways. DecodeTiff looks into the page's directory
 * first: tiles or separate colour planes go through libtiff's RGBA reader, and the rest through
 * Leptonica. Meanwhile the message handlers note lost data in `hasLoss`, which goes out with the
 * image. The flag and the handlers belong to the whole process, so two decodes must not overlap.
 */
#include "Input/Decoders.h"

#include "Input/DecoderMessages.h"
#include "Input/TiffDirectories.h"

#include <sys/mman.h>
#include <tiffio.h>
#include <unistd.h>

#include <algorithm>
#include <cmath>
#include <cstdio>

namespace Kestrel {
namespace {

// Whether the library has told of lost data.
bool hasLoss = false;

void NoteError(thandle_t, const char* source, const char*, va_list)
{
    // Others tell of directories, and that of the next page is looked at too.
    constexpr std::string_view ReadersOfPixels[] = { "Decode", "JPEGLib", "TIFFFillStrip", "TIFFFillTile" };
    hasLoss |= std::ranges::any_of(
        ReadersOfPixels, [=](std::string_view reader) { return std::string_view(source).find(reader) != reader.npos; });
}

void NoteWarning(thandle_t, const char*, const char* format, va_list values)
{
    char message[256];
    std::vsnprintf(message, sizeof(message), format, values);
    hasLoss |= TellsOfLoss(message);
}

using CTiff = std::unique_ptr<TIFF, decltype(&TIFFClose)>;

CTiff Open(std::string_view bytes)
{
    // libtiff reads from a file in memory. TIFFClose closes it too, so only a failed opening has
    // to close it here.
    const int file = memfd_create("tiles", MFD_CLOEXEC);
    TIFF* const tiff =
        pwrite(file, bytes.data(), bytes.size(), 0) == ssize_t(bytes.size()) ? TIFFFdOpen(file, "tiles", "r") : nullptr;
    if (tiff == nullptr)
        close(file);
    return { tiff, TIFFClose };
}

// `Value` must be the very type that libtiff stores for the tag, as the call cannot check the
// pointer. A tag with neither a value nor a default leaves zero.
template <class Value>
Value Get(const CTiff& tiff, uint32_t tag)
{
    Value value{};
    TIFFGetFieldDefaulted(tiff.get(), tag, &value);
    return value;
}

// In pixels per inch: 118.11 per centimetre times 2.54 is 299.9994, which rounds to 300.
int GetResolution(const CTiff& tiff, uint32_t tag)
{
    constexpr float CentimetersInInch = 2.54F;
    const bool isMetric = Get<uint16_t>(tiff, TIFFTAG_RESOLUTIONUNIT) == RESUNIT_CENTIMETER;
    return int(std::lround(Get<float>(tiff, tag) * (isMetric ? CentimetersInInch : 1)));
}

// Image archives keep their pages in tiles, and programs for pictures keep the colours apart. Leptonica reads neither.
CPix DecodeTilesOrPlanes(std::string_view bytes, uint64_t place)
{
    const CTiff tiff = Open(bytes);
    if (!tiff || !TIFFSetSubDirectory(tiff.get(), place))
        return nullptr;
    const auto width = Get<uint32_t>(tiff, TIFFTAG_IMAGEWIDTH);
    const auto height = Get<uint32_t>(tiff, TIFFTAG_IMAGELENGTH);
    const CPix pix = Own(pixCreate(int(width), int(height), 32));
    pixSetResolution(pix.get(), GetResolution(tiff, TIFFTAG_XRESOLUTION), GetResolution(tiff, TIFFTAG_YRESOLUTION));
    // At 32 bits each pixel fills one word and the rows have no padding, as this raster needs. The
    // last argument makes the reader stop and fail at the first error.
    if (!TIFFReadRGBAImageOriented(tiff.get(), width, height, pixGetData(pix.get()), ORIENTATION_TOPLEFT, true))
        return nullptr;
    // The library puts red into the lowest byte, and Leptonica into the highest.
    pixEndianByteSwap(pix.get());
    uint16_t extraSamples = 0;
    const uint16_t* kinds = nullptr;
    if (TIFFGetField(tiff.get(), TIFFTAG_EXTRASAMPLES, &extraSamples, &kinds) && extraSamples > 0)
        pixSetSpp(pix.get(), 4); // with transparency
    // Two-level pages were widened to 32 bits above and go back to one, where values below 128
    // become ink.
    if (Get<uint16_t>(tiff, TIFFTAG_BITSPERSAMPLE) == 1)
        return Own(pixConvertTo1(pix.get(), 128));
    return pix;
}

CPix DecodeStrips(std::string_view bytes, size_t place)
{
    // Leptonica moves `place` on to the next page, but that changes just this copy.
    PIX* const pix = pixReadMemFromMultipageTiff(reinterpret_cast<const l_uint8*>(bytes.data()), bytes.size(), &place);
    return pix ? Own(pix) : nullptr;
}

} // namespace

CDecodedImage DecodeTiff(std::string_view bytes, uint64_t place)
{
    hasLoss = false;
    TIFFSetErrorHandlerExt(NoteError);
    TIFFSetWarningHandlerExt(NoteWarning);
    const CTiffDirectories directories(bytes);
    const bool hasTiles = directories.GetNumber(place, TIFFTAG_TILEWIDTH) != 0;
    // With a single sample there is nothing to keep apart, whatever the file says of planes.
    const bool hasPlanes = directories.GetNumber(place, TIFFTAG_SAMPLESPERPIXEL) > 1
                           && directories.GetNumber(place, TIFFTAG_PLANARCONFIG) == PLANARCONFIG_SEPARATE;
    const CPix pix = hasTiles || hasPlanes ? DecodeTilesOrPlanes(bytes, place) : DecodeStrips(bytes, place);
    return { pix, hasLoss };
}

} // namespace Kestrel

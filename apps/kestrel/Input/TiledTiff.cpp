/*
 * Decodes the page whose directory stands at a given byte of a TIFF file. The bytes go into a file
 * in memory, from which libtiff makes 32-bit pixels. These are reordered for Leptonica, and
 * two-level pages are brought back to one bit.
 */
#include "Input/TiledTiff.h"

#include <sys/mman.h>
#include <tiffio.h>
#include <unistd.h>

#include <cmath>

namespace Kestrel {
namespace {

using CTiff = std::unique_ptr<TIFF, decltype(&TIFFClose)>;

CTiff Open(std::string_view bytes)
{
    const int file = memfd_create("tiles", MFD_CLOEXEC);
    TIFF* const tiff =
        pwrite(file, bytes.data(), bytes.size(), 0) == ssize_t(bytes.size()) ? TIFFFdOpen(file, "tiles", "r") : nullptr;
    // An open TIFF closes the file itself.
    if (tiff == nullptr)
        close(file);
    return { tiff, TIFFClose };
}

template <class Value>
Value Get(const CTiff& tiff, uint32_t tag)
{
    // Stays zero if the tag has neither a value nor a default.
    Value value{};
    TIFFGetFieldDefaulted(tiff.get(), tag, &value);
    return value;
}

// In pixels per inch, so 118.11 per centimetre gives 300.
int GetResolution(const CTiff& tiff, uint32_t tag)
{
    constexpr float CentimetersInInch = 2.54F;
    const bool isMetric = Get<uint16_t>(tiff, TIFFTAG_RESOLUTIONUNIT) == RESUNIT_CENTIMETER;
    return int(std::lround(Get<float>(tiff, tag) * (isMetric ? CentimetersInInch : 1)));
}

} // namespace

CPix DecodeTiledTiff(std::string_view bytes, uint64_t place)
{
    const CTiff tiff = Open(bytes);
    if (!tiff || !TIFFSetSubDirectory(tiff.get(), place))
        return nullptr;
    const auto width = Get<uint32_t>(tiff, TIFFTAG_IMAGEWIDTH);
    const auto height = Get<uint32_t>(tiff, TIFFTAG_IMAGELENGTH);
    const CPix pix = Own(pixCreate(int(width), int(height), 32));
    pixSetResolution(pix.get(), GetResolution(tiff, TIFFTAG_XRESOLUTION), GetResolution(tiff, TIFFTAG_YRESOLUTION));
    // Fails at the first damaged tile instead of going on, as the last argument asks.
    if (!TIFFReadRGBAImageOriented(tiff.get(), width, height, pixGetData(pix.get()), ORIENTATION_TOPLEFT, true))
        return nullptr;
    // The library puts red into the lowest byte, and Leptonica into the highest.
    pixEndianByteSwap(pix.get());
    if (Get<uint16_t>(tiff, TIFFTAG_BITSPERSAMPLE) == 1)
        return Own(pixConvertTo1(pix.get(), 128));
    return pix;
}

} // namespace Kestrel

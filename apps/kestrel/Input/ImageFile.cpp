/*
 * Reads an image file into memory, finds its pages, and decodes them on demand into pictures of
 * plain depth with square pixels. The constructor settles the format and the places of the pages,
 * on which DecodePage then relies. DecodePage checks the size in the header, decodes, and has
 * ToScannedPage judge the resolution and even out the pixels. ToFile leads back from such a
 * picture to the pixels of the file.
 */
#include "Input/ImageFile.h"

#include "Input/DecoderMessages.h"
#include "Input/TiffDirectories.h"
#include "Pdf/PdfDocument.h"

#include <Kestrel/PageImage.h>

#include <cerrno>
#include <cstdio>
#include <filesystem>
#include <system_error>
#include <tiffio.h>

namespace Kestrel {
namespace {

constexpr size_t SignatureSize = 12;
constexpr int MinResolution = 73; // programs write 72 when they do not know
constexpr int MaxResolution = 2400;
constexpr int MaxPixelAspect = 4;
constexpr const char* DamagedImage = "the image is damaged or cut short";

const l_uint8* DataOf(const std::string& bytes)
{
    return reinterpret_cast<const l_uint8*>(bytes.data());
}

// Leaves 1, 8 or 32 bits. The colour map goes first, since without it the pixel values would be
// taken for shades; then alpha is removed, and the remaining depths, such as 2, 4 or 16, become 8.
CPix ToPlainDepth(CPix pix)
{
    if (pixGetColormap(pix.get()))
        pix = Own(pixRemoveColormap(pix.get(), REMOVE_CMAP_BASED_ON_SRC));
    if (pixGetSpp(pix.get()) == 4)
        pix = Own(pixRemoveAlpha(pix.get()));
    const int depth = pixGetDepth(pix.get());
    if (depth == 24)
        return Own(pixConvert24To32(pix.get()));
    return depth == 1 || depth == 8 || depth == 32 ? std::move(pix) : Own(pixConvertTo8(pix.get(), false));
}

CScannedPage ToScannedPage(CPix pix)
{
    // The size is taken before the picture is moved away below, and stays that of the file even if
    // the picture is scaled.
    const CPoint size{ pixGetWidth(pix.get()), pixGetHeight(pix.get()) };
    const int across = pixGetXRes(pix.get());
    const int down = pixGetYRes(pix.get());
    // A resolution is believed if the finer one lies between 73 and 2400 and is at most four times
    // the coarser. A file that gives none has 0 here and fails the first test.
    const auto [coarse, fine] = std::minmax(across, down);
    const bool isBelievable = fine >= MinResolution && fine <= MaxResolution && fine <= MaxPixelAspect * coarse;
    CheckPageGeometry(size.x, size.y, MinResolution);

    CScannedPage page{ ToPlainDepth(std::move(pix)), isBelievable ? std::optional(fine) : std::nullopt, size };
    // A fax has fewer rows than columns in an inch.
    if (isBelievable && 10 * coarse < 9 * fine) {
        // The coarser direction is stretched to the finer. A fax of 204 by 98 dpi with 1100 rows
        // gets 1100 * 204 / 98 = 2289 rows and keeps its columns. The size is checked again
        // because this adds pixels. Differences of up to a tenth are left alone.
        const CPoint square{ size.x * fine / across, size.y * fine / down };
        CheckPageGeometry(square.x, square.y, fine);
        page.pix = Own(pixScaleToSize(page.pix.get(), square.x, square.y));
    }
    return page;
}

} // namespace

CRect CScannedPage::ToFile(const CRect& rect) const
{
    // Left and top are rounded down, right and bottom up, so that nothing of the rectangle is
    // lost. With 1100 rows in the file and 2289 in the picture, rows 1000 to 1010 become 480 to
    // 486.
    const int width = pixGetWidth(pix.get());
    const int height = pixGetHeight(pix.get());
    const CRect scaled(rect.left * fileSize.x / width, rect.top * fileSize.y / height,
                       (rect.right * fileSize.x + width - 1) / width, (rect.bottom * fileSize.y + height - 1) / height);
    return scaled & CRect(0, 0, fileSize.x, fileSize.y);
}

std::string ReadFile(const std::string& path)
{
    // Standard input is not ours to close.
    const auto closeUnlessInput = [](FILE* file) { file == stdin || std::fclose(file); };
    const std::unique_ptr<FILE, decltype(closeUnlessInput)> file(path == "-" ? stdin : std::fopen(path.c_str(), "rb"));
    std::string bytes;
    char buffer[64 * 1024];
    // If the file could not be opened, the count is 0 and the loop does not run, so that both
    // kinds of failure are reported below.
    while (const size_t count = file ? std::fread(buffer, 1, sizeof(buffer), file.get()) : 0)
        bytes.append(buffer, count);
    if (!file || std::ferror(file.get()))
        throw std::runtime_error(std::generic_category().message(errno));
    return bytes;
}

bool IsImageOrPdf(const std::string& path)
{
    std::error_code ignored;
    l_int32 format = IFF_UNKNOWN;
    // The error code keeps a path that cannot be examined from throwing; it just counts as no
    // image.
    if (!std::filesystem::is_regular_file(path, ignored) || findFileFormat(path.c_str(), &format) != 0)
        return false;
    // The signatures of these two are mere letters, with which a text may begin as well.
    if (format == IFF_PNM || format == IFF_BMP)
        return pixReadHeader(path.c_str(), nullptr, nullptr, nullptr, nullptr, nullptr, nullptr) == 0;
    return format != IFF_UNKNOWN;
}

CImageFile::CImageFile(const std::string& path) : bytes_(ReadFile(path))
{
    if (bytes_.empty())
        throw std::runtime_error("the file is empty");
    // The places stay empty, so PageCount is 0, and the caller has to look at Bytes.
    if (HasPdfSignature(bytes_))
        return;

    // The search for a signature needs 12 bytes. A shorter file keeps the unknown format and is
    // refused below.
    if (bytes_.size() >= SignatureSize)
        findFileFormatBuffer(DataOf(bytes_), &format_);
    if (format_ == IFF_UNKNOWN)
        throw std::runtime_error("not a TIFF, PNG, JPEG, PNM or PDF file");
    if (format_ == IFF_PNG)
        DropTransparentShade(bytes_);

    // Other formats get a single place of 0, which DecodeAt does not use for them.
    places_ = L_FORMAT_IS_TIFF(format_) ? CTiffDirectories(bytes_).FindAll() : std::vector<uint64_t>(1);
    if (places_.empty())
        throw std::runtime_error(DamagedImage);
    // Archives keep smaller copies of a page behind it.
    std::erase_if(places_, [&](uint64_t place) {
        constexpr int SubfileTag = 254;
        // The first page stays whatever its flags say, so the list cannot become empty, and
        // front() keeps its value while others are removed.
        return place != places_.front()
               && (CTiffDirectories(bytes_).GetNumber(place, SubfileTag) & FILETYPE_REDUCEDIMAGE) != 0;
    });
}

CScannedPage CImageFile::DecodePage(int number) const
{
    // A number outside 1 to PageCount makes at() throw; 0 wraps round to a huge index.
    const uint64_t place = places_.at(number - 1);
    // Standard error is restored when this goes out of scope, also by an exception, so the
    // caller's own report is seen.
    const CPrintedMessages muted;
    // Decoding would first allocate all the pixels.
    if (const std::optional<CPoint> size = ReadPageSize(place))
        CheckPageGeometry(size->x, size->y, MinResolution);
    const CDecodedImage image = DecodeAt(place);
    if (!image.pix)
        throw std::runtime_error(DamagedImage);
    CScannedPage page = ToScannedPage(image.pix);
    page.isIncomplete = image.isIncomplete;
    return page;
}

std::optional<CPoint> CImageFile::ReadPageSize(uint64_t place) const
{
    constexpr int WidthTag = 256;
    constexpr int HeightTag = 257;
    if (L_FORMAT_IS_TIFF(format_)) {
        const CTiffDirectories directories(bytes_);
        const uint64_t width = directories.GetNumber(place, WidthTag);
        const uint64_t height = directories.GetNumber(place, HeightTag);
        // A width or height of 0 counts as unknown. DecodePage then skips its early check, and the
        // size is checked in ToScannedPage, after decoding.
        return width && height ? std::optional(CPoint{ int(width), int(height) }) : std::nullopt;
    }
    CPoint size;
    if (pixReadHeaderMem(DataOf(bytes_), bytes_.size(), nullptr, &size.x, &size.y, nullptr, nullptr, nullptr) != 0)
        return std::nullopt;
    return size;
}

CDecodedImage CImageFile::DecodeAt(uint64_t place) const
{
    if (L_FORMAT_IS_TIFF(format_))
        return DecodeTiff(bytes_, place);
    if (format_ == IFF_JFIF_JPEG)
        return DecodeJpeg(bytes_);
    // Null here means a PNG of another kind or a damaged one, and Leptonica's general reader below
    // gets its turn.
    if (const CPix gray = format_ == IFF_PNG ? DecodePlainPngAsGray(bytes_) : nullptr)
        return { gray };
    PIX* const pix = pixReadMem(DataOf(bytes_), bytes_.size());
    return { pix ? Own(pix) : nullptr };
}

} // namespace Kestrel

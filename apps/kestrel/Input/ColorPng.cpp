/*
 * Decodes a plain 8-bit RGB PNG from memory into a gray Leptonica picture, holding just one row of
 * colour at a time. The constructor sets up libpng to draw its input from the given bytes; Decode
 * then reads the header, refuses other kinds, and converts row after row. Errors in libpng jump
 * back into ReadHeader or ReadRow, which turn them into false, and Decode into null.
 */
#include "Input/ColorPng.h"

#include <png.h>

#include <cstring>
#include <vector>

namespace Kestrel {
namespace {

constexpr int Channels = 3;

// The weights add up to 256, so the shift by 8 keeps the range: white gives 255 * 256 >> 8 = 255.
// The target needs one byte for every three in the row.
void ToGray(const std::vector<uint8_t>& colors, uint8_t* gray)
{
    for (size_t x = 0, width = colors.size() / Channels; x < width; ++x) {
        const uint8_t* const pixel = &colors[Channels * x];
        gray[x] = uint8_t((77 * pixel[0] + 150 * pixel[1] + 29 * pixel[2]) >> 8);
    }
}

// libpng leaves a failed call by a long jump, so the functions that call it hold nothing that needs destroying.
class CPngDecoder {
public:
    explicit CPngDecoder(std::string_view bytes)
        : rest_(bytes),
          png_(png_create_read_struct(PNG_LIBPNG_VER_STRING, nullptr, nullptr, nullptr)),
          info_(png_create_info_struct(png_))
    {
        if (info_ == nullptr)
            throw std::bad_alloc();
        // libpng keeps the address of rest_, so the object must stay where it is, and copying is
        // ruled out.
        png_set_read_fn(png_, &rest_, Supply);
    }
    CPngDecoder(const CPngDecoder&) = delete;
    ~CPngDecoder() { png_destroy_read_struct(&png_, &info_, nullptr); }

    CPix Decode()
    {
        if (!ReadHeader() || !IsPlainColor())
            return nullptr;
        CPix gray =
            Own(pixCreateNoInit(int(png_get_image_width(png_, info_)), int(png_get_image_height(png_, info_)), 8));
        pixSetResolution(gray.get(), int(png_get_x_pixels_per_inch(png_, info_)),
                         int(png_get_y_pixels_per_inch(png_, info_)));
        // The vector lives here and not in ReadRow, where a long jump could pass over its
        // destructor.
        std::vector<uint8_t> row(size_t(WidthOf(gray)) * Channels);
        for (int y = 0; y < HeightOf(gray); ++y) {
            if (!ReadRow(row.data()))
                return nullptr;
            ToGray(row, reinterpret_cast<uint8_t*>(pixGetData(gray.get()) + size_t(y) * pixGetWpl(gray.get())));
        }
        // Leptonica keeps the leftmost pixel in the highest byte of a 32-bit word, so bytes
        // written in reading order are swapped on little-endian machines. The padding is set after
        // that, or it would overwrite pixels; it needs setting because the picture was created
        // without clearing.
        pixEndianByteSwap(gray.get());
        pixSetPadBits(gray.get(), 1);
        return gray;
    }

private:
    static void Supply(png_structp png, png_bytep target, size_t size)
    {
        std::string_view& rest = *static_cast<std::string_view*>(png_get_io_ptr(png));
        // png_error does not return, so the copy below never reads past the end.
        if (size > rest.size())
            png_error(png, "cut short");
        std::memcpy(target, rest.data(), size);
        rest.remove_prefix(size);
    }

    bool ReadHeader()
    {
        // The jump target must belong to a function that is still running, so ReadHeader and
        // ReadRow each set their own.
        if (setjmp(png_jmpbuf(png_)))
            return false;
        png_read_info(png_, info_);
        return true;
    }

    bool ReadRow(uint8_t* row)
    {
        if (setjmp(png_jmpbuf(png_)))
            return false;
        png_read_row(png_, row, nullptr);
        return true;
    }

    // The row buffer has three bytes for each pixel, which alpha or 16-bit samples would overrun.
    // Interlaced rows would need several passes.
    bool IsPlainColor() const
    {
        return png_get_color_type(png_, info_) == PNG_COLOR_TYPE_RGB && png_get_bit_depth(png_, info_) == 8
               && png_get_interlace_type(png_, info_) == PNG_INTERLACE_NONE
               && png_get_valid(png_, info_, PNG_INFO_tRNS) == 0;
    }

    std::string_view rest_;
    png_structp png_;
    png_infop info_;
};

} // namespace

CPix DecodeColorPngAsGray(std::string_view bytes)
{
    return CPngDecoder(bytes).Decode();
}

} // namespace Kestrel

#include "Input/Jpeg.h"

#include "Input/TiffDirectories.h"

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

} // namespace

CPix DecodeJpeg(std::string_view bytes)
{
    constexpr int OrientationTag = 0x112;
    const auto decode = [&](int hint) {
        return pixReadMemJpeg(reinterpret_cast<const l_uint8*>(bytes.data()), bytes.size(), 0, 1, nullptr, hint);
    };
    PIX* pix = decode(L_JPEG_READ_LUMINANCE);
    // The inks of a printer have none.
    if (pix == nullptr)
        pix = decode(0);
    const CTiffDirectories notes(FindCameraNotes(bytes));
    return pix ? TurnUpright(Own(pix), notes.GetNumber(notes.First(), OrientationTag)) : nullptr;
}

} // namespace Kestrel

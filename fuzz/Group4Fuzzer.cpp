// A Group 4 stream is either refused, or decodes to a sound image that survives being coded again.
#include "Images/Bases/Group4.h"

#include <cstdlib>

using namespace Kestrel;

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size)
{
    if (size < 3)
        return 0;
    const int width = 1 + (data[0] << 8 | data[1]) % MaxRLEImageSide;
    const int height = 1 + data[2];
    CRLEImage image;
    try {
        image = DecodeGroup4({ data + 3, size - 3 }, width, height);
    } catch (const Vsk::CCheckException&) {
        return 0;
    }
    if (!image.IsValid() || DecodeGroup4(EncodeGroup4(image), width, height) != image)
        std::abort();
    return 0;
}

#include "Layout/Picture/RaggedPrint.h"

namespace Kestrel {

CPix SmoothRaggedPrint(PIX* picture)
{
    constexpr int Reach = 2; // in pixels, to each side
    constexpr int Ink = 102; // where three fifths of the surroundings are black
    const CPix gray = Own(pixConvertTo8(picture, 0));
    return Binarize(Own(pixBlockconvGray(gray.get(), nullptr, Reach, Reach)), Ink);
}

} // namespace Kestrel

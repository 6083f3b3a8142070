#include "Lines/Filter/PrepareLineImage.h"

namespace Kestrel {

void PrepareLineImage(CLineParams& params, CRLEImage& image)
{
    // A CMC-7 character is seven separate bars.
    if (const int barGap = params.xHeight / 15; params.textType.Has(TextType::Cmc7) && barGap > 0) {
        image.DilateRight(2 * barGap);
    }
}

} // namespace Kestrel

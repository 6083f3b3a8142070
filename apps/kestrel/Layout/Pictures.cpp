#include "Layout/Pictures.h"
#include "Layout/Opening.h"

#include <algorithm>
#include <utility>

namespace Kestrel {

bool IsPictureSized(const CBlob& blob, int letterSize)
{
    const auto [shorter, longer] = std::minmax({ blob.Width(), blob.Height() });
    return longer > 12 * letterSize && shorter > 4 * letterSize;
}

void FreeLettersFromPictures(std::vector<CBlob>& blobs, int letterSize)
{
    // No stroke of a heading is as long.
    const int length = 6 * letterSize;
    std::vector<CBlob> freed;
    for (CBlob& blob : blobs) {
        if (!IsPictureSized(blob, letterSize))
            continue;
        const CPix solid = Open(blob.pixels, length, 2);
        const CRect picture = MakeBlob(solid, blob.scanBox.TopLeft()).scanBox;
        const auto sticksOut = [&](const CRect& box) {
            return 2 * std::max(picture.top - box.top, box.bottom - picture.bottom) > letterSize;
        };
        if (picture.IsEmpty() || !sticksOut(blob.scanBox))
            continue;
        const CPix rest = Own(pixCopy(nullptr, blob.pixels.get()));
        for (CBlob& part : FindBlobs(Own(pixSubtract(nullptr, blob.pixels.get(), solid.get())))) {
            const CRect place = std::exchange(part.scanBox, part.box.Shifted(blob.scanBox.left, blob.scanBox.top));
            if (sticksOut(part.scanBox)) {
                pixRasterop(rest.get(), place.left, place.top, place.Width(), place.Height(),
                            PIX_DST & PIX_NOT(PIX_SRC), part.pixels.get(), 0, 0);
                freed.push_back(std::move(part));
            }
        }
        blob = MakeBlob(rest, blob.scanBox.TopLeft());
    }
    blobs.insert(blobs.end(), freed.begin(), freed.end());
}

} // namespace Kestrel

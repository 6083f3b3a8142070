/*
 * Tells pictures from print by their size in letters, joins their boxes, and cuts loose the
 * letters that touch them. Whatever IsPictureSized rejects is left alone by both searches.
 * FindPictures only reports boxes, while FreeLettersFromPictures changes the blobs: touching
 * letters become blobs of their own, and the picture keeps the rest.
 */
#include "Layout/Pictures.h"
#include "Layout/Opening.h"

#include <algorithm>
#include <utility>

namespace Kestrel {

bool IsPictureSized(const CBlob& blob, int letterSize)
{
    const auto [shorter, longer] = std::minmax({ blob.Width(), blob.Height() });
    // For letters of 20 pixels, that is over 240 one way and over 80 the other.
    return longer > 12 * letterSize && shorter > 4 * letterSize;
}

std::vector<CRect> FindPictures(std::span<const CBlob> blobs, const CRect& page, int letterSize)
{
    // The border of a page and the frame around a text are thin, or leave room for the text.
    constexpr double MinFill = 0.2;
    constexpr double MaxShareOfPage = 0.25;
    std::vector<CRect> pictures;
    for (const CBlob& blob : blobs) {
        if (!IsPictureSized(blob, letterSize) || blob.Fill() < MinFill)
            continue;
        CRect picture = blob.scanBox;
        for (auto other = pictures.begin(); other != pictures.end();) {
            if (other->Inflated(letterSize, letterSize).Intersects(picture)) {
                picture |= *other;
                pictures.erase(other);
                // The grown box may now reach pictures already passed, so the search starts over.
                other = pictures.begin();
            } else {
                ++other;
            }
        }
        pictures.push_back(picture);
    }
    // Judged after the joining, so pieces that are small alone can be too large together.
    std::erase_if(pictures,
                  [&](const CRect& picture) { return double(picture.Area()) > MaxShareOfPage * double(page.Area()); });
    return pictures;
}

void FreeLettersFromPictures(std::vector<CBlob>& blobs, int letterSize)
{
    // No stroke of a heading is as long.
    const int length = 6 * letterSize;
    std::vector<CBlob> freed;
    for (CBlob& blob : blobs) {
        if (!IsPictureSized(blob, letterSize))
            continue;
        // Only black that is 6 letters long and 2 pixels high survives, which leaves the body of
        // the picture without the letters.
        const CPix solid = Open(blob.pixels, length, 2);
        const CRect picture = MakeBlob(solid, blob.scanBox.TopLeft()).scanBox;
        const auto sticksOut = [&](const CRect& box) {
            // For letters of 20 pixels, more than 10 must lie above or below the body.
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
    // Added only now, as growing the vector would invalidate the reference the loop holds.
    blobs.insert(blobs.end(), freed.begin(), freed.end());
}

} // namespace Kestrel

#include "Layout/Picture/Pictures.h"

#include "Layout/Ink/TextChains.h"

#include <algorithm>

namespace Kestrel {

bool IsPictureSized(const CBlob& blob, int letterSize)
{
    const auto [shorter, longer] = std::minmax({ blob.Width(), blob.Height() });
    return longer > 12 * letterSize && shorter > 4 * letterSize;
}

std::vector<CRect> FindPictures(std::span<const CBlob> blobs, const CRect& page, int letterSize)
{
    // The border of a page and the frame around a text are thin, or leave room for the text.
    constexpr double MinFill = 0.2;
    constexpr double MaxShareOfPage = 0.25;
    struct CPicture {
        CRect box;
        double ink = 0;
    };
    const auto isTooLarge = [&](const CRect& box) { return double(box.Area()) > MaxShareOfPage * double(page.Area()); };
    std::vector<CPicture> pictures;
    for (const CBlob& blob : blobs) {
        if (!IsPictureSized(blob, letterSize) || isTooLarge(blob.scanBox))
            continue;
        CPicture picture{ blob.scanBox, double(blob.ink) };
        const auto isNear = [&](const CPicture& other) {
            return other.box.Inflated(letterSize, letterSize).Intersects(picture.box);
        };
        for (auto near = pictures.begin(); (near = std::ranges::find_if(pictures, isNear)) != pictures.end();) {
            picture.box |= near->box;
            picture.ink += near->ink;
            pictures.erase(near);
        }
        pictures.push_back(picture);
    }
    std::vector<CRect> boxes;
    for (const CPicture& picture : pictures)
        // The rings of a pattern are thin, but fill their picture together.
        if (!isTooLarge(picture.box) && picture.ink >= MinFill * double(picture.box.Area()))
            boxes.push_back(picture.box);
    return boxes;
}

void RemovePictures(std::vector<CBlob>& blobs, const CRect& page, int letterSize)
{
    for (CRect picture : FindPictures(blobs, page, letterSize)) {
        // Cut off at the sides, the rings of a pattern may be too narrow for pictures, but no character is as high.
        const auto isRim = [&](const CBlob& blob) {
            const CRect& box = blob.scanBox;
            return blob.Height() > 4 * letterSize && box.top >= picture.top - letterSize
                   && box.bottom <= picture.bottom + letterSize && !picture.Contains(box)
                   && picture.Inflated(letterSize, 0).Intersects(box);
        };
        for (auto rim = std::ranges::find_if(blobs, isRim); rim != blobs.end();
             rim = std::ranges::find_if(blobs, isRim))
            picture |= rim->scanBox;
        const CRect reach = picture.Inflated(letterSize, letterSize);
        std::erase_if(blobs, [&](const CBlob& blob) { return reach.Contains(blob.scanBox); });
    }
}

void FreeTextFromPictures(std::vector<CBlob>& blobs, double slope, int letterSize)
{
    const size_t count = blobs.size();
    std::vector<size_t> pictures; // of the parts that follow the blobs
    for (size_t index = 0; index < count; ++index) {
        const CBlob picture = blobs[index];
        if (!IsPictureSized(picture, letterSize))
            continue;
        // A screen has finer holes than letters, and no word is as solid as the rest of a picture.
        const int hole = letterSize / 4;
        const CPix closed = Own(pixCloseSafeBrick(nullptr, picture.pixels.get(), hole, hole));
        const CPix solid = Open(closed, 6 * letterSize, letterSize);
        // A drawing has none.
        if (2 * CountInk(solid) < picture.ink)
            continue;
        for (CBlob& part : FindBlobs(Own(pixSubtract(nullptr, picture.pixels.get(), solid.get())))) {
            const auto [top, bottom] = FindEdges(solid, (part.box.left + part.box.right) / 2);
            if (const int middle = (part.box.top + part.box.bottom) / 2; middle < top || middle > bottom) {
                part.scanBox = part.box.Shifted(picture.scanBox.left, picture.scanBox.top);
                part.box = Level(part.scanBox, slope);
                blobs.push_back(std::move(part));
                pictures.push_back(index);
            }
        }
    }
    if (pictures.empty())
        return;
    std::vector<CBlob> freed;
    for (const CBlob* letter : FindLettersOfWords(blobs)) {
        const CRect& box = letter->scanBox;
        if (const size_t index = letter - blobs.data(); index >= count) {
            CBlob& picture = blobs[pictures[index - count]];
            Erase(picture.pixels, letter->pixels, box.left - picture.scanBox.left, box.top - picture.scanBox.top);
            picture = MakeBlob(picture.pixels, picture.scanBox.TopLeft());
            picture.box = Level(picture.scanBox, slope);
            freed.push_back(*letter);
        }
    }
    blobs.resize(count);
    std::ranges::move(freed, std::back_inserter(blobs));
}

} // namespace Kestrel

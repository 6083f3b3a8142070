/*
 * Puts together letters that were printed as separate dots or bars. The ink is thickened until the
 * dots touch, at two reaches, and the result with the most text ink is kept if it clearly beats
 * the pieces as they came.
 */
#include "Layout/Picture/PictureSteps.h"

#include "Layout/Ink/TextChains.h"
#include "Layout/Median.h"

namespace Kestrel {

std::optional<std::vector<CBlob>> JoinDots(const CPix& bilevel, std::span<const CBlob> blobs)
{
    constexpr int MaxDotSize = 12;
    constexpr size_t MinDots = 100;
    CBlobList dots;
    int64_t dotInk = 0;
    int64_t allInk = 0;
    for (const CBlob& blob : blobs) {
        allInk += blob.ink;
        // Thin bars count as dots however long they are: 5 by 40 does, 7 by 13 does not.
        if (std::min(blob.Width(), blob.Height()) <= MaxDotSize / 2
            || std::max(blob.Width(), blob.Height()) <= MaxDotSize) {
            dots.push_back(&blob);
            dotInk += blob.ink;
        }
    }
    if (dots.size() < MinDots || 4 * dotInk < allInk)
        return std::nullopt;
    const int dotSize =
        std::max(3, Median(dots, [](const CBlob* dot) { return std::min(dot->Width(), dot->Height()); }));
    std::optional<std::vector<CBlob>> best;
    int64_t bestInk = CountTextInk(blobs) + dotInk / 3;
    // The bars of a cheque's digits stand further apart than the dots of a printer.
    for (const int reach : { dotSize, 2 * dotSize }) {
        // For dots of 4 pixels this closes gaps of up to 3, then 7 pixels across, but 3 down both
        // times, which keeps lines apart.
        std::vector<CBlob> letters = FindBlobs(Own(pixDilateBrick(nullptr, bilevel.get(), reach, dotSize)));
        // Worn print breaks into crumbs too, but those of whole words join.
        const auto isWord = [](const CBlob& letter) { return letter.Width() > 2 * letter.Height(); };
        if (3 * letters.size() > blobs.size() || 4 * std::ranges::count_if(letters, isWord) > std::ssize(letters))
            continue;
        // Cuts the thickened shapes back to the real ink, without which the count below would
        // favor the wider reach.
        for (CBlob& letter : letters) {
            const CPix ink = Clip(bilevel, letter.scanBox);
            letter = MakeBlob(Own(pixAnd(nullptr, ink.get(), letter.pixels.get())), letter.scanBox.TopLeft());
        }
        if (const int64_t ink = CountTextInk(letters); ink > bestInk) {
            best = std::move(letters);
            bestInk = ink;
        }
    }
    return best;
}

} // namespace Kestrel

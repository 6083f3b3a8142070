/*
 * Handles print that does not come as one black blob per letter. For white text, the holes of each
 * black panel are filled, the white in them is judged as print or as a badge, and accepted panels
 * go into one mask by which the page can be inverted. For dotted text, the ink is widened until
 * the dots of a letter touch, and the result counts only if it shows clearly more text than the
 * plain blobs.
 */
#include "Layout/Picture/PictureSteps.h"

#include "Layout/Ink/TextChains.h"
#include "Layout/Median.h"
#include "Layout/Picture/Panels.h"
#include "Layout/Picture/Pictures.h"

namespace Kestrel {

namespace {

constexpr int MaxDotSize = 12;
constexpr size_t MinDots = 100;

// Whether the white of a panel is print. The light parts of a photo on it do not count, nor what lies among them.
bool IsPrint(std::vector<CBlob> white)
{
    const int letterSize = MeasureLetterSize(white).value_or(MinLetterHeight);
    std::vector<CRect> pictures;
    for (const CBlob& piece : white)
        if (IsPictureSized(piece, letterSize))
            pictures.push_back(piece.box);
    std::erase_if(white, [&](const CBlob& piece) {
        return std::ranges::any_of(pictures, [&](const CRect& picture) { return picture.Contains(piece.box); });
    });
    int64_t ink = 0;
    for (const CBlob& piece : white)
        ink += piece.ink;
    // More than half of the remaining ink must be text. With no white left this is 0 > 0, so the
    // panel has to pass as a badge.
    return 2 * CountTextInk(white) > ink;
}

} // namespace

CPix FindInvertedPanels(const CPix& bilevel, std::span<const CBlob> blobs)
{
    CPix panels;
    for (const CBlob& area : FindPanels(blobs, bilevel)) {
        const CPix holes = Own(pixHolesByFilling(area.pixels.get(), 4));
        const CPix black = Clip(bilevel, area.scanBox);
        // The filled holes also cover black islands, such as the inside of a white O, which must
        // come out again to give the letter its shape.
        const std::vector<CBlob> letters = FindBlobs(Own(pixSubtract(nullptr, holes.get(), black.get())));
        const CBlob whole = MakeBlob(Own(pixOr(nullptr, area.pixels.get(), holes.get())), {});
        if (IsPrint(letters) ? HasEvenRim(whole) : IsBadge(letters, whole)) {
            panels = panels ? panels : Own(pixCreateTemplate(bilevel.get()));
            Paint(panels, whole.pixels, area.scanBox.left, area.scanBox.top);
        }
    }
    return panels;
}

std::optional<std::vector<CBlob>> JoinDots(const CPix& bilevel, std::span<const CBlob> blobs)
{
    CBlobList dots;
    int64_t dotInk = 0;
    int64_t allInk = 0;
    for (const CBlob& blob : blobs) {
        allInk += blob.ink;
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
    // Joining must gain text ink worth a third of the dots, or the blobs stay as they are.
    int64_t bestInk = CountTextInk(blobs) + dotInk / 3;
    // The bars of a cheque's digits stand further apart than the dots of a printer.
    for (const int reach : { dotSize, 2 * dotSize }) {
        // A brick bridges gaps narrower than itself: for dots of 4 pixels up to 3 downwards, and
        // sideways 3, then 7.
        std::vector<CBlob> letters = FindBlobs(Own(pixDilateBrick(nullptr, bilevel.get(), reach, dotSize)));
        // Worn print breaks into crumbs too, but those of whole words join.
        const auto isWord = [](const CBlob& letter) { return letter.Width() > 2 * letter.Height(); };
        if (3 * letters.size() > blobs.size() || 4 * std::ranges::count_if(letters, isWord) > std::ssize(letters))
            continue;
        // The widened shapes only tell which dots belong together. Each letter gets back its own
        // ink, neither thickened nor mixed with a neighbour's.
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

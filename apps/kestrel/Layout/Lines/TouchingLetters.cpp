#include "Layout/Lines/LineInk.h"

namespace Kestrel {

namespace {

// How much farther from white than the usual threshold the darker one lies.
constexpr double Darkening = 1.6;
// In x-heights.
constexpr double LetterHeight = 0.7;
constexpr double WidestUsualLetter = 1.2;
constexpr int MinPartedForEachBroken = 3;

// The pieces of a blob that are left at a darker shade.
std::vector<CBlob> Darken(const CBlob& blob, const CPix& gray, int threshold)
{
    // A letter that has been thickened may stick out of the scan.
    const CRect place = blob.scanBox & CRect(0, 0, WidthOf(gray), HeightOf(gray));
    const CPix dark = Binarize(Clip(gray, place), threshold);
    pixRasterop(dark.get(), 0, 0, place.Width(), place.Height(), PIX_SRC & PIX_DST, blob.pixels.get(),
                place.left - blob.scanBox.left, place.top - blob.scanBox.top);
    std::vector<CBlob> pieces = FindBlobs(dark);
    for (CBlob& piece : pieces) {
        piece.scanBox = piece.scanBox.Shifted(place.left, place.top);
        piece.box = piece.scanBox.Shifted(blob.box.left - blob.scanBox.left, blob.box.top - blob.scanBox.top);
    }
    return pieces;
}

// Some letters of a line at a darker shade.
struct CDarkLetters {
    std::vector<CBlob> pieces;
    int fallenApart = 0;

    CDarkLetters(std::span<const CBlob* const> letters, const CPix& gray, int threshold)
    {
        for (const CBlob* letter : letters) {
            std::vector<CBlob> found = Darken(*letter, gray, threshold);
            fallenApart += found.size() > 1;
            std::ranges::move(found, std::back_inserter(pieces));
        }
    }
};

} // namespace

void PartTouchingLetters(CScanLine& line, const CPix& gray, int threshold)
{
    const int darkThreshold = std::max(White - int(Darkening * (White - threshold)), 0);
    std::vector<CBlob> ink;
    CBlobList narrow;
    CBlobList wide;
    for (const CBlob& blob : line.ink)
        if (blob.Height() <= LetterHeight * line.xHeight)
            ink.push_back(blob);
        else
            (blob.Width() > WidestUsualLetter * line.xHeight ? wide : narrow).push_back(&blob);
    // Most lines end here, and need no look at their many narrow letters.
    CDarkLetters parted(wide, gray, darkThreshold);
    if (parted.fallenApart == 0)
        return;
    CDarkLetters others(narrow, gray, darkThreshold);
    if (parted.fallenApart <= MinPartedForEachBroken * others.fallenApart)
        return;
    std::ranges::move(parted.pieces, std::back_inserter(ink));
    std::ranges::move(others.pieces, std::back_inserter(ink));
    line.ink = std::move(ink);
}

} // namespace Kestrel

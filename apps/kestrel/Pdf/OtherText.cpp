/*
 * Copies the places of pictures and outlines from the page onto a white picture of the same size,
 * then paints the lines of the known text white. What stays dark is ink that the text layer does
 * not account for.
 */
#include "Pdf/LayerSteps.h"

namespace Kestrel {

CPix FindOtherText(const CPix& page, std::span<const CPageBlock> blocks, std::span<const CLayerDrawing> pictures,
                   std::span<const CRect> outlines)
{
    // An inch at the resolution of the page.
    constexpr int TallestLetter = 300;
    // In pixels: the paper around a letter.
    constexpr int Margin = 4;
    const CRect bounds(0, 0, WidthOf(page), HeightOf(page));
    CPix others;
    const auto add = [&](const CRect& place) {
        if (!others) {
            others = Own(pixCreate(bounds.right, bounds.bottom, 8));
            pixSetAll(others.get());
        }
        pixRasterop(others.get(), place.left, place.top, place.Width(), place.Height(), PIX_SRC, page.get(), place.left,
                    place.top);
    };
    for (const CLayerDrawing& picture : pictures)
        add(picture.bounds & bounds);
    // The height is judged without the margin. An outline wholly off the page is skipped here, so
    // it does not bring about a picture by itself.
    for (const CRect& outline : outlines)
        if (const CRect place = outline.Inflated(Margin, Margin) & bounds;
            !place.IsEmpty() && outline.Height() <= TallestLetter)
            add(place);
    // This must come last: a picture copied afterwards would bring back the text that lies over
    // it.
    if (others)
        for (const CPageBlock& block : blocks)
            for (const CBlockLine& line : block.lines)
                pixRasterop(others.get(), line.leftLimit, line.top, line.rightLimit - line.leftLimit,
                            line.bottom - line.top, PIX_SET, nullptr, 0, 0);
    return others;
}

} // namespace Kestrel

#include "Pdf/LayerSteps.h"

namespace Kestrel {
namespace {

// White in gray pictures, black in bilevel ones.
void Fill(const CPix& picture, const CRect& rect)
{
    pixRasterop(picture.get(), rect.left, rect.top, rect.Width(), rect.Height(), PIX_SET, nullptr, 0, 0);
}

// Tells letters from frames, panels and buttons, which have text in them.
class CTextMask {
public:
    CTextMask(const CPix& page, std::span<const CPageBlock> blocks)
        : mask_(Own(pixCreate(WidthOf(page), HeightOf(page), 1)))
    {
        for (const CPageBlock& block : blocks)
            for (const CBlockLine& line : block.lines)
                Fill(mask_, { line.leftLimit, line.meanLine, line.Rect().right, line.baseLine });
    }

    bool HasText(const CRect& rect) const
    {
        BOX box{ rect.left, rect.top, rect.Width(), rect.Height(), 1 };
        l_int32 isEmpty = 1;
        pixZero(Own(pixClipRectangle(mask_.get(), &box, nullptr)).get(), &isEmpty);
        return isEmpty == 0;
    }

private:
    CPix mask_;
};

} // namespace

CPix FindOtherText(const CPix& page, std::span<const CPageBlock> blocks, std::span<const CLayerDrawing> pictures,
                   std::span<const CRect> outlines)
{
    // An inch at the resolution of the page.
    constexpr int TallestLetter = 300;
    // In pixels: the paper around a letter.
    constexpr int Margin = 4;
    const CRect bounds(0, 0, WidthOf(page), HeightOf(page));
    const CTextMask text(page, blocks);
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
    for (const CRect& outline : outlines)
        if (const CRect place = outline.Inflated(Margin, Margin) & bounds;
            !place.IsEmpty() && outline.Height() <= TallestLetter && !text.HasText(place))
            add(place);
    if (others)
        for (const CPageBlock& block : blocks)
            for (const CBlockLine& line : block.lines)
                Fill(others, line.Rect());
    return others;
}

} // namespace Kestrel

#include "Pdf/OtherText.h"

namespace Kestrel {
namespace {

// Frames, panels and buttons have text in them.
class CTextMask {
public:
    CTextMask(const CPix& page, std::span<const CPageBlock> blocks)
        : mask_(Own(pixCreate(WidthOf(page), HeightOf(page), 1)))
    {
        for (const CPageBlock& block : blocks)
            for (const CBlockLine& line : block.lines)
                pixRasterop(mask_.get(), line.leftLimit, line.meanLine, line.Rect().Width(), line.XHeight(), PIX_SET,
                            nullptr, 0, 0);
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
                pixRasterop(others.get(), line.leftLimit, line.top, line.Rect().Width(), line.Rect().Height(), PIX_SET,
                            nullptr, 0, 0);
    return others;
}

} // namespace Kestrel

/*
 * Builds a line for a test out of a plain picture, and paints a line back into a colour picture.
 * MakeLine wraps the picture in a top-level line image, and CreateLine gets the main level of that
 * source together with the source itself. DrawLine paints in layers, where a later one covers an
 * earlier: pieces, ink, guide rows, cuts, then the path, so that thin marks stay visible over
 * broad areas.
 */
#include "Support/Lines/TestLines.h"

namespace Kestrel {

Vsk::CPtr<CLine> MakeLine(const CRLEImage& image, int baseLine, int xHeight, TextTypes textType)
{
    CLineImageInfo info;
    info.baseLine = baseLine;
    // Rows are counted downwards, so a base line of 60 with an x-height of 20 puts the mean line
    // at 40.
    info.meanLine = baseLine - xHeight;
    info.bottom = image.Height();
    info.extentRight = image.Width();
    info.textType = textType;
    const auto source = Vsk::MakeObject<CTopLevelLineImage>(image, info, 300);
    const CLineParams params{ .baseLine = baseLine,
                              .xHeight = xHeight,
                              .bodyBottom = image.Height(),
                              .flags = LineFlag::WholeLine,
                              .textType = textType };
    return CreateLine(params, source->GetLevelImage(MainLevel), source);
}

CColorImage DrawLine(const CLine& line, std::span<const CRect> path)
{
    constexpr int Zoom = 3;
    enum Color : uint32_t {
        White = 0xFFFFFF,
        Black = 0,
        Yellow = 0xC0FFFF,
        Cyan = 0xD0D000,
        Red = 0xFF,
        Green = 0xB000
    };
    const CRect frame = line.Image().Rect();
    CColorImage picture(Zoom * frame.right, Zoom * frame.bottom, 300, White);
    // A rectangle without width or height is drawn as a hairline.
    const auto fill = [&](CRect rect, Color color) {
        // The added 1 gives a flat rectangle one pixel: columns 5 to 5 become 15 to 16. The
        // intersection keeps the row and subspan calls below within the picture, so a hairline on
        // the far right or bottom edge is clipped away.
        rect = CRect(Zoom * rect.left, Zoom * rect.top, Zoom * rect.right + 1, Zoom * rect.bottom + 1)
               & CRect(0, 0, picture.Width(), picture.Height());
        for (int y = rect.top; y < rect.bottom; ++y) {
            std::ranges::fill(picture.MutableRow(y).subspan(rect.left, rect.Width()), color);
        }
    };
    for (const CLinePiece& piece : line.Pieces()) {
        fill({ piece.left, 0, piece.right, frame.bottom }, Yellow);
    }
    for (const CRLERow& row : line.Image().Rows()) {
        for (const CRLERun run : row) {
            fill({ run.start, row.y, run.end, row.y + 1 }, Black);
        }
    }
    for (const int y : { line.BaseLines().first, line.BaseLines().second, line.Params().baseLine - line.XHeight() }) {
        fill({ 0, y, frame.right, y }, Cyan);
    }
    for (const CCandidateCut& cut : line.CutFinder().Cuts()) {
        fill({ cut.x, 0, cut.x, frame.bottom }, Red);
    }
    for (const auto& [left, top, right, bottom] : path) {
        // The sides are four flat rectangles, so a cell is outlined and its ink stays visible.
        for (const CRect& side : { CRect(left, top, right, top), CRect(left, bottom, right, bottom),
                                   CRect(left, top, left, bottom), CRect(right, top, right, bottom) }) {
            fill(side, Green);
        }
    }
    return picture;
}

} // namespace Kestrel

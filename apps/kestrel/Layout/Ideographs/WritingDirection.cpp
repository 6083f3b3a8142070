#include "Layout/Ideographs/WritingDirection.h"

#include <algorithm>

namespace Kestrel {

namespace {

int SideOf(const CBlob& blob)
{
    return std::max(blob.Width(), blob.Height());
}

// The straight white lanes that part several characters from those beyond: between columns, or else between lines.
int CountLanes(const CPix& boxes, int size, int maxWidth, bool areUpright)
{
    constexpr int MinLength = 3;
    const auto brick = [&](auto* apply, const CPix& from, int across, int along) {
        return Own(apply(nullptr, from.get(), areUpright ? across : along, areUpright ? along : across));
    };
    const CPix joined = brick(pixCloseSafeBrick, boxes, 1, size / 2 + 1);
    const CPix enclosed = brick(pixCloseSafeBrick, joined, maxWidth * size + 1, 1);
    const CPix white = Own(pixXor(nullptr, enclosed.get(), joined.get()));
    return CountInk(brick(pixOpenBrick, white, 1, MinLength * size));
}

} // namespace

std::optional<int> MeasureIdeographSize(std::span<const CBlob> blobs)
{
    // Most pieces are only a part of a character, so each votes by its length, and a large one is taken.
    constexpr int MaxVotes = 60;
    constexpr double Rank = 0.8;
    std::vector<int> votes;
    for (const CBlob& blob : blobs)
        if (SideOf(blob) > MinLetterHeight && SideOf(blob) < 4 * std::min(blob.Width(), blob.Height()))
            votes.insert(votes.end(), std::min(SideOf(blob), MaxVotes) - MinLetterHeight, SideOf(blob));
    if (votes.empty())
        return std::nullopt;
    const auto chosen = votes.begin() + int(Rank * double(votes.size()));
    std::ranges::nth_element(votes, chosen);
    return *chosen;
}

bool IsSetInColumns(std::span<const CBlob> blobs, int size)
{
    const int cell = std::max(1, size / 12);
    CRect extent(0, 0, 1, 1);
    for (const CBlob& blob : blobs)
        extent |= blob.scanBox;
    const CPix boxes = Own(pixCreate(extent.right / cell + 1, extent.bottom / cell + 1, 1));
    CRect text;
    for (const CBlob& blob : blobs) {
        if (const CRect& box = blob.scanBox; SideOf(blob) > size / 5 && SideOf(blob) < 2 * size) {
            pixRasterop(boxes.get(), box.left / cell, box.top / cell, box.Width() / cell + 1, box.Height() / cell + 1,
                        PIX_SET, nullptr, 0, 0);
            text |= box;
        }
    }
    // A single line or column has no neighbours.
    if (std::min(text.Width(), text.Height()) < 2 * size)
        return text.Height() > 2 * text.Width();
    // Wider lanes than most also part the cells of a table.
    for (const int maxWidth : { 2, 4 }) {
        const int upright = CountLanes(boxes, size / cell, maxWidth, true);
        const int level = CountLanes(boxes, size / cell, maxWidth, false);
        if (upright != level)
            return upright > level;
    }
    return false;
}

CMarginLines FindMarginLines(std::span<const CBlob> blobs, int size)
{
    std::vector<CRect> boxes;
    for (const CBlob& blob : blobs)
        if (SideOf(blob) > size / 4 && SideOf(blob) < 2 * size)
            boxes.push_back(blob.scanBox);
    std::ranges::sort(boxes, {}, &CRect::top);
    // Even after a comma, a column leaves less white.
    const int white = 9 * size / 10;
    std::vector<CRect> bands;
    for (const CRect& box : boxes)
        (bands.empty() || box.top > bands.back().bottom + white ? bands.emplace_back() : bands.back()) |= box;
    if (std::ranges::none_of(bands,
                             [&](const CRect& band) { return std::min(band.Width(), band.Height()) > 3 * size; }))
        return {};
    const auto ifLine = [&](const CRect& band) {
        return band.Height() < 2 * size ? band.Inflated(white / 2, white / 2) : CRect();
    };
    return { ifLine(bands.front()), ifLine(bands.back()) };
}

} // namespace Kestrel

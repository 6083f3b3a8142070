#include "Layout/Ideographs/WritingDirection.h"

#include <algorithm>

namespace Kestrel {

namespace {

int SideOf(const CBlob& blob)
{
    return std::max(blob.Width(), blob.Height());
}

// The white between inks that is wider than that between characters, yet no wider than that between lines.
int CountWideGaps(const CPix& boxes, int size, bool isAcross)
{
    const auto closed = [&](int length) {
        return CountInk(Own(pixCloseSafeBrick(nullptr, boxes.get(), isAcross ? length : 1, isAcross ? 1 : length)));
    };
    return closed(3 * size / 2 + 1) - closed(size / 4 + 1);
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
    return CountWideGaps(boxes, size / cell, true) > CountWideGaps(boxes, size / cell, false);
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

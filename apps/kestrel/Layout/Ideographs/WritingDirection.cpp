#include "Layout/Ideographs/WritingDirection.h"

#include "Bounds.h"
#include "Layout/Median.h"

#include <algorithm>

namespace Kestrel {

namespace {

int SideOf(const CBlob& blob)
{
    return std::max(blob.Width(), blob.Height());
}

// The pieces of characters from top to bottom, without specks and pictures.
std::vector<CRect> FindPieces(std::span<const CBlob> blobs, int size)
{
    std::vector<CRect> pieces;
    for (const CBlob& blob : blobs)
        if (SideOf(blob) > size / 5 && SideOf(blob) < 2 * size)
            pieces.push_back(blob.scanBox);
    std::ranges::sort(pieces, {}, &CRect::top);
    return pieces;
}

struct CNeighbours {
    int level = 0;
    int upright = 0;
};

// Counts the pieces whose next one stands clearly nearer beside them, or below them.
CNeighbours CountNeighbours(std::span<const CRect> pieces, int size)
{
    CNeighbours count;
    for (const CRect& piece : pieces) {
        int beside = 2 * size;
        int below = 2 * size;
        for (const CRect& other : pieces) {
            if (other.top >= piece.bottom + 2 * size)
                break;
            if (other.left >= piece.right
                && 2 * Overlap(piece.top, piece.bottom, other.top, other.bottom)
                       > std::min(piece.Height(), other.Height()))
                beside = std::min(beside, other.left - piece.right);
            if (other.top >= piece.bottom
                && 2 * Overlap(piece.left, piece.right, other.left, other.right)
                       > std::min(piece.Width(), other.Width()))
                below = std::min(below, other.top - piece.bottom);
        }
        count.level += 10 * (below - beside) > size;
        count.upright += 10 * (beside - below) > size;
    }
    return count;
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
    return NthSmallest(votes, int(Rank * double(votes.size())));
}

bool IsSetInColumns(std::span<const CBlob> blobs, int size)
{
    const std::vector<CRect> pieces = FindPieces(blobs, size);
    const CRect text = BoundsOf(pieces);
    // A single line or column has no neighbours.
    if (std::min(text.Width(), text.Height()) < 2 * size)
        return text.Height() > 2 * text.Width();
    const CNeighbours neighbours = CountNeighbours(pieces, size);
    return neighbours.upright > 2 * neighbours.level;
}

CMarginLines FindMarginLines(std::span<const CBlob> blobs, int size)
{
    // Even after a comma, a column leaves less white.
    const int white = 9 * size / 10;
    std::vector<CRect> bands;
    for (const CRect& piece : FindPieces(blobs, size))
        (bands.empty() || piece.top > bands.back().bottom + white ? bands.emplace_back() : bands.back()) |= piece;
    if (std::ranges::none_of(bands,
                             [&](const CRect& band) { return std::min(band.Width(), band.Height()) > 3 * size; }))
        return {};
    const auto ifLine = [&](const CRect& band) {
        return band.Height() < 2 * size ? band.Inflated(white / 2, white / 2) : CRect();
    };
    return { ifLine(bands.front()), ifLine(bands.back()) };
}

} // namespace Kestrel

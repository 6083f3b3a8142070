#include "Layout/Ideographs/WritingDirection.h"

#include <algorithm>

namespace Kestrel {

namespace {

int SideOf(const CBlob& blob)
{
    return std::max(blob.Width(), blob.Height());
}

// The characters, from their pieces: those that nearly touch belong together.
std::vector<CRect> FindCharacters(std::span<const CBlob> blobs, int size)
{
    std::vector<CRect> characters;
    for (const CBlob& blob : blobs)
        if (SideOf(blob) > size / 5 && SideOf(blob) < 2 * size)
            characters.push_back(blob.scanBox);
    std::ranges::sort(characters, {}, &CRect::top);
    const int reach = std::max(1, size / 20);
    for (bool hasChanged = true; hasChanged;) {
        hasChanged = false;
        for (size_t index = 0; index < characters.size(); ++index) {
            for (size_t other = index + 1;
                 other < characters.size() && characters[other].top < characters[index].bottom + reach;) {
                const CRect whole = characters[index] | characters[other];
                if (characters[index].Inflated(reach, reach).Intersects(characters[other])
                    && std::max(whole.Width(), whole.Height()) < 1.15 * size) {
                    characters[index] = whole;
                    characters.erase(characters.begin() + other);
                    hasChanged = true;
                } else {
                    ++other;
                }
            }
        }
        std::ranges::sort(characters, {}, &CRect::top);
    }
    return characters;
}

struct CNeighbours {
    int level = 0;
    int upright = 0;
};

// Counts the characters whose next one stands clearly nearer beside them, or below them.
CNeighbours CountNeighbours(std::span<const CRect> characters, int size)
{
    CNeighbours count;
    for (const CRect& character : characters) {
        int beside = 2 * size;
        int below = 2 * size;
        for (const CRect& other : characters) {
            if (other.top >= character.bottom + 2 * size)
                break;
            if (&other == &character || other.bottom <= character.top)
                continue;
            if (other.left >= character.right
                && 2 * Overlap(character.top, character.bottom, other.top, other.bottom)
                       > std::min(character.Height(), other.Height()))
                beside = std::min(beside, other.left - character.right);
            if (other.top >= character.bottom
                && 2 * Overlap(character.left, character.right, other.left, other.right)
                       > std::min(character.Width(), other.Width()))
                below = std::min(below, other.top - character.bottom);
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
    const auto chosen = votes.begin() + int(Rank * double(votes.size()));
    std::ranges::nth_element(votes, chosen);
    return *chosen;
}

bool IsSetInColumns(std::span<const CBlob> blobs, int size)
{
    const std::vector<CRect> characters = FindCharacters(blobs, size);
    CRect text;
    for (const CRect& character : characters)
        text |= character;
    // A single line or column has no neighbours.
    if (std::min(text.Width(), text.Height()) < 2 * size)
        return text.Height() > 2 * text.Width();
    const CNeighbours neighbours = CountNeighbours(characters, size);
    return neighbours.upright > 2 * neighbours.level;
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

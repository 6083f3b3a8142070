/*
 * Gathers pieces of text that stand side by side into groups, and marks a group when lines of
 * neighbouring texts in it are out of step. The paper's bend and the closest pitch of lines are
 * measured first, since they set how far two neighbours may differ in height; then each piece
 * links itself to what stands right of it. The groups are a union-find forest kept in the pieces'
 * own group fields, by index, so the pieces must come sorted by base line and keep their places.
 */
#include "Layout/Tables/PieceGroups.h"

#include "Layout/Median.h"

#include <array>
#include <cstdlib>
#include <optional>
#include <utility>

namespace Kestrel {

namespace {

constexpr double OutOfStep = 0.75; // of the closest pitch: no line stands this close under another

// How much the lines of bent paper rise or fall, in rows per column: little on a flat scan.
double MeasureBend(std::span<const CPiece> pieces)
{
    constexpr int MinLetters = 8;
    std::vector<double> slopes;
    for (const CPiece& piece : pieces) {
        const CBlobList& letters = piece.chain.letters;
        const size_t half = letters.size() / 2;
        if (!piece.isText || piece.chain.Count() < MinLetters)
            continue;
        std::vector<double> own;
        for (size_t index = 0; index < half; ++index) {
            const CRect& first = letters[index]->box;
            const CRect& second = letters[index + half]->box;
            // Letters half a piece apart are compared, so a tail or a pixel of rounding weighs
            // little: 4 rows over 200 columns give 0.02.
            own.push_back(double(second.bottom - first.bottom) / std::max(second.left - first.left, 1));
        }
        slopes.push_back(std::abs(Median(own)));
    }
    return slopes.empty() ? 0 : Median(slopes);
}

// How closely lines follow one another where they do so most closely, in letter sizes.
double MeasureClosestPitch(std::span<const CPiece> pieces)
{
    constexpr double Widest = 2.4;
    std::vector<double> pitches;
    for (size_t index = 0; index < pieces.size(); ++index) {
        const CPiece& piece = pieces[index];
        const auto isUnder = [&](const CPiece& other) {
            return other.isText && other.Base() - piece.Base() >= piece.size
                   && Overlap(piece.Box().left, piece.Box().right, other.Box().left, other.Box().right) > 0;
        };
        const auto next = std::ranges::find_if(pieces.subspan(index), isUnder);
        if (piece.isText && next != pieces.end())
            pitches.push_back(double(next->Base() - piece.Base()) / piece.size);
    }
    if (pitches.empty())
        return Widest;
    // A tenth of the way up, so that a few stray pitches do not decide: the fourth smallest of 30,
    // but the smallest of fewer than 10.
    const auto close = pitches.begin() + std::ssize(pitches) / 10;
    std::ranges::nth_element(pitches, close);
    return std::min(*close, Widest);
}

} // namespace

CPieceGroups::CPieceGroups(std::vector<CPiece>& pieces)
    : pieces_(pieces),
      bend_(MeasureBend(pieces)),
      closestLines_(OutOfStep * MeasureClosestPitch(pieces)),
      isOutOfStep_(pieces.size())
{
    for (size_t index = 0; index < pieces_.size(); ++index)
        pieces_[index].group = index;
    for (size_t index = 0; index < pieces_.size(); ++index)
        LinkNeighbours(index);
    // Now each piece names its root directly, the lowest index in its group.
    for (size_t index = 0; index < pieces_.size(); ++index)
        pieces_[index].group = Find(index);
}

size_t CPieceGroups::Find(size_t index) const
{
    // Hangs each piece it passes on its grandparent, which shortens later searches.
    while (pieces_[index].group != index)
        index = pieces_[index].group = pieces_[pieces_[index].group].group;
    return index;
}

void CPieceGroups::Join(size_t first, size_t second, bool isOutOfStep)
{
    // The lower index becomes the root, and takes over the other's mark because only the root's is
    // kept up.
    const auto [root, other] = std::minmax({ Find(first), Find(second) });
    isOutOfStep_[root] = isOutOfStep_[root] || isOutOfStep_[other] || isOutOfStep;
    pieces_[other].group = root;
}

void CPieceGroups::LinkNeighbours(size_t index)
{
    const CPiece& piece = pieces_[index];
    enum Place { Above, Beside, Below };
    std::array<std::optional<size_t>, 3> nearest;
    const auto look = [&](size_t other) {
        const CPiece& next = pieces_[other];
        const int size = std::min(piece.size, next.size);
        const int shift = next.Base() - piece.Base();
        // The left piece of a pair makes the link, so those that begin further left are passed
        // over.
        if (std::abs(shift) >= closestLines_ * size || next.Box().left < piece.Box().left || other == index)
            return;
        if (next.Box().left < piece.Box().right + LeastCellGap * size)
            return Join(index, other, false);
        // Bent paper shifts a level neighbour more the further off it is: size 20, bend 0.01 and a
        // gap of 300 allow 8 + 6 = 14 rows.
        const double tolerance = SameRow * size + 2 * bend_ * (next.Box().left - piece.Box().right);
        std::optional<size_t>& best = nearest[std::abs(shift) <= tolerance ? Beside : shift < 0 ? Above : Below];
        if (!best || next.Box().left < pieces_[*best].Box().left)
            best = other;
    };
    // The pieces are sorted by their base lines.
    const double reach = closestLines_ * piece.size;
    // The smaller size of a pair sets the limit above, so this reach misses none.
    for (size_t other = index; other-- > 0 && piece.Base() - pieces_[other].Base() < reach;)
        look(other);
    for (size_t other = index + 1; other < pieces_.size() && pieces_[other].Base() - piece.Base() < reach; ++other)
        look(other);
    for (const Place place : { Above, Beside, Below }) {
        if (!nearest[place])
            continue;
        const CPiece& next = pieces_[*nearest[place]];
        // Else it is another line of the cell beside this one.
        const bool isNearer = !nearest[Beside] || next.Box().right < pieces_[*nearest[Beside]].Box().left;
        // Only two texts at different heights mark the group; a stray mark or number does not.
        if (place == Beside || isNearer)
            Join(index, *nearest[place], place != Beside && piece.isText && next.isText);
    }
}

} // namespace Kestrel

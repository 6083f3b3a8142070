#include "Lines/Texture/TextureGroups.h"

#include "Platform/Vsk/Rational.h"

#include <array>
#include <optional>
#include <tuple>

namespace Kestrel {

namespace {

// Sorted by top and then by left.
using Groups = std::vector<CTextureCell>;

// How much of a group's side its neighbours must cover, and how much of their own sides that must be.
constexpr Vsk::rational EqualsFit(3, 5);
constexpr Vsk::rational WeakCellsFit(1, 3);

enum class Side { Left, Right, Top, Bottom };

bool IsVertical(Side side)
{
    return side == Side::Left || side == Side::Right;
}

int LengthOf(const CRect& rect, Side side)
{
    return IsVertical(side) ? rect.Height() : rect.Width();
}

// How much of the side of `rect` the other rectangle lies against.
int SharedLength(const CRect& rect, Side side, const CRect& other)
{
    if (IsVertical(side)) {
        const bool abuts = side == Side::Left ? other.right == rect.left : other.left == rect.right;
        return abuts ? std::max(std::min(rect.bottom, other.bottom) - std::max(rect.top, other.top), 0) : 0;
    }
    const bool abuts = side == Side::Top ? other.bottom == rect.top : other.top == rect.bottom;
    return abuts ? std::max(std::min(rect.right, other.right) - std::max(rect.left, other.left), 0) : 0;
}

std::optional<Side> FindFittingSide(const CRect& rect, const Groups& candidates, Vsk::rational fit)
{
    using enum Side;
    const bool isWide = rect.Width() >= rect.Height();
    for (const Side side : isWide ? std::array{ Left, Right, Top, Bottom } : std::array{ Top, Bottom, Left, Right }) {
        int shared = 0;
        int neighbourSides = 0;
        for (const CTextureCell& candidate : candidates) {
            if (const int length = SharedLength(rect, side, candidate.rect); length > 0) {
                shared += length;
                neighbourSides += LengthOf(candidate.rect, side);
            }
        }
        if (shared >= fit * LengthOf(rect, side) && LengthOf(rect, side) >= fit * neighbourSides)
            return side;
    }
    return {};
}

// Lets the first group that can do so absorb its neighbours on one side. The two lists may be the same.
bool MergeOnce(Groups& groups, Groups& candidates, Vsk::rational fit)
{
    for (auto group = groups.begin(); group != groups.end(); ++group) {
        const CRect rect = group->rect;
        const std::optional<Side> side = FindFittingSide(rect, candidates, fit);
        if (!side)
            continue;

        CTextureCell merged = *group;
        groups.erase(group);
        const auto isNeighbour = [&](const CTextureCell& other) { return SharedLength(rect, *side, other.rect) > 0; };
        for (const CTextureCell& candidate : candidates) {
            if (isNeighbour(candidate))
                merged.Absorb(candidate);
        }
        std::erase_if(candidates, isNeighbour);
        const auto placeOf = [](const CTextureCell& cell) { return std::pair(cell.rect.top, cell.rect.left); };
        groups.insert(std::ranges::upper_bound(groups, placeOf(merged), {}, placeOf), merged);
        return true;
    }
    return false;
}

void RemoveCovered(Groups& groups, std::size_t first, CRect cover)
{
    const auto begin = groups.begin() + first;
    const auto end =
        std::find_if(begin, groups.end(), [&](const CTextureCell& group) { return group.rect.top >= cover.bottom; });
    groups.erase(std::remove_if(begin, end, [&](const CTextureCell& group) { return cover.Contains(group.rect); }),
                 end);
}

void RemoveNested(Groups& groups)
{
    for (std::size_t i = 0; i < groups.size(); ++i)
        RemoveCovered(groups, i + 1, groups[i].rect);
}

void MergeEquals(Groups& groups)
{
    while (MergeOnce(groups, groups, EqualsFit))
        RemoveNested(groups);
}

void MergeAndGrow(Groups& groups, Groups weakCells)
{
    while (true) {
        MergeEquals(groups);
        for (const CTextureCell& group : groups)
            RemoveCovered(weakCells, 0, group.rect);
        if (!MergeOnce(groups, weakCells, WeakCellsFit))
            return;
        RemoveNested(groups);
    }
}

} // namespace

std::vector<CTextureCell> GroupTextureCells(const std::vector<CTextureCell>& cells)
{
    Groups screens;
    Groups likelyScreens;
    Groups textures;
    Groups doubtful;
    for (const CTextureCell& cell : cells) {
        const CellGrade grade = cell.Grade();
        if (grade == CellGrade::LikelyScreen)
            likelyScreens.push_back(cell);
        (grade == CellGrade::CertainScreen ? screens : cell.HasAmpleTexture() ? textures : doubtful).push_back(cell);
    }
    MergeAndGrow(screens, std::move(likelyScreens));
    MergeAndGrow(textures, std::move(doubtful));
    textures.insert(textures.end(), screens.begin(), screens.end());
    return textures;
}

} // namespace Kestrel

#include "Lines/Texture/TextureGroups.h"

#include "Platform/Vsk/Rational.h"

#include <array>
#include <optional>

namespace Kestrel {

namespace {

// Whom a group may absorb.
enum Partners { Equals, WeakCells, PartnersCount };

// How much of a group's side its neighbours must cover, and how much of their own sides that must be.
constexpr Vsk::rational Fits[PartnersCount] = { { 3, 5 }, { 1, 3 } };

struct CGroup : CTextureCell {
    // It has found no such partners, and nothing around it has changed since.
    std::array<bool, PartnersCount> isSettled{};
};

// Sorted by top and then by left.
using Groups = std::vector<CGroup>;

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
        for (auto other = candidates.begin(); other != candidates.end() && other->rect.top <= rect.bottom; ++other) {
            if (const int length = SharedLength(rect, side, other->rect); length > 0) {
                shared += length;
                neighbourSides += LengthOf(other->rect, side);
            }
        }
        if (shared >= fit * LengthOf(rect, side) && LengthOf(rect, side) >= fit * neighbourSides)
            return side;
    }
    return {};
}

// Strong cells merge with each other as long as they can, and take in weak cells when they no longer can.
class CGrouping {
public:
    void Add(const CTextureCell& cell, Partners rank) { (rank == Equals ? groups_ : weakCells_).push_back({ cell }); }

    void MergeInto(std::vector<CTextureCell>& result) &&
    {
        while (MergeOnce(Equals) || MergeOnce(WeakCells)) {}
        result.insert(result.end(), groups_.begin(), groups_.end());
    }

private:
    // Lets the first group that can do so absorb its neighbours on one side.
    bool MergeOnce(Partners partners)
    {
        Groups& candidates = partners == Equals ? groups_ : weakCells_;
        for (auto group = groups_.begin(); group != groups_.end(); ++group) {
            const std::optional<Side> side =
                group->isSettled[partners] ? std::nullopt : FindFittingSide(group->rect, candidates, Fits[partners]);
            group->isSettled[partners] = true;
            if (!side)
                continue;
            CGroup merged = *group;
            groups_.erase(group);
            const CRect rect = merged.rect;
            std::erase_if(candidates, [&](const CGroup& candidate) {
                const bool isPart = SharedLength(rect, *side, candidate.rect) > 0;
                if (isPart)
                    merged.Absorb(candidate);
                return isPart;
            });
            Install(merged);
            return true;
        }
        return false;
    }

    // It replaces what it covers, unless it lies inside another group itself. Only one that starts at the same corner
    // stays beside it.
    void Install(const CGroup& merged)
    {
        const auto isCovered = [&](const CGroup& group) { return merged.rect.Contains(group.rect); };
        const auto placeOf = [](const CGroup& group) { return std::pair(group.rect.top, group.rect.left); };
        if (std::ranges::none_of(groups_, [&](const CGroup& group) { return group.rect.Contains(merged.rect); })) {
            const auto place = groups_.insert(std::ranges::upper_bound(groups_, placeOf(merged), {}, placeOf), merged);
            groups_.erase(std::remove_if(place + 1, groups_.end(), isCovered), groups_.end());
        }
        std::erase_if(weakCells_, isCovered);

        const CRect surroundings = merged.rect.Inflated(1, 1);
        for (CGroup& group : groups_)
            if (group.rect.Intersects(surroundings))
                group.isSettled = {};
    }

    Groups groups_;
    Groups weakCells_;
};

} // namespace

std::vector<CTextureCell> GroupTextureCells(const std::vector<CTextureCell>& cells)
{
    CGrouping screens;
    CGrouping textures;
    for (const CTextureCell& cell : cells) {
        const CellGrade grade = cell.Grade();
        if (grade <= CellGrade::LikelyScreen)
            screens.Add(cell, grade == CellGrade::CertainScreen ? Equals : WeakCells);
        if (grade != CellGrade::CertainScreen)
            textures.Add(cell, cell.HasAmpleTexture() ? Equals : WeakCells);
    }
    std::vector<CTextureCell> groups;
    std::move(textures).MergeInto(groups);
    std::move(screens).MergeInto(groups);
    return groups;
}

} // namespace Kestrel

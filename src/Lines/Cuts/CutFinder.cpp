/*
 * Proposes the columns at which a line image may be cut apart. The constructor prepares raw and
 * smoothed column profiles; FindCuts clears the list, gathers cuts from valleys in the ink and
 * pits in its outlines, sorts them and merges close ones. These cuts pass through AddCut, which
 * can reject or shift them. Grid and text-layer cuts must come after FindCuts, as it would wipe
 * them. The list is kept sorted by column, which the binary searches rely on, and a running
 * counter tells groups of cuts apart.
 */
#include "Lines/Cuts/CutFinder.h"

#include <bit>

namespace Kestrel {

namespace {

// In percent of the x-height.
constexpr int PitWindow = 30;
constexpr int PitRise = 20;
constexpr int ValleyWallRise = 20;
constexpr int MinValleyWall = 35;

} // namespace

CCutFinder::CCutFinder(const CRLEImage& image, int xHeight, int baseLine, Vsk::rational scale, bool isArabic)
    : raw_(image),
      smooth_(raw_),
      links_(CalculateRLEColumnHistogram(image.Runs(), raw_.width, raw_.height, -1)),
      xHeight_(xHeight),
      baseLine_(baseLine),
      refinementRadius_(scale.Ceil()),
      isArabic_(isArabic)
{
    VSK_ASSERT(refinementRadius_ >= 1);
    // FlattenPeaks wants a power of two: an x-height of 40 gives 2, one of 100 gives 4. The entry
    // after the last column is left out and stays 0.
    const int peakWidth = static_cast<int>(std::bit_ceil(xHeight / 32u + 1));
    for (std::vector<int>* profile : { &smooth_.ink, &smooth_.upper, &smooth_.lower, &smooth_.strokes })
        FlattenPeaks(std::span(*profile).first(smooth_.width), peakWidth);
}

void CCutFinder::FindCuts()
{
    cuts_.clear();
    groupCounter_ = 0;
    EmitValleyCuts(FindValleys());
    // Both levels are taken from the base line: the top of the ink must lie at least two thirds of
    // the x-height above it, and the bottom no more than one third above it.
    EmitPitCuts(smooth_.upper, 2 * xHeight_ / 3 + smooth_.height - baseLine_);
    EmitPitCuts(smooth_.lower, baseLine_ - xHeight_ / 3);
    // RefineCut has shifted the cuts and their sources interleave, so MergeCuts needs this sort.
    // At the same column, valley cuts stay ahead of pits.
    std::ranges::stable_sort(cuts_, {}, &CCandidateCut::x);
    MergeCuts();
    SmoothGroups();
}

std::vector<CCutFinder::CValley> CCutFinder::FindValleys() const
{
    const std::vector<int>& ink = smooth_.ink;
    const int width = smooth_.width;
    std::vector<CValley> valleys;
    // Along a ragged rule thousands of valleys have the same surroundings, which are walked only once.
    std::vector<CValley> lastOfDepth(std::min(xHeight_, smooth_.height) + 1);
    for (int x = 1; x <= width; ++x) {
        // Ink of 9, 4, 2, 2, 7 gives a valley of depth 2 at [2, 4): x stops on the first column
        // that rises.
        while (x < width && ink[x] <= ink[x - 1])
            ++x;
        if (const int depth = ink[x - 1]; depth <= xHeight_) {
            CValley& valley = lastOfDepth[depth];
            valley.depth = depth;
            valley.end = x;
            for (valley.start = x - 1; valley.start > 0 && ink[valley.start - 1] == depth;)
                --valley.start;
            // The wall height depends on the depth alone, so an earlier valley of the same depth
            // whose surroundings reach this far has the same ones. At an x-height of 40, walls
            // rise above 14 for depth 2 and above 18 for depth 10.
            if (valley.right < x) {
                const int wall = std::max(Percent(MinValleyWall), depth + Percent(ValleyWallRise));
                for (valley.left = valley.start; valley.left > 0 && ink[valley.left - 1] <= wall;)
                    --valley.left;
                for (valley.right = x; valley.right < width && ink[valley.right] <= wall;)
                    ++valley.right;
            }
            valleys.push_back(valley);
        }
        while (x < width && ink[x] >= ink[x - 1])
            ++x;
    }
    return valleys;
}

// Of the valleys whose surroundings overlap, the deepest is the main one; the others get a single cut each.
void CCutFinder::EmitValleyCuts(const std::vector<CValley>& valleys)
{
    std::vector<CValley> mainValleys;
    std::vector<CValley> sideValleys;
    for (CValley valley : valleys) {
        if (mainValleys.empty() || valley.left > mainValleys.back().right) {
            mainValleys.push_back(valley);
            continue;
        }
        // A smaller depth means less ink. The swap sends the former main valley to the side list,
        // possibly behind valleys to its right, which is why that list is sorted afterwards.
        if (valley.depth < mainValleys.back().depth)
            std::swap(valley, mainValleys.back());
        sideValleys.push_back(valley);
    }
    std::ranges::sort(sideValleys, {}, &CValley::start);

    auto side = sideValleys.begin();
    const auto emitSideCutsUpTo = [&](int x) {
        for (; side != sideValleys.end() && side->start <= x; ++side, ++groupCounter_)
            AddCut((side->start + side->end) / 2, CandidateCutKind::Valley);
    };
    for (const CValley& valley : mainValleys) {
        emitSideCutsUpTo(valley.left);
        EmitMainValleyCuts(valley);
        ++groupCounter_;
    }
    emitSideCutsUpTo(smooth_.width);
}

void CCutFinder::EmitMainValleyCuts(CValley valley)
{
    AddCut((valley.start + valley.end) / 2, CandidateCutKind::Valley);
    for (int x = valley.left + 1; x < valley.right - 2; ++x) {
        const bool isDiagonalContact = links_[x] == 0 && links_[x - 1] > 0 && links_[x + 1] > 0;
        if (isDiagonalContact && smooth_.ink[x] > 0 && smooth_.ink[x + 1] > 0)
            AddCut(x + 1, CandidateCutKind::Valley);
    }
    // This may pull in both ends of the surroundings, so it comes after the search for diagonal
    // contacts and before the side cuts that use them.
    const bool isJoiningStroke = isArabic_ && NarrowArabicValley(valley);
    if (valley.depth > 0 || valley.start - valley.left > NearDistance())
        AddCut(valley.left + 1, CandidateCutKind::ValleySide);
    if (valley.depth > 0 || valley.right - valley.end > NearDistance())
        AddCut(valley.right - 1, CandidateCutKind::ValleySide);
    if (valley.depth > 0) {
        AddCut((valley.left + valley.right) / 2,
               isJoiningStroke ? CandidateCutKind::ArabicStroke : CandidateCutKind::ValleySide);
    }
}

// Shrinks the valley to the stretch over which the upper outline is flat, if that is most of it.
bool CCutFinder::NarrowArabicValley(CValley& valley) const
{
    const std::vector<int>& upper = smooth_.upper;
    const auto [low, high] = std::ranges::minmax(std::span(upper).subspan(valley.start, valley.end - valley.start));
    if (high - low >= xHeight_ / 6)
        return false;
    const int level = (low + high) / 2;
    int left = valley.start;
    while (left >= valley.left && std::abs(upper[left] - level) < xHeight_ / 5)
        --left;
    int right = valley.end;
    while (right < valley.right && std::abs(upper[right] - level) < xHeight_ / 5)
        ++right;
    // At an x-height of 30 and with surroundings 60 wide, fewer than 20 columns may be trimmed
    // off. The walk to the left can end one column outside, hence the clamp that follows.
    if (valley.right - right + std::abs(valley.left - left) >= std::max(xHeight_, valley.right - valley.left) / 3)
        return false;
    valley.left = std::max(left, valley.left);
    valley.right = right;
    return true;
}

// A pit is a fall followed by a rise, and its cut goes to the middle of the floor: 9, 6, 6, 6, 8
// gives column 2. The group moves on even if the floor is below the minimum level.
void CCutFinder::EmitPitCuts(const std::vector<int>& outline, int minLevel)
{
    int floorStart = 0; // 0 while the outline has not fallen
    for (int x = 1; x < smooth_.width; ++x) {
        if (outline[x] < outline[x - 1]) {
            floorStart = x;
        } else if (outline[x] > outline[x - 1] && floorStart > 0) {
            if (outline[x - 1] >= minLevel)
                AddCut((floorStart + x - 1) / 2, CandidateCutKind::OutlinePit);
            ++groupCounter_;
            floorStart = 0;
        }
    }
}

void CCutFinder::AddCut(int x, CandidateCutKind kind)
{
    VSK_ASSERT(x >= 0 && x <= smooth_.width);
    // After this test, x - 1 and x are both columns of the image, and x holds ink.
    if (x == 0 || x >= smooth_.width - 1 || smooth_.strokes[x] == 0)
        return;
    if (kind != CandidateCutKind::OutlinePit && smooth_.ink[x] > (xHeight_ + 1) / 2 && !IsPit(x))
        return;
    // Three strokes that span the x-height are the middle of a letter such as "e".
    const int span = std::min(smooth_.upper[x - 1], smooth_.upper[x]) + std::min(smooth_.lower[x - 1], smooth_.lower[x])
                     - smooth_.height;
    if (smooth_.strokes[x] > 2 && std::abs(span - xHeight_) <= xHeight_ / 5)
        return;
    x = RefineCut(x);
    cuts_.push_back({ x, smooth_.strokes[x] <= 2 || smooth_.ink[x] <= 5, groupCounter_, kind });
}

bool CCutFinder::IsPit(int x) const
{
    const std::vector<int>& ink = smooth_.ink;
    const auto hasWall = [&](int from, int to) {
        const auto isWall = [&](int value) { return value > ink[x] + Percent(PitRise); };
        return from < to && std::any_of(&ink[std::max(from, 0)], &ink[std::min(to, smooth_.width)], isWall);
    };
    return ink[x] <= xHeight_ && hasWall(x + 1, x + Percent(PitWindow)) && hasWall(x - Percent(PitWindow) + 1, x);
}

// The nearby column at which the fewest rows are cut.
int CCutFinder::RefineCut(int x) const
{
    const auto cost = [&](int column) {
        const int sharedRows = std::min(smooth_.lower[column - 1], smooth_.lower[column])
                               + std::min(smooth_.upper[column - 1], smooth_.upper[column]) - smooth_.height;
        // A column without links to the one before it costs 0 or less, the less the wider the gap
        // in rows between their ink, and so beats a linked one. Distance from x breaks ties, and
        // then the left column wins.
        return std::pair(links_[column - 1] > 0 ? links_[column - 1] : std::min(0, sharedRows), std::abs(column - x));
    };
    int best = std::max(1, x - refinementRadius_ + 1);
    for (int column = best + 1; column <= std::min(smooth_.width - 1, x + refinementRadius_); ++column)
        best = cost(column) < cost(best) ? column : best;
    return best;
}

void CCutFinder::MergeCuts()
{
    std::size_t kept = 0;
    for (const CCandidateCut cut : cuts_) {
        if (kept == 0 || cut.x - cuts_[kept - 1].x >= NearDistance()) {
            cuts_[kept++] = cut;
            continue;
        }
        CCandidateCut& last = cuts_[kept - 1];
        // Among close cuts, a later side cut is dropped and an earlier one replaced. Two other
        // cuts both stay if they are at least max(3, xHeight / 8) apart, 5 at an x-height of 40;
        // nearer than that, the later one replaces only a pit.
        if (cut.kind == CandidateCutKind::ValleySide)
            continue;
        if (last.kind != CandidateCutKind::ValleySide && cut.x - last.x >= std::max(3, xHeight_ / 8))
            cuts_[kept++] = cut;
        else if (last.kind == CandidateCutKind::ValleySide || last.kind == CandidateCutKind::OutlinePit)
            last = cut;
    }
    cuts_.resize(kept);
}

void CCutFinder::SmoothGroups()
{
    // A single cut between two of one group joins them: groups 3, 4, 3 become 3, 3, 3.
    for (std::size_t index = 1; index + 1 < cuts_.size(); ++index)
        if (cuts_[index - 1].group == cuts_[index + 1].group)
            cuts_[index].group = cuts_[index - 1].group;
}

void CCutFinder::AddGridCut(int x, CandidateCutKind kind)
{
    VSK_ASSERT(x >= 0 && x <= smooth_.width);
    // A cut within one column of x makes the new one needless; otherwise it goes in where the
    // order is kept.
    const auto next = std::ranges::lower_bound(cuts_, x - 1, {}, &CCandidateCut::x);
    if (next == cuts_.end() || next->x > x + 1)
        cuts_.insert(next, { x, true, groupCounter_++, kind });
}

void CCutFinder::AddTextLayerCuts(const std::vector<std::pair<int, int>>& ranges)
{
    // New cuts are appended behind ownCount, so the search sees just the old, sorted ones until
    // the final sort. The ranges must run from left to right, as index never goes back.
    const std::size_t ownCount = cuts_.size();
    std::size_t index = 0;
    for (const auto& [start, end] : ranges) {
        while (index < ownCount && cuts_[index].x < start)
            ++index;
        if (index < ownCount && cuts_[index].x < end) {
            cuts_[index].isThin = true;
            cuts_[index++].kind = CandidateCutKind::TextLayer;
        } else {
            cuts_.push_back({ (start + end) / 2, true, groupCounter_++, CandidateCutKind::TextLayer, true });
        }
    }
    std::ranges::stable_sort(cuts_, {}, &CCandidateCut::x);
}

int CCutFinder::FindNearestCut(int x, bool skipGridCuts) const
{
    if (cuts_.empty())
        return -1;
    auto next = std::ranges::lower_bound(cuts_, x, {}, &CCandidateCut::x);
    while (skipGridCuts && next != cuts_.end() && next->kind == CandidateCutKind::Grid)
        ++next;
    const int index = static_cast<int>(next - cuts_.begin());
    if (next == cuts_.end())
        return x >= cuts_.front().x ? index - 1 : 0;
    // At equal distance the right one wins: for cuts at 10 and 20, an x of 15 gives the second.
    return index > 0 && next->x - x > x - next[-1].x ? index - 1 : index;
}

} // namespace Kestrel

/*
 * Turns a contour part into a row of heights, one for each pixel and greater the nearer it lies to
 * the observer, and searches that row for hollows. The public functions each build a CProfile for
 * one direction and turn what it finds into a depth, a width, a count or a place on the contour. A
 * search hands over a CDent of indices, which make sense only together with the same profile.
 */
#include "Images/Contours/PartProfile.h"

#include "Images/Contours/PartPixels.h"

#include <climits>

namespace Kestrel {

namespace {

constexpr int Backward = -1;
constexpr int Forward = 1;

// Places in a profile.
struct CDent {
    int depth = 0;
    int firstRim = 0;
    int bottom = 0;
    int lastRim = 0;
};

// How near each pixel of a part is to the observer: in pixels along an axis, and in subpixels otherwise.
class CProfile {
public:
    CProfile(const CSingleContourPart& part, int direction);

    CFixedNumber ToPixels(int depth) const { return isAlongAxis_ ? CFixedNumber(depth) : FromSubpixels(depth); }

    int FindDeepestDipDepth() const;
    CDent FindDeepestDip() const;
    // Without its rims.
    CDent FindDeepestNotch(Turn turn) const;
    // Each notch is measured between its own rims, so the depth may differ from the one above.
    CDent FindDeepestNotchWithRims(Turn turn) const;
    int FindMiddleOfFloor(int bottom) const;
    int GetWidth(CDent dent) const;
    int CountNotches(CFixedNumber threshold, Turn turn);

private:
    // Has to stay above heights_ and size_, whose initialisers call its Count().
    CPartPixels pixels_;
    CScratchArray<int> heights_;
    int size_;
    bool isAlongAxis_;

    bool IsFloor(int at) const
    {
        return at > 0 && at + 1 < size_ && heights_[at] <= heights_[at - 1] && heights_[at] <= heights_[at + 1];
    }
    // Takes only the last place of a flat floor, so that it counts once: of the heights 3 1 1 2,
    // the second 1 qualifies.
    bool IsDip(int at) const { return IsFloor(at) && heights_[at] < heights_[at + 1]; }
    bool IsNotch(int at, Turn turn) const;
    int FindRim(int bottom, int step) const;
    std::optional<int> FindHeightOfLoop(int bottom, int earliest) const;
};

CProfile::CProfile(const CSingleContourPart& part, int direction)
    : pixels_(part), heights_(pixels_.Count()), size_(pixels_.Count()), isAlongAxis_(direction % 90 == 0)
{
    if (isAlongAxis_) {
        const CHeading view(direction);
        for (int at = 0; at < size_; ++at)
            heights_[at] = -view.Along(pixels_[at]) / CFixedNumber::One;
        return;
    }
    // Keeps the numbers small; the origin does not matter, since heights are only compared with
    // each other.
    const CImagePoint middle((pixels_.front().x + pixels_.back().x) / 2, (pixels_.front().y + pixels_.back().y) / 2);
    for (int at = 0; at < size_; ++at)
        heights_[at] = ProjectInSubpixels(middle - pixels_[at], NormalizeAngle(direction));
}

// At the tip of a spike the contour goes back to the pixel it came from, so there is no turn to
// measure and the tip passes as clockwise. Elsewhere a positive GetTurn means clockwise.
bool CProfile::IsNotch(int at, Turn turn) const
{
    if (!IsFloor(at))
        return false;
    const bool isClockwise = turn == Turn::Clockwise;
    // The tip of a spike.
    if (pixels_[at - 1] == pixels_[at + 1])
        return isClockwise;
    return IsDip(at) && (GetTurn(pixels_[at - 1], pixels_[at], pixels_[at + 1]) > 0) == isClockwise;
}

// The highest place before the part sinks below the bottom or comes back to it.
int CProfile::FindRim(int bottom, int step) const
{
    int rim = bottom;
    for (int at = bottom + step; at >= 0 && at < size_; at += step) {
        if (heights_[at] < heights_[bottom] || pixels_[at] == pixels_[bottom])
            break;
        if (heights_[at] > heights_[rim])
            rim = at;
    }
    return rim;
}

// How high the part has risen since it last passed through the same pixel, if it did.
std::optional<int> CProfile::FindHeightOfLoop(int bottom, int earliest) const
{
    int height = INT_MIN;
    for (int at = bottom - 1; at >= earliest; --at) {
        height = std::max(height, heights_[at]);
        if (pixels_[at] == pixels_[bottom])
            return height;
    }
    return std::nullopt;
}

// The rims are the highest places anywhere on either side, so the summit is one of them.
int CProfile::FindDeepestDipDepth() const
{
    // On the way to the summit the far rim is at least as high as the near one, so the highest
    // place passed so far decides. For the heights 5 2 4 1 6 the walk from the front finds 5 - 1 =
    // 4.
    const auto summit = static_cast<int>(std::ranges::max_element(heights_) - heights_.begin());
    int deepest = 0;
    for (const auto& [end, step] : { std::pair(0, Forward), std::pair(size_ - 1, Backward) }) {
        for (int at = end, rim = INT_MIN; at != summit; at += step) {
            rim = std::max(rim, heights_[at]);
            deepest = std::max(deepest, rim - heights_[at]);
        }
    }
    return deepest;
}

// The near rim is the latest of the highest places so far; the far one comes from FindRim. For 5 2
// 4 1 6 the dip at 2 gets min(5, 4) - 2 = 2, then the dip at 1 gets min(5, 6) - 1 = 4 and replaces
// it.
CDent CProfile::FindDeepestDip() const
{
    CDent deepest;
    for (int at = 0, firstRim = 0; at < size_; ++at) {
        if (heights_[at] >= heights_[firstRim])
            firstRim = at;
        if (!IsDip(at))
            continue;
        const int lastRim = FindRim(at, Forward);
        if (const int depth = std::min(heights_[firstRim], heights_[lastRim]) - heights_[at]; depth > deepest.depth)
            deepest = { depth, firstRim, at, lastRim };
    }
    return deepest;
}

CDent CProfile::FindDeepestNotch(Turn turn) const
{
    CDent deepest;
    int rimBefore = INT_MIN;
    for (int at = 0, lowest = 0; at < size_; ++at) {
        rimBefore = std::max(rimBefore, heights_[at]);
        if (IsNotch(at, turn)) {
            // After an earlier, lower place the running maximum may belong to another dent, so the
            // rim is sought backward from this notch. It also replaces the running maximum for the
            // places that follow.
            if (heights_[lowest] < heights_[at])
                rimBefore = heights_[FindRim(at, Backward)];
            // A loop that brings the part back to this pixel bounds the notch: the rim is then the
            // highest place since the earlier pass, sought no further back than the lowest place.
            if (turn == Turn::CounterClockwise)
                rimBefore = FindHeightOfLoop(at, lowest).value_or(rimBefore);
            const int depth = std::min(rimBefore, heights_[FindRim(at, Forward)]) - heights_[at];
            // Of equally deep notches the lower one wins. The rims stay unset, so this result does
            // not suit GetWidth.
            if (depth > deepest.depth || (depth == deepest.depth && heights_[at] < heights_[deepest.bottom]))
                deepest = { .depth = depth, .bottom = at };
        }
        if (heights_[at] < heights_[lowest])
            lowest = at;
    }
    return deepest;
}

CDent CProfile::FindDeepestNotchWithRims(Turn turn) const
{
    CDent deepest;
    for (int at = 0; at < size_; ++at) {
        if (!IsNotch(at, turn))
            continue;
        // A rim is never beyond an earlier pass through the same pixel, so loops need no care here.
        const int firstRim = FindRim(at, Backward);
        const int lastRim = FindRim(at, Forward);
        if (const int depth = std::min(heights_[firstRim], heights_[lastRim]) - heights_[at]; depth > deepest.depth)
            deepest = { depth, firstRim, at, lastRim };
    }
    return deepest;
}

int CProfile::FindMiddleOfFloor(int bottom) const
{
    const auto countLevel = [&](int step) {
        int count = 0;
        for (int at = bottom; at >= 0 && at < size_ && heights_[at] == heights_[bottom]; at += step)
            ++count;
        return count;
    };
    // Both counts include the bottom, which cancels out. A floor on places 5 to 8 with its bottom
    // at 8 gives 8 + (1 - 4) / 2 = 7, as the division drops the half.
    return bottom + (countLevel(Forward) - countLevel(Backward)) / 2;
}

// Of the opening at the height of the lower rim.
int CProfile::GetWidth(CDent dent) const
{
    CheckInterpreterArgument(isAlongAxis_, "The direction is not a multiple of 90 degrees.");
    if (dent.depth == 0)
        return 0;
    const int level = std::min(heights_[dent.firstRim], heights_[dent.lastRim]);
    // Finds where a side reaches the level of the lower rim: at the rim itself, or on a higher
    // side at the first such place up from the bottom.
    const auto lower = [&](int rim, int step) {
        if (heights_[rim] == level)
            return rim;
        int at = dent.bottom;
        while (at != rim && heights_[at] != level)
            at += step;
        return at;
    };
    const int first = lower(dent.firstRim, Backward);
    const int last = lower(dent.lastRim, Forward);

    const bool opensAlongRow = pixels_[first].x != pixels_[last].x;
    const auto along = [&](int at) { return opensAlongRow ? pixels_[at].x : pixels_[at].y; };
    const auto across = [&](int at) { return opensAlongRow ? pixels_[at].y : pixels_[at].x; };
    const int riseBefore = across(std::max(first - 1, 0)) - across(first);
    const int riseAfter = across(std::min(last + 1, size_ - 1)) - across(first);
    // The opening lies between the rims, but one on which a straight wall ends counts as a part of it.
    const bool endsAtWall =
        (riseBefore != 0 && along(first) == along(first + 1)) || (riseAfter != 0 && along(last) == along(last - 1));
    // Rims at columns 3 and 8 are 5 apart with 4 columns between them, so the width is 4. It is 5
    // when an end at a wall counts, which needs a contour that does not leave both ends toward the
    // same side.
    return std::abs(along(first) - along(last)) - (riseBefore * riseAfter <= 0 && endsAtWall ? 0 : 1);
}

// Works from the end, and cuts the profile off at each notch that it counts.
int CProfile::CountNotches(CFixedNumber threshold, Turn turn)
{
    // Depths are whole numbers, so rounding the threshold down changes no comparison: along an
    // axis, 1.5 tolerates a depth of 1 and counts one of 2.
    const int64_t tolerated =
        (int64_t{ threshold.Raw() } * (isAlongAxis_ ? 1 : SubpixelsPerPixel)) >> CFixedNumber::FractionBits;
    int count = 0;
    int rimAfter = INT_MIN;
    int lowest = INT_MAX;
    for (int at = size_ - 1; at >= 0; --at) {
        rimAfter = std::max(rimAfter, heights_[at]);
        if (!IsNotch(at, turn))
            continue;
        if (lowest < heights_[at])
            rimAfter = heights_[FindRim(at, Forward)];
        if (std::min(heights_[FindRim(at, Backward)], rimAfter) - heights_[at] > tolerated) {
            ++count;
            // IsFloor and FindRim no longer look past this place, so the next notch gets a far rim
            // of its own. With a threshold of 1 and 5 1 4 2 6, both hollows turning the right way,
            // the 2 counts with min(4, 6) - 2 = 2, then the 1 with min(5, 4) - 1 = 3.
            size_ = at;
            rimAfter = INT_MIN;
            lowest = INT_MAX;
        } else {
            lowest = std::min(lowest, heights_[at]);
        }
    }
    return count;
}

} // namespace

CFixedNumber GetDeepestDipDepth(const CSingleContourPart& part, int direction)
{
    const CProfile profile(part, direction);
    return profile.ToPixels(profile.FindDeepestDipDepth());
}

int GetDeepestDipWidth(const CSingleContourPart& part, int direction)
{
    const CProfile profile(part, direction);
    return profile.GetWidth(profile.FindDeepestDip());
}

CFixedNumber GetDeepestNotchDepth(const CSingleContourPart& part, int direction, Turn turn)
{
    const CProfile profile(part, direction);
    return profile.ToPixels(profile.FindDeepestNotch(turn).depth);
}

int GetDeepestNotchWidth(const CSingleContourPart& part, int direction, Turn turn)
{
    const CProfile profile(part, direction);
    return profile.GetWidth(profile.FindDeepestNotchWithRims(turn));
}

CContourPixel GetDeepestNotchPixel(const CSingleContourPart& part, int direction, Turn turn)
{
    const CProfile profile(part, direction);
    const CDent notch = profile.FindDeepestNotch(turn);
    if (notch.depth == 0)
        return {};
    return part.GetStartPixel().GetPixelAhead(profile.FindMiddleOfFloor(notch.bottom));
}

int CountNotches(const CSingleContourPart& part, int direction, CFixedNumber threshold, Turn turn)
{
    // A temporary profile will do, because counting uses it up.
    return CProfile(part, direction).CountNotches(threshold, turn);
}

} // namespace Kestrel

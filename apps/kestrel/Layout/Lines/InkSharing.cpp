#include "Layout/Lines/LineInk.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <ranges>

namespace Kestrel {

namespace {

// Lengths are in x-heights.
constexpr double AscentLimit = 2.0;  // an accent on a capital
constexpr double DescentLimit = 0.8; // the broken-off tail of a y
constexpr double MarkReach = 1.6;    // from the end of a line to its next mark
constexpr double FullStopReach = 0.35;
constexpr double DustReach = 0.2;
constexpr double LongestDash = 8;

// Where the middles of a line's marks lie.
struct CMarkZone {
    double highest = AscentLimit;
    double lowest = -DescentLimit;
    double centre = 0.65; // low enough for the dots under Vietnamese letters
    // A mark that begins above this hangs from the line.
    double hanging = 0;
};

CMarkZone GetMarkZone(Lettering lettering)
{
    switch (lettering) {
    case Lettering::Stacked: // a tone over a vowel, and a vowel just under its consonant
        return { .highest = 2.5, .centre = 1, .hanging = -0.25 };
    case Lettering::Joined: // a hamza over an alef, and the dots under a bowl
        return { .highest = 2.4, .lowest = -1.2, .centre = 0.65 };
    default:
        return {};
    }
}

// The rows of a blob above a line's base, in x-heights: the body of the line is [0, 1].
struct CElevation {
    double low = 0;
    double high = 0;

    CElevation(const CBlob& blob, const CScanLine& line)
        : low((line.base.Under(blob) - blob.scanBox.bottom) / line.xHeight), high(low + blob.Height() / line.xHeight)
    {
    }
    double BodyShare() const { return Overlap(low, high, 0, 1); }
    double Middle() const { return (low + high) / 2; }
};

double DistanceFromEnds(const CBlob& blob, const CScanLine& line)
{
    return std::max(0.0, -Overlap(blob.scanBox.left, blob.scanBox.right, line.left, line.right) / line.xHeight);
}

double DistanceFromLetters(const CBlob& blob, const CScanLine& line)
{
    double overlap = -std::numeric_limits<double>::infinity();
    for (const auto& [left, right] : line.stretches)
        overlap = std::max(overlap, Overlap(blob.scanBox.left, blob.scanBox.right, left, right));
    return std::max(0.0, -overlap / line.xHeight);
}

// Smaller than any full stop of that size of print.
bool IsDust(const CBlob& blob, const CScanLine& line)
{
    return blob.ink < line.xHeight * line.xHeight / 70;
}

// How far from the end of the line the blob may be its next mark. The full stop of thin print may be no more than dust.
double GetReach(const CBlob& blob, const CElevation& elevation, const CScanLine& line)
{
    if (!IsDust(blob, line))
        return MarkReach;
    const bool standsOnBase = std::abs(elevation.low) < 0.1;
    return standsOnBase ? FullStopReach : DustReach;
}

// The recognizer takes it out itself, and marks the words above it.
bool IsUnderline(const CBlob& blob, const CScanLine& line)
{
    const CElevation elevation(blob, line);
    const auto covers = [&](std::pair<int, int> words) {
        return blob.scanBox.left > words.first - 2 * line.xHeight
               && blob.scanBox.right < words.second + 2 * line.xHeight;
    };
    return elevation.high < 0.05 && elevation.high > -0.35 && std::ranges::any_of(line.stretches, covers);
}

bool FitsLine(const CBlob& blob, const CScanLine& line)
{
    const CElevation elevation(blob, line);
    const bool isRule = blob.Height() < 0.5 * line.xHeight
                        && blob.Width() > (elevation.BodyShare() > 0 ? LongestDash : 2) * line.xHeight;
    const CMarkZone zone = GetMarkZone(line.lettering);
    return elevation.Middle() < zone.highest && elevation.Middle() > zone.lowest && elevation.high < 4.5
           && elevation.low > zone.lowest - 0.5 && (!isRule || IsUnderline(blob, line));
}

// The dash of an empty cell, or the bar of a train that does not stop, stands alone in a column of figures, far from
// the rest of its line.
bool IsMarkInColumn(const CBlob& blob, const CScanLine& line, std::span<CScanLine* const> lines)
{
    const CElevation elevation(blob, line);
    const auto [thickness, length] = std::minmax({ blob.Width(), blob.Height() });
    const bool isDash = blob.Width() > blob.Height() && elevation.low > 0.2 && elevation.high < 0.8;
    const bool isBar = blob.Width() < blob.Height() && elevation.low < 0.2 && elevation.high > 1;
    if (blob.scanBox.left < line.right || length < 0.35 * line.xHeight || length > 2.5 * line.xHeight
        || 2 * thickness > length || blob.Fill() < 0.7 || (!isDash && !isBar))
        return false;
    const auto isInCell = [&](const std::pair<int, int>& cell) {
        return blob.scanBox.left > cell.first - line.xHeight && blob.scanBox.right < cell.second + line.xHeight;
    };
    return std::ranges::any_of(lines, [&](const CScanLine* other) {
        return other != &line && other->left < line.right
               && std::ranges::any_of(other->stretches | std::views::drop(1), isInCell);
    });
}

void Take(CScanLine& line, CBlob blob)
{
    if (!IsDust(blob, line)) {
        line.left = std::min(line.left, blob.scanBox.left);
        line.right = std::max(line.right, blob.scanBox.right);
    }
    line.ink.push_back(std::move(blob));
}

bool IsDropCapital(const CBlob& blob, std::span<CScanLine* const> crossed)
{
    const CScanLine& first = *crossed.front();
    const auto startsBeside = [&](const CScanLine* line) { return line->left > blob.ScanMiddle(); };
    const double top = CElevation(blob, first).high;
    const bool spansLines = top > 1.2 && top < 3.5 && CElevation(blob, *crossed.back()).low > -2.5;
    const bool hasLetterShape =
        blob.Width() > 1.2 * first.xHeight && blob.Width() < 2 * blob.Height() && blob.Height() < 4 * blob.Width();
    return spansLines && hasLetterShape && std::ranges::all_of(crossed, startsBeside) && !first.dropCapital;
}

// The row of the blob with the least ink between the base of one line and the body of the next.
int FindThinnestRow(const CBlob& blob, const CScanLine& upper, const CScanLine& lower)
{
    const double from = upper.base.Under(blob) - blob.scanBox.top;
    const double to = lower.base.Under(blob) - lower.xHeight - blob.scanBox.top;
    const double expected = from + 0.47 * (to - from);
    int best = std::clamp(int(expected), 0, blob.Height());
    double bestCost = blob.Width();
    for (int row = std::max(0, int(from)); row < std::min(blob.Height(), int(to)); ++row) {
        if (const double cost = CountInkInRow(blob.pixels, row) + std::abs(row - expected); cost < bestCost) {
            best = row;
            bestCost = cost;
        }
    }
    return best;
}

void ShareBetweenLines(const CBlob& blob, std::span<CScanLine* const> crossed)
{
    int top = 0;
    for (size_t index = 0; index < crossed.size(); ++index) {
        const bool isLast = index + 1 == crossed.size();
        const int bottom = isLast ? blob.Height() : FindThinnestRow(blob, *crossed[index], *crossed[index + 1]);
        if (bottom > top) {
            Take(*crossed[index], CutBlob(blob, top, bottom));
            top = bottom;
        }
    }
}

// All ink, from the left.
class CNeighbours {
public:
    explicit CNeighbours(CBlobList blobs) : blobs_(std::move(blobs)) {}

    // Whether a mark between two lines is nearer to what stands below it than to what stands above.
    bool IsAccent(const CBlob& mark, double xHeight) const
    {
        const CRect& box = mark.scanBox;
        int above = box.Height() + int(xHeight);
        int below = above;
        const auto first = std::ranges::lower_bound(blobs_, box.left - int(WidestLetter * xHeight), {}, LeftOf);
        for (auto next = first; next != blobs_.end() && LeftOf(*next) < box.right; ++next) {
            const CRect& other = (*next)->scanBox;
            if (other.right <= box.left || *next == &mark)
                continue;
            if (other.bottom <= box.top)
                above = std::min(above, box.top - other.bottom);
            else if (other.top + 1 >= box.bottom)
                below = std::min(below, other.top - box.bottom);
        }
        return below < above;
    }

private:
    static constexpr double WidestLetter = 2.5;
    CBlobList blobs_;

    static int LeftOf(const CBlob* blob) { return blob->scanBox.left; }
};

// In tight print, the accent of a capital is as near to the line above.
bool IsAccentOfNextLine(const CBlob& blob, const CScanLine& line, const CScanLine& next, const CNeighbours& neighbours)
{
    return line.lettering == Lettering::Cased && next.row > line.row && CElevation(blob, line).high < 0
           && CElevation(blob, next).low > 1 && DistanceFromEnds(blob, next) == 0
           && neighbours.IsAccent(blob, line.xHeight);
}

// Whether ink of the line lies right above or below the blob.
bool IsNextToInk(const CBlob& blob, const CScanLine& line)
{
    constexpr double Reach = 0.15;
    const int reach = std::max(1, Round(Reach * line.xHeight));
    const CRect surroundings = blob.scanBox.Inflated(0, reach);
    return std::ranges::any_of(line.ink, [&](const CBlob& other) { return other.scanBox.Intersects(surroundings); });
}

// How far the blob is from where the marks of the line have their place.
double DistanceFromMarks(const CBlob& blob, const CScanLine& line)
{
    const CElevation elevation(blob, line);
    const CMarkZone zone = GetMarkZone(line.lettering);
    const double apart = std::min(DistanceFromLetters(blob, line), MarkReach);
    // Marks above a line are far more common than marks below one, but a comma begins within its line.
    const bool beginsInLine = Overlap(elevation.low, elevation.high, zone.hanging, 1) > 0;
    // A Thai tone belongs to the vowel that it stands on, and that to its consonant.
    const bool isOnLetter = line.lettering == Lettering::Stacked && IsNextToInk(blob, line);
    return std::abs(elevation.Middle() - zone.centre) + 0.3 * apart - isOnLetter - 0.5 * beginsInLine;
}

// False if the blob has no place yet, but a line may still grow towards it. True also for one that is dropped, as it
// goes through too many lines.
bool Place(const CBlob& blob, std::span<CScanLine* const> lines, std::span<CScanLine* const> allLines,
           const CNeighbours& neighbours)
{
    std::vector<CScanLine*> crossed;
    CScanLine* nearest = nullptr;
    double nearestDistance = 0;
    for (CScanLine* line : lines) {
        const double outside = DistanceFromEnds(blob, *line);
        const CElevation elevation(blob, *line);
        const bool isFar = outside > GetReach(blob, elevation, *line);
        if (isFar && !IsMarkInColumn(blob, *line, allLines))
            continue;
        if (elevation.BodyShare() > 0.6 && (outside > 0 || DistanceFromLetters(blob, *line) < MarkReach))
            crossed.push_back(line);
        const double distance = DistanceFromMarks(blob, *line) + isFar * outside;
        if ((nearest == nullptr || distance < nearestDistance) && FitsLine(blob, *line)) {
            nearest = line;
            nearestDistance = distance;
        }
    }
    for (CScanLine* line : lines)
        if (nearest != nullptr && FitsLine(blob, *line) && IsAccentOfNextLine(blob, *nearest, *line, neighbours))
            nearest = line;
    std::ranges::stable_sort(crossed, {}, &CScanLine::row);
    const bool spansLines = crossed.size() > 1 && crossed.back()->row - crossed.front()->row > crossed.front()->xHeight;
    if (!spansLines) {
        if (nearest != nullptr)
            Take(*nearest, blob);
        return nearest != nullptr;
    }
    if (IsDropCapital(blob, crossed))
        crossed.front()->dropCapital = blob;
    else if (crossed.size() <= 3 && CElevation(blob, *crossed.front()).high < AscentLimit
             && CElevation(blob, *crossed.back()).low > -1)
        ShareBetweenLines(blob, crossed);
    return true;
}

// Places blobs in their order, looking only at the lines that come near their rows.
void PlaceAll(CBlobList& blobs, std::span<CScanLine* const> lines, const CNeighbours& neighbours)
{
    std::vector<CScanLine*> near;
    std::erase_if(blobs, [&](const CBlob* blob) {
        near.clear();
        std::ranges::copy_if(lines, std::back_inserter(near), [&](const CScanLine* line) {
            return blob->box.bottom > line->row - 4 * line->xHeight && blob->box.top < line->row + 3 * line->xHeight;
        });
        return near.empty() || Place(*blob, near, lines, neighbours);
    });
}

} // namespace

void ShareInk(std::span<const CBlob> blobs, std::span<CScanLine* const> lines)
{
    CBlobList homeless;
    for (const CBlob& blob : blobs)
        homeless.push_back(&blob);
    // Lines grow mark by mark, as in "end . . ." and in an opening quote before a dash: first rightwards, then
    // leftwards.
    std::ranges::stable_sort(homeless, {}, [](const CBlob* blob) { return blob->scanBox.left; });
    const CNeighbours neighbours(homeless);
    PlaceAll(homeless, lines, neighbours);
    std::ranges::reverse(homeless);
    PlaceAll(homeless, lines, neighbours);
}

} // namespace Kestrel

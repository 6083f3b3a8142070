/*
 * Fits an upright or level stick to the ink around a start point. From a rough guess it alternates
 * two steps: the ends are found from the ink of each line within the stick's width, then the sides
 * from the ink at each position within its length. Each step reads what the other has just
 * written, and both pick a hill out of a profile by the same search. After each round the stick is
 * tested and weighed against the best so far. A level stick takes the same path through the
 * transposed image, with its coordinates exchanged.
 */
#include "Images/Strokes/StickFitter.h"

#include "Images/Contours/ImageContourPart.h"
#include "Images/Rle/ScratchArray.h"

#include <cmath>
#include <numeric>

namespace Kestrel {

namespace {

constexpr int One = CFixedNumber::One;
constexpr int MaxIterations = 5;
constexpr double FirstTryWidth = 2;

// Both ends included.
struct CExtent {
    int first = 0;
    int last = 0;

    // Measured between pixel centres, so a single pixel has length 0.
    int Length() const { return last - first; }
    double Middle() const { return (first + last) / 2.0; }
};

// The hill that the seed lies on or next to, as far as it keeps the given share of its peak.
CExtent FindProfileExtent(std::span<const int> profile, int seed, double share)
{
    // The profile must not be empty, or the clamp would get an upper end below its lower one.
    const int last = static_cast<int>(profile.size()) - 1;
    const int start = std::clamp(seed, 0, last);
    // The climb to the right also crosses level stretches. The left side wins only if the value
    // next to the seed is at least as high as the peak found on the right.
    int peak = start;
    while (peak < last && profile[peak] <= profile[peak + 1])
        ++peak;
    for (int at = start - 1; at >= 0 && profile[at] >= profile[peak]; --at)
        peak = at;

    // For 0, 5, 9, 4, 1 with the seed at 1 and a share of 0.25, the peak is 9 and the threshold
    // 256 * 9 = 2304. The 5 and the 4 pass as 5120 and 4096, the 1 fails as 1024, so the extent is
    // 1 to 3.
    const int64_t threshold = static_cast<int64_t>(share * One) * profile[peak];
    const auto isHigh = [&](int at) { return int64_t{ profile[at] } * One >= threshold; };
    CExtent extent{ peak, peak };
    while (extent.last < last && isHigh(extent.last + 1))
        ++extent.last;
    while (extent.first > 0 && isHigh(extent.first - 1))
        --extent.first;
    return extent;
}

// A strip along the stick, in 1/1024 of a pixel.
struct CBand {
    int64_t from = 0;
    int64_t to = 0;

    CBand ScaledTo(int64_t width, int64_t centre) const
    {
        // A band without width has no proportions to keep, and the factor would divide by zero.
        if (from == to)
            return { centre - width / 2, centre + width / 2 };
        // Both sides grow in proportion about a centre that need not be the middle: 0 to 2048
        // about 512, scaled to 4096, becomes -512 to 3584.
        const int64_t factor = width * One / (to - from);
        return { centre - (((centre - from) * factor) >> CFixedNumber::FractionBits),
                 centre + (((to - centre) * factor) >> CFixedNumber::FractionBits) };
    }
};

// The pixels that a vertical or horizontal stick covers.
CRect GetBox(const CImageStick& stick, bool isVertical)
{
    // An upright stick of length 4 at y = 10 gets 2.5 and so the rows 8 to 12. A row exactly half
    // a pixel beyond an end is left out, as in GetRowSpan().
    const double halfHeight = isVertical ? std::floor(stick.length * One / 2) / One + 0.5 : stick.boxWidth / 2;
    const auto top =
        static_cast<int>(isVertical ? std::floor(stick.y - halfHeight) + 1 : std::ceil(stick.y - halfHeight));
    const auto bottom =
        static_cast<int>(isVertical ? std::ceil(stick.y + halfHeight) : std::floor(stick.y + halfHeight) + 1);
    // The stick does not slant, so the columns of its top row hold for the others.
    const CRowSpan columns = stick.GetRowSpan(top);
    return { columns.start, top, columns.end, bottom };
}

// The lines are those that cross the stick: the rows for a vertical one, the columns for a horizontal one.
class CStickFitter {
public:
    // The cell and the request are kept by reference and must outlive the fitter. The direction
    // must be a multiple of 90.
    CStickFitter(const CRecognizerImage& cell, const CStickRequest& request)
        : cell_(cell),
          request_(request),
          isVertical_(request.direction % 180 != 0),
          lines_(isVertical_ ? cell.GetImage() : cell.GetTransposedImage()),
          along_(isVertical_ ? &CImageStick::y : &CImageStick::x),
          across_(isVertical_ ? &CImageStick::x : &CImageStick::y),
          firstLine_(isVertical_ ? cell.Rect().top : cell.Rect().left),
          firstPosition_(isVertical_ ? cell.Rect().left : cell.Rect().top),
          seedLine_((isVertical_ ? request.startPoint.y : request.startPoint.x) - firstLine_),
          seedPosition_((isVertical_ ? request.startPoint.x : request.startPoint.y) - firstPosition_)
    {
    }

    CImageStick Fit() const;

private:
    const CRecognizerImage& cell_;
    const CStickRequest& request_;
    // Later members are initialized from this one and from the corner, so the order of declaration
    // matters.
    bool isVertical_;
    const CRLEImage& lines_;
    double CImageStick::*along_;
    double CImageStick::*across_;
    // The corner of the cell in line coordinates, and the start point counted from it.
    int firstLine_;
    int firstPosition_;
    int seedLine_;
    int seedPosition_;

    CImageStick CreateInitialStick() const;
    CExtent FindExtentInBand(CBand band, std::span<int> sections) const;
    void FitAlong(CImageStick& stick) const;
    void FitAcross(CImageStick& stick) const;

    struct CFill {
        int64_t area = 0;
        int64_t black = 0;
        // Three times the black, and more in a narrow stick, less twice the area.
        int64_t surplus = 0;
    };
    CFill MeasureFill(const CImageStick& stick) const;
    bool StartsAtEnd(const CImageStick& stick) const;
    bool IsAcceptable(const CImageStick& stick) const;
    std::pair<bool, double> GetMerit(const CImageStick& stick) const;
};

CImageStick CStickFitter::Fit() const
{
    CImageStick best;
    CImageStick stick = CreateInitialStick();
    for (int iteration = 0; iteration < MaxIterations; ++iteration) {
        const CImageStick former = stick;
        FitAlong(stick);
        FitAcross(stick);
        // The merit of an undefined stick cannot be measured, hence the test before it. On equal
        // merit the later stick wins.
        if (stick != best && IsAcceptable(stick) && (!best.IsDefined() || GetMerit(stick) >= GetMerit(best)))
            best = stick;
        // Another round would start from the same stick and end with it.
        if (stick == former)
            break;
    }
    return best;
}

CImageStick CStickFitter::CreateInitialStick() const
{
    const int length = GetDiagonal(cell_) / 3;
    CImageStick centred{ .x = static_cast<double>(request_.startPoint.x),
                         .y = static_cast<double>(request_.startPoint.y),
                         .angle = request_.direction,
                         .boxWidth = request_.fixedWidth.value_or(FirstTryWidth),
                         .length = static_cast<double>(length) };
    if (!request_.sideShift)
        return centred;
    CImageStick before = centred;
    CImageStick after = centred;
    before.*across_ -= 1;
    after.*across_ += 1;
    // On equal merit the shift goes toward the lesser coordinate.
    return GetMerit(after) > GetMerit(before) ? after : before;
}

// Leaves the black pixels of each line within the band in `sections`.
CExtent CStickFitter::FindExtentInBand(CBand band, std::span<int> sections) const
{
    const auto clip = [&](int64_t position) {
        return static_cast<int>(std::clamp<int64_t>(position, 0, lines_.Width()));
    };
    // Takes in each pixel that the band touches: 1.5 to 3.5 gives the pixels 1 to 4, so [1, 5).
    const int start = clip(Vsk::FloorDivide(band.from, One));
    const int end = clip(Vsk::CeilDivide(band.to, One) + 1);
    const CRLERun* run = lines_.Runs();
    // The runs of all lines follow one another, each line closed by a terminator that is stepped
    // over below. `sections` therefore needs exactly one entry per line.
    for (int& black : sections) {
        for (black = 0; !run->IsTerminator(); ++run)
            black += std::max(0, std::min<int>(run->end, end) - std::max<int>(run->start, start));
        ++run;
    }
    return FindProfileExtent(sections, seedLine_, request_.extentRatio);
}

// The ends are sought twice: within the stick's own width, and then within the mean width of the ink found there.
void CStickFitter::FitAlong(CImageStick& stick) const
{
    const int64_t origin = int64_t{ firstPosition_ } * One;
    const CBand band{ static_cast<int64_t>((stick.*across_ - stick.boxWidth / 2) * One) - origin,
                      static_cast<int64_t>((stick.*across_ + stick.boxWidth / 2) * One) - origin };
    CScratchArray<int> sections(lines_.Height());
    CExtent extent = FindExtentInBand(band, sections);
    if (const int64_t length = extent.Length(); length > 0) {
        // Read before the second search overwrites the sections. The first line is left out so
        // that `length` lines remain: 12 black pixels on 4 lines give a mean width of 3 pixels.
        const std::span<const int> found = sections.subspan(extent.first + 1, length);
        const int64_t meanWidth = std::accumulate(found.begin(), found.end(), int64_t{ 0 }) * One / length;
        extent = FindExtentInBand(band.ScaledTo(std::min(length * One, meanWidth), int64_t{ seedPosition_ } * One),
                                  sections);
    }
    // A fixed length replaces only the size; the centre is still that of the ink found.
    stick.*along_ = firstLine_ + extent.Middle();
    stick.length = request_.fixedLength.value_or(extent.Length());
}

void CStickFitter::FitAcross(CImageStick& stick) const
{
    const double middle = stick.*along_ - firstLine_;
    // A stick of fixed length can reach beyond the cell, so its lines are clipped.
    const int first = std::max(static_cast<int>(std::ceil(middle - stick.length / 2)), 0);
    const int end = std::min(static_cast<int>(std::floor(middle + stick.length / 2)) + 1, lines_.Height());
    // One entry more than the width, since a run may end there. The entries must start at 0, as
    // they are only added to.
    CScratchArray<int> profile(lines_.Width() + 1);
    int black = 0;
    for (const CRLERow& line : lines_.Rows(first, end)) {
        for (const CRLERun run : line) {
            // Marks just the start and end of each run; the running sum then yields the black
            // pixels at each position.
            ++profile[run.start];
            --profile[run.end];
            black += run.Length();
        }
    }
    // The running sum starts below zero by the mean.
    profile[0] -= black / static_cast<int>(profile.size());
    // Counts of 0, 8, 8, 0 have the mean 16 / 5 = 3 and become -3, 5, 5, -3, -3. The share of the
    // peak is thus taken above the mean.
    std::partial_sum(profile.begin(), profile.end(), profile.begin());

    const CExtent extent = FindProfileExtent(profile, seedPosition_, request_.crossRatio);
    stick.*across_ = firstPosition_ + extent.Middle();
    stick.boxWidth = request_.fixedWidth.value_or(extent.Length());
}

CStickFitter::CFill CStickFitter::MeasureFill(const CImageStick& stick) const
{
    const CRect box = GetBox(stick, isVertical_);
    // Ink is counted only inside the cell but the area in full, so a stick that juts out fares
    // worse.
    const CRect inCell = (box & cell_.Rect()).Shifted(-cell_.Rect().left, -cell_.Rect().top);
    const int64_t black = inCell.IsEmpty() ? 0 : cell_.GetImage().GetBlackPixelCount(inCell);
    // A narrow stick needs a smaller share of ink: for an area of 20 with 10 black pixels, width 1
    // gives 45 - 40 = 5, but width 9 gives 33 - 40 = -7.
    const int64_t width = std::lround(stick.boxWidth);
    return { box.Area(), black, 3 * black * (width + 2) / (width + 1) - 2 * box.Area() };
}

bool CStickFitter::StartsAtEnd(const CImageStick& stick) const
{
    const auto halve = [&](int unit) { return Vsk::RoundDivide(static_cast<int>(unit * stick.length) / 2, One); };
    const auto [cosine, sine] = CHeading(stick.angle).GetUnit();
    const CImageVector half{ halve(cosine), halve(sine) };
    const CImagePoint centre(static_cast<int>(std::lround(stick.x)), static_cast<int>(std::lround(stick.y)));
    // Moving the start point by half the stick gives the same distance as moving the centre the
    // other way, to the opposite end.
    const int64_t toNearerEnd = std::min(GetSquaredDistance(request_.startPoint, centre + half),
                                         GetSquaredDistance(request_.startPoint + half, centre));
    // With a box width of 4 the start point may be up to 6 pixels from the end.
    return toNearerEnd <= (stick.boxWidth + 2) * (stick.boxWidth + 2);
}

bool CStickFitter::IsAcceptable(const CImageStick& stick) const
{
    // Also keeps the length above 0, by which the caller divides.
    if (stick.boxWidth >= stick.length)
        return false;
    const CFill fill = MeasureFill(stick);
    if (request_.strictDensity ? 3 * fill.area > 4 * fill.black : fill.surplus < 0)
        return false;
    const double dx = request_.startPoint.x - stick.x;
    const double dy = request_.startPoint.y - stick.y;
    // Tests the circle around the rectangle, not the rectangle itself: for 12 by 5 the start point
    // may be 6.5 from the centre.
    const bool coversStart = 4 * (dx * dx + dy * dy) <= stick.length * stick.length + stick.boxWidth * stick.boxWidth;
    return (!request_.sideShift || coversStart) && (!request_.startAtEnd || StartsAtEnd(stick));
}

// A stick that is longer than wide beats any other; then the length and the fill of its core decide.
std::pair<bool, double> CStickFitter::GetMerit(const CImageStick& stick) const
{
    CImageStick core = stick;
    // The core keeps the centre and the angle, so ragged sides and ends do not count.
    core.boxWidth *= 0.5;
    core.length *= 0.75;
    const auto surplus = static_cast<double>(MeasureFill(core).surplus);
    return { stick.length > stick.boxWidth, std::round(core.length * surplus * surplus) };
}

} // namespace

CImageStick FitAxisStick(const CRecognizerImage& cell, const CStickRequest& request)
{
    return CStickFitter(cell, request).Fit();
}

} // namespace Kestrel

/*
 * Answers questions about the ink of a cell without editing it: counts, centres, stroke widths,
 * and the contour pixels that a ray or a direction leads to. Callers give line coordinates, and
 * the helpers shift them to the corner of the cell. Sums come from the runs of the image. Rays are
 * followed pixel by pixel with CWalk over CCellPixels, and the place where the colour changes is
 * then looked up among the contours. Where nothing is found, the searches return an undefined
 * contour pixel.
 */
#include "Images/Cell/CellProbes.h"

#include "Images/Contours/CellContours.h"
#include "Images/Contours/MultipleContourParts.h"
#include "Images/Geometry/RectConversion.h"

#include <cmath>

namespace Kestrel {

namespace {

// The rectangle's share of the cell, in the coordinates of the cell's image.
CRect ClipToImage(const CRecognizerImage& cell, const CImageRect& rect)
{
    // In a cell at 100..140, a rectangle that covers everything from 120 on gives 20..40. The
    // result is empty if the two do not meet, and callers have to allow for that.
    return (ToExclusive(rect) & cell.Rect()).Shifted(-cell.Rect().left, -cell.Rect().top);
}

// Sums over the black pixels of a place, from the corner of the cell.
struct CInkMoments {
    // In line coordinates.
    CRect place;
    int64_t count = 0;
    int64_t sumX = 0;
    int64_t sumY = 0;
};

// Without ink in the rectangle the count is 0, and callers then answer with the middle of `place`.
// If the rectangle misses the cell's own rectangle, the contour rectangle serves instead, and
// missing that too is an error.
CInkMoments MeasureInk(const CRecognizerImage& cell, const CImageRect& rect)
{
    CInkMoments ink{ .place = ToExclusive(rect) & cell.Rect() };
    if (ink.place.IsEmpty()) {
        ink.place = ToExclusive(rect) & ToExclusive(cell.GetContourRect());
        CheckInterpreterArgument(!ink.place.IsEmpty(), "The rectangle lies outside the image.");
        return ink;
    }
    const CRect area = ClipToImage(cell, rect);
    for (const CRLERow& row : cell.GetImage().Rows(area.top, area.bottom)) {
        for (const CRLERun run : row) {
            const int start = std::max<int>(run.start, area.left);
            // A run may lie wholly to the left or right of the area; its length then becomes 0 and
            // it adds nothing to the sums.
            const int64_t length = std::max(0, std::min<int>(run.end, area.right) - start);
            ink.count += length;
            // The sum of the columns in the run: start 3 and length 4 give (6 + 3) * 4 / 2 = 18,
            // which is 3 + 4 + 5 + 6.
            ink.sumX += (2 * start + length - 1) * length / 2;
            ink.sumY += row.y * length;
        }
    }
    return ink;
}

// Reads the pixels of a cell wherever they are asked for.
class CCellPixels {
public:
    // The raster is held by reference and the rectangle as a copy, so an object of this class must
    // not be used after the cell is edited or destroyed.
    explicit CCellPixels(const CRecognizerImage& cell) : rect_(cell.Rect()), raster_(cell.GetRasterImage()) {}

    bool IsBlack(CImagePoint point) const
    {
        // Whatever lies outside the cell counts as white. The test of the rectangle has to come
        // first, as it keeps the raster from being read out of range, and it also makes every walk
        // through ink come to an end.
        return rect_.Contains(CPoint{ point.x, point.y }) && raster_.IsBlack(point.x - rect_.left, point.y - rect_.top);
    }

private:
    CRect rect_;
    const CRasterImage& raster_;
};

// Follows a direction in steps along the rows and the columns.
class CWalk {
public:
    // The angle settles the only two steps that the walk may take: 30 degrees allows right and
    // down, -120 left and up.
    CWalk(CImagePoint start, int angle)
        : start_(start),
          point_(start),
          angle_(NormalizeAngle(angle)),
          horizontal_(std::abs(angle_) < 90 ? Step::Right : Step::Left),
          vertical_(angle_ > 0 ? Step::Down : Step::Up)
    {
    }

    CImagePoint GetPoint() const { return point_; }
    Step GetLastStep() const { return lastStep_; }
    // This has a meaning only after Advance, since `lastStep_` starts out as Right without a step
    // having been made.
    CImagePoint GetPreviousPoint() const { return point_ + GetStepVector(TurnRight(lastStep_, 2)); }

    void Advance()
    {
        lastStep_ = ChooseStep();
        point_ = point_ + GetStepVector(lastStep_);
    }

private:
    CImagePoint start_;
    CImagePoint point_;
    int angle_;
    Step horizontal_;
    Step vertical_;
    Step lastStep_ = Step::Right;

    Step ChooseStep() const
    {
        // Along an axis only one kind of step is right, so the comparison below is left to
        // slanting directions.
        if (angle_ % 90 == 0)
            return angle_ % 180 == 0 ? horizontal_ : vertical_;
        // Both candidates are judged by their direction from the start, not from the current
        // point, so errors do not add up. At 30 degrees, right misses by 30 and down by 60, so the
        // walk goes right; next, down to (1,1) misses by 15 against 30, so it goes down.
        const auto getError = [&](Step step) {
            return std::abs(GetVectorAngle(point_ + GetStepVector(step) - start_) - angle_);
        };
        return getError(horizontal_) < getError(vertical_) ? horizontal_ : vertical_;
    }
};

// The pixel must be black and its neighbour on `whiteSide` white, or there is no such contour
// position and the assertion fails.
CContourPixel FindContourPixel(const CRecognizerImage& cell, CImagePoint black, Step whiteSide)
{
    const std::optional<CContourPosition> position = GetContourImage(cell)->FindContourPixel(black, whiteSide);
    VSK_ASSERT(position);
    return { *position->contour, position->index };
}

// The start must be black. The walk ends on the first white pixel.
CWalk WalkThroughInk(const CCellPixels& pixels, CImagePoint start, int angle)
{
    CWalk walk(start, angle);
    while (pixels.IsBlack(walk.GetPoint()))
        walk.Advance();
    return walk;
}

// A start outside the frame moves straight to its border, unless the ray points away from it.
std::optional<CImagePoint> ClipRayStart(const CImageRect& frame, const CImageLine& ray)
{
    const auto [x, y] = ray.GetPoint();
    const auto [dx, dy] = CHeading(ray.GetDirection()).GetUnit();
    // A ray that runs parallel to the side it lies beyond can never reach the frame and is refused
    // as well.
    if ((x < frame.left && dx <= 0) || (x > frame.right && dx >= 0) || (y < frame.top && dy <= 0)
        || (y > frame.bottom && dy >= 0))
        return std::nullopt;
    // Each coordinate is clamped by itself, so the start may leave the ray: with a frame from 0 to
    // 50, a ray from (-10,20) at 45 degrees starts at (0,20), not at (0,30).
    return CImagePoint(std::clamp(x, frame.left, frame.right), std::clamp(y, frame.top, frame.bottom));
}

enum class Crossing { IntoInk, OutOfInk };

CContourPixel FindRayCrossing(const CRecognizerImage& cell, const CImageLine& ray, Crossing wanted)
{
    if (cell.IsEmpty() || !ray.IsDefined())
        return {};
    const CImageRect frame = cell.GetContourRect();
    const std::optional<CImagePoint> start = ClipRayStart(frame, ray);
    if (!start)
        return {};
    const CCellPixels pixels(cell);
    CWalk walk(*start, ray.GetDirection());
    // The frame is tested before the step, so the walk looks one pixel past the border and notices
    // ink that ends there.
    for (bool wasBlack = pixels.IsBlack(*start); frame.Contains(walk.GetPoint());) {
        walk.Advance();
        const bool isBlack = pixels.IsBlack(walk.GetPoint());
        // The walk has just come from the white pixel, so the white side is opposite to the last
        // step: after a step to the right it is the left.
        if (wanted == Crossing::IntoInk && !wasBlack && isBlack)
            return FindContourPixel(cell, walk.GetPoint(), TurnRight(walk.GetLastStep(), 2));
        // Here the black pixel is the one before the current point, and the white lies in the
        // direction of the last step.
        if (wanted == Crossing::OutOfInk && wasBlack && !isBlack)
            return FindContourPixel(cell, walk.GetPreviousPoint(), walk.GetLastStep());
        wasBlack = isBlack;
    }
    return {};
}

// Toward the black among the eight neighbours.
std::optional<int> FindGradient(const CCellPixels& pixels, CImagePoint point)
{
    // On the left edge of a wide upright stroke the three pixels to the right add up to (3,0),
    // which is angle 0, and those above and below cancel out. Inside solid ink, or around a lone
    // pixel, the sum is zero and there is no gradient.
    CImageVector gradient;
    for (const int dy : { -1, 0, 1 })
        for (const int dx : { -1, 0, 1 })
            if (pixels.IsBlack(point + CImageVector{ dx, dy }))
                gradient = { gradient.x + dx, gradient.y + dy };
    return gradient != CImageVector() ? std::optional(GetVectorAngle(gradient)) : std::nullopt;
}

} // namespace

bool IsBlackPixel(const CRecognizerImage& cell, CImagePoint point)
{
    point.CheckDefined();
    return CCellPixels(cell).IsBlack(point);
}

int CountBlackPixelsInRect(const CRecognizerImage& cell, const CImageRect& rect)
{
    const CRect area = ClipToImage(cell, rect);
    return area.IsEmpty() ? 0 : cell.GetImage().GetBlackPixelCount(area);
}

CFixedNumber GetBlackDensity(const CRecognizerImage& cell)
{
    const CContourImage& contours = *GetContourImage(cell);
    const auto [left, top, right, bottom] = contours.GetCornerRect();
    // The area is scaled up in 64 bits before the division, which would otherwise lose the
    // fraction.
    return CFixedNumber::FromRaw(int64_t{ contours.GetBlackArea() } * CFixedNumber::One
                                 / CRect(left, top, right, bottom).Area());
}

CImagePoint GetBlackCenter(const CRecognizerImage& cell, const CImageRect& rect)
{
    const CInkMoments ink = MeasureInk(cell, rect);
    // With nothing black in an area 10..21, the middle is 15 here but 15.5 in GetBlackCenterX,
    // which keeps the fraction.
    if (ink.count == 0)
        return { (ink.place.left + ink.place.right) / 2, (ink.place.top + ink.place.bottom) / 2 };
    return { cell.Rect().left + static_cast<int>(Vsk::RoundDivide(ink.sumX, ink.count)),
             cell.Rect().top + static_cast<int>(Vsk::RoundDivide(ink.sumY, ink.count)) };
}

CFixedNumber GetBlackCenterX(const CRecognizerImage& cell, const CImageRect& rect)
{
    const CInkMoments ink = MeasureInk(cell, rect);
    if (ink.count == 0)
        return CFixedNumber::FromRatio(ink.place.left + ink.place.right, 2);
    return CFixedNumber(cell.Rect().left) + CFixedNumber::FromRaw(ink.sumX * CFixedNumber::One / ink.count);
}

CFixedNumber GetBlackCenterY(const CRecognizerImage& cell, const CImageRect& rect)
{
    const CInkMoments ink = MeasureInk(cell, rect);
    if (ink.count == 0)
        return CFixedNumber::FromRatio(ink.place.top + ink.place.bottom, 2);
    return CFixedNumber(cell.Rect().top) + CFixedNumber::FromRaw(ink.sumY * CFixedNumber::One / ink.count);
}

CFixedNumber GetStrokeWidthInRect(const CRecognizerImage& cell, const CImageRect& rect)
{
    const int64_t area = CountBlackPixelsInRect(cell, rect);
    if (area == 0)
        return {};
    // Each turn of the cracks between the pixels stands for half a diagonal step.
    const int cracks = cell.GetImage().Crop(ClipToImage(cell, rect)).CalculatePerimeter().length;
    const int64_t turns = GetContourImage(cell)->CountTurnsInRect(rect);
    // This takes away one unit for each turn and gives back about 0.7: 40 cracks with 8 turns make
    // 40 - 8 + 5.66, cut to 37.
    const auto length = static_cast<int>(cracks - turns + std::sqrt(turns * turns / 2));
    const int64_t perimeter = length + 4;
    // A rectangle of perimeter P and area A exists only if P * P is at least 16 * A. At or below
    // that limit the width is a quarter of the perimeter, the side of a square: a length of 36 and
    // an area of 100 give 40 / 4 = 10.
    return perimeter * perimeter > 16 * area ? SolveStrokeWidth(length, 16 * area)
                                             : CFixedNumber::FromRatio(length + 4, 4);
}

CContourPixel FindContourPixelInDirection(const CRecognizerImage& cell, CImagePoint point, int angle)
{
    // A black start guarantees at least one step, without which the previous point and the last
    // step below would mean nothing.
    if (!IsBlackPixel(cell, point))
        return {};
    const CWalk walk = WalkThroughInk(CCellPixels(cell), point, angle);
    return FindContourPixel(cell, walk.GetPreviousPoint(), walk.GetLastStep());
}

CContourPixel FindRayEntryContourPixel(const CRecognizerImage& cell, const CImageLine& ray)
{
    // A ray that starts in ink has to leave it before an entry can count.
    return FindRayCrossing(cell, ray, Crossing::IntoInk);
}

CContourPixel FindRayExitContourPixel(const CRecognizerImage& cell, const CImageLine& ray)
{
    // A ray that starts in white passes into the first ink and reports the far side of it.
    return FindRayCrossing(cell, ray, Crossing::OutOfInk);
}

int CountRayColourChanges(const CRecognizerImage& cell, const CImageLine& ray)
{
    const CImageRect frame = cell.GetContourRect();
    const CCellPixels pixels(cell);
    CWalk walk(ray.GetPoint(), ray.GetDirection());
    int changes = 0;
    // At least one step is made, even from outside the frame, where the count ends unless that
    // step leads in. From a white start, two strokes crossed in full give 4.
    do {
        const bool wasBlack = pixels.IsBlack(walk.GetPoint());
        walk.Advance();
        changes += pixels.IsBlack(walk.GetPoint()) != wasBlack ? 1 : 0;
    } while (frame.Contains(walk.GetPoint()));
    return changes;
}

CContourPixel FindNearestContourPixelInSector(const CRecognizerImage& cell, CImagePoint point, int fromAngle,
                                              int toAngle)
{
    // If the sector passes through 180, the mean points the opposite way: 170 to -170 gives 0, and
    // the half turn added below makes it 180.
    const auto halfway = static_cast<int>((int64_t{ fromAngle } + toAngle) / 2 % 360);
    const CContourPixel exit = FindContourPixelInDirection(cell, point, fromAngle > toAngle ? halfway + 180 : halfway);
    if (!exit.IsDefined())
        return {};

    const auto isInSector = [&, from = NormalizeAngle(fromAngle), to = NormalizeAngle(toAngle)](CImagePoint pixel) {
        return pixel == point || IsAngleBetween(GetVectorAngle(pixel - point), from, to);
    };
    const std::span<const CImagePoint> loop = exit.GetContour()->GetPixels();
    const auto count = static_cast<int>(loop.size());
    int nearest = exit.GetIndex();
    // A step of `count - 1` modulo `count` goes backward, so both ways are searched from the exit
    // pixel. Each ends at the first pixel outside the sector, so only the unbroken stretch of this
    // one contour is considered. On equal distances the pixel found first stays.
    for (const int step : { 1, count - 1 }) {
        for (int index = (exit.GetIndex() + step) % count; index != exit.GetIndex(); index = (index + step) % count) {
            if (!isInSector(loop[index]))
                break;
            if (GetSquaredDistance(point, loop[index]) < GetSquaredDistance(point, loop[nearest]))
                nearest = index;
        }
    }
    return { *exit.GetContour(), nearest };
}

CContourPixel FindExtremeContourPoint(const CRecognizerImage& cell, const CImageRect& rect, int angle)
{
    if (cell.IsEmpty())
        return {};
    return GetTopLevelContours(*GetContourImage(cell)).GetExtremePixelInRect(NormalizeAngle(angle), rect);
}

CContourPixel GetExtremeContourPixel(const CRecognizerImage& cell, int angle)
{
    return FindExtremeContourPoint(cell, cell.GetContourRect(), angle);
}

// The result points from the edge into the ink. It averages the gradients at the pixel and its two
// neighbours on the contour, leaving out those more than 24 degrees from the first one found. If
// none has a gradient, as on thin lines, a quarter turn from the last contour step takes its
// place.
int GetEdgeDirection(const CRecognizerImage& cell, const CContourPixel& pixel)
{
    constexpr int MaxDisagreement = 24;
    const CCellPixels pixels(cell);
    const CImagePoint point = pixel.GetPoint();
    const CImagePoint before = pixel.GetPixelBehind(1).GetPoint();

    std::optional<int> leading;
    int sum = 0;
    int count = 0;
    for (const CImagePoint place : { point, pixel.GetPixelAhead(1).GetPoint(), before }) {
        const std::optional<int> gradient = FindGradient(pixels, place);
        if (!gradient)
            continue;
        leading = leading.value_or(*gradient);
        if (std::abs(NormalizeAngle(*gradient - *leading)) <= MaxDisagreement) {
            // Directions near 180 are averaged on one side of it.
            sum += std::abs(*leading) > 90 && *gradient < 0 ? *gradient + 360 : *gradient;
            ++count;
        }
    }
    if (count > 0)
        return sum / count;
    return point != before ? GetVectorAngle(point - before) + 90 : UndefinedAngle;
}

CFixedNumber GetStrokeWidthAtPixel(const CRecognizerImage& cell, const CContourPixel& pixel)
{
    if (pixel.GetContour()->GetPixelCount() == 1)
        return CFixedNumber(1);
    const CImagePoint point = pixel.GetPoint();
    const CCellPixels pixels(cell);
    if (!pixels.IsBlack(point))
        return GetContourImage(cell)->GetStrokeWidth();
    // The walk ends on the first white pixel, so the distance includes the starting one: straight
    // across a stroke 5 wide it is 5.
    return point.GetDistance(WalkThroughInk(pixels, point, GetEdgeDirection(cell, pixel)).GetPoint());
}

int CountLineCrossings(const CContour& contour, const CImageLine& line)
{
    CheckInterpreterArgument(line.GetDirection() % 90 == 0, "The line is neither horizontal nor vertical.");
    const auto across = line.GetDirection() % 180 == 0 ? &CImagePoint::y : &CImagePoint::x;
    // Corners at the line's own coordinate count as before it, so a line at y 5 runs through pixel
    // row 5, between corners 5 and 6. A box around that row is crossed twice.
    const auto isBefore = [&](CImagePoint corner) { return corner.*across <= line.GetPoint().*across; };
    int crossings = 0;
    contour.ForEachStep([&](CImagePoint corner, Step step, int) {
        crossings += isBefore(corner) != isBefore(corner + GetStepVector(step)) ? 1 : 0;
    });
    return crossings;
}

int CountContoursLargerThan(const CRecognizerImage& cell, CFixedNumber size)
{
    if (cell.IsEmpty())
        return 0;
    int count = 0;
    for (const CContour& outline : GetContourImage(cell)->GetTopLevelContours())
        count += CFixedNumber(std::max(outline.GetWidth(), outline.GetHeight())) > size ? 1 : 0;
    return count;
}

bool HasNoContourLargerThanFifth(const CRecognizerImage& cell, const CImageRect& rect)
{
    // The rectangle only sets the scale, while the contours of the whole cell are tested. A longer
    // side of 52 gives a limit of 10.4, so an outline of 10 passes and one of 11 does not.
    const int longerSide = std::max(rect.right - rect.left, rect.bottom - rect.top);
    return CountContoursLargerThan(cell, CFixedNumber::FromRatio(longerSide, 5)) == 0;
}

} // namespace Kestrel

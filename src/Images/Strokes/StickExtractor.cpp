/*
 * Aims, fits and cuts a stick. The direction asked for is first improved by scoring how well the
 * ink mirrors itself about the start point. A stick along the rows or columns is then fitted in
 * the cell itself; for another direction a copy is sheared until the stroke is upright or level,
 * and the result is carried back. The given cell stays unchanged, since shearing and cutting work
 * on clones.
 */
#include "Images/Strokes/StickExtractor.h"

#include "Images/Cell/CellEditing.h"
#include "Images/Strokes/StickFitter.h"

namespace Kestrel {

namespace {

constexpr int One = CFixedNumber::One;
constexpr int Bits = CFixedNumber::FractionBits;
// A stick keeps the angle that was asked for, and others are added to it.
constexpr int MaxDirection = 1'000'000;

// How much ink has its mirror image on the other side of the start point. Pairs weigh the less the farther they lie
// from the point, and three times so across the direction.
int64_t ScoreDirection(const CRecognizerImage& cell, CImagePoint startPoint, int direction)
{
    const CRasterImage& raster = cell.GetRasterImage();
    const CRect bounds = cell.GetImage().Rect();
    const CPoint start = CPoint{ startPoint.x, startPoint.y } - cell.Rect().TopLeft();
    const CHeading backward(direction + 180);
    const auto [cosine, sine] = backward.GetUnit();
    // The extra half pixel keeps the divisor below above zero.
    const int64_t diagonal = GetDiagonal(cell) * One + One / 2;
    const int64_t scale = 10 * One * One / diagonal;

    int64_t sum = 0;
    for (const CRLERow& row : cell.GetImage().Rows()) {
        for (const CRLERun run : row) {
            for (int x = run.start; x < run.end; ++x) {
                const CImageVector offset{ x - start.x, row.y - start.y };
                const int64_t along = backward.Along(offset);
                const auto mirror = [along](int coordinate, int unit) {
                    // Reflects one coordinate in the line that crosses the direction at the start
                    // point. Adding One / 2 before the shift rounds to the nearest pixel.
                    return static_cast<int>((coordinate * One - ((2 * along * unit) >> Bits) + One / 2) >> Bits);
                };
                const CPoint mirrored{ mirror(x, cosine), mirror(row.y, sine) };
                if (!bounds.Contains(mirrored) || !raster.IsBlack(mirrored.x, mirrored.y))
                    continue;
                // Far pairs come out negative here and then count as 0, so they cannot lower the
                // score.
                const int64_t nearness = 2 * diagonal - std::abs(along) - 3 * std::abs(backward.Across(offset));
                sum += std::max<int64_t>(0, (((nearness * scale) >> Bits) * scale) >> Bits);
            }
        }
    }
    return (scale * sum) >> Bits;
}

int SearchDirection(const CRecognizerImage& cell, const CStickRequest& request)
{
    int best = request.direction;
    // A range of 10 tries steps of 6, 3 and 2 degrees to both sides. A range below 2 gives a step
    // of at most 1, and the direction stays.
    int step = std::min(request.searchRange, 360) / 2 + 1;
    if (step <= 1)
        return best;
    for (int64_t bestScore = ScoreDirection(cell, request.startPoint, best); step > 1; step = (step + 1) / 2) {
        // Both candidates are fixed before the first is scored, so a gain on one side does not
        // move the other. On equal scores the present direction stays.
        for (const int direction : { best - step, best + step }) {
            if (const int64_t score = ScoreDirection(cell, request.startPoint, direction); score > bestScore) {
                best = direction;
                bestScore = score;
            }
        }
    }
    return best;
}

CImageStick ExtractAxisStick(const CRecognizerImage& cell, const CStickRequest& request)
{
    CImageStick stick = FitAxisStick(cell, request);
    if (!stick.IsDefined())
        return { .image = cell.CreateEmptyCopy() };

    CImageStick wider = stick;
    // Half a pixel more on each side, for the cut only; the stick keeps its fitted width.
    wider.boxWidth += 1;
    stick.image = cell.Clone();
    stick.maxWidth = CutImageToStick(*stick.image, wider);
    // The fitter accepts only sticks that are longer than wide, so the length is above 0.
    if (!stick.image->IsEmpty())
        stick.width = stick.image->GetImage().GetTotalBlackPixelCount() / stick.length;
    return stick;
}

CImageStick ExtractObliqueStick(const CRecognizerImage& cell, CStickRequest request)
{
    // Opposite directions share a line, and the shear stays within 45 degrees: 150 is not steep
    // and is sheared by 90 - 60 = 30.
    const int direction = (NormalizeAngle(request.direction) + 180) % 180;
    const bool isSteep = 45 < direction && direction <= 135;
    const Vsk::CPtr<CRecognizerImage> sheared = cell.Clone();
    sheared->SetShearsRows(isSteep);
    ShearByAngle(*sheared, isSteep ? 90 - direction : 90 - (direction + 90) % 180);

    // The copy itself moves the point by its shear, so this has to follow the shearing.
    request.startPoint = sheared->ShearPoint(request.startPoint);
    request.direction = isSteep ? 90 : 0;
    CImageStick stick = ExtractAxisStick(*sheared, request);
    UnshearStick(*sheared, stick);
    return stick;
}

} // namespace

CImageStick ExtractStick(const CRecognizerImage& cell, const CStickRequest& request)
{
    // This comes before the checks, so an empty cell is answered even when the request would be
    // refused.
    if (cell.IsEmpty())
        return { .image = cell.CreateEmptyCopy() };
    request.startPoint.CheckDefined();
    CheckInterpreterArgument(std::abs(int64_t{ request.direction }) <= MaxDirection,
                             "No direction is so many degrees.");
    // An absent size passes as 0, while NaN fails the comparison.
    for (const double size : { request.fixedWidth.value_or(0), request.fixedLength.value_or(0) })
        CheckInterpreterArgument(0 <= size && size <= MaxRLEImageSide, "No image has a stick of this size.");

    CStickRequest aimed = request;
    aimed.direction = SearchDirection(cell, request);
    return aimed.direction % 90 == 0 ? ExtractAxisStick(cell, aimed) : ExtractObliqueStick(cell, aimed);
}

} // namespace Kestrel

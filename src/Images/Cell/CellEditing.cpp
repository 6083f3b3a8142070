/*
 * Edits the ink of a cell by building a new run-length image and handing it back to the cell.
 * Painting, erasing and keeping turn a rectangle, a contour or another cell into a mask, bring it
 * into a common frame and combine the two images. Cuts by a line or a stick clip runs instead,
 * using the transposed image where the line is flat. Most results pass through SetContent, which
 * trims white margins and sets the matching rectangle. The only state kept between calls is a
 * per-thread memo of the last intersection, which lives as long as a scope does.
 */
#include "Images/Cell/CellEditing.h"

#include "Images/Geometry/RectConversion.h"
#include "Images/Rle/RowWriter.h"

#include <cmath>

namespace Kestrel {

namespace {

using CCanvas = CRecognizerImage::CCanvas;

// A shear adds no ink, so it may spread a cell over this many times the area that may be painted.
constexpr int ShearAllowance = 256;

// The limit is a square of eight x-heights, but never less than 256 a side: an x-height of 20
// gives 160 and so 256, one of 40 gives 320. Only the area is held against that square, so a thin
// shape may be longer than its side.
void CheckGrowth(const CRecognizerImage& cell, const CRect& grown, int allowance = 1)
{
    constexpr int SideAlwaysAllowed = 256;
    constexpr int LineHeightsAllowed = 8;
    constexpr CRect Plane(-MaxRLEImageSide, -MaxRLEImageSide, MaxRLEImageSide, MaxRLEImageSide);
    const int64_t side = std::max(SideAlwaysAllowed, LineHeightsAllowed * cell.XHeight());
    CheckInterpreterArgument(grown.Area() <= allowance * side * side && Plane.Contains(grown)
                                 && std::max(grown.Width(), grown.Height()) <= MaxRLEImageSide,
                             "The image grows too large.");
}

CCanvas Expand(const CRecognizerImage& cell, const CRect& rect)
{
    // The check comes before the canvas is made, so a far-off rectangle fails without first taking
    // up memory for the joined size.
    CheckGrowth(cell, cell.Rect() | rect);
    return cell.ExpandToRect(rect);
}

// The image may have white margins.
void SetContent(CRecognizerImage& cell, const CRect& rect, CRLEImage image)
{
    const CTrimOffset trimmed = image.TrimMargins();
    // The trimmed amount moves the corner: content laid at left 10 that loses 3 white columns ends
    // up at 13. This has to be worked out before the image is moved away below.
    const CRect ink = image ? image.Rect().Shifted(rect.left + trimmed.left, rect.top + trimmed.top) : CRect();
    cell.SetImage(ink, std::move(image));
}

void Clear(CRecognizerImage& cell)
{
    cell.SetImage({}, {});
}

// What of the canvas lies in the frame, at the size of the frame.
CRLEImage PlaceInFrame(const CCanvas& canvas, const CRect& frame)
{
    const CRect common = canvas.rect & frame;
    if (common.IsEmpty())
        return CRLEImage::Blank(frame.Width(), frame.Height());
    // With a canvas at 5..15 and a frame at 0..10, columns 0..5 of the canvas are cropped and 5
    // white ones are padded on the left.
    return canvas.image.Crop(common.Shifted(-canvas.rect.left, -canvas.rect.top))
        .Pad(common.left - frame.left, common.top - frame.top, frame.right - common.right,
             frame.bottom - common.bottom);
}

void Paint(CRecognizerImage& cell, const CCanvas& mask)
{
    const CCanvas canvas = Expand(cell, mask.rect);
    SetContent(cell, canvas.rect, UniteRLEImages(canvas.image, PlaceInFrame(mask, canvas.rect)));
}

void Erase(CRecognizerImage& cell, const CCanvas& mask)
{
    // The cell itself is the frame, so mask pixels outside it are dropped and erasing cannot
    // enlarge the cell.
    if (!cell.IsEmpty())
        SetContent(cell, cell.Rect(), SubtractRLEImages(cell.GetImage(), PlaceInFrame(mask, cell.Rect())));
}

void Keep(CRecognizerImage& cell, const CCanvas& mask)
{
    // A mask that misses the cell turns into a blank image here, which leaves the cell empty.
    if (!cell.IsEmpty())
        SetContent(cell, cell.Rect(), IntersectRLEImages(cell.GetImage(), PlaceInFrame(mask, cell.Rect())));
}

CCanvas MaskOf(const CRect& rect)
{
    return { rect, rect.IsEmpty() ? CRLEImage() : CRLEImage::Blank(rect.Width(), rect.Height()).Invert() };
}

CCanvas MaskOf(const CRecognizerImage& cell)
{
    return { cell.Rect(), cell.GetImage() };
}

// In each row the upright steps of a contour bound its inside in pairs.
CCanvas MaskOf(const CContour& contour)
{
    const auto [left, top, right, bottom] = contour.GetCornerRect();
    const CRect rect(left, top, right, bottom);
    std::vector<std::pair<int, int>> edges;
    contour.ForEachStep([&](CImagePoint corner, Step step, int) {
        if (step == Step::Down || step == Step::Up)
            edges.emplace_back(GetPixelOfStep(corner, step).y - rect.top, corner.x - rect.left);
    });
    // Sorting goes by row, then from left to right: the edges (0,2), (0,5), (1,1), (1,6) become
    // the runs 2..5 in row 0 and 1..6 in row 1. A closed contour crosses a row an even number of
    // times, so the edges pair up.
    std::ranges::sort(edges);

    CRLEImageBuilder inside(rect.Width());
    for (size_t index = 0; index < edges.size(); index += 2) {
        // Closing one row is enough, since a connected contour has edges in every row of its
        // rectangle.
        if (edges[index].first > inside.Height())
            inside.EndRow();
        inside.AddRun(edges[index].second, edges[index + 1].second);
    }
    inside.EndRow();
    return { rect, inside.Build() };
}

// Shortens or drops each run of the rows, or of the columns. `makeClip(line)` gives the function from a run to what
// stays of it; lines and runs count from the corner of the cell.
template <class MakeClip>
void ClipRuns(CRecognizerImage& cell, bool inColumns, MakeClip makeClip)
{
    const CRLEImage& source = inColumns ? cell.GetTransposedImage() : cell.GetImage();
    // Clipping only shortens or drops runs, so the data length of the source is room enough.
    CRLEImage clipped(source.Width(), source.Height(), source.GetDataLength());
    CRowWriter writer(clipped.MutableRuns());
    for (const CRLERow& line : source.Rows()) {
        // A new function for each line lets it carry state from run to run, as CutImageToStick
        // does.
        auto clip = makeClip(line.y);
        for (const CRLERun run : line) {
            const CRowSpan kept = clip(CRowSpan{ run.start, run.end });
            writer.Add(kept.start, kept.end);
        }
        writer.EndRow();
    }
    SetContent(cell, cell.Rect(), inColumns ? clipped.Transpose() : std::move(clipped));
}

// Where a cut crosses one row or column, and the band around it in which no run is cut.
struct CCut {
    int at;
    CRowSpan band;

    // With `at` 10 and a band of 7..13, the run 0..20 spans the band and becomes 10..20. The run
    // 8..20 starts inside the band and stays whole, while 0..12 and 8..10 go.
    CRowSpan KeepAfter(CRowSpan run) const
    {
        if (run.start >= band.end)
            return run;
        if (run.start < band.start && run.end > band.end)
            return { std::max(at, run.start), run.end };
        return run.start >= band.start && at < run.end ? run : CRowSpan();
    }
    // The mirror image of KeepAfter: with `at` 10 and a band of 7..13, 0..20 becomes 0..10, 0..12
    // stays whole, and 8..20 and 11..13 go.
    CRowSpan KeepBefore(CRowSpan run) const
    {
        if (run.start >= band.end)
            return {};
        if (run.start < band.start && run.end > band.end)
            return { run.start, std::min(at, run.end) };
        return run.end <= band.end && run.start <= at ? run : CRowSpan();
    }
};

int Round(double value)
{
    return static_cast<int>(std::lround(value));
}

double GetTangent(int degrees)
{
    const int angle = NormalizeAngle(degrees);
    CheckInterpreterArgument(GetCosine(angle) != 0, "A right angle cannot be sheared by.");
    // Sine and cosine carry the same scale, which cancels out; the cast keeps the division from
    // being done in integers.
    return static_cast<double>(GetSine(angle)) / GetCosine(angle);
}

// Moves the stick as a shear of its cell by the angle would.
void MoveStick(CImageStick& stick, int degrees, bool shearsRows)
{
    // The image is sheared by its own ShearsRows flag, the point by `shearsRows`, so the two have
    // to agree.
    ShearByAngle(*stick.GetImage(), degrees);
    stick.angle = stick.GetAngle() + degrees;
    // As y grows downward, a positive angle moves lower points to the left: 10 degrees take a
    // point at y 100 about 17.6 to the left. The other coordinate stays as it is, so the opposite
    // angle undoes the move.
    if (shearsRows)
        stick.x -= GetTangent(degrees) * stick.y;
    else
        stick.y += GetTangent(degrees) * stick.x;
}

// A cell with the content that it had. An edit never writes to rows that are shared, so it always shows here.
class CRememberedCell {
public:
    CRememberedCell() = default;
    explicit CRememberedCell(const Vsk::CPtr<CRecognizerImage>& cell) : cell_(cell), content_(MaskOf(*cell)) {}

    bool IsStill(const Vsk::CPtr<CRecognizerImage>& cell) const
    {
        // A default-constructed object holds no cell, so the first comparison already fails for a
        // real one.
        return cell == cell_ && cell->Rect() == content_.rect && cell->GetImage().SharesRowsWith(content_.image);
    }

private:
    Vsk::CPtr<CRecognizerImage> cell_;
    CCanvas content_;
};

struct CIntersectionMemo {
    CRememberedCell first;
    CRememberedCell second;
    Vsk::CPtr<const CRecognizerImage> result;
};

// Each thread has its own count and memo, so no lock is needed and a scope has no effect on other
// threads.
thread_local int intersectionScopes = 0;
thread_local CIntersectionMemo lastIntersection;

} // namespace

void DrawThickLine(CRecognizerImage& cell, const CImageSegment& segment, CFixedNumber width)
{
    const int thickness = Vsk::CeilDivide(width.Raw(), CFixedNumber::One);
    // Equal ends must not get past this point, because the loop below divides by the length of the
    // stroke.
    if (thickness < 1 || segment.first == segment.second)
        return;
    const CCanvas canvas = Expand(cell, ToExclusive(segment.GetBoundingRect()));
    CRasterImage raster(canvas.image);

    // From here on x runs along the stroke and y across it.
    const CImageVector way = segment.second - segment.first;
    const bool isSteep = std::abs(way.y) > std::abs(way.x);
    // Exchanging the axes is its own inverse, so the same function also leads back to raster
    // coordinates.
    const auto orient = [isSteep](int x, int y) { return isSteep ? CPoint{ y, x } : CPoint{ x, y }; };
    CPoint from = orient(segment.first.x - canvas.rect.left, segment.first.y - canvas.rect.top);
    CPoint to = orient(segment.second.x - canvas.rect.left, segment.second.y - canvas.rect.top);
    if (from.x > to.x)
        std::swap(from, to);
    const int lastAcross = orient(raster.Width(), raster.Height()).y - 1;
    const int length = to.x - from.x;
    // An even thickness rounds the middle, an odd one cuts the fraction off: with a length of 10
    // and a rise of 3, step 5 gives (5 + 15) / 10 = 2 or 15 / 10 = 1.
    const int bias = thickness % 2 == 0 ? length / 2 : 0;
    for (int x = from.x; x <= to.x; ++x) {
        const int middle = from.y + (bias + (to.y - from.y) * (x - from.x)) / length;
        // Around a middle of 10, thickness 3 covers 9..11 and thickness 4 covers 9..12. Only y is
        // clamped, as x runs between two ends that the canvas holds.
        for (int y = std::max(middle - (thickness - 1) / 2, 0); y <= std::min(middle + thickness / 2, lastAcross); ++y)
            raster.SetBlack(orient(x, y).x, orient(x, y).y);
    }
    SetContent(cell, canvas.rect, raster.CreateRLEImage());
}

void PaintRect(CRecognizerImage& cell, const CImageRect& rect)
{
    if (const CRect area = ToExclusive(rect); !area.IsEmpty()) {
        // Paint checks the growth as well, but only after a mask of this size has been built.
        CheckGrowth(cell, area);
        Paint(cell, MaskOf(area));
    }
}

void EraseRect(CRecognizerImage& cell, const CImageRect& rect)
{
    // Cut to the cell first, the mask stays no larger than the cell, however large the rectangle
    // is.
    if (const CRect area = ToExclusive(rect); !area.IsEmpty())
        Erase(cell, MaskOf(area & cell.Rect()));
}

void CropToRect(CRecognizerImage& cell, const CImageRect& rect)
{
    // An undefined rectangle, told by its left side, changes nothing, whereas a defined one that
    // misses the cell empties it.
    if (cell.IsEmpty() || rect.left == CImageRect::Undefined().left)
        return;
    const CRect kept = ToExclusive(rect) & cell.Rect();
    if (kept.IsEmpty())
        Clear(cell);
    else
        SetContent(cell, kept, cell.GetImage().Crop(kept.Shifted(-cell.Rect().left, -cell.Rect().top)));
}

void PaintInsideContour(CRecognizerImage& cell, const CConnectedContour& contour)
{
    if (contour.IsValid())
        Paint(cell, MaskOf(*contour.GetContour()));
}

void EraseInsideContour(CRecognizerImage& cell, const CConnectedContour& contour)
{
    if (contour.IsValid())
        Erase(cell, MaskOf(*contour.GetContour()));
}

void KeepInsideContour(CRecognizerImage& cell, const CConnectedContour& contour)
{
    // With an invalid contour the whole cell stays; it is not emptied.
    if (contour.IsValid())
        Keep(cell, MaskOf(*contour.GetContour()));
}

void KeepPixels(CRecognizerImage& cell, const std::function<bool(CImagePoint)>& isKept)
{
    if (cell.IsEmpty())
        return;
    const CRect rect = cell.Rect();
    CRLEImageBuilder kept(rect.Width());
    for (const CRLERow& row : cell.GetImage().Rows()) {
        for (const CRLERun run : row)
            for (int x = run.start; x < run.end; ++x)
                if (isKept({ rect.left + x, rect.top + row.y }))
                    kept.AddRun(x, x + 1);
        kept.EndRow();
    }
    SetContent(cell, rect, kept.Build());
}

void IntersectWith(CRecognizerImage& cell, const CRecognizerImage& other)
{
    Keep(cell, MaskOf(other));
}

void SubtractImage(CRecognizerImage& cell, const CRecognizerImage& other)
{
    // Cells that do not meet need no edit, and without one GetIntersection still recognises the
    // cell as unchanged.
    if (cell.Rect().Intersects(other.Rect()))
        Erase(cell, MaskOf(other));
}

void CutByLine(CRecognizerImage& cell, const CImageLine& line, int removeDirection, double halfWidth)
{
    VSK_ASSERT(!cell.IsReadOnly());
    if (cell.IsEmpty())
        return;
    // A flat line cuts the columns as a steep one cuts the rows, with x and y exchanged.
    const int direction = (NormalizeAngle(line.GetDirection()) + 180) % 180;
    const bool isFlat = std::abs(direction - 90) > 45;
    // Exchanging x and y turns an angle a into 90 - a, here brought into 0..179, so a line at 30
    // degrees becomes one at 60. `steep` thus lies in 45..135 and its sine stays well away from
    // zero in the divisions below.
    const int steep = isFlat ? (270 - direction) % 180 : direction;
    const int removed = isFlat ? 90 - NormalizeAngle(removeDirection) : NormalizeAngle(removeDirection);
    const CPoint local = CPoint{ line.GetPoint().x, line.GetPoint().y } - cell.Rect().TopLeft();
    const CPoint through = isFlat ? CPoint{ local.y, local.x } : local;

    const int turn = NormalizeAngle(removed - steep);
    // For a line at 90 degrees, a removal direction of 180 points left and gives a turn of 90, so
    // what lies after the line stays. A turn of 0 runs along the line and names no side; then a
    // flat line keeps what is after it and a steep one what is before.
    const bool keepsAfter = turn == 0 ? isFlat : 0 < turn && turn < 180;
    const double slope = static_cast<double>(GetCosine(steep)) / GetSine(steep);
    // The half width is measured square to the line, and dividing by the sine gives its length
    // along the row: 3 at 45 degrees becomes about 4.2.
    const double margin = halfWidth * CFixedNumber::One / GetSine(steep);
    // The pixel of the line itself stays on either side.
    const int shift = keepsAfter ? 0 : 1;
    ClipRuns(cell, isFlat, [&](int y) {
        const double x = slope * (y - through.y) + through.x;
        // Ends are exclusive: if x rounds to 10, KeepAfter cuts at 10 and KeepBefore at 11, and
        // both retain pixel 10.
        const CCut cut{ Round(x) + shift, { Round(x - margin) + shift, Round(x + margin) + shift } };
        return [cut, keepsAfter](CRowSpan run) { return keepsAfter ? cut.KeepAfter(run) : cut.KeepBefore(run); };
    });
}

int CutImageToStick(CRecognizerImage& cell, const CImageStick& stick)
{
    if (!stick.IsDefined() || cell.IsEmpty()) {
        Clear(cell);
        return 0;
    }
    const int direction = (NormalizeAngle(stick.angle) + 180) % 180;
    const bool isFlat = direction <= 45 || direction > 135;
    // Coordinates count from the corner of the cell, as the lines in ClipRuns do, and a flat stick
    // is mirrored like the transposed image. A length of 60 becomes 72.
    CImageStick upright{ .x = stick.x - cell.Rect().left,
                         .y = stick.y - cell.Rect().top,
                         .angle = isFlat ? 90 - stick.angle : stick.angle,
                         .boxWidth = stick.boxWidth,
                         .length = stick.length / 6 + stick.length + 2 };
    if (isFlat)
        std::swap(upright.x, upright.y);

    // A run keeps an end that is this near to the stick.
    const int tolerance = Round(stick.boxWidth / 6 + 1);
    int greatestExtent = 0;
    ClipRuns(cell, isFlat, [&](int y) {
        return [&, band = upright.GetRowSpan(y), firstStart = INT_MAX](CRowSpan run) mutable {
            if (band.IsEmpty() || run.start >= band.end || run.end <= band.start)
                return CRowSpan();
            // With a tolerance of 2 and a band of 10..16, the run 8..30 becomes 8..16: its start
            // is near enough to stay, its end is not.
            const CRowSpan kept{ run.start < band.start - tolerance ? band.start : run.start,
                                 run.end > band.end + tolerance ? band.end : run.end };
            firstStart = std::min(firstStart, kept.start);
            // The extent includes the gaps between the runs of one line: 8..11 and 14..16 give 8.
            greatestExtent = std::max(greatestExtent, kept.end - firstStart);
            return kept;
        };
    });
    return greatestExtent;
}

void ShearByAngle(CRecognizerImage& cell, int degrees)
{
    VSK_ASSERT(!cell.IsReadOnly());
    if (degrees != 0 && !cell.IsEmpty()) {
        constexpr int Thousandths = 1000;
        const int tangent = Round(GetTangent(degrees) * Thousandths);
        const bool inRows = cell.ShearsRows();
        CRect rect = cell.Rect();
        CRLEImage lines = inRows ? cell.GetImage() : cell.GetTransposedImage();
        // The width is worked out before Shear builds the wider image: 40 columns and 100 rows at
        // 10 degrees, or 176 thousandths, give 57.
        CheckInterpreterArgument(lines.Width() + std::abs(tangent) * lines.Height() / Thousandths < MaxRLEImageSide,
                                 "The image grows too large.");
        int& start = inRows ? rect.left : rect.top;
        // Columns take the opposite sign, as in MoveStick, so that a stick and its cell move the
        // same way.
        start += lines.Shear(inRows ? tangent : -tangent, Thousandths, std::max(0, inRows ? rect.top : rect.left));
        (inRows ? rect.right : rect.bottom) = start + lines.Width();
        CheckGrowth(cell, rect, ShearAllowance);
        cell.SetImage(rect, inRows ? std::move(lines) : lines.Transpose());
    }
    // The slant is recorded even if there was no ink to shear, because ShearStick and UnshearStick
    // read it from the cell.
    cell.AddSlant(degrees);
}

void ShearStick(const CRecognizerImage& sheared, CImageStick& stick)
{
    // The whole slant gathered by the cell is applied, so the cell has to be sheared before its
    // stick is.
    MoveStick(stick, sheared.SlantAngle(), sheared.ShearsRows());
}

void UnshearStick(const CRecognizerImage& sheared, CImageStick& stick)
{
    if (!stick.IsDefined())
        return;
    MoveStick(stick, -sheared.SlantAngle(), sheared.ShearsRows());
    // This has to follow MoveStick, which still shears the image back by the old setting.
    stick.image->SetShearsRows(true);
}

Vsk::CPtr<CRecognizerImage> SubtractImages(const CRecognizerImage& first, const CRecognizerImage& second)
{
    Vsk::CPtr<CRecognizerImage> difference = first.Clone();
    SubtractImage(*difference, second);
    return difference;
}

Vsk::CPtr<CRecognizerImage> IntersectImages(const CRecognizerImage& first, const CRecognizerImage& second)
{
    Vsk::CPtr<CRecognizerImage> shared = first.Clone();
    IntersectWith(*shared, second);
    return shared;
}

Vsk::CPtr<const CRecognizerImage> GetIntersection(const Vsk::CPtr<CRecognizerImage>& first,
                                                  const Vsk::CPtr<CRecognizerImage>& second)
{
    CIntersectionMemo& memo = lastIntersection;
    // An intersection does not depend on the order of its operands, so the pair matches either way
    // round.
    const bool isSamePair = (memo.first.IsStill(first) && memo.second.IsStill(second))
                            || (memo.first.IsStill(second) && memo.second.IsStill(first));
    if (isSamePair)
        return memo.result;

    Vsk::CPtr<const CRecognizerImage> shared = IntersectImages(*first, *second);
    if (intersectionScopes > 0)
        memo = { CRememberedCell(first), CRememberedCell(second), shared };
    return shared;
}

CIntersectionScope::CIntersectionScope()
{
    ++intersectionScopes;
}

CIntersectionScope::~CIntersectionScope()
{
    // Clearing the memo when the outermost scope ends releases the cells and the result that it
    // holds.
    if (--intersectionScopes == 0)
        lastIntersection = {};
}

} // namespace Kestrel

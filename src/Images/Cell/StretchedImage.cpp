#include "Images/Cell/StretchedImage.h"

#include "Images/Rle/RowWriter.h"
#include "Images/Rle/ScratchArray.h"
#include "Images/Statistics/EvenDistribution.h"

#include <algorithm>
#include <cstdlib>

namespace Kestrel {

namespace {

// Text no higher than this is doubled first, so that stroke widths can be corrected by half pixels.
constexpr int SmallTextHeight = 14;
constexpr int MaxDeslantedSide = 1024;
// At double resolution.
constexpr int MinimumRun = 4;

struct CCentroid {
    int x;
    int y;
};

std::optional<CCentroid> FindCentroid(const CRLERows& rows)
{
    std::int64_t pixels = 0;
    std::int64_t sumX = 0;
    std::int64_t sumY = 0;
    for (const CRLERow& row : rows) {
        for (const CRLERun run : row) {
            pixels += run.Length();
            sumX += (run.start + run.end - 1) * run.Length() / 2;
            sumY += row.y * run.Length();
        }
    }
    if (pixels == 0)
        return {};
    return CCentroid{ static_cast<int>((sumX + pixels / 2) / pixels), static_cast<int>((sumY + pixels / 2) / pixels) };
}

// Puts the centre of the upper half above that of the lower half, within a slope of 2/3.
void Deslant(CRLEImage& image)
{
    const int height = image.Height();
    if (height == 1 || height > MaxDeslantedSide || image.Width() > MaxDeslantedSide)
        return;
    const std::optional<CCentroid> upper = FindCentroid(image.Rows(0, height / 2));
    const std::optional<CCentroid> lower = FindCentroid(image.Rows(height - height / 2, height));
    if (!upper || !lower || upper->x == lower->x)
        return;

    const int dx = lower->x - upper->x;
    const int dy = lower->y - upper->y;
    if (3 * std::abs(dx) > 2 * dy)
        image.Shear(dx > 0 ? 2 : -2, 3);
    else
        image.Shear(dx, dy);
    image.TrimMargins();
}

void DoubleWidth(CRLEImage& image)
{
    image.SetSize(2 * image.Width(), image.Height());
    DoubleRLERows(image.Runs(), image.MutableRuns(), image.Height());
}

// Equal white margins up to at least this width. Returns the left one.
int PadToWidth(CRLEImage& image, int width)
{
    if (width <= image.Width())
        return 0;
    const int margin = (width - image.Width() + 1) / 2;
    image.SetSize(image.Width() + 2 * margin, image.Height());
    ShiftRLERows(image.Runs(), image.MutableRuns(), margin, image.Height());
    return margin;
}

// Sets the width and calls `place(start, end, writer)` with every run at its scaled place.
template <class Place>
void ScaleWidthBy(CRLEImage& image, int width, Place place)
{
    CScratchArray<int> table(image.Width() + 1);
    DistributeEvenly(width, table, image.Width() / 2);
    image.SetSize(width, image.Height());
    TransformRuns(image.Runs(), image.MutableRuns(), image.Height(),
                  [&](CRLERun run, CRowWriter& writer) { place(table[run.start], table[run.end], writer); });
}

void ScaleWidthKeepingRuns(CRLEImage& image, int width)
{
    ScaleWidthBy(
        image, width,
        [width](int start, int end, CRowWriter& writer) {
            if (start < end || start <= writer.LastEnd())
                writer.Add(start, end);
            else if (end < width)
                writer.Add(start, end + 1);
            else if (start - 1 > writer.LastEnd())
                writer.Add(start - 1, end);
        });
}

// The two sides of `column` are scaled apart, so that it lands in the middle.
void ScaleWidthAroundColumn(CRLEImage& image, int column, int width)
{
    const int middle = width / 2;
    const int rightColumns = image.Width() - column;
    VSK_ASSERT(middle >= 1);
    CScratchArray<int> table(image.Width() + 1);
    DistributeEvenly(width - middle, table.subspan(column), rightColumns / 2);
    for (int& boundary : table.subspan(column))
        boundary += middle;
    DistributeEvenly(middle, table.first(column + 1), column / 2);
    image.SetSize(width, image.Height());
    MapAndMergeRLERows(image.Runs(), image.MutableRuns(), table, image.Height());
}

// Grows a short run to MinimumRun, evenly as far as the run before it and the edges allow.
CRLERun WidenToMinimum(int start, int end, int previousEnd, int width)
{
    if (end - start >= MinimumRun)
        return { start, end };
    start = std::max(start - (MinimumRun - (end - start)) / 2, previousEnd + 1);
    if (start <= width - MinimumRun)
        return { start, start + MinimumRun };
    return { previousEnd < width - MinimumRun ? width - MinimumRun : start, width };
}

// The pixels of the vertical runs that are no longer than `maxLength`, transposed.
CRLEImage ShortColumnRuns(const CRLEImage& image, int maxLength)
{
    const CRLEImage columns = image.Transpose();
    CRLEImage longRuns = columns;
    longRuns.RemoveShortRuns(maxLength);
    return SubtractRLEImages(columns, longRuns);
}

void ScaleWidthWithMinimumRun(CRLEImage& image, int width)
{
    const int doubleWidth = 2 * width;
    CScratchArray<int> table(image.Width() + 1);
    DistributeEvenly(doubleWidth, table, image.Width() / 2);

    CRLEImageBuilder widened(doubleWidth);
    CRLEImageBuilder additions(doubleWidth);
    for (const CRLERow& row : image.Rows()) {
        int previousEnd = -1;
        for (const CRLERun run : row) {
            const int start = table[run.start];
            const int end = table[run.end];
            const CRLERun wide =
                start <= previousEnd ? CRLERun(start, end) : WidenToMinimum(start, end, previousEnd, doubleWidth);
            widened.AddRun(wide.start, wide.end);
            additions.AddRun(wide.start, start);
            additions.AddRun(end, wide.end);
            previousEnd = std::max<int>(previousEnd, wide.end);
        }
        widened.EndRow();
        additions.EndRow();
    }
    image = widened.Build();

    // The tip of a curve is a short run too, and widening it leaves a one-row whisker.
    const CRLEImage whiskers =
        IntersectRLEImages(ShortColumnRuns(additions.Build(), 1), ShortColumnRuns(image, MinimumRun));
    image = SubtractRLEImages(image, whiskers.Transpose());
    image.ScaleWidth(width);
}

// The stretching of one axis, along the rows of the image.
class CStretchPass {
public:
    // `along` and `across` are the cell's sides before either pass.
    CStretchPass(Vsk::CFlags<StretchFlag> flags, int size, int along, int across, std::optional<int> centre)
        : flags_(flags),
          size_(size),
          along_(along),
          across_(across),
          span_(std::max(along, flags.Has(StretchFlag::KeepThin) ? (3 * across + 1) / 2 : across / 2))
    {
        if (centre)
            centre_ = std::clamp(*centre, along / 4, 3 * along / 4);
    }

    void Apply(CRLEImage& image)
    {
        if (flags_.Has(StretchFlag::KeepThin))
            KeepThin(image);
        else if (flags_.Has(StretchFlag::FitStrokes))
            FitStrokes(image);
        else
            Stretch(image);
    }

private:
    // The short runs of a dash are its ragged edges, not strokes.
    bool IsDash() const { return along_ >= 6 * across_; }
    bool IsFlat() const { return 2 * along_ > 5 * across_; }
    bool IsNarrow() const { return 4 * along_ < across_; }

    void Stretch(CRLEImage& image)
    {
        const bool limitsAspect = flags_.Has(StretchFlag::LimitAspect);
        if (!limitsAspect || !IsDash())
            CorrectStrokes(image, limitsAspect && IsFlat());
        if (limitsAspect && IsNarrow())
            MoveCentre(PadToWidth(image, (span_ + 1) / 2));

        if (centre_ > 0 && centre_ < image.Width())
            ScaleWidthAroundColumn(image, *centre_, size_);
        else
            image.ScaleWidth(size_);
    }

    // Brings the mean stroke to a quarter of the size. For flat cells the correction fades, to nothing for a dash.
    void CorrectStrokes(CRLEImage& image, bool fades)
    {
        const CRunCount strokes = image.CountShortRuns(span_ / 2);
        if (strokes.runs < 2)
            return;
        const std::int64_t count = strokes.runs;
        const std::int64_t missing = size_ / 4 * count * span_ / size_ - strokes.pixels;
        const std::int64_t share = fades ? 2 * (6 * across_ - along_) : 1;
        const std::int64_t whole = fades ? 7 * across_ : 1;
        const auto step =
            static_cast<int>((2 * std::abs(missing) * share + (count / 2 * 2 + count) * whole) / (2 * count * whole));
        if (step == 0 || missing == 0)
            return;
        if (missing > 0)
            image.DilateRight(step);
        else
            image.ThinRight(step);
        MoveCentre(missing > 0 ? step / 2 : -(step / 2));
    }

    void MoveCentre(int dx)
    {
        if (centre_)
            centre_ = std::max(*centre_ + dx, 0);
    }

    // Scales beyond the size and thins back, or short of it and thickens, so that the mean stroke is a fifth of it.
    void FitStrokes(CRLEImage& image) const
    {
        const CRunCount strokes = image.CountShortRuns(span_ / 2);
        if (IsDash() || strokes.runs < 2) {
            ScaleWidthKeepingRuns(image, size_);
            return;
        }
        PadToWidth(image, (span_ + 1) / 2);
        const std::int64_t room = std::int64_t(strokes.runs) * span_;
        const bool isTooFlat = 4 * along_ > 17 * across_;
        const int excess =
            isTooFlat ? 0 : static_cast<int>((5 * strokes.pixels - room) * size_ / (5 * (room - strokes.pixels)));

        ScaleWidthKeepingRuns(image, size_ + excess);
        if (excess < 0) {
            image.DilateRight(-excess);
        } else if (excess > 0) {
            image.ThinRight(excess);
            if (image.Width() > size_)
                ScaleWidthKeepingRuns(image, size_);
            else
                image.SetSize(size_, image.Height());
        }
    }

    // Thins the mean stroke to three pixels of the result, and lets no stroke get thinner than that.
    void KeepThin(CRLEImage& image)
    {
        CRunCount strokes = image.CountShortRuns(span_ / 3);
        const std::int64_t count = strokes.runs;
        const std::int64_t excess = std::int64_t(strokes.pixels) * size_ - 3 * count * span_;
        if (excess > 0) {
            const auto step = static_cast<int>((excess + count * size_ / 2) / (count * size_));
            const bool spanIsWidth = span_ == image.Width();
            image.ThinRight(step);
            span_ = spanIsWidth ? image.Width() : std::max(span_ - step, image.Width());
            strokes = image.CountShortRuns(span_ / 3);
        }
        PadToWidth(image, span_);
        const int thickening = strokes.runs > 0 ? 1 : 0;
        ScaleWidthWithMinimumRun(image, size_ - thickening);
        image.DilateRight(thickening);
    }

    Vsk::CFlags<StretchFlag> flags_;
    int size_;
    int along_;
    int across_;
    // The width that strokes are measured against: a narrow cell counts as wider than it is.
    int span_;
    std::optional<int> centre_;
};

} // namespace

CRLEImage BuildStretchedImage(const CMetricImage& cell, const CStretchKey& key)
{
    CRLEImage image = cell.image;
    if (image.IsNull())
        return image;
    if (key.flags.Has(StretchFlag::Deslant))
        Deslant(image);

    const int magnification = cell.xHeight <= SmallTextHeight ? 2 : 1;
    const int width = magnification * image.Width();
    const int height = magnification * image.Height();
    if (magnification > 1)
        DoubleWidth(image);

    std::optional<int> centreX;
    std::optional<int> centreY;
    if (key.flags.Has(StretchFlag::Centred)) {
        const std::optional<CCentroid> centroid = FindCentroid(image.Rows());
        VSK_ASSERT(centroid.has_value());
        centreX = centroid->x;
        centreY = magnification * centroid->y;
    }

    CStretchPass(key.flags, key.firstSize, width, height, centreX).Apply(image);
    image = image.Transpose();
    if (magnification > 1)
        DoubleWidth(image);
    CStretchPass(key.flags, key.secondSize, height, width, centreY).Apply(image);
    return image;
}

} // namespace Kestrel

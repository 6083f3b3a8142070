/*
 * Turns ink into blobs, measures how far the lines of a scan slant, and shifts the boxes of the
 * blobs to make up for it. The slope is found from the feet of the letters, first coarsely and
 * then finely, by seeing which slope gathers them on the fewest rows. It is read from the scan
 * boxes, which levelling leaves alone, so a second levelling replaces the first instead of adding
 * to it. The remaining tests judge shapes by their ink and proportions.
 */
#include "Layout/Ink/Blob.h"

#include "Bounds.h"
#include "Layout/Median.h"

#include <cmath>
#include <numeric>

namespace Kestrel {

namespace {

constexpr double MaxSlope = 0.27; // 15 degrees
constexpr size_t MinBlobsForSlope = 12;
constexpr int LettersInStrip = 25;

// Rates slopes by how many letters stand on common rows when seen along them. It looks at the page in vertical strips,
// because the lines of two columns need not be in step.
class CSlopeSearch {
public:
    CSlopeSearch(const CBlobList& letters, int stripWidth)
    {
        const CRect extent = BoundsOf(letters, &CBlob::scanBox);
        bottom_ = extent.bottom;
        // No wider than the text, or the steps of the search would be finer than its feet can tell
        // apart.
        stripWidth_ = std::min(stripWidth, extent.Width());
        stripCount_ = extent.Width() / stripWidth_ + 1;
        for (const CBlob* letter : letters) {
            const auto [strip, x] = std::div(int(letter->ScanMiddle()) - extent.left, stripWidth_);
            // The weight keeps the dots of a halftone screen from outvoting the text.
            const double weight = std::min(letter->Height(), 30) - MinLetterHeight + 1;
            feet_.push_back({ size_t(strip), double(x), double(letter->scanBox.bottom), weight });
        }
    }

    // Steps so that the far end of a strip moves by half a bin.
    double Search(double around, int steps, double binHeight) const
    {
        double best = around;
        double bestRating = Rate(best, binHeight);
        for (int step = 1; step <= steps; ++step) {
            for (const double slope : { around - step * StepOf(binHeight), around + step * StepOf(binHeight) }) {
                // Only a better rating wins, so a tie keeps the slope nearest to the start.
                if (const double rating = Rate(slope, binHeight); rating > bestRating) {
                    best = slope;
                    bestRating = rating;
                }
            }
        }
        return best;
    }

    double StepOf(double binHeight) const { return binHeight / 2 / stripWidth_; }

private:
    double Rate(double slope, double binHeight) const
    {
        // The most that the slope can lift a foot within its strip. Added to each row, it keeps
        // the bin index from falling below zero.
        const double margin = std::abs(slope) * stripWidth_;
        // The spare bins leave room for the second share of a foot and an empty bin at the end, so
        // that no strip mixes with the next.
        const size_t binsInStrip = size_t((bottom_ + 2 * margin) / binHeight) + 3;
        std::vector<float> bins(binsInStrip * stripCount_);
        for (const CFoot& foot : feet_) {
            const double row = (foot.y - slope * foot.x + margin) / binHeight;
            const int whole = int(row);
            const double above = row - whole;
            float* const bin = &bins[foot.strip * binsInStrip + whole];
            // A foot is shared between two bins by its distance from them: row 7.25 gives three
            // quarters to bin 7 and a quarter to bin 8.
            bin[0] += float(foot.weight * (1 - above));
            bin[1] += float(foot.weight * above);
        }
        double rating = 0;
        // Squares favour full rows: a weight of 10 in one bin rates 200, but only 100 as two fives
        // far apart. Adding neighbours makes it matter less where the bins begin.
        for (size_t bin = 1; bin < bins.size(); ++bin)
            rating += (bins[bin - 1] + bins[bin]) * (bins[bin - 1] + bins[bin]);
        return rating;
    }

    struct CFoot {
        size_t strip;
        double x; // in the strip
        double y;
        double weight;
    };

    std::vector<CFoot> feet_;
    int bottom_;
    int stripWidth_;
    int stripCount_;
};

// Without it, Leptonica would make the table anew for each count.
l_int32* BitCounts()
{
    // Lives until the program ends; callers only borrow it.
    static const std::unique_ptr<l_int32, decltype(&lept_free)> bitCounts(makePixelSumTab8(), lept_free);
    return bitCounts.get();
}

} // namespace

int CountInk(const CPix& pixels)
{
    l_int32 count = 0;
    pixCountPixels(pixels.get(), &count, BitCounts());
    return count;
}

int CountInkInRow(const CPix& pixels, int row)
{
    l_int32 count = 0;
    pixCountPixelsInRow(pixels.get(), row, &count, BitCounts());
    return count;
}

std::pair<int, int> FindEdges(const CPix& bilevel, int x)
{
    // Both edges are inclusive. A column without ink gives the last row twice.
    int top = 0, bottom = HeightOf(bilevel) - 1;
    while (top < bottom && !IsBlack(bilevel, x, top))
        ++top;
    while (top < bottom && !IsBlack(bilevel, x, bottom))
        --bottom;
    return { top, bottom };
}

bool IsLump(const CBlob& blob)
{
    // A blob 20 high and 16 wide must be black in the 10 by 10 pixels from (3, 5).
    const int side = blob.Height() / 2;
    const CRect middle = CRect(0, 0, side, side).Shifted((blob.Width() - side) / 2, (blob.Height() - side) / 2);
    for (int y = middle.top; y < middle.bottom; ++y)
        for (int x = middle.left; x < middle.right; ++x)
            if (!IsBlack(blob.pixels, x, y))
                return false;
    return side <= blob.Width();
}

CBlob MakeBlob(const CPix& pixels, CPoint corner)
{
    PIX* clipped = nullptr;
    BOX* bounds = nullptr;
    // Also fails where there is no ink, which gives an empty blob.
    if (pixClipToForeground(pixels.get(), &clipped, &bounds) != 0)
        return {};
    const CRect box = CRect(0, 0, bounds->w, bounds->h).Shifted(corner.x + bounds->x, corner.y + bounds->y);
    boxDestroy(&bounds);
    return { Own(clipped), box, box, CountInk(pixels) };
}

CBlob CutBlob(const CBlob& blob, int top, int bottom)
{
    CBlob part = blob;
    part.pixels = Own(pixCreate(blob.Width(), bottom - top, 1));
    Paint(part.pixels, blob.pixels, 0, -top);
    part.ink = CountInk(part.pixels);
    for (CRect* box : { &part.box, &part.scanBox }) {
        // The bottom must be set first, since both are counted from the old top: rows 10 to 30 of
        // a box from 100 to 140 become 110 to 130.
        box->bottom = box->top + bottom;
        box->top += top;
    }
    return part;
}

double MeasureSlope(std::span<const CBlob> blobs)
{
    CBlobList letters;
    for (const CBlob& blob : blobs)
        if (blob.Height() >= MinLetterHeight && blob.Width() < 6 * blob.Height())
            letters.push_back(&blob);
    if (letters.size() < MinBlobsForSlope)
        return 0;
    const int size = std::max(Median(letters, &CBlob::Height), 2 * MinLetterHeight);
    const CSlopeSearch search(letters, LettersInStrip * size);
    const double coarseBin = size / 3.0;
    const double rough = search.Search(0, int(MaxSlope / search.StepOf(coarseBin)), coarseBin);
    // Twelve fine steps cover one and a half coarse ones on either side, so the best slope between
    // two coarse steps is within reach.
    return search.Search(rough, 12, coarseBin / 8);
}

CRect Level(const CRect& scanBox, double slope)
{
    // A small turn is done as a shift, and the box keeps its size. At a slope of 0.02, a box whose
    // middle is at x = 1000 moves up by 20.
    const int right = Round(slope * std::midpoint(scanBox.top, scanBox.bottom));
    const int down = Round(-slope * (scanBox.left + scanBox.right) / 2.0);
    return scanBox.Shifted(right, down);
}

void LevelBlobs(std::span<CBlob> blobs, double slope)
{
    for (CBlob& blob : blobs)
        blob.box = Level(blob.scanBox, slope);
}

bool AreFigures(const CBlobList& letters)
{
    constexpr size_t FewestFigures = 3;
    int highest = 0;
    for (const CBlob* letter : letters)
        highest = std::max(highest, letter->Height());
    CBlobList figures;
    // Leaves out commas and points, which are at most half as high.
    std::ranges::copy_if(letters, std::back_inserter(figures),
                         [&](const CBlob* letter) { return 2 * letter->Height() > highest; });
    if (figures.size() < FewestFigures)
        return false;
    const int width = Median(figures, &CBlob::Width);
    if (4 * highest < 5 * width)
        return false;
    const auto isFigure = [&](const CBlob* letter) {
        // Only the width has an upper limit alone, so a narrow 1 passes, while a letter without an
        // ascender is too low beside one that has it.
        return 7 * letter->Height() > 6 * highest && 5 * letter->Width() < 6 * width;
    };
    // One in ten may differ, so with fewer than ten all must fit.
    return 10 * std::ranges::count_if(figures, isFigure) >= 9 * std::ssize(figures);
}

} // namespace Kestrel

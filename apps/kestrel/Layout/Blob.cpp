/*
 * Finds the connected pieces of ink in a picture, measures how far the lines of text slope, and
 * moves the boxes to level them. FindBlobs gives both boxes of a blob the same place; MeasureSlope
 * reads `scanBox`, and LevelBlobs derives `box` from it. A slope is how far a line falls for each
 * pixel to the right.
 */
#include "Layout/Blob.h"

#include "Layout/Median.h"

#include <cmath>
#include <numeric>

namespace Kestrel {

namespace {

constexpr double MaxSlope = 0.27; // 15 degrees
constexpr size_t MinBlobsForSlope = 12;

int CountInk(const CPix& pixels)
{
    static const std::unique_ptr<l_int32, decltype(&lept_free)> bitCounts(makePixelSumTab8(), lept_free);
    l_int32 count = 0;
    pixCountPixels(pixels.get(), &count, bitCounts.get());
    return count;
}

// Grows with the number of letters that stand on common rows when seen along the slope.
double RateSlope(const CBlobList& letters, double slope, double binHeight, const CRect& extent)
{
    // Slopes up to 1.5 * MaxSlope are tried, so a margin for twice MaxSlope keeps rows from
    // falling below zero or past the last bin.
    const double margin = 2 * MaxSlope * extent.right;
    std::vector<double> bins(size_t((extent.bottom + 2 * margin) / binHeight) + 2);
    for (const CBlob* letter : letters) {
        const double row = (letter->scanBox.bottom - slope * letter->ScanMiddle() + margin) / binHeight;
        const size_t bin = size_t(row);
        // The weight keeps the dots of a halftone screen from outvoting the text.
        const double weight = std::min(letter->Height(), 30) - MinLetterHeight + 1;
        // The weight is shared between two bins: row 7.25 gives three quarters to bin 7 and one
        // quarter to bin 8.
        bins[bin] += weight * (1 - (row - bin));
        bins[bin + 1] += weight * (row - bin);
    }
    double rating = 0;
    for (size_t bin = 1; bin < bins.size(); ++bin) {
        // Squares favour crowded rows: a weight of 10 in one bin rates 200, but two bins of 5 far
        // apart rate 100.
        rating += (bins[bin - 1] + bins[bin]) * (bins[bin - 1] + bins[bin]);
    }
    return rating;
}

double SearchSlope(const CBlobList& letters, double around, double reach, double binHeight, const CRect& extent)
{
    // One step moves the far end of a line by one bin. Only a better rating wins, so ties stay
    // with the slope nearer to `around`.
    const double step = binHeight / extent.Width();
    double best = around;
    double bestRating = RateSlope(letters, best, binHeight, extent);
    for (double offset = step; offset <= reach; offset += step) {
        for (const double slope : { around - offset, around + offset }) {
            const double rating = RateSlope(letters, slope, binHeight, extent);
            if (rating > bestRating) {
                best = slope;
                bestRating = rating;
            }
        }
    }
    return best;
}

} // namespace

std::vector<CBlob> FindBlobs(const CPix& bilevel)
{
    PIXA* components = nullptr;
    BOXA* boxes = pixConnComp(bilevel.get(), &components, 8);
    boxaDestroy(&boxes);
    if (components == nullptr) {
        throw std::bad_alloc();
    }
    const std::shared_ptr<PIXA> owner(components, [](PIXA* owned) { pixaDestroy(&owned); });
    std::vector<CBlob> blobs(pixaGetCount(components));
    for (int index = 0; index < std::ssize(blobs); ++index) {
        CBlob& blob = blobs[index];
        l_int32 left = 0, top = 0, width = 0, height = 0;
        pixaGetBoxGeometry(components, index, &left, &top, &width, &height);
        // A reference of its own, which outlives the array.
        blob.pixels = Own(pixaGetPix(components, index, L_CLONE));
        blob.box = blob.scanBox = CRect(left, top, left + width, top + height);
        blob.ink = CountInk(blob.pixels);
    }
    return blobs;
}

CBlob CutBlob(const CBlob& blob, int top, int bottom)
{
    CBlob part = blob;
    part.pixels = Own(pixCreate(blob.Width(), bottom - top, 1));
    Paint(part.pixels, blob.pixels, 0, -top);
    part.ink = CountInk(part.pixels);
    for (CRect* box : { &part.box, &part.scanBox }) {
        // The cut counts from the top of the blob, so the bottom is set while `top` is still the
        // old one: a top of 100 cut from 5 to 12 gives 105 to 112.
        box->bottom = box->top + bottom;
        box->top += top;
    }
    return part;
}

double MeasureSlope(std::span<const CBlob> blobs)
{
    CBlobList letters;
    CRect extent;
    for (const CBlob& blob : blobs) {
        if (blob.Height() >= MinLetterHeight && blob.Width() < 6 * blob.Height()) {
            letters.push_back(&blob);
            extent |= blob.scanBox;
        }
    }
    if (letters.size() < MinBlobsForSlope) {
        return 0;
    }
    // The lower limit, a 400th of the width, keeps the first search to about 108 steps each way.
    // The second goes two of those steps each way, in fifths.
    const double coarseBin = std::max(Median(letters, &CBlob::Height) / 4.0, extent.Width() / 400.0);
    const double rough = SearchSlope(letters, 0, MaxSlope, coarseBin, extent);
    return SearchSlope(letters, rough, std::min(MaxSlope / 2, 2 * coarseBin / extent.Width()), coarseBin / 5, extent);
}

// A shift stands in for a turn: at slope 0.01 a blob with its middle at 1000 moves up by 10. As it
// starts from `scanBox`, repeated calls do not add up.
void LevelBlobs(std::span<CBlob> blobs, double slope)
{
    for (CBlob& blob : blobs) {
        const CRect& box = blob.scanBox;
        const int right = int(std::lround(slope * std::midpoint(box.top, box.bottom)));
        const int down = int(std::lround(-slope * blob.ScanMiddle()));
        blob.box = CRect(box.left + right, box.top + down, box.right + right, box.bottom + down);
    }
}

} // namespace Kestrel

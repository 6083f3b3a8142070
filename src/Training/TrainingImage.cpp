/*
 * Builds the picture of a character from the runs of black pixels that the host supplies, and
 * brings it to the scale at which patterns are compared. Both sizes must be set before the rows,
 * because SetRows reads as many rows as the height says, and setting either size again drops the
 * picture. The search for similar pictures puts the sample and the candidates through the same
 * conversion, so they meet on equal terms.
 */
#include "Training/TrainingImage.h"

#include "Graphemes/Results/CellQuality.h"
#include "Lines/Texture/Flooding.h"
#include "Patterns/Cache/Cache.h"
#include "Training/Bitmaps.h"

namespace Kestrel {
namespace {

// Letters of other heights are doubled or halved.
constexpr int MinPlainHeight = 15;
constexpr int MaxPlainHeight = 59;
constexpr int FloodingPasses = 2;

void Require(bool isSound, std::string_view fault)
{
    Vsk::Check(isSound, ERR_KS_BAD_TRAINING_IMAGE, fault);
}

// The result is a power of two: 14 gives 1, 15 to 59 give 0, and 130 is halved to 65 and 32, which
// gives -2.
int ChooseScaleExponent(int characterHeight)
{
    if (characterHeight < MinPlainHeight)
        return 1;
    int exponent = 0;
    for (; characterHeight > MaxPlainHeight; characterHeight /= 2)
        --exponent;
    return exponent;
}

// Takes two numbers off the front of the caller's span, so successive calls walk through the rows.
// The size is checked before either number is read.
CRLERun TakeRun(std::span<const int16_t>& rows)
{
    Require(rows.size() >= 2, "it has fewer rows than its height");
    const CRLERun run(rows[0], rows[1]);
    rows = rows.subspan(2);
    return run;
}

} // namespace

const CTrainingImage& CTrainingImage::From(const ITrainingImage& image)
{
    const auto* const own = dynamic_cast<const CTrainingImage*>(&image);
    VSK_ASSERT(own);
    return *own;
}

void CTrainingImage::SetWidth(int width)
{
    width_ = width;
    // The runs were clipped and counted for the former size, so the rows have to be set again.
    image_ = {};
}

void CTrainingImage::SetHeight(int height)
{
    height_ = height;
    image_ = {};
}

void CTrainingImage::SetRows(std::span<const int16_t> rows, int left)
{
    Require(width_ > 0 && height_ > 0, "it has no size");
    CheckRLEImageSize(width_, height_);
    // Subtracts in 64 bits so that an extreme `left` cannot overflow. With `left` 5 and width 20,
    // a run from 3 to 30 becomes 0 to 20.
    const auto toColumn = [&](int64_t x) { return static_cast<int>(std::clamp<int64_t>(x - left, 0, width_)); };
    CRLEImageBuilder builder(width_);
    while (builder.Height() < height_) {
        // Starts anew in each row, as the order matters only within one. Runs may touch, such as 2
        // to 5 and 5 to 8, but not overlap.
        int lastEnd = INT_MIN;
        for (CRLERun run = TakeRun(rows); !run.IsTerminator(); run = TakeRun(rows)) {
            Require(lastEnd <= run.start && run.start <= run.end, "its runs are out of order");
            builder.AddRun(toColumn(run.start), toColumn(run.end));
            lastEnd = run.end;
        }
        builder.EndRow();
    }
    // Assigned only after the last row is read, so input that fails midway does not leave a
    // partial picture here.
    image_ = builder.Build();
}

CBitmap CTrainingImage::CreateBitmap() const
{
    CBitmap bitmap = CreateWhiteBitmap(image_.Width(), image_.Height());
    PaintInk(bitmap, image_, {}, BlackColor);
    return bitmap;
}

CMetricImage CTrainingImage::MakeMetricImage(TrainingImageMode mode) const
{
    Require(!image_.IsNull(), "its rows are not set");
    // A quarter of the greatest side leaves room for the doubling below.
    const auto isInRange = [](int rows) { return -MaxRLEImageSide / 4 <= rows && rows <= MaxRLEImageSide / 4; };
    Require(isInRange(characterHeight_) && isInRange(baseLine_), "its measures are out of range");

    const int exponent = ChooseScaleExponent(characterHeight_);
    const int magnification = 1 << std::max(exponent, 0);
    // Division drops the fraction towards zero: at exponent -1, a base line of -7 becomes -3.
    const auto scaled = [&](int rows) { return rows * magnification / (1 << std::max(-exponent, 0)); };
    CRLEImage image = image_.ScaleByPowerOfTwo(exponent);
    // Checked after the scaling, since halving can lose the last ink.
    Require(image && image.GetTotalBlackPixelCount() > 0, "it is blank");

    int baseLine = scaled(baseLine_);
    for (int pass = 0; mode == TrainingImageMode::DotMatrix && pass < FloodingPasses; ++pass) {
        const CFloodedImage flooded = Flood(image, magnification);
        image = flooded.image;
        // The base line moves along with the ink by the amount reported for each pass.
        baseLine += flooded.amount;
    }
    // A height that is zero or vanishes in the halving is raised to one row.
    return CreateMetricImageAtOrigin(image, baseLine, std::max(1, scaled(characterHeight_)), magnification);
}

// A cache of its own reads the candidates, and learns each one that it takes for the sample.
std::vector<int> CSimilarImagesFinder::FindSimilarImages(const ITrainingImage& sample, CTrainingImages candidates,
                                                         TrainingImageMode mode) const
{
    const CCachePatternLabel label{ .grid = UnknownGrid, .reliability = LabelReliability::Full };
    CCache cache;
    cache.Teach(CTrainingImage::From(sample).MakeMetricImage(mode), label);

    std::vector<int> similar;
    // Runs from the last candidate to the first, so the indices come out in descending order. Each
    // is tried once: one that was rejected is not tried again after the cache has learned more.
    for (int index = static_cast<int>(candidates.size()) - 1; index >= 0; --index) {
        const CMetricImage cell = CTrainingImage::From(*candidates[index]).MakeMetricImage(mode);
        CRecResult matches;
        const std::optional<int> best = cache.CollectMatches(cell, { label.grid }, false, CacheLearning::Off, matches);
        if (best && matches[*best].cache.confidence >= CellQuality::Fair) {
            cache.Teach(cell, label);
            similar.push_back(index);
        }
    }
    return similar;
}

} // namespace Kestrel

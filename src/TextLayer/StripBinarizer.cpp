#include "TextLayer/StripBinarizer.h"

#include "Platform/Vsk/Arithmetic.h"

#include <array>
#include <numeric>

namespace Kestrel {

namespace {

constexpr int GraysPerBin = 4;
constexpr int LastBin = 63;
constexpr int RowStep = 3;
// How far the grays of a glyph stray from its colour, and how many bins their peak may be off.
constexpr int Spread = 20;
constexpr int MaxPeakShift = 2;

int BinOf(int gray)
{
    return std::clamp(gray, 0, 255) / GraysPerBin;
}

} // namespace

class CXStripBinarizer::CHistogram {
public:
    struct CWalk {
        int stopBin;
        int peakBin;
        int peak = 0;
    };
    // The hill around a gray.
    struct CLevelCluster {
        CWalk down;
        CWalk up;

        CInkRange Range() const
        {
            return { std::max(0, GraysPerBin * down.stopBin - 1), std::min(255, GraysPerBin * (up.stopBin + 1)) };
        }
    };

    CHistogram(const CGrayImage& image, int left, int right)
    {
        for (int y = 0; y < image.Height(); y += RowStep)
            for (const uint8_t gray : image.Row(y).subspan(left, right - left))
                counts_[gray / GraysPerBin] += gray != ReservedBackgroundGray;
    }

    int Smoothed(int bin) const
    {
        return counts_[std::max(bin - 1, 0)] + counts_[bin] + counts_[std::min(bin + 1, LastBin)];
    }
    int Count(int firstBin, int endBin) const
    {
        return std::accumulate(counts_.begin() + firstBin, counts_.begin() + endBin, 0);
    }

    // Goes by `step` towards the limit, as far as the valley behind the first hill.
    CWalk Walk(int bin, int limit, int step) const
    {
        CWalk walk{ bin, bin };
        for (; (limit - walk.stopBin) * step > 0; walk.stopBin += step) {
            const int height = Smoothed(walk.stopBin);
            if (height > walk.peak)
                walk = { walk.stopBin, walk.stopBin, height };
            if (height <= Smoothed(walk.stopBin + step) && 3 * (walk.peak - height) > walk.peak)
                break;
        }
        return walk;
    }

    CLevelCluster FindCluster(int gray) const
    {
        return { Walk(BinOf(gray), BinOf(gray - Spread), -1), Walk(BinOf(gray), BinOf(gray + Spread) - 1, 1) };
    }

    // The darkest first.
    std::vector<int> FindPeaks(int noiseFloor) const
    {
        std::vector<int> peaks;
        int top = LastBin;
        for (int bin = LastBin; bin >= 0; --bin) {
            const int height = Smoothed(bin);
            top = height > Smoothed(top) ? bin : top;
            const int peak = Smoothed(top);
            const bool endsHill = bin == 0
                                      ? height > 0 && 3 * peak > noiseFloor
                                      : height <= Smoothed(bin - 1) && 3 * (peak - height) > std::max(peak, noiseFloor);
            if (endsHill)
                peaks.push_back(std::exchange(top, bin));
        }
        return peaks;
    }

private:
    std::array<int, LastBin + 1> counts_{};
};

CXStripBinarizer::CXStripBinarizer(const CGrayImage& image, std::span<const CXGlyph> glyphs, const CLineImageInfo& line)
    : image_(image), glyphs_(glyphs), line_(line), originX_(line.origin.x), ranges_(image.Width(), { 254, 255 })
{
    VSK_ASSERT(!glyphs.empty());
}

void CXStripBinarizer::FindInkColumns()
{
    const auto isBlank = [this](int x) {
        for (int y = 0; y < image_.Height(); ++y)
            if (image_.At(x, y) > ReservedBackgroundGray)
                return false;
        return true;
    };
    first_ = std::max(0, line_.extentLeft);
    end_ = std::min(image_.Width(), line_.extentRight + 1);
    while (first_ < end_ && isBlank(first_))
        ++first_;
    while (first_ < end_ && isBlank(end_ - 1))
        --end_;
}

bool CXStripBinarizer::Binarize()
{
    FindInkColumns();
    size_t index = 0;
    while (index + 1 < glyphs_.size() && Left(glyphs_[index]) + Right(glyphs_[index]) < 2 * first_)
        ++index;
    const size_t startIndex = index;
    const int widestJoint = std::max(RoundLength(glyphs_[index].run->glyphHeight), image_.Height() / 4 + 2);

    int x = first_;
    for (; index < glyphs_.size() && x < end_; ++index) {
        const CXGlyph& glyph = glyphs_[index];
        if (Left(glyph) - x > widestJoint) {
            const int gapEnd = std::min(Left(glyph), end_);
            BinarizeGap(std::exchange(x, gapEnd), gapEnd, glyph);
        }
        if (index > startIndex && IsFinalGlyph(index))
            return BinarizeGlyph(x, end_, glyph);
        if (!BinarizeGlyph(x, std::min(Right(glyph), end_), glyph))
            return false;
        x = std::max(first_, Right(glyph));
    }
    if (x < end_)
        BinarizeGap(x, end_, glyphs_.back());
    return true;
}

// The rest of the ink is too little for another glyph.
bool CXStripBinarizer::IsFinalGlyph(size_t index) const
{
    const CXGlyph& glyph = glyphs_[index];
    return end_ - Right(glyph) < glyph.box.Width()
           && (index + 1 == glyphs_.size() || end_ - Left(glyphs_[index + 1]) < glyphs_[index + 1].box.Width() / 2);
}

bool CXStripBinarizer::BinarizeGlyph(int left, int right, const CXGlyph& glyph)
{
    if (left >= right)
        return true;
    const CHistogram histogram(image_, left, right);
    const int bin = BinOf(glyph.Darkness());
    const CHistogram::CLevelCluster cluster = histogram.FindCluster(glyph.Darkness());
    const bool isMissing = cluster.down.peak == 0 && cluster.up.peak == 0 && !glyph.IsSpace();
    if (isMissing || std::max(bin - cluster.down.peakBin, cluster.up.peakBin - bin) > MaxPeakShift)
        return false;

    const CInkRange range = cluster.Range();
    backgroundBin_ = histogram.Walk(BinOf(range.lower), 0, -1).peakBin;
    glyphMinimum_ = std::min(glyphMinimum_, range.lower);
    std::fill(ranges_.begin() + left, ranges_.begin() + right, range);
    return true;
}

void CXStripBinarizer::BinarizeGap(int left, int right, const CXGlyph& neighbour)
{
    const std::optional<CInkRange> ink = FindGapInk(left, right);
    if (ink)
        gapMaximum_ = std::max(gapMaximum_, ink->upper);
    const CInkRange likeText{ std::max(0, neighbour.Darkness() - Spread),
                              std::min(255, neighbour.Darkness() + Spread) };
    std::fill(ranges_.begin() + left, ranges_.begin() + right, ink.value_or(likeText));
}

// The darkest of what lies between two glyphs, unless that is paper.
std::optional<CXStripBinarizer::CInkRange> CXStripBinarizer::FindGapInk(int left, int right) const
{
    const CHistogram histogram(image_, left, right);
    const int height = std::min(line_.XHeight(), image_.Height());
    const std::vector<int> peaks = histogram.FindPeaks(Vsk::RoundDivide(2 * height * height, 15));
    if (peaks.size() < 2)
        return std::nullopt;

    const int bin = peaks.front();
    const CInkRange range = histogram.FindCluster(GraysPerBin * bin).Range();
    const int64_t sampled = int64_t{ right - left } * Vsk::CeilDivide(image_.Height(), RowStep);
    const bool fillsGap = 10 * (sampled - histogram.Count(BinOf(range.lower), BinOf(range.upper))) < sampled;
    if (fillsGap || std::abs(backgroundBin_ - bin) <= MaxPeakShift || TouchesEdge(left, right, bin))
        return std::nullopt;
    return range;
}

// A shade that reaches a corner of the gap, or the border of the block, is a band behind the text.
bool CXStripBinarizer::TouchesEdge(int left, int right, int bin) const
{
    const auto touchesRow = [&](int y) {
        const auto hasShade = [&](int x) { return std::abs(BinOf(image_.At(x, y)) - bin) <= MaxPeakShift; };
        const auto isOutside = [&](int x) { return x < left || image_.At(x, y) == ReservedBackgroundGray; };
        for (int x = left; x + 1 < right; ++x)
            if (hasShade(x) && (isOutside(x - 1) || isOutside(x + 1)))
                return true;
        return hasShade(std::min(right, image_.Width() - 1));
    };
    return touchesRow(0) || touchesRow(image_.Height() - 1);
}

CRLEImage CXStripBinarizer::CreateImage() const
{
    CRLEImageBuilder builder(image_.Width());
    for (int y = 0; y < image_.Height(); ++y) {
        const std::span<const uint8_t> row = image_.Row(y);
        for (int x = 0; x < image_.Width(); ++x)
            if (row[x] >= ranges_[x].lower && row[x] <= ranges_[x].upper && row[x] != ReservedBackgroundGray)
                builder.AddRun(x, x + 1);
        builder.EndRow();
    }
    return builder.Build();
}

CRLEImage CXStripBinarizer::CreateImageAboveGapLevel()
{
    for (CInkRange& range : ranges_)
        if (range.lower < gapMaximum_)
            range = { gapMaximum_, 255 };
    return CreateImage();
}

Thresholds CXStripBinarizer::GetLowerBounds() const
{
    Thresholds thresholds;
    for (const CInkRange& range : ranges_)
        thresholds.push_back(static_cast<uint8_t>(range.lower));
    return thresholds;
}

} // namespace Kestrel

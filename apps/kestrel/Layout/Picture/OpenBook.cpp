#include "Layout/Picture/OpenBook.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <optional>

namespace Kestrel {

namespace {

// The picture is looked at in bands, so that print falls out of the paper, but not what is dark all the way down.
constexpr int Bands = 64;
constexpr int MiddleBand = Bands / 2;

int CountBytes(PIX* picture)
{
    return pixGetDepth(picture) / 8;
}

// The shades of each band, in cells of a few pixels.
class CPaper {
public:
    explicit CPaper(PIX* picture)
        : cellSide_(std::max(pixGetWidth(picture) / 1000, 1)),
          width_(pixGetWidth(picture) / cellSide_),
          bandHeight_(double(pixGetHeight(picture)) / Bands),
          light_(size_t(Bands) * width_),
          dark_(light_.size())
    {
        constexpr int Samples = 12;
        std::vector<std::array<uint8_t, Samples>> columns(width_);
        for (int band = 0; band < Bands; ++band) {
            for (int sample = 0; sample < Samples; ++sample)
                SampleRow(picture, int((band + (sample + 0.5) / Samples) * bandHeight_),
                          [&](int x, int shade) { columns[x][sample] = uint8_t(shade); });
            for (int x = 0; x < width_; ++x) {
                std::ranges::sort(columns[x]);
                light_[Index(band, x)] = columns[x][3 * Samples / 4];
                dark_[Index(band, x)] = columns[x].front();
            }
        }
    }

    int CellSide() const { return cellSide_; }
    int Width() const { return width_; }
    // In cells.
    double BandHeight() const { return bandHeight_ / cellSide_; }

    int ShadeAt(int band, int x) const { return light_[Index(band, x)]; }
    // Of the lightest cell within [from, to), which is free of print.
    int ShadeWithin(int band, int from, int to) const
    {
        int lightest = 0;
        for (int x = std::max(from, 0); x < std::min(to, width_); ++x)
            lightest = std::max(lightest, ShadeAt(band, x));
        return lightest;
    }
    bool HasMargin(int band, int from, int to, int width) const
    {
        constexpr double InkShade = 0.8;
        int run = 0;
        for (int x = std::max(from, 0); x < std::min(to, width_) && run < width; ++x)
            run = dark_[Index(band, x)] < InkShade * ShadeAt(band, x) ? 0 : run + 1;
        return run >= width;
    }

private:
    template <class Action>
    void SampleRow(PIX* picture, int y, Action add) const
    {
        const int bytes = CountBytes(picture);
        const int green = bytes > 1 ? COLOR_GREEN : 0;
        const l_uint32* const row = pixGetData(picture) + size_t(y) * pixGetWpl(picture);
        for (int x = 0; x < width_; ++x) {
            int sum = 0;
            for (int pixel = x * cellSide_; pixel < (x + 1) * cellSide_; ++pixel)
                sum += GET_DATA_BYTE(row, pixel * bytes + green);
            add(x, sum / cellSide_);
        }
    }
    size_t Index(int band, int x) const { return size_t(band) * width_ + std::clamp(x, 0, width_ - 1); }

    int cellSide_;
    int width_;
    double bandHeight_;
    std::vector<uint8_t> light_;
    std::vector<uint8_t> dark_;
};

// A straight one down the picture, in cells, and the bands [first, end) in which it is seen.
struct CLine {
    double top = 0;
    double slope = 0; // per band
    int first = 0;
    int end = Bands;

    int At(int band) const { return int(std::floor(top + slope * (band + 0.5))); }
    int Length() const { return end - first; }
};

// A flag for each cell.
using CMarks = std::vector<uint8_t>;

// Where the line follows marks without a gap, but for single bands.
CLine FindMarkedPart(CLine line, const CMarks& marks, int width)
{
    int start = 0;
    int last = -Bands;
    line.first = line.end = 0;
    for (int band = 0; band < Bands; ++band) {
        if (!marks[size_t(band) * width + line.At(band)])
            continue;
        if (band > last + 2)
            start = band;
        last = band;
        if (last + 1 - start > line.Length()) {
            line.first = start;
            line.end = last + 1;
        }
    }
    return line;
}

// The best of the lines that follow marks for half the picture. Those with a rating of 0 are none.
template <class Rating>
std::optional<CLine> FindLine(const CPaper& paper, const CMarks& marks, Rating rate)
{
    constexpr double MaxSlope = 0.1;
    const int width = paper.Width();
    const int maxShift = std::min(int(MaxSlope * paper.BandHeight() * Bands), width - 1);
    std::optional<CLine> best;
    int bestRating = 0;
    std::vector<uint8_t> counts(width);
    for (int shift = -maxShift; shift <= maxShift; ++shift) {
        const CLine line{ .slope = double(shift) / Bands };
        std::ranges::fill(counts, 0);
        for (int band = 0; band < Bands; ++band) {
            const int offset = line.At(band);
            const uint8_t* const row = &marks[size_t(band) * width];
            for (int x = std::max(-offset, 0); x < width - std::max(offset, 0); ++x)
                counts[x] += row[x + offset];
        }
        for (int x = std::max(-shift, 0); x < width - std::max(shift, 0); ++x) {
            if (2 * counts[x] < Bands)
                continue;
            const CLine candidate = FindMarkedPart({ double(x), line.slope }, marks, width);
            if (const int rating = rate(candidate); rating > bestRating) {
                bestRating = rating;
                best = candidate;
            }
        }
    }
    return best;
}

// Whether the paper ends where the line does. A rule ends in the margin.
bool EndsWithPaper(const CLine& line, const CPaper& paper)
{
    constexpr double MaxShadeBeyond = 0.87;
    const int reach = paper.Width() / 20;
    const auto isDarker = [&](int outside, int inside) {
        const auto getShade = [&](int band) {
            return paper.ShadeWithin(band, line.At(band) - reach, line.At(band) + reach);
        };
        return outside < 0 || outside >= Bands || getShade(outside) < MaxShadeBeyond * getShade(inside);
    };
    return isDarker(line.first - 3, line.first + 2) && isDarker(line.end + 2, line.end - 3);
}

// Whether there is paper on both sides, with margins. The streak of a dirty scanner runs through the print.
bool RunsBetweenPages(const CLine& line, const CPaper& paper)
{
    constexpr double MinLikeness = 0.7;
    const int percent = paper.Width() / 100;
    const int reach = 8 * percent;
    // Beside the outer edge of a page lie those of the pages below, but not for long.
    const int skipped = line.At(MiddleBand) < reach || line.At(MiddleBand) + reach >= paper.Width() ? 0 : 3 * percent;
    int left = 0;
    int right = 0;
    int margins = 0;
    for (int band = line.first; band < line.end; ++band) {
        const int x = line.At(band);
        left += paper.ShadeWithin(band, x - reach, x - skipped);
        right += paper.ShadeWithin(band, x + 1 + skipped, x + 1 + reach);
        margins += paper.HasMargin(band, x - 3 * percent, x, percent)
                   && paper.HasMargin(band, x + 1, x + 1 + 3 * percent, percent);
    }
    return std::min(left, right) > MinLikeness * std::max(left, right) && 5 * margins >= 4 * line.Length();
}

// Whether the paper darkens towards the fold on either side.
bool HasShadow(const CLine& fold, const CPaper& paper)
{
    constexpr double MaxShade = 0.95;
    const int percent = paper.Width() / 100;
    const auto isShaded = [&](int side) {
        int near = 0;
        int far = 0;
        for (int band = fold.first; band < fold.end; ++band) {
            const int x = fold.At(band) + side * 3 * percent / 2;
            near += paper.ShadeWithin(band, x - percent / 2, x + percent / 2);
            far += paper.ShadeWithin(band, x + side * 3 * percent - percent, x + side * 3 * percent + percent);
        }
        return near < MaxShade * far;
    };
    return isShaded(-1) || isShaded(1);
}

// Where a page is mostly cut off, only the shadow tells the fold from the edge of the other.
bool IsFold(const CLine& line, const CPaper& paper)
{
    const int x = line.At(MiddleBand);
    const bool isNearSide = 3 * std::min(x, paper.Width() - x) < paper.Width();
    return EndsWithPaper(line, paper) && RunsBetweenPages(line, paper) && (!isNearSide || HasShadow(line, paper));
}

std::optional<CLine> FindFold(const CPaper& paper)
{
    constexpr int MinLength = Bands * 3 / 5;
    constexpr double MaxShade = 0.92;
    const int reach = paper.Width() / 50;
    CMarks marks(size_t(Bands) * paper.Width());
    for (int band = 0; band < Bands; ++band)
        for (int x = reach; x + reach < paper.Width(); ++x)
            marks[size_t(band) * paper.Width() + x] =
                paper.ShadeAt(band, x)
                < MaxShade
                      * std::min(paper.ShadeWithin(band, x - reach, x), paper.ShadeWithin(band, x + 1, x + 1 + reach));
    int longest = MinLength - 1;
    return FindLine(paper, marks, [&](const CLine& line) {
        return line.Length() <= longest || !IsFold(line, paper) ? 0 : longest = line.Length();
    });
}

// How light it is beyond the ends of the fold, as a share of the paper's shade; 0 if the picture ends there.
double MeasureSurroundings(const CLine& fold, const CPaper& paper)
{
    const int reach = paper.Width() / 20;
    const auto compare = [&](int outside, int inside) {
        const auto getShade = [&](int band) {
            return paper.ShadeWithin(band, fold.At(band) - reach, fold.At(band) + reach);
        };
        return outside < 0 || outside >= Bands ? 0 : double(getShade(outside)) / std::max(getShade(inside), 1);
    };
    return std::max(compare(fold.first - 3, fold.first + 2), compare(fold.end + 2, fold.end - 3));
}

// The innermost line that is darker than the paper beside it, looked for from the outer side of a page some way towards
// the fold. That side if there is none.
CLine FindEdge(const CPaper& paper, const CLine& fold, const CLine& side, double way, double maxShade)
{
    const int reach = paper.Width() / 50;
    const bool isLeft = side.At(MiddleBand) < fold.At(MiddleBand);
    CMarks marks(size_t(Bands) * paper.Width());
    for (int band = fold.first; band < fold.end; ++band) {
        const int outer = side.At(band);
        const int inner = int(std::lerp(outer, fold.At(band), way));
        for (int x = std::max(std::min(outer, inner), 0); x < std::min(std::max(outer, inner), paper.Width()); ++x) {
            const int inside = isLeft ? x + 1 : x - reach;
            marks[size_t(band) * paper.Width() + x] =
                paper.ShadeAt(band, x) < maxShade * paper.ShadeWithin(band, inside, inside + reach);
        }
    }
    return FindLine(paper, marks,
                    [&](const CLine& line) {
                        const int x = line.At(MiddleBand);
                        return 10 * line.Length() < 9 * fold.Length() ? 0 : isLeft ? x + 1 : paper.Width() - x;
                    })
        .value_or(side);
}

CLine FindOuterSide(const CPaper& paper, const CLine& fold, bool isLeft)
{
    CLine side{ .top = isLeft ? -1.0 : paper.Width() };
    if (const double surroundings = MeasureSurroundings(fold, paper); surroundings > 0)
        side = FindEdge(paper, fold, side, 0.5, (1 + surroundings) / 2);
    // The pages below show their edges.
    return FindEdge(paper, fold, side, 0.1, 0.93);
}

// The fold itself belongs to neither page.
int FindEndAtFold(const CPaper& paper, int band, int fold, int step)
{
    constexpr double MinJump = 1.08;
    int end = fold + step;
    for (int x = fold; std::abs(x - fold) < paper.Width() / 80; x += step)
        if (paper.ShadeAt(band, x + step) > MinJump * paper.ShadeAt(band, x))
            end = x + 2 * step;
    return end;
}

class CPageCutter {
    struct CSpan {
        int from;
        int to;
    };

public:
    CPageCutter(const CPaper& paper, const CLine& fold, const CLine& side) : paper_(paper), fold_(fold), side_(side)
    {
        for (int band = fold.first; band < fold.end; ++band) {
            const CSpan span = GetSpan(band);
            whole_.from = std::clamp(span.from, 0, whole_.from);
            whole_.to = std::clamp(span.to, whole_.to, paper.Width());
        }
    }

    CBookPage Cut(const CPix& gray) const
    {
        const int cell = paper_.CellSide();
        BOX box{ .x = whole_.from * cell, .y = 0, .w = (whole_.to - whole_.from) * cell, .h = HeightOf(gray) };
        const CBookPage page{ Own(pixClipRectangle(gray.get(), &box, nullptr)), { box.x, 0 } };
        for (int y = 0; y < box.h; ++y) {
            constexpr int Reach = 5;
            l_uint32* const row = pixGetData(page.picture.get()) + size_t(y) * pixGetWpl(page.picture.get());
            const double place = double(y) * Bands / box.h;
            const int band = std::clamp(int(place), fold_.first + 2, fold_.end - 3);
            const CSpan span = GetSpan(band);
            for (int x = whole_.from; x < whole_.to; ++x) {
                if (x >= span.from && x < span.to && IsBesideFold(x, place))
                    continue;
                const int near = std::clamp(x, span.from, std::max(span.to - 1, span.from));
                const int shade = paper_.ShadeWithin(band, near - Reach, near + Reach + 1);
                for (int pixel = (x - whole_.from) * cell; pixel < (x - whole_.from + 1) * cell; ++pixel)
                    SET_DATA_BYTE(row, pixel, shade);
            }
        }
        return page;
    }

private:
    CSpan GetSpan(int band) const
    {
        const int side = side_.At(band);
        const int fold = fold_.At(band);
        return side < fold ? CSpan{ side + 2, FindEndAtFold(paper_, band, fold, -1) }
                           : CSpan{ FindEndAtFold(paper_, band, fold, 1) + 1, side - 1 };
    }
    // The upper and the lower edge of the page stand at right angles to the fold.
    bool IsBesideFold(int x, double place) const
    {
        const double level = place + fold_.slope * (x - fold_.At(MiddleBand)) / std::pow(paper_.BandHeight(), 2);
        return (fold_.first == 0 || level > fold_.first + 1) && (fold_.end == Bands || level < fold_.end - 1);
    }

    const CPaper& paper_;
    const CLine& fold_;
    const CLine side_;
    CSpan whole_{ paper_.Width(), 0 };
};

} // namespace

std::vector<CBookPage> FindBookPages(PIX* picture)
{
    constexpr int MinSide = 300;
    const int depth = pixGetDepth(picture);
    if ((depth != 8 && depth != 32) || pixGetColormap(picture) != nullptr
        || std::min(pixGetWidth(picture), pixGetHeight(picture)) < MinSide)
        return {};
    const CPaper paper(picture);
    const std::optional<CLine> fold = FindFold(paper);
    if (!fold)
        return {};
    std::vector<CLine> sides;
    for (const bool isLeft : { true, false })
        sides.push_back(FindOuterSide(paper, *fold, isLeft));
    const auto getWidth = [&](const CLine& side) { return std::abs(side.At(MiddleBand) - fold->At(MiddleBand)); };
    const auto [narrow, wide] = std::ranges::minmax_element(sides, {}, getWidth);
    if (2 * getWidth(*narrow) < getWidth(*wide))
        sides.erase(narrow);
    const CPix gray = depth == 8 ? Own(pixClone(picture)) : Own(pixConvertTo8(picture, 0));
    std::vector<CBookPage> pages;
    for (const CLine& side : sides)
        pages.push_back(CPageCutter(paper, *fold, side).Cut(gray));
    return pages;
}

} // namespace Kestrel

#include "Layout/Picture/OpenBook.h"

#include "Layout/Ink/Blob.h"
#include "Layout/Median.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <optional>

namespace Kestrel {

namespace {

// The picture is looked at in cells, so many beside one another in each of its bands.
constexpr int Columns = 512;
constexpr int Bands = 64;
constexpr int Percent = Columns / 100;

class CCells {
public:
    explicit CCells(PIX* picture) : width_(pixGetWidth(picture)), height_(pixGetHeight(picture))
    {
        constexpr int RowsInBand = 8;
        const CPix sample = Own(pixScaleBySamplingToSize(picture, Columns, Bands * RowsInBand));
        const CPix gray = Own(pixConvertTo8(sample.get(), 0));
        lightest_ = Own(pixScaleGrayMinMax(gray.get(), 1, RowsInBand, L_CHOOSE_MAX));
        darkest_ = Own(pixScaleGrayMinMax(gray.get(), 1, RowsInBand, L_CHOOSE_MIN));
        lightestOfBands_ = Own(pixScaleGrayMinMax(lightest_.get(), Columns, 1, L_CHOOSE_MAX));
    }

    // That of the paper, because letters do not fill a cell.
    int ShadeAt(int x, int band) const { return Get(lightest_, x, band); }
    bool HasInk(int x, int band) const { return 4 * Get(darkest_, x, band) < 3 * ShadeAt(x, band); }

    int LightestOf(int band) const { return Get(lightestOfBands_, 0, band); }

    CRect ToPixels(const CRect& cells) const
    {
        return { cells.left * width_ / Columns, cells.top * height_ / Bands, cells.right * width_ / Columns,
                 cells.bottom * height_ / Bands };
    }

private:
    static int Get(const CPix& cells, int x, int band)
    {
        return GET_DATA_BYTE(pixGetData(cells.get()) + band * pixGetWpl(cells.get()), std::clamp(x, 0, Columns - 1));
    }

    int width_;
    int height_;
    CPix lightest_;
    CPix darkest_;
    CPix lightestOfBands_;
};

// Unlike a rule, a panel or the streak of a dirty scanner, a fold lies in a soft shadow, and seldom runs through print.
bool IsInFold(const CCells& cells, int x, int band)
{
    constexpr int DarkestPaper = 60;
    constexpr double MaxShade = 0.85;
    const int shade = cells.ShadeAt(x, band);
    const int paper = std::min(cells.ShadeAt(x - 5 * Percent, band), cells.ShadeAt(x + 5 * Percent, band));
    if (paper < DarkestPaper || shade > MaxShade * paper)
        return false;
    const auto getsLighter = [&](int step) {
        for (int near = x; near != x + 3 * step; near += step)
            if (cells.ShadeAt(near, band) > 0.99 * cells.ShadeAt(near + step, band))
                return false;
        return true;
    };
    if (!getsLighter(-Percent) && !getsLighter(Percent))
        return false;
    for (int near = x - Percent; near <= x + Percent; ++near)
        if (cells.ShadeAt(near, band) < shade + (near < x) || (std::abs(near - x) > 1 && cells.HasInk(near, band)))
            return false;
    return true;
}

// In each band, the cell at the fold or at the outer side of a page.
using CSide = std::array<int, Bands>;

struct CFold {
    CSide places;
    // The bands in which there is paper.
    int top;
    int bottom;
};

std::optional<CFold> FindFold(const CCells& cells)
{
    constexpr int MaxShift = Columns / 10;
    constexpr int MinBands = Bands * 6 / 10;
    constexpr double MaxDesk = 0.7;
    std::vector<CPoint> found;
    for (int band = 0; band < Bands; ++band)
        for (int x = 2 * Percent; x < Columns - 2 * Percent; ++x)
            if (IsInFold(cells, x, band))
                found.emplace_back(x, band);
    // Each votes for the lines that run through it or right beside it, by their middle and their shift from end to end.
    const auto getOffset = [](int shift, int band) { return shift * (2 * band + 1 - Bands) / (2 * Bands); };
    std::vector<int> votes(size_t(2 * MaxShift + 1) * Columns);
    for (const CPoint& cell : found)
        for (int shift = -MaxShift; shift <= MaxShift; ++shift)
            for (int middle = cell.x - getOffset(shift, cell.y) - 1, end = middle + 3; middle < end; ++middle)
                if (middle >= 0 && middle < Columns)
                    ++votes[(shift + MaxShift) * Columns + middle];
    const auto best = std::ranges::max_element(votes);
    if (*best < MinBands)
        return std::nullopt;
    const int index = int(best - votes.begin());
    const int shift = index / Columns - MaxShift;
    CFold fold;
    for (int band = 0; band < Bands; ++band)
        fold.places[band] = std::clamp(index % Columns + getOffset(shift, band), 0, Columns - 1);
    const auto isDesk = [&](int band) { return cells.LightestOf(band) < MaxDesk * cells.LightestOf(Bands / 2); };
    for (fold.top = 0; isDesk(fold.top);)
        ++fold.top;
    for (fold.bottom = Bands; isDesk(fold.bottom - 1);)
        --fold.bottom;
    return fold;
}

// Where the desk begins, or the edges of the pages below; else beyond the picture.
CSide FindOuterSide(const CCells& cells, const CSide& fold, int outwards)
{
    constexpr int MaxEdges = 3 * Percent;
    const int border = outwards < 0 ? 0 : Columns - 1;
    std::vector<int> shades;
    for (int band = 0; band < Bands; ++band)
        for (const double way : { 0.25, 0.5, 0.75 })
            shades.push_back(cells.ShadeAt(int(std::lerp(fold[band], border, way)), band));
    const int paper = Median(shades);
    const auto isPaper = [&](int x, int band) {
        const int shade = cells.ShadeAt(x, band);
        return shade > 0.8 * paper && shade < 1.15 * paper
               && shade > 0.93 * cells.ShadeAt(x - outwards * Percent / 2, band);
    };
    CSide widths;
    for (int band = 0; band < Bands; ++band) {
        int side = border + outwards * (Percent + 1);
        for (int x = border, edges = 0; x != fold[band] && edges < MaxEdges; x -= outwards)
            if (isPaper(x, band))
                ++edges;
            else
                side = x;
        widths[band] = std::abs(side - fold[band]);
    }
    // A dark picture on the page may reach its outer side.
    const int usual = Median(widths);
    CSide side;
    for (int band = 0; band < Bands; ++band)
        side[band] = fold[band] + outwards * std::clamp(widths[band], usual - MaxEdges, usual + MaxEdges);
    return side;
}

CBookPage CutPage(const CPix& gray, const CCells& cells, const CFold& fold, int outwards)
{
    CSide lefts = fold.places;
    CSide rights = FindOuterSide(cells, fold.places, outwards);
    if (outwards < 0)
        std::swap(lefts, rights);
    // No print stands nearer to the fold or to the edge of the paper.
    for (int band = 0; band < Bands; ++band) {
        lefts[band] = std::clamp(lefts[band] + Percent, 0, Columns - 1);
        rights[band] = std::clamp(rights[band] - Percent, lefts[band] + 1, Columns);
    }
    const int left = std::ranges::min(lefts);
    const int right = std::ranges::max(rights);
    const CRect whole = cells.ToPixels({ left, fold.top, right, fold.bottom });
    const CBookPage page{ Clip(gray, whole), whole.TopLeft() };
    const auto fill = [&](const CRect& rest, int shade) {
        const CRect blank = cells.ToPixels(rest).Shifted(-whole.left, -whole.top);
        BOX box{ .x = blank.left, .y = blank.top, .w = blank.Width(), .h = blank.Height() };
        if (!rest.IsEmpty())
            pixSetInRectArbitrary(page.picture.get(), &box, shade);
    };
    for (int band = fold.top; band < fold.bottom; ++band) {
        fill({ left, band, lefts[band], band + 1 }, cells.ShadeAt(lefts[band], band));
        fill({ rights[band], band, right, band + 1 }, cells.ShadeAt(rights[band] - 1, band));
    }
    return page;
}

// Moves what is printed across the fold, such as the headline of both pages, from the picture to one of its own.
std::optional<CBookPage> TakeHeadline(const CPix& gray, const CFold& fold)
{
    // All lengths are in cells of a finer sample.
    constexpr int RowsInBand = 8;
    constexpr int MaxStroke = 11;
    constexpr int WordSpace = 4 * Percent;
    constexpr int LineSpace = 5;
    constexpr int MaxLineHeight = Bands; // a picture is higher
    constexpr int FaintestInk = 20;
    const CPix sample = Own(pixScaleToSize(gray.get(), Columns, Bands * RowsInBand));
    const CPix paper = Own(pixCloseGray(sample.get(), MaxStroke, MaxStroke));
    const CPix ink =
        Own(pixInvert(nullptr, Binarize(Own(pixSubtractGray(nullptr, paper.get(), sample.get())), FaintestInk).get()));
    const auto copyFold = [&](const CPix& target, const CPix& source, int operation, int bands) {
        for (int band = fold.top; band < bands; ++band)
            pixRasterop(target.get(), fold.places[band] - Percent, band * RowsInBand, 2 * Percent, RowsInBand,
                        operation, source.get(), fold.places[band] - Percent, band * RowsInBand);
    };
    copyFold(ink, ink, PIX_CLR, Bands); // its dark line is no print
    const CPix blocks = Own(pixCloseSafeBrick(nullptr, ink.get(), WordSpace, LineSpace));
    const CPix lines =
        Own(pixSelectBySize(blocks.get(), 0, MaxLineHeight, 8, L_SELECT_HEIGHT, L_SELECT_IF_LT, nullptr));
    const CPix across = Own(pixCreateTemplate(lines.get()));
    copyFold(across, lines, PIX_SRC, Bands / 2);
    const CPix headline = Own(pixSeedfillBinary(nullptr, across.get(), lines.get(), 8));
    // The lines of a tightly bound book come as close to one another.
    if (const int ink = CountInk(headline); ink == 0 || 4 * ink > Columns * Bands * RowsInBand)
        return std::nullopt;

    const auto enlarge = [&](const CPix& pix) { return Own(pixScaleToSize(pix.get(), WidthOf(gray), HeightOf(gray))); };
    const CPix place = enlarge(Own(pixDilateBrick(nullptr, headline.get(), 2 * LineSpace - 1, 2 * LineSpace - 1)));
    const CPix blank = enlarge(paper);
    const CPix whole = Own(pixCopy(nullptr, blank.get()));
    pixCombineMasked(whole.get(), gray.get(), place.get());
    pixCombineMasked(gray.get(), blank.get(), place.get());
    BOX* box = nullptr;
    pixClipToForeground(place.get(), nullptr, &box);
    const CBookPage page{ Own(pixClipRectangle(whole.get(), box, nullptr)), { box->x, box->y } };
    boxDestroy(&box);
    return page;
}

// Whether print goes on beyond this side of the picture.
bool CutsPrint(const CCells& cells, int border)
{
    constexpr int MinBands = 2;
    int bands = 0;
    for (int band = 0; band < Bands; ++band)
        bands += cells.HasInk(border, band);
    return bands >= MinBands;
}

} // namespace

std::vector<CBookPage> FindBookPages(PIX* picture)
{
    const std::vector<CBookPage> whole{ { Own(pixClone(picture)), {} } };
    if (pixGetDepth(picture) == 1 || std::min(pixGetWidth(picture), pixGetHeight(picture)) < Columns)
        return whole;
    const CCells cells(picture);
    const std::optional<CFold> fold = FindFold(cells);
    if (!fold)
        return whole;
    const CPix gray = Own(pixConvertTo8(picture, 0));
    std::optional<CBookPage> headline = TakeHeadline(gray, *fold);
    std::vector<CBookPage> pages{ CutPage(gray, cells, *fold, -1), CutPage(gray, cells, *fold, 1) };
    const auto [narrow, wide] =
        std::ranges::minmax_element(pages, {}, [](const CBookPage& page) { return WidthOf(page.picture); });
    // The leaves of a folded sheet may differ as much in width, but they are whole.
    if (2 * WidthOf(narrow->picture) < WidthOf(wide->picture)
        && CutsPrint(cells, narrow == pages.begin() ? 0 : Columns - 1))
        pages.erase(narrow);
    if (headline) {
        headline->isHeadline = true;
        pages.insert(pages.begin(), std::move(*headline));
    }
    return pages;
}

} // namespace Kestrel

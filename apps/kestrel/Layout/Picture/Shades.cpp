#include "Layout/Picture/PictureSteps.h"

#include <algorithm>
#include <array>
#include <numeric>
#include <span>
#include <utility>
#include <vector>

namespace Kestrel {

namespace {

// In a picture that is evened out, nothing lighter is taken for the core of a stroke.
constexpr int FaintestStroke = 190;
// The ink is measured in cells, and the paper in tiles of several cells. Leptonica swaps the bytes within each group of
// four, which never leaves a cell.
constexpr int CellSide = 8;
constexpr int CellsInTile = 4;
constexpr int TileSide = CellSide * CellsInTile;
constexpr int GroupSize = sizeof(l_uint32);

using CHistogram = std::array<int64_t, White + 1>;

int CountCells(int pixels, int side)
{
    return (pixels + side - 1) / side;
}

// The whole groups of four pixels of a row.
std::span<uint8_t> RowOf(const CPix& gray, int y)
{
    l_uint32* const words = pixGetData(gray.get()) + size_t(y) * pixGetWpl(gray.get());
    return { reinterpret_cast<uint8_t*>(words), size_t(WidthOf(gray) / GroupSize * GroupSize) };
}

// The pixels of a row in their order.
class CShades {
public:
    CShades(const CPix& gray, int y) : bytes_(RowOf(gray, y).data()) {}

    int operator[](int x) const { return GET_DATA_BYTE(bytes_, x); }
    void Set(int x, int shade) { SET_DATA_BYTE(bytes_, x, shade); }
    // Of the four pixels that begin here.
    bool IsGroupWhite(int x) const { return reinterpret_cast<const l_uint32*>(bytes_)[x / GroupSize] == ~l_uint32{}; }

private:
    uint8_t* bytes_;
};

// The least value that is not exceeded by the given share of the weight.
int Percentile(const CHistogram& weights, double share)
{
    double rest = (1 - share) * double(std::reduce(weights.begin(), weights.end()));
    int value = White;
    while (value > 0 && (rest -= double(weights[value])) >= 0)
        --value;
    return value;
}

CHistogram SampleTile(const CPix& gray, int left, int top)
{
    constexpr int Step = 3;
    CHistogram shades{};
    for (int y = top; y < std::min(top + TileSide, HeightOf(gray)); y += Step) {
        const CShades row(gray, y);
        for (int x = left, end = std::min(left + TileSide, WidthOf(gray)); x < end; x += Step)
            ++shades[row[x]];
    }
    return shades;
}

// Letters are thin, but a sheet of paper on a dark desk is light throughout.
bool HasLightSheet(const CPix& gray)
{
    constexpr int BlockSide = 16;
    constexpr double MinShare = 0.05;
    const CPix darkest = Own(pixScaleGrayMinMax(gray.get(), BlockSide, BlockSide, L_CHOOSE_MIN));
    return darkest && FindShade(darkest, nullptr, 1 - MinShare, 1) > White / 2;
}

// Most of the picture is dark, and what stands out from that is light.
bool IsLightOnDark(const CPix& gray)
{
    const int step = std::clamp(HeightOf(gray) / 100, 1, 7);
    l_float32 mean = 0;
    pixGetAverageMasked(gray.get(), nullptr, 0, 0, step, L_MEAN_ABSVAL, &mean);
    const int median = FindShade(gray, nullptr, 0.5, step);
    // A large sheet would make the mean far lighter.
    return median < White / 2 && mean > median + 2 && mean < median + 35 && !HasLightSheet(gray);
}

CPix Smooth(const CPix& map, int reachX, int reachY)
{
    const int border = std::max(reachX, reachY) + 1;
    const CPix framed = Own(pixAddContinuedBorder(map.get(), border, border, border, border));
    return Own(pixRemoveBorder(Own(pixBlockconvGray(framed.get(), nullptr, reachX, reachY)).get(), border));
}

// The shade of the paper in each cell. Under pictures, black borders and heavy print it is that of their surroundings.
CPix MapPaper(const CPix& gray)
{
    constexpr int DarkestPaper = 80;
    constexpr double PaperRank = 0.75;
    CPix tiles = Own(pixCreate(CountCells(WidthOf(gray), TileSide), CountCells(HeightOf(gray), TileSide), 8));
    for (int y = 0; y < HeightOf(tiles); ++y) {
        CShades row(tiles, y);
        for (int x = 0, width = WidthOf(tiles); x < width; ++x) {
            const int paper = Percentile(SampleTile(gray, x * TileSide, y * TileSide), PaperRank);
            row.Set(x, paper >= DarkestPaper ? paper : 0);
        }
    }
    if (pixFillMapHoles(tiles.get(), WidthOf(tiles), HeightOf(tiles), L_FILL_BLACK) != 0)
        pixSetAll(tiles.get());
    tiles = Own(pixCloseGray(tiles.get(), 3, 3));
    return Smooth(Own(pixExpandReplicate(tiles.get(), CellsInTile)), CellsInTile / 2, CellsInTile / 2);
}

// For each cell, how far its shades are apart, in 255ths of the paper's shade.
CPix MapContrast(const CPix& gray, const CPix& paper)
{
    CPix contrast = Own(pixCreateTemplate(paper.get()));
    const size_t width = RowOf(gray, 0).size();
    std::vector<uint8_t> darkest(width);
    for (int top = 0; top < HeightOf(gray); top += CellSide) {
        std::ranges::fill(darkest, White);
        for (int y = top; y < std::min(top + CellSide, HeightOf(gray)); ++y) {
            const uint8_t* const row = RowOf(gray, y).data();
            for (size_t x = 0; x < width; ++x)
                darkest[x] = std::min(darkest[x], row[x]);
        }
        const CShades levels(paper, top / CellSide);
        CShades cells(contrast, top / CellSide);
        for (size_t left = 0; left < width; left += CellSide) {
            const int ink =
                std::ranges::min(std::span(darkest).subspan(left, std::min<size_t>(CellSide, width - left)));
            const int level = std::max(levels[int(left / CellSide)], 1);
            cells.Set(int(left / CellSide), std::max(level - ink, 0) * White / level);
        }
    }
    return contrast;
}

// How much of each cell's contrast goes on to the edge of the picture, as that of a black border does.
CPix MapBorder(const CPix& contrast)
{
    CPix border = Own(pixCopy(nullptr, contrast.get()));
    pixRasterop(border.get(), 1, 1, WidthOf(border) - 2, HeightOf(border) - 2, PIX_CLR, nullptr, 0, 0);
    pixSeedfillGray(border.get(), contrast.get(), 8);
    return border;
}

// That of the page's print. Strong cells count most, or the grain of the paper would win. A black border does not
// count, as faint print would pass for dirt beside it, nor does the inside of a picture.
int FindUsualContrast(const CPix& contrast)
{
    const CPix weakestNearby = Own(pixErodeGray(contrast.get(), 7, 7));
    const CPix borderMap = MapBorder(contrast);
    CHistogram weights{};
    for (int y = 0; y < HeightOf(contrast); ++y) {
        const CShades row(contrast, y), weakest(weakestNearby, y), border(borderMap, y);
        for (int x = 0, width = WidthOf(contrast); x < width; ++x) {
            const int value = row[x] - weakest[x];
            weights[value] += value * (row[x] - border[x]);
        }
    }
    return Percentile(weights, 0.5);
}

// For each cell, the contrast that is to become that of black on white: that of the print around it. What is much
// fainter than the page's print stays faint, as it shows through from the other side or is dirt, and a blot does not
// outshine the print beside it.
CPix MapInk(const CPix& contrast, int usual)
{
    constexpr int MinContrast = 35;
    constexpr double FaintestPrint = 0.65;
    constexpr double HeaviestPrint = 1.5;
    const int least = std::max(MinContrast, int(FaintestPrint * usual));
    const int most = std::clamp(int(HeaviestPrint * usual), least, White);
    const CPix ink = Own(pixDilateGray(contrast.get(), 5, 3));
    for (int y = 0; y < HeightOf(ink); ++y) {
        CShades row(ink, y);
        for (int x = 0, width = WidthOf(ink); x < width; ++x)
            row.Set(x, std::clamp(row[x], least, most));
    }
    return Smooth(ink, 2, 1);
}

CPix Stretch(const CPix& gray, const CPix& paper, const CPix& ink)
{
    constexpr int GainShift = 4;
    CPix even = Own(pixCreateTemplateNoInit(gray.get()));
    const size_t width = pixGetWpl(gray.get()) * sizeof(l_uint32);
    std::vector<uint8_t> levels(size_t(WidthOf(paper)) * CellSide);
    std::vector<uint8_t> gains(levels.size());
    for (int y = 0; y < HeightOf(gray); ++y) {
        const CShades papers(paper, y / CellSide), inks(ink, y / CellSide);
        for (int cell = 0; y % CellSide == 0 && cell < WidthOf(paper); ++cell) {
            const int level = papers[cell];
            const int range = std::max(level * inks[cell] / White, 1 << GainShift);
            std::fill_n(&levels[cell * CellSide], CellSide, level);
            std::fill_n(&gains[cell * CellSide], CellSide, (White << GainShift) / range);
        }
        const uint8_t* const from = RowOf(gray, y).data();
        uint8_t* const to = RowOf(even, y).data();
        const uint8_t *const level = levels.data(), *const gain = gains.data();
        for (size_t x = 0; x < width; ++x) {
            const uint8_t depth = std::max(level[x], from[x]) - from[x];
            to[x] = uint8_t(White - std::min<uint16_t>(uint16_t(depth * gain[x]) >> GainShift, White));
        }
    }
    return even;
}

// How dark the grain of the paper and the noise of the scanner get in a picture that is evened out. White is the upper
// quartile of the paper, so the median of the page lies two thirds of a standard deviation below it.
int MeasureNoise(const CPix& even)
{
    constexpr int ReachInMedians = 7;
    constexpr int Sampling = 7;
    return ReachInMedians * (White - FindShade(even, nullptr, 0.5, Sampling));
}

// How dark it gets between the letters and the lines, where the print of the other side may show through.
int MeasureShowThrough(const CPix& even)
{
    constexpr int PlainInk = 100;
    constexpr float Reduction = 0.25;
    constexpr double CoreRank = 0.03;
    // It comes out darker where there is no print nearby.
    constexpr double Margin = 2.1;
    const CPix ink = Own(pixReduceRankBinaryCascade(Binarize(even, PlainInk).get(), 1, 1, 0, 0));
    const CPix between = Own(pixDilateBrick(nullptr, ink.get(), 15, 15));
    pixSubtract(between.get(), between.get(), Own(pixDilateBrick(nullptr, ink.get(), 3, 3)).get());
    const CPix sample = Own(pixScaleBySampling(even.get(), Reduction, Reduction));
    const int darkness = CountInk(between) > 0 ? White - FindShade(sample, between, CoreRank) : 0;
    const int reach = int(Margin * darkness);
    return reach > White - FaintestStroke ? reach : 0;
}

// Lays a quarter of each neighbour's shade over every pixel, along the rows and down the columns. That takes out half
// of the grain and leaves thin strokes apart. The words of four pixels at the rim stay as they are.
CPix Soften(const CPix& gray)
{
    constexpr int Byte = 8, LastByte = 24;
    constexpr l_uint32 LowestBits = 0x01010101; // of the four shades in a word, which must not run into the next shade
    const auto mean = [](l_uint32 one, l_uint32 other) { return (one & other) + (((one ^ other) & ~LowestBits) >> 1); };
    const CPix soft = Own(pixCopy(nullptr, gray.get()));
    const int width = pixGetWpl(gray.get());
    std::vector<l_uint32> column(width);
    for (int y = 1; y + 1 < HeightOf(gray); ++y) {
        const l_uint32* const row = pixGetData(gray.get()) + size_t(y) * width;
        l_uint32* const to = pixGetData(soft.get()) + size_t(y) * width;
        for (int x = 0; x < width; ++x)
            column[x] = mean(row[x], mean(row[x - width], row[x + width]));
        for (int x = 1; x + 1 < width; ++x) {
            const l_uint32 left = column[x] >> Byte | column[x - 1] << LastByte;
            const l_uint32 right = column[x] << Byte | column[x + 1] >> LastByte;
            to[x] = mean(column[x], mean(left, right));
        }
    }
    return soft;
}

void Bleach(const CPix& even, int darkness)
{
    const auto lightest = uint8_t(White - darkness);
    for (int y = 0; y < HeightOf(even); ++y)
        for (uint8_t& shade : RowOf(even, y))
            shade = shade >= lightest ? White : shade;
}

} // namespace

bool HasShades(const CPix& gray)
{
    std::array<bool, White + 1> isSeen{};
    for (int y = 0; y < HeightOf(gray); ++y) {
        for (const uint8_t shade : RowOf(gray, y))
            isSeen[shade] = true;
        if (std::ranges::count(isSeen, true) > 2)
            return true;
    }
    return false;
}

CPix EvenOut(const CPix& picture, bool hasHairlineStems, bool mayBeSoftened)
{
    constexpr int LittleNoise = 62;
    constexpr int StrongBleaching = 128, WeakBleaching = 92; // softened and faint strokes would go with the grain
    constexpr int DarkPrint = 190;                           // fainter print does not show through
    constexpr int FaintestPrint = 18, FaintestNoisyPrint = 26, StrongNoise = 200;
    const CPix gray = FlattenPanels(IsLightOnDark(picture) ? Own(pixInvert(nullptr, picture.get())) : picture);
    int noise = 0;
    const auto evenOut = [&](const CPix& source, int maxNoise) {
        const CPix paper = MapPaper(source);
        const CPix contrast = MapContrast(source, paper);
        int usualContrast = FindUsualContrast(contrast);
        CPix even = Stretch(source, paper, MapInk(contrast, usualContrast));
        noise = MeasureNoise(even);
        // On a page with hardly a word, that of the other side or of the grain is the usual contrast.
        if (usualContrast < (noise > StrongNoise ? FaintestNoisyPrint : FaintestPrint)) {
            usualContrast = DarkPrint;
            even = Stretch(source, paper, MapInk(contrast, usualContrast));
            noise = MeasureNoise(even);
        }
        const int maxShowThrough = usualContrast < DarkPrint ? WeakBleaching : StrongBleaching;
        const int showThrough = hasHairlineStems ? 0 : MeasureShowThrough(even);
        Bleach(even, std::max(std::min(noise, maxNoise), std::min(showThrough, maxShowThrough)));
        return even;
    };
    CPix even = evenOut(gray, StrongBleaching);
    // Softening mends strokes that are as grainy as the paper, but closes small letters.
    if (mayBeSoftened && noise > LittleNoise) {
        const int grain = noise;
        CPix soft = evenOut(Soften(gray), WeakBleaching);
        // The grain of rough paper may be coarser than the pixels, and takes more of it. Small print loses its contrast
        // instead, which makes the noise stronger.
        if (noise > StrongBleaching && noise < grain)
            if (CPix softer = evenOut(Soften(Soften(Soften(gray))), WeakBleaching); IsMoreLegible(softer, soft))
                soft = std::move(softer);
        if (IsMoreLegible(soft, even))
            return soft;
    }
    return even;
}

CPix Sharpen(const CPix& gray)
{
    return Own(pixUnsharpMaskingGray(gray.get(), 2, 1));
}

int FindFaintStroke(const CPix& even)
{
    constexpr double FaintCoreRank = 0.85;
    constexpr int RowStep = 5;
    CHistogram cores{};
    for (int y = 1; y + 1 < HeightOf(even); y += RowStep) {
        const CShades above(even, y - 1), row(even, y), below(even, y + 1);
        for (int x = 1, width = WidthOf(even); x + 1 < width; ++x) {
            if (x % GroupSize == 0 && row.IsGroupWhite(x)) {
                x += GroupSize - 1;
                continue;
            }
            const int shade = row[x];
            if (shade > FaintestStroke)
                continue;
            // Along the rim of a stroke the shade changes little; across its core it is least.
            const int left = row[x - 1], right = row[x + 1], up = above[x], down = below[x];
            const bool isUpright = std::max(left, right) > std::max(up, down);
            cores[shade] += shade <= (isUpright ? std::min(left, right) : std::min(up, down));
        }
    }
    return Percentile(cores, FaintCoreRank);
}

} // namespace Kestrel

// The image operations on a 300 dpi A4 page full of text (argument 1) and on four such pages as one image (argument 4).
#include "Graphemes/Languages/ActiveParams.h"
#include "Images/Areas/ConnectedAreas.h"
#include "Images/Areas/LineAreaClassifier.h"
#include "Images/Bases/Group4.h"
#include "Images/Cell/RecognizerImage.h"
#include "Images/Contours/ContourImage.h"
#include "Rendering/RenderedText.h"
#include "Support/Images/Picture.h"

#include <benchmark/benchmark.h>

namespace Kestrel {
namespace {

// 210 by 297 mm at 300 dots to the inch, in pixels.
constexpr CRect A4(0, 0, 2480, 3508);

CRLEImage RenderPage()
{
    std::u32string text;
    for (int line = 0; line < 55; ++line)
        text += U"It is a truth universally acknowledged, that a single man in possession of a good fortune, must be "
                U"in want of a wife.\n";
    const CRLEImage print =
        RenderText(CTypeface("LiberationSerif-Regular.ttf"), text, { .pointSize = 10 }, TypicalScan(1)).image;
    // The padding is more than a page needs, and the crop then brings the image to exactly A4,
    // however large the text came out.
    return print.Pad(200, 100, A4.right, A4.bottom).Crop(A4);
}

CRLEImage Pages(const benchmark::State& state)
{
    // Rendered once and shared by all benchmarks of pages, which thus work on the same print.
    static const CRLEImage page = RenderPage();
    if (state.range(0) == 1)
        return page;
    // Two copies, padded on opposite sides, make a pair of 4960 by 3508 pixels. The same step
    // downwards makes four pages of 4960 by 7016. Any argument but 1 ends up here.
    const CRLEImage pair = UniteRLEImages(page.Pad(0, 0, A4.right, 0), page.Pad(A4.right, 0, 0, 0));
    return UniteRLEImages(pair.Pad(0, 0, 0, A4.bottom), pair.Pad(0, A4.bottom, 0, 0));
}

// Cuts out the box of each connected area as an image of its own. An area is not always a letter:
// the dot of an i counts separately, and ink of a neighbour that reaches into the box comes along.
std::vector<CRLEImage> Letters(const benchmark::State& state)
{
    const CRLEImage page = Pages(state);
    const std::vector<const CRLERun*> rows = page.RowStarts();
    std::vector<CRLEImage> letters;
    for (const CConnectedArea& area : ExtractConnectedAreas(page).areas) {
        const CRect& box = area.rect;
        // Room for the fullest rows that this width allows, as the runs are written straight into
        // the image.
        CRLEImage& letter = letters.emplace_back(box.Width(), box.Height(), box.Height() * MaxRLERowCells(box.Width()));
        // Copying starts at the row of the box's top, and the shift by -box.left moves the letter
        // to the left edge of its own image.
        CropRLERows(rows[box.top], box.left, box.right, letter.MutableRuns(), -box.left, box.Height());
    }
    return letters;
}

void ConnectedAreas(benchmark::State& state)
{
    const CRLEImage page = Pages(state);
    for (auto _ : state)
        benchmark::DoNotOptimize(ExtractConnectedAreas(page));
}

void Group4Decoding(benchmark::State& state)
{
    const CRLEImage page = Pages(state);
    // Encoded ahead of the loop, so that decoding alone is timed.
    const std::vector<std::uint8_t> stream = EncodeGroup4(page);
    for (auto _ : state)
        benchmark::DoNotOptimize(DecodeGroup4(stream, page.Width(), page.Height()));
}

void ContoursOfAllLetters(benchmark::State& state)
{
    const std::vector<CRLEImage> letters = Letters(state);
    for (auto _ : state)
        for (const CRLEImage& letter : letters)
            benchmark::DoNotOptimize(Vsk::MakeObject<CContourImage>(letter, 0, 0));
    // One iteration goes through all letters, so the time shown is for the whole set; divide it by
    // this count for the cost of one.
    state.counters["letters"] = static_cast<double>(letters.size());
}

void NormalizedFormsOfAllLetters(benchmark::State& state)
{
    const std::vector<CRLEImage> letters = Letters(state);
    for (auto _ : state) {
        for (const CRLEImage& letter : letters) {
            // The cell is built anew for every letter in each iteration, so its construction is
            // part of the time.
            const CRecognizerImage cell(CreateMetricImageAtOrigin(letter, letter.Height(), 20));
            benchmark::DoNotOptimize(&cell.GetGraphemeImage());
            benchmark::DoNotOptimize(&cell.GetStretchedImage({}));
        }
    }
}

// A picture taken for a line has a hundred times the areas of any text.
void AreasOfAHalftone(benchmark::State& state)
{
    constexpr int Side = 1500;
    // One black pixel in every three by three, with white all round it: 500 by 500 dots, or
    // 250,000 areas that touch nowhere.
    const CRLEImage halftone = PictureWhere(Side, Side, [](int x, int y) { return x % 3 == 0 && y % 3 == 0; });
    CLineImageInfo line;
    line.meanLine = 3 * Side / 5;
    line.baseLine = line.bottom = Side;
    // The object is dropped at once, as the work to be timed is done by its constructor.
    for (auto _ : state)
        CLineAreaClassifier(line, halftone, 200, {});
}
BENCHMARK(AreasOfAHalftone)->Unit(benchmark::kMillisecond);

// The arguments are the numbers of pages that Pages reads from the state.
void OneAndFourPages(benchmark::internal::Benchmark* benchmark)
{
    benchmark->Arg(1)->Arg(4)->Unit(benchmark::kMillisecond);
}

BENCHMARK(ConnectedAreas)->Apply(OneAndFourPages);
BENCHMARK(Group4Decoding)->Apply(OneAndFourPages);
BENCHMARK(ContoursOfAllLetters)->Apply(OneAndFourPages);
BENCHMARK(NormalizedFormsOfAllLetters)->Apply(OneAndFourPages);

} // namespace
} // namespace Kestrel

// A picture that the host took for one line of text. The time should grow in proportion to its area.
#include "Support/Images/Picture.h"
#include "Support/Session/RenderedPage.h"

#include <benchmark/benchmark.h>

#include <cmath>
#include <random>

namespace Kestrel {
namespace {

// From 0 for black to 255 for white; `noise` is a random byte.
using Brightness = int (*)(int x, int y, int noise);

// Makes 12 of the 256 byte values black, which is about one pixel in 21.
int Specks(int, int, int noise)
{
    return noise < 12 ? 0 : 255;
}

// Hundreds of separate tints.
int Patches(int x, int y, int)
{
    // Squares of 72 pixels repeat every 216, each filled with dots of 2 by 2 at a step of 6. A
    // side of 1500 holds 49 of them and a side of 6000 holds 784.
    return x % 216 < 72 && y % 216 < 72 && x % 6 < 2 && y % 6 < 2 ? 0 : 255;
}

int Noise(int, int, int noise)
{
    return noise;
}

int Halftone(int x, int y, int)
{
    const double shade = std::sin(x / 90.0) * std::cos(y / 70.0);
    return std::sin(x * 0.9) * std::sin(y * 0.9) > shade ? 0 : 255;
}

void ReadPictureAsLine(benchmark::State& state, Brightness brightness)
{
    const int side = static_cast<int>(state.range(0));
    // The default seed gives the same picture in every run.
    std::mt19937 random;
    std::vector<std::uint8_t> gray;
    // The bytes are appended in the order of the calls, so they match the image only if
    // PictureWhere visits each pixel once, row by row.
    const CRLEImage image = PictureWhere(side, side, [&](int x, int y) {
        return gray.emplace_back(brightness(x, y, static_cast<int>(random() % 256))) < 128;
    });
    // The one line covers the whole picture: for a side of 1500 its base line is at 1125 and its
    // x-height is 750.
    CRenderedPage page(
        { image, { { .box = image.Rect(), .baseLine = 3 * side / 4, .xHeight = side / 2, .letters = {} } } });
    if (state.range(1))
        page.image.SetGray({ gray.data(), static_cast<std::size_t>(side) });

    const auto session = OpenSession();
    const int paramsId = session->RegisterParams(ParamsFor("English"));
    session->PreloadPatterns();
    for (auto _ : state)
        page.Recognize(*session, paramsId);
    state.counters["characters"] = static_cast<double>(page.block.text.Text().size());
}

void Sizes(benchmark::internal::Benchmark* cases)
{
    // Each side is twice the one before, so a time in proportion to the area grows fourfold from
    // step to step.
    cases->ArgNames({ "side", "gray" })->ArgsProduct({ { 1500, 3000, 6000 }, { false, true } });
    cases->Unit(benchmark::kMillisecond);
}

BENCHMARK_CAPTURE(ReadPictureAsLine, Specks, Specks)->Apply(Sizes);
BENCHMARK_CAPTURE(ReadPictureAsLine, Patches, Patches)->Apply(Sizes);
BENCHMARK_CAPTURE(ReadPictureAsLine, Noise, Noise)->Apply(Sizes);
BENCHMARK_CAPTURE(ReadPictureAsLine, Halftone, Halftone)->Apply(Sizes);

} // namespace
} // namespace Kestrel

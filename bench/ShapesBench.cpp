// The tools of the structural patterns, on a letter d of 50 rows whose contours are traced.
#include "Images/Cell/CellProbes.h"
#include "Images/Contours/PartProfile.h"
#include "Images/Strokes/ImageArc.h"
#include "Images/Strokes/StickExtractor.h"
#include "Support/Images/Shapes.h"

#include <benchmark/benchmark.h>

namespace Kestrel {
namespace {

// The letter and its bowl are built once, before the loop. Every tool receives both and leaves
// unnamed the one it does not use.
template <class Tool>
void Shapes(benchmark::State& state, Tool tool)
{
    const CRecognizerImage letter = CellOfShapes(CDrawnRing{ 28, 42, 9, 14 }, CDrawnBar{ 40, 31, 90, 50, 5 });
    // The ends of the bowl are the contour pixels met by two rays at the same x of 30, sent in
    // opposite directions.
    const CSingleContourPart bowl(FindRayEntryContourPixel(letter, { { 30, 63 }, -90 }),
                                  FindRayEntryContourPixel(letter, { { 30, 0 }, 90 }));
    for (auto _ : state)
        benchmark::DoNotOptimize(tool(letter, bowl));
}

// The values are captured by copy, because the returned lambda is called after StickOf has ended.
auto StickOf(int direction, int searchRange)
{
    return [=](const auto& letter, const auto&) {
        return ExtractStick(letter, { .startPoint = { 40, 20 }, .direction = direction, .searchRange = searchRange });
    };
}

constexpr auto Ray = [](const auto& letter, const auto&) { return FindRayEntryContourPixel(letter, { { 9, 9 }, 60 }); };
// Works on the whole contour that the bowl belongs to, as Notch does, and not on the bowl alone.
constexpr auto Hull = [](const auto&, const auto& bowl) {
    return GetHullDeviation(CConnectedContour(*bowl.GetContour()));
};
constexpr auto Notch = [](const auto&, const auto& bowl) {
    return GetDeepestNotchDepth(CSingleContourPart(*bowl.GetContour()), 90, Turn::CounterClockwise);
};
constexpr auto Arc = [](const auto& letter, const auto& bowl) { return CImageArc(letter, bowl); };

BENCHMARK_CAPTURE(Shapes, Ray, Ray);
BENCHMARK_CAPTURE(Shapes, Hull, Hull);
BENCHMARK_CAPTURE(Shapes, Notch, Notch);
BENCHMARK_CAPTURE(Shapes, UprightStick, StickOf(90, 0));
BENCHMARK_CAPTURE(Shapes, ObliqueStick, StickOf(88, 0));
// Starts from the same point as the two cases above, but with a search range of 20 where they have
// 0.
BENCHMARK_CAPTURE(Shapes, SearchedStick, StickOf(80, 20));
BENCHMARK_CAPTURE(Shapes, Arc, Arc);

} // namespace
} // namespace Kestrel

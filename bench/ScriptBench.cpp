/*
 * Times calls of compiled script procedures on rendered letters, and the loading of an assembly
 * from its stored bytes. The call benchmarks share TimeCalls and differ in folder, native code and
 * text. Their argument attaches the native code for 1 and leaves it out for 0, so the two rows of
 * a benchmark can be compared directly.
 */
#include "Platform/Vsk/Archive.h"
#include "Rendering/RenderedText.h"
#include "Script/Objects/CalligraphAnalyzerContext.h"
#include "Script/Objects/DiffFeaturesVector.h"
#include "Script/Runtime/CallProcedure.h"
#include "Scripts/Compiler.h"
#include "Session/PrecompiledScripts.h"

#include <benchmark/benchmark.h>

#include <deque>

namespace Kestrel::Qel {

// It must stand outside the unnamed namespace: declared inside, it would have internal linkage and
// could not refer to a definition in another source file.
const CAssemblyNativeCode& GetPrecompiledBenchScripts();

namespace {

// Letters of 11 points at 300 dpi. Each keeps its contours from the first call on.
std::deque<CCalligraphAnalyzerContext> MakeContexts(std::u32string_view text)
{
    const CRenderedText page =
        RenderText(CTypeface("PTF55F.ttf"), std::u32string(text), { .pointSize = 11 }, TypicalScan(1));
    // Only the first line is used, so the text must be a single line that is not empty.
    const CRenderedLine& line = page.lines.front();
    std::deque<CCalligraphAnalyzerContext> contexts;
    for (const CRenderedLetter& letter : line.letters) {
        const CMetricImage cell(page.image.Crop(letter.box), letter.box, line.baseLine - letter.box.top, line.xHeight);
        contexts.emplace_back(CRecognizerImage(cell), u"Normal");
    }
    return contexts;
}

// Calls every difference procedure of the folder on every letter, without classifiers; the counter is the time of one.
void TimeCalls(benchmark::State& state, const char* folder, const CAssemblyNativeCode& native, std::u32string_view text)
{
    const auto assembly = CompileScripts(ReadScripts(folder));
    assembly->SetNativeCode(state.range(0) != 0 ? &native : nullptr);
    std::deque<CCalligraphAnalyzerContext> contexts = MakeContexts(text);
    // One default variant stands for both rivals of every pair, since only the time of the call
    // matters here.
    CRecVariant variant;
    double calls = 0;
    for (auto _ : state) {
        for (const CModule& module : assembly->GetModules()) {
            // Only the first procedure of a module is looked at. The check must come before
            // CallProcedure, which is given the same signature.
            if (!module.GetProcedure(0).HasSignature<Verdict, CalligraphContext, FeatureVector, ResultFeatureVector>())
                continue;
            for (CCalligraphAnalyzerContext& context : contexts) {
                // Made anew for each call, so nothing calculated for one procedure is left in the
                // pair for the next; its construction is part of the time.
                CDiffFeaturesVector pair(variant, variant, context);
                CallProcedure<Verdict(CalligraphContext, FeatureVector, ResultFeatureVector)>(module, 0, context, pair,
                                                                                              pair);
                ++calls;
            }
        }
    }
    // A rate is calls per second, and the inversion makes it seconds per call: 8000 calls in 2 ms
    // show as 250 ns.
    state.counters["call"] = { calls, benchmark::Counter::kIsRate | benchmark::Counter::kInvert };
}

void TenFeatureProcedure(benchmark::State& state)
{
    TimeCalls(state, KESTREL_SOURCE_DIR "/bench", GetPrecompiledBenchScripts(), U"cece");
}
BENCHMARK(TenFeatureProcedure)->ArgName("native")->Arg(0)->Arg(1)->Unit(benchmark::kMicrosecond);

void AllDifferenceProcedures(benchmark::State& state)
{
    TimeCalls(state, KESTREL_SOURCE_DIR "/data/scripts", GetPrecompiledScripts(), U"ceGl1Shnm");
}
BENCHMARK(AllDifferenceProcedures)->ArgName("native")->Arg(0)->Arg(1)->Unit(benchmark::kMicrosecond);

// What every process pays once: reading and verifying.
void LoadingTheScripts(benchmark::State& state)
{
    Vsk::CArchive stored;
    // Compiling and saving happen once, outside the loop. The saved bytes stay in memory, so no
    // file is read while loading is timed.
    CompileScripts(ReadScripts(KESTREL_SOURCE_DIR "/data/scripts"))->Save(stored);
    for (auto _ : state) {
        Vsk::CArchive archive(stored.Bytes(), "scripts");
        benchmark::DoNotOptimize(CAssembly::Load(archive, GetGeneralFunctionSet()));
    }
}
BENCHMARK(LoadingTheScripts)->Unit(benchmark::kMicrosecond);

} // namespace

} // namespace Kestrel::Qel

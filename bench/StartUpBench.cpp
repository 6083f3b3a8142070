// What every run pays before it reads a letter. Tables are built once in a process, so each iteration starts a new one.
#include "Support/Session/RenderedPage.h"
#include "Support/TemporaryFolder.h"

#include <benchmark/benchmark.h>
#include <ctime>
#include <filesystem>
#include <fstream>
#include <leptonica/allheaders.h>

namespace Kestrel {
namespace {

constexpr const char* TimeFileVariable = "KESTREL_BENCH_TIME_FILE";

void Run(benchmark::State& state, const std::string& command)
{
    if (std::system(("exec " + command + " >/dev/null 2>&1").c_str()) != 0)
        state.SkipWithError(command.c_str());
}

// The other half of ColdSession, which starts this program again with the variable set.
void TimeFirstSession(const char* timeFile)
{
    const std::clock_t start = std::clock();
    const auto session = OpenSession();
    session->RegisterParams(ParamsFor("English"));
    std::ofstream(timeFile) << static_cast<double>(std::clock() - start) / CLOCKS_PER_SEC;
}

// Processor time for the first session of a process and its English parameters: tables, dictionary, word models.
void ColdSession(benchmark::State& state)
{
    if (const char* timeFile = std::getenv(TimeFileVariable)) {
        TimeFirstSession(timeFile);
        std::_Exit(0);
    }
    const CTemporaryFolder folder;
    const std::string self = std::filesystem::read_symlink("/proc/self/exe");
    for (auto _ : state) {
        Run(state, "env " + std::string(TimeFileVariable) + "='" + folder / "time" + "' '" + self
                       + "' --benchmark_filter=ColdSession");
        double seconds = 0;
        std::ifstream(folder / "time") >> seconds;
        state.SetIterationTime(seconds);
    }
}
BENCHMARK(ColdSession)->UseManualTime()->Iterations(20)->Unit(benchmark::kMillisecond);

// From start to exit, for A4 at 300 dpi.
void ProgramOnBlankPage(benchmark::State& state)
{
    const CTemporaryFolder folder;
    PIX* page = pixCreate(2480, 3508, 1);
    pixWrite((folder / "blank.tif").c_str(), page, IFF_TIFF_G4);
    pixDestroy(&page);
    for (auto _ : state)
        Run(state, "'" KESTREL_PROGRAM "' '" + folder / "blank.tif" + "'");
}
BENCHMARK(ProgramOnBlankPage)->UseRealTime()->Unit(benchmark::kMillisecond);

// The same for the paper alone of a scan in colour: decoding the file and making the page plain.
void ProgramOnColorPage(benchmark::State& state)
{
    const CTemporaryFolder folder;
    PIX* page = pixCreate(2480, 3508, 32);
    for (int y = 0; y < 3508; ++y)
        for (int x = 0; x < 2480; ++x)
            pixSetRGBPixel(page, x, y, 250 - y / 100, 240 - x % 7, 220 - x / 50);
    pixWrite((folder / "paper.png").c_str(), page, IFF_PNG);
    pixDestroy(&page);
    for (auto _ : state)
        Run(state, "'" KESTREL_PROGRAM "' '" + folder / "paper.png" + "'");
}
BENCHMARK(ProgramOnColorPage)->UseRealTime()->Unit(benchmark::kMillisecond);

} // namespace
} // namespace Kestrel

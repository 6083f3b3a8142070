#include "Support/Session/RenderedPage.h"

#include <benchmark/benchmark.h>

namespace Kestrel {
namespace {

// The tables that live as long as the process are built only once; ColdSession includes them.
void OpenSessionForEnglish(benchmark::State& state)
{
    for (auto _ : state)
        OpenSession()->RegisterParams(ParamsFor("English"));
}
BENCHMARK(OpenSessionForEnglish)->Unit(benchmark::kMillisecond);

// Lines of about 60 letters; the time should grow in proportion to their number.
void RecognizePage(benchmark::State& state)
{
    const std::u32string_view lines[] = {
        U"Alice was beginning to get very tired of sitting by her sister on the bank,\n",
        U"and of having nothing to do: once or twice she had peeped into the book\n",
        U"her sister was reading, but it had no pictures or conversations in it.\n",
    };
    std::u32string text;
    for (int line = 0; line < state.range(0); ++line)
        text += lines[line % std::size(lines)];
    text.pop_back();
    CRenderedPage page(RenderText(CTypeface("PTF55F.ttf"), text, { .pointSize = 11 }, TypicalScan(1)));

    const auto session = OpenSession();
    const int paramsId = session->RegisterParams(ParamsFor("English"));
    session->PreloadPatterns();
    for (auto _ : state)
        page.Recognize(*session, paramsId);
}
BENCHMARK(RecognizePage)->Arg(10)->Arg(40)->Arg(160)->Unit(benchmark::kMillisecond);

} // namespace
} // namespace Kestrel

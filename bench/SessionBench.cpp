/*
 * Times the opening of a session and the recognition of whole rendered pages, English and
 * Japanese, at three sizes each. A page benchmark renders its text, opens one session, registers
 * the parameters and loads the patterns before the loop. The loop then recognizes the same page
 * again and again, with the id that this session returned.
 */
#include "Support/Session/RenderedPage.h"

#include <benchmark/benchmark.h>

namespace Kestrel {
namespace {

// The tables that live as long as the process are built only once; ColdSession includes them.
void OpenSessionForEnglish(benchmark::State& state)
{
    // The session is a temporary, so its destruction is timed as well.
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
    // Drops the last line break, so that the text does not end in an empty line. The argument must
    // be at least 1, because an empty string has nothing to remove.
    text.pop_back();
    CRenderedPage page(RenderText(CTypeface("PTF55F.ttf"), text, { .pointSize = 11 }, TypicalScan(1)));

    const auto session = OpenSession();
    const int paramsId = session->RegisterParams(ParamsFor("English"));
    // Without this the first iteration could pay for loading the patterns.
    session->PreloadPatterns();
    for (auto _ : state)
        page.Recognize(*session, paramsId);
}
BENCHMARK(RecognizePage)->Arg(10)->Arg(40)->Arg(160)->Unit(benchmark::kMillisecond);

// Lines of 30 characters.
void RecognizeJapanesePage(benchmark::State& state)
{
    std::u32string text;
    for (int line = 0; line < state.range(0); ++line)
        text += line % 2 == 0 ? U"ある日の暮方の事である。一人の下人が、羅生門の下で雨やみを待\n"
                              : U"っていた。広い門の下には、この男のほかに誰もいない。ただ所々\n";
    text.pop_back();
    CRenderedPage page(
        RenderText(CTypeface("wqy-microhei.ttc"), text, { .pointSize = 11, .lineSpacing = 3.2F }, TypicalScan(1)));
    // Takes the top and bottom of each rendered line's box as its mean line and base line: a box
    // from 100 to 146 gives exactly these two. Lines are matched by index, so the truth must have
    // at least as many as the block.
    for (size_t line = 0; line < page.block.lines.size(); ++line) {
        page.block.lines[line].meanLine = page.truth.lines[line].box.top;
        page.block.lines[line].baseLine = page.truth.lines[line].box.bottom;
    }

    const auto session = OpenSession();
    const int paramsId = session->RegisterParams(ParamsFor("Japanese"));
    session->PreloadPatterns();
    for (auto _ : state)
        page.Recognize(*session, paramsId);
}
BENCHMARK(RecognizeJapanesePage)->Arg(8)->Arg(32)->Arg(128)->Unit(benchmark::kMillisecond);

} // namespace
} // namespace Kestrel

#include "Context/Trigramms/TrigrammChecker.h"
#include "Graphemes/CharacterTools.h"
#include "Graphemes/Cjk/CjkSets.h"
#include "Graphemes/NamedGridSets.h"
#include "Platform/Morphology/Engine.h"
#include "Platform/Morphology/WordSearch.h"

#include <benchmark/benchmark.h>
#include <cstdlib>
#include <filesystem>

namespace Kestrel {
namespace {

// Means something only as the first thing that a process does, which the next benchmark sees to.
void FirstUseOfTables(benchmark::State& state)
{
    for (auto _ : state) {
        benchmark::DoNotOptimize(&GetGlobalTranslationTable());
        benchmark::DoNotOptimize(&Languages::GetAlphabet("English"_language));
        benchmark::DoNotOptimize(&UprightSplitClass1());
        benchmark::DoNotOptimize(&CjkGraphemes());
        benchmark::DoNotOptimize(&LettersAndDigits());
        benchmark::DoNotOptimize(&VowelLetters());
    }
}
BENCHMARK(FirstUseOfTables)->Iterations(1)->Unit(benchmark::kMillisecond);

// From exec to exit: the shell, the shared libraries and the tables.
void ProcessThatBuildsTables(benchmark::State& state)
{
    const std::string command = '"' + std::filesystem::read_symlink("/proc/self/exe").string()
                                + "\" --benchmark_filter=FirstUseOfTables >/dev/null 2>&1";
    for (auto _ : state) {
        if (std::system(command.c_str()) != 0)
            state.SkipWithError("the process failed");
    }
}
BENCHMARK(ProcessThatBuildsTables)->UseRealTime()->Unit(benchmark::kMillisecond);

void OpenLanguage(benchmark::State& state, const char* name)
{
    const LanguageId language = GetLanguageByName(name);
    for (auto _ : state) {
        const auto dictionary = Morphology::OpenStandardDictionary(language);
        const CTrigrammChecker trigrams(std::filesystem::path(dictionary->Path()).replace_extension(".amt"), language);
    }
}
BENCHMARK_CAPTURE(OpenLanguage, English, "English")->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(OpenLanguage, Russian, "Russian")->Unit(benchmark::kMillisecond);

// Every other word is spoilt in its last letter.
void CheckMillionWords(benchmark::State& state, const char* name)
{
    const auto dictionary = Morphology::OpenStandardDictionary(GetLanguageByName(name));
    std::vector<std::u16string> words;
    dictionary->ForEachWord(
        [&](std::u16string_view word, int) { words.emplace_back(word).back() += words.size() % 2; });
    const Morphology::CDictionary* const dictionaries[] = { dictionary.get() };
    std::vector<std::u16string_view> letters;
    for (auto _ : state) {
        for (size_t count = 0; count < 1'000'000; ++count) {
            const std::u16string_view word = words[count * 7919 % words.size()];
            letters.clear();
            for (size_t i = 0; i < word.size(); ++i)
                letters.push_back(word.substr(i, 1));
            benchmark::DoNotOptimize(Morphology::FindWords({ .dictionaries = dictionaries }, letters));
        }
    }
}
BENCHMARK_CAPTURE(CheckMillionWords, English, "English")->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(CheckMillionWords, Russian, "Russian")->Unit(benchmark::kMillisecond);

} // namespace
} // namespace Kestrel

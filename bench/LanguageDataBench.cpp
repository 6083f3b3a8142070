/*
 * Times two costs of a language's data: opening its dictionary together with the trigram checker
 * stored beside it, and looking up a million words in a dictionary that is already open. Both take
 * the language by name.
 */
#include "Context/Trigramms/TrigrammChecker.h"
#include "Platform/Morphology/Engine.h"
#include "Platform/Morphology/WordSearch.h"

#include <benchmark/benchmark.h>
#include <filesystem>

namespace Kestrel {
namespace {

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
    // The right side of += is evaluated first, so the first word sees size 0 and stays as it is,
    // while the second sees size 1 and its last letter moves up by one: "cat" becomes "cau".
    dictionary->ForEachWord(
        [&](std::u16string_view word, int) { words.emplace_back(word).back() += words.size() % 2; });
    const Morphology::CDictionary* const dictionaries[] = { dictionary.get() };
    std::vector<std::u16string_view> letters;
    for (auto _ : state) {
        for (size_t count = 0; count < 1'000'000; ++count) {
            // The stride scatters the lookups over the list: with 100000 words, counts 0, 1 and 13
            // take words 0, 7919 and 2947.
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

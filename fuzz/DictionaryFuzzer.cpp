// The input is tried as a compiled dictionary, and as a user's list whose words are then looked up.
#include "Platform/Morphology/WordSearch.h"

#include <cstdlib>

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size)
{
    using namespace Morphology;
    // Each attempt has its own try, so that input refused as a compiled dictionary is still tried
    // as a list.
    try {
        CDictionary({ data, data + size }, "input");
    } catch (const Vsk::CCheckException&) {
    }
    try {
        const std::string_view list(reinterpret_cast<const char*>(data), size);
        const CDictionary dictionary(CompileDictionary(list, Languages::GetId("German"), "input"), "input");
        const CDictionary* const dictionaries[] = { &dictionary };
        dictionary.ForEachWord([&](std::u16string_view word, int) {
            // Each position offers a single letter, as "a" and "b" for "ab", so the word itself is
            // the only answer allowed. Finding no answer is accepted; a different text aborts,
            // which the fuzzer reports as a crash.
            std::vector<std::u16string_view> letters;
            for (size_t i = 0; i < word.size(); ++i)
                letters.push_back(word.substr(i, 1));
            for (const CAnswer& answer :
                 FindWords({ .dictionaries = dictionaries, .allowsNumbersInCompounds = true }, letters))
                if (answer.text != word)
                    std::abort();
        });
    } catch (const Vsk::CCheckException&) {
    }
    return 0;
}

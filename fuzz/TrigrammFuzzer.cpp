// Random bytes would never pass the check value, so the input is a list of changes to a sound trigram file: three
// bytes of offset and the new byte.
#include "Context/Trigramms/TrigrammChecker.h"
#include "Context/Trigramms/TrigrammCompiler.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size)
{
    using namespace Kestrel;
    const LanguageId language = "English"_language;
    static const std::vector<uint8_t> sound = CompileTrigramms(
        Morphology::CDictionary(Morphology::CompileDictionary("quick\nbrown", language, "list"), "list"));

    std::vector<uint8_t> bytes = sound;
    for (size_t i = 0; i + 4 <= size; i += 4)
        bytes[(data[i] | data[i + 1] << 8 | data[i + 2] << 16) % bytes.size()] = data[i + 3];
    try {
        const CTrigrammChecker checker(std::move(bytes), "input", language);
        for (GridId grid = 0; grid < checker.Header().graphemeCount; ++grid)
            checker.CheckGraphemes(std::array{ grid, grid, grid });
        for (const char16_t letter : checker.Alphabet())
            checker.HasTrigram(TrigrammPlace::Last, checker.GetClass(letter), checker.GetClass(letter),
                               checker.GetClass(letter));
    } catch (const Vsk::CCheckException&) {
    }
    return 0;
}

// The build's own tool: compiles a word list into a dictionary, and a dictionary into its trigram file.
#include "Context/Trigramms/TrigrammCompiler.h"

#include <cstdio>

// The first argument picks the job, and the number of arguments must match it exactly; anything
// else prints the usage and returns 2. A job that throws a std::exception prints its message and
// returns 1, so a build can tell a wrong call from failed work.
int main(int argc, char** argv)
{
    const std::vector<std::string> arguments(argv + 1, argv + argc);
    try {
        if (arguments.size() == 4 && arguments[0] == "words") {
            const Vsk::CMappedFile file(arguments[2]);
            // The view owns no bytes, so the mapped file has to stay alive until CompileDictionary
            // has returned. The path goes along as the third argument.
            const std::string_view list(reinterpret_cast<const char*>(file.Bytes().data()), file.Bytes().size());
            Vsk::SaveFile(arguments[3],
                          Morphology::CompileDictionary(list, Kestrel::GetLanguageByName(arguments[1]), file.Path()));
        } else if (arguments.size() == 3 && arguments[0] == "turn") {
            Vsk::SaveFile(arguments[2], Morphology::TurnRound(Morphology::CDictionary(arguments[1])));
        } else if (arguments.size() == 3 && arguments[0] == "trigrams") {
            Vsk::SaveFile(arguments[2], Kestrel::CompileTrigramms(Morphology::CDictionary(arguments[1])));
        } else {
            std::fputs("usage: kestrel-dictionaries words LANGUAGE LIST OUTPUT\n"
                       "       kestrel-dictionaries turn DICTIONARY OUTPUT\n"
                       "       kestrel-dictionaries trigrams DICTIONARY OUTPUT\n",
                       stderr);
            return 2;
        }
    } catch (const std::exception& error) {
        std::fprintf(stderr, "kestrel-dictionaries: %s\n", error.what());
        return 1;
    }
    return 0;
}

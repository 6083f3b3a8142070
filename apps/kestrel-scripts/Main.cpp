// The build's door to the script compiler. It needs none of what kestrel-patterns renders and learns with.
#include "Platform/Vsk/Files.h"
#include "Scripts/Compiler.h"
#include "Scripts/FunctionList.h"

#include <iostream>

int main(int argc, char** argv)
try {
    using namespace Kestrel::Qel;
    const std::vector<std::string> arguments(argv + 1, argv + argc);
    // The command word counts as an argument, so translate takes exactly three more. A call that
    // matches neither form falls through to the usage text and exit code 2, while an exception
    // ends in 1.
    if (arguments.size() == 4 && arguments[0] == "translate") {
        const std::string source = TranslateScripts(ReadScripts(arguments[1]), arguments[2]);
        Vsk::SaveFile(arguments[3], { reinterpret_cast<const uint8_t*>(source.data()), source.size() });
        return 0;
    }
    // The flush makes a failed write show in the stream's state before the exit code is chosen.
    if (arguments.size() == 1 && arguments[0] == "list")
        return std::cout << ListFunctions(GetGeneralFunctionSet()) << std::flush ? 0 : 1;
    std::cerr << "usage: kestrel-scripts translate FOLDER ACCESSOR OUTPUT.cpp | list\n";
    return 2;
} catch (const std::exception& error) {
    std::cerr << error.what() << '\n';
    return 1;
}

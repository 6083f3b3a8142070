// The command line of the program.
#pragma once

#include <Kestrel/RecognizerParams.h>

#include <string>
#include <variant>
#include <vector>

namespace Kestrel {

enum class ExitCode { AllRead = 0, SomeFailed = 1, WrongUsage = 2, Interrupted = 130 };

enum class OutputFormat { Text, Hocr };

struct COptions {
    std::vector<std::string> images;
    CRecognizerParams params;
    OutputFormat format = OutputFormat::Text;
    // A file or a folder; empty for standard output.
    std::string output;
    std::string wordsFile;
};

// Applies the settings that the command line gives. Returns an exit code when there is nothing to read: the usage was
// wrong, or a list or the help was asked for and has been printed.
std::variant<COptions, ExitCode> ParseCommandLine(int argc, const char* const* argv);

} // namespace Kestrel

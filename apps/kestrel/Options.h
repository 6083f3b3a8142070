// The command line of the program.
#pragma once

#include <Kestrel/RecognizerParams.h>

#include <string>
#include <variant>
#include <vector>

namespace Kestrel {

class ITrainingHost;

// kestrel-train reads as kestrel does, and takes the same options.
enum class ProgramKind { Reader, Trainer };

enum class ExitCode { AllRead = 0, SomeFailed = 1, WrongUsage = 2, Interrupted = 130 };

enum class OutputFormat { Text, Hocr };

struct COptions {
    std::vector<std::string> images;
    CRecognizerParams params;
    OutputFormat format = OutputFormat::Text;
    // A file or a folder; empty for standard output.
    std::string output;
    std::string wordsFile;
    // These two are the trainer's: who is asked at doubtful letters, or else the user patterns file to be edited.
    ITrainingHost* trainingHost = nullptr;
    std::string editedFile;
};

// Applies the settings that the command line gives. Returns an exit code when there is nothing to read: the usage was
// wrong, or a list or the help was asked for and has been printed.
std::variant<COptions, ExitCode> ParseCommandLine(int argc, const char* const* argv,
                                                  ProgramKind program = ProgramKind::Reader);

// What --type says of the text. The faces that have only digits and a few signs replace the languages by those.
void SetPrintKind(CRecognizerParams& params, TextStyle style);

} // namespace Kestrel

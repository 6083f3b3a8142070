// Runs the program as a person does, in a folder of its own.
#pragma once

#include "Input/ImageFile.h"
#include "Rendering/RenderedText.h"
#include "Support/Images/Picture.h"
#include "Support/TemporaryFolder.h"

#include <gmock/gmock.h>
#include <sys/wait.h>

namespace Kestrel {

// FieldsAre in the tests matches by position, so the order of code, output and errors has to stay.
struct Outcome {
    int exitCode;
    std::string output;
    std::string errors;
};

// GoogleTest finds this by its name and uses it to show an outcome that did not match.
inline void PrintTo(const Outcome& outcome, std::ostream* stream)
{
    *stream << "exit " << outcome.exitCode << "\n" << outcome.output << outcome.errors;
}

class Program : public testing::Test {
protected:
    Outcome Shell(const std::string& command) const
    {
        // The braces make the redirection catch the output of the whole command line, and the exit
        // code is that of its last command. KESTREL_PROGRAM has to be an absolute path, since the
        // script changes folder first.
        const std::string script = "cd " + folder.Path() + " && kestrel() { '" KESTREL_PROGRAM "' \"$@\"; } && { "
                                   + command + "; } >out 2>err";
        const int status = std::system(script.c_str());
        return { WEXITSTATUS(status), ReadFile(folder / "out"), ReadFile(folder / "err") };
    }

    void Print(const std::string& name, std::u32string_view text) const
    {
        DumpImage(RenderText(CTypeface("PTF55F.ttf"), text, { .margin = 60 }, TypicalScan(1)).image, folder / name);
    }

    CPix Load(const std::string& name) const { return Own(pixRead((folder / name).c_str())); }

    const CTemporaryFolder folder;
};

} // namespace Kestrel

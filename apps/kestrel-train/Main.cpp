#include "Batch.h"
#include "Progress.h"
#include "TrainingWindows.h"

#include <Kestrel/Settings.h>

#include <QApplication>
#include <QTimer>

#include <cstdio>
#include <cstdlib>

namespace Kestrel {
namespace {

// Where Qt finds no screen it writes a dozen lines and aborts.
void ExitWithoutDisplay(QtMsgType type, const QMessageLogContext&, const QString&)
{
    if (type == QtFatalMsg) {
        std::fputs("kestrel-train: there is no display to show the windows on\n", stderr);
        std::_Exit(static_cast<int>(ExitCode::SomeFailed));
    }
}

ExitCode Run(COptions options, char* programName)
{
    int argumentCount = 1;
    const QtMessageHandler usualHandler = qInstallMessageHandler(ExitWithoutDisplay);
    const QApplication application(argumentCount, &programName);
    qInstallMessageHandler(usualHandler);

    if (options.editedFile.empty()) {
        // A step waits for the person, who may have pressed Ctrl+C in the terminal instead.
        QTimer watch;
        QObject::connect(&watch, &QTimer::timeout, [] {
            if (CProgress::IsInterrupted())
                QCoreApplication::exit(-1);
        });
        watch.start(100);
        CTrainingWindows windows;
        options.trainingHost = &windows;
        return RunBatch(options);
    }
    try {
        EditUserPatternsFile(options.editedFile);
        return ExitCode::AllRead;
    } catch (const std::exception& error) {
        std::fprintf(stderr, "kestrel-train: %s\n", error.what());
        return ExitCode::SomeFailed;
    }
}

} // namespace
} // namespace Kestrel

int main(int argc, char** argv)
{
    using namespace Kestrel;
    // Large enough to be caught with the mouse on today's screens.
    Vsk::SetSetting("TrainingTrackerHandleSize", "9");
    const auto request = ParseCommandLine(argc, argv, ProgramKind::Trainer);
    const auto* options = std::get_if<COptions>(&request);
    return static_cast<int>(options ? Run(*options, argv[0]) : std::get<ExitCode>(request));
}

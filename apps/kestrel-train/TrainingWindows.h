// The two ways into the windows: teaching while pages are read, and editing a file. Both need a QApplication.
#pragma once

#include <Kestrel/Training.h>

#include <memory>

namespace Kestrel {

class CTeachCacheDialog;

class CTrainingWindows final : public ITrainingHost {
public:
    CTrainingWindows();
    ~CTrainingWindows();

    void Tell(TrainingMessage message) override;
    bool Ask(TrainingQuestion question, const std::string& subject) override;
    void OpenTrainingDialog() override;
    void CloseTrainingDialog() noexcept override;
    TrainingAnswer RunStep(ITeacherInformation& teacher, bool canGoBack) override;

private:
    // It is only hidden between pages, and so keeps the size and the place that it was given.
    std::unique_ptr<CTeachCacheDialog> dialog_;
};

// Runs the editor, and writes the file if it ends with OK and there is a change.
void EditUserPatternsFile(const std::string& path);

} // namespace Kestrel

// The program's side of a running recognition: the status line on a terminal, error lines, and Ctrl-C.
#pragma once

#include <Kestrel/RecognizerSession.h>

namespace Kestrel {

class CProgress final : public IRecognizerCallback {
public:
    // From now on, SIGINT and SIGTERM stop the recognition at the next line; a second one ends the process.
    explicit CProgress(size_t imageCount);
    ~CProgress() { ClearStatus(); }

    void StartImage(const std::string& name);
    void ClearStatus();
    void ReportError(const std::string& message);
    bool HasErrors() const { return hasErrors_; }
    static bool IsInterrupted();

    bool OnProgress(RecognitionStage stage, int percent, int blockIndex, const CRect& line) override;

private:
    size_t imageCount_;
    size_t imageNumber_ = 0;
    std::string imageName_;
    bool showsStatus_;
    bool isStatusVisible_ = false;
    bool hasErrors_ = false;
};

} // namespace Kestrel

// The program's side of a running recognition: the status line on a terminal, errors, tips, and Ctrl-C.
#pragma once

#include "Advice.h"

#include <set>

namespace Kestrel {

class CProgress final : public IRecognizerCallback {
public:
    // From now on, SIGINT and SIGTERM stop the recognition at the next line; a second one ends the process.
    explicit CProgress(size_t imageCount);
    ~CProgress() { ClearStatus(); }

    void StartImage(const std::string& name);
    // For a file that knows how many pages it has.
    void StartPage(int number, int count);
    void ClearStatus();
    void ReportError(const std::string& message);
    void Say(const std::string& message);
    // On the page that has just been read. Nothing is said twice of one image.
    void Advise(const CPageLayout& layout);
    bool HasErrors() const { return hasErrors_; }
    static bool IsInterrupted();

    bool OnProgress(RecognitionStage stage, int percent, int blockIndex, const CRect& line) override;
    void OnTip(Tip tip, const std::string& text, int blockIndex) override;

private:
    size_t imageCount_;
    size_t imageNumber_ = 0;
    std::string imageName_;
    CTips tips_;
    std::set<std::string> adviceGiven_;
    std::string pageName_;
    bool isTerminal_;
    bool isStatusVisible_ = false;
    bool hasErrors_ = false;
};

} // namespace Kestrel

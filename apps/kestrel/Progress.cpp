/*
 * Draws a status line on stderr, prints messages in its place and carries a request to stop from
 * signals to the recognizer. The signal handler only sets a flag, which OnProgress passes on by
 * returning false. Tips collect in OnTip while a page is read, and Advise uses them up afterwards.
 */
#include "Progress.h"

#include <cerrno>
#include <csignal>
#include <cstdio>
#include <unistd.h>

namespace Kestrel {
namespace {

constexpr const char* EraseLine = "\r\033[K";
// What is wider than the window is cut off, as only the last line can be erased.
constexpr const char* StopWrapping = "\033[?7l";
constexpr const char* WrapAgain = "\033[?7h";

volatile std::sig_atomic_t isInterrupted = false;

std::string OnOneLine(std::string text)
{
    // Taken as unsigned, since the bytes of UTF-8 beyond ASCII may be negative as plain char and
    // would be blanked like control characters.
    std::ranges::replace_if(
        text, [](unsigned char character) { return character < ' '; }, ' ');
    return text;
}

} // namespace

CProgress::CProgress(size_t imageCount) : imageCount_(imageCount), isTerminal_(isatty(STDERR_FILENO))
{
    struct sigaction action {};
    action.sa_handler = [](int) { isInterrupted = true; };
    // Each signal gets its default action back once it is caught, so a repeated Ctrl-C works even
    // if the recognition is slow to look at the flag.
    action.sa_flags = SA_RESETHAND;
    sigaction(SIGINT, &action, nullptr);
    sigaction(SIGTERM, &action, nullptr);
    // A file that grows beyond the limit is an error like a full disk.
    std::signal(SIGXFSZ, SIG_IGN);
}

void CProgress::StartImage(const std::string& name)
{
    ++imageNumber_;
    imageName_ = OnOneLine(name);
    pageName_.clear();
    tips_.clear();
    adviceGiven_.clear();
}

void CProgress::StartPage(int number, int count)
{
    tips_.clear();
    pageName_ = count > 1 ? " page " + std::to_string(number) + "/" + std::to_string(count) : "";
}

void CProgress::ClearStatus()
{
    if (std::exchange(isStatusVisible_, false))
        std::fputs(EraseLine, stderr);
}

void CProgress::Say(const std::string& message)
{
    ClearStatus();
    std::fprintf(stderr, "%s: %s\n", program_invocation_short_name, OnOneLine(message).c_str());
}

void CProgress::ReportError(const std::string& message)
{
    Say(message);
    hasErrors_ = true;
}

void CProgress::Advise(const CPageLayout& layout)
{
    // Emptying tips_ here keeps the tips of one page from being given again for the next.
    for (const std::string& advice : AdviseOnPage(layout, std::exchange(tips_, {})))
        if (adviceGiven_.insert(advice).second)
            Say(imageName_ + ": " + advice);
}

bool CProgress::IsInterrupted()
{
    return isInterrupted;
}

bool CProgress::OnProgress(RecognitionStage, int percent, int, const CRect&)
{
    // A single image without a page count gets no status line.
    if (isTerminal_ && (imageCount_ > 1 || !pageName_.empty())) {
        std::fprintf(stderr, "%s%s[%zu/%zu]%s %d%% %s%s", EraseLine, StopWrapping, imageNumber_, imageCount_,
                     pageName_.c_str(), percent, imageName_.c_str(), WrapAgain);
        isStatusVisible_ = true;
    }
    return !IsInterrupted();
}

void CProgress::OnTip(Tip tip, const std::string& text, int)
{
    // The first text for a kind of tip stays; later ones are dropped.
    tips_.try_emplace(tip, text);
}

} // namespace Kestrel

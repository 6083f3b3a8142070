// What the libraries that decode pictures say of damage. They go on after it, and tell of it only so.
#pragma once

#include <algorithm>
#include <fcntl.h>
#include <string>
#include <sys/mman.h>
#include <unistd.h>

namespace Kestrel {

// Whether a message says that some of the picture is lost. Many sound files have slips of form too.
inline bool TellsOfLoss(std::string_view message)
{
    constexpr std::string_view Signs[] = { "Premature EOF",       "remature end of",     "bad Huffman code",
                                           "instead of RST",      "Unsupported marker",  "Unsupported JPEG process",
                                           "JPEG file structure", "avoid buffer overrun" };
    return std::ranges::any_of(Signs, [&](std::string_view sign) { return message.find(sign) != message.npos; });
}

// Takes in what is written to standard error while it lives: an error must be one line of ours.
class CPrintedMessages {
public:
    CPrintedMessages() : standardError_(dup(STDERR_FILENO)), log_(memfd_create("messages", MFD_CLOEXEC))
    {
        dup2(log_, STDERR_FILENO);
    }
    CPrintedMessages(const CPrintedMessages&) = delete;
    ~CPrintedMessages()
    {
        dup2(standardError_, STDERR_FILENO);
        close(standardError_);
        close(log_);
    }

    std::string Text() const
    {
        std::string text(size_t(std::max<off_t>(lseek(log_, 0, SEEK_END), 0)), '\0');
        text.resize(size_t(std::max<ssize_t>(pread(log_, text.data(), text.size(), 0), 0)));
        return text;
    }

private:
    int standardError_;
    int log_;
};

} // namespace Kestrel

// What the decoders print: an error must be one line of ours, but they go on after damage, and tell of it only so.
#pragma once

#include <algorithm>
#include <fcntl.h>
#include <string>
#include <sys/mman.h>
#include <unistd.h>

namespace Kestrel {

// Takes in what is written to standard error while it lives.
class CPrintedComplaints {
public:
    CPrintedComplaints() : standardError_(dup(STDERR_FILENO)), log_(memfd_create("complaints", MFD_CLOEXEC))
    {
        dup2(log_, STDERR_FILENO);
    }
    CPrintedComplaints(const CPrintedComplaints&) = delete;
    ~CPrintedComplaints()
    {
        dup2(standardError_, STDERR_FILENO);
        close(standardError_);
        close(log_);
    }

    // Whether some of the picture could not be decoded. Many sound files have slips of form too.
    bool TellOfLoss() const
    {
        constexpr std::string_view Signs[] = { "Bad code word",   "Premature EOF",        "bad Huffman code",
                                               "remature end of", "avoid buffer overrun", "instead of RST" };
        std::string text(size_t(std::max<off_t>(lseek(log_, 0, SEEK_END), 0)), '\0');
        text.resize(size_t(std::max<ssize_t>(pread(log_, text.data(), text.size(), 0), 0)));
        return std::ranges::any_of(Signs, [&](std::string_view sign) { return text.find(sign) != text.npos; });
    }

private:
    int standardError_;
    int log_;
};

} // namespace Kestrel

#include "Output/Ownership.h"

#include <filesystem>
#include <sys/xattr.h>

namespace Kestrel {
namespace {

namespace fs = std::filesystem;

constexpr const char* MarkName = "user.kestrel.written";

// The time of the last change, so that a text that was corrected by hand loses its mark.
std::string MarkOf(const std::string& path)
{
    std::error_code ignored;
    return std::to_string(fs::last_write_time(path, ignored).time_since_epoch().count());
}

} // namespace

void MarkAsOwn(const std::string& path)
{
    const std::string mark = MarkOf(path);
    setxattr(path.c_str(), MarkName, mark.data(), mark.size(), 0);
}

bool IsOthersWork(const std::string& path)
{
    std::error_code ignored;
    if (!fs::is_regular_file(path, ignored) || fs::is_empty(path, ignored))
        return false;
    std::string mark = MarkOf(path);
    std::string found(mark.size(), '\0');
    return getxattr(path.c_str(), MarkName, found.data(), found.size()) != ssize_t(mark.size()) || found != mark;
}

} // namespace Kestrel

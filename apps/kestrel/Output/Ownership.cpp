/*
 * Recognises a written file by an extended attribute that holds its time of change and a hash of
 * its input paths. Setting the attribute leaves the time of change alone, so the mark holds until
 * the content is written again.
 */
#include "Output/Ownership.h"

#include <filesystem>
#include <sys/xattr.h>

namespace Kestrel {
namespace {

namespace fs = std::filesystem;

constexpr const char* MarkName = "user.kestrel.written";

// Tells when the file was last changed, and what it was read from.
std::string MarkOf(const COutputFile& file)
{
    std::error_code ignored;
    std::string inputs;
    for (const std::string& input : file.inputs)
        inputs += fs::absolute(input, ignored).lexically_normal().string() + '\n';
    return std::to_string(fs::last_write_time(file.path, ignored).time_since_epoch().count()) + ' '
           + std::to_string(std::hash<std::string>()(inputs));
}

} // namespace

void MarkAsOwn(const COutputFile& file)
{
    // The time goes into the mark, so this must follow the last write to the file.
    const std::string mark = MarkOf(file);
    setxattr(file.path.c_str(), MarkName, mark.data(), mark.size(), 0);
}

bool WouldBeLost(const COutputFile& file)
{
    std::error_code ignored;
    // Nothing is lost with a missing or empty file, or with a device.
    if (!fs::is_regular_file(file.path, ignored) || fs::is_empty(file.path, ignored))
        return false;
    const std::string mark = MarkOf(file);
    std::string found(mark.size(), '\0');
    return getxattr(file.path.c_str(), MarkName, found.data(), found.size()) != ssize_t(mark.size()) || found != mark;
}

} // namespace Kestrel

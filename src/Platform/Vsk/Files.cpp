/*
 * Reads a file into memory, mapped or copied, and saves a regular file by replacing it in one
 * step. SaveFile writes a new file in the target's folder, forces it to disk and renames it over
 * the target; CheckCanSaveFile tries the creation alone. The reason of a failure travels in errno
 * to CheckCall or ThrowFileError, so nothing that changes errno may come between.
 */
#include "Platform/Vsk/Files.h"

#include <cerrno>
#include <fcntl.h>
#include <filesystem>
#include <sys/mman.h>
#include <sys/stat.h>
#include <system_error>
#include <unistd.h>
#include <utility>

namespace Vsk {
namespace {

[[noreturn]] void ThrowFileError(const std::string& path, int error)
{
    GenerateCheck(ERR_FILE, path + ": " + std::generic_category().message(error));
}

void CheckCall(bool succeeded, const std::string& path)
{
    if (!succeeded)
        ThrowFileError(path, errno);
}

class CDescriptor {
public:
    explicit CDescriptor(int descriptor) : descriptor_(descriptor) {}
    CDescriptor(const CDescriptor&) = delete;
    ~CDescriptor() { Close(); }

    int Get() const { return descriptor_; }
    // The number is forgotten before it is closed, so a second call and the destructor do nothing.
    bool Close() { return descriptor_ < 0 || close(std::exchange(descriptor_, -1)) == 0; }

private:
    int descriptor_;
};

// A link stays, and the file that it leads to is written.
std::string FollowLinks(const std::string& path)
{
    // A file that does not exist yet has no canonical path, so the path is used as given.
    std::error_code error;
    const std::filesystem::path file = std::filesystem::canonical(path, error);
    return error ? path : file.string();
}

// Creates a file that did not exist before, also when many processes save the same target at once. Its name does not
// begin with that of the target, which may be as long as a name can be.
int CreateBeside(const std::string& target, std::string& path)
{
    constexpr mode_t ReadWriteForAll = 0666;
    // A rename works only within one file system, hence the same folder. Without a slash, npos + 1
    // is 0, so the folder is empty and the name relative.
    const std::string folder = target.substr(0, target.rfind('/') + 1);
    for (int attempt = 0;; ++attempt) {
        path = folder + "unfinished-" + std::to_string(getpid()) + '-' + std::to_string(attempt);
        const int descriptor = open(path.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, ReadWriteForAll);
        if (descriptor >= 0)
            return descriptor;
        CheckCall(errno == EEXIST, target);
    }
}

bool ReadAll(int descriptor, std::span<uint8_t> bytes)
{
    while (!bytes.empty()) {
        const ssize_t count = read(descriptor, bytes.data(), bytes.size());
        // The end came before the buffer was full, as when the file shrinks after fstat. read sets
        // no errno then, and an old EINTR left there would make this loop run forever.
        if (count == 0)
            errno = EIO;
        if (count > 0)
            bytes = bytes.subspan(count);
        else if (errno != EINTR)
            return false;
    }
    return true;
}

bool WriteAll(int descriptor, std::span<const uint8_t> bytes)
{
    while (!bytes.empty()) {
        const ssize_t written = write(descriptor, bytes.data(), bytes.size());
        if (written >= 0)
            bytes = bytes.subspan(written);
        else if (errno != EINTR)
            return false;
    }
    return true;
}

} // namespace

CMappedFile::CMappedFile(std::string path, size_t maxCopiedSize) : path_(std::move(path))
{
    const CDescriptor file(open(path_.c_str(), O_RDONLY | O_CLOEXEC));
    struct stat status {};
    CheckCall(file.Get() >= 0 && fstat(file.Get(), &status) == 0, path_);
    if (S_ISDIR(status.st_mode))
        ThrowFileError(path_, EISDIR);
    // mmap refuses a length of zero; data_ stays null and Bytes() is empty.
    if (status.st_size == 0)
        return;

    const auto size = static_cast<size_t>(status.st_size);
    if (size <= maxCopiedSize) {
        uint8_t* const copy = new uint8_t[size];
        // Owned before the read, so that a failed read frees the copy.
        data_ = { copy, Releaser{ size, true } };
        CheckCall(ReadAll(file.Get(), { copy, size }), path_);
        return;
    }
    // Of a small file most pages are needed, and to map them one by one takes longer.
    constexpr size_t MaxSizeMappedAtOnce = 4 << 20;
    const int flags = MAP_PRIVATE | (size <= MaxSizeMappedAtOnce ? MAP_POPULATE : 0);
    // The mapping outlives the descriptor, which is closed on return.
    const void* const data = mmap(nullptr, size, PROT_READ, flags, file.Get(), 0);
    CheckCall(data != MAP_FAILED, path_);
    data_ = { static_cast<const uint8_t*>(data), Releaser{ size, false } };
}

void CMappedFile::Releaser::operator()(const uint8_t* data) const
{
    if (isCopy)
        delete[] data;
    else
        munmap(const_cast<uint8_t*>(data), size);
}

void SaveFile(const std::string& path, std::span<const uint8_t> bytes)
{
    struct stat status {};
    const bool exists = stat(path.c_str(), &status) == 0;
    if (exists && !S_ISREG(status.st_mode)) {
        // A device or a pipe is written to, never replaced.
        CDescriptor device(open(path.c_str(), O_WRONLY | O_CLOEXEC));
        CheckCall(device.Get() >= 0 && WriteAll(device.Get(), bytes) && device.Close(), path);
        return;
    }

    const std::string target = FollowLinks(path);
    std::string temporary;
    CDescriptor file(CreateBeside(target, temporary));
    if (exists) // Some file systems know no permissions, and refuse.
        fchmod(file.Get(), status.st_mode);
    // The data must be on disk before the rename, or a crash could leave the target's name on an
    // incomplete file.
    if (WriteAll(file.Get(), bytes) && fsync(file.Get()) == 0 && file.Close()
        && rename(temporary.c_str(), target.c_str()) == 0)
        return;

    // unlink may change errno, so the first reason is kept.
    const int error = errno;
    unlink(temporary.c_str());
    ThrowFileError(path, error);
}

void CheckCanSaveFile(const std::string& path)
{
    struct stat status {};
    if (stat(path.c_str(), &status) == 0 && !S_ISREG(status.st_mode)) {
        // Without O_NONBLOCK, opening a pipe that has no reader would wait.
        CheckCall(CDescriptor(open(path.c_str(), O_WRONLY | O_NONBLOCK | O_CLOEXEC)).Get() >= 0, path);
        return;
    }
    std::string temporary;
    // Saving needs a folder in which files can be created, so that is tried, and the target is
    // left alone.
    const CDescriptor file(CreateBeside(FollowLinks(path), temporary));
    unlink(temporary.c_str());
}

} // namespace Vsk

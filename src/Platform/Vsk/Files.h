// Whole files in and out. A failure is ERR_FILE, with the path and the system's reason.
#pragma once

#include "Platform/Vsk/Archive.h"

#include <Kestrel/SaveFile.h>

#include <memory>

namespace Vsk {

// A file mapped for reading. Its bytes stay where they are when the object is moved.
class CMappedFile {
public:
    // Up to `maxCopiedSize` it is copied instead, which is faster when all of it is looked at once and then let go.
    explicit CMappedFile(std::string path, size_t maxCopiedSize = 0);

    const std::string& Path() const { return path_; }
    std::span<const uint8_t> Bytes() const { return { data_.get(), data_.get_deleter().size }; }
    CArchive Archive() const& { return { Bytes(), path_ }; }
    CArchive Archive() && = delete;

private:
    struct Releaser {
        size_t size;
        bool isCopy;
        void operator()(const uint8_t* data) const;
    };

    std::string path_;
    std::unique_ptr<const uint8_t, Releaser> data_{ nullptr, Releaser{ 0, false } };
};

} // namespace Vsk

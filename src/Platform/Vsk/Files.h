// Whole files in and out. A failure is ERR_FILE, with the path and the system's reason.
#pragma once

#include "Platform/Vsk/Archive.h"

#include <Kestrel/SaveFile.h>

#include <memory>

namespace Vsk {

// A file mapped for reading. Its bytes stay where they are when the object is moved.
class CMappedFile {
public:
    explicit CMappedFile(std::string path);

    const std::string& Path() const { return path_; }
    std::span<const uint8_t> Bytes() const { return { data_.get(), data_.get_deleter().size }; }
    CArchive Archive() const& { return { Bytes(), path_ }; }
    CArchive Archive() && = delete;

private:
    struct Unmapper {
        size_t size;
        void operator()(const uint8_t* data) const;
    };

    std::string path_;
    std::unique_ptr<const uint8_t, Unmapper> data_{ nullptr, Unmapper{ 0 } };
};

} // namespace Vsk

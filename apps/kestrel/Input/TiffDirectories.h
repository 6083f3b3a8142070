// The directories of a TIFF file, each of which describes a page. A camera's notes in a JPEG file have the same form.
#pragma once

#include <cstdint>
#include <string_view>
#include <vector>

namespace Kestrel {

class CTiffDirectories {
public:
    explicit CTiffDirectories(std::string_view bytes);

    // Where they stand, in order. The last may lie beyond the end of a file that was cut short.
    std::vector<uint64_t> FindAll() const;
    uint64_t First() const { return isLarge_ ? Read(8, 8) : Read(4, 4); }
    // Zero when the directory does not give it.
    uint64_t GetNumber(uint64_t directory, uint64_t tag) const;

private:
    // Zero beyond the end.
    uint64_t Read(uint64_t place, unsigned size) const;
    uint64_t EntryCount(uint64_t directory) const { return Read(directory, isLarge_ ? 8 : 2); }
    uint64_t Entry(uint64_t directory, uint64_t index) const;

    std::string_view bytes_;
    bool isBigEndian_;
    // A file that may have more than 4 GB has wider numbers.
    bool isLarge_;
};

} // namespace Kestrel

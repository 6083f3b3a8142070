// A file of records that is read in place: a record is addressed by its offset, and a guard word in front of it shows
// that an offset is genuine. Compiled trigram tables are stored this way.
#pragma once

#include "Platform/Vsk/Archive.h"

#include <array>

namespace Kestrel {

inline constexpr Vsk::CError ERR_KS_MB_INVALID_FILE{ "ERR_KS_MB_INVALID_FILE",
                                                     "%0: not a storage file, or a damaged one" };
inline constexpr Vsk::CError ERR_KS_MB_INVALID_VERSION{ "ERR_KS_MB_INVALID_VERSION",
                                                        "%0: a storage file of another version" };

inline constexpr Vsk::CError ERR_KS_MB_FILE_ALREADY_EXISTS{ "ERR_KS_MB_FILE_ALREADY_EXISTS", "%0: the file exists" };

// Words in the header of the file that its owner may use as it likes.
using CStorageUserWords = std::array<uint32_t, 16>;

class CMappedBase32 {
public:
    // The bytes must outlive the object; the name is for errors.
    CMappedBase32(std::span<const uint8_t> bytes, std::string name);

    // The offset of the owner's main record.
    uint32_t GetRootOffset() const { return rootOffset_; }
    const CStorageUserWords& UserWords() const { return userWords_; }
    // The file does not store sizes, so the caller says how much it means to read.
    std::span<const uint8_t> GetRecord(uint32_t offset, size_t size) const;
    // All from the record's first byte to the end of the last record.
    std::span<const uint8_t> GetRecordAndRest(uint32_t offset) const;

private:
    friend class CMappedBase32Builder;

    std::span<const uint8_t> used_;
    std::string name_;
    uint32_t dataStart_ = 0;
    uint32_t rootOffset_ = 0;
    CStorageUserWords userWords_{};
};

// Builds the file in memory, so that no other process can ever see half of it.
class CMappedBase32Builder {
public:
    enum class Mode { OpenExisting, CreateNew, OpenOrCreate, CreateAlways };

    uint32_t rootOffset = 0;
    CStorageUserWords userWords{};

    CMappedBase32Builder();
    // Goes on from what the file holds, if the mode opens it. The file changes only when the result is saved to it.
    CMappedBase32Builder(const std::string& path, Mode mode);

    // Both return the offset of the new record.
    uint32_t Allocate(size_t size);
    uint32_t Append(std::span<const uint8_t> record);
    void Fill(uint32_t offset, std::span<const uint8_t> record);

    std::vector<uint8_t> Finish() &&;

private:
    std::vector<uint8_t> bytes_;
    uint32_t dataStart_;
};

} // namespace Kestrel

// A file of records that is read in place: a record is addressed by its offset, and a guard word in front of it shows
// that an offset is genuine. Compiled trigram tables are stored this way.
#pragma once

#include "Platform/Vsk/Archive.h"

namespace Kestrel {

inline constexpr Vsk::CError ERR_KS_MB_INVALID_FILE{ "ERR_KS_MB_INVALID_FILE",
                                                     "%0: not a storage file, or a damaged one" };
inline constexpr Vsk::CError ERR_KS_MB_INVALID_VERSION{ "ERR_KS_MB_INVALID_VERSION",
                                                        "%0: a storage file of another version" };

class CMappedBase32 {
public:
    // The bytes must outlive the object; the name is for errors.
    CMappedBase32(std::span<const uint8_t> bytes, std::string name);

    // The offset of the owner's main record.
    uint32_t GetRootOffset() const { return rootOffset_; }
    // The file does not store sizes, so the caller says how much it means to read.
    std::span<const uint8_t> GetRecord(uint32_t offset, size_t size) const;
    // All from the record's first byte to the end of the last record.
    std::span<const uint8_t> GetRecordAndRest(uint32_t offset) const;

private:
    std::span<const uint8_t> used_;
    std::string name_;
    uint32_t dataStart_ = 0;
    uint32_t rootOffset_ = 0;
};

// Builds the file in memory, so that no other process can ever see half of it.
class CMappedBase32Builder {
public:
    CMappedBase32Builder();

    // Both return the offset of the new record.
    uint32_t Allocate(size_t size);
    uint32_t Append(std::span<const uint8_t> record);
    void Fill(uint32_t offset, std::span<const uint8_t> record);

    std::vector<uint8_t> Finish(uint32_t rootOffset) &&;

private:
    std::vector<uint8_t> bytes_;
};

} // namespace Kestrel

/*
 * Reads and builds a storage of a fixed header followed by records, each behind its guard bytes.
 * The reader checks the header once, then the guard at every offset it is asked for. The builder
 * appends records to a growing buffer, hands out their offsets, and writes the header last, in
 * Finish, when the used size is known; rootOffset and userWords must be set before that.
 */
#include "Context/Trigramms/MappedBase32.h"

#include "Platform/Vsk/Files.h"

#include <algorithm>
#include <filesystem>

namespace Kestrel {
namespace {

constexpr uint32_t Magic = 0x4D424654;
constexpr uint32_t Version = 1;
// Seven words of fixed meaning and the 16 user words: 23 * 4 = 92.
constexpr uint32_t HeaderSize = 92;
constexpr uint8_t Guard[] = { 0x7A, 0xDA };
// The format leaves this much room behind the last record.
constexpr size_t Slack = 65536;

} // namespace

CMappedBase32::CMappedBase32(std::span<const uint8_t> bytes, std::string name) : name_(std::move(name))
{
    Vsk::CArchive header(bytes, name_);
    Vsk::Check(bytes.size() >= HeaderSize && header.Read<uint32_t>() == Magic, ERR_KS_MB_INVALID_FILE, name_);
    const auto version = header.Read<uint32_t>();
    const auto minorVersion = header.Read<int32_t>();
    // Finish writes 0 into this word; its value is not checked here.
    header.Read<uint32_t>();
    dataStart_ = header.Read<uint32_t>();
    const auto usedSize = header.Read<uint32_t>();
    rootOffset_ = header.Read<uint32_t>();
    for (uint32_t& word : userWords_)
        word = header.Read<uint32_t>();
    Vsk::Check(version == Version && minorVersion <= 0 && HeaderSize <= dataStart_ && dataStart_ <= usedSize
                   && usedSize <= bytes.size(),
               ERR_KS_MB_INVALID_VERSION, name_);
    // Leaves out the slack, so an offset into it is refused.
    used_ = bytes.first(usedSize);
}

std::span<const uint8_t> CMappedBase32::GetRecordAndRest(uint32_t offset) const
{
    // The lower bound comes first: it keeps the subtraction from wrapping and the guard out of the
    // header. With data from 92 on, the first record is at 94.
    Vsk::Check(offset >= dataStart_ + sizeof(Guard) && offset < used_.size()
                   && std::ranges::equal(used_.subspan(offset - sizeof(Guard), sizeof(Guard)), Guard),
               ERR_KS_MB_INVALID_FILE, name_);
    return used_.subspan(offset);
}

std::span<const uint8_t> CMappedBase32::GetRecord(uint32_t offset, size_t size) const
{
    const std::span<const uint8_t> rest = GetRecordAndRest(offset);
    // Only the end of the used bytes is checked; a size that is too large may run into the records
    // that follow.
    Vsk::Check(size <= rest.size(), ERR_KS_MB_INVALID_FILE, name_);
    return rest.first(size);
}

CMappedBase32Builder::CMappedBase32Builder() : bytes_(HeaderSize), dataStart_(HeaderSize) {}

CMappedBase32Builder::CMappedBase32Builder(const std::string& path, Mode mode) : CMappedBase32Builder()
{
    const bool exists = std::filesystem::exists(path);
    Vsk::Check(!exists || mode != Mode::CreateNew, ERR_KS_MB_FILE_ALREADY_EXISTS, path);
    if (mode == Mode::OpenExisting || (mode == Mode::OpenOrCreate && exists)) {
        const Vsk::CMappedFile file(path);
        const CMappedBase32 storage(file.Bytes(), path);
        rootOffset = storage.rootOffset_;
        userWords = storage.userWords_;
        // The bytes are copied because the mapping ends with this block. The slack is not among
        // them, so new records follow directly on the last one.
        bytes_.assign(storage.used_.begin(), storage.used_.end());
        dataStart_ = storage.dataStart_;
    }
}

// The new bytes are zero until filled. In an empty builder Allocate(10) returns 94 and leaves 104
// bytes, so the next record gets 106; offsets are not aligned.
uint32_t CMappedBase32Builder::Allocate(size_t size)
{
    const size_t offset = bytes_.size() + sizeof(Guard);
    bytes_.resize(offset + size);
    Fill(static_cast<uint32_t>(offset - sizeof(Guard)), Guard);
    return static_cast<uint32_t>(offset);
}

uint32_t CMappedBase32Builder::Append(std::span<const uint8_t> record)
{
    const uint32_t offset = Allocate(record.size());
    Fill(offset, record);
    return offset;
}

void CMappedBase32Builder::Fill(uint32_t offset, std::span<const uint8_t> record)
{
    VSK_ASSERT(offset + record.size() <= bytes_.size());
    std::ranges::copy(record, bytes_.begin() + offset);
}

std::vector<uint8_t> CMappedBase32Builder::Finish() &&
{
    // The used size is taken here, before the slack is added.
    const uint32_t words[] = { Magic, Version, 0, 0, dataStart_, static_cast<uint32_t>(bytes_.size()), rootOffset };
    Vsk::CArchive header;
    header.WriteArray<uint32_t>(words);
    header.WriteArray<uint32_t>(userWords);
    Fill(0, header.Bytes());
    bytes_.resize(bytes_.size() + Slack);
    return std::move(bytes_);
}

} // namespace Kestrel

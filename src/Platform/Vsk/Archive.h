// The binary archive that all files of the library are written through. Numbers are little-endian.
// A loading archive never reads past its end and never trusts a count: damage gives ERR_BAD_ARCHIVE with its name.
#pragma once

#include <Kestrel/Errors.h>

#include <bit>
#include <cstdint>
#include <cstring>
#include <memory>
#include <span>
#include <string>
#include <type_traits>
#include <vector>

namespace Vsk {

static_assert(std::endian::native == std::endian::little, "the archive copies numbers as they lie in memory");

template <class T>
concept ArchiveNumber = (std::is_arithmetic_v<T> || std::is_enum_v<T>)&&!std::is_same_v<T, bool>;

class CArchive {
public:
    // Stores into memory; hand Bytes() to SaveFile.
    CArchive() = default;
    // Loads from bytes that outlive the archive, such as those of a CMappedFile. If they have an owner, a reader that
    // shares it may keep views of them.
    CArchive(std::span<const uint8_t> bytes, std::string name, std::shared_ptr<const void> owner = nullptr);

    bool IsLoading() const { return isLoading_; }
    bool IsStoring() const { return !isLoading_; }
    const std::string& Name() const { return name_; }
    std::span<const uint8_t> Bytes() const { return isLoading_ ? source_ : stored_; }
    const std::shared_ptr<const void>& Owner() const { return owner_; }
    size_t Position() const { return isLoading_ ? position_ : stored_.size(); }

    // Storing. Name the type, so that the width stands in the code: Write<uint16_t>(count).
    template <ArchiveNumber T>
    void Write(std::type_identity_t<T> value)
    {
        WriteBytes({ reinterpret_cast<const uint8_t*>(&value), sizeof(T) });
    }
    template <ArchiveNumber T>
    void WriteArray(std::span<const T> values)
    {
        WriteBytes({ reinterpret_cast<const uint8_t*>(values.data()), values.size_bytes() });
    }
    void WriteBytes(std::span<const uint8_t> bytes);
    // One byte for 0 to 254, otherwise 255 and four bytes.
    void WriteSmallValue(int value);
    // The length as a small value, then the characters.
    void WriteString(std::string_view text);
    void WriteUnicodeString(std::u16string_view text);

    // Loading.
    template <ArchiveNumber T>
    T Read()
    {
        T value;
        std::memcpy(&value, ReadBytes(sizeof(T)).data(), sizeof(T));
        return value;
    }
    template <ArchiveNumber T>
    std::vector<T> ReadArray(int64_t count)
    {
        std::vector<T> values(CheckCount(count, sizeof(T)));
        if (count > 0)
            std::memcpy(values.data(), ReadBytes(count * sizeof(T)).data(), count * sizeof(T));
        return values;
    }
    // A view into the source, not a copy.
    std::span<const uint8_t> ReadBytes(size_t size)
    {
        Require(size <= Remaining());
        position_ += size;
        return source_.subspan(position_ - size, size);
    }
    int ReadSmallValue();
    std::string ReadString();
    std::u16string ReadUnicodeString();
    // A 32-bit count of items that each take at least the given number of bytes.
    int ReadCount(size_t minItemSize) { return CheckCount(Read<int32_t>(), minItemSize); }
    int CheckCount(int64_t count, size_t minItemSize) const;
    size_t Remaining() const { return source_.size() - position_; }
    void Seek(size_t position);

    // For a reader's own checks of what it has read.
    void Require(bool isSound) const { Check(isSound, ERR_BAD_ARCHIVE, name_); }

    // Stores the current version, or loads and returns one. A newer one gives ERR_BAD_ARCHIVE_VERSION, and one below
    // the oldest ERR_BAD_ARCHIVE.
    int SerializeVersion(int current, int oldest);
    int SerializeVersion(int current) { return SerializeVersion(current, current); }

private:
    bool isLoading_ = false;
    std::string name_;
    std::span<const uint8_t> source_;
    std::shared_ptr<const void> owner_;
    size_t position_ = 0;
    std::vector<uint8_t> stored_;
};

} // namespace Vsk

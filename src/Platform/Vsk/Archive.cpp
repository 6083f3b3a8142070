/*
 * Stores numbers, arrays and strings into a growing buffer, or reads them back from a given span
 * in the order in which they were written. A string goes out as its length and then its
 * characters; on loading, the length is checked against the bytes that remain before memory is
 * allocated for it.
 */
#include "Platform/Vsk/Archive.h"

#include <algorithm>
#include <limits>

namespace Vsk {

constexpr uint8_t LongValueMark = 255;

CArchive::CArchive(std::span<const uint8_t> bytes, std::string name, std::shared_ptr<const void> owner)
    : isLoading_(true), name_(std::move(name)), source_(bytes), owner_(std::move(owner))
{
}

void CArchive::WriteBytes(std::span<const uint8_t> bytes)
{
    VSK_ASSERT(IsStoring());
    stored_.resize(stored_.size() + bytes.size());
    std::ranges::copy(bytes, stored_.end() - std::ssize(bytes));
}

void CArchive::WriteSmallValue(int value)
{
    // 255 itself needs the long form, because that byte is the mark: 254 takes one byte, 255 and
    // -1 take five.
    if (value >= 0 && value < LongValueMark) {
        Write<uint8_t>(value);
    } else {
        Write<uint8_t>(LongValueMark);
        Write<int32_t>(value);
    }
}

void CArchive::WriteString(std::string_view text)
{
    WriteSmallValue(text.size());
    WriteArray<char>(text);
}

void CArchive::WriteUnicodeString(std::u16string_view text)
{
    WriteSmallValue(text.size());
    WriteArray<char16_t>(text);
}

int CArchive::ReadSmallValue()
{
    const auto first = Read<uint8_t>();
    return first == LongValueMark ? Read<int32_t>() : first;
}

std::string CArchive::ReadString()
{
    const auto characters = ReadArray<char>(ReadSmallValue());
    return { characters.begin(), characters.end() };
}

std::u16string CArchive::ReadUnicodeString()
{
    const auto characters = ReadArray<char16_t>(ReadSmallValue());
    return { characters.begin(), characters.end() };
}

int CArchive::CheckCount(int64_t count, size_t minItemSize) const
{
    VSK_ASSERT(minItemSize > 0);
    // Dividing avoids the overflow that count * minItemSize could have; 10 bytes left allow two
    // items of 4 bytes.
    Require(count >= 0 && count <= std::numeric_limits<int>::max()
            && static_cast<size_t>(count) <= Remaining() / minItemSize);
    return static_cast<int>(count);
}

void CArchive::Seek(size_t position)
{
    // The end itself is allowed, but nothing past it, or Remaining() would wrap round.
    Require(position <= source_.size());
    position_ = position;
}

int CArchive::SerializeVersion(int current, int oldest)
{
    if (IsStoring()) {
        WriteSmallValue(current);
        return current;
    }
    const int version = ReadSmallValue();
    Check(version <= current, ERR_BAD_ARCHIVE_VERSION, name_);
    Require(version >= oldest);
    return version;
}

} // namespace Vsk

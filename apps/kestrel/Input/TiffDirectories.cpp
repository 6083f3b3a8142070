/*
 * Reads numbers straight from the bytes of a TIFF file, classic or large and in either byte order.
 * A read beyond the end gives zero, which also ends the chain of pages. Empty bytes thus yield no
 * pages and no numbers.
 */
#include "Input/TiffDirectories.h"

#include <set>

namespace Kestrel {

// `Read` uses the two members before `isLarge_`, so the order in which they are declared counts.
CTiffDirectories::CTiffDirectories(std::string_view bytes)
    : bytes_(bytes), isBigEndian_(bytes.starts_with("MM")), isLarge_(Read(2, 2) == 43)
{
}

std::vector<uint64_t> CTiffDirectories::FindAll() const
{
    std::vector<uint64_t> places;
    // A damaged file may chain its pages in a ring.
    std::set<uint64_t> seen;
    for (uint64_t place = First(); place != 0 && seen.insert(place).second;) {
        places.push_back(place);
        // The next place stands right behind the last entry: in a classic file, 10 entries at 8
        // put it at 8 + 2 + 120 = 130.
        place = Read(Entry(place, EntryCount(place)), isLarge_ ? 8 : 4);
    }
    return places;
}

uint64_t CTiffDirectories::GetNumber(uint64_t directory, uint64_t tag) const
{
    constexpr uint64_t ShortType = 3;
    for (uint64_t index = 0, count = EntryCount(directory); index < count; ++index) {
        const uint64_t entry = Entry(directory, index);
        if (entry >= bytes_.size())
            break;
        // A short fills the first two bytes of its field; read as four, a big-endian 8 would
        // become 524288.
        if (Read(entry, 2) == tag)
            return Read(entry + (isLarge_ ? 12 : 8), Read(entry + 2, 2) == ShortType ? 2 : 4);
    }
    return 0;
}

uint64_t CTiffDirectories::Read(uint64_t place, unsigned size) const
{
    if (place > bytes_.size() || size > bytes_.size() - place)
        return 0;
    uint64_t number = 0;
    for (unsigned index = 0; index < size; ++index)
        number = number << 8 | uint8_t(bytes_[place + (isBigEndian_ ? index : size - 1 - index)]);
    return number;
}

uint64_t CTiffDirectories::Entry(uint64_t directory, uint64_t index) const
{
    return isLarge_ ? directory + 8 + 20 * index : directory + 2 + 12 * index;
}

} // namespace Kestrel

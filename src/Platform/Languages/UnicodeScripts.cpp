/*
 * Finds Unicode blocks through ICU and turns them into sets, ranges and readable names. Sets and
 * ranges come from walking the 16-bit range in steps of BlockGranularity and asking for the block
 * of each step's first character, which stands for the whole step.
 */
#include "Platform/Languages/UnicodeScripts.h"

#include "Platform/Languages/NameList.h"

#include <algorithm>
#include <unicode/uchar.h>

namespace UnicodeScripts {
namespace {

// Blocks begin and end at multiples of this.
constexpr int BlockGranularity = 16;

// ICU ignores case, blanks, hyphens and underscores in the name. It needs a terminated string,
// hence the copy.
int FindBlock(std::string_view name)
{
    return u_getPropertyValueEnum(UCHAR_BLOCK, std::string(name).c_str());
}

} // namespace

bool IsValidName(std::string_view name)
{
    return FindBlock(name) != UCHAR_INVALID_CODE;
}

Vsk::CUnicodeSet GetCharacters(std::string_view name)
{
    const int block = FindBlock(name);
    if (block == UCHAR_INVALID_CODE)
        Languages::FailOnUnknownName("Unicode block", name);
    Vsk::CUnicodeSet characters;
    // The counter is an int because a char16_t would wrap to 0 and never pass 0xFFFF. Thai, U+0E00
    // to U+0E7F, is gathered in eight steps. A block beyond U+FFFF gives an empty set.
    for (int first = 0; first <= 0xFFFF; first += BlockGranularity)
        if (ublock_getCode(first) == block)
            characters.AddRange(static_cast<char16_t>(first), static_cast<char16_t>(first + BlockGranularity - 1));
    return characters;
}

std::vector<CRange> GetRanges()
{
    std::vector<CRange> ranges;
    for (int first = 0; first <= 0xFFFF; first += BlockGranularity) {
        const UBlockCode block = ublock_getCode(first);
        if (block == UBLOCK_NO_BLOCK)
            continue;
        // A new block opens a range, and a further step of the same block only moves its end.
        if (ranges.empty() || ublock_getCode(ranges.back().first) != block)
            ranges.push_back({ static_cast<char16_t>(first) });
        ranges.back().last = static_cast<char16_t>(first + BlockGranularity - 1);
    }
    return ranges;
}

std::string GetDisplayName(char16_t member)
{
    std::string name = u_getPropertyValueName(UCHAR_BLOCK, ublock_getCode(member), U_LONG_PROPERTY_NAME);
    std::ranges::replace(name, '_', ' ');
    return name;
}

} // namespace UnicodeScripts

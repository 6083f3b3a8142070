#include "Platform/Languages/UnicodeScripts.h"

#include "Platform/Languages/NameList.h"

#include <unicode/uchar.h>

namespace UnicodeScripts {
namespace {

// Blocks begin and end at multiples of this.
constexpr int BlockGranularity = 16;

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
    for (int first = 0; first <= 0xFFFF; first += BlockGranularity)
        if (ublock_getCode(first) == block)
            characters.AddRange(static_cast<char16_t>(first), static_cast<char16_t>(first + BlockGranularity - 1));
    return characters;
}

} // namespace UnicodeScripts

/*
 * Converts between UTF-16 and UTF-8 through ICU, with U+FFFD in place of ill-formed input; each
 * way allots the longest possible result and then cuts it to the length written.
 */
#include <Kestrel/Utf8.h>

#include <unicode/ustring.h>

namespace Vsk {

constexpr UChar32 Replacement = 0xFFFD;

std::string ToUtf8(std::u16string_view text)
{
    // A surrogate pair takes 4 bytes for two units, so 3 per unit is enough.
    constexpr size_t MaxBytesPerUnit = 3;
    std::string result(text.size() * MaxBytesPerUnit, '\0');
    int32_t length = 0;
    UErrorCode status = U_ZERO_ERROR;
    u_strToUTF8WithSub(result.data(), result.size(), &length, text.data(), text.size(), Replacement, nullptr, &status);
    result.resize(length);
    return result;
}

std::u16string FromUtf8(std::string_view text)
{
    // UTF-16 never needs more units than UTF-8 needs bytes.
    std::u16string result(text.size(), u'\0');
    int32_t length = 0;
    UErrorCode status = U_ZERO_ERROR;
    u_strFromUTF8WithSub(result.data(), result.size(), &length, text.data(), text.size(), Replacement, nullptr,
                         &status);
    result.resize(length);
    return result;
}

} // namespace Vsk

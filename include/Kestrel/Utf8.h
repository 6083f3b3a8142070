// Text is UTF-16 inside the library and UTF-8 at its edges. What is malformed becomes U+FFFD.
#pragma once

#include <string>
#include <string_view>

namespace Vsk {

std::string ToUtf8(std::u16string_view text);
std::u16string FromUtf8(std::string_view text);

} // namespace Vsk

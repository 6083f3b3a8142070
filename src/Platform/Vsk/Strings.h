// What the standard strings lack. The views that these return point into the text that they were given.
#pragma once

#include <string>
#include <string_view>
#include <vector>

namespace Vsk {

inline constexpr std::string_view WhiteSpace = " \t\r\n";

std::string_view Trim(std::string_view text);

// The non-empty pieces between separators.
std::vector<std::string_view> Split(std::string_view text, std::string_view separators = WhiteSpace);
std::vector<std::u16string_view> Split(std::u16string_view text, std::u16string_view separators = u" \t\r\n");

// Breaks at white space into lines of at most `width` characters; a longer word is cut.
std::string WrapText(std::string_view text, std::string_view separator, size_t width);

// As printf.
[[gnu::format(printf, 1, 2)]] std::string Format(const char* format, ...);

} // namespace Vsk

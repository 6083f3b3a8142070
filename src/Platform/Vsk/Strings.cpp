/*
 * Trims, splits, wraps and formats text. Both Split overloads share one template, and WrapText
 * trims before each cut, which keeps it from stalling on leading white space. Format measures the
 * text before it writes it.
 */
#include "Platform/Vsk/Strings.h"

#include <Kestrel/Errors.h>

#include <algorithm>
#include <cstdarg>
#include <cstdio>

namespace Vsk {
namespace {

template <class View>
std::vector<View> SplitView(View text, View separators)
{
    std::vector<View> pieces;
    for (size_t start = text.find_first_not_of(separators); start != View::npos;) {
        const size_t end = text.find_first_of(separators, start);
        pieces.push_back(text.substr(start, end - start));
        // After the last piece `end` is npos, and a search from there gives npos again, which ends
        // the loop.
        start = text.find_first_not_of(separators, end);
    }
    return pieces;
}

} // namespace

std::string_view Trim(std::string_view text)
{
    text.remove_prefix(std::min(text.find_first_not_of(WhiteSpace), text.size()));
    // In blank text nothing is found, and npos + 1 wraps to 0, so the result is empty.
    return text.substr(0, text.find_last_not_of(WhiteSpace) + 1);
}

std::vector<std::string_view> Split(std::string_view text, std::string_view separators)
{
    return SplitView(text, separators);
}

std::vector<std::u16string_view> Split(std::u16string_view text, std::u16string_view separators)
{
    return SplitView(text, separators);
}

std::string WrapText(std::string_view text, std::string_view separator, size_t width)
{
    VSK_ASSERT(width > 0);
    std::string wrapped;
    for (text = Trim(text); !text.empty();) {
        // The search includes position `width`, so "abcd ef" at width 4 gives "abcd" and "ef".
        const size_t end = text.size() <= width ? width : std::min(text.find_last_of(WhiteSpace, width), width);
        wrapped.append(wrapped.empty() ? "" : separator).append(Trim(text.substr(0, end)));
        text = Trim(text.substr(std::min(end, text.size())));
    }
    return wrapped;
}

std::string Format(const char* format, ...)
{
    va_list arguments;
    va_start(arguments, format);
    std::string text(std::max(std::vsnprintf(nullptr, 0, format, arguments), 0), '\0');
    va_end(arguments);

    // The first pass used up the argument list, so it is started anew.
    va_start(arguments, format);
    std::vsnprintf(text.data(), text.size() + 1, format, arguments);
    va_end(arguments);
    return text;
}

} // namespace Vsk

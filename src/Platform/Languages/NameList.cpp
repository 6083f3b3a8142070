/*
 * Cuts tables into rows of cells and reads keywords and numbers. The reader moves a view along the
 * text and hands out views into it, so the text must outlive the reader and its cells, and NextRow
 * replaces the cells of the row before. TryParseNumber gives an empty result for bad text, where
 * ParseNumber asserts.
 */
#include "Platform/Languages/NameList.h"

#include <Kestrel/Errors.h>

#include <algorithm>
#include <charconv>

namespace Languages {

bool IsKeyword(std::string_view name, std::string_view upperCaseKeyword)
{
    return std::ranges::equal(
        name, upperCaseKeyword,
        [](char letter, char capital) {
            return (letter >= 'a' && letter <= 'z' ? letter - 'a' + 'A' : letter) == capital;
        });
}

bool CTableReader::NextRow()
{
    cells_.clear();
    while (cells_.empty() && !rest_.empty()) {
        // Without a final line feed find gives npos, and the minimum then takes all the rest as
        // the last line.
        const size_t lineEnd = std::min(rest_.find('\n'), rest_.size());
        const std::string_view line = rest_.substr(0, lineEnd);
        rest_.remove_prefix(std::min(lineEnd + 1, rest_.size()));
        if (line.starts_with("//"))
            continue;
        for (size_t start = line.find_first_not_of(' '); start != line.npos;) {
            const size_t end = line.find(' ', start);
            cells_.push_back(line.substr(start, end - start));
            start = line.find_first_not_of(' ', end);
        }
    }
    return !cells_.empty();
}

std::optional<int> TryParseNumber(std::string_view text, int base)
{
    int value = 0;
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), value, base);
    // Parsing stops at the first foreign character, so without the check of the end "12a" would
    // pass as 12.
    if (error != std::errc() || end != text.data() + text.size())
        return std::nullopt;
    return value;
}

int ParseNumber(std::string_view cell, int base)
{
    const std::optional<int> value = TryParseNumber(cell, base);
    VSK_ASSERT(value);
    return *value;
}

void FailOnUnknownName(std::string_view what, std::string_view name)
{
    throw Vsk::CInternalError("internal error: no " + std::string(what) + " is named \"" + std::string(name) + '"');
}

} // namespace Languages

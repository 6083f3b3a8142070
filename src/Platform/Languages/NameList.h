// Lists of names separated by blanks, the notation of all static sets, and tables made of such lists.
#pragma once

#include <cstddef>
#include <optional>
#include <string_view>
#include <vector>

namespace Languages {

// A string literal as a template argument, so that what it names can be looked up once and kept.
template <std::size_t Size>
struct NameLiteral {
    char text[Size];

    constexpr NameLiteral(const char (&literal)[Size])
    {
        for (std::size_t i = 0; i < Size; ++i)
            text[i] = literal[i];
    }

    constexpr std::string_view View() const { return { text, Size - 1 }; }
};

// Keywords such as "@ALL" are accepted in any case.
bool IsKeyword(std::string_view name, std::string_view upperCaseKeyword);

// Walks the rows of a table from data/: cells are separated by blanks, and a line that begins with // is a comment.
class CTableReader {
public:
    explicit CTableReader(std::string_view table) : rest_(table) {}

    bool NextRow();
    const std::vector<std::string_view>& Cells() const { return cells_; }

private:
    std::string_view rest_;
    std::vector<std::string_view> cells_;
};

std::optional<int> TryParseNumber(std::string_view text, int base = 10);
// A whole cell as a number; anything else is an internal error.
int ParseNumber(std::string_view cell, int base = 10);

// The internal error for a misspelt name in a table or a static list; unlike an assertion, it says which.
[[noreturn]] void FailOnUnknownName(std::string_view what, std::string_view name);

} // namespace Languages

#pragma once

#include <algorithm>
#include <numeric>
#include <utility>
#include <vector>

namespace Kestrel {

// How many characters must be inserted, removed or replaced to make one text of the other.
int CountEdits(const auto& truth, const auto& text)
{
    std::vector<int> row(text.size() + 1);
    std::iota(row.begin(), row.end(), 0);
    for (const char32_t character : truth) {
        int diagonal = row[0]++;
        for (size_t i = 1; i < row.size(); ++i) {
            const int replaced = diagonal + (character != text[i - 1]);
            diagonal = std::exchange(row[i], std::min({ row[i] + 1, row[i - 1] + 1, replaced }));
        }
    }
    return row.back();
}

} // namespace Kestrel

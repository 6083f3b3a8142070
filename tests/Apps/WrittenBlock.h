// A block of text as the library gives it, written as text.
#pragma once

#include <Kestrel/PageBlock.h>

namespace Kestrel {

// A block of monospaced lines: every column of the text is ten pixels wide.
inline CPageBlock Block(const std::vector<std::u16string>& lines)
{
    constexpr int Pitch = 10;
    CPageBlock block;
    for (const std::u16string& text : lines) {
        block.lines.emplace_back().top = 20 * int(block.lines.size());
        std::list<CRecognizerTextWord>& words = block.text.lines.emplace_back().words;
        for (size_t column = 0; column < text.size(); ++column) {
            if (text[column] == u' ')
                continue;
            if (column == 0 || text[column - 1] == u' ') {
                words.emplace_back().variants.emplace_back();
                words.back().variants.front().height = Pitch;
                words.back().variants.front().baseLine = Pitch;
            }
            const int left = Pitch * int(column);
            words.back().variants.front().characters.push_back({ text[column], { left, 0, left + Pitch, Pitch } });
        }
    }
    return block;
}

} // namespace Kestrel

#include "Output/NumberedLists.h"

#include <gmock/gmock.h>

namespace Kestrel {
namespace {

// A block of monospaced lines: every column of the text is ten pixels wide.
CPageBlock Block(const std::vector<std::u16string>& lines)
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
            }
            const int left = Pitch * int(column);
            words.back().variants.front().characters.push_back({ text[column], { left, 0, left + Pitch, Pitch } });
        }
    }
    return block;
}

std::u16string Restore(const std::vector<std::u16string>& lines)
{
    CPageBlock block = Block(lines);
    RestoreNumberedLists({ &block, 1 });
    EXPECT_EQ(block.lines.size(), block.text.lines.size());
    return block.text.Text();
}

TEST(NumberedLists, ColumnsAreReadInTheOrderOfTheirNumbers)
{
    EXPECT_EQ(Restore({ u"Children:", u"I. Sarah.    4. Joseph.", u"2. Rachel.   5. John.", u"3. Mary.", u"They" }),
              u"Children:\n1. Sarah.\n2. Rachel.\n3. Mary.\n4. Joseph.\n5. John.\nThey\n");
    // A table, and a row that lacks an item in the middle.
    for (const auto& lines : { std::vector<std::u16string>{ u"1. Tea     20.", u"2. Coffee  35." },
                               { u"1. Sarah.    4. Mary.", u"2. Rachel.", u"3. Ann.      5. Joseph." } })
        EXPECT_EQ(Restore(lines), Block(lines).text.Text());
}

TEST(NumberedLists, ANumberReadAsLettersFollowsItsNeighbours)
{
    EXPECT_EQ(Restore({ u"I. Sarah,", u"born 1808.", u"2. Rachel." }), u"1. Sarah,\nborn 1808.\n2. Rachel.\n");
    EXPECT_EQ(Restore({ u"9. Sarah.", u"to. Rachel.", u"II. Mary." }), u"9. Sarah.\n10. Rachel.\n11. Mary.\n");
    for (const auto& lines : { std::vector<std::u16string>{ u"I. Sarah.", u"II. Rachel." },
                               { u"1. Brown, A. and", u"T. White", u"2. Green" } })
        EXPECT_EQ(Restore(lines), Block(lines).text.Text());
}

} // namespace
} // namespace Kestrel

#include "Text/Typography.h"

#include "Apps/WrittenBlock.h"

#include <gmock/gmock.h>

namespace Kestrel {
namespace {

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
                               { u"1. Brown, A. and", u"T. White", u"2. Green" },
                               { u"10. Names", u"II. Results", u"1. Tables" },
                               { u"S. Jones", u"6. Press", u"7. Wait" } })
        EXPECT_EQ(Restore(lines), Block(lines).text.Text());
}

} // namespace
} // namespace Kestrel

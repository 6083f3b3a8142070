/*
 * Checks that numbered items from side-by-side columns are put in the order of their numbers,
 * while tables and lists with a gap keep theirs.
 */
#include "Text/Typography.h"

#include "Apps/WrittenBlock.h"

#include <gtest/gtest.h>

namespace Kestrel {
namespace {

std::u16string Order(const std::vector<std::u16string>& lines)
{
    CPageBlock block = Block(lines);
    OrderNumberedLists({ &block, 1 });
    // Lines and text.lines describe the same rows, so whoever splits or moves a row must change
    // both alike.
    EXPECT_EQ(block.lines.size(), block.text.lines.size());
    return block.text.Text();
}

TEST(NumberedLists, ColumnsAreReadInTheOrderOfTheirNumbers)
{
    EXPECT_EQ(Order({ u"Children:", u"I. Sarah.    4. Joseph.", u"2. Rachel.   5. John.", u"3. Mary.", u"They" }),
              u"Children:\nI. Sarah.\n2. Rachel.\n3. Mary.\n4. Joseph.\n5. John.\nThey\n");
    // A table, and a row that lacks an item in the middle.
    for (const auto& lines : { std::vector<std::u16string>{ u"1. Tea     20.", u"2. Coffee  35." },
                               { u"1. Sarah.    4. Mary.", u"2. Rachel.", u"3. Ann.      5. Joseph." } })
        EXPECT_EQ(Order(lines), Block(lines).text.Text());
}

} // namespace
} // namespace Kestrel

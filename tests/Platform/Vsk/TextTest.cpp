/*
 * Checks UTF-8 conversion, sets of characters and the wrapping of text.
 */
#include "Platform/Vsk/Strings.h"

#include <Kestrel/UnicodeSet.h>
#include <Kestrel/Utf8.h>

#include <gtest/gtest.h>

namespace Vsk {
namespace {

TEST(Utf8, RoundTripsAndReplacesWhatIsMalformed)
{
    EXPECT_EQ(ToUtf8(FromUtf8("aß€𝄞")), "aß€𝄞");
    EXPECT_EQ(FromUtf8("a\xFF"), u"a\uFFFD");
}

TEST(UnicodeSet, WalksInOrderAndComparesByMembers)
{
    const CUnicodeSet set(u"\uFFFFz@?a");
    EXPECT_EQ(set.ToString(), u"?@az\uFFFF");
    // Both sides come to ?, @ and a, though they are reached by different operations.
    EXPECT_EQ(set - CUnicodeSet(u"\uFFFFz"), set & CUnicodeSet(u"?@ab"));
    EXPECT_TRUE(set.Contains(CUnicodeSet(u"az")));
    EXPECT_FALSE(CUnicodeSet(u"az").Contains(set));
    EXPECT_TRUE((set - set).IsEmpty());
}

TEST(WrapText, BreaksAtSpacesAndCutsLongWords)
{
    // With a width of 7, one two just fits, and fourteenth is cut after seven letters; surplus
    // spaces vanish.
    EXPECT_EQ(WrapText(" one two  three fourteenth ", "|", 7), "one two|three|fourtee|nth");
}

} // namespace
} // namespace Vsk

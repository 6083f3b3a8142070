/*
 * Checks that recognised lines of Hebrew and Arabic, held as printed from left to right, come out
 * in reading order with misread marks and letters set right. Each test builds blocks with Block
 * from strings in printed order, and some then move character rectangles to stage the white or the
 * height that a decision rests on. Such edits must come before the reordering call, as they pick
 * out words and characters by their printed place. The call changes the blocks in place, and
 * Text() is compared afterwards.
 */
#include "Text/RightToLeft/LogicalOrder.h"

#include "Apps/WrittenBlock.h"
#include "Text/ScriptRules.h"
#include "Text/TextParts.h"

#include <gmock/gmock.h>

namespace Kestrel {
namespace {

// Hebrew as it is printed, from left to right.
TEST(LogicalOrder, NumbersPrefixesAndParagraphsOfLatinKeepTheirPlace)
{
    // Each pair holds the printed lines and then the text expected. A misread can be settled by
    // its surroundings: the final mem inside הםרג becomes a samekh, and a tilde becomes gershayim
    // inside a word but a quotation mark around a phrase. A percent sign printed before 4.2 moves
    // behind it, while 8.9% after a Latin word stays as it is.
    const std::pair<std::vector<std::u16string>, std::u16string> cases[] = {
        { { u"םויה Windows 10 וניקתה" }, u"התקינו Windows 10 היום\n" },
        { { u"ונלש Zoom-2 השיגפה" }, u"הפגישה ב-Zoom שלנו\n" },
        { { u"ונלש Zoom-n השיגפה" }, u"הפגישה ב-Zoom שלנו\n" },
        { { u"ונלש Excel 8.9% השיגפה" }, u"הפגישה Excel 8.9% שלנו\n" },
        { { u"ةبسنب %4.2" }, u"4.2% بنسبة\n" },
        { { u"ם\"עמ 12 'סמ" }, u"מס׳ 12 מע״ם\n" },
        { { u"~,רתוי יתייה~ ל~אוד" }, u"דוא״ל \"הייתי יותר,\"\n" },
        { { u"0.5 -4.3 יוניב" }, u"בינוי -4.3 0.5\n" },
        { { u"השדח הםרג" }, u"גרסה חדשה\n" },
        { { u"םולש םלועל םולש םולש םלוע", u"all went home.", u".Drive" },
          u"עולם שלום שלום לעולם שלום\nall went home.\nDrive.\n" },
    };
    for (const auto& [printed, expected] : cases) {
        // The lowering below also touches the 2 of "12" and "%4.2", which must remain figures;
        // only the one after "Zoom-" turns into a bet.
        CPageBlock block = Block(printed);
        // The prefix is lower than a figure.
        for (CRecognizerTextWord& word : block.text.lines.front().words)
            if (CTextCharacter& last = word.variants.front().characters.back(); last.character == u'2')
                last.rect.top += 2;
        PutInLogicalOrder({ &block, 1 });
        EXPECT_EQ(block.text.Text(), expected);
    }
}

TEST(LogicalOrder, ANumberStaysWholeThoughItHasASpaceButTheCellsBesideItFollowFromTheRight)
{
    CPageBlock block = Block({ u"640 322 1 422 הדש" });
    // The shift adds up along the line: 40, 80, 120, 116, 156. So each gap widens by 40 except the
    // one between 1 and 422, which shrinks by 4 and holds the number together.
    int shift = 0;
    for (CRecognizerTextWord& word : block.text.lines.front().words) {
        CCharacters& characters = word.variants.front().characters;
        shift += word.Best().Text() == u"422" ? -4 : 40;
        for (CTextCharacter& character : characters)
            character.rect = character.rect.Shifted(shift, 0);
    }
    PutInLogicalOrder({ &block, 1 });
    EXPECT_EQ(block.text.Text(), u"שדה 1 422 322 640\n");
}

TEST(LogicalOrder, ALatinParagraphOnAHebrewPageEndsOnTheLeft)
{
    std::vector<CPageBlock> blocks = { Block({ u"םולש םלועל םולש םולש םלוע" }), Block({ u"all went", u".home" }),
                                       Block({ u"info@example.com לא ובתכ" }) };
    // The blocks go in as one span, so that the Hebrew ones can settle the direction of the Latin
    // one between them.
    PutInLogicalOrder(blocks);
    EXPECT_EQ(blocks[1].text.Text(), u"all went\nhome.\n");
    EXPECT_EQ(blocks[2].text.Text(), u"כתבו אל info@example.com\n");
}

TEST(LogicalOrder, AllRowsOfATableRunTheSameWay)
{
    // Taken alone, the first row has six Hebrew letters against three Latin ones, yet its Latin
    // cell must still come first, as in the second row.
    CPageBlock block = Block({ u"Tea                     רוחש הת", u"Grilled fish with lemon     גד" });
    PutInLogicalOrder({ &block, 1 });
    EXPECT_EQ(block.text.Text(), u"Tea תה שחור\nGrilled fish with lemon דג\n");
}

TEST(LogicalOrder, NarrowWhiteBetweenArabicLettersIsNoSpace)
{
    CPageBlock block = Block({ u"اد راد دار ورد" });
    CRecognizerTextLine& line = block.text.lines.front();
    for (CRecognizerTextWord& word : line.words)
        for (CTextCharacter& letter : CharactersOf(word))
            letter.rect.right -= 3;
    // With 3 units cut from the right of every letter, moving the first word by 10 leaves its gap
    // 7 narrower than Block made it, while the other word gaps are 3 wider. Only the first space
    // may go.
    for (CTextCharacter& letter : CharactersOf(line.words.front()))
        letter.rect = letter.rect.Shifted(10, 0);
    SettleArabicSpaces(line);
    EXPECT_EQ(line.Text(), u"ادراد دار ورد");
}

TEST(LogicalOrder, ArabicLettersAreToldByTheWhiteBesideThem)
{
    // The number is the index of the parted letter in printed order; 0 means that no white is
    // added.
    const std::tuple<std::u16string, size_t, std::u16string> cases[] = {
        // The white stands on the left of this letter, as printed.
        { u"كلن", 2, u"ذلك" },      // a thal joins no letter
        { u"كلن", 0, u"نلك" },      // a noon joins the next
        { u"نIر", 1, u"ران" },      // an alef that passes for a Latin letter
        { u"رفاسب.", 0, u"يسافر" }, // one of the dots of the yeh
        { u"رفاسي.", 0, u"يسافر" },
    };
    for (const auto& [printed, parted, expected] : cases) {
        CPageBlock block = Block({ printed });
        CRecognizerTextLine& line = block.text.lines.front();
        if (parted > 0)
            CharactersOf(line.words.front())[parted].rect.left += 2;
        PutInLogicalOrder({ &block, 1 });
        EXPECT_EQ(block.text.Text(), expected + u"\n");
    }
}

TEST(LogicalOrder, AnArabicWordEndsInAHyphenOnlyIfThatIsFlat)
{
    for (const auto& [width, expected] : { std::pair(4, u"نعم.\n"), std::pair(8, u"نعم-\n") }) {
        CPageBlock block = Block({ u"-معن" });
        // The mark is 4 high in both cases: at 4 wide it is square and becomes a full stop, at 8
        // wide it stays a hyphen. Printed first, it ends the word.
        CharactersOf(block.text.lines.front().words.front()).front().rect = { 0, 6, width, 10 };
        PutInLogicalOrder({ &block, 1 });
        EXPECT_EQ(block.text.Text(), expected);
    }
}

TEST(LogicalOrder, AHighCommaAfterAHebrewLetterIsAnAbbreviationMark)
{
    CPageBlock block = Block({ u",סמ" });
    // Height alone makes the difference here, since a comma left where Block puts it stays a
    // comma, as in the quoted phrase of the first test.
    CharactersOf(block.text.lines.front().words.front()).front().rect = { 0, 0, 3, 4 };
    PutInLogicalOrder({ &block, 1 });
    EXPECT_EQ(block.text.Text(), u"מס׳\n");
}

} // namespace
} // namespace Kestrel

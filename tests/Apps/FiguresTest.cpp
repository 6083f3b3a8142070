// Figures that the library takes for letters or marks.
#include "Text/Typography.h"
#include "Text/TypographyRules.h"

#include <Kestrel/Utf8.h>

#include <gtest/gtest.h>

namespace Kestrel {
namespace {

// A line as the library reads it. "•" is a dot as small as a full stop.
std::string Refine(std::string_view text)
{
    CPageBlock block;
    CRecognizerTextLine& line = block.text.lines.emplace_back();
    int x = 0;
    // The space put in front opens the first word, so that words.back() below has one to return.
    // Each space opens a word, so a run of five leaves four words without characters, and their
    // only trace is the larger step in x.
    for (const char16_t character : u' ' + Vsk::FromUtf8(text)) {
        x += 20;
        if (character == u' ') {
            line.words.emplace_back().variants.emplace_back().height = 20;
            continue;
        }
        // A Q is drawn as tall as a bracket, 32 high instead of 28, because in the first case it
        // stands for a pair of them: pipeQ becomes pipe(), while FAQ and iQ are drawn the same way
        // and stay.
        const bool isBracket = character == u'[' || character == u']' || character == u'Q';
        const CRect box = character == u'•' ? CRect(x + 5, 15, x + 10, 20) : CRect(x, isBracket ? -12 : -8, x + 16, 20);
        line.words.back().variants.front().characters.push_back({ .character = character, .rect = box });
    }
    RefineTypography({ &block, 1 });
    std::u16string refined;
    for (const CRecognizerTextWord& word : line.words) {
        refined += refined.empty() ? u"" : u" ";
        for (const CTextCharacter& character : word.Best().characters)
            refined += character.character;
    }
    return Vsk::ToUtf8(refined);
}

TEST(Figures, AreToldFromLettersByWhatStandsBesideThem)
{
    const std::pair<const char*, const char*> cases[] = {
        { "call pipeQ. See the FAQ on the iQ", "call pipe(). See the FAQ on the iQ" },
        { "paint 2.5 I     3", "paint 2.5 l 3" },
        { "box 32 1     1", "box 32 l 1" },
        { "32 I", "32 l" },
        { "32 1", "32 1" },
        { "32 1   םולש", "32 1 םולש" },
        { "26/11     11", "26/11 11" },
        { "2 May 2021     5 1", "2 May 2021 5 1" },
        { "oil 0.75 I, milk 1/2 I, wine 2 I, please", "oil 0.75 l, milk 1/2 l, wine 2 I, please" },
        { "as clause 2.1 I", "as clause 2.1 I" },
        { "Fr. T042.50, 4T13.- or T234'567, but T500. or 5T12",
          "Fr. 1'042.50, 4'113.- or 1'234'567, but T500. or 5T12" },
        { "when he came home that day at 7 I", "when he came home that day at 7 I" },
        { "5.20 and 599•29", "5.20 and 599.29" },
        { "502๐๐ and ๒๕๐๐", "50200 and ๒๕๐๐" },
        { "(OxOOFF) or Ox1F, but Oxford and Oxo", "(0x00FF) or 0x1F, but Oxford and Oxo" },
    };
    for (const auto& [read, refined] : cases)
        EXPECT_EQ(Refine(read), refined);
}

// Print of one breadth, in which a 1 stands alone in its room. A stroke marks where the library has begun a new word,
// and a low one white that it has not taken for a space.
CPageBlock MonospacedText(std::initializer_list<std::u16string_view> rows)
{
    constexpr int Pitch = 16;
    CPageBlock block;
    for (const std::u16string_view row : rows) {
        std::list<CRecognizerTextWord>& words = block.text.lines.emplace_back().words;
        int left = 0;
        bool isNewWord = true;
        for (const char16_t sign : row) {
            if (isNewWord)
                words.emplace_back().variants.push_back({ .height = Pitch });
            // The stroke and the blank both begin a word, but the blank also moves on by 8. The
            // low one moves on by 8 and begins none. None of the three becomes a character.
            isNewWord = sign == u'|' || sign == u' ';
            left += sign == u' ' || sign == u'_' ? Pitch / 2 : 0;
            if (isNewWord || sign == u'_')
                continue;
            const int width = sign == u'1' ? 4 : 12;
            // A 1 is 4 wide and inset by 6, other signs are 12 wide and inset by 2. So two ones
            // have 12 of white between them without any space, as much as two wide signs have with
            // one: 2 + 8 + 2.
            const int inset = (Pitch - width) / 2;
            words.back().variants.front().characters.push_back({ sign, { left + inset, 0, left + inset + width, 24 } });
            left += Pitch;
        }
    }
    return block;
}

TEST(FigureSpaces, AreJudgedByTheRoomOfAOne)
{
    CPageBlock block = MonospacedText({ u"1|1", u"120", u"1|20", u"20 1 30", u"31|july" });
    CRecognizerTextWordVariant& month = block.text.lines.back().words.back().variants.front();
    month.flags.Set(TextWordFlag::InDictionary);
    month.coreLength = 4;
    SettleFigureSpaces({ &block, 1 });
    EXPECT_EQ(block.text.Text(), u"11\n120\n120\n20 1 30\n31 july\n");
}

TEST(FigureSpaces, WhiteAsWideAsASpaceIsOneBetweenOnesToo)
{
    CPageBlock block = MonospacedText({ u"then add 1 1/2 cups of 1|1" });
    // Both space marks are cleared. The ones of 1 1/2 have 6 + 8 + 6 = 20 of white between them
    // and get their space back; those of 1|1 have 12 and are joined.
    SetSpaceAfter(*std::next(block.text.lines.front().words.begin(), 2), false);
    SetSpaceAfter(*std::prev(block.text.lines.front().words.end(), 2), false);
    SettleFigureSpaces({ &block, 1 });
    EXPECT_EQ(block.text.Text(), u"then add 1 1/2 cups of 11\n");
}

TEST(FigureSpaces, LongNumbersAndListsKeepTheirSpaces)
{
    CPageBlock block = MonospacedText({ u"IBAN 9785 8640 53", u"pages 20, 7 and 93", u"lap 2: 58" });
    for (CRecognizerTextLine& line : block.text.lines)
        for (CRecognizerTextWord& word : line.words)
            SetSpaceAfter(word, false);
    SettleFigureSpaces({ &block, 1 });
    EXPECT_EQ(block.text.Text(), u"IBAN 9785 8640 53\npages 20, 7 and 93\nlap 2: 58\n");
}

TEST(Figures, TwoHalvesOfAPercentSignAreNot96)
{
    CPageBlock block = MonospacedText({ u"4.296 or 96" });
    std::vector<CTextCharacter>& characters = block.text.lines.front().words.front().variants.front().characters;
    // Characters 3 and 4 are the 9 and the 6 of the first word. They had 4 of white between them
    // and now meet at 60, while the 96 at the end keeps its gap and must stay a number.
    characters[3].rect = { 50, 0, 60, 24 };
    characters[4].rect = { 60, 0, 71, 24 };
    RefineTypography({ &block, 1 });
    EXPECT_EQ(block.text.Text(), u"4.2% or 96\n");
}

TEST(WordSpaces, AreToldByTheSignsBesideThem)
{
    CPageBlock block = MonospacedText({ u"RM 29.|70", u"less -1,229.|70", u"in 1845. 12 men",
                                        u"see www.|example.|org now", u"No.|12 incl.|tax", u"Mr_T_Ashworth met McRae",
                                        u"420_g_sugar", u"NT|$510 or US $20", u"x_=_1" });
    for (CRecognizerTextLine& line : block.text.lines) {
        // Glued words are parted first, so that spaces are settled between the words that result,
        // such as the three of Mr_T_Ashworth. The 16 is the height that MonospacedText gives its
        // words.
        PartGluedWords(line.words, 16);
        SettleWordSpaces(line.words, 16);
    }
    EXPECT_EQ(block.text.Text(),
              u"RM 29.70\nless -1,229.70\nin 1845. 12 men\nsee www.example.org now\nNo. 12 incl. tax\n"
              u"Mr T Ashworth met McRae\n420 g sugar\nNT$510 or US $20\nx = 1\n");
}

} // namespace
} // namespace Kestrel

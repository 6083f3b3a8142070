/*
 * Builds small blocks of text by hand, runs RefineTypography over them and compares the text that
 * is left. Cases that the characters and their columns can settle go through Refine(). Those that
 * hang on boxes, flags, language or the shape of a sign build a block, change it in place and
 * refine it afterwards. Many tests set a text that must be corrected beside a similar one that
 * must stay. Whatever spaces the input has, the resulting text has single spaces between words and
 * a line break after each line.
 */
#include "Text/Typography.h"

#include "Apps/WrittenBlock.h"
#include "Text/TextParts.h"

#include <gmock/gmock.h>

namespace Kestrel {
namespace {

std::u16string Refine(const std::vector<std::u16string>& lines)
{
    CPageBlock block = Block(lines);
    // The function takes a span of blocks and changes them in place. With a span of one, all the
    // evidence for a correction has to come from the lines given here.
    RefineTypography({ &block, 1 });
    return block.text.Text();
}

TEST(Typography, WhatLooksLikeAFigureIsOneInAColumnOfNumbers)
{
    // Letters that look like figures give way to the numbers above and below them: П becomes 11, Ю
    // becomes 10 and I2 becomes 12.
    EXPECT_EQ(Refine({ u"Анна     120    П", u"Юрий     Ю      7", u"Ольга    12     I2", u"Иван     6      18" }),
              u"Анна 120 11\nЮрий 10 7\nОльга 12 12\nИван 6 18\n");
    // A lone O among numbers is a nought, but a dash in the same column stands for a missing value
    // and stays.
    EXPECT_EQ(Refine({ u"Anna    ±0.4", u"Jura       –", u"Olga       O", u"Ivan      12" }),
              u"Anna ±0.4\nJura –\nOlga 0\nIvan 12\n");
    // The last column holds letters alone, so З and П stay although they resemble 3 and 11. The
    // numbers in the column beside it are no evidence.
    EXPECT_EQ(Refine({ u"Клас     Група", u"12       З", u"11       П" }), u"Клас Група\n12 З\n11 П\n");
    EXPECT_EQ(Refine({ u"t     U     I", u"0     2     11", u"5     4     I2", u"9     7     13" }),
              u"t U I\n0 2 11\n5 4 12\n9 7 13\n");
    CPageBlock timetable = Block({ u"Ulm      712", u"Laupheim   |", u"Biberach 731" });
    // The bar now reaches 3 units lower than the figures do, which marks it as a real bar and no
    // 1.
    CharactersOf(timetable.text.lines[1].words.back()).front().rect.bottom += 3;
    RefineTypography({ &timetable, 1 });
    EXPECT_EQ(timetable.text.Text(), u"Ulm 712\nLaupheim |\nBiberach 731\n");
}

TEST(Typography, AnAmountGetsThePointThatItHasLostFromThoseItIsFlushWith)
{
    // The amounts 12.50 and 7 00 end in the same place, so the gap in the second is a lost point.
    // The telephone number ends one place further to the right and keeps its spaces.
    EXPECT_EQ(Refine({ u"Milk      12.50", u"Bread      7 00", u"Phone    7 00 31" }),
              u"Milk 12.50\nBread 7.00\nPhone 7 00 31\n");
    // The mark is taken from the amounts that are whole, here a comma. The 7 12 ends further left
    // than they do and is left alone.
    EXPECT_EQ(Refine({ u"Milch     12,50", u"Brot       7 00", u"Zimmer   7 12" }),
              u"Milch 12,50\nBrot 7,00\nZimmer 7 12\n");
}

TEST(Typography, ShortWordsTakeTheScriptOfThoseAroundThem)
{
    // Many of these pairs look the same on screen, because they differ in the script of a letter
    // and not in its shape. Compare the code points before changing one. The same sign may go
    // either way: A5 after Galaxy becomes Latin, and A4 after a Russian word becomes Cyrillic.
    const std::pair<std::u16string, std::u16string> cases[] = {
        { u"клавіші Ctrl i С.", u"клавіші Ctrl і C." },
        { u"у Zoom, a матеріали тут", u"у Zoom, а матеріали тут" },
        { u"To νέο μοντέλο Model", u"Το νέο μοντέλο Model" },
        { u"книга A Tale продаётся там", u"книга A Tale продаётся там" },
        { u"на PC работает Windows быстро", u"на PC работает Windows быстро" },
        { u"το μοντέλο Model Χ-200 κυκλοφορεί", u"το μοντέλο Model X-200 κυκλοφορεί" },
        { u"Galaxy А5 и бумага A4", u"Galaxy A5 и бумага А4" },
        { u"часть X книги Windows", u"часть X книги Windows" },
        { u"στις 7.15 µ.µ. με 5 µm", u"στις 7.15 μ.μ. με 5 µm" },
    };
    for (const auto& [read, expected] : cases)
        EXPECT_EQ(Refine({ read }), expected + u"\n");
}

TEST(Typography, SingleLettersOfARussianPageAreNotGreek)
{
    // Single Greek letters turn into their Russian twins, but the one before the 5 becomes a Latin
    // N, which serves as a number sign.
    EXPECT_EQ(Refine({ u"Подпись наймодателя (Φ.И.О.) стоит в приложении Ν 5 κ договору аренды и τ.п." }),
              u"Подпись наймодателя (Ф.И.О.) стоит в приложении N 5 к договору аренды и т.п.\n");
    // A whole Greek word and the π of a formula are really Greek, even on a Russian page.
    for (const std::u16string right :
         { u"Слово «вода» по-гречески пишется иначе, а именно νερό", u"Длина окружности радиуса r равна 2πr" })
        EXPECT_EQ(Refine({ right }), right + u"\n");
}

TEST(Typography, AOneWithWhiteOnEitherSideIsNoLitre)
{
    CPageBlock block = Block({ u"Wall clock 111" });
    // Makes each stroke 2 units wide and moves it 4 to the right, so that it has white on both
    // sides. The letters l in the words before it must not draw these figures over to their side.
    for (CTextCharacter& one : CharactersOf(block.text.lines.front().words.back()))
        one.rect = { one.rect.left + 4, 0, one.rect.left + 6, 10 };
    RefineTypography({ &block, 1 });
    EXPECT_EQ(block.text.Text(), u"Wall clock 111\n");
}

TEST(Typography, AMinusSignStandsHigherThanADash)
{
    CPageBlock block = Block({ u"—5 —5" });
    CWords& words = block.text.lines.front().words;
    // Heights count downwards, so the first dash, at 3, lies above the second, at 5. All else is
    // equal: the first becomes a minus sign and the second an en dash.
    for (const auto& [word, top] : { std::pair(&words.front(), 3), std::pair(&words.back(), 5) }) {
        CRect& dash = CharactersOf(*word).front().rect;
        dash = { dash.left, top, dash.right, top + 1 };
    }
    RefineTypography({ &block, 1 });
    EXPECT_EQ(block.text.Text(), u"−5 –5\n");
}

TEST(Typography, PairsOfNarrowStrokesAreTheQuotesOfOldBlackLetter)
{
    CPageBlock block = Block({ u"--Hut- ab!-- so" });
    // All hyphens are narrowed, the single one in "Hut-" too. It must stay, so narrowness alone
    // does not make a quote; it takes a pair.
    for (CTextCharacter* const sign : ListCharacters(block.text.lines.front()))
        if (sign->character == u'-')
            sign->rect.right -= 5;
    RefineTypography({ &block, 1 });
    EXPECT_EQ(block.text.Text(), u"„Hut- ab!“ so\n");
}

TEST(Typography, AFractionMayHaveALitreBehindIt)
{
    // The stick becomes a litre behind ½ and behind a decimal comma. Behind 2.1 it stays, as a
    // number with a point may also be that of a section.
    EXPECT_EQ(Refine({ u"½ I milk", u"1,5 I water", u"2.1 I reclami" }), u"½ l milk\n1,5 l water\n2.1 I reclami\n");
}

TEST(Typography, OnAPageWithLitresAStickBehindANumberIsNoPronoun)
{
    for (const std::u16string quantity : { u"0.5 l", u"500 g" }) {
        CPageBlock block = Block({ u"add " + quantity + u" of milk", u"then 10 I of water" });
        for (CRecognizerTextLine& line : block.text.lines)
            for (CRecognizerTextWord& word : line.words) {
                word.variants.front().languageName = u"English";
                word.variants.front().flags.Set(TextWordFlag::InDictionary);
            }
        RefineTypography({ &block, 1 });
        EXPECT_EQ(block.text.lines.back().Text(), quantity == u"0.5 l" ? u"then 10 l of water" : u"then 10 I of water");
    }
}

TEST(Typography, AOneThatLooksUnlikeTheOthersIsALitre)
{
    CPageBlock block = Block({ u"Boiler 200 1 upright, 110 or 115 V, 16 A" });
    // The third word is the lone 1. Its grapheme now differs from that of the ones in 110, 115 and
    // 16, which tells that it is another sign.
    CharactersOf(*std::next(block.text.lines.front().words.begin(), 2)).front().grapheme = 1;
    RefineTypography({ &block, 1 });
    EXPECT_EQ(block.text.Text(), u"Boiler 200 l upright, 110 or 115 V, 16 A\n");
}

// The library reads all but the words as numbers. A figure is slimmer than its letter, or has another shape.
TEST(Typography, ThePageShowsHowItsLettersAndFiguresDiffer)
{
    // These lines are also the expected result. The letters are turned into figures below, and the
    // refinement has to bring them back.
    const std::vector<std::u16string> lines = { u"Only Iris will call", u"100 110 101 120", u"352-O0863 A1I7 B2O0",
                                                u"add 200 l of it, at 21 I did" };
    CPageBlock block = Block(lines);
    for (CRecognizerTextWord& word : block.text.lines.front().words) {
        word.variants.front().flags.Set(TextWordFlag::InDictionary);
        word.variants.front().coreLength = 4;
    }
    for (CRecognizerTextLine& line : block.text.lines)
        for (CTextCharacter* const sign : ListCharacters(line)) {
            // O and 0 share a grapheme, so that width alone can tell them apart. The other signs
            // have one each.
            sign->grapheme = IsAmong(sign->character, u"0O") ? 0 : sign->character;
            // Figures lose 3 units of their width. This must come before the letters are swapped,
            // so that a swapped letter keeps its full width under the name of a figure.
            sign->rect.left += IsDigit(*sign) ? 3 : 0;
            if (&line != &block.text.lines.front() && IsAmong(sign->character, u"OIl"))
                sign->character = ToFigure(sign->character);
        }
    RefineTypography({ &block, 1 });
    EXPECT_EQ(block.text.Text(),
              u"Only Iris will call\n100 110 101 120\n352-O0863 A1I7 B2O0\nadd 200 l of it, at 21 I did\n");
}

TEST(Typography, AQuotationEndsWithTheMarkOfItsLanguage)
{
    // The straight mark closes a quotation that was opened with a low one, even on the line
    // before. Behind 19 it means inches and stays.
    EXPECT_EQ(Refine({ u"sagte: „Nein\", 19\" breit", u"„Ja, heute", u"noch\"." }),
              u"sagte: „Nein“, 19\" breit\n„Ja, heute\nnoch“.\n");
    CPageBlock block = Block({ u"„Nie\"" });
    // The same opening mark calls for another closing one in Polish than in German, so the
    // language of the word decides.
    block.text.lines.front().words.front().variants.front().languageName = u"Polish";
    RefineTypography({ &block, 1 });
    EXPECT_EQ(block.text.Text(), u"„Nie”\n");
}

TEST(Typography, TheRussianNumberSignMayStandAloneOnItsLine)
{
    // The two inputs differ in the word above the number. A Russian one makes the sign №, and a
    // French one leaves N° as it is.
    EXPECT_EQ(Refine({ u"Договор", u"N° 11" }), u"Договор\n№ 11\n");
    EXPECT_EQ(Refine({ u"Contrat", u"N° 11" }), u"Contrat\nN° 11\n");
}

TEST(Typography, SpainWritesItsOrdinalsWithAPoint)
{
    CPageBlock block = Block({ u"35 2° D.a" });
    CWords& words = block.text.lines.front().words;
    for (CRecognizerTextWord& word : words)
        word.variants.front().languageName = u"Spanish";
    // Moving the left edge of the ring by 5 leaves a gap behind the 2, wide enough for a point
    // that was not read.
    CharactersOf(*std::next(words.begin())).back().rect.left += 5;
    // The raised a behind a point is the feminine ordinal, and the flag is what tells it from a
    // common a.
    CharactersOf(words.back()).back().flags.Set(CharacterFlag::Superscript);
    RefineTypography({ &block, 1 });
    EXPECT_EQ(block.text.Text(), u"35 2.º D.ª\n");
}

TEST(Typography, ShortEmDashesAreToldByTheirPlace)
{
    // The dash has the same width in all three, so the width cannot decide. Between spaces it
    // becomes an en dash in German but stays long in Russian. In Spanish it clings to the word it
    // sets off and stays long too.
    const std::pair<std::u16string, std::u16string> cases[] = {
        { u"Ja — nein", u"Ja – nein" },
        { u"Да — нет", u"Да — нет" },
        { u"Sí —dijo—.", u"Sí —dijo—." },
    };
    for (const auto& [printed, expected] : cases) {
        CPageBlock block = Block({ printed });
        for (CTextCharacter* sign : ListCharacters(block.text.lines.front()))
            if (sign->character == u'—')
                sign->rect.right += 2;
        RefineTypography({ &block, 1 });
        EXPECT_EQ(block.text.Text(), expected + u"\n");
    }
}

TEST(Typography, SlimLettersBehindAFigureAreNoughts)
{
    CPageBlock block = Block({ u"ООО 1 ООО р. 5 ООО «Мир»" });
    // All signs are made slim, so the place must decide. The group behind the 1 becomes 000. The
    // first has no figure before it, and the last, though it follows a 5, stands before a quoted
    // name.
    for (CTextCharacter* sign : ListCharacters(block.text.lines.front()))
        sign->rect.right -= 3;
    RefineTypography({ &block, 1 });
    EXPECT_EQ(block.text.Text(), u"ООО 1 000 р. 5 ООО «Мир»\n");
}

TEST(Typography, EqualStepsMakeAKoreanWord)
{
    // Syllables one space apart belong to one word, and a wider step parts two words. Thus 문 and
    // 의, three spaces apart, stay separate.
    EXPECT_EQ(Refine({ u"박 물 관 은   월 요 일 에   쉽 니 다.  문   의", u"정 원   호 스" }),
              u"박물관은 월요일에 쉽니다. 문 의\n정원 호스\n");
}

TEST(Typography, OfTwoPointsInANumberTheLowerOneIsAComma)
{
    for (const auto& [read, expected] :
         { std::pair{ u"合計2.869.24元，共1.5公里，第10.11.12章", u"合計2,869.24元，共1.5公里，第10.11.12章\n" },
           std::pair{ u"Total 3.480.02 on 04.08.2026.", u"Total 3,480.02 on 04.08.2026.\n" },
           std::pair{ u"No. 922.644.76 at 212.555.0123", u"No. 922,644.76 at 212.555.0123\n" },
           std::pair{ u"192.168.10.1 or 10.192.168.10", u"192.168.10.1 or 10.192.168.10\n" } }) {
        CPageBlock block = Block({ read });
        // With both points at the same height the text must not change. This shows that the
        // corrections below come from the height.
        EXPECT_EQ(Refine({ read }), read + std::u16string(u"\n"));
        const std::vector<CTextCharacter*> characters = ListCharacters(block.text.lines.front());
        // Looks for two points with three signs between them, as in 2.869.24, and lowers the first
        // by 2 units. This also hits 212.555.0123 and the addresses, which must keep their points
        // all the same: a lower point is not enough if the number cannot be an amount.
        for (size_t index = 0; index + 4 < characters.size(); ++index)
            if (characters[index]->character == u'.' && characters[index + 4]->character == u'.')
                characters[index]->rect = characters[index]->rect.Shifted(0, 2);
        RefineTypography({ &block, 1 });
        EXPECT_EQ(block.text.Text(), expected);
    }
}

TEST(Typography, WhatIsRightStaysAsItIs)
{
    for (const std::u16string printed :
         { u"Version 1.234.56 costs $1,234.56", u"€1.50 or 1,50 € or €2.20 or €4.90", u"In 1969 I", u"Act 2 I",
           u"1. 25", u"DIE A7 IST GESPERRT", u"EXIT M25 OUT OF ORDER", u"VOL. II 2ND EDITION", u"[Jan Smith]",
           u"C, H und O; sonst", u"bei 12°34 Ost", u"Serie 10-OO-17" }) {
        CPageBlock block = Block({ printed });
        for (CRecognizerTextWord& word : block.text.lines.front().words)
            word.variants.front().flags.Set(TextWordFlag::InDictionary);
        RefineTypography({ &block, 1 });
        EXPECT_EQ(block.text.Text(), printed + u"\n");
    }
}

TEST(Typography, MarksHaveTheFormOfTheirPlace)
{
    // The ring behind 度 ends a clause and is a Chinese full stop, the second time at the end of
    // the line.
    EXPECT_EQ(Refine({ u"水溫25度°請打電話°" }), u"水溫25度。請打電話。\n");
    CPageBlock block = Block({ u"增长了1.9°。而工资" });
    CCharacters& rate = CharactersOf(block.text.lines.front().words.front());
    // The first ring lies high and the second low, and they overlap by one unit sideways (63 to
    // 64). They are the two rings of a percent sign, so one sign replaces both.
    rate[6].rect = { 60, 0, 64, 4 };
    rate[7].rect = { 63, 6, 67, 10 };
    RefineTypography({ &block, 1 });
    EXPECT_EQ(block.text.Text(), u"增长了1.9%而工资\n");
}

TEST(Typography, TheNeighboursTellTwinsOfDifferentScripts)
{
    // Signs that resemble J and B are put right by the Latin capitals behind them.
    EXPECT_EQ(Refine({ u"これは」PEGか巳MPの形式です" }), u"これはJPEGかBMPの形式です\n");
    EXPECT_EQ(Refine({ u"請寄信至info@examp1e.com與我們ModeI聯絡" }), u"請寄信至info@example.com與我們Model聯絡\n");
    // The same character stays in 光芒 but becomes さ within a word written in hiragana.
    EXPECT_EQ(Refine({ u"光芒をお電話くだ芒い" }), u"光芒をお電話ください\n");
}

TEST(Typography, TheWidthTellsTwoCharactersFromTheHalvesOfOne)
{
    CPageBlock block = Block({ u"AIこそGooglelこ" });
    CCharacters& line = CharactersOf(block.text.lines.front().words.front());
    // The stroke and the narrow こ together span 100 to 109, about the room of one character, and
    // make up に. The earlier こ keeps its usual box and stays.
    line[10].rect = { 100, 0, 102, 10 };
    line[11].rect = { 104, 0, 109, 10 };
    RefineTypography({ &block, 1 });
    EXPECT_EQ(block.text.Text(), u"AIこそGoogleに\n");
}

TEST(Typography, InAColumnTheDirectionAndTheDistanceOfStrokesTell)
{
    CPageBlock block = Block({ u"年四.--時ー.九" });
    block.flags.Set(BlockFlag::Vertical);
    CCharacters& column = CharactersOf(block.text.lines.front().words.front());
    // The strokes are thin along the line and 10 units long across it, so in a column they lie
    // flat. The first two are 3 units apart and make 二, and the single one further on makes 一.
    column[3].rect = { 30, 0, 32, 10 };
    column[4].rect = { 35, 0, 37, 10 };
    column[6].rect = { 64, 0, 66, 10 };
    RefineTypography({ &block, 1 });
    EXPECT_EQ(block.text.Text(), u"年四・二時一・九\n");
}

TEST(Typography, ASpaceMayLieUnderTheArmOfALetter)
{
    for (const std::u16string text : { u"first. The", u"auf -5" }) {
        CPageBlock block = Block({ text });
        std::list<CRecognizerTextWord>& words = block.text.lines.front().words;
        // Takes away the space that the text was built with. The refinement has to put it back, so
        // the expected text is the input.
        SetSpaceAfter(words.front(), false);
        words.back().variants.front().flags.Set(TextWordFlag::InDictionary);
        words.back().variants.front().coreLength = 3;
        RefineTypography({ &block, 1 });
        EXPECT_EQ(block.text.Text(), text + u"\n");
    }
}

TEST(Typography, AMarkThatReachesBelowTheLineIsAComma)
{
    CPageBlock block = Block({ u"8.957.26 ריחמ", u"Price: 8.50. Weight: 3 g at 10:57" });
    // Gives a mark a box 3 units wide at the right end of its old one. A bottom of 10 stands on
    // the line, and 12 reaches below it.
    const auto setMark = [&](size_t line, size_t word, size_t index, int bottom, int top = 7) {
        CRect& mark = CharactersOf(*std::next(block.text.lines[line].words.begin(), word))[index].rect;
        mark = { mark.right - 3, top, mark.right, bottom };
    };
    // Of the two points in 8.957.26 the first hangs below the line and becomes a comma, while the
    // second stays.
    setMark(0, 0, 1, 12);
    setMark(0, 0, 5, 10);
    setMark(1, 0, 5, 10);
    setMark(1, 1, 1, 12);
    setMark(1, 1, 4, 10);
    // Reaching below the line, the colon becomes a semicolon. The colon of "Price:" stands on the
    // line and stays.
    setMark(1, 2, 6, 12, 0);
    setMark(1, 6, 2, 12, 2); // a colon that stands low
    RefineTypography({ &block, 1 });
    EXPECT_EQ(block.text.Text(), u"8,957.26 ריחמ\nPrice: 8,50. Weight; 3 g at 10:57\n");
}

TEST(Typography, AStopBetweenALabelAndItsAmountIsAColon)
{
    // Only the first line has both a label before the point and an amount with decimals behind it.
    // A word, a list of numbers or a figure in place of the label leaves the point alone.
    EXPECT_EQ(Refine({ u"Rounding   .   0.00", u"chmod   .   now", u"Robins   .   12, 14", u"5 . 3" }),
              u"Rounding : 0.00\nchmod . now\nRobins . 12, 14\n5 . 3\n");
}

TEST(Typography, AnOInANumberIsAZero)
{
    EXPECT_EQ(Refine({ u"paid 7.4O", u"No. CS0O15", u"by O. Henry" }), u"paid 7.40\nNo. CS0015\nby O. Henry\n");
    CPageBlock block = Block({ u"O2" });
    // An O that is 3 units wider than usual is a letter, even directly before a figure.
    CharactersOf(block.text.lines.front().words.front()).front().rect.left -= 3;
    RefineTypography({ &block, 1 });
    EXPECT_EQ(block.text.Text(), u"O2\n");
}

TEST(Typography, ThePlaceTellsTheFiguresOfAPostcode)
{
    // The second half of a British postcode is a figure and two letters, so OAB must begin with a
    // nought, and the stick before it is a 1. 5TH has the same form, but the sign & before it
    // cannot be a first half.
    EXPECT_EQ(Refine({ u"Leeds LS1I OAB, London El 6AN", u"Platform A I 4th", u"PART A & 5TH" }),
              u"Leeds LS11 0AB, London E1 6AN\nPlatform A I 4th\nPART A & 5TH\n");
}

TEST(Typography, GluedWordsArePartedWhereTheirLettersLieFarApart)
{
    CPageBlock block = Block({ u"ettför" });
    CCharacters& letters = CharactersOf(block.text.lines.front().words.front());
    // Moves "för" as a whole, so that the single wide gap lies between t and f.
    for (size_t index = 3; index < letters.size(); ++index)
        letters[index].rect = letters[index].rect.Shifted(6, 0);
    RefineTypography({ &block, 1 });
    EXPECT_EQ(block.text.Text(), u"ett för\n");
}

TEST(Typography, ABarBetweenFiguresIsAHyphenUnlessItIsAsWideAsAnIdeograph)
{
    CPageBlock block = Block({ u"中央区4—6" });
    // The reference is used across two calls, which works as long as the refinement changes the
    // sign in place. In its first box the bar passes for a dash; cut to 4 units, it is a hyphen.
    CTextCharacter& bar = CharactersOf(block.text.lines.front().words.front())[4];
    RefineTypography({ &block, 1 });
    EXPECT_EQ(bar.character, u'—');
    bar.rect.right = bar.rect.left + 4;
    RefineTypography({ &block, 1 });
    EXPECT_EQ(bar.character, u'-');
}

TEST(Typography, AnUnclosedBracketIsTheLetterCUnlessItsOtherHalfMayStandOnTheNextLine)
{
    EXPECT_EQ(Refine({ u"请按〔键" }), u"请按C键\n");
    EXPECT_EQ(Refine({ u"京发〔文〕号" }), u"京发〔文〕号\n");
    CPageBlock block = Block({ u"京发〔文" });
    CTextCharacter& bracket = CharactersOf(block.text.lines.front().words.front())[2];
    // Narrowed to 3 units at the right of its place, the sign has the shape of an opening bracket.
    // It stays although nothing on this line closes it.
    bracket.rect.left = bracket.rect.right - 3;
    RefineTypography({ &block, 1 });
    EXPECT_EQ(bracket.character, u'〔');
}

TEST(Typography, ADotAtMidHeightJoinsKoreanWords)
{
    CPageBlock block = Block({ u"· 시. 군.구 3.1절 3.5배" });
    std::vector<CTextCharacter*> dots;
    for (CRecognizerTextWord& word : block.text.lines.front().words)
        for (CTextCharacter& character : CharactersOf(word))
            if (character.character == u'.')
                dots.push_back(&character);
    // Puts all the points at mid height, 4 to 6. The last, in 3.5, then goes back down to 8 to 10
    // and remains a decimal point, whereas the one in 3.1 becomes a middle dot.
    for (CTextCharacter* dot : dots)
        dot->rect = { dot->rect.left + 4, 4, dot->rect.left + 6, 6 };
    dots.back()->rect = dots.back()->rect.Shifted(0, 4);
    RefineTypography({ &block, 1 });
    EXPECT_EQ(block.text.Text(), u"· 시·군·구 3·1절 3.5배\n");
}

TEST(Typography, ADotBetweenWordsIsNoOne)
{
    CPageBlock block = Block({ u"Home 1 News 1." });
    // The first 1 shrinks to a square of 2 units at mid height and is a dot between two words. The
    // second keeps its height, and just the point behind it is set on the line.
    CharactersOf(*std::next(block.text.lines.front().words.begin())).front().rect = { 50, 4, 52, 6 };
    CharactersOf(block.text.lines.front().words.back()).back().rect = { 130, 8, 132, 10 };
    RefineTypography({ &block, 1 });
    EXPECT_EQ(block.text.Text(), u"Home · News 1.\n");
}

TEST(Typography, ADotAtMidHeightEndsAGreekClause)
{
    CPageBlock block = Block({ u"ναι- όχι." });
    // The hyphen gets a box as high as it is wide, at mid height, so it is the raised dot that
    // Greek uses like a semicolon. The last point lies at 7 to 10, on the line, and stays a full
    // stop.
    CharactersOf(block.text.lines.front().words.front()).back().rect = { 30, 3, 33, 6 };
    CharactersOf(block.text.lines.front().words.back()).back().rect = { 80, 7, 83, 10 };
    RefineTypography({ &block, 1 });
    EXPECT_EQ(block.text.Text(), u"ναι· όχι.\n");
}

} // namespace
} // namespace Kestrel

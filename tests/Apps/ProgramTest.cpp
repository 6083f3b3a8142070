// The program as a person runs it.

#include "Program.h"
#include "Input/TiffDirectories.h"

#include <Kestrel/Utf8.h>

#include <cstring>
#include <filesystem>
#include <fstream>
#include <jpeglib.h>
#include <tiffio.h>

namespace Kestrel {
namespace {

using testing::FieldsAre;
using testing::HasSubstr;
using testing::MatchesRegex;

TEST_F(Program, KeepsSpacesAfterCommasAndClosesThoseInsideQuotationMarks)
{
    // Curly marks with a space on their inner side go in, straight marks without it are expected.
    // The comma in 1,200 must not gain a space, while those after May 1 and 1845 must keep theirs.
    Print("page.pbm", U"“ Come on May 1, 1845, and bring 1,200 men. ”");
    EXPECT_EQ(Shell("kestrel page.pbm").output, "\"Come on May 1, 1845, and bring 1,200 men.\"\n");
    // Figures, and a comma with its space, may be equally broad, which makes a page look monospaced.
    std::string index;
    // The numbers run from 112 to 120 and their doubles from 224 to 240, so they keep three
    // figures and the nine lines are equally long.
    for (int page = 112; page < 121; ++page)
        index += "river, 33, " + std::to_string(page) + ", 213, 214, 315, " + std::to_string(2 * page) + '\n';
    // Each char becomes one character of the u32string, which is right for ASCII only. Texts with
    // other letters go through FromUtf8 or a U literal.
    Print("index.pbm", std::u32string(index.begin(), index.end()));
    EXPECT_EQ(Shell("kestrel index.pbm").output, index);
}

TEST_F(Program, ListsItsLanguagesAndSettings)
{
    EXPECT_THAT(Shell("kestrel --list-languages"), FieldsAre(0, testing::ContainsRegex("German +de +dictionary"), ""));
    // A setting without an explanation would show as a line of four spaces and nothing else.
    const auto explainsAll = testing::Not(HasSubstr("\n    \n"));
    EXPECT_THAT(Shell("kestrel --list-settings"),
                FieldsAre(0, AllOf(HasSubstr("DisableRecognizerTips=false\n    Give"), explainsAll), ""));
}

TEST_F(Program, ListsTheFoundLinesInPlaceOfTheirText)
{
    Print("page.pbm", U"It was the best of times,\nit was the worst of times,\nit was the age of wisdom");
    // MatchesRegex has to match the whole output, so the count of 3 demands one row for each
    // printed line and leaves no room for the text itself.
    EXPECT_THAT(Shell("kestrel page.pbm --set LinesExtractionOnly=true"),
                FieldsAre(0, MatchesRegex("(Line:U=[0-9]+,B=[0-9A-Z=,]+\n){3}"), ""));
}

TEST_F(Program, TellsTheDashesApart)
{
    Print("page.pbm", U"a well-known road – and then—nothing more");
    EXPECT_THAT(Shell("kestrel page.pbm"), FieldsAre(0, "a well-known road – and then—nothing more\n", ""));
    // The page of the first half is overwritten here. An en dash between the figures of a range
    // has to be told from the hyphen in a telephone number, on the same line.
    Print("page.pbm", U"roads – see pages 22–136 or call 555-0134 at once");
    EXPECT_THAT(Shell("kestrel page.pbm"), FieldsAre(0, "roads – see pages 22–136 or call 555-0134 at once\n", ""));
}

TEST_F(Program, ReadsTheSignsAndNumbersOfOfficePrint)
{
    // The ones of these faces stand in the white of a broad figure.
    constexpr std::string_view Text = "Tel. 0711 41 17-0 · Fax 0711 41 17-11 · on 1 October\n"
                                      "71 m² at −14 °C and ≤ 55% on 31/03/2017, 15 × 21 mm ± 1\n"
                                      "12 µg/m³ at the corner, see [1] and the up-to-date 4-part list [2].\n"
                                      "You need 4 × screws and 12 × nuts\n";
    for (const char* face : { "LiberationSans-Regular.ttf", "Lato-Regular.ttf" }) {
        // FromUtf8 gives UTF-16, and the copy below turns each unit into one character. That holds
        // as long as the text has no characters that need a surrogate pair, and the same goes for
        // the other tests that copy this way.
        const std::u16string text = Vsk::FromUtf8(Text);
        DumpImage(
            RenderText(CTypeface(face), std::u32string(text.begin(), text.end()), { .margin = 60 }, TypicalScan(1))
                .image,
            folder / "page.pbm");
        EXPECT_EQ(Shell("kestrel page.pbm").output, Text) << face;
    }
    Print("page.pbm", U"Договор № 117/23 от 1 апреля");
    EXPECT_EQ(Shell("kestrel page.pbm -l Russian").output, "Договор № 117/23 от 1 апреля\n");
}

TEST_F(Program, ReadsAPageInAnyOfItsLanguagesWhateverTheirScripts)
{
    // The language of the page stands first in the list for Hebrew, second for Arabic and third
    // for Russian, so taking the first one given would not do. The last page mixes two scripts
    // within each line, and both have to come out.
    constexpr struct {
        const char* face;
        const char* text;
        const char* languages;
    } Pages[] = {
        { "FreeSerif.otf:hebrew", "יום אחד לא נמצאו המשקפיים\nהילדים חיפשו בארונות ומתחת", "Hebrew,Arabic" },
        { "FreeSerif.otf:arabic", "عاد الأولاد إلى المدرسة\nفي الصباح لكل شخص الحق", "Hebrew,Arabic" },
        { "wqy-microhei.ttc", "次にpackage managerを使って12個の設定を変更します。", "English,Japanese,German" },
        { "PTF55F.ttf", "one of our offices — not the one in Oxford —\nwill be closed for two days",
          "Japanese,English" },
        { "PTF55F.ttf", "Комиссия собралась во вторник\nи решила починить крышу", "English,Chinese,Russian" },
        // The other script needs words of its own.
        { "PTF55F.ttf", "Agnes Moreau 1 1 10 11\nTom Ashford 1 120 2 120\nKarl Brandt 1 11 120 3\nHugo Stern 1 2 120 1",
          "English,Arabic" },
        { "wqy-microhei.ttc", "三个苹果яблоко\n我喜欢葡萄виноград\n昨天的草莓клубника", "English,Chinese,Russian" },
    };
    for (const auto& [face, text, languages] : Pages) {
        const std::u16string page = Vsk::FromUtf8(text);
        DumpImage(RenderText(CTypeface(face), std::u32string(page.begin(), page.end()), { .margin = 60 }).image,
                  folder / "page.pbm");
        EXPECT_THAT(Shell(std::string("kestrel page.pbm -l ") + languages), FieldsAre(0, text + std::string("\n"), ""))
            << languages;
    }
}

TEST_F(Program, ReadsEachPassageOfAPageInItsOwnScript)
{
    constexpr std::pair<const char*, std::string_view> Passages[] = {
        { "PTF55F.ttf", "The committee met on Tuesday and agreed\nto repair the roof before winter.\n" },
        { "FreeSerif.otf:hebrew", "יום אחד לא נמצאו המשקפיים\nהילדים חיפשו בארונות ומתחת\n" },
        { "FreeSerif.otf:arabic", "عاد الأولاد إلى المدرسة\nفي الصباح لكل شخص الحق\n" },
    };
    const CPix page = Own(pixCreate(1400, 900, 1));
    std::string text;
    // The place of the next passage is kept in top, which grows by the height of each rendered
    // part, so the passages stand below one another without overlap. The file passage.pbm is
    // overwritten in each round.
    for (int top = 0; const auto& [face, passage] : Passages) {
        const std::u16string letters = Vsk::FromUtf8(passage);
        DumpImage(RenderText(CTypeface(face), std::u32string(letters.begin(), letters.end()), { .margin = 60 }).image,
                  folder / "passage.pbm");
        const CPix part = Load("passage.pbm");
        pixRasterop(page.get(), 0, top, pixGetWidth(part.get()), pixGetHeight(part.get()), PIX_PAINT, part.get(), 0, 0);
        top += pixGetHeight(part.get());
        // A passage ends in a line end already, so the one put before the next makes an empty
        // line. The program is thus expected to mark the change of passage with an empty line.
        text += (text.empty() ? "" : "\n") + std::string(passage);
    }
    pixWrite((folder / "page.png").c_str(), page.get(), IFF_PNG);
    EXPECT_THAT(Shell("kestrel page.png -l English,Hebrew,Arabic"), FieldsAre(0, text, ""));
}

TEST_F(Program, TellsLettersFromFiguresInCodesAndAmounts)
{
    // Letters and figures stand side by side within one word: the O of CO2 and YO31 is a letter,
    // though a figure follows it, and the 8 of 8SW is a figure before an S.
    constexpr std::string_view Text = "Less CO2 and NO2 in York YO31 8SW for £1.2m or €1.4m\n";
    for (const char* face : { "LiberationSans-Regular.ttf", "Lato-Regular.ttf" }) {
        const std::u16string text = Vsk::FromUtf8(Text);
        DumpImage(RenderText(CTypeface(face), std::u32string(text.begin(), text.end()), { .margin = 60 }).image,
                  folder / "page.pbm");
        EXPECT_EQ(Shell("kestrel page.pbm").output, Text) << face;
    }
}

TEST_F(Program, ReadsPostcodesInATable)
{
    // Six spaces part the columns in print, and one space is expected in the text. The postcodes
    // have a space of their own, which must come out no differently.
    Print("page.pbm", U"12/10      110      NR1 4QP      1.75\n"
                      U"11/11      117      BS1 6HA      2.10\n"
                      U"21/10      121      YO1 7HH      3.11\n"
                      U"13/12      711      OX16 5TH      4.01");
    EXPECT_EQ(Shell("kestrel page.pbm").output, "12/10 110 NR1 4QP 1.75\n"
                                                "11/11 117 BS1 6HA 2.10\n"
                                                "21/10 121 YO1 7HH 3.11\n"
                                                "13/12 711 OX16 5TH 4.01\n");
}

TEST_F(Program, TellsTheLetterBeforeAColonFromAOne)
{
    Print("page.pbm", U"In June V:211, I:354\nIn July V:311, I:983\nBefore 1:15");
    EXPECT_EQ(Shell("kestrel page.pbm").output, "In June V:211, I:354\nIn July V:311, I:983\nBefore 1:15\n");
}

TEST_F(Program, ReadsEachOfTheFiveLanguages)
{
    // BOTH fills two entries from one literal: the characters to print, and the same text in UTF-8
    // with the line end that the program adds. The languages are given by name, by short codes and
    // as a list, so the ways of naming them are tried as well.
    const std::tuple<const char*, std::u32string_view, std::string_view> cases[] = {
#define BOTH(text) U##text, text "\n"
        { "English", BOTH("In 1865 the little girl followed a White\nRabbit, and fell down a very deep well.") },
        { "de", BOTH("Die Straße führt über den Fluss zu\neinem schönen Haus mit großen Bäumen.") },
        { "fra", BOTH("Le garçon était déjà parti à la\nfête avec son frère et leur mère.") },
        { "spanish", BOTH("El niño pequeño caminó después\npor la montaña con su tía María.") },
        { "ru,en", BOTH("Все счастливые семьи похожи друг на друга,\nкаждая несчастливая семья живёт иначе.") },
#undef BOTH
    };
    for (const auto& [language, text, expected] : cases) {
        Print("page.pbm", text);
        EXPECT_THAT(Shell(std::string("kestrel page.pbm -l ") + language), FieldsAre(0, expected, ""));
    }
}

TEST_F(Program, ReadsHebrewThaiAndArabicInTheOrderOfTyping)
{
    // The Arabic case leaves knownWords at its default, so its file of words is empty, and the
    // program has to accept that too.
    struct Case {
        const char* languages;
        const char* face;
        std::string text;
        const char* knownWords = "";
    };
    const Case cases[] = {
        // Final forms, brackets that are printed mirrored, a number, and a Latin phrase before the full stop.
        { "he,en", "FreeSerif.otf:hebrew", "בשנת 1897 נפתח (בעיר קטנה) כנס גדול על Free Software.", "נפתח גדול" },
        // Marks on three floors, a tone over sara am, a mark beside an ascender, and both kinds of digits.
        { "th", "Laksaman.otf:thai", "ผู้ใหญ่ดื่มน้ำที่ป่าไม้ ๒๕ วัน และทำงาน 48 ปี", "ผู้ใหญ่ ดื่ม น้ำ ที่ ป่าไม้ และ ทำงาน" },
        // All four forms, lam-alef, dots and hamza on both sides, and both kinds of digits.
        { "ar", "FreeSerif.otf:arabic", "جاء الأولاد إلى المدرسة عام 1948، ومعهم ٣٥ كتابا" },
    };
    for (const auto& [languages, face, text, knownWords] : cases) {
        const std::u16string letters = Vsk::FromUtf8(text);
        const CRenderedText rendered = RenderText(CTypeface(face), std::u32string(letters.begin(), letters.end()),
                                                  { .pointSize = 16, .inkSpread = 0.5F, .margin = 60 }, TypicalScan(1));
        DumpImage(rendered.image, folder / "page.pbm");
        // The stream is a temporary that closes at the end of this statement, so the words are on
        // disk before the program starts. Opening it also empties the file of the case before.
        std::ofstream(folder / "words") << knownWords;
        EXPECT_THAT(Shell(std::string("kestrel page.pbm --words words -l ") + languages),
                    FieldsAre(0, text + '\n', testing::_));
    }
}

TEST_F(Program, ADotBelowGoesWithItsOwnLineHoweverTightTheyStand)
{
    // The same line is printed three times, and sort -u folds the result to one line only if all
    // three were read alike. A dot that went to the line below would spoil two lines and leave
    // more than one in the output.
    const std::u32string_view text = U"một thư mục được chọn ở mọi cửa sổ\nmột thư mục được chọn ở mọi cửa sổ\n"
                                     U"một thư mục được chọn ở mọi cửa sổ";
    DumpImage(RenderText(CTypeface("Lato-Regular.ttf"), text, { .lineSpacing = 1.9F, .margin = 60 }).image,
              folder / "page.pbm");
    EXPECT_EQ(Shell("kestrel page.pbm -l vi | sort -u").output, "một thư mục được chọn ở mọi cửa sổ\n");
}

TEST_F(Program, TellsTheCaseOfVietnameseLettersByTheirHeight)
{
    // Letters such as c, o, s, v and x have the same shape in both cases, so their height has to
    // decide. The text has them at the start of sentences, inside words and alone in v.v.
    const std::u32string_view text = U"Các vị có xe sẽ sang sông.\nỦy ban xem sách, v.v.\nBên hồ, ở Đồng Hới.";
    DumpImage(RenderText(CTypeface("GentiumBookPlus-Regular.ttf"), text, { .margin = 60 }, TypicalScan(1)).image,
              folder / "page.pbm");
    EXPECT_EQ(Shell("kestrel page.pbm -l vi").output,
              "Các vị có xe sẽ sang sông.\nỦy ban xem sách, v.v.\nBên hồ, ở Đồng Hới.\n");
}

TEST_F(Program, ReadsBilevelPrintWhoseHairlinesHaveBroken)
{
    // The last entry is the inkSpread for the renderer, above zero for the Hebrew page and below
    // zero for the Arabic one. BOTH ends in its second literal, so the comma and the number after
    // it complete the tuple.
    const std::tuple<const char*, const char*, std::u32string_view, std::string_view, float> cases[] = {
#define BOTH(text) U##text, text "\n"
        { "he", "FreeSerif.otf:hebrew", BOTH("כל אדם זכאי לחירות הדעה והביטוי\nכל אדם זכאי לחירות הדעה והביטוי"),
          0.2F },
        { "ar", "FreeSerif.otf:arabic", BOTH("عاد الأولاد إلى المدرسة\nلكل شخص الحق في حرية التعبير"), -0.6F },
#undef BOTH
    };
    for (const auto& [language, face, text, expected, inkSpread] : cases) {
        DumpImage(
            RenderText(CTypeface(face), text, { .pointSize = 11, .inkSpread = inkSpread, .margin = 60 }, TypicalScan(1))
                .image,
            folder / "page.pbm");
        EXPECT_EQ(Shell(std::string("kestrel page.pbm -l ") + language).output, expected);
    }
}

TEST_F(Program, FaintHebrewStemsAreNotThePrintOfTheOtherSide)
{
    const std::u32string_view text = U"כל אדם זכאי לחירות הדעה והביטוי\nובכלל זה החירות להחזיק בדעות";
    // The page is drawn three times too large, since it is scaled down by 3 next: 36 points become
    // 12 and the margin of 180 becomes 60. The scaling turns black and white into shades of gray.
    DumpImage(RenderText(CTypeface("FreeSerif.otf:hebrew"), text, { .pointSize = 36, .margin = 180 }).image,
              folder / "page.pbm");
    CPix gray = Own(pixScaleToGray3(Load("page.pbm").get()));
    // A reach of 1 on both sides makes a box of 3 by 3 pixels. Four rounds of it spread thin stems
    // over their surroundings, so that they turn pale like print that shines through from the
    // back.
    for (int blur = 0; blur < 4; ++blur)
        gray = Own(pixBlockconvGray(gray.get(), nullptr, 1, 1));
    pixWrite((folder / "page.png").c_str(), gray.get(), IFF_PNG);
    EXPECT_THAT(Shell("kestrel page.png -l Hebrew").output,
                "כל אדם זכאי לחירות הדעה והביטוי\nובכלל זה החירות להחזיק בדעות\n");
}

TEST_F(Program, HebrewColumnsGoFromRightToLeft)
{
    const CPix page = Own(pixCreate(2100, 800, 1));
    // Prints a column of eight lines, the longer and the shorter one by turns, with its right edge
    // at the given place. The left edge follows from the width of the rendered part, as lines that
    // run from right to left are flush on the right.
    const auto print = [&](std::u32string line, std::u32string shorter, int right) {
        const std::u32string rows = line + U'\n' + shorter + U'\n';
        DumpImage(RenderText(CTypeface("LiberationSans-Regular.ttf:hebrew"), rows + rows + rows + rows,
                             { .lineSpacing = 2.2F })
                      .image,
                  folder / "part.pbm");
        const CPix part = Load("part.pbm");
        Paint(page, part, right - WidthOf(part), 100);
    };
    print(U"ראשון הוא הטור אשר עומד מימין לכל", U"והוא נקרא תמיד לפני חברו", 2000);
    print(U"אחרון הוא הטור אשר עומד משמאל לו", U"והוא נקרא תמיד אחרי חברו", 1100);
    pixWrite((folder / "page.png").c_str(), page.get(), IFF_PNG);

    // The first word marks the right column and the second the left one, four times each. The uniq
    // folds equal neighbours, so two lines remain only if the right column is read to its end
    // first; reading straight across would let the words alternate.
    EXPECT_THAT(Shell("kestrel page.png -l Hebrew | grep -o -e ראשון -e אחרון | uniq").output, "ראשון\nאחרון\n");
    // One paragraph is expected for each column, and both have to carry the direction.
    EXPECT_THAT(Shell("kestrel page.png -l Hebrew --format hocr | grep -c 'ocr_par.* dir=\"rtl\"'").output, "2\n");
}

TEST_F(Program, WordsOfWideSetLettersHoldTogether)
{
    // A command in a monospaced face within a line of ordinary print, under a spaced-out heading.
    const CPix page = Own(pixCreate(2400, 500, 1));
    // The place called top is that of the base line, as the base line of the rendered text is
    // taken off it, so two faces of different height stand on one line. The result is the right
    // edge of the text on the page, where the next piece can begin.
    const auto print = [&](const char* face, std::u32string_view text, int left, int top, float tracking = 0) {
        const CTypesetting typesetting{ .tracking = tracking };
        const CRenderedText rendered = RenderText(CTypeface(face), text, typesetting, TypicalScan(1));
        DumpImage(rendered.image, folder / "part.pbm");
        Paint(page, Load("part.pbm"), left, top - rendered.lines[0].baseLine);
        return left + rendered.lines[0].box.right;
    };
    print("LiberationSerif-Regular.ttf", U"GENERAL INDEX", 100, 120, 0.8F);
    // The command starts at the right edge of the words before it. The expected text has one space
    // between the two and none inside the command, though its letters are set wider than those
    // around it.
    for (const int top : { 250, 320 }) {
        const int right = print("LiberationSerif-Regular.ttf", U"the files are kept under the name", 100, top);
        print("LiberationMono-Regular.ttf", U"/usr/share/Makefile.tar.gz", right, top);
    }
    pixWrite((folder / "page.png").c_str(), page.get(), IFF_PNG);
    EXPECT_THAT(Shell("kestrel page.png").output,
                testing::AllOf(testing::StartsWith("GENERAL INDEX\n"), HasSubstr("name /usr/share/Makefile.tar.gz\n")));
}

TEST_F(Program, ReadsPrintThatFadesAcrossThePageAndKeepsItsDots)
{
    // The stops in 7.42 and 0.42 have to survive even where the ink is pale. The row of dashes is
    // there to be left out, so the expected text has no second line.
    Print("page.pbm",
          U"the total of the bill comes to 7.42 and the tax to 0.42\n- - - - - - - - - - - - - - - - - - - -");
    const CPix gray = Own(pixScaleToGray3(Load("page.pbm").get()));
    for (int y = 0; y < HeightOf(gray); ++y) {
        for (int x = 0; x < WidthOf(gray); ++x) {
            l_uint32 shade = 0;
            pixGetPixel(gray.get(), x, y, &shade);
            // The ink falls from full strength at the left edge to about 0.4 at the right. Black
            // thus becomes 220 - 178.5, cut to 41, on the left and about 148 on the right, while
            // the paper is 220 throughout, so one threshold near the dark end would lose the right
            // side.
            const double fading = 1 - 0.6 * x / WidthOf(gray);
            pixSetPixel(gray.get(), x, y, l_uint32(220 - 0.7 * fading * (255 - shade)));
        }
    }
    pixWrite((folder / "page.png").c_str(), gray.get(), IFF_PNG);
    EXPECT_THAT(Shell("kestrel page.png"),
                FieldsAre(0, "the total of the bill comes to 7.42 and the tax to 0.42\n", ""));
}

TEST_F(Program, AStreakDownThePageTakesNoLettersWithIt)
{
    std::string text = "the harbour lay quiet when\nwe came round the point and\nnobody looked up from the nets\n"
                       "that hung out to dry in rows\nalong the wall of the old inn\n";
    text += text;
    Print("page.pbm", std::u32string(text.begin(), text.end()));
    const CPix page = Load("page.pbm");
    // Four streaks, at 150, 290, 430 and 570, each two pixels wide and as high as the page. They
    // cut through letters, and the text must still come out complete.
    for (int x = 150; x < 700; x += 140)
        pixRasterop(page.get(), x, 0, 2, HeightOf(page), PIX_SET, nullptr, 0, 0);
    pixWrite((folder / "page.png").c_str(), page.get(), IFF_PNG);
    EXPECT_EQ(Shell("kestrel page.png").output, text);
}

TEST_F(Program, TheOverhangOfALetterMakesNoColonOfAStop)
{
    // A y stands before each of the four stops, and its arm reaches out above the stop. The page
    // is drawn at 900 and scaled down by 3, which leaves 300 with gray edges.
    const CRenderedText text =
        RenderText(CTypeface("PTS56F.ttf"), U"Go by. Every day. Try. Sky.", { .resolution = 900 });
    DumpImage(text.image, folder / "page.pbm");
    pixWrite((folder / "page.png").c_str(), Own(pixScaleToGray3(Load("page.pbm").get())).get(), IFF_PNG);
    EXPECT_EQ(Shell("kestrel page.png").output, "Go by. Every day. Try. Sky.\n");
}

TEST_F(Program, ReadsEveryFormatAndEveryPageOfATiff)
{
    Print("a.pbm", U"the first page of the book");
    Print("b.pbm", U"and then the second page");
    const CPix gray = Own(pixConvertTo8(Load("a.pbm").get(), false));
    pixWrite((folder / "a.jpg").c_str(), gray.get(), IFF_JFIF_JPEG);
    pixWrite((folder / "a.png").c_str(), Own(pixConvertTo32(gray.get())).get(), IFF_PNG);
    // The mode "w" starts the file anew and "a" adds a second page to it, so the order of these
    // two lines is the order of the pages.
    pixWriteTiff((folder / "book.tif").c_str(), Load("a.pbm").get(), IFF_TIFF_G4, "w");
    pixWriteTiff((folder / "book.tif").c_str(), Load("b.pbm").get(), IFF_TIFF_G4, "a");

    for (const char* command : { "kestrel a.jpg", "kestrel a.png", "kestrel - <a.png" })
        EXPECT_THAT(Shell(command), FieldsAre(0, "the first page of the book\n", ""));
    // Pages are parted by a form feed, with none after the last.
    EXPECT_THAT(Shell("kestrel book.tif"),
                FieldsAre(0, "the first page of the book\n\fand then the second page\n", ""));
    // Both a.pbm and a.png would give a.txt, so the second gets a number instead of replacing the
    // first. Reading b.txt shows that the texts went to the right names.
    EXPECT_THAT(Shell("kestrel a.pbm a.png b.pbm -o texts && ls texts && cat texts/b.txt"),
                FieldsAre(0, "a-2.txt\na.txt\nb.txt\nand then the second page\n", ""));
}

TEST_F(Program, ReadsTheTilesOfAnArchive)
{
    Print("page.pbm", U"kept in small squares for a quick look at any part of the page");
    const CPix page = Load("page.pbm");
    constexpr int Side = 256;
    TIFF* const tiff = TIFFOpen((folder / "tiles.tif").c_str(), "w");
    // The same page is written twice, the second time marked as a reduced copy. Such a copy must
    // be passed over, or the text would come out twice.
    for (const int kind : { 0, FILETYPE_REDUCEDIMAGE }) {
        TIFFSetField(tiff, TIFFTAG_SUBFILETYPE, kind);
        TIFFSetField(tiff, TIFFTAG_IMAGEWIDTH, WidthOf(page));
        TIFFSetField(tiff, TIFFTAG_IMAGELENGTH, HeightOf(page));
        TIFFSetField(tiff, TIFFTAG_TILEWIDTH, Side);
        TIFFSetField(tiff, TIFFTAG_TILELENGTH, Side);
        TIFFSetField(tiff, TIFFTAG_BITSPERSAMPLE, 8);
        TIFFSetField(tiff, TIFFTAG_PHOTOMETRIC, PHOTOMETRIC_MINISBLACK);
        for (int top = 0; top < HeightOf(page); top += Side) {
            for (int left = 0; left < WidthOf(page); left += Side) {
                std::vector<uint8_t> tile;
                // Place counts through the tile row by row: with a side of 256, place 300 is
                // column 44 of row 1. The tiles at the right and lower edge reach beyond the page,
                // where isBlack stays 0 and the tile is filled with white.
                for (int place = 0; place < Side * Side; ++place) {
                    l_uint32 isBlack = 0;
                    pixGetPixel(page.get(), left + place % Side, top + place / Side, &isBlack);
                    tile.push_back(isBlack ? 0 : 255);
                }
                TIFFWriteTile(tiff, tile.data(), left, top, 0, 0);
            }
        }
        // Ends the directory of this picture, so that the fields set in the next round belong to a
        // new one.
        TIFFWriteDirectory(tiff);
    }
    TIFFClose(tiff);
    EXPECT_THAT(Shell("kestrel tiles.tif"),
                FieldsAre(0, "kept in small squares for a quick look at any part of the page\n", ""));
}

TEST_F(Program, ReadsPrintOnTransparentPaper)
{
    Print("page.pbm", U"nothing behind the letters");
    const CPix page = Load("page.pbm");
    pixWrite((folder / "page.png").c_str(), Own(pixConvertTo8(page.get(), false)).get(), IFF_PNG);
    // The signature takes 8 bytes, and the first chunk 4 for its length, 4 for its name, 13 of
    // data and 4 for its checksum, 33 together. The chunk on transparency has to stand behind it
    // and before the pixels.
    constexpr size_t HeaderSize = 33;
    // The length of 14 is given because the bytes contain zeros, at which a plain C string would
    // end.
    const std::string whiteIsTransparent("\0\0\0\2tRNS\0\xFF\x5B\x91\x22\xB5", 14);
    std::ofstream(folder / "shade.png") << ReadFile(folder / "page.png").insert(HeaderSize, whiteIsTransparent);

    // A plane that is all black, and one that tells where the ink is.
    TIFF* const tiff = TIFFOpen((folder / "planes.tif").c_str(), "w");
    const uint16_t transparency[] = { EXTRASAMPLE_UNASSALPHA };
    TIFFSetField(tiff, TIFFTAG_IMAGEWIDTH, WidthOf(page));
    TIFFSetField(tiff, TIFFTAG_IMAGELENGTH, HeightOf(page));
    TIFFSetField(tiff, TIFFTAG_BITSPERSAMPLE, 8);
    // Two samples for each pixel, of which EXTRASAMPLES declares the second as transparency.
    // Stored as separate planes, they are written one whole plane after the other below.
    TIFFSetField(tiff, TIFFTAG_SAMPLESPERPIXEL, 2);
    TIFFSetField(tiff, TIFFTAG_EXTRASAMPLES, 1, transparency);
    TIFFSetField(tiff, TIFFTAG_PLANARCONFIG, PLANARCONFIG_SEPARATE);
    TIFFSetField(tiff, TIFFTAG_PHOTOMETRIC, PHOTOMETRIC_MINISBLACK);
    std::vector<uint8_t> row(WidthOf(page));
    for (const int plane : { 0, 1 }) {
        for (int y = 0; y < HeightOf(page); ++y) {
            for (int x = 0; x < WidthOf(page); ++x) {
                l_uint32 isBlack = 0;
                pixGetPixel(page.get(), x, y, &isBlack);
                // Plane 0 is 0 throughout, which is black here. Plane 1 is 255 under the ink and 0
                // elsewhere, so the letters appear only when the transparent parts are laid on
                // white paper; without that the page is solid black.
                row[x] = plane == 1 && isBlack ? 255 : 0;
            }
            TIFFWriteScanline(tiff, row.data(), y, plane);
        }
    }
    TIFFClose(tiff);
    EXPECT_THAT(Shell("kestrel shade.png planes.tif"),
                FieldsAre(0, "nothing behind the letters\n\fnothing behind the letters\n", ""));
}

TEST_F(Program, TurnsAPhotographAsTheCameraWasHeld)
{
    Print("page.pbm", U"a page from the camera");
    // How the picture was turned before the camera noted the orientation, in either order of bytes.
    const std::tuple<bool, int, std::string> cases[] = {
        { false, 3, std::string("MM\0*\0\0\0\x8\0\x1\x1\x12\0\x3\0\0\0\x1\0\x6\0\0\0\0\0\0", 26) },
        { true, 1, std::string("II*\0\x8\0\0\0\x1\0\x12\x1\x3\0\x1\0\0\0\x5\0\0\0\0\0\0\0", 26) },
    };
    // The picture is turned and mirrored the way the camera held it, and the notes tell how to
    // undo that. In the first case three quarter turns have been made, and one more brings the
    // page upright.
    for (const auto& [isMirrored, quarters, notes] : cases) {
        CPix pix = Own(pixRotateOrth(Own(pixConvertTo8(Load("page.pbm").get(), false)).get(), quarters));
        if (isMirrored)
            pix = Own(pixFlipLR(nullptr, pix.get()));
        pixWrite((folder / "plain.jpg").c_str(), pix.get(), IFF_JFIF_JPEG);
        // The length in the segment, hexadecimal 22 or 34, counts its own 2 bytes, 6 for the name
        // and 26 for the notes. The literal is broken before Exif because the E is a hexadecimal
        // digit and would be drawn into the escape.
        const std::string segment = std::string("\xFF\xE1\0\x22"
                                                "Exif\0\0",
                                                10)
                                    + notes;
        // The segment goes behind the first 2 bytes, the marker that opens a JPEG file, and so
        // before the other segments.
        std::ofstream(folder / "photo.jpg") << ReadFile(folder / "plain.jpg").insert(2, segment);
        EXPECT_THAT(Shell("kestrel photo.jpg"), FieldsAre(0, "a page from the camera\n", ""));
    }
}

TEST_F(Program, ReadsTheInksOfAPrinter)
{
    Print("page.pbm", U"ready for the press");
    const CPix page = Load("page.pbm");
    jpeg_compress_struct jpeg;
    jpeg_error_mgr errors;
    // The error manager has to be in place before the compressor is created, since creating it may
    // already report an error through it.
    jpeg.err = jpeg_std_error(&errors);
    jpeg_create_compress(&jpeg);
    const std::unique_ptr<FILE, int (*)(FILE*)> file(std::fopen((folder / "inks.jpg").c_str(), "wb"), std::fclose);
    jpeg_stdio_dest(&jpeg, file.get());
    jpeg.image_width = WidthOf(page);
    jpeg.image_height = HeightOf(page);
    jpeg.input_components = 4;
    // The colour space has to be set before jpeg_set_defaults, which chooses the stored format by
    // it.
    jpeg.in_color_space = JCS_CMYK;
    jpeg_set_defaults(&jpeg);
    jpeg_start_compress(&jpeg, TRUE);
    for (int y = 0; y < HeightOf(page); ++y) {
        // This format keeps them inverted.
        std::vector<JSAMPLE> row(4 * size_t(WidthOf(page)), 255);
        for (int x = 0; x < WidthOf(page); ++x) {
            l_uint32 isBlack = 0;
            pixGetPixel(page.get(), x, y, &isBlack);
            // The fourth of the four inks is black, so pixel 2 has it at place 11. The other three
            // stay at 255, which is no ink in the inverted form; a letter is thus printed in black
            // ink alone.
            row[4 * x + 3] = isBlack ? 0 : 255;
        }
        // The library takes an array of pointers to rows, and the address of start serves as an
        // array of one.
        JSAMPROW start = row.data();
        jpeg_write_scanlines(&jpeg, &start, 1);
    }
    jpeg_finish_compress(&jpeg);
    jpeg_destroy_compress(&jpeg);
    // The file is closed only at the end of the test, after the program has read it, so whatever
    // is still buffered has to be written out here.
    std::fflush(file.get());
    EXPECT_THAT(Shell("kestrel inks.jpg"), FieldsAre(0, "ready for the press\n", ""));
}

TEST_F(Program, ADamagedPageOfATiffLeavesTheOthers)
{
    Print("page.pbm", U"this one is good");
    // The first round starts the file and the other two add to it, which makes three equal pages.
    for (const char* mode : { "w", "a", "a" })
        pixWriteTiff((folder / "book.tif").c_str(), Load("page.pbm").get(), IFF_TIFF_ZIP, mode);
    std::string bytes = ReadFile(folder / "book.tif");
    // The directory has 2 bytes for the number of its fields, then 12 bytes for each field, then
    // the place of the next directory. The single byte read as the number is its low one, in a
    // file with the low byte first. With 14 fields, 168 bytes are cleared from the third byte on,
    // and the way to page 3 stays intact.
    const size_t second = CTiffDirectories(bytes).FindAll().at(1);
    // The fields, but not their number, which leads to the next page.
    std::fill_n(bytes.begin() + ptrdiff_t(second) + 2, 12 * bytes[second], '\0');
    std::ofstream(folder / "book.tif") << bytes;
    // The exit code tells of the failure though two pages were read. The message counts pages from
    // 1, so the second directory is page 2.
    EXPECT_THAT(Shell("kestrel book.tif"), FieldsAre(1, "this one is good\n\fthis one is good\n",
                                                     MatchesRegex("kestrel: book.tif: page 2: [^\n]+\n")));
}

TEST_F(Program, ABadInputGetsOneLineAndTheOthersAreStillRead)
{
    Print("good.pbm", U"this one is good");
    pixWrite((folder / "good.png").c_str(), Load("good.pbm").get(), IFF_PNG);
    // The file called short is a PNG cut off after 200 bytes. The one called huge promises 99999
    // by 99999 pixels but has a single byte of them, so it must be refused without trust in its
    // header.
    Shell(": >empty; echo 'plain text, no image' >text; head -c 200 good.png >short; printf 'P4 99999 99999\\n.' "
          ">huge; mkdir folder");
    // The bad input comes first, so the good one is read after the failure. No form feed stands
    // before its text, as a failed input leaves no empty page behind.
    for (const std::string name : { "missing", "empty", "text", "short", "huge", "folder" })
        EXPECT_THAT(Shell("kestrel " + name + " good.pbm"),
                    FieldsAre(1, "this one is good\n", MatchesRegex("kestrel: " + name + ": [^\n]+\n")));
    // The exit code 2 and the empty output are those of ls, which finds no file to list: the
    // failed run must not leave a text.txt. The input itself has no dot in its name and so does
    // not match.
    EXPECT_THAT(Shell("kestrel text -o text.txt; ls text.*"), FieldsAre(2, "", testing::_))
        << "a failure is not an empty page";
}

TEST_F(Program, OtherFailuresGetOneLineAndTheirExitCode)
{
    Print("page.pbm", U"some words to read");
    // Code 2 stands for a command that cannot be carried out as given, such as an unknown language
    // or an output that cannot be made. Code 1 is for what fails later: /dev/full can be opened,
    // and only writing to it fails.
    const std::pair<const char*, int> cases[] = {
        { "", 2 },
        { "page.pbm -l Klingon", 2 },
        { "page.pbm --set Nothing=1", 2 },
        { "page.pbm --set DisableRecognizerTips=maybe", 2 },
        { "page.pbm --type cursive", 2 },
        { "page.pbm -o missing/page.txt", 2 },
        { "page.pbm -o /proc/page.txt", 2 },
        { "page.pbm page.pbm -o /proc", 2 },
        { "page.pbm --words missing", 1 },
        { "page.pbm --words page.pbm", 1 },
        { "page.pbm --set DataFolder=missing", 1 },
        { "page.pbm -o /dev/full", 1 },
        { "page.pbm >/dev/full", 1 },
    };
    for (const auto& [arguments, exitCode] : cases)
        EXPECT_THAT(Shell(std::string("kestrel ") + arguments),
                    FieldsAre(exitCode, "", MatchesRegex("kestrel: [^\n]+\n")))
            << arguments;
}

TEST_F(Program, NoOutputReplacesAnInputOrAnImage)
{
    Print("a.pbm", U"P1 and some words");
    // The sums are taken before the runs, over the images, the words and the folder of texts. The
    // folder has an image under the name b.txt, the very name that the text of b.pbm would get.
    Shell("cp a.pbm b.pbm; ln -s a.pbm link; echo word >words; echo '%PDF-1.4 and so on' >c.pdf;"
          "mkdir texts; cp a.pbm texts/b.txt; cksum *.p* words texts/* >sums");
    // The same file is reached by another spelling, through a link, through standard input and as
    // the list of words. In the last case the text of a.pbm would have a free name, but the whole
    // run is refused, as one of its outputs is not allowed.
    for (const std::string arguments : { "a.pbm -o ./a.pbm", "a.pbm -o link", "a.pbm -o b.pbm", "a.pbm -o c.pdf",
                                         "- -o a.pbm <a.pbm", "a.pbm --words words -o words", "a.pbm b.pbm -o texts" })
        EXPECT_THAT(Shell("kestrel " + arguments), FieldsAre(2, "", MatchesRegex("kestrel: [^\n]+ replace [^\n]+\n")))
            << arguments;
    // The sums are formed over the same patterns again, so a new file in texts would show as well
    // as a changed one. This proves that nothing was written before the refusal.
    EXPECT_EQ(Shell("cksum *.p* words texts/* | cmp sums").exitCode, 0);
    // The old text begins with P1 as an image may, yet it is a text and may be replaced, if with a
    // warning.
    EXPECT_THAT(Shell("echo 'P1 and an older text' >a.txt; kestrel a.pbm -o a.txt"),
                FieldsAre(0, "", HasSubstr("warning: a.txt will be replaced")));
}

TEST_F(Program, AnOutputWithoutExtensionIsAFolderHoweverManyTheInputs)
{
    Print("a.pbm", U"the first text");
    Print("b.pbm", U"the second text");
    // The first run makes the folder, and the second writes the same text to the same name, which
    // passes without a warning. The later checks build on the files that this one leaves in texts.
    EXPECT_THAT(Shell("for i in 1 2; do kestrel a.pbm -o texts; done; kestrel b.pbm -o texts; cat texts/*"),
                FieldsAre(0, "the first text\nthe second text\n", ""));
    // A name with an extension is one file for all inputs, with a form feed between their texts.
    EXPECT_THAT(Shell("kestrel a.pbm b.pbm -o all.txt; cat all.txt"),
                FieldsAre(0, "the first text\n\fthe second text\n", ""));
    // The same text is replaced without a word, but neither one of another page nor one that somebody has worked on.
    EXPECT_THAT(Shell("mkdir more; cp b.pbm more/a.pbm; kestrel more/a.pbm -o texts; kestrel a.pbm -o texts").errors,
                MatchesRegex("(kestrel: warning: texts/a.txt [^\n]+\n){2}"));
    // The added line makes texts/a.txt differ from what the program wrote, so replacing it gives
    // one warning. The text of b.pbm is unchanged since the first check and gets none.
    EXPECT_THAT(Shell("echo corrected >>texts/a.txt; kestrel a.pbm b.pbm -o texts; cat texts/a.txt"),
                FieldsAre(0, "the first text\n", MatchesRegex("kestrel: warning: texts/a.txt [^\n]+\n")));
}

TEST_F(Program, ATextThatAnotherRunHasWrittenMeanwhileIsNotLost)
{
    // Both runs are to write texts/page.txt. Opening a pipe for writing waits until somebody opens
    // it for reading, so the exec below returns only when the slow run has reached its input, and
    // the quick run then finishes in between.
    Print("page.pbm", U"the first text");
    // This goes into the pipe after the quick run has ended, and closing descriptor 3 gives the
    // slow run the end of its input. It must then exit with 1 and leave the text of the other run
    // in place.
    Print("late.pbm", U"the second text");
    // The slow run has begun when its input is opened.
    EXPECT_THAT(Shell("mkdir slow; mkfifo slow/page.pbm; kestrel slow/page.pbm -o texts & exec 3>slow/page.pbm;"
                      "kestrel page.pbm -o texts; cat late.pbm >&3; exec 3>&-; wait $!; echo $?; cat texts/*"),
                FieldsAre(0, "1\nthe first text\n", MatchesRegex("kestrel: texts/page.txt: another [^\n]+\n")));
}

TEST_F(Program, ATextBeyondTheLimitForFilesFailsLikeOneForAFullDisk)
{
    // The limit is set in a subshell and so ends with it. The output goes through cat, which runs
    // outside the limit, because the message itself could not be written to a file otherwise. The
    // last code comes from ls, which must find no text.txt left behind.
    Print("page.pbm", U"a text");
    EXPECT_THAT(Shell("(ulimit -f 0; kestrel page.pbm -o text.txt 2>&1; echo $?) | cat; ls text*"),
                FieldsAre(testing::Ne(0), "kestrel: text.txt: File too large\n1\n", testing::_));
}

TEST_F(Program, APageThatDoesNotLieUprightHasFailed)
{
    const char* const small = "This small picture has\nno more than six lines,\nand each of them is short.\n"
                              "So nobody can read a word\nof it without turning\nthe sheet of paper.\n";
    std::u32string large;
    // Two lines are added in each of six rounds, so the large page has twelve lines against the
    // six of the small one.
    for (int line = 0; line < 6; ++line)
        large +=
            U"the sisters sat on the bank and had nothing to do,\nso they went to see the other side of the garden\n";
    Print("small.pbm", std::u32string(small, small + std::strlen(small)));
    Print("large.pbm", large);
    // The number of quarter turns and the words expected for it. One and three are both called
    // lying on the side, so the message does not tell which side.
    const std::pair<int, const char*> cases[] = { { 1, "lies on its side" },
                                                  { 2, "is upside down" },
                                                  { 3, "lies on its side" } };
    for (const char* page : { "small.pbm", "large.pbm" }) {
        for (const auto& [quarters, fault] : cases) {
            pixWrite((folder / "turned.png").c_str(), Own(pixRotateOrth(Load(page).get(), quarters)).get(), IFF_PNG);
            // The upright small page follows the turned one in each run, so the output has its
            // text exactly once and nothing of the turned page.
            EXPECT_THAT(Shell("kestrel turned.png small.pbm"),
                        FieldsAre(1, small, std::string("kestrel: turned.png: the page ") + fault + '\n'));
        }
    }
}

TEST_F(Program, NamesTheCommandThatAddsADictionary)
{
    Print("page.pbm", U"god aften");
    // This data folder gets a link to the patterns but no dictionaries, so the language can be
    // read but its dictionary is missing.
    Shell("mkdir plain; ln -s $(dirname '" KESTREL_PROGRAM "')/../share/kestrel/patterns plain");
    // Two pages are read, yet the expression has to match all the messages, so the tip may come
    // only once.
    EXPECT_THAT(Shell("kestrel page.pbm page.pbm -l Croatian --set DataFolder=plain").errors,
                MatchesRegex("kestrel: tip: [^\n]*make dictionary LANGUAGE=Croatian\n"));
}

TEST_F(Program, FailsWhereLinesOfBrokenPrintAreLostButNotWhereThereAreNone)
{
    // Each line starts one letter later than the one above, which makes them all different. The
    // sentence has 79 letters and spaces, so even the last line, from 23 on, still has its full
    // 55.
    std::u32string text;
    for (int line = 0; line < 24; ++line)
        text += std::u32string(U"the garden on the other side of the bridge by the old mill where they met again")
                    .substr(line, 55)
                + U'\n';
    Print("page.pbm", text);
    const CPix crumbs = Load("page.pbm"), boxes = Own(pixCreate(900, 1200, 1));
    // A fixed start gives the same crumbs in each run. The product wraps at 32 bits and its top
    // two bits are 0 to 3, so about three of four cells are cleared. The first value is
    // 1'015'568'748, whose top bits are 0, and that cell stays.
    uint32_t chance = 1;
    for (int y = 0; y < HeightOf(crumbs); y += 3)
        for (int x = 0; x < WidthOf(crumbs); x += 3)
            if ((chance = chance * 1'664'525 + 1'013'904'223) >> 30 != 0)
                pixRasterop(crumbs.get(), x, y, 3, 3, PIX_CLR, nullptr, 0, 0);
    // Twenty rows of eighteen black squares, each 25 pixels wide with gaps of 15 between them.
    // They look like rows of signs, but there is no print that could have been lost.
    for (int y = 100; y < 1100; y += 50)
        for (int x = 100; x < 800; x += 40)
            pixRasterop(boxes.get(), x, y, 25, 25, PIX_SET, nullptr, 0, 0);
    pixWrite((folder / "crumbs.png").c_str(), crumbs.get(), IFF_PNG);
    pixWrite((folder / "boxes.png").c_str(), boxes.get(), IFF_PNG);
    // The one message is about crumbs.png, and the expression leaves no room for a second one, so
    // the boxes have to pass as a page without text.
    EXPECT_THAT(Shell("kestrel crumbs.png boxes.png"),
                FieldsAre(1, "", MatchesRegex("kestrel: crumbs.png: nothing on the page could be read[^\n]*\n")));
}

TEST_F(Program, ReadsNothingOnAnEmptyPageThatTheOtherSideShowsThrough)
{
    std::u32string text;
    for (int line = 0; line < 24; ++line)
        text += U"the garden on the other side of the bridge by the old mill\n";
    Print("page.pbm", text);
    // The print is mirrored, as it appears when seen through the paper from the back.
    const CPix print = Own(pixFlipLR(nullptr, Load("page.pbm").get())), back = Own(pixCreate(1600, 2200, 8));
    uint32_t chance = 1;
    for (const int darkness : { 14, 60 }) {
        for (int y = 0; y < HeightOf(back); ++y)
            for (int x = 0; x < WidthOf(back); ++x) {
                chance = chance * 1'664'525 + 1'013'904'223;
                // The paper is 220 to 225. Where the mirrored print is black, darkness is taken
                // off: 14 gives 206 to 211, hardly below the paper, and 60 gives 160 to 165, which
                // is plain to see and still must not be read.
                pixSetPixel(back.get(), x, y, 220 - IsBlack(print, x, y) * darkness + int(chance >> 16) % 6);
            }
        pixWrite((folder / "back.png").c_str(), back.get(), IFF_PNG);
        EXPECT_THAT(Shell("kestrel back.png"), FieldsAre(0, "", ""));
    }
}

TEST_F(Program, TellsOfPrintThatItCouldNotReadButBelievesShortPages)
{
    Print("page.pbm", U"Пожилая женщина медленно шла вдоль берега\nи долго смотрела на воду, которая уже замерзала\n"
                      U"у самых камней, и думала о том, что скоро зима");
    EXPECT_THAT(Shell("kestrel page.pbm -l ar"),
                FieldsAre(1, "", MatchesRegex("kestrel: page.pbm: nothing on the page could be read[^\n]*\n")));
    const std::u32string dots(150, U'.');
    Print("menu.pbm", U"Soup" + dots + U"4.20\nSalad" + dots + U"5.60");
    // Only the exit code counts here, not how the dots are read. The long rows of dots must not
    // make the page count as print that could not be read.
    EXPECT_EQ(Shell("kestrel menu.pbm").exitCode, 0);
    Print("english.pbm", U"the sisters sat on the bank and had nothing to do,\nso they went to see the other side\n"
                         U"of the garden, where the old man lived\nwho had once been a sailor on the lakes");
    // English print read as Russian gives some text, whatever it is, so the run succeeds and only
    // warns about the language. Contrast the Russian page read as Arabic above, which fails and
    // gives no text.
    EXPECT_THAT(Shell("kestrel english.pbm -l ru"),
                FieldsAre(0, testing::_, MatchesRegex("kestrel: english.pbm: warning: [^\n]* language [^\n]*\n")));
    // Single words, numbers and codes offer little to judge by, so they must bring neither a
    // failure nor a warning. Any text but an empty one will do, as the reading itself is not the
    // question here.
    for (const char* text : { "Hello", "42", "XJ-4471-QQ", "80 61 99\n8.18 9.61 0.69\n61 99 80\n9.61 0.69 8.18" }) {
        Print("short.pbm", std::u32string(text, text + std::strlen(text)));
        EXPECT_THAT(Shell("kestrel short.pbm"), FieldsAre(0, testing::Not(""), "")) << text;
    }
}

TEST_F(Program, WritesTheLegibleLinesOfAPageThatFails)
{
    constexpr int HeadlineHeight = 120;
    std::u32string text = U"the sisters sat on the bank\n";
    for (int paragraph = 0; paragraph < 4; ++paragraph)
        text += U"Пожилая женщина медленно шла вдоль берега\nи долго смотрела на воду, которая уже замерзала\n"
                U"у самых камней, и думала о том, что скоро зима\n";
    Print("page.pbm", text);
    const CPix page = Load("page.pbm");
    // From HeadlineHeight down, three of every eight columns are cleared, which leaves strips of
    // five. The first line lies above and stays whole. The rectangle reaches below the page, where
    // pixRasterop clips it.
    for (int stripe = 0; stripe < WidthOf(page); stripe += 8)
        pixRasterop(page.get(), stripe, HeadlineHeight, 3, HeightOf(page), PIX_CLR, nullptr, 0, 0);
    pixWrite((folder / "striped.png").c_str(), page.get(), IFF_PNG);
    // The page fails with code 1, and yet the line that could be read is written, so a caller must
    // not take text in the output as a sign of success.
    EXPECT_THAT(Shell("kestrel striped.png"),
                FieldsAre(1, "the sisters sat on the bank\n", HasSubstr("most of the page could not be read")));
}

TEST_F(Program, WhatFollowsAPassageInAnotherScriptIsStillRead)
{
    std::u32string text;
    for (int line = 0; line < 7; ++line)
        text += U"жужжащий фляжки щадящих ждущую дюжий лижущая\n";
    Print("page.pbm", text + U"and this is what it says of happy families");
    // What is made of the Russian lines is left open. The English line at the end has to come out
    // in full, so the program may not give up on the page after seven lines it has no language
    // for.
    EXPECT_THAT(Shell("kestrel page.pbm"),
                FieldsAre(0, testing::EndsWith("and this is what it says of happy families\n"), HasSubstr("warning")));
}

TEST_F(Program, ANormalPageNeedsNoPatternsOfSpecialPrint)
{
    Print("page.pbm", U"some words to read");
    // The folder gets links to the named patterns alone, but to the whole of the dictionaries. If
    // an ordinary page asked for some other pattern, the first run would fail.
    Shell("data=$(dirname '" KESTREL_PROGRAM
          "')/../share/kestrel; mkdir -p plain/patterns; ln -s $data/dictionaries plain;"
          "for name in Normal Part Bold Italic Underlin; do ln -s $data/patterns/$name.* plain/patterns; done");
    EXPECT_THAT(Shell("kestrel page.pbm --set DataFolder=plain"), FieldsAre(0, "some words to read\n", ""));
    // With the gothic type the run does need a file that has no link here, and the message has to
    // name it.
    EXPECT_THAT(Shell("kestrel page.pbm --set DataFolder=plain --type gothic"), FieldsAre(1, "", HasSubstr("Gothic.")));
}

TEST_F(Program, TheWrongKindOfPrintShowsInTheConfidence)
{
    Print("page.pbm",
          U"the sisters sat on the bank and had nothing to do,\nso they went to see the other side of the garden");
    // Takes the confidences of the words from the hOCR output and lets awk average them: 90 and 70
    // give 80. Without any word awk has nothing to divide by and prints no number, so std::stod
    // throws and the test fails.
    const auto meanConfidence = [&](const std::string& type) {
        return std::stod(Shell("kestrel page.pbm --format hocr --type " + type
                               + " | grep -o 'x_wconf [0-9]*' | awk '{ sum += $2 } END { print sum / NR }'")
                             .output);
    };
    EXPECT_GT(meanConfidence("normal"), 70);
    for (const char* type : { "cmc7", "e13b", "index" })
        EXPECT_LT(meanConfidence(type), 45) << type;
}

TEST_F(Program, ARowOfOrnamentsIsNoTextButAWordOrAFormulaIs)
{
    // The first row is nothing but ornaments and has to vanish as a line. The second has a word
    // between its ornaments, of which just the word remains. The formula is rich in signs too, but
    // must not be taken for an ornament.
    Print("page.pbm", U"the end of the first chapter\n#+#=#+#=#+#=#+#=#+#=#+#\n#+#=#+#=#+#=#+# description "
                      U"#+#=#+#=#+#=#+#\nso (a+b)/(c+d) = (e+f)/(g+h)");
    const Outcome outcome = Shell("kestrel page.pbm");
    EXPECT_THAT(outcome.output, testing::StartsWith("the end of the first chapter\ndescription\n"));
    EXPECT_THAT(outcome.output, testing::AllOf(testing::Not(HasSubstr("#")), HasSubstr("(c+d)")));
}

TEST_F(Program, ABlankPageIsEmptyText)
{
    DumpImage(CRLEImage::Blank(1200, 1600), folder / "blank.pbm");
    // A page of a single row is the smallest height possible. The second run starts only if the
    // first succeeds, so the one code 0 speaks for both.
    DumpImage(CRLEImage::Blank(1200, 1), folder / "row.pbm");
    EXPECT_THAT(Shell("kestrel blank.pbm && kestrel row.pbm"), FieldsAre(0, "", ""));
}

TEST_F(Program, HocrIsValidXmlWhateverTheTextAndTheName)
{
    // The name has signs that XML must escape, a control character that it does not allow even
    // escaped, and a byte that is not valid UTF-8.
    Print("a<\"&\x01\xFF.pbm", U"Smith & Sons sell bread");
    // The pattern a*.pbm spares quoting the odd name for the shell. The tee keeps a copy for
    // xmllint, which prints only errors, so the output is still that of the program and the code
    // is that of the check.
    const Outcome outcome = Shell("kestrel a*.pbm --format hocr | tee page.hocr && xmllint --noout page.hocr");
    EXPECT_THAT(outcome, FieldsAre(0, HasSubstr(">&amp;</span>"), ""));
    // The margin is 60, so the left edge of the first word has to lie between 50 and 69 and its
    // right edge between 100 and 199.
    EXPECT_THAT(outcome.output,
                testing::ContainsRegex("title=\"bbox [56][0-9] [0-9]+ 1[0-9][0-9] [0-9]+; x_wconf [0-9]+[^>]*>Smith<"));
}

TEST_F(Program, KeepsLearnedPatternsAndTakesUserWords)
{
    Print("page.pbm", U"the zorblat sleeps in the garden");
    // The first run has no file of patterns yet and has to make one; the second meets the one left
    // by the first and must read the page just as well. The last command fails if that file is
    // missing or empty.
    EXPECT_THAT(Shell("echo zorblat >words; for i in 1 2; do kestrel page.pbm --words words --user-patterns ptn "
                      "--fast; done; test -s ptn"),
                FieldsAre(0, "the zorblat sleeps in the garden\nthe zorblat sleeps in the garden\n", ""));
}

} // namespace
} // namespace Kestrel

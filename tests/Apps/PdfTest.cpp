// The program on PDF files, which are written here by hand.
#include "Pdf/LayerLayout.h"
#include "Program.h"

#include <fstream>

namespace Kestrel {
namespace {

using testing::ContainsRegex;
using testing::FieldsAre;
using testing::HasSubstr;
using testing::MatchesRegex;
using std::literals::operator""sv;

// Text that is sure to be legible. In Helvetica of 12 points it is about 237 points wide, so from
// x = 20 it ends near 257 on a page of 300; the places of margin notes below depend on this.
constexpr const char* Lesson = "The quick brown fox jumps over the lazy dog";

std::string Stream(const std::string& data, const std::string& entries = "")
{
    // The length counts the data alone, not the line break before endstream. Entries go into the
    // dictionary as they are, so they must be whole pairs of key and value.
    return "<<" + entries + "/Length " + std::to_string(data.size()) + ">>stream\n" + data + "\nendstream";
}

// On the line of that number, from the top.
std::string Show(int line, const std::string& text, const std::string& state = "")
{
    return "q BT /Plain 12 Tf 20 " + std::to_string(180 - 20 * line) + " Td " + state + " (" + text + ") Tj ET Q\n";
}

std::string ShowAt(int x, int y, const std::string& text, const std::string& font = "/Plain 12 Tf")
{
    // There is no q and Q here: spacing that is passed along with the font, or a colour set
    // before, stays in force for later text.
    return "BT " + font + " " + std::to_string(x) + " " + std::to_string(y) + " Td (" + text + ") Tj ET\n";
}

// Builds a whole PDF file from the contents of its pages. Objects 1 to 6 are the same in every
// file but for the map of Coded and the Picture; each page then adds two, its contents and its
// dictionary.
struct CPdf {
    struct CPage {
        std::string contents;
        // Put into the dictionary of the page after its contents. A test that sets this replaces
        // the default, so it has to name a MediaBox again.
        std::string entries = "/MediaBox[0 0 300 200]";
    };

    std::vector<CPage> pages;
    // The font Coded takes each character for the one that comes so many places later.
    int codeShift = 0;
    // The object Picture.
    std::string picture = Stream("\xFF", "/Subtype/Image/Width 1/Height 1/ColorSpace/DeviceGray/BitsPerComponent 8");
    // Further entries of the trailer dictionary, such as those that declare encryption.
    std::string trailer;

    std::string Bytes() const
    {
        std::ostringstream map;
        // The map gives codes 20 to 7e the characters from 20 plus the shift on. With a shift of 3
        // it starts at 0023, and a drawn T claims to be W. The fixed 00 in front needs a start of
        // two digits.
        map << std::hex << "1 beginbfrange <20> <7e> <00" << 0x20 + codeShift << "> endbfrange";
        std::string kids;
        // An object's number is its index plus one, and the references in the strings are written
        // by hand: 2 for the page tree, 3 and 5 for the maps of Coded and Joined, 4 for Picture, 6
        // for the glyph of Signs. A new fixed object must come last. The page tree stays empty
        // until its pages are numbered.
        std::vector<std::string> objects = {
            "<</Type/Catalog/Pages 2 0 R>>",
            "",
            Stream(map.str()),
            picture,
            Stream("14 beginbfchar <D0> <0034> <21> <FEFB> <25> <66006900> <27> <0039> <28> <0029> <78> "
                   "<D835DC65> <AE> <0069> <4E> <006E> <51> <05D0> <5A> <05D1> "
                   "<7E> <06440627> <40> <0E14> <23> <0E49> <22> <0301> endbfchar"),
            Stream("600 0 d0 0 -2200 400 2200 re f")
        };
        for (const auto& [contents, entries] : pages) {
            objects.push_back(Stream(contents));
            // The size is read before the dictionary is added, so it is the number of the contents
            // just pushed. The first page has its contents in object 7 and its dictionary in
            // object 8, which the line below then lists.
            objects.push_back("<</Type/Page/Parent 2 0 R/Contents " + std::to_string(objects.size()) + " 0 R" + entries
                              + ">>");
            kids += std::to_string(objects.size()) + " 0 R ";
        }
        // Pages inherit these resources. A page with a Resources entry of its own gets none of
        // them, which is why the tests that need one name their fonts again.
        objects[1] = "<</Type/Pages/Kids[" + kids + "]/Count " + std::to_string(pages.size())
                     + "/Resources<</XObject<</Picture 4 0 R>>"
                       "/Shading<</Fading<</ShadingType 2/ColorSpace/DeviceGray/Coords[0 0 300 0]"
                       "/Function<</FunctionType 2/Domain[0 1]/N 1/C0[0]/C1[0.6]>> >> >>/Font<<"
                       "/Plain<</Subtype/Type1/BaseFont/Helvetica>>"
                       "/Latin<</Subtype/Type1/BaseFont/Helvetica/Encoding/WinAnsiEncoding>>"
                       "/Bold<</Subtype/Type1/BaseFont/Times-Bold>>"
                       "/Italic<</Subtype/Type1/BaseFont/Times-Italic>>"
                       "/Coded<</Subtype/Type1/BaseFont/Times-Roman/ToUnicode 3 0 R>>"
                       "/Joined<</Subtype/Type1/BaseFont/Times-Roman/ToUnicode 5 0 R>>"
                       "/Symbols<</Subtype/Type1/BaseFont/Symbol>>"
                       "/Unmeasured<</Subtype/Type1/BaseFont/Courier/FirstChar 0/LastChar 0/Widths[0]>>"
                       "/Signs<</Subtype/Type3/FontBBox[0 -2200 600 0]/FontMatrix[0.001 0 0 0.001 0 0]"
                       "/CharProcs<</integraldisplay 6 0 R>>/Encoding<</Differences[90/integraldisplay]>>"
                       "/FirstChar 90/LastChar 90/Widths[600]>> >> >> >>";

        std::string bytes = "%PDF-1.4\n";
        // Entry 0 is the head of the list of free objects, which the format demands; hence the
        // table has one entry more than there are objects.
        std::string table = "xref\n0 " + std::to_string(objects.size() + 1) + "\n0000000000 65535 f \n";
        for (size_t index = 0; index < objects.size(); ++index) {
            // An entry has exactly 20 bytes, with ten digits for the offset. Adding 10'000'000'000
            // and dropping the first digit pads with zeros: the first object, after the nine bytes
            // of the header, gets 0000000009. The offset must be taken before the object is
            // appended.
            table += std::to_string(10'000'000'000 + bytes.size()).substr(1) + " 00000 n \n";
            bytes += std::to_string(index + 1) + " 0 obj\n" + objects[index] + "\nendobj\n";
        }
        // The table follows the last object directly, so the length of the bytes before it is its
        // offset.
        return bytes + table + "trailer<</Root 1 0 R/Size " + std::to_string(objects.size() + 1) + trailer
               + ">>\nstartxref\n" + std::to_string(bytes.size()) + "\n%%EOF\n";
    }
};

class Pdf : public Program {
protected:
    // The stream is gone at the end of the statement, so the file is complete before a program is
    // run on it.
    void Save(const std::string& name, const CPdf& pdf) const { std::ofstream(folder / name) << pdf.Bytes(); }

    Outcome Read(const CPdf& pdf, const std::string& options = "") const
    {
        // The file stays in the folder, and a test may go on to run the program on a.pdf by
        // itself. The next call overwrites it.
        Save("a.pdf", pdf);
        return Shell("kestrel a.pdf " + options);
    }
};

TEST_F(Pdf, ASoundFileGivesItsTextAndItsStyles)
{
    // Shifts in TJ are thousandths of the font size, and negative ones move on: -280 makes a gap
    // of 3.36 points, as wide as a space, while 20 draws the letters together by 0.24. The word
    // shown again 0.3 points to the right is a way to print bold, so it must come out once, and as
    // strong. The letters of HEADING are 3 points apart and still one word.
    const CPdf pdf{
        { { Show(0, Lesson) + Show(1, "Il1O0 ~x^2 caf\\302e") + Show(2, "Heavy", "/Bold 12 Tf")
            + Show(3, "leaning", "/Italic 12 Tf") + Show(4, "twice") + Show(4, "twice", "0.3 0 Td")
            + "BT /Plain 12 Tf 20 80 Td [(no)-280(spa)20(ces)] TJ ET "
            // Not every font that may stand in for Helvetica has a µ.
            + "BT /Latin 12 Tf 20 60 Td (the fianc\\351e, 5 ) Tj /Symbols 12 Tf (m) Tj /Latin 12 Tf (g) Tj ET "
            + Show(7, "HEADING", "3 Tc") },
          { Show(0, "lIl0O turned"), "/MediaBox[0 0 300 200]/Rotate 90" } }
    };
    const Outcome outcome = Read(pdf);
    // The number of line breaks between the lines is left open, but the form feed between the two
    // pages is not. The accent before the e stays a sign of its own, since it is not drawn over
    // the letter.
    EXPECT_THAT(outcome, FieldsAre(0,
                                   MatchesRegex(std::string(Lesson)
                                                + "\\s+Il1O0 ~x\\^2 caf´e\\s+Heavy\\s+leaning\\s+twice\\s+no "
                                                  "spaces\\s+the fiancée, 5 µg\\s+HEADING\n\flIl0O turned\n"),
                                   ""));
    EXPECT_EQ(Shell("kestrel - < a.pdf").output, outcome.output);
    // The line break in front moves every object by one byte, so no offset in the table is right
    // any more; the text must be the same nevertheless.
    EXPECT_EQ(Shell("(echo; cat a.pdf) > mailed.pdf; kestrel mailed.pdf").output, outcome.output);
    EXPECT_THAT(Read(pdf, "--format hocr").output,
                testing::AllOf(HasSubstr(">quick</span>"), HasSubstr("<strong>Heavy<"), HasSubstr("<em>leaning<"),
                               HasSubstr("<strong>twice<")));
}

TEST_F(Pdf, AWordMayGoOnInALongerLine)
{
    // The first line is far shorter than the second, yet no blank line may part them, and the
    // hyphen at the break is kept.
    const CPdf pdf{ { { "BT /Plain 12 Tf 20 180 Td (un-) Tj 0 -14 Td (derstandable, all of it) Tj ET" } } };
    EXPECT_THAT(Read(pdf), FieldsAre(0, "un-\nderstandable, all of it\n", ""));
}

TEST_F(Pdf, TheRulesOfATableAndItsBoxesAreNoLettersAndItsCellsStayWhole)
{
    // Three of the rules are stroked lines and the one at x = 230 is a filled rectangle 1.5 points
    // wide, since programs draw rules both ways.
    const std::string rules = "2 w 20 185 m 280 185 l S 20 140 m 280 140 l S 83 140 m 83 185 l S 230 140 1.5 45 re f\n";
    // The outer cells stand at 158, halfway between the two lines of the middle cell at 165 and
    // 151. They are level with neither, so every cell has to come out whole, from left to right.
    const std::string centred = ShowAt(25, 158, "Kettle") + ShowAt(88, 165, "Stainless steel, with a")
                                + ShowAt(88, 151, "filter that can be washed") + ShowAt(235, 158, "34.90");
    // The word before the first box ends near 56.7 and the box begins at 57, as close as another
    // letter would be. Empty boxes must vanish, while the X inside the second one is text.
    const std::string boxes = ShowAt(20, 100, "always") + "1 w 57 100 9 9 re S\n" + ShowAt(67, 100, "often")
                              + "97 100 9 9 re S\n" + ShowAt(98, 101, "X", "/Plain 9 Tf") + ShowAt(107, 100, "never");
    EXPECT_THAT(Read({ { { rules + centred + boxes } } }),
                FieldsAre(0,
                          "Kettle\n\nStainless steel, with a\nfilter that can be washed\n\n34.90\n\n"
                          "always often X never\n",
                          ""));
}

TEST_F(Pdf, AFormOfEmptyBoxesHasNoText)
{
    std::string boxes = "0.9 g ";
    // Two rows of 21 boxes, 8 points wide and 20 high with gaps of 4, which are spaced much like
    // letters. The upper ones are filled and outlined, the lower ones just outlined. A page
    // without text is no failure: the output is empty and the exit code 0.
    for (int x = 20; x < 270; x += 12)
        boxes += std::to_string(x) + " 120 8 20 re B " + std::to_string(x) + " 60 8 20 re S\n";
    EXPECT_THAT(Read({ { { boxes } } }), FieldsAre(0, "", ""));
}

TEST_F(Pdf, TheBarsOfAChartAreNoLetters)
{
    // The last operator turns the colour to white, and ShowAt does not set one, so the numbers are
    // white on the dark bars. They share a base line and are read as one line, though the bars
    // differ in height.
    const std::string bars = "0.3 g 20 70 30 40 re f 70 70 30 60 re f 120 70 30 50 re f 1 g\n";
    const std::string numbers = ShowAt(31, 80, "6") + ShowAt(81, 80, "4") + ShowAt(131, 80, "9");
    EXPECT_EQ(Read({ { { Show(0, Lesson) + bars + numbers } } }).output, Lesson + std::string("\n\n6 4 9\n"));
}

TEST_F(Pdf, RoundedPanelsAndFramesAreNoLetters)
{
    std::string buttons;
    std::string labels;
    // The rows are the outer loop, so that the labels are painted in the order in which they are
    // expected.
    for (const int y : { 120, 80, 40 })
        for (const int x : { 20, 90, 160, 230 }) {
            const std::string place = "q 1 0 0 1 " + std::to_string(x) + ' ' + std::to_string(y) + " cm ";
            // The ends are curves, so neither path is a rectangle. The frame's curves reach from
            // -16.5 to 66.5 while the buttons are 70 apart: a frame crosses into the next one,
            // which begins at 53.5.
            buttons += place + "0.2 g 0 0 m 50 0 l 60 0 60 20 50 20 c 0 20 l -10 20 -10 0 0 0 c f Q\n" + place
                       + "-6 -6 m 56 -6 l 70 -6 70 26 56 26 c -6 26 l -20 26 -20 -6 -6 -6 c S Q\n";
            labels += ShowAt(x + 12, y + 6, "again");
        }
    EXPECT_EQ(Read({ { { Show(0, Lesson) + buttons + "1 g\n" + labels } } }).output,
              Lesson
                  + std::string("\n\nagain again again again\n\nagain again again again\n\nagain again again again\n"));
}

TEST_F(Pdf, ASoftMaskLeavesTheTextUnderItVisible)
{
    const std::string fonts = "/Font<</Plain<</Subtype/Type1/BaseFont/Helvetica>> >>";
    const std::string state = "/ExtGState<</Masked<</SMask<</S/Luminosity/G 4 0 R>> >> >>";
    // The mask takes its opacity from the brightness of Picture, which is painted black here, so
    // the white rectangle over the whole page covers nothing. Whoever ignores the mask would take
    // the text for hidden.
    const CPdf pdf{ .pages = { { Show(0, Lesson) + "/Masked gs 1 g 0 0 300 200 re f\n",
                                 "/MediaBox[0 0 300 200]/Resources<<" + fonts + state + ">>" } },
                    .picture = Stream("0 g 0 0 300 200 re f", "/Subtype/Form/BBox[0 0 300 200]"
                                                              "/Group<</S/Transparency/CS/DeviceGray>>") };
    EXPECT_EQ(Read(pdf).output, Lesson + std::string("\n"));
}

TEST_F(Pdf, SheerPaintLeavesTextVisibleAndClearTextIsNot)
{
    // The dictionary is left open at its end, so that the page can add its XObject and the form
    // can close it at once.
    const std::string resources = "/Resources<</Font<</Plain<</Subtype/Type1/BaseFont/Helvetica>> >>"
                                  "/ExtGState<</Sheer<</ca 0.5>>/Clear<</ca 0>> >>";
    // The tint from 150 to 170 is painted after the line at 160 and lies over it, but at half
    // opacity. The form is drawn through the same state, and its text counts as visible too. With
    // an opacity of 0, the last text leaves no trace and must not be read.
    const CPdf pdf{ .pages = { { Show(0, Lesson) + Show(1, "under a tint") + "q /Sheer gs 0.5 g 0 150 300 20 re f Q\n"
                                     + "q /Sheer gs /Picture Do Q\n" + Show(5, "hidden", "/Clear gs"),
                                 "/MediaBox[0 0 300 200]" + resources + "/XObject<</Picture 4 0 R>> >>" } },
                    .picture = Stream(Show(3, "in a sheer group"), "/Subtype/Form/BBox[0 0 300 200]" + resources
                                                                       + ">>/Group<</S/Transparency/CS/DeviceGray>>") };
    EXPECT_EQ(Read(pdf).output, Lesson + std::string("\n\nunder a tint\n\nin a sheer group\n"));
}

TEST_F(Pdf, APageTooLargeForMemoryIsRenderedMoreCoarsely)
{
    // In print of 40 points the line is still legible at a lower resolution. The page is 6000
    // points wide; one of 30000 by 30000 is refused instead, as the last test of the file expects.
    const std::string line = ShowAt(20, 30, Lesson, "/Plain 40 Tf");
    EXPECT_THAT(Read({ { { line, "/MediaBox[0 0 6000 100]" } } }), FieldsAre(0, Lesson + std::string("\n"), ""));
}

TEST_F(Pdf, APriceFollowsTheLineOfACellThatItStandsBeside)
{
    // The rules at 185 and 140 enclose one row whose cell has two lines. The price at 151 is level
    // with the second of them and has to end that line, not follow the cell as a paragraph.
    const std::string rules = "20 185 m 280 185 l S 20 140 m 280 140 l S 20 122 m 280 122 l S\n";
    const std::string rows = ShowAt(25, 165, "Stainless steel, with a") + ShowAt(25, 151, "filter that can be washed")
                             + ShowAt(235, 151, "34.90") + ShowAt(25, 127, "Kettle") + ShowAt(235, 127, "20.00");
    EXPECT_THAT(Read({ { { rules + rows } } }),
                FieldsAre(0, "Stainless steel, with a\nfilter that can be washed 34.90\n\nKettle 20.00\n", ""));
}

TEST_F(Pdf, TheCellsOfARowMayBePaintedInAnyOrder)
{
    const std::string rules = "20 185 m 280 185 l S 20 165 m 280 165 l S 20 131 m 280 131 l S 20 111 m 280 111 l S\n";
    // Painted column by column, and the middle column last, so the order of painting gives no row.
    // In the second row the cell at x = 100 has two lines; there the last cell comes after the
    // whole cell, as a paragraph of its own.
    const std::string columns = ShowAt(25, 170, "May") + ShowAt(25, 150, "June") + ShowAt(25, 116, "July")
                                + ShowAt(220, 170, "closed") + ShowAt(220, 150, "open") + ShowAt(220, 116, "closed")
                                + ShowAt(100, 170, "Harbour road") + ShowAt(100, 150, "Mill lane")
                                + ShowAt(100, 136, "by the bridge") + ShowAt(100, 116, "Station");
    // The bands have the heights of the outer rows between the rules above, and the row between
    // them is left white. The text that follows needs the black set at the end.
    const std::string shades = "0.9 g 20 165 260 20 re f 20 111 260 20 re f 0 g\n";
    // Rules and shades must lead to the same rows.
    for (const std::string& rows : { rules, shades })
        EXPECT_EQ(Read({ { { rows + columns } } }).output,
                  "May Harbour road closed\n\nJune Mill lane\nby the bridge\n\nopen\n\nJuly Station closed\n");

    // What was painted from left to right between two bars is no row.
    const std::string bars = "0.9 g 10 165 280 16 re f 10 111 280 16 re f 0 g\n" + ShowAt(12, 150, "Harbour")
                             + ShowAt(230, 150, "2019") + ShowAt(30, 136, "Crane driver");
    EXPECT_EQ(Read({ { { bars } } }).output, "Harbour 2019\nCrane driver\n");

    std::string leftwards;
    // No rules and no shades here: rows painted from right to left are put in order by their
    // places alone.
    for (const int y : { 90, 76 })
        leftwards += ShowAt(220, y, "driver") + ShowAt(120, y, "by bus") + ShowAt(25, y, "Ines Duarte");
    EXPECT_EQ(Read({ { { leftwards } } }).output, "Ines Duarte by bus driver\nInes Duarte by bus driver\n");

    // An underline parts no rows.
    const std::string underlined = "20 185 m 280 185 l S 20 131 m 280 131 l S 25 153 m 155 153 l S\n"
                                   + ShowAt(65, 170, "Harbour") + ShowAt(25, 156, "Mill lane, by the bridge")
                                   + ShowAt(65, 142, "Station") + ShowAt(220, 156, "closed");
    EXPECT_EQ(Read({ { { underlined } } }).output, "Harbour\nMill lane, by the bridge\nStation\n\nclosed\n");

    // A cell of two lines that ends at the height of the others.
    const std::string wrapped = "20 185 m 280 185 l S 20 145 m 280 145 l S 95 145 m 95 185 l S 200 145 m 200 185 l S\n"
                                + ShowAt(100, 164, "London to") + ShowAt(25, 150, "Rail") + ShowAt(100, 150, "York")
                                + ShowAt(220, 150, "76.00");
    EXPECT_EQ(Read({ { { wrapped } } }).output, "London to\nRail York 76.00\n");
}

TEST_F(Pdf, AnInitialBeginsItsWordAndWideSpacingMakesNoParagraphs)
{
    const CPdf pdf{ { { ShowAt(20, 120, "T", "/Plain 60 Tf") + ShowAt(20, 180, "Heading")
                        + ShowAt(60, 153, "he quick fox") + ShowAt(60, 131, "jumps over the")
                        + ShowAt(20, 109, "lazy dog") } } };
    EXPECT_THAT(Read(pdf), FieldsAre(0, "Heading\n\nThe quick fox\njumps over the\nlazy dog\n", ""));

    // An initial of two lines stands on the second, and begins the first.
    const std::string small = ShowAt(20, 136, "T", "/Plain 26 Tf") + ShowAt(36, 150, "he quick fox")
                              + ShowAt(36, 136, "jumps over the") + ShowAt(20, 122, "lazy dog");
    EXPECT_EQ(Read({ { { small } } }).output, "The quick fox\njumps over the\nlazy dog\n");
}

TEST_F(Pdf, WhatWasPaintedBeforeOrAfterTheTextStandsInItsPlace)
{
    // The page number is painted first and has to be read last.
    const std::string number = ShowAt(140, 10, "17");
    const std::string left = ShowAt(20, 150, "The harbour was") + ShowAt(20, 136, "built long ago.")
                             + ShowAt(20, 70, "Today it serves") + ShowAt(20, 56, "small boats.");
    const std::string right = ShowAt(160, 150, "A crane lifts the") + ShowAt(160, 136, "boats in winter.")
                              + ShowAt(160, 70, "Some are mended") + ShowAt(160, 56, "in the sheds.");
    // Both are painted last. One belongs in the gap of the left column between 136 and 70, the
    // other above everything.
    const std::string apart = ShowAt(20, 100, "The old mole") + ShowAt(110, 185, "Our town");
    EXPECT_THAT(
        Read({ { { number + left + right + apart } } }),
        FieldsAre(0,
                  "Our town\n\nThe harbour was\nbuilt long ago.\n\nThe old mole\n\nToday it serves\n"
                  "small boats.\n\nA crane lifts the\nboats in winter.\n\nSome are mended\nin the sheds.\n\n17\n",
                  ""));

    // The right column starts at 140 and the left one at 60, because figures fill the space over
    // it. The captions, painted after both columns, must come before the left one, and the higher
    // start of the right column must not put it first.
    const std::string columns = ShowAt(20, 60, "Ships came from") + ShowAt(20, 46, "all over the")
                                + ShowAt(160, 140, "north to trade") + ShowAt(160, 126, "herring and salt")
                                + ShowAt(160, 112, "for wool and iron.") + ShowAt(160, 60, "Now the sheds")
                                + ShowAt(160, 46, "stand empty.");
    const std::string figures =
        ShowAt(20, 170, "Goods landed in the years from 1850 to 1900") + ShowAt(20, 120, "A ship at the quay");
    EXPECT_THAT(Read({ { { columns + figures } } }).output,
                "Goods landed in the years from 1850 to 1900\n\nA ship at the quay\n\nShips came from\nall over the\n\n"
                "north to trade\nherring and salt\nfor wool and iron.\n\nNow the sheds\nstand empty.\n");
}

TEST_F(Pdf, PartsOfALineThatWerePaintedApartFromItAreJoinedToIt)
{
    // The prices are flush at the right, both ending near 254, so they start at different places;
    // they are also painted before the names that they belong to.
    const std::string prices = ShowAt(230, 180, "7.50") + ShowAt(224, 164, "12.00") + ShowAt(20, 180, "Soup of the day")
                               + ShowAt(20, 164, "Bread and cheese");
    const std::string labels = ShowAt(20, 130, "Name:") + ShowAt(20, 114, "Telephone:")
                               + ShowAt(100, 130, "Ines Duarte") + ShowAt(100, 114, "555 019");
    // The numbers of the steps are smaller than the text, stand one point higher and are painted
    // after it. They still begin their lines.
    const std::string steps = ShowAt(40, 80, "Boil the water") + ShowAt(40, 64, "Pour it into the pot")
                              + ShowAt(24, 81, "1", "/Plain 9 Tf") + ShowAt(24, 65, "2", "/Plain 9 Tf");
    EXPECT_THAT(Read({ { { prices + labels + steps } } }),
                FieldsAre(0,
                          "Soup of the day 7.50\nBread and cheese 12.00\n\nName: Ines Duarte\nTelephone: 555 019\n\n"
                          "1 Boil the water\n2 Pour it into the pot\n",
                          ""));

    const std::string clauses = ShowAt(50, 180, "Changes are valid only in writing.") + ShowAt(20, 180, "1.1")
                                + ShowAt(50, 166, "Samples are free and sent at once.") + ShowAt(20, 166, "1.2");
    EXPECT_EQ(Read({ { { clauses } } }).output,
              "1.1 Changes are valid only in writing.\n1.2 Samples are free and sent at once.\n");

    // Each time is set one point below the line that it belongs to. The second is painted before
    // both lines of its message and must go to the last one, at 136, and not to the longer line
    // above it.
    const std::string times = ShowAt(122, 179, "17:42", "/Plain 7 Tf") + ShowAt(20, 180, "Are you at home?")
                              + ShowAt(140, 135, "17:45", "/Plain 7 Tf")
                              + ShowAt(20, 150, "Yes. Are you coming by bus or by train?")
                              + ShowAt(20, 136, "It rains.");
    // The number of the heading stands at 152, close to the end of the left column near 141 and
    // level with its first line. It belongs to the heading at 177, so the columns must be parted
    // before numbers are joined to lines.
    const std::string sections = ShowAt(20, 100, "Goods are sent by rail.") + ShowAt(20, 86, "Others go by ship.")
                                 + ShowAt(177, 100, "Costs") + ShowAt(152, 100, "6")
                                 + ShowAt(177, 86, "The buyer pays.");
    EXPECT_EQ(Read({ { { times + sections } } }).output,
              "Are you at home? 17:42\n\nYes. Are you coming by bus or by train?\nIt rains. 17:45\n\nGoods are sent by "
              "rail.\nOthers go by ship.\n\n6 Costs\nThe buyer pays.\n");

    // The number of a line may be painted right after it.
    const std::string lines = ShowAt(40, 180, "The quick brown fox jumps") + ShowAt(200, 180, "over the dog")
                              + ShowAt(20, 180, "1") + ShowAt(40, 166, Lesson) + ShowAt(20, 166, "2");
    EXPECT_EQ(Read({ { { lines } } }).output,
              "1 The quick brown fox jumps over the dog\n2 " + std::string(Lesson) + '\n');

    // The numbers of lines stay out of the text.
    const std::string numbered =
        ShowAt(40, 180, Lesson) + ShowAt(40, 166, Lesson) + ShowAt(40, 152, Lesson) + ShowAt(20, 166, "2");
    EXPECT_EQ(Read({ { { numbered } } }).output, Lesson + std::string("\n") + Lesson + '\n' + Lesson + "\n\n2\n");
}

TEST_F(Pdf, ANoteInTheMarginFollowsTheTextBesideIt)
{
    // The text ends near 247, and the note starts at 258, a gap of 11 points. Its first line is
    // level with the second line of the text, and it is painted in the middle of the text, which
    // must come out unbroken with the note after it.
    const std::string text = ShowAt(10, 180, Lesson) + ShowAt(10, 166, Lesson) + ShowAt(258, 166, "Why a")
                             + ShowAt(258, 152, "dog?") + ShowAt(10, 152, Lesson) + ShowAt(10, 138, "and sleeps.");
    const std::string line = Lesson + std::string("\n");
    EXPECT_EQ(Read({ { { text } } }).output, line + line + line + "and sleeps.\n\nWhy a\ndog?\n");

    // The lines that show where the text ends need not stand near the note.
    const std::string paragraphs = ShowAt(10, 180, Lesson) + ShowAt(258, 180, "A dog") + ShowAt(10, 166, "and sleeps.")
                                   + ShowAt(10, 80, Lesson) + ShowAt(10, 66, Lesson);
    EXPECT_EQ(Read({ { { paragraphs } } }).output, line + "and sleeps.\n\nA dog\n\n" + line + line);

    // On this side the note is in print of 10 points beside text of 12, and is painted after the
    // first line.
    const std::string onTheLeft = ShowAt(45, 180, Lesson) + ShowAt(5, 180, "Why a", "/Plain 10 Tf")
                                  + ShowAt(5, 166, "dog?", "/Plain 10 Tf") + ShowAt(45, 166, Lesson)
                                  + ShowAt(45, 152, "and sleeps.");
    EXPECT_EQ(Read({ { { onTheLeft } } }).output, line + line + "and sleeps.\n\nWhy a\ndog?\n");

    // Browsers paint notes before the text, as they do labels, which are shorter or in larger print.
    const auto readBeside = [&](const std::string& part, const std::string& font) {
        return Read({ { { ShowAt(5, 180, part, font) + ShowAt(5, 170, "ever be lazy?", font)
                          + ShowAt(85, 180, Lesson, "/Plain 10 Tf") + ShowAt(85, 168, "and sleeps.", "/Plain 10 Tf")
                          + ShowAt(93, 156, Lesson, "/Plain 10 Tf") } } })
            .output;
    };
    // Small print of full width is a note: it follows the paragraph it stands beside, and goes
    // before the next one.
    EXPECT_EQ(readBeside("Why should a dog", "/Plain 8 Tf"),
              line + "and sleeps.\n\nWhy should a dog\never be lazy?\n\n" + line);
    // A short word in the same small print, or a longer one in the size of the text, is a label
    // and stays in front.
    EXPECT_THAT(readBeside("May", "/Plain 8 Tf"), testing::StartsWith("May"));
    EXPECT_THAT(readBeside("Why should it", "/Plain 10 Tf"), testing::StartsWith("Why should it"));

    // Small print over the text that it runs into.
    const std::string overlapping = ShowAt(5, 180, "Why should a dog be lazy?", "/Plain 4 Tf")
                                    + ShowAt(25, 175, Lesson, "/Plain 4 Tf") + ShowAt(60, 171, Lesson, "/Plain 10 Tf");
    // The large line begins at 60, under the small one that runs on to about 104. What matters is
    // that it is neither cut nor mixed with the small print.
    EXPECT_THAT(Read({ { { overlapping } } }).output, testing::EndsWith(line));

    // The page number of a table of contents is none either.
    const std::string entry = "The harbour and its boats . . . . . . . . .";
    // The numbers make a narrow column beyond the text, as a note would, but each one has to end
    // the entry level with it.
    const std::string contents = ShowAt(10, 180, entry) + ShowAt(258, 180, "7") + ShowAt(10, 166, entry)
                                 + ShowAt(258, 166, "8") + ShowAt(10, 152, entry) + ShowAt(258, 152, "9");
    EXPECT_EQ(Read({ { { contents } } }).output, entry + " 7\n" + entry + " 8\n" + entry + " 9\n");

    // The second of two columns is no note.
    std::string columns;
    for (const int y : { 180, 168, 156 })
        columns += ShowAt(10, y, "The mill stood by the river bank.", "/Plain 9 Tf");
    for (const int y : { 180, 168, 156 })
        columns += ShowAt(160, y, "A new one stands on the hill.", "/Plain 9 Tf");
    // This line runs under both columns. Were the right column taken for a note to the text on the
    // left, it would be read after this line; the check of the ending rules that out.
    columns += ShowAt(10, 144, "Both of them were closed in the year of the great flood.", "/Plain 9 Tf");
    EXPECT_THAT(Read({ { { columns } } }).output,
                testing::EndsWith("hill.\nBoth of them were closed in the year of the great flood.\n"));
}

TEST_F(Pdf, ColumnsThatWerePaintedLineByLineAreReadOneAfterTheOther)
{
    const std::string left = "The path along the old river is closed";
    const std::string right = "A bus goes to the harbour every hour";
    std::string page;
    std::string leftColumn;
    std::string rightColumn;
    // Ten lines, from 180 down to 99. Those on the right are 3 points lower than those on the
    // left, so they are not rows, although they are painted in turns.
    for (int y = 180; y > 90; y -= 9) {
        page += ShowAt(10, y, left, "/Plain 7 Tf") + ShowAt(155, y - 3, right, "/Plain 7 Tf");
        leftColumn += left + '\n';
        rightColumn += right + '\n';
    }
    EXPECT_EQ(Read({ { { page } } }).output, leftColumn + '\n' + rightColumn);

    // The lines of two columns may be level, as the rows of a table are.
    const auto weave = [&](const std::string& text) {
        std::string rows;
        for (int y = 180; y > 90; y -= 9)
            rows += ShowAt(10, y, left, "/Plain 7 Tf") + ShowAt(155, y, text, "/Plain 7 Tf");
        return rows;
    };
    // Lines that begin with a small letter, as within a sentence, are read as a column of their
    // own.
    EXPECT_THAT(Read({ { { weave("and a bus goes there every hour") } } }).output,
                testing::StartsWith(left + '\n' + left + '\n'));
    // Lines that begin with a capital, as the cells of a table often do, are joined to the left
    // ones.
    EXPECT_THAT(Read({ { { weave("Take the bus to the harbour") } } }).output,
                testing::StartsWith(left + " Take the bus to the harbour\n"));
}

TEST_F(Pdf, ColumnsThatNearlyTouchStayApart)
{
    const std::string font = "/Plain 8 Tf";
    // The first line ends near 149 and the right column starts at 153. That gap of about 4 points
    // is less than two spaces of this print, so the gap alone hardly tells the columns from words
    // of one line.
    const std::string left = ShowAt(20, 180, "A new owner came to it in the spring", font)
                             + ShowAt(20, 169, "and mended the roof and both doors.", font);
    const std::string right = ShowAt(153, 180, "The wheel had been taken to a museum", font)
                              + ShowAt(153, 169, "and the old river was nearly dry.", font);
    EXPECT_EQ(Read({ { { left + right } } }).output,
              "A new owner came to it in the spring\nand mended the roof and both doors.\n\n"
              "The wheel had been taken to a museum\nand the old river was nearly dry.\n");

    // The first word ends near 69.4 and the next cell starts at 73, about one space further on.
    // The rule at 71 has to part them.
    const std::string cells = "0.5 w 20 90 m 20 130 l S 71 90 m 71 130 l S 160 90 m 160 130 l S\n"
                              + ShowAt(22, 118, "Standing") + ShowAt(22, 104, "orders")
                              + ShowAt(73, 118, "Paid on the first") + ShowAt(73, 104, "of each month");
    EXPECT_EQ(Read({ { { cells } } }).output, "Standing\norders\n\nPaid on the first\nof each month\n");
}

TEST_F(Pdf, ASentenceBeforeAListIsNoLabelOfTheNextColumn)
{
    const std::string font = "/Plain 7 Tf";
    // The second line ends in a colon and is level with the first line of the right column, just
    // as a label is with its value. It must stay within its paragraph.
    const std::string left = ShowAt(10, 180, "A new owner came to it in the spring", font)
                             + ShowAt(10, 171, "and mended all of these, one by one:", font)
                             + ShowAt(10, 162, "the roof, both doors and the stairs.", font);
    const std::string right = ShowAt(155, 171, "The wheel had been taken to a museum", font)
                              + ShowAt(155, 162, "and the old river was nearly dry.", font);
    EXPECT_EQ(Read({ { { left + right } } }).output,
              "A new owner came to it in the spring\nand mended all of these, one by one:\n"
              "the roof, both doors and the stairs.\n\n"
              "The wheel had been taken to a museum\nand the old river was nearly dry.\n");
}

TEST_F(Pdf, WhatWasFilledIntoAFormFollowsItsLabel)
{
    // The appearance of every field is the object Picture, so all of them show the same word. The
    // rectangle is as large as the BBox of the form, 60 by 16, so the form is not scaled. Flag 4
    // lets the field be printed.
    const auto field = [](int x, int y) {
        return "<</Subtype/Widget/F 4/AP<</N 4 0 R>>/Rect[" + std::to_string(x) + ' ' + std::to_string(y) + ' '
               + std::to_string(x + 60) + ' ' + std::to_string(y + 16) + "]>>";
    };
    const std::string labels = ShowAt(20, 150, "Name:") + ShowAt(20, 136, "Town:") + ShowAt(20, 100, "Born in")
                               + ShowAt(20, 60, "Signed by the owner");
    // The word stands 4 points above the bottom of its field, so the two fields at 146 have it at
    // 150, on the line of the first label. The third has it at 84, under its label. The label at
    // 136 has no field and stays without a value.
    CPdf pdf{ { { labels,
                  "/MediaBox[0 0 300 200]/Annots[" + field(70, 146) + field(140, 146) + field(20, 80) + ']' } } };
    pdf.picture =
        Stream("BT /F 12 Tf 0 4 Td (Halden) Tj ET",
               "/Subtype/Form/BBox[0 0 60 16]/Resources<</Font<</F<</Subtype/Type1/BaseFont/Helvetica>> >> >>");
    EXPECT_THAT(Read(pdf).output, "Name: Halden Halden\nTown:\n\nBorn in\nHalden\n\nSigned by the owner\n");
}

TEST_F(Pdf, ASpanThatAFieldLeavesOpenEndsWithIt)
{
    // The span and the text it stands for are of the same great length, and the field is used
    // twice on the page.
    const std::string letters(20'000, 'i');
    const std::string field = "<</Subtype/Widget/F 4/AP<</N 4 0 R>>/Rect[70 146 130 162]>>";
    CPdf pdf{ { { ShowAt(20, 150, "Name:") + ShowAt(20, 100, "Town:"),
                  "/MediaBox[0 0 300 200]/Annots[" + field + field + ']' } } };
    // The second field closes the span of the first.
    pdf.picture =
        Stream("EMC /Span<</ActualText(" + letters + ")>>BDC BT /F 1 Tf 0 7 Td (" + letters + ") Tj ET",
               "/Subtype/Form/BBox[0 0 60 16]/Resources<</Font<</F<</Subtype/Type1/BaseFont/Helvetica>> >> >>");
    // What the fields themselves give is left open; the text of the page beside them must survive.
    EXPECT_THAT(Read(pdf).output, testing::AllOf(HasSubstr("Name:"), HasSubstr("Town:")));
}

TEST_F(Pdf, SpacesAreFoundWhereTheyAreWideNarrowOrPartOfTheDesign)
{
    // Tc adds to the width of every character and Tw to that of every space. Neither is undone by
    // ET, so 0 Tc resets the first, while 40 Tw goes on to widen the spaces of the lines below.
    // The second Td counts from the start of its line: it goes 29 points on, back over the wide
    // space, to just behind the first word, which is 24.7 wide.
    const std::string page =
        Show(0, Lesson) + Show(1, "DE4450", "4 Tc") + Show(2, "Saal", "4 Tc")
        + "BT /Plain 12 Tf 20 120 Td (Sum ) Tj 3 Tc (........) Tj 0 Tc ET\n"
        + "BT /Plain 12 Tf 150 100 Td 40 Tw (wide ) Tj 29 0 Td (space) Tj ET\n" + ShowAt(20, 64, "1", "/Plain 7 Tf")
        + ShowAt(27, 60, "Only in summer.") + "BT /Plain 12 Tf 20 40 Td [(Type )-300(make)-350(.)] TJ ET\n"
        + ShowAt(20, 10, "49", "/Plain 30 Tf") + ShowAt(54, 10, "/mo") + ShowAt(150, 82, "REPORT", "10 Tc /Plain 12 Tf")
        + ShowAt(200, 40, "1") + ShowAt(214, 40, "2") + ShowAt(228, 40, "3") + ShowAt(242, 40, "4");
    // Even gaps inside a word make no spaces, as in DE4450 and REPORT, but dots and lone figures
    // set apart stay apart. The shift of -350 leaves 4.2 points before the full stop, more than a
    // space, and still gives none. The large 49 ends near 53.4 and the unit follows at 54, so they
    // are one word.
    EXPECT_THAT(Read({ { { page } } }).output,
                testing::AllOf(HasSubstr("DE4450\n"), HasSubstr("Saal\n"), HasSubstr("Sum . . . . . . . .\n"),
                               HasSubstr("wide space\n"), HasSubstr("1 Only in summer."), HasSubstr("Type make.\n"),
                               HasSubstr("49/mo\n"), HasSubstr("REPORT\n"), HasSubstr("1 2 3 4\n")));
}

TEST_F(Pdf, AFontWithoutWidthsIsReadAllTheSame)
{
    std::string letters;
    // The font gives a width for code 0 alone, so the letters do not move the pen. The shift of
    // -600 does it for them: 6 points at a size of 10, which is the true width of a letter of this
    // typeface.
    for (const char letter : std::string_view(Lesson))
        letters += std::string("(") + letter + ")-600";
    const std::string page = "BT /Unmeasured 10 Tf 20 100 Td [" + letters + "] TJ ET\n";
    EXPECT_EQ(Read({ { { page } } }).output, Lesson + std::string("\n"));
    // Beside a font that does have widths, the result has to be the same.
    EXPECT_EQ(Read({ { { Show(0, "Lesson") + page } } }).output, "Lesson\n\n" + std::string(Lesson) + '\n');
}

TEST_F(Pdf, TheTwoNumbersOfAFractionStayApart)
{
    // The whole number ends near 48.7 and the bar starts at 49. Only a space that is added there
    // keeps 1 11/20 from becoming 111/20.
    const std::string mixed = ShowAt(20, 100, "Mix 1") + ShowAt(49, 105, "11", "/Plain 7 Tf")
                              + ShowAt(49, 95, "20", "/Plain 7 Tf") + "49 102.5 8 0.5 re f\n" + ShowAt(61, 100, "cups");
    // Both brackets touch the bar, which runs from 24 to 28, and here no space may be added.
    const std::string plain = ShowAt(20, 60, "\\050") + ShowAt(24, 65, "1", "/Plain 7 Tf")
                              + ShowAt(24, 55, "2", "/Plain 7 Tf") + "24 62.5 4 0.5 re f\n"
                              + ShowAt(28, 60, "\\051 litre");
    EXPECT_THAT(Read({ { { Show(0, Lesson) + mixed + plain } } }).output,
                testing::EndsWith("Mix 1 11/20 cups\n\n(1/2) litre\n"));
}

TEST_F(Pdf, AStrokeThroughAPowerMakesNoFractionOfIt)
{
    // The line at 103 runs below the raised 2, whose base line is 105, just as the bar of a
    // fraction runs below its upper number. But it goes through the whole text, from 20 to 115,
    // and has nothing beneath it.
    const std::string page = ShowAt(20, 100, "E = mc") + ShowAt(58, 105, "2", "/Plain 7 Tf")
                             + ShowAt(66, 100, "is wrong") + "20 103 95 0.5 re f\n";
    EXPECT_THAT(Read({ { { Show(0, Lesson) + page } } }).output, testing::EndsWith("E = mc2 is wrong\n"));
}

TEST_F(Pdf, AFractionAndAnIntegralStandInTheLineOfTheirFormula)
{
    // The upper and the lower word become one part of the line at 100, joined by a slash. The
    // number of the formula, far to the right, ends the same line.
    const std::string fraction = ShowAt(40, 100, "v =") + ShowAt(62, 108, "path") + "0.5 w 62 103 m 85 103 l S\n"
                                 + ShowAt(62, 92, "time") + ShowAt(200, 100, "\\(1\\)");
    // The sign hangs from its origin: it reaches 2200 thousandths of 12 points down, from 66 to
    // about 39.6. So the formula at 50 is beside its middle, while its limits, at 61 and 40, are
    // near its ends.
    const std::string integral = ShowAt(40, 66, "Z", "/Signs 12 Tf") + ShowAt(52, 61, "1", "/Plain 8 Tf")
                                 + ShowAt(48, 40, "0", "/Plain 8 Tf") + ShowAt(58, 50, "f\\(x\\) dx");
    // The lower half of an integral with no upper half must be kept as the sign it is.
    const std::string lowerHalf = ShowAt(40, 10, "\\365", "/Symbols 12 Tf");
    EXPECT_THAT(Read({ { { Show(0, Lesson) + fraction + integral + lowerHalf } } }).output,
                testing::EndsWith("v = path/time (1)\n\n∫01 f(x) dx\n\n⌡\n"));

    // A heading with a line under it, and text below that, looks like a fraction. The large word
    // beside them must not turn the two into one line.
    const std::string list = ShowAt(20, 100, "Most read") + "0.5 w 20 95 m 72 95 l S\n" + ShowAt(20, 84, "Our town")
                             + ShowAt(85, 86, "Bridges", "/Plain 36 Tf");
    EXPECT_EQ(Read({ { { list } } }).output, "Most read\nOur town\n\nBridges\n");

    // With -20 Tc each letter lands 11 to 17 points to the left of the one before, so this text
    // runs backwards. It must not draw the two words and the line between them into a formula.
    const std::string overprinted = ShowAt(2, 108, "path") + "0.5 w 0 103 m 24 103 l S\n" + ShowAt(2, 90, "time")
                                    + ShowAt(250, 98, "HIJKLM", "-20 Tc /Plain 12 Tf");
    EXPECT_THAT(Read({ { { Show(0, Lesson) + overprinted } } }).output, testing::EndsWith("path\n\ntime\n"));
}

TEST_F(Pdf, ASpanTellsOfCapitalsThatStandForSmallLetters)
{
    const CPdf pdf{
        { { Show(0, Lesson)
            + "BT /Plain 12 Tf 20 140 Td (F) Tj /Span<</ActualText(ox)>>BDC /Plain 9 Tf (OX) Tj EMC ET" } }
    };
    EXPECT_THAT(Read(pdf).output, testing::EndsWith("Fox\n"));

    // The text of the span is in UTF-16 after its byte order mark: 4E00 and 5200, two ideographs.
    // The drawn hyphens do not resemble them, so the span has to be believed over the picture.
    const std::string ideographs = "/Span<</ActualText<FEFF4E005200>>>BDC " + Show(2, "--") + "EMC";
    EXPECT_THAT(Read({ { { Show(0, Lesson) + ideographs } } }).output, testing::EndsWith("一刀\n"));

    // One glyph is drawn, and the span gives two letters for it. Both must be kept, and not be
    // replaced by the single character œ.
    const std::string ligature = "BT /Plain 12 Tf 20 140 Td /Span<</ActualText(oe)>>BDC (\\372) Tj EMC (uvre) Tj ET";
    EXPECT_THAT(Read({ { { Show(0, Lesson) + ligature } } }).output, testing::EndsWith("oeuvre\n"));
}

TEST_F(Pdf, OneWrongCodeOfASoundFontIsFoundAndALetterOfAnotherLanguageIsNone)
{
    // Code 256 in octal draws the ligature fi, but the map of Joined says i. Taken at its word,
    // the line would begin with "The ish was inally".
    const std::string fish = Show(1, "The \256sh was \256nally \256t for the \256re", "/Joined 12 Tf");
    // The same map gives n for the capital N, an error of case that each word here shows.
    const std::string capitals = Show(3, "Nobody knows Norway", "/Joined 12 Tf");
    // The codes of this line are right, though no English word has a ß. The correction of the
    // other font must not spread to it.
    const std::string german = Show(2, "Er hei\337t Gro\337 und wei\337 es", "/Latin 12 Tf");
    EXPECT_THAT(Read({ { { Show(0, Lesson, "/Joined 12 Tf") + fish + german + capitals } } }).output,
                testing::AllOf(HasSubstr("The fish was finally fit for the fire"),
                               HasSubstr("Er heißt Groß und weiß es"), HasSubstr("Nobody knows Norway")));
}

TEST_F(Pdf, GarbledCodesOfLigaturesAndApostrophesAreRestored)
{
    // The map gives 9 for the apostrophe and 4 for the dash, so the codes alone would read "can9t"
    // and "won9t". For the percent sign it gives 6600 and 6900, the codes of f and i with their
    // bytes in the wrong order.
    const std::string garbled = Show(1, "The %rst can't open \\320 the second won't", "/Joined 12 Tf");
    EXPECT_THAT(Read({ { { Show(0, Lesson, "/Joined 12 Tf") + garbled } } }).output,
                HasSubstr("The first can't open — the second won't\n"));
}

TEST(PdfCodes, WhatAGlyphWasReadAsInAKnownWordTellsThatItIsALigature)
{
    // The layer has two glyphs for a word of three letters. The first is 40 wide and claims to be
    // h, but covers both T and h of what was read.
    const CLayerCharacter ligature{ .glyph = 7, .code = u'h', .box = { 0, 0, 40, 30 } };
    const CLayerCharacter e{ .glyph = 8, .code = u'e', .box = { 40, 0, 60, 30 } };
    CTextLayer layer{ .fonts = { {} }, .runs = { { .characters = { ligature, e } } } };
    const std::optional<CLayerPosition> first({ 0, 0 });
    const std::optional<CLayerPosition> second({ 0, 1 });
    CRecognizerTextWordVariant word{ .flags = TextWordFlag::InDictionary, .height = 20 };
    // T and e point to the characters of the layer that they were matched with, and h has no
    // partner. The dictionary flag marks the word as known.
    word.characters = { { .character = u'T', .rect = { 0, 0, 20, 30 }, .layerPosition = first },
                        { .character = u'h', .rect = { 20, 0, 40, 30 } },
                        { .character = u'e', .rect = { 40, 0, 60, 30 }, .layerPosition = second } };
    CPageBlock block;
    block.text.lines.push_back({ .words = { { { word } } } });

    CCodeRecord codes;
    codes.AddPage(layer, { &block, 1 });
    // The letter without a partner lies inside the box of glyph 7, so both are credited to that
    // glyph. The e matches its own glyph alone, for which an empty string is returned.
    EXPECT_EQ(codes.FindLigature(layer.fonts[0], ligature), u"Th");
    EXPECT_EQ(codes.FindLigature(layer.fonts[0], e), u"");
}

TEST(PdfCodes, AFigureThatIsReadAsAnotherOneOfItsFontWasMisread)
{
    // Builds a line in which every figure is its own glyph with the given code, and the same line
    // as it was read. Returns whether the code of the first glyph is still believed. Both strings
    // must have the same length.
    const auto isOneBelieved = [](std::u16string_view given, std::u16string_view read) {
        CTextLayer layer{ .fonts = { {} }, .runs = { {} } };
        CRecognizerTextWordVariant word;
        for (int index = 0; index < std::ssize(given); ++index) {
            const CRect box(20 * index, 0, 20 * index + 20, 30);
            layer.runs[0].characters.push_back({ .glyph = given[index], .code = given[index], .box = box });
            word.characters.push_back(
                { .character = read[index], .rect = box, .layerPosition = CLayerPosition{ 0, index } });
        }
        CPageBlock block;
        block.text.lines.push_back({ .words = { { { word } } } });
        CCodeRecord codes;
        codes.AddPage(layer, { &block, 1 });
        return codes.IsBelieved(layer.fonts[0], layer.runs[0].characters[0]);
    };
    // The 1 was read as 7, but the font has another glyph for 7, the last one here, so the reading
    // is in doubt and the code holds. In the second call no other glyph is a 7, and the reading
    // wins.
    EXPECT_TRUE(isOneBelieved(u"1234567", u"7234567"));
    EXPECT_FALSE(isOneBelieved(u"123456", u"723456"));
}

TEST_F(Pdf, HebrewAndOverprintedLettersNeedNoLanguage)
{
    // The map gives א for Q and ב for Z. Drawn from left to right as QZZ, the word begins at its
    // right end, so the expected text has the letters in reverse.
    const std::string hebrew = Show(1, "QZZ", "/Joined 12 Tf");
    // The word is painted twice, 0.3 points apart, and must come out once, with its ß, although no
    // language is named.
    const std::string heavy = Show(2, "wei\337", "/Latin 12 Tf") + Show(2, "wei\337", "/Latin 12 Tf 0.3 0 Td");
    EXPECT_THAT(Read({ { { Show(0, Lesson, "/Joined 12 Tf") + hebrew + heavy } } }).output,
                testing::AllOf(HasSubstr("בבא\n"), HasSubstr("weiß\n")));
}

TEST_F(Pdf, APageOfAnotherScriptNeedsNoLanguageEither)
{
    // No line in Latin letters helps here: the script has to be found from the page itself.
    EXPECT_EQ(Read({ { { Show(0, "QZZ", "/Joined 12 Tf") + Show(1, "ZQZZQ", "/Joined 12 Tf") } } }).output,
              "בבא\n\nאבבאב\n");
}

TEST_F(Pdf, AHebrewRowMayBeDrawnFromRightToLeftAndItsBracketsAsTheyWereTyped)
{
    // The right part is painted first, as it is read first, although it has the larger x.
    const std::string row = ShowAt(200, 140, "QZQ", "/Joined 12 Tf") + ShowAt(100, 140, "ZZZ", "/Joined 12 Tf");
    // The glyph is an opening bracket at the left end, but the map calls it a closing one: in a
    // text from right to left that is the bracket which ends the word. It must not be mirrored
    // again.
    const std::string bracket = ShowAt(100, 100, "\\050QZ", "/Joined 12 Tf");
    // Letter by letter, with some white between them.
    const std::string words = "BT /Joined 12 Tf 160 60 Td [(Q) 1393 (Z) 861 ( ) 861 (Z) 1393 (Q)] TJ ET\n";
    EXPECT_THAT(Read({ { { Show(0, Lesson, "/Joined 12 Tf") }, { row + bracket + words } } }).output,
                testing::EndsWith("\fאבא בבב\n\nבא)\n\nאב בא\n"));

    // Rows whose first cells are long, and flush as the lines of a text are.
    std::string rows;
    for (const int y : { 180, 168, 156 })
        rows += ShowAt(130, y, "ZQZQQZZQ QZZQZQQZ ZQQZQZZQ QZQ", "/Joined 8 Tf") + ShowAt(60, y, "ZZZ", "/Joined 8 Tf");
    const std::string line = "אבא אבבאבאאב באאבאבבא אבבאאבאב בבב\n";
    EXPECT_EQ(Read({ { { rows } } }, "-l he").output, line + line + line);
}

TEST_F(Pdf, LettersThatAreJoinedFromRightToLeftAndTonesKeepTheirCodes)
{
    // The first glyph has two codes, already in the order of reading, and the second a single code
    // for the joined form of the same two letters. Both must give the plain pair. The tone and the
    // accent are moved back over the letter before them, and belong to it rather than to a word of
    // their own.
    const std::string words = Show(1, "~!", "/Joined 12 Tf") + "BT /Joined 12 Tf 20 140 Td [(@@) 500 (#)] TJ ET\n"
                              + "BT /Joined 12 Tf 20 120 Td [(cafe) 430 (\")] TJ ET\n";
    EXPECT_THAT(Read({ { { Show(0, Lesson, "/Joined 12 Tf") + words } } }).output,
                testing::AllOf(HasSubstr("لالا\n"), HasSubstr("ดด้\n"), HasSubstr("café\n")));
}

TEST_F(Pdf, AnAccentThatIsDrawnOverItsLetterBelongsToIt)
{
    // In this font the accent is drawn first and the letter after it, moved back by 445
    // thousandths. The ö shows why that is one letter: the accent is 333 wide and the o 556, so
    // the accent is centred over it.
    const std::string accented = "BT /Latin 12 Tf 20 140 Td [(B\\250) 445 (orsch, caf\\264) 445 (e)] TJ ET\n";
    EXPECT_THAT(Read({ { { Show(0, Lesson) + Show(1, Lesson, "/Latin 12 Tf") + accented } } }).output,
                testing::EndsWith("Börsch, café\n"));
}

TEST_F(Pdf, WrongCodesAreNotBelievedEvenAfterASoundFileWithTheSameFonts)
{
    const std::string page = Show(0, Lesson, "/Coded 12 Tf");
    Save("sound.pdf", { { { page }, { page } } });
    // The same page with a shift of 3, so that "The" claims to be "Wkh". The fonts have the same
    // names as in the sound file.
    Save("wrong.pdf", { { { page }, { page } }, 3 });
    const std::string text = Lesson + std::string("\n");
    // Both files are read in one run, the sound one first. What was learned of its fonts must not
    // be carried over to the next file. A form feed parts files as it does pages.
    EXPECT_THAT(Shell("kestrel sound.pdf wrong.pdf"), FieldsAre(0, text + '\f' + text + '\f' + text + '\f' + text, ""));
}

TEST_F(Pdf, OnlyWhatCanBeSeenIsRead)
{
    // Four ways to hide a line: drawn in mode 3, which paints nothing; white on white; covered by
    // the white Picture from 115 to 133; and covered by a black bar from 95 to 113. Both covers
    // are painted after their text.
    const std::string hidden = Show(1, "the fox", "3 Tr") + Show(2, "the fox", "1 g") + Show(3, "the fox")
                               + "q 300 0 0 18 0 115 cm /Picture Do Q\n" + Show(4, "the fox") + "0 95 300 18 re f\n";
    // The clip ends at 170 and the base line is at 180, so nothing of this line is painted. It is
    // in the place of the first line, which must not suffer from it.
    const std::string clipped = "q 0 0 300 170 re W n\n" + Show(0, "the fox") + "Q\n";
    const std::string onBands =
        "0.1 g 0 50 60 20 re f 0.9 g 60 50 60 20 re f\n" + Show(6, "gray over two bands", "0 -4 Td 0.5 g");
    const std::string onGradient =
        "q 10 10 280 25 re W n /Fading sh Q\n" + Show(8, "white on a bar that is darker at one end", "1 g");
    EXPECT_THAT(Read({ { { Show(0, Lesson) + hidden + clipped + onBands + onGradient } } }),
                FieldsAre(0,
                          Lesson + std::string("\n\ngray over two bands\n\nwhite on a bar that is darker at one end\n"),
                          ""));
}

TEST_F(Pdf, WhatRunsUpDownOrBackwardsIsReadInItsPlace)
{
    // The turn holds the first four numbers of the text matrix, the cosine and sine of the angle
    // and their counterparts. 0 1 -1 0 runs upwards, 0 -1 1 0 downwards, and 0.866 0.5 rises by 30
    // degrees.
    const auto turned = [](const std::string& turn, int x, int y, const std::string& text) {
        return "BT /Plain 12 Tf " + turn + ' ' + std::to_string(x) + ' ' + std::to_string(y) + " Tm (" + text
               + ") Tj ET\n";
    };
    const CPdf pdf{ { { ShowAt(60, 180, "Rain in the north") + ShowAt(60, 20, "Source: our own gauge")
                        + turned("0 1 -1 0", 80, 60, "millimetres") + turned("0 -1 1 0", 150, 140, "degrees")
                        + turned("-1 0 0 -1", 130, 100, "upside")
                        + turned("0.866 0.5 -0.5 0.866", 115, 38, "in spring")
                        // A letter alone is one of a text along a curve, which cannot be read.
                        + turned("0.6 0.8 -0.8 0.6", 250, 100, "X") } } };
    // The source line is painted second but is the lowest, so the turned texts come before it.
    EXPECT_THAT(Read(pdf), FieldsAre(0,
                                     "Rain in the north\n\nmillimetres\n\ndegrees\n\nupside\n\nin spring\n\n"
                                     "Source: our own gauge\n",
                                     ""));
    // What is tilted by a few degrees is read as a scan is.
    const std::string tilted = turned("0.999 0.052 -0.052 0.999", 20, 60, "New hours from May");
    EXPECT_EQ(Read({ { { Show(0, Lesson) + tilted } } }).output, Lesson + std::string("\n\nNew hours from May\n"));
    // It need not stand beside other text.
    EXPECT_EQ(Read({ { { turned("0.707 0.707 -0.707 0.707", 40, 20, "Confidential") } } }).output, "Confidential\n");
    // The angle is given counterclockwise: what runs upwards has 90 and what runs downwards has
    // 270.
    EXPECT_THAT(Read(pdf, "--format hocr").output, testing::AllOf(ContainsRegex("textangle 90[^\n]*millimetres"),
                                                                  ContainsRegex("textangle 270[^\n]*degrees"),
                                                                  ContainsRegex("textangle 180[^\n]*upside")));
}

TEST_F(Pdf, AScanIsReadAsItsImageIsAndNotByItsHiddenText)
{
    Print("page.pbm", U"It was the best of times,\nit was the worst of times.");
    const CPoint size{ WidthOf(Load("page.pbm")), HeightOf(Load("page.pbm")) };
    const std::string file = ReadFile(folder / "page.pbm");
    // The bits are at the end of the file, after a header whose length need not be known. Each row
    // is filled up to whole bytes: a width of 1001 would take 126.
    const std::string bits = file.substr(file.size() - (size.x + 7) / 8 * size.y);
    // At 0.3 points for a pixel there are 72 / 0.3 = 240 of them to the inch, the resolution
    // expected below.
    const std::string width = std::to_string(size.x * 0.3);
    const std::string height = std::to_string(size.y * 0.3);
    const std::string scan = "q " + width + " 0 0 " + height + " 0 0 cm /Picture Do Q\n";

    // The first page has text beneath the scan and invisible text over it, and neither may show.
    // The second has visible text above the scan, which is read too. The third has a stretched
    // image of two white pixels under the scan.
    CPdf pdf{ { { Show(8, "under") + scan + Show(8, "hidden", "3 Tr"), "/MediaBox[0 0 " + width + ' ' + height + ']' },
                { Show(0, "A caption above") + scan },
                { "q " + width + " 0 0 " + height + " 0 0 cm BI /W 2 /H 1 /CS /G /BPC 8 ID \xFF\xFF EI Q\n" + scan,
                  "/MediaBox[0 0 " + width + ' ' + height + ']' } } };
    // The bits have 1 for black, and gray in a PDF has 1 for white, so Decode turns them round.
    pdf.picture = Stream(bits, "/Subtype/Image/ColorSpace/DeviceGray/BitsPerComponent 1/Decode[1 0]/Width "
                                   + std::to_string(size.x) + "/Height " + std::to_string(size.y));
    // The image read by itself is the measure, so that mistakes in reading it do not count here.
    const std::string text = Shell("kestrel page.pbm").output;
    EXPECT_THAT(Read(pdf), FieldsAre(0, text + "\fA caption above\n\n" + text + '\f' + text, ""));
    // The coarse ground of a scan does not set its resolution.
    EXPECT_THAT(Read(pdf, "--format hocr").output, testing::AllOf(ContainsRegex("page_1_1[^\n]*scan_res 240"),
                                                                  ContainsRegex("page_3_1[^\n]*scan_res 240")));
}

TEST(PdfLayout, ALineOfIdeographsHasTheirHeightAndKeepsItsFullStop)
{
    constexpr int Em = 40;
    CPdfPage page;
    page.size = { 200, 100 };
    page.resolution = 300;
    page.gray.assign(200 * 100, 255);
    page.layer.fonts.emplace_back();
    CLayerRun& run = page.layer.runs.emplace_back(CLayerRun{ .fontSize = Em });
    // Adds a character whose origin is on the base line at 60 and paints its ink. The ink is given
    // from the left of the character, but from the top of the page.
    const auto show = [&](char16_t code, int left, const CRect& ink) {
        run.characters.push_back({ code, code, { left, 60 }, CRect(left, 25, left + Em, 68) });
        for (int y = ink.top; y < ink.bottom; ++y)
            std::fill_n(&page.gray[y * 200 + left + ink.left], ink.Width(), 0);
    };
    // The ink is 3 rows high here and 10 below, so neither tells the size of the line. The height
    // has to come from the font, whose size is 40.
    show(u'一', 20, { 2, 43, 38, 46 });
    show(u'。', 60, { 2, 52, 12, 62 });

    // The layout takes the page over, so later checks have to ask it for its layer.
    CLayerLayout layout(std::move(page), "", Lettering::Ideographic);
    EXPECT_EQ(layout.Layer().runs.at(0).characters.back().code, u'。');
    EXPECT_NEAR(layout.Blocks().at(0).lines.at(0).XHeight(), Em, 5);
}

TEST(PdfLayout, TheSwashOfALetterMakesNoLetterOfTheSpaceBesideIt)
{
    constexpr int Em = 40;
    CPdfPage page;
    page.size = { 200, 100 };
    page.resolution = 300;
    page.gray.assign(200 * 100, 255);
    page.layer = { .fonts = { {} }, .runs = { { .fontSize = Em, .fillColor = 0 } } };
    for (const char16_t code : u"a b"sv) {
        std::vector<CLayerCharacter>& characters = page.layer.runs[0].characters;
        // Each character is 20 wide, and the size is read before the character is added: a starts
        // at 20, the space at 40 and b at 60.
        const int left = 20 + 20 * static_cast<int>(characters.size());
        characters.push_back({ code, code, { left, 60 }, CRect(left, 28, left + 20, 70) });
    }
    for (int y = 40; y < 60; ++y) {
        // The top four rows of the a run on to column 56, well into the box of the space from 40
        // to 60. This ink must not be taken as a sign that the space is a letter.
        std::fill_n(&page.gray[y * 200 + 22], y < 44 ? 34 : 14, 0);
        std::fill_n(&page.gray[y * 200 + 62], 14, 0);
    }
    const CLayerLayout layout(std::move(page), "", Lettering::Cased);
    // The run is split at the space, into a, the space and b.
    ASSERT_EQ(layout.Layer().runs.size(), 3);
    EXPECT_EQ(layout.Layer().runs[1].characters.front().code, u' ');
}

TEST(PdfLayout, ARootThatHangsFromItsOriginStandsBeforeItsNumber)
{
    constexpr int Em = 40;
    CPdfPage page;
    page.size = { 200, 100 };
    page.resolution = 300;
    page.gray.assign(200 * 100, 255);
    page.layer.fonts.resize(2);
    // Every character is a run in the font given. Its ink is in rows 50 to 67, wherever its base
    // line may be.
    const auto show = [&](int font, char16_t code, int left, int baseLine) {
        const CRect box(left, baseLine - 4 * Em / 5, left + Em / 2, baseLine + Em / 4);
        page.layer.runs.push_back(
            { .font = font, .characters = { { code, code, { left, baseLine }, box } }, .fontSize = Em });
        for (int y = 50; y < 68; ++y)
            std::fill_n(&page.gray[y * 200 + left + 4], 12, 0);
    };
    // The origin of the root is at 36, so its box ends at 46 and its ink lies wholly below that.
    // By origin it would be on a line above the number at 68; by ink the two are level.
    show(0, u'√', 20, 36);
    show(1, u'2', 40, 68);

    CLayerLayout layout(std::move(page), "", Lettering::Cased);
    ASSERT_EQ(layout.Blocks().size(), 1);
    EXPECT_EQ(layout.Blocks().front().lines.size(), 1);
    EXPECT_EQ(layout.Layer().runs.front().characters.front().code, u'√');
}

TEST_F(Pdf, ADamagedPictureIsReadAsFarAsItGoesButItsPageHasFailed)
{
    Print("page.pbm", U"This line is whole.\nThis one is spoilt.\nSo is this one.");
    const CPix page = Load("page.pbm");
    pixWriteTiff((folder / "fax.tif").c_str(), page.get(), IFF_TIFF_G4, "w");
    pixWrite((folder / "photo.jpg").c_str(), Own(pixConvertTo8(page.get(), false)).get(), IFF_JFIF_JPEG);
    std::string fax = ReadFile(folder / "fax.tif");
    // The damage is in the middle, so the first line is still decoded before it.
    std::fill_n(fax.begin() + std::ssize(fax) / 2, 60, '\0');
    std::ofstream(folder / "fax.tif") << fax;
    std::string photo = ReadFile(folder / "photo.jpg");
    // The two damaged copies are made from the whole photo, so they must be written before it is
    // cut below.
    std::ofstream(folder / "short.jpg") << photo.substr(0, photo.size() / 2);
    // Puts a marker in the middle of the compressed data, where none belongs, while the rest of
    // the file is kept.
    std::ofstream(folder / "odd.jpg") << std::string(photo).replace(photo.size() / 2, 2, "\xFF\xF6");
    // Without the second half, but with the mark at the end.
    photo.erase(photo.size() / 2, photo.size() / 2 - 2);
    std::ofstream(folder / "photo.jpg") << photo;

    const std::string width = std::to_string(WidthOf(page));
    const std::string height = std::to_string(HeightOf(page));
    CPdf pdf{ { { "q 300 0 0 200 0 0 cm /Picture Do Q", "/MediaBox[0 0 300 200]" } } };
    // The width and height are those of the whole picture, so the decoder runs out of data halfway
    // down.
    pdf.picture = Stream(photo, "/Subtype/Image/ColorSpace/DeviceGray/BitsPerComponent 8/Filter/DCTDecode/Width "
                                    + width + "/Height " + height);
    Save("a.pdf", pdf);
    // Each must give its first line and still exit with 1, so that a script does not take the text
    // for complete.
    for (const std::string name : { "fax.tif", "short.jpg", "odd.jpg", "a.pdf" })
        EXPECT_THAT(Shell("kestrel " + name),
                    FieldsAre(1, testing::StartsWith("This line is whole.\n"),
                              "kestrel: " + name + ": the page is damaged, and some of its text may be missing\n"));
}

TEST_F(Pdf, WhatCannotBeReadGivesOneLineAndTheRestIsRead)
{
    const CPdf::CPage good{ Show(0, "still read") };
    // The 64 digits make the 32 bytes that each of the two entries must have.
    const std::string key = "<" + std::string(64, 'a') + ">";
    // Four ways to fail: a page too large to render, a picture that is not defined, a string that
    // never ends, and a font that is not defined. The last two come after good text, which has to
    // be kept.
    Save("pages.pdf", { { { "", "/MediaBox[0 0 30000 30000]" },
                          { "/Missing Do" },
                          { good.contents + "(cut sho" },
                          { good.contents + "BT /Lost 9 Tf (gone) Tj ET" } } });
    Save("locked.pdf", { .pages = { good },
                         .trailer = "/ID[(a)(a)]/Encrypt<</Filter/Standard/V 1/R 2/P -4/O" + key + "/U" + key + ">>" });
    // The first 100 bytes end long before the table of objects. Each failure gives one line, in
    // the order of the command, and the later files are still read. Pages that gave no text leave
    // no form feed: one stands between the two that did.
    EXPECT_THAT(Shell("head -c 100 pages.pdf > short.pdf; kestrel short.pdf locked.pdf pages.pdf"),
                FieldsAre(1, "still read\n\fstill read\n",
                          "kestrel: short.pdf: the PDF file is damaged or cut short\n"
                          "kestrel: locked.pdf: the PDF file is locked with a password\n"
                          "kestrel: pages.pdf: page 1: the page is too large to be rendered\n"
                          "kestrel: pages.pdf: page 2: the page is damaged\n"
                          "kestrel: pages.pdf: page 3: the page is damaged, and some of its text may be missing\n"
                          "kestrel: pages.pdf: page 4: the page is damaged, and some of its text may be missing\n"));
}

} // namespace
} // namespace Kestrel

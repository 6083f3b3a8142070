// A worn page in each kind of special print, from its picture to its text. Where a second face exists, it is one that
// the patterns were not made from.

#include "Layout/PageLayout.h"
#include "Options.h"
#include "Support/Edits.h"
#include "Support/ScopedSetting.h"
#include "Support/Session/RenderedPage.h"

#include <Kestrel/Utf8.h>

#include <gmock/gmock.h>

namespace Kestrel {
namespace {

// The texts end in a line break because the text that Read returns closes each line with one.
// Without it here, CountEdits would charge an edit for the last line of each page.
constexpr std::u32string_view Letter = U"Dear Mr. Quincy, we have your order of 14 July\n"
                                       "for 250 boxes of brass fittings (size 7).\n"
                                       "The goods will leave our works next Friday,\n"
                                       "and should reach you within a week or so.\n"
                                       "Kindly pay 1,386.90 to our bank in Exeter\n"
                                       "before the end of the month. Yours truly,\n"
                                       "Walter Jenkins, for the Valley Iron Company\n";
constexpr std::u32string_view Form = U"PAY TO ACCOUNT 4071 5528 9036 BY 15 MARCH\n"
                                     "REFERENCE KX 882931 BRANCH WEST QUAY\n"
                                     "AMOUNT 2645 DOLLARS JUDGE VICTOR ZIMMER\n";
constexpr std::u32string_view Cheque = U"⑆021000089⑆ 4473⑉9156⑈ 0734 ⑇0000125860⑇\n"
                                       "⑆653798214⑆ 8802⑉3765⑈ 1992 ⑇0004931775⑇\n";
constexpr std::u32string_view Digits = U"0123456789 5508 71942 36820\n9081726354 4417 20653 89971\n";
constexpr std::u32string_view FrenchCheque = U"C0731942 C075018306952E 004471583620A\n"
                                             "C5582609 C013794260481D 209963817455B\n";
constexpr std::u32string_view OldGerman = U"Die Straße führte über ſteile Höhen, und erſt\n"
                                          "ſpät ſahen wir das Waſſer des großen Sees.\n"
                                          "Müde ſetzten ſich die Männer auf ihre Säcke.\n";
// The only Fraktur that the patterns were not made from has no umlauts and no long s.
constexpr std::u32string_view German = U"Es war einmal ein armer Mann, der wohnte mit\n"
                                       "drei Kindern am Rande eines tiefen Waldes.\n"
                                       "Jeden Morgen ging er zur Arbeit auf die Felder,\n"
                                       "und am Abend brachte er Brot und Milch heim.\n"
                                       "Da kam im Winter eine alte Frau vor das Haus\n"
                                       "und bat um Obdach, Suppe und zwei Decken.\n";
// Each sign stands a space from the next, which looks like a pitch.
constexpr std::u32string_view Formulas = U"for (n = 0; n < 8; n = n + 2)\n"
                                         "x = y - 3; y = x + 5; z = -4;\n"
                                         "if (a == b || c > d) e = f;\n";

// Draws each run as a rectangle one pixel high. A new Leptonica image holds zero bits, which are
// white at a depth of 1, so the gaps between the runs need no drawing.
CPix ToPix(const CRLEImage& image)
{
    const CPix picture = Own(pixCreate(image.Width(), image.Height(), 1));
    for (const CRLERow& row : image.Rows()) {
        for (const CRLERun run : row) {
            // PIX_SET sets the bits of the target whatever a source holds, hence the null source
            // and its zero offsets.
            pixRasterop(picture.get(), run.start, row.y, run.Length(), 1, PIX_SET, nullptr, 0, 0);
        }
    }
    return picture;
}

// Takes the same way for each test of this file: lay out the page, recognize its blocks, tidy the
// result and string the texts of the blocks together in the order of the layout. The resolution
// has to be that of the rendering.
std::u16string Read(const CRLEImage& image, int resolution, const CRecognizerParams& params)
{
    CPageLayout layout(ToPix(image).get(), resolution, ChoosePageScript(params));
    const auto session = OpenSession();
    // Blocks refer to their parameters by the number that this session hands out, so the number
    // must be in each block before RecognizePage runs.
    const int paramsId = session->RegisterParams(params);
    for (CPageBlock& block : layout.Blocks()) {
        block.paramsId = paramsId;
    }
    session->RecognizePage(layout.Blocks());
    // These two steps work on blocks that have been recognized, and they may change what the
    // blocks hold. The text is therefore gathered after them.
    layout.JoinSplitLines();
    layout.DropNoise();
    std::u16string text;
    for (const CPageBlock& block : layout.Blocks()) {
        text += block.text.Text();
    }
    return text;
}

// One row of the table below. The text is both what is drawn and, once its long s is replaced,
// what must be read.
struct CPrint {
    const char* name;
    TextStyle style;
    const char* face;
    std::u32string_view text;
    // Measured over the characters of all the pages of a row together, not page by page.
    double maxErrorPercent;
    CTypesetting typesetting = {};
    // Belongs to the damage of the scan and not to the typesetting, so the test copies it into the
    // CDegradation.
    int rowRepeat = 1;
    const char* language = "English";
};

// GoogleTest finds this by argument-dependent lookup, and PrintToStringParamName makes the test's
// name from it. The names in the table must therefore be unique and made of letters, digits or
// underscores.
void PrintTo(const CPrint& print, std::ostream* stream)
{
    *stream << print.name;
}

// Trailing fields that a row leaves out keep the defaults of CPrint. The initializers go by
// position, so the Gothic rows spell out an empty typesetting and a rowRepeat of 1 to reach the
// language. In the matrix rows, a dotSize above 1 goes with dots that touch and one below 1 with
// dots that stand apart.
const CPrint Prints[] = {
    { "Typewriter", TextStyle::Typewriter, "FreeMono.otf", Letter, 1.5, { .inkSpread = 1.2F } },
    { "OcrA", TextStyle::OcrA, "OCRA.ttf", Form, 0.5, { .pointSize = 10 } },
    { "OcrB", TextStyle::OcrB, "OCRB.otf", Form, 0.5, { .pointSize = 10 } },
    { "E13b", TextStyle::E13B, "E13B.glyphs", Cheque, 0.5 },
    { "Cmc7", TextStyle::Cmc7, "CMC7.glyphs", FrenchCheque, 0.5 },
    { "Index", TextStyle::Index, "Index.glyphs", Digits, 0.5, { .pointSize = 20 } },
    { "DotsThatTouch", TextStyle::Matrix, "PTM55F.ttf", Letter, 3, { .dotSize = 1.1F } },
    { "DotsApart", TextStyle::Matrix, "PTM55F.ttf", Letter, 3, { .pointSize = 14, .dotSize = 0.85F } },
    { "NinePinsThatTouch", TextStyle::Matrix, "Px_Kaypro2K.ttf", Letter, 3, { .pointSize = 8, .dotSize = 1.2F } },
    { "NinePinsApart", TextStyle::Matrix, "Px_Kaypro2K.ttf", Letter, 3, { .pointSize = 8, .dotSize = 0.8F } },
    { "Fax", TextStyle::Normal, "PTF55F.ttf", Letter, 3, { .resolution = 200 }, 2 },
    { "Formulas", TextStyle::Normal, "Carlito-Regular.ttf", Formulas, 1 },
    { "Gothic", TextStyle::Gothic, "FreeSerif.otf:fraktur", German, 5, {}, 1, "German" },
    { "GothicWithLongS", TextStyle::Gothic, "Blankenburg_UNZ1A.ttf", OldGerman, 5, {}, 1, "German" },
};

// Each row of Prints runs through both tests of this fixture, so a new row must be fit for both.
class SpecialPrint : public testing::TestWithParam<CPrint> {};

// Adds up the edits of four scans of the same text, which makes the percentage finer than one page
// could. Digits has 56 characters, so four pages have 224: one edit is 0.45 percent and passes the
// limit of 0.5, while two are 0.89 and fail.
TEST_P(SpecialPrint, Reads)
{
    const CPrint& print = GetParam();
    CRecognizerParams params = ParamsFor(print.language);
    SetPrintKind(params, print.style);
    std::u32string truth(print.text);
    // The long s is drawn as it stands in print.text but must be read as a round s. One character
    // replaces one, so print.text.size() is still the right length for the percentage.
    std::ranges::replace(truth, U'ſ', U's');
    constexpr int Pages = 4;
    int errors = 0;
    std::u16string text;
    for (int page = 0; page < Pages; ++page) {
        // The numbers 9000 to 9003 give each page a scan of its own, and being fixed they let a
        // failure be repeated.
        CDegradation scan = TypicalScan(9000 + page);
        scan.rowRepeat = print.rowRepeat;
        // The resolution comes from the typesetting, so the fax is read at the 200 at which it was
        // set.
        text = Read(RenderText(CTypeface(print.face), print.text, print.typesetting, scan).image,
                    print.typesetting.resolution, params);
        errors += CountEdits(truth, text);
    }
    const double percent = 100.0 * errors / (Pages * print.text.size());
    RecordProperty("errorPercent", std::to_string(percent));
    // The message shows the text of the last page alone, though the errors may lie on an earlier
    // one.
    EXPECT_LE(percent, print.maxErrorPercent) << Vsk::ToUtf8(text);
}

// Tells the recognizer to expect the row's kind of print and then shows it an ordinary
// proportional face. The result is thrown away, since any text will do as long as no exception
// leaves Read.
TEST_P(SpecialPrint, SurvivesPrintOfAnotherKind)
{
    CRecognizerParams params = ParamsFor("English");
    SetPrintKind(params, GetParam().style);
    // The lines are awkward on purpose: a single letter, a line whose letters differ in width, and
    // a row of points with one figure.
    const CRenderedText page =
        RenderText(CTypeface("PTF56F.ttf"), U"A\nNo pitch will fit this line, William\n. . . . . . . 7");
    EXPECT_NO_THROW(Read(page.image, 300, params));
}

// The empty first argument leaves out the prefix, so a test is called
// SpecialPrint.Reads/Typewriter.
INSTANTIATE_TEST_SUITE_P(, SpecialPrint, testing::ValuesIn(Prints), testing::PrintToStringParamName());

// Puts the same text on one page twice, above in an ordinary face and below in a special one, and
// reads that page without and with the flag that lets the recognizer look for the special print.
TEST(MixedPrint, ParagraphIsReadByItsOwnHypothesis)
{
    const struct {
        ParamsFlag flag;
        const char* face;
        CTypesetting typesetting;
        std::u32string_view text;
        const char* language;
    } cases[] = {
        { ParamsFlag::DetectMatrix, "Px_Kaypro2K.ttf", { .pointSize = 8, .dotSize = 0.8F }, Letter, "English" },
        { ParamsFlag::DetectOcrA, "OCRA.ttf", { .pointSize = 10 }, Form, "English" },
        { ParamsFlag::DetectGothic, "FreeSerif.otf:fraktur", {}, German, "German" },
    };
    for (const auto& [flag, face, typesetting, text, language] : cases) {
        const CRLEImage normal = RenderText(CTypeface("PTF55F.ttf"), text, {}, TypicalScan(1)).image;
        const CRLEImage special = RenderText(CTypeface(face), text, typesetting, TypicalScan(2)).image;
        const int width = std::max(normal.Width(), special.Width());
        // Both pictures are padded to the common width and to the sum of the two heights, the
        // upper one with white below it and the lower one with white above. They can then be
        // united without covering each other.
        const CRLEImage page = UniteRLEImages(normal.Pad(0, 0, width - normal.Width(), special.Height()),
                                              special.Pad(0, normal.Height(), width - special.Width(), 0));
        const std::u32string truth = std::u32string(text).append(text);
        CRecognizerParams params = ParamsFor(language);
        const int plainErrors = CountEdits(truth, Read(page, 300, params));
        // The flag is the one difference between the two readings, so a change in the errors is
        // its doing.
        params.flags.Set(flag);
        const int errors = CountEdits(truth, Read(page, 300, params));
        RecordProperty(face, std::to_string(plainErrors) + " -> " + std::to_string(errors) + " of "
                                 + std::to_string(truth.size()));
        // Strictly less, so the case also demands that the plain reading makes at least one error.
        // Otherwise it would show nothing about the flag.
        EXPECT_LT(errors, plainErrors) << face;
        // The division drops the remainder. Form has 119 characters, so the truth has 238 and the
        // limit is 11 edits for both paragraphs together.
        EXPECT_LE(errors, truth.size() / 20) << face;
    }
}

// Allows no error at all, unlike the tests above: the long runs of fillers must come back at their
// exact length too.
TEST(Passport, MachineReadableZoneReadsExactly)
{
    CRecognizerParams params = ParamsFor("English");
    SetPrintKind(params, TextStyle::OcrB);
    // Must stay in scope until Read has returned, as the setting is meant to hold while the zone
    // is recognized.
    const CScopedSetting model("MRZModelEnabled", "true");
    const CRenderedText zone = RenderText(CTypeface("OCRB.otf"),
                                          U"P<SWEERIKSSON<<ANNA<MARIA<<<<<<<<<<<<<<<<<<<\n"
                                          "L898902C36SWE7408122F1204159ZE184226B<<<<<10",
                                          { .pointSize = 10 }, TypicalScan(9));
    // The expected text ends in a line break that the printed one lacks, since reading closes the
    // last line as well.
    EXPECT_EQ(Vsk::ToUtf8(Read(zone.image, 300, params)),
              "P<SWEERIKSSON<<ANNA<MARIA<<<<<<<<<<<<<<<<<<<\nL898902C36SWE7408122F1204159ZE184226B<<<<<10\n");
}

} // namespace
} // namespace Kestrel

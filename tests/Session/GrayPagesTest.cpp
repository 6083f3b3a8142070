// Pages that come with a gray or colour image. Their bilevel image is left blank, so all that is read was binarized
// here.
#include "Images/Raster/RasterImage.h"
#include "Support/Images/Picture.h"
#include "Support/Session/RenderedPage.h"

#include <gmock/gmock.h>

#include <random>

namespace Kestrel {
namespace {

// Known text is rendered as black print, turned into synthetic gray or colour bytes and read back.
// WithoutInk blanks the page's own image while the caller keeps the print, Scan makes the bytes
// from that print, and SetGray or SetColor gives them to the page. The positions of the rendered
// letters survive the blanking and serve as truth for the results. The last test takes another
// path: its page stays bilevel and carries a pattern of dots.
constexpr std::u32string_view Text = U"The morning was bright, and the river\nran quietly under the old stone bridge.";
constexpr std::string_view Expected =
    "The morning was bright, and the river\nran quietly under the old stone bridge.\n";

// The text is taken by value, so the caller's copy keeps the ink that Scan needs. The blank image
// has the size of the old one, which keeps the gray rows and the letter boxes in step with the
// page.
CRenderedText WithoutInk(CRenderedText text)
{
    text.image = CRLEImage::Blank(text.image.Width(), text.image.Height());
    return text;
}

// `brightness(ink from 0 to 1, place across the page from 0 to 1, channel)`, with a soft focus and some noise.
template <class Brightness>
std::vector<uint8_t> Scan(const CRLEImage& print, int channels, Brightness brightness)
{
    // At the edges of the page the loop asks for neighbours at -1 or at the full width or height,
    // so it relies on IsBlack to answer for places outside the image.
    const CRasterImage ink(print);
    // A default-constructed generator starts from the same seed each time, so the noise, and with
    // it the result of a test, is the same in every run.
    std::mt19937 random;
    std::vector<uint8_t> bytes;
    for (int y = 0; y < ink.Height(); ++y) {
        for (int x = 0; x < ink.Width(); ++x) {
            // The pixel counts for four eighths and each of its neighbours for one. Black amid
            // black gives (4 + 4) / 8 = 1, black on a straight edge 7 / 8, and white beside that
            // edge 1 / 8.
            const int around =
                ink.IsBlack(x - 1, y) + ink.IsBlack(x + 1, y) + ink.IsBlack(x, y - 1) + ink.IsBlack(x, y + 1);
            for (int channel = 0; channel < channels; ++channel) {
                const double value =
                    brightness((4 * ink.IsBlack(x, y) + around) / 8.0, double(x) / ink.Width(), channel);
                // The noise runs from -4 to 4, so a brightness function must stay within 4 and 251
                // for the sum to fit a byte. The channels of a pixel lie side by side, which makes
                // a row width times channels bytes long.
                bytes.push_back(static_cast<uint8_t>(value + static_cast<int>(random() % 9) - 4));
            }
        }
    }
    return bytes;
}

template <class Brightness>
void SetGray(CRenderedPage& page, const CRLEImage& print, Brightness brightness)
{
    const std::vector<uint8_t> bytes = Scan(print, 1, [&](double ink, double x, int) { return brightness(ink, x); });
    page.image.SetGray({ bytes.data(), size_t(print.Width()) });
}

TEST(GrayPages, ReadInUnevenLightAndInFaintPrint)
{
    // Paper and ink differ by 200 at the left of the first case, 240 against 40, but by 100 at its
    // right, 120 against 20. The faint cases leave 55 and 35 levels between them, with the noise
    // on top.
    const struct {
        const char* what;
        double (*brightness)(double ink, double x);
        int resolution = 300;
        bool isCleanPaper = false;
    } cases[] = {
        { "light that falls by half", [](double ink, double x) { return (240 - 200 * ink) * (1 - x / 2); } },
        { "faint print", [](double ink, double) { return 225 - 55 * ink; } },
        { "fainter print on clean paper", [](double ink, double) { return 180 - 35 * ink; }, 300, true },
        { "a coarse scan", [](double ink, double) { return 235 - 200 * ink; }, 200 },
    };
    for (const auto& [what, brightness, resolution, isCleanPaper] : cases) {
        const CRenderedText text = RenderText(CTypeface("PTF55F.ttf"), Text, { .resolution = resolution });
        CRenderedPage page(WithoutInk(text), resolution);
        page.block.flags.Set(BlockFlag::CleanPaper, isCleanPaper);
        SetGray(page, text.image, brightness);
        ASSERT_EQ(page.Read(), Expected) << what;
        // The last word, "bridge.", has seven characters, so the seventh letter from the end of
        // the second line is its "b". The left edges must agree within two pixels, which shows
        // that places found in the gray image are places on the page.
        EXPECT_NEAR(page.Words().back().Best().characters.front().rect.left, text.lines[1].letters.end()[-7].box.left,
                    2)
            << what;
    }
}

TEST(GrayPages, ColourPrintIsReadAndItsColoursAreReported)
{
    constexpr double Paper[] = { 245, 235, 160 };
    constexpr double Ink[] = { 170, 20, 30 };
    const CRenderedText text = RenderText(CTypeface("PTF55F.ttf"), Text);
    CRenderedPage page(WithoutInk(text));
    const std::vector<uint8_t> bytes = Scan(
        text.image, 3, [&](double ink, double, int channel) { return std::lerp(Paper[channel], Ink[channel], ink); });
    // Three bytes make a pixel, so the row length is three times the width.
    page.image.SetColor({ bytes.data(), size_t(3 * text.image.Width()) });
    ASSERT_EQ(page.Read(), Expected);

    const CTextCharacter letter = page.Words().front().Best().characters.front();
    ASSERT_TRUE(letter.textColor && letter.backgroundColor);
    for (int channel = 0; channel < 3; ++channel) {
        // The first channel is the lowest byte of the colour: 170 is looked for in bits 0 to 7, 20
        // in bits 8 to 15 and 30 in bits 16 to 23. The tolerance of 20 allows for the soft edges
        // and the noise.
        EXPECT_NEAR(letter.textColor->color >> 8 * channel & 0xFF, Ink[channel], 20);
        EXPECT_NEAR(letter.backgroundColor->color >> 8 * channel & 0xFF, Paper[channel], 20);
    }
}

TEST(GrayPages, ADropCapitalJoinsItsWord)
{
    // The text starts at "he morning" and its "T" is rendered apart at 36 points. The wide margin
    // of 140 pixels leaves room for the capital at the left.
    CRenderedText text = RenderText(CTypeface("PTF55F.ttf"), Text.substr(1), { .margin = 140 });
    CRLEImage initial = RenderText(CTypeface("PTF55F.ttf"), U"T", { .pointSize = 36 }).image;
    initial.TrimMargins();
    // With its margins trimmed, the capital can be placed by its own edges: the right one at 130,
    // ten pixels before the text, and the foot on the base line of the second line.
    const CRect place = initial.Rect().Shifted(130 - initial.Width(), text.lines[1].baseLine - initial.Height());
    text.image = UniteRLEImages(
        text.image,
        initial.Pad(place.left, place.top, text.image.Width(), text.image.Height()).Crop(text.image.Rect()));

    CRenderedPage page(WithoutInk(text));
    page.block.dropCaps = { { place.Inflated(4, 4), 0 } };
    SetGray(page, text.image, [](double ink, double) { return 210 - 150 * ink; });
    EXPECT_EQ(page.Read(), Expected);

    // The capital must also join its word where a space may be a letter. Only the start is
    // compared, since words may then take in the spaces after them.
    CRecognizerParams spaced = ParamsFor("English");
    spaced.flags = ParamsFlag::SpacesInWords;
    spaced.textLanguage.languages[0].letters += u' ';
    EXPECT_THAT(page.Read(spaced), testing::StartsWith("The morning"));
}

TEST(TintedPages, ReadThroughTheTint)
{
    CRenderedText text = RenderText(CTypeface("PTF55F.ttf"), Text);
    // A dot of two by two pixels in every six by six covers 4 of 36 pixels, a ninth of the page,
    // and many dots touch or lie between the letters.
    const CRLEImage dots =
        PictureWhere(text.image.Width(), text.image.Height(), [](int x, int y) { return x % 6 < 2 && y % 6 < 2; });
    text.image = UniteRLEImages(text.image, dots);
    CRenderedPage page(text);
    EXPECT_EQ(page.Read(), Expected);
}

} // namespace
} // namespace Kestrel

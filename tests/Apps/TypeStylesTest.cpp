// Whole pages in the styles of type, set in faces that the patterns were not made from.

#include "Layout/PageLayout.h"
#include "Output/Writers.h"
#include "Rendering/RenderedText.h"
#include "Support/Edits.h"
#include "Support/Session/RenderedPage.h"

#include <Kestrel/Utf8.h>

#include <gmock/gmock.h>

#include <ranges>

namespace Kestrel {
namespace {

// Words are parted by single spaces and there are no line breaks. CStyledPage splits the text at
// the spaces, and what its Read() returns can be compared with this as it stands.
constexpr std::u16string_view Prose =
    u"The harbour lay quiet when the boats came round the point, and nobody on the quay looked up. A gull stood upon "
    u"every post; the nets hung out to dry. We tied up below the old light, took our baskets ashore and went slowly "
    u"up the hill to find the inn, talking of the weather and of the price of fish. In 1874 the village had six "
    u"hundred people, a school, two chapels and a market on Fridays. Now just a dozen families remain, who mend "
    u"their own roofs, keep sheep on the common and expect very little from the government. Margaret gave us supper "
    u"by the kitchen fire, and would not hear of payment until the morning.";

// Regular, italic, bold and bold italic.
using CFamily = std::array<const char*, 4>;
// The place of a face within its family is computed from the style when a word is set, so the
// order of the four must not change.
constexpr CFamily Families[] = {
    { "PTF55F.ttf", "PTF56F.ttf", "PTF75F.ttf", "PTF76F.ttf" },
    { "Caladea-Regular.ttf", "Caladea-Italic.ttf", "Caladea-Bold.ttf", "Caladea-BoldItalic.ttf" },
    { "GentiumBookPlus-Regular.ttf", "GentiumBookPlus-Italic.ttf", "GentiumBookPlus-Bold.ttf",
      "GentiumBookPlus-BoldItalic.ttf" },
    { "Lato-Regular.ttf", "Lato-Italic.ttf", "Lato-Bold.ttf", "Lato-BoldItalic.ttf" },
};

struct CStyle {
    bool isItalic = false;
    bool isBold = false;
    bool isUnderlined = false;
    // Stretches or squeezes the finished picture of a word sideways. The face itself stays the
    // same.
    int widthPercent = 100;
    // Replaces the usual damage of the scan by a stronger one that thins the strokes.
    bool isFaint = false;
};

// A page that is set word by word or printed piece by piece, then read. Read() must come before
// FlagsAt() and Hocr(), because both look into the layout that it leaves behind.
class CStyledPage {
public:
    struct CWord {
        CStyle style;
        // A point inside the printed word, in pixels of the picture. FlagsAt() finds the word that
        // was read there by it, so the two need not agree in number or in spelling.
        CPoint centre;
    };

    // `styleOf` takes the number of a word.
    CStyledPage(const CFamily& family, const std::function<CStyle(int)>& styleOf)
    {
        const CTypeface faces[] = { CTypeface(family[0]), CTypeface(family[1]), CTypeface(family[2]),
                                    CTypeface(family[3]) };
        // The pen stands at the left edge of the next word and on the base line, not at the top of
        // the line.
        CPoint pen{ Margin, Margin };
        for (const auto letters : std::views::split(Prose, u' ')) {
            // The word is added to the list further down, so the size of the list is still the
            // number of this word, counted from 0.
            const CStyle style = styleOf(words.size());
            CDegradation scan = TypicalScan(words.size() + 1);
            // The whole degradation is replaced, so the seed is carried over by hand. Without it,
            // all faint words would share the same noise.
            if (style.isFaint)
                scan = { .blur = 1.2F, .threshold = 0.76F, .grain = 0.1F, .seed = scan.seed };
            // The index follows the order in CFamily: 0 is regular, 1 italic, 2 bold and 1 + 2 = 3
            // bold italic.
            const CRenderedText word =
                RenderText(faces[style.isItalic + 2 * style.isBold], std::u32string(letters.begin(), letters.end()),
                           { .pointSize = 11, .margin = 2 }, scan);
            // Changes the width and keeps the height. At 65 percent a word 200 pixels wide becomes
            // 130.
            const CRLEImage image =
                word.image.Scale(word.image.Width() * style.widthPercent / 100, word.image.Height());
            // Starts a new line if the word would reach beyond 1900 - 120 = 1780. The step of 62
            // pixels is about 15 points at 300 dpi, which suits type of 11 points.
            if (pen.x + image.Width() > WidthOf(picture) - Margin)
                pen = { Margin, pen.y + 62 };
            // Taking off the base line within the word's own picture puts words of different
            // heights on one common line.
            Print(image, { pen.x, pen.y - word.lines[0].baseLine });
            // Ten pixels above the base line is within the small letters, so the point falls into
            // the box of the word even if it has no tall ones.
            words.push_back({ style, { pen.x + image.Width() / 2, pen.y - 10 } });
            // The space of 13 pixels shrinks and grows with the letters: 8 pixels at 65 percent
            // and 19 at 150. The underline covers it too, so that the lines under neighbouring
            // words join into one.
            const int advance = image.Width() + 13 * style.widthPercent / 100;
            if (style.isUnderlined)
                Fill({ pen.x, pen.y + 4, pen.x + advance, pen.y + 7 });
            pen.x += advance;
        }
    }

    // Leaves the page blank for Print(), with no words listed.
    CStyledPage() = default;

    // Adds black and erases none, so the white of one picture may overlap the letters of another.
    // The end of a run is exclusive, like the right edge of the rectangle made from it.
    void Print(const CRLEImage& image, CPoint corner)
    {
        for (const CRLERow& row : image.Rows()) {
            for (const CRLERun run : row)
                Fill(CRect(run.start, row.y, run.end, row.y + 1).Shifted(corner.x, corner.y));
        }
    }

    // With a space at the end of each line but the last.
    std::u16string Read()
    {
        // Takes the place of the layout of an earlier call. It is kept after the reading for
        // FlagsAt() and Hocr().
        layout_.emplace(picture.get(), 300);
        const auto session = OpenSession();
        const int paramsId = session->RegisterParams(ParamsFor("English"));
        for (CPageBlock& block : layout_->Blocks())
            block.paramsId = paramsId;
        session->RecognizePage(layout_->Blocks(), nullptr);
        std::u16string text;
        for (const CPageBlock& block : layout_->Blocks())
            text += block.text.Text();
        std::ranges::replace(text, u'\n', u' ');
        // Takes off the space that came from the last line break. If nothing was read, the size
        // minus one wraps round to a huge number, and substr still gives an empty string.
        return text.substr(0, text.size() - 1);
    }

    // Of the first letter of the word that was read there.
    CCharacterFlags FlagsAt(CPoint point) const
    {
        // Goes by index because ToPicture needs the number of the block to turn a word's box into
        // pixels of the whole picture, which is what the point is given in.
        for (size_t block = 0; block < layout_->Blocks().size(); ++block) {
            for (const CRecognizerTextLine& line : layout_->Blocks()[block].text.lines) {
                for (const CRecognizerTextWord& word : line.words) {
                    if (layout_->ToPicture(block, word.Best().Rect()).Contains(point))
                        return word.Best().characters.front().flags;
                }
            }
        }
        // No word was read at this point. The caller sees no flags, just as for a plain word.
        return {};
    }

    std::string Hocr() const
    {
        // The picture is itself the file here, so the boxes need no conversion.
        const auto toFile = [](size_t, const CRect& rect) { return rect; };
        return CreateHocrWriter()->Page({ .blocks = layout_->Blocks(), .toFile = toFile }, 0);
    }

    // Initialized here so that both constructors start from the same white page.
    CPix picture = Own(pixCreate(1900, 1300, 1));
    std::vector<CWord> words;

private:
    // Also the height of the first base line, so the first line of letters reaches up into the
    // margin.
    static constexpr int Margin = 120;

    void Fill(const CRect& rect)
    {
        pixRasterop(picture.get(), rect.left, rect.top, rect.Width(), rect.Height(), PIX_SET, nullptr, 0, 0);
    }

    // Empty until Read() fills it. The methods that use it do not check.
    std::optional<CPageLayout> layout_;
};

// Sets the whole page in one style at a time. The limit holds for the four families together, so a
// weak face may be balanced by better ones, and the message therefore shows all four texts.
TEST(TypeStyles, EachIsReadWithFewWrongCharacters)
{
    const std::pair<const char*, CStyle> styles[] = {
        { "italic", { .isItalic = true } },         { "bold", { .isBold = true } },
        { "underlined", { .isUnderlined = true } }, { "condensed", { .widthPercent = 65 } },
        { "wide", { .widthPercent = 150 } },        { "faint", { .isFaint = true } },
    };
    for (const auto& [name, style] : styles) {
        int edits = 0;
        std::string texts;
        for (const CFamily& family : Families) {
            const std::u16string text = CStyledPage(family, [&](int) { return style; }).Read();
            edits += CountEdits(text, Prose);
            texts += Vsk::ToUtf8(text) + '\n';
        }
        const double percent = 100.0 * edits / (std::size(Families) * Prose.size());
        RecordProperty(name, std::to_string(percent));
        EXPECT_LE(percent, 1.5) << name << '\n' << texts;
    }
}

TEST(TypeStyles, TheWordsOfAMixedPageAreMarked)
{
    // The pattern repeats every 23 words: 3 to 6 are italic, 9 to 11 bold, 14 and 17 stand alone
    // in italic and bold, and 21 is both. Words 46 and 47 are "hill" and "to". As 46 is twice 23,
    // they have the places 0 and 1, which are plain, so no other style mixes with their underline.
    const auto styleOf = [](int word) {
        const int place = word % 23;
        return CStyle{ .isItalic = (place >= 3 && place <= 6) || place == 14 || place == 21,
                       .isBold = (place >= 9 && place <= 11) || place == 17 || place == 21,
                       .isUnderlined = word == 46 || word == 47 };
    };
    int count = 0;
    int right = 0;
    for (const CFamily& family : Families) {
        CStyledPage page(family, styleOf);
        page.Read();
        int italic = 0;
        int bold = 0;
        for (const auto& [style, centre] : page.words) {
            const CCharacterFlags flags = page.FlagsAt(centre);
            // A word counts as right if both marks agree with what was set. One of two is not
            // enough.
            right +=
                flags.Has(CharacterFlag::Italic) == style.isItalic && flags.Has(CharacterFlag::Bold) == style.isBold;
            italic += flags.Has(CharacterFlag::Italic);
            bold += flags.Has(CharacterFlag::Bold);
            ++count;
        }
        const std::string hocr = page.Hocr();
        const auto countTags = [&](std::string_view tag) {
            // Splitting at a tag gives one piece more than there are tags.
            return std::ranges::distance(std::views::split(hocr, tag)) - 1;
        };
        // Compared with the words that were read as italic, not with those set so. The writer is
        // tested apart from the recognizer, and it must give each marked word a tag of its own
        // even where several stand side by side.
        EXPECT_EQ(countTags("<em>"), italic) << family[0];
        EXPECT_EQ(countTags("<strong>"), bold) << family[0];
        for (const char* word : { "<u>hill</u>", "<u>to</u>" })
            EXPECT_NE(hocr.find(word), std::string::npos) << family[0] << ' ' << word;
    }
    RecordProperty("right", std::to_string(100.0 * right / count));
    // Multiplied out to stay in whole numbers. The 95 percent are taken over the words of all
    // families.
    EXPECT_GE(100 * right, 95 * count);
}

// A capital of 36 points stands at the left of two lines of 11 points, and a further paragraph
// begins below it at the same left edge. The capital must join the first line beside it and not
// the paragraph below.
TEST(TypeStyles, ADropCapitalJoinsItsWord)
{
    const CTypeface face(Families[0][0]);
    CStyledPage page;
    page.Print(RenderText(face, U"W", { .pointSize = 36 }, TypicalScan(1)).image, { 150, 302 });
    page.Print(RenderText(face, U"hen the boats came round the point,\nnobody on the quay looked up at us.",
                          { .pointSize = 11 }, TypicalScan(1))
                   .image,
               { 310, 300 });
    page.Print(RenderText(face, U"A gull stood upon every post, and the nets\nhung out to dry.", { .pointSize = 11 },
                          TypicalScan(1))
                   .image,
               { 150, 438 });
    EXPECT_THAT(Vsk::ToUtf8(page.Read()), testing::StartsWith("When the boats came round the point, nobody on"));
    // The point lies in "hen", to the right of the capital, while FlagsAt() gives the flags of the
    // first letter of the word. The flag is thus found here if W and "hen" have become one word.
    EXPECT_TRUE(page.FlagsAt({ 350, 345 }).Has(CharacterFlag::DropCapital));
}

} // namespace
} // namespace Kestrel

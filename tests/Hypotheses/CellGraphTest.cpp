// The graphs of rendered lines against the truth about their letters. They need the alphabets of a language, which
// is why they are tested here and not with the lines.
#include "Graphemes/Translations/GlobalTranslationTable.h"
#include "Lines/Kinds/MultiFragmentLine.h"
#include "Lines/LineFactory.h"
#include "Lines/Splitters/RasterImageSplitter.h"
#include "Support/Hypotheses/LineReader.h"
#include "Support/Images/Picture.h"

#include <gmock/gmock.h>

#include <random>

namespace Kestrel {
namespace {

constexpr std::u32string_view Sentences[] = {
    U"The quick brown fox jumps over the lazy dog, and then runs home.",
    U"Many warm mornings passed before William returned to the village;",
    U"In 1847 he paid 365 pounds (a large sum) for twenty-nine horses.",
    U"Every reader knows that good books make long journeys seem short!",
};

// A reading counts when it is proper or marked as a look-alike; other doubtful readings do not.
// The character must fit in one UTF-16 unit, as those in these tests do.
bool ReadsAs(GridId grapheme, char32_t character)
{
    return std::ranges::any_of(GetGlobalTranslationTable().GetTranslations(grapheme), [&](const CTranslation& reading) {
        return reading.Holds(static_cast<char16_t>(character))
               && (reading.IsProper() || reading.flags.HasAny(LookAlikeTranslationFlags));
    });
}

// Letters that touch have no exact border.
bool Covers(const CImageRecognizer& cell, const CRect& letter, int xHeight)
{
    // With an x-height of 24 the tolerance is 4. A cell from 103 to 126 over a letter from 100 to
    // 120 gives left 3 and right -6: it misses little of the letter but reaches too far beyond it,
    // so only a ligature may pass. Heights are not compared.
    const int tolerance = xHeight / 5;
    const bool isLigature = GetGlobalTranslationTable().GetTextLength(cell.TopGrapheme()) > 1;
    const int left = cell.Box().left - letter.left;
    const int right = letter.right - cell.Box().right;
    return std::max(left, right) <= tolerance && (isLigature || std::min(left, right) >= -tolerance);
}

// Sums letters over many lines, so that a threshold applies to a whole kind of print and one poor
// line can be made up for by others.
struct CTally {
    int letters = 0;
    int inGraph = 0;
    int onBestPath = 0;

    // Letter boxes and cell boxes are compared directly, so the fragments must come from the very
    // line that the truth describes. Being in the graph asks only for a cell of the right extent,
    // while the best path must also read the letter. The two flags make a letter count once,
    // however many cells cover it.
    void Add(const CRenderedLine& truth, std::span<const std::unique_ptr<CLineFragment>> fragments)
    {
        for (const CRenderedLetter& letter : truth.letters) {
            const auto isLetter = [&](const CImageRecognizer& cell) { return Covers(cell, letter.box, truth.xHeight); };
            bool isArc = false;
            bool isRead = false;
            for (const auto& fragment : fragments) {
                for (const CImageSplitter& cut : fragment->Cuts()) {
                    isArc |= cut.Cells().Find(isLetter) != nullptr;
                }
                for (const CImageRecognizer* cell : fragment->Path()) {
                    isRead |= isLetter(*cell) && ReadsAs(cell->TopGrapheme(), letter.character);
                }
            }
            ++letters;
            inGraph += isArc;
            onBestPath += isRead;
        }
    }
};

TEST(CellGraph, ACellKeepsItsPlaceOnThePageInAnotherLine)
{
    CLineReader reader;
    const CTestLine text(U"home");
    CLineParams moved = text.line->Params();
    moved.left -= 7;
    moved.top -= 3;
    // Both results stay in locals because the cell and the cut used below are references into
    // them.
    const auto from = reader.Split(text.line);
    const auto to = reader.Split(CreateLine(moved, text.line->Image()));
    const CImageRecognizer& cell = *from.at(0)->Path().front();

    // The new line starts 7 further left and 3 higher, so the copied cell has to sit 7 further
    // right and 3 lower within it to keep its place on the page. The cast relies on the cuts of
    // this reader being raster ones.
    const auto copy = static_cast<CRasterImageSplitter&>(to.at(0)->Path().front()->StartCut()).RehomeArc(cell);
    EXPECT_EQ(copy->GetPageRect(), cell.GetPageRect());
    EXPECT_EQ(copy->Image().baseLineOffset, cell.Image().baseLineOffset);
    EXPECT_EQ(copy->TopGrapheme(), "h"_grid);
}

TEST(CellGraph, HoldsTheLettersOfUnseenFaces)
{
    // The demands fall as the print gets worse, and the two worst kinds are split with the flag of
    // a second reading. At 0.97, a tally of 1000 letters needs at least 970 in the graph.
    const struct {
        const char* print;
        CTypesetting typesetting;
        CDegradation degradation;
        FragmentFlags pass;
        double inGraph;
        double onBestPath;
    } cases[] = {
        { "clean", {}, {}, {}, 0.995, 0.98 },
        { "worn", { .pointSize = 10 }, TypicalScan(1), {}, 0.99, 0.96 },
        { "touching",
          { .tracking = -0.06F, .inkSpread = 1.2F },
          TypicalScan(2),
          FragmentFlag::SecondReading,
          0.97,
          0.9 },
        { "broken",
          {},
          { .blur = 1.1F, .threshold = 0.68F, .grain = 0.12F, .blotches = 0.15F, .seed = 3 },
          FragmentFlag::SecondReading,
          0.97,
          0.85 },
    };
    CLineReader reader;
    for (const auto& test : cases) {
        CTally tally;
        for (const char* face : UnseenFaces) {
            for (const std::u32string_view sentence : Sentences) {
                const CTestLine text(sentence, face, test.typesetting, test.degradation);
                tally.Add(text.truth, reader.Split(text.line, test.pass));
            }
        }
        EXPECT_GE(tally.inGraph, test.inGraph * tally.letters) << test.print;
        EXPECT_GE(tally.onBestPath, test.onBestPath * tally.letters) << test.print;
    }
}

// Wraps a bare picture as a line with one empty letter list and an x-height of 20. The base line
// is simply stated, so it may even lie outside the picture.
CTestLine LineWithoutLetters(const CRLEImage& image, int baseLine = 40)
{
    return CTestLine(CRenderedText{ image, { { .box = {}, .baseLine = baseLine, .xHeight = 20, .letters = {} } } });
}

// Subtracts a picture of the same size in which only the rectangle is black, so the ink inside it
// goes and the rest stays.
CRLEImage Erase(const CRLEImage& image, const CRect& rect)
{
    return SubtractRLEImages(image, PictureOfRects(image.Width(), image.Height(), { rect }));
}

TEST(CellGraph, PutsBrokenLettersTogether)
{
    CLineReader reader;
    for (const char32_t character : std::u32string_view(U"mnow")) {
        CRenderedText text = RenderText(CTypeface(UnseenFaces[0]), std::u32string{ U'e', character, U'e' });
        const CRect box = text.lines[0].letters[1].box;
        // The middle stem of m stands near its half, so m is cut at a third, through an arch. For
        // a box 30 wide that starts at 10, the crack is at 20 for m and at 25 for the others.
        const int crack = box.left + box.Width() / (character == U'm' ? 3 : 2);
        text.image = Erase(text.image, { crack, 0, crack + 1, text.image.Height() });

        const auto fragments = reader.Split(CTestLine(text).line, FragmentFlag::SecondReading);
        const auto isWhole = [&](const CImageRecognizer& cell) {
            // The flag shows that the cell was put together across the crack. Extent and reading
            // are asked for as well, so a joined cell of the wrong pieces does not pass.
            return cell.Has(CellFlag::HasInnerGap) && Covers(cell, box, text.lines[0].xHeight)
                   && ReadsAs(cell.TopGrapheme(), character);
        };
        // The search looks only at cells that start where the first cell of the best path ends, so
        // the leading e must be one cell on that path.
        EXPECT_NE(fragments.at(0)->Path()[0]->EndCut().Cells().Find(isWhole), nullptr) << char(character);
    }
}

TEST(CellGraph, SwallowsSpecksAndKeepsFullStops)
{
    CLineReader reader;
    CRenderedText text = RenderText(CTypeface(UnseenFaces[0]), U"see.", { .tracking = 0.1F });
    const CRenderedLine& truth = text.lines[0];
    const int x = (truth.letters[0].box.right + truth.letters[1].box.left) / 2;
    // The speck lies between the first two letters, well above the small ones, where it belongs to
    // neither.
    const int y = truth.baseLine - truth.xHeight - 8;
    text.image =
        UniteRLEImages(text.image, PictureOfRects(text.image.Width(), text.image.Height(), { { x, y, x + 1, y + 2 } }));

    const auto fragments = reader.Split(CTestLine(text).line);
    // Four cells are s, e, e and the full stop. A fifth would mean that the speck was kept as a
    // sign, and a third at the end would mean that the stop was lost.
    ASSERT_EQ(fragments.at(0)->Path().size(), 4u);
    EXPECT_EQ(fragments[0]->Path().back()->TopGrapheme(), "."_grid);
}

TEST(CellGraph, ABlotDoesNotHideTheRestOfAWord)
{
    CLineReader reader;
    CRenderedText text = RenderText(CTypeface(UnseenFaces[0]), U"somewhereelse");
    const CRenderedLine& truth = text.lines[0];
    // The blot covers the letters from m to the second e, from the base line up to one and a half
    // x-heights, so nothing of them can be told apart.
    const CRect blot(truth.letters[2].box.left, truth.baseLine - 3 * truth.xHeight / 2, truth.letters[6].box.right,
                     truth.baseLine);
    text.image = UniteRLEImages(text.image, PictureOfRects(text.image.Width(), text.image.Height(), { blot }));

    for (const FragmentFlags flags : { FragmentFlags(), FragmentFlags{ FragmentFlag::Gothic } }) {
        const auto fragments = reader.Split(CTestLine(text).line, flags | FragmentFlag::SecondReading);
        ASSERT_FALSE(fragments.at(0)->IsEmpty());
        // Only the last cell is checked: the path has to get past the blot and still end on the
        // final e with its true borders.
        EXPECT_TRUE(Covers(*fragments[0]->Path().back(), truth.letters.back().box, truth.xHeight));
    }
}

TEST(CellGraph, APieceThatEndsInInkIsReadToItsEnd)
{
    CLineReader reader;
    const CFragmentImageInfo bar(LineWithoutLetters(PictureOfRects(100, 60, { { 10, 22, 70, 30 } })).line, 0);
    // The bar runs from 10 to 70 and the line is divided at 40, so the first piece ends in the
    // middle of solid ink with no white column to stop at.
    const auto line = Vsk::MakeObject<CMultiFragmentLine>(bar, std::array{ 40 }, false);
    ASSERT_TRUE(line->Initialize());
    const auto fragments = reader.Split(line, FragmentFlag::SecondReading);
    EXPECT_EQ(fragments.at(0)->Path().back()->Box().right, 40);
}

TEST(CellGraph, ThatOutgrowsItsMemoryIsFollowedAsFarAsItGot)
{
    CLineReader reader;
    for (unsigned seed = 0; seed < 10; ++seed) {
        const CTestLine noise = LineWithoutLetters(RandomPicture(300, 60, seed));
        const auto fragments = reader.Split(noise.line, FragmentFlag::SecondReading);
        // Each seed has to exhaust the memory, or the check below would say nothing about a graph
        // that was cut short. The path must then reach the last cut that was made.
        ASSERT_TRUE(fragments.at(0)->IsMemoryExhausted());
        EXPECT_EQ(fragments[0]->Path().back()->Target(), fragments[0]->LastCut());
    }
}

TEST(CellGraph, FollowsASlopingBaseLine)
{
    CLineReader reader;
    const CTestLine text(U"some men came across a narrow stream near our common one summer", UnseenFaces[0],
                         { .skew = 0.012F });
    const auto fragments = reader.Split(text.line);
    // Makes sure that the slope is real: rows count downwards, so the last letter stands more than
    // 10 rows above the nominal base line. The word ends in r, whose bottom marks the true base
    // line there.
    EXPECT_GT(text.truth.baseLine - text.truth.letters.back().box.bottom, 10);
    EXPECT_NEAR(fragments.back()->Position().baseRow, text.truth.letters.back().box.bottom, 2);
}

TEST(CellGraph, SurvivesWhatIsNoText)
{
    constexpr int Height = 60;
    std::mt19937 random(5);
    const auto noise = [&](int width, int grain, unsigned percent) {
        // The fixed seed repeats the same noise in each run. One value fills a square of grain by
        // grain pixels: with width 150 and grain 5, the pixel at x 12 and y 7 takes entry 1 * 150
        // + 2 = 152.
        std::vector<bool> black(width * Height);
        std::generate(black.begin(), black.end(), [&] { return random() % 100 < percent; });
        return PictureWhere(width, Height, [&](int x, int y) { return bool(black[y / grain * width + x / grain]); });
    };
    std::vector<CRLEImage> images = {
        CRLEImage::Blank(200, Height),
        PictureOfRects(200, Height, { { 90, 30, 92, 32 } }),
        PictureOfRects(3000, Height, { { 0, 0, 3000, Height } }),
        PictureWhere(30000, Height, [](int x, int y) { return y > 18 && y < 40 && (x % 9 < 3 || y == 25); }),
    };
    for (const int grain : { 1, 2, 3, 5 }) {
        for (const unsigned percent : { 3, 10, 25, 50 }) {
            images.push_back(noise(150, grain, percent));
        }
    }
    CLineReader reader;
    for (const CRLEImage& image : images) {
        for (const int baseLine : { 40, 1, 200 }) {
            if (baseLine != 40 && image.Width() > 3000) {
                continue;
            }
            const CTestLine text = LineWithoutLetters(image, baseLine);
            // No text is expected from such input, only that neither splitting nor full reading
            // throws.
            EXPECT_NO_THROW(reader.Split(text.line, FragmentFlag::SecondReading));
            EXPECT_NO_THROW(reader.Read(text));
        }
    }
}

} // namespace
} // namespace Kestrel

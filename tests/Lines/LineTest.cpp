/*
 * Builds whole lines from rendered text or drawn rectangles and checks what they measure: pieces,
 * base line, weight, gaps, cuts and leaders. Later tests cut a piece out of a line and build a
 * derived line from it, or ask for special kinds of line, which have to be registered and made
 * current first. A derived line must be initialized before it is read. The last test feeds odd
 * pictures and guide rows through the same path, checking that every piece has ink and can be
 * split again.
 */
#include "Lines/Graph/FragmentImageInfo.h"
#include "Lines/Kinds/ItalicLine.h"
#include "Lines/Kinds/MonospaceLine.h"
#include "Lines/Kinds/MultiFragmentLine.h"
#include "Rendering/RenderedText.h"
#include "Support/Failures.h"
#include "Support/Images/Picture.h"
#include "Support/Lines/TestLines.h"

namespace Kestrel {
namespace {

using namespace testing;

// Has twelve words, the number of pieces expected of it below.
constexpr std::u32string_view Sentence = U"The harbour lay quiet when our boats came round the northern point";

class Line : public Test {
protected:
    // The error shifts only the base line that the line is told, not the image, so a test can see
    // whether the line corrects it.
    static Vsk::CPtr<CLine> Make(const CRenderedText& text, int baseLineError = 0)
    {
        return MakeLine(text.image, text.lines[0].baseLine + baseLineError, text.lines[0].xHeight);
    }
    static Vsk::CPtr<CLine> Render(std::u32string_view text, const char* font = "LiberationSerif-Regular.ttf")
    {
        return Make(RenderText(CTypeface(font), text, { .pointSize = 11 }, TypicalScan(1)));
    }

    CDefaultParams params;
};

TEST_F(Line, PiecesAreTheWordsInTightAndLooseSetting)
{
    for (const char* font :
         { "LiberationSerif-Regular.ttf", "LiberationSans-Regular.ttf", "LiberationSerif-Bold.ttf" }) {
        for (const float size : { 8, 11, 18 }) {
            for (const float tracking : { -0.04F, 0.0F, 0.1F }) {
                const auto line = Make(
                    RenderText(CTypeface(font), Sentence, { .pointSize = size, .tracking = tracking }, TypicalScan(2)));
                EXPECT_THAT(line->Pieces(), SizeIs(12)) << font << ' ' << size << ' ' << tracking;
            }
        }
    }
}

TEST_F(Line, PieceImagesHoldAllTheInk)
{
    // Slanted letters can overhang their neighbours' columns, which makes it harder to part the
    // pieces without cutting ink.
    const auto line = Render(Sentence, "LiberationSerif-Italic.ttf");
    int ink = 0;
    for (int index = 0; index < std::ssize(line->Pieces()); ++index) {
        const CPieceImage piece = line->GetPieceImage(index);
        EXPECT_EQ(piece.offset.x + piece.image.Width(), piece.endBound.Left());
        // Equal sums mean that no ink is lost between pieces and none is counted twice.
        ink += piece.image.GetTotalBlackPixelCount();
    }
    EXPECT_EQ(ink, line->Image().GetTotalBlackPixelCount());
}

TEST_F(Line, SpacedOutWordStaysOnePiece)
{
    const CTypeface typeface("LiberationSerif-Regular.ttf");
    EXPECT_THAT(Make(RenderText(typeface, U"NORTHERN   HARBOURS", { .tracking = 0.7F }))->Pieces(), SizeIs(2));
}

TEST_F(Line, TellsBoldFromPlain)
{
    EXPECT_FALSE(Render(Sentence)->Params().textType.Has(TextType::Bold));
    EXPECT_TRUE(Render(Sentence, "LiberationSans-Bold.ttf")->Params().textType.Has(TextType::Bold));
}

TEST_F(Line, MeasuresItsOwnBaseLine)
{
    const CRenderedText text = RenderText(CTypeface("LiberationSerif-Regular.ttf"), Sentence, {}, TypicalScan(3));
    for (const int error : { -5, 0, 5 }) {
        EXPECT_NEAR(Make(text, error)->BaseLines().first, text.lines[0].baseLine, 1) << error;
    }
}

TEST_F(Line, ProposesACutBetweenLettersThatTouch)
{
    const CRenderedText text = RenderText(CTypeface("LiberationSerif-Regular.ttf"), U"harboursaroundthenorth",
                                          { .tracking = -0.1F, .inkSpread = 1 });
    const auto line = Make(text);
    // The 22 letters have 21 joints, so with fewer than 12 gaps at least ten of them must be found
    // as cuts. Without this check the test could pass on gaps alone.
    ASSERT_LT(line->Gaps().size(), 12U);
    const std::vector<CRenderedLetter>& letters = text.lines[0].letters;
    for (size_t index = 1; index < letters.size(); ++index) {
        const int joint = (letters[index - 1].box.right + letters[index].box.left) / 2;
        const CGap& gap = line->Gaps()[line->GapFinder().FindNearestGap(joint)];
        const int cut = line->CutFinder().Cuts()[line->CutFinder().FindNearestCut(joint)].x;
        // Either a cut or a gap near the joint will do, since some letters may still stand apart.
        EXPECT_LE(std::min(std::abs(cut - joint), std::abs(gap.start - joint)), 4) << index;
    }
}

TEST_F(Line, LeaderIsOneTrivialPiece)
{
    const struct {
        std::u32string_view text;
        GridId grapheme;
        int count;
    } cases[] = { { U"Chapter . . . . . . . . 27", "."_grid, 8 }, { U"Name __________ here", "_"_grid, 1 } };
    for (const auto& [text, grapheme, count] : cases) {
        EXPECT_THAT(Render(text)->Pieces(),
                    ElementsAre(Field(&CLinePiece::isTrivial, false),
                                AllOf(Field(&CLinePiece::grapheme, grapheme), Field(&CLinePiece::repeatCount, count)),
                                Field(&CLinePiece::isTrivial, false)));
    }
    // Four dots are too few here for a leader and stay ordinary pieces.
    EXPECT_THAT(Render(U"wait . . . . now")->Pieces(), Each(Field(&CLinePiece::isTrivial, false)));
}

TEST_F(Line, DropsDirtInTheMarginButNotAFullStop)
{
    const auto countPieces = [](CRect mark) {
        const CRLEImage image = PictureOfRects(
            300, 60, { { 10, 20, 14, 40 }, { 17, 20, 21, 40 }, { 24, 10, 28, 40 }, { 31, 20, 35, 40 }, mark });
        return MakeLine(image, 40, 20)->Pieces().size();
    };
    EXPECT_EQ(countPieces({ 200, 30, 204, 34 }), 1U);
    EXPECT_EQ(countPieces({ 52, 36, 56, 40 }), 2U);
    EXPECT_EQ(countPieces({ 200, 20, 204, 40 }), 2U);
}

TEST_F(Line, DerivedLinesKeepWhatTheSourceMeasured)
{
    const auto source = Render(Sentence);
    const CFragmentImageInfo harbour(source, 1);

    CLineParams thickened = source->Params();
    // The image itself is left as it is; the offset alone has to widen the threshold by 2 and move
    // the base line up by 2.
    thickened.strokeOffset = 2;
    CMultiFragmentLine bold(harbour.image, thickened, harbour);
    ASSERT_TRUE(bold.Initialize());
    EXPECT_EQ(bold.SpaceThresholds().upper, source->SpaceThresholds().upper + 2);
    EXPECT_EQ(bold.BaseLines().first, source->BaseLines().first - 2);

    // One break lies in a gap, the other goes through a letter.
    const CGap& gap = source->Gaps()[harbour.Piece().firstGap + 2];
    // Breaks count from the left of the piece's image, while gaps lie in the source line, so the
    // offset comes off. Two breaks make three pieces, and the middle one joins the next because
    // the break after it goes through a letter.
    CMultiFragmentLine broken(harbour, std::array{ gap.start - harbour.offset.x, harbour.image.Width() - 8 }, false);
    ASSERT_TRUE(broken.Initialize());
    EXPECT_THAT(broken.Pieces(), SizeIs(3));
    EXPECT_TRUE(broken.Pieces()[1].joinsNext);
    EXPECT_EQ(broken.Params().left, harbour.Piece().left);

    CItalicLine italic(0, { 1, 5 }, harbour, source->Image());
    ASSERT_TRUE(italic.Initialize());
    EXPECT_THAT(italic.Pieces(), SizeIs(1));
}

TEST_F(Line, KindsComeByRegistration)
{
    const CRLEImage image = PictureOfRects(100, 40, { { 5, 5, 20, 32 }, { 47, 5, 60, 32 }, { 88, 5, 95, 32 } });
    EXPECT_THAT([&] { MakeLine(image, 32, 27, TextType::Cmc7); }, FailsWith(ERR_KS_UNSUPPORTED_LINE_KIND));

    CLineKinds kinds;
    kinds.RegisterStandardKinds();
    // MakeLine is not handed the kinds but finds the current ones, so the same call that failed
    // above succeeds from here on.
    const Vsk::CScopedCurrent current(kinds);
    const auto line = MakeLine(image, 32, 27, TextType::Cmc7);
    EXPECT_TRUE(line->Params().textType.Has(TextType::FixedPitch));
    EXPECT_THAT(line->Pieces(), SizeIs(2));
}

TEST_F(Line, MonospacedKindsFindTheirCellsOrFallBack)
{
    CLineKinds kinds;
    kinds.RegisterStandardKinds();
    const Vsk::CScopedCurrent current(kinds);
    const auto make = [](const char* font, float pointSize, TextType type) {
        const CRenderedText text =
            RenderText(CTypeface(font), U"It is a little (ill) island, I will tell: 1,111 miles of it",
                       { .pointSize = pointSize }, TypicalScan(4));
        return MakeLine(text.image, text.lines[0].baseLine, text.lines[0].xHeight, type);
    };
    // In each row the pitch is 2.5 times the point size, such as 30 for 12 points. The text has
    // thirteen words, many of them narrow letters that leave wide gaps inside their cells.
    for (const auto& [type, pointSize, pitch] : { std::tuple(TextType::Typewriter, 12.0F, 30),
                                                  { TextType::Printer, 10.0F, 25 },
                                                  { TextType::Markup, 16.0F, 40 },
                                                  { TextType::Markup, 8.0F, 20 } }) {
        const auto line = make("LiberationMono-Regular.ttf", pointSize, type);
        // The cast to a reference throws if the line is of another kind, so a fallback fails the
        // test here.
        EXPECT_EQ(dynamic_cast<const CMonospaceLine&>(*line).Pitch(), pitch);
        EXPECT_THAT(line->Pieces(), SizeIs(13));
    }
    const auto proportional = make("LiberationSerif-Regular.ttf", 12, TextType::Typewriter);
    EXPECT_FALSE(proportional->Params().textType.Has(TextType::FixedPitch));
    // The history belongs to kinds and is shared by the five lines made in this test, so a count
    // of 1 also says that the four monospaced ones did not fail.
    EXPECT_EQ(kinds.pitchHistory.failedLines, 1);
}

TEST_F(Line, SurvivesAnyImageAndAnyGuideRows)
{
    std::vector images{ CRLEImage::Blank(1, 1), CRLEImage::Blank(500, 40),
                        PictureOfRects(500, 40, { { 9, 9, 11, 11 } }), PictureOfRects(500, 40, { { 0, 0, 500, 40 } }),
                        PictureWhere(30000, 40, [](int x, int y) { return y >= 28 && y < 30 + x / 3 % 2; }) };
    for (unsigned seed = 0; seed < 300; ++seed) {
        images.push_back(RandomPicture(20 + seed * 3, 5 + seed % 50, seed));
    }
    for (const CRLEImage& image : images) {
        // Some guide rows lie outside the picture, such as a base line at 400 in one of 40 rows.
        for (const auto& [baseLine, xHeight] : { std::pair(30, 20), { 1, 1 }, { 12, 6 }, { 400, 30 }, { 5, 90 } }) {
            const auto line = MakeLine(image, baseLine, xHeight);
            for (int index = 0; index < std::ssize(line->Pieces()); ++index) {
                const CFragmentImageInfo piece(line, index);
                // A piece without ink is not allowed, so blank pictures must give no pieces at
                // all.
                ASSERT_GT(piece.image.GetRunCount(), 0);
                const int width = piece.image.Width();
                // In narrow pieces the breaks can coincide or lie at the very edge: a width of 3
                // gives 1 and 1, a width of 1 gives 0 and 0. Initialize has to accept these too.
                ASSERT_TRUE(CMultiFragmentLine(piece, std::array{ width / 3, width / 2 }, false).Initialize());
            }
        }
    }
}

} // namespace
} // namespace Kestrel

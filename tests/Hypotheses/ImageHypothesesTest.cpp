// The kinds of hypothesis that clean a piece, binarize it anew, take it apart or read it as another kind of print.
#include "Hypotheses/Kinds/UnderlineHypothesis.h"
#include "Hypotheses/Normal/NormalHypothesis.h"
#include "Lines/LineFactory.h"
#include "Lines/TopLevelLineImage.h"
#include "Support/Hypotheses/LineReader.h"
#include "Support/Images/Picture.h"
#include "Support/ScopedSetting.h"

#include <gmock/gmock.h>
#include <random>

namespace Kestrel {
namespace {

CRenderedText Render(std::u32string_view text, const CTypesetting& typesetting = {}, const char* face = UnseenFaces[0])
{
    return RenderText(CTypeface(face), text, typesetting);
}

// Blackens a strip three rows high, starting at the base line and as wide as the line's box. The
// base line and x-height in the result still describe the letters alone, so LineOf can use them
// unchanged.
CRenderedText Underlined(CRenderedText text)
{
    const std::vector<std::string> rows = RowsOf(text.image);
    const CRenderedLine& line = text.lines[0];
    const CRect rule(line.box.left, line.baseLine, line.box.right, line.baseLine + 3);
    text.image = PictureWhere(text.image.Width(), text.image.Height(), [&](int x, int y) {
        return rows[y][x] == '#' || rule.Contains(CPoint{ x, y });
    });
    return text;
}

// Two texts on one base line, with `gap` pixels between them.
CRenderedText SideBySide(CRenderedText left, const CRenderedText& right, int gap)
{
    const std::vector<std::string> leftRows = RowsOf(left.image);
    const std::vector<std::string> rightRows = RowsOf(right.image);
    // Maps the right picture into the left one's coordinates. With a left box ending at 100, a
    // right box starting at 4 and a gap of 7, the right picture moves by 103 columns.
    const CPoint shift{ left.lines[0].box.right + gap - right.lines[0].box.left,
                        left.lines[0].baseLine - right.lines[0].baseLine };
    // The result keeps the height of the left picture, so rows of the right one that fall outside
    // it are lost. The bounds checks must precede the row lookups, because the new picture is
    // wider than either row list.
    left.image = PictureWhere(shift.x + right.image.Width(), left.image.Height(), [&](int x, int y) {
        return (x < left.image.Width() && leftRows[y][x] == '#')
               || (right.image.Rect().Contains(CPoint{ x - shift.x, y - shift.y })
                   && rightRows[y - shift.y][x - shift.x] == '#');
    });
    return left;
}

// With a null source the line gets the bilevel picture itself; otherwise its image is the main
// level of the gray source. The base line and x-height come from the first rendered line only.
Vsk::CPtr<CLine> LineOf(const CRenderedText& text, const Vsk::CPtr<CTopLevelLineImage>& source, TextTypes type,
                        LineFlags flags)
{
    CLineParams params{ .lineNumber = 1,
                        .baseLine = text.lines[0].baseLine,
                        .xHeight = text.lines[0].xHeight,
                        .bodyBottom = text.image.Height(),
                        .flags = flags | LineFlag::WholeLine };
    params.textType = type;
    return CreateLine(params, source ? source->GetLevelImage(MainLevel) : text.image, source);
}

Vsk::CPtr<CLine> BilevelLine(const CRenderedText& text, LineFlags flags = {})
{
    return LineOf(text, nullptr, {}, flags);
}

struct CGrayScan {
    int blurPasses = 0;
    // Gray values grow with darkness here, and paper is 50, so an ink of 100 leaves a contrast of
    // only 50.
    int ink = 230; // darkness
    TextTypes type;
};

// Turns black pixels into ink shares of 1 and white ones into 0, blurs the shares, then maps them
// to gray values with a little noise. LineOf takes the line's image from the resulting gray
// source.
Vsk::CPtr<CLine> GrayLine(const CRenderedText& text, const CGrayScan& scan)
{
    constexpr int Paper = 50;
    const int width = text.image.Width();
    std::vector<float> ink;
    for (const std::string& row : RowsOf(text.image)) {
        for (const char pixel : row)
            ink.push_back(pixel == '#');
    }
    // Each blur takes two passes, first along the rows and then down the columns. One pair spreads
    // a lone black pixel into a 3 by 3 patch with a share of 1/9 in each pixel.
    for (int pass = 0; pass < 2 * scan.blurPasses; ++pass) {
        const int step = pass % 2 == 0 ? 1 : width;
        // The averages must come from a copy, or pixels already blurred in this pass would leak
        // into their neighbours.
        const std::vector<float> sharp = ink;
        // Both neighbours must exist, so the first and last `step` entries stay as they are; on a
        // vertical pass these are the top and bottom rows.
        for (int i = step; i + step < std::ssize(ink); ++i)
            ink[i] = (sharp[i - step] + sharp[i] + sharp[i + step]) / 3;
    }
    CGrayImage image(width, text.image.Height(), 300);
    // A fixed seed gives the same noise on every run, which keeps the expected winners stable.
    std::mt19937 random(1);
    // Noise adds 0 to 8, so with the default ink bare paper gets 50 to 58 and full ink 230 to 238.
    std::ranges::transform(ink, image.MutablePixels().begin(),
                           [&](float share) { return Paper + share * (scan.ink - Paper) + random() % 9; });
    CLineImageInfo info;
    info.baseLine = text.lines[0].baseLine;
    info.meanLine = info.baseLine - text.lines[0].xHeight;
    info.bottom = image.Height();
    info.extentRight = width;
    info.textType = scan.type;
    return LineOf(text, Vsk::MakeObject<CTopLevelLineImage>(image, info), scan.type, {});
}

// Pairs each kind with a printer that makes the sort of print it is meant for, and asks that the
// kind win at least some word. The standard kinds must be registered and current while the reader
// works.
TEST(ImageHypotheses, EachKindWinsOnItsOwnPrint)
{
    CLineReader reader;
    CLineKinds kinds;
    kinds.RegisterStandardKinds();
    const Vsk::CScopedCurrent<CLineKinds> scope(kinds);

    using enum HypothesisKind;
    using Word = std::u32string_view;
    // The second argument of a printer scales the defect: a fault of 2 doubles the dot size for
    // Matrix and halves the type to 4 points for ExtendedContrast. Underline, OcrA and Gothic have
    // no degree and ignore it.
    const std::pair<HypothesisKind, CLineReader::Printer> cases[] = {
        { Underline, [](Word word, float) { return BilevelLine(Underlined(Render(word))); } },
        { MorphoFilter,
          [](Word word, float fault) {
              return GrayLine(Render(word, { .inkSpread = 2.5F * fault }), { .blurPasses = 1 });
          } },
        { LighterBinarization,
          [](Word word, float fault) {
              return GrayLine(Render(word, { .pointSize = 8, .inkSpread = 1.5F * fault }), { .blurPasses = 3 });
          } },
        { DarkerBinarization,
          [](Word word, float fault) {
              return GrayLine(Render(word, { .pointSize = 8, .inkSpread = -fault }), { .blurPasses = 1 });
          } },
        { ExtendedContrast,
          [](Word word, float fault) {
              return GrayLine(Render(word, { .pointSize = 8 / fault }),
                              { .blurPasses = 6, .ink = 100, .type = TextType::CleanPaper });
          } },
        { Matrix,
          [](Word word, float fault) {
              return BilevelLine(Render(word, { .dotSize = 2 * fault }, "LiberationMono-Regular.ttf"),
                                 LineFlag::MayBeMatrix);
          } },
        { OcrA, [](Word word, float) { return BilevelLine(Render(word, {}, "OCRA.ttf"), LineFlag::MayBeOcrA); } },
        { Gothic, [](Word word,
                     float) { return BilevelLine(Render(word, {}, "Blankenburg_UNZ1A.ttf"), LineFlag::MayBeGothic); } },
    };
    for (const auto& [kind, print] : cases) {
        EXPECT_TRUE(reader.WinsSomeWord(kind, print)) << int(kind);
    }
    // This kind needs two faces within one line, which a printer of single words can't supply, so
    // it is checked apart from the table.
    const CRenderedText mixed = SideBySide(Render(U"holding"), Render(U"departed", {}, "PTF56F.ttf"), 7);
    EXPECT_TRUE(reader.IsWonBy(MultiFragment, BilevelLine(mixed), U"holding departed"));
}

// Reads one faint line twice with contexts that differ only in the number of earlier wins. The
// first reading must end in another kind, or the second would prove nothing about the context.
TEST(ImageHypotheses, EnhancedContrastGoesFirstWhereItKeepsWinning)
{
    CLineReader reader;
    const auto line = GrayLine(Render(U"mournful"), { .blurPasses = 1, .ink = 110, .type = TextType::CleanPaper });
    CLeftContext context;
    EXPECT_NE(reader.ReadFirstPiece(line, context)->Kind(), HypothesisKind::ExtendedContrast);
    context.extendedContrast.wins = 9;
    EXPECT_EQ(reader.ReadFirstPiece(line, context)->Kind(), HypothesisKind::ExtendedContrast);
}

TEST(ImageHypotheses, ALineThatMayJoinLettersIsSparedOnRequest)
{
    CLineReader reader;
    const CFragmentImageInfo pieces[] = { { BilevelLine(Underlined(Render(U"departed"))), 0 } };
    const CBlockLanguagesScope languages(*pieces[0].line);
    const CLeftContext context;
    // The same underlined word is covered when the flag is off and left uncovered when it is on,
    // so the flag alone decides.
    for (const bool sparesBaseLine : { false, true }) {
        CUnderlineHypothesis hypothesis({ pieces, context, {} }, RecognizerFlag::InUnderline, false, sparesBaseLine);
        hypothesis.Recognize();
        EXPECT_EQ(hypothesis.CoveredCount(), sparesBaseLine ? 0 : 1);
    }
}

// Both lines carry the same text; only the one built from a gray source may report a gray image.
TEST(ImageHypotheses, EveryGrayLineOffersOtherBinarizationsWhateverItsContrast)
{
    CLineReader reader;
    const CRenderedText text = Render(U"mournful");
    EXPECT_TRUE(reader.ReadFirstPiece(GrayLine(text, { .blurPasses = 1 }))->Estimate().Has(EstimateFlag::HasGrayImage));
    EXPECT_FALSE(reader.ReadFirstPiece(BilevelLine(text))->Estimate().Has(EstimateFlag::HasGrayImage));
}

TEST(ImageHypotheses, TheFaxPatternsWinSomeWordsOfAFaxOnRequest)
{
    CLineReader reader;
    // Counts the seeds whose front reading carries the fax flag. Each call renders and reads
    // everything again, so the second count sees the changed setting.
    const auto countWins = [&] {
        int wins = 0;
        for (uint64_t seed = 0; seed < 12; ++seed) {
            CDegradation fax = TypicalScan(seed);
            fax.rowRepeat = 2;
            // Twelve seeds over six faces print the word twice in each face, with different
            // degradation.
            const CTestLine text(U"messages", UnseenFaces[seed % 6], { .pointSize = 8, .resolution = 200 }, fax);
            wins += reader.ReadFirstPiece(text.line)->Readings().front()->Flags().Has(FragmentFlag::Fax);
        }
        return wins;
    };
    // The count without the setting must come first and be zero; otherwise wins under the setting
    // could not be put down to it.
    EXPECT_EQ(countWins(), 0);
    const CScopedSetting setting("Kestrel\\Logs\\UseFaxHypothesis", "true");
    EXPECT_GT(countWins(), 0);
}

} // namespace
} // namespace Kestrel

// With the standard pattern files, on a face that they were not made from.
#include "Patterns/Cache/Cache.h"
#include "Patterns/RecognizerPatternsManager.h"
#include "Recognizers/LetterWeight.h"
#include "Recognizers/Omnifont/OmnifontCharRecognizer.h"
#include "Recognizers/SingleCharRecognizer.h"
#include "Rendering/RenderedText.h"
#include "Support/Images/Picture.h"

#include <gmock/gmock.h>

namespace Kestrel {
namespace {

using enum RecognizerMode;

// Loads the patterns and keeps a request that the tests adjust before reading rendered cells. The
// request points to the alphabet member, so changing the alphabet takes effect at the next read.
class CellRecognizers : public testing::Test {
protected:
    CRecognizerPatternsManager patterns;
    // Declared after the patterns, so it is destroyed before them.
    const Vsk::CScopedCurrent<CRecognizerPatternsManager> current{ patterns };
    const CTypeface face{ "PTF55F.ttf" };
    CGridSet alphabet{ "a b c d e f g h i I j k l m n p q r s t u1 o 1 2 3 D . , - ' rn" };
    const CAccentAlphabets accents{ "/_up `_up :_up v_up ^_up"_grids, ",_dn"_grids, "a e n u1 u r"_grids, "c"_grids,
                                    "b d"_grids };
    // The tiny picture serves only to obtain the mode that single characters are read with.
    CCellRequest request{ .mode = PrepareCharacterTask(Picture({ "#" }), 1, 1).mode,
                          .alphabet = &alphabet,
                          .stores = CRecognizerStores::ForTextType({}) };
    // Filled by the recognizers beside the result; Read clears it first, so afterwards it belongs
    // to the latest reading.
    CRecVariant reference;

    // The cell stands `top` rows below the top of its line.
    CMetricImage Cell(std::u32string_view text, int top = 5, float pointSize = 12) const
    {
        CMetricImage cell = RenderCell(face, text, { .pointSize = pointSize }, TypicalScan(1));
        // Only the cell's place in the line moves; the image keeps its own coordinates.
        cell.rect = cell.image.Rect().Shifted(0, top);
        return cell;
    }

    // Runs the recognizer without accents. Result and reference are handed over by reference and
    // filled during the calls.
    CRecResult Read(const CMetricImage& cell)
    {
        const CRecognizerImage image(cell);
        CRecResult result;
        reference = {};
        COmnifontCharRecognizer recognizer(image, request, result, reference);
        recognizer.CompleteResult();
        recognizer.Recognize();
        return result;
    }

    // Returns the compact result together with the splits, which are the ways of cutting the cell
    // that were tried, each with its own result.
    std::pair<CCompactRecResult, std::vector<CCellSplit>> ReadWithAccents(const CMetricImage& cell)
    {
        const CRecognizerImage image(cell);
        CCompactRecResult result;
        CAccentsRecognizer recognizer(image, request, accents, result, reference);
        recognizer.Recognize({ .lineBottom = 100, .needsCompletion = true });
        return { result, recognizer.GetSplits() };
    }
};

TEST_F(CellRecognizers, ASingleCharacterIsReadFromAnImageWithMargins)
{
    for (const char32_t letter : std::u32string_view(U"abcdefghijkmnpqrst2.,-")) {
        const CMetricImage cell = Cell({ &letter, 1 });
        const CCharacterTask task =
            PrepareCharacterTask(cell.image.Pad(3, 9, 2, 4), cell.baseLineOffset + 9, cell.xHeight);
        const auto answers = RecognizeCharacterTask(task, request.stores, alphabet, accents);
        ASSERT_FALSE(answers.empty());
        // Looking up the grid by the letter itself works only where the two names agree; u, for
        // one, is called u1 in the alphabet.
        EXPECT_EQ(answers[0].grid, GetGridByName(std::string(1, static_cast<char>(letter))))
            << static_cast<char>(letter);
        EXPECT_GE(answers[0].confidence, 45);
        EXPECT_EQ(answers[0].confidence, Read(cell)[0].quality) << "no line above can have left its ink here";
    }
    // An empty picture must give no answers rather than an error.
    EXPECT_TRUE(
        RecognizeCharacterTask(PrepareCharacterTask(CRLEImage::Blank(9, 9), 9, 9), request.stores, alphabet, accents)
            .empty());
}

TEST_F(CellRecognizers, NothingOutsideTheAlphabetIsAnswered)
{
    alphabet = "c o"_grids;
    for (const CRecVariant& variant : Read(Cell(U"e")))
        EXPECT_TRUE(alphabet.Has(variant.grid));
}

TEST_F(CellRecognizers, SubstitutesComeOnlyWhereTheirConditionsHold)
{
    const CRecResult m = Read(Cell(U"m"));
    // The pair rn looks like m, so it is offered as a substitute two points behind the best
    // answer.
    EXPECT_EQ(m.FindGrapheme("rn"_grid)->quality, m[0].quality - 2);

    // Reads D afresh at each call, so it sees the text type set in between. It asks for a p that
    // came by substitution, not one the classifiers found themselves.
    const auto mayBeP = [this] {
        const CRecResult result = Read(Cell(U"D"));
        return result.FindGrapheme("p"_grid) && result.FindGrapheme("p"_grid)->Has(VariantFlag::Substituted);
    };
    EXPECT_FALSE(mayBeP());
    request.textType = TextType::Underline;
    EXPECT_TRUE(mayBeP()) << "its stem may have gone with the underline";

    alphabet = "ш щ"_grids;
    // The underline must be cleared, or it would still affect the next reading.
    request.textType = {};
    // A cut through ink at the end of the cell makes щ plausible although only ш is visible.
    request.context = CellContext::EndCutCrossesInk;
    const CRecResult sha = Read(Cell(U"ш"));
    EXPECT_GE(sha.FindGrapheme("щ"_grid)->quality, sha[0].quality - 2) << "its tail may have been cut off";
}

TEST_F(CellRecognizers, ARaisedDigitIsASuperscriptWhenThoseAreAllowed)
{
    CMetricImage two = Cell(U"2", 5, 7);
    // The digit is set in 7 points, but the line's letter height is that of 12 points, as for a
    // real superscript.
    two.xHeight = Cell(U"2").xHeight;
    // A larger offset puts the baseline further below the cell's top and so raises the digit by
    // two thirds of the letter height; a height of 24 would give 16 rows.
    two.baseLineOffset += 2 * two.xHeight / 3;
    request.mode |= Superscripts;
    const CRecResult result = Read(two);
    EXPECT_EQ(result[0].grid, "2"_grid);
    EXPECT_EQ(result[0].GetScriptPosition(), ScriptPosition::Superscript);
}

TEST_F(CellRecognizers, TheCacheLearnsACellAndThenReadsItAlone)
{
    CCache cache;
    request.cache = &cache;
    request.mode |= Cache;
    Read(Cell(U"a"));
    // An empty cache has nothing to offer, so no reference is set.
    EXPECT_EQ(reference.grid, NoGrid);
    for (int time = 0; time < 2; ++time)
        cache.Confirm(Cell(U"a"), nullptr, nullptr, { .grid = "a"_grid });

    const CRecResult result = Read(Cell(U"a"));
    EXPECT_EQ(reference.quality, 55);
    EXPECT_EQ(result[0].grid, "a"_grid);
    // Neither raster nor omnifont patterns took part, so the answer came from the cache alone.
    EXPECT_FALSE(result[0].flags.HasAny({ VariantFlag::Raster, VariantFlag::Omnifont }));
}

TEST_F(CellRecognizers, ALearnedLetterNeedsAWitnessAmongTheOtherPatterns)
{
    CCache cache;
    request.cache = &cache;
    request.mode |= Cache;
    // Reads the cell once and then confirms it twice, as in the test above, to make the cache
    // learn it.
    const auto teach = [&](const CMetricImage& cell, GridId grapheme) {
        Read(cell);
        for (int time = 0; time < 2; ++time)
            cache.Confirm(cell, nullptr, nullptr, { .grid = grapheme });
    };
    alphabet.Add("|"_grid);
    const auto printSans = [](std::u32string_view letter) {
        return RenderCell(CTypeface("DejaVuSans.ttf"), letter, { .pointSize = 12 }, TypicalScan(1));
    };
    teach(printSans(U"i"), "i"_grid);
    // The cache has learned only i from this face, yet its similar shape must not outvote the
    // stroke that the other patterns see.
    EXPECT_EQ(Read(printSans(U"l"))[0].grid, "|"_grid) << "the cache can hardly tell these two";

    teach(Cell(U"h"), "h"_grid);
    // The learned h resembles d in part; its quality must stay below 30.
    EXPECT_LT(Read(Cell(U"d")).FindGrapheme("h"_grid)->quality, 30) << "or clumps of letters would not be cut";
}

TEST_F(CellRecognizers, OnlyAConfidentTextLayerSparesTheClassifiers)
{
    // Stands in for a text layer that claims e whatever the image shows, so an e in the result can
    // be traced to the layer.
    struct CLayer : ITextLayerCell {
        int quality = 0;

        std::optional<int> Classify(const CGraphemeImage&, const CGridSet&, TextTypes,
                                    CRecResult& result) const override
        {
            // emplace_back returns the new variant, which lets its layer quality be set at once;
            // the index returned next is that of this variant.
            result.emplace_back("e"_grid, quality, VariantFlag::TextLayer).textLayerQuality = quality;
            return result.GetCount() - 1;
        }
        bool IsWholeCharacter() const override { return true; }
    } layer;
    request.textLayer = &layer;
    request.mode |= TextLayer;

    layer.quality = 50;
    const CRecResult trusted = Read(Cell(U"a"));
    // At quality 50 the wrong e is the only answer, which shows that the classifiers did not run
    // on the image of a.
    ASSERT_EQ(trusted.size(), 1U);
    EXPECT_EQ(trusted[0].grid, "e"_grid);
    EXPECT_EQ(reference.grid, "e"_grid);

    // The request holds a pointer to the layer, so the new quality counts at the next reading. At
    // 30 the classifiers run and find the a.
    layer.quality = 30;
    EXPECT_EQ(Read(Cell(U"a"))[0].grid, "a"_grid);
    EXPECT_EQ(reference.grid, NoGrid);
}

TEST_F(CellRecognizers, ALetterThatHasNoPatternsIsComposedFromItsBodyAndItsMark)
{
    // Each name is the body followed by its mark: ev is e with v above it.
    const std::pair<std::u32string_view, const char*> cases[] = { { U"ě", "ev" }, { U"ń", "n/" }, { U"ř", "rv" } };
    for (const auto& [text, name] : cases) {
        // Without this the composed letter could not be answered, since answers are kept to the
        // alphabet.
        alphabet.Add(GetGridByName(name));
        const auto [result, splits] = ReadWithAccents(Cell(text));
        ASSERT_FALSE(result.empty()) << name;
        EXPECT_EQ(GetGridNameUtf8(result[0].grid), name);
        EXPECT_TRUE(result[0].Has(VariantFlag::Accented));
        for (const CCellSplit& split : splits)
            EXPECT_LT(split.result[0].quality, result[0].quality) << "the bare letter must lose";
    }
}

TEST_F(CellRecognizers, AScrapOfTheLineAboveIsCutOff)
{
    const CMetricImage letter = Cell(U"n");
    const CRLEImage padded = letter.image.Pad(0, 14, 0, 0);
    // The letter begins at row 14 and the stroke reaches down to row 16, so it overlaps the
    // letter's top two rows and no empty row parts them.
    const CRLEImage touched =
        UniteRLEImages(padded, PictureOfRects(padded.Width(), padded.Height(), { { 14, 0, 18, 16 } }));
    // The baseline moves down by the 14 rows that were added above.
    const auto [result, splits] =
        ReadWithAccents({ touched, touched.Rect(), letter.baseLineOffset + 14, letter.xHeight });

    const auto isCleanN = [&](const CCellSplit& split) {
        return split.result[0].grid == "n"_grid && split.result[0].quality >= 45;
    };
    // One good cut is enough; the other splits may still contain parts of the stroke.
    EXPECT_TRUE(std::ranges::any_of(splits, isCleanN));
}

TEST_F(CellRecognizers, LetterWeightsFavourLettersAndSpeakAgainstOtherShapes)
{
    const CGraphemeWeightTable table = CGraphemeWeightTable::FromPatterns({});
    // Makes the table current for the weight functions, which are not given it as an argument; the
    // table is declared first and so outlives this.
    const Vsk::CScopedCurrent currentTable(table);
    const auto meanWeight = [&](std::u32string_view characters) {
        int sum = 0;
        for (const char32_t character : characters) {
            const CRecResult result = Read(Cell({ &character, 1 }));
            // A cell without an answer adds 0 but still counts in the mean.
            sum += result.empty() ? 0 : CalculateLetterWeightO(result[0]) + CalculateLetterWeightR(result[0]);
        }
        // ssize is signed. Dividing by the unsigned size would turn a negative sum into a huge
        // positive number and spoil the second check.
        return sum / std::ssize(characters);
    };
    EXPECT_GT(meanWeight(U"abdeghkmnps"), 100);
    // These characters are not in the alphabet, so any answer is a letter forced onto a foreign
    // shape, and its weight has to show that.
    EXPECT_LT(meanWeight(U"&%#@WXZ"), 0);
}

} // namespace
} // namespace Kestrel

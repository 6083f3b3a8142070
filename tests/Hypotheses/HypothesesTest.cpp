/*
 * Checks how rival hypotheses read rendered words, and how the reader joins, orders and learns
 * from what they give. Lines pass through CLineReader, either as a whole page with Read or as a
 * first piece or graph with ReadFirstPiece and Split; some tests run a hypothesis or a recognizer
 * by hand. Tests about learning make their own CCache current before reading, and it has to stay
 * so between the teaching and the later reading. Alignment of readings, slant and space threshold
 * are checked on their own functions at the end.
 */
#include "Hypotheses/Comparison/HypothesisComparator.h"
#include "Hypotheses/Comparison/ReadingAlignment.h"
#include "Hypotheses/Kinds/ItalicHypothesis.h"
#include "Hypotheses/Kinds/SlantEstimator.h"
#include "Hypotheses/Normal/NormalHypothesis.h"
#include "Hypotheses/Normal/SpaceThresholdSearch.h"
#include "Lines/Splitters/RasterImageRecognizer.h"
#include "Patterns/Cache/Cache.h"
#include "Platform/Morphology/CacheDictionary.h"
#include "Support/Hypotheses/LineReader.h"
#include "Support/Images/Picture.h"

#include <gmock/gmock.h>

namespace Kestrel {
namespace {

using testing::ElementsAre;

CRenderedText Render(std::u32string_view text, const char* face = UnseenFaces[0], const CTypesetting& typesetting = {},
                     const CDegradation& degradation = {})
{
    return RenderText(CTypeface(face), text, typesetting, degradation);
}

// Stretches or squeezes the image in width only, so the base line and x-height still hold. The
// letter boxes of the truth keep their old columns and must not be compared with the result.
CRenderedText Widened(CRenderedText text, int percent)
{
    text.image = text.image.Scale(text.image.Width() * percent / 100, text.image.Height());
    return text;
}

// Changes only the stated x-height and leaves the ink alone, so the line claims a wrong size: at
// 125 percent, 20 becomes 25.
CRenderedText WithXHeight(CRenderedText text, int percent)
{
    text.lines[0].xHeight = text.lines[0].xHeight * percent / 100;
    return text;
}

TEST(Hypotheses, EachKindWinsOnItsOwnPrint)
{
    using enum HypothesisKind;
    using Word = std::u32string_view;
    // Each entry prints a word with a defect that suits one kind, and fault sets how strong it is.
    // For narrow text, a fault of 1 squeezes to 45 percent and a larger one squeezes further; for
    // wide text it stretches beyond 200 percent.
    const char* const face = UnseenFaces[0];
    const std::pair<HypothesisKind, std::function<CRenderedText(Word, float)>> cases[] = {
        { Normal, [](Word word, float) { return Render(word); } },
        { Italic, [](Word word, float) { return Render(word, "PTF56F.ttf"); } },
        { SuperThin,
          [&](Word word, float fault) {
              return Render(word, face, {}, { .blur = 1.2F, .threshold = 0.7F + fault / 10, .grain = 0.1F, .seed = 1 });
          } },
        { SuperBold,
          [](Word word, float fault) {
              return Render(word, "PTS75F.ttf", { .pointSize = 14, .inkSpread = 3 * fault });
          } },
        { NarrowText, [](Word word, float fault) { return Widened(Render(word), 45 / fault); } },
        { WideText,
          [&](Word word, float fault) {
              return Widened(Render(word, face, { .tracking = -0.12F }, TypicalScan(1)), 200 * fault);
          } },
        { DiffHeight,
          [&](Word word, float fault) {
              return WithXHeight(Render(word, face, { .pointSize = 7, .inkSpread = 1 }, TypicalScan(1)), 125 * fault);
          } },
    };
    CLineReader reader;
    for (const auto& [kind, print] : cases) {
        const auto lineOf = [&print = print](Word word, float fault) { return CTestLine(print(word, fault)).line; };
        // Winning some word is enough; a kind is not asked to win on every word or at every
        // strength.
        EXPECT_TRUE(reader.WinsSomeWord(kind, lineOf)) << int(kind);
    }
}

TEST(Hypotheses, ARepeatedReadingIsDrawnToTheSlantOfTheNextWord)
{
    CLineReader reader;
    const CFragmentImageInfo pieces[] = { { CTestLine(U"garden").line, 0 } };
    // The hypotheses below are run by hand and not through the reader's Read, so the languages of
    // the line are set here for the rest of the test.
    const CBlockLanguagesScope languages(*pieces[0].line);
    CLeftContext context;
    // Compares both kinds on the same piece and left context, and only the italic one is told
    // about the next word. A change in the lead between calls therefore comes from that hint. Both
    // must recognize before their estimates can be compared.
    const auto italicLead = [&](std::optional<bool> isNextItalic) {
        CItalicHypothesis italic({ pieces, context, CWordContext{ .isNextItalic = isNextItalic } }, {}, { 1, 5 });
        CNormalHypothesis firstReading({ pieces, context, {} }, {});
        italic.Recognize();
        firstReading.Recognize();
        return CompareEstimates(italic, firstReading);
    };
    EXPECT_GT(italicLead(true), italicLead(false));
    // The lambda holds the context by reference, so the next two calls see a slanted word on the
    // left. The next word must still make a difference then.
    context.isLastWinnerSlanted = true;
    EXPECT_GT(italicLead(true), italicLead(false));
}

TEST(Hypotheses, AWordIsUniformUnlessItsUserPatternsDifferInSlant)
{
    CLineReader reader;
    const std::unique_ptr<CFragmentHypothesis> reading = reader.ReadFirstPiece(CTestLine(U"bed").line);
    // Edits the chosen variant inside the cell itself, so the reading sees the change at once. It
    // gets the flag of a user pattern and an italic style.
    const auto markItalic = [&](int index) {
        const CLetter& letter = reading->CollectWords().at(0)->Best().letters.at(index);
        CRecVariant& chosen = letter.cell->result[letter.variantIndex];
        chosen.flags.Set(VariantFlag::Cache);
        chosen.style = LabelStyle::Italic;
    };
    EXPECT_TRUE(reading->HasUniformWord());
    // With only e marked the word is mixed. Once b is marked too it is uniform again, although d
    // stays as it was, so the order of the two calls matters.
    markItalic(1);
    EXPECT_FALSE(reading->HasUniformWord());
    markItalic(0);
    EXPECT_TRUE(reading->HasUniformWord());
}

TEST(Hypotheses, ReadsAWordAcrossALineBreakOnlyWhenADictionaryHoldsIt)
{
    CLineReader reader;
    const auto read = [&](std::u32string_view first, std::u32string_view second) {
        const CTestLine lines[] = { CTestLine(first), CTestLine(second, UnseenFaces[0], {}, {}, 2) };
        return reader.Read(lines);
    };
    const std::string joined = read(U"a good govern-", U"ment rules");
    // Between the halves there must be some sign that is neither a space nor a line break, so the
    // joined word keeps a trace of its hyphen. The break itself moves behind the whole word.
    EXPECT_THAT(joined, testing::MatchesRegex("a good govern[^ \n]+ment\nrules"));
    // No dictionary holds this word, so the hyphen stays and a line separator, U+2028, marks the
    // open join. In the last case the missing hyphen alone prevents a join, although the word
    // exists.
    EXPECT_EQ(read(U"a good xqzt-", U"Vbkw rules"), "a good xqzt-\u2028\nVbkw rules");
    EXPECT_EQ(read(U"a good govern", U"ment rules"), "a good govern\nment rules");
}

TEST(Hypotheses, ARepeatedReadingMayJoinAWordAcrossTwoBlocks)
{
    CLineReader reader;
    CCache cache;
    const Vsk::CScopedCurrent<CCache> scope(cache);
    // The rest of the page has taught the word by then.
    reader.onSecondStage = [&] {
        // The word is made up, so the dictionary can hold it only from here on. Adding it at the
        // second stage means that the first reading could not have used it.
        reader.Analyzer().CacheDictionary().AddWord(u"holidey", Morphology::LearnedWords, "English"_language);
    };
    const CDegradation doubtful{ .blur = 1, .threshold = 0.6F, .grain = 0.2F, .seed = 1 };
    const CTestLine lines[] = { CTestLine(Render(U"hol-")),
                                CTestLine(Render(U"idey", UnseenFaces[0], {}, doubtful), 2, 1) };
    EXPECT_THAT(reader.Read(lines), testing::MatchesRegex("hol[^ \n]+idey"));
}

TEST(Hypotheses, ARepeatedReadingKeepsTheLanguagesOfItsOwnBlock)
{
    // Reader and cache are new in each call, so nothing learned in one run can reach the other.
    // The two runs differ only in whether the languages are emptied when the second block begins.
    const auto readFirstBlock = [](unsigned seed, bool hasSecondBlockLanguages) {
        CLineReader reader;
        CCache cache;
        const Vsk::CScopedCurrent<CCache> scope(cache);
        reader.onBlock = [&](int block) {
            if (block == 1 && !hasSecondBlockLanguages)
                reader.Analyzer().SetActiveLanguages({}, false);
        };
        const CDegradation doubtful{ .blur = 1.3F, .threshold = 0.68F, .grain = 0.25F, .seed = seed };
        const CRenderedText text = Render(U"holidey", UnseenFaces[0], { .pointSize = 8 }, doubtful);
        const CTestLine lines[] = { CTestLine(text, 1, 0), CTestLine(text, 3, 1) };
        const std::string page = reader.Read(lines);
        // The page is cut at its first line break, which leaves the text of the first block, the
        // only part that must not change.
        return page.substr(0, page.find('\n'));
    };
    for (unsigned seed = 1; seed <= 3; ++seed)
        EXPECT_EQ(readFirstBlock(seed, true), readFirstBlock(seed, false));
}

TEST(Hypotheses, APieceWithoutInkAfterAChangeIsNotCountedAsRead)
{
    // Keeps only the pieces of the second line.
    struct CBlankingHypothesis final : CComplexHypothesis {
        explicit CBlankingHypothesis(const CHypothesisInput& input) : CComplexHypothesis(input, {}) {}
        HypothesisKind Kind() const override { return HypothesisKind::MorphoFilter; }
        Vsk::CPtr<CLine> CreatePieceLine(const CFragmentImageInfo& piece) override
        {
            // The blank picture has the size of the piece it replaces, so only the ink differs.
            // The test gives the second line the number 2 so that its piece keeps its ink.
            const bool isFirst = piece.line->Params().lineNumber == 1;
            const CRLEImage blank = CRLEImage::Blank(piece.image.Width(), piece.image.Height());
            return CreateLineFor(piece, GetPieceParams(piece), isFirst ? blank : piece.image);
        }
    };
    CLineReader reader;
    const CFragmentImageInfo pieces[] = { { CTestLine(U"govern-").line, 0 },
                                          { CTestLine(U"ment", UnseenFaces[0], {}, {}, 2).line, 0 } };
    const CBlockLanguagesScope languages(*pieces[0].line);
    const CLeftContext context;
    CBlankingHypothesis hypothesis({ pieces, context, {} });
    hypothesis.Recognize();
    // The count stays 0 although the second piece still has ink, so an emptied first piece is not
    // skipped over to count the one behind it.
    EXPECT_EQ(hypothesis.CoveredCount(), 0);
}

TEST(Hypotheses, SlantedWordsWithoutACertainSpaceAreRead)
{
    CLineReader reader;
    // The gap after the quotation mark is just as wide as the least sure space.
    for (const CTypesetting& typesetting : { CTypesetting{ .pointSize = 5, .tracking = 0.1F, .inkSpread = 0.4F },
                                             CTypesetting{ .pointSize = 6, .inkSpread = -0.3F } })
        EXPECT_EQ(reader.Read(CTestLine(U"I ' it '", UnseenFaces[1], typesetting)), "I ' it '");
}

TEST(Hypotheses, UnderscoresFarBelowTheLineAreRead)
{
    CLineReader reader;
    for (const char* face : { "DejaVuSansMono.ttf", "DejaVuSans-Bold.ttf" })
        EXPECT_EQ(reader.Read(CTestLine(U"size_t my_long_name", face)), "size_t my_long_name") << face;
}

TEST(Hypotheses, AResetForgetsTheLineThatWaitsForTheNext)
{
    struct CCountingRecognizer final : CTextRecognizer {
        CCountingRecognizer() : CTextRecognizer(RecognizerFlag::FullReading) {}
        // Counts each winner and accepts it, since the incremented count is above zero.
        bool AddHypothesis(std::unique_ptr<CFragmentHypothesis> /*winner*/) override { return ++count > 0; }
        int count = 0;
    };
    CLineReader reader("Hebrew");
    const CTestLine line(U"בית", "FreeSerif.otf");
    CCountingRecognizer recognizer;
    recognizer.Recognize(line.line, {});
    // The line has been handed over but is still held back. If the reset kept it, the final call
    // below would deliver it and the count would not be 0.
    recognizer.Reset();
    recognizer.RecognizeFragments();
    EXPECT_EQ(recognizer.count, 0);
}

TEST(Hypotheses, LinesStayInOrderWhereTheNextBlockIsReadTheOtherWay)
{
    struct CListingRecognizer final : CTextRecognizer {
        CListingRecognizer() : CTextRecognizer(RecognizerFlag::FullReading) {}
        bool AddHypothesis(std::unique_ptr<CFragmentHypothesis> winner) override
        {
            lines.push_back(winner->LeftContext().currentLine);
            return true;
        }
        std::vector<int> lines;
    };
    const CLanguageIdSet english = "English"_languages;
    const CLanguageIdSet both = "English Hebrew"_languages;
    for (const auto& [first, second] : { std::pair(english, both), std::pair(both, english) }) {
        CLineReader reader("English,Hebrew");
        CListingRecognizer recognizer;
        for (const int number : { 1, 2, 3 }) {
            reader.Analyzer().SetActiveLanguages(number == 1 ? first : second, false);
            recognizer.Recognize(CTestLine(U"word", UnseenFaces[0], {}, {}, number).line, {});
        }
        // Flushes what the recognizer still holds after the last line; the list is complete only
        // after this.
        recognizer.RecognizeFragments();
        EXPECT_THAT(recognizer.lines, ElementsAre(1, 2, 3));
    }
}

TEST(Hypotheses, ConfirmedWordsTeachTheUserPatterns)
{
    CLineReader reader;
    CCache cache;
    const Vsk::CScopedCurrent<CCache> scope(cache);
    const CTestLine text(U"garden");
    // Nothing has been taught yet, so no cell is confident. The words read next contain all six
    // letters of garden, which is why all 6 cells are confident afterwards.
    EXPECT_EQ(reader.ReadFirstPiece(text.line)->Estimate().confidentCells, 0);
    EXPECT_EQ(reader.Read(CTestLine(U"danger regarded")), "danger regarded");
    EXPECT_EQ(reader.ReadFirstPiece(text.line)->Estimate().confidentCells, 6);
}

// The best path may well go through the pieces of an odd shape instead.
CRasterImageRecognizer& LastLetter(const CLineFragment& fragment, const CTestLine& text)
{
    const CRect box = text.truth.letters.back().box;
    const auto isWhole = [&](const CImageRecognizer& cell) {
        return std::abs(cell.Box().left - box.left) <= 2 && std::abs(cell.Box().right - box.right) <= 2;
    };
    for (const CImageSplitter& cut : fragment.Cuts()) {
        if (CImageRecognizer* cell = cut.Cells().Find(isWhole)) {
            return static_cast<CRasterImageRecognizer&>(*cell);
        }
    }
    throw std::logic_error("no cell holds the last letter");
}

TEST(Hypotheses, DictionaryTeachesAnOddShapeButNoSliver)
{
    const auto isLearned = [](std::u32string_view word) {
        CLineReader reader;
        CCache cache;
        const Vsk::CScopedCurrent<CCache> scope(cache);
        const CTestLine text(word);
        constexpr int FullyConfirmed = 2;
        // The split result is a temporary, so the cell is trained within the same statement.
        LastLetter(*reader.Split(text.line).at(0), text)
            .TrainUserPattern("e"_grid, FullyConfirmed, ScriptPosition::Normal, std::nullopt, u"e");
        // The line is split again because the lesson has to show in newly made cells, through the
        // current cache. The result is true only if the taught e comes back for this shape.
        return LastLetter(*reader.Split(text.line).at(0), text).Summary().cacheGrapheme == "e"_grid;
    };
    EXPECT_TRUE(isLearned(U"barя"));
    EXPECT_FALSE(isLearned(U"barl"));
}

TEST(Hypotheses, ReadsAShapeThatAPersonHasTaught)
{
    CLineReader reader;
    CCache cache;
    const Vsk::CScopedCurrent<CCache> scope(cache);
    const CTestLine text(U"barя");
    // Shows that the shape is not read as n by itself, so the change below can only come from the
    // label.
    EXPECT_NE(reader.Read(text), "barn");

    LastLetter(*reader.Split(text.line).at(0), text).ApplyTrainedLabel({ .grid = "n"_grid });
    EXPECT_EQ(reader.Read(text), "barn");
}

TEST(ReadingAlignment, FindsTheLettersInWhichTwoReadingsDiffer)
{
    CLineReader reader;
    // Returns each difference as four numbers, the first and end letter on the left and then on
    // the right, with the end not included.
    const auto differences = [&](std::u32string_view first, std::u32string_view second) {
        // Every letter of this face is as wide as the others.
        const auto a = reader.ReadFirstPiece(CTestLine(first, "LiberationMono-Regular.ttf").line);
        const auto b = reader.ReadFirstPiece(CTestLine(second, "LiberationMono-Regular.ttf").line);
        std::vector<std::array<int, 4>> ranges;
        for (const auto& [left, right] : FindDifferences(AlignWords(a->CollectWords(), b->CollectWords()))) {
            ranges.push_back({ left.first, left.end, right.first, right.end });
        }
        return ranges;
    };
    using Range = std::array<int, 4>;
    EXPECT_THAT(differences(U"garden", U"garden"), ElementsAre());
    // g against h is the letter range 0 to 1 on both sides, and n against r is 5 to 6; the four
    // letters between them agree.
    EXPECT_THAT(differences(U"garden", U"harder"), ElementsAre(Range{ 0, 1, 0, 1 }, Range{ 5, 6, 5, 6 }));
    // The added er is range 6 to 8 on the right. The left range is empty and given as 0 to 0, so
    // it does not tell where the letters were inserted.
    EXPECT_THAT(differences(U"garden", U"gardener"), ElementsAre(Range{ 0, 0, 6, 8 }));
}

TEST(SlantEstimator, FindsTheSlantOfStems)
{
    for (const Vsk::rational slant : { Vsk::rational(0), { 1, 5 }, { 2, 5 }, { -3, 10 } }) {
        // Draws stems 4 pixels wide, 16 apart, and moves each row to the left by slant times its
        // number. At 1/5, row 10 is shifted by 2, so a positive slant leans to the right at the
        // top.
        const CRLEImage stems = PictureWhere(200, 30, [&](int x, int y) {
            const int upright = x + (slant * y).Round();
            return upright > 20 && upright < 180 && upright % 16 < 4;
        });
        EXPECT_NEAR(MeasureEdgeSlant(stems).ToDouble(), slant.ToDouble(), 0.03);
        // The true slant has to score higher than one that is a tenth off to either side, so the
        // best score lies near it.
        EXPECT_GT(ScoreSlant(stems, slant, 20), ScoreSlant(stems, slant + Vsk::rational(1, 10), 20));
        EXPECT_GT(ScoreSlant(stems, slant, 20), ScoreSlant(stems, slant - Vsk::rational(1, 10), 20));
    }
}

TEST(SpaceThresholdSearch, SplitsOnlyWidthsThatFallIntoTwoGroups)
{
    const auto find = [](std::vector<int> widths, int widestLetterGap) {
        return FindSpaceThreshold(widths, widestLetterGap);
    };
    // The widths 5 to 6 and 12 to 13 form two groups, and 11 lies between them. A result of 0
    // means that no threshold was found, as for equal widths, for widths that rise without a clear
    // gap, and for an empty list.
    EXPECT_EQ(find({ 5, 6, 6, 12, 13 }, 4), 11);
    EXPECT_EQ(find({ 9, 9, 9 }, 0), 0);
    EXPECT_EQ(find({ 10, 12, 13, 14, 15 }, 6), 0);
    // The groups lie apart much as in the first case, but here they have five members each, and no
    // threshold is given.
    EXPECT_EQ(find({ 5, 5, 6, 6, 6, 12, 12, 13, 13, 14 }, 4), 0);
    EXPECT_EQ(find({}, 4), 0);
}

} // namespace
} // namespace Kestrel

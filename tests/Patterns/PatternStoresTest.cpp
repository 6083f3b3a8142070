// The stores with the committed pattern files.

#include "Patterns/Contour/ContourPatterns.h"
#include "Patterns/NormalizedWeight.h"
#include "Patterns/Omnifont/ItalicDiffPatterns.h"
#include "Patterns/Omnifont/OmnifontPatterns.h"
#include "Patterns/Raster/RasterPatterns.h"
#include "Patterns/RecognitionSystem.h"
#include "Patterns/RecognizerPatternsManager.h"
#include "Patterns/Stores/RecentAnswers.h"
#include "Patterns/Structural/CellAnalysis.h"
#include "Platform/Vsk/DataFolder.h"
#include "Platform/Vsk/Files.h"
#include "Rendering/RenderedText.h"
#include "Support/Failures.h"
#include "Support/Images/Picture.h"
#include "Support/ScopedSetting.h"
#include "Support/TemporaryFolder.h"

namespace Kestrel {
namespace {

using testing::ElementsAre;

// The negative tracking sets letters closer together, so a text of several letters becomes one
// crowded cell.
CMetricImage Cell(std::u32string_view text, const char* font = "LiberationSerif-Regular.ttf")
{
    return RenderCell(CTypeface(font), text, { .tracking = -0.1F }, TypicalScan(1));
}

// GetPatterns is given no manager, so the fixture makes its own the current one. The order of the
// members matters: the manager exists before it becomes current and, as members die in reverse
// order, outlives that role.
class PatternStores : public testing::Test {
protected:
    CRecognizerPatternsManager manager;
    Vsk::CScopedCurrent<CRecognizerPatternsManager> current{ manager };

    // The best variant of the raster, the omnifont and the contour patterns.
    static std::array<CRecVariant, 3> Read(const CMetricImage& image, ScriptPosition position = ScriptPosition::Normal)
    {
        const CRecognizerImage cell(image);
        // One result per classifier, in the order raster 0, omnifont 1, contour 2, which callers
        // use as indexes. The contour patterns take no script position, so it affects only the
        // first two.
        std::array<CRecResult, 3> results;
        GetPatterns<CRasterPatterns>({}).Recognize(results[0], cell, position, true);
        GetPatterns<COmnifontPatterns>({}).RecognizeFeatures(results[1], cell, position, true);
        GetPatterns<CContourPatterns>({}).Recognize(results[2], cell, true);
        std::array<CRecVariant, 3> best;
        // Merging comes first, so front() is read from the settled list. A classifier without an
        // answer yields a default variant, since front() of an empty list is undefined.
        std::ranges::transform(results, best.begin(), [](CRecResult& result) {
            result.MergeAndPrune(0);
            return result.empty() ? CRecVariant() : result.front();
        });
        return best;
    }
};

// Single characters must score at least 45 and clumps at most 35 with each classifier, which
// leaves a gap of 10 to tell a whole letter from an unsplit group.
TEST_F(PatternStores, EveryClassifierReadsLettersAndDoubtsClumps)
{
    // The grapheme need not be the character itself: the curly quote comes back as the straight
    // one, and the small Cyrillic letter under its capital.
    const std::pair<std::u32string_view, GridId> letters[] = { { U"a", "a"_grid },   { U"h", "h"_grid },
                                                               { U"5", "5"_grid },   { U",", ","_grid },
                                                               { U"’", "'"_grid },   { U"ж", "Ж"_grid },
                                                               { U"¥", "Yen"_grid }, { U"₩", "Won"_grid } };
    for (const auto& [text, grid] : letters) {
        for (const CRecVariant& best : Read(Cell(text))) {
            EXPECT_EQ(GetGridNameUtf8(best.grid), GetGridNameUtf8(grid));
            EXPECT_GE(best.quality, 45) << GetGridNameUtf8(grid);
        }
    }
    for (const std::u32string_view clump : { U"th", U"es", U"ng" }) {
        for (const CRecVariant& best : Read(Cell(clump)))
            EXPECT_LE(best.quality, 35) << GetGridNameUtf8(best.grid);
    }
}

// The two variants differ only in the Rotated flag. The upright cell is evidence for the first
// alone, so the second must keep exactly the flags it came with. The checks go by index, so
// neither call may reorder the result.
TEST_F(PatternStores, ACellSaysNothingOfVariantsThatWereReadFromItsSide)
{
    using enum VariantFlag;
    const CRecognizerImage cell(Cell(U"a"));
    CRecResult result{ CRecVariant("a"_grid, 50), CRecVariant("a"_grid, 50, Rotated) };
    GetPatterns<COmnifontPatterns>({}).CompleteAnswers(result, cell);
    GetPatterns<CContourPatterns>({}).RecognizeVariants(result, cell, true);
    EXPECT_TRUE(result[0].flags.HasAll({ Omnifont, Raster, Contour }));
    EXPECT_EQ(result[1].flags, VariantFlags(Rotated));
}

TEST_F(PatternStores, ARaisedFigureReadsWellOnlyAsASuperscript)
{
    CMetricImage raised = Cell(U"3");
    // Only the metrics change, not the pixels. For a height of 30, xHeight becomes 32 and the
    // offset grows by 32 * 2 / 3 = 21. The shift uses the new xHeight, so the order of these lines
    // matters.
    raised.xHeight = raised.Height() + 2;
    raised.baseLineOffset += raised.xHeight * 2 / 3;
    // These are the places of the raster and omnifont answers in Read; the contour patterns know
    // no position, so they have no difference to show.
    for (const int classifier : { 0, 1 }) {
        const CRecVariant best = Read(raised, ScriptPosition::Superscript)[classifier];
        EXPECT_EQ(best.grid, "3"_grid);
        EXPECT_TRUE(best.Has(VariantFlag::Superscript));
        EXPECT_GT(best.quality, Read(raised)[classifier].quality + 10);
    }
}

TEST_F(PatternStores, SmallMarksAreOfferedWithTheirLookAlikesBehindThem)
{
    CRecResult result;
    GetPatterns<COmnifontPatterns>({}).RecognizeSmallPunctuation(result, CRecognizerImage(Cell(U".")));
    // ASSERT stops the test here on a shorter result, which the next lines would otherwise index
    // past its end.
    ASSERT_GE(result.size(), 2);
    EXPECT_EQ(result[0].grid, "."_grid);
    EXPECT_EQ(result[1].grid, ","_grid);
    EXPECT_EQ(result.FindGrapheme("'"_grid), nullptr);
}

// The rule is keyed C first, e second: a positive margin favours C, a negative one e. From W 55, e
// 50, C 50, a bias of -120 puts e in front with C 2 points behind, while 900 puts C in front with
// e 8 behind. In both runs W drops to the end, 4 points below its neighbour.
TEST_F(PatternStores, ADifferencePatternReordersVariantsAndItsMarginShowsInTheirQualities)
{
    const CRecognizerImage cell(Cell(U"e"));
    const auto refine = [&](int16_t bias) {
        // The data is copied, so the shared store keeps its rules. Emptying the differences leaves
        // the inserted rule as the only one that can weigh in.
        COmnifontData data = GetPatterns<COmnifontPatterns>({}).Data();
        data.differences = {};
        data.differences.Insert({ { static_cast<int16_t>("C"_grid) },
                                  { static_cast<int16_t>("e"_grid) } }) = { .bias = bias, .divisor = 100 };
        CRecResult result{ CRecVariant("W"_grid, 55), CRecVariant("e"_grid, 50), CRecVariant("C"_grid, 50) };
        COmnifontPatterns("Normal", data, manager.Share<CRasterPatterns>("Normal")).RefineOrder(result, cell);
        std::vector<std::pair<GridId, int>> order;
        for (const CRecVariant& variant : result)
            order.emplace_back(variant.grid, variant.quality);
        return order;
    };
    using testing::Pair;
    EXPECT_THAT(refine(-120), ElementsAre(Pair("e"_grid, 55), Pair("C"_grid, 53), Pair("W"_grid, 49)));
    EXPECT_THAT(refine(900), ElementsAre(Pair("C"_grid, 55), Pair("e"_grid, 47), Pair("W"_grid, 43)));
}

TEST(DifferencePatterns, ANewOrEditedRuleDecidesNothingButItsTrainedCopyDoes)
{
    const CCompactPatIdPair any{ { 40 }, { 50 } };
    // The pair above has no pattern numbers, while this one names a pattern of each grapheme. Find
    // falls back from the particular pair to the general one; FindExact does not.
    const CCompactPatIdPair particular{ { 40, 1 }, { 50, 2 } };
    COmnifontDifPatterns source;
    EXPECT_FALSE(source.Insert(any).CanDecide());
    source.Insert(any) = { .bias = 7, .terms = { {}, { .weight = 3 } } };
    EXPECT_EQ(source.Find(particular), source.FindExact(any));
    EXPECT_EQ(source.FindExact(particular), nullptr);

    COmnifontDifPatterns copy;
    copy.CopyPattern(source, any);
    EXPECT_TRUE(copy.Find(particular)->CanDecide());
    // Insert on a key that exists hands back the stored rule. Removing the empty first term leaves
    // the one of weight 3, and the changed rule may no longer decide.
    copy.Insert(any).RemoveTerms(0, 1);
    EXPECT_THAT(copy.Find(particular)->terms, ElementsAre(CDFeature{ .weight = 3 }));
    EXPECT_FALSE(copy.Find(particular)->CanDecide());
    source.Insert(any).AddTerm({});
    EXPECT_FALSE(source.Find(any)->CanDecide());
}

// The files are put together by hand so that their terms can have the old record size. The order
// of fields differs: an italic rule is head, grapheme, terms; an omnifont rule is pair, head,
// terms.
TEST(DifferencePatterns, FilesWithTheOldFormOfTermsStillLoad)
{
    const CDiffPattern head{ .bias = 50, .divisor = 100 };
    const auto writeTerms = [](Vsk::CArchive& file) {
        constexpr uint8_t WeightlessSlope[CDFeature::OldRecordSize] = { 0, 0, 255, 255, 0, 0, 2, 0, 1 };
        file.Write<int16_t>(1);
        file.WriteBytes(WeightlessSlope);
    };
    Vsk::CArchive italic;
    WriteHeader(italic, StandardHeaderWords, { 342855, 1, 30, 2 });
    // The count of the rules that follow. The one for -5 must not stop the load, and it must be
    // read to its end, or the rule for n would start at the wrong byte.
    italic.Write<int32_t>(2);
    for (const GridId grid : { -5, "n"_grid }) {
        head.WriteHead(italic);
        italic.Write<int16_t>(static_cast<int16_t>(grid));
        writeTerms(italic);
    }
    Vsk::CArchive italicFile(italic.Bytes(), "Normal.pdi");
    CItalicDiffPatterns rules("Normal");
    rules.Load(italicFile, nullptr);
    // The single term carries no weight, so the bias of 50 comes out unchanged.
    EXPECT_EQ(rules.Evaluate("n"_grid, CRecognizerImage(Cell(U"n"))), 50);

    const CCompactPatIdPair pair{ { 40 }, { 50 } };
    Vsk::CArchive omnifont;
    WriteHeader(omnifont, StandardHeaderWords, { StandardPatternsMagic, 15, 30, 0, 1, 0, 0, 4 });
    // The curve points are (0, 55) and (300, 0): quality has to fall as the distance grows, or
    // reading the curve fails.
    omnifont.WriteArray<int32_t>(std::array{ 0, 2, 0, 55, 300, 0, 1 }); // no patterns, a curve of two points, one term
    pair.Write(omnifont);
    head.WriteHead(omnifont);
    writeTerms(omnifont);
    omnifont.WriteArray<int16_t>(std::array<int16_t, 5>{});
    COmnifontData().smallPunctuationConfidence.Write(omnifont);
    Vsk::CArchive omnifontFile(omnifont.Bytes(), "Normal.pat");
    COmnifontPatterns store("Normal");
    store.Load(omnifontFile, nullptr);
    EXPECT_THAT(store.Data().differences.Find(pair)->terms,
                ElementsAre(CDFeature{ .kind = DFeatureKind::Slope, .parameter = 1 }));
}

TEST_F(PatternStores, DFeaturesAndScriptsCanAskWhichOfTwoGraphemesACellShows)
{
    COmnifontData data = GetPatterns<COmnifontPatterns>({}).Data();
    data.differences.Insert(
        { { static_cast<int16_t>("O"_grid) }, { static_cast<int16_t>("X"_grid) } }) = { .omnifontStepWeight = -15 };
    const auto raster = manager.Share<CRasterPatterns>("Normal");
    const COmnifontPatterns judge("Normal", data, raster);
    const CRecognizerImage cell(RenderCell(CTypeface("LiberationSerif-Regular.ttf"), U"ox"));
    // The first grapheme sits in the low 16 bits and the second in the high 16, as << binds
    // tighter than |. Graphemes 40 and 50 would give 50 * 65536 + 40 = 3276840.
    CDFeature feature{ .kind = DFeatureKind::GraphemePair,
                       .parameter = static_cast<uint32_t>("O"_grid | "X"_grid << 16) };
    // The windows take 0 to 120 and 136 to 256 of 256, one letter each, and leave out 8 on either
    // side of the middle. A clear first grapheme scores 30, a clear second one 0.
    feature.window = { 0, 0, 120, 256 };
    EXPECT_EQ(CalculateDFeature(feature, cell, &judge), 30);
    feature.window = { 136, 0, 256, 256 };
    // The default is set away from the expected 0, so an answer that merely fell back on it would
    // show.
    feature.defaultValue = 15;
    EXPECT_EQ(CalculateDFeature(feature, cell, &judge), 0);

    const CRecognizerImage letter(Cell(U"o"));
    // The context gets plain pointers to the raster store and the judge, so both must outlive the
    // script. Swapping the graphemes must turn 30 into 0.
    CCellAnalysis script({ letter, raster.get(), &judge, nullptr }, "Normal");
    EXPECT_EQ(script.Context().GetOmnifontPairScore(CRecVariant("O"_grid), CRecVariant("X"_grid)), 30);
    EXPECT_EQ(script.Context().GetOmnifontPairScore(CRecVariant("X"_grid), CRecVariant("O"_grid)), 0);
}

TEST_F(PatternStores, ARuleOfThePartPatternsMayAskThemInTurnButNotForEver)
{
    const auto o = static_cast<int16_t>("O"_grid);
    const auto x = static_cast<int16_t>("X"_grid);
    COmnifontData data = GetPatterns<COmnifontPatterns>({}).Data();
    // Each answer rests on the same question about the same window.
    data.differences.Insert({ { o }, { x } }) = { .terms = { { .kind = DFeatureKind::GraphemePair,
                                                               .parameter = static_cast<uint32_t>(o | x << 16),
                                                               .weight = 1 } } };
    // The rule makes the question of O or X depend on itself. The score must still come back, at
    // the full 30 for O, instead of recursing until the stack is used up.
    const COmnifontPatterns part("Part", data, manager.Share<CRasterPatterns>("Normal"));
    CRecVariant first("O"_grid);
    CRecVariant second("X"_grid);
    EXPECT_EQ(part.GetPairScore(first, second, CRecognizerImage(Cell(U"o"))), 30);
}

TEST_F(PatternStores, ItalicRulesTellSlantedLettersFromUprightOnes)
{
    // The sign carries the verdict: above 0 is upright, below 0 slanted. A grapheme without a rule
    // gives nullopt.
    const auto& rules = GetPatterns<CItalicDiffPatterns>({});
    EXPECT_THAT(rules.Evaluate("n"_grid, CRecognizerImage(Cell(U"n"))), testing::Optional(testing::Gt(0)));
    EXPECT_THAT(rules.Evaluate("n"_grid, CRecognizerImage(Cell(U"n", "LiberationSerif-Italic.ttf"))),
                testing::Optional(testing::Lt(0)));
    EXPECT_EQ(rules.Evaluate("@"_grid, CRecognizerImage(Cell(U"@"))), std::nullopt);

    const CPatList list("n"_grids);
    EXPECT_EQ(rules.CreateSubset(&list)->GetGraphemes(), "n"_grids);
    const CMetricImage tall = CreateMetricImageAtOrigin(PictureOfRects(9, 50, { { 0, 0, 9, 50 } }), 50, 50);
    EXPECT_TRUE(CItalicDiffPatterns::IsSlantNegligible(tall, -1, 1));
    EXPECT_FALSE(CItalicDiffPatterns::IsSlantNegligible(tall, 3, 2));
}

TEST_F(PatternStores, TheNormalizedWeightFallsWithTheLikeness)
{
    const CMetricImage cell = Cell(U"n");
    EXPECT_THAT(CalculateNormalizedWeight(CRecVariant("n"_grid), cell, {}, true).weight,
                testing::Optional(testing::Gt(50)));
    EXPECT_THAT(CalculateNormalizedWeight(CRecVariant("S"_grid), cell, {}, true).raster,
                testing::Optional(testing::Lt(5)));
    // With false as the last argument, the weight rests on the classifiers whose flags the variant
    // carries: no flags, no weight; Raster, the raster part alone. A Merged variant is weighed all
    // the same.
    EXPECT_EQ(CalculateNormalizedWeight(CRecVariant("n"_grid), cell, {}, false).weight, std::nullopt);
    EXPECT_THAT(CalculateNormalizedWeight(CRecVariant("S"_grid, 50, VariantFlag::Merged), cell, {}, false).weight,
                testing::Optional(testing::Lt(20)))
        << "no classifier has seen it whole yet";
    const CNormalizedWeight ofRaster =
        CalculateNormalizedWeight(CRecVariant("n"_grid, 50, VariantFlag::Raster), cell, {}, false);
    EXPECT_EQ(ofRaster.raster, 100);
    EXPECT_EQ(ofRaster.omnifont, std::nullopt);

    CNormalizedWeightsTable table;
    // The thresholds become 10, 20, 30 and so on, each worth 5 percent. A distance of 15 lies
    // midway between 5 and 10 percent, and 7.5 is cut to 7; likewise 195 gives 97.
    std::ranges::generate(table.thresholds, [next = 0]() mutable { return next += 10; });
    for (const auto& [distance, percentile] : { std::pair(0, 0), { 15, 7 }, { 195, 97 }, { 200, 100 } })
        EXPECT_EQ(table.GetWeight(distance), percentile);
}

TEST_F(PatternStores, TheManagerSharesStoresAndCutsThemDownToTheAlphabet)
{
    manager.CleanUp("a b"_grids);
    // A weak pointer watches the store without owning it; a shared one would keep it alive, and
    // expired() could not turn true.
    const std::weak_ptr<CRasterPatterns> raster = manager.Share<CRasterPatterns>("Italic");
    EXPECT_EQ(&GetPatterns<CRasterPatterns>(TextType::Bold), &GetPatterns<COmnifontPatterns>({}).GetRasterPatterns());
    EXPECT_EQ(GetPatterns<CContourPatterns>({}).GetGraphemes(), "a b"_grids);
    // This grapheme is outside the alphabet of a and b, yet the part patterns still have it.
    EXPECT_TRUE(GetPatterns<COmnifontPatterns>({ TextType::Part, TextType::Bold }).HasPatterns("/_up"_grid));

    // Cleaning up for the same alphabet keeps the loaded store; a different alphabet releases it.
    manager.CleanUp("a b"_grids);
    EXPECT_FALSE(raster.expired());
    manager.CleanUp("a"_grids);
    EXPECT_TRUE(raster.expired());
    EXPECT_EQ(GetPatterns<COmnifontPatterns>({}).GetGraphemes(), "a"_grids);
}

TEST_F(PatternStores, EveryTextTypeHasAllItsFiles)
{
    for (const PatternsPart& part : PatternsParts) {
        // Parts with either of these bits are passed over. For the rest, EXPECT_NO_THROW lets the
        // loop go on, so one run names each text type that fails.
        if (!part.bits.HasAny({ TextType::Part, TextType::Korean })) {
            EXPECT_NO_THROW(manager.PreloadPatterns(part.bits)) << part.name;
        }
    }
}

TEST_F(PatternStores, ASubsetKeepsThePatternsOfItsList)
{
    // Starting from a and b, pattern 0 of a goes, pattern 1 of d comes in, and the intersection
    // drops b without adding e. That leaves a without its pattern 0, and d with pattern 1 alone.
    CPatList list("a b"_grids);
    list.Remove(CPatId("a"_grid, 0));
    list.Add(CPatId("d"_grid, 1));
    list.Intersect(CPatList("a d e"_grids));
    const auto& whole = GetPatterns<COmnifontPatterns>({});
    const std::unique_ptr<CPatterns> created = whole.CreateSubset(&list);
    const auto& subset = static_cast<const COmnifontPatterns&>(*created);
    EXPECT_EQ(subset.GetGraphemes(), "a d"_grids);
    EXPECT_EQ(subset.Data().patterns.PatternsOf("a"_grid).size(),
              whole.Data().patterns.PatternsOf("a"_grid).size() - 1);
    EXPECT_EQ(subset.Data().patterns.PatternsOf("d"_grid).size(), 1);
    // The raster side of the subset still has pattern 0 of d, though the list names only pattern
    // 1.
    EXPECT_TRUE(subset.GetRasterPatterns().FindPattern(CPatId("d"_grid, 0)));
}

TEST(PatternsManager, AMissingFileIsAnErrorThatNamesIt)
{
    const CTemporaryFolder empty;
    CRecognizerPatternsManager manager(empty.Path());
    const auto isNamed = [](const char* name) {
        return testing::ThrowsMessage<Vsk::CCheckException>(testing::HasSubstr(name));
    };
    EXPECT_THAT([&] { manager.PreloadPatterns(TextType::Typewriter); }, isNamed("/Typewrit.pat"));
    // The same manager now asks for another file, so the setting counts at the time of loading,
    // and the failed attempt before has left nothing that stands in the way.
    const CScopedSetting mapped("MapTypewriterToNormal", "true");
    EXPECT_THAT([&] { manager.PreloadPatterns(TextType::Typewriter); }, isNamed("/Normal.pat"));
}

template <class Store>
class PatternFile : public testing::Test {
protected:
    const Vsk::CMappedFile file{ Vsk::GetSharedFilesFolder("StandardPatterns", "patterns") + '/'
                                 + GetPatternsFileName(Store::Kind, "Normal") };
    Store store{ "Normal" };

    void Load(std::span<const uint8_t> bytes)
    {
        Vsk::CArchive archive(bytes, file.Path());
        store.Load(archive, nullptr);
    }
    // The bytes are copied out, because the archive that holds them ends with this function.
    std::vector<uint8_t> Saved() const
    {
        Vsk::CArchive saved;
        store.Save(saved);
        return { saved.Bytes().begin(), saved.Bytes().end() };
    }
};
using Stores = testing::Types<COmnifontPatterns, CRasterPatterns, CContourPatterns, CItalicDiffPatterns>;
TYPED_TEST_SUITE(PatternFile, Stores);

TYPED_TEST(PatternFile, ComesBackTheSameAndADamagedOneChangesNothing)
{
    const std::span<const uint8_t> bytes = this->file.Bytes();
    // The damaged files go in while the store is still as constructed, so anything a failed load
    // left behind would show in the saved bytes.
    const std::vector<uint8_t> before = this->Saved();
    for (const size_t size : { size_t{ 0 }, size_t{ 50 }, bytes.size() / 2, bytes.size() - 100 })
        EXPECT_THAT([&] { this->Load(bytes.first(size)); }, FailsWith(Vsk::ERR_BAD_ARCHIVE));
    for (const auto& [offset, error] : { std::pair(0, Vsk::ERR_BAD_ARCHIVE), { 4, Vsk::ERR_BAD_ARCHIVE_VERSION } }) {
        std::vector<uint8_t> changed(bytes.begin(), bytes.end());
        // The byte wraps at 256, so 250 becomes 14, but adding 20 cannot give back the old value.
        changed[offset] += 20;
        EXPECT_THAT([&] { this->Load(changed); }, FailsWith(error));
    }
    EXPECT_EQ(this->Saved(), before);

    this->Load(bytes);
    EXPECT_TRUE(std::ranges::equal(this->Saved(), bytes));
}

TEST(RecentAnswers, ForgetASearchThatFailed)
{
    CRecentAnswers<int> answers;
    const CPatternsIdentity patterns;
    const auto giveOne = [](int& answer) { answer = 1; };
    answers.Get(patterns, "cell", giveOne);
    // The search fails after it has written 2 into the answer, and that 2 must not be kept. That
    // it runs at all shows that the answer remembered for one identity does not serve another with
    // the same key.
    const auto fail = [](int& answer) {
        answer = 2;
        throw std::bad_alloc();
    };
    EXPECT_THROW(answers.Get(CPatternsIdentity(), "cell", fail), std::bad_alloc);
    EXPECT_EQ(answers.Get(patterns, "cell", giveOne), 1);
}

TEST(ConfidenceCurve, OfAFileMustFallWithTheDistance)
{
    const auto read = [](std::vector<CCurvePoint> points) {
        Vsk::CArchive stored;
        WriteCurvePoints(stored, points);
        Vsk::CArchive archive(stored.Bytes(), "curve");
        return CConfidenceCurve::Read(archive);
    };
    // 15 is halfway from (10, 55) to (20, 5), hence 30. The level stretch before it is accepted:
    // quality may stay equal but not rise.
    EXPECT_EQ(read({ { 0, 55 }, { 10, 55 }, { 20, 5 } })(15), 30);
    // In turn: a single point, a quality above 55, a quality that rises, and two points at one
    // distance.
    for (const std::vector<CCurvePoint>& damaged : { std::vector<CCurvePoint>{ { 0, 55 } },
                                                     { { 0, 56 }, { 10, 0 } },
                                                     { { 0, 40 }, { 10, 50 } },
                                                     { { 10, 50 }, { 10, 40 } } })
        EXPECT_THAT([&] { read(damaged); }, FailsWith(Vsk::ERR_BAD_ARCHIVE));
}

TEST(RecognitionSequence, NamesItsGraphemesByTheirCodes)
{
    // Codes are places in the encoding, so 2, 0, 2 means C, A, C. The repeated C is listed once,
    // and the unused B is left out.
    const CRecognitionSequence sequence(CreateGraphemeEncoding("A B C"_grids), { 2, 0, 2 });
    EXPECT_EQ(sequence.GetGraphemes(), "A C"_grids);
}

TEST(RecognitionSystem, ARangeIsStoredAsTwoNamesInOrder)
{
    const auto read = [](std::u16string_view first, std::u16string_view last) {
        Vsk::CArchive stored;
        stored.WriteUnicodeString(first);
        stored.WriteUnicodeString(last);
        Vsk::CArchive archive(stored.Bytes(), "range");
        return CRecognitionSystemRange::Read(archive);
    };
    // Upper and lower case do not matter in the names. A range in the wrong order is refused, and
    // so is an unknown name.
    EXPECT_EQ(read(u"fontcjk", u"EURO"),
              (CRecognitionSystemRange{ RecognitionSystem::FontCjk, RecognitionSystem::Euro }));
    EXPECT_THAT([&] { read(u"Euro", u"AnySystem"); }, FailsWith(Vsk::ERR_BAD_ARCHIVE));
    EXPECT_THAT([&] { read(u"Euro", u"Martian"); }, FailsWith(Vsk::ERR_BAD_ARCHIVE));
}

} // namespace
} // namespace Kestrel

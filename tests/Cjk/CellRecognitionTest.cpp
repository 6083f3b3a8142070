// The standard CJK patterns, on single characters of a face that those of Chinese and Japanese were not made from.

#include "Cjk/Cells/CjkCollectionCharRecognizer.h"
#include "Cjk/Cells/CjkNeighboursCharRecognizer.h"
#include "Cjk/Stores/RotatedNeighbours.h"
#include "Cjk/Unified/CjkRotationDetector.h"
#include "Cjk/Unified/EuropeanCjkCharRecognizer.h"
#include "Cjk/Unified/EuropeanView.h"
#include "Images/Cell/ImageInspectors.h"
#include "Patterns/Omnifont/OmnifontPatterns.h"
#include "Patterns/RecognizerPatternsManager.h"
#include "Platform/Vsk/DataFolder.h"
#include "Platform/Vsk/Files.h"
#include "Rendering/RenderedText.h"
#include "Support/Failures.h"
#include "Support/TemporaryFolder.h"

#include <gmock/gmock.h>

#include <filesystem>

namespace Kestrel {
namespace {

using namespace testing;

// Reads single characters printed from a real font with the standard CJK patterns and checks which
// grapheme comes out, how sure it is and how much work it took. A character goes through Print to
// a cell image and through Read to a list of variants; tests of one stage hand the cell to that
// stage instead. GetCollection shares its patterns between tests, while the unified recognizer's
// tests own a manager and make it current before asking for stores. The CjkStores tests turn to
// the pattern files: writing back, filtering and refusing bad data.
constexpr int IdeographSize = 46;

// The pointer from Share is dropped at once, so the returned reference relies on the static
// manager to keep the patterns loaded.
const CCjkCollectionPatterns& GetCollection(std::string_view name = "Normal")
{
    static CRecognizerPatternsManager manager;
    return *manager.Share<CCjkCollectionPatterns>(name);
}

GridId ToGrid(char16_t character)
{
    return GetCanonicalGrid(GetGridByUnicodeName({ &character, 1 }));
}

// The xHeight is overwritten with 46 whatever the character, which gives the tests a fixed size to
// build their line geometry around.
CMetricImage Print(char16_t character)
{
    static const CTypeface face("wqy-microhei.ttc");
    CMetricImage cell = RenderCell(face, std::u32string(1, character), {}, TypicalScan(character));
    cell.xHeight = IdeographSize;
    return cell;
}

CRecResult Read(const CMetricImage& image, const CCjkCollectionPatterns& collection,
                const CCjkRecognitionModes& modes = {})
{
    const CRecognizerImage cell(image);
    CRecResult result;
    CCjkCollectionCharRecognizer(cell, collection, result, modes).Recognize();
    return result;
}

// The bytes belong to the mapping returned here, so a caller keeps the object or finishes with
// Bytes() in the same expression.
Vsk::CMappedFile Open(const char* fileName)
{
    return Vsk::CMappedFile(Vsk::GetSharedFilesFolder("StandardPatterns", "patterns") + '/' + fileName);
}

TEST(CjkCell, ReadsWithEveryChoiceOfLevels)
{
    using enum CjkCollectionMode;
    const CjkCollectionModes all = CCjkRecognitionModes().collection;
    const struct {
        const char* dataName;
        std::u16string_view text;
        CCjkRecognitionModes modes;
    } cases[] = {
        { "Normal", u"我们在这里学习汉语十卡力二《", {} },
        { "Normal", u"臺灣的歷史與藝術", { .language = CjkLanguageIndex::ChineseTraditional } },
        { "Normal", u"あのねカメラで東京を写す「", { .cjk = FullCjkLevelModes | CjkLevelMode::SimpleFirst } },
        { "Korean", u"한국어를읽습니다?", { .language = CjkLanguageIndex::Korean } },
        { "Normal", u"春天来了あ", { .collection = all.Without(FullFont) } },
        { "Normal", u"春天来了あ", { .collection = all.Without({ Font, FullFont }) } },
        { "Normal", u"春天来了あ", { .collection = all.Without(HighQuality) } },
        { "Normal", u"春天来了あ", { .cjk = FullCjkLevelModes.Without(CjkLevelMode::ZeroLevel) } },
    };
    for (const auto& [dataName, text, modes] : cases) {
        std::u16string read;
        for (const char16_t character : text) {
            const CRecResult result = Read(Print(character), GetCollection(dataName), modes);
            ASSERT_FALSE(result.empty());
            // A wrong grapheme, or the right one below quality 45, turns into '#', so a failure
            // shows its place: 春天#了あ means that 来 was missed.
            read += result.front().grid == ToGrid(character) && result.front().quality >= 45 ? character : u'#';
        }
        EXPECT_EQ(read, text);
    }
}

TEST(CjkCell, AnEarlierReadingIsRankedAnewByTheGeometryOfItsLine)
{
    CRecognizerPatternsManager manager;
    // ForTextType below is given no manager, so this one is made current before the stores are
    // asked for.
    const Vsk::CScopedCurrent<CRecognizerPatternsManager> current(manager);
    const auto& store = manager.GetPatterns<CEuropeanAndCjkUnifiedPatterns>({});
    CMetricImage image = Print(u'国');
    CCompactRecResult earlier;
    Read(image, store.Collection()).CopyTo(earlier);

    // Puts the image in a line whose characters measure size - 2 to size + 2 pixels each way,
    // ranks the earlier reading again by geometry and returns the quality lost. A call replaces
    // the geometry left by the one before.
    const auto penaltyInLineOf = [&](int size) {
        const CCjkSizeRange side{ size - 2, size, size + 2, 100 };
        image.lineGeometry.data = std::make_shared<CCjkLineGeometryInfoData>(CCjkLineGeometryInfoData{ side, side });
        CRecResult result;
        CEuropeanCjkCharRecognizer(CRecognizerImage(image), store, CRecognizerStores::ForTextType({}),
                                   { ToGrid(u'国') }, result, {})
            .Rerecognize(earlier, CEuropeanCjkCharRecognizer::Reranking::ByGeometry);
        return earlier[0].quality - result.front().secondaryQuality;
    };
    // The ink is the same both times: it fits a line of 46, but in a line of 92 it has about half
    // the expected size.
    EXPECT_LT(penaltyInLineOf(IdeographSize), 5);
    EXPECT_GT(penaltyInLineOf(2 * IdeographSize), 30);
}

TEST(CjkCell, OnlyGraphemesOfTheAlphabetAreAnswered)
{
    CRecognizerPatternsManager manager;
    const Vsk::CScopedCurrent<CRecognizerPatternsManager> current(manager);
    // The printed 士 is left out, so its look-alike 土 has to come first.
    const CGridSet alphabet{ ToGrid(u'土'), ToGrid(u'干') };
    CRecResult result;
    // The temporary image lives to the end of this statement, so Recognize is called within it.
    CEuropeanCjkCharRecognizer(CRecognizerImage(Print(u'士')), manager.GetPatterns<CEuropeanAndCjkUnifiedPatterns>({}),
                               CRecognizerStores::ForTextType({}), alphabet, result, {})
        .Recognize();
    ASSERT_FALSE(result.empty());
    EXPECT_EQ(result.front().grid, ToGrid(u'土'));
    EXPECT_THAT(result, Each(Field(&CRecVariant::grid, Truly([&](GridId grid) { return alphabet.Has(grid); }))));
}

TEST(CjkCell, AEuropeanLetterIsPlacedAsInALineOfItsOwn)
{
    CRecognizerPatternsManager manager;
    const auto& omnifont = manager.GetPatterns<COmnifontPatterns>({});
    for (const char16_t letter : std::u16string_view(u"b&?!")) {
        CMetricImage image = Print(letter);
        // Moves the stated base line by 46 / 10 = 4 rows, an error that GetEuropeanView has to
        // make up for.
        image.baseLineOffset += IdeographSize / 10;
        const CRecognizerImage cell(image);
        CRecResult result;
        omnifont.RecognizeFeatures(result, GetEuropeanView(cell), ScriptPosition::Normal, true);
        result.Sort();
        ASSERT_FALSE(result.empty());
        EXPECT_EQ(GetGridNameUtf8(result.front().grid), GetGridNameUtf8(ToGrid(letter)));
    }
}

TEST(CjkCell, AEuropeanLetterDoesNotTellHowThePageStands)
{
    CRecognizerPatternsManager manager;
    const Vsk::CScopedCurrent<CRecognizerPatternsManager> current(manager);
    const auto& store = manager.GetPatterns<CEuropeanAndCjkUnifiedPatterns>({});
    const CMetricImage image = Print(u'国');
    // Both calls see the same upright 国 and a quality of 54, so a different answer can come from
    // the grapheme alone.
    const auto answerFor = [&](GridId grid) {
        CRecResult variants;
        variants.emplace_back(grid, 54);
        return DetectCjkRotation(variants, CRecognizerImage(image), store,
                                 *CRecognizerStores::ForTextType({}).omnifont);
    };
    EXPECT_EQ(answerFor(ToGrid(u'国')), CharacterOrientation::Upright);
    EXPECT_EQ(answerFor(ToGrid(u'R')), CharacterOrientation::Undecided);
}

TEST(CjkCell, TwoCharactersAsOneAreNoSureAnswer)
{
    const CTypeface face("wqy-microhei.ttc");
    for (const char32_t* text : { U"我们", U"学习", U"あの" }) {
        const CRecResult result = Read(RenderCell(face, text), GetCollection());
        // No reading at all is as good as a weak one here, so an empty list counts as quality 0.
        EXPECT_LT(result.empty() ? 0 : result.front().quality, 48);
    }
}

TEST(CjkCell, ACellTooSmallForAnIdeographIsComparedWithNone)
{
    CCjkCollectionPatterns collection = GetCollection();
    CGeometryPatterns geometry("");
    // Heights below the scaled 85 fall outside the pattern, while UINT8_MAX leaves its upper end
    // open.
    const auto least = static_cast<uint8_t>(ConvertToGeometryScale(85, GeometryFeature::Height));
    geometry.SetGroupPattern(GeometryGroup::Hieroglyph, { { GeometryFeature::Height, 1, least, UINT8_MAX } });
    collection.SetGeometry(geometry);

    CMetricImage cell = Print(u'国');
    const auto readInLine = [&](int size) {
        const CCjkSizeRange range{ size, size, size, 100 };
        cell.lineGeometry.data =
            std::make_shared<CCjkLineGeometryInfoData>(CCjkLineGeometryInfoData{ range, range, {} });
        return Read(cell, collection);
    };
    EXPECT_THAT(readInLine(IdeographSize).FindGrapheme(ToGrid(u'国')), NotNull());
    // In a line of 4 * 46 = 184 pixels the ink has about a quarter of the height, and 国 must be
    // gone from the list, not just ranked lower.
    EXPECT_THAT(readInLine(4 * IdeographSize).FindGrapheme(ToGrid(u'国')), IsNull());
}

TEST(CjkCell, TheNeighboursOfALookAlikeLeadToTheAnswer)
{
    const CRecognizerImage cell(Print(u'末'));
    // The one seed is 未 with a made-up distance of 600, so the search has to reach 末 through the
    // neighbours.
    CCandidateList seeds(1, 1000);
    seeds.Offer({ 600, CPatId(ToGrid(u'未')) });
    CGeneralSearch search(cell, GetCollection().Cjk(), 10);
    CCjkNeighboursCharRecognizer(seeds, GetCollection().Neighbours(), search).Run(200);
    EXPECT_EQ(search.Universal().List().Best().pattern.grid, ToGrid(u'末'));

    // Nothing here is good enough to end the search, and the rings stop growing long before this margin.
    const CRecognizerImage stranger(Print(u'鬱'));
    CGeneralSearch hopeless(stranger, GetCollection().Font(), 10);
    EXPECT_FALSE(CCjkFontNeighboursRecognizer(seeds, GetCollection().Neighbours(), hopeless, 2000).Run(MaxDistance));
}

TEST(CjkCell, PairRulesFindTheRootAtTheLeft)
{
    const auto score = [](char16_t root, char16_t shown) {
        const CRecognizerImage cell(Print(shown));
        // The window starts at the left edge and is 96 wide but 256 high, to suit a root at the
        // left. Lower scores mean a better match.
        const CDFeature feature{ .window = { 0, 0, 96, 256 },
                                 .kind = DFeatureKind::CjkRoot,
                                 .parameter = static_cast<uint32_t>(ToGrid(root)),
                                 .defaultValue = 99 };
        return CalculateComparisonDFeature({ cell, CjkImageInspector(), GetCollection().GetPartPatterns() }, feature,
                                           100);
    };
    EXPECT_LT(score(u'氵', u'湖'), 10);
    EXPECT_GT(score(u'氵', u'抬'), 15);
    EXPECT_LT(score(u'扌', u'抬'), 10);
    // 龍 gets exactly the feature's defaultValue in place of a measured score.
    EXPECT_EQ(score(u'龍', u'抬'), 99);
}

TEST(CjkCell, ARuleForTwoRootsDecidesByTheRootAlone)
{
    const CPatIdPair pair{ CPatId(ToGrid(u'住')), CPatId(ToGrid(u'往')) };
    const CCommonDifPattern* const rule = GetCollection().SecondLevel().Data().pairPatterns.Find(pair);
    // Stops the test when there is no rule, because compare dereferences the pointer.
    ASSERT_NE(rule, nullptr);
    const auto compare = [&](char16_t shown) {
        const CRecognizerImage cell(Print(shown));
        // The variants are given a grapheme and no quality, so the sign has to come from the cell:
        // above zero speaks for 住, the first of the pair, below zero for 往.
        return rule->Compare(CRecVariant(pair.first.grid), CRecVariant(pair.second.grid),
                             { cell, CjkImageInspector(), GetCollection().GetPartPatterns() });
    };
    EXPECT_GT(compare(u'住'), 100);
    EXPECT_LT(compare(u'往'), -100);
}

TEST(CjkCell, TheRasterTemplatesSpareMostIdeographsTheScan)
{
    // The scan compares some hundred graphemes at a time.
    constexpr int FewComparisons = 60;
    int spared = 0;
    for (const char16_t character : std::u16string_view(u"我们在这里学习汉语")) {
        const CRecognizerImage cell(Print(character));
        CRecResult result;
        CCjkCollectionCharRecognizer recognizer(cell, GetCollection(), result);
        recognizer.Recognize();
        // Adds 1 or 0. A count under 60 is too low for even one round of the scan, so the
        // templates have settled the character.
        spared += recognizer.HighQualityStage().CjkSearch().Universal().GetComparedCount() < FewComparisons;
    }
    EXPECT_GE(spared, 5);
}

TEST(CjkStores, WriteBackWhatTheyRead)
{
    const CCjkCollectionPatterns& korean = GetCollection("Korean");
    const std::pair<const CPatterns*, const char*> stores[] = { { &korean, "Korean.ccjk" },
                                                                { &korean.Cjk(), "Korean.cjk" },
                                                                { &korean.SecondLevel(), "Korean.slp" } };
    for (const auto& [store, fileName] : stores) {
        Vsk::CArchive saved;
        store->Save(saved);
        // Comparing byte by byte also catches a changed order or padding that a second load might
        // accept.
        EXPECT_TRUE(std::ranges::equal(saved.Bytes(), Open(fileName).Bytes())) << fileName;
    }
}

TEST(CjkStores, ASubsetAnswersOnlyWithItsGraphemes)
{
    const CPatList filter(CGridSet{ ToGrid(u'未'), ToGrid(u'木'), ToGrid(u'ホ') });
    const std::unique_ptr<CPatterns> subset = GetCollection().CreateSubset(&filter);
    const auto& collection = dynamic_cast<const CCjkCollectionPatterns&>(*subset);
    EXPECT_EQ(collection.GetGraphemes(), filter.GetGraphemes(true));
    EXPECT_EQ(collection.FindGrapheme(ToGrid(u'ホ')), CCjkCollectionPatterns::SimpleGroup);
    // 末 is not in the filter, so the answer is its look-alike 未.
    EXPECT_EQ(Read(Print(u'末'), collection).front().grid, ToGrid(u'未'));
}

TEST(CjkStores, RefuseUnknownLayoutsAndShortFiles)
{
    const Vsk::CMappedFile file = Open("Korean.fcjk");
    CCjkFontPatterns store("Korean");
    // Loads the first size bytes into the same store, with the first byte of one word set to 11;
    // word 3, for example, begins at byte 12. A word beyond the cut is left alone, so passing the
    // full size as changedWord changes nothing.
    const auto load = [&](size_t size, size_t changedWord) {
        std::vector<uint8_t> bytes(file.Bytes().begin(), file.Bytes().begin() + size);
        if (changedWord * sizeof(int32_t) < size)
            bytes[changedWord * sizeof(int32_t)] = 11;
        Vsk::CArchive archive(bytes, "file");
        store.Load(archive, nullptr);
    };
    const size_t size = file.Bytes().size();
    for (size_t word = 1; word < 7; ++word)
        EXPECT_THAT([&] { load(size, word); }, FailsWith(Vsk::ERR_BAD_ARCHIVE_VERSION)) << word;
    for (size_t part = 0; part < 10; ++part)
        EXPECT_THAT([&] { load(size * part / 10, size); }, FailsWith(Vsk::ERR_BAD_ARCHIVE)) << part;
    // Has to stand before the next load, which succeeds and fills the store.
    EXPECT_TRUE(store.GetGraphemes().IsEmpty()) << "a failed load changes nothing";
    EXPECT_NO_THROW(load(size, 0)) << "the version of the whole says nothing about the store in it";
}

TEST(CjkStores, TheFirstTwoLevelsOfACollectionShareNoGrapheme)
{
    // The folder holds links, and renaming moves a link rather than its target, so the real
    // pattern files stay as they are while Korean gets the simple characters of Normal.
    const CTemporaryFolder folder;
    for (const auto& file :
         std::filesystem::directory_iterator(Vsk::GetSharedFilesFolder("StandardPatterns", "patterns")))
        std::filesystem::create_symlink(file.path(), folder / file.path().filename().string());
    // The Korean syllables come with punctuation, and so does this store.
    std::filesystem::rename(folder / "Normal.ssc", folder / "Korean.ssc");
    CRecognizerPatternsManager manager(folder.Path());
    EXPECT_THAT([&] { manager.Share<CCjkCollectionPatterns>("Korean"); }, FailsWith(Vsk::ERR_BAD_ARCHIVE));
}

TEST(CjkStores, RotatedNeighboursSurviveTheirFile)
{
    std::array bases{ CPatternsNeighbours(""), CPatternsNeighbours(""), CPatternsNeighbours("") };
    // 甲 upside down looks like 由. This is the one entry made; the other two rotations stay empty.
    const CNeighbour turned(ToGrid(u'由'), 90);
    bases[CRotatedNeighbours::Upsidedown].AddEntry(CPatId(ToGrid(u'甲')), { &turned, 1 });
    CRotatedNeighbours made("Cjk");
    made.Set(bases, { ToGrid(u'甲') });
    Vsk::CArchive saved;
    made.Save(saved);

    Vsk::CArchive archive(saved.Bytes(), "file");
    CRotatedNeighbours loaded("Cjk");
    loaded.Load(archive, nullptr);
    // Looks up with an explicit 0 what was added without one, so both forms must name the same
    // pattern.
    EXPECT_THAT(loaded[CRotatedNeighbours::Upsidedown].FindEntry(CPatId(ToGrid(u'甲'), 0)), ElementsAre(turned));
    EXPECT_EQ(loaded.Graphemes(), made.Graphemes());
}

} // namespace
} // namespace Kestrel

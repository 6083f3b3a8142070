/*
 * Teaches small drawn letters to a pattern cache and reads them back, looking at the labels and
 * qualities that come out. Reading with learning switched on can add a pattern without a label, a
 * confirmation then labels it, and teaching stores a pattern with a user's label straight away. On
 * top of this the tests cover trimming, undoing, the validity of kept matches and the file of user
 * patterns. Whole caches are compared through the bytes that they save.
 */
#include "Patterns/Cache/Cache.h"
#include "Graphemes/Languages/ActiveParams.h"
#include "Patterns/Cache/CacheCompareCode.h"
#include "Platform/Vsk/Files.h"
#include "Support/Failures.h"
#include "Support/Images/Picture.h"
#include "Support/TemporaryFolder.h"

#include <gmock/gmock.h>

namespace Kestrel {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;
using testing::SizeIs;

// The two measures passed along with the picture grow with the scale as well, so the letter keeps
// its proportions to them.
CMetricImage Letter(const std::vector<CRect>& strokes, int scale = 1)
{
    return CreateMetricImageAtOrigin(PictureOfRects(16, 24, strokes).Scale(16 * scale, 24 * scale), 24 * scale,
                                     16 * scale);
}

CMetricImage LetterL(int scale = 1)
{
    return Letter({ { 0, 0, 4, 24 }, { 0, 20, 16, 24 } }, scale);
}

CMetricImage LetterT()
{
    return Letter({ { 6, 0, 10, 24 }, { 0, 0, 16, 4 } });
}

CCachePatternLabel UserLabel(GridId grid, std::u16string text = {})
{
    return { .grid = grid, .text = std::move(text), .isUser = true, .reliability = LabelReliability::Full };
}

CRecResult Read(CCache& cache, const CMetricImage& cell, CacheLearning learning = CacheLearning::Off,
                bool isItalic = false)
{
    CRecResult result;
    cache.CollectMatches(cell, CGridSet::AllValid(), isItalic, learning, result);
    return result;
}

// The reading comes first because it creates the pattern when none fits; the confirmations then
// have something to label. However many there are, the cell is read only once.
void Learn(CCache& cache, const CMetricImage& cell, GridId grid, int times = 1)
{
    Read(cache, cell, CacheLearning::On);
    while (times-- > 0)
        cache.Confirm(cell, nullptr, nullptr, { .grid = grid });
}

auto ReadsAs(GridId grid, int quality)
{
    return testing::AllOf(testing::Field(&CRecVariant::grid, grid), testing::Field(&CRecVariant::quality, quality));
}

std::vector<uint8_t> Saved(const CCache& cache, LabelOrigins origins = AllLabelOrigins)
{
    Vsk::CArchive archive;
    cache.Save(archive, origins);
    return { archive.Bytes().begin(), archive.Bytes().end() };
}

CacheLoadFlags Load(CCache& cache, std::span<const uint8_t> bytes, DamagedFile onDamage = DamagedFile::Refuse)
{
    Vsk::CArchive archive(bytes, "user.ptn");
    return cache.Load(archive, AllLabelOrigins, onDamage);
}

TEST(CachePattern, ScoresACellAsItsWeightsSayPixelByPixel)
{
    for (unsigned seed = 1; seed <= 20; ++seed) {
        const CCachePattern pattern(CreateMetricImageAtOrigin(RandomPicture(4 * seed, 2 * seed + 20, seed), 20, 20));
        const CMetricImage cell = CreateMetricImageAtOrigin(RandomPicture(4 * seed, 2 * seed + 20, seed + 50), 20, 20);
        const CRLEImage scaled = ScaleToCacheRaster(cell);
        // The cell is laid two columns to the right and one row down. Where it would stick out of
        // the pattern the case is skipped, since the index into the weights below would leave its
        // row or the raster.
        if (scaled.Width() + 2 > pattern.GetLayout().GetWidth()
            || scaled.Height() + 1 > pattern.GetLayout().GetHeight())
            continue;
        const std::span<const int8_t> weights = pattern.GetWeights();
        int expected = 0;
        for (const CRLERow& row : scaled.Rows()) {
            for (const CRLERun run : row) {
                for (int x = run.start; x < run.end; ++x)
                    expected += weights[(row.y + 1) * pattern.GetLayout().GetWidth() + x + 2];
            }
        }
        EXPECT_EQ(CCacheCompareCode(cell).Evaluate(pattern, { 2, 1 }), expected) << seed;
    }
}

TEST(CachePattern, MatchesItsOwnCellPerfectlyAndFindsAShiftedOne)
{
    for (const int scale : { 1, 7 })
        EXPECT_EQ(CCacheCompareCode(LetterL(scale)).Match(CCachePattern(LetterL(scale))).distance, 0);

    const CCacheMatch shortFoot =
        CCacheCompareCode(Letter({ { 0, 0, 4, 24 }, { 0, 20, 14, 24 } })).Match(CCachePattern(LetterL()));
    EXPECT_EQ(shortFoot.offset, (CPoint{ 4, 0 })) << "stem on stem, not middle on middle";
    EXPECT_LT(shortFoot.distance, 35);
    EXPECT_FALSE(CCacheCompareCode(LetterL(2)).GetSizePenalty(CCachePattern(LetterL())));
}

TEST(CachePattern, IsDrawnInTheProportionsOfItsCell)
{
    const CGrayImage picture = CCachePattern(LetterL()).Draw(64, 32);
    // A letter stretched over the whole width of 64 would have its stem in columns 0 to 16 and be
    // black here. In its true proportions of 16 to 24 it is at most about 21 columns wide.
    EXPECT_EQ(picture.At(10, 16), 0);
    EXPECT_EQ(picture.At(25, 16), 255) << "the stem";
    EXPECT_EQ(picture.At(35, 10), 0);
}

TEST(Cache, LearnsALetterAndTrustsItMoreWithEachConfirmation)
{
    CCache cache;
    EXPECT_THAT(Read(cache, LetterL(), CacheLearning::On), IsEmpty());
    Learn(cache, LetterL(), "L"_grid);
    EXPECT_THAT(cache.GetPatternIds(false), SizeIs(1));
    EXPECT_THAT(Read(cache, LetterL()), ElementsAre(ReadsAs("L"_grid, 43)));

    Learn(cache, LetterL(), "L"_grid, 3);
    Learn(cache, LetterL(), "l"_grid);
    // "L" has now been confirmed four times and rises from 43 to 55. "l" has been confirmed once,
    // which alone would give 43, and is rated 4 lower beside the stronger label.
    EXPECT_THAT(Read(cache, LetterL()), ElementsAre(ReadsAs("L"_grid, 55), ReadsAs("l"_grid, 43 - 4)));
    EXPECT_THAT(Read(cache, LetterT()), IsEmpty());
    EXPECT_THAT(Read(cache, LetterL(), CacheLearning::Off, true), IsEmpty())
        << "italic letters have a list of their own";

    cache.TrimReliability();
    EXPECT_THAT(Read(cache, LetterL()), ElementsAre(ReadsAs("L"_grid, 43)));
}

TEST(Cache, WhatAUserTaughtIsNeverRelabelledOrMixed)
{
    CCache cache;
    cache.Teach(LetterL(), UserLabel("L"_grid));
    Learn(cache, LetterL(), "t"_grid);
    EXPECT_THAT(Read(cache, LetterL()), ElementsAre(ReadsAs("L"_grid, 55)));

    cache.Teach(LetterL(), UserLabel("1"_grid));
    Learn(cache, LetterT(), "T"_grid);
    cache.Purge(LabelOrigin::Automatic);
    // The same letter was taught as "L" and as "1", and the two are kept as separate patterns. The
    // learned "T" went with the automatic labels.
    EXPECT_THAT(cache.GetPatternIds(false), SizeIs(2));
    EXPECT_FALSE(cache.HasLabelFor("T"_grid, false));
}

TEST(Cache, TrimDropsUnlabelledStaleAndSurplusPatterns)
{
    CCache cache;
    Read(cache, LetterL(2), CacheLearning::On);
    // The shape of a T is labelled "L" here, so two patterns carry the same label. The weaker one
    // survives the first trim, after 25 confirmations of the other, and falls after the 26th. The
    // first trim removes only the large L, which was read but never confirmed.
    Learn(cache, LetterT(), "L"_grid);
    Learn(cache, LetterL(), "L"_grid, 25);
    cache.Trim();
    EXPECT_THAT(cache.GetPatternIds(false), SizeIs(2));
    Learn(cache, LetterL(), "L"_grid);
    cache.Trim();
    EXPECT_THAT(Read(cache, LetterT()), IsEmpty());

    // Each cell stands at another height, so each makes a pattern.
    const auto cellNumber = [](int number) {
        return CreateMetricImageAtOrigin(LetterL().image, 100 + 10 * number, 16);
    };
    for (int number = 0; number < 300; ++number) {
        Learn(cache, cellNumber(number), FirstCharacterGrid + 0x4E00 + number);
        cache.Trim();
    }
    // The limit holds for the whole list of upright patterns: the often confirmed L and 255 of the
    // 300 cells remain.
    EXPECT_THAT(cache.GetPatternIds(false), SizeIs(256));
    EXPECT_THAT(Read(cache, cellNumber(0)), IsEmpty());
    EXPECT_THAT(Read(cache, cellNumber(299)), SizeIs(1));
    EXPECT_THAT(Read(cache, LetterL()), SizeIs(1)) << "a reliable pattern outlasts newer ones";
}

TEST(Cache, RollsBackEveryKindOfChange)
{
    CCache cache;
    Learn(cache, LetterL(), "L"_grid);
    Learn(cache, LetterT(), "T"_grid);
    const std::vector<uint8_t> before = Saved(cache);
    // Recording has to be on before the step is taken, as the changes below can be undone only
    // from there.
    cache.SetUndoRecording(true);
    const int step = cache.GetStep();

    Learn(cache, LetterL(), "L"_grid);
    cache.Teach(LetterL(2), UserLabel("L"_grid));
    cache.AddUserLabel(cache.GetPatternIds(false)[1],
                       { .grid = "T"_grid, .style = LabelStyle::Italic, .isUser = true });
    cache.AddResolution(300);
    // Both values are 15 away from 300, but only the higher one is accepted.
    EXPECT_TRUE(cache.IsResolutionCompatible(315) && !cache.IsResolutionCompatible(285));
    EXPECT_THAT(cache.GetPatternIds(true), SizeIs(1));
    cache.Purge(AllLabelOrigins);
    EXPECT_THAT(Read(cache, LetterL()), IsEmpty());

    cache.RollBack(step);
    EXPECT_EQ(Saved(cache), before);
    // This step lies before the recording began, so there is nothing to return to.
    EXPECT_THROW(cache.RollBack(step - 1), Vsk::CInternalError);
}

TEST(Cache, MatchesMayBeKeptUntilTheyWouldBeOthers)
{
    CCache cache;
    CActiveParams params;
    params.isTraining = true;
    const Vsk::CScopedCurrent<CActiveParams> currentParams(params);
    const auto match = [&] { return cache.FindMatches(LetterL(), false, CacheLearning::Off); };

    CCacheMatches matches = match();
    Read(cache, LetterL(), CacheLearning::On);
    // The added pattern cannot change what a reading returns until it is labelled, so the matches
    // stay valid for one value of the flag; the other counts the bare pattern too.
    EXPECT_TRUE(cache.IsCurrent(matches, false)) << "a new pattern has no labels yet";
    EXPECT_FALSE(cache.IsCurrent(matches, true));
    Learn(cache, LetterL(), "L"_grid);
    EXPECT_FALSE(cache.IsCurrent(matches, false));

    matches = match();
    // Changing the object is enough, because the scope above refers to it and does not hold a
    // copy.
    params.isTraining = false;
    EXPECT_FALSE(cache.IsCurrent(matches, false)) << "only training looks among the italic letters too";
}

TEST(UserPatternsFile, BringsBackPatternsLabelsAndUserGraphemes)
{
    const CTemporaryFolder folder;
    std::vector<uint8_t> taught;
    {
        CCache cache;
        cache.Teach(LetterL(3), UserLabel("L"_grid, u"L"));
        cache.Teach(LetterT(), UserLabel(AddUserGrapheme(u"Tau")));
        Learn(cache, LetterL(), "L"_grid);
        cache.AddResolution(300);
        // The learned small L has an automatic label and is left out of the file, which is why
        // reading it after the load finds nothing. The taught L is three times as large and
        // therefore a pattern of its own.
        cache.Save(folder / "user.ptn", LabelOrigin::User);
        taught = Saved(cache, LabelOrigin::User);
    }
    CCache cache;
    EXPECT_TRUE(cache.Load(folder / "user.ptn", AllLabelOrigins).IsEmpty());
    EXPECT_EQ(Saved(cache), taught);
    EXPECT_THAT(Read(cache, LetterL(3)), ElementsAre(ReadsAs("L"_grid, 55)));
    EXPECT_THAT(Read(cache, LetterL()), IsEmpty());
    // The id is taken from the match and checked by its text, without relying on the id that the
    // grapheme had when it was taught.
    const GridId tau = Read(cache, LetterT()).front().grid;
    EXPECT_EQ(GetGlobalTranslationTable().GetTranslations(tau)[0].text, u"Tau");
}

TEST(UserPatternsFile, KeepsTheGraphemeOfACharacterThatNoLanguageHasAskedFor)
{
    constexpr GridId Syllable = FirstCharacterGrid + u'힣';
    CCache source;
    source.Teach(LetterT(), UserLabel(Syllable, u"힣"));
    CCache cache;
    Load(cache, Saved(source));
    EXPECT_THAT(Read(cache, LetterT()), ElementsAre(ReadsAs(Syllable, 55)));
}

TEST(UserPatternsFile, DamageLeavesTheCacheAsItWasUnlessTheCallerTakesWhatIsReadable)
{
    CCache source;
    source.Teach(LetterL(), UserLabel("L"_grid));
    source.Teach(LetterT(), UserLabel("T"_grid));
    const std::vector<uint8_t> file = Saved(source);

    CCache cache;
    // Cuts the file off at every seventh byte, beginning with an empty one.
    for (size_t size = 0; size < file.size(); size += 7)
        EXPECT_THAT([&] { Load(cache, std::span(file).first(size)); }, FailsWith(Vsk::ERR_BAD_ARCHIVE)) << size;
    std::vector<uint8_t> newer = file;
    // Byte 16 begins the fifth 32-bit number of the file, the place where the test below writes
    // minor version 3.
    newer[16] = 11;
    EXPECT_THAT([&] { Load(cache, newer); }, FailsWith(Vsk::ERR_BAD_ARCHIVE_VERSION));
    EXPECT_EQ(cache.GetStep(), CCache().GetStep());

    // The cut goes through the second pattern, so one of the two remains.
    EXPECT_EQ(Load(cache, std::span(file).first(file.size() - 50), DamagedFile::KeepReadablePatterns),
              CacheLoadFlag::PartlyRead);
    EXPECT_THAT(cache.GetPatternIds(false), SizeIs(1));
    EXPECT_TRUE(cache.IsResolutionCompatible(72));
}

TEST(UserPatternsFile, AnOldOneIsBroughtToTheCurrentWeightsAndSize)
{
    // Minor version 3, with one italic pattern that was kept at its full 48 by 72 pixels and has weights of ±500.
    const CRLEImage bordered = LetterL(3).image.Pad(12, 9, 12, 9);
    Vsk::CArchive old;
    old.WriteArray<int32_t>(std::vector{ 0x43414348, 7, 0, 1, 3, 0, 0, 0 });
    old.Write<int16_t>(static_cast<int16_t>("L"_grid));
    old.WriteUnicodeString(u"L ");
    old.WriteArray<int32_t>(std::vector{ 0x1002, 48, 72, 72, 48, 72, 72, 12, 9, 500, 95 });
    // Each row is stored as running sums with a leading 0, and a weight is the difference of two
    // neighbours: "##." gives 0, 500, 1000, 600. The sum starts anew in each row and stays within
    // 16 bits: a blank row of 72 pixels ends at -28800, and the foot of the L reaches 12 * -400 +
    // 48 * 500 = 19200.
    for (const std::string& row : RowsOf(bordered)) {
        int sum = 0;
        old.Write<int16_t>(0);
        for (const char pixel : row)
            old.Write<int16_t>(static_cast<int16_t>(sum += pixel == '#' ? 500 : -400));
    }

    CCache cache;
    EXPECT_EQ(Load(cache, old.Bytes()), CacheLoadFlag::InvalidCharacters) << "the blank in the text";
    EXPECT_THAT(Read(cache, LetterL(3), CacheLearning::Off, true), ElementsAre(ReadsAs("L"_grid, 52)));
    // The stored letter was 72 pixels high; loading has brought its raster down to 40.
    EXPECT_EQ(cache.FindPattern(cache.GetPatternIds(true)[0])->GetLayout().raster.height, 40);
}

} // namespace
} // namespace Kestrel

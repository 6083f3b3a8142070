// Sets of taught letters, as a host makes and edits them outside recognition.

#include "Patterns/Cache/Cache.h"
#include "Support/Failures.h"
#include "Support/Session/TrainingSamples.h"
#include "Support/TemporaryFolder.h"
#include "Training/TrainingImage.h"
#include "Training/TrainingTools.h"

#include <filesystem>
#include <fstream>

namespace Kestrel {
namespace {

using enum PatternStyle;
using testing::ElementsAre;

// Rows are written as pairs, the start and end columns of black runs; End with -1 closes a row.
constexpr int16_t End = 0x7FFF;

struct CMockMessages : ITrainingMessages {
    virtual ~CMockMessages() = default;
    MOCK_METHOD(void, Tell, (TrainingMessage), (override));
    MOCK_METHOD(bool, Ask, (TrainingQuestion, const std::string&), (override));
};

// A file of a letter that was learned while reading, and not taught.
void SaveLearned(const ITrainingImage& image, GridId grapheme, const std::string& path)
{
    const CMetricImage cell = CTrainingImage::From(image).MakeMetricImage({});
    CCache cache;
    CRecResult noMatches;
    cache.CollectMatches(cell, {}, false, CacheLearning::On, noMatches);
    cache.Confirm(cell, nullptr, nullptr, { .grid = grapheme });
    cache.Save(path, AllLabelOrigins);
}

TEST(TrainingImage, TakesItsColumnsOfSoundRowsOnly)
{
    CTrainingImage image;
    image.SetWidth(3);
    image.SetHeight(2);
    // For two rows of three columns: one row is missing, then the same with an odd number left
    // over, a run that ends before it starts, and two runs out of order.
    const std::vector<int16_t> unsound[] = {
        { 0, 2, End, -1 }, { 0, 2, End, -1, 3 }, { 4, 2, End, -1, End, -1 }, { 3, 5, 1, 2, End, -1, End, -1 }
    };
    for (const std::vector<int16_t>& rows : unsound)
        EXPECT_THAT([&] { image.SetRows(rows, 0); }, FailsWith(ERR_KS_BAD_TRAINING_IMAGE));

    const std::vector<int16_t> rows = { 0, 11, 12, 40, End, -1, End, -1 };
    EXPECT_THAT([&] { CTrainingImage().SetRows(rows, 0); }, FailsWith(ERR_KS_BAD_TRAINING_IMAGE));
    // The offset 10 is taken from the columns: the run 0 to 11 leaves column 0 black, the run 12
    // to 40 starts at column 2, and the second row is empty. Width 3 cuts off the rest.
    image.SetRows(rows, 10);
    constexpr uint32_t White = 0xFFFFFF;
    EXPECT_THAT(image.CreateBitmap().pixels, ElementsAre(0, White, 0, White, White, White));
    // The last run ends at 40, so from column 50 on there is no ink. The rows are taken, but no
    // metric image can be made of them.
    image.SetRows(rows, 50);
    EXPECT_THAT([&] { image.MakeMetricImage({}); }, FailsWith(ERR_KS_BAD_TRAINING_IMAGE));
    // The rows were taken for width 3 and no longer fit.
    image.SetWidth(4);
    EXPECT_THROW(image.CreateBitmap(), Vsk::CInternalError);
}

TEST(TrainingImage, IsScaledByItsLetterHeightAndMadeSolidOnRequest)
{
    const auto letter = ScanLetters(U"H", 24).front();
    // Sets the height on the one shared letter, so each call overrides the one before.
    const auto metric = [&](int characterHeight, TrainingImageMode mode = {}) {
        letter->SetCharacterHeight(characterHeight);
        return CTrainingImage::From(*letter).MakeMetricImage(mode);
    };
    const int height = letter->GetHeight();
    // The size is doubled at 14, kept at 15 and 59, halved at 60 and quartered at 120. H stands on
    // the base line, so its offset is near its height.
    for (const auto& [characterHeight, expected] :
         { std::pair(14, 2 * height), { 15, height }, { 59, height }, { 60, height / 2 }, { 120, height / 4 } }) {
        EXPECT_NEAR(metric(characterHeight).Height(), expected, 1) << characterHeight;
        EXPECT_NEAR(metric(characterHeight).baseLineOffset, expected, 2) << characterHeight;
    }
    EXPECT_GT(metric(40, TrainingImageMode::DotMatrix).image.GetTotalBlackPixelCount(),
              metric(40).image.GetTotalBlackPixelCount());
    EXPECT_THAT([&] { metric(INT_MAX); }, FailsWith(ERR_KS_BAD_TRAINING_IMAGE));
}

TEST(UserPattern, AsksBeforeANewLigatureAndSaysWhyANameIsRefused)
{
    const auto patterns = OpenUserPatterns();
    const auto images = ScanLetters(U"ж");
    testing::StrictMock<CMockMessages> messages;
    const auto add = [&](std::u16string_view name) { return patterns->AddPatterns(images, name, {}, {}, &messages); };

    EXPECT_CALL(messages, Tell(TrainingMessage::CharacterIsNotAllowed));
    EXPECT_FALSE(add(u"a b"));
    EXPECT_CALL(messages, Tell(TrainingMessage::LigatureIsTooLong));
    EXPECT_FALSE(add(u"abcdefghijklmnopq"));
    // Two answers for three tries with que: the first is refused, the second is agreed to, and the
    // third must not ask, since the ligature is known by then.
    EXPECT_CALL(messages, Ask(TrainingQuestion::CreateNewLigature, "que"))
        .WillOnce(testing::Return(false))
        .WillOnce(testing::Return(true));
    EXPECT_FALSE(add(u"que"));
    EXPECT_EQ(patterns->GetAttributes(), 0u);

    EXPECT_TRUE(add(u"que") && add(u"que") && add(u"e"));
    EXPECT_THAT(NamesIn(*patterns), ElementsAre("e", "que"));
    EXPECT_EQ(patterns->GetItems(), patterns->GetItems());
}

TEST(UserPattern, TakesAllOfTheImagesOrNone)
{
    const auto patterns = OpenUserPatterns();
    auto images = ScanLetters(U"ж");
    // Has neither size nor rows. It stands second, so the sound image before it must not be kept
    // either.
    images.push_back(Vsk::CreateObject<ITrainingImage>(ITrainingImage::ClassName));
    EXPECT_THAT([&] { patterns->AddPatterns(images, u"e"); }, FailsWith(ERR_KS_BAD_TRAINING_IMAGE));
    EXPECT_THAT(NamesIn(*patterns), ElementsAre());
}

TEST(UserPattern, GoesByTheNameThatAPersonGaveRatherThanTheOneThatWasLearned)
{
    const auto images = ScanLetters(U"ж");
    const CTemporaryFolder folder;
    SaveLearned(*images.front(), "x"_grid, folder / "x.ptn");

    const auto patterns = OpenUserPatterns();
    patterns->Load(folder / "x.ptn", PatternFileFlag::WithLearned);
    EXPECT_THAT(NamesIn(*patterns), ElementsAre("x"));
    // The same image now has a taught name, and the learned x must give way instead of standing
    // beside it.
    patterns->AddPatterns(images, u"e");
    EXPECT_THAT(NamesIn(*patterns), ElementsAre("e"));
}

TEST(UserPattern, SaysNothingOfBoldUnlessThePersonDoes)
{
    const CTemporaryFolder folder;
    SaveLearned(*ScanLetters(U"x").front(), "x"_grid, folder / "x.ptn");
    const auto patterns = OpenUserPatterns();
    patterns->Load(folder / "x.ptn", PatternFileFlag::WithLearned);
    // The second argument says which flags are touched, so Bold is left unsaid. Reading the file
    // through a cache then shows the label as it was stored.
    patterns->GetItems().at(0)->SetStyleFlags(Italic, Italic);
    patterns->Save(folder / "x.ptn");

    CCache cache;
    cache.Load(folder / "x.ptn", AllLabelOrigins);
    EXPECT_EQ(cache.GetLabels(cache.GetPatternIds(true).at(0)).front().style, LabelStyle::Italic);
}

TEST(UserPattern, KnowsTheGraphemesOfLanguagesThatNothingWasReadInYet)
{
    EXPECT_EQ(GraphemesForText(u"힢", false), CGridSet{ FirstCharacterGrid + u'힢' });
}

TEST(UserPattern, AnEditThatIsNotAcceptedLeavesNoTrace)
{
    const auto patterns = OpenUserPatterns();
    patterns->AddPatterns(ScanLetters(U"жф"), u"e", Subscript);
    // Clears the mark left by adding, so that one found at the end would come from the edit.
    patterns->SetAttributes(IUserPattern::Modified, 0);
    const auto items = patterns->GetItems();
    ASSERT_EQ(items.size(), 2u);

    EXPECT_FALSE(patterns->Edit([&] {
        // Starts from Subscript: two flags are set, then the mask alone clears Subscript, which
        // leaves Italic and Superscript.
        items[0]->SetStyleFlags({ Italic, Superscript }, { Italic, Superscript });
        items[0]->SetStyleFlags({}, Subscript);
        EXPECT_EQ(items[0]->GetStyleFlags(), CPatternStyles({ Italic, Superscript }));
        items[0]->SetName(u"x");
        patterns->RemoveItem(*items[1]);
        EXPECT_THAT(NamesIn(*patterns), ElementsAre("x"));
        // False turns the edit down: names, flags, the removed item and the modified mark go back,
        // and the same item objects stay in use.
        return false;
    }));
    EXPECT_EQ(patterns->GetItems(), items);
    EXPECT_EQ(items[0]->GetName(), u"e");
    EXPECT_EQ(items[0]->GetStyleFlags(), Subscript);
    EXPECT_EQ(patterns->GetAttributes(), 0u);
}

TEST(UserPattern, IsUnmodifiedOnlyWhileItEqualsItsFileAndSurvivesABadOne)
{
    const CTemporaryFolder folder;
    const auto patterns = OpenUserPatterns();
    patterns->AddPatterns(ScanLetters(U"жф"), u"e");
    patterns->Save(folder / "e.ptn");
    EXPECT_EQ(patterns->GetAttributes(), 0u);

    std::ofstream(folder / "bad.ptn") << "not patterns";
    EXPECT_THAT([&] { patterns->Load(folder / "bad.ptn"); }, FailsWith(Vsk::ERR_BAD_ARCHIVE));
    EXPECT_THAT(NamesIn(*patterns), ElementsAre("e"));
    EXPECT_EQ(patterns->GetAttributes(), 0u);

    const auto merged = OpenUserPatterns();
    merged->AddPatterns(ScanLetters(U"я"), u"a");
    // Merging gives a and e, which is more than the file holds, hence Modified; the plain load
    // below replaces both with the file's own.
    merged->Load(folder / "e.ptn", PatternFileFlag::KeepTaught);
    EXPECT_THAT(NamesIn(*merged), ElementsAre("a", "e"));
    EXPECT_EQ(merged->GetAttributes(), IUserPattern::Modified);
    merged->Load(folder / "e.ptn");
    EXPECT_THAT(NamesIn(*merged), ElementsAre("e"));
    EXPECT_EQ(merged->GetAttributes(), 0u);

    // Half of the second pattern is cut off.
    std::filesystem::resize_file(folder / "e.ptn", std::filesystem::file_size(folder / "e.ptn") - 100);
    // Unlike bad.ptn this file still loads: the first pattern is kept, and the set counts as
    // Modified because it no longer equals its file.
    merged->Load(folder / "e.ptn");
    EXPECT_EQ(merged->GetItems().size(), 1u);
    EXPECT_EQ(merged->GetAttributes(), IUserPattern::Modified);
}

} // namespace
} // namespace Kestrel

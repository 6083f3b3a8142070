/*
 * Exercises the stores of structural patterns: scripts that approve or reject a single reading,
 * and difference scripts whose features are weighted into a score between two graphemes. The
 * fixture compiles a few small scripts into a code store and lays a set of weights over it; the
 * tests then load, compare, judge, sort and damage the two. A selection of weights works only with
 * the assembly it was made for. The last tests turn to the installed patterns, checking linear
 * divisions against them and running the difference procedures on random cells.
 */
#include "Images/Cell/RecognizerImage.h"
#include "Patterns/Stores/PatternsManager.h"
#include "Patterns/Structural/LinearDivisions.h"
#include "Patterns/Structural/StructPatternsSelection.h"
#include "Platform/Vsk/Archive.h"
#include "Platform/Vsk/DataFolder.h"
#include "Script/Objects/CalligraphAnalyzerContext.h"
#include "Script/Objects/DiffFeaturesVector.h"
#include "Script/Runtime/InterpreterError.h"
#include "Scripts/Compiler.h"
#include "Support/Failures.h"
#include "Support/Images/Picture.h"
#include "Support/TemporaryFolder.h"

#include <random>

namespace Kestrel {
namespace {

using testing::ElementsAre;
using testing::Pair;

// The widths named in Size steer the tests: it gives no features at 1, settles for the second
// grapheme at 2 and falls one feature short at 4. Tall divides by the width less a pixel, so a
// width of 1 divides by zero.
constexpr const char* Scripts = R"(
    module Tall;
    Verdict main(CalligraphContext cell, FirstLevelDecision decision, FirstLevelDecisionResult result) {
        if (cell.Height / (cell.Width - 1px) < 2) Reject(result);
        decision.SetProbability("s", 0.5);
        Approve(decision);
    }
    module Size;
    Verdict main(CalligraphContext cell, FeatureVector pair, ResultFeatureVector features) {
        if (cell.Width == 1px) return;
        features.Append(Round(cell.Width / 1px));
        if (cell.Width == 2px) DecideSecond(pair);
        if (cell.Width != 4px) features.Append(Round(cell.Height / 1px));
    }
    module Pieces;
    Number Gap(CalligraphContext cell, RecognizerImage whole, RecognizerImage left, RecognizerImage right) {
        return (whole.Width - left.Width - right.Width) / 1px;
    }
)";

CCompactPatIdPair MakePair(GridId first, GridId second)
{
    return { { static_cast<int16_t>(first) }, { static_cast<int16_t>(second) } };
}

CRecognizerImage Block(int width, int height)
{
    return CRecognizerImage(
        CreateMetricImageAtOrigin(PictureOfRects(width, height, { { 0, 0, width, height } }), height, 20));
}

// A first-level pattern for "5", and difference patterns for b against h, and for b against k.
class StructuralStore : public testing::Test {
protected:
    // Made anew for each test, so a test may load another file into it.
    const std::shared_ptr<CStructCode> code = MakeCode();

    static std::shared_ptr<CStructCode> MakeCode()
    {
        const Qel::CSourceFile source{ "test.script", Scripts };
        CStructCodeData data{ .assembly = Qel::CompileScripts({ &source, 1 }) };
        const Qel::CModule* const size = data.assembly->FindModule(u"Size");
        data.patterns = { { { static_cast<int16_t>("5"_grid) }, true, data.assembly->FindModule(u"Tall") } };
        data.differenceCodes = { { MakePair("b"_grid, "h"_grid), size }, { MakePair("b"_grid, "k"_grid), size } };
        return std::make_shared<CStructCode>("Normal", std::move(data));
    }

    // The score of b against h is the width and the height over the root of 2; that of b against k is its opposite.
    CStructPatternsSelection MakeStore(std::string name = "Normal") const
    {
        CStructPatternSet patterns(code);
        patterns.Add(MakePair("b"_grid, "h"_grid), { .weights = { 1, 1 }, .divisor = 1024 });
        patterns.Add(MakePair("b"_grid, "k"_grid), { .weights = { -1, -1 }, .divisor = 1024 });
        return { std::move(name), std::move(patterns) };
    }

    auto Sort(CRecResult result, const std::optional<CStructuralSortHints>& hints = {}) const
    {
        // A block of 40 by 45 scores 85 over the root of 2, about 60: b wins clearly over h and
        // loses as clearly to k.
        MakeStore().SortLeaders(result, { Block(40, 45) }, hints);
        std::vector<std::pair<std::string, int>> readings;
        for (const CRecVariant& variant : result)
            readings.emplace_back(GetGridNameUtf8(variant.grid), variant.quality);
        return readings;
    }
};

TEST_F(StructuralStore, LoadsWithTheCodeThatItSharesAndRunsIt)
{
    const CTemporaryFolder folder;
    CPatternsManager manager(folder.Path());
    manager.Save(MakeStore("Italic"));
    // The selection alone is not enough: its weights need the script store, which is saved only
    // afterwards. The failed attempt must not keep the next one from succeeding.
    EXPECT_THAT([&] { manager.Share<CStructPatternsSelection>("Italic"); }, FailsWith(Vsk::ERR_FILE));

    manager.Save(*code);
    const auto store = manager.Share<CStructPatternsSelection>("Italic");
    EXPECT_EQ(store->FindPattern("5"_grid), StructuralPatternKind::MayReject);
    EXPECT_EQ(store->FindPattern("a"_grid), StructuralPatternKind::None);
    // Width 3 and height 5 make 8, and over the root of 2 that is 5.66, rounded to 6.
    EXPECT_EQ(store->CompareGraphemes("b"_grid, "h"_grid, { Block(3, 5) }), 6);
    EXPECT_EQ(store->CallFunctionOfPieces({ u"Pieces", u"Gap" }, { Block(9, 5) }, Block(3, 5), Block(4, 5)),
              CFixedNumber(2));
    EXPECT_EQ(store->CallPredicate({ u"Pieces", u"Missing" }, { Block(9, 5) }), std::nullopt);
}

TEST_F(StructuralStore, ADifferencePatternScoresDecidesOrAbstains)
{
    const CStructPatternsSelection store = MakeStore();
    EXPECT_EQ(store.CompareGraphemes("h"_grid, "b"_grid, { Block(3, 5) }), -6);
    EXPECT_EQ(store.CompareGraphemes("b"_grid, "k"_grid, { Block(3, 5) }), -6) << "rounded away from zero";
    // At width 2 the script decides for the second grapheme, and -80 takes the place of a weighted
    // sum. No features at all, or no pattern for the pair, means no score; one feature for two
    // weights, at width 4, is an error instead.
    EXPECT_EQ(store.CompareGraphemes("b"_grid, "h"_grid, { Block(2, 5) }), -80);
    EXPECT_EQ(store.CompareGraphemes("b"_grid, "h"_grid, { Block(1, 5) }), std::nullopt);
    EXPECT_EQ(store.CompareGraphemes("h"_grid, "k"_grid, { Block(3, 5) }), std::nullopt);
    EXPECT_THROW(store.CompareGraphemes("b"_grid, "h"_grid, { Block(4, 5) }), CInterpreterError)
        << "a feature is missing";

    // An undefined feature counts by its substitute: 10 times 0.5 plus the bias of 2 makes 7.
    const CStructDiffWeights weights{ .weights = { 10 }, .substitutes = { { 0.5 } }, .bias = 2, .divisor = 1024 };
    EXPECT_EQ(weights.GetScore({ { CDiffFeaturesVector::UndefinedFeature } }), 7);
}

TEST_F(StructuralStore, AFirstLevelPatternJudgesAVariantOnce)
{
    const CStructPatternsSelection store = MakeStore();
    const auto judge = [&](int width, CRecVariant variant = CRecVariant("5"_grid)) {
        store.ApplyPattern(variant, { Block(width, 20) });
        return variant;
    };
    // A height of 20 over 14 is about 1.4, below the limit of 2, whereas a width of 5 gives 20
    // over 4, which is 5. A script that fails leaves the variant undecided and does not throw.
    EXPECT_EQ(judge(15).verdict, StructuralVerdict::Rejected);
    EXPECT_EQ(judge(1).verdict, StructuralVerdict::Undecided) << "the script divides by zero";
    // The variant comes in already approved, so a width that would otherwise reject it changes
    // nothing.
    EXPECT_EQ(judge(15, judge(5)).verdict, StructuralVerdict::Approved);
    EXPECT_EQ(judge(5).probableGroups, 1);
}

TEST_F(StructuralStore, TheSorterPutsThePreferredVariantFirstWithTheLeadersQuality)
{
    const auto b = [](int quality) { return CRecVariant("b"_grid, quality); };
    const CRecVariant h("h"_grid, 50);
    // b takes the 50 of the leader it beat. The others are spaced anew behind it: h goes to 47,
    // and 6 rises from 39 to 43 without changing its place, while G keeps 38.
    EXPECT_THAT(Sort({ h, b(40), CRecVariant("6"_grid, 39), CRecVariant("G"_grid, 38) }),
                ElementsAre(Pair("b", 50), Pair("h", 47), Pair("6", 43), Pair("G", 38)));
    // No pattern links h and k, so the order follows from b beating h and k beating b.
    EXPECT_THAT(Sort({ h, b(45), CRecVariant("k"_grid, 44) }),
                ElementsAre(Pair("k", 50), Pair("b", 47), Pair("h", 44)));
    EXPECT_THAT(Sort({ b(50), CRecVariant("h"_grid, 49) }), ElementsAre(Pair("b", 50), Pair("h", 47)));
    EXPECT_THAT(Sort({ h, b(19) }), ElementsAre(Pair("h", 50), Pair("b", 19))) << "too far behind";

    // The first pass leaves letters to the context, unless the cache disagrees with the leader.
    EXPECT_EQ(Sort({ h, b(40) }, CStructuralSortHints{}).front().first, "h");
    EXPECT_EQ(Sort({ h, b(40) }, CStructuralSortHints{ .referenceGrapheme = "b"_grid }).front().first, "b");
}

// The offset counts from the start of the file, or from its end when it is negative.
struct CDamage {
    const char* what;
    int offset;
    uint8_t value;
    Vsk::CError error = Vsk::ERR_BAD_ARCHIVE;
};

uint8_t LowByte(GridId grid)
{
    return static_cast<uint8_t>(grid);
}

// One store takes each damaged copy in turn and is saved again afterwards. Its bytes must equal
// the first save, so a Load that fails halfway may leave nothing behind.
void ExpectRefused(CPatterns& store, std::initializer_list<CDamage> damages)
{
    Vsk::CArchive file;
    store.Save(file);
    for (const CDamage& damage : damages) {
        std::vector<uint8_t> bytes(file.Bytes().begin(), file.Bytes().end());
        (damage.offset < 0 ? bytes.end() : bytes.begin())[damage.offset] = damage.value;
        Vsk::CArchive damaged(bytes, "damaged");
        EXPECT_THAT([&] { store.Load(damaged, nullptr); }, FailsWith(damage.error)) << damage.what;
        Vsk::CArchive after;
        store.Save(after);
        EXPECT_TRUE(std::ranges::equal(after.Bytes(), file.Bytes())) << damage.what;
    }
}

TEST_F(StructuralStore, ADamagedFileIsRefusedAndChangesNothing)
{
    const auto numberOf = [&](const char16_t* name) -> uint8_t {
        return code->GetAssembly().FindModule(name)->GetNumber();
    };
    // Offsets from the end depend on the records in MakeCode, so another pattern or pair there
    // shifts them. An e in place of the first pair's b puts that pair behind b against k, which
    // breaks the ascending order.
    ExpectRefused(*code, { { "version", 4, 34, Vsk::ERR_BAD_ARCHIVE_VERSION },
                           { "function set", -49, 0, Vsk::ERR_BAD_ARCHIVE_VERSION },
                           { "flag", -37, 2 },
                           { "no such module", -8, 9 },
                           { "a module of another kind", -8, numberOf(u"Tall") },
                           { "pairs out of order", -12, LowByte("e"_grid) } });
    CStructPatternsSelection store = MakeStore();
    // Inverted bits differ from the stored ones whatever the id is. The divisor 1024 is 0x0400, so
    // clearing its single non-zero byte makes it 0. The k of the second pair turns into a q, which
    // has no code, or into an h that repeats the first pair.
    ExpectRefused(store, { { "another assembly", 9, static_cast<uint8_t>(~code->GetAssembly().GetId() >> 24),
                             Vsk::ERR_BAD_ARCHIVE_VERSION },
                           { "a divisor of 0", -3, 0 },
                           { "a pair without code", -28, LowByte("q"_grid) },
                           { "a pair twice", -28, LowByte("h"_grid) } });
}

TEST_F(StructuralStore, AFileMayHoldNoRecords)
{
    // These bytes begin with the function set that the test above damages at -49. The number in
    // front of them is brought to 0 through its low byte, the first of four.
    constexpr int SizeOfRecords = 49;
    Vsk::CArchive file;
    code->Save(file);
    std::vector<uint8_t> bytes(file.Bytes().begin(), file.Bytes().end() - SizeOfRecords);
    bytes[bytes.size() - sizeof(std::uint32_t)] = 0;
    Vsk::CArchive withoutRecords(bytes, "no records");
    code->Load(withoutRecords, nullptr);
    EXPECT_NE(code->GetAssembly().FindModule(u"Size"), nullptr);
    EXPECT_TRUE(code->GetGraphemes().IsEmpty());
}

TEST(StructuralScripts, EveryLinearDivisionHasAPattern)
{
    CPatternsManager manager(Vsk::GetSharedFilesFolder("StandardPatterns", "patterns"));
    // The pointer from Share is gone after this line, so the reference depends on the manager
    // holding on to the store.
    const CStructPatternSet& patterns = manager.Share<CStructPatternsSelection>("Normal")->GetPatternSet();
    for (const CLinearDivision& division : GetLinearDivisions()) {
        const auto [first, second] = std::minmax(division.mergeOfParts, division.mergeOfWhole);
        EXPECT_NE(patterns.Find(first, second), nullptr) << GetGridNameUtf8(division.mergeOfParts);
    }
}

// A difference procedure that fails would cost the whole page.
TEST(StructuralScripts, NoDifferenceProcedureFailsOnAnyCell)
{
    CPatternsManager manager(Vsk::GetSharedFilesFolder("StandardPatterns", "patterns"));
    const Qel::CAssembly& assembly = manager.Share<CStructCode>("Normal")->GetAssembly();
    std::mt19937 random(1);
    const auto upTo = [&](int limit) { return 1 + static_cast<int>(random() % limit); };
    for (int round = 0; round < 300; ++round) {
        // Odd rounds are at most 4 wide, and every third round is at most 4 high, because a size
        // less a pixel or two can reach 0 there and upset a division.
        const int width = upTo(round % 2 ? 4 : 40);
        const int height = upTo(round % 3 ? 40 : 4);
        std::vector<CRect> strokes(upTo(12));
        for (CRect& stroke : strokes) {
            // upTo starts at 1, so left lies inside the picture and a stroke covers at least one
            // pixel, which leaves ink for TrimMargins to close in on.
            const int left = upTo(width) - 1;
            const int top = upTo(height) - 1;
            stroke = { left, top, std::min(left + upTo(12), width), std::min(top + upTo(12), height) };
        }
        CRLEImage image = PictureOfRects(width, height, strokes);
        image.TrimMargins();
        CCalligraphAnalyzerContext context(CRecognizerImage(CreateMetricImageAtOrigin(image, upTo(40), upTo(30))));
        CRecVariant first("b"_grid);
        CRecVariant second("h"_grid);
        for (const Qel::CModule& module : assembly.GetModules()) {
            CDiffFeaturesVector features(first, second, context);
            if (CStructDiffPatternCode::CanRun(module)) {
                ASSERT_NO_THROW(CStructDiffPatternCode{ .module = &module }.Run(features)) << module.GetNumber();
            }
        }
    }
}

} // namespace
} // namespace Kestrel

/*
 * Checks how two rival readings of one cell are weighed against each other. Small builders make
 * variants, rules and pairs, and the tests take them from single weighted terms, through tables of
 * rules filed by pair and written to archives, to a second-level store and the comparators that
 * lead a pair of graphemes to a store. The outcome is a signed margin: a positive one speaks for
 * the first reading, a negative one for the second. A rule's bias counts in hundreds, so a bias of
 * 4 yields 400.
 */
#include "Graphemes/Results/ClassifierPlacement.h"
#include "Images/Cell/ImageInspectors.h"
#include "Patterns/General/SscPatterns.h"
#include "Platform/Vsk/Archive.h"
#include "Support/Failures.h"
#include "Support/Images/Picture.h"

#include <gmock/gmock.h>

namespace Kestrel {
namespace {

using namespace testing;

// Distance comes before confidence here, while InitVariant wants confidence first. Both are plain
// ints, so a mix-up would compile.
CRecVariant Answer(GridId grid, int distance, int confidence, int percent)
{
    return CClassifierPlacement(VariantFlag::SimpleScriptRaster)
        .InitVariant(confidence, CPatId(grid, 0), distance, percent);
}

const CRecognizerImage& GetCell()
{
    static const CRecognizerImage cell(CreateMetricImageAtOrigin(PictureOfRects(20, 20, { { 0, 0, 20, 20 } }), 20, 20));
    return cell;
}

CCommonDifPattern ConstantRule(int16_t hundreds)
{
    return { .state = CDiffPattern::State::Trained, .bias = hundreds };
}

CPatIdPair Pair(GridId first, GridId second, int firstManner = 0, int secondManner = 0)
{
    return { CPatId(first, CPatId::NoNumber, firstManner), CPatId(second, CPatId::NoNumber, secondManner) };
}

TEST(WeightDifFeature, ComparesWhatAClassifierSaid)
{
    using enum WeightDifKind;
    const struct {
        WeightDifKind kind;
        std::array<int, 3> first; // distance, confidence, percent
        std::array<int, 3> second;
        // The sign follows the raw figures and not the merit of a reading: a larger distance in
        // the first gives a plus, and so does a larger confidence. The weights of a rule have to
        // give each kind its direction.
        int value;
    } cases[] = {
        { DistanceBySum, { 100 }, { 0 }, 3840 },
        { DistanceByBetter, { 0 }, { 20 }, -960 },
        { DistanceScaled, { 600 }, { 400 }, 274 },
        { Confidence, { 0, 10 }, { 0, 9 }, 3840 },
        { ConfidenceGap, { 0, 55 }, { 0, 45 }, 3840 },
        { PercentRatio, { 0, 0, 100 }, { 0, 0, 50 }, 2880 },
        { PercentCurve, { 0, 0, 0 }, { 0, 0, 255 }, 11520 },
        { PercentCurveDamped, { 0, 20, 120 }, { 0, 5, 80 }, 1920 },
    };
    for (const auto& [kind, a, b, value] : cases) {
        const CWeightDifFeature feature{ WeightSource::SimpleScriptRaster, kind };
        const CRecVariant first = Answer("A"_grid, a[0], a[1], a[2]);
        const CRecVariant second = Answer("B"_grid, b[0], b[1], b[2]);
        EXPECT_EQ(feature.Calculate(first, second), value) << static_cast<int>(kind);
        // Swapping the readings may change nothing but the sign, or the verdict would depend on
        // the order in which a pair is asked about.
        EXPECT_EQ(feature.Calculate(second, first), -value);
        // A variant without a classifier's answer yields no value at all, since a 0 would pass for
        // a tie.
        EXPECT_EQ(feature.Calculate(first, CRecVariant("B"_grid)), std::nullopt);
    }
}

TEST(DifPatterns, WeighGeometryBesideTheirOwnTerms)
{
    CRecVariant first("A"_grid, 50, VariantFlag::Geometry);
    CRecVariant second("B"_grid, 49, VariantFlag::Geometry);
    const CCommonDefaultDifPattern byQuality{ .entries = {
                                                  { WeightSource::Variant, WeightDifKind::Confidence, 256 } } };
    CCommonDifPattern byInk = ConstantRule(5);
    byInk.dFeatures = { { .kind = DFeatureKind::Density, .weight = -1 } };
    const CInspectedCell cell{ GetCell(), OriginalImageInspector() };
    // A lead of one point, 50 against 49, is worth 1500. The other rule has no term for quality:
    // its bias adds 500 and the ink of the black cell takes 3000 away.
    EXPECT_EQ(byQuality.Compare(first, second), 1500);
    EXPECT_EQ(byInk.Compare(first, second, cell), 500 - 3000);

    // The penalty reaches both rules although neither has a term for it, but with unequal force:
    // one margin falls by 300, the other by 800, from -2500 to -3300.
    first.geometryPenalty = 11;
    EXPECT_EQ(byQuality.Compare(first, second), 1200);
    EXPECT_EQ(byInk.Compare(first, second, cell), 500 - 3000 - 800);
}

TEST(DifPatterns, AreFiledByDrawingMannerAndSurviveBothForms)
{
    using namespace DrawingManners;
    // This rule carries a bias, image weights, a classifier term and a cell feature, some of them
    // negative, so a form that drops a field or a sign fails the comparison.
    CCommonDifPattern full = ConstantRule(1);
    full.selector = { AllFeatureZones, { FeatureFlag::BorderProfileFamily } };
    full.imageWeights.assign(22, -3);
    full.entries = { { WeightSource::CjkFont, WeightDifKind::PercentCurve, -7 } };
    full.dFeatures = { { .kind = DFeatureKind::Fourier, .parameter = 0x301, .weight = 2 } };
    CCommonDifPatterns made;
    made.Insert(Pair("A"_grid, "B"_grid, Yuan, Unknown), full);
    made.Insert(Pair("A"_grid, "B"_grid, Song, KaiShu), ConstantRule(2));
    made.Insert(Pair("A"_grid, "C"_grid), ConstantRule(3));

    for (const auto form : { CCommonDifPattern::Form::Packed, CCommonDifPattern::Form::Expanded }) {
        Vsk::CArchive saved;
        made.Write(saved, form);
        Vsk::CArchive archive(saved.Bytes(), "file");
        const CPatList filter("A B"_grids);
        const auto store = CCommonDifPatterns::Read(archive, CCommonDifPatterns::Version, &filter);
        // Unknown in a filed rule leaves that side open, so KaiShu finds the rule for Yuan.
        // Manners also match in groups: Hei with FangSong reaches the rule for Song with KaiShu.
        // Hei on both sides finds nothing, as one rule wants Yuan first and the other a manner
        // akin to KaiShu second.
        EXPECT_THAT(store.Find(Pair("A"_grid, "B"_grid, Yuan, KaiShu)), Pointee(full));
        EXPECT_THAT(store.Find(Pair("A"_grid, "B"_grid, Hei, FangSong)), Pointee(ConstantRule(2)));
        EXPECT_THAT(store.Find(Pair("A"_grid, "B"_grid, Hei, Hei)), IsNull());
        EXPECT_THAT(store.Find(Pair("A"_grid, "C"_grid)), IsNull());
        // A new rule may not overlap a filed one, or a lookup could match both: Unknown with
        // KaiShu would take in Song with KaiShu, and Yuan with Hei already falls under Yuan with
        // Unknown.
        EXPECT_FALSE(store.CanAdd(Pair("A"_grid, "B"_grid, Unknown, KaiShu)));
        EXPECT_FALSE(store.CanAdd(Pair("A"_grid, "B"_grid, Yuan, Hei)));
    }
}

TEST(WeightDifFeature, TheOldestFilesHaveOneCodeForSourceAndKind)
{
    const auto read = [](uint8_t code) {
        const uint8_t record[] = { code, 0xFF, 7, 0 };
        Vsk::CArchive archive(record, "file");
        return CWeightDifFeature::Read(archive, CWeightDifFeature::Form::Code);
    };
    // Codes may share a meaning: 31 and 33 both give source 0 and kind 4. One that stands for
    // nothing, such as 43, has to throw rather than turn into some feature.
    const std::tuple<uint8_t, int, int> cases[] = { { 1, 5, 1 }, { 4, 8, 2 }, { 7, 5, 3 }, { 31, 0, 4 }, { 33, 0, 4 } };
    for (const auto& [code, source, kind] : cases)
        EXPECT_EQ(read(code), (CWeightDifFeature{ WeightSource(source), WeightDifKind(kind), 7 })) << +code;
    EXPECT_THROW(read(43), Vsk::CCheckException);
}

TEST(ScalarPatterns, ComeBackFilteredAndWithTheirReservedWordCleared)
{
    constexpr size_t FirstReservedWord = 8;
    const auto save = [](const CScalarPatterns& patterns) {
        Vsk::CArchive archive;
        patterns.Write(archive);
        return std::vector(archive.Bytes().begin(), archive.Bytes().end());
    };
    CScalarPatterns patterns;
    patterns.Add(CPatId("A"_grid, CPatId::NoNumber, 2), { { .kind = DFeatureKind::Fourier, .parameter = 0x301 } });
    // Saved before B joins, this is the expected outcome: reading the fuller file through the
    // filter has to drop B, and the 7 planted in the reserved word must be gone when the patterns
    // are saved again.
    const std::vector<uint8_t> onlyA = save(patterns);
    patterns.Add(CPatId("B"_grid, CPatId::NoNumber, 0), {});
    std::vector<uint8_t> file = save(patterns);
    file[FirstReservedWord] = 7;

    Vsk::CArchive archive(file, "file");
    const CPatList filter("A"_grids);
    EXPECT_EQ(save(CScalarPatterns::Read(archive, &filter)), onlyA);
}

TEST(SecondLevel, FallsBackFromThePairToTheSystemsToNothing)
{
    using enum RecognitionSystem;
    CSecondLevelData data;
    data.pairPatterns.Insert(Pair("A"_grid, "B"_grid), ConstantRule(4));
    data.defaultPatterns.Set({ CjkSystem, CjkSystem }, { .bias = 2 });
    Vsk::CArchive saved;
    CSecondLevelPatterns("Normal", data).Save(saved);
    Vsk::CArchive archive(saved.Bytes(), "file");
    CSecondLevelPatterns store("Normal");
    store.Load(archive, nullptr);

    const auto compare = [&](const CRecVariant& first, const CRecVariant& second) {
        return store.ComparePair(first, second, GetCell());
    };
    const CRecVariant a = Answer("A"_grid, 0, 0, 0);
    // The rule was filed as A against B and is asked the other way round, so 400 becomes -400.
    EXPECT_THAT(compare(Answer("B"_grid, 0, 0, 0), a), FieldsAre(VariantsComparison::DifPattern, -400));
    EXPECT_THAT(compare(a, Answer("C"_grid, 0, 0, 0)), FieldsAre(VariantsComparison::DefaultDifPattern, 200));
    // The default rule holds only where both readings belong to its range of systems, and an
    // omnifont one falls outside. The rotated B gets no verdict either, although a rule for A and
    // B is on file.
    EXPECT_FALSE(compare(a, CRecVariant("C"_grid, 0, VariantFlag::Omnifont)).IsDecided());
    EXPECT_FALSE(compare(a, CRecVariant("B"_grid, 0, VariantFlag::Rotated)).IsDecided());
}

TEST(SecondLevel, ASubsetRatesAndOrdersLikeTheWhole)
{
    CSecondLevelData data;
    data.curves[RecognitionSystem::AnySystem] = { { 0, 40 }, { 100, 10 } };
    data.specialPairs.Add({ "A"_grid }, { "B"_grid }, SpecialPairRule::PreferSecond);
    const CSecondLevelPatterns whole("Normal", data);
    const CPatList list("A B"_grids);
    const std::unique_ptr<CPatterns> subset = whole.CreateSubset(&list);
    const auto& store = static_cast<const CSecondLevelPatterns&>(*subset);

    CRecVariant a = Answer("A"_grid, 0, 0, 0);
    store.CalculateEstimates({ &a, 1 });
    // The figures of the answer are 0, so the curve is read at its first point, which gives 40.
    EXPECT_EQ(a.secondLevelQuality, 40);
    EXPECT_LT(store.ComparePair(a, Answer("B"_grid, 0, 0, 0), GetCell(), SpecialPairs::Consult).margin, 0);
}

TEST(SecondLevel, ARootHasNoRootsOfItsOwn)
{
    // Were there any, the rule would have to ask itself.
    CCommonDifPattern byParts = ConstantRule(0);
    // The parameter packs two graphemes, A in the low 16 bits and B above them. With no roots to
    // consult, the default value answers for the pair: 7 times the weight 1, plus a bias of 0,
    // comes to 700.
    byParts.dFeatures = { { .kind = DFeatureKind::GraphemePair,
                            .parameter = static_cast<uint32_t>("A"_grid | "B"_grid << 16),
                            .weight = 1,
                            .defaultValue = 7 } };
    CSecondLevelData data;
    data.pairPatterns.Insert(Pair("A"_grid, "B"_grid), byParts);
    CSscPatterns roots("Part");
    roots.SetSecondLevel(std::make_shared<CSecondLevelPatterns>("Part", data));
    CRecVariant a("A"_grid);
    CRecVariant b("B"_grid);
    EXPECT_EQ(roots.CompareBySecondLevel(a, b, GetCell()), 700);
}

TEST(SecondLevel, TheOldestFilesEndWithTheRulesForTheSystems)
{
    using enum RecognitionSystem;
    Vsk::CArchive old;
    old.Write<int32_t>(1);
    CCommonDifPatterns().Write(old);
    old.Write<int32_t>(1);
    CRecognitionSystemRange{ CjkSystem, CjkSystem }.Write(old);
    // The file ends right after the rule's bias of 2 and its count of 0 terms, so Load has to be
    // content with nothing behind them.
    for (const int biasAndTermCount : { 2, 0 })
        old.Write<int32_t>(biasAndTermCount);

    Vsk::CArchive archive(old.Bytes(), "file");
    CSecondLevelPatterns store("Normal");
    store.Load(archive, nullptr);
    EXPECT_THAT(store.ComparePair(Answer("A"_grid, 0, 0, 0), Answer("B"_grid, 0, 0, 0), GetCell()),
                FieldsAre(VariantsComparison::DefaultDifPattern, 200));
}

TEST(SecondLevel, ReordersTheLeadingVariantsAndSpacesThemByTheirMargins)
{
    CSecondLevelData data;
    data.pairPatterns.Insert(Pair("A"_grid, "B"_grid), ConstantRule(-9));
    data.pairPatterns.Insert(Pair("A"_grid, "C"_grid), ConstantRule(-2));
    // This rule would carry D past A if the two were compared, so D staying last shows that they
    // were not.
    data.pairPatterns.Insert(Pair("A"_grid, "D"_grid), ConstantRule(-9));
    CSscPatterns store("Normal");
    store.SetSecondLevel(std::make_shared<CSecondLevelPatterns>("Normal", data));

    // D is too far behind to be compared.
    CRecResult result{ Answer("A"_grid, 0, 52, 60), Answer("B"_grid, 0, 50, 70), Answer("C"_grid, 0, 50, 80),
                       Answer("D"_grid, 0, 49, 121) };
    store.RecognizeWithSecondLevel(result, GetCell());
    const auto is = [](GridId grid, int quality) {
        return AllOf(Field(&CRecVariant::grid, grid), Field(&CRecVariant::quality, quality));
    };
    // B takes over the leader's 52. C beat A by only 200, against 900 for B, and lands between
    // them. D drops from 49 to 47 to stay below A.
    EXPECT_THAT(result, ElementsAre(is("B"_grid, 52), is("C"_grid, 51), is("A"_grid, 48), is("D"_grid, 47)));
}

TEST(Comparators, ForwardToThePairOfGroupsAndKeepTheirState)
{
    // Knows A in the first group and B in the second; the store of any level is the same.
    struct CSource final : IPatternsSourse {
        CSscPatterns store{ "Normal" };

        const CPatternsWithSecondLevel& GetPatterns(PatternsLevel) const override { return store; }
        std::optional<int> FindGrapheme(GridId grid) const override
        {
            return grid == "A"_grid ? 0 : grid == "B"_grid ? std::optional(1) : std::nullopt;
        }
    } source;
    const auto make = [](int bias) {
        CComparatorWithPatterns across(PatternsLevel::EuroCjk);
        across.SetDefaultDiffPattern({ .bias = bias });
        // For two groups the three comparators serve A with A, A with B, and B with B, in that
        // order.
        return CCompoundComparatorOld(2, CProxyComparator(PatternsLevel::Simple, 0, 0), across, CSkipAllComparator());
    };
    Vsk::CArchive saved;
    make(3).Write(saved);
    Vsk::CArchive archive(saved.Bytes(), "file");
    CCompoundComparatorOld comparator = make(0);
    comparator.Read(archive);

    // The file of a store with other groups or levels.
    const auto readInto = [&](CCompoundComparatorOld other) {
        Vsk::CArchive again(saved.Bytes(), "file");
        other.Read(again);
    };
    const CProxyComparator own(PatternsLevel::Simple, 0, 0);
    const CComparatorWithPatterns across(PatternsLevel::EuroCjk);
    const CSkipAllComparator none;
    readInto({ 2, own, across, none });
    for (const CCompoundComparatorOld& other :
         { CCompoundComparatorOld(2, CProxyComparator(PatternsLevel::Simple, 0, 1), across, none),
           CCompoundComparatorOld(2, CProxyComparator(PatternsLevel::Cjk, 0, 0), across, none),
           CCompoundComparatorOld(2, own, CComparatorWithPatterns(PatternsLevel::Cjk), none) })
        EXPECT_THAT([&] { readInto(other); }, FailsWith(Vsk::ERR_BAD_ARCHIVE));

    const auto compare = [&](GridId first, GridId second) {
        return comparator.Compare(source, CRecVariant(first), CRecVariant(second), GetCell());
    };
    EXPECT_THAT(compare("B"_grid, "A"_grid), FieldsAre(VariantsComparison::DefaultDifPattern, 300));
    EXPECT_EQ(compare("B"_grid, "B"_grid).code, VariantsComparison::Skipped);
    EXPECT_EQ(compare("B"_grid, "C"_grid).code, VariantsComparison::NoPattern);
    // The store behind the proxy is empty.
    EXPECT_EQ(compare("A"_grid, "A"_grid).code, VariantsComparison::NoPattern);
    EXPECT_THAT(comparator.GetPairComparator(0, 0).FindDefaultDiffPattern(source), NotNull());
}

} // namespace
} // namespace Kestrel

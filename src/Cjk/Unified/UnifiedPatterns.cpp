/*
 * Puts the answers of European classifiers on a scale where they can be weighed against CJK ones,
 * and keeps the data for it in a versioned file. Recognition runs the CJK collection first, then
 * turns the distances of omnifont variants into pairs of quality and percentile. Comparing two
 * variants goes by their groups: pairs within the collection are passed on to it, pairs with one
 * European grapheme are decided here. Initialize must come before recognition or any question
 * about graphemes, since these go through the shared collection it fetches.
 */
#include "Cjk/Unified/UnifiedPatterns.h"

#include "Graphemes/Cjk/CjkSets.h"
#include "Graphemes/Languages/ActiveParams.h"
#include "Graphemes/Results/ClassifierPlacement.h"
#include "Images/Cell/ImageInspectors.h"
#include "Patterns/RecognizerPatternsManager.h"

#include <algorithm>

namespace Kestrel {

namespace {

// The order of the values counts, here and in Content: Read tests them with < and >= to learn
// which parts a file holds.
enum Layout { OldestLayout = 1, WithShortHeader, WithSecondLevel, CurrentLayout };
enum Content { WithOldDifferences = 2, WithoutDifferences, WithRotatedNeighbours };
enum class FileFlag : std::uint32_t { CjkCurve = 0x1, SplittingStatistics = 0x2 };
constexpr int HeaderWords = 13;
constexpr int OldDefaultPatternVersion = 1;

struct CFileHeader {
    int layout = 0;
    int content = 0;
    Vsk::CFlags<FileFlag> flags{};
};

// The layout comes twice, as a tag and again as the first word of the header, and both must agree.
// The tag decides how many words follow: 19 for layout 1, 15 for 2 and 3, 13 for 4. It also
// decides where the flags are: in word 2 of the current layout, in word 4 of the two before it,
// while the oldest has none.
CFileHeader ReadFileHeader(Vsk::CArchive& archive)
{
    const int tag = archive.Read<int32_t>();
    RequireVersion(archive, tag >= OldestLayout && tag <= CurrentLayout);
    std::vector<std::int32_t> words(tag == CurrentLayout ? HeaderWords : tag == OldestLayout ? 19 : 15);
    for (std::int32_t& word : words)
        word = archive.Read<int32_t>();
    RequireVersion(archive, words[0] == tag && words[1] >= WithOldDifferences && words[1] <= WithRotatedNeighbours);
    return { tag, words[1],
             Vsk::CFlags<FileFlag>::FromWord(tag == OldestLayout ? 0 : words[tag == CurrentLayout ? 2 : 4]) };
}

std::map<std::uint32_t, std::uint32_t> ReadStatistics(Vsk::CArchive& archive)
{
    std::map<std::uint32_t, std::uint32_t> statistics;
    for (int count = archive.ReadCount(2 * sizeof(uint32_t)); count > 0; --count) {
        // The key is read in a statement of its own, because an assignment evaluates its right
        // side first and would take the value before the key. If a key comes twice, the later
        // value wins.
        const auto key = archive.Read<uint32_t>();
        statistics[key] = archive.Read<uint32_t>();
    }
    return statistics;
}

// Between a European grapheme and one of the collection.
class CComparatorWithEuroCjkPatterns final : public CComparatorWithPatterns {
public:
    CComparatorWithEuroCjkPatterns() : CComparatorWithPatterns(PatternsLevel::EuroCjk) {}

    CPairDecision Compare(const IPatternsSourse& source, const CRecVariant& first, const CRecVariant& second,
                          const CRecognizerImage& cell) const override
    {
        const auto& store = dynamic_cast<const CEuropeanAndCjkUnifiedPatterns&>(source.GetPatterns(Level()));
        // Difference patterns are looked up by grapheme and kind without a pattern number; a kind
        // above MaxKind counts as 0. Ordering the two keys makes the result independent of which
        // variant comes first.
        const auto keyOf = [](const CRecVariant& variant) {
            return CPatId(variant.grid, CPatId::NoNumber, variant.kind <= CPatId::MaxKind ? variant.kind : 0);
        };
        return Decide(store.Data().difPatterns.Find(OrderPatIds(keyOf(first), keyOf(second))), first, second,
                      { cell, CjkImageInspector(), store.Collection().Cjk().GetPartPatterns() });
    }
    std::unique_ptr<IRecVariantsComparator> Clone() const override
    {
        return std::make_unique<CComparatorWithEuroCjkPatterns>(*this);
    }
};

// The upper triangle of a table over four groups, row by row: 4 + 3 + 2 + 1 = 10 entries. The last
// column is EuroGroup, the index just past the collection's own groups, so a new group needs an
// entry in each row. Two European graphemes are not compared here at all.
CCompoundComparatorOld BuildComparator()
{
    using enum CCjkCollectionPatterns::Group;
    const auto proxy = [](int first, int second) { return CProxyComparator(PatternsLevel::Collection, first, second); };
    const CComparatorWithEuroCjkPatterns withEuro;
    // clang-format off
    return { GroupCount + 1,
             proxy(SimpleGroup, SimpleGroup), proxy(SimpleGroup, CjkGroup), proxy(SimpleGroup, FontGroup), withEuro,
             proxy(CjkGroup, CjkGroup), proxy(CjkGroup, FontGroup), withEuro,
             proxy(FontGroup, FontGroup), withEuro,
             CSkipAllComparator() };
    // clang-format on
}

} // namespace

CEuropeanAndCjkUnifiedPatterns::CEuropeanAndCjkUnifiedPatterns(const std::string& name)
    : CPatternsWithSecondLevel(name), neighbours_(name + ".Euro"), rotatedNeighbours_(name)
{
    SetComparator(BuildComparator());
}

// Collections are shared through the manager under this store's own name, so the names of the
// stores must match.
void CEuropeanAndCjkUnifiedPatterns::Initialize(CPatternsManager& manager, const CPatList* filter)
{
    CPatternsWithSecondLevel::Initialize(manager, filter);
    collection_ = manager.Share<CCjkCollectionPatterns>(Name(), filter);
    if (Name() == "Korean")
        normalCollection_ = manager.Share<CCjkCollectionPatterns>("Normal", filter);
}

void CEuropeanAndCjkUnifiedPatterns::Load(Vsk::CArchive& archive, const CPatList* filter)
{
    // Reading goes into a copy, so an exception halfway leaves this store as it was. The copy also
    // carries over the collections, which are not in the file, and the present values of parts
    // that the file lacks.
    CEuropeanAndCjkUnifiedPatterns loaded(*this);
    loaded.Read(archive, filter);
    *this = std::move(loaded);
}

void CEuropeanAndCjkUnifiedPatterns::Read(Vsk::CArchive& archive, const CPatList* filter)
{
    // The parts have no marks between them, so each must be read in exactly the order that Save
    // writes, and a part that is no longer used must still be read past.
    const CFileHeader header = ReadFileHeader(archive);
    neighbours_.Load(archive, nullptr);
    for (int dropped = 0; header.layout < WithSecondLevel && dropped < 2; ++dropped)
        CCommonDefaultDifPattern::Read(archive, OldDefaultPatternVersion);
    if (header.content == WithOldDifferences)
        data_.difPatterns = CCommonDifPatterns::Read(archive, CCommonDifPatterns::Version, filter);

    // The same order of scales serves for the curves here and for the percentiles, which only
    // follow after the comparator.
    const std::array scales{ &data_.omnifont, &data_.raster, &data_.contour };
    for (CEuropeanScale* scale : scales)
        scale->quality = CConfidenceCurve::Read(archive);
    if (header.flags.Has(FileFlag::CjkCurve))
        data_.cjkQuality = CConfidenceCurve::Read(archive);
    if (header.flags.Has(FileFlag::SplittingStatistics))
        std::ranges::generate(data_.splittingStatistics, [&] { return ReadStatistics(archive); });
    if (header.layout >= WithSecondLevel)
        LoadComparator(archive);
    for (CEuropeanScale* scale : scales)
        scale->percentiles.Read(archive);
    if (header.content >= WithRotatedNeighbours)
        rotatedNeighbours_.Load(archive, filter);
}

void CEuropeanAndCjkUnifiedPatterns::Save(Vsk::CArchive& archive) const
{
    // Both flags are set whatever the data, so both parts must be written even when empty; an
    // empty map is just a count of 0. The content value also tells Read that no old difference
    // patterns follow.
    constexpr Vsk::CFlags<FileFlag> Flags{ FileFlag::CjkCurve, FileFlag::SplittingStatistics };
    archive.Write<int32_t>(CurrentLayout);
    WriteHeader(archive, HeaderWords, { CurrentLayout, WithRotatedNeighbours, Flags.ToWord() });
    neighbours_.Write(archive);
    const std::array scales{ &data_.omnifont, &data_.raster, &data_.contour };
    for (const CEuropeanScale* scale : scales)
        scale->quality.Write(archive);
    data_.cjkQuality.Write(archive);
    for (const auto& statistics : data_.splittingStatistics) {
        archive.Write<uint32_t>(statistics.size());
        for (const auto& [key, value] : statistics) {
            archive.Write<uint32_t>(key);
            archive.Write<uint32_t>(value);
        }
    }
    SaveComparator(archive);
    for (const CEuropeanScale* scale : scales)
        scale->percentiles.Write(archive);
    rotatedNeighbours_.Save(archive);
    WriteBanner(archive, " Europian-Cjk patterns file");
}

std::unique_ptr<CPatterns> CEuropeanAndCjkUnifiedPatterns::CreateSubset(const CPatList* filter) const
{
    auto subset = std::make_unique<CEuropeanAndCjkUnifiedPatterns>(*this);
    subset->neighbours_.Keep(filter);
    subset->rotatedNeighbours_.Keep(filter);
    // The copy still shares its collections with this store, so they are replaced by subsets of
    // their own rather than changed in place.
    for (auto* collection : { &subset->collection_, &subset->normalCollection_ })
        if (*collection != nullptr)
            *collection =
                std::static_pointer_cast<CCjkCollectionPatterns>(std::shared_ptr((*collection)->CreateSubset(filter)));
    return subset;
}

// The comparators find their store through this: the proxies ask for Collection, the European
// comparator for EuroCjk, and the latter casts the answer to this class.
const CPatternsWithSecondLevel& CEuropeanAndCjkUnifiedPatterns::GetPatterns(PatternsLevel level) const
{
    if (level == PatternsLevel::Collection)
        return Collection();
    VSK_ASSERT(level == PatternsLevel::EuroCjk);
    return *this;
}

void CEuropeanAndCjkUnifiedPatterns::RecognizeFirstLevel(std::span<CRecVariant> variants,
                                                         const CRecognizerImage& cell) const
{
    Collection().RecognizeFirstLevel(variants, cell);
    if (normalCollection_ != nullptr)
        normalCollection_->RecognizeFirstLevel(variants, cell);
    // PercentPairs marks variants that are already converted; a second pass would take their pairs
    // for distances.
    for (CRecVariant& variant : variants)
        if (variant.Has(VariantFlag::Omnifont) && !variant.Has(VariantFlag::PercentPairs))
            ConvertDistances(variant);
}

void CEuropeanAndCjkUnifiedPatterns::ConvertDistances(CRecVariant& variant) const
{
    // Distance and pattern are both fetched before the pair is stored in the same answer.
    const auto convert = [&](VariantFlag classifier, CClassifierAnswer& answer, const CPercentileTable& table) {
        const CClassifierPlacement placement(classifier);
        const int distance = placement.GetDistance(variant);
        const CPatId pattern = placement.GetPatId(variant);
        answer.pair = { static_cast<std::int8_t>(table.GetQuality(distance, pattern)),
                        static_cast<std::uint8_t>(table.GetPercentile(distance, pattern)) };
    };
    convert(VariantFlag::Omnifont, variant.omnifont, data_.omnifont.percentiles);
    convert(VariantFlag::Raster, variant.raster, data_.raster.percentiles);
    convert(VariantFlag::Contour, variant.contour, data_.contour.percentiles);
    // The flag is set first, so that the percent is calculated from a variant already marked as
    // holding pairs.
    variant.flags.Set(VariantFlag::PercentPairs);
    CalculateVariantPercent(variant);
}

// Only the Korean store has a choice: it decides a pair itself if both graphemes are Korean, and
// leaves it to the "Normal" collection as soon as one is not.
const CSecondLevelPatterns& CEuropeanAndCjkUnifiedPatterns::SelectSecondLevel(GridId first, GridId second) const
{
    const bool isOwnPair =
        normalCollection_ == nullptr || (KoreanGraphemes().Has(first) && KoreanGraphemes().Has(second));
    return isOwnPair ? SecondLevel() : normalCollection_->SecondLevel();
}

const CEuropeanAndCjkUnifiedPatterns& GetUnifiedPatterns()
{
    return GetPatterns<CEuropeanAndCjkUnifiedPatterns>(
        TextTypes().Set(TextType::Korean, CurrentParams().languages.korean));
}

} // namespace Kestrel

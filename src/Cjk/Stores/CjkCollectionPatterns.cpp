/*
 * Keeps one data name's three stores together with what is filed for them jointly, and answers for
 * a grapheme from the first store that has it. Initialize has to come first, since it fetches the
 * shared stores that the other methods dereference. Load reads old and new file forms into a copy,
 * while Save writes just the newest. In recognition RecognizeFirstLevel fills the variants, and
 * GetPatIdAndQuality, GetDifPattern and the comparator read them afterwards.
 */
#include "Cjk/Stores/CjkCollectionPatterns.h"

#include "Images/Cell/ImageInspectors.h"
#include "Patterns/Stores/PatternsManager.h"
#include "Patterns/Stores/StandardPatternsFile.h"

namespace Kestrel {
namespace {

// The layout settles the size of the header and the comparator data; the format settles which
// other sections follow.
enum Layout { OldestLayout = 5, WithPartVersions, WithComparator };
// Each format is named for what it brought.
enum Format { OldestFormat = 3, WithRasterAids, WithRaster, WithGroups, WithGeometry = 8, WithoutDifPatterns };
constexpr int HeaderWords = 16;
constexpr int OldestHeaderWords = 21;

struct CHeader {
    int layout;
    int format;
    // These stand for the oldest layout, whose header is read without taking versions from it.
    int difVersion = 1;
    int defaultDifVersion = 1;

    // Whether the file has a section that came with that format and has since moved to the CJK level.
    bool HasMovedSection(Format since) const { return format >= since && format < WithGeometry; }
};

CHeader ReadHeader(Vsk::CArchive& archive)
{
    const int layout = archive.Read<int32_t>();
    RequireVersion(archive, layout >= OldestLayout && layout <= WithComparator);
    const std::vector<int32_t> words =
        archive.ReadArray<int32_t>(layout == OldestLayout ? OldestHeaderWords : HeaderWords);
    // The layout is in the file twice and both must agree. Formats 3 to 9 pass, so 7, which has no
    // name here, is read just as 6 is.
    RequireVersion(archive, words[0] == layout && words[1] >= OldestFormat && words[1] <= WithoutDifPatterns);
    return layout == OldestLayout ? CHeader{ layout, words[1] } : CHeader{ layout, words[1], words[2], words[3] };
}

// For variants of different levels.
class CComparatorWithCjkCollectionPatterns final : public CComparatorWithPatterns {
public:
    CComparatorWithCjkCollectionPatterns() : CComparatorWithPatterns(PatternsLevel::Collection) {}

    CPairDecision Compare(const IPatternsSourse& source, const CRecVariant& first, const CRecVariant& second,
                          const CRecognizerImage& cell) const override
    {
        // The cast to a reference throws std::bad_cast if the source has another kind of store at
        // this level.
        const auto& store = dynamic_cast<const CCjkCollectionPatterns&>(source.GetPatterns(Level()));
        return Decide(store.GetDifPattern(first, second), first, second,
                      { cell, CjkImageInspector(), store.GetPartPatterns() });
    }
    std::unique_ptr<IRecVariantsComparator> Clone() const override
    {
        return std::make_unique<CComparatorWithCjkCollectionPatterns>(*this);
    }
};

template <class Store>
void Narrow(std::shared_ptr<const Store>& store, const CPatList* filter)
{
    // Others may hold the old store too, so it stays unchanged and a narrowed copy takes its place
    // here. The static cast counts on CreateSubset returning the type that it was called on.
    store = std::static_pointer_cast<const Store>(std::shared_ptr(store->CreateSubset(filter)));
}

} // namespace

CCjkCollectionPatterns::CCjkCollectionPatterns(const std::string& name)
    : CPatternsWithSecondLevel(name), neighbours_(name + ".HQ"), geometry_(name + ".CjkGeometry")
{
    const CComparatorWithGeneralPatterns simple(PatternsLevel::Simple, OmnifontImageInspector());
    const CComparatorWithGeneralPatterns cjk(PatternsLevel::Cjk, CjkImageInspector());
    const CComparatorWithGeneralPatterns font(PatternsLevel::Font, CjkImageInspector());
    const CComparatorWithCjkCollectionPatterns across;
    // One comparator for each unordered pair of groups, row by row: 0-0, 0-1, 0-2, 1-1, 1-2, 2-2.
    // Three groups make 3 * 4 / 2 = 6 entries.
    SetComparator({ GroupCount, simple, across, across, cjk, across, font });
}

CGridSet CCjkCollectionPatterns::GetGraphemes() const
{
    return Simple().Graphemes() | Cjk().Graphemes() | Font().Graphemes();
}

void CCjkCollectionPatterns::Initialize(CPatternsManager& manager, const CPatList* filter)
{
    CPatternsWithSecondLevel::Initialize(manager, filter);
    simple_ = manager.Share<CSscPatterns>(Name(), filter);
    cjk_ = manager.Share<CCjkPatterns>(Name(), filter);
    font_ = manager.Share<CCjkFontPatterns>(Name(), filter);
    CollectOddSizedGraphemes();
}

void CCjkCollectionPatterns::CollectOddSizedGraphemes()
{
    const CGridSet& ideographs = GeometryGroups::GetSingleGroupMembers(GeometryGroup::Hieroglyph);
    const CGridSet firstLevels = Simple().Graphemes() | Cjk().Graphemes();
    // If the first two levels have a kana and an ideograph, and the font level has both and a
    // comma, the first set gets the kana and the second the comma.
    oddSized_ = firstLevels - ideographs;
    oddSizedOfFont_ = Font().Graphemes() - ideographs - firstLevels;
}

void CCjkCollectionPatterns::Load(Vsk::CArchive& archive, const CPatList* filter)
{
    // An exception while reading leaves this collection as it was. What an old file lacks, such as
    // groups or geometry, stays as it stood before.
    CCjkCollectionPatterns loaded = *this;
    loaded.Read(archive, filter);
    // The two levels keep their answers in the same place of a variant.
    archive.Require(!Simple().GetAllGraphemes().Intersects(Cjk().GetAllGraphemes()));
    *this = std::move(loaded);
}

// The archive is read in sequence, so a section no longer wanted must still be read, into a
// temporary, to reach the next one.
void CCjkCollectionPatterns::Read(Vsk::CArchive& archive, const CPatList* filter)
{
    const CHeader header = ReadHeader(archive);
    neighbours_.Load(archive, filter);
    // Format 5 has this section, format 3 is too old for it and format 8 too new.
    if (header.HasMovedSection(WithRasterAids))
        CPatternsNeighbours(Name()).Load(archive, filter);
    if (header.layout < WithComparator) {
        CCommonDefaultDifPattern::Read(archive, header.defaultDifVersion);
        CCommonDefaultDifPattern::Read(archive, header.defaultDifVersion);
    }
    // Assigned in either case, so that patterns of an earlier load do not outlive a newer file.
    difPatterns_ = header.format < WithoutDifPatterns ? CCommonDifPatterns::Read(archive, header.difVersion, filter)
                                                      : CCommonDifPatterns();
    if (header.HasMovedSection(WithRasterAids))
        CCjkFastRasterOptions::Read(archive);
    if (header.HasMovedSection(WithRaster))
        CGeneralRasterPatterns(Name()).Load(archive, filter);
    if (header.format >= WithGroups) {
        gapGroups_.Read(archive, filter);
        geometryGroups_.Read(archive, filter);
    }
    if (header.layout >= WithComparator) {
        LoadComparator(archive);
        CGridSet().Read(archive); // the simple level knows its own graphemes
    }
    if (header.format >= WithGeometry)
        geometry_.Load(archive, filter);
}

void CCjkCollectionPatterns::Save(Vsk::CArchive& archive) const
{
    VSK_ASSERT(!Simple().Graphemes().Intersects(Cjk().Graphemes()));
    archive.Write<int32_t>(WithComparator);
    // The layout goes out again as the first header word, as ReadHeader demands. The sections
    // below must match what Read takes for layout 7 and format 9.
    WriteHeader(archive, HeaderWords,
                { WithComparator, WithoutDifPatterns, CCommonDifPatterns::Version, CCommonDefaultDifPattern::Version });
    neighbours_.Write(archive);
    gapGroups_.Write(archive);
    geometryGroups_.Write(archive);
    SaveComparator(archive);
    Simple().Graphemes().Write(archive);
    geometry_.Write(archive);
    WriteBanner(archive, " Cjk Patterns Collection File");
}

std::unique_ptr<CPatterns> CCjkCollectionPatterns::CreateSubset(const CPatList* filter) const
{
    return CopyAndKeep(*this, filter);
}

void CCjkCollectionPatterns::Keep(const CPatList* filter)
{
    // Nothing would be dropped, so copying three stores is spared.
    if (filter == nullptr || filter->HasEverything())
        return;
    Narrow(simple_, filter);
    Narrow(cjk_, filter);
    Narrow(font_, filter);
    // Has to follow the narrowing, as the sets are worked out from the stores.
    CollectOddSizedGraphemes();
    neighbours_.Keep(filter);
    geometry_ = CGeometryPatterns(geometry_, filter);
    gapGroups_.Keep(filter);
    geometryGroups_.Keep(filter);
    difPatterns_.Keep(filter);
}

std::optional<int> CCjkCollectionPatterns::FindGrapheme(GridId grid) const
{
    // The order decides: a grapheme that the font level has as well is answered by an earlier
    // level.
    for (const Group group : { SimpleGroup, CjkGroup, FontGroup })
        if (Levels()[group]->Graphemes().Has(grid))
            return group;
    return std::nullopt;
}

const CPatternsWithSecondLevel& CCjkCollectionPatterns::GetPatterns(PatternsLevel level) const
{
    switch (level) {
    case PatternsLevel::Cjk:
        return Cjk();
    case PatternsLevel::Font:
        return Font();
    case PatternsLevel::Simple:
        return Simple();
    default:
        VSK_ASSERT(level == PatternsLevel::Collection);
        return *this;
    }
}

void CCjkCollectionPatterns::RecognizeFirstLevel(std::span<CRecVariant> variants, const CRecognizerImage& cell) const
{
    // The simple and the CJK level write to the same place of a variant, which works only while
    // they have no grapheme in common.
    for (const CGeneralPatterns* level : Levels())
        level->RecognizeFirstLevel(variants, cell);
}

CCandidate CCjkCollectionPatterns::GetPatIdAndQuality(const CRecVariant& variant) const
{
    // The variant must have been through RecognizeFirstLevel, whose results are read from the
    // place of the level found here.
    const std::optional<int> group = FindGrapheme(variant.grid);
    if (!group)
        return { MaxDistance, CPatId() };
    const CClassifierPlacement& placement = Levels()[*group]->Placement();
    return { placement.GetDistance(variant), placement.GetPatId(variant) };
}

const CCommonDifPattern* CCjkCollectionPatterns::GetDifPattern(const CRecVariant& first,
                                                               const CRecVariant& second) const
{
    // With the ids in order, swapping the variants finds the same pattern.
    return difPatterns_.Find(OrderPatIds(GetPatIdAndQuality(first).pattern, GetPatIdAndQuality(second).pattern));
}

} // namespace Kestrel

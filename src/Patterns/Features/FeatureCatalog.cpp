/*
 * Numbers the byte features of all families in one sequence and describes each by zones and flags.
 * CCatalog lists the descriptions in the order in which the functions in Families deliver the
 * values, so that one index means the same feature in the catalogue, in a selection and in an
 * extractor. A query is matched against the catalogue to give a selection, and CFeatureExtractor
 * turns that into stretches to copy from the values of a cell. A change of order in one place must
 * be made in the others too.
 */
#include "Patterns/Features/FeatureCatalog.h"

#include "Images/Contours/CellContours.h"
#include "Patterns/Features/CharacterFeatures.h"
#include "Patterns/Features/Ideographs/CjkFeatures.h"
#include "Platform/Vsk/Archive.h"

#include <map>

namespace Kestrel {
namespace {

using enum FeatureFlag;

// In the order of the catalogue.
constexpr struct {
    // Extract copies from the span without checking its length, so get must return at least this
    // many values. The counts must add up to CatalogFeatureCount.
    int count;
    std::span<const uint8_t> (*get)(const CRecognizerImage& cell);
} Families[] = {
    { CCharacterFeatures::Count,
      [](const CRecognizerImage& cell) { return std::span<const uint8_t>(GetFeatures(cell)); } },
    { CjkFeatureCount, GetCjkFeatures },
    { MildCjkFeatureCount, GetMildCjkFeatures },
    { ContourFeatureCount,
      [](const CRecognizerImage& cell) { return std::span<const uint8_t>(GetContourFeatures(cell)); } },
    { AdditionalCjkFeatureCount, GetAdditionalCjkFeatures },
};

// The zones of a band of scan lines, and those in which its lines start and end.
struct CBandZones {
    uint32_t whole;
    uint32_t lead;
    uint32_t trail;
};

// In a mask, 0xF is the top row of zones and 0x1111 the left column. Here 0xFF0 is the two middle
// rows, which start in zones 0x110 and end in 0x880.
constexpr CBandZones RowBands[] = { { 0xF, 0x1, 0x8 }, { 0xFF0, 0x110, 0x880 }, { 0xF000, 0x1000, 0x8000 } };
// Each band takes two of the four columns of zones, so neighbours overlap: 0x3333 and 0x6666 share
// the second column.
constexpr CBandZones ColumnBands[] = { { 0x3333, 0x3, 0x3000 }, { 0x6666, 0x6, 0x6000 }, { 0xCCCC, 0xC, 0xC000 } };
constexpr CBandZones InnerBands[] = {
    { 0x2222, 0x2, 0x2000 }, { 0x4444, 0x4, 0x4000 }, { 0x8421, 0x1, 0x8000 }, { 0x8421, 0x1, 0x8000 }
};
// Of an ideograph: the first band, that after the middle, the middle one, that before it, and the last.
constexpr CBandZones CjkRowBands[] = { { 0xF, 0x1, 0x8 },
                                       { 0xF00, 0x100, 0x800 },
                                       { 0xFF0, 0x110, 0x880 },
                                       { 0xF0, 0x10, 0x80 },
                                       { 0xF000, 0x1000, 0x8000 } };
// Keeps the order of CjkRowBands, which is why the inner bands are taken in reverse: 0x4444, after
// the middle, comes before 0x2222.
constexpr CBandZones CjkColumnBands[] = { ColumnBands[0], InnerBands[1], ColumnBands[1], InnerBands[0],
                                          ColumnBands[2] };
// The first five are columns cut down to the two middle rows, the last five are rows cut down to
// the two middle columns. Both fives run in the order of CjkRowBands.
constexpr CBandZones CjkCentralBands[] = {
    { 0x110, 0x10, 0x100 }, { 0x440, 0x40, 0x400 },     { 0x660, 0x60, 0x600 },  { 0x220, 0x20, 0x200 },
    { 0x880, 0x80, 0x800 }, { 0x6, 0x2, 0x4 },          { 0x600, 0x200, 0x400 }, { 0x660, 0x220, 0x440 },
    { 0x60, 0x20, 0x40 },   { 0x6000, 0x2000, 0x4000 },
};

// Row by row.
constexpr uint32_t Quadrants[] = { 0x33, 0xCC, 0x3300, 0xCC00 };
constexpr uint32_t WavePlaces[] = { 0x33, 0xCC, 0x3300, 0xCC00, 0x660 };
constexpr uint32_t FourierBands[] = { 0xFF, 0xFF0, 0xFF00 };
constexpr uint32_t BorderWindows[] = { 0xFF, 0xFF00, 0x33, 0xCC, 0x3300, 0xCC00, 0x330, 0x66, 0x660, 0x6600, 0xCC0 };
// Must match, place by place, the table Zones in AdditionalCjkFeatures.cpp: the fifth there is the
// last half of the columns and the first half of the rows, here 0xCC.
constexpr uint32_t SoftZones[] = { 0xFFFF, 0xFF, 0xFF00, 0x33, 0xCC, 0x3300, 0xCC00, 0x330, 0x66, 0x6600, 0xCC0 };
// A mask that occurs twice, such as 0x77, stands for two features. Dropping the repeat would shift
// all later numbers.
constexpr uint32_t FlatTriangles[] = { 0x33, 0x77, 0xEE, 0x330, 0x770, 0xEE0, 0x3300, 0x7700, 0xEE00,
                                       0x77, 0xEE, 0xCC, 0x770, 0xEE0, 0xCC0, 0x7700, 0xEE00, 0xCC00 };
constexpr uint32_t DiagonalTriangles[] = {
    0x33,   0x77,   0xEE,   0x3330, 0x7770, 0xEEE0, 0x3330, 0x7770, 0xEEE0, 0x333,  0x777,  0xEEE,
    0x333,  0x777,  0xEEE,  0x3300, 0x7700, 0xEE00, 0x77,   0xEE,   0xCC,   0x7770, 0xEEE0, 0xCCC0,
    0x7770, 0xEEE0, 0xCCC0, 0x777,  0xEEE,  0xCCC,  0x777,  0xEEE,  0xCCC,  0x7700, 0xEE00, 0xCC00,
};

// Which image a feature is measured on.
enum class View { Upright, Transposed };

// Zone row * 4 + column becomes column * 4 + row. The top row 0xF of a transposed image is thus
// the left column 0x1111 of the upright one.
uint32_t ToUpright(uint32_t zones, View view)
{
    uint32_t transposed = 0;
    for (int zone = 0; zone < 16; ++zone)
        transposed |= (zones >> zone & 1) << (zone % 4 * 4 + zone / 4);
    return view == View::Transposed ? transposed : zones;
}

class CCatalog : public std::vector<CFeatureDescriptor> {
public:
    CCatalog();

private:
    // A feature of each kind for each of the places.
    void Add(std::span<const uint32_t> places, FeatureFlags flags, std::initializer_list<FeatureFlags> kinds = { {} },
             View view = View::Upright);
    void AddBands(std::span<const CBandZones> bands, FeatureFlag family);
    // The three entries stand for Aspect, Position and Height, which follow the ten bands of a
    // character at 70 to 72.
    void AddWholeCell(FeatureFlag family) { insert(end(), 3, { AllFeatureZones, { family, WholeCell } }); }
    void AddCjkFeatures();
    void AddMildCjkFeatures();
    void AddContourFeatures();
    void AddAdditionalCjkFeatures();
};

CCatalog::CCatalog()
{
    for (const auto bands : { std::span<const CBandZones>(RowBands), { ColumnBands }, { InnerBands } })
        AddBands(bands, CharacterFamily);
    AddWholeCell(CharacterFamily);
    AddCjkFeatures();
    AddMildCjkFeatures();
    AddContourFeatures();
    AddAdditionalCjkFeatures();
    // The families give 73 + 259 + 130 + 74 + 98 = 634. The sum says nothing about the order of
    // the entries, which has to be kept by hand.
    VSK_ASSERT(size() == CatalogFeatureCount);
}

void CCatalog::Add(std::span<const uint32_t> places, FeatureFlags flags, std::initializer_list<FeatureFlags> kinds,
                   View view)
{
    // Kinds vary fastest: all features of one place come before those of the next.
    for (const uint32_t zones : places)
        for (const FeatureFlags kind : kinds)
            push_back({ ToUpright(zones, view), flags | kind });
}

// A band of characters gets seven entries: runs, two margins, ink, squares and two more margins.
// The other families add a variation as the eighth.
void CCatalog::AddBands(std::span<const CBandZones> bands, FeatureFlag family)
{
    // The margins of a central band are not those of the character.
    const FeatureFlag margin = family == CjkCentralBandFamily ? Variation : Margin;
    for (const auto& [whole, lead, trail] : bands) {
        Add({ { whole } }, { family, Runs });
        Add({ { lead, trail } }, { family, margin });
        Add({ { whole } }, family, { Ink, Squares });
        Add({ { lead, trail } }, { family, margin });
        if (family != CharacterFamily)
            Add({ { whole } }, { family, Variation });
    }
}

void CCatalog::AddCjkFeatures()
{
    AddBands(CjkRowBands, CjkBandFamily);
    AddBands(CjkColumnBands, CjkBandFamily);
    AddBands(CjkCentralBands, CjkCentralBandFamily);
    AddBands(std::span(InnerBands).last(2), CjkBandFamily);
    AddWholeCell(CjkBandFamily);
    // The places of Down are those of the transposed image, so its second place, 0xCC, is entered
    // as 0x3300, the lower left quadrant.
    for (const FeatureFlag direction : { Across, Down, FirstDiagonal, SecondDiagonal })
        Add(WavePlaces, { CjkWaveFamily, direction }, { Coarse, Coarse, Fine, Fine },
            direction == Down ? View::Transposed : View::Upright);
}

void CCatalog::AddMildCjkFeatures()
{
    for (const View view : { View::Upright, View::Transposed })
        Add(BorderWindows, BorderProfileFamily, { {} }, view);
    for (const View view : { View::Upright, View::Transposed })
        Add(FlatTriangles, FlatTriangleFamily, { {} }, view);
    Add(DiagonalTriangles, DiagonalTriangleFamily);
    for (const View view : { View::Upright, View::Transposed })
        Add(FourierBands, { FourierFamily, view == View::Upright ? Across : Down },
            { Coarse, Coarse, Fine, Fine, Fine, Finest }, view);
}

void CCatalog::AddContourFeatures()
{
    // Columns come before rows here, unlike in the character family.
    for (const auto bands : { std::span(ColumnBands), std::span(RowBands) }) {
        for (const auto& [whole, lead, trail] : bands) {
            Add({ { lead, trail } }, { ContourBandFamily, Margin });
            Add({ { whole } }, { ContourBandFamily, Runs });
        }
    }
    for (const uint32_t quadrant : Quadrants) {
        const uint32_t zones = ToUpright(quadrant, View::Transposed);
        insert(end(), 6, { zones, { ContourQuadrantFamily, Ink } });
        // Direction has the same bit as Finest; the family flag keeps the two apart when a query
        // is matched.
        insert(end(), 8, { zones, { ContourQuadrantFamily, Direction } });
    }
}

void CCatalog::AddAdditionalCjkFeatures()
{
    // The three kinds stand for ink, edges and white of a zone. In the transposed image they are
    // edges, moment and white, so moment and white both count as Squares.
    Add(SoftZones, CjkZoneFamily, { Ink, Runs, Squares });
    Add(SoftZones, CjkZoneFamily, { Runs, Squares, Squares }, View::Transposed);
    for (const View view : { View::Upright, View::Transposed })
        Add(Quadrants, { ShiftedFourierFamily, view == View::Upright ? Across : Down }, { Coarse, Fine, Fine, Finest },
            view);
}

template <class Predicate>
CFeatureSelection SelectIf(Predicate isWanted)
{
    static const CCatalog catalog;
    CFeatureSelection selection;
    for (size_t i = 0; i < catalog.size(); ++i)
        selection[i] = isWanted(catalog[i]);
    return selection;
}

} // namespace

bool CFeatureDescriptor::IsValidQuery() const
{
    // Bit 0x1 passes only together with other flags. Bits that belong neither to a family nor to a
    // kind, such as 0x2000, are refused. Empty flags pass but select nothing, since every feature
    // has a family flag.
    constexpr FeatureFlags Reserved = FeatureFlags::FromWord(0x1);
    constexpr FeatureFlags AllFamilies = FeatureFlags::FromWord(0x1FFE);
    return zones <= AllFeatureZones && flags != Reserved && (Reserved | AllFamilies | AllFeatureKinds).HasAll(flags);
}

CFeatureDescriptor CFeatureDescriptor::Read(Vsk::CArchive& archive)
{
    // Braces evaluate their items from left to right, so the zones are read before the flags, in
    // the order of Write.
    return { archive.Read<uint32_t>(), archive.Read<FeatureFlag>() };
}

void CFeatureDescriptor::Write(Vsk::CArchive& archive) const
{
    archive.Write<uint32_t>(zones);
    archive.Write<uint32_t>(flags.ToWord());
}

// A feature of four zones, such as 0xF, needs a query of at least two zones that shares two with
// it: 0x33 will do, 0x11 will not. For a single zone the limits round down to 0, and it must
// itself be in the query.
bool IsFeatureAvailable(const CFeatureDescriptor& feature, const CFeatureDescriptor& query)
{
    const auto count = [](uint32_t zones) { return std::popcount(zones & AllFeatureZones); };
    const int own = count(feature.zones);
    return query.flags.HasAll(feature.flags) && count(query.zones) >= own / 2
           && count(feature.zones & query.zones) > own / 4;
}

CFeatureSelection SelectFeatures(const CFeatureDescriptor& query)
{
    return SelectIf([&](const CFeatureDescriptor& feature) { return IsFeatureAvailable(feature, query); });
}

CFeatureSelection SelectFeatures(FeatureFlags flags)
{
    return SelectIf([&](const CFeatureDescriptor& feature) { return flags.HasAll(feature.flags); });
}

CFeatureSelection SelectCharacterFeatures()
{
    return SelectFeatures(AllFeatureKinds | CharacterFamily);
}

CFeatureExtractor::CFeatureExtractor(const CFeatureSelection& selection) : count_(static_cast<int>(selection.count()))
{
    size_t number = 0;
    for (int family = 0; family < std::ssize(Families); ++family) {
        for (int i = 0; i < Families[family].count; ++i, ++number) {
            if (!selection[number])
                continue;
            // first counts within the family, so a stretch must not run on into the next one. If
            // 70 to 75 are selected, the stretches are { 0, 70, 3 } and { 1, 0, 3 }.
            if (i == 0 || !selection[number - 1])
                stretches_.push_back({ family, i, 0 });
            ++stretches_.back().count;
        }
    }
}

std::vector<uint8_t> CFeatureExtractor::Extract(const CRecognizerImage& cell) const
{
    std::vector<uint8_t> values(count_);
    auto next = values.begin();
    std::array<std::span<const uint8_t>, std::size(Families)> features;
    for (const auto& [family, first, count] : stretches_) {
        // The values of a family are fetched at its first stretch and reused for its later ones.
        if (features[family].empty())
            features[family] = Families[family].get(cell);
        next = std::copy_n(&features[family][first], count, next);
    }
    return values;
}

const CFeatureExtractor& GetFeatureExtractor(const CFeatureDescriptor& query)
{
    // Nodes of a map do not move, so a returned reference stays valid while the map grows, but no
    // longer than the thread lives.
    thread_local std::map<std::pair<uint32_t, uint32_t>, CFeatureExtractor> extractors;
    const std::pair key(query.zones, query.flags.ToWord());
    const auto known = extractors.find(key);
    return (known != extractors.end() ? known : extractors.emplace(key, SelectFeatures(query)).first)->second;
}

} // namespace Kestrel

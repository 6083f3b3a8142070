#include "Patterns/Features/FeatureCatalog.h"

#include "Images/Contours/CellContours.h"
#include "Patterns/Features/CharacterFeatures.h"
#include "Platform/Vsk/Archive.h"

namespace Kestrel {
namespace {

constexpr uint32_t AllZones = 0xFFFF;

// The zones of a band of scan lines, and those in which its lines start and end.
struct CBandZones {
    uint32_t whole;
    uint32_t lead;
    uint32_t trail;
};

constexpr CBandZones RowBands[] = { { 0xF, 0x1, 0x8 }, { 0xFF0, 0x110, 0x880 }, { 0xF000, 0x1000, 0x8000 } };
constexpr CBandZones ColumnBands[] = { { 0x3333, 0x3, 0x3000 }, { 0x6666, 0x6, 0x6000 }, { 0xCCCC, 0xC, 0xC000 } };
constexpr CBandZones InnerBands[] = {
    { 0x2222, 0x2, 0x2000 }, { 0x4444, 0x4, 0x4000 }, { 0x8421, 0x1, 0x8000 }, { 0x8421, 0x1, 0x8000 }
};
constexpr uint32_t Quadrants[] = { 0x33, 0x3300, 0xCC, 0xCC00 };

// Features that this library lacks have no flags.
using CCatalog = std::array<CFeatureDescriptor, CatalogFeatureCount>;

CCatalog MakeCatalog()
{
    using enum FeatureFlag;
    CCatalog catalog;
    auto next = catalog.begin() + FirstCharacterFeature;
    FeatureFlag family = CharacterFamily;
    const auto add = [&](uint32_t zones, FeatureFlag kind, int count = 1) {
        next = std::fill_n(next, count, CFeatureDescriptor{ zones, { family, kind } });
    };
    const auto addMargins = [&](const CBandZones& band) {
        add(band.lead, Margin);
        add(band.trail, Margin);
    };

    for (const auto bands : { std::span<const CBandZones>(RowBands), { ColumnBands }, { InnerBands } }) {
        for (const CBandZones& band : bands) {
            add(band.whole, Runs);
            addMargins(band);
            add(band.whole, Ink);
            add(band.whole, Squares);
            addMargins(band);
        }
    }
    add(AllZones, WholeCell, 3);

    next = catalog.begin() + FirstContourFeature;
    family = ContourBandFamily;
    for (const auto bands : { std::span(ColumnBands), std::span(RowBands) }) {
        for (const CBandZones& band : bands) {
            addMargins(band);
            add(band.whole, Runs);
        }
    }
    family = ContourQuadrantFamily;
    for (const uint32_t quadrant : Quadrants) {
        add(quadrant, Ink, 6);
        add(quadrant, Direction, 8);
    }
    return catalog;
}

template <class Predicate>
CFeatureSelection SelectIf(Predicate isWanted)
{
    static const CCatalog catalog = MakeCatalog();
    CFeatureSelection selection;
    for (size_t i = 0; i < catalog.size(); ++i)
        selection[i] = !catalog[i].flags.IsEmpty() && isWanted(catalog[i]);
    return selection;
}

} // namespace

CFeatureDescriptor CFeatureDescriptor::Read(Vsk::CArchive& archive)
{
    return { archive.Read<uint32_t>(), archive.Read<FeatureFlag>() };
}

void CFeatureDescriptor::Write(Vsk::CArchive& archive) const
{
    archive.Write<uint32_t>(zones);
    archive.Write<uint32_t>(flags.ToWord());
}

bool IsFeatureAvailable(const CFeatureDescriptor& feature, const CFeatureDescriptor& query)
{
    const auto count = [](uint32_t zones) { return std::popcount(zones & AllZones); };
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

std::vector<uint8_t> ExtractSelectedFeatures(const CRecognizerImage& cell, const CFeatureSelection& selection)
{
    std::vector<uint8_t> values;
    for (int i = 0; i < CCharacterFeatures::Count; ++i)
        if (selection[FirstCharacterFeature + i])
            values.push_back(GetFeatures(cell)[i]);
    for (int i = 0; i < ContourFeatureCount; ++i)
        if (selection[FirstContourFeature + i])
            values.push_back(GetContourFeatures(cell)[i]);
    VSK_ASSERT(values.size() == selection.count());
    return values;
}

} // namespace Kestrel

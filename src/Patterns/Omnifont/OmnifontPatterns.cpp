/*
 * Loads, saves and cuts down the omnifont store, and links it to the stores it works with. Load
 * and Save go through the same sequence of sections, so a change to one needs the same change in
 * the other. Initialize obtains the raster store and the part store from the manager, and
 * GetRasterPatterns must not be called before a raster store is set, there or by the constructor.
 * CreateSubset copies the whole store and then narrows the copy.
 */
#include "Patterns/Omnifont/OmnifontPatterns.h"

#include "Patterns/Raster/RasterPatterns.h"
#include "Patterns/Stores/PatternsManager.h"

namespace Kestrel {
namespace {

constexpr int32_t CurrentVersion = 16;
// Has the old form of D-feature terms.
constexpr int32_t PreviousVersion = 15;

// These are positions in the header, so their order must match the list that Save writes.
enum HeaderWord {
    MagicWord,
    VersionWord,
    FeatureScaleWord,
    PatternCountWord,
    DifferenceCountWord,
    GeometryCountWord,
    SectionsWord,
    RevisionWord,
};
enum class Section : uint32_t { Limits = 0x1, NormalizedWeights = 0x2 };
using Sections = Vsk::CFlags<Section>;

// Load and Save both walk this list, so its order is the order in the file, whatever the order in
// the struct.
constexpr int16_t CPreferenceWeights::*PreferenceFields[] = {
    &CPreferenceWeights::omnifontStep, &CPreferenceWeights::rasterStep, &CPreferenceWeights::omnifontConfidence,
    &CPreferenceWeights::rasterConfidence, &CPreferenceWeights::bias
};

// Accepts version 16 with revision 0, or version 15 with revision 4 or 5. The feature scale must
// equal MaxFeatureValue in both cases, and negative counts are refused before Load uses them.
std::vector<int32_t> ReadHeader(Vsk::CArchive& archive)
{
    std::vector<int32_t> header = archive.ReadArray<int32_t>(StandardHeaderWords);
    archive.Require(header[MagicWord] == StandardPatternsMagic && header[PatternCountWord] >= 0
                    && header[DifferenceCountWord] >= 0 && header[GeometryCountWord] >= 0);
    const int revision = header[RevisionWord];
    const bool isCurrent = header[VersionWord] == CurrentVersion && revision == 0;
    const bool isPrevious = header[VersionWord] == PreviousVersion && (revision == 4 || revision == 5);
    RequireVersion(archive, (isCurrent || isPrevious) && header[FeatureScaleWord] == MaxFeatureValue);
    return header;
}

// The raster store numbers its patterns in its own way, so it can only be cut down by whole graphemes.
std::optional<CPatList> WidenToGraphemes(const CPatList* filter)
{
    return filter != nullptr ? std::optional(CPatList(filter->GetGraphemes(true))) : std::nullopt;
}

} // namespace

COmnifontPatterns::COmnifontPatterns(std::string name, COmnifontData data,
                                     std::shared_ptr<const CRasterPatterns> rasterPatterns)
    : CPatterns(std::move(name)), data_(std::move(data)), rasterPatterns_(std::move(rasterPatterns))
{
}

const CRasterPatterns& COmnifontPatterns::GetRasterPatterns() const
{
    VSK_ASSERT(rasterPatterns_);
    return *rasterPatterns_;
}

const COmnifontPatterns* COmnifontPatterns::GetPartPatterns() const
{
    // The part store answers with itself because Initialize leaves its own pointer null. Other
    // stores give null until Initialize has run, and "CjkPart" does so afterwards too.
    return Name() == PartPatternsName ? this : partPatterns_.get();
}

// Both limits are inclusive: with limits of 60 omnifont and 40 raster, distances 60 and 40 pass,
// but 61 and 40 do not. A grapheme beyond the table fails, so a store without limits answers false
// for every grapheme.
bool COmnifontPatterns::IsWithinLimits(GridId grid, int omnifontDistance, int rasterDistance) const
{
    VSK_ASSERT(grid >= 0);
    return grid < std::ssize(data_.limits) && omnifontDistance <= data_.limits[grid].omnifont
           && rasterDistance <= data_.limits[grid].raster;
}

void COmnifontPatterns::Initialize(CPatternsManager& manager, const CPatList* filter)
{
    // The part store is requested without the filter, while the raster store gets the filter
    // widened to whole graphemes.
    if (Name() != PartPatternsName && Name() != "CjkPart")
        partPatterns_ = manager.Share<COmnifontPatterns>(PartPatternsName);
    const std::optional<CPatList> graphemes = WidenToGraphemes(filter);
    rasterPatterns_ = manager.Share<CRasterPatterns>(Name(), graphemes ? &*graphemes : nullptr);
}

void COmnifontPatterns::Load(Vsk::CArchive& archive, const CPatList* filter)
{
    const std::vector<int32_t> header = ReadHeader(archive);
    const TermForm form = header[VersionWord] == PreviousVersion ? TermForm::Old : TermForm::Current;
    const Sections sections = Sections::FromWord(header[SectionsWord]);

    // Everything is read into a local and moved over at the end, so a read that throws halfway
    // leaves the old data in place.
    COmnifontData data;
    data.patterns = CFeaturePatternSet::Read(archive, filter);
    data.confidence = CConfidenceCurve::Read(archive);
    data.differences = COmnifontDifPatterns::Read(archive, header[DifferenceCountWord], form, filter);
    for (const auto field : PreferenceFields)
        data.preference.*field = archive.Read<int16_t>();
    data.geometry = CGeometryTable::Read(archive, header[GeometryCountWord], VerticalMeasureCount);
    data.smallPunctuationConfidence = CConfidenceCurve::Read(archive);
    if (sections.Has(Section::Limits)) {
        data.limits.resize(archive.ReadCount(2 * sizeof(int16_t)));
        // The raster limit comes first in both the file and the struct, and the braces keep the
        // two reads in that order.
        for (CDistanceLimits& limits : data.limits)
            limits = { archive.Read<int16_t>(), archive.Read<int16_t>() };
    }
    if (sections.Has(Section::NormalizedWeights))
        data.normalizedWeights = CNormalizedWeights::Read(archive);
    data_ = std::move(data);
}

void COmnifontPatterns::Save(Vsk::CArchive& archive) const
{
    // The weights section is written even if Load found none, while the limits section depends on
    // there being limits. The version is the current one, so a store loaded from version 15 is
    // saved as version 16.
    const Sections sections = Sections(Section::NormalizedWeights).Set(Section::Limits, !data_.limits.empty());
    WriteHeader(archive, StandardHeaderWords,
                { StandardPatternsMagic, CurrentVersion, MaxFeatureValue,
                  static_cast<int32_t>(data_.patterns.Patterns().size()), data_.differences.GetCount(),
                  data_.geometry.GetRecordCount(), static_cast<int32_t>(sections.ToWord()) });
    data_.patterns.Write(archive);
    data_.confidence.Write(archive);
    data_.differences.Write(archive);
    for (const auto field : PreferenceFields)
        archive.Write<int16_t>(data_.preference.*field);
    data_.geometry.Write(archive, VerticalMeasureCount);
    data_.smallPunctuationConfidence.Write(archive);
    if (sections.Has(Section::Limits)) {
        archive.Write<int32_t>(static_cast<int32_t>(data_.limits.size()));
        for (const CDistanceLimits& limits : data_.limits) {
            archive.Write<int16_t>(limits.raster);
            archive.Write<int16_t>(limits.omnifont);
        }
    }
    data_.normalizedWeights.Write(archive);
    WriteStandardBanner(archive);
}

std::unique_ptr<CPatterns> COmnifontPatterns::CreateSubset(const CPatList* filter) const
{
    VSK_ASSERT(filter == nullptr || Name() != PartPatternsName);
    auto subset = std::make_unique<COmnifontPatterns>(*this);
    // Even an unfiltered copy loses its limits, so IsWithinLimits answers false on it and Save
    // leaves that section out.
    subset->data_.limits.clear();
    if (filter == nullptr || filter->HasEverything())
        return subset;
    subset->data_.patterns = data_.patterns.Filtered(filter);
    subset->data_.differences.Keep(filter);
    subset->data_.normalizedWeights.Keep(filter);
    // The copy shares the raster store of the original until it gets a narrowed one of its own
    // here. The part store stays shared.
    if (rasterPatterns_) {
        const CPatList graphemes = *WidenToGraphemes(filter);
        // The cast relies on a raster store's CreateSubset returning a raster store.
        subset->rasterPatterns_ = std::static_pointer_cast<const CRasterPatterns>(
            std::shared_ptr<CPatterns>(rasterPatterns_->CreateSubset(&graphemes)));
    }
    return subset;
}

} // namespace Kestrel

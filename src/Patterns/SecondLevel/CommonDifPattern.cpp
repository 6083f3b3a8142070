/*
 * Evaluates and stores two kinds of linear rule, each a bias plus weighted differences between the
 * classifiers' results for two variants. The default rule scales its sum by the size of its own
 * weights, while the pair rule adds measurements of the cell image and divides by a stored scale.
 * Both end in ToValue, which bounds the result. A pair rule is stored packed, with sizes squeezed
 * into bit fields, or expanded, with full counts, and both forms must pass IsValid before use.
 */
#include "Patterns/SecondLevel/CommonDifPattern.h"

#include "Graphemes/Cjk/SymbolFrequency.h"
#include "Graphemes/Results/CellQuality.h"
#include "Images/Cell/ImageInspectors.h"
#include "Patterns/Stores/StandardPatternsFile.h"

#include <algorithm>
#include <numeric>

namespace Kestrel {
namespace {

using EntryForm = CWeightDifFeature::Form;
using Vsk::RoundDivideAwayFromZero;

constexpr int Unit = CWeightDifFeature::Unit;
// From this version of their store on, pair patterns have the present form of entries.
constexpr int EntryFormVersion = 4;

// The packed form.
constexpr int PackedHeadSize = 16;
// The packed head has twelve bits for the size below the tool flag, so a size under this limit
// cannot spill into the flag or the state.
constexpr int SizeLimit = 2048;
// Counts must stay below this, so 254 is the largest, which fits the single byte of the packed
// form.
constexpr int CountLimit = 255;
constexpr int ToolFlagShift = 12;
constexpr int StateShift = 13;
// The expanded one.
constexpr uint8_t ToolFlagBit = 0x80;
constexpr uint8_t StateMask = 0x0F;

// A feature that has no value counts as 0 and so leaves the sum alone, and no single feature can
// exceed MaxValue in either direction.
int Clamp(std::optional<int> value)
{
    return std::clamp(value.value_or(0), -CWeightDifFeature::MaxValue, CWeightDifFeature::MaxValue);
}

// Keeps a computed value strictly between the two NoPairMargin bounds, however large the sum was.
int ToValue(int64_t value)
{
    return static_cast<int>(std::clamp<int64_t>(value, -NoPairMargin + 1, NoPairMargin - 1));
}

// What the first variant gains by fitting the line better, if a penalty as large as the best quality is worth `full`.
int64_t GetGeometryTerm(const CRecVariant& first, const CRecVariant& second, int64_t full, int divisor = 1)
{
    if (!first.Has(VariantFlag::Geometry) || !second.Has(VariantFlag::Geometry))
        return 0;
    // The gap between the penalties is taken relative to the smaller one, but never to less than
    // Perfect, which also keeps the divisor from being zero. Penalties of 0 and Perfect give the
    // whole of `full`; twice and three times Perfect give only half of it.
    const int midpoint = std::max<int>(CellQuality::Perfect, std::min(first.geometryPenalty, second.geometryPenalty));
    return RoundDivideAwayFromZero(full * (second.geometryPenalty - first.geometryPenalty), divisor * midpoint);
}

// Positive when the first variant is the commoner.
int GetFrequencyLead(const CRecVariant& first, const CRecVariant& second)
{
    return PenaltyForKoreanPair(second.grid, first.grid);
}

// The mean absolute weight times the number of distinct sources. Weights 30, -10 and 20 from two
// sources give 2 * 60 / 3 = 40. It is at least 1, even without entries, because Compare divides by
// it.
int64_t GetNormalizer(std::span<const CWeightDifFeature> entries)
{
    unsigned sources = 0;
    int64_t weights = 0;
    for (const CWeightDifFeature& entry : entries) {
        sources |= 1U << static_cast<int>(entry.source);
        weights += std::abs(entry.weight);
    }
    const int64_t count = std::max<int64_t>(std::ssize(entries), 1);
    return std::max<int64_t>(RoundDivideAwayFromZero(std::popcount(sources) * weights, count), 1);
}

std::vector<CWeightDifFeature> ReadEntries(Vsk::CArchive& archive, int count, EntryForm form)
{
    std::vector<CWeightDifFeature> entries(archive.CheckCount(count, CWeightDifFeature::RecordSize));
    for (CWeightDifFeature& entry : entries)
        entry = CWeightDifFeature::Read(archive, form);
    return entries;
}

void WriteCountedEntries(Vsk::CArchive& archive, std::span<const CWeightDifFeature> entries)
{
    archive.Write<int32_t>(static_cast<int>(entries.size()));
    for (const CWeightDifFeature& entry : entries)
        entry.Write(archive, EntryForm::KindFirst);
}

int MeasureDFeature(const CDFeature& feature, const CInspectedCell& cell, int percent)
{
    // A feature may ask for the original image inspector, which then replaces the one chosen for
    // the cell. Only the three comparison kinds below also use the part patterns and the percent.
    const IImageInspector& inspector = feature.usesOriginalImage ? OriginalImageInspector() : cell.inspector;
    using enum DFeatureKind;
    if (feature.kind == GraphemePair || feature.kind == CjkRoot || feature.kind == RootGraphemePair)
        return CalculateComparisonDFeature({ cell.image, inspector, cell.partPatterns }, feature, percent);
    return CalculateInspectedDFeature(inspector, cell.image, feature);
}

// The order of the reads is the file layout. Both counts come before the selector, but the
// D-features themselves follow the entries, so the vector is sized early to hold their count.
CCommonDifPattern ReadPacked(Vsk::CArchive& archive, EntryForm entryForm)
{
    CCommonDifPattern pattern;
    const int size = archive.Read<int16_t>();
    const auto head = archive.Read<uint16_t>();
    pattern.state = static_cast<CDiffPattern::State>(head >> StateShift);
    pattern.toolFlag = (head >> ToolFlagShift & 1) != 0;
    const int entryCount = archive.Read<uint8_t>();
    pattern.dFeatures.resize(archive.Read<uint8_t>());
    pattern.selector = CFeatureDescriptor::Read(archive);
    pattern.bias = archive.Read<int16_t>();
    pattern.scale = archive.Read<int16_t>();
    pattern.entries = ReadEntries(archive, entryCount, entryForm);
    for (CDFeature& feature : pattern.dFeatures)
        feature = CDFeature::ReadRecord(archive);
    // The size is stored twice, alone and in the low twelve bits of the head. With size 300, the
    // flag set and state 2 the head is 300 + 4096 + 16384 = 20780, and its remainder by 4096 is
    // 300 again. A negative size cannot pass.
    archive.Require(size == head % (1 << ToolFlagShift));
    // The image weights have no count of their own. They are still empty here, so GetPackedSize
    // covers just the head and the records, and the rest of the size is weights: 200 in all with
    // 160 so far leaves 40.
    pattern.imageWeights = archive.ReadArray<int8_t>(size - pattern.GetPackedSize());
    return pattern;
}

// Here bias and scale come before the selector, and each list brings its own count. The limits of
// the packed form still apply, since Read checks IsValid for both forms.
CCommonDifPattern ReadExpanded(Vsk::CArchive& archive, EntryForm entryForm)
{
    CCommonDifPattern pattern;
    const auto head = archive.Read<uint8_t>();
    pattern.state = static_cast<CDiffPattern::State>(head & StateMask);
    pattern.toolFlag = (head & ToolFlagBit) != 0;
    pattern.bias = archive.Read<int16_t>();
    pattern.scale = archive.Read<int16_t>();
    pattern.selector = CFeatureDescriptor::Read(archive);
    pattern.entries = ReadEntries(archive, archive.Read<int32_t>(), entryForm);
    pattern.dFeatures = CDFeature::ReadArray(archive);
    pattern.imageWeights = archive.ReadArray<int8_t>(archive.Read<int32_t>());
    return pattern;
}

} // namespace

int64_t CCommonDefaultDifPattern::GetVariantScore(const CRecVariant& variant) const
{
    // The bias is raised to the fractions of a unit in which the entries are summed, so that
    // rounding happens once, at the end.
    int64_t sum = int64_t{ bias } * Unit;
    for (const CWeightDifFeature& entry : entries)
        sum += entry.weight * Clamp(entry.Calculate(variant));
    return RoundDivideAwayFromZero(sum, Unit);
}

int CCommonDefaultDifPattern::Compare(const CRecVariant& first, const CRecVariant& second) const
{
    int64_t sum = int64_t{ bias } * Unit;
    for (const CWeightDifFeature& entry : entries)
        sum += entry.weight * Clamp(entry.Calculate(first, second));
    // The terms for geometry and frequency grow with the mean score of the two variants, hence the
    // divisor 2 in both. They thus keep their influence beside entries of any size.
    const int64_t scores = GetVariantScore(first) + GetVariantScore(second);
    const int64_t total = RoundDivideAwayFromZero(sum, Unit) + GetGeometryTerm(first, second, scores, 2)
                          + RoundDivideAwayFromZero(GetFrequencyLead(first, second) * scores, 2 * CellQuality::Perfect);
    // The size is rounded up and the sign put back afterwards, so a total other than 0 never
    // becomes a tie. A total of 7 with a normalizer of 40 gives 18, and -7 gives -18.
    const int64_t size = Vsk::CeilDivide(100 * std::abs(total), GetNormalizer(entries));
    return ToValue(total < 0 ? -size : size);
}

CCommonDefaultDifPattern CCommonDefaultDifPattern::Read(Vsk::CArchive& archive, int version)
{
    // Only version 3 repeats its number at the start, so for older versions that word must not be
    // read. They have no auxiliary word either, and it keeps its default of 1.
    archive.Require(IsKnownVersion(version) && (version < Version || archive.Read<int32_t>() == Version));
    CCommonDefaultDifPattern pattern{ .bias = archive.Read<int32_t>() };
    if (version == Version)
        pattern.auxiliary = archive.Read<int32_t>();
    pattern.entries =
        ReadEntries(archive, archive.Read<int32_t>(), version == 1 ? EntryForm::Code : EntryForm::KindFirst);
    return pattern;
}

void CCommonDefaultDifPattern::Write(Vsk::CArchive& archive) const
{
    for (const int word : { Version, bias, auxiliary })
        archive.Write<int32_t>(word);
    WriteCountedEntries(archive, entries);
}

// The selector is tested first because the extractor is looked up by it. The weights must match
// the extractor's count for the sum in Compare, scale is a divisor there, and the limits on size
// and counts let any valid pattern be written packed.
bool CCommonDifPattern::IsValid() const
{
    return selector.IsValidQuery() && std::ssize(imageWeights) == GetFeatureExtractor(selector).GetCount()
           && state <= CDiffPattern::State::Tuned && scale != 0 && GetPackedSize() < SizeLimit
           && entries.size() < CountLimit && dFeatures.size() < CountLimit
           && std::ranges::all_of(entries, &CWeightDifFeature::IsValid)
           && std::ranges::all_of(dFeatures, &CDFeature::IsValid);
}

int CCommonDifPattern::GetPackedSize() const
{
    return static_cast<int>(PackedHeadSize + CWeightDifFeature::RecordSize * entries.size()
                            + CDFeature::RecordSize * dFeatures.size() + imageWeights.size());
}

int CCommonDifPattern::Compare(const CRecVariant& first, const CRecVariant& second, const CInspectedCell& cell) const
{
    constexpr int GeometryWeight = 40;
    int64_t sum = bias;
    // Each difference is rounded to whole units before it is weighted, whereas the default rule
    // rounds only its finished sum.
    for (const CWeightDifFeature& entry : entries)
        sum += entry.weight * RoundDivideAwayFromZero(Clamp(entry.Calculate(first, second)), Unit);

    // A percent is used only if both variants carry one; otherwise the features are measured with
    // 100.
    const bool havePercents = first.flags.HasAny(PercentCarryingFlags) && second.flags.HasAny(PercentCarryingFlags);
    const int percent = havePercents ? std::min(first.percent, second.percent) : 100;
    for (const CDFeature& feature : dFeatures)
        sum += feature.weight * MeasureDFeature(feature, cell, percent);

    const std::vector<uint8_t> features = GetFeatureExtractor(selector).Extract(cell.image);
    VSK_ASSERT(features.size() == imageWeights.size());
    sum += std::inner_product(features.begin(), features.end(), imageWeights.begin(), 0);
    // Both terms are multiplied by scale so that the division below cancels it, and they weigh the
    // same in every pattern. With scale 50, penalties of 0 and Perfect add 40 * 50 = 2000, which
    // is 100 * 2000 / 50 = 4000 in the result before ToValue limits it.
    sum += GetGeometryTerm(first, second, GeometryWeight * scale) + scale * GetFrequencyLead(first, second);
    // This division drops the fraction, unlike the default rule: a sum of 7 with scale 40 gives
    // 17.
    return ToValue(100 * sum / scale);
}

CCommonDifPattern CCommonDifPattern::Read(Vsk::CArchive& archive, Form form, int version)
{
    // Stores before version 4 have entries in the Code form, whether packed or expanded. Later
    // ones put the source first when packed and the kind first when expanded.
    const auto entryForm = [&](EntryForm current) { return version < EntryFormVersion ? EntryForm::Code : current; };
    CCommonDifPattern pattern = form == Form::Packed ? ReadPacked(archive, entryForm(EntryForm::SourceFirst))
                                                     : ReadExpanded(archive, entryForm(EntryForm::KindFirst));
    archive.Require(pattern.IsValid());
    return pattern;
}

void CCommonDifPattern::Write(Vsk::CArchive& archive, Form form) const
{
    VSK_ASSERT(IsValid());
    if (form == Form::Packed) {
        const int size = GetPackedSize();
        archive.Write<int16_t>(static_cast<int16_t>(size));
        // The parts can be joined with OR only because IsValid has bounded the size; a larger one
        // would change the flag bit.
        archive.Write<uint16_t>(
            static_cast<uint16_t>(size | toolFlag << ToolFlagShift | static_cast<int>(state) << StateShift));
        archive.Write<uint8_t>(static_cast<uint8_t>(entries.size()));
        archive.Write<uint8_t>(static_cast<uint8_t>(dFeatures.size()));
        selector.Write(archive);
        archive.WriteArray<int16_t>({ { bias, scale } });
        for (const CWeightDifFeature& entry : entries)
            entry.Write(archive, EntryForm::SourceFirst);
        for (const CDFeature& feature : dFeatures)
            feature.WriteRecord(archive);
    } else {
        archive.Write<uint8_t>(static_cast<uint8_t>(state) | (toolFlag ? ToolFlagBit : 0));
        archive.WriteArray<int16_t>({ { bias, scale } });
        selector.Write(archive);
        WriteCountedEntries(archive, entries);
        CDFeature::WriteArray(archive, dFeatures);
        archive.Write<int32_t>(static_cast<int>(imageWeights.size()));
    }
    // The weights come last in both forms. Only the expanded form has written their count; a
    // packed reader works it out from the size.
    archive.WriteArray<int8_t>(imageWeights);
}

} // namespace Kestrel

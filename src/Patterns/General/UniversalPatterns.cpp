/*
 * Stores patterns as records of an id and one byte for each selected feature, and measures a cell
 * against them. The selection comes first in the archive because it fixes the record size, which
 * the records behind it must match. Records of the older layout are gathered into one block while
 * reading, and writing uses the current layout alone. The recognizer extracts the features of its
 * cell at the first measurement and uses them again for every later record.
 */
#include "Patterns/General/UniversalPatterns.h"

#include "Patterns/Stores/StandardPatternsFile.h"

namespace Kestrel {
namespace {

constexpr int HolderVersion = 3;
constexpr int SeparateRecordsVersion = 2;
constexpr int WithPercentileVersion = 2;
constexpr int MaskWordBits = 32;

// Turns records that each carry their own size into the contiguous block that CIndexedPatterns
// takes, leaving the sizes out.
CIndexedPatterns ReadSeparateRecords(Vsk::CArchive& archive, int recordSize)
{
    archive.Require(archive.Read<int32_t>() == recordSize);
    Vsk::CArchive records;
    CPatId previous;
    for (int count = archive.ReadCount(recordSize); count > 0; --count) {
        const CPatId id = CPatId::Read(archive);
        const int size = archive.ReadCount(1);
        // Ids must rise strictly, which also rules out duplicates, and each size must fit the
        // selection, since the block has a single record size.
        archive.Require(id.IsValid() && id > previous && CIndexedPatterns::IdSize + size == recordSize);
        id.Write(records);
        records.WriteBytes(archive.ReadBytes(size));
        previous = id;
    }
    return { recordSize, records.Bytes() };
}

} // namespace

bool CUniversalSelection::IsValid() const
{
    constexpr int MaxCandidateCount = 99;
    return features.any() && candidateBound >= 1 && candidateBound < MaxDistance && candidateCount >= 1
           && candidateCount <= MaxCandidateCount;
}

CUniversalSelection CUniversalSelection::Read(Vsk::CArchive& archive)
{
    // Starts from no features instead of the default selection, because the loop only sets bits.
    CUniversalSelection selection{ .features = {} };
    const std::vector<uint32_t> words = archive.ReadArray<uint32_t>(archive.Read<int32_t>());
    for (size_t i = 0; i < words.size() * MaskWordBits; ++i) {
        if ((words[i / MaskWordBits] >> i % MaskWordBits & 1) != 0) {
            // Zero bits past the end of the catalogue are accepted, so surplus empty words do no
            // harm; a set bit there fails the read.
            archive.Require(i < CatalogFeatureCount);
            selection.features.set(i);
        }
    }
    selection.candidateBound = archive.Read<int32_t>();
    selection.candidateCount = archive.Read<int32_t>();
    archive.Require(selection.IsValid());
    return selection;
}

void CUniversalSelection::Write(Vsk::CArchive& archive) const
{
    std::vector<uint32_t> words;
    for (size_t i = 0; i < features.size(); ++i) {
        if (features[i]) {
            // The index rises, so the last word is the one that holds the current feature, and no
            // empty words are written at the end. Features 3 and 40 give two words, 8 and 256.
            words.resize(i / MaskWordBits + 1);
            words.back() |= 1U << i % MaskWordBits;
        }
    }
    archive.Write<int32_t>(static_cast<int>(words.size()));
    archive.WriteArray<uint32_t>(words);
    archive.Write<int32_t>(candidateBound);
    archive.Write<int32_t>(candidateCount);
}

// The record size is taken from extractor_, so extractor_ must stay declared before patterns_.
CUniversalPatternHolder::CUniversalPatternHolder(const CUniversalSelection& selection, std::span<const uint8_t> records)
    : selection_(selection),
      extractor_(selection.features),
      patterns_(CIndexedPatterns::IdSize + extractor_.GetCount(), records)
{
    VSK_ASSERT(selection.IsValid());
}

CUniversalPatternHolder CUniversalPatternHolder::Read(Vsk::CArchive& archive, const CPatList* filter)
{
    const int version = archive.Read<int32_t>();
    archive.Require(version == HolderVersion || version == SeparateRecordsVersion);
    // Built without records first, to learn from the selection what record size to expect.
    CUniversalPatternHolder holder(CUniversalSelection::Read(archive), {});
    const int recordSize = holder.patterns_.RecordSize();
    if (version == HolderVersion) {
        holder.patterns_ = CIndexedPatterns::Read(archive, filter);
        archive.Require(holder.patterns_.RecordSize() == recordSize);
    } else {
        holder.patterns_ = ReadSeparateRecords(archive, recordSize);
        // ReadSeparateRecords takes no filter, so the records are thinned out afterwards.
        holder.Keep(filter);
    }
    holder.qualityLine_ = ReadCurvePoints(archive);
    return holder;
}

void CUniversalPatternHolder::Write(Vsk::CArchive& archive) const
{
    archive.Write<int32_t>(HolderVersion);
    selection_.Write(archive);
    patterns_.Write(archive);
    WriteCurvePoints(archive, qualityLine_);
}

CUniversalPatternsWithPercentile CUniversalPatternsWithPercentile::Read(Vsk::CArchive& archive, const CPatList* filter)
{
    archive.Require(archive.Read<int32_t>() == WithPercentileVersion);
    CUniversalPatternsWithPercentile patterns{ CUniversalPatternHolder::Read(archive, filter), {} };
    patterns.percentiles.Read(archive);
    return patterns;
}

void CUniversalPatternsWithPercentile::Write(Vsk::CArchive& archive) const
{
    archive.Write<int32_t>(WithPercentileVersion);
    holder.Write(archive);
    percentiles.Write(archive);
}

void CUniversalRecognizer::EstimateResult(std::span<CRecVariant> variants) const
{
    // Variants go in one at a time, because those to be left alone may stand anywhere in the span.
    for (CRecVariant& variant : variants)
        if (!variant.flags.HasAny(ScriptPositionFlags))
            EstimateVariants({ &variant, 1 });
}

int CUniversalRecognizer::Measure(const uint8_t* record, int bound) const
{
    // An empty vector means not extracted yet; a valid selection has at least one feature.
    if (features_.empty())
        features_ = holder_.ExtractFeatures(cell_);
    return PatternDistance(record + CIndexedPatterns::IdSize, features_, bound);
}

} // namespace Kestrel

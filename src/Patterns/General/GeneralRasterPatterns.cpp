/*
 * Stores raster templates together with their shape and percentiles, and measures a cell against
 * them. The shape says how the bytes of a record are to be read, so shape and records are replaced
 * together. Old files hold a table of templates, which is turned into indexed records while
 * loading; saving writes the current form. The recognizer prepares the cell when the first
 * template is compared and reuses that for the others.
 */
#include "Patterns/General/GeneralRasterPatterns.h"

#include "Images/Cell/RecognizerImage.h"
#include "Patterns/Raster/RasterPatternsFile.h"
#include "Patterns/Stores/StandardPatternsFile.h"

#include <algorithm>
#include <set>

namespace Kestrel {
namespace {

enum FileVersion { OldestVersion = 2, WithFurtherParameters, CurrentVersion };

bool HasDistinctIds(const CRasterPatternTable& table)
{
    // A set drops repeated ids, so five templates with four different ids give 4 against 5 and
    // fail.
    std::set<CPatId> ids;
    for (int i = 0; i < table.GetCount(); ++i)
        ids.insert(table[i].GetId());
    return std::ssize(ids) == table.GetCount();
}

} // namespace

CGeneralRasterPatterns::CGeneralRasterPatterns(std::string name, VariantFlag classifier)
    : CPatterns(std::move(name)), placement_(classifier)
{
    using enum VariantFlag;
    VSK_ASSERT(classifier == GeneralRaster || classifier == CjkFontRaster || classifier == SimpleScriptRaster);
}

void CGeneralRasterPatterns::Load(Vsk::CArchive& archive, const CPatList* filter)
{
    // Reading goes into a copy that replaces this object at the end, so an exception on the way
    // leaves the object as it was. The copy also brings the name and the placement, which are not
    // read here.
    CGeneralRasterPatterns loaded = *this;
    const int version = archive.Read<int32_t>();
    archive.Require(version >= OldestVersion && version <= CurrentVersion);
    if (version == CurrentVersion) {
        loaded.shape_ = CRasterShape::Read(archive);
        loaded.furtherParameters_ = archive.ReadArray<int32_t>(std::ssize(furtherParameters_));
        loaded.patterns_ = CIndexedPatterns::Read(archive, filter);
        // Templates are read by the shape, so records of another size would be misread or overrun.
        archive.Require(loaded.patterns_.RecordSize() == loaded.shape_.GetRecordSize());
    } else {
        // Version 2 has no further parameters, and the present values stay.
        const CRasterPatternTable table = ReadEmbeddedRasterTable(
            archive, version == WithFurtherParameters ? loaded.furtherParameters_ : std::span<int32_t>());
        // Indexing asserts that ids differ, so a file that repeats one has to be turned down
        // before that.
        archive.Require(HasDistinctIds(table));
        // The percentiles follow the templates in every version and are read below.
        loaded.SetPatterns(table.Shape(), table.Bytes(), {});
    }
    loaded.percentiles_.Read(archive);
    *this = std::move(loaded);
}

void CGeneralRasterPatterns::Save(Vsk::CArchive& archive) const
{
    archive.Write<int32_t>(CurrentVersion);
    shape_.Write(archive);
    archive.WriteArray<int32_t>(furtherParameters_);
    patterns_.Write(archive);
    percentiles_.Write(archive);
}

std::unique_ptr<CPatterns> CGeneralRasterPatterns::CreateSubset(const CPatList* filter) const
{
    return CopyAndKeep(*this, filter);
}

void CGeneralRasterPatterns::SetPatterns(const CRasterShape& shape, std::span<const uint8_t> records,
                                         CPercentileTable percentiles)
{
    // The records are copied and sorted before the old ones are released, so they may come from a
    // temporary buffer or from this very collection.
    patterns_ = CIndexedPatterns(shape.GetRecordSize(), records);
    shape_ = shape;
    percentiles_ = std::move(percentiles);
}

void CGeneralRasterPatterns::SetFormat(const CRasterShape& shape)
{
    Vsk::CArchive records;
    // Weights are unpacked by the old shape and packed again by the new one, which is why the
    // shape is replaced only at the end. If rows or columns differ, no record is written and the
    // collection becomes empty. The percentiles stay in both cases.
    if (shape.rows == shape_.rows && shape.columns == shape_.columns) {
        for (const CPatId& id : patterns_.CollectIds()) {
            const CRasterPattern pattern(patterns_.Find(id));
            records.WriteBytes(
                CRasterPattern::MakeRecord(shape, id, pattern.GetWeights(shape_), pattern.GetAttribute()));
        }
    }
    SetPatterns(shape, records.Bytes(), percentiles_);
}

int CRasterRecognizer::Measure(const uint8_t* record, int bound) const
{
    using Pruning = CRasterCompareCode::Pruning;
    // Pruning is used only for bounds up to the limit of the shape. With a limit of 500, a search
    // that starts unbounded compares exactly until it finds a distance of 500 or less, and prunes
    // from then on.
    const bool mayPrune = bound <= shape_.distanceLimit && shape_.thresholdRows != 0;
    std::optional<CRasterCompareCode>& code = mayPrune ? pruning_ : exact_;
    // Each of the two codes is made at its first use, so a search that needs one alone does not
    // pay for the other.
    if (!code)
        code.emplace(cell_.GetStretchedImage(shape_.GetStretchKey()), shape_, mayPrune ? Pruning::On : Pruning::Off);
    const CRasterPattern pattern(record);
    return pattern.GetDistance((*code)(pattern));
}

} // namespace Kestrel

/*
 * Joins two classifiers, universal patterns and raster templates, into the first level of one
 * store. The level fixes at construction under which flags their answers are kept. Recognition
 * runs both over the same variants, and each adds its answer where it is lacking. Loading and
 * saving cover the comparator and the universal patterns but not the templates. The comparator at
 * the end fetches the store of its level and decides between two variants with the store's
 * difference patterns.
 */
#include "Patterns/General/GeneralPatterns.h"

#include "Patterns/Stores/StandardPatternsFile.h"

namespace Kestrel {
namespace {

constexpr int HeaderVersion = 1;
constexpr int HeaderWords = 12;
// Format 4 lies between the two and has neither the difference patterns nor the grapheme set.
enum Format { WithDifPatterns = 3, WithGraphemeSet = 5 };

VariantFlag GetUniversalClassifier(PatternsLevel level)
{
    using enum VariantFlag;
    return level == PatternsLevel::Cjk ? Cjk : level == PatternsLevel::Font ? CjkFont : SimpleScript;
}

VariantFlag GetRasterClassifier(PatternsLevel level)
{
    using enum VariantFlag;
    return level == PatternsLevel::Cjk    ? GeneralRaster
           : level == PatternsLevel::Font ? CjkFontRaster
                                          : SimpleScriptRaster;
}

} // namespace

CGeneralPatterns::CGeneralPatterns(std::string name, PatternsLevel level, std::string rasterName)
    : CPatternsWithSecondLevel(std::move(name)),
      level_(level),
      placement_(GetUniversalClassifier(level)),
      raster_(std::move(rasterName), GetRasterClassifier(level))
{
}

void CGeneralPatterns::RecognizeFirstLevel(std::span<CRecVariant> variants, const CRecognizerImage& cell) const
{
    RecognizeOfKinds(variants, cell, AllManners);
}

void CGeneralPatterns::RecognizeOfKinds(std::span<CRecVariant> variants, const CRecognizerImage& cell,
                                        DrawingManners::MannerSet manners) const
{
    // Each recognizer lives for this one call, so nothing it prepares from the cell outlasts the
    // call.
    CRasterRecognizer(cell, raster_).EstimateVariants(variants, manners);
    CUniversalRecognizer(cell, universal_, placement_).EstimateVariants(variants, manners);
}

const CPatternsWithSecondLevel& CGeneralPatterns::GetPatterns(PatternsLevel level) const
{
    VSK_ASSERT(level == level_);
    return *this;
}

std::optional<int> CGeneralPatterns::FindGrapheme(GridId grid) const
{
    // Each grapheme of the universal patterns gives 0; one that has only raster templates counts
    // as missing.
    return Graphemes().Has(grid) ? std::optional(0) : std::nullopt;
}

const CCommonDifPattern* CGeneralPatterns::GetDifPattern(const CRecVariant& first, const CRecVariant& second) const
{
    // The ids are those stored by the universal classifier; the raster answers play no part.
    return difPatterns_.Find(OrderPatIds(placement_.GetPatId(first), placement_.GetPatId(second)));
}

void CGeneralPatterns::LoadBody(Vsk::CArchive& archive, const CPatList* filter)
{
    // The version stands in the file twice, once alone and once as the first word of the header,
    // and both must match.
    RequireVersion(archive, archive.Read<int32_t>() == HeaderVersion);
    const std::vector<int32_t> header = archive.ReadArray<int32_t>(HeaderWords);
    const int format = header[1];
    const int difVersion = header[2];
    const int defaultDifVersion = header[3];
    // An even word means expanded: 0 gives true, 1 gives false.
    const bool isDifExpanded = header[4] % 2 == 0;
    // Checked before anything is loaded into the store, because the versions decide how the rest
    // is read.
    RequireVersion(archive, header[0] == HeaderVersion && format >= WithDifPatterns && format <= WithGraphemeSet
                                && CCommonDifPatterns::IsKnownVersion(difVersion)
                                && CCommonDefaultDifPattern::IsKnownVersion(defaultDifVersion));
    LoadComparator(archive);
    if (format >= WithGraphemeSet)
        CGridSet().Read(archive); // the records say the same
    universal_ = CUniversalPatternsWithPercentile::Read(archive, filter);
    // A file of format 4 or 5 leaves this collection empty, and also clears what an earlier load
    // put there.
    difPatterns_ = format == WithDifPatterns ? CCommonDifPatterns::Read(archive, difVersion, filter, isDifExpanded)
                                             : CCommonDifPatterns();
}

void CGeneralPatterns::SaveBody(Vsk::CArchive& archive) const
{
    archive.Write<int32_t>(HeaderVersion);
    // Always the newest format, so the order below must match what LoadBody reads for it:
    // comparator, grapheme set, universal patterns.
    WriteHeader(archive, HeaderWords,
                { HeaderVersion, WithGraphemeSet, CCommonDifPatterns::Version, CCommonDefaultDifPattern::Version });
    SaveComparator(archive);
    GetAllGraphemes().Write(archive);
    universal_.Write(archive);
}

void CGeneralPatterns::Keep(const CPatList* filter)
{
    // All three get the same filter, so that none keeps patterns which the others have given up.
    universal_.holder.Keep(filter);
    raster_.Keep(filter);
    difPatterns_.Keep(filter);
}

CPairDecision CComparatorWithGeneralPatterns::Compare(const IPatternsSourse& source, const CRecVariant& first,
                                                      const CRecVariant& second, const CRecognizerImage& cell) const
{
    // The cast is to a reference, so a store of another type throws std::bad_cast.
    const auto& store = dynamic_cast<const CGeneralPatterns&>(source.GetPatterns(Level()));
    if (!store.Graphemes().Has(first.grid) || !store.Graphemes().Has(second.grid))
        return { VariantsComparison::NoPattern };
    // The difference pattern may be null here, and Decide gets it as it is.
    return Decide(store.GetDifPattern(first, second), first, second, { cell, inspector_, store.GetPartPatterns() });
}

std::unique_ptr<IRecVariantsComparator> CComparatorWithGeneralPatterns::Clone() const
{
    // The copy refers to the same inspector, which must therefore outlive every clone.
    return std::make_unique<CComparatorWithGeneralPatterns>(*this);
}

} // namespace Kestrel

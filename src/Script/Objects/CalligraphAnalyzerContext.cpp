/*
 * Holds a read-only twin of a cell and answers questions about how well variants fit it. The
 * quality and distance queries all go through FindAnswer, which runs a classifier only when the
 * variant lacks its answer. The answer is stored in the variant, which is why these queries take
 * variants that they can change. Without classifiers, every query falls back to 0.
 */
#include "Script/Objects/CalligraphAnalyzerContext.h"

#include "Images/Contours/CellContours.h"

#include <algorithm>

namespace Kestrel {

CCalligraphAnalyzerContext::CCalligraphAnalyzerContext(const CRecognizerImage& cell, std::u16string styleName,
                                                       const ICellClassifiers* classifiers)
    : image_(cell.Clone()), styleName_(std::move(styleName)), classifiers_(classifiers)
{
    image_->MakeReadOnly();
    // The contours are taken from the original cell, not from the clone, so that both work with
    // the same ones. An empty cell is skipped.
    if (!cell.IsEmpty())
        image_->Cached<Vsk::CPtr<const CContourImage>>([&] { return GetContourImage(cell); });
}

void CCalligraphAnalyzerContext::AddProperty(std::u16string name, std::u16string value)
{
    // A repeated name is added again and does not replace the earlier value.
    properties_.push_back({ std::move(name), std::move(value) });
}

// The pointer leads into the variant itself, so it is good only as long as the variant is. Null
// means that there is no answer.
const CClassifierAnswer* CCalligraphAnalyzerContext::FindAnswer(CRecVariant& variant, VariantFlag classifier) const
{
    // This comes before the look at the variant, so an answer already stored there is not used
    // when its classifier is absent.
    if (classifiers_ == nullptr || !classifiers_->HasClassifier(classifier))
        return nullptr;
    if (!variant.Has(classifier))
        classifiers_->CompleteAnswer(variant, classifier);
    // Asked again because the classifier adds nothing when it has no patterns for the grapheme.
    if (!variant.Has(classifier))
        return nullptr;
    if (classifier == VariantFlag::Raster)
        return &variant.raster;
    // Any flag other than Raster and Omnifont ends up here as contour, so callers must pass one of
    // the three.
    return classifier == VariantFlag::Omnifont ? &variant.omnifont : &variant.contour;
}

int CCalligraphAnalyzerContext::GetQuality(CRecVariant& variant, VariantFlag classifier) const
{
    const CClassifierAnswer* answer = FindAnswer(variant, classifier);
    // A confidence of -5 gives 0, the same as no answer.
    return answer ? std::max<int>(answer->confidence, 0) : 0;
}

int CCalligraphAnalyzerContext::GetRasterQuality(CRecVariant& variant) const
{
    return GetQuality(variant, VariantFlag::Raster);
}

int CCalligraphAnalyzerContext::GetOmnifontQuality(CRecVariant& variant) const
{
    return GetQuality(variant, VariantFlag::Omnifont);
}

int CCalligraphAnalyzerContext::GetContourQuality(CRecVariant& variant) const
{
    return GetQuality(variant, VariantFlag::Contour);
}

int CCalligraphAnalyzerContext::CompareByRaster(CRecVariant& first, CRecVariant& second) const
{
    const bool haveAnswers = FindAnswer(first, VariantFlag::Raster) && FindAnswer(second, VariantFlag::Raster);
    // Two answers can only be found when classifiers_ is set, so it needs no null test here.
    return haveAnswers ? classifiers_->CompareRasterAnswers(first, second) : 0;
}

CFixedNumber CCalligraphAnalyzerContext::CompareDistances(CRecVariant& first, CRecVariant& second,
                                                          VariantFlag classifier) const
{
    const CClassifierAnswer* one = FindAnswer(first, classifier);
    const CClassifierAnswer* other = FindAnswer(second, classifier);
    if (one == nullptr || other == nullptr)
        return {};
    const int smaller = std::min(one->distance, other->distance);
    // Distances 30 and 20 give 10/20, or 0.5, and the reverse gives -0.5. The divisor is at least
    // 1, so a perfect match at distance 0 does not divide by zero.
    return CFixedNumber::FromRatio(one->distance - other->distance, std::max(smaller, 1));
}

CFixedNumber CCalligraphAnalyzerContext::CompareByOmnifont(CRecVariant& first, CRecVariant& second) const
{
    return CompareDistances(first, second, VariantFlag::Omnifont);
}

CFixedNumber CCalligraphAnalyzerContext::CompareByContour(CRecVariant& first, CRecVariant& second) const
{
    return CompareDistances(first, second, VariantFlag::Contour);
}

int CCalligraphAnalyzerContext::GetOmnifontPairScore(const CRecVariant& first, const CRecVariant& second) const
{
    if (classifiers_ == nullptr || !classifiers_->HasClassifier(VariantFlag::Omnifont))
        return 0;
    return classifiers_->GetOmnifontPairScore(first.grid, second.grid).value_or(0);
}

int CCalligraphAnalyzerContext::CompareByRasterPatterns(CRecVariant& first, CRecVariant& second) const
{
    return classifiers_ ? classifiers_->CompareByRasterPatterns(first, second).value_or(0) : 0;
}

} // namespace Kestrel

/*
 * Answers a script's questions about one cell by passing them on to the raster, omnifont and
 * contour stores of the subject. The script's context is built with a pointer to this object, and
 * puts its questions through the classifier interface. A store may be absent, which HasClassifier
 * reports and CompleteAnswer respects. What the raster store prepares from the cell is made at the
 * first need and then kept for the later variants.
 */
#include "Patterns/Structural/CellAnalysis.h"

#include "Patterns/Contour/ContourPatterns.h"
#include "Patterns/Omnifont/OmnifontPatterns.h"
#include "Patterns/Raster/RasterPatterns.h"

namespace Kestrel {

namespace {

// The raster difference patterns are asked only about readings that are at least this good.
constexpr int MinBetterRasterQuality = 40;
constexpr int MinWorseRasterQuality = 20;

} // namespace

// The context receives this object's address while compareCode_, declared after it, is not
// constructed yet, so it must not ask for answers before the constructor has ended.
CCellAnalysis::CCellAnalysis(const CStructuralSubject& subject, std::string_view style)
    : subject_(subject), context_(subject.image, { style.begin(), style.end() }, this)
{
}

bool CCellAnalysis::HasClassifier(VariantFlag classifier) const
{
    if (classifier == VariantFlag::Raster)
        return subject_.rasterPatterns != nullptr;
    // Whatever is neither Raster nor Omnifont is taken for Contour.
    return classifier == VariantFlag::Omnifont ? subject_.omnifontPatterns != nullptr
                                               : subject_.contourPatterns != nullptr;
}

void CCellAnalysis::CompleteAnswer(CRecVariant& variant, VariantFlag classifier) const
{
    // The flag marks an answer that is already there, so asking again does no work. Without the
    // store the variant stays as it was.
    if (variant.Has(classifier) || !HasClassifier(classifier))
        return;
    const CRecognizerImage& cell = subject_.image;
    if (classifier == VariantFlag::Omnifont) {
        subject_.omnifontPatterns->CompleteOmnifontAnswer(variant, cell);
    } else if (classifier == VariantFlag::Contour) {
        subject_.contourPatterns->RecognizeVariant(variant, cell, true);
    } else {
        // The code is made from the cell and not from the variant, so one serves all variants of
        // this cell.
        if (!compareCode_)
            compareCode_.emplace(subject_.rasterPatterns->MakeCompareCode(cell));
        subject_.rasterPatterns->CompleteRasterAnswer(variant, cell, *compareCode_);
    }
}

int CCellAnalysis::CompareRasterAnswers(const CRecVariant& first, const CRecVariant& second) const
{
    // The arguments are swapped; putting them in the order of the parameters would ask for the
    // opposite difference.
    return CRasterPatterns::GetQualityDifference(second, first);
}

std::optional<int> CCellAnalysis::GetOmnifontPairScore(GridId first, GridId second) const
{
    // New variants hold nothing but the grapheme, so answers and flags that others have gathered
    // do not enter the score. The omnifont store must be present here.
    CRecVariant freshFirst(first);
    CRecVariant freshSecond(second);
    return subject_.omnifontPatterns->GetPairScore(freshFirst, freshSecond, subject_.image);
}

std::optional<int> CCellAnalysis::CompareByRasterPatterns(CRecVariant& first, CRecVariant& second) const
{
    const CRasterPatterns* const patterns = subject_.rasterPatterns;
    if (patterns == nullptr || patterns->Data().differences.IsEmpty())
        return std::nullopt;
    // The list form of minmax returns copies, so nothing refers to the temporaries afterwards.
    // Qualities of 45 and 25 go on to the comparison; 45 and 15 do not, as the worse one is below
    // 20.
    const auto [worse, better] = std::minmax({ context_.GetRasterQuality(first), context_.GetRasterQuality(second) });
    if (better < MinBetterRasterQuality || worse < MinWorseRasterQuality)
        return std::nullopt;
    return patterns->ComparePair(first, second, subject_.image);
}

} // namespace Kestrel

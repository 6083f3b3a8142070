// The part of CRasterImageRecognizer that hands cells to the user patterns.
#include "Graphemes/Results/CellQuality.h"
#include "Graphemes/Shapes/NamedGridSets.h"
#include "Lines/Graph/CellEnvironment.h"
#include "Lines/Splitters/RasterImageRecognizer.h"
#include "Patterns/Cache/Cache.h"

namespace Kestrel {

namespace {

// The less a word is confirmed, the more a cell of it must speak for itself.
LabelReliability RateSample(const CImageRecognizer& cell, GridId grapheme, int confirmationLevel)
{
    // Level -1 is allowed but matches none of the branches below, so such a sample is not used.
    VSK_ASSERT(confirmationLevel >= -1 && confirmationLevel <= 2);
    const CRecVariant* variant = cell.result.FindGrapheme(grapheme);
    // A missing variant counts as quality 0. The branches below look into the variant after a
    // quality test that 0 cannot pass, so the pointer is not null there.
    const int quality = variant != nullptr ? variant->quality : 0;
    const bool isTop = grapheme == cell.TopGrapheme();
    const bool isClean = !cell.HasInkCut();
    const bool isDistinct = RasterClassGrids().Has(grapheme);
    const bool hasDictionaries = CellEnvironment().hasDictionaries;

    bool qualifies = false;
    bool isGood = false;
    if (confirmationLevel == 2) {
        // A sliver that only the dictionary made a letter of looks like the stem of every other broken letter.
        const bool isSliver = 9 * cell.Image().Width() <= 5 * cell.Image().Height();
        // An image 36 rows high is a sliver up to a width of 20. It then needs a quality of at
        // least 41, while a wider one qualifies at whatever quality.
        isGood = quality > 40;
        qualifies = isGood || !isSliver;
    } else if (confirmationLevel == 1) {
        qualifies = isDistinct && quality > 35 && (isTop || hasDictionaries);
        isGood = quality > 45 && isClean && !variant->flags.HasAny({ VariantFlag::Cache, VariantFlag::Merged });
    } else if (confirmationLevel == 0 && quality > 45) {
        qualifies = hasDictionaries ? isClean && isDistinct && !variant->Has(VariantFlag::Cache) : isTop;
        isGood = !hasDictionaries && isClean && quality > 50;
    }
    // isGood may be set for a sample that does not qualify, so this test has to come first.
    if (!qualifies)
        return LabelReliability::None;
    return isGood ? LabelReliability::Good : LabelReliability::Satisfactory;
}

} // namespace

// Both ways of teaching store this sheared image, so confirmed and taught patterns are drawn from
// the same form of the letter.
CMetricImage CRasterImageRecognizer::GetPrintedImage() const
{
    const Vsk::rational slant = Line().GetSlant();
    return ShearMetricImage(WorkingImage(), slant.Numerator(), slant.Denominator());
}

void CRasterImageRecognizer::TrainUserPattern(GridId grapheme, int confirmationLevel, ScriptPosition position,
                                              std::optional<int> weightPercent, std::u16string_view text)
{
    if (!mayTeach_ || Line().Params().flags.Has(LineFlag::VerticalCjk))
        return;
    CCachePatternLabel label{ .grid = grapheme, .position = position };
    // The rating comes before AddUserGrapheme, so that a rejected sample does not create a
    // grapheme.
    label.reliability = RateSample(*this, grapheme, confirmationLevel);
    if (label.reliability == LabelReliability::None)
        return;
    if (grapheme == UnknownGrid) {
        label.grid = AddUserGrapheme(text);
        if (label.grid == NoGrid)
            return;
    }
    label.style.Set(LabelStyle::Italic, GetTextType().Has(TextType::Italic));
    // No weight gives a sum and count of 0 and 0, which keeps it apart from a weight of 0 percent,
    // counted as 0 and 1.
    label.percentSum = weightPercent.value_or(0);
    label.percentCount = weightPercent ? 1 : 0;
    Vsk::Current<CCache>().Confirm(GetPrintedImage(), cacheVariant.grid != NoGrid ? &cacheVariant : nullptr,
                                   result.FindGrapheme(label.grid), label);
}

// The person's label replaces all variants with a single Perfect one. A label without a grapheme
// leaves the result as it is and teaches the cache nothing. Either way the cache variant is
// dropped, and mayTeach_ keeps TrainUserPattern from using the cell afterwards.
void CRasterImageRecognizer::ApplyTrainedLabel(CCachePatternLabel label)
{
    label.isUser = true;
    if (label.grid != NoGrid) {
        CRecVariant variant(label.grid, CellQuality::Perfect, VariantFlag::Trained);
        variant.SetScriptPosition(label.position);
        variant.style = label.style;
        variant.letterCase = GetLetterCase(label.text);
        result.clear();
        result.AddVariant(variant);

        CCache& cache = Vsk::Current<CCache>();
        cache.Teach(GetPrintedImage(), label);
        cache.AddResolution(std::max(1, (Line().Params().resolution / Line().Params().scale).Round()));
    }
    cacheVariant = {};
    mayTeach_ = false;
}

} // namespace Kestrel

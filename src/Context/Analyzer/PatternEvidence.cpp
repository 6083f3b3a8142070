/*
 * Looks up evidence about graphemes and letters in the current cache and in the pattern sets
 * chosen by text type. A missing cache counts as one that knows nothing, and a missing italic
 * pattern gives no answer.
 */
#include "Context/Analyzer/PatternEvidence.h"

#include "Images/Cell/RecognizerImage.h"
#include "Lines/Line.h"
#include "Patterns/Cache/Cache.h"
#include "Patterns/Omnifont/ItalicDiffPatterns.h"
#include "Patterns/Omnifont/OmnifontPatterns.h"
#include "Patterns/RecognizerPatternsManager.h"

namespace Kestrel {

bool CacheHasGrapheme(GridId grapheme, TextTypes textType)
{
    const CCache* cache = Vsk::FindCurrent<CCache>();
    return cache != nullptr && cache->HasLabelFor(grapheme, textType.Has(TextType::Italic));
}

std::optional<CCachedLabel> FindCachedLabel(const CRecVariant& variant)
{
    // The pattern id is used only for variants flagged as coming from the cache; for others the
    // cache is not even looked up.
    const CCache* cache = variant.Has(VariantFlag::Cache) ? Vsk::FindCurrent<CCache>() : nullptr;
    if (cache == nullptr)
        return std::nullopt;
    // One pattern may carry labels for several graphemes; the first that names the variant's own
    // is taken.
    for (const CCachePatternLabel& label : cache->GetLabels(variant.cache.patternId)) {
        if (label.grid == variant.grid)
            return CCachedLabel{ label.contextCharacter, label.contextFlag,
                                 label.reliability == LabelReliability::Full };
    }
    return std::nullopt;
}

bool HasOmnifontPatterns(GridId grapheme, TextTypes textType)
{
    return GetPatterns<COmnifontPatterns>(textType).HasPatterns(grapheme);
}

std::optional<bool> LooksItalic(const CLetter& letter)
{
    const CImageRecognizer& cell = *letter.cell;
    const auto& patterns = GetPatterns<CItalicDiffPatterns>(cell.GetTextType());
    if (!patterns.HasPattern(letter.grapheme))
        return std::nullopt;
    // The patterns know the letter as it was printed, so the slant that a hypothesis took out goes back in.
    const Vsk::rational slant = cell.Line().GetSlant();
    const std::optional<int> answer =
        slant == 0 ? patterns.Evaluate(letter.grapheme, cell.RecognizerImage())
                   : patterns.Evaluate(letter.grapheme, CRecognizerImage(ShearMetricImage(
                                                            cell.Image(), slant.Numerator(), slant.Denominator())));
    // A negative value means italic, zero or above means not italic, and a missing value is passed
    // on as no answer.
    return answer ? std::optional(*answer < 0) : std::nullopt;
}

} // namespace Kestrel
